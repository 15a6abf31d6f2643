#include "renderer/gpu/vulkan/vulkan_device.hpp"
#include "renderer/gpu/vulkan/vulkan_pipeline.hpp"

#include "tests/renderer/gpu/resources.hpp"

#include <algorithm>

using namespace Ulvo;

static constexpr uint32_t anyShader[] = {
#include "shaders/test_colour_vert.inc"
};

namespace {

// What Vulkan was told. Software drivers trace no rays, so the entry points are stood in for.
struct Told {
    std::vector<std::string> stages; // entry point, and the value of its first constant
    std::vector<VkRayTracingShaderGroupCreateInfoKHR> groups;
    // Written both when sizes are asked for and when a structure is created; the build is compared
    // with whichever came last.
    VkAccelerationStructureTypeKHR type;
    VkBuildAccelerationStructureFlagsKHR flags;
    // The first is noted when sizes are asked for, the second when the build is recorded. They
    // have to agree, since the sizes hold only for the counts they were asked for.
    std::vector<uint32_t> primitiveCounts, rangeCounts;
    VkDeviceAddress scratch;
    // In the order of vkCmdTraceRaysKHR: ray generation, miss, hit, callable. Copied, because the
    // pointers need only be good during the call.
    VkStridedDeviceAddressRegionKHR regions[4];
} told;

class RayTracing : public ResourceTest {
protected:
    void SetUp() override {
        // Has to come first, as the lines below change the device that it provides.
        ResourceTest::SetUp();
        // The cast is unchecked, so these tests need the device to be a VulkanDevice.
        auto& vulkanDevice = static_cast<VulkanDevice&>(*device);
        vulkanDevice.raytracingProperties.shaderGroupHandleSize = 4;
        vulkanDevice.raytracingProperties.shaderGroupHandleAlignment = 8;
        vulkanDevice.raytracingProperties.shaderGroupBaseAlignment = 64;

        // Every buffer gets the same round address, so the low digits of a noted address are the
        // offset that was added to it.
        vkGetBufferDeviceAddress = [](VkDevice, const VkBufferDeviceAddressInfo*) -> VkDeviceAddress {
            return 0x10000;
        };
        vkCreateAccelerationStructureKHR = [](VkDevice, const VkAccelerationStructureCreateInfoKHR* info,
                                              const VkAllocationCallbacks*, VkAccelerationStructureKHR*) {
            told.type = info->type;
            return VK_SUCCESS;
        };
        vkGetAccelerationStructureBuildSizesKHR =
            [](VkDevice, VkAccelerationStructureBuildTypeKHR, const VkAccelerationStructureBuildGeometryInfoKHR* info,
               const uint32_t* primitiveCounts, VkAccelerationStructureBuildSizesInfoKHR* sizes) {
                told.type = info->type;
                told.flags = info->flags;
                told.primitiveCounts.assign(primitiveCounts, primitiveCounts + info->geometryCount);
                // Both sizes are just past a multiple of 256, so rounding up shows: 257 becomes
                // 512 and 1 becomes 256.
                sizes->accelerationStructureSize = 257;
                sizes->buildScratchSize = 1;
            };
        // Compares the build with the latest size query, so a test has to fill in the build info
        // before it builds, and must not ask for another in between. Only the first build of a
        // call is looked at.
        vkCmdBuildAccelerationStructuresKHR = [](VkCommandBuffer, uint32_t,
                                                 const VkAccelerationStructureBuildGeometryInfoKHR* info,
                                                 const VkAccelerationStructureBuildRangeInfoKHR* const* ranges) {
            EXPECT_EQ(info->type, told.type);
            EXPECT_EQ(info->flags, told.flags) << "the sizes were asked for another build";
            told.scratch = info->scratchData.deviceAddress;
            told.rangeCounts.clear();
            for (uint32_t i = 0; i < info->geometryCount; ++i) told.rangeCounts.push_back(ranges[0][i].primitiveCount);
        };
        vkCreateRayTracingPipelinesKHR = [](VkDevice, VkDeferredOperationKHR, VkPipelineCache, uint32_t,
                                            const VkRayTracingPipelineCreateInfoKHR* info, const VkAllocationCallbacks*,
                                            VkPipeline*) {
            told.stages.clear();
            for (uint32_t i = 0; i < info->stageCount; ++i) {
                const VkSpecializationInfo* constants = info->pStages[i].pSpecializationInfo;
                // Stays 0 for a stage without constants. Otherwise only the first map entry is
                // followed, and its value is taken to be 4 bytes wide.
                uint32_t value = 0;
                if (constants)
                    std::memcpy(&value, static_cast<const char*>(constants->pData) + constants->pMapEntries->offset, 4);
                told.stages.push_back(info->pStages[i].pName + std::to_string(value));
            }
            told.groups.assign(info->pGroups, info->pGroups + info->groupCount);
            return VK_SUCCESS;
        };
        vkGetRayTracingShaderGroupHandlesKHR = [](VkDevice, VkPipeline, uint32_t, uint32_t count, size_t, void* data) {
            // Group i gets the handle 100 + i, so a handle found in the table tells which group it
            // belongs to, and still fits in one byte.
            for (uint32_t i = 0; i < count; ++i) static_cast<uint32_t*>(data)[i] = 100 + i;
            return VK_SUCCESS;
        };
        vkCmdTraceRaysKHR = [](VkCommandBuffer, const VkStridedDeviceAddressRegionKHR* rayGen,
                               const VkStridedDeviceAddressRegionKHR* miss, const VkStridedDeviceAddressRegionKHR* hit,
                               const VkStridedDeviceAddressRegionKHR* callable, uint32_t, uint32_t, uint32_t) {
            const VkStridedDeviceAddressRegionKHR* const regions[] = {rayGen, miss, hit, callable};
            std::ranges::transform(regions, told.regions, [](auto* region) { return *region; });
        };
    }
};

} // namespace

