/// The threads that draw and show frames, between a game without any rhythm and a GPU that does nothing.
#include "renderer/common/threads.hpp"
#include "renderer/gpu/offscreen_swap_chain.hpp"
#include "tests/renderer/frame/queues.hpp"
#include "tests/support/fake_gpu.hpp"

#include <gtest/gtest.h>

using namespace Ulvo;

namespace {

// A swap chain whose calls succeed at once and which counts what is presented. A width of 0 stands
// for a minimised window; derived windows change it or make single calls slow or unreliable.
class FakeWindow : public RenderSwapChain {
public:
    bool present(uint32_t, RenderCommandSemaphore**, uint32_t) override {
        ++presented;
        return true;
    }
    void wait() override {}
    bool resize() override { return true; }
    bool needsResize() const override { return width == 0; }
    void setVsyncEnabled(bool) override {}
    bool isVsyncEnabled() const override { return true; }
    uint32_t getWidth() const override { return width; }
    uint32_t getHeight() const override { return 240; }
    RenderTexture* getTexture(uint32_t) override { return &texture; }
    uint32_t getTextureCount() const override { return 2; }
    bool acquireTexture(RenderCommandSemaphore*, uint32_t* index) override {
        *index = 0;
        return true;
    }
    RenderWindow getWindow() const override { return nullptr; }
    bool isEmpty() const override { return width == 0; }
    uint32_t getRefreshRate() const override { return 0; }

    // Atomic, as the test reads it while the threads that show frames may still be counting.
    std::atomic<uint32_t> presented = 0;

protected:
    uint32_t width = 320;

private:
    fake::Texture texture;
};

/// Is moved, resized and minimised all the time.
class RestlessWindow final : public FakeWindow {
public:
    // Begins minimised, so a resize has to succeed before the window has any size.
    RestlessWindow() { width = 0; }
    bool present(uint32_t index, RenderCommandSemaphore** semaphores, uint32_t count) override {
        // The base class comes first, so a present that reports failure is counted, too. About one
        // in 32 does.
        return FakeWindow::present(index, semaphores, count) && random() % 32 != 0;
    }
    bool resize() override {
        // One time in 16 the window is minimised. Otherwise it is 320 to 323 wide, so the size can
        // also stay the same.
        width = random() % 16 ? 320 + random() % 4 : 0;
        return width > 0;
    }
    bool acquireTexture(RenderCommandSemaphore* semaphore, uint32_t* index) override {
        // The index is filled in even when the call then reports failure.
        return FakeWindow::acquireTexture(semaphore, index) && random() % 32 != 0;
    }

private:
    std::minstd_rand random;
};

/// Takes its time for each picture, either before it is drawn or after.
class SlowWindow final : public FakeWindow {
public:
    explicit SlowWindow(bool givesTexturesSlowly) : givesTexturesSlowly(givesTexturesSlowly) {}

    bool present(uint32_t index, RenderCommandSemaphore** semaphores, uint32_t count) override {
        // Exactly one of the two calls is slow, so a picture costs 100 ms in either kind of
        // window, but at a different point of its way to the screen.
        if (!givesTexturesSlowly) sleepMilliseconds(timeForPicture);
        return FakeWindow::present(index, semaphores, count);
    }
    bool acquireTexture(RenderCommandSemaphore* semaphore, uint32_t* index) override {
        if (givesTexturesSlowly) sleepMilliseconds(timeForPicture);
        return FakeWindow::acquireTexture(semaphore, index);
    }

private:
    static constexpr uint32_t timeForPicture = 100;
    const bool givesTexturesSlowly;
};

/// Draws, shows and changes settings as it comes.
class RestlessGame {
public:
    explicit RestlessGame(unsigned seed) : random(seed) {}

