/// Draws what Dear ImGui makes over the renderer's pictures.
#pragma once

#include "renderer/shaders/descriptor_sets.hpp"
#include "renderer/textures/texture.hpp"

#include <mutex>
#include <span>

struct ImDrawData;
struct ImFontAtlas;

namespace Ulvo {

/// Dear ImGui has one current context for the whole program. Whoever uses it, on whatever thread, holds this mutex
/// while his context is the current one.
inline std::mutex imguiMutex;

/// Knows two textures, that of the fonts and an image. One thread uses it at a time.
class ImguiRenderer {
public:
    static inline void* const imageId = reinterpret_cast<void*>(1); // Dear ImGui's name for the image

    /// Takes the fonts as they are now.
    ImguiRenderer(const RenderInterface& renderInterface, RenderDevice& device, ImFontAtlas& fonts);

    /// A DDS or PNG file; nothing is drawn in the place of one that can't be used. What was recorded before must have
    /// been drawn.
    void setImage(std::span<const uint8_t> file);

    /// Draws into the framebuffer that the command list has set, one for a window's pictures. What was recorded before
    /// must have been drawn.
    void record(RenderCommandList& commands, const RenderFramebuffer& framebuffer, const ImDrawData& data);

private:
    struct PictureDescriptorSet : ShaderDescriptorSet {
        uint32_t gFont = texture(0);
        uint32_t gSampler;

        PictureDescriptorSet(const RenderSampler* fontSampler, RenderDevice* device);
    };

    void uploadFonts(ImFontAtlas& fonts);
    void createPipeline(const RenderInterface& renderInterface);
    void uploadGeometry(const ImDrawData& data);

    RenderDevice& device;
    std::unique_ptr<RenderSampler> sampler;
    std::unique_ptr<RenderTexture> fontTexture;
    PictureDescriptorSet fontSet;
    std::unique_ptr<Texture> image; // null when there is none
    PictureDescriptorSet imageSet;
    std::unique_ptr<RenderPipelineLayout> pipelineLayout;
    std::unique_ptr<RenderPipeline> pipeline;
    std::unique_ptr<RenderBuffer> geometry; // all vertices, then all indices
    uint64_t geometryCapacity = 0;          // bytes
};

} // namespace Ulvo
