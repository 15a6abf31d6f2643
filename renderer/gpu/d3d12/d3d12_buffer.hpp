#pragma once

#include "renderer/gpu/d3d12/d3d12_headers.hpp"
#include "renderer/gpu/render_interface.hpp"

#include <vector>

namespace Ulvo {

class D3D12Device;

class D3D12Buffer final : public RenderBuffer {
public:
    D3D12Buffer(D3D12Device* device, const RenderBufferDesc& desc);

    void* map(uint32_t subresource, const RenderRange* readRange) override;
    void unmap(uint32_t subresource, const RenderRange* writtenRange) override;
    std::unique_ptr<RenderBufferFormattedView> createBufferFormattedView(RenderFormat format) override;
    void setName(const std::string& name) override;

    D3D12_GPU_VIRTUAL_ADDRESS getAddress() const { return d3d ? d3d->GetGPUVirtualAddress() : 0; }

    ComPtr<ID3D12Resource> d3d;
    D3D12Device* device;
    std::vector<uint8_t> standIn; // takes what is written to an upload buffer that got no memory
    RenderBufferDesc desc;
    D3D12_RESOURCE_STATES resourceStates; // since its last barrier
};

/// Where something in a buffer lies; 0 without one.
inline D3D12_GPU_VIRTUAL_ADDRESS getAddress(const RenderBufferReference& reference) {
    return reference.ref ? static_cast<const D3D12Buffer*>(reference.ref)->getAddress() + reference.offset : 0;
}

class D3D12BufferFormattedView final : public RenderBufferFormattedView {
public:
    D3D12BufferFormattedView(D3D12Buffer* buffer, RenderFormat format) : buffer(buffer), format(format) {}

    D3D12Buffer* buffer;
    RenderFormat format;
};

} // namespace Ulvo
