/// A GPU for tests. The validation layer watches, and a test fails with whatever it finds.
#pragma once

#include "renderer/gpu/offscreen_swap_chain.hpp"
#include "tests/support/d3d12/layer.hpp"
#include "tests/support/vulkan_drivers.hpp"

#include <gtest/gtest.h>

#include <cstring>
#include <malloc.h>

/// The device is made by the first test of the process that asks for it, through Direct3D 12 where
/// KESTRUN_TEST_GPU=d3d12 says so. A worker stands ready for work and for read-back.
class GpuTest : public testing::Test {
protected:
    static bool isOnD3D12() { return testGpu() == "d3d12"; }

    void SetUp() override {
        ASSERT_NO_FATAL_FAILURE(openDevice());
        worker = std::make_unique<Ulvo::RenderWorker>(device.get(), "Test", Ulvo::RenderCommandListType::DIRECT);
    }

    /// All that there is of a GPU whose card is missing.
    static void openDevice() {
        if (device) return;
        prepareVulkan();
        interface = isOnD3D12() ? layer::createInterface() : Ulvo::CreateVulkanInterface();
        ASSERT_TRUE(interface) << "this machine has no Vulkan";
        device = interface->createDevice();
        ASSERT_TRUE(device);
        keepVulkanDriversLoaded();
    }

    /// What was never destroyed is told here as well.
    static void TearDownTestSuite() {
        device.reset();
        interface.reset();
        EXPECT_EQ(layer::countObjects(), 0u) << "objects of Direct3D 12";
    }

    std::unique_ptr<Ulvo::RenderTexture> makeTarget(uint32_t width, uint32_t height, Ulvo::RenderFormat format) {
        return device->createTexture(
            {.width = width, .height = height, .format = format, .flags = Ulvo::RenderTextureFlags::RENDER_TARGET});
    }

    /// What the GPU left in a buffer, as elements of type T.
    template <class T> std::vector<T> readBuffer(Ulvo::RenderBuffer* buffer, uint64_t count) {
        const auto result =
            device->createBuffer({.size = count * sizeof(T), .heapType = Ulvo::RenderHeapType::READBACK});
        {
            using namespace Ulvo;
            const RenderWorkerExecution execution(worker.get());
            RenderCommandList& commands = *worker->commandList;
            commands.barriers(RenderBarrierStages::COPY, RenderBufferBarrier{buffer, RenderBufferAccess::READ});
            commands.copyBufferRegion({result.get()}, {buffer}, count * sizeof(T));
            commands.barriers(RenderBarrierStages::COPY, RenderBufferBarrier{result.get(), RenderBufferAccess::READ});
        }
        std::vector<T> elements(count);
        std::memcpy(elements.data(), result->map(), count * sizeof(T));
        result->unmap();
        return elements;
    }

    /// Bytes of this process's heap that are in use.
    static size_t getUsedMemory() {
        const auto info = mallinfo2();
        return info.uordblks + info.hblkhd;
    }

    static inline std::unique_ptr<Ulvo::RenderInterface> interface;
    static inline std::unique_ptr<Ulvo::RenderDevice> device;
    std::unique_ptr<Ulvo::RenderWorker> worker;
};