    void doSomething() {
        // One of two images, 0x100000 or 0x140000, so a frame may be shown that wasn't the last
        // one drawn.
        const uint32_t image = 0x100000 + uint32_t(random() % 2) * 0x40000;
        // Of 16 steps, one changes settings, one pauses for up to 15 ms and the other 14 draw or
        // show with equal chance.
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
    // Declared last and so destroyed first, while the interface, device and window it was given
    // still exist.
    Queues queues{interface, device, window};

private:
    void changeSettings() {
        SharedResources& shared = queues.shared;
        // The settings and the flag that announces them change under one lock, so that a thread
        // which takes it can't see half of a change.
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
    // About 14 of 16 steps draw or show something, which makes some 5,250 of 6,000.
    EXPECT_GT(game.queues.workloadId + game.queues.presentId, 5'000u);
    EXPECT_GT(game.window.presented, 100u);

    // What the processor painted was used, whether it was shown or not.
    FramebufferTexturePool& pool = game.queues.shared.paintedPixels.textures;
    // Ids count up from 0, and the first one the pool doesn't know ends the loop. A texture still
    // in use here would have been lost by a frame that was dropped.
    for (uint64_t id = 0; FramebufferTexture* const texture = pool.find(id); ++id) EXPECT_FALSE(texture->inUse) << id;
}

/// Takes longer to draw a frame than the game to think of the next one.
struct SlowQueue final : RenderCommandQueue {
    std::unique_ptr<RenderCommandList> createCommandList(RenderCommandListType) override { return nullptr; }
    std::unique_ptr<RenderSwapChain> createSwapChain(RenderWindow, uint32_t, RenderFormat) override { return nullptr; }
    void executeCommandLists(const RenderCommandList**, uint32_t, RenderCommandSemaphore**, uint32_t,
                             RenderCommandSemaphore**, uint32_t, RenderCommandFence*) override {}
    // Submitting returns at once. The time passes here, where the caller waits for the frame to be
    // finished.
    void waitForCommandFence(RenderCommandFence*) override { sleepMilliseconds(timeForFrame); }

    // Atomic, since a test changes it while the drawing thread may be reading it.
    std::atomic<uint32_t> timeForFrame = 40; // busy machines are late by 10
};

TEST(HandOver, ShowsEveryFrameOfASlowGpu) {
    fake::Interface interface;
    fake::Device device;
    OffscreenSwapChain window(&device, 320, 240, 2, RenderFormat::B8G8R8A8_UNORM);
    Queues queues(interface, device, window);
    // Put in place before the first frame is drawn, so that every frame is slow.
    queues.drawing.commandQueue = std::make_unique<SlowQueue>();
    uint32_t shown = 0;
    queues.pictureDrawn = [&] { ++shown; };
    // The game hands over its frames without a pause, while drawing them takes about 20 * 40 = 800
    // ms. None may be skipped to catch up.
    for (int i = 0; i < 20; ++i) {
        queues.draw(0x100000, {{0}});
        queues.show(0x100000);
    }
    queues.wait();
    // The plain counter can be read here because wait() came first.
    EXPECT_EQ(shown, 20u);
}

/// At the console's own resolution only frames in between are drawn for the screen.
TEST(HandOver, DrawsFramesInBetweenAgainAfterAHoldUp) {
    fake::Interface interface;
    fake::Device device;
    FakeWindow window;
    Queues queues(interface, device, window);
    queues.isDrawnAlready = true;
    queues.shared.userConfig.refreshRate = RefreshRateMode::Manual;
    // A target of 200 a second leaves room for frames in between.
    queues.shared.userConfig.refreshRateTarget = 200;
    auto queue = std::make_unique<SlowQueue>();
    // The reference stays good after the move below, which hands over the pointer and leaves the
    // queue where it is.
    SlowQueue& gpu = *queue;
    queues.drawing.commandQueue = std::move(queue);
    // Puts one frame of the game through and waits for it. More than one present means that frames
    // in between were shown as well.
    const auto showsMore = [&] {
        const uint32_t before = window.presented;
        queues.draw(0x100000, {{0}}, 10);
        queues.show(0x100000);
        queues.wait();
        return window.presented > before + 1;
    };
    gpu.timeForFrame = 0;
    showsMore(); // and knows then what is on the screen
    EXPECT_TRUE(showsMore());
    // One frame that takes half a second stands for the hold-up. The next is quick again, but must
    // still come alone.
    gpu.timeForFrame = 500;
    showsMore();
    gpu.timeForFrame = 0;
    EXPECT_FALSE(showsMore()) << "the game's own frames come first";
    uint32_t frames = 0;
    while (frames < 500 && !showsMore()) ++frames;
    EXPECT_LT(frames, 500u);
}

/// Fifty frames in half a second, of which the display shows five.
TEST(HandOver, NeverWaitsForTheDisplay) {
    // Eight combinations, as the wait could creep in at the acquiring or the presenting of a
    // texture, with or without a GPU, with or without frames in between.
    for (const bool givesTexturesSlowly : {false, true})
        for (const bool isProcessor : {false, true})
            for (const bool showsFramesBetween : {false, true}) {
                fake::Interface interface;
                fake::Device device;
                device.description.isProcessor = isProcessor;
                SlowWindow window(givesTexturesSlowly);
                Queues queues(interface, device, window);
                if (showsFramesBetween) queues.showFramesBetween();
                const Timestamp start = now();
                for (int64_t frame = 1; frame <= 50; ++frame) {
                    queues.draw(0x100000 + uint32_t(frame % 2) * 0x40000, {{0}}, showsFramesBetween ? 2 : 0);
                    queues.show(0x100000 + uint32_t(frame % 2) * 0x40000);
                    // Each deadline is reckoned from the start, so a late frame doesn't push back
                    // those after it and fifty take 500 ms.
                    preciseSleepUntil(start + frame * 10'000'000);
                }
                // Waits for the drawing alone. Pictures may still be on their way to the slow
                // window.
                queues.shared.drawnWorkloads.waitFor(queues.workloadId);
                const std::string what = std::string(givesTexturesSlowly ? "slow textures" : "slow presents") +
                                         (isProcessor ? ", no GPU" : "") +
                                         (showsFramesBetween ? ", frames in between" : "");
                // If each frame waited 100 ms for the display, fifty would take 5 seconds.
                EXPECT_LT(elapsedSeconds(start), 1.5) << what;
                EXPECT_GE(window.presented, 3u) << what;
            }
}

TEST(HandOver, EndsAtAnyMoment) {
    for (unsigned round = 1; round <= 50; ++round) {
        // Held in an optional so that the game can be ended at a chosen moment and the time it
        // takes be measured.
        std::optional<RestlessGame> game(round);
        // Both the seed and the number of steps differ from round to round, so the end meets the
        // threads in different states.
        for (unsigned i = 0; i < round; ++i) game->doSomething();
        const Timestamp start = now();
        // There is no wait() before this: the queues are destroyed with whatever is still under
        // way, and have to end their threads promptly all the same.
        game.reset();
        EXPECT_LT(elapsedSeconds(start), 2) << round;
    }
}
