/*
 * Swaps single Vulkan functions for ones that fail and checks that the renderer carries on without
 * hanging or spoiling work that was not refused. A swap lasts as long as its Replaced object
 * lives, so scope decides which calls fail. Objects made during a failure are afterwards used like
 * any others, in descriptor sets, barriers, draws and copies, and the texels read back show
 * whether only the good work took effect.
 */
#include "tests/renderer/gpu/colour_pipeline.hpp"

using namespace Ulvo;

/// Takes the place of one of Vulkan's functions for a while.
template <class Function> class Replaced {
public:
    // Function is deduced from the first argument alone. type_identity_t keeps the second out of
    // deduction, which lets a lambda without captures convert to the function pointer.
    Replaced(Function& function, std::type_identity_t<Function> replacement)
        : function(function), original(std::exchange(function, replacement)) {}
    ~Replaced() { function = original; }

private:
    // Refers to the global pointer itself, so whoever calls through that pointer meets the
    // replacement.
    Function& function;
    const Function original;
};

class Failures : public ResourceTest {};

TEST_F(Failures, NobodyWaitsForWorkThatTheQueueRefused) {
    // Static, because a lambda that becomes a plain function pointer can capture nothing. The
    // count starts at zero, which lets submits through.
    static uint32_t refusals;
    static PFN_vkQueueSubmit submit;
    // Has to be saved before the swap below. Taken afterwards, it would hold the replacement,
    // which would then call itself without end.
    submit = vkQueueSubmit;
    const Replaced refuse(vkQueueSubmit, [](VkQueue queue, uint32_t count, const VkSubmitInfo* info, VkFence fence) {
        if (refusals == 0) return submit(queue, count, info, fence);
        --refusals;
        return VK_ERROR_OUT_OF_HOST_MEMORY;
    });

    const auto drawn = device->createCommandSemaphore();
    RenderCommandSemaphore* semaphore = drawn.get();
    const RenderCommandList* list = worker->commandList.get();
    // One refusal, then two, then none: the last round shows that the same list and fence still
    // work after failures. Setting the count afresh also drops any refusals left over from the
    // round before.
    for (const uint32_t times : {1, 2, 0}) {
        worker->commandList->begin();
        worker->commandList->end();
        refusals = times;
        worker->commandQueue->executeCommandLists(&list, 1, nullptr, 0, nullptr, 0, worker->commandFence.get());
        // Nothing is compared here. The test passes by getting back from this call, even when the
        // submit that was given the fence was refused.
        worker->wait();
    }

    // The refused submit is the one that was to signal the semaphore. The next one goes through
    // and is handed the same semaphore to wait for, so it must not be held up by a signal that
    // never came.
    refusals = 1;
    worker->commandQueue->executeCommandLists(&list, 1, nullptr, 0, &semaphore, 1);
    worker->commandQueue->executeCommandLists(nullptr, 0, &semaphore, 1, nullptr, 0, worker->commandFence.get());
    worker->wait();
}

TEST_F(Failures, ALostDeviceIsToldOnceAndHoldsNobodyUp) {
    // The execution object dies at the end of the lambda, so each call sends one round of empty
    // work through the queue.
    const auto work = [this] { const RenderWorkerExecution execution(worker.get()); };
    work();
    EXPECT_FALSE(device->isLost());
    const Replaced lost(vkQueueSubmit,
                        [](VkQueue, uint32_t, const VkSubmitInfo*, VkFence) { return VK_ERROR_DEVICE_LOST; });
    testing::internal::CaptureStderr();
    // Three failing rounds may print only one line. The captured text is compared as a whole, so a
    // second report would fail the test.
    for (int i = 0; i < 3; ++i) work();
    // VK_ERROR_DEVICE_LOST is -4, which as an unsigned 32-bit number is 0xFFFFFFFC.
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "vkQueueSubmit failed with error code 0xFFFFFFFC.\n");
    EXPECT_TRUE(device->isLost());
}

