/// What command lists do with resources outside of draws: barriers, copies, and the structures that rays are traced in.
#include "renderer/gpu/d3d12/d3d12_acceleration_structure.hpp"
#include "renderer/gpu/d3d12/d3d12_command_list.hpp"
#include "renderer/gpu/d3d12/d3d12_conversions.hpp"
#include "renderer/gpu/d3d12/d3d12_texture.hpp"

#include <algorithm>
#include <span>
#include <utility>

namespace Ulvo {

// The cast is unchecked and the pointer is dereferenced at once, so it must be non-null and an
// object of this backend. A buffer without a resource is told by its null d3d, which callers test.
static const D3D12Buffer& d3d12Buffer(const RenderBuffer* buffer) { return *static_cast<const D3D12Buffer*>(buffer); }
static const D3D12Texture& d3d12Texture(const RenderTexture* texture) {
    return *static_cast<const D3D12Texture*>(texture);
}

// Covers all subresources at once, which is why a buffer or texture can track its state in a
// single value.
static D3D12_RESOURCE_BARRIER transition(ID3D12Resource* resource, D3D12_RESOURCE_STATES before,
                                         D3D12_RESOURCE_STATES after) {
    return {.Type = D3D12_RESOURCE_BARRIER_TYPE_TRANSITION,
            .Transition = {.pResource = resource,
                           .Subresource = D3D12_RESOURCE_BARRIER_ALL_SUBRESOURCES,
                           .StateBefore = before,
                           .StateAfter = after}};
}

// Between two uses of a resource that shaders write, without a change of its state.
static D3D12_RESOURCE_BARRIER afterWrites(ID3D12Resource* resource) {
    return {.Type = D3D12_RESOURCE_BARRIER_TYPE_UAV, .UAV = {resource}};
}

// The state before comes from the object itself and is updated while recording, not when the list
// runs. Lists that change the same resource must therefore be executed in the order in which they
// were recorded, or the states before won't match.
void D3D12CommandList::barriers(RenderBarrierStages stages, const RenderBufferBarrier* bufferBarriers,
                                uint32_t bufferBarriersCount, const RenderTextureBarrier* textureBarriers,
                                uint32_t textureBarriersCount) {
    // Kept per thread to reuse its memory between calls without sharing it between threads that
    // record at once. It still holds the last call's barriers until it's cleared.
    thread_local std::vector<D3D12_RESOURCE_BARRIER> together;
    together.clear();

    for (const RenderBufferBarrier& barrier : std::span(bufferBarriers, bufferBarriersCount)) {
        auto& buffer = static_cast<D3D12Buffer&>(*barrier.buffer);
        if (!buffer.d3d) continue;
        const D3D12_RESOURCE_STATES states = bufferStates(stages, barrier.accessBits, buffer.desc);
        // Direct3D 12 refuses a transition between equal states, but two writing uses in a row
        // still need ordering. An unchanged state thus gives a UAV barrier if the buffer can be
        // written, and nothing otherwise.
        if (states != buffer.resourceStates)
            together.push_back(transition(buffer.d3d.Get(), buffer.resourceStates, states));
        else if (hasAny(buffer.desc.flags,
                        RenderBufferFlags::UNORDERED_ACCESS | RenderBufferFlags::ACCELERATION_STRUCTURE))
            together.push_back(afterWrites(buffer.d3d.Get()));
        // Stored within the loop, so that a buffer listed twice gives a chain: from its old state
        // to the first, then from the first to the second.
        buffer.resourceStates = states;
    }

    for (const RenderTextureBarrier& barrier : std::span(textureBarriers, textureBarriersCount)) {
        auto& texture = static_cast<D3D12Texture&>(*barrier.texture);
        if (!texture.d3d) continue;
        const D3D12_RESOURCE_STATES states = textureStates(stages, barrier.layout, texture.desc.flags);
        const D3D12_RESOURCE_STATES before = std::exchange(texture.resourceStates, states);
        if (states == before) {
            if (hasAny(texture.desc.flags, RenderTextureFlags::UNORDERED_ACCESS))
                together.push_back(afterWrites(texture.d3d.Get()));
        } else if (texture.hasDepthSampleLocations()) {
            // Moving a depth texture between states may decompress it, which needs the sample
            // positions it was drawn with. Those are state of the command list, so this barrier is
            // recorded by itself right after they are set, instead of joining the others.
            const D3D12_RESOURCE_BARRIER alone = transition(texture.d3d.Get(), before, states);
            applySamplePositions(texture);
            d3d->ResourceBarrier(1, &alone);
        } else together.push_back(transition(texture.d3d.Get(), before, states));
    }
    // Comes before the shared batch, so that those transitions aren't recorded under the positions
    // of the last depth texture.
    resetSamplePositions();
    if (!together.empty()) d3d->ResourceBarrier(uint32_t(together.size()), together.data());
}

// Offsets and size are in bytes. If either buffer has no resource, nothing is recorded.
void D3D12CommandList::copyBufferRegion(RenderBufferReference dst, RenderBufferReference src, uint64_t size) {
    const D3D12Buffer &to = d3d12Buffer(dst.ref), &from = d3d12Buffer(src.ref);
    if (to.d3d && from.d3d) d3d->CopyBufferRegion(to.d3d.Get(), dst.offset, from.d3d.Get(), src.offset, size);
}

// The destination's size decides: a destination of 256 bytes takes the first 256 of a source of
// 1024. The source must be at least as long as the destination.
void D3D12CommandList::copyBuffer(const RenderBuffer* dst, const RenderBuffer* src) {
    copyBufferRegion({dst}, {src}, d3d12Buffer(dst).desc.size);
}

// Without a resource when the place has none.
static D3D12_TEXTURE_COPY_LOCATION locationToD3D12(const RenderTextureCopyLocation& location) {
    if (location.type != RenderTextureCopyType::PLACED_FOOTPRINT)
        return {.pResource = d3d12Texture(location.texture).d3d.Get(),
                .Type = D3D12_TEXTURE_COPY_TYPE_SUBRESOURCE_INDEX,
                .SubresourceIndex = location.subresourceIndex};
    // Footprints of block-compressed formats are measured in whole blocks of 4 by 4 texels. A
    // width of 10 makes (10 + 3) / 4 = 3 blocks and is given as 12; with a block length of 1 the
    // width stays 10.
    const uint32_t blockLength = isBlockCompressed(location.format) ? 4 : 1;
    const auto blocks = [&](uint32_t length) { return (length + blockLength - 1) / blockLength; };
    // The row pitch counts blocks, not texels, times the bytes of one. A rowWidth of 64 at 4 bytes
    // per texel gives 256. Direct3D 12 wants a multiple of 256 here and nothing rounds it up, so
    // the caller has to choose rowWidth accordingly.
    return {
        .pResource = d3d12Buffer(location.buffer).d3d.Get(),
        .Type = D3D12_TEXTURE_COPY_TYPE_PLACED_FOOTPRINT,
        .PlacedFootprint = {.Offset = location.offset,
                            .Footprint = {.Format = readFormatToD3D12(location.format),
                                          .Width = blocks(location.width) * blockLength,
                                          .Height = blocks(location.height) * blockLength,
                                          .Depth = location.depth,
                                          .RowPitch = blocks(location.rowWidth) * formatPixelSize(location.format)}}};
}

void D3D12CommandList::copyTextureRegion(const RenderTextureCopyLocation& dst, const RenderTextureCopyLocation& src,
                                         uint32_t dstX, uint32_t dstY, uint32_t dstZ, const RenderBox* srcBox) {
    const D3D12_TEXTURE_COPY_LOCATION to = locationToD3D12(dst), from = locationToD3D12(src);
    if (!to.pResource || !from.pResource) return;
    // Copying into a depth texture depends on its sample positions; a buffer as destination has
    // none to apply.
    if (dst.texture) applySamplePositions(d3d12Texture(dst.texture));
    // The box is passed on by reinterpretation, so the members must also stand in the same order
    // as in D3D12_BOX; the assertion compares just the sizes. A null box copies the whole source
    // subresource.
    static_assert(sizeof(RenderBox) == sizeof(D3D12_BOX));
    d3d->CopyTextureRegion(&to, dstX, dstY, dstZ, &from, reinterpret_cast<const D3D12_BOX*>(srcBox));
    resetSamplePositions();
}

// Copies every subresource, so both textures need the same dimensions and compatible formats. The
// positions applied are the destination's.
void D3D12CommandList::copyTexture(const RenderTexture* dst, const RenderTexture* src) {
    const D3D12Texture &to = d3d12Texture(dst), &from = d3d12Texture(src);
    if (!to.d3d || !from.d3d) return;
    applySamplePositions(to);
    d3d->CopyResource(to.d3d.Get(), from.d3d.Get());
    resetSamplePositions();
}

// Resolves subresource 0 into subresource 0, that is the first mip of the first layer, in the
// destination's format.
void D3D12CommandList::resolveTexture(const RenderTexture* dst, const RenderTexture* src) {
    const D3D12Texture &to = d3d12Texture(dst), &from = d3d12Texture(src);
    if (!to.d3d || !from.d3d) return;
    applySamplePositions(to);
    d3d->ResolveSubresource(to.d3d.Get(), 0, from.d3d.Get(), 0, formatToD3D12(to.desc.format));
    resetSamplePositions();
}

void D3D12CommandList::resolveTextureRegion(const RenderTexture* dst, uint32_t dstX, uint32_t dstY,
                                            const RenderTexture* src, const RenderRect* srcRect) {
    const D3D12Texture &to = d3d12Texture(dst), &from = d3d12Texture(src);
    if (!to.d3d || !from.d3d) return;
    // Filled and passed on only if there is a source rectangle; without one the whole source is
    // resolved to the given corner.
    D3D12_RECT rect;
    if (srcRect) rect = {srcRect->left, srcRect->top, srcRect->right, srcRect->bottom};
    applySamplePositions(to);
    d3d->ResolveSubresourceRegion(to.d3d.Get(), 0, dstX, dstY, from.d3d.Get(), 0, srcRect ? &rect : nullptr,
                                  formatToD3D12(to.desc.format), D3D12_RESOLVE_MODE_AVERAGE);
    resetSamplePositions();
}

// The source address for updates stays zero, so the structure is built from its inputs and not
// from an earlier one. Scratch and destination are GPU addresses, and their memory must last until
// the list has run.
static D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_DESC
describeBuild(const RenderAccelerationStructure* dst, RenderBufferReference scratch,
              const D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_INPUTS& inputs) {
    return {.DestAccelerationStructureData = static_cast<const D3D12AccelerationStructure*>(dst)->getAddress(),
            .Inputs = inputs,
            .ScratchAccelerationStructureData = getAddress(scratch)};
}

void D3D12CommandList::buildBottomLevelAS(const RenderAccelerationStructure* dst, RenderBufferReference scratch,
                                          const RenderBottomLevelASBuildInfo& buildInfo) {
    // The build data must already hold meshCount geometry descriptions in Direct3D 12's own
    // layout, as the bytes are only reinterpreted. This array is read while recording.
    const auto* const meshes = reinterpret_cast<const D3D12_RAYTRACING_GEOMETRY_DESC*>(buildInfo.buildData.data());
    const auto desc = describeBuild(dst, scratch,
                                    {.Type = D3D12_RAYTRACING_ACCELERATION_STRUCTURE_TYPE_BOTTOM_LEVEL,
                                     .Flags = buildFlagsOf(buildInfo),
                                     .NumDescs = buildInfo.meshCount,
                                     .DescsLayout = D3D12_ELEMENTS_LAYOUT_ARRAY,
                                     .pGeometryDescs = meshes});
    d3d->BuildRaytracingAccelerationStructure(&desc, 0, nullptr);
}

void D3D12CommandList::buildTopLevelAS(const RenderAccelerationStructure* dst, RenderBufferReference scratch,
                                       RenderBufferReference instances, const RenderTopLevelASBuildInfo& buildInfo) {
    // Unlike the geometry descriptions, the instances are named by a GPU address and read when the
    // list runs, so their buffer must stay unchanged until then.
    const auto desc = describeBuild(dst, scratch,
                                    {.Type = D3D12_RAYTRACING_ACCELERATION_STRUCTURE_TYPE_TOP_LEVEL,
                                     .Flags = buildFlagsOf(buildInfo),
                                     .NumDescs = buildInfo.instanceCount,
                                     .DescsLayout = D3D12_ELEMENTS_LAYOUT_ARRAY,
                                     .InstanceDescs = getAddress(instances)});
    d3d->BuildRaytracingAccelerationStructure(&desc, 0, nullptr);
}

} // namespace Ulvo
