/// What the player sees of the console's picture, whatever the settings.
#include "tests/renderer/app/drawn_lists.hpp"

#include <latch>

namespace {

using Color = std::array<uint8_t, 3>;
constexpr Color black{0, 0, 0};
// Eight bars of 40 pixels fill the 320 of a line.
constexpr uint32_t barCount = 8, barWidth = 40;

// The bar's number holds its colour in three bits: 5 is 101, thus red and blue.
Color barColor(uint32_t bar) {
    return {uint8_t(bar & 4 ? 255 : 0), uint8_t(bar & 2 ? 255 : 0), uint8_t(bar & 1 ? 255 : 0)};
}

void expectColor(const Picture& picture, uint32_t x, uint32_t y, Color expected, const std::string& what) {
    const Color seen = picture.at(x, y);
    for (size_t i = 0; i < 3; ++i) EXPECT_NEAR(seen[i], expected[i], 1) << what << ", " << x << ", " << y;
}

} // namespace

TEST(ConsoleMemory, IsShownWhereNothingWasDrawn) {
    const struct {
        const char* what;
        uint32_t bits;
        uint2 window;
        ViewCrop crop;
        // 720 / 240 is 3, so the picture is 960 wide and starts at (1280 - 960) / 2 = 160. In
        // whole steps 700 / 240 becomes 2, and 640 by 480 leaves 180 and 110 beside it.
        int32_t left, top, scale; // of the picture in the window
        // What cropping leaves of the picture: 160 at a side takes 240 pixels of this window, from
        // 160 to 400.
        RenderRect seen;
    } cases[] = {
        {"as large as the window allows", 16, {1280, 720}, {}, 160, 0, 3, {160, 0, 1120, 720}},
        {"with 32 bits", 32, {1280, 720}, {}, 160, 0, 3, {160, 0, 1120, 720}},
        {"cropped", 16, {1280, 720}, {.left = 160, .right = 160}, 160, 0, 3, {400, 0, 880, 720}},
        {"in whole steps", 16, {1000, 700}, {.integerScale = true}, 180, 110, 2, {180, 110, 820, 590}},
    };
    for (const auto& c : cases) {
        FakeMemory memory;
        // The bars are written straight into memory without a list, so the renderer has nothing
        // else to show.
        for (uint32_t i = 0; i < 320 * 240; ++i) {
            const auto [red, green, blue] = barColor(i % 320 / barWidth);
            if (c.bits == 16)
                memory.write16(image + 2 * i, uint16_t(red / 8 << 11 | green / 8 << 6 | blue / 8 << 1 | 1));
            else memory.write32(image + 4 * i, uint32_t(red) << 24 | uint32_t(green) << 16 | uint32_t(blue) << 8 | 255);
        }
        OffscreenScreen screen(memory, c.window.x, c.window.y);
        screen.application.userConfig.crop = c.crop;
        screen.start();
        const Picture picture = screen.show(image, c.bits);
        for (uint32_t bar = 0; bar < barCount; ++bar)
            for (const int32_t row : {1, 238}) {
                // The middle of a bar, 160 + 20 * 3 = 220 for the first. Rows 1 and 238 are close
                // to the top and bottom, where a shifted picture would be noticed.
                const int32_t x = c.left + int32_t(bar * barWidth + barWidth / 2) * c.scale, y = c.top + row * c.scale;
                expectColor(picture, uint32_t(x), uint32_t(y),
                            x >= c.seen.left && x < c.seen.right ? barColor(bar) : black, c.what);
            }
        // The last column seen and its neighbour find an edge that is off by one: (1119 - 160) / 3
        // / 40 is bar 7, white against black.
        const uint32_t middle = c.window.y / 2, last = uint32_t(c.seen.right) - 1;
        expectColor(picture, last, middle, barColor((last - uint32_t(c.left)) / uint32_t(c.scale) / barWidth), c.what);
        expectColor(picture, last + 1, middle, black, c.what);
        expectColor(picture, uint32_t(c.seen.left) - 1, middle, black, c.what);
        if (c.seen.top) expectColor(picture, 500, uint32_t(c.seen.top) - 1, black, c.what);

        // A status of 0 switches the console's video off.
        screen.vi.status = 0;
        screen.application.updateScreen();
        screen.application.waitForQueues();
        const RenderPicture blank = screen.application.readPicture();
        // Alpha isn't zero, so a black picture has exactly three zeros in four bytes.
        EXPECT_EQ(std::ranges::count(blank.pixels, 0), ptrdiff_t(blank.pixels.size() / 4 * 3)) << "a blank screen";
    }
}

