/*
 * Turns the renderer's descriptions of compute, graphics and ray-tracing pipelines into Vulkan
 * pipeline objects. Small switches translate the renderer's enums, Specialisation and stageOf
 * describe the shader stages, and each constructor gathers local structures that point at one
 * another and hands them to a single Vulkan call. These locals have to live until that call
 * returns. Constructors don't throw when Vulkan refuses: the handle stays null, which isValid
 * reports. The graphics pipeline makes its own render pass first, and the ray-tracing one also
 * records under which name each shader group can be found, for getProgram.
 */
#include "renderer/gpu/vulkan/vulkan_pipeline.hpp"

#include "renderer/gpu/vulkan/vulkan_conversions.hpp"
#include "renderer/gpu/vulkan/vulkan_device.hpp"
#include "renderer/gpu/vulkan/vulkan_pipeline_layout.hpp"
#include "renderer/gpu/vulkan/vulkan_result.hpp"
#include "renderer/gpu/vulkan/vulkan_shader.hpp"
#include "renderer/gpu/vulkan/vulkan_texture.hpp"

#include <cstddef>
#include <optional>
#include <span>

namespace Ulvo {

// A value without a counterpart yields MAX_ENUM, which is no valid topology for Vulkan; the other
// translations below treat unknown values in the same way. A strip shares vertices between
// neighbours: five vertices make three triangles, where a list needs nine.
static VkPrimitiveTopology topologyToVulkan(RenderPrimitiveTopology topology) {
    switch (topology) {
    case RenderPrimitiveTopology::POINT_LIST: return VK_PRIMITIVE_TOPOLOGY_POINT_LIST;
    case RenderPrimitiveTopology::LINE_LIST: return VK_PRIMITIVE_TOPOLOGY_LINE_LIST;
    case RenderPrimitiveTopology::TRIANGLE_LIST: return VK_PRIMITIVE_TOPOLOGY_TRIANGLE_LIST;
    case RenderPrimitiveTopology::TRIANGLE_STRIP: return VK_PRIMITIVE_TOPOLOGY_TRIANGLE_STRIP;
    case RenderPrimitiveTopology::TRIANGLE_FAN: return VK_PRIMITIVE_TOPOLOGY_TRIANGLE_FAN;
    default: return VK_PRIMITIVE_TOPOLOGY_MAX_ENUM;
    }
}

static VkCullModeFlags cullModeToVulkan(RenderCullMode mode) {
    switch (mode) {
    case RenderCullMode::NONE: return VK_CULL_MODE_NONE;
    case RenderCullMode::FRONT: return VK_CULL_MODE_FRONT_BIT;
    case RenderCullMode::BACK: return VK_CULL_MODE_BACK_BIT;
    default: return VK_CULL_MODE_FLAG_BITS_MAX_ENUM;
    }
}

// Per-instance data moves on by one element for each instance, per-vertex data for each vertex.
static VkVertexInputRate inputRateToVulkan(RenderInputSlotClassification classification) {
    switch (classification) {
    case RenderInputSlotClassification::PER_VERTEX_DATA: return VK_VERTEX_INPUT_RATE_VERTEX;
    case RenderInputSlotClassification::PER_INSTANCE_DATA: return VK_VERTEX_INPUT_RATE_INSTANCE;
    default: return VK_VERTEX_INPUT_RATE_MAX_ENUM;
    }
}

// The INV_ factors are one minus the value: with a source alpha of 0.25, INV_SRC_ALPHA weighs by
// 0.75. The SRC1 factors read the second colour that the fragment shader puts out, which the
// device must support as dual-source blending.
static VkBlendFactor blendFactorToVulkan(RenderBlend blend) {
    switch (blend) {
    case RenderBlend::ZERO: return VK_BLEND_FACTOR_ZERO;
    case RenderBlend::ONE: return VK_BLEND_FACTOR_ONE;
    case RenderBlend::SRC_COLOR: return VK_BLEND_FACTOR_SRC_COLOR;
    case RenderBlend::INV_SRC_COLOR: return VK_BLEND_FACTOR_ONE_MINUS_SRC_COLOR;
    case RenderBlend::SRC_ALPHA: return VK_BLEND_FACTOR_SRC_ALPHA;
    case RenderBlend::INV_SRC_ALPHA: return VK_BLEND_FACTOR_ONE_MINUS_SRC_ALPHA;
    case RenderBlend::DEST_ALPHA: return VK_BLEND_FACTOR_DST_ALPHA;
    case RenderBlend::INV_DEST_ALPHA: return VK_BLEND_FACTOR_ONE_MINUS_DST_ALPHA;
    case RenderBlend::DEST_COLOR: return VK_BLEND_FACTOR_DST_COLOR;
    case RenderBlend::INV_DEST_COLOR: return VK_BLEND_FACTOR_ONE_MINUS_DST_COLOR;
    case RenderBlend::SRC_ALPHA_SAT: return VK_BLEND_FACTOR_SRC_ALPHA_SATURATE;
    case RenderBlend::BLEND_FACTOR: return VK_BLEND_FACTOR_CONSTANT_COLOR;
    case RenderBlend::INV_BLEND_FACTOR: return VK_BLEND_FACTOR_ONE_MINUS_CONSTANT_COLOR;
    case RenderBlend::SRC1_COLOR: return VK_BLEND_FACTOR_SRC1_COLOR;
    case RenderBlend::INV_SRC1_COLOR: return VK_BLEND_FACTOR_ONE_MINUS_SRC1_COLOR;
    case RenderBlend::SRC1_ALPHA: return VK_BLEND_FACTOR_SRC1_ALPHA;
    case RenderBlend::INV_SRC1_ALPHA: return VK_BLEND_FACTOR_ONE_MINUS_SRC1_ALPHA;
    default: return VK_BLEND_FACTOR_MAX_ENUM;
    }
}

// SUBTRACT takes the destination from the source and REV_SUBTRACT the source from the destination:
// for weighted values of 0.75 and 0.5 they give 0.25 and -0.25. MIN and MAX leave the blend
// factors out of account.
static VkBlendOp blendOperationToVulkan(RenderBlendOperation operation) {
    switch (operation) {
    case RenderBlendOperation::ADD: return VK_BLEND_OP_ADD;
    case RenderBlendOperation::SUBTRACT: return VK_BLEND_OP_SUBTRACT;
    case RenderBlendOperation::REV_SUBTRACT: return VK_BLEND_OP_REVERSE_SUBTRACT;
    case RenderBlendOperation::MIN: return VK_BLEND_OP_MIN;
    case RenderBlendOperation::MAX: return VK_BLEND_OP_MAX;
    default: return VK_BLEND_OP_MAX_ENUM;
    }
}

// REVERSE inverts the destination and INVERTED the source. For source bits 1100 and destination
// bits 1010, AND_REVERSE gives 0100, AND_INVERTED 0010, OR_REVERSE 1101 and OR_INVERTED 1011.
static VkLogicOp logicOperationToVulkan(RenderLogicOperation operation) {
    switch (operation) {
    case RenderLogicOperation::CLEAR: return VK_LOGIC_OP_CLEAR;
    case RenderLogicOperation::SET: return VK_LOGIC_OP_SET;
    case RenderLogicOperation::COPY: return VK_LOGIC_OP_COPY;
    case RenderLogicOperation::COPY_INVERTED: return VK_LOGIC_OP_COPY_INVERTED;
    case RenderLogicOperation::NOOP: return VK_LOGIC_OP_NO_OP;
    case RenderLogicOperation::INVERT: return VK_LOGIC_OP_INVERT;
    case RenderLogicOperation::AND: return VK_LOGIC_OP_AND;
    case RenderLogicOperation::NAND: return VK_LOGIC_OP_NAND;
    case RenderLogicOperation::OR: return VK_LOGIC_OP_OR;
    case RenderLogicOperation::NOR: return VK_LOGIC_OP_NOR;
    case RenderLogicOperation::XOR: return VK_LOGIC_OP_XOR;
    case RenderLogicOperation::EQUIV: return VK_LOGIC_OP_EQUIVALENT;
    case RenderLogicOperation::AND_REVERSE: return VK_LOGIC_OP_AND_REVERSE;
    case RenderLogicOperation::AND_INVERTED: return VK_LOGIC_OP_AND_INVERTED;
    case RenderLogicOperation::OR_REVERSE: return VK_LOGIC_OP_OR_REVERSE;
    case RenderLogicOperation::OR_INVERTED: return VK_LOGIC_OP_OR_INVERTED;
    default: return VK_LOGIC_OP_MAX_ENUM;
    }
}

// Gives a single stage bit, as each symbol of a library becomes a pipeline stage of its own.
static VkShaderStageFlagBits stageToVulkan(RenderRaytracingShaderType type) {
    switch (type) {
    case RenderRaytracingShaderType::RAYGEN: return VK_SHADER_STAGE_RAYGEN_BIT_KHR;
    case RenderRaytracingShaderType::MISS: return VK_SHADER_STAGE_MISS_BIT_KHR;
    case RenderRaytracingShaderType::CLOSEST_HIT: return VK_SHADER_STAGE_CLOSEST_HIT_BIT_KHR;
    case RenderRaytracingShaderType::ANY_HIT: return VK_SHADER_STAGE_ANY_HIT_BIT_KHR;
    case RenderRaytracingShaderType::INTERSECTION: return VK_SHADER_STAGE_INTERSECTION_BIT_KHR;
    case RenderRaytracingShaderType::CALLABLE: return VK_SHADER_STAGE_CALLABLE_BIT_KHR;
    default: return VK_SHADER_STAGE_FLAG_BITS_MAX_ENUM;
    }
}

// Vulkan reads the values where the description has them.
class Specialisation {
public:
    // The constants aren't copied: info keeps the caller's pointer as its data, so the array must
    // outlive the creation of the pipeline. Each entry gives the byte offset of one value within
    // that array. If an element took 8 bytes with its value at byte 4, the first two values would
    // be found at offsets 4 and 12.
    Specialisation(const RenderSpecConstant* constants, uint32_t count) : entries(count) {
        for (uint32_t i = 0; i < count; ++i)
            entries[i] = {constants[i].index, uint32_t(i * sizeof *constants + offsetof(RenderSpecConstant, value)),
                          sizeof constants->value};
        // The data size covers whole elements, so that every offset plus the size of its value
        // lies inside it.
        info = {count, entries.data(), count * sizeof *constants, constants};
    }
    // A copy's info would still point to the entries of the object it was copied from. Deleting
    // the copy also leaves the class without a move, so objects stay at the address that get()
    // gives out.
    Specialisation(const Specialisation&) = delete;

