#pragma once

#include "renderer/gpu/d3d12/d3d12_buffer.hpp"

namespace Ulvo {

/// How much memory a structure needs depends on them, so asking for that takes the same as building it.
template <class BuildInfo>
D3D12_RAYTRACING_ACCELERATION_STRUCTURE_BUILD_FLAGS buildFlagsOf(const BuildInfo& buildInfo) {
    auto flags = D3D12_RAYTRACING_ACCELERATION_STRUCTURE_BUILD_FLAG_NONE;
    if (buildInfo.preferFastBuild) flags |= D3D12_RAYTRACING_ACCELERATION_STRUCTURE_BUILD_FLAG_PREFER_FAST_BUILD;
    if (buildInfo.preferFastTrace) flags |= D3D12_RAYTRACING_ACCELERATION_STRUCTURE_BUILD_FLAG_PREFER_FAST_TRACE;
    return flags;
}

/// Nothing but a place in a buffer.
class D3D12AccelerationStructure final : public RenderAccelerationStructure {
public:
    explicit D3D12AccelerationStructure(const RenderAccelerationStructureDesc& desc) : desc(desc) {}

    D3D12_GPU_VIRTUAL_ADDRESS getAddress() const { return Ulvo::getAddress(desc.buffer); }

    RenderAccelerationStructureDesc desc;
};

} // namespace Ulvo
