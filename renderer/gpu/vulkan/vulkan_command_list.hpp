/*
 * Records GPU work into a single Vulkan command buffer, in which render pass work and all other
 * work have to take turns. Draws and clears go through openRenderPass, which begins the pass at
 * the first need. Copies, barriers, resolves and acceleration structure builds call
 * closeRenderPass before they record. The setters leave state behind for later commands, so a
 * framebuffer, pipeline or layout has to be set before the command that relies on it. Framebuffers
 * and layouts are held by raw pointer and stay the caller's to keep alive.
 */
#pragma once

#include "renderer/gpu/render_interface.hpp"

#include <volk.h>

namespace Ulvo {

class VulkanCommandQueue;
class VulkanDevice;
class VulkanFramebuffer;
class VulkanPipelineLayout;

/// Draws and clears open the framebuffer's render pass unless it is open; whatever can't stand in one closes it. What
/// would need an object that Vulkan refused to make isn't recorded: drivers crash on it.
class VulkanCommandList final : public RenderCommandList {
public:
    VulkanCommandList(VulkanCommandQueue* queue, RenderCommandListType type);
    ~VulkanCommandList() override;

    void begin() override;
    void end() override;

    void setFramebuffer(const RenderFramebuffer* framebuffer) override;
    void setPipeline(const RenderPipeline* pipeline) override;
    void setComputePipelineLayout(const RenderPipelineLayout* pipelineLayout) override;
    void setComputePushConstants(uint32_t rangeIndex, const void* data) override;
    void setComputeDescriptorSet(RenderDescriptorSet* descriptorSet, uint32_t setIndex) override;
    void setGraphicsPipelineLayout(const RenderPipelineLayout* pipelineLayout) override;
    void setGraphicsPushConstants(uint32_t rangeIndex, const void* data) override;
    void setGraphicsDescriptorSet(RenderDescriptorSet* descriptorSet, uint32_t setIndex) override;
    void setRaytracingPipelineLayout(const RenderPipelineLayout* pipelineLayout) override;
    void setRaytracingPushConstants(uint32_t rangeIndex, const void* data) override;
    void setRaytracingDescriptorSet(RenderDescriptorSet* descriptorSet, uint32_t setIndex) override;
    void setIndexBuffer(const RenderIndexBufferView* view) override;
    void setVertexBuffers(uint32_t startSlot, const RenderVertexBufferView* views, uint32_t viewCount,
                          const RenderInputSlot* inputSlots) override;
    void setViewports(const RenderViewport* viewports, uint32_t count) override;
    void setScissors(const RenderRect* scissorRects, uint32_t count) override;

    void drawInstanced(uint32_t vertexCountPerInstance, uint32_t instanceCount, uint32_t startVertexLocation,
                       uint32_t startInstanceLocation) override;
    void drawIndexedInstanced(uint32_t indexCountPerInstance, uint32_t instanceCount, uint32_t startIndexLocation,
                              int32_t baseVertexLocation, uint32_t startInstanceLocation) override;
    void clearColor(uint32_t attachmentIndex, RenderColor color, const RenderRect* clearRects,
                    uint32_t clearRectsCount) override;
    void clearDepth(bool clearDepth, float depthValue, const RenderRect* clearRects, uint32_t clearRectsCount) override;
    void dispatch(uint32_t groupCountX, uint32_t groupCountY, uint32_t groupCountZ) override;
    void traceRays(uint32_t width, uint32_t height, uint32_t depth, RenderBufferReference shaderBindingTable,
                   const RenderShaderBindingGroupsInfo& groupsInfo) override;

