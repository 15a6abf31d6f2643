#pragma once

#include "renderer/gpu/render_interface.hpp"

namespace Ulvo {

class D3D12Device;

/// Every resource has memory of its own from Direct3D 12, so a pool only remembers what was asked of it.
class D3D12Pool final : public RenderPool {
public:
    D3D12Pool(D3D12Device* device, const RenderPoolDesc& desc) : device(device), desc(desc) {}

    std::unique_ptr<RenderBuffer> createBuffer(const RenderBufferDesc& desc) override;
    std::unique_ptr<RenderTexture> createTexture(const RenderTextureDesc& desc) override;

    D3D12Device* device;
    RenderPoolDesc desc;
};

} // namespace Ulvo
