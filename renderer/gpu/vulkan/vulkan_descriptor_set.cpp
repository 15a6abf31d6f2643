/*
 * Makes a descriptor set in a pool of its own and puts resources into it one at a time. The
 * constructor settles how many descriptors each range gets, then makes the pool and then the set;
 * if Vulkan refuses one of these, the handle stays null. The setters wrap their resource in the
 * record that Vulkan wants and pass it to write, which turns the flat descriptor index into a
 * binding and an element. Without a handle write does nothing, so the setters may still be called.
 */
#include "renderer/gpu/vulkan/vulkan_descriptor_set.hpp"

#include "renderer/gpu/vulkan/vulkan_acceleration_structure.hpp"
#include "renderer/gpu/vulkan/vulkan_buffer.hpp"
#include "renderer/gpu/vulkan/vulkan_conversions.hpp"
#include "renderer/gpu/vulkan/vulkan_device.hpp"
#include "renderer/gpu/vulkan/vulkan_result.hpp"
#include "renderer/gpu/vulkan/vulkan_shader.hpp"
#include "renderer/gpu/vulkan/vulkan_texture.hpp"

#include <algorithm>
#include <cassert>

namespace Ulvo {

VkDescriptorPool createVulkanDescriptorPool(VulkanDevice* device,
                                            const std::map<VkDescriptorType, uint32_t>& descriptorCounts) {
    std::vector<VkDescriptorPoolSize> sizes;
    for (const auto& [type, count] : descriptorCounts) sizes.push_back({type, count});
    const VkDescriptorPoolCreateInfo info{.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_POOL_CREATE_INFO,
                                          .maxSets = 1,
                                          .poolSizeCount = uint32_t(sizes.size()),
                                          .pPoolSizes = sizes.data()};
    VkDescriptorPool pool = VK_NULL_HANDLE;
    succeeded(vkCreateDescriptorPool(device->handle, &info, nullptr, &pool), "vkCreateDescriptorPool");
    return pool;
}

VulkanDescriptorSet::VulkanDescriptorSet(VulkanDevice* device, const RenderDescriptorSetDesc& desc)
    : device(device), layout(device, desc) {
    // Adds up the layout's own counts. A boundless last range replaces the sum below.
    for (const auto& range : layout.ranges) wantedCount += range.count;
    const bool boundless = desc.lastRangeIsBoundless && !layout.ranges.empty();
    if (boundless) {
        VulkanDescriptorSetLayout::Range& last = layout.ranges.back();
        // With 3 descriptors before it, room for 1000 and a wish for 4000, the last range gets
        // 1000 and wantedCount becomes 3 + 4000 = 4003. A wish for 0 counts as 1.
        const uint32_t wanted = std::max(1u, desc.boundlessRangeSize);
        if (wanted > last.count)
            std::fprintf(stderr, "A descriptor set has room for %u of %u descriptors.\n", last.count, wanted);
        last.count = std::min(wanted, last.count);
        wantedCount = last.firstDescriptor + wanted;
    }

    if (!layout.handle) return;

    // Ranges of the same type share one entry: 4 and 8 sampled images make one pool size of 12.
    std::map<VkDescriptorType, uint32_t> counts;
    for (const auto& range : layout.ranges) counts[range.type] += range.count;
    pool = createVulkanDescriptorPool(device, counts);
    if (!pool) return;

    // Tells Vulkan how long the last binding really is, as the layout only states its upper limit.
    // The count must be cut down to the room before this points to it.
    const VkDescriptorSetVariableDescriptorCountAllocateInfo variableCount{
        .sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_VARIABLE_DESCRIPTOR_COUNT_ALLOCATE_INFO,
        .descriptorSetCount = 1,
        .pDescriptorCounts = boundless ? &layout.ranges.back().count : nullptr};
    const VkDescriptorSetAllocateInfo info{.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_ALLOCATE_INFO,
                                           .pNext = boundless ? &variableCount : nullptr,
                                           .descriptorPool = pool,
                                           .descriptorSetCount = 1,
                                           .pSetLayouts = &layout.handle};
    succeeded(vkAllocateDescriptorSets(device->handle, &info, &handle), "vkAllocateDescriptorSets");
}

VulkanDescriptorSet::~VulkanDescriptorSet() {
    // Destroying the pool frees the set with it, so the set needs no call of its own.
    if (pool) vkDestroyDescriptorPool(device->handle, pool, nullptr);
}

void VulkanDescriptorSet::write(uint32_t descriptorIndex, VkWriteDescriptorSet descriptor) {
    // Checked against what was asked for, not what there was room for, so an index beyond the room
    // passes here if it was part of the wish.
    assert(descriptorIndex < wantedCount);
    const VulkanDescriptorSetLayout::Range* range = layout.findRange(descriptorIndex);
    // An index that belongs to no range is dropped without a word.
    if (!handle || !range) return;

    descriptor.sType = VK_STRUCTURE_TYPE_WRITE_DESCRIPTOR_SET;
    descriptor.dstSet = handle;
    descriptor.dstBinding = range->binding;
    // The element counts from the start of its range: index 5 in a range that begins at 3 is
    // element 2.
    descriptor.dstArrayElement = descriptorIndex - range->firstDescriptor;
    descriptor.descriptorCount = 1;
    descriptor.descriptorType = range->type;
    // Takes effect at once and reads the records during the call, so the setters can pass pointers
    // to their locals.
    vkUpdateDescriptorSets(device->handle, 1, &descriptor, 0, nullptr);
}

void VulkanDescriptorSet::setBuffer(uint32_t descriptorIndex, const RenderBuffer* buffer, uint64_t bufferSize,
                                    const RenderBufferStructuredView* structuredView,
                                    const RenderBufferFormattedView* formattedView) {
    // Nothing is written for a missing buffer; the descriptor keeps what it had.
    if (!buffer || !static_cast<const VulkanBuffer*>(buffer)->handle) return;
    // A formatted view already knows its part of the buffer, so bufferSize and structuredView are
    // ignored.
    if (formattedView) {
        write(descriptorIndex,
              {.pTexelBufferView = &static_cast<const VulkanBufferFormattedView*>(formattedView)->handle});
        return;
    }
    // Element 10 with a stride of 16 starts at byte 160. The product is made in 64 bits, so large
    // buffers don't overflow it. A size of 0 means everything from the offset to the end.
    const VkDescriptorBufferInfo info{
        .buffer = static_cast<const VulkanBuffer*>(buffer)->handle,
        .offset = structuredView ? uint64_t(structuredView->firstElement) * structuredView->structureByteStride : 0,
        .range = bufferSize ? bufferSize : VK_WHOLE_SIZE};
    write(descriptorIndex, {.pBufferInfo = &info});
}

void VulkanDescriptorSet::setTexture(uint32_t descriptorIndex, const RenderTexture* texture, RenderTextureLayout layout,
                                     const RenderTextureView* textureView) {
    if (!texture || !texture->isValid()) return;
    // Without a view of its own the descriptor shows the texture's default view. The layout must
    // be the one that the texture is in when a shader reads it, not the one it has now.
    const VkDescriptorImageInfo info{.imageView = textureView
                                                      ? static_cast<const VulkanTextureView*>(textureView)->handle
                                                      : static_cast<const VulkanTexture*>(texture)->view,
                                     .imageLayout = layoutToVulkan(layout)};
    write(descriptorIndex, {.pImageInfo = &info});
}

void VulkanDescriptorSet::setSampler(uint32_t descriptorIndex, const RenderSampler* sampler) {
    if (!sampler) return;
    const VkDescriptorImageInfo info{.sampler = static_cast<const VulkanSampler*>(sampler)->handle};
    write(descriptorIndex, {.pImageInfo = &info});
}

void VulkanDescriptorSet::setAccelerationStructure(uint32_t descriptorIndex,
                                                   const RenderAccelerationStructure* accelerationStructure) {
    if (!accelerationStructure) return;
    // Vulkan has no field for acceleration structures in the write itself, so this record travels
    // in pNext, which write leaves as it is.
    const VkWriteDescriptorSetAccelerationStructureKHR info{
        .sType = VK_STRUCTURE_TYPE_WRITE_DESCRIPTOR_SET_ACCELERATION_STRUCTURE_KHR,
        .accelerationStructureCount = 1,
        .pAccelerationStructures = &static_cast<const VulkanAccelerationStructure*>(accelerationStructure)->handle};
    write(descriptorIndex, {.pNext = &info});
}

} // namespace Ulvo
