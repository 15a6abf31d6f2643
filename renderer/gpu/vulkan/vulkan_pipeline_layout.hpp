/// What shaders are bound to: the layouts of pipelines and of descriptor sets.
#pragma once

#include "renderer/gpu/render_interface.hpp"

#include <volk.h>

#include <vector>

namespace Ulvo {

class VulkanDevice;

class VulkanDescriptorSetLayout {
public:
    VulkanDescriptorSetLayout(VulkanDevice* device, const RenderDescriptorSetDesc& desc);
    VulkanDescriptorSetLayout(const VulkanDescriptorSetLayout&) = delete;
    ~VulkanDescriptorSetLayout();

    /// The interface counts descriptors through all ranges; Vulkan wants a binding and a place in it.
    struct Range {
        uint32_t firstDescriptor;
        uint32_t count;
        uint32_t binding;
        VkDescriptorType type;
    };
    const Range* findRange(uint32_t descriptorIndex) const; // null beyond the last one

    VkDescriptorSetLayout handle = VK_NULL_HANDLE;
    VulkanDevice* device;
    std::vector<Range> ranges;
};

class VulkanPipelineLayout final : public RenderPipelineLayout {
public:
    VulkanPipelineLayout(VulkanDevice* device, const RenderPipelineLayoutDesc& desc);
    ~VulkanPipelineLayout() override;

    VkPipelineLayout handle = VK_NULL_HANDLE;
    VulkanDevice* device;
    std::vector<VkPushConstantRange> pushConstantRanges;
    std::vector<std::unique_ptr<VulkanDescriptorSetLayout>> setLayouts;
};

} // namespace Ulvo
