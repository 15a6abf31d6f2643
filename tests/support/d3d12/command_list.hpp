/*
 * Declares a Direct3D 12 command list that records into commands of its own, and the allocator
 * that callers expect beside it. Setters fill one Bindings for graphics and another for compute,
 * and a draw or dispatch turns the matching one into descriptor sets and push constants. Whoever
 * runs the list calls beginRun() before and endRun() after, and resets it only when it has
 * finished. Framebuffers and sets are owned by the list until then, while pipelines, root
 * signatures, heaps and descriptors are held by plain pointers and must live on while they are in
 * use.
 */
#pragma once

#include "tests/support/d3d12/pipelines.hpp"

namespace layer {

// Has nothing to free on Reset(), because a list keeps its commands itself and ignores the
// allocator it is given.
struct CommandAllocator final : Counted<RefusingD3D12CommandAllocator> {
    HRESULT Reset() override { return S_OK; }
};

/// Remembers what is bound, and tells Vulkan at the next draw or dispatch.
struct CommandList final : Counted<RefusingD3D12GraphicsCommandList4> {
    CommandList(RenderDevice& gpu, D3D12_COMMAND_LIST_TYPE type);

    /// Around the list's run.
    void beginRun();
    // Lowers the waitingLists count of the descriptors that the list used, so it belongs after the
    // commands have finished.
    void endRun();

    HRESULT Close() override;
    HRESULT Reset(ID3D12CommandAllocator*, ID3D12PipelineState*) override;
    void ResourceBarrier(UINT count, const D3D12_RESOURCE_BARRIER* barriers) override;

    void SetPipelineState(ID3D12PipelineState* state) override;
    void SetDescriptorHeaps(UINT count, ID3D12DescriptorHeap* const* heaps) override;
    // Graphics and compute have separate root signatures, so setting one leaves the tables and
    // constants of the other.
    void SetGraphicsRootSignature(ID3D12RootSignature* root) override { graphics.setRoot(root); }
    void SetComputeRootSignature(ID3D12RootSignature* root) override { compute.setRoot(root); }
    void SetGraphicsRootDescriptorTable(UINT parameter, D3D12_GPU_DESCRIPTOR_HANDLE table) override {
        setTable(graphics, parameter, table);
    }
    void SetComputeRootDescriptorTable(UINT parameter, D3D12_GPU_DESCRIPTOR_HANDLE table) override {
        setTable(compute, parameter, table);
    }
    void SetGraphicsRoot32BitConstants(UINT parameter, UINT count, const void* data, UINT offset) override {
        graphics.setConstants(parameter, count, data, offset);
    }
    void SetComputeRoot32BitConstants(UINT parameter, UINT count, const void* data, UINT offset) override {
        compute.setConstants(parameter, count, data, offset);
    }
    // Records no command: the topology takes effect when the next draw asks the pipeline for a
    // fitting variant.
    void IASetPrimitiveTopology(D3D12_PRIMITIVE_TOPOLOGY topology) override { draw.topology = topology; }
    void IASetIndexBuffer(const D3D12_INDEX_BUFFER_VIEW* view) override;
    void IASetVertexBuffers(UINT start, UINT count, const D3D12_VERTEX_BUFFER_VIEW* views) override;
    void RSSetViewports(UINT count, const D3D12_VIEWPORT* viewports) override;
    void RSSetScissorRects(UINT count, const D3D12_RECT* rects) override;
    void OMSetRenderTargets(UINT count, const D3D12_CPU_DESCRIPTOR_HANDLE* colors, BOOL,
                            const D3D12_CPU_DESCRIPTOR_HANDLE* depth) override;
    void ClearRenderTargetView(D3D12_CPU_DESCRIPTOR_HANDLE view, const FLOAT color[4], UINT count,
                               const D3D12_RECT* rects) override;
    void ClearDepthStencilView(D3D12_CPU_DESCRIPTOR_HANDLE view, D3D12_CLEAR_FLAGS, FLOAT depth, UINT8, UINT count,
                               const D3D12_RECT* rects) override;
    void DrawInstanced(UINT vertices, UINT instances, UINT firstVertex, UINT firstInstance) override;
    void DrawIndexedInstanced(UINT indices, UINT instances, UINT firstIndex, INT baseVertex,
                              UINT firstInstance) override;
    void Dispatch(UINT x, UINT y, UINT z) override;