class WideWindow : public DrawnLists {
protected:
    // Wider than the console's 4 to 3, so a narrow picture leaves 160 black columns at either
    // side, which a wide one fills.
    WideWindow() : DrawnLists({1280, 720}) {}
    // A method of the base, so that both fixtures run the same steps.
    void changeSettings();
};

/// Colours are precise then, and the GPU is never idle.
class PassingForACard : public WideWindow {
protected:
    PassingForACard() {
        adjustVulkanDevice = passForCard;
        screen.application.userConfig.idleWorkActive = true;
    }
};

TEST_F(WideWindow, ShowsOtherSettingsAtOnce) { changeSettings(); }
TEST_F(PassingForACard, ShowsOtherSettingsAtOnce) { changeSettings(); }

/// One scene by other settings, while the game runs: green with a red triangle in the middle and a blue square.
void WideWindow::changeSettings() {
    const Commands scene = lists::head + fill(0x07C107C1) + begin + flatView + shadeOnly + loadVertices + triangle +
                           primitiveOnly + Commands{{0xFA000000, 0x0000FFFF}} + square + end;
    UserConfiguration& user = screen.application.userConfig;
    // Each setting starts from this copy. Otherwise the changes would add up and the last picture
    // could not equal the first.
    const UserConfiguration original = user;
    Picture first, last;
    uint16_t corner = 0;
    using Change = void (*)(UserConfiguration&);
    const std::tuple<const char*, bool, Change> settings[] = {
        {"the console's own", false, [](UserConfiguration&) {}},
        {"twice the resolution", false, [](UserConfiguration& u) { u.resolution = ResolutionMode::Manual; }},
        {"the window's resolution", false,
         [](UserConfiguration& u) { u.resolution = ResolutionMode::WindowIntegerScale; }},
        {"downsampled", false,
         [](UserConfiguration& u) {
             u.resolution = ResolutionMode::Manual;
             u.downsampleMultiplier = 2;
         }},
        {"wide", true,
         [](UserConfiguration& u) {
             u.resolution = ResolutionMode::WindowIntegerScale;
             u.aspectRatio = AspectRatioMode::Expand;
         }},
        {"antialiased", false, [](UserConfiguration& u) { u.antialiasing = Antialiasing::MSAA4X; }},
        {"the console's own again", false, [](UserConfiguration&) {}},
    };
    for (const auto& [what, isWide, change] : settings) {
        user = original;
        change(user);
        screen.application.pushUserConfiguration(true);
        screen.application.updateMultisampling();
        draw(scene);
        memory.write16(image, ++corner); // or nothing would have to be shown
        const Picture picture = screen.show(image);
        // Places are reckoned from the middle, three window pixels for one of the console's, so
        // they hold for narrow and wide pictures alike: 640 - 145 * 3 is the console's column 15.
        expectColor(picture, 640 - 20 * 3, 360 - 20 * 3, {255, 0, 0}, what);
        expectColor(picture, 640 - 36 * 3, 360, {0, 255, 0}, what);
        expectColor(picture, 640 - 145 * 3, 15 * 3, {0, 0, 255}, what);
        expectColor(picture, 640 - 145 * 3, 24 * 3, {0, 255, 0}, what);
        for (const uint32_t x : {3, 1276}) expectColor(picture, x, 360, isWide ? Color{0, 255, 0} : black, what);
        if (first.pixels.empty()) first = picture;
        last = picture;
    }
    // The corner pixel was 1 in the first picture and 7 in the last, and is three rows high in the
    // window. What lies below must be equal byte by byte, as the settings are the same again.
    constexpr ptrdiff_t firstRows = 10 * 1280 * 4; // where the corner is
    EXPECT_TRUE(std::equal(first.pixels.begin() + firstRows, first.pixels.end(), last.pixels.begin() + firstRows));
}

