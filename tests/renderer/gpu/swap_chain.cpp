/*
 * Tests presenting to a window and to an offscreen swap chain. A Presenter draws green and blue
 * halves on its own thread, while the test's thread resizes, minimizes or reads what is shown. The
 * two threads share the swap chain and a few atomics, through which the test waits for frames or
 * for a size. For windows the picture is checked from outside, by commands that look at the
 * screen. Two further tests use the swap chain directly, without a Presenter.
 */
#include "tests/support/gpu.hpp"
#include "tests/support/screen.hpp"

#include <SDL.h>

#include <atomic>
#include <set>

using namespace Ulvo;

/// Draws as the renderer does: the left half green, the right one blue.
static void drawHalves(RenderCommandList& commands, RenderTexture* texture, const RenderFramebuffer& framebuffer) {
    commands.begin();
    commands.barriers(RenderBarrierStages::GRAPHICS, RenderTextureBarrier{texture, RenderTextureLayout::COLOR_WRITE});
    commands.setFramebuffer(&framebuffer);
    // Blue fills everything first and green then covers the left half, so at an odd width the
    // middle column stays blue: 5 / 2 leaves columns 0 and 1 to green.
    commands.clearColor(0, {0, 0, 1, 1});
    const RenderRect left{0, 0, int32_t(framebuffer.getWidth() / 2), int32_t(framebuffer.getHeight())};
    commands.clearColor(0, {0, 1, 0, 1}, &left, 1);
    // The texture must be in this layout before it is presented.
    commands.barriers(RenderBarrierStages::NONE, RenderTextureBarrier{texture, RenderTextureLayout::PRESENT});
    commands.end();
}

/// Presents on a thread of its own, which follows the size of what it presents to.
class Presenter {
public:
    Presenter(RenderWorker* worker, RenderSwapChain* swapChain)
        : worker(worker), swapChain(swapChain), thread([this] {
              // When nothing could be presented, as with a minimized window, the thread rests for
              // a millisecond before it looks again.
              while (!ending)
                  if (!presentOnce()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
          }) {}

    ~Presenter() {
        // The thread must be joined before this one touches the worker, as both would use the same
        // command list. The empty execution then comes before the semaphores and framebuffers are
        // destroyed with the members.
        ending = true;
        thread.join();
        const RenderWorkerExecution afterTheLastPresent(worker);
    }

    // The count starts from the frames presented so far. Events are pumped here because the window
    // belongs to this thread, and without them it would not follow its resizing.
    void waitForFrames(uint32_t count) const {
        for (const uint32_t wanted = frames + count; frames < wanted; std::this_thread::yield()) SDL_PumpEvents();
    }

    void waitForSize(bool empty) const {
        while (isEmpty != empty) SDL_PumpEvents();
    }

private:
    bool presentOnce() {
        // The framebuffers refer to the swap chain's old textures, so they go with them. Clearing
        // before resizing leaves every entry null, and each is made again when its texture is
        // first acquired. The GPU is done with them, since each frame is waited for below.
        if (swapChain->needsResize()) {
            swapChain->resize();
            framebuffers.clear();
            framebuffers.resize(swapChain->getTextureCount());
        }
        // This is set before the early return, so that waitForSize also sees an empty window, for
        // which nothing is ever presented.
        isEmpty = swapChain->isEmpty();
        uint32_t index;
        if (isEmpty || !swapChain->acquireTexture(acquired.get(), &index)) return false;

        RenderTexture* const texture = swapChain->getTexture(index);
        if (!framebuffers[index])
            framebuffers[index] =
                worker->device->createFramebuffer({.colorAttachments = &texture, .colorAttachmentsCount = 1});
        drawHalves(*worker->commandList, texture, *framebuffers[index]);
        while (drawn.size() <= index) drawn.push_back(worker->device->createCommandSemaphore());
        // Drawing waits until the texture is really available, and presenting waits until it is
        // drawn: the first semaphore leads from acquireTexture to the commands, the second from
        // the commands to present.
        const RenderCommandList* list = worker->commandList.get();
        RenderCommandSemaphore *wait = acquired.get(), *signal = drawn[index].get();
        worker->commandQueue->executeCommandLists(&list, 1, &wait, 1, &signal, 1, worker->commandFence.get());
        // After this the command list and the one acquired semaphore are free for the next frame.
        worker->wait();
        if (!swapChain->present(index, &signal, 1)) return false;
        ++frames;
        return true;
    }

    RenderWorker* worker;
    RenderSwapChain* swapChain;
    // Its initializer uses the worker, which must therefore be declared above it.
    std::unique_ptr<RenderCommandSemaphore> acquired = worker->device->createCommandSemaphore();
    // There is one for each texture index. The fence tells when drawing is over but not when the
    // present has taken its semaphore, so a single one could be signalled again too early.
    std::vector<std::unique_ptr<RenderCommandSemaphore>> drawn; // a texture's present may wait for long
    std::vector<std::unique_ptr<RenderFramebuffer>> framebuffers;
    std::atomic<uint32_t> frames = 0;
    std::atomic<bool> isEmpty = true;
    std::atomic<bool> ending = false;
    // It stays the last member, as members are initialized in this order and the thread uses all
    // the others as soon as it starts.
    std::thread thread;
};

class WindowSwapChain : public GpuTest {
protected:
    void SetUp() override {
        ASSERT_EQ(SDL_Init(SDL_INIT_VIDEO), 0) << SDL_GetError();
        window = SDL_CreateWindow("swap chain", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, 640, 480,
                                  SDL_WINDOW_VULKAN | SDL_WINDOW_RESIZABLE);
        ASSERT_TRUE(window) << SDL_GetError();
        // The window's id goes into the environment, where the command in expectHalves finds it as
        // $WINDOW.
        setenv("WINDOW", ask_until(something, "xdotool search --onlyvisible --name '^swap chain$'").c_str(), 1);
        GpuTest::SetUp();
    }

