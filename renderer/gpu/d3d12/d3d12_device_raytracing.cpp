/*
 * Prepares ray tracing on the CPU: it works out how much memory acceleration structures need, and
 * fills the data that their builds and the shader binding table read. The two build methods follow
 * one path: reset the record, translate the meshes or instances into D3D12's own structs, keep
 * those as bytes in the record, then let setSizes() ask the driver for sizes. The binding table
 * joins the identifiers that the pipeline collected when it was made with the descriptor handles
 * of the given sets. Nothing is recorded or submitted to the GPU here.
 */
#include "renderer/gpu/d3d12/d3d12_acceleration_structure.hpp"
#include "renderer/gpu/d3d12/d3d12_conversions.hpp"
#include "renderer/gpu/d3d12/d3d12_descriptor_set.hpp"
#include "renderer/gpu/d3d12/d3d12_device.hpp"
#include "renderer/gpu/d3d12/d3d12_pipeline.hpp"
#include "renderer/gpu/d3d12/d3d12_pipeline_layout.hpp"
#include "renderer/gpu/shader_binding_table.hpp"

#include <algorithm>
#include <cstring>
#include <span>

namespace Ulvo {

// Asks how much memory the structure and its build need, and notes it in a build record of either kind.
template <class BuildInfo>
static void setSizes(ID3D12Device8* device, BuildInfo& buildInfo,
                     const D3D12_BUILD_RAYTRACING_ACCELERATION_STRUCTURE_INPUTS& inputs) {
    D3D12_RAYTRACING_ACCELERATION_STRUCTURE_PREBUILD_INFO sizes{};
    device->GetRaytracingAccelerationStructurePrebuildInfo(&inputs, &sizes);
    // Rounded up to a multiple of 256, the alignment D3D12 wants for the addresses of both
    // structures and scratch memory: 1000 bytes become 1024.
    buildInfo.scratchSize = alignUp(sizes.ScratchDataSizeInBytes, 256);
    buildInfo.accelerationStructureSize = alignUp(sizes.ResultDataMaxSizeInBytes, 256);
}

void D3D12Device::setBottomLevelASBuildInfo(RenderBottomLevelASBuildInfo& buildInfo,
                                            const RenderBottomLevelASMesh* meshes, uint32_t meshCount,
                                            bool preferFastBuild, bool preferFastTrace) {
    // Assigning a whole new record puts primitiveCount and buildData back to their defaults, so a
    // reused record doesn't add to its old count.
    buildInfo = {.meshCount = meshCount, .preferFastBuild = preferFastBuild, .preferFastTrace = preferFastTrace};
    std::vector<D3D12_RAYTRACING_GEOMETRY_DESC> geometries;
    for (const RenderBottomLevelASMesh& mesh : std::span(meshes, meshCount)) {
        // Makes the any-hit shader run at most once per triangle for a ray; without the flag D3D12
        // may call it repeatedly.
        D3D12_RAYTRACING_GEOMETRY_FLAGS flags = D3D12_RAYTRACING_GEOMETRY_FLAG_NO_DUPLICATE_ANYHIT_INVOCATION;
        if (mesh.isOpaque) flags |= D3D12_RAYTRACING_GEOMETRY_FLAG_OPAQUE;
        geometries.push_back({.Type = D3D12_RAYTRACING_GEOMETRY_TYPE_TRIANGLES,
                              .Flags = flags,
                              .Triangles = {.IndexFormat = formatToD3D12(mesh.indexFormat),
                                            .VertexFormat = formatToD3D12(mesh.vertexFormat),
                                            .IndexCount = mesh.indexCount,
                                            .VertexCount = mesh.vertexCount,
                                            .IndexBuffer = getAddress(mesh.indexBuffer),
                                            .VertexBuffer = {getAddress(mesh.vertexBuffer), mesh.vertexStride}}});
        // Three indices make a triangle, or three vertices when there is no index buffer: 36
        // indices give 12 triangles, and 24 vertices without indices give 8.
        buildInfo.primitiveCount += (mesh.indexBuffer.ref ? mesh.indexCount : mesh.vertexCount) / 3;
    }
    const auto* const bytes = reinterpret_cast<const uint8_t*>(geometries.data());
    // The record gets its own copy of the descriptions, because the vector is gone when this
    // method returns.
    buildInfo.buildData.assign(bytes, bytes + geometries.size() * sizeof geometries[0]);
    setSizes(d3d.Get(), buildInfo,
             {.Type = D3D12_RAYTRACING_ACCELERATION_STRUCTURE_TYPE_BOTTOM_LEVEL,
              .Flags = buildFlagsOf(buildInfo),
              .NumDescs = meshCount,
              .DescsLayout = D3D12_ELEMENTS_LAYOUT_ARRAY,
              .pGeometryDescs = geometries.data()});
}

void D3D12Device::setTopLevelASBuildInfo(RenderTopLevelASBuildInfo& buildInfo,
                                         const RenderTopLevelASInstance* instances, uint32_t instanceCount,
                                         bool preferFastBuild, bool preferFastTrace) {
    buildInfo = {
        .instanceCount = instanceCount, .preferFastBuild = preferFastBuild, .preferFastTrace = preferFastTrace};
    // An instance takes 64 bytes and the total is rounded up to 256, so 5 instances need 320 bytes
    // and get 512. The bytes past the last instance are padding.
    buildInfo.instancesBufferData.resize(alignUp(instanceCount * sizeof(D3D12_RAYTRACING_INSTANCE_DESC), 256));
    for (uint32_t i = 0; i < instanceCount; ++i) {
        const RenderTopLevelASInstance& instance = instances[i];
        D3D12_RAYTRACING_INSTANCE_DESC data{};
        static_assert(sizeof data.Transform == sizeof instance.transform);
        // Copied bit for bit, so the transform must already be in D3D12's layout: three rows of
        // four floats.
        std::memcpy(&data.Transform, instance.transform, sizeof data.Transform);
        // The fields share words as 24 and 8 bits. The masks make the cut visible: an ID of
        // 0x1000001 is stored as 1.
        data.InstanceID = instance.instanceID & 0xFFFFFF;
        data.InstanceMask = instance.instanceMask & 0xFF;
        data.InstanceContributionToHitGroupIndex = instance.instanceContributionToHitGroupIndex & 0xFFFFFF;
        data.Flags = instance.flags & 0xFF;
        data.AccelerationStructure = getAddress(instance.bottomLevelAS);
        std::memcpy(&buildInfo.instancesBufferData[i * sizeof data], &data, sizeof data);
    }
    // No address of the instances is given, since the sizes follow from their number and the
    // flags, not from their contents.
    setSizes(d3d.Get(), buildInfo,
             {.Type = D3D12_RAYTRACING_ACCELERATION_STRUCTURE_TYPE_TOP_LEVEL,
              .Flags = buildFlagsOf(buildInfo),
              .NumDescs = instanceCount,
              .DescsLayout = D3D12_ELEMENTS_LAYOUT_ARRAY});
}

void D3D12Device::setShaderBindingTableInfo(RenderShaderBindingTableInfo& tableInfo,
                                            const RenderShaderBindingGroups& groups, const RenderPipeline* pipeline,
                                            RenderDescriptorSet** descriptorSets, uint32_t descriptorSetCount) {
    const auto& raytracingPipeline = static_cast<const D3D12RaytracingPipeline&>(*pipeline);
    // Without a valid pipeline there are no identifiers to copy, so tableInfo stays as it was.
    if (!raytracingPipeline.isValid()) return;
    const D3D12PipelineLayout& layout = *raytracingPipeline.pipelineLayout;

    // Every program finds the same descriptors behind its identifier.
    std::vector<UINT64> arguments(layout.rootCount);
    // Sets beyond those in the layout are ignored. Roots whose set is null, absent or empty keep
    // the zero that the vector starts with.
    for (uint32_t i = 0; i < std::min(descriptorSetCount, uint32_t(layout.setViewRootIndices.size())); ++i) {
        auto* const set = static_cast<D3D12DescriptorSet*>(descriptorSets[i]);
        if (!set) continue;
        set->views.flush();
        set->samplers.flush();
        // A set can take up two roots, one for views and one for samplers, as D3D12 keeps samplers
        // in a heap of their own.
        if (!set->views.isEmpty()) arguments[layout.setViewRootIndices[i]] = set->views.gpuHandle().ptr;
        if (!set->samplers.isEmpty()) arguments[layout.setSamplerRootIndices[i]] = set->samplers.gpuHandle().ptr;
    }

    constexpr uint64_t identifierSize = D3D12_SHADER_IDENTIFIER_SIZE_IN_BYTES;
    const uint64_t argumentsSize = arguments.size() * sizeof arguments[0];
    // A record is a 32-byte identifier and 8 bytes per root, rounded up to 64, the alignment D3D12
    // asks of a table's start. With 3 roots 56 bytes become 64; with 5 roots 72 become 128.
    const uint64_t stride = alignUp(identifierSize + argumentsSize, D3D12_RAYTRACING_SHADER_TABLE_BYTE_ALIGNMENT);
    // The program number is the one that getProgram() gives out, an index into
    // programShaderIdentifiers.
    fillShaderBindingTable(tableInfo, groups, stride, [&](uint8_t* record, uint32_t program) {
        std::memcpy(record, raytracingPipeline.programShaderIdentifiers[program], identifierSize);
        if (argumentsSize) std::memcpy(record + identifierSize, arguments.data(), argumentsSize);
    });
}

} // namespace Ulvo
