#pragma once

#include "renderer/gpu/d3d12/d3d12_descriptor_heap.hpp"
#include "renderer/gpu/render_interface.hpp"

#include <optional>

namespace Ulvo {

class D3D12Device;

class D3D12Texture final : public RenderTexture {
public:
    D3D12Texture(D3D12Device* device, const RenderTextureDesc& desc);
    /// Wraps a buffer of a swap chain.
    D3D12Texture(D3D12Device* device, ComPtr<ID3D12Resource> resource, const RenderTextureDesc& desc);

    bool isValid() const override { return d3d; }
    std::unique_ptr<RenderTextureView> createTextureView(const RenderTextureViewDesc& desc) override;
    void setName(const std::string& name) override;

    /// As what it is drawn to. A framebuffer that only reads depth wants to say so.
    D3D12_CPU_DESCRIPTOR_HANDLE targetHandle(bool isReadOnly = false) const;
    /// Depth that was drawn with samples elsewhere than usual can only be used while the list knows where.
    bool hasDepthSampleLocations() const;

    ComPtr<ID3D12Resource> d3d;
    D3D12Device* device;
    RenderTextureDesc desc;
    D3D12_RESOURCE_STATES resourceStates = D3D12_RESOURCE_STATE_COMMON; // since its last barrier

private:
    void createTargetViews();

    std::optional<D3D12DescriptorRun> targetViews; // of depth two: to write, and to read only
};

class D3D12TextureView final : public RenderTextureView {
public:
    explicit D3D12TextureView(const D3D12Texture* texture); // of everything
    D3D12TextureView(const D3D12Texture* texture, const RenderTextureViewDesc& desc);

    D3D12_SHADER_RESOURCE_VIEW_DESC describeReading() const;
    D3D12_UNORDERED_ACCESS_VIEW_DESC describeWriting() const;

    const D3D12Texture* texture;
    DXGI_FORMAT format;
    RenderTextureViewDimension dimension;
    uint32_t mipLevels;
    uint32_t mipSlice;
    uint32_t componentMapping;
};

} // namespace Ulvo
