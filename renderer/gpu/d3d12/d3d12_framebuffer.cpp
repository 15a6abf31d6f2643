/*
 * Collects the descriptor handles of the attachments once, and takes the size from the first color
 * attachment, or from depth if there is no color.
 */
#include "renderer/gpu/d3d12/d3d12_framebuffer.hpp"

#include "renderer/gpu/d3d12/d3d12_texture.hpp"

#include <algorithm>
#include <span>

namespace Ulvo {

D3D12Framebuffer::D3D12Framebuffer(const RenderFramebufferDesc& desc)
    : depthTarget(static_cast<const D3D12Texture*>(desc.depthAttachment)) {
    for (RenderTexture* const attachment : std::span(desc.colorAttachments, desc.colorAttachmentsCount))
        colorHandles.push_back(static_cast<const D3D12Texture*>(attachment)->targetHandle());
    if (depthTarget) depthHandle = depthTarget->targetHandle(desc.depthAttachmentReadOnly);

    const auto* const first =
        colorHandles.empty() ? depthTarget : static_cast<const D3D12Texture*>(desc.colorAttachments[0]);
    // Without attachments the size stays 0 and isComplete stays false.
    if (!first) return;
    width = first->desc.width;
    height = first->desc.height;
    // A handle of 0 marks a texture without a usable target.
    isComplete = (!depthTarget || depthHandle.ptr) &&
                 std::ranges::all_of(colorHandles, [](const auto& handle) { return handle.ptr != 0; });
}

} // namespace Ulvo
