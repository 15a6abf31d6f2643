/// What shaders are bound to: root signatures.
#pragma once

#include "renderer/gpu/d3d12/d3d12_headers.hpp"
#include "renderer/gpu/render_interface.hpp"

#include <vector>

namespace Ulvo {

class D3D12Device;

/// Its root parameters are the ranges of push constants, then for each descriptor set a table of its views and one of
/// its samplers, where it has any.
class D3D12PipelineLayout final : public RenderPipelineLayout {
public:
    D3D12PipelineLayout(D3D12Device* device, const RenderPipelineLayoutDesc& desc);

    ComPtr<ID3D12RootSignature> rootSignature;
    std::vector<RenderPushConstantRange> pushConstantRanges;
    std::vector<uint32_t> setViewRootIndices; // of each set's tables
    std::vector<uint32_t> setSamplerRootIndices;
    uint32_t rootCount = 0;
};

} // namespace Ulvo