TEST_F(RayTracing, BuildsARangeForEachMesh) {
    const auto buffer = device->createBuffer({.size = 4096});
    const RenderBufferReference reference{buffer.get(), 16};
    // Without indices, 9 vertices make 3 triangles. The second mesh has 6 indices and so makes 2,
    // whatever its vertex count.
    const RenderBottomLevelASMesh meshes[] = {{.vertexBuffer = reference,
                                               .vertexFormat = RenderFormat::R32G32B32_FLOAT,
                                               .vertexCount = 9,
                                               .vertexStride = 12},
                                              {.indexBuffer = reference,
                                               .vertexBuffer = reference,
                                               .indexFormat = RenderFormat::R16_UINT,
                                               .vertexFormat = RenderFormat::R32G32B32_FLOAT,
                                               .indexCount = 6,
                                               .vertexCount = 4,
                                               .vertexStride = 12}};
    RenderBottomLevelASBuildInfo bottom;
    device->setBottomLevelASBuildInfo(bottom, meshes, 2, false, true);
    EXPECT_EQ(bottom.accelerationStructureSize, 512u);
    EXPECT_EQ(bottom.scratchSize, 256u);
    EXPECT_EQ(bottom.primitiveCount, 5u);

    const auto structure =
        device->createAccelerationStructure({RenderAccelerationStructureType::BOTTOM_LEVEL, reference, 512});
    // Declared after the structure and the buffer, so it is destroyed before them and they outlive
    // the recorded work.
    const RenderWorkerExecution execution(worker.get());
    worker->commandList->buildBottomLevelAS(structure.get(), reference, bottom);
    EXPECT_EQ(told.rangeCounts, (std::vector<uint32_t>{3, 2}));
    EXPECT_EQ(told.rangeCounts, told.primitiveCounts);
    // The buffer's 0x10000 plus the reference's offset of 16.
    EXPECT_EQ(told.scratch, 0x10010u);

    const RenderTopLevelASInstance instances[3] = {{reference}, {reference}, {reference}};
    RenderTopLevelASBuildInfo top;
    device->setTopLevelASBuildInfo(top, instances, 3);
    // Vulkan's instance record is 64 bytes long.
    EXPECT_EQ(top.instancesBufferData.size(), 3 * 64u);
    worker->commandList->buildTopLevelAS(structure.get(), reference, reference, top);
    // The instances are one geometry with three primitives, not three geometries with one each.
    EXPECT_EQ(told.rangeCounts, (std::vector<uint32_t>{3}));
}

