#pragma once

#include "renderer/gpu/render_interface.hpp"

#include <volk.h>

namespace Ulvo {

class VulkanDevice;

/// The build data of a bottom-level structure holds one for every mesh.
struct VulkanMeshBuild {
    VkAccelerationStructureGeometryKHR geometry;
    VkAccelerationStructureBuildRangeInfoKHR range;
};

/// How much memory a structure needs depends on them, so asking for that takes the same as building it.
template <class BuildInfo> VkBuildAccelerationStructureFlagsKHR buildFlagsOf(const BuildInfo& buildInfo) {
    VkBuildAccelerationStructureFlagsKHR flags = 0;
    if (buildInfo.preferFastBuild) flags |= VK_BUILD_ACCELERATION_STRUCTURE_PREFER_FAST_BUILD_BIT_KHR;
    if (buildInfo.preferFastTrace) flags |= VK_BUILD_ACCELERATION_STRUCTURE_PREFER_FAST_TRACE_BIT_KHR;
    return flags;
}

class VulkanAccelerationStructure final : public RenderAccelerationStructure {
public:
    VulkanAccelerationStructure(VulkanDevice* device, const RenderAccelerationStructureDesc& desc);
    ~VulkanAccelerationStructure() override;

    VkAccelerationStructureKHR handle = VK_NULL_HANDLE;
    VulkanDevice* device;
    RenderAccelerationStructureType type;
};

} // namespace Ulvo
