/*
 * Tests the device as a whole: what it reports about itself, the sample locations it hands to
 * Vulkan, and whether memory comes back once objects are destroyed. The fixtures use the device of
 * GpuTest and cast it to VulkanDevice to reach its properties and allocator, so those tests need
 * the Vulkan backend. The leak test makes and drops a full set of objects over a thousand times
 * and compares memory before and after.
 */
#include "renderer/gpu/vulkan/vulkan_device.hpp"

#include "tests/renderer/gpu/colour_pipeline.hpp"

using namespace Ulvo;

class Device : public GpuTest {
protected:
    /// One of every kind of object. A pool that stays spares the thread checker large blocks that come and go.
    void makeEverything(RenderPool& pool) const {
        using enum RenderFormat;
        const RenderTextureDesc targetDesc{
            .width = 64, .height = 64, .format = R8G8B8A8_UNORM, .flags = RenderTextureFlags::RENDER_TARGET};
        const auto unusedPool = device->createPool({});
        const auto pooledBuffer = pool.createBuffer({.size = 1000, .flags = RenderBufferFlags::VERTEX});
        const auto pooledTexture = pool.createTexture(targetDesc);
        const auto upload = device->createBuffer({.size = 1000, .heapType = RenderHeapType::UPLOAD});
        const auto committed =
            device->createBuffer({.size = 1000, .flags = RenderBufferFlags::FORMATTED, .committed = true});
        const auto formattedView = committed->createBufferFormattedView(R32_UINT);
        const auto target = device->createTexture(targetDesc);
        const auto textureView = target->createTextureView({.format = R8G8B8A8_UNORM});
        const auto depth = device->createTexture(
            {.width = 64, .height = 64, .format = D32_FLOAT, .flags = RenderTextureFlags::DEPTH_TARGET});
        RenderTexture* const color = target.get();
        const auto framebuffer = device->createFramebuffer(
            {.colorAttachments = &color, .colorAttachmentsCount = 1, .depthAttachment = depth.get()});

        const auto sampler = device->createSampler({});
        const RenderDescriptorRange ranges[] = {{.type = RenderDescriptorRangeType::TEXTURE, .binding = 0},
                                                {.type = RenderDescriptorRangeType::SAMPLER, .binding = 1}};
        // One description serves both the layout and the set, as a set can be bound only with a
        // layout that matches it.
        const RenderDescriptorSetDesc setDesc{ranges, 2};
        const RenderPushConstantRange constants{
            .size = 32, .stageFlags = RenderShaderStageFlags::VERTEX | RenderShaderStageFlags::PIXEL};
        const auto layout = device->createPipelineLayout({&constants, 1, &setDesc, 1});
        const auto set = device->createDescriptorSet(setDesc);
        set->setTexture(0, target.get(), RenderTextureLayout::SHADER_READ, textureView.get());
        set->setSampler(1, sampler.get());

        const auto pipeline = makeColorPipeline(device.get(), layout.get(), D32_FLOAT);
        const auto semaphore = device->createCommandSemaphore();
        RenderWorker copier(device.get(), "Copier", RenderCommandListType::COPY);
        // Nothing is recorded here. Locals go in reverse order, so this goes before its worker,
        // and the views, the set and the framebuffer go before the textures they refer to.
        const RenderWorkerExecution execution(&copier);
    }

    static VulkanAllocator::Usage gpuMemory() { return static_cast<VulkanDevice&>(*device).allocator->getUsage(); }
};

TEST_F(Device, TellsWhatItIs) {
    EXPECT_EQ(interface->getCapabilities().shaderFormat, RenderShaderFormat::SPIRV);
    EXPECT_NE(device->getDescription().name, "Unknown");
    EXPECT_GT(device->getDescription().dedicatedVideoMemory, 0u);
    // 4096 is the least that Vulkan asks of a device for two-dimensional images.
    EXPECT_GE(device->getCapabilities().maxTextureSize, 4096u);
    EXPECT_TRUE(hasAny(device->getSampleCountsSupported(RenderFormat::D32_FLOAT), RenderSampleCounts::COUNT_1));
    EXPECT_TRUE(hasAny(device->getSampleCountsSupported(RenderFormat::R8G8B8A8_UNORM), RenderSampleCounts::COUNT_1));
}

class Driver : public GpuTest {
protected:
    void SetUp() override { openDevice(); }
};