/// A game that stands still has only its last frame. Players change its look in any order, faster than a busy machine
/// draws.
TEST_F(WideWindow, ShowsAllThatIsChangedQuicklyInAPause) {
    using Change = void (*)(UserConfiguration&);
    constexpr std::pair<const char*, Change> changes[] = {
        {"finer", [](UserConfiguration& u) { u.resolution = ResolutionMode::WindowIntegerScale; }},
        {"wider", [](UserConfiguration& u) { u.aspectRatio = AspectRatioMode::Expand; }},
        {"cropped", [](UserConfiguration& u) { u.crop = {.left = 32, .top = 28, .right = 32, .bottom = 20}; }},
        {"smoother", [](UserConfiguration& u) { u.antialiasing = Antialiasing::MSAA4X; }},
    };
    Application& application = screen.application;
    const UserConfiguration original = application.userConfig;
    /// Lets so many screen updates pass after each change.
    const auto pictureAfter = [&](std::span<const int> order, int updates) {
        const auto change = [&](const UserConfiguration& wanted) {
            // The exchange puts the new settings in place and hands back the old ones, so
            // multisampling is updated only when it changed.
            const Antialiasing before = std::exchange(application.userConfig, wanted).antialiasing;
            application.pushUserConfiguration(true);
            if (before != wanted.antialiasing) application.updateMultisampling();
        };
        // Each run begins with a new frame in the original settings, so nothing is left of the run
        // before.
        application.setPaused(false);
        change(original);
        draw(lists::head + fill(0x07C107C1) + begin + flatView + shadeOnly + loadVertices + triangle + end);
        ++screen.vi.burst;
        screen.show(image);

        application.setPaused(true);
        // The changes add up here. Whatever their order, the last settings are the same, and so
        // must be the picture.
        UserConfiguration user = original;
        for (const int each : order) {
            changes[each].second(user);
            change(user);
            for (int i = 0; i < updates; ++i) application.updateScreen();
        }
        // Waiting after each of these updates lets the last change get through, however few
        // updates came before.
        for (int i = 0; i < 4; ++i) {
            application.updateScreen();
            application.waitForQueues();
        }
        return screen.picture();
    };

    std::array order{0, 1, 2, 3};
    const Picture expected = pictureAfter(order, 8);
    expectColor(expected, 3, 360, {0, 255, 0}, "a wide picture");
    // Runs once with the order 0, 1, 2, 3. With the variable set it goes on through all 24 orders,
    // and each has to match the picture of the first.
    do {
        for (const int updates : {0, 2}) { // with the second, the last drawing for a change has just begun
            std::string what = std::to_string(updates) + " updates after each:";
            for (const int each : order) what += std::string(" ") + changes[each].first;
            EXPECT_TRUE(pictureAfter(order, updates).pixels == expected.pixels) << what;
        }
    } while (std::getenv("KESTRUN_LONG_TESTS") && std::ranges::next_permutation(order).found);
}

/// Flat pictures consist of rectangles that touch each other. Nothing is seen between them, also in a frame that was
/// made before edges became smooth.
TEST_F(WideWindow, SmoothsAPauseWithoutSeams) {
    constexpr uint32_t side = 20, lastColumn = 320 - side, lastRow = 240 - side;
    Commands picture = lists::head + fill(0x00010001) + begin + primitiveOnly + Commands{{0xFA000000, 0xFFFFFFFF}};
    // Each rectangle ends where the next begins: 16 by 12 of them cover the picture in white, and
    // a seam would let the black below through.
    for (uint32_t y = 0; y <= lastRow; y += side)
        for (uint32_t x = 0; x <= lastColumn; x += side)
            picture = picture + Commands{{0xF6000000 | (x + side) << 14 | (y + side) << 2, x << 14 | y << 2}};
    draw(picture + end);
    screen.show(image);

    Application& application = screen.application;
    application.setPaused(true);
    // Going back to none in between has the same paused frame smoothed a second time.
    for (const Antialiasing antialiasing : {Antialiasing::MSAA4X, Antialiasing::None, Antialiasing::MSAA4X}) {
        application.userConfig.antialiasing = antialiasing;
        application.pushUserConfiguration(true);
        application.updateMultisampling();
        for (int i = 0; i < 4; ++i) {
            application.updateScreen();
            application.waitForQueues();
        }
        const Picture seen = screen.picture();
        // The picture starts at column 160 of the window, so 162 is just within it.
        for (uint32_t i = 162; i < 700; ++i) { // a diagonal crosses all seams
            const Color color = seen.at(i, i);
            EXPECT_GT(color[0], 250) << i << " of " << int(antialiasing);
        }
    }
}

