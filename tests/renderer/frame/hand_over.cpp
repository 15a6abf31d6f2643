/// The threads that draw and show frames, between a game without any rhythm and a GPU that does nothing.
#include "renderer/common/threads.hpp"
#include "renderer/gpu/offscreen_swap_chain.hpp"
#include "tests/renderer/frame/queues.hpp"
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

/// Draws, shows and changes settings as it comes.
class RestlessGame {
public:
    explicit RestlessGame(unsigned seed) : random(seed) {}

    void doSomething() {
        const uint32_t image = 0x100000 + uint32_t(random() % 2) * 0x40000;
        switch (random() % 16) {
        case 0: return changeSettings();
        case 1: return sleepMilliseconds(uint32_t(random() % 16));
        default:
            if (random() % 2) queues.draw(image, {{0}}, uint32_t(random() % 4 * 100));
            else queues.show(image, random() % 4 == 0);
        }
    }

    fake::Interface interface;
    fake::Device device;
    RestlessWindow window;
    Queues queues{interface, device, window};

private:
    void changeSettings() {
        SharedResources& shared = queues.shared;
        const std::lock_guard lock(shared.configurationMutex);
        shared.userConfig.refreshRate = RefreshRateMode(random() % 3);
        shared.userConfig.refreshRateTarget = 1000;
        shared.newConfig = true;
        shared.discardRenderTargets = random() % 4 == 0;
    }

    std::minstd_rand random;
};

} // namespace

TEST(HandOver, OfFramesWithoutAnyRhythm) {
    RestlessGame game(1);
    for (int i = 0; i < 6'000; ++i) game.doSomething();
    game.queues.wait();
    EXPECT_GT(game.queues.workloadId + game.queues.presentId, 5'000u);
    EXPECT_GT(game.window.presented, 100u);

    // What the processor painted was used, whether it was shown or not.
    FramebufferTexturePool& pool = game.queues.presents->changeTextures;
    for (uint64_t id = 0; FramebufferTexture* const texture = pool.find(id); ++id) EXPECT_FALSE(texture->inUse) << id;
}

/// Takes longer to draw a frame than the game to think of the next one.
struct SlowQueue final : RenderCommandQueue {
    std::unique_ptr<RenderCommandList> createCommandList(RenderCommandListType) override { return nullptr; }
    std::unique_ptr<RenderSwapChain> createSwapChain(RenderWindow, uint32_t, RenderFormat) override { return nullptr; }
    void executeCommandLists(const RenderCommandList**, uint32_t, RenderCommandSemaphore**, uint32_t,
                             RenderCommandSemaphore**, uint32_t, RenderCommandFence*) override {}
    void waitForCommandFence(RenderCommandFence*) override { sleepMilliseconds(10); }
};

TEST(HandOver, ShowsEveryFrameOfASlowGpu) {
    fake::Interface interface;
    fake::Device device;
    OffscreenSwapChain window(&device, 320, 240, 2, RenderFormat::B8G8R8A8_UNORM);
    Queues queues(interface, device, window);
    queues.drawing.commandQueue = std::make_unique<SlowQueue>();
    uint32_t shown = 0;
    queues.pictureDrawn = [&] { ++shown; };
    for (int i = 0; i < 20; ++i) {
        queues.draw(0x100000, {{0}});
        queues.show(0x100000);
    }
    queues.wait();
    EXPECT_EQ(shown, 20u);
}

TEST(HandOver, EndsAtAnyMoment) {
    for (unsigned round = 1; round <= 50; ++round) {
        std::optional<RestlessGame> game(round);
        for (unsigned i = 0; i < round; ++i) game->doSomething();
        const Timestamp start = now();
        game.reset();
        EXPECT_LT(elapsedSeconds(start), 2) << round;
    }
}