/// Also AMD's, without a card: scripts/like_a_card --vega.
TEST_F(Driver, TellsLimitsOfWhatItCan) {
    const auto& vulkan = static_cast<VulkanDevice&>(*device);
    const RenderDeviceCapabilities& can = device->getCapabilities();
    // Both sides come from the same device, so the test holds on drivers with the feature and on
    // those without.
    EXPECT_EQ(vulkan.sampleLocationsProperties.sampleLocationCoordinateRange[1] > 0.5f, can.sampleLocations);
    EXPECT_EQ(vulkan.raytracingProperties.shaderGroupBaseAlignment > 0, can.raytracing);
}

/// Drivers that draw on the processor have fixed places for samples, so this looks at what Vulkan is told.
TEST_F(Device, TellsWhereSamplesAreBeforeItDraws) {
    // Raised before anything is made, so that the device takes the driver for one that can place
    // samples up to 15/16 of a pixel.
    static_cast<VulkanDevice&>(*device).sampleLocationsProperties.sampleLocationCoordinateRange[1] = 0.9375f;
    RenderMultisampling multisampling{.sampleCount = 4, .sampleLocationsEnabled = true};
    // In sixteenths of a pixel from its centre: -8 becomes -8 / 16 + 0.5 = 0 and 7 becomes 0.9375,
    // the two ends of the range.
    multisampling.sampleLocations[3] = {-8, 7};
    const auto target = device->createTexture({.width = 8,
                                               .height = 8,
                                               .multisampling = multisampling,
                                               .format = RenderFormat::R8G8B8A8_UNORM,
                                               .flags = RenderTextureFlags::RENDER_TARGET});
    RenderTexture* const color = target.get();
    const auto framebuffer = device->createFramebuffer({.colorAttachments = &color, .colorAttachmentsCount = 1});

    static std::vector<VkSampleLocationEXT> told;
    static PFN_vkCmdBeginRenderPass begin;
    // Kept in a static variable, as the lambda below can capture nothing.
    begin = vkCmdBeginRenderPass;
    vkCmdBeginRenderPass = [](VkCommandBuffer list, const VkRenderPassBeginInfo* info, VkSubpassContents contents) {
        VkRenderPassBeginInfo plain = *info;
        // The real driver may not know sample locations, so it gets the pass without the extension
        // structure.
        plain.pNext = nullptr;
        begin(list, &plain, contents);
        const auto* const locations = static_cast<const VkRenderPassSampleLocationsBeginInfoEXT*>(info->pNext);
        if (!locations) return;
        const VkSampleLocationsInfoEXT& first = locations->pPostSubpassSampleLocations->sampleLocationsInfo;
        told.assign(first.pSampleLocations, first.pSampleLocations + first.sampleLocationsCount);
    };
    {
        const RenderWorkerExecution execution(worker.get());
        worker->commandList->barriers(RenderBarrierStages::GRAPHICS, {color, RenderTextureLayout::COLOR_WRITE});
        worker->commandList->setFramebuffer(framebuffer.get());
        // A clear is all that is recorded, yet the locations must have been told by then.
        worker->commandList->clearColor();
    }
    // The pointer is global, so later calls in this process would otherwise still go through the
    // lambda.
    vkCmdBeginRenderPass = begin;
    ASSERT_EQ(told.size(), 4u);
    EXPECT_EQ(told[3].x, 0.0f);
    EXPECT_EQ(told[3].y, 0.9375f);
}

/// The validation layer remembers much of what is gone.
class UnwatchedDevice : public Device {
protected:
    // Done in the constructor because googletest runs it before SetUp.
    UnwatchedDevice() { setenv("KESTRUN_GPU_VALIDATION", "0", true); }
    ~UnwatchedDevice() override { unsetenv("KESTRUN_GPU_VALIDATION"); }
};

TEST_F(UnwatchedDevice, KeepsNothingOfWhatIsDestroyed) {
    const auto pool = device->createPool({.minBlockCount = 1});
    // Warms up, so that what is made once and then kept is already in the figures taken before the
    // rounds.
    for (int i = 0; i < 50; ++i) makeEverything(*pool);
    const VulkanAllocator::Usage gpuBefore = gpuMemory();
    // On a busy machine the driver's threads may take some memory for good, but not every time.
    bool grows = true;
    // One round without growth is enough and ends the loop; a true leak would show in all four.
    for (int round = 0; grows && round < 4; ++round) {
        const size_t before = getUsedMemory();
        for (int i = 0; i < 1000; ++i) makeEverything(*pool);
        // 200 KiB over 1000 calls is about 205 bytes a call, so losing 256 bytes in each call
        // would count as growth every time.
        grows = getUsedMemory() >= before + (200 << 10);
    }
    EXPECT_FALSE(grows);
    EXPECT_EQ(gpuMemory(), gpuBefore);
    // The pool still lives here, yet nothing made from it may count as allocated.
    EXPECT_EQ(gpuMemory().allocations, 0u);
}