    void CopyBufferRegion(ID3D12Resource* dst, UINT64 dstOffset, ID3D12Resource* src, UINT64 srcOffset,
                          UINT64 size) override;
    void CopyTextureRegion(const D3D12_TEXTURE_COPY_LOCATION* dst, UINT x, UINT y, UINT z,
                           const D3D12_TEXTURE_COPY_LOCATION* src, const D3D12_BOX* box) override;
    void CopyResource(ID3D12Resource* dst, ID3D12Resource* src) override;
    void ResolveSubresource(ID3D12Resource* dst, UINT, ID3D12Resource* src, UINT, DXGI_FORMAT) override;
    void ResolveSubresourceRegion(ID3D12Resource* dst, UINT, UINT x, UINT y, ID3D12Resource* src, UINT,
                                  D3D12_RECT* rect, DXGI_FORMAT, D3D12_RESOLVE_MODE) override;

    // A reference, so the device must outlive the list.
    RenderDevice& gpu;
    std::unique_ptr<RenderCommandList> commands;

private:
    /// What shaders are given, for graphics and for compute.
    struct Bindings {
        void setRoot(ID3D12RootSignature* signature);
        void setConstants(uint32_t parameter, uint32_t count, const void* data, uint32_t offset);

        // Compared with the pipeline's own root signature at each bind, and used to find the
        // descriptor behind a register.
        RootSignature* root = nullptr;
        // Points to the first descriptor of the table. What lies there is read when the sets are
        // made, not when the table is set.
        std::map<uint32_t, Descriptor*> tables; // by root parameter
        // By root parameter as well, with one element per 32-bit value. They last until another
        // root signature is set.
        std::map<uint32_t, std::vector<uint32_t>> constants;
        // Borrowed from descriptorSets, so clearing this destroys no set.
        std::vector<RenderDescriptorSet*> sets; // empty when they have to be made anew
    };
    /// The states of a resource when the list begins and when it ends.
    struct Use {
        // Weak, so that the list doesn't keep a resource alive and beginRun() can notice that it
        // is gone.
        std::weak_ptr<Contents> contents;
        // The state before the list's first transition of the resource, and the one after its
        // latest.
        D3D12_RESOURCE_STATES first, last;
    };

    void setTable(Bindings& bindings, uint32_t parameter, D3D12_GPU_DESCRIPTOR_HANDLE table);
    void bind(Bindings& bindings);
    void makeSets(Bindings& bindings);
    void fill(RenderDescriptorSet& set, uint32_t index, const Descriptor& descriptor);
    void afterCopyTo(Contents& contents);
    void forget();

    std::unique_ptr<RenderCommandQueue> queue; // that made the commands
    Bindings graphics, compute;
    // Shared by graphics and compute: the last one set counts for both.
    PipelineState* pipeline = nullptr;
    // Topology and vertex strides, which Direct3D 12 sets on the list but which pick the variant
    // of the pipeline here.
    PipelineState::Draw draw;
    std::vector<DescriptorHeap*> heaps;
    // The position in this vector is the attachment's number in the current framebuffer.
    std::vector<D3D12_CPU_DESCRIPTOR_HANDLE> colorTargets;

    // Until the list is recorded anew
    std::vector<std::unique_ptr<RenderFramebuffer>> framebuffers;
    // Grows with each change of bindings between draws, since the sets of earlier draws have to
    // last until the commands have run.
    std::vector<std::unique_ptr<RenderDescriptorSet>> descriptorSets;
    // Has entries just for resources with a transition in this list; others aren't checked when it
    // runs. The key may outlive its resource, so go through the weak pointer instead of following
    // it.
    std::map<Contents*, Use> uses;
    // One entry for each time waitingLists was raised, repeats included; whoever lowers the counts
    // must clear this too.
    std::vector<Descriptor*> usedDescriptors;
};

} // namespace layer
