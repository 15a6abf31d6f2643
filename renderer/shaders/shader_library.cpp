/*
 * Makes the samplers and fixed pipelines of a ShaderLibrary and stores them in its members, which
 * own them. Each setup of pipelines builds a short-lived PipelineMaker, which turns shader words,
 * a push constant size and some descriptor sets into a layout and a pipeline for one ShaderRecord.
 * The common setup also makes the samplers, which its video interface sets need; the other two
 * take the render targets' multisampling. A pipeline fits only targets of the format and sample
 * count that it was made with.
 */
#include "renderer/shaders/shader_library.hpp"

#include "renderer/shaders/descriptor_sets.hpp"

#include "shaders/library_shaders.hpp"

#include <cfloat>
#include <initializer_list>

namespace Ulvo {

using Words = std::span<const uint32_t>;

// S picks the row and T the column, each in the order wrap, mirror, clamp, so an index is 3 * S +
// T: mirrorClamp is 3 * 1 + 2 = 5. The set keeps ownership, and the pointers are null until
// setupSamplers() has run.
std::array<const RenderSampler*, 9> SamplerSet::withoutBorder() const {
    return {wrapWrap.get(),    wrapMirror.get(), wrapClamp.get(),   mirrorWrap.get(), mirrorMirror.get(),
            mirrorClamp.get(), clampWrap.get(),  clampMirror.get(), clampClamp.get()};
}

// Replaces all ten samplers of the set, so pointers taken from it earlier no longer hold.
static void createSamplers(SamplerSet& samplers, RenderDevice& device, RenderFilter filter) {
    using enum RenderTextureAddressMode;
    // The lambda captures this by reference, so clearing it before the last call changes
    // borderBorder alone. With nearest filtering it is off from the start.
    bool anisotropic = filter == RenderFilter::LINEAR;
    const auto create = [&](std::unique_ptr<RenderSampler>& sampler, RenderTextureAddressMode u,
                            RenderTextureAddressMode v) {
        // The negative bias picks slightly sharper mip levels than the texture's scale asks for.
        sampler = device.createSampler({.minFilter = filter,
                                        .magFilter = filter,
                                        .mipmapMode = RenderMipmapMode::LINEAR,
                                        .addressU = u,
                                        .addressV = v,
                                        .addressW = CLAMP,
                                        .mipLODBias = -0.25f,
                                        .maxAnisotropy = 16,
                                        .anisotropyEnabled = anisotropic,
                                        .comparisonFunc = RenderComparisonFunction::LESS_EQUAL,
                                        .borderColor = RenderBorderColor::OPAQUE_BLACK,
                                        .minLOD = 0,
                                        .maxLOD = FLT_MAX});
    };
    create(samplers.wrapWrap, WRAP, WRAP);
    create(samplers.wrapMirror, WRAP, MIRROR);
    create(samplers.wrapClamp, WRAP, CLAMP);
    create(samplers.mirrorWrap, MIRROR, WRAP);
    create(samplers.mirrorMirror, MIRROR, MIRROR);
    create(samplers.mirrorClamp, MIRROR, CLAMP);
    create(samplers.clampWrap, CLAMP, WRAP);
    create(samplers.clampMirror, CLAMP, MIRROR);
    create(samplers.clampClamp, CLAMP, CLAMP);
    // Shows whole pictures, never at an angle. Software drivers would blur them.
    anisotropic = false;
    create(samplers.borderBorder, BORDER, BORDER);
}

namespace {

constexpr RenderBlendDesc alphaBlend = {.blendEnabled = true,
                                        .srcBlend = RenderBlend::SRC_ALPHA,
                                        .dstBlend = RenderBlend::INV_SRC_ALPHA,
                                        .srcBlendAlpha = RenderBlend::ONE,
                                        .dstBlendAlpha = RenderBlend::INV_SRC_ALPHA};

struct ThreadGroup {
    uint32_t x, y;
};
constexpr ThreadGroup square{8, 8}, row{64, 1}, single{1, 1};

struct PixelPass {
    RenderFormat format;
    RenderMultisampling multisampling{};
    RenderBlendDesc blend{};
    // Adds a D32_FLOAT depth target that every drawn pixel overwrites.
    bool writesDepth = false;
};

// Makes the library's pipelines, each with a layout of its own. The sets are numbered in their order.
class PipelineMaker {
public:
    // createShader() already runs in the initialiser list and reads `device` and `format`, so both
    // members have to be declared before fullscreenVertexShader.
    PipelineMaker(const RenderInterface& renderInterface, RenderDevice& device)
        : device(device),
          format(renderInterface.getCapabilities().shaderFormat),
          fullscreenVertexShader(createShader(Shaders::FullscreenVS, "VSMain")) {}

