/// Frames that the game draws by two lists: the world, and what lies over it.
#include "tests/renderer/app/drawn_lists.hpp"

#include <thread>

namespace {

constexpr uint32_t otherImage = 0x140000, overlay = list + 0x8000;

Commands drawInto(uint32_t address) { return {{0xFF10013F, address}}; }

/// All processors have something else to do.
class BusyCores {
public:
    BusyCores() {
        for (uint32_t i = 0; i < std::thread::hardware_concurrency(); ++i)
            threads.emplace_back([](std::stop_token stop) {
                while (!stop.stop_requested()) {
                }
            });
    }

private:
    std::vector<std::jthread> threads;
};

class WholeFrames : public DrawnLists {
protected:
    WholeFrames() {
        setRenderHooks({.draw = [this](auto&, auto&) { notePicture(); }});
    }
    void TearDown() override {
        screen.application.end();
        setRenderHooks({});
    }

    /// The last picture can be read when the next one is drawn.
    void notePicture() {
        const RenderPicture picture = screen.application.readPicture();
        if (picture.width == 0) return;
        ++pictures;
        const uint8_t* const pixel = &picture.pixels[(15 * picture.width + 15) * 4]; // of the square
        whole += pixel[0] == 255 && pixel[1] == 255 && pixel[2] == 255;
    }

    /// The console's screen goes on with the image that it has.
    void tick() {
        ++screen.vi.burst;
        screen.application.updateScreen();
    }

    std::atomic<uint32_t> pictures = 0, whole = 0;
};

} // namespace

TEST_F(WholeFrames, AreNeverSeenWithoutTheirSecondList) {
    const BusyCores busy;
    const auto drawFrame = [this](uint32_t target, bool ticksWithin) {
        draw(lists::head + drawInto(target) + fill(0xF801F801) + end);
        if (ticksWithin) tick();
        draw(begin + drawInto(target) + primitiveOnly + Commands{{0xFA000000, 0xFFFFFFFF}} + square + end, overlay);
        screen.application.endFrame();
    };
    drawFrame(image, false);
    screen.update(image);
    for (uint32_t frame = 1; pictures < 100 && frame < 2000; ++frame) {
        const uint32_t target = frame % 2 ? otherImage : image;
        drawFrame(target, true);
        screen.vi.origin = target + 640;
        tick();
    }
    EXPECT_GE(pictures, 100u);
    EXPECT_EQ(whole, pictures);
}

/// Games needn't tell when they swap their images.
TEST_F(WholeFrames, EndWhenTheScreenTurnsToThem) {
    for (const uint32_t target : {image, otherImage, image}) {
        draw(lists::head + drawInto(target) + fill(0xF801F801) + end);
        draw(begin + drawInto(target) + primitiveOnly + Commands{{0xFA000000, 0xFFFFFFFF}} + square + end, overlay);
        screen.vi = {.status = 0x3202,
                     .origin = target + 640,
                     .width = 320,
                     .hStart = 0x006C02EC,
                     .vStart = 0x002501FF,
                     .xScale = 0x200,
                     .yScale = 0x400};
        tick();
        screen.application.waitForQueues();
    }
    tick();
    screen.application.waitForQueues();
    EXPECT_EQ(pictures, 3u);
    EXPECT_EQ(whole, pictures);
}
