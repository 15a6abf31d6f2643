/*
 * Turns a draw's render modes into the fixed state of a graphics pipeline. RasterPipelineSetup
 * reduces the parameters to a few switches, describeRasterPipeline translates these into depth,
 * culling and blend state, and createRasterPipeline adds the layout and shaders before it asks the
 * device. makeMultisampling supplies the sample pattern that a setup carries along.
 */
#include "renderer/shaders/raster_shader.hpp"

#include "renderer/common/math.hpp"
#include "renderer/common/other_mode.hpp"
#include "renderer/shaders/shader_library.hpp"

#include <algorithm>

namespace Ulvo {

// The blender's inputs that stand for the colour in memory, and for nothing at all.
static constexpr uint32_t memoryColor = 1, zero = 3;

// The colour in memory counts only where its factor isn't zero: m = 1 with b = 3 reads nothing,
// while p = 1 with a = 0 does.
static bool readsMemory(const BlenderInputs& inputs) {
    return (inputs.p == memoryColor && inputs.a != zero) || (inputs.m == memoryColor && inputs.b != zero);
}

static bool needsMemory(const RenderParams& params) {
    const CycleType cycle = cycleType(params.omH);
    if (cycle == CycleType::Fill) return false;
    const BlenderInputs first = blenderInputs(params.omL, 0);
    const BlenderInputs last = cycle == CycleType::Two ? blenderInputs(params.omL, 1) : first;
    // Without ForceBlend only p of the last cycle decides, whatever its factor. The first of two
    // cycles is judged by both of its inputs in either case.
    const bool lastNeeds = params.omL & OtherModeL::ForceBlend ? readsMemory(last) : last.p == memoryColor;
    return lastNeeds || (cycle == CycleType::Two && readsMemory(first));
}

RasterPipelineSetup::RasterPipelineSetup(const RenderParams& params, const RenderMultisampling& multisampling)
    : depthClamp(params.flags & RenderFlag::NoNearClipping),
      addAlpha(params.omL & OtherModeL::CoverageAdd),
      highPrecisionColor(params.flags & RenderFlag::HighPrecisionColor),
      multisampling(multisampling) {
    // Copy draws take no blending, culling or depth state from their modes; only the switches set
    // above apply to them.
    if (cycleType(params.omH) == CycleType::Copy) return;
    alphaBlend = needsMemory(params);
    culling = params.flags & RenderFlag::Culling;
    // A decal lies at the depth of the surface under it, which the LESS comparison would reject.
    depthTest = params.omL & OtherModeL::DepthCompare && !isDecal(params.omL);
    depthWrite = writesDepth(params.omL);
}

RenderGraphicsPipelineDesc describeRasterPipeline(const RasterPipelineSetup& setup) {
    // Static because the returned description keeps pointers to both arrays. Each attribute comes
    // from a tightly packed buffer of its own.
    static constexpr RenderInputSlot slots[] = {{0, sizeof(float4)}, {1, sizeof(float2)}, {2, sizeof(float4)}};
    static constexpr RenderInputElement elements[] = {
        {"POSITION", 0, 0, RenderFormat::R32G32B32A32_FLOAT, 0, 0},
        {"TEXCOORD", 0, 1, RenderFormat::R32G32_FLOAT, 1, 0},
        {"COLOR", 0, 2, RenderFormat::R32G32B32A32_FLOAT, 2, 0},
    };
    // Depth is enabled for writing alone too, since a disabled depth test also stops writes; the
    // comparison is then ALWAYS.
    RenderGraphicsPipelineDesc desc = {
        .depthFunction = setup.depthTest ? RenderComparisonFunction::LESS : RenderComparisonFunction::ALWAYS,
        .multisampling = setup.multisampling,
        .cullMode = setup.culling ? RenderCullMode::FRONT : RenderCullMode::NONE,
        .renderTargetCount = 1,
        .depthTargetFormat = RenderFormat::D32_FLOAT,
        .inputSlots = slots,
        .inputSlotsCount = uint32_t(std::size(slots)),
        .inputElements = elements,
        .inputElementsCount = uint32_t(std::size(elements)),
        .depthClipEnabled = !setup.depthClamp,
        .depthEnabled = setup.depthTest || setup.depthWrite,
        .depthWriteEnabled = setup.depthWrite,
    };
    desc.renderTargetFormat[0] = colorTargetFormat(setup.highPrecisionColor);
    RenderBlendDesc& blend = desc.renderTargetBlend[0];
    blend.blendEnabled = setup.alphaBlend || setup.addAlpha;
    // The factor comes from the pixel shader's second output, which leaves the alpha of the first
    // free for the target. A second alpha of 0.25 keeps 0.75 of the colour in memory.
    if (setup.alphaBlend) blend.dstBlend = RenderBlend::INV_SRC1_ALPHA;
    if (setup.addAlpha) blend.dstBlendAlpha = RenderBlend::ONE;
    return desc;
}

std::unique_ptr<RenderPipeline> createRasterPipeline(RenderDevice& device, const RenderPipelineLayout* layout,
                                                     const RenderShader* vertexShader, const RenderShader* pixelShader,
                                                     const RasterPipelineSetup& setup) {
    RenderGraphicsPipelineDesc desc = describeRasterPipeline(setup);
    desc.pipelineLayout = layout;
    desc.vertexShader = vertexShader;
    desc.pixelShader = pixelShader;
    return device.createGraphicsPipeline(desc);
}

RenderMultisampling makeMultisampling(uint32_t sampleCount, bool sampleLocationsSupported) {
    // In eighths of a pixel from its upper left corner.
    using Locations = std::initializer_list<RenderMultisamplingLocation>;
    static constexpr Locations two = {{2, 2}, {6, 6}}, four = {{3, 1}, {7, 3}, {1, 5}, {5, 7}},
                               eight = {{4, 2}, {3, 5}, {6, 4}, {2, 1}, {1, 6}, {0, 3}, {5, 7}, {7, 0}};

    RenderMultisampling multisampling;
    multisampling.sampleCount = sampleCount;
    if (!sampleLocationsSupported) return multisampling; // the device has places of its own
    multisampling.sampleLocationsEnabled = sampleCount >= 2;
    const Locations& locations = sampleCount == 2   ? two
                                 : sampleCount == 4 ? four
                                 : sampleCount == 8 ? eight
                                                    : Locations();
    // Converts to sixteenths of a pixel from its centre: {2, 2} becomes {-4, -4} and {0, 3}
    // becomes {-8, -2}. For a single sample the list is empty and nothing is written.
    std::ranges::transform(locations, multisampling.sampleLocations, [](RenderMultisamplingLocation location) {
        return RenderMultisamplingLocation{int8_t(location.x * 2 - 8), int8_t(location.y * 2 - 8)};
    });
    return multisampling;
}

} // namespace Ulvo
