#pragma once

#include "renderer/common/user_configuration.hpp"
#include "renderer/shaders/descriptor_sets.hpp"
#include "renderer/shaders/shader_library.hpp"
#include "renderer/targets/video_interface.hpp"

namespace Ulvo {

/// Where the console's picture stands in a window.
struct VideoViewport {
    RenderViewport viewport;
    RenderRect scissor;
    float2 imageSize; // of the picture in its texture, in texels
};

VideoViewport computeVideoViewport(uint32_t windowWidth, uint32_t windowHeight, const VideoInterface& vi,
                                   float2 resolutionScale, uint32_t downsampleMultiplier, const ViewCrop& crop);

/// Shows the image on the console's screen as large as the window allows.
class VideoInterfacePass {
public:
    struct Input {
        RenderTexture* texture = nullptr; // none: the screen is black
        RenderFormat format;
        uint2 textureSize;
        float2 resolutionScale;
        uint32_t downsampleMultiplier;
        VideoInterface vi;
        Filtering filtering;
        ViewCrop crop;
    };

    struct Screen {
        RenderTexture* texture;
        RenderFramebuffer* framebuffer; // of the texture
        uint32_t width, height;
    };

    /// Leaves the screen's framebuffer bound.
    void record(RenderDevice& device, RenderCommandList& commands, const ShaderLibrary& shaders, const Screen& screen,
                const Input& input);

private:
    std::unique_ptr<VideoInterfaceDescriptorSet> set;
    const RenderSampler* sampler = nullptr; // that the set was made with
};

} // namespace Ulvo
