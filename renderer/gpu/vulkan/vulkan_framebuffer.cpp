/*
 * Turns a set of color attachments and an optional depth attachment into a render pass and a
 * matching framebuffer, and destroys both again. The constructor gathers views and formats, takes
 * the common properties from one attachment, then creates the pass before the framebuffer that
 * refers to it. It may stop at several points, so handle can be null in a finished object.
 */
#include "renderer/gpu/vulkan/vulkan_framebuffer.hpp"

#include "renderer/gpu/vulkan/vulkan_device.hpp"
#include "renderer/gpu/vulkan/vulkan_pipeline.hpp"
#include "renderer/gpu/vulkan/vulkan_result.hpp"
#include "renderer/gpu/vulkan/vulkan_texture.hpp"

#include <algorithm>
#include <span>
#include <vector>

namespace Ulvo {

VulkanFramebuffer::VulkanFramebuffer(VulkanDevice* device, const RenderFramebufferDesc& desc) : device(device) {
    std::vector<RenderFormat> colorFormats;
    std::vector<VkImageView> views;
    for (RenderTexture* const attachment : std::span(desc.colorAttachments, desc.colorAttachmentsCount)) {
        const auto* const texture = static_cast<const VulkanTexture*>(attachment);
        colorFormats.push_back(texture->desc.format);
        views.push_back(texture->view);
    }
    // Casting a null pointer gives null, so a missing depth attachment passes through. Its view
    // goes last, because framebuffer views are matched by index to the attachments of the render
    // pass.
    const auto* const depth = static_cast<const VulkanTexture*>(desc.depthAttachment);
    if (depth) views.push_back(depth->view);
    if (views.empty()) return;

    // The first color attachment, or the depth attachment if there is no color, sets the size,
    // sample count and sample locations for all. The others are not compared with it, so the
    // caller must pass attachments that agree.
    const RenderTextureDesc& first =
        colorFormats.empty() ? depth->desc : static_cast<const VulkanTexture*>(desc.colorAttachments[0])->desc;
    width = first.width;
    height = first.height;
    if (first.multisampling.sampleLocationsEnabled)
        sampleLocations = std::make_unique<VulkanSampleLocations>(device, first.multisampling);
    // An attachment without a view can't be used in a framebuffer. The size is already set by now,
    // so getWidth and getHeight still answer.
    if (std::ranges::count(views, VkImageView())) return;
    renderPass = createVulkanRenderPass(device, colorFormats.data(), uint32_t(colorFormats.size()),
                                        depth ? depth->desc.format : RenderFormat::UNKNOWN,
                                        first.multisampling.sampleCount, desc.depthAttachmentReadOnly);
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

// Vulkan ignores null handles here, so this also works after the constructor stopped early.
VulkanFramebuffer::~VulkanFramebuffer() {
    vkDestroyFramebuffer(device->handle, handle, nullptr);
    vkDestroyRenderPass(device->handle, renderPass, nullptr);
}

} // namespace Ulvo