TEST_F(Failures, WhatGotNoMemoryIsLeftOut) {
    using enum RenderFormat;
    // Committed resources ask for memory of their own. One placed in a block allocated earlier
    // might never reach the replaced vkAllocateMemory.
    const RenderTextureDesc targetDesc{.width = 8,
                                       .height = 8,
                                       .format = R8G8B8A8_UNORM,
                                       .flags = RenderTextureFlags::RENDER_TARGET,
                                       .committed = true};
    const RenderBufferDesc indicesDesc{
        .size = 64, .heapType = RenderHeapType::UPLOAD, .flags = RenderBufferFlags::INDEX, .committed = true};
    const auto target = device->createTexture(targetDesc);
    const auto buffer = device->createBuffer({.size = 256});
    // Declared outside the block so that they outlive the shortage: everything below uses them
    // while vkAllocateMemory works again.
    std::unique_ptr<RenderTexture> noTexture;
    std::unique_ptr<RenderBuffer> noBuffer;
    {
        const Replaced exhausted(vkAllocateMemory,
                                 [](VkDevice, const VkMemoryAllocateInfo*, const VkAllocationCallbacks*,
                                    VkDeviceMemory*) { return VK_ERROR_OUT_OF_DEVICE_MEMORY; });
        noTexture = device->createTexture(targetDesc);
        noBuffer = device->createBuffer(indicesDesc);
    }
    EXPECT_TRUE(target->isValid());
    EXPECT_FALSE(noTexture->isValid());
    // Even without memory behind it, the buffer has to map to 64 bytes that can be written, or
    // this would crash.
    std::memset(noBuffer->map(), 1, 64);
    noBuffer->unmap();
    const auto noView = noTexture->createTextureView({.format = R8G8B8A8_UNORM});
    const auto noFormattedView = noBuffer->createBufferFormattedView(R32_UINT);

    const RenderDescriptorRange ranges[] = {{.type = RenderDescriptorRangeType::TEXTURE, .binding = 0},
                                            {.type = RenderDescriptorRangeType::FORMATTED_BUFFER, .binding = 1}};
    const auto set = device->createDescriptorSet({ranges, 2});
    set->setTexture(0, noTexture.get(), RenderTextureLayout::SHADER_READ, noView.get());
    set->setBuffer(1, noBuffer.get(), 0, nullptr, noFormattedView.get());

    const RenderPushConstantRange constants{
        .size = 32, .stageFlags = RenderShaderStageFlags::VERTEX | RenderShaderStageFlags::PIXEL};
    const auto layout = device->createPipelineLayout({&constants, 1});
    const auto pipeline = makeColorPipeline(device.get(), layout.get());
    // The framebuffer description points at the lambda's own parameter, so that pointer is good
    // only during the call.
    const auto framebufferOf = [](RenderTexture* color) {
        return device->createFramebuffer({.colorAttachments = &color, .colorAttachmentsCount = 1});
    };
    const auto framebuffer = framebufferOf(target.get()), noFramebuffer = framebufferOf(noTexture.get());
    {
        const RenderWorkerExecution execution(worker.get());
        RenderCommandList& commands = *worker->commandList;
        // Good and refused textures share one call: leaving out the second must not lose the
        // transition of the first, which the clear depends on.
        const RenderTextureBarrier drawn[] = {{target.get(), RenderTextureLayout::COLOR_WRITE},
                                              {noTexture.get(), RenderTextureLayout::COLOR_WRITE}};
        const RenderBufferBarrier read{noBuffer.get(), RenderBufferAccess::READ};
        commands.barriers(RenderBarrierStages::GRAPHICS, &read, 1, drawn, 2);
        const RenderIndexBufferView indices{.buffer = {noBuffer.get()}, .size = 64, .format = R32_UINT};
        // The refused framebuffer comes first, so the good one must still take effect after it.
        // There the clear has to work, while the indexed draw is left out because its index buffer
        // got no memory.
        for (const auto* each : {noFramebuffer.get(), framebuffer.get()}) {
            commands.setFramebuffer(each);
            commands.clearColor(0, {0, 1, 0, 1});
            commands.setPipeline(pipeline.get());
            commands.setIndexBuffer(&indices);
            commands.drawIndexedInstanced(3, 1, 0, 0, 0);
        }
        // Set again after the good framebuffer. If this were merely ignored, the draw below would
        // land in target.
        commands.setFramebuffer(noFramebuffer.get());
        commands.drawInstanced(3, 1, 0, 0);
        // Each of these four commands pairs a good resource with a refused one and has to be
        // dropped. The footprint covers 4 by 4 texels of 4 bytes, the 64 bytes asked for noBuffer.
        commands.copyBufferRegion({buffer.get()}, {noBuffer.get()}, 64);
        commands.copyTexture(target.get(), noTexture.get());
        commands.copyTextureRegion(
            RenderTextureCopyLocation::subresource(target.get()),
            RenderTextureCopyLocation::placedFootprint(noBuffer.get(), R8G8B8A8_UNORM, 4, 4, 1, 4));
        commands.resolveTexture(target.get(), noTexture.get());
    }
    // Clearing to {0, 1, 0, 1} gives the bytes 00 FF 00 FF, read as 0xFF00FF00 in each of the 8 *
    // 8 texels. Any draw or copy that got through could show up here.
    EXPECT_EQ(readTexels<uint32_t>(target.get(), R8G8B8A8_UNORM, 8, 8), std::vector<uint32_t>(64, 0xFF00FF00));
}

