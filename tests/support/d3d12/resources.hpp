/// Resources, and the descriptors that show them to shaders and draws.
#pragma once

#include "renderer/gpu/render_interface.hpp"
#include "tests/support/d3d12/refusing.hpp"

#include <atomic>
#include <mutex>
#include <vector>

namespace layer {

using namespace Ulvo;

/// Tells of something that Direct3D 12 doesn't allow.
void complain(const char* what);

inline std::atomic<uint32_t> objectCount = 0;

/// Counts the references of an object of Direct3D 12.
template <class Base> struct Counted : Base {
    Counted() { ++objectCount; }
    Counted(const Counted&) = delete;
    virtual ~Counted() { --objectCount; } // after the interface's own calls in the table of virtual functions

    HRESULT QueryInterface(const IID&, void** object) override {
        AddRef();
        *object = this;
        return S_OK;
    }
    ULONG AddRef() override { return ++references; }
    ULONG Release() override {
        const ULONG left = --references;
        if (!left) delete this;
        return left;
    }

    std::atomic<ULONG> references = 1;
};

/// Hands over a new object.
template <class Interface> HRESULT give(Interface* object, void** out) {
    *out = object;
    return S_OK;
}

RenderFormat formatOf(DXGI_FORMAT format);

/// What a resource holds. Descriptors may outlive it, as they may in Direct3D 12; views may not.
struct Contents {
    RenderTextureView* getView(const RenderTextureViewDesc& desc);
    RenderBufferFormattedView* getView(RenderFormat format);

    std::unique_ptr<RenderBuffer> buffer; // one of them
    std::unique_ptr<RenderTexture> texture;
    D3D12_RESOURCE_DESC desc{};
    D3D12_HEAP_TYPE heapType = D3D12_HEAP_TYPE_DEFAULT;
    D3D12_RESOURCE_STATES states{};         // in the order in which lists are recorded
    D3D12_RESOURCE_STATES executedStates{}; // and in which they are run

private:
    std::mutex viewsMutex;
    std::vector<std::pair<RenderTextureViewDesc, std::unique_ptr<RenderTextureView>>> textureViews;
    std::vector<std::pair<RenderFormat, std::unique_ptr<RenderBufferFormattedView>>> formattedViews;
};

/// The layout that a texture has in this state.
RenderTextureLayout layoutOf(D3D12_RESOURCE_STATES states);

struct Resource final : Counted<RefusingD3D12Resource> {
    Resource(RenderDevice& gpu, const D3D12_RESOURCE_DESC& desc, D3D12_HEAP_TYPE heapType,
             D3D12_RESOURCE_STATES states);
    ~Resource() override;

    bool hasMemory() const;

    HRESULT Map(UINT, const D3D12_RANGE*, void** data) override;
    void Unmap(UINT, const D3D12_RANGE*) override { contents->buffer->unmap(); }
    D3D12_GPU_VIRTUAL_ADDRESS GetGPUVirtualAddress() override { return address; }
    HRESULT SetName(LPCWSTR) override { return S_OK; }

    const std::shared_ptr<Contents> contents = std::make_shared<Contents>();
    D3D12_GPU_VIRTUAL_ADDRESS address = 0; // of buffers
};

/// The buffer that has something at this address, and where in it.
struct Place {
    std::shared_ptr<Contents> contents;
    uint64_t offset = 0;
};
Place findAddress(D3D12_GPU_VIRTUAL_ADDRESS address);

/// A handle of either kind is the address of one of these.
struct Descriptor {
    Descriptor() = default;
    Descriptor(const Descriptor& other) { *this = other; }
    Descriptor& operator=(const Descriptor& other);

    std::weak_ptr<Contents> contents;
    RenderTextureView* textureView = nullptr; // these belong to the contents
    RenderBufferFormattedView* formattedView = nullptr;
    RenderBufferStructuredView structuredView;
    uint64_t size = 0; // bytes of a buffer
    std::shared_ptr<RenderSampler> sampler;
    bool isReadOnly = false; // a depth target

    std::atomic<uint32_t> waitingLists = 0; // that were recorded with it and have yet to run
};

inline Descriptor& at(D3D12_CPU_DESCRIPTOR_HANDLE handle) { return *reinterpret_cast<Descriptor*>(handle.ptr); }

struct DescriptorHeap final : Counted<RefusingD3D12DescriptorHeap> {
    explicit DescriptorHeap(const D3D12_DESCRIPTOR_HEAP_DESC& desc)
        : descriptors(desc.NumDescriptors), isForShaders(desc.Flags & D3D12_DESCRIPTOR_HEAP_FLAG_SHADER_VISIBLE) {}

    D3D12_CPU_DESCRIPTOR_HANDLE GetCPUDescriptorHandleForHeapStart() override { return {SIZE_T(descriptors.data())}; }
    D3D12_GPU_DESCRIPTOR_HANDLE GetGPUDescriptorHandleForHeapStart() override {
        return {isForShaders ? UINT64(descriptors.data()) : 0};
    }
    bool holds(const Descriptor* descriptor) const {
        return descriptor >= descriptors.data() && descriptor < descriptors.data() + descriptors.size();
    }

    std::vector<Descriptor> descriptors;
    const bool isForShaders;
};

} // namespace layer