    void barriers(RenderBarrierStages stages, const RenderBufferBarrier* bufferBarriers, uint32_t bufferBarriersCount,
                  const RenderTextureBarrier* textureBarriers, uint32_t textureBarriersCount) override;
    void copyBufferRegion(RenderBufferReference dst, RenderBufferReference src, uint64_t size) override;
    void copyTextureRegion(const RenderTextureCopyLocation& dst, const RenderTextureCopyLocation& src, uint32_t dstX,
                           uint32_t dstY, uint32_t dstZ, const RenderBox* srcBox) override;
    void copyBuffer(const RenderBuffer* dst, const RenderBuffer* src) override;
    void copyTexture(const RenderTexture* dst, const RenderTexture* src) override;
    void resolveTexture(const RenderTexture* dst, const RenderTexture* src) override;
    void resolveTextureRegion(const RenderTexture* dst, uint32_t dstX, uint32_t dstY, const RenderTexture* src,
                              const RenderRect* srcRect) override;
    void buildBottomLevelAS(const RenderAccelerationStructure* dst, RenderBufferReference scratch,
                            const RenderBottomLevelASBuildInfo& buildInfo) override;
    void buildTopLevelAS(const RenderAccelerationStructure* dst, RenderBufferReference scratch,
                         RenderBufferReference instances, const RenderTopLevelASBuildInfo& buildInfo) override;

    // The command buffer that each vkCmd call of the list records into.
    VkCommandBuffer handle = VK_NULL_HANDLE;
    // Read again during recording, for the queue families and capabilities behind each barrier, so
    // the device has to outlive the list.
    VulkanDevice* const device;

private:
    /// False when there is no framebuffer to draw into.
    bool openRenderPass() {
        // Begins the pass as late as possible, so a framebuffer that is set and then used only for
        // copies costs no pass.
        if (!inRenderPass && framebuffer) beginRenderPass();
        // Returns what beginRenderPass left in the flag. A caller must skip its draw on false, as
        // Vulkan allows no draw outside a render pass.
        return inRenderPass;
    }
    // Barriers, copies, resolves and builds call this without a look at inRenderPass, so it has to
    // do nothing when no pass is open.
    void closeRenderPass();
    // Reached through openRenderPass, which has made sure that a framebuffer is set and no pass is
    // open. It has to set inRenderPass itself.
    void beginRenderPass();
    // The layout is an argument because there are three to choose from, one for each kind of
    // pipeline.
    void pushConstants(const VulkanPipelineLayout* layout, uint32_t rangeIndex, const void* data);
    void bindDescriptorSet(VkPipelineBindPoint bindPoint, const VulkanPipelineLayout* layout,
                           RenderDescriptorSet* descriptorSet, uint32_t setIndex);
    void clearAttachment(const VkClearAttachment& attachment, const RenderRect* rects, uint32_t count);
    VkPipelineStageFlags stagesToVulkan(RenderBarrierStages stages) const;
    // The last step of both acceleration structure builds. The caller fills in type, flags and
    // geometry; ranges needs one entry for each geometry.
    void build(VkAccelerationStructureBuildGeometryInfoKHR info, const RenderAccelerationStructure* dst,
               RenderBufferReference scratch, const VkAccelerationStructureBuildRangeInfoKHR* ranges);

    // Index into device->families, whose flags decide which stages a barrier may name. Vulkan
    // takes a command buffer only on queues of the family that its pool was made for.
    const uint32_t familyIndex;
    VkCommandPool pool = VK_NULL_HANDLE;
    const VulkanFramebuffer* framebuffer = nullptr;
    // Vulkan forbids copies inside a render pass and draws outside one; this flag is how the list
    // knows which side it is on.
    bool inRenderPass = false;
    bool hasComputePipeline = false; // both stay bound beside each other
    bool hasGraphicsPipeline = false;
    bool hasIndices = false;
    // Vulkan keeps the bindings of compute, graphics and ray tracing apart, so each has a layout
    // of its own and setting one leaves the other two alone.
    const VulkanPipelineLayout* computeLayout = nullptr;
    const VulkanPipelineLayout* graphicsLayout = nullptr;
    const VulkanPipelineLayout* raytracingLayout = nullptr;
};

} // namespace Ulvo
