/*
 * Builds eight pipelines from one pair of shaders, one for each mix of depth test, depth write and
 * added alpha, plus three for the second draw over dithered ones. The constructor makes the
 * shaders and layout first, then starts threads that fill the eight slots while it makes the other
 * three itself. Nothing locks the slots, so waitForPipelineCreation has to join the threads before
 * a selected pipeline is used. It also frees the shaders, which the threads need until then.
 */
#include "renderer/shaders/raster_ubershader.hpp"

#include "renderer/common/threads.hpp"
#include "renderer/shaders/descriptor_sets.hpp"
#include "renderer/shaders/gpu_records.hpp"
#include "renderer/shaders/shader_library.hpp"

#include "shaders/ubershaders.hpp"

#include <algorithm>

namespace Ulvo {

std::unique_ptr<RenderPipelineLayout> createRasterPipelineLayout(RenderDevice& device, const ShaderLibrary& library) {
    const RenderDeviceCapabilities& capabilities = device.getCapabilities();
    const MainDescriptorSet mainSet(library, capabilities.raytracing);
    const RasterTexturesDescriptorSet textures(RasterTexturesDescriptorSet::Kind::Textures, capabilities);
    const RasterTexturesDescriptorSet memories(RasterTexturesDescriptorSet::Kind::TMEM, capabilities);
    const FramebufferDescriptorSet framebufferSet;

    PipelineLayoutBuilder builder;
    builder.allowInputLayout = true;
    builder.addPushConstant(0, 0, sizeof(RasterParams), RenderShaderStageFlags::VERTEX | RenderShaderStageFlags::PIXEL);
    // The order gives the set numbers 0 to 3, by which the warm-up's draw binds them; a change
    // here has to be made there too.
    builder.addDescriptorSet(mainSet.description());
    builder.addDescriptorSet(textures.description());
    builder.addDescriptorSet(memories.description());
    builder.addDescriptorSet(framebufferSet.description());
    return builder.create(device);
}

RasterShaderUber::RasterShaderUber(RenderDevice& device, RenderShaderFormat format,
                                   const RenderMultisampling& multisampling, const ShaderLibrary& library,
                                   uint32_t threadCount) {
    using namespace Shaders;
    if (format != RenderShaderFormat::SPIRV) return; // there are no others yet
    const auto createShader = [&](std::span<const uint32_t> words, const char* entry) {
        return device.createShader(words.data(), words.size_bytes(), entry, format);
    };
    const bool multisampled = multisampling.sampleCount >= 2;
    const bool indexing = device.getCapabilities().descriptorIndexing;
    const auto pixelWords =
        indexing ? (multisampled ? UberMSPS : UberPS) : (multisampled ? UberBoundMSPS : UberBoundPS);
    vertexShader = createShader(UberVS, "VSMain");
    pixelShader = createShader(pixelWords, "PSMain");
    pipelineLayout = createRasterPipelineLayout(device, library);

    RasterPipelineSetup setup;
    setup.highPrecisionColor = library.usesHDR;
    setup.multisampling = multisampling;
    // One thread runs even for a count of 0, and at most 8, one for each pipeline. With 3 threads
    // the first makes variants 0, 3 and 6, the second 1, 4 and 7, the third 2 and 5.
    const uint32_t step = std::clamp<uint32_t>(threadCount, 1, uint32_t(pipelines.size()));
    for (uint32_t first = 0; first < step; first++)
        pipelineThreads.emplace_back(
            [this, &device, setup, first, step] { createPipelines(device, setup, first, step); });

    setup.depthClamp = true; // they cover what the draws before them did
    RenderGraphicsPipelineDesc desc = describeRasterPipeline(setup);
    desc.pipelineLayout = pipelineLayout.get();
    desc.vertexShader = vertexShader.get();
    desc.depthFunction = RenderComparisonFunction::NEVER;
    RenderBlendDesc& blend = desc.renderTargetBlend[0];
    // Both colours count in full. With 0.5 in the image and 0.1 from the shader, ADD gives 0.6 and
    // REV_SUBTRACT, the image minus the shader, 0.4. The alpha factors keep the image's and leave
    // out the shader's.
    blend = {.blendEnabled = true,
             .srcBlend = RenderBlend::ONE,
             .dstBlend = RenderBlend::ONE,
             .srcBlendAlpha = RenderBlend::ZERO,
             .dstBlendAlpha = RenderBlend::ONE};
    const auto createPostBlend = [&](std::span<const uint32_t> words, RenderBlendOperation operation) {
        const auto shader = createShader(words, "PSMain");
        // `blend` refers into `desc`, so both assignments change what is created. The shader lives
        // only until this call returns, and the next call replaces the pointer.
        desc.pixelShader = shader.get();
        blend.blendOp = operation;
        return device.createGraphicsPipeline(desc);
    };
    postBlendAddPipeline = createPostBlend(PostBlendAddPS, RenderBlendOperation::ADD);
    postBlendSubtractPipeline = createPostBlend(PostBlendSubtractPS, RenderBlendOperation::REV_SUBTRACT);
    postBlendSubtractOnlyPipeline = createPostBlend(PostBlendSubtractOnlyPS, RenderBlendOperation::REV_SUBTRACT);
}

// Running threads still use the members, and destroying a std::thread that isn't joined ends the
// program.
RasterShaderUber::~RasterShaderUber() { waitForPipelineCreation(); }

// The driver does most of its work for the first pipeline, so the others wait for it.
void RasterShaderUber::createPipelines(RenderDevice& device, RasterPipelineSetup setup, uint32_t firstVariant,
                                       uint32_t step) {
    setCurrentThreadName("Ulvo Pipeline");
    // The first thread mustn't wait, as it is the one that counts the latch down after variant 0.
    if (firstVariant != 0) firstPipelineDone.wait();
    for (uint32_t variant = firstVariant; variant < pipelines.size(); variant += step) {
        setup.alphaBlend = true;
        setup.depthClamp = true; // the vertex shader clips where that is wanted
        // The bits match the index in selectPipelineVariant: variant 5 is 1 + 4, depth test and
        // added alpha without depth write.
        setup.depthTest = variant & 1;
        setup.depthWrite = variant & 2;
        setup.addAlpha = variant & 4;
        pipelines[variant] =
            createRasterPipeline(device, pipelineLayout.get(), vertexShader.get(), pixelShader.get(), setup);
        if (variant == 0) firstPipelineDone.count_down();
    }
}

void RasterShaderUber::waitForPipelineCreation() {
    for (std::thread& thread : pipelineThreads) thread.join();
    pipelineThreads.clear();
    vertexShader.reset();
    pixelShader.reset();
}

const RenderPipeline* RasterShaderUber::selectPipelineVariant(const RenderParams& params) const {
    // Only three of the flags are read, so the multisampling can be left empty.
    const RasterPipelineSetup setup(params, {});
    return selectPipelineVariant(setup.depthTest, setup.depthWrite, setup.addAlpha);
}

} // namespace Ulvo
