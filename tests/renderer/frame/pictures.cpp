/*
 * Runs whole frames through the drawing and showing queues into an offscreen window, and reads
 * back the colours that were presented. A test hands over a workload with draw, then a present
 * with show, and calls wait before it looks at pixels or counters, since both queues work on
 * threads of their own. Where pictures in between matter, a callback counts or samples each one.
 */
#include "tests/renderer/frame/queues.hpp"
#include "tests/support/gpu.hpp"

using namespace Ulvo;

namespace {

// Two equal pixels of 5, 5, 5 and 1 bits: 0xF801 is full red with the last bit set, 0x07C1 green
// and 0x003F blue.
constexpr uint32_t image = 0x100000, red = 0xF801F801, green = 0x07C107C1, blue = 0x003F003F;

class QueuedPictures : public GpuTest {
protected:
    void SetUp() override {
        GpuTest::SetUp();
        openWindow();
    }
    void openWindow() { window.emplace(device.get(), 320, 240, 2, RenderFormat::B8G8R8A8_UNORM); }

    /// 0xRRGGBB
    uint32_t shownColor(uint32_t x, uint32_t y = 120) {
        const RenderPicture picture = window->readPresented();
        if (picture.pixels.empty()) return 0;
        // Four bytes a pixel in the order blue, green, red, alpha, hence red from byte 2.
        const uint8_t* const pixel = &picture.pixels[(y * 320 + x) * 4];
        return uint32_t(pixel[2]) << 16 | uint32_t(pixel[1]) << 8 | pixel[0];
    }

    std::optional<OffscreenSwapChain> window;
};

} // namespace

TEST_F(QueuedPictures, EndWhereTheDebuggerStops) {
    Queues queues(*interface, *device, *window);
    const struct {
        DebugStop stop;
        uint32_t left, middle, right;
    } cases[] = {{{}, 0x00FF00, 0x0000FF, 0xFF0000},
                 {{.drawCallIndex = 1}, 0x00FF00, 0xFF0000, 0xFF0000},
                 {{.pairIndex = 0, .drawCallIndex = 0}, 0xFF0000, 0xFF0000, 0xFF0000}};
    // Rectangles count in quarter pixels, so green ends at x = 100 and blue at 200; the three
    // samples lie in one band each. The call at the stop is still drawn: with index 1 green is
    // there and blue is missing.
    for (const auto& [stop, left, middle, right] : cases) {
        queues.draw(image, {{red}, {green, {0, 0, 400, 960}}, {blue, {400, 0, 800, 960}}}, 0, stop);
        queues.show(image);
        queues.wait();
        EXPECT_EQ(shownColor(50), left);
        EXPECT_EQ(shownColor(150), middle);
        EXPECT_EQ(shownColor(250), right);
    }
}

/// Each frame covers half of the last one, also when it is drawn three times.
TEST_F(QueuedPictures, AreAntialiasedInBetweenToo) {
    for (const bool hardwareResolve : {false, true}) {
        openWindow(); // the queues before have taken a texture of the last one
        Queues queues(*interface, *device, *window, {.sampleCount = 4}, hardwareResolve);
        queues.showFramesBetween();
        std::vector<uint32_t> left, right;
        queues.pictureDrawn = [&] {
            left.push_back(shownColor(50));
            right.push_back(shownColor(250));
        };
        for (const uint32_t color : {red, red, green, blue}) {
            // Two frames a second shown at six make three pictures for each. 640 is half the width
            // in quarter pixels, so the right half must keep the red of the frames before.
            queues.draw(image, {{color, {0, 0, color == red ? 1280 : 640, 960}}}, 2);
            queues.show(image);
            queues.wait();
        }
        // The callback runs while the overlay is drawn and reads the picture presented before, so
        // the last one is read here.
        left.push_back(shownColor(50));
        right.push_back(shownColor(250));
        EXPECT_EQ(std::vector(left.end() - 6, left.end()),
                  (std::vector{0x00FF00u, 0x00FF00u, 0x00FF00u, 0x0000FFu, 0x0000FFu, 0x0000FFu}));
        EXPECT_EQ(std::vector(right.end() - 6, right.end()), std::vector(6, 0xFF0000u));
    }
}

TEST_F(QueuedPictures, OfAnySizeHaveFramesInBetween) {
    Queues queues(*interface, *device, *window);
    queues.showFramesBetween();
    uint32_t shown = 0;
    queues.pictureDrawn = [&] { ++shown; };
    for (const int32_t rows : {240, 160, 200}) {
        shown = 0;
        for (int frame = 0; shown != 3; ++frame) { // there is none before the first, nor while drawing takes too long
            ASSERT_LT(frame, 20) << rows;
            shown = 0;
            // Each size has an address of its own, far enough apart that the images don't overlap.
            queues.draw(image + uint32_t(rows) * 0x1000, {{red}}, 2, {}, rows);
            queues.show(image + uint32_t(rows) * 0x1000);
            queues.wait();
            EXPECT_EQ(shownColor(50), 0xFF0000u);
        }
    }
}

/// Many rectangles end a pixel too early, also on an image that was larger once.
TEST_F(QueuedPictures, ReachTheEdges) {
    Queues queues(*interface, *device, *window);
    for (const int32_t rows : {240, 200}) {
        // For 240 rows green ends at (1276, 956), which is (319, 239) in whole pixels, and that
        // last pixel must be green as well.
        queues.draw(image, {{red}, {green, {0, 0, 319 * 4, (rows - 1) * 4}}}, 0, {}, rows);
        queues.show(image);
        queues.wait();
        EXPECT_EQ(shownColor(319, uint32_t(rows) - 1), 0x00FF00u) << rows;
    }
}

/// What leads up to a frame isn't shown behind it, nor when it is gone.
TEST_F(QueuedPictures, NeverGoBack) {
    Queues queues(*interface, *device, *window);
    queues.showFramesBetween();
    uint32_t shown = 0;
    queues.pictureDrawn = [&] { ++shown; };
    for (const bool painted : {false, true}) {
        queues.draw(image, {{red}}, 2);
        queues.show(image, painted);
        queues.wait();
    }
    const auto showAgain = [&] {
        shown = 0;
        queues.show(image);
        queues.wait();
        return shown;
    };
    // No workload came since the last present, so there is nothing to lead up to: one picture
    // instead of three.
    EXPECT_EQ(showAgain(), 1u);

    queues.draw(image, {{red}}, 2);
    // The drawing thread has to be done before its render targets are taken away.
    queues.wait();
    queues.workloads->discardRenderTargets();
    EXPECT_EQ(showAgain(), 1u);
}