    // Null means no specialisation, so the constants keep the defaults that the shader gives them.
    const VkSpecializationInfo* get() const { return entries.empty() ? nullptr : &info; }

private:
    // Sized once in the constructor and not resized afterwards, since info points into its
    // storage.
    std::vector<VkSpecializationMapEntry> entries;
    VkSpecializationInfo info;
};

// The result only borrows: the entry point's name belongs to the shader and the specialisation
// info to the object passed in. Both must stay alive and in place until the pipeline is created.
// The shader mustn't be null and must be a VulkanShader, because the cast doesn't check.
static VkPipelineShaderStageCreateInfo stageOf(VkShaderStageFlagBits stage, const RenderShader* shader,
                                               const Specialisation& specialisation) {
    const auto* vulkanShader = static_cast<const VulkanShader*>(shader);
    return {.sType = VK_STRUCTURE_TYPE_PIPELINE_SHADER_STAGE_CREATE_INFO,
            .stage = stage,
            .module = vulkanShader->handle,
            .pName = vulkanShader->entryPointName.c_str(),
            .pSpecializationInfo = specialisation.get()};
}

// An unchecked cast: the layout has to be one of Vulkan's, and the callers read through the result
// at once, so it mustn't be null either.
static const VulkanPipelineLayout* vulkanLayout(const RenderPipelineLayout* layout) {
    return static_cast<const VulkanPipelineLayout*>(layout);
}

// Builds a pass with one subpass. The colour attachments come first, in the order of their
// formats, and the depth attachment follows them; a framebuffer must list its views in this same
// order.
VkRenderPass createVulkanRenderPass(VulkanDevice* device, const RenderFormat* colorFormats, uint32_t colorFormatsCount,
                                    RenderFormat depthFormat, uint32_t sampleCount, bool depthReadOnly) {
    // Earlier contents are loaded and the results stored, so a pass can be interrupted and resumed
    // without losing colour or depth. The initial and final layouts are the same, so the pass
    // changes no layout: images must already be in theirs when it begins. Stencil contents aren't
    // kept.
    const auto attachment = [sampleCount](RenderFormat format, VkImageLayout layout) {
        // The cast works because Vulkan's sample count bits have the value of the count itself: 4
        // is VK_SAMPLE_COUNT_4_BIT. Only powers of two up to 64 are valid.
        return VkAttachmentDescription{.format = formatToVulkan(format),
                                       .samples = VkSampleCountFlagBits(sampleCount),
                                       .loadOp = VK_ATTACHMENT_LOAD_OP_LOAD,
                                       .storeOp = VK_ATTACHMENT_STORE_OP_STORE,
                                       .stencilLoadOp = VK_ATTACHMENT_LOAD_OP_DONT_CARE,
                                       .stencilStoreOp = VK_ATTACHMENT_STORE_OP_DONT_CARE,
                                       .initialLayout = layout,
                                       .finalLayout = layout};
    };
    std::vector<VkAttachmentDescription> attachments;
    std::vector<VkAttachmentReference> colors;
    for (const RenderFormat format : std::span(colorFormats, colorFormatsCount)) {
        // The size before the push is the index of the attachment pushed next, so the location of
        // a fragment output, its reference and its attachment all carry the same number.
        colors.push_back({uint32_t(colors.size()), VK_IMAGE_LAYOUT_COLOR_ATTACHMENT_OPTIMAL});
        attachments.push_back(attachment(format, VK_IMAGE_LAYOUT_COLOR_ATTACHMENT_OPTIMAL));
    }
    // Depth comes right after the colours: with two colour formats it is attachment 2. The
    // reference is filled in even without a depth format, but the subpass doesn't point to it
    // then.
    const VkAttachmentReference depth{colorFormatsCount, depthReadOnly
                                                             ? VK_IMAGE_LAYOUT_DEPTH_STENCIL_READ_ONLY_OPTIMAL
                                                             : VK_IMAGE_LAYOUT_DEPTH_STENCIL_ATTACHMENT_OPTIMAL};
    const bool hasDepth = depthFormat != RenderFormat::UNKNOWN;
    if (hasDepth) attachments.push_back(attachment(depthFormat, depth.layout));
    // Storing counts as a write in Vulkan's synchronisation even when no depth was changed. With
    // NONE the contents are kept without that write, which suits an image that is read elsewhere
    // at the same time. It relies on the depth attachment having just been pushed last.
    if (hasDepth && depthReadOnly && device->loadStoreOpNoneSupported)
        attachments.back().storeOp = VK_ATTACHMENT_STORE_OP_NONE;

    const VkSubpassDescription subpass{.pipelineBindPoint = VK_PIPELINE_BIND_POINT_GRAPHICS,
                                       .colorAttachmentCount = colorFormatsCount,
                                       .pColorAttachments = colors.data(),
                                       .pDepthStencilAttachment = hasDepth ? &depth : nullptr};
    // A pass that was left for a copy or a dispatch goes on where it stopped.
    constexpr VkPipelineStageFlags stages = VK_PIPELINE_STAGE_COLOR_ATTACHMENT_OUTPUT_BIT |
                                            VK_PIPELINE_STAGE_EARLY_FRAGMENT_TESTS_BIT |
                                            VK_PIPELINE_STAGE_LATE_FRAGMENT_TESTS_BIT;
    // Only writes have to be made available by the source side; earlier reads need no more than
    // the ordering of the stages. The destination side includes reads as well, because loading,
    // blending and depth tests read what was drawn before.
    constexpr VkAccessFlags writes =
        VK_ACCESS_COLOR_ATTACHMENT_WRITE_BIT | VK_ACCESS_DEPTH_STENCIL_ATTACHMENT_WRITE_BIT;
    constexpr VkAccessFlags reads = VK_ACCESS_COLOR_ATTACHMENT_READ_BIT | VK_ACCESS_DEPTH_STENCIL_ATTACHMENT_READ_BIT;
    const VkSubpassDependency afterEarlierPasses{.srcSubpass = VK_SUBPASS_EXTERNAL,
                                                 .dstSubpass = 0,
                                                 .srcStageMask = stages,
                                                 .dstStageMask = stages,
                                                 .srcAccessMask = writes,
                                                 .dstAccessMask = writes | reads};
    const VkRenderPassCreateInfo info{.sType = VK_STRUCTURE_TYPE_RENDER_PASS_CREATE_INFO,
                                      .attachmentCount = uint32_t(attachments.size()),
                                      .pAttachments = attachments.data(),
                                      .subpassCount = 1,
                                      .pSubpasses = &subpass,
                                      .dependencyCount = 1,
                                      .pDependencies = &afterEarlierPasses};
    // Stays null if the call fails, and the caller has to check for that. On success the caller
    // owns the pass and must destroy it.
    VkRenderPass renderPass = VK_NULL_HANDLE;
    succeeded(vkCreateRenderPass(device->handle, &info, nullptr, &renderPass), "vkCreateRenderPass");
    return renderPass;
}

// The device isn't owned and must still exist here, and the GPU must have finished all work that
// uses the pipeline. A handle is null when creation failed.
VulkanPipeline::~VulkanPipeline() {
    if (handle) vkDestroyPipeline(device->handle, handle, nullptr);
}

// Unlike the graphics stages, the compute shader is required and isn't checked for null.
VulkanComputePipeline::VulkanComputePipeline(VulkanDevice* device, const RenderComputePipelineDesc& desc)
    : VulkanPipeline(device, VK_PIPELINE_BIND_POINT_COMPUTE) {
    const Specialisation specialisation(desc.specConstants, desc.specConstantsCount);
    const VkComputePipelineCreateInfo info{.sType = VK_STRUCTURE_TYPE_COMPUTE_PIPELINE_CREATE_INFO,
                                           .stage =
                                               stageOf(VK_SHADER_STAGE_COMPUTE_BIT, desc.computeShader, specialisation),
                                           .layout = vulkanLayout(desc.pipelineLayout)->handle};
    succeeded(vkCreateComputePipelines(device->handle, VK_NULL_HANDLE, 1, &info, nullptr, &handle),
              "vkCreateComputePipelines");
}

// Collects the fixed state piece by piece and creates the pipeline at the end. Only viewport and
// scissor are left to be set while recording; a change to anything else in the description takes
// another pipeline.
VulkanGraphicsPipeline::VulkanGraphicsPipeline(VulkanDevice* device, const RenderGraphicsPipelineDesc& desc)
    : VulkanPipeline(device, VK_PIPELINE_BIND_POINT_GRAPHICS) {
    const Specialisation specialisation(desc.specConstants, desc.specConstantsCount);
    std::vector<VkPipelineShaderStageCreateInfo> stages;
    // Shaders that are null are skipped, so a pipeline without a geometry shader, or a depth-only
    // one without a pixel shader, simply has fewer stages. All stages share the one set of
    // constants.
    const auto addStage = [&](VkShaderStageFlagBits stage, const RenderShader* shader) {
        if (shader) stages.push_back(stageOf(stage, shader, specialisation));
    };
    addStage(VK_SHADER_STAGE_VERTEX_BIT, desc.vertexShader);
    addStage(VK_SHADER_STAGE_GEOMETRY_BIT, desc.geometryShader);
    addStage(VK_SHADER_STAGE_FRAGMENT_BIT, desc.pixelShader);

    // Elements refer to a slot by its index, not by its position in this array, so slot indices
    // may have gaps but mustn't repeat.
    std::vector<VkVertexInputBindingDescription> slots;
    for (const RenderInputSlot& slot : std::span(desc.inputSlots, desc.inputSlotsCount))
        slots.push_back({slot.index, slot.stride, inputRateToVulkan(slot.classification)});
    std::vector<VkVertexInputAttributeDescription> elements;
    for (const RenderInputElement& element : std::span(desc.inputElements, desc.inputElementsCount))
        elements.push_back(
            {element.location, element.slotIndex, formatToVulkan(element.format), element.alignedByteOffset});
    const VkPipelineVertexInputStateCreateInfo vertexInput{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_VERTEX_INPUT_STATE_CREATE_INFO,
        .vertexBindingDescriptionCount = uint32_t(slots.size()),
        .pVertexBindingDescriptions = slots.data(),
        .vertexAttributeDescriptionCount = uint32_t(elements.size()),
        .pVertexAttributeDescriptions = elements.data()};

    // Primitive restart stays off, so no index value cuts a strip in two.
    const VkPipelineInputAssemblyStateCreateInfo inputAssembly{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_INPUT_ASSEMBLY_STATE_CREATE_INFO,
        .topology = topologyToVulkan(desc.primitiveTopology)};

    // The counts are needed even though the viewport and scissor themselves are dynamic. Both must
    // be set on the command buffer before drawing.
    const VkPipelineViewportStateCreateInfo viewport{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_VIEWPORT_STATE_CREATE_INFO, .viewportCount = 1, .scissorCount = 1};
    static constexpr VkDynamicState dynamicStates[] = {VK_DYNAMIC_STATE_VIEWPORT, VK_DYNAMIC_STATE_SCISSOR};
    const VkPipelineDynamicStateCreateInfo dynamic{.sType = VK_STRUCTURE_TYPE_PIPELINE_DYNAMIC_STATE_CREATE_INFO,
                                                   .dynamicStateCount = uint32_t(std::size(dynamicStates)),
                                                   .pDynamicStates = dynamicStates};

    // Vulkan has a switch for clamping where the description has one for clipping, hence the
    // negation: with clipping off, geometry beyond the near and far planes is kept and its depth
    // clamped. Clockwise triangles are the front, so culling BACK drops the counter-clockwise
    // ones.
    const VkPipelineRasterizationStateCreateInfo rasterization{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_RASTERIZATION_STATE_CREATE_INFO,
        .depthClampEnable = !desc.depthClipEnabled,
        .polygonMode = VK_POLYGON_MODE_FILL,
        .cullMode = cullModeToVulkan(desc.cullMode),
        .frontFace = VK_FRONT_FACE_CLOCKWISE,
        .lineWidth = 1.0f};

    // Declared out here because the info copied below holds a pointer to the sample positions; the
    // object has to last until the pipeline is created.
    std::optional<VulkanSampleLocations> locations;
    VkPipelineSampleLocationsStateCreateInfoEXT sampleLocations{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_SAMPLE_LOCATIONS_STATE_CREATE_INFO_EXT, .sampleLocationsEnable = VK_TRUE};
    if (desc.multisampling.sampleLocationsEnabled)
        sampleLocations.sampleLocationsInfo = locations.emplace(device, desc.multisampling).info;
    // The sample locations are chained in only when they were asked for; otherwise the structure
    // above goes unused and the standard positions apply.
    const VkPipelineMultisampleStateCreateInfo multisample{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_MULTISAMPLE_STATE_CREATE_INFO,
        .pNext = locations ? &sampleLocations : nullptr,
        .rasterizationSamples = VkSampleCountFlagBits(desc.multisampling.sampleCount),
        .alphaToCoverageEnable = desc.alphaToCoverageEnabled};

    // Stencil and depth bounds tests stay off, as their fields are left at zero.
    const VkPipelineDepthStencilStateCreateInfo depthStencil{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_DEPTH_STENCIL_STATE_CREATE_INFO,
        .depthTestEnable = desc.depthEnabled,
        .depthWriteEnable = desc.depthWriteEnabled,
        .depthCompareOp = comparisonToVulkan(desc.depthFunction),
        .maxDepthBounds = 1.0f};

    // One state for each render target, in the order of the colour attachments. Vulkan wants as
    // many states as the subpass has colour attachments, which holds since both come from
    // renderTargetCount. The write mask is passed on as it is, so its bits must be those of
    // Vulkan.
    std::vector<VkPipelineColorBlendAttachmentState> blends;
    for (const RenderBlendDesc& blend : std::span(desc.renderTargetBlend, desc.renderTargetCount))
        blends.push_back({.blendEnable = blend.blendEnabled,
                          .srcColorBlendFactor = blendFactorToVulkan(blend.srcBlend),
                          .dstColorBlendFactor = blendFactorToVulkan(blend.dstBlend),
                          .colorBlendOp = blendOperationToVulkan(blend.blendOp),
                          .srcAlphaBlendFactor = blendFactorToVulkan(blend.srcBlendAlpha),
                          .dstAlphaBlendFactor = blendFactorToVulkan(blend.dstBlendAlpha),
                          .alphaBlendOp = blendOperationToVulkan(blend.blendOpAlpha),
                          .colorWriteMask = blend.renderTargetWriteMask});
    // The logic operation counts only while it is enabled, and then Vulkan ignores blending for
    // all targets.
    const VkPipelineColorBlendStateCreateInfo colorBlend{.sType =
                                                             VK_STRUCTURE_TYPE_PIPELINE_COLOR_BLEND_STATE_CREATE_INFO,
                                                         .logicOpEnable = desc.logicOpEnabled,
                                                         .logicOp = logicOperationToVulkan(desc.logicOp),
                                                         .attachmentCount = uint32_t(blends.size()),
                                                         .pAttachments = blends.data()};

    // Drawing may happen in another pass than this one, as long as the two are compatible.
    // Compatibility depends on formats and sample counts, not on layouts or on load and store
    // operations, so the writable depth used here also fits a pass whose depth is read-only.
    renderPass = createVulkanRenderPass(device, desc.renderTargetFormat, desc.renderTargetCount, desc.depthTargetFormat,
                                        desc.multisampling.sampleCount);
    // Without a render pass there is nothing to create the pipeline against; the handle remains
    // null and the pipeline invalid.
    if (!renderPass) return;

    const VkGraphicsPipelineCreateInfo info{.sType = VK_STRUCTURE_TYPE_GRAPHICS_PIPELINE_CREATE_INFO,
                                            .stageCount = uint32_t(stages.size()),
                                            .pStages = stages.data(),
                                            .pVertexInputState = &vertexInput,
                                            .pInputAssemblyState = &inputAssembly,
                                            .pViewportState = &viewport,
                                            .pRasterizationState = &rasterization,
                                            .pMultisampleState = &multisample,
                                            .pDepthStencilState = &depthStencil,
                                            .pColorBlendState = &colorBlend,
                                            .pDynamicState = &dynamic,
                                            .layout = vulkanLayout(desc.pipelineLayout)->handle,
                                            .renderPass = renderPass};
    succeeded(vkCreateGraphicsPipelines(device->handle, VK_NULL_HANDLE, 1, &info, nullptr, &handle),
              "vkCreateGraphicsPipelines");
}

// Runs before the base class destroys the pipeline. That order is allowed, because a pipeline no
// longer accesses its render pass once it has been created.
VulkanGraphicsPipeline::~VulkanGraphicsPipeline() {
    if (renderPass) vkDestroyRenderPass(device->handle, renderPass, nullptr);
}

// Shaders become stages first, then groups are formed from stage indices. Take a library with a
// ray generation, a closest-hit and a miss shader, plus one hit group: the stages are 0, 1 and 2,
// and the groups are ray generation 0, miss 1 and the hit group 2, which refers to stage 1.
VulkanRaytracingPipeline::VulkanRaytracingPipeline(VulkanDevice* device, const RenderRaytracingPipelineDesc& desc)
    : VulkanPipeline(device, VK_PIPELINE_BIND_POINT_RAY_TRACING_KHR),
      descriptorSetCount(uint32_t(vulkanLayout(desc.pipelineLayout)->setLayouts.size())) {
    // The stages keep pointers into these objects. Held by unique_ptr, they stay where they are
    // while the vector grows.
    std::vector<std::unique_ptr<Specialisation>> specialisations;
    std::vector<VkPipelineShaderStageCreateInfo> stages;
    std::unordered_map<std::string, uint32_t> stageIndices;
    std::vector<VkRayTracingShaderGroupCreateInfoKHR> groups;
    const auto addGroup = [&](const char* name, VkRayTracingShaderGroupTypeKHR type, uint32_t general,
                              uint32_t closestHit, uint32_t anyHit, uint32_t intersection) {
        // The index is taken before the push, so it is the group's position in the pipeline. A
        // name used twice leads to the later group, though both remain in the list.
        groupIndices[name] = uint32_t(groups.size());
        groups.push_back({.sType = VK_STRUCTURE_TYPE_RAY_TRACING_SHADER_GROUP_CREATE_INFO_KHR,
                          .type = type,
                          .generalShader = general,
                          .closestHitShader = closestHit,
                          .anyHitShader = anyHit,
                          .intersectionShader = intersection});
    };

    for (const RenderRaytracingPipelineLibrary& library : std::span(desc.libraries, desc.librariesCount))
        for (const RenderRaytracingPipelineLibrarySymbol& symbol : std::span(library.symbols, library.symbolsCount)) {
            specialisations.push_back(
                std::make_unique<Specialisation>(symbol.specConstants, symbol.specConstantsCount));
            const uint32_t index = uint32_t(stages.size());
            stages.push_back(stageOf(stageToVulkan(symbol.type), library.shader, *specialisations.back()));
            // A library can hold many entry points, so the symbol's name replaces the one that
            // stageOf took from the shader.
            stages.back().pName = symbol.importName;

            // Hit groups and getProgram know a shader by its exported name, if it has one. This
            // allows the same entry point to appear several times with different constants.
            const char* name = symbol.exportName ? symbol.exportName : symbol.importName;
            stageIndices[name] = index;
            using enum RenderRaytracingShaderType;
            // These shaders stand alone, so each gets a general group of its own. Closest-hit,
            // any-hit and intersection shaders can be reached only through the hit groups below.
            if (symbol.type == RAYGEN || symbol.type == MISS || symbol.type == CALLABLE)
                addGroup(name, VK_RAY_TRACING_SHADER_GROUP_TYPE_GENERAL_KHR, index, VK_SHADER_UNUSED_KHR,
                         VK_SHADER_UNUSED_KHR, VK_SHADER_UNUSED_KHR);
        }

    // A null name means that the group does without this shader. A name that isn't known is
    // reported and then treated likewise, so creation carries on.
    const auto stageNamed = [&](const char* name) {
        if (!name) return VK_SHADER_UNUSED_KHR;
        if (const auto found = stageIndices.find(name); found != stageIndices.end()) return found->second;
        std::fprintf(stderr, "No shader of the ray-tracing pipeline is called %s.\n", name);
        return VK_SHADER_UNUSED_KHR;
    };
    // Handled after all libraries, so a hit group may name shaders from any of them, whatever
    // their order.
    for (const RenderRaytracingPipelineHitGroup& group : std::span(desc.hitGroups, desc.hitGroupsCount)) {
        // The intersection shader decides the type of the group: without one the group is hit by
        // triangles, with one by procedural geometry, for which Vulkan requires it.
        const uint32_t intersection = stageNamed(group.intersectionName);
        addGroup(group.hitGroupName,
                 intersection == VK_SHADER_UNUSED_KHR ? VK_RAY_TRACING_SHADER_GROUP_TYPE_TRIANGLES_HIT_GROUP_KHR
                                                      : VK_RAY_TRACING_SHADER_GROUP_TYPE_PROCEDURAL_HIT_GROUP_KHR,
                 VK_SHADER_UNUSED_KHR, stageNamed(group.closestHitName), stageNamed(group.anyHitName), intersection);
    }

    const VkRayTracingPipelineCreateInfoKHR info{.sType = VK_STRUCTURE_TYPE_RAY_TRACING_PIPELINE_CREATE_INFO_KHR,
                                                 .stageCount = uint32_t(stages.size()),
                                                 .pStages = stages.data(),
                                                 .groupCount = uint32_t(groups.size()),
                                                 .pGroups = groups.data(),
                                                 .maxPipelineRayRecursionDepth = desc.maxRecursionDepth,
                                                 .layout = vulkanLayout(desc.pipelineLayout)->handle};
    // groupCount stays 0 unless creation succeeds, whereas groupIndices is already filled by then.
    if (succeeded(
            vkCreateRayTracingPipelinesKHR(device->handle, VK_NULL_HANDLE, VK_NULL_HANDLE, 1, &info, nullptr, &handle),
            "vkCreateRayTracingPipelinesKHR"))
        groupCount = uint32_t(groups.size());
}

// Looks up without inserting. An unknown name is reported and gives a default program, so callers
// get no other sign of the failure. Closest-hit, any-hit and intersection shaders aren't found by
// their own names, only by their hit group's.
RenderPipelineProgram VulkanRaytracingPipeline::getProgram(const std::string& name) const {
    if (const auto found = groupIndices.find(name); found != groupIndices.end()) return {found->second};
    std::fprintf(stderr, "The ray-tracing pipeline has no program called %s.\n", name.c_str());
    return {};
}

} // namespace Ulvo
