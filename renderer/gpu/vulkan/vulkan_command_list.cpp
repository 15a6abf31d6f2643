/*
 * Records rendering commands into one Vulkan command buffer, between begin() and end(). Render
 * passes aren't opened by the caller: setFramebuffer() only remembers the target, draws and clears
 * ask openRenderPass() for a pass, and dispatches, ray traces, a new framebuffer and end() close
 * it. Pipelines and index buffers that have no Vulkan object are not bound but noted in flags, so
 * that draws and dispatches relying on them are skipped. Pipeline layouts are kept for each kind
 * of work and have to be set before its push constants and descriptor sets. end() forgets all of
 * this, so each recording sets its state anew.
 */
#include "renderer/gpu/vulkan/vulkan_command_list.hpp"

#include "renderer/gpu/vulkan/vulkan_buffer.hpp"
#include "renderer/gpu/vulkan/vulkan_conversions.hpp"
#include "renderer/gpu/vulkan/vulkan_descriptor_set.hpp"
#include "renderer/gpu/vulkan/vulkan_device.hpp"
#include "renderer/gpu/vulkan/vulkan_framebuffer.hpp"
#include "renderer/gpu/vulkan/vulkan_pipeline.hpp"
#include "renderer/gpu/vulkan/vulkan_result.hpp"
#include "renderer/gpu/vulkan/vulkan_texture.hpp"

#include <algorithm>

