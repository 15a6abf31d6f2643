/// Draws what Dear ImGui makes over the renderer's pictures.
#pragma once

#include "renderer/shaders/descriptor_sets.hpp"

#include <mutex>

struct ImDrawData;
struct ImFontAtlas;

namespace Ulvo {

/// Dear ImGui has one current context for the whole program. Whoever uses it, on whatever thread, holds this mutex
/// while his context is the current one.
inline std::mutex imguiMutex;

/// Knows one texture, that of the fonts. One thread uses it at a time.
class ImguiRenderer {
public:
    /// Takes the fonts as they are now.
    ImguiRenderer(const RenderInterface& renderInterface, RenderDevice& device, ImFontAtlas& fonts);

    /// Draws into the framebuffer that the command list has set, one for a window's pictures. What was recorded before
    /// must have been drawn.
    void record(RenderCommandList& commands, const RenderFramebuffer& framebuffer, const ImDrawData& data);

private:
    struct FontDescriptorSet : ShaderDescriptorSet {
        uint32_t gFont = texture(0);
        uint32_t gSampler;

        FontDescriptorSet(const RenderSampler* fontSampler, RenderDevice* device);
    };

    void uploadFonts(ImFontAtlas& fonts);
    void createPipeline(const RenderInterface& renderInterface);
    void uploadGeometry(const ImDrawData& data);

    RenderDevice& device;
    std::unique_ptr<RenderSampler> sampler;
    std::unique_ptr<RenderTexture> fontTexture;
    FontDescriptorSet fontSet;
    std::unique_ptr<RenderPipelineLayout> pipelineLayout;
    std::unique_ptr<RenderPipeline> pipeline;
    std::unique_ptr<RenderBuffer> geometry; // all vertices, then all indices
    uint64_t geometryCapacity = 0;          // bytes
};

} // namespace Ulvo