    void TearDown() override {
        // What was made for the window's surface is released first, since SDL_Quit takes the
        // window away. Googletest itself would call TearDownTestSuite only after the last test.
        worker.reset();
        TearDownTestSuite();
        SDL_Quit();
    }

    static void expectHalves(const std::string& size) {
        // At 640x480 the answer must be "640x480 srgb(0,255,0) srgb(0,0,255)". The pixels lie nine
        // from the top left and bottom right corners, one in each half. The window system may show
        // a frame late, so the question is repeated.
        const std::string picture = size + " srgb(0,255,0) srgb(0,0,255)";
        EXPECT_EQ(
            ask_until([&](const std::string& answer) { return answer == picture; },
                      "import -silent -window $WINDOW -format '%wx%h %[pixel:p{9,9}] %[pixel:p{w-9,h-9}]' info:-"),
            picture);
    }

    Screen screen;
    SDL_Window* window = nullptr;
};

TEST_F(WindowSwapChain, FollowsItsWindow) {
    const auto swapChain = worker->commandQueue->createSwapChain(window, 8, RenderFormat::B8G8R8A8_UNORM);
    {
        // The inner block ends the presenter's thread before the swap chain is examined from this
        // one.
        Presenter presenter(worker.get(), swapChain.get());
        presenter.waitForFrames(100);
        expectHalves("640x480");

        SDL_SetWindowSize(window, 700, 500);
        // A frame may already be under way at the old size, so several are awaited and not just
        // one.
        presenter.waitForFrames(10);
        expectHalves("700x500");

        SDL_MinimizeWindow(window);
        presenter.waitForSize(true);
        SDL_RestoreWindow(window);
        presenter.waitForSize(false);
        presenter.waitForFrames(10);
        expectHalves("700x500");
    }
    EXPECT_EQ(swapChain->getWidth(), 700u);
    EXPECT_EQ(swapChain->getHeight(), 500u);
    EXPECT_EQ(swapChain->getWindow(), window);
    EXPECT_FALSE(swapChain->needsResize());
}

TEST_F(WindowSwapChain, HandsOutSeveralTexturesAtOnce) {
    const auto swapChain = worker->commandQueue->createSwapChain(window, 8, RenderFormat::B8G8R8A8_UNORM);
    // Nothing else sizes this swap chain, as no Presenter runs here.
    ASSERT_TRUE(swapChain->resize());
    std::set<uint32_t> textures;
    for (uint32_t i = 0; i < swapChain->getTextureCount(); ++i) {
        const auto acquired = device->createCommandSemaphore();
        uint32_t index;
        if (!swapChain->acquireTexture(acquired.get(), &index)) break; // the window keeps some for itself
        // An index that is already held must not be handed out a second time.
        EXPECT_TRUE(textures.insert(index).second);

        worker->commandList->begin();
        // Nothing is drawn, but the texture still has to reach the layout for presenting.
        worker->commandList->barriers(RenderBarrierStages::NONE,
                                      {swapChain->getTexture(index), RenderTextureLayout::PRESENT});
        worker->commandList->end();
        const RenderCommandList* list = worker->commandList.get();
        RenderCommandSemaphore* wait = acquired.get();
        // The commands wait for the semaphore, and worker->wait() waits for them, so the semaphore
        // is no longer in use when it is destroyed at the end of the round.
        worker->commandQueue->executeCommandLists(&list, 1, &wait, 1, nullptr, 0, worker->commandFence.get());
        worker->wait();
    }
    EXPECT_FALSE(textures.empty());
    for (const uint32_t index : textures) EXPECT_TRUE(swapChain->present(index, nullptr, 0));
}

TEST_F(WindowSwapChain, CanBeMadeAgainAndAgain) {
    const auto make = [this](int times) {
        for (int i = 0; i < times; ++i)
            ASSERT_TRUE(worker->commandQueue->createSwapChain(window, 2, RenderFormat::B8G8R8A8_UNORM)->resize());
    };
    // The first fifty let whatever is allocated once and kept settle before memory is measured.
    // Each swap chain is a temporary that is gone before the next one is made for the same window.
    make(50);
    const size_t before = getUsedMemory();
    make(1000);
    // The limit is 204800 for a thousand swap chains, so even a leak of some 205 each would show.
    EXPECT_LT(getUsedMemory(), before + (200 << 10));
}

class OffscreenPresentation : public GpuTest {};

TEST_F(OffscreenPresentation, CanBeReadWhileItGoesOn) {
    OffscreenSwapChain swapChain(device.get(), 30, 20, 3, RenderFormat::B8G8R8A8_UNORM);
    EXPECT_TRUE(swapChain.isEmpty());
    EXPECT_TRUE(swapChain.readPresented().pixels.empty());
    // Declared after the swap chain, the presenter is destroyed first, and its thread ends while
    // the swap chain still exists.
    Presenter presenter(worker.get(), &swapChain);
    // The widths must differ, because the loop below knows a new picture by its width alone. An
    // older one may be read several times until then.
    for (const auto& [width, height] : {std::pair(30u, 20u), std::pair(70u, 50u)}) {
        swapChain.setSize(width, height);
        RenderPicture picture;
        while (picture.width != width) picture = swapChain.readPresented();
        ASSERT_EQ(picture.height, height);
        // Blue is the lowest byte in this format, so 0xFF0000FF is blue and 0xFF00FF00 green. At a
        // width of 30, columns 0 to 14 are green and 15 to 29 blue.
        const auto* const pixels = reinterpret_cast<const uint32_t*>(picture.pixels.data());
        for (uint32_t i = 0; i < width * height; ++i)
            ASSERT_EQ(pixels[i], i % width < width / 2 ? 0xFF00FF00 : 0xFF0000FF) << i;
    }
    swapChain.setSize(0, 0);
    presenter.waitForSize(true);
}
