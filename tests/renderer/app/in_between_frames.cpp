/// Frames between those that the game makes.
#include "renderer/common/timing.hpp"
#include "tests/renderer/app/drawn_lists.hpp"

namespace {

/// The game makes two frames a second and the screen shows six, so that there is time for them on any machine.
class InBetweenFrames : public DrawnLists {
protected:
    InBetweenFrames() {
        screen.application.userConfig.resolution = ResolutionMode::Manual;
        screen.application.userConfig.refreshRate = RefreshRateMode::Manual;
        screen.application.userConfig.refreshRateTarget = 6;
        // A picture can be read when the next one is drawn.
        setRenderHooks({.draw = [this](auto&, auto&) { pictures.push_back(screen.application.readPicture()); }});
        memory.writeMatrix(viewMatrix, identityMatrix);
    }
    void TearDown() override {
        screen.application.end();
        setRenderHooks({});
    }

    /// Draws the triangle, moved to the right by x, and shows the image until all of it was on the screen.
    void drawAt(float x, const Commands& background = fill(0x00010001)) {
        drawWorld(x, background);
        screen.show(image);
    }
    void drawWorld(float x, const Commands& background = fill(0x00010001)) {
        memory.writeMatrix(modelMatrix, translationMatrix({x, 0, 0}));
        const Commands twoFramesASecond{{0xE0554C56, 0x10000064}, {0x64000009, 2}};
        draw(twoFramesASecond + lists::head + background + begin + flatView + Commands{{0xDA380005, viewMatrix}} +
             shadeOnly + loadVertices + triangle + end);
    }

    std::vector<RenderPicture> takePictures() {
        pictures.push_back(screen.application.readPicture());
        return std::exchange(pictures, {});
    }

    static bool isRed(const RenderPicture& picture, uint32_t x, uint32_t y) {
        const uint8_t* const blueGreenRed = &picture.pixels[(y * picture.width + x) * 4];
        return blueGreenRed[2] > 128 && blueGreenRed[0] < 128;
    }

    /// Where the triangle was in all pictures since the last call, the last one of then included.
    std::vector<uint32_t> takePlaces() {
        std::vector<uint32_t> places;
        for (const RenderPicture& picture : takePictures()) {
            uint32_t x = 0;
            while (x < picture.width && !isRed(picture, x, 100)) ++x;
            places.push_back(x - 128);
        }
        return places;
    }

    static constexpr uint32_t viewMatrix = 0x4C0;
    std::vector<RenderPicture> pictures;
};

using Places = std::vector<uint32_t>;

} // namespace

TEST_F(InBetweenFrames, FollowWhatMoves) {
    drawAt(0);
    drawAt(30);
    takePlaces();
    const Timestamp start = now();
    drawAt(60);
    EXPECT_EQ(takePlaces(), (Places{30, 40, 50, 60}));
    EXPECT_GE(elapsedSeconds(start), 0.33) << "evenly over time";

    // Shown again for a dot that the processor painted.
    memory.write16(image, 0xFFFF);
    screen.show(image);
    EXPECT_EQ(takePlaces(), (Places{60, 60}));
}

TEST_F(InBetweenFrames, AreMadeOfAllListsTogether) {
    const auto drawBoth = [this](float x) {
        drawWorld(x);
        draw(begin + primitiveOnly + Commands{{0xFA000000, 0x0000FFFF}} + square + end, list + 0x8000);
        screen.show(image);
    };
    drawBoth(0);
    drawBoth(30);
    takePlaces();
    drawBoth(60);
    for (const RenderPicture& picture : pictures)
        EXPECT_EQ(picture.pixels[(15 * picture.width + 15) * 4], 255) << "the blue square is in each";
    EXPECT_EQ(takePlaces(), (Places{30, 40, 50, 60}));
}

/// Games that draw every second time send lists without a draw in between.
TEST_F(InBetweenFrames, PassOverListsThatDrawNothing) {
    for (const float x : {0, 30, 60}) {
        takePlaces();
        drawAt(x);
        draw(lists::head + end);
        screen.application.endFrame();
    }
    EXPECT_EQ(takePlaces(), (Places{30, 40, 50, 60}));
}

TEST_F(InBetweenFrames, LeaveOutWhatAPresetHoldsStill) {
    Presets& presets = screen.application.presets;
    presets.drawCalls["all"].materialPresetName = "still";
    presets.materials["still"].interpolationEnabled = false;
    for (const float x : {0, 30, 60}) {
        takePlaces();
        drawAt(x);
    }
    EXPECT_EQ(takePlaces(), (Places{30, 60, 60, 60}));
}

TEST_F(InBetweenFrames, FollowTheCameraButNotItsCuts) {
    const auto moveCamera = [this](float x) {
        memory.writeMatrix(viewMatrix, translationMatrix({x, 0, 0}));
        drawAt(0);
        return takePlaces();
    };
    moveCamera(30);
    moveCamera(0);
    EXPECT_EQ(moveCamera(60), (Places{0, 20, 40, 60}));
    memory.writeMatrix(viewMatrix, translationMatrix({200, 0, 0}));
    drawAt(-100);
    EXPECT_EQ(takePlaces(), (Places{60, 100, 100, 100}));
}

TEST_F(InBetweenFrames, BeginWithWhatTheImageHolds) {
    drawAt(0, fill(0xFFFFFFFF));
    for (const float x : {30, 60}) drawAt(x, {});
    for (const RenderPicture& picture : takePictures()) {
        if (picture.width == 0) continue;
        EXPECT_EQ(picture.pixels[0], 255);
        EXPECT_TRUE(isRed(picture, 130, 100)) << "drawn in the first frame";
    }
}
