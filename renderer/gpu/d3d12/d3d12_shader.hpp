/// Shaders, and how they read textures.
#pragma once

#include "renderer/gpu/d3d12/d3d12_headers.hpp"
#include "renderer/gpu/render_interface.hpp"

namespace Ulvo {

class D3D12Shader final : public RenderShader {
public:
    D3D12Shader(const void* data, uint64_t size, const char* entryPointName, RenderShaderFormat format);

    std::vector<uint8_t> d3d; // the code
    std::string entryPointName;
    RenderShaderFormat format;
};

class D3D12Sampler final : public RenderSampler {
public:
    explicit D3D12Sampler(const RenderSamplerDesc& desc);

    /// The same for a layout that holds the sampler itself.
    D3D12_STATIC_SAMPLER_DESC describeStatic(uint32_t shaderRegister, uint32_t registerSpace) const;

    D3D12_SAMPLER_DESC samplerDesc{};
    RenderBorderColor borderColor;
    RenderShaderVisibility shaderVisibility;
};

} // namespace Ulvo
