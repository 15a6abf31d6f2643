/*
 * Declares a render pool that owns its allocator memory and creates resources from it.
 */
#pragma once

#include "renderer/gpu/render_interface.hpp"
#include "renderer/gpu/vulkan/vulkan_allocator.hpp"

namespace Ulvo {

class VulkanDevice;

class VulkanPool final : public RenderPool {
public:
    VulkanPool(VulkanDevice* device, const RenderPoolDesc& desc);
    ~VulkanPool() override;

    std::unique_ptr<RenderBuffer> createBuffer(const RenderBufferDesc& desc) override;
    std::unique_ptr<RenderTexture> createTexture(const RenderTextureDesc& desc) override;

    // Owned here until the destructor hands it to the allocator.
    std::unique_ptr<VulkanMemoryPool> memory;
    // Not owned, and needed by the destructor.
    VulkanDevice* device;
};

} // namespace Ulvo