    // The sets are numbered 0, 1, 2 and so on by their place among the arguments, which has to
    // match the numbers in the shader. Push constants are visible to the compute stage alone.
    template <typename... Sets>
    void compute(ShaderRecord& record, Words words, ThreadGroup group, uint32_t pushConstantSize, const Sets&... sets) {
        const auto shader = createShader(words, "CSMain");
        record.pipelineLayout =
            createLayout(pushConstantSize, RenderShaderStageFlags::COMPUTE, {sets.description()...});
        // Points at the layout that the record now owns, so the layout is stored first. The shader
        // object is let go on return, once the pipeline is made.
        record.pipeline = device.createComputePipeline({.pipelineLayout = record.pipelineLayout.get(),
                                                        .computeShader = shader.get(),
                                                        .threadGroupSizeX = group.x,
                                                        .threadGroupSizeY = group.y,
                                                        .threadGroupSizeZ = 1});
    }

    // Every pipeline made here has one colour target and shares the maker's vertex shader; no
    // vertex input is described. The push constants reach the pixel stage only.
    template <typename... Sets>
    void pixel(ShaderRecord& record, Words words, const PixelPass& pass, uint32_t pushConstantSize,
               const Sets&... sets) {
        const auto shader = createShader(words, "PSMain");
        record.pipelineLayout = createLayout(pushConstantSize, RenderShaderStageFlags::PIXEL, {sets.description()...});
        RenderGraphicsPipelineDesc desc = {.pipelineLayout = record.pipelineLayout.get(),
                                           .vertexShader = fullscreenVertexShader.get(),
                                           .pixelShader = shader.get(),
                                           .multisampling = pass.multisampling,
                                           .renderTargetCount = 1};
        desc.renderTargetFormat[0] = pass.format;
        desc.renderTargetBlend[0] = pass.blend;
        if (pass.writesDepth) {
            // Depth is written only while the depth test is on, so the test is enabled and made to
            // pass always.
            desc.depthFunction = RenderComparisonFunction::ALWAYS;
            desc.depthTargetFormat = RenderFormat::D32_FLOAT;
            desc.depthEnabled = desc.depthWriteEnabled = true;
        }
        record.pipeline = device.createGraphicsPipeline(desc);
    }

private:
    // There are shaders for Vulkan alone so far.
    std::unique_ptr<RenderShader> createShader(Words words, const char* entry) {
        // Other formats get a null pointer and a size of 0 along with the entry's name.
        if (format != RenderShaderFormat::SPIRV) words = {};
        return device.createShader(words.data(), words.size_bytes(), entry, format);
    }

    std::unique_ptr<RenderPipelineLayout> createLayout(uint32_t pushConstantSize, RenderShaderStageFlags stages,
                                                       std::initializer_list<RenderDescriptorSetDesc> sets) {
        PipelineLayoutBuilder builder;
        // Vulkan has no push constant ranges of size 0, so shaders without constants, such as
        // emptyCompute, get none.
        if (pushConstantSize > 0) builder.addPushConstant(0, 0, pushConstantSize, stages);
        for (const RenderDescriptorSetDesc& set : sets) builder.addDescriptorSet(set);
        return builder.create(device);
    }

