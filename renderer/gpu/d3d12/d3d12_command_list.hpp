/*
 * Declares the command list that carries out the render interface's recording calls with Direct3D
 * 12. One allocator and one list are reused for recording after recording, each framed by begin
 * and end. The private members mirror what was bound during the current recording, so that draws
 * can check whether they have all they need and skip state that is already set. Ray tracing has a
 * pipeline slot of its own but shares layout, constants and descriptors with compute.
 */
#pragma once

#include "renderer/gpu/d3d12/d3d12_headers.hpp"
#include "renderer/gpu/render_interface.hpp"

namespace Ulvo {

// Only pointers and references to these are used here, so their headers aren't needed.
class D3D12CommandQueue;
class D3D12ComputePipeline;
class D3D12DescriptorSet;
class D3D12Device;
class D3D12Framebuffer;
class D3D12GraphicsPipeline;
class D3D12PipelineLayout;
class D3D12RaytracingPipeline;
class D3D12Texture;

/// Direct3D 12 wants to know the sample positions of a depth texture whenever it is drawn to, copied or brought to
/// another state, so they are set around all of that. What would need an object that it refused to make isn't recorded.
class D3D12CommandList final : public RenderCommandList {
public:
    // Of the queue only its device is kept. The list comes out closed, ready for begin.
    D3D12CommandList(D3D12CommandQueue* queue, RenderCommandListType type);

    // Needs a list that is closed, so each begin has to be followed by end before the next.
    void begin() override;
    // Also forgets all bindings; the next recording has to set everything anew.
    void end() override;

    void setFramebuffer(const RenderFramebuffer* framebuffer) override;
    // Compute, graphics and ray tracing pipelines have a slot each, so setting one kind leaves the
    // others in place.
    void setPipeline(const RenderPipeline* pipeline) override;
    void setComputePipelineLayout(const RenderPipelineLayout* pipelineLayout) override;
    void setComputePushConstants(uint32_t rangeIndex, const void* data) override;
    void setComputeDescriptorSet(RenderDescriptorSet* descriptorSet, uint32_t setIndex) override;
    void setGraphicsPipelineLayout(const RenderPipelineLayout* pipelineLayout) override;
    void setGraphicsPushConstants(uint32_t rangeIndex, const void* data) override;
    void setGraphicsDescriptorSet(RenderDescriptorSet* descriptorSet, uint32_t setIndex) override;
    /// Rays are traced with what compute shaders see.
    void setRaytracingPipelineLayout(const RenderPipelineLayout* layout) override { setComputePipelineLayout(layout); }
    // Writes to the layout set last for compute or ray tracing, so one of those must be set
    // before.
    void setRaytracingPushConstants(uint32_t index, const void* data) override { setComputePushConstants(index, data); }
    void setRaytracingDescriptorSet(RenderDescriptorSet* set, uint32_t setIndex) override {
        setComputeDescriptorSet(set, setIndex);
    }
    void setIndexBuffer(const RenderIndexBufferView* view) override;
    // There have to be as many input slots as views, but they may be in another order, since they
    // are matched by index.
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
    // The groups' offsets are relative to the shader binding table's reference, not to the start
    // of its buffer.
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

    // Stays null for a list of unknown type or when its creation failed.
    ComPtr<ID3D12GraphicsCommandList4> d3d;
    D3D12Device* const device;

private:
    /// False when there is nothing to draw with or into.
    bool prepareDraw();
    // Sets the pipeline unless it is the one in use.
    void usePipeline(ID3D12PipelineState* pipeline);
    // Has to run before a descriptor table of the set is bound.
    void bindDescriptorSet(D3D12DescriptorSet& set);
    // Sets the texture's own sample positions, or the standard ones if it has none.
    void applySamplePositions(const D3D12Texture& texture);
    // Does its work once per bound framebuffer and expects one to be active.
    void applyFramebufferSamplePositions();
    void resetSamplePositions();

    // Holds the memory of the recorded commands, so it has to live until the GPU has run them.
    ComPtr<ID3D12CommandAllocator> commandAllocator;
    // This and the pointers below own nothing. What they point to has to stay alive until it is
    // replaced or the recording ends.
    const D3D12Framebuffer* activeFramebuffer = nullptr;
    const D3D12PipelineLayout* activeComputePipelineLayout = nullptr;
    const D3D12PipelineLayout* activeGraphicsPipelineLayout = nullptr;
    // Null when none was set or the last one wasn't valid, which makes dispatch do nothing. The
    // two below work the same way for draws and traces.
    const D3D12ComputePipeline* activeComputePipeline = nullptr;
    const D3D12GraphicsPipeline* activeGraphicsPipeline = nullptr;
    const D3D12RaytracingPipeline* activeRaytracingPipeline = nullptr;
    ID3D12PipelineState* usedPipeline = nullptr; // Direct3D 12 remembers only the last of them
    // Kept apart from the pipeline, since two pipelines can share a topology and then it needn't
    // be set again.
    D3D12_PRIMITIVE_TOPOLOGY activeTopology = D3D_PRIMITIVE_TOPOLOGY_UNDEFINED;
    // Whether the last index buffer set had an address; drawIndexedInstanced depends on it.
    bool hasIndices = false;
    bool activeSamplePositions = false; // the framebuffer's are set since it was bound
    bool customSamplePositions = false; // some texture's are set
    // Holds for one recording, since resetting the list also drops its heaps.
    bool descriptorHeapsSet = false;
};

} // namespace Ulvo
