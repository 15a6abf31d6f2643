#pragma once

#include "renderer/gpu/render_interface.hpp"

#include <volk.h>

#include <string>
#include <unordered_map>

namespace Ulvo {

class VulkanDevice;

/// One that's compatible with every framebuffer of these formats; null when Vulkan refuses. Without a depth format it
/// has no depth attachment.
VkRenderPass createVulkanRenderPass(VulkanDevice* device, const RenderFormat* colorFormats, uint32_t colorFormatsCount,
                                    RenderFormat depthFormat, uint32_t sampleCount, bool depthReadOnly = false);

class VulkanPipeline : public RenderPipeline {
public:
    ~VulkanPipeline() override;
    bool isValid() const override { return handle != VK_NULL_HANDLE; }
    RenderPipelineProgram getProgram(const std::string&) const override { return {}; }

    VkPipeline handle = VK_NULL_HANDLE;
    VulkanDevice* const device;
    const VkPipelineBindPoint bindPoint;

protected:
    VulkanPipeline(VulkanDevice* device, VkPipelineBindPoint bindPoint) : device(device), bindPoint(bindPoint) {}
};

class VulkanComputePipeline final : public VulkanPipeline {
public:
    VulkanComputePipeline(VulkanDevice* device, const RenderComputePipelineDesc& desc);
};

class VulkanGraphicsPipeline final : public VulkanPipeline {
public:
    VulkanGraphicsPipeline(VulkanDevice* device, const RenderGraphicsPipelineDesc& desc);
    ~VulkanGraphicsPipeline() override;

    VkRenderPass renderPass = VK_NULL_HANDLE;
};

class VulkanRaytracingPipeline final : public VulkanPipeline {
public:
    VulkanRaytracingPipeline(VulkanDevice* device, const RenderRaytracingPipelineDesc& desc);
    RenderPipelineProgram getProgram(const std::string& name) const override;

    std::unordered_map<std::string, uint32_t> groupIndices; // by the name of a hit group or of a shader outside of them
    uint32_t groupCount = 0;
    uint32_t descriptorSetCount;
};

} // namespace Ulvo
