/*
 * Wraps an acceleration structure that lies in a range of somebody else's buffer: the constructor
 * creates the handle there, and the destructor destroys the handle but leaves the buffer alone.
 */
#include "renderer/gpu/vulkan/vulkan_acceleration_structure.hpp"

#include "renderer/gpu/vulkan/vulkan_buffer.hpp"
#include "renderer/gpu/vulkan/vulkan_device.hpp"
#include "renderer/gpu/vulkan/vulkan_result.hpp"

namespace Ulvo {

VulkanAccelerationStructure::VulkanAccelerationStructure(VulkanDevice* device,
                                                         const RenderAccelerationStructureDesc& desc)
    : device(device), type(desc.type) {
    // Creating reserves no memory and builds nothing: the buffer must already have `size` bytes
    // from `offset` on, and Vulkan wants that offset to be a multiple of 256. The cast is
    // unchecked, so the buffer has to come from the Vulkan back end.
    const VkAccelerationStructureCreateInfoKHR info{.sType = VK_STRUCTURE_TYPE_ACCELERATION_STRUCTURE_CREATE_INFO_KHR,
                                                    .buffer = static_cast<const VulkanBuffer*>(desc.buffer.ref)->handle,
                                                    .offset = desc.buffer.offset,
                                                    .size = desc.size,
                                                    .type = type == RenderAccelerationStructureType::TOP_LEVEL
                                                                ? VK_ACCELERATION_STRUCTURE_TYPE_TOP_LEVEL_KHR
                                                                : VK_ACCELERATION_STRUCTURE_TYPE_BOTTOM_LEVEL_KHR};
    succeeded(vkCreateAccelerationStructureKHR(device->handle, &info, nullptr, &handle),
              "vkCreateAccelerationStructureKHR");
}

VulkanAccelerationStructure::~VulkanAccelerationStructure() {
    if (handle) vkDestroyAccelerationStructureKHR(device->handle, handle, nullptr);
}

} // namespace Ulvo
