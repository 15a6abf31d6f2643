/// Runs the library's compute shaders on buffers and textures made for a test.
#pragma once

#include "tests/renderer/gpu/resources.hpp"

#include "renderer/shaders/descriptor_sets.hpp"
#include "renderer/shaders/shader_constants.hpp"
#include "renderer/shaders/shader_library.hpp"

// A test binds inputs and results to its descriptor sets, calls run() and can then look at the
// results. The sets are given bare pointers, so the buffers and views are kept in members until
// the test ends.
class ComputeTest : public ResourceTest {
protected:
    void SetUp() override {
        ResourceTest::SetUp();
        // The library outlives a test, so the later tests of a suite find it made. The base has to
        // be set up before, as interface and device are used here.
        if (library) return;
        library = std::make_unique<Ulvo::ShaderLibrary>(false, false);
        library->setupCommonShaders(*interface, *device);
        library->setupMultisamplingShaders(*interface, *device, {});
    }

    static void TearDownTestSuite() {
        // The pipelines were made with the device, so they go before the base tears down. This
        // function hides the base's of the same name, which therefore has to be called by hand.
        library.reset();
        GpuTest::TearDownTestSuite();
    }

    /// Binds a buffer's elements for a shader. The buffer lives as long as the test.
    template <class T>
    void bindFormatted(Ulvo::ShaderDescriptorSet& set, uint32_t index, Ulvo::RenderFormat format,
                       const std::vector<T>& elements) {
        using namespace Ulvo;
        // The bare pointer stays good when the vector grows, since that moves the owners and not
        // the buffers.
        RenderBuffer* buffer = buffers.emplace_back(makeBuffer(elements, RenderBufferFlags::FORMATTED)).get();
        views.push_back(buffer->createBufferFormattedView(format));
        set.descriptorSet->setBuffer(index, buffer, 0, nullptr, views.back().get());
    }

    template <class T>
    void bindStructured(Ulvo::ShaderDescriptorSet& set, uint32_t index, const std::vector<T>& elements) {
        using namespace Ulvo;
        // The stride is the size of T, so T has to be laid out as the shader's element is, padding
        // included.
        const RenderBufferStructuredView view{.structureByteStride = sizeof(T)};
        RenderBuffer* buffer = buffers.emplace_back(makeBuffer(elements, RenderBufferFlags::STORAGE)).get();
        set.descriptorSet->setBuffer(index, buffer, 0, &view);
    }

    /// A buffer that the shader writes, with these elements in it before.
    template <class T>
    Ulvo::RenderBuffer* makeResult(const std::vector<T>& elements,
                                   Ulvo::RenderBufferFlags flags = Ulvo::RenderBufferFlags::NONE) {
        using namespace Ulvo;
        const uint64_t size = elements.size() * sizeof(T);
        // Declared before the execution and therefore destroyed after it, so the source is still
        // there when the execution ends.
        const auto source = makeBuffer(elements, RenderBufferFlags::NONE);
        auto buffer = device->createBuffer(
            {.size = size, .flags = RenderBufferFlags::STORAGE | RenderBufferFlags::UNORDERED_ACCESS | flags});
        const RenderWorkerExecution execution(worker.get());
        // The buffer is made ready for the copy first and for the shader afterwards; the second
        // barrier lets the dispatch see the copied elements.
        worker->commandList->barriers(RenderBarrierStages::COPY, {buffer.get(), RenderBufferAccess::WRITE});
        worker->commandList->copyBufferRegion({buffer.get()}, {source.get()}, size);
        worker->commandList->barriers(RenderBarrierStages::COMPUTE,
                                      {buffer.get(), RenderBufferAccess::READ | RenderBufferAccess::WRITE});
        return buffers.emplace_back(std::move(buffer)).get();
    }

    template <class T>
    Ulvo::RenderBuffer* bindResult(Ulvo::ShaderDescriptorSet& set, uint32_t index, const std::vector<T>& elements) {
        const Ulvo::RenderBufferStructuredView view{.structureByteStride = sizeof(T)};
        Ulvo::RenderBuffer* buffer = makeResult(elements);
        set.descriptorSet->setBuffer(index, buffer, 0, &view);
        return buffer;
    }

    Ulvo::RenderBuffer* bindFormattedResult(Ulvo::ShaderDescriptorSet& set, uint32_t index, Ulvo::RenderFormat format,
                                            uint32_t bytes) {
        // A vector of this length starts as zeros, so what the shader leaves alone reads as zero.
        Ulvo::RenderBuffer* buffer = makeResult(std::vector<uint8_t>(bytes), Ulvo::RenderBufferFlags::FORMATTED);
        views.push_back(buffer->createBufferFormattedView(format));
        set.descriptorSet->setBuffer(index, buffer, 0, nullptr, views.back().get());
        return buffer;
    }

    std::unique_ptr<Ulvo::RenderTexture> bindImage(Ulvo::ShaderDescriptorSet& set, uint32_t index,
                                                   Ulvo::RenderFormat format, uint32_t width, uint32_t height) {
        using namespace Ulvo;
        auto texture =
            device->createTexture({.width = width,
                                   .height = height,
                                   .format = format,
                                   .flags = RenderTextureFlags::STORAGE | RenderTextureFlags::UNORDERED_ACCESS});
        {
            // The block ends the execution before the texture is handed out. The layout has to be
            // the one that the descriptor names below.
            const RenderWorkerExecution execution(worker.get());
            worker->commandList->barriers(RenderBarrierStages::COMPUTE, {texture.get(), RenderTextureLayout::GENERAL});
        }
        set.descriptorSet->setTexture(index, texture.get(), RenderTextureLayout::GENERAL);
        // Unlike the buffers the texture belongs to the caller, who has to keep it until run() is
        // done.
        return texture;
    }

    void run(const Ulvo::ShaderRecord& record, std::initializer_list<const Ulvo::ShaderDescriptorSet*> sets,
             const void* constants, uint32_t groupsX, uint32_t groupsY = 1) {
        const Ulvo::RenderWorkerExecution execution(worker.get());
        Ulvo::RenderCommandList& commands = *worker->commandList;
        commands.setPipeline(record.pipeline.get());
        commands.setComputePipelineLayout(record.pipelineLayout.get());
        if (constants) commands.setComputePushConstants(0, constants);
        uint32_t index = 0;
        // The place in the list is the number of the set, so the first one becomes set 0.
        for (const Ulvo::ShaderDescriptorSet* set : sets)
            commands.setComputeDescriptorSet(set->descriptorSet.get(), index++);
        commands.dispatch(groupsX, groupsY, 1);
    }

    static inline std::unique_ptr<Ulvo::ShaderLibrary> library;

private:
    // Declared before the views, so that at the end of a test the views go before the buffers they
    // look into.
    std::vector<std::unique_ptr<Ulvo::RenderBuffer>> buffers;
    std::vector<std::unique_ptr<Ulvo::RenderBufferFormattedView>> views;
};
