/// A GPU that takes everything and draws nothing, for what goes on around it.
#pragma once

#include "renderer/gpu/render_interface.hpp"

#include <chrono>
#include <random>
#include <thread>

namespace fake {

using namespace Ulvo;

// Stands in for a whole GPU behind the renderer's interfaces, so that code around it runs without
// a card. Control starts at Interface, whose Device hands out a fresh object for each request;
// lists come from the CommandQueue that the device made. Buffers are the one place where data
// lives: what is written through a mapped pointer stays there, while recorded commands are dropped
// and change nothing. Waiting for a fence is the one call that may take time. No order of calls is
// checked, and the objects keep no pointers to each other.
struct Buffer final : RenderBuffer {
    // The vector fills itself with zeros, so a buffer that nobody has written reads as zeros. A
    // size of 256 gives 256 bytes, whatever heap or flags the description asked for.
    explicit Buffer(uint64_t size) : bytes(size) {}
    // The range is ignored and the pointer is to the first byte of the buffer, not of the range.
    // It stays good until the buffer is destroyed, since the vector is not resized here, and
    // mapping twice gives the same address.
    void* map(uint32_t, const RenderRange*) override { return bytes.data(); }
    void unmap(uint32_t, const RenderRange*) override {}
    // The view knows neither the buffer nor the format, so it may outlive the buffer.
    std::unique_ptr<RenderBufferFormattedView> createBufferFormattedView(RenderFormat) override {
        return std::make_unique<RenderBufferFormattedView>();
    }
    void setName(const std::string&) override {}

