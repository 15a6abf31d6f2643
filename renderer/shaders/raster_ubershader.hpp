/// Shaders that read the state of each draw from a buffer, so that every draw can be made at once, if slowly.
#pragma once

#include "renderer/shaders/raster_shader.hpp"

#include <latch>
#include <thread>

namespace Ulvo {

struct ShaderLibrary;

/// Sets: MainDescriptorSet, the two RasterTexturesDescriptorSet, FramebufferDescriptorSet. RasterParams is pushed.
std::unique_ptr<RenderPipelineLayout> createRasterPipelineLayout(RenderDevice& device, const ShaderLibrary& library);

/// Owns the layout that all raster pipelines have. The pipelines are made on threads meanwhile.
class RasterShaderUber {
public:
    RasterShaderUber(RenderDevice& device, RenderShaderFormat format, const RenderMultisampling& multisampling,
                     const ShaderLibrary& library, uint32_t threadCount);
    ~RasterShaderUber();

    /// To be called before any of the pipelines is used; later calls return at once.
    void waitForPipelineCreation();

    const RenderPipeline* selectPipelineVariant(bool depthTest, bool depthWrite, bool addAlpha) const {
        return pipelines[depthTest + 2 * depthWrite + 4 * addAlpha].get();
    }
    const RenderPipeline* selectPipelineVariant(const RenderParams& params) const;

    std::unique_ptr<RenderPipelineLayout> pipelineLayout;

    // For a second draw over one that the console would have dithered: either the first two, or the last.
    std::unique_ptr<RenderPipeline> postBlendAddPipeline;
    std::unique_ptr<RenderPipeline> postBlendSubtractPipeline;
    std::unique_ptr<RenderPipeline> postBlendSubtractOnlyPipeline;

private:
    void createPipelines(RenderDevice& device, RasterPipelineSetup setup, uint32_t firstVariant, uint32_t step);

    std::array<std::unique_ptr<RenderPipeline>, 8> pipelines;
    std::unique_ptr<RenderShader> vertexShader, pixelShader; // until the pipelines exist
    std::latch firstPipelineDone{1};
    std::vector<std::thread> pipelineThreads;
};

} // namespace Ulvo
