#pragma once

#include "renderer/gpu/d3d12/d3d12_headers.hpp"
#include "renderer/gpu/render_interface.hpp"

namespace Ulvo {

/// Null when this machine has no DXGI. Direct3D 12 itself takes shaders as DXIL; what stands in for it may take others.
std::unique_ptr<RenderInterface> CreateD3D12Interface(RenderShaderFormat shaderFormat = RenderShaderFormat::DXIL);

class D3D12Interface final : public RenderInterface {
public:
    explicit D3D12Interface(RenderShaderFormat shaderFormat);

    std::unique_ptr<RenderDevice> createDevice() override;
    const RenderInterfaceCapabilities& getCapabilities() const override { return capabilities; }

    ComPtr<IDXGIFactory4> dxgiFactory;
    RenderInterfaceCapabilities capabilities;
};

} // namespace Ulvo