    // Public, so that a test which knows the concrete type can look at the contents without
    // mapping.
    std::vector<uint8_t> bytes;
};

// Has no pixels: size, format and flags of the description are dropped by whoever creates it, so
// even a huge texture costs only this small object.
struct Texture final : RenderTexture {
    bool isValid() const override { return true; }
    std::unique_ptr<RenderTextureView> createTextureView(const RenderTextureViewDesc&) override {
        return std::make_unique<RenderTextureView>();
    }
    void setName(const std::string&) override {}
};

// Sets aside no memory of its own and counts nothing, so it never runs full. What it creates owns
// its storage and stays usable after the pool is gone.
struct Pool final : RenderPool {
    std::unique_ptr<RenderBuffer> createBuffer(const RenderBufferDesc& desc) override {
        return std::make_unique<Buffer>(desc.size);
    }
    std::unique_ptr<RenderTexture> createTexture(const RenderTextureDesc&) override {
        return std::make_unique<Texture>();
    }
};

// Valid from the start, as no shader is compiled or looked at. Any program name, known or not,
// gets the same value-initialised program.
struct Pipeline final : RenderPipeline {
    bool isValid() const override { return true; }
    RenderPipelineProgram getProgram(const std::string&) const override { return {}; }
};

// Tells 0 by 0 whatever was attached to it, so a viewport or scissor that a caller derives from
// these sizes is empty, and a caller must not divide by them.
struct Framebuffer final : RenderFramebuffer {
    uint32_t getWidth() const override { return 0; }
    uint32_t getHeight() const override { return 0; }
};

// Bindings are forgotten at once. Since no pointer is kept, a resource may be destroyed while it
// is still bound here.
struct DescriptorSet final : RenderDescriptorSet {
    void setBuffer(uint32_t, const RenderBuffer*, uint64_t, const RenderBufferStructuredView*,
                   const RenderBufferFormattedView*) override {}
    void setTexture(uint32_t, const RenderTexture*, RenderTextureLayout, const RenderTextureView*) override {}
    void setSampler(uint32_t, const RenderSampler*) override {}
    void setAccelerationStructure(uint32_t, const RenderAccelerationStructure*) override {}
};

// Keeps no state between calls, so begin, end, barriers and draws are accepted in any order and
// number. Copies move no bytes either: a read-back buffer that was the target of copyBufferRegion
// still holds what it held before, which is zeros if nobody mapped and wrote it.
struct CommandList final : RenderCommandList {
    void begin() override {}
    void end() override {}
    void barriers(RenderBarrierStages, const RenderBufferBarrier*, uint32_t, const RenderTextureBarrier*,
                  uint32_t) override {}
    void dispatch(uint32_t, uint32_t, uint32_t) override {}
    void traceRays(uint32_t, uint32_t, uint32_t, RenderBufferReference, const RenderShaderBindingGroupsInfo&) override {
    }
    void drawInstanced(uint32_t, uint32_t, uint32_t, uint32_t) override {}
    void drawIndexedInstanced(uint32_t, uint32_t, uint32_t, int32_t, uint32_t) override {}
    void setPipeline(const RenderPipeline*) override {}
    void setComputePipelineLayout(const RenderPipelineLayout*) override {}
    void setComputePushConstants(uint32_t, const void*) override {}
    void setComputeDescriptorSet(RenderDescriptorSet*, uint32_t) override {}
    void setGraphicsPipelineLayout(const RenderPipelineLayout*) override {}
    void setGraphicsPushConstants(uint32_t, const void*) override {}
    void setGraphicsDescriptorSet(RenderDescriptorSet*, uint32_t) override {}
    void setRaytracingPipelineLayout(const RenderPipelineLayout*) override {}
    void setRaytracingPushConstants(uint32_t, const void*) override {}
    void setRaytracingDescriptorSet(RenderDescriptorSet*, uint32_t) override {}
    void setIndexBuffer(const RenderIndexBufferView*) override {}
    void setVertexBuffers(uint32_t, const RenderVertexBufferView*, uint32_t, const RenderInputSlot*) override {}
    void setViewports(const RenderViewport*, uint32_t) override {}
    void setScissors(const RenderRect*, uint32_t) override {}
    void setFramebuffer(const RenderFramebuffer*) override {}
    void clearColor(uint32_t, RenderColor, const RenderRect*, uint32_t) override {}
    void clearDepth(bool, float, const RenderRect*, uint32_t) override {}
    void copyBufferRegion(RenderBufferReference, RenderBufferReference, uint64_t) override {}
    void copyTextureRegion(const RenderTextureCopyLocation&, const RenderTextureCopyLocation&, uint32_t, uint32_t,
                           uint32_t, const RenderBox*) override {}
    void copyBuffer(const RenderBuffer*, const RenderBuffer*) override {}
    void copyTexture(const RenderTexture*, const RenderTexture*) override {}
    void resolveTexture(const RenderTexture*, const RenderTexture*) override {}
    void resolveTextureRegion(const RenderTexture*, uint32_t, uint32_t, const RenderTexture*,
                              const RenderRect*) override {}
    void buildBottomLevelAS(const RenderAccelerationStructure*, RenderBufferReference,
                            const RenderBottomLevelASBuildInfo&) override {}
    void buildTopLevelAS(const RenderAccelerationStructure*, RenderBufferReference, RenderBufferReference,
                         const RenderTopLevelASBuildInfo&) override {}
};

/// Its work takes between no time at all and half a millisecond.
struct CommandQueue final : RenderCommandQueue {
    std::unique_ptr<RenderCommandList> createCommandList(RenderCommandListType) override {
        return std::make_unique<CommandList>();
    }
    // There is no picture to present, so the caller gets null and has to do without a swap chain.
    std::unique_ptr<RenderSwapChain> createSwapChain(RenderWindow, uint32_t, RenderFormat) override { return nullptr; }
    // Returns at once and touches neither the fence nor the semaphores. A later wait still ends,
    // because it doesn't look at the fence.
    void executeCommandLists(const RenderCommandList**, uint32_t, RenderCommandSemaphore**, uint32_t,
                             RenderCommandSemaphore**, uint32_t, RenderCommandFence*) override {}
    // The fence is not read, so even null will do. The draw lies between 0 and 511: up to 256
    // returns immediately, and anything above sleeps at least that many microseconds. About half
    // of the waits thus take no time, which varies how threads around the queue interleave.
    void waitForCommandFence(RenderCommandFence*) override {
        if (const auto time = random() % 512; time > 256) std::this_thread::sleep_for(std::chrono::microseconds(time));
    }

