/// The part of a command list that moves data: barriers, copies, resolves and the building of acceleration structures.
#include "renderer/gpu/vulkan/vulkan_acceleration_structure.hpp"
#include "renderer/gpu/vulkan/vulkan_buffer.hpp"
#include "renderer/gpu/vulkan/vulkan_command_list.hpp"
#include "renderer/gpu/vulkan/vulkan_conversions.hpp"
#include "renderer/gpu/vulkan/vulkan_device.hpp"
#include "renderer/gpu/vulkan/vulkan_texture.hpp"

#include <algorithm>
#include <span>

namespace Ulvo {

// Stands on both sides of each barrier, so nobody has to say how a resource was or will be
// accessed. The stages alone narrow down what waits for what.
static constexpr VkAccessFlags anyAccess = VK_ACCESS_MEMORY_READ_BIT | VK_ACCESS_MEMORY_WRITE_BIT;

// The cast is unchecked: the texture must be non-null and made by the Vulkan backend. Its image
// may still be null, which callers test before they record.
static const VulkanTexture& vulkanTexture(const RenderTexture* texture) {
    return *static_cast<const VulkanTexture*>(texture);
}

static const VulkanBuffer& vulkanBuffer(const RenderBuffer* buffer) {
    return *static_cast<const VulkanBuffer*>(buffer);
}

// One mip level of the first array layer: baseArrayLayer isn't named and is therefore 0.
static VkImageSubresourceLayers layersOf(const VulkanTexture& texture, uint32_t mipLevel) {
    return {.aspectMask = texture.range.aspectMask, .mipLevel = mipLevel, .layerCount = 1};
}

// Stages that the list's queue lacks belong to another queue. Semaphores between the two hold back every command.
VkPipelineStageFlags VulkanCommandList::stagesToVulkan(RenderBarrierStages stages) const {
    // Vulkan accepts a stage in a barrier only if the queue family that runs the list supports it,
    // so the family's flags are asked first.
    const VkQueueFlags abilities = device->families[familyIndex].queueFlags;
    VkPipelineStageFlags result = 0;
    // On a family with transfer alone, GRAPHICS together with COPY becomes ALL_COMMANDS | TRANSFER
    // | HOST; on one with graphics it becomes ALL_GRAPHICS | TRANSFER | HOST.
    if (hasAny(stages, RenderBarrierStages::GRAPHICS))
        result |=
            abilities & VK_QUEUE_GRAPHICS_BIT ? VK_PIPELINE_STAGE_ALL_GRAPHICS_BIT : VK_PIPELINE_STAGE_ALL_COMMANDS_BIT;
    if (hasAny(stages, RenderBarrierStages::COMPUTE)) {
        result |= abilities & VK_QUEUE_COMPUTE_BIT ? VK_PIPELINE_STAGE_COMPUTE_SHADER_BIT
                                                   : VK_PIPELINE_STAGE_ALL_COMMANDS_BIT;
        // Tracing rays and building acceleration structures count as compute here. Their stage
        // bits may only be named when the ray tracing extensions are on, hence the second
        // condition.
        if (device->capabilities.raytracing && abilities & VK_QUEUE_COMPUTE_BIT)
            result |=
                VK_PIPELINE_STAGE_RAY_TRACING_SHADER_BIT_KHR | VK_PIPELINE_STAGE_ACCELERATION_STRUCTURE_BUILD_BIT_KHR;
    }
    // Transfer is open to graphics, compute and copy queues alike, so no ability is tested. The
    // host stage brings in what the processor reads and writes in mapped memory.
    if (hasAny(stages, RenderBarrierStages::COPY))
        result |= VK_PIPELINE_STAGE_TRANSFER_BIT | VK_PIPELINE_STAGE_HOST_BIT;
    return result;
}

// Each resource remembers the stages named in its last barrier, and a texture its layout too. A
// barrier waits for those remembered stages and then stores the new ones. This happens while
// recording, not while the GPU runs, so lists that share a resource have to be recorded in the
// order in which they are submitted.
void VulkanCommandList::barriers(RenderBarrierStages stages, const RenderBufferBarrier* bufferBarriers,
                                 uint32_t bufferBarriersCount, const RenderTextureBarrier* textureBarriers,
                                 uint32_t textureBarriersCount) {
    // Comes before closeRenderPass, so an empty call doesn't interrupt an open pass.
    if (bufferBarriersCount == 0 && textureBarriersCount == 0) return;
    closeRenderPass();

    // Kept between calls to reuse their memory, and one pair for each thread, so that lists can be
    // recorded on several threads at once. Vulkan reads them during the call, so clearing them
    // next time does no harm.
    static thread_local std::vector<VkBufferMemoryBarrier> buffers;
    static thread_local std::vector<VkImageMemoryBarrier> images;
    buffers.clear();
    images.clear();
    RenderBarrierStages lastStages = RenderBarrierStages::NONE;

    for (const RenderBufferBarrier& barrier : std::span(bufferBarriers, bufferBarriersCount)) {
        auto& buffer = static_cast<VulkanBuffer&>(*barrier.buffer);
        // A skipped buffer keeps its remembered stages as well, since no barrier was recorded for
        // it.
        if (!buffer.handle) continue;
        buffers.push_back({.sType = VK_STRUCTURE_TYPE_BUFFER_MEMORY_BARRIER,
                           .srcAccessMask = anyAccess,
                           .dstAccessMask = anyAccess,
                           .srcQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
                           .dstQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
                           .buffer = buffer.handle,
                           .size = VK_WHOLE_SIZE});
        // The old stages must be collected before they are overwritten. A buffer last named with
        // COPY and now with COMPUTE makes compute shaders wait for transfer and host work; the
        // next barrier then waits for compute.
        lastStages |= buffer.barrierStages;
        buffer.barrierStages = stages;
    }

    for (const RenderTextureBarrier& barrier : std::span(textureBarriers, textureBarriersCount)) {
        auto& texture = static_cast<VulkanTexture&>(*barrier.texture);
        if (!texture.image) continue;
        // The range is the texture's whole one, which is why a single layout can be remembered for
        // all its mip levels. A depth image with its own sample locations has to name them when
        // its layout changes, or its contents may be lost.
        images.push_back({.sType = VK_STRUCTURE_TYPE_IMAGE_MEMORY_BARRIER,
                          .pNext = texture.depthSampleLocations ? &texture.depthSampleLocations->info : nullptr,
                          .srcAccessMask = anyAccess,
                          .dstAccessMask = anyAccess,
                          .oldLayout = layoutToVulkan(texture.layout),
                          .newLayout = layoutToVulkan(barrier.layout),
                          .srcQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
                          .dstQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
                          .image = texture.image,
                          .subresourceRange = texture.range});
        lastStages |= texture.barrierStages;
        texture.barrierStages = stages;
        // Copies and resolves pass this layout to Vulkan, so the barrier has to be recorded before
        // the copy that relies on it.
        texture.layout = barrier.layout;
    }

    // Without synchronization2 Vulkan wants neither stage mask empty. Top of pipe as source and
    // bottom of pipe as destination fill the masks when the stages are NONE, and add no waiting
    // beside real stages.
    vkCmdPipelineBarrier(handle, VK_PIPELINE_STAGE_TOP_OF_PIPE_BIT | stagesToVulkan(lastStages),
                         VK_PIPELINE_STAGE_BOTTOM_OF_PIPE_BIT | stagesToVulkan(stages), 0, 0, nullptr,
                         uint32_t(buffers.size()), buffers.data(), uint32_t(images.size()), images.data());
}

void VulkanCommandList::copyBufferRegion(RenderBufferReference dst, RenderBufferReference src, uint64_t size) {
    closeRenderPass();
    const VkBuffer from = vulkanBuffer(src.ref).handle, to = vulkanBuffer(dst.ref).handle;
    // VkBufferCopy takes the source offset first, the reverse of this method's parameters.
    const VkBufferCopy region{src.offset, dst.offset, size};
    if (from && to) vkCmdCopyBuffer(handle, from, to, 1, &region);
}

// The destination's size decides how much is copied, so the source must be at least as large.
void VulkanCommandList::copyBuffer(const RenderBuffer* dst, const RenderBuffer* src) {
    copyBufferRegion({dst}, {src}, vulkanBuffer(dst).desc.size);
}

// Looks only at the pointer that the location's type selects; the other one may be null.
static bool exists(const RenderTextureCopyLocation& location) {
    return location.type == RenderTextureCopyType::PLACED_FOOTPRINT ? vulkanBuffer(location.buffer).handle != nullptr
                                                                    : vulkanTexture(location.texture).image != nullptr;
}

// Where and how a texture's texels lie in a buffer.
static VkBufferImageCopy footprintCopy(const RenderTextureCopyLocation& footprint, const VulkanTexture& texture,
                                       uint32_t mipLevel) {
    // Vulkan measures a buffer's rows in texels, but for formats with 4x4 blocks only in whole
    // blocks. A width of 5 gives (5 + 3) / 4 * 4 = 8, 8 stays 8, and 0 stays 0, which Vulkan reads
    // as tightly packed.
    const auto wholeBlocks = [&](uint32_t length) {
        return isBlockCompressed(texture.desc.format) ? (length + 3) / 4 * 4 : length;
    };
    return {.bufferOffset = footprint.offset,
            .bufferRowLength = wholeBlocks(footprint.rowWidth),
            .bufferImageHeight = wholeBlocks(footprint.height),
            .imageSubresource = layersOf(texture, mipLevel)};
}

// Handles buffer to texture, texture to buffer and texture to texture, in that order. At least one
// side must be a texture. Both textures must already be in the copy layouts that their last
// barriers gave them.
void VulkanCommandList::copyTextureRegion(const RenderTextureCopyLocation& dst, const RenderTextureCopyLocation& src,
                                          uint32_t dstX, uint32_t dstY, uint32_t dstZ, const RenderBox* srcBox) {
    closeRenderPass();
    if (!exists(dst) || !exists(src)) return;
    const VkOffset3D dstOffset{int32_t(dstX), int32_t(dstY), int32_t(dstZ)};
    if (src.type == RenderTextureCopyType::PLACED_FOOTPRINT) {
        const VulkanTexture& texture = vulkanTexture(dst.texture);
        VkBufferImageCopy region = footprintCopy(src, texture, dst.subresourceIndex);
        region.imageOffset = dstOffset;
        // The footprint says how much is copied, so srcBox has no effect in this direction. The
        // width counts the texels to copy, whereas rowWidth is the distance between rows.
        region.imageExtent = {src.width, src.height, src.depth};
        vkCmdCopyBufferToImage(handle, vulkanBuffer(src.buffer).handle, texture.image, layoutToVulkan(texture.layout),
                               1, &region);
        return;
    }

    const VulkanTexture& texture = vulkanTexture(src.texture);
    VkOffset3D srcOffset{};
    // Without a box the whole mip level is copied, from its origin.
    VkExtent3D extent = texture.getExtent(src.subresourceIndex);
    if (srcBox) {
        srcOffset = {int32_t(srcBox->left), int32_t(srcBox->top), int32_t(srcBox->front)};
        // The box's far sides are exclusive: left 16 and right 48 copy 32 texels. The numbers are
        // unsigned, so a right side below the left would wrap around to a huge width.
        extent = {srcBox->right - srcBox->left, srcBox->bottom - srcBox->top, srcBox->back - srcBox->front};
    }
    // The place in the buffer comes from the footprint's offset alone; dstX, dstY and dstZ play no
    // part here.
    if (dst.type == RenderTextureCopyType::PLACED_FOOTPRINT) {
        VkBufferImageCopy region = footprintCopy(dst, texture, src.subresourceIndex);
        region.imageOffset = srcOffset;
        region.imageExtent = extent;
        vkCmdCopyImageToBuffer(handle, texture.image, layoutToVulkan(texture.layout), vulkanBuffer(dst.buffer).handle,
                               1, &region);
        return;
    }

    const VulkanTexture& dstTexture = vulkanTexture(dst.texture);
    // One extent serves both sides, as an image copy doesn't scale. It has to fit into the
    // destination at dstOffset.
    const VkImageCopy region{.srcSubresource = layersOf(texture, src.subresourceIndex),
                             .srcOffset = srcOffset,
                             .dstSubresource = layersOf(dstTexture, dst.subresourceIndex),
                             .dstOffset = dstOffset,
                             .extent = extent};
    vkCmdCopyImage(handle, texture.image, layoutToVulkan(texture.layout), dstTexture.image,
                   layoutToVulkan(dstTexture.layout), 1, &region);
}

void VulkanCommandList::copyTexture(const RenderTexture* dst, const RenderTexture* src) {
    // Goes by the destination's mip levels, so the source needs at least as many.
    for (uint32_t level = 0; level < vulkanTexture(dst).desc.mipLevels; ++level) {
        const VkExtent3D from = vulkanTexture(src).getExtent(level), to = vulkanTexture(dst).getExtent(level);
        // Textures of different sizes share only their common corner: 1024 x 512 and 1000 x 600
        // copy 1000 x 512.
        const RenderBox common{.right = std::min(from.width, to.width),
                               .bottom = std::min(from.height, to.height),
                               .back = std::min(from.depth, to.depth)};
        copyTextureRegion(RenderTextureCopyLocation::subresource(dst, level),
                          RenderTextureCopyLocation::subresource(src, level), 0, 0, 0, &common);
    }
}

void VulkanCommandList::resolveTexture(const RenderTexture* dst, const RenderTexture* src) {
    resolveTextureRegion(dst, 0, 0, src, nullptr);
}

// Turns a multisampled image into a single-sampled one, for mip level 0 and the first layer only.
void VulkanCommandList::resolveTextureRegion(const RenderTexture* dst, uint32_t dstX, uint32_t dstY,
                                             const RenderTexture* src, const RenderRect* srcRect) {
    closeRenderPass();
    const VulkanTexture &from = vulkanTexture(src), &to = vulkanTexture(dst);
    if (!from.image || !to.image) return;
    // Without a rectangle the destination's size is taken from the source's origin, so the source
    // must be at least as large.
    VkImageResolve region{.srcSubresource = layersOf(from, 0),
                          .dstSubresource = layersOf(to, 0),
                          .dstOffset = {int32_t(dstX), int32_t(dstY)},
                          .extent = to.getExtent(0)};
    if (srcRect) {
        // The rectangle's sides are signed and its far ones exclusive: left 10 and right 110 make
        // an extent of 100.
        region.srcOffset = {srcRect->left, srcRect->top};
        region.extent = {uint32_t(srcRect->right - srcRect->left), uint32_t(srcRect->bottom - srcRect->top), 1};
    }
    vkCmdResolveImage(handle, from.image, layoutToVulkan(from.layout), to.image, layoutToVulkan(to.layout), 1, &region);
}

// Takes info by value and completes it with what both kinds of build have in common. The pointers
// inside it need to last only until the call returns, but the buffers behind the device addresses
// are read when the GPU runs the build.
void VulkanCommandList::build(VkAccelerationStructureBuildGeometryInfoKHR info, const RenderAccelerationStructure* dst,
                              RenderBufferReference scratch, const VkAccelerationStructureBuildRangeInfoKHR* ranges) {
    closeRenderPass();
    info.sType = VK_STRUCTURE_TYPE_ACCELERATION_STRUCTURE_BUILD_GEOMETRY_INFO_KHR;
    info.mode = VK_BUILD_ACCELERATION_STRUCTURE_MODE_BUILD_KHR;
    info.dstAccelerationStructure = static_cast<const VulkanAccelerationStructure*>(dst)->handle;
    // The sum has to meet the device's alignment for scratch memory, so the offset must be chosen
    // with that in mind.
    info.scratchData.deviceAddress = vulkanBuffer(scratch.ref).getAddress() + scratch.offset;
    // Vulkan expects an array of pointers, one for each build. With a single build the address of
    // the parameter serves as that array.
    vkCmdBuildAccelerationStructuresKHR(handle, 1, &info, &ranges);
}

void VulkanCommandList::buildBottomLevelAS(const RenderAccelerationStructure* dst, RenderBufferReference scratch,
                                           const RenderBottomLevelASBuildInfo& buildInfo) {
    // buildData is plain bytes that hold meshCount VulkanMeshBuild records in a row. They must
    // have been written there before the build is recorded.
    const std::span meshes(reinterpret_cast<const VulkanMeshBuild*>(buildInfo.buildData.data()), buildInfo.meshCount);
    // Each record pairs a geometry with its range, but Vulkan wants two separate arrays in which
    // equal indices belong together.
    std::vector<VkAccelerationStructureGeometryKHR> geometries;
    std::vector<VkAccelerationStructureBuildRangeInfoKHR> ranges;
    for (const VulkanMeshBuild& mesh : meshes) {
        geometries.push_back(mesh.geometry);
        ranges.push_back(mesh.range);
    }
    build({.type = VK_ACCELERATION_STRUCTURE_TYPE_BOTTOM_LEVEL_KHR,
           .flags = buildFlagsOf(buildInfo),
           .geometryCount = uint32_t(geometries.size()),
           .pGeometries = geometries.data()},
          dst, scratch, ranges.data());
}

void VulkanCommandList::buildTopLevelAS(const RenderAccelerationStructure* dst, RenderBufferReference scratch,
                                        RenderBufferReference instances, const RenderTopLevelASBuildInfo& buildInfo) {
    // A top level has a single geometry, whose data is the instances packed one after the other in
    // the buffer, not a list of pointers to them.
    const VkAccelerationStructureGeometryKHR geometry{
        .sType = VK_STRUCTURE_TYPE_ACCELERATION_STRUCTURE_GEOMETRY_KHR,
        .geometryType = VK_GEOMETRY_TYPE_INSTANCES_KHR,
        .geometry = {
            .instances = {.sType = VK_STRUCTURE_TYPE_ACCELERATION_STRUCTURE_GEOMETRY_INSTANCES_DATA_KHR,
                          .data = {.deviceAddress = vulkanBuffer(instances.ref).getAddress() + instances.offset}}}};
    // For instances a primitive is one instance, so this is how many of them Vulkan reads from the
    // buffer.
    const VkAccelerationStructureBuildRangeInfoKHR range{.primitiveCount = buildInfo.instanceCount};
    build({.type = VK_ACCELERATION_STRUCTURE_TYPE_TOP_LEVEL_KHR,
           .flags = buildFlagsOf(buildInfo),
           .geometryCount = 1,
           .pGeometries = &geometry},
          dst, scratch, &range);
}

} // namespace Ulvo
