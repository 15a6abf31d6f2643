/*
 * Couples a framebuffer with the render pass it was made for, owning both, and keeps the
 * attachment size at hand.
 */
#pragma once

#include "renderer/gpu/render_interface.hpp"

#include <volk.h>

#include <memory>

namespace Ulvo {

class VulkanDevice;
class VulkanSampleLocations;

class VulkanFramebuffer final : public RenderFramebuffer {
public:
    VulkanFramebuffer(VulkanDevice* device, const RenderFramebufferDesc& desc);
    // Defined in the .cpp file, since deleting sampleLocations needs the complete type.
    ~VulkanFramebuffer() override;

    uint32_t getWidth() const override { return width; }
    uint32_t getHeight() const override { return height; }

    VkFramebuffer handle = VK_NULL_HANDLE;
    VkRenderPass renderPass = VK_NULL_HANDLE;
    // Not owned; the destructor uses it, so it must outlive this object.
    VulkanDevice* device;
    uint32_t width = 0;
    uint32_t height = 0;
    std::unique_ptr<VulkanSampleLocations> sampleLocations; // null where they are Vulkan's own
};

} // namespace Ulvo
