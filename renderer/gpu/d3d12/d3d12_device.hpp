/*
 * Turns the renderer's descriptions into Direct3D 12 objects: the create methods hand ownership of
 * what they make to the caller, while the device itself holds the D3D12 device, the descriptor
 * heaps and two empty layouts for ray tracing. The constructor can end without d3d, so d3d has to
 * be checked before the device is used. The methods that set build and table information build
 * nothing on the GPU; they fill records with sizes and data for a later step. A ray-tracing
 * pipeline has to exist before its shader binding table can be laid out.
 */
#pragma once

#include "renderer/gpu/d3d12/d3d12_descriptor_heap.hpp"
#include "renderer/gpu/render_interface.hpp"

namespace Ulvo {

class D3D12Interface;
class D3D12PipelineLayout;

class D3D12Device final : public RenderDevice {
public:
    explicit D3D12Device(D3D12Interface* interface); // without d3d when no adapter will do
    // Defined out of line because D3D12PipelineLayout is only declared here, and unique_ptr needs
    // the complete type to delete one.
    ~D3D12Device() override;

    std::unique_ptr<RenderDescriptorSet> createDescriptorSet(const RenderDescriptorSetDesc& desc) override;
    std::unique_ptr<RenderShader> createShader(const void* data, uint64_t size, const char* entryPointName,
                                               RenderShaderFormat format) override;
    std::unique_ptr<RenderSampler> createSampler(const RenderSamplerDesc& desc) override;
    std::unique_ptr<RenderPipeline> createComputePipeline(const RenderComputePipelineDesc& desc) override;
    std::unique_ptr<RenderPipeline> createGraphicsPipeline(const RenderGraphicsPipelineDesc& desc) override;
    // The D3D12RaytracingPipeline constructor turns to previousPipeline only when
    // desc.stateUpdateEnabled is set, and then extends it.
    std::unique_ptr<RenderPipeline> createRaytracingPipeline(const RenderRaytracingPipelineDesc& desc,
                                                             const RenderPipeline* previousPipeline) override;
    std::unique_ptr<RenderCommandQueue> createCommandQueue(RenderCommandListType type) override;
    std::unique_ptr<RenderBuffer> createBuffer(const RenderBufferDesc& desc) override;
    std::unique_ptr<RenderTexture> createTexture(const RenderTextureDesc& desc) override;
    std::unique_ptr<RenderAccelerationStructure>
    createAccelerationStructure(const RenderAccelerationStructureDesc& desc) override;
    std::unique_ptr<RenderPool> createPool(const RenderPoolDesc& desc) override;
    std::unique_ptr<RenderPipelineLayout> createPipelineLayout(const RenderPipelineLayoutDesc& desc) override;
    std::unique_ptr<RenderCommandFence> createCommandFence() override;
    std::unique_ptr<RenderCommandSemaphore> createCommandSemaphore() override;
    std::unique_ptr<RenderFramebuffer> createFramebuffer(const RenderFramebufferDesc& desc) override;
    void setBottomLevelASBuildInfo(RenderBottomLevelASBuildInfo& buildInfo, const RenderBottomLevelASMesh* meshes,
                                   uint32_t meshCount, bool preferFastBuild, bool preferFastTrace) override;
    void setTopLevelASBuildInfo(RenderTopLevelASBuildInfo& buildInfo, const RenderTopLevelASInstance* instances,
                                uint32_t instanceCount, bool preferFastBuild, bool preferFastTrace) override;
    void setShaderBindingTableInfo(RenderShaderBindingTableInfo& tableInfo, const RenderShaderBindingGroups& groups,
                                   const RenderPipeline* pipeline, RenderDescriptorSet** descriptorSets,
                                   uint32_t descriptorSetCount) override;
    const RenderDeviceCapabilities& getCapabilities() const override { return capabilities; }
    const RenderDeviceDescription& getDescription() const override { return description; }
    RenderSampleCounts getSampleCountsSupported(RenderFormat format) const override;
    bool reservedQueryA() const override { return false; }
    bool reservedQueryB() const override { return false; }
    // Needs d3d. GetDeviceRemovedReason gives S_OK while the device works and a failure code once
    // it has been removed.
    bool isLost() const override { return FAILED(d3d->GetDeviceRemovedReason()); }

    // Members are destroyed in reverse order, so the layouts and heaps below go before this
    // reference does. Keep it ahead of them.
    ComPtr<ID3D12Device8> d3d;
    // Not owned: a plain pointer, which keeps nothing alive.
    D3D12Interface* interface;
    std::unique_ptr<D3D12DescriptorHeap> viewHeap, samplerHeap, colorTargetHeap, depthTargetHeap;
    /// Both empty, for ray-tracing pipelines; null without ray tracing.
    std::unique_ptr<D3D12PipelineLayout> rtDummyGlobalLayout, rtDummyLocalLayout;

    RenderDeviceCapabilities capabilities;
    RenderDeviceDescription description;

private:
    void consider(const ComPtr<IDXGIAdapter1>& candidate); // takes it if it's better than what there is
};

} // namespace Ulvo
