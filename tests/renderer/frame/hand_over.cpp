/// The threads that draw and show frames, between a game without any rhythm and a GPU that does nothing.
#include "renderer/common/threads.hpp"
#include "renderer/frame/present_queue.hpp"
#include "renderer/frame/workload_queue.hpp"
#include "renderer/shaders/raster_shader_cache.hpp"
#include "tests/support/fake_gpu.hpp"

#include <gtest/gtest.h>

using namespace Ulvo;

namespace {

/// A window that is moved, resized and minimised all the time.
class RestlessWindow final : public RenderSwapChain {
public:
    bool present(uint32_t, RenderCommandSemaphore**, uint32_t) override {
        ++presented;
        return random() % 32 != 0;
    }
    void wait() override {}
    bool resize() override {
        width = random() % 16 ? 320 + random() % 4 : 0;
        return width > 0;
    }
    bool needsResize() const override { return width == 0; }
    void setVsyncEnabled(bool) override {}
    bool isVsyncEnabled() const override { return true; }
    uint32_t getWidth() const override { return width; }
    uint32_t getHeight() const override { return 240; }
    RenderTexture* getTexture(uint32_t) override { return &texture; }
    uint32_t getTextureCount() const override { return 2; }
    bool acquireTexture(RenderCommandSemaphore*, uint32_t* index) override {
        *index = 0;
        return random() % 32 != 0;
    }
    RenderWindow getWindow() const override { return nullptr; }
    bool isEmpty() const override { return width == 0; }
    uint32_t getRefreshRate() const override { return 0; }

    uint32_t presented = 0;

private:
    uint32_t width = 0;
    fake::Texture texture;
    std::minstd_rand random;
};

class Renderer {
public:
    Renderer() {
        fake::Interface interface;
        shaders.setupCommonShaders(interface, device);
        shaders.setupMultisamplingShaders(interface, device, {});
        rasterShaders.setup(interface, device, shaders, {});
        workloads.emplace(WorkloadQueueBindings{&drawing, &shaders, &rasterShaders, &textures, &shared});
        presents.emplace(PresentQueueBindings{.device = &device,
                                              .swapChain = &window,
                                              .worker = &showing,
                                              .shaders = &shaders,
                                              .textureCache = &textures,
                                              .sharedResources = &shared,
                                              .displayRate = [] { return 0; }});
    }
    ~Renderer() {
        workloads->stop();
        presents->stop();
        shared.stop();
        presents.reset();
        workloads.reset();
    }

    /// The game has cleared an image.
    void submitFrame() {
        WorkloadRecord& record = workloads->ring.current();
        WorkloadDrawData& data = record.drawData;
        data.begin(++workloadId);
        const uint32_t image = 0x100000 + workloadId % 2 * 0x40000;
        data.startFramebufferPair(image, FormatRGBA, Size16Bit, 320, 0);
        FramebufferPair& pair = data.currentFramebufferPair();
        pair.addProjection(0, ProjectionType::Rectangle);
        pair.drawnColorRect = {0, 0, 320 * 4, 240 * 4};
        pair.addDrawCall({.triangleCount = 2,
                          .rect = pair.drawnColorRect,
                          .scissor = pair.drawnColorRect,
                          .otherMode = uint64_t(CycleType::Fill) << 52});
        data.rdpParams.emplace_back();
        data.renderParams.emplace_back();
        data.snapshotCounts();
        data.submitUploads(&drawing, uploader);
        data.ensureOutputBuffers(&drawing);
        uploader.waitForIdle();
        uploader.submit(&drawing, {data.viewProjTransforms.uploadJob(RenderBufferFlags::STORAGE),
                                   data.worldTransforms.uploadJob(RenderBufferFlags::STORAGE)});
        uploader.waitForIdle();
        record.sourceRate = uint32_t(random() % 4 * 100);
        record.workloadId = workloadId;
        record.presentId = presentId;
        workloads->ring.advance();
    }

    /// The screen shows an image, which the processor may have painted on.
    void updateScreen() {
        PresentRecord& record = presents->ring.current();
        record.framebufferChanges.clear();
        const uint32_t image = 0x100000 + random() % 2 * 0x40000;
        if (random() % 4 == 0) {
            const std::lock_guard lock(presents->changesMutex);
            const uint64_t texture = presents->changeTextures.get(&painting, false, 320, 240, false).id;
            record.framebufferChanges.push_back(RamUploadOperation{image, texture});
        }
        record.vi = {.status = 2, .origin = image + 640, .width = 320, .hStart = 0x006C02EC, .vStart = 0x002501FF};
        record.vi.xScale = 0x200;
        record.vi.yScale = 0x400;
        record.workloadId = workloadId;
        record.presentId = ++presentId;
        presents->ring.advance();
    }

    void changeSettings() {
        const std::lock_guard lock(shared.configurationMutex);
        shared.userConfig.refreshRate = RefreshRateMode(random() % 3);
        shared.userConfig.refreshRateTarget = 1000;
        shared.newConfig = true;
        shared.discardRenderTargets = random() % 4 == 0;
    }

    void doSomething() {
        switch (random() % 16) {
        case 0: return changeSettings();
        case 1: return sleepMilliseconds(1);
        default: return random() % 2 ? submitFrame() : updateScreen();
        }
    }

    fake::Device device;
    ShaderLibrary shaders{false, false};
    RenderWorker drawing{&device, "Drawing", RenderCommandListType::DIRECT};
    RenderWorker painting{&device, "Painting", RenderCommandListType::DIRECT};
    RenderWorker showing{&device, "Showing", RenderCommandListType::DIRECT};
    TextureCache textures{&painting, &painting, &shaders};
    RasterShaderCache rasterShaders{1, 1};
    SharedResources shared;
    RestlessWindow window;
    BufferUploader uploader;
    std::optional<WorkloadQueue> workloads;
    std::optional<PresentQueue> presents;
    uint64_t workloadId = 0, presentId = 0;
    std::minstd_rand random;
};

} // namespace

TEST(HandOver, OfFramesWithoutAnyRhythm) {
    Renderer renderer;
    for (int i = 0; i < 10'000; ++i) renderer.doSomething();
    renderer.shared.drawnWorkloads.waitFor(renderer.workloadId);
    renderer.shared.shownPresents.waitFor(renderer.presentId);
    renderer.workloads->waitForIdle();
    renderer.presents->waitForIdle();
    EXPECT_GT(renderer.workloadId + renderer.presentId, 5'000u);
    EXPECT_GT(renderer.window.presented, 100u);

    // What the processor painted was used, whether it was shown or not.
    FramebufferTexturePool& pool = renderer.presents->changeTextures;
    for (uint64_t id = 0; FramebufferTexture* const texture = pool.find(id); ++id) EXPECT_FALSE(texture->inUse) << id;
}

TEST(HandOver, EndsAtAnyMoment) {
    for (unsigned seed = 1; seed <= 50; ++seed) {
        std::optional<Renderer> renderer(std::in_place);
        renderer->random.seed(seed);
        for (unsigned i = 0; i < seed; ++i) renderer->doSomething();
        const Timestamp start = now();
        renderer.reset();
        EXPECT_LT(elapsedSeconds(start), 2) << seed;
    }
}
