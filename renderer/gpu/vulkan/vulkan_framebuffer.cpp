#include "renderer/gpu/vulkan/vulkan_framebuffer.hpp"

#include "renderer/gpu/vulkan/vulkan_device.hpp"
#include "renderer/gpu/vulkan/vulkan_pipeline.hpp"
#include "renderer/gpu/vulkan/vulkan_result.hpp"
#include "renderer/gpu/vulkan/vulkan_texture.hpp"

#include <algorithm>

namespace Ulvo {

VulkanFramebuffer::VulkanFramebuffer(VulkanDevice* device, const RenderFramebufferDesc& desc)
    : device(device),
      depthAttachment(static_cast<const VulkanTexture*>(desc.depthAttachment)),
      depthAttachmentReadOnly(desc.depthAttachmentReadOnly) {
    std::vector<RenderFormat> colorFormats;
    std::vector<VkImageView> views;
    for (uint32_t i = 0; i < desc.colorAttachmentsCount; ++i) {
        const auto* const texture = static_cast<const VulkanTexture*>(desc.colorAttachments[i]);
        colorAttachments.push_back(texture);
        colorFormats.push_back(texture->desc.format);
        views.push_back(texture->view);
    }
    if (depthAttachment) views.push_back(depthAttachment->view);

    const VulkanTexture* const first = colorAttachments.empty() ? depthAttachment : colorAttachments.front();
    if (!first) return;
    width = first->desc.width;
    height = first->desc.height;
    renderPass = createVulkanRenderPass(device, colorFormats.data(), uint32_t(colorFormats.size()),
                                        depthAttachment ? depthAttachment->desc.format : RenderFormat::UNKNOWN,
                                        first->desc.multisampling.sampleCount, depthAttachmentReadOnly);
    if (!renderPass) return;

    const VkFramebufferCreateInfo info{.sType = VK_STRUCTURE_TYPE_FRAMEBUFFER_CREATE_INFO,
                                       .renderPass = renderPass,
                                       .attachmentCount = uint32_t(views.size()),
                                       .pAttachments = views.data(),
                                       .width = width,
                                       .height = height,
                                       .layers = 1};
    succeeded(vkCreateFramebuffer(device->handle, &info, nullptr, &handle), "vkCreateFramebuffer");
}

VulkanFramebuffer::~VulkanFramebuffer() {
    vkDestroyFramebuffer(device->handle, handle, nullptr);
    vkDestroyRenderPass(device->handle, renderPass, nullptr);
}

bool VulkanFramebuffer::contains(const VulkanTexture* texture) const {
    return texture == depthAttachment || std::ranges::find(colorAttachments, texture) != colorAttachments.end();
}

} // namespace Ulvo
