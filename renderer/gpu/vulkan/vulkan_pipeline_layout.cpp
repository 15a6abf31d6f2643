/*
 * Turns the interface's descriptions of descriptor sets and pipeline layouts into Vulkan layout
 * objects. A pipeline layout builds and owns one VulkanDescriptorSetLayout for each set
 * description, then passes their handles and the push constant ranges to vkCreatePipelineLayout.
 * Each set layout also keeps a table of its ranges, which findRange searches to turn a running
 * descriptor index into a Vulkan binding. Both classes destroy their handles through the device
 * they were made with, so the device must outlive them.
 */
#include "renderer/gpu/vulkan/vulkan_pipeline_layout.hpp"

#include "renderer/gpu/vulkan/vulkan_device.hpp"
#include "renderer/gpu/vulkan/vulkan_result.hpp"
#include "renderer/gpu/vulkan/vulkan_shader.hpp"

#include <span>
#include <utility>

namespace Ulvo {

// A type without a case yields VK_DESCRIPTOR_TYPE_MAX_ENUM, which is no valid descriptor type and
// must not reach Vulkan.
static VkDescriptorType descriptorTypeToVulkan(RenderDescriptorRangeType type) {
    switch (type) {
    case RenderDescriptorRangeType::CONSTANT_BUFFER: return VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER;
    case RenderDescriptorRangeType::FORMATTED_BUFFER: return VK_DESCRIPTOR_TYPE_UNIFORM_TEXEL_BUFFER;
    case RenderDescriptorRangeType::READ_WRITE_FORMATTED_BUFFER: return VK_DESCRIPTOR_TYPE_STORAGE_TEXEL_BUFFER;
    case RenderDescriptorRangeType::TEXTURE: return VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE;
    case RenderDescriptorRangeType::READ_WRITE_TEXTURE: return VK_DESCRIPTOR_TYPE_STORAGE_IMAGE;
    case RenderDescriptorRangeType::SAMPLER: return VK_DESCRIPTOR_TYPE_SAMPLER;
    // Vulkan has one storage buffer type for structured and raw buffers, whether shaders write to
    // them or not.
    case RenderDescriptorRangeType::STRUCTURED_BUFFER:
    case RenderDescriptorRangeType::READ_WRITE_STRUCTURED_BUFFER:
    case RenderDescriptorRangeType::BYTE_ADDRESS_BUFFER:
    case RenderDescriptorRangeType::READ_WRITE_BYTE_ADDRESS_BUFFER: return VK_DESCRIPTOR_TYPE_STORAGE_BUFFER;
    case RenderDescriptorRangeType::ACCELERATION_STRUCTURE: return VK_DESCRIPTOR_TYPE_ACCELERATION_STRUCTURE_KHR;
    default: return VK_DESCRIPTOR_TYPE_MAX_ENUM;
    }
}

// Collects one Vulkan bit for each table entry present in the mask, so VERTEX and PIXEL together
// give the vertex and fragment bits. Flags without an entry are dropped, and NONE gives 0.
static VkShaderStageFlags stagesToVulkan(RenderShaderStageFlags stages) {
    using enum RenderShaderStageFlags;
    static constexpr struct {
        RenderShaderStageFlags flag;
        VkShaderStageFlagBits stage;
    } pairs[] = {
        {VERTEX, VK_SHADER_STAGE_VERTEX_BIT},
        {GEOMETRY, VK_SHADER_STAGE_GEOMETRY_BIT},
        {PIXEL, VK_SHADER_STAGE_FRAGMENT_BIT},
        {COMPUTE, VK_SHADER_STAGE_COMPUTE_BIT},
        {RAYGEN, VK_SHADER_STAGE_RAYGEN_BIT_KHR},
        {ANY_HIT, VK_SHADER_STAGE_ANY_HIT_BIT_KHR},
        {CLOSEST_HIT, VK_SHADER_STAGE_CLOSEST_HIT_BIT_KHR},
        {MISS, VK_SHADER_STAGE_MISS_BIT_KHR},
        {INTERSECTION, VK_SHADER_STAGE_INTERSECTION_BIT_KHR},
        {CALLABLE, VK_SHADER_STAGE_CALLABLE_BIT_KHR},
    };
    VkShaderStageFlags result = 0;
    for (const auto& [flag, stage] : pairs)
        if (hasAny(stages, flag)) result |= stage;
    return result;
}

VulkanDescriptorSetLayout::VulkanDescriptorSetLayout(VulkanDevice* device, const RenderDescriptorSetDesc& desc)
    : device(device) {
    // A set that names no stages is visible to every stage. Passing NONE through stagesToVulkan
    // would give 0 and hide its bindings from all shaders.
    const VkShaderStageFlags stages = desc.stageFlags == RenderShaderStageFlags::NONE
                                          ? VkShaderStageFlags(VK_SHADER_STAGE_ALL)
                                          : stagesToVulkan(desc.stageFlags);
    const std::span descRanges(desc.descriptorRanges, desc.descriptorRangesCount);

    // The immutable samplers of all ranges are gathered before any binding points into this
    // vector. Adding more later could move its storage and leave earlier bindings with dangling
    // pointers.
    std::vector<VkSampler> samplers;
    for (const RenderDescriptorRange& range : descRanges)
        for (uint32_t i = 0; range.immutableSampler && i < range.count; ++i)
            samplers.push_back(static_cast<const VulkanSampler*>(range.immutableSampler[i])->handle);

    std::vector<VkDescriptorSetLayoutBinding> bindings;
    // Moves through the samplers in step with the ranges. For two immutable samplers, a texture
    // range and one more immutable sampler, the bindings get samplers + 0, null and samplers + 2.
    const VkSampler* nextSampler = samplers.data();
    // Running total of the descriptors in earlier ranges: counts of 3, 1 and 4 make the ranges
    // start at 0, 3 and 4.
    uint32_t firstDescriptor = 0;
    for (const RenderDescriptorRange& range : descRanges) {
        const VkDescriptorType type = descriptorTypeToVulkan(range.type);
        ranges.push_back({firstDescriptor, range.count, range.binding, type});
        firstDescriptor += range.count;
        // std::exchange hands this binding the current position and moves on by its count. The
        // vector holds exactly that many samplers for the range, so the next one starts at its
        // own.
        bindings.push_back({range.binding, type, range.count, stages,
                            range.immutableSampler ? std::exchange(nextSampler, nextSampler + range.count) : nullptr});
    }

    // Of a boundless range a set holds only as many descriptors as it asks for, and not all of them need be written.
    std::vector<VkDescriptorBindingFlags> flags(bindings.size());
    // An empty set has no last element to flag. Vulkan allows a variable count just for the
    // highest binding number in a set, so the boundless range must have that number as well as
    // come last.
    const bool boundless = desc.lastRangeIsBoundless && !flags.empty();
    if (boundless)
        flags.back() = VK_DESCRIPTOR_BINDING_PARTIALLY_BOUND_BIT | VK_DESCRIPTOR_BINDING_VARIABLE_DESCRIPTOR_COUNT_BIT;
    const VkDescriptorSetLayoutBindingFlagsCreateInfo flagsInfo{
        .sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_LAYOUT_BINDING_FLAGS_CREATE_INFO,
        .bindingCount = uint32_t(flags.size()),
        .pBindingFlags = flags.data()};

    // Vulkan reads these structures and arrays during the call, so the local vectors may go out of
    // scope afterwards. The flags are chained in just for a boundless set.
    const VkDescriptorSetLayoutCreateInfo info{.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_LAYOUT_CREATE_INFO,
                                               .pNext = boundless ? &flagsInfo : nullptr,
                                               .bindingCount = uint32_t(bindings.size()),
                                               .pBindings = bindings.data()};
    succeeded(vkCreateDescriptorSetLayout(device->handle, &info, nullptr, &handle), "vkCreateDescriptorSetLayout");
}

VulkanDescriptorSetLayout::~VulkanDescriptorSetLayout() {
    if (handle) vkDestroyDescriptorSetLayout(device->handle, handle, nullptr);
}

// The subtraction is unsigned, so one comparison checks both ends of a range. With ranges starting
// at 0 (3 descriptors) and 3 (4 descriptors), index 5 fails the first as 5 < 3 and matches the
// second as 2 < 4. An index below the start wraps to a huge number and fails. The result points
// into ranges, so it lives no longer than this layout.
const VulkanDescriptorSetLayout::Range* VulkanDescriptorSetLayout::findRange(uint32_t descriptorIndex) const {
    for (const Range& range : ranges)
        if (descriptorIndex - range.firstDescriptor < range.count) return &range;
    return nullptr;
}

VulkanPipelineLayout::VulkanPipelineLayout(VulkanDevice* device, const RenderPipelineLayoutDesc& desc)
    : device(device) {
    // Offsets and sizes go to Vulkan unchanged, so they must already be multiples of 4.
    for (const RenderPushConstantRange& range : std::span(desc.pushConstantRanges, desc.pushConstantRangesCount))
        pushConstantRanges.push_back({stagesToVulkan(range.stageFlags), range.offset, range.size});

    // The order of the descriptions matters: the position of a handle here is the set number that
    // shaders use.
    std::vector<VkDescriptorSetLayout> handles;
    for (const RenderDescriptorSetDesc& set : std::span(desc.descriptorSetDescs, desc.descriptorSetDescsCount))
        handles.push_back(setLayouts.emplace_back(std::make_unique<VulkanDescriptorSetLayout>(device, set))->handle);

    const VkPipelineLayoutCreateInfo info{.sType = VK_STRUCTURE_TYPE_PIPELINE_LAYOUT_CREATE_INFO,
                                          .setLayoutCount = uint32_t(handles.size()),
                                          .pSetLayouts = handles.data(),
                                          .pushConstantRangeCount = uint32_t(pushConstantRanges.size()),
                                          .pPushConstantRanges = pushConstantRanges.data()};
    succeeded(vkCreatePipelineLayout(device->handle, &info, nullptr, &handle), "vkCreatePipelineLayout");
}

// The set layouts are released after this body, when the setLayouts member is destroyed.
VulkanPipelineLayout::~VulkanPipelineLayout() {
    if (handle) vkDestroyPipelineLayout(device->handle, handle, nullptr);
}

} // namespace Ulvo
