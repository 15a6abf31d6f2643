/// Drivers without a GPU make a shader ready only when it is first drawn with, which would hold up a frame. They keep
/// the result on disk, so one pixel drawn on a device of its own beforehand spares the frame that.
#pragma once

#include "renderer/gpu/render_worker.hpp"
#include "renderer/shaders/descriptor_sets.hpp"
#include "renderer/shaders/raster_shader.hpp"
#include "renderer/shaders/shader_library.hpp"

namespace Ulvo {

class RasterWarmUp {
public:
    RasterWarmUp(RenderInterface& renderInterface, bool usesHDR, const RenderMultisampling& multisampling);
    ~RasterWarmUp();

    /// Whether the device's driver is one of those.
    static bool isNeeded(const RenderDevice& device);

    void draw(std::span<const uint32_t> vertexWords, std::span<const uint32_t> pixelWords,
              const RasterPipelineSetup& setup);

private:
    std::unique_ptr<RenderDevice> device; // null when there was no second one
    std::unique_ptr<RenderWorker> worker;
    std::unique_ptr<ShaderLibrary> library; // for its samplers
    std::unique_ptr<RenderPipelineLayout> layout;
    std::unique_ptr<RenderBuffer> zeros;
    std::unique_ptr<RenderTexture> texture, textureMemory, color, depth, readDepth;
    std::unique_ptr<RenderFramebuffer> framebuffer;
    std::unique_ptr<MainDescriptorSet> mainSet;
    std::unique_ptr<RasterTexturesDescriptorSet> textures, textureMemories;
    std::unique_ptr<FramebufferDescriptorSet> framebufferSet;
};

} // namespace Ulvo