/// Each part of a split screen has a view of its own, and flat things over it. All of it stays as far apart as in a
/// narrow picture, and nothing of the view is seen beside its part.
TEST_F(WideWindow, KeepsViewsWithWhatLiesOverThem) {
    UserConfiguration& user = screen.application.userConfig;
    user.resolution = ResolutionMode::WindowIntegerScale;
    user.aspectRatio = AspectRatioMode::Expand;
    screen.application.pushUserConfiguration(true);
    constexpr uint32_t viewports = 0x600;
    Commands scene = lists::head + fill(0x07C107C1) + begin;
    for (uint32_t part = 0; part < 4; ++part) {
        const uint32_t left = part % 2 * 160, top = part / 2 * 120, right = left + 160, bottom = top + 120;
        // Size and middle of the view in quarter pixels: half the width is 80 * 4 = 320, half the
        // height 60 * 4 = 240, and the middle of part 3 is at (160 + 80) * 4 = 960 and (120 + 60)
        // * 4 = 720.
        const uint16_t view[]{320, 240, 511, 0, uint16_t(left * 4 + 320), uint16_t(top * 4 + 240), 511, 0};
        for (uint32_t i = 0; i < 8; ++i) memory.write16(viewports + 16 * part + 2 * i, view[i]);
        // The clipping rectangle comes first in each part and holds for its view as well as for
        // the blue square, whose far corner is given before its near one.
        scene = scene + Commands{{0xED000000 | left << 14 | top << 2, right << 14 | bottom << 2}} + flatView +
                Commands{{0xDC080008, viewports + 16 * part}} + shadeOnly + loadVertices + triangle + primitiveOnly +
                Commands{{0xFA000000, 0x0000FFFF},
                         {0xF6000000 | (left + 90) << 14 | (top + 70) << 2, (left + 80) << 14 | (top + 60) << 2}};
    }
    draw(scene + end);
    const Picture picture = screen.show(image);
    for (uint32_t part = 0; part < 4; ++part) {
        // The middle of a part as in a narrow picture: 400 or 880 across, 180 or 540 down. The
        // checks lie three window pixels, one of the console's, to either side of an edge.
        const uint32_t middle = 160 + (part % 2 * 160 + 80) * 3, row = (part / 2 * 120 + 60) * 3;
        const std::string what = "part " + std::to_string(part);
        expectColor(picture, middle - 20 * 3 + 3, row, {255, 0, 0}, what);
        expectColor(picture, middle - 20 * 3 - 3, row, {0, 255, 0}, what);
        expectColor(picture, middle - 3, row + 3, {0, 255, 0}, what); // below the triangle's long side
        expectColor(picture, middle + 3, row + 3, {0, 0, 255}, what);
        expectColor(picture, middle + 10 * 3 + 3, row + 3, {0, 255, 0}, what);
    }
}

/// A list that lies over the world may draw in a part of the screen only.
TEST_F(WideWindow, KeepsTheShapeOfFlatThings) {
    UserConfiguration& user = screen.application.userConfig;
    user.resolution = ResolutionMode::WindowIntegerScale;
    user.aspectRatio = AspectRatioMode::Expand;
    screen.application.pushUserConfiguration(true);
    const struct {
        const char* what;
        uint32_t left, top, right, bottom;
        bool drawsWorld = true;
    } cases[] = {{"the whole screen", 0, 0, 320, 240},
                 {"the upper half", 0, 0, 320, 120},
                 {"a letterbox", 0, 30, 320, 210},
                 {"the left half", 0, 0, 160, 240},
                 {"a letterbox alone", 0, 30, 320, 210, false}};
    for (const auto& c : cases) {
        // Without this list the green of the case before is still in the image, and the square is
        // drawn over that.
        if (c.drawsWorld) draw(lists::head + fill(0x07C107C1) + end);
        draw(begin + Commands{{0xED000000 | c.left << 14 | c.top << 2, c.right << 14 | c.bottom << 2}} + primitiveOnly +
                 Commands{{0xFA000000, 0x0000FFFF}, {0xF6000000 | 120 << 14 | 80 << 2, 100 << 14 | 60 << 2}} + end,
             list + 0x8000);
        ++screen.vi.burst;
        const Picture picture = screen.show(image);
        // The square goes from 100 to 120 of 320, so from 460 to 520 in the window. Stretched over
        // the wide picture it would span 400 to 480 and miss column 517.
        constexpr uint32_t left = 160 + 100 * 3, row = 70 * 3;
        for (const uint32_t x : {left + 2, left + 57}) expectColor(picture, x, row, {0, 0, 255}, c.what);
        for (const uint32_t x : {left - 3, left + 62}) expectColor(picture, x, row, {0, 255, 0}, c.what);
    }
}

