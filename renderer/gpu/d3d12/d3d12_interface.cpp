/*
 * Opens DXGI and makes devices from it, turning a constructor that came away empty-handed into a
 * null result, so callers test one pointer.
 */
#include "renderer/gpu/d3d12/d3d12_interface.hpp"

#include "renderer/gpu/d3d12/d3d12_device.hpp"
#include "renderer/gpu/d3d12/d3d12_result.hpp"

namespace Ulvo {

std::unique_ptr<RenderInterface> CreateD3D12Interface(RenderShaderFormat shaderFormat) {
    auto result = std::make_unique<D3D12Interface>(shaderFormat);
    return result->dxgiFactory ? std::move(result) : nullptr;
}

D3D12Interface::D3D12Interface(RenderShaderFormat shaderFormat) {
    if (succeeded(CreateDXGIFactory2(0, IID_IDXGIFactory4, &dxgiFactory), "CreateDXGIFactory2"))
        capabilities.shaderFormat = shaderFormat;
}

std::unique_ptr<RenderDevice> D3D12Interface::createDevice() {
    auto device = std::make_unique<D3D12Device>(this);
    // A device that found no adapter is destroyed here and never reaches the caller.
    return device->d3d ? std::move(device) : nullptr;
}

} // namespace Ulvo
