/*
 * Prepares the CPU side of ray tracing: packed build records and memory sizes for acceleration
 * structures, and the contents of shader binding tables. Both build methods first reset the
 * caller's record, then pack one entry per mesh or instance, and finally pass the record to
 * setSizes, which reads the build preferences back out of it. No GPU work is recorded here; the
 * records are left for the caller to use in a build. The table method works separately, from a
 * finished pipeline and the device's raytracingProperties.
 */
#include "renderer/gpu/vulkan/vulkan_device.hpp"

#include "renderer/gpu/shader_binding_table.hpp"
#include "renderer/gpu/vulkan/vulkan_acceleration_structure.hpp"
#include "renderer/gpu/vulkan/vulkan_buffer.hpp"
#include "renderer/gpu/vulkan/vulkan_conversions.hpp"
#include "renderer/gpu/vulkan/vulkan_pipeline.hpp"
#include "renderer/gpu/vulkan/vulkan_result.hpp"

#include <algorithm>
#include <cstring>
#include <span>

namespace Ulvo {

// The reference must name a VulkanBuffer, since the cast is unchecked and ref is dereferenced
// without a null test. The offset is in bytes: a buffer at 0x10000 with offset 256 gives 0x10100.
static VkDeviceAddress getAddress(const RenderBufferReference& reference) {
    return static_cast<const VulkanBuffer*>(reference.ref)->getAddress() + reference.offset;
}

// Asks how much memory the structure and its build need, and notes it in a build record of either kind.
template <class BuildInfo>
static void setSizes(VkDevice device, VkAccelerationStructureTypeKHR type, BuildInfo& buildInfo,
                     std::span<const VkAccelerationStructureGeometryKHR> geometries, const uint32_t* primitiveCounts) {
    // The addresses and the source and destination structures stay unset because the size query
    // does not use them. The flags do affect the sizes, so buildInfo must already hold its
    // preferences when this runs, and the real build must use the same flags.
    const VkAccelerationStructureBuildGeometryInfoKHR info{
        .sType = VK_STRUCTURE_TYPE_ACCELERATION_STRUCTURE_BUILD_GEOMETRY_INFO_KHR,
        .type = type,
        .flags = buildFlagsOf(buildInfo),
        .mode = VK_BUILD_ACCELERATION_STRUCTURE_MODE_BUILD_KHR,
        .geometryCount = uint32_t(geometries.size()),
        .pGeometries = geometries.data()};
    VkAccelerationStructureBuildSizesInfoKHR sizes{.sType =
                                                       VK_STRUCTURE_TYPE_ACCELERATION_STRUCTURE_BUILD_SIZES_INFO_KHR};
    // The counts run parallel to geometries, one maximum primitive count for each. The sizes hold
    // for any build of the same description with no more primitives than that.
    vkGetAccelerationStructureBuildSizesKHR(device, VK_ACCELERATION_STRUCTURE_BUILD_TYPE_DEVICE_KHR, &info,
                                            primitiveCounts, &sizes);
    // Vulkan wants an acceleration structure to start at a multiple of 256 bytes in its buffer, so
    // rounded sizes let several be placed back to back. A size of 1000 becomes 1024.
    buildInfo.scratchSize = alignUp(sizes.buildScratchSize, 256);
    buildInfo.accelerationStructureSize = alignUp(sizes.accelerationStructureSize, 256);
}

// Each mesh becomes one geometry with its own range, stored in buildData in mesh order.
void VulkanDevice::setBottomLevelASBuildInfo(RenderBottomLevelASBuildInfo& buildInfo,
                                             const RenderBottomLevelASMesh* meshes, uint32_t meshCount,
                                             bool preferFastBuild, bool preferFastTrace) {
    // The size query needs the geometries in one unbroken array, but buildData interleaves each
    // with its range, so they are collected a second time here.
    std::vector<VkAccelerationStructureGeometryKHR> geometries;
    std::vector<uint32_t> primitiveCounts;
    // Assigning the whole record puts the fields not named here back to their defaults. Without
    // that, a reused record would go on adding to its old primitiveCount in the loop below.
    buildInfo = {.meshCount = meshCount, .preferFastBuild = preferFastBuild, .preferFastTrace = preferFastTrace};
    buildInfo.buildData.resize(meshCount * sizeof(VulkanMeshBuild));
    for (uint32_t i = 0; i < meshCount; ++i) {
        const RenderBottomLevelASMesh& mesh = meshes[i];
        // A mesh without an index buffer is drawn from its vertices in order, three to a triangle.
        const bool indexed = mesh.indexBuffer.ref;
        // The division drops an incomplete last triangle: 36 indices give 12 triangles, and so do
        // 38.
        const uint32_t primitiveCount = (indexed ? mesh.indexCount : mesh.vertexCount) / 3;
        // Traversal may otherwise run the any-hit shader more than once for the same triangle and
        // ray, which would upset shaders that count or accumulate hits. Opaque geometry skips the
        // any-hit shader by default.
        VkGeometryFlagsKHR flags = VK_GEOMETRY_NO_DUPLICATE_ANY_HIT_INVOCATION_BIT_KHR;
        if (mesh.isOpaque) flags |= VK_GEOMETRY_OPAQUE_BIT_KHR;
        // maxVertex is the highest vertex index, not a count: 24 vertices give 23, so a mesh needs
        // at least one vertex. The vertex buffer is always required, while the index address is
        // looked up only for indexed meshes.
        const VulkanMeshBuild build{
            .geometry =
                {.sType = VK_STRUCTURE_TYPE_ACCELERATION_STRUCTURE_GEOMETRY_KHR,
                 .geometryType = VK_GEOMETRY_TYPE_TRIANGLES_KHR,
                 .geometry =
                     {.triangles = {.sType = VK_STRUCTURE_TYPE_ACCELERATION_STRUCTURE_GEOMETRY_TRIANGLES_DATA_KHR,
                                    .vertexFormat = formatToVulkan(mesh.vertexFormat),
                                    .vertexData = {.deviceAddress = getAddress(mesh.vertexBuffer)},
                                    .vertexStride = mesh.vertexStride,
                                    .maxVertex = mesh.vertexCount - 1,
                                    .indexType = indexed ? indexTypeToVulkan(mesh.indexFormat) : VK_INDEX_TYPE_NONE_KHR,
                                    .indexData = {.deviceAddress = indexed ? getAddress(mesh.indexBuffer) : 0}}},
                 .flags = flags},
            .range = {.primitiveCount = primitiveCount}};
        // buildData is plain bytes, so the entry is copied in rather than written through a cast
        // pointer. Mesh i starts at i times the size of one VulkanMeshBuild, which a reader must
        // follow too.
        std::memcpy(&buildInfo.buildData[i * sizeof build], &build, sizeof build);
        buildInfo.primitiveCount += primitiveCount;
        geometries.push_back(build.geometry);
        primitiveCounts.push_back(primitiveCount);
    }
    setSizes(handle, VK_ACCELERATION_STRUCTURE_TYPE_BOTTOM_LEVEL_KHR, buildInfo, geometries, primitiveCounts.data());
}

// Packs the instances in the exact layout the GPU reads, so instancesBufferData can be copied to a
// buffer as it is. The bottom level structures must already have their buffers, because each
// record stores an address.
void VulkanDevice::setTopLevelASBuildInfo(RenderTopLevelASBuildInfo& buildInfo,
                                          const RenderTopLevelASInstance* instances, uint32_t instanceCount,
                                          bool preferFastBuild, bool preferFastTrace) {
    buildInfo = {
        .instanceCount = instanceCount, .preferFastBuild = preferFastBuild, .preferFastTrace = preferFastTrace};
    buildInfo.instancesBufferData.resize(instanceCount * sizeof(VkAccelerationStructureInstanceKHR));
    for (uint32_t i = 0; i < instanceCount; ++i) {
        const RenderTopLevelASInstance& instance = instances[i];
        // The custom index and table offset have 24 bits each, the mask and flags 8, and higher
        // bits are cut off: an instanceID of 0x01000005 is stored as 5. A ray can hit an instance
        // only if its own mask shares a bit with this one, so a mask of 0 hides the instance.
        VkAccelerationStructureInstanceKHR data{.instanceCustomIndex = instance.instanceID & 0xFFFFFF,
                                                .mask = instance.instanceMask & 0xFF,
                                                .instanceShaderBindingTableRecordOffset =
                                                    instance.instanceContributionToHitGroupIndex & 0xFFFFFF,
                                                .flags = instance.flags & 0xFF,
                                                .accelerationStructureReference = getAddress(instance.bottomLevelAS)};
        // Vulkan's matrix is three rows of four floats, 48 bytes. The copy does not transpose, so
        // the caller's transform must be in that row order; the assertion only guards the size.
        static_assert(sizeof data.transform == sizeof instance.transform);
        std::memcpy(&data.transform, instance.transform, sizeof data.transform);
        std::memcpy(&buildInfo.instancesBufferData[i * sizeof data], &data, sizeof data);
    }
    // All instances together form a single geometry, however many there are. Its data address
    // stays zero, as the size query does not read it.
    const VkAccelerationStructureGeometryKHR geometry{
        .sType = VK_STRUCTURE_TYPE_ACCELERATION_STRUCTURE_GEOMETRY_KHR,
        .geometryType = VK_GEOMETRY_TYPE_INSTANCES_KHR,
        .geometry = {.instances = {.sType = VK_STRUCTURE_TYPE_ACCELERATION_STRUCTURE_GEOMETRY_INSTANCES_DATA_KHR}}};
    // For an instance geometry the primitive count is the number of instances, so the address of
    // instanceCount serves as an array of one.
    setSizes(handle, VK_ACCELERATION_STRUCTURE_TYPE_TOP_LEVEL_KHR, buildInfo, {&geometry, 1}, &instanceCount);
}

// The descriptor sets are ignored, because Vulkan binds them on the command list and not through
// table records. If the handles can't be fetched, tableInfo is left untouched.
void VulkanDevice::setShaderBindingTableInfo(RenderShaderBindingTableInfo& tableInfo,
                                             const RenderShaderBindingGroups& groups, const RenderPipeline* pipeline,
                                             RenderDescriptorSet**, uint32_t) {
    const auto* const raytracingPipeline = static_cast<const VulkanRaytracingPipeline*>(pipeline);
    const uint32_t handleSize = raytracingProperties.shaderGroupHandleSize;
    // Handles lie here without padding, in group order: with 32-byte handles, that of group 3
    // starts at byte 96.
    std::vector<uint8_t> handles(raytracingPipeline->groupCount * handleSize);
    if (!succeeded(vkGetRayTracingShaderGroupHandlesKHR(handle, raytracingPipeline->handle, 0,
                                                        raytracingPipeline->groupCount, handles.size(), handles.data()),
                   "vkGetRayTracingShaderGroupHandlesKHR"))
        return;

    // Records must keep to the handle alignment and the start of each table region to the base
    // alignment. Both are powers of two, so rounding to one and then the other satisfies both, and
    // any record may start a region. A 32-byte handle with alignments of 32 and 64 gives a stride
    // of 64.
    const uint64_t stride = alignUp(alignUp(handleSize, raytracingProperties.shaderGroupHandleAlignment),
                                    raytracingProperties.shaderGroupBaseAlignment);
    // Here program is the index of a shader group in the pipeline. Only handleSize bytes are
    // written, not the rest of the stride. The callback borrows handles by reference, so it must
    // not be kept past this call.
    fillShaderBindingTable(tableInfo, groups, stride, [&](uint8_t* record, uint32_t program) {
        std::memcpy(record, &handles[program * handleSize], handleSize);
    });
}

} // namespace Ulvo
