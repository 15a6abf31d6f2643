/*
 * Creates textures and the descriptions by which passes and shaders reach them. A D3D12Texture
 * either makes its resource or takes over an existing one, such as a swap chain's buffer; both
 * ways lead to createTargetViews(), whose descriptors targetHandle() hands out. A D3D12TextureView
 * creates nothing in Direct3D: it stores converted settings and builds a description when asked
 * for reading or writing. It keeps a plain pointer to its texture, which must outlive it. If
 * creation fails, d3d stays null and there are no target views.
 */
#include "renderer/gpu/d3d12/d3d12_texture.hpp"

#include "renderer/gpu/d3d12/d3d12_conversions.hpp"
#include "renderer/gpu/d3d12/d3d12_device.hpp"
#include "renderer/gpu/d3d12/d3d12_result.hpp"

#include <algorithm>

namespace Ulvo {

// Depth is written in one format and read in another, so the texture itself has none.
static DXGI_FORMAT resourceFormat(const RenderTextureDesc& desc) {
    if (!hasAny(desc.flags, RenderTextureFlags::DEPTH_TARGET)) return formatToD3D12(desc.format);
    // With R32_TYPELESS underneath, one texture can have both a D32_FLOAT depth view and a shader
    // view in another 32-bit format. Formats with no case here keep their type.
    switch (desc.format) {
    case RenderFormat::D32_FLOAT: return DXGI_FORMAT_R32_TYPELESS;
    case RenderFormat::D16_UNORM: return DXGI_FORMAT_R16_TYPELESS;
    default: return formatToD3D12(desc.format);
    }
}

D3D12Texture::D3D12Texture(D3D12Device* device, const RenderTextureDesc& desc) : device(device), desc(desc) {
    using enum RenderTextureFlags;
    D3D12_RESOURCE_FLAGS flags = D3D12_RESOURCE_FLAG_NONE;
    if (hasAny(desc.flags, RENDER_TARGET)) flags |= D3D12_RESOURCE_FLAG_ALLOW_RENDER_TARGET;
    if (hasAny(desc.flags, DEPTH_TARGET)) flags |= D3D12_RESOURCE_FLAG_ALLOW_DEPTH_STENCIL;
    if (hasAny(desc.flags, UNORDERED_ACCESS)) flags |= D3D12_RESOURCE_FLAG_ALLOW_UNORDERED_ACCESS;
    // Direct3D 12 counts buffers as a dimension ahead of textures, so its numbers are one higher:
    // TEXTURE_1D is 1 here and 2 there, TEXTURE_3D 3 and 4. The assertion checks the two ends;
    // what lies between relies on the order.
    static_assert(int(RenderTextureDimension::TEXTURE_1D) + 1 == D3D12_RESOURCE_DIMENSION_TEXTURE1D &&
                  int(RenderTextureDimension::TEXTURE_3D) + 1 == D3D12_RESOURCE_DIMENSION_TEXTURE3D);
    const D3D12_RESOURCE_DESC resourceDesc{.Dimension = D3D12_RESOURCE_DIMENSION(uint32_t(desc.dimension) + 1),
                                           .Width = desc.width,
                                           .Height = desc.height,
                                           .DepthOrArraySize = desc.depth,
                                           .MipLevels = desc.mipLevels,
                                           .Format = resourceFormat(desc),
                                           .SampleDesc = {.Count = desc.multisampling.sampleCount},
                                           .Layout = desc.textureArrangement == RenderTextureArrangement::ROW_MAJOR
                                                         ? D3D12_TEXTURE_LAYOUT_ROW_MAJOR
                                                         : D3D12_TEXTURE_LAYOUT_UNKNOWN,
                                           .Flags = flags};

    D3D12_CLEAR_VALUE clearValue{};
    if (const RenderClearValue* wanted = desc.optimizedClearValue) {
        clearValue.Format = formatToD3D12(wanted->format);
        // Depth and colour share a union, so only one may be filled. The colour copy counts on r,
        // g, b and a lying next to each other.
        if (isDepthFormat(wanted->format)) clearValue.DepthStencil = {wanted->depth, wanted->stencil};
        else std::copy_n(&wanted->color.r, 4, clearValue.Color);
    }
    // Clears the stored copy only. The plain name desc below still means the parameter, whose
    // pointer decides whether a clear value is passed; asking the member there would lose it.
    this->desc.optimizedClearValue = nullptr; // is the caller's

    const D3D12_HEAP_PROPERTIES heap{.Type = D3D12_HEAP_TYPE_DEFAULT};
    // The resource starts in the state that resourceStates already holds, so the two agree from
    // the beginning.
    if (succeeded(device->d3d->CreateCommittedResource(&heap, D3D12_HEAP_FLAG_NONE, &resourceDesc, resourceStates,
                                                       desc.optimizedClearValue ? &clearValue : nullptr,
                                                       IID_ID3D12Resource, &d3d),
                  "CreateCommittedResource"))
        createTargetViews();
}

// Takes over the reference without creating anything, so desc has to match the resource as it is.
D3D12Texture::D3D12Texture(D3D12Device* device, ComPtr<ID3D12Resource> resource, const RenderTextureDesc& desc)
    : d3d(std::move(resource)), device(device), desc(desc) {
    createTargetViews();
}

// Colour textures get one descriptor. Depth textures get two, writable at index 0 and read-only at
// 1, the order targetHandle() counts on. An empty allocation leaves the texture without views, and
// colour wins if both flags are set.
void D3D12Texture::createTargetViews() {
    const bool isMultisampled = desc.multisampling.sampleCount > 1;
    if (hasAny(desc.flags, RenderTextureFlags::RENDER_TARGET)) {
        if (targetViews.emplace(*device->colorTargetHeap, 1).isEmpty()) return;
        D3D12_RENDER_TARGET_VIEW_DESC view{.Format = formatToD3D12(desc.format)};
        switch (desc.dimension) {
        case RenderTextureDimension::TEXTURE_1D: view.ViewDimension = D3D12_RTV_DIMENSION_TEXTURE1D; break;
        case RenderTextureDimension::TEXTURE_3D:
            view.ViewDimension = D3D12_RTV_DIMENSION_TEXTURE3D;
            // The other fields stay 0, so the view covers just the first slice of the first mip.
            view.Texture3D.WSize = 1;
            break;
        default: view.ViewDimension = isMultisampled ? D3D12_RTV_DIMENSION_TEXTURE2DMS : D3D12_RTV_DIMENSION_TEXTURE2D;
        }
        device->d3d->CreateRenderTargetView(d3d.Get(), &view, targetViews->cpuHandle(0));
    } else if (hasAny(desc.flags, RenderTextureFlags::DEPTH_TARGET)) {
        if (targetViews.emplace(*device->depthTargetHeap, 2).isEmpty()) return;
        D3D12_DEPTH_STENCIL_VIEW_DESC view{.Format = formatToD3D12(desc.format),
                                           .ViewDimension = isMultisampled ? D3D12_DSV_DIMENSION_TEXTURE2DMS
                                                                           : D3D12_DSV_DIMENSION_TEXTURE2D};
        if (desc.dimension == RenderTextureDimension::TEXTURE_1D) view.ViewDimension = D3D12_DSV_DIMENSION_TEXTURE1D;
        device->d3d->CreateDepthStencilView(d3d.Get(), &view, targetViews->cpuHandle(0));
        // With read-only depth, a pass can test against the texture while shaders read it.
        view.Flags = D3D12_DSV_FLAG_READ_ONLY_DEPTH;
        device->d3d->CreateDepthStencilView(d3d.Get(), &view, targetViews->cpuHandle(1));
    }
}

// The flag is the index: false is 0, true is 1. Colour textures have no index 1, so they must be
// asked with false. Without views the handle is zero.
D3D12_CPU_DESCRIPTOR_HANDLE D3D12Texture::targetHandle(bool isReadOnly) const {
    return targetViews && !targetViews->isEmpty() ? targetViews->cpuHandle(isReadOnly) : D3D12_CPU_DESCRIPTOR_HANDLE{};
}

// Sample locations mean something only with several samples per pixel, so a count of 1 overrides
// the setting.
bool D3D12Texture::hasDepthSampleLocations() const {
    return hasAny(desc.flags, RenderTextureFlags::DEPTH_TARGET) && desc.multisampling.sampleCount > 1 &&
           desc.multisampling.sampleLocationsEnabled;
}

std::unique_ptr<RenderTextureView> D3D12Texture::createTextureView(const RenderTextureViewDesc& desc) {
    return std::make_unique<D3D12TextureView>(this, desc);
}

void D3D12Texture::setName(const std::string& name) {
    // There is nothing to name after a failed creation.
    if (d3d) d3d->SetName(textToD3D12(name).c_str());
}

static uint32_t mappingToD3D12(const RenderComponentMapping& mapping) {
    // A swizzle without a case falls back to the channel's own place: with b mapped to R and the
    // others left alone, the sources are 0, 1, 0, 3. R, G, B and A must stay in a row for the
    // subtraction to give 0 to 3.
    const auto convert = [](RenderSwizzle swizzle, uint32_t own) -> uint32_t {
        switch (swizzle) {
        case RenderSwizzle::ZERO: return D3D12_SHADER_COMPONENT_MAPPING_FORCE_VALUE_0;
        case RenderSwizzle::ONE: return D3D12_SHADER_COMPONENT_MAPPING_FORCE_VALUE_1;
        case RenderSwizzle::R:
        case RenderSwizzle::G:
        case RenderSwizzle::B:
        case RenderSwizzle::A: return uint32_t(swizzle) - uint32_t(RenderSwizzle::R);
        default: return own;
        }
    };
    return D3D12_ENCODE_SHADER_4_COMPONENT_MAPPING(convert(mapping.r, 0), convert(mapping.g, 1), convert(mapping.b, 2),
                                                   convert(mapping.a, 3));
}

// Views the texture with its own format and all its mips. The cast counts on both dimension enums
// using the same numbers.
D3D12TextureView::D3D12TextureView(const D3D12Texture* texture)
    : D3D12TextureView(texture, {.format = texture->desc.format,
                                 .dimension = RenderTextureViewDimension(texture->desc.dimension),
                                 .mipLevels = texture->desc.mipLevels}) {}

// The format is converted for reading once, here, and describeWriting() uses it too.
D3D12TextureView::D3D12TextureView(const D3D12Texture* texture, const RenderTextureViewDesc& desc)
    : texture(texture),
      format(readFormatToD3D12(desc.format)),
      dimension(desc.dimension),
      mipLevels(desc.mipLevels),
      mipSlice(desc.mipSlice),
      componentMapping(mappingToD3D12(desc.componentMapping)) {}

// A slice of 2 with 3 levels shows mips 2, 3 and 4.
D3D12_SHADER_RESOURCE_VIEW_DESC D3D12TextureView::describeReading() const {
    D3D12_SHADER_RESOURCE_VIEW_DESC desc{.Format = format, .Shader4ComponentMapping = componentMapping};
    switch (dimension) {
    case RenderTextureViewDimension::TEXTURE_1D:
        desc.ViewDimension = D3D12_SRV_DIMENSION_TEXTURE1D;
        desc.Texture1D = {.MostDetailedMip = mipSlice, .MipLevels = mipLevels};
        break;
    case RenderTextureViewDimension::TEXTURE_3D:
        desc.ViewDimension = D3D12_SRV_DIMENSION_TEXTURE3D;
        desc.Texture3D = {.MostDetailedMip = mipSlice, .MipLevels = mipLevels};
        break;
    default:
        // A multisampled texture has no mips, so its description has no fields for them.
        if (texture->desc.multisampling.sampleCount > 1) {
            desc.ViewDimension = D3D12_SRV_DIMENSION_TEXTURE2DMS;
            break;
        }
        desc.ViewDimension = D3D12_SRV_DIMENSION_TEXTURE2D;
        desc.Texture2D = {.MostDetailedMip = mipSlice, .MipLevels = mipLevels};
    }
    return desc;
}

// Writing reaches a single mip, mipSlice; the number of levels and the component mapping have no
// place in such a view.
D3D12_UNORDERED_ACCESS_VIEW_DESC D3D12TextureView::describeWriting() const {
    D3D12_UNORDERED_ACCESS_VIEW_DESC desc{.Format = format};
    switch (dimension) {
    case RenderTextureViewDimension::TEXTURE_1D:
        desc.ViewDimension = D3D12_UAV_DIMENSION_TEXTURE1D;
        desc.Texture1D = {.MipSlice = mipSlice};
        break;
    case RenderTextureViewDimension::TEXTURE_3D:
        desc.ViewDimension = D3D12_UAV_DIMENSION_TEXTURE3D;
        desc.Texture3D = {.MipSlice = mipSlice, .WSize = UINT(-1)}; // all slices
        break;
    default: desc.ViewDimension = D3D12_UAV_DIMENSION_TEXTURE2D; desc.Texture2D = {.MipSlice = mipSlice};
    }
    return desc;
}

} // namespace Ulvo
