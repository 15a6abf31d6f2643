/*
 * Keeps shader code for pipelines and translates sampler settings to Direct3D 12. A sampler is
 * converted once, in its constructor, to the form a descriptor heap takes; describeStatic() later
 * recasts that result for a root signature. The two forms differ in border colour, free floats in
 * one and fixed choices in the other, so the original enum is kept next to the converted
 * description.
 */
#include "renderer/gpu/d3d12/d3d12_shader.hpp"

#include "renderer/gpu/d3d12/d3d12_conversions.hpp"

#include <algorithm>

namespace Ulvo {

// The code is copied, so the caller may free its data afterwards. A null entry point name becomes
// an empty string.
D3D12Shader::D3D12Shader(const void* data, uint64_t size, const char* entryPointName, RenderShaderFormat format)
    : d3d(static_cast<const uint8_t*>(data), static_cast<const uint8_t*>(data) + size),
      entryPointName(entryPointName ? entryPointName : ""),
      format(format) {}

static D3D12_FILTER filterToD3D12(const RenderSamplerDesc& desc) {
    const auto reduction =
        desc.comparisonEnabled ? D3D12_FILTER_REDUCTION_TYPE_COMPARISON : D3D12_FILTER_REDUCTION_TYPE_STANDARD;
    // Anisotropic filtering replaces the min, mag and mip choices altogether; just the comparison
    // setting carries over.
    if (desc.anisotropyEnabled) return D3D12_ENCODE_ANISOTROPIC_FILTER(reduction);
    const auto type = [](bool isLinear) { return isLinear ? D3D12_FILTER_TYPE_LINEAR : D3D12_FILTER_TYPE_POINT; };
    // Linear min, point mag and linear mip without comparison give 0x10 + 0x01 = 0x11, which is
    // D3D12_FILTER_MIN_LINEAR_MAG_POINT_MIP_LINEAR.
    return D3D12_ENCODE_BASIC_FILTER(type(desc.minFilter == RenderFilter::LINEAR),
                                     type(desc.magFilter == RenderFilter::LINEAR),
                                     type(desc.mipmapMode == RenderMipmapMode::LINEAR), reduction);
}

static D3D12_TEXTURE_ADDRESS_MODE addressModeToD3D12(RenderTextureAddressMode mode) {
    // Checking the two ends is enough for the cast as long as the modes between them keep
    // Direct3D's order.
    static_assert(int(RenderTextureAddressMode::WRAP) == D3D12_TEXTURE_ADDRESS_MODE_WRAP &&
                  int(RenderTextureAddressMode::MIRROR_ONCE) == D3D12_TEXTURE_ADDRESS_MODE_MIRROR_ONCE);
    // UNKNOWN has no counterpart in Direct3D 12, so it wraps.
    return mode == RenderTextureAddressMode::UNKNOWN ? D3D12_TEXTURE_ADDRESS_MODE_WRAP
                                                     : D3D12_TEXTURE_ADDRESS_MODE(mode);
}

D3D12Sampler::D3D12Sampler(const RenderSamplerDesc& desc)
    : samplerDesc{.Filter = filterToD3D12(desc),
                  .AddressU = addressModeToD3D12(desc.addressU),
                  .AddressV = addressModeToD3D12(desc.addressV),
                  .AddressW = addressModeToD3D12(desc.addressW),
                  .MipLODBias = desc.mipLODBias,
                  .MaxAnisotropy = desc.anisotropyEnabled ? desc.maxAnisotropy : 1,
                  .ComparisonFunc = comparisonToD3D12(desc.comparisonFunc),
                  .MinLOD = desc.minLOD,
                  .MaxLOD = desc.maxLOD},
      borderColor(desc.borderColor),
      shaderVisibility(desc.shaderVisibility) {
    // BorderColor begins as four zeros, transparent black. White sets all four to 1, opaque black
    // just the alpha, giving 0, 0, 0, 1.
    if (borderColor == RenderBorderColor::OPAQUE_WHITE) std::ranges::fill(samplerDesc.BorderColor, 1.0f);
    if (borderColor == RenderBorderColor::OPAQUE_BLACK) samplerDesc.BorderColor[3] = 1;
}

static D3D12_SHADER_VISIBILITY visibilityToD3D12(RenderShaderVisibility visibility) {
    switch (visibility) {
    case RenderShaderVisibility::VERTEX: return D3D12_SHADER_VISIBILITY_VERTEX;
    case RenderShaderVisibility::GEOMETRY: return D3D12_SHADER_VISIBILITY_GEOMETRY;
    case RenderShaderVisibility::PIXEL: return D3D12_SHADER_VISIBILITY_PIXEL;
    default: return D3D12_SHADER_VISIBILITY_ALL;
    }
}

static D3D12_STATIC_BORDER_COLOR borderColorToD3D12(RenderBorderColor color) {
    switch (color) {
    case RenderBorderColor::OPAQUE_WHITE: return D3D12_STATIC_BORDER_COLOR_OPAQUE_WHITE;
    case RenderBorderColor::OPAQUE_BLACK: return D3D12_STATIC_BORDER_COLOR_OPAQUE_BLACK;
    default: return D3D12_STATIC_BORDER_COLOR_TRANSPARENT_BLACK;
    }
}

// Register and space come from the layout, so one sampler can be built into several of them.
// Visibility matters only here, since a sampler in a heap has none.
D3D12_STATIC_SAMPLER_DESC D3D12Sampler::describeStatic(uint32_t shaderRegister, uint32_t registerSpace) const {
    return {.Filter = samplerDesc.Filter,
            .AddressU = samplerDesc.AddressU,
            .AddressV = samplerDesc.AddressV,
            .AddressW = samplerDesc.AddressW,
            .MipLODBias = samplerDesc.MipLODBias,
            .MaxAnisotropy = samplerDesc.MaxAnisotropy,
            .ComparisonFunc = samplerDesc.ComparisonFunc,
            .BorderColor = borderColorToD3D12(borderColor),
            .MinLOD = samplerDesc.MinLOD,
            .MaxLOD = samplerDesc.MaxLOD,
            .ShaderRegister = shaderRegister,
            .RegisterSpace = registerSpace,
            .ShaderVisibility = visibilityToD3D12(shaderVisibility)};
}

} // namespace Ulvo