    RenderDevice& device;
    RenderShaderFormat format;
    std::unique_ptr<RenderShader> fullscreenVertexShader;
};

} // namespace

void ShaderLibrary::setupSamplers(RenderDevice& device) {
    createSamplers(nearest, device, RenderFilter::NEAREST);
    createSamplers(linear, device, RenderFilter::LINEAR);
}

// Nothing made here takes the render targets' sample count, so a change of it leaves these
// pipelines as they are.
void ShaderLibrary::setupCommonShaders(const RenderInterface& renderInterface, RenderDevice& device) {
    using namespace Shaders;
    // Comes first, since the video interface sets below are given pointers to these samplers.
    setupSamplers(device);
    PipelineMaker make(renderInterface, device);

    make.compute(boxFilter, BoxFilterCS, square, sizeof(BoxFilterCB), BoxFilterDescriptorSet());
    make.compute(emptyCompute, EmptyCS, single, 0);
    make.compute(fbChangesCountClear, FbChangesCountClearCS, single, 0, FbChangesCountClearDescriptorSet());
    make.compute(fbChangesDecodeDiff, FbChangesDecodeDiffCS, square, sizeof(FbCommonCB), FbChangesDescriptorSet(),
                 FbChangesOutputDescriptorSet());
    make.compute(fbChangesDecodeAll, FbChangesDecodeAllCS, square, sizeof(FbCommonCB), FbChangesDescriptorSet(),
                 FbChangesOutputDescriptorSet());
    make.compute(fbReinterpret, FbReinterpretCS, square, sizeof(FbReinterpretCB), FbReinterpretDescriptorSet());
    make.compute(fbWriteColor, FbWriteColorCS, square, sizeof(FbCommonCB), FbWriteDescriptorSet(),
                 FbWriteInputDescriptorSet());
    make.compute(fbWriteDepth, FbWriteDepthCS, square, sizeof(FbCommonCB), FbWriteDescriptorSet(),
                 FbWriteInputDescriptorSet());
    make.compute(fbWriteDepthMS, FbWriteDepthMSCS, square, sizeof(FbCommonCB), FbWriteDescriptorSet(),
                 FbWriteInputDescriptorSet());
    make.compute(rspModify, RSPModifyCS, row, sizeof(RSPModifyCB), RSPModifyDescriptorSet());
    make.compute(rspProcess, RSPProcessCS, row, sizeof(RSPProcessCB), RSPProcessDescriptorSet());
    make.compute(textureDecode, TextureDecodeCS, square, sizeof(TextureDecodeCB), TextureDecodeDescriptorSet());

    // Draws into textures of the storage format, R8G8B8A8 without HDR, and not into colour
    // targets, which are B8G8R8A8 then. With HDR the two formats are the same.
    make.pixel(textureCopy, TextureCopyPS, {.format = colorStorageFormat(usesHDR)}, sizeof(TextureCopyCB),
               TextureCopyDescriptorSet());

    const PixelPass toSwapChain = {.format = swapChainFormat};
    // The nearest and linear pipelines below use the same shader and differ only in the sampler of
    // their set, so the filter is chosen by choosing the pipeline.
    const VideoInterfaceDescriptorSet nearestSet(nearest.borderBorder.get()), linearSet(linear.borderBorder.get());
    make.pixel(videoInterfaceNearest, VideoInterfacePS, toSwapChain, sizeof(VideoInterfaceCB), nearestSet);
    make.pixel(videoInterfaceLinear, VideoInterfacePS, toSwapChain, sizeof(VideoInterfaceCB), linearSet);
    make.pixel(videoInterfaceWhole, VideoInterfaceWholePS, toSwapChain, sizeof(VideoInterfaceCB), nearestSet);
    make.pixel(videoInterfacePixelScaling, VideoInterfacePixelScalingPS, toSwapChain, sizeof(VideoInterfaceCB),
               linearSet);
}

void ShaderLibrary::setupMultisamplingShaders(const RenderInterface& renderInterface, RenderDevice& device,
                                              const RenderMultisampling& multisampling) {
    using namespace Shaders;
    PipelineMaker make(renderInterface, device);
    const RenderFormat format = colorTargetFormat(usesHDR);
    const PixelPass color = {.format = format}, colorMS = {.format = format, .multisampling = multisampling};
    // Depth passes keep the colour format as well, because pixel() gives every pipeline a colour
    // target.
    PixelPass depth = color, depthMS = colorMS;
    depth.writesDepth = depthMS.writesDepth = true;

    make.pixel(fbChangesDrawColor, FbChangesDrawColorPS, colorMS, sizeof(FbChangesDrawCommonCB),
               FbChangesDrawDescriptorSet());
    make.pixel(fbChangesDrawDepth, FbChangesDrawDepthPS, depthMS, sizeof(FbChangesDrawCommonCB),
               FbChangesDrawDescriptorSet());

    const RenderTargetCopyDescriptorSet copySet;
    make.pixel(depthToColorCopy, DepthToColorCopyPS, color, sizeof(RenderTargetCopyCB), copySet);
    make.pixel(colorToDepthCopy, ColorToDepthCopyPS, depth, sizeof(RenderTargetCopyCB), copySet);

    // Shaders that read a multisampled texture are made for its number of samples.
    const auto makeMultisampled = [&](Words depthToColor, Words colorToDepth, Words resolveSamples) {
        make.pixel(depthToColorCopyMS, depthToColor, colorMS, sizeof(RenderTargetCopyCB), copySet);
        make.pixel(colorToDepthCopyMS, colorToDepth, depthMS, sizeof(RenderTargetCopyCB), copySet);
        // Reads many samples and writes one, so it takes the single-sampled pass, unlike the two
        // copies above. It is made whatever hardwareResolve says.
        make.pixel(resolve, resolveSamples, color, sizeof(TextureCopyCB), TextureCopyDescriptorSet());
    };
    // Another count, such as 1, matches no case: these three records stay empty on a first call
    // and keep their old pipelines on a later one.
    switch (multisampling.sampleCount) {
    case 2: makeMultisampled(DepthToColorCopyMS2PS, ColorToDepthCopyMS2PS, Resolve2PS); break;
    case 4: makeMultisampled(DepthToColorCopyMS4PS, ColorToDepthCopyMS4PS, Resolve4PS); break;
    case 8: makeMultisampled(DepthToColorCopyMS8PS, ColorToDepthCopyMS8PS, Resolve8PS); break;
    }

    // Both are made whatever the sample count. They take the same constants and sets, in the same
    // order.
    make.compute(rspVertexTestZ, RSPVertexTestZCS, single, sizeof(RSPVertexTestZCB), RSPVertexTestZDescriptorSet(),
                 FramebufferDescriptorSet());
    make.compute(rspVertexTestZMS, RSPVertexTestZMSCS, single, sizeof(RSPVertexTestZCB), RSPVertexTestZDescriptorSet(),
                 FramebufferDescriptorSet());
}

// postProcess and visualization are made for the given sample count, and
// setupMultisamplingShaders() doesn't remake them, so they fit other targets only after another
// call of this.
void ShaderLibrary::setupSpareShaders(const RenderInterface& renderInterface, RenderDevice& device,
                                      const RenderMultisampling& multisampling) {
    using namespace Shaders;
    PipelineMaker make(renderInterface, device);
    const PixelPass blendedMS = {
        .format = colorTargetFormat(usesHDR), .multisampling = multisampling, .blend = alphaBlend};

    make.compute(bicubic, BicubicCS, square, sizeof(BicubicCB), BicubicDescriptorSet(*this));
    make.compute(textureFilter, TextureFilterCS, square, sizeof(TextureCB), TextureFilterDescriptorSet(*this));
    make.compute(histogramAverage, HistogramAverageCS, square, sizeof(HistogramAverageCB),
                 HistogramAverageDescriptorSet());
    make.compute(histogramClear, HistogramClearCS, square, 0, HistogramClearDescriptorSet());
    make.compute(histogramSet, HistogramSetCS, single, sizeof(HistogramSetCB), HistogramSetDescriptorSet());
    make.compute(luminanceHistogram, LuminanceHistogramCS, square, sizeof(LuminanceHistogramCB),
                 LuminanceHistogramDescriptorSet());
    make.compute(rspSmoothNormal, RSPSmoothNormalCS, row, sizeof(RSPSmoothNormalCB), RSPSmoothNormalDescriptorSet());
    make.compute(rspWorld, RSPWorldCS, row, sizeof(RSPWorldCB), RSPWorldDescriptorSet());
    make.pixel(compose, ComposePS, {.format = RenderFormat::R32G32B32A32_FLOAT, .blend = alphaBlend}, 0,
               ComposeDescriptorSet(*this));
    make.pixel(postProcess, PostProcessPS, blendedMS, 0, PostProcessDescriptorSet(*this));
    const RenderDeviceCapabilities& capabilities = device.getCapabilities();
    using TexturesSet = RasterTexturesDescriptorSet;
    // Four sets by place: 0 the main one, 1 the textures, 2 TMEM, 3 the framebuffer. The two
    // texture sets are of one type and differ in their Kind.
    make.pixel(visualization, VisualizationPS, blendedMS, 0, MainDescriptorSet(*this, capabilities.raytracing),
               TexturesSet(TexturesSet::Kind::Textures, capabilities),
               TexturesSet(TexturesSet::Kind::TMEM, capabilities), FramebufferDescriptorSet());
}

} // namespace Ulvo