TEST_F(RayTracing, FindsProgramsByName) {
    const auto shader = makeShader(device.get(), anyShader);
    const auto layout = device->createPipelineLayout({});
    using enum RenderRaytracingShaderType;
    const RenderSpecConstant constant{1, 7};
    // The same entry point goes in twice, the second time under another name and with a constant.
    // A symbol with no second name is found by its entry point.
    const RenderRaytracingPipelineLibrarySymbol symbols[] = {{"hit", CLOSEST_HIT},
                                                             {"hit", CLOSEST_HIT, "secondHit", &constant, 1},
                                                             {"start", RAYGEN},
                                                             {"sky", MISS, "blueSky"},
                                                             {"sphere", INTERSECTION}};
    const RenderRaytracingPipelineLibrary library{shader.get(), symbols, 5};
    // No symbol is called "missing", so that place has to end up unused rather than fail the
    // pipeline. Having an intersection shader is what makes "spheres" a procedural group.
    const RenderRaytracingPipelineHitGroup hitGroups[] = {{"triangles", "secondHit", "missing"},
                                                          {"spheres", "hit", nullptr, "sphere"}};
    const auto pipeline = device->createRaytracingPipeline({.libraries = &library,
                                                            .librariesCount = 1,
                                                            .hitGroups = hitGroups,
                                                            .hitGroupsCount = 2,
                                                            .pipelineLayout = layout.get()});
    EXPECT_EQ(told.stages, (std::vector<std::string>{"hit0", "hit7", "start0", "sky0", "sphere0"}));
    // "start" and "blueSky" get a group each and the two hit groups make four. Hit and
    // intersection symbols get none of their own. Asserted, because groupNamed indexes this
    // vector.
    ASSERT_EQ(told.groups.size(), 4u);
    const auto groupNamed = [&](const char* name) { return told.groups[pipeline->getProgram(name).programIndex]; };
    EXPECT_EQ(groupNamed("start").generalShader, 2u);
    EXPECT_EQ(groupNamed("blueSky").generalShader, 3u);
    // Stage 1 is the "hit" with the constant 7, exported as "secondHit"; stage 0 would mean that
    // the names were mixed up.
    EXPECT_EQ(groupNamed("triangles").closestHitShader, 1u);
    EXPECT_EQ(groupNamed("triangles").anyHitShader, VK_SHADER_UNUSED_KHR);
    EXPECT_EQ(groupNamed("triangles").type, VK_RAY_TRACING_SHADER_GROUP_TYPE_TRIANGLES_HIT_GROUP_KHR);
    EXPECT_EQ(groupNamed("spheres").intersectionShader, 4u);
    EXPECT_EQ(groupNamed("spheres").type, VK_RAY_TRACING_SHADER_GROUP_TYPE_PROCEDURAL_HIT_GROUP_KHR);
    // An unknown name gives 0, which is also the index of a real group, so the result alone does
    // not tell the two apart.
    EXPECT_EQ(pipeline->getProgram("sky").programIndex, 0u) << "goes by its other name";

    // The reverse of the order in which the pipeline got its hit groups: the table has to follow
    // the order asked for here.
    const RenderPipelineProgram start = pipeline->getProgram("start"),
                                hits[] = {pipeline->getProgram("spheres"), pipeline->getProgram("triangles")};
    RenderShaderBindingTableInfo table;
    device->setShaderBindingTableInfo(table, {.rayGen = {&start, 1}, .hitGroup = {hits, 2}}, pipeline.get(), nullptr,
                                      0);
    // One ray generation and two hit records, each starting on a multiple of 64, end at 192; the
    // table is expected to be 256 bytes long.
    ASSERT_EQ(table.tableBufferData.size(), 256u);
    const auto handleAt = [&](size_t offset) { return table.tableBufferData[offset]; };
    EXPECT_EQ(handleAt(0), 100 + start.programIndex);
    EXPECT_EQ(handleAt(64), 100 + hits[0].programIndex);
    EXPECT_EQ(handleAt(128), 100 + hits[1].programIndex);

    const auto buffer = device->createBuffer({.size = 512});
    // Skips the first hit record, so the hit region should start 64 bytes further on.
    table.groups.hitGroup.startIndex = 1;
    const RenderWorkerExecution execution(worker.get());
    worker->commandList->traceRays(8, 8, 1, {buffer.get(), 256}, table.groups);
    // The table lies 256 bytes into the buffer, so ray generation starts at 0x10000 + 0x100. The
    // hit region adds 64 for the ray generation record and 64 for the skipped one, giving 0x10180.
    // Miss and callable have no programs and so no address.
    const std::vector<VkDeviceAddress> addresses = {0x10100, 0, 0x10180, 0};
    for (size_t i = 0; i < 4; ++i) EXPECT_EQ(told.regions[i].deviceAddress, addresses[i]) << "region " << i;
    EXPECT_EQ(told.regions[0].size, 64u);
}