    // Starts from the default seed, so each queue goes through the same row of numbers: the first
    // is 48271, which leaves 143 and doesn't sleep, the second 182605794, which leaves 482 and
    // does. Each wait changes it without a lock, so one queue must be waited on by one thread at a
    // time.
    std::minstd_rand random;
};

// Every create call succeeds and gives a new object that the caller owns. Only the size of a
// buffer is taken from the descriptions; the rest is ignored, so a wrong description goes
// unnoticed here. The objects don't refer back to the device.
struct Device final : RenderDevice {
    std::unique_ptr<RenderDescriptorSet> createDescriptorSet(const RenderDescriptorSetDesc&) override {
        return std::make_unique<DescriptorSet>();
    }
    std::unique_ptr<RenderShader> createShader(const void*, uint64_t, const char*, RenderShaderFormat) override {
        return std::make_unique<RenderShader>();
    }
    std::unique_ptr<RenderSampler> createSampler(const RenderSamplerDesc&) override {
        return std::make_unique<RenderSampler>();
    }
    std::unique_ptr<RenderPipeline> createComputePipeline(const RenderComputePipelineDesc&) override {
        return std::make_unique<Pipeline>();
    }
    std::unique_ptr<RenderPipeline> createGraphicsPipeline(const RenderGraphicsPipelineDesc&) override {
        return std::make_unique<Pipeline>();
    }
    std::unique_ptr<RenderPipeline> createRaytracingPipeline(const RenderRaytracingPipelineDesc&,
                                                             const RenderPipeline*) override {
        return std::make_unique<Pipeline>();
    }
    std::unique_ptr<RenderCommandQueue> createCommandQueue(RenderCommandListType) override {
        return std::make_unique<CommandQueue>();
    }
    std::unique_ptr<RenderBuffer> createBuffer(const RenderBufferDesc& desc) override {
        return std::make_unique<Buffer>(desc.size);
    }
    std::unique_ptr<RenderTexture> createTexture(const RenderTextureDesc&) override {
        return std::make_unique<Texture>();
    }
    std::unique_ptr<RenderAccelerationStructure>
    createAccelerationStructure(const RenderAccelerationStructureDesc&) override {
        return std::make_unique<RenderAccelerationStructure>();
    }
    std::unique_ptr<RenderPool> createPool(const RenderPoolDesc&) override { return std::make_unique<Pool>(); }
    std::unique_ptr<RenderPipelineLayout> createPipelineLayout(const RenderPipelineLayoutDesc&) override {
        return std::make_unique<RenderPipelineLayout>();
    }
    std::unique_ptr<RenderCommandFence> createCommandFence() override { return std::make_unique<RenderCommandFence>(); }
    std::unique_ptr<RenderCommandSemaphore> createCommandSemaphore() override {
        return std::make_unique<RenderCommandSemaphore>();
    }
    std::unique_ptr<RenderFramebuffer> createFramebuffer(const RenderFramebufferDesc&) override {
        return std::make_unique<Framebuffer>();
    }
    // This and the next two leave the caller's structure as it was, so sizes read from it
    // afterwards are those that it was made with.
    void setBottomLevelASBuildInfo(RenderBottomLevelASBuildInfo&, const RenderBottomLevelASMesh*, uint32_t, bool,
                                   bool) override {}
    void setTopLevelASBuildInfo(RenderTopLevelASBuildInfo&, const RenderTopLevelASInstance*, uint32_t, bool,
                                bool) override {}
    void setShaderBindingTableInfo(RenderShaderBindingTableInfo&, const RenderShaderBindingGroups&,
                                   const RenderPipeline*, RenderDescriptorSet**, uint32_t) override {}
    const RenderDeviceCapabilities& getCapabilities() const override { return capabilities; }
    const RenderDeviceDescription& getDescription() const override { return description; }
    // The same answer for each format, so the choice of a format never changes the sample counts
    // on offer.
    RenderSampleCounts getSampleCountsSupported(RenderFormat) const override { return RenderSampleCounts(1); }
    bool reservedQueryA() const override { return false; }
    bool reservedQueryB() const override { return false; }
    // Never lost, so whatever a caller does to recover a device is not reached with this one.
    bool isLost() const override { return false; }

    // Handed out by reference, so a change made here is seen by those who hold that reference, and
    // the reference is good only while the device lives.
    RenderDeviceCapabilities capabilities;
    RenderDeviceDescription description;
};

// The way in for code that expects a real backend. Each call makes a device of its own that shares
// nothing with earlier ones and may outlive this object.
struct Interface final : RenderInterface {
    std::unique_ptr<RenderDevice> createDevice() override { return std::make_unique<Device>(); }
    const RenderInterfaceCapabilities& getCapabilities() const override { return capabilities; }

    RenderInterfaceCapabilities capabilities;
};

} // namespace fake
