#pragma once

#include "renderer/gpu/render_interface.hpp"
#include "renderer/gpu/vulkan/vulkan_allocator.hpp"

#include <volk.h>

namespace Ulvo {

class VulkanDevice;
class VulkanPool;

/// Where a pixel is sampled, as the description tells. Vulkan wants to know when it draws with such positions and when
/// it changes the layout of a depth image that was drawn with them.
class VulkanSampleLocations {
public:
    VulkanSampleLocations(const VulkanDevice* device, const RenderMultisampling& multisampling);
    VulkanSampleLocations(const VulkanSampleLocations&) = delete;

    VkSampleLocationsInfoEXT info;

private:
    VkSampleLocationEXT locations[16];
};

class VulkanTexture final : public RenderTexture {
public:
    VulkanTexture(VulkanDevice* device, VulkanPool* pool, const RenderTextureDesc& desc); // the pool may be null
    /// Wraps an image that stays its swap chain's.
    VulkanTexture(VulkanDevice* device, VkImage image, VkFormat format, const RenderTextureDesc& desc);
    ~VulkanTexture() override;

    bool isValid() const override { return view != VK_NULL_HANDLE; }
    std::unique_ptr<RenderTextureView> createTextureView(const RenderTextureViewDesc& desc) override;
    void setName(const std::string& name) override;

    VkExtent3D getExtent(uint32_t mipLevel) const;

    VkImage image = VK_NULL_HANDLE;
    VkImageView view = VK_NULL_HANDLE; // of everything
    VkFormat format;
    VkImageSubresourceRange range; // that is everything
    VulkanDevice* device;
    VulkanAllocation allocation;
    bool ownsImage;
    RenderTextureDesc desc;
    std::unique_ptr<VulkanSampleLocations> depthSampleLocations;   // null where they are Vulkan's own
    RenderTextureLayout layout = RenderTextureLayout::UNKNOWN;     // since its last barrier
    RenderBarrierStages barrierStages = RenderBarrierStages::NONE; // that may use it since then

private:
    VulkanTexture(VulkanDevice* device, VkFormat format, bool ownsImage, const RenderTextureDesc& desc);
    void createView();
};

class VulkanTextureView final : public RenderTextureView {
public:
    VulkanTextureView(VulkanTexture* texture, const RenderTextureViewDesc& desc);
    ~VulkanTextureView() override;

    VkImageView handle = VK_NULL_HANDLE;
    VulkanTexture* texture;
};

} // namespace Ulvo
