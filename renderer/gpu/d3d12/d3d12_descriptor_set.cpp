/*
 * Writes views and samplers into the places that a descriptor set owns in the device's shared
 * heaps. Each setter turns the interface's descriptor index into a type and a slot through the
 * set's places, then has Direct3D 12 create the descriptor where the run's write points. Shaders
 * see it only after the run is flushed. Input that doesn't fit, such as a null object or a type of
 * another kind, leaves the slot as it was.
 */
#include "renderer/gpu/d3d12/d3d12_descriptor_set.hpp"

#include "renderer/gpu/d3d12/d3d12_acceleration_structure.hpp"
#include "renderer/gpu/d3d12/d3d12_buffer.hpp"
#include "renderer/gpu/d3d12/d3d12_conversions.hpp"
#include "renderer/gpu/d3d12/d3d12_device.hpp"
#include "renderer/gpu/d3d12/d3d12_shader.hpp"
#include "renderer/gpu/d3d12/d3d12_texture.hpp"

#include <algorithm>
#include <span>

namespace Ulvo {

// Three textures, two samplers and a boundless range of 100 textures give six places: views 0 to
// 2, samplers 0 and 1, and view 3. The counts become 103 views and 2 samplers.
D3D12DescriptorPlaces::D3D12DescriptorPlaces(const RenderDescriptorSetDesc& desc) {
    const std::span ranges(desc.descriptorRanges, desc.descriptorRangesCount);
    for (const RenderDescriptorRange& range : ranges) {
        if (range.immutableSampler) {
            // Takes up descriptor indices without a slot in a heap, so that the ranges after it
            // keep their numbering.
            places.insert(places.end(), range.count, {RenderDescriptorRangeType::UNKNOWN, 0});
            continue;
        }
        const bool isBoundless = desc.lastRangeIsBoundless && &range == &ranges.back();
        uint32_t& count = range.type == RenderDescriptorRangeType::SAMPLER ? samplerCount : viewCount;
        for (uint32_t i = 0; i < (isBoundless ? 1 : range.count); ++i) places.push_back({range.type, count + i});
        // A boundless range reserves its full size though it has one entry in the list, and at
        // least one slot even if the size is zero.
        count += isBoundless ? std::max(1u, desc.boundlessRangeSize) : range.count;
    }
}

D3D12DescriptorPlaces::Place D3D12DescriptorPlaces::find(uint32_t descriptorIndex) const {
    if (places.empty()) return {};
    const uint32_t last = uint32_t(places.size()) - 1;
    auto [type, slot] = places[std::min(descriptorIndex, last)];
    // In the example of the constructor the last entry is index 5 at view 3, so index 8 becomes
    // slot 3 + 3 = 6.
    if (descriptorIndex > last) slot += descriptorIndex - last; // further into the boundless range
    const uint32_t count = type == RenderDescriptorRangeType::SAMPLER ? samplerCount : viewCount;
    // Also catches indices past the end. The last range holds the highest slots of its kind, so
    // going beyond it reaches the count: index 105 gives slot 103 of 103 and is UNKNOWN.
    return {slot < count ? type : RenderDescriptorRangeType::UNKNOWN, slot};
}

// The runs are sized by counts from places, which is declared before them and so is ready by then.
D3D12DescriptorSet::D3D12DescriptorSet(D3D12Device* device, const RenderDescriptorSetDesc& desc)
    : device(device),
      places(desc),
      views(*device->viewHeap, places.viewCount),
      samplers(*device->samplerHeap, places.samplerCount) {}

void D3D12DescriptorSet::setBuffer(uint32_t descriptorIndex, const RenderBuffer* buffer, uint64_t bufferSize,
                                   const RenderBufferStructuredView* structuredView,
                                   const RenderBufferFormattedView* formattedView) {
    const auto* const d3d12Buffer = static_cast<const D3D12Buffer*>(buffer);
    if (!d3d12Buffer || !d3d12Buffer->d3d || views.isEmpty()) return;
    const auto [type, slot] = places.find(descriptorIndex);

    // Which elements the shader sees, and what they are.
    DXGI_FORMAT format = DXGI_FORMAT_UNKNOWN;
    // The defaults suit raw views, whose elements are 32-bit words. The stride stays zero except
    // for structured buffers, as Direct3D 12 demands of typed and raw views.
    uint32_t elementSize = 4, stride = 0;
    uint64_t firstElement = 0;
    bool isRaw = false, isWritten = false;
    using enum RenderDescriptorRangeType;
    switch (type) {
    case CONSTANT_BUFFER: {
        // Constant buffer views must be a multiple of 256 bytes long: 100 becomes 256 and 260
        // becomes 512. A bufferSize of zero means the whole buffer.
        const D3D12_CONSTANT_BUFFER_VIEW_DESC desc{
            .BufferLocation = d3d12Buffer->getAddress(),
            .SizeInBytes = uint32_t((bufferSize ? bufferSize : d3d12Buffer->desc.size) + 255) & ~255u};
        device->d3d->CreateConstantBufferView(&desc, views.write(slot));
        return;
    }
    case READ_WRITE_FORMATTED_BUFFER: isWritten = true; [[fallthrough]];
    case FORMATTED_BUFFER: {
        // The element format comes from the view alone, so without one there is nothing to
        // describe.
        if (!formattedView) return;
        const RenderFormat elementFormat = static_cast<const D3D12BufferFormattedView*>(formattedView)->format;
        format = formatToD3D12(elementFormat);
        elementSize = formatPixelSize(elementFormat);
        break;
    }
    case READ_WRITE_STRUCTURED_BUFFER: isWritten = true; [[fallthrough]];
    case STRUCTURED_BUFFER:
        // Without a view the elements are 4 bytes long and start at the buffer's beginning. A
        // view's stride must not be zero, since the size is divided by it below.
        if (structuredView) elementSize = structuredView->structureByteStride;
        if (structuredView) firstElement = structuredView->firstElement;
        stride = elementSize;
        break;
    case READ_WRITE_BYTE_ADDRESS_BUFFER: isWritten = true; [[fallthrough]];
    case BYTE_ADDRESS_BUFFER:
        format = DXGI_FORMAT_R32_TYPELESS;
        isRaw = true;
        break;
    default: return;
    }
    // A given size counts from the first element; otherwise the rest of the buffer is taken. With
    // 1024 bytes, 16 per element and a first element of 4, that is 1024 - 64 = 960 bytes or 60
    // elements. A partial element at the end is dropped.
    const uint64_t size = bufferSize ? bufferSize : d3d12Buffer->desc.size - firstElement * elementSize;
    const uint32_t elementCount = uint32_t(size / elementSize);

    ID3D12Resource* const resource = d3d12Buffer->d3d.Get();
    if (isWritten) {
        const D3D12_UNORDERED_ACCESS_VIEW_DESC desc{
            .Format = format,
            .ViewDimension = D3D12_UAV_DIMENSION_BUFFER,
            .Buffer = {.FirstElement = firstElement,
                       .NumElements = elementCount,
                       .StructureByteStride = stride,
                       .Flags = isRaw ? D3D12_BUFFER_UAV_FLAG_RAW : D3D12_BUFFER_UAV_FLAG_NONE}};
        device->d3d->CreateUnorderedAccessView(resource, nullptr, &desc, views.write(slot));
    } else {
        const D3D12_SHADER_RESOURCE_VIEW_DESC desc{
            .Format = format,
            .ViewDimension = D3D12_SRV_DIMENSION_BUFFER,
            .Shader4ComponentMapping = D3D12_DEFAULT_SHADER_4_COMPONENT_MAPPING,
            .Buffer = {.FirstElement = firstElement,
                       .NumElements = elementCount,
                       .StructureByteStride = stride,
                       .Flags = isRaw ? D3D12_BUFFER_SRV_FLAG_RAW : D3D12_BUFFER_SRV_FLAG_NONE}};
        device->d3d->CreateShaderResourceView(resource, &desc, views.write(slot));
    }
}

void D3D12DescriptorSet::setTexture(uint32_t descriptorIndex, const RenderTexture* texture, RenderTextureLayout,
                                    const RenderTextureView* textureView) {
    if (!texture || !texture->isValid() || views.isEmpty()) return;
    const auto& d3d12Texture = static_cast<const D3D12Texture&>(*texture);
    // Stands in when no view is given, and is declared out here so that the reference below stays
    // valid.
    const D3D12TextureView whole(&d3d12Texture);
    const D3D12TextureView& view = textureView ? static_cast<const D3D12TextureView&>(*textureView) : whole;
    const auto [type, slot] = places.find(descriptorIndex);
    if (type == RenderDescriptorRangeType::TEXTURE) {
        const D3D12_SHADER_RESOURCE_VIEW_DESC desc = view.describeReading();
        device->d3d->CreateShaderResourceView(d3d12Texture.d3d.Get(), &desc, views.write(slot));
    } else if (type == RenderDescriptorRangeType::READ_WRITE_TEXTURE) {
        const D3D12_UNORDERED_ACCESS_VIEW_DESC desc = view.describeWriting();
        device->d3d->CreateUnorderedAccessView(d3d12Texture.d3d.Get(), nullptr, &desc, views.write(slot));
    }
}

void D3D12DescriptorSet::setSampler(uint32_t descriptorIndex, const RenderSampler* sampler) {
    const auto [type, slot] = places.find(descriptorIndex);
    if (!sampler || samplers.isEmpty() || type != RenderDescriptorRangeType::SAMPLER) return;
    device->d3d->CreateSampler(&static_cast<const D3D12Sampler*>(sampler)->samplerDesc, samplers.write(slot));
}

void D3D12DescriptorSet::setAccelerationStructure(uint32_t descriptorIndex,
                                                  const RenderAccelerationStructure* accelerationStructure) {
    const auto [type, slot] = places.find(descriptorIndex);
    if (!accelerationStructure || views.isEmpty() || type != RenderDescriptorRangeType::ACCELERATION_STRUCTURE) return;
    // The structure is named by its address in the description; Direct3D 12 requires the resource
    // argument to be null for this kind of view.
    const D3D12_SHADER_RESOURCE_VIEW_DESC desc{
        .ViewDimension = D3D12_SRV_DIMENSION_RAYTRACING_ACCELERATION_STRUCTURE,
        .Shader4ComponentMapping = D3D12_DEFAULT_SHADER_4_COMPONENT_MAPPING,
        .RaytracingAccelerationStructure = {
            static_cast<const D3D12AccelerationStructure*>(accelerationStructure)->getAddress()}};
    device->d3d->CreateShaderResourceView(nullptr, &desc, views.write(slot));
}

} // namespace Ulvo
