/*
 * Creates the Direct3D 12 resource behind a buffer and maps, unmaps, names and wraps it. The
 * creation may fail and leave d3d empty, which the later calls check for; an upload buffer then
 * hands out plain memory from map, so callers can write as usual.
 */
#include "renderer/gpu/d3d12/d3d12_buffer.hpp"

#include "renderer/gpu/d3d12/d3d12_conversions.hpp"
#include "renderer/gpu/d3d12/d3d12_device.hpp"
#include "renderer/gpu/d3d12/d3d12_result.hpp"

namespace Ulvo {

// With no stage and no access, the first state follows from heap and flags alone: generic read for
// upload, copy destination for readback, the acceleration structure state for those, common for
// the rest.
D3D12Buffer::D3D12Buffer(D3D12Device* device, const RenderBufferDesc& desc)
    : device(device),
      desc(desc),
      resourceStates(bufferStates(RenderBarrierStages::NONE, RenderBufferAccess::NONE, desc)) {
    using enum RenderBufferFlags;
    // The GPU writes acceleration structures and their scratch memory through unordered access, so
    // they need the flag too.
    const bool isWritten =
        hasAny(desc.flags, UNORDERED_ACCESS | ACCELERATION_STRUCTURE_SCRATCH | ACCELERATION_STRUCTURE);
    const D3D12_RESOURCE_DESC resourceDesc{.Dimension = D3D12_RESOURCE_DIMENSION_BUFFER,
                                           .Width = desc.size,
                                           .Height = 1,
                                           .DepthOrArraySize = 1,
                                           .MipLevels = 1,
                                           .SampleDesc = {.Count = 1},
                                           .Layout = D3D12_TEXTURE_LAYOUT_ROW_MAJOR,
                                           .Flags = isWritten ? D3D12_RESOURCE_FLAG_ALLOW_UNORDERED_ACCESS
                                                              : D3D12_RESOURCE_FLAG_NONE};
    const D3D12_HEAP_PROPERTIES heap{.Type = heapTypeToD3D12(desc.heapType)};
    succeeded(device->d3d->CreateCommittedResource(&heap, D3D12_HEAP_FLAG_NONE, &resourceDesc, resourceStates, nullptr,
                                                   IID_ID3D12Resource, &d3d),
              "CreateCommittedResource");
}

// Null stays null, which Direct3D 12 takes for the whole subresource. The result lies in the
// caller's variable, which has to outlast the call it is passed to.
static const D3D12_RANGE* rangeToD3D12(const RenderRange* range, D3D12_RANGE& result) {
    if (!range) return nullptr;
    result = {SIZE_T(range->begin), SIZE_T(range->end)};
    return &result;
}

void* D3D12Buffer::map(uint32_t subresource, const RenderRange* readRange) {
    // Mapping again keeps what was written, since the size stays the same. Other heaps without a
    // resource get null.
    if (!d3d && desc.heapType == RenderHeapType::UPLOAD) {
        standIn.resize(desc.size);
        return standIn.data();
    }
    D3D12_RANGE range;
    void* data = nullptr;
    if (d3d) succeeded(d3d->Map(subresource, rangeToD3D12(readRange, range), &data), "Map");
    return data;
}

void D3D12Buffer::unmap(uint32_t subresource, const RenderRange* writtenRange) {
    D3D12_RANGE range;
    if (d3d) d3d->Unmap(subresource, rangeToD3D12(writtenRange, range));
}

std::unique_ptr<RenderBufferFormattedView> D3D12Buffer::createBufferFormattedView(RenderFormat format) {
    return std::make_unique<D3D12BufferFormattedView>(this, format);
}

void D3D12Buffer::setName(const std::string& name) {
    if (d3d) d3d->SetName(textToD3D12(name).c_str());
}

} // namespace Ulvo
