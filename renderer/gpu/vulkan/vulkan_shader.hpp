/// Shaders, and how they read textures.
#pragma once

#include "renderer/gpu/render_interface.hpp"

#include <volk.h>

#include <string>

namespace Ulvo {

class VulkanDevice;

class VulkanShader final : public RenderShader {
public:
    VulkanShader(VulkanDevice* device, const void* data, uint64_t size, const char* entryPointName,
                 RenderShaderFormat format);
    ~VulkanShader() override;

    VkShaderModule handle = VK_NULL_HANDLE;
    VulkanDevice* device;
    // A copy, so the caller's string need not outlive the constructor.
    std::string entryPointName;
    // Kept as given; the constructor creates the module in the same way whatever the format.
    RenderShaderFormat format;
};

class VulkanSampler final : public RenderSampler {
public:
    VulkanSampler(VulkanDevice* device, const RenderSamplerDesc& desc);
    ~VulkanSampler() override;

    // Set layouts read this directly for their immutable samplers, so it must exist before they
    // are built.
    VkSampler handle = VK_NULL_HANDLE;
    VulkanDevice* device;
};

} // namespace Ulvo
