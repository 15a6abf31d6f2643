/*
 * Ties a memory pool of the device's allocator to the lifetime of an object, which passes itself
 * to the buffers and textures it creates.
 */
#include "renderer/gpu/vulkan/vulkan_pool.hpp"

#include "renderer/gpu/vulkan/vulkan_buffer.hpp"
#include "renderer/gpu/vulkan/vulkan_device.hpp"
#include "renderer/gpu/vulkan/vulkan_result.hpp"
#include "renderer/gpu/vulkan/vulkan_texture.hpp"

namespace Ulvo {

VulkanPool::VulkanPool(VulkanDevice* device, const RenderPoolDesc& desc) : device(device) {
    succeeded(device->allocator->createPool(desc, memory), "Creating a memory pool");
}

// If no memory pool was obtained there is nothing to give back.
VulkanPool::~VulkanPool() {
    if (memory) device->allocator->destroyPool(std::move(memory));
}

std::unique_ptr<RenderBuffer> VulkanPool::createBuffer(const RenderBufferDesc& desc) {
    return std::make_unique<VulkanBuffer>(device, this, desc);
}

std::unique_ptr<RenderTexture> VulkanPool::createTexture(const RenderTextureDesc& desc) {
    return std::make_unique<VulkanTexture>(device, this, desc);
}

} // namespace Ulvo
