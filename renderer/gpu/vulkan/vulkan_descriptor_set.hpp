#pragma once

#include "renderer/gpu/vulkan/vulkan_pipeline_layout.hpp"

#include <map>

namespace Ulvo {

/// A pool for one set with so many descriptors of each type; null when Vulkan refuses.
VkDescriptorPool createVulkanDescriptorPool(VulkanDevice* device,
                                            const std::map<VkDescriptorType, uint32_t>& descriptorCounts);

/// Written before it's bound, not while a list that binds it runs.
class VulkanDescriptorSet final : public RenderDescriptorSet {
public:
    VulkanDescriptorSet(VulkanDevice* device, const RenderDescriptorSetDesc& desc);
    ~VulkanDescriptorSet() override;

    void setBuffer(uint32_t descriptorIndex, const RenderBuffer* buffer, uint64_t bufferSize,
                   const RenderBufferStructuredView* structuredView,
                   const RenderBufferFormattedView* formattedView) override;
    void setTexture(uint32_t descriptorIndex, const RenderTexture* texture, RenderTextureLayout layout,
                    const RenderTextureView* textureView) override;
    void setSampler(uint32_t descriptorIndex, const RenderSampler* sampler) override;
    void setAccelerationStructure(uint32_t descriptorIndex,
                                  const RenderAccelerationStructure* accelerationStructure) override;

    VkDescriptorSet handle = VK_NULL_HANDLE;
    VulkanDevice* device;
    VulkanDescriptorSetLayout layout;
    VkDescriptorPool pool = VK_NULL_HANDLE;
    uint32_t wantedCount = 0; // of descriptors; a boundless range may have no room for all of them

private:
    void write(uint32_t descriptorIndex, VkWriteDescriptorSet descriptor);
};

} // namespace Ulvo
