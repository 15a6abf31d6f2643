/*
 * Turns a buffer description into a Vulkan buffer with memory from the device's allocator, and
 * makes formatted views of such buffers. The constructor derives the usage bits, the queue sharing
 * and the memory request, then createBuffer() fills in the handle and the allocation. When that
 * fails the handle stays null, and mapping, view creation and destruction each check for it.
 */
#include "renderer/gpu/vulkan/vulkan_buffer.hpp"

#include "renderer/gpu/vulkan/vulkan_conversions.hpp"
#include "renderer/gpu/vulkan/vulkan_device.hpp"
#include "renderer/gpu/vulkan/vulkan_pool.hpp"
#include "renderer/gpu/vulkan/vulkan_result.hpp"

#include <algorithm>

namespace Ulvo {

static VkBufferUsageFlags usageOf(const RenderBufferDesc& desc) {
    using enum RenderBufferFlags;
    static constexpr struct {
        RenderBufferFlags flag;
        VkBufferUsageFlags usage;
    } usages[] = {
        {VERTEX, VK_BUFFER_USAGE_VERTEX_BUFFER_BIT},
        {INDEX, VK_BUFFER_USAGE_INDEX_BUFFER_BIT},
        {STORAGE, VK_BUFFER_USAGE_STORAGE_BUFFER_BIT},
        {CONSTANT, VK_BUFFER_USAGE_UNIFORM_BUFFER_BIT},
        {FORMATTED, VK_BUFFER_USAGE_UNIFORM_TEXEL_BUFFER_BIT},
        {ACCELERATION_STRUCTURE, VK_BUFFER_USAGE_ACCELERATION_STRUCTURE_STORAGE_BIT_KHR},
        {ACCELERATION_STRUCTURE_INPUT, VK_BUFFER_USAGE_ACCELERATION_STRUCTURE_BUILD_INPUT_READ_ONLY_BIT_KHR},
        {ACCELERATION_STRUCTURE_SCRATCH, VK_BUFFER_USAGE_STORAGE_BUFFER_BIT},
        {SHADER_BINDING_TABLE, VK_BUFFER_USAGE_SHADER_BINDING_TABLE_BIT_KHR},
        {ACCELERATION_STRUCTURE | ACCELERATION_STRUCTURE_INPUT | ACCELERATION_STRUCTURE_SCRATCH | SHADER_BINDING_TABLE,
         VK_BUFFER_USAGE_SHADER_DEVICE_ADDRESS_BIT},
    };

    VkBufferUsageFlags usage = 0;
    // The last row matches when any of its four flags is set, so a scratch buffer collects both
    // the storage and the device address bit.
    for (const auto& [flag, bits] : usages)
        if (hasAny(desc.flags, flag)) usage |= bits;
    // Needs both flags at once, so it compares with the whole mask; hasAny() would be content with
    // either.
    if ((desc.flags & (FORMATTED | STORAGE)) == (FORMATTED | STORAGE))
        usage |= VK_BUFFER_USAGE_STORAGE_TEXEL_BUFFER_BIT;
    // An upload buffer can only be the source of copies, a readback buffer only the destination;
    // any other heap type gets both bits.
    if (desc.heapType != RenderHeapType::READBACK) usage |= VK_BUFFER_USAGE_TRANSFER_SRC_BIT;
    if (desc.heapType != RenderHeapType::UPLOAD) usage |= VK_BUFFER_USAGE_TRANSFER_DST_BIT;
    return usage;
}

VulkanBuffer::VulkanBuffer(VulkanDevice* device, VulkanPool* pool, const RenderBufferDesc& desc)
    : device(device), desc(desc) {
    // Concurrent sharing needs at least two queue families. With one, the buffer is exclusive and
    // Vulkan ignores the family list.
    const bool shared = device->usedFamilies.size() > 1;
    const VkBufferCreateInfo info{.sType = VK_STRUCTURE_TYPE_BUFFER_CREATE_INFO,
                                  .size = desc.size,
                                  .usage = usageOf(desc),
                                  .sharingMode = shared ? VK_SHARING_MODE_CONCURRENT : VK_SHARING_MODE_EXCLUSIVE,
                                  .queueFamilyIndexCount = uint32_t(device->usedFamilies.size()),
                                  .pQueueFamilyIndices = device->usedFamilies.data()};
    VulkanMemoryRequest request{
        .heapType = desc.heapType, .pool = pool ? pool->memory.get() : nullptr, .committed = desc.committed};
    // The table's start has to meet the device's base alignment for shader groups; max() keeps the
    // request at 1 or more should that property be zero.
    if (hasAny(desc.flags, RenderBufferFlags::SHADER_BINDING_TABLE))
        request.alignment = std::max(1u, device->raytracingProperties.shaderGroupBaseAlignment);
    succeeded(device->allocator->createBuffer(info, request, handle, allocation), "vkCreateBuffer");
}

VulkanBuffer::~VulkanBuffer() {
    if (handle) device->allocator->destroyBuffer(handle, allocation);
}

void* VulkanBuffer::map(uint32_t, const RenderRange*) {
    // Callers can fill an upload buffer that failed to be created: their writes land in ordinary
    // memory of the same size and go no further.
    if (!handle && desc.heapType == RenderHeapType::UPLOAD) {
        standIn.resize(desc.size);
        return standIn.data();
    }
    if (!allocation.mapped) succeeded(VK_ERROR_MEMORY_MAP_FAILED, "vmaMapMemory");
    return allocation.mapped;
}

std::unique_ptr<RenderBufferFormattedView> VulkanBuffer::createBufferFormattedView(RenderFormat format) {
    return std::make_unique<VulkanBufferFormattedView>(this, format);
}

void VulkanBuffer::setName(const std::string& name) {
    device->setObjectName(VK_OBJECT_TYPE_BUFFER, uint64_t(handle), name);
}

// Vulkan gives an address only to buffers with the device address usage, which usageOf() grants
// for the four ray tracing flags.
VkDeviceAddress VulkanBuffer::getAddress() const {
    const VkBufferDeviceAddressInfo info{.sType = VK_STRUCTURE_TYPE_BUFFER_DEVICE_ADDRESS_INFO, .buffer = handle};
    return vkGetBufferDeviceAddress(device->handle, &info);
}

VulkanBufferFormattedView::VulkanBufferFormattedView(VulkanBuffer* buffer, RenderFormat format) : buffer(buffer) {
    // Without a buffer the view's handle stays null too, and the destructor then has nothing to
    // destroy.
    if (!buffer->handle) return;
    const VkBufferViewCreateInfo info{.sType = VK_STRUCTURE_TYPE_BUFFER_VIEW_CREATE_INFO,
                                      .buffer = buffer->handle,
                                      .format = formatToVulkan(format),
                                      .range = VK_WHOLE_SIZE};
    succeeded(vkCreateBufferView(buffer->device->handle, &info, nullptr, &handle), "vkCreateBufferView");
}

// Reaches the device through the buffer, so the view has to be destroyed before the buffer object.
VulkanBufferFormattedView::~VulkanBufferFormattedView() {
    if (handle) vkDestroyBufferView(buffer->device->handle, handle, nullptr);
}

} // namespace Ulvo
