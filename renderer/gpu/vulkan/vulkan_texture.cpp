/*
 * Makes Vulkan images and the views through which they are used. Both public constructors of the
 * texture first run the private one, which records format, range and description; then one creates
 * an image through the device's allocator, while the other takes over a handle that it doesn't
 * own. Both finish with createView(), and isValid() looks only at that view. Further views keep a
 * plain pointer to their texture and reach the device through it, even when they are destroyed, so
 * the texture has to outlive them.
 */
#include "renderer/gpu/vulkan/vulkan_texture.hpp"

#include "renderer/gpu/vulkan/vulkan_conversions.hpp"
#include "renderer/gpu/vulkan/vulkan_device.hpp"
#include "renderer/gpu/vulkan/vulkan_pool.hpp"
#include "renderer/gpu/vulkan/vulkan_result.hpp"

#include <algorithm>

namespace Ulvo {

// Vulkan gets a pointer to the locations inside this object, which therefore has to stay where it
// is for as long as info is in use; a copied info would still point here. With a grid of 1 x 1
// pixel all pixels share one pattern, so there are as many locations as samples.
VulkanSampleLocations::VulkanSampleLocations(const VulkanDevice* device, const RenderMultisampling& multisampling)
    : info{.sType = VK_STRUCTURE_TYPE_SAMPLE_LOCATIONS_INFO_EXT,
           .sampleLocationsPerPixel = VkSampleCountFlagBits(multisampling.sampleCount),
           .sampleLocationGridSize = {1, 1},
           .sampleLocationsCount = multisampling.sampleCount,
           .pSampleLocations = locations} {
    const float* range = device->sampleLocationsProperties.sampleLocationCoordinateRange;
    const float min = range[0], max = range[1];
    // Stretches the positions -8 to 7 over the range that the device allows: -8 gives min, 7 gives
    // max. With a range of 0 to 0.9375, position 0 becomes 8 * 0.9375 / 15 = 0.5, the middle of
    // the pixel.
    const auto coordinate = [&](int8_t position) { return float(position + 8) * (max - min) / 15.0f + min; };
    std::ranges::transform(multisampling.sampleLocations, locations, [&](const RenderMultisamplingLocation& location) {
        return VkSampleLocationEXT{coordinate(location.x), coordinate(location.y)};
    });
}

// Touches no image: image and view stay null until the body of the delegating constructor sets
// them. The range spans all mip levels of the single layer, and its aspect is depth for depth
// targets and colour for the rest.
VulkanTexture::VulkanTexture(VulkanDevice* device, VkFormat format, bool ownsImage, const RenderTextureDesc& desc)
    : format(format),
      range{.aspectMask =
                VkImageAspectFlags(hasAny(desc.flags, RenderTextureFlags::DEPTH_TARGET) ? VK_IMAGE_ASPECT_DEPTH_BIT
                                                                                        : VK_IMAGE_ASPECT_COLOR_BIT),
            .levelCount = desc.mipLevels,
            .layerCount = 1},
      device(device),
      ownsImage(ownsImage),
      desc(desc) {
    this->desc.optimizedClearValue = nullptr; // is the caller's
}

VulkanTexture::VulkanTexture(VulkanDevice* device, VulkanPool* pool, const RenderTextureDesc& desc)
    : VulkanTexture(device, formatToVulkan(desc.format), true, desc) {
    using enum RenderTextureFlags;
    // Copies in both directions and sampling are allowed for every texture; the flags only add to
    // that.
    VkImageUsageFlags usage =
        VK_IMAGE_USAGE_TRANSFER_SRC_BIT | VK_IMAGE_USAGE_TRANSFER_DST_BIT | VK_IMAGE_USAGE_SAMPLED_BIT;
    if (hasAny(desc.flags, RENDER_TARGET)) usage |= VK_IMAGE_USAGE_COLOR_ATTACHMENT_BIT;
    if (hasAny(desc.flags, DEPTH_TARGET)) usage |= VK_IMAGE_USAGE_DEPTH_STENCIL_ATTACHMENT_BIT;
    if (hasAny(desc.flags, STORAGE)) usage |= VK_IMAGE_USAGE_STORAGE_BIT;

    if (hasAny(desc.flags, DEPTH_TARGET) && desc.multisampling.sampleLocationsEnabled)
        depthSampleLocations = std::make_unique<VulkanSampleLocations>(device, desc.multisampling);

    // Targets are drawn and read by the same queues; sharing them would cost their compression.
    const bool shared = device->usedFamilies.size() > 1 && !hasAny(desc.flags, RENDER_TARGET | DEPTH_TARGET);
    // The sample locations have to exist by now, because the creation flags depend on them. The
    // dimension is one more than Vulkan's number: 2 becomes 1, which is VK_IMAGE_TYPE_2D. Vulkan
    // reads the queue families only in concurrent mode, so they can be filled in either way.
    const VkImageCreateInfo info{
        .sType = VK_STRUCTURE_TYPE_IMAGE_CREATE_INFO,
        .flags =
            VkImageCreateFlags(depthSampleLocations ? VK_IMAGE_CREATE_SAMPLE_LOCATIONS_COMPATIBLE_DEPTH_BIT_EXT : 0),
        .imageType = VkImageType(uint32_t(desc.dimension) - 1),
        .format = format,
        .extent = getExtent(0),
        .mipLevels = desc.mipLevels,
        .arrayLayers = 1,
        .samples = VkSampleCountFlagBits(desc.multisampling.sampleCount),
        .tiling = desc.textureArrangement == RenderTextureArrangement::ROW_MAJOR ? VK_IMAGE_TILING_LINEAR
                                                                                 : VK_IMAGE_TILING_OPTIMAL,
        .usage = usage,
        .sharingMode = shared ? VK_SHARING_MODE_CONCURRENT : VK_SHARING_MODE_EXCLUSIVE,
        .queueFamilyIndexCount = uint32_t(device->usedFamilies.size()),
        .pQueueFamilyIndices = device->usedFamilies.data(),
        .initialLayout = VK_IMAGE_LAYOUT_UNDEFINED};
    const VulkanMemoryRequest request{.pool = pool ? pool->memory.get() : nullptr, .committed = desc.committed};
    // Without an image there is nothing to view, so a failure here leaves view null and isValid()
    // false.
    if (succeeded(device->allocator->createImage(info, request, image, allocation), "Creating an image")) createView();
}

// Only the view made here belongs to the texture. The allocation stays unused, as ownsImage is
// false and the destructor leaves the image alone.
VulkanTexture::VulkanTexture(VulkanDevice* device, VkImage image, VkFormat format, const RenderTextureDesc& desc)
    : VulkanTexture(device, format, false, desc) {
    this->image = image;
    createView();
}

// The view refers to the image and so goes first. Both can be null after a failed creation. Vulkan
// requires that the GPU has finished all work that uses them.
VulkanTexture::~VulkanTexture() {
    if (view) vkDestroyImageView(device->handle, view, nullptr);
    if (image && ownsImage) device->allocator->destroyImage(image, allocation);
}

// The same subtraction as for the image type works here, since the plain 1D, 2D and 3D views have
// the numbers 0 to 2 as well.
void VulkanTexture::createView() {
    const VkImageViewCreateInfo info{.sType = VK_STRUCTURE_TYPE_IMAGE_VIEW_CREATE_INFO,
                                     .image = image,
                                     .viewType = VkImageViewType(uint32_t(desc.dimension) - 1),
                                     .format = format,
                                     .subresourceRange = range};
    succeeded(vkCreateImageView(device->handle, &info, nullptr, &view), "vkCreateImageView");
}

std::unique_ptr<RenderTextureView> VulkanTexture::createTextureView(const RenderTextureViewDesc& desc) {
    return std::make_unique<VulkanTextureView>(this, desc);
}

void VulkanTexture::setName(const std::string& name) {
    device->setObjectName(VK_OBJECT_TYPE_IMAGE, uint64_t(image), name);
}

// Halves each side per level, rounding down, but never below 1 as Vulkan demands: 256 x 64 x 1 at
// level 7 is 2 x 1 x 1, though 64 >> 7 is 0.
VkExtent3D VulkanTexture::getExtent(uint32_t mipLevel) const {
    const auto length = [mipLevel](uint32_t whole) { return std::max(1u, whole >> mipLevel); };
    return {length(desc.width), length(desc.height), length(desc.depth)};
}

static VkComponentSwizzle swizzleToVulkan(RenderSwizzle swizzle) {
    // The cast below relies on both enumerations having the same order. This pins the two ends;
    // whatever lies above A becomes the identity, which leaves the channel as it is.
    static_assert(int(RenderSwizzle::ZERO) == VK_COMPONENT_SWIZZLE_ZERO &&
                  int(RenderSwizzle::A) == VK_COMPONENT_SWIZZLE_A);
    return swizzle <= RenderSwizzle::A ? VkComponentSwizzle(swizzle) : VK_COMPONENT_SWIZZLE_IDENTITY;
}

VulkanTextureView::VulkanTextureView(VulkanTexture* texture, const RenderTextureViewDesc& desc) : texture(texture) {
    // A texture whose image failed gets a view with a null handle, which the destructor then
    // skips.
    if (!texture->image) return;
    const RenderComponentMapping& mapping = desc.componentMapping;
    // The levels count from mipSlice: a slice of 2 with 3 levels covers 2, 3 and 4, which the
    // image must have. The aspect is the texture's, as depth images can't be viewed as colour.
    const VkImageViewCreateInfo info{.sType = VK_STRUCTURE_TYPE_IMAGE_VIEW_CREATE_INFO,
                                     .image = texture->image,
                                     .viewType = VkImageViewType(uint32_t(desc.dimension) - 1),
                                     .format = formatToVulkan(desc.format),
                                     .components = {swizzleToVulkan(mapping.r), swizzleToVulkan(mapping.g),
                                                    swizzleToVulkan(mapping.b), swizzleToVulkan(mapping.a)},
                                     .subresourceRange = {.aspectMask = texture->range.aspectMask,
                                                          .baseMipLevel = desc.mipSlice,
                                                          .levelCount = desc.mipLevels,
                                                          .layerCount = 1}};
    succeeded(vkCreateImageView(texture->device->handle, &info, nullptr, &handle), "vkCreateImageView");
}

VulkanTextureView::~VulkanTextureView() {
    if (handle) vkDestroyImageView(texture->device->handle, handle, nullptr);
}

} // namespace Ulvo
