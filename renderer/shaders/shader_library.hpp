/// The renderer's fixed pipelines: everything but the shaders that draw the game's own triangles.
#pragma once

#include "renderer/gpu/render_interface.hpp"
#include "renderer/shaders/shader_constants.hpp"

#include <array>
#include <atomic>

namespace Ulvo {

/// What windows show.
constexpr RenderFormat swapChainFormat = RenderFormat::B8G8R8A8_UNORM;

/// What colour targets are made of. Their pictures can go to the window as they are.
constexpr RenderFormat colorTargetFormat(bool usesHDR) {
    return usesHDR ? RenderFormat::R16G16B16A16_UNORM : swapChainFormat;
}

/// And textures of the same colours that compute shaders write.
constexpr RenderFormat colorStorageFormat(bool usesHDR) {
    return usesHDR ? RenderFormat::R16G16B16A16_UNORM : RenderFormat::R8G8B8A8_UNORM;
}

struct ShaderRecord {
    std::unique_ptr<RenderPipeline> pipeline;
    std::unique_ptr<RenderPipelineLayout> pipelineLayout;
};

/// One filter with every pair of address modes, in S and in T.
struct SamplerSet {
    std::unique_ptr<RenderSampler> wrapWrap, wrapMirror, wrapClamp, mirrorWrap, mirrorMirror, mirrorClamp, clampWrap,
        clampMirror, clampClamp, borderBorder;

    /// Those without a border, as the raster shaders number them.
    std::array<const RenderSampler*, 9> withoutBorder() const;
};

struct ShaderLibrary {
    SamplerSet linear, nearest;
    const bool usesHDR;                // colour targets have 16 bits a channel
    std::atomic<bool> hardwareResolve; // `resolve` isn't used

    ShaderRecord boxFilter, emptyCompute;
    ShaderRecord fbChangesCountClear, fbChangesDrawColor, fbChangesDrawDepth, fbChangesDecodeDiff, fbChangesDecodeAll;
    ShaderRecord fbReinterpret, fbWriteColor, fbWriteDepth, fbWriteDepthMS;
    ShaderRecord rspModify, rspProcess, rspVertexTestZ, rspVertexTestZMS;
    ShaderRecord colorToDepthCopy, depthToColorCopy, colorToDepthCopyMS, depthToColorCopyMS;
    ShaderRecord textureDecode, textureCopy, resolve;
    ShaderRecord videoInterfaceLinear, videoInterfaceNearest, videoInterfaceWhole, videoInterfacePixelScaling;

    // Spare ones, for filters and ray tracing.
    ShaderRecord bicubic, textureFilter, compose, postProcess, visualization;
    ShaderRecord histogramAverage, histogramClear, histogramSet, luminanceHistogram, rspSmoothNormal, rspWorld;

    ShaderLibrary(bool usesHDR, bool hardwareResolve) : usesHDR(usesHDR), hardwareResolve(hardwareResolve) {}

    /// Part of setupCommonShaders.
    void setupSamplers(RenderDevice& device);

    void setupCommonShaders(const RenderInterface& renderInterface, RenderDevice& device);

    /// Pipelines that depend on the render targets' samples. May be called again for other targets while nothing draws;
    /// what only multisampled targets use is then left as it was if the new ones have one sample.
    void setupMultisamplingShaders(const RenderInterface& renderInterface, RenderDevice& device,
                                   const RenderMultisampling& multisampling);

    /// Nothing draws with the spare pipelines yet, so the program's start doesn't wait for them.
    void setupSpareShaders(const RenderInterface& renderInterface, RenderDevice& device,
                           const RenderMultisampling& multisampling);
};

} // namespace Ulvo