namespace Ulvo {

// Hands a list over in Vulkan's words, a few at a time so that no memory is needed for them.
template <class Vulkan, class Item, class Convert, class Record>
static void recordInParts(const Item* items, uint32_t count, Convert convert, Record record) {
    // Sixteen at a time on the stack: 40 items are recorded as 16, 16 and 8, with first at 0, 16
    // and 32. A count of zero records nothing. The part is handed over writable, so record may
    // rearrange it, as clearAttachment() does.
    Vulkan part[16];
    for (uint32_t first = 0; first < count; first += std::size(part)) {
        const uint32_t length = std::min(count - first, uint32_t(std::size(part)));
        std::transform(items + first, items + first + length, part, convert);
        record(first, length, part);
    }
}

// Vulkan takes no rectangle that begins above or left of the target.
static VkRect2D rectToVulkan(const RenderRect& rect) {
    // The far edges stay where they are when the near ones move: left -10 and right 50 become
    // offset 0 and width 50. A rectangle that ends before it begins gets size 0, where a negative
    // difference would turn into a huge unsigned one.
    const int32_t left = std::max(rect.left, 0), top = std::max(rect.top, 0);
    return {{left, top}, {uint32_t(std::max(rect.right - left, 0)), uint32_t(std::max(rect.bottom - top, 0))}};
}

VulkanCommandList::VulkanCommandList(VulkanCommandQueue* queue, RenderCommandListType type)
    : device(queue->device), familyIndex(device->getFamilyIndex(type)) {
    // The reset flag is what allows begin() to reset the buffer by itself, without resetting the
    // pool.
    const VkCommandPoolCreateInfo poolInfo{.sType = VK_STRUCTURE_TYPE_COMMAND_POOL_CREATE_INFO,
                                           .flags = VK_COMMAND_POOL_CREATE_RESET_COMMAND_BUFFER_BIT,
                                           .queueFamilyIndex = familyIndex};
    if (!succeeded(vkCreateCommandPool(device->handle, &poolInfo, nullptr, &pool), "vkCreateCommandPool")) return;

    const VkCommandBufferAllocateInfo info{.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_ALLOCATE_INFO,
                                           .commandPool = pool,
                                           .level = VK_COMMAND_BUFFER_LEVEL_PRIMARY,
                                           .commandBufferCount = 1};
    succeeded(vkAllocateCommandBuffers(device->handle, &info, &handle), "vkAllocateCommandBuffers");
}

VulkanCommandList::~VulkanCommandList() {
    if (pool) vkDestroyCommandPool(device->handle, pool, nullptr); // and the buffer with it
}

// The device must be done with the previous recording, since Vulkan forbids resetting a command
// buffer that is still pending.
void VulkanCommandList::begin() {
    vkResetCommandBuffer(handle, 0);
    const VkCommandBufferBeginInfo info{.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_BEGIN_INFO};
    succeeded(vkBeginCommandBuffer(handle, &info), "vkBeginCommandBuffer");
}

void VulkanCommandList::end() {
    // Vulkan doesn't let a command buffer end inside a render pass.
    closeRenderPass();
    succeeded(vkEndCommandBuffer(handle), "vkEndCommandBuffer");
    framebuffer = nullptr;
    // A command buffer starts without any bindings, so flags left over from this recording would
    // let the next one draw with nothing bound.
    hasComputePipeline = hasGraphicsPipeline = hasIndices = false;
    computeLayout = graphicsLayout = raytracingLayout = nullptr;
}

// Needs a framebuffer to be set and no pass to be open. The area covers the whole framebuffer, and
// no clear values are passed: clears are recorded inside the pass by clearAttachment().
void VulkanCommandList::beginRenderPass() {
    // Not every device lets each pipeline have its own.
    VkSubpassSampleLocationsEXT locations{};
    if (framebuffer->sampleLocations) locations.sampleLocationsInfo = framebuffer->sampleLocations->info;
    const VkRenderPassSampleLocationsBeginInfoEXT locationsInfo{
        .sType = VK_STRUCTURE_TYPE_RENDER_PASS_SAMPLE_LOCATIONS_BEGIN_INFO_EXT,
        .postSubpassSampleLocationsCount = 1,
        .pPostSubpassSampleLocations = &locations};
    // The sample locations are chained only when the framebuffer has some; otherwise the
    // structures above go unused. Both are locals, which is enough because Vulkan reads them
    // during the call.
    const VkRenderPassBeginInfo info{.sType = VK_STRUCTURE_TYPE_RENDER_PASS_BEGIN_INFO,
                                     .pNext = framebuffer->sampleLocations ? &locationsInfo : nullptr,
                                     .renderPass = framebuffer->renderPass,
                                     .framebuffer = framebuffer->handle,
                                     .renderArea = {.extent = {framebuffer->width, framebuffer->height}}};
    vkCmdBeginRenderPass(handle, &info, VK_SUBPASS_CONTENTS_INLINE);
    inRenderPass = true;
}

// Does nothing when no pass is open, so callers needn't check first.
void VulkanCommandList::closeRenderPass() {
    if (inRenderPass) vkCmdEndRenderPass(handle);
    inRenderPass = false;
}

void VulkanCommandList::setFramebuffer(const RenderFramebuffer* framebuffer) {
    // The open pass belongs to the old framebuffer, so it has to end before the pointer changes.
    closeRenderPass();
    const auto* const wanted = static_cast<const VulkanFramebuffer*>(framebuffer);
    // A framebuffer without a Vulkan handle counts as none at all, so the member is either null or
    // usable for a render pass.
    this->framebuffer = wanted && wanted->handle ? wanted : nullptr;
}

void VulkanCommandList::setPipeline(const RenderPipeline* pipeline) {
    const auto& vulkanPipeline = static_cast<const VulkanPipeline&>(*pipeline);
    // An invalid pipeline clears its flag instead of leaving it: the pipeline bound before is
    // still bound in Vulkan, and later draws or dispatches would otherwise run with that one.
    const bool isValid = vulkanPipeline.isValid();
    if (isValid) vkCmdBindPipeline(handle, vulkanPipeline.bindPoint, vulkanPipeline.handle);
    if (vulkanPipeline.bindPoint == VK_PIPELINE_BIND_POINT_COMPUTE) hasComputePipeline = isValid;
    if (vulkanPipeline.bindPoint == VK_PIPELINE_BIND_POINT_GRAPHICS) hasGraphicsPipeline = isValid;
}

// Writes the whole range at once, so data must hold range.size bytes. The stage flags come from
// the layout because Vulkan wants all stages of the range named.
void VulkanCommandList::pushConstants(const VulkanPipelineLayout* layout, uint32_t rangeIndex, const void* data) {
    const VkPushConstantRange& range = layout->pushConstantRanges[rangeIndex];
    vkCmdPushConstants(handle, layout->handle, range.stageFlags, range.offset, range.size, data);
}

void VulkanCommandList::bindDescriptorSet(VkPipelineBindPoint bindPoint, const VulkanPipelineLayout* layout,
                                          RenderDescriptorSet* descriptorSet, uint32_t setIndex) {
    const VkDescriptorSet set = static_cast<VulkanDescriptorSet*>(descriptorSet)->handle;
    // A set without a handle is passed over, which leaves whatever was bound at that index before.
    if (set) vkCmdBindDescriptorSets(handle, bindPoint, layout->handle, setIndex, 1, &set, 0, nullptr);
}

// Records nothing: Vulkan takes the layout with each push constant and descriptor set call, so it
// is kept for those. They read through the pointer unchecked, and end() nulls it, so it must be
// set again in each recording.
void VulkanCommandList::setComputePipelineLayout(const RenderPipelineLayout* pipelineLayout) {
    computeLayout = static_cast<const VulkanPipelineLayout*>(pipelineLayout);
}

void VulkanCommandList::setComputePushConstants(uint32_t rangeIndex, const void* data) {
    pushConstants(computeLayout, rangeIndex, data);
}

void VulkanCommandList::setComputeDescriptorSet(RenderDescriptorSet* descriptorSet, uint32_t setIndex) {
    bindDescriptorSet(VK_PIPELINE_BIND_POINT_COMPUTE, computeLayout, descriptorSet, setIndex);
}

// Kept apart from the compute layout, so switching between draws and dispatches loses neither.
void VulkanCommandList::setGraphicsPipelineLayout(const RenderPipelineLayout* pipelineLayout) {
    graphicsLayout = static_cast<const VulkanPipelineLayout*>(pipelineLayout);
}

void VulkanCommandList::setGraphicsPushConstants(uint32_t rangeIndex, const void* data) {
    pushConstants(graphicsLayout, rangeIndex, data);
}

void VulkanCommandList::setGraphicsDescriptorSet(RenderDescriptorSet* descriptorSet, uint32_t setIndex) {
    bindDescriptorSet(VK_PIPELINE_BIND_POINT_GRAPHICS, graphicsLayout, descriptorSet, setIndex);
}

void VulkanCommandList::setRaytracingPipelineLayout(const RenderPipelineLayout* pipelineLayout) {
    raytracingLayout = static_cast<const VulkanPipelineLayout*>(pipelineLayout);
}

void VulkanCommandList::setRaytracingPushConstants(uint32_t rangeIndex, const void* data) {
    pushConstants(raytracingLayout, rangeIndex, data);
}

void VulkanCommandList::setRaytracingDescriptorSet(RenderDescriptorSet* descriptorSet, uint32_t setIndex) {
    bindDescriptorSet(VK_PIPELINE_BIND_POINT_RAY_TRACING_KHR, raytracingLayout, descriptorSet, setIndex);
}

void VulkanCommandList::setIndexBuffer(const RenderIndexBufferView* view) {
    // No view leaves the earlier index buffer in place, whereas a view of a buffer without a
    // handle turns indexed draws off until a good one is set.
    if (!view) return;
    const VkBuffer buffer = static_cast<const VulkanBuffer*>(view->buffer.ref)->handle;
    hasIndices = buffer;
    if (hasIndices) vkCmdBindIndexBuffer(handle, buffer, view->buffer.offset, indexTypeToVulkan(view->format));
}

void VulkanCommandList::setVertexBuffers(uint32_t startSlot, const RenderVertexBufferView* views, uint32_t viewCount,
                                         const RenderInputSlot*) {
    if (!views) return;
    VkDeviceSize offsets[16];
    VkBuffer buffers[std::size(offsets)];
    // Binds up to 16 slots per call: 20 views from slot 2 on fill slots 2 to 17, then 18 to 21.
    for (uint32_t first = 0; first < viewCount; first += std::size(offsets)) {
        const uint32_t count = std::min(viewCount - first, uint32_t(std::size(offsets)));
        for (uint32_t i = 0; i < count; ++i) {
            const auto* buffer = static_cast<const VulkanBuffer*>(views[first + i].buffer.ref);
            buffers[i] = buffer ? buffer->handle : VK_NULL_HANDLE;
            offsets[i] = views[first + i].buffer.offset;
        }
        vkCmdBindVertexBuffers(handle, startSlot + first, count, buffers, offsets);
    }
}

void VulkanCommandList::setViewports(const RenderViewport* viewports, uint32_t count) {
    const auto convert = [](const RenderViewport& viewport) {
        return VkViewport{viewport.x,      viewport.y,        viewport.width,
                          viewport.height, viewport.minDepth, viewport.maxDepth};
    };
    // Here first is also the index of the viewport, so a later part carries on where the one
    // before it ended.
    recordInParts<VkViewport>(viewports, count, convert,
                              [this](uint32_t first, uint32_t length, const VkViewport* part) {
                                  vkCmdSetViewport(handle, first, length, part);
                              });
}

void VulkanCommandList::setScissors(const RenderRect* scissorRects, uint32_t count) {
    recordInParts<VkRect2D>(scissorRects, count, rectToVulkan,
                            [this](uint32_t first, uint32_t length, const VkRect2D* part) {
                                vkCmdSetScissor(handle, first, length, part);
                            });
}

void VulkanCommandList::drawInstanced(uint32_t vertexCountPerInstance, uint32_t instanceCount,
                                      uint32_t startVertexLocation, uint32_t startInstanceLocation) {
    // The pipeline is checked first, so a draw that would be skipped anyway doesn't open a render
    // pass.
    if (!hasGraphicsPipeline || !openRenderPass()) return;
    vkCmdDraw(handle, vertexCountPerInstance, instanceCount, startVertexLocation, startInstanceLocation);
}

void VulkanCommandList::drawIndexedInstanced(uint32_t indexCountPerInstance, uint32_t instanceCount,
                                             uint32_t startIndexLocation, int32_t baseVertexLocation,
                                             uint32_t startInstanceLocation) {
    if (!hasGraphicsPipeline || !hasIndices || !openRenderPass()) return;
    vkCmdDrawIndexed(handle, indexCountPerInstance, instanceCount, startIndexLocation, baseVertexLocation,
                     startInstanceLocation);
}

// Clears within the render pass, which needs no pipeline, so unlike the draws it doesn't check for
// one.
void VulkanCommandList::clearAttachment(const VkClearAttachment& attachment, const RenderRect* rects, uint32_t count) {
    if (!openRenderPass()) return;
    const RenderRect everything{0, 0, int32_t(framebuffer->width), int32_t(framebuffer->height)};
    // No rectangles means the whole framebuffer.
    if (count == 0) rects = &everything, count = 1;

    // Vulkan wants clears to stay inside the render area. The right and bottom edges are cut here,
    // the left and top ones in rectToVulkan(): on a 1280x720 target, 1200,700 to 1400,800 shrinks
    // to 80x20. One that begins at 1300 ends at 1280 after the cut and gets width 0.
    const auto clip = [&](const RenderRect& rect) {
        const RenderRect inside{rect.left, rect.top, std::min(rect.right, everything.right),
                                std::min(rect.bottom, everything.bottom)};
        return VkClearRect{rectToVulkan(inside), 0, 1};
    };
    recordInParts<VkClearRect>(rects, count, clip, [&](uint32_t, uint32_t length, VkClearRect* part) {
        const auto isEmpty = [](const VkClearRect& clear) {
            return clear.rect.extent.width == 0 || clear.rect.extent.height == 0;
        };
        // Vulkan forbids empty clear rectangles. Those that remain move to the front of the part,
        // and when none do the call is left out, since it needs at least one.
        const uint32_t left = uint32_t(std::remove_if(part, part + length, isEmpty) - part);
        if (left > 0) vkCmdClearAttachments(handle, 1, &attachment, left, part);
    });
}

void VulkanCommandList::clearColor(uint32_t attachmentIndex, RenderColor color, const RenderRect* clearRects,
                                   uint32_t clearRectsCount) {
    clearAttachment({.aspectMask = VK_IMAGE_ASPECT_COLOR_BIT,
                     .colorAttachment = attachmentIndex,
                     .clearValue = {.color = {.float32 = {color.r, color.g, color.b, color.a}}}},
                    clearRects, clearRectsCount);
}

void VulkanCommandList::clearDepth(bool clearDepth, float depthValue, const RenderRect* clearRects,
                                   uint32_t clearRectsCount) {
    if (!clearDepth) return;
    // Names the depth aspect alone, so stencil values survive the clear.
    clearAttachment({.aspectMask = VK_IMAGE_ASPECT_DEPTH_BIT, .clearValue = {.depthStencil = {.depth = depthValue}}},
                    clearRects, clearRectsCount);
}

void VulkanCommandList::dispatch(uint32_t groupCountX, uint32_t groupCountY, uint32_t groupCountZ) {
    // Dispatches aren't allowed inside a render pass. The pass is closed even if the dispatch is
    // then skipped, and the next draw or clear asks for one again.
    closeRenderPass();
    if (hasComputePipeline) vkCmdDispatch(handle, groupCountX, groupCountY, groupCountZ);
}

void VulkanCommandList::traceRays(uint32_t width, uint32_t height, uint32_t depth,
                                  RenderBufferReference shaderBindingTable,
                                  const RenderShaderBindingGroupsInfo& groupsInfo) {
    // Like dispatches, ray traces have to be recorded outside a render pass.
    closeRenderPass();
    // The buffer needs a device address, which usageOf() provides for shader binding tables.
    const VkDeviceAddress table =
        static_cast<const VulkanBuffer*>(shaderBindingTable.ref)->getAddress() + shaderBindingTable.offset;
    const auto region = [table](const RenderShaderBindingGroupInfo& group) {
        // With offset 256, stride 64 and start index 2 a group begins 384 bytes into the table.
        // Widening the index first keeps the product from overflowing 32 bits. A group of size 0
        // gets address 0, as it has no programs to point at.
        const VkDeviceAddress address = table + group.offset + uint64_t(group.startIndex) * group.stride;
        return VkStridedDeviceAddressRegionKHR{group.size ? address : 0, group.stride, group.size};
    };
    VkStridedDeviceAddressRegionKHR rayGen = region(groupsInfo.rayGen);
    // Vulkan requires size and stride to be equal here, so startIndex alone picks the program
    // among those in the group.
    rayGen.size = rayGen.stride; // a trace starts with a single program
    const VkStridedDeviceAddressRegionKHR miss = region(groupsInfo.miss), hitGroup = region(groupsInfo.hitGroup),
                                          callable = region(groupsInfo.callable);
    vkCmdTraceRaysKHR(handle, &rayGen, &miss, &hitGroup, &callable, width, height, depth);
}

} // namespace Ulvo
