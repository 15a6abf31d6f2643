/*
 * Creates Vulkan shader modules and samplers from the interface's descriptions. Small switch
 * functions translate the enumerations for the sampler, and a value without a case becomes a
 * MAX_ENUM constant that Vulkan does not accept. Each object owns one handle, made in the
 * constructor and destroyed through the same device, which must therefore outlive it. A refused
 * creation is reported through succeeded, not returned to the caller.
 */
#include "renderer/gpu/vulkan/vulkan_shader.hpp"

#include "renderer/gpu/vulkan/vulkan_conversions.hpp"
#include "renderer/gpu/vulkan/vulkan_device.hpp"
#include "renderer/gpu/vulkan/vulkan_result.hpp"

namespace Ulvo {

// A null entry point name becomes an empty string, because building a std::string from null is
// undefined.
VulkanShader::VulkanShader(VulkanDevice* device, const void* data, uint64_t size, const char* entryPointName,
                           RenderShaderFormat format)
    : device(device), entryPointName(entryPointName ? entryPointName : ""), format(format) {
    // The size is in bytes although the code is read as 32-bit words, so it must be a multiple of
    // 4 and the data must be aligned to 4 bytes. Vulkan is done with the data when the call
    // returns.
    const VkShaderModuleCreateInfo info{.sType = VK_STRUCTURE_TYPE_SHADER_MODULE_CREATE_INFO,
                                        .codeSize = size,
                                        .pCode = static_cast<const uint32_t*>(data)};
    succeeded(vkCreateShaderModule(device->handle, &info, nullptr, &handle), "vkCreateShaderModule");
}

// Pipelines already created from the module do not need it any more.
VulkanShader::~VulkanShader() {
    if (handle) vkDestroyShaderModule(device->handle, handle, nullptr);
}

// Serves both magnification and minification, which may differ within one sampler.
static VkFilter filterToVulkan(RenderFilter filter) {
    switch (filter) {
    case RenderFilter::NEAREST: return VK_FILTER_NEAREST;
    case RenderFilter::LINEAR: return VK_FILTER_LINEAR;
    default: return VK_FILTER_MAX_ENUM;
    }
}

// Vulkan has a separate enumeration for blending between mip levels, so filterToVulkan cannot be
// used for it.
static VkSamplerMipmapMode mipmapModeToVulkan(RenderMipmapMode mode) {
    switch (mode) {
    case RenderMipmapMode::NEAREST: return VK_SAMPLER_MIPMAP_MODE_NEAREST;
    case RenderMipmapMode::LINEAR: return VK_SAMPLER_MIPMAP_MODE_LINEAR;
    default: return VK_SAMPLER_MIPMAP_MODE_MAX_ENUM;
    }
}

static VkSamplerAddressMode addressModeToVulkan(RenderTextureAddressMode mode) {
    switch (mode) {
    case RenderTextureAddressMode::WRAP: return VK_SAMPLER_ADDRESS_MODE_REPEAT;
    case RenderTextureAddressMode::MIRROR: return VK_SAMPLER_ADDRESS_MODE_MIRRORED_REPEAT;
    case RenderTextureAddressMode::CLAMP: return VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE;
    case RenderTextureAddressMode::BORDER: return VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_BORDER;
    // This mode needs a Vulkan device feature of its own, unlike the four above.
    case RenderTextureAddressMode::MIRROR_ONCE: return VK_SAMPLER_ADDRESS_MODE_MIRROR_CLAMP_TO_EDGE;
    default: return VK_SAMPLER_ADDRESS_MODE_MAX_ENUM;
    }
}

// The colour matters just for axes in BORDER mode. These are the floating point variants, meant
// for formats that shaders do not read as integers.
static VkBorderColor borderColorToVulkan(RenderBorderColor color) {
    switch (color) {
    case RenderBorderColor::TRANSPARENT_BLACK: return VK_BORDER_COLOR_FLOAT_TRANSPARENT_BLACK;
    case RenderBorderColor::OPAQUE_BLACK: return VK_BORDER_COLOR_FLOAT_OPAQUE_BLACK;
    case RenderBorderColor::OPAQUE_WHITE: return VK_BORDER_COLOR_FLOAT_OPAQUE_WHITE;
    default: return VK_BORDER_COLOR_MAX_ENUM;
    }
}

// Vulkan ignores maxAnisotropy and compareOp unless their enabling flags are set. The minimum
// level of detail must not exceed the maximum. Fields not named here are zero, which among other
// things means normalized texture coordinates.
VulkanSampler::VulkanSampler(VulkanDevice* device, const RenderSamplerDesc& desc) : device(device) {
    const VkSamplerCreateInfo info{.sType = VK_STRUCTURE_TYPE_SAMPLER_CREATE_INFO,
                                   .magFilter = filterToVulkan(desc.magFilter),
                                   .minFilter = filterToVulkan(desc.minFilter),
                                   .mipmapMode = mipmapModeToVulkan(desc.mipmapMode),
                                   .addressModeU = addressModeToVulkan(desc.addressU),
                                   .addressModeV = addressModeToVulkan(desc.addressV),
                                   .addressModeW = addressModeToVulkan(desc.addressW),
                                   .mipLodBias = desc.mipLODBias,
                                   .anisotropyEnable = desc.anisotropyEnabled,
                                   .maxAnisotropy = float(desc.maxAnisotropy),
                                   .compareEnable = desc.comparisonEnabled,
                                   .compareOp = comparisonToVulkan(desc.comparisonFunc),
                                   .minLod = desc.minLOD,
                                   .maxLod = desc.maxLOD,
                                   .borderColor = borderColorToVulkan(desc.borderColor)};
    succeeded(vkCreateSampler(device->handle, &info, nullptr, &handle), "vkCreateSampler");
}

// A descriptor set layout with this as an immutable sampler stores the handle, not the object, so
// the sampler must outlive its use there.
VulkanSampler::~VulkanSampler() {
    if (handle) vkDestroySampler(device->handle, handle, nullptr);
}

} // namespace Ulvo
