#pragma once

#include "renderer/gpu/render_interface.hpp"

#include <volk.h>

#include <vector>

namespace Ulvo {

class VulkanDevice;
class VulkanTexture;

class VulkanFramebuffer final : public RenderFramebuffer {
public:
    VulkanFramebuffer(VulkanDevice* device, const RenderFramebufferDesc& desc);
    ~VulkanFramebuffer() override;

    uint32_t getWidth() const override { return width; }
    uint32_t getHeight() const override { return height; }
    bool contains(const VulkanTexture* texture) const;

    VkFramebuffer handle = VK_NULL_HANDLE;
    VkRenderPass renderPass = VK_NULL_HANDLE;
    VulkanDevice* device;
    std::vector<const VulkanTexture*> colorAttachments;
    const VulkanTexture* depthAttachment = nullptr;
    bool depthAttachmentReadOnly;
    uint32_t width = 0;
    uint32_t height = 0;
};

} // namespace Ulvo
