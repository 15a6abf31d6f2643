/*
 * Declares the device, queue and fence that stand in for Direct3D 12's, and the Gpu beneath them.
 * A Device shares ownership of its Gpu, while a CommandQueue only refers to the RenderDevice in
 * it. What an application waits for is a Fence, a plain counter on the CPU; the RenderCommandFence
 * inside a queue is for the real GPU and stays internal.
 */
#pragma once

#include "tests/support/d3d12/refusing.hpp"
#include "tests/support/d3d12/resources.hpp"

#include <condition_variable>

namespace layer {

/// The Vulkan that everything stands on.
struct Gpu {
    // Members are destroyed in reverse, so the device goes before the interface that made it. Keep
    // this order.
    std::unique_ptr<RenderInterface> interface;
    std::unique_ptr<RenderDevice> device;
};

struct Fence final : Counted<RefusingD3D12Fence> {
    void reach(UINT64 newValue);

    UINT64 GetCompletedValue() override;
    HRESULT SetEventOnCompletion(UINT64 wanted, HANDLE event) override; // without an event it waits by itself

private:
    // Guards the value, and is what sleepers on the condition give up while they wait.
    std::mutex mutex;
    std::condition_variable reached;
    UINT64 value = 0;
};

/// Lists have run to their end when it returns.
struct CommandQueue final : Counted<RefusingD3D12CommandQueue> {
    CommandQueue(RenderDevice& gpu, D3D12_COMMAND_LIST_TYPE type);

    void ExecuteCommandLists(UINT count, ID3D12CommandList* const* lists) override;
    HRESULT Signal(ID3D12Fence* fence, UINT64 value) override;
    HRESULT Wait(ID3D12Fence* fence, UINT64 value) override;

    // Not owned: whoever holds the queue has to see that the device lives longer. The swap chain
    // takes its device from here too.
    RenderDevice& gpu;
    std::unique_ptr<RenderCommandQueue> queue;
    // Used again by each submission, which is possible because ExecuteCommandLists waits for it
    // before it returns.
    std::unique_ptr<RenderCommandFence> fence;
};

struct Device final : Counted<RefusingD3D12Device8> {
    explicit Device(std::shared_ptr<Gpu> gpu) : gpu(std::move(gpu)) {}

    HRESULT CheckFeatureSupport(D3D12_FEATURE feature, void* data, UINT size) override;
    HRESULT CreateCommandQueue(const D3D12_COMMAND_QUEUE_DESC* desc, REFIID, void** out) override;
    HRESULT CreateCommandAllocator(D3D12_COMMAND_LIST_TYPE, REFIID, void** out) override;
    HRESULT CreateCommandList(UINT, D3D12_COMMAND_LIST_TYPE type, ID3D12CommandAllocator*, ID3D12PipelineState*, REFIID,
                              void** out) override;
    HRESULT CreateFence(UINT64, D3D12_FENCE_FLAGS, REFIID, void** out) override;
    HRESULT CreateRootSignature(UINT, const void* blob, SIZE_T, REFIID, void** out) override;
    HRESULT CreateGraphicsPipelineState(const D3D12_GRAPHICS_PIPELINE_STATE_DESC* desc, REFIID, void** out) override;
    HRESULT CreateComputePipelineState(const D3D12_COMPUTE_PIPELINE_STATE_DESC* desc, REFIID, void** out) override;
    HRESULT CreateCommittedResource(const D3D12_HEAP_PROPERTIES* heap, D3D12_HEAP_FLAGS,
                                    const D3D12_RESOURCE_DESC* desc, D3D12_RESOURCE_STATES states,
                                    const D3D12_CLEAR_VALUE*, REFIID, void** out) override;

    HRESULT CreateDescriptorHeap(const D3D12_DESCRIPTOR_HEAP_DESC* desc, REFIID, void** out) override;
    // Direct3D knows several reasons, but the renderer tells only whether the device is lost, so
    // it comes out as one code.
    HRESULT GetDeviceRemovedReason() override { return gpu->device->isLost() ? DXGI_ERROR_DEVICE_REMOVED : S_OK; }
    // The same for all heap types, since samplers and views share one structure. An application
    // finds descriptor 3 at the heap's start plus 3 times this size, so it must match the layout
    // that at and CopyDescriptorsSimple work on.
    UINT GetDescriptorHandleIncrementSize(D3D12_DESCRIPTOR_HEAP_TYPE) override { return sizeof(Descriptor); }
    void CreateRenderTargetView(ID3D12Resource* resource, const D3D12_RENDER_TARGET_VIEW_DESC*,
                                D3D12_CPU_DESCRIPTOR_HANDLE handle) override;
    void CreateDepthStencilView(ID3D12Resource* resource, const D3D12_DEPTH_STENCIL_VIEW_DESC* desc,
                                D3D12_CPU_DESCRIPTOR_HANDLE handle) override;
    void CreateConstantBufferView(const D3D12_CONSTANT_BUFFER_VIEW_DESC* desc,
                                  D3D12_CPU_DESCRIPTOR_HANDLE handle) override;
    void CreateShaderResourceView(ID3D12Resource* resource, const D3D12_SHADER_RESOURCE_VIEW_DESC* desc,
                                  D3D12_CPU_DESCRIPTOR_HANDLE handle) override;
    void CreateUnorderedAccessView(ID3D12Resource* resource, ID3D12Resource*,
                                   const D3D12_UNORDERED_ACCESS_VIEW_DESC* desc,
                                   D3D12_CPU_DESCRIPTOR_HANDLE handle) override;
    void CreateSampler(const D3D12_SAMPLER_DESC* desc, D3D12_CPU_DESCRIPTOR_HANDLE handle) override;
    void CopyDescriptorsSimple(UINT count, D3D12_CPU_DESCRIPTOR_HANDLE to, D3D12_CPU_DESCRIPTOR_HANDLE from,
                               D3D12_DESCRIPTOR_HEAP_TYPE) override;

private:
    // Taken from the adapter, with which it is shared, so the device works on after adapter and
    // factory are released.
    const std::shared_ptr<Gpu> gpu;
};

} // namespace layer
