/// Pipelines that draw the game's own triangles and rectangles.
#pragma once

#include "renderer/gpu/render_interface.hpp"
#include "renderer/shaders/render_params.hpp"

#include <array>
#include <span>

namespace Ulvo {

/// All that raster pipelines differ in, shaders apart.
struct RasterPipelineSetup {
    bool alphaBlend = false; // with the pixel shader's second output
    bool culling = false;
    bool depthClamp = false; // instead of clipping
    bool depthTest = false;
    bool depthWrite = false;
    bool addAlpha = false; // to the image's, instead of replacing it
    bool highPrecisionColor = false;
    RenderMultisampling multisampling;

    RasterPipelineSetup() = default;
    /// What the GPU's blender and depth test have to do for a state.
    RasterPipelineSetup(const RenderParams& params, const RenderMultisampling& multisampling);
};

/// The description lacks layout and shaders.
RenderGraphicsPipelineDesc describeRasterPipeline(const RasterPipelineSetup& setup);

std::unique_ptr<RenderPipeline> createRasterPipeline(RenderDevice& device, const RenderPipelineLayout* layout,
                                                     const RenderShader* vertexShader, const RenderShader* pixelShader,
                                                     const RasterPipelineSetup& setup);

/// A pipeline with one state of the console's combiner and blender built in.
struct RasterShader {
    const RenderParams params;
    const std::unique_ptr<RenderPipeline> pipeline;

    RasterShader(const RenderParams& params, std::unique_ptr<RenderPipeline> pipeline)
        : params(params), pipeline(std::move(pipeline)) {}
};

/// Where the samples of a pixel lie. When the places can't be chosen, the device has its own.
RenderMultisampling makeMultisampling(uint32_t sampleCount, bool sampleLocationsSupported);

} // namespace Ulvo