// A pipeline for drawing and one for computing are bound side by side.
TEST_F(Failures, PipelinesThatWereRefusedAreLeftOutAlone) {
    // The refusal below lasts only while makeColorPipeline runs, so a pipeline made later, at the
    // draw, would never meet it.
    if (isOnD3D12()) GTEST_SKIP() << "its layer makes pipelines when they are drawn with";
    static constexpr uint32_t storeShader[] = {
#include "shaders/test_store_comp.inc"
    };
    const RenderFormat format = RenderFormat::R8G8B8A8_UNORM;
    const RenderDescriptorRange range{.type = RenderDescriptorRangeType::READ_WRITE_TEXTURE};
    const RenderDescriptorSetDesc setDesc{&range, 1};
    const auto layout = device->createPipelineLayout({.descriptorSetDescs = &setDesc, .descriptorSetDescsCount = 1});
    const auto shader = makeShader(device.get(), storeShader);
    const auto computing =
        device->createComputePipeline({.pipelineLayout = layout.get(), .computeShader = shader.get()});
    const RenderPushConstantRange constants{
        .size = 32, .stageFlags = RenderShaderStageFlags::VERTEX | RenderShaderStageFlags::PIXEL};
    const auto drawingLayout = device->createPipelineLayout({&constants, 1});
    // Writes nothing to the pipeline handle, so the caller has to go by the result or by what the
    // handle held before.
    const auto refuse = [](VkDevice, VkPipelineCache, uint32_t, const VkGraphicsPipelineCreateInfo*,
                           const VkAllocationCallbacks*, VkPipeline*) { return VK_ERROR_OUT_OF_DEVICE_MEMORY; };
    std::unique_ptr<RenderPipeline> noDrawing;
    {
        const Replaced exhausted(vkCreateGraphicsPipelines, refuse);
        noDrawing = makeColorPipeline(device.get(), drawingLayout.get());
    }
    ASSERT_FALSE(noDrawing->isValid());

    const auto stored =
        device->createTexture({.width = 2,
                               .height = 1,
                               .format = format,
                               .flags = RenderTextureFlags::STORAGE | RenderTextureFlags::UNORDERED_ACCESS});
    const auto set = device->createDescriptorSet(setDesc);
    set->setTexture(0, stored.get(), RenderTextureLayout::GENERAL);
    const auto target = makeTarget(1, 1, format);
    RenderTexture* const color = target.get();
    const auto framebuffer = device->createFramebuffer({.colorAttachments = &color, .colorAttachmentsCount = 1});
    {
        const RenderWorkerExecution execution(worker.get());
        RenderCommandList& commands = *worker->commandList;
        commands.barriers(RenderBarrierStages::COMPUTE, {stored.get(), RenderTextureLayout::GENERAL});
        commands.barriers(RenderBarrierStages::GRAPHICS, {target.get(), RenderTextureLayout::COLOR_WRITE});
        commands.setFramebuffer(framebuffer.get());
        commands.clearColor(0, {0, 1, 0, 1});
        // The compute pipeline set in between must not hide that the last drawing pipeline was
        // refused: the draw has to be left out.
        commands.setPipeline(noDrawing.get());
        commands.setPipeline(computing.get());
        commands.drawInstanced(3, 1, 0, 0);
        // The other way round: a refused drawing pipeline must not unseat the compute pipeline,
        // which the dispatch still needs.
        commands.setPipeline(noDrawing.get());
        commands.setComputePipelineLayout(layout.get());
        commands.setComputeDescriptorSet(set.get(), 0);
        commands.dispatch(2, 1, 1);
    }
    // The target keeps its clear colour, as the draw was dropped, while both stored texels show
    // that the dispatch ran.
    EXPECT_EQ(readTexels<uint32_t>(target.get(), format, 1, 1), std::vector<uint32_t>{0xFF00FF00});
    EXPECT_EQ(readTexels<uint32_t>(stored.get(), format, 2, 1), (std::vector<uint32_t>{0xCC996633, 0xCC996633}));
}