/// The game's processor paints a line, and the screen changes again before that could be shown.
TEST_F(WideWindow, KeepsWhatWasPaintedTooLateToBeShown) {
    // Two latches hold a drawing in its middle: the first tells the test that it has begun, the
    // second keeps it there until the test has painted and updated.
    std::latch isDrawing{1}, mayGoOn{1};
    std::atomic<bool> waits = false;
    setRenderHooks({.draw = [&](auto&, auto&) {
        // One drawing stops here after waits is set, and later ones pass. A second count_down
        // would take the latch below zero.
        if (!waits.exchange(false)) return;
        isDrawing.count_down();
        mayGoOn.wait();
    }});
    draw(lists::head + fill(0xF801F801) + end);
    screen.show(image);

    const auto updateScreen = [this] {
        ++screen.vi.burst;
        screen.application.updateScreen();
    };
    waits = true;
    updateScreen();
    // A line painted before this could still get into the drawing, and the test would prove
    // nothing.
    isDrawing.wait();
    for (uint32_t x = 0; x < 320; ++x) memory.write16(image + (50 * 320 + x) * 2, 0xFFFF);
    for (int i = 0; i < 2; ++i) updateScreen();
    // Has to come before anything that waits for the drawing, which can't end until then.
    mayGoOn.count_down();
    const Picture picture = screen.show(image);
    // Row 50 covers the window's rows 150 to 152, and this is the middle one. Row 60 tells that
    // the rest of the picture stayed.
    expectColor(picture, 640, 50 * 3 + 1, {255, 255, 255}, "the line");
    expectColor(picture, 640, 60 * 3 + 1, {255, 0, 0}, "below");
    // The hook refers to variables of this body, so the application has to end before they go.
    screen.application.end();
    setRenderHooks({});
}

TEST(Renderer, EndsAtAnyMoment) {
    FakeMemory memory;
    const Commands scene = lists::head + fill(0x07C107C1) + end;
    std::memcpy(memory + list, scene.data(), scene.size() * sizeof scene[0]);
    const uint32_t rounds = std::getenv("KESTRUN_LONG_TESTS") ? 50 : 4;
    for (uint32_t round = 0; round < rounds; ++round) {
        OffscreenScreen screen(memory);
        screen.start();
        // Round 0 ends right after the start, and each later round has one frame more. Nothing
        // here waits for the queues, so end() may come while work is still under way.
        for (uint32_t frame = 0; frame < round; ++frame) {
            screen.run(list);
            ++screen.vi.burst;
            screen.application.updateScreen();
        }
        screen.application.end();
    }
}

/// As the game clears its view: what others may draw on is cleared, too, where the view begins within a pixel or edges
/// are smooth.
TEST_F(WideWindow, ClearsWholePixels) {
    const Commands view{{0xED000000 | 14 << 14 | 14 << 2, 306 << 14 | 230 << 2}};
    for (const Antialiasing antialiasing : {Antialiasing::None, Antialiasing::MSAA4X}) {
        if (antialiasing != Antialiasing::None && testGpu() == "card") continue; // it isn't known for what it is
        screen.application.userConfig.aspectRatio = AspectRatioMode::Expand;
        screen.application.userConfig.antialiasing = antialiasing;
        screen.application.pushUserConfiguration(true);
        screen.application.updateMultisampling();
        draw(lists::head + fill(0x00010001) + begin + view + primitiveOnly +
             Commands{{0xFA000000, 0xFF0000FF}, {0xF6000000 | 320 << 14 | 240 << 2, 0}} + end);
        // Filling includes the last column and row, so 305 and 229 fill a view that ends at 306
        // and 230. It must cover all the red that the first list drew there.
        draw(lists::head + fillMode +
                 Commands{{0xF7000000, 0x07C107C1}, {0xF6000000 | 305 << 14 | 229 << 2, 14 << 14 | 14 << 2}} + end,
             list + 0x8000);
        ++screen.vi.burst;
        const Picture picture = screen.show(image);
        expectColor(picture, 48, 360, black, "left of the view");
        // Spread over 1280 columns the view goes from 14 * 4 = 56 to 306 * 4 = 1224. Columns 55
        // and 1224 lie just beyond it and must be green as well.
        for (const uint32_t x : {55, 640, 1224}) expectColor(picture, x, 360, {0, 255, 0}, "the view");
        uint32_t left = 0;
        // Red is the first of a pixel's four bytes. Even a faint rest counts, such as a smooth
        // edge could leave.
        for (size_t i = 0; i < picture.pixels.size(); i += 4) left += picture.pixels[i] > 0;
        EXPECT_EQ(left, 0u) << "red pixels";
    }
}
