/*
 * Builds small frames by calling the RDP state directly, submits them, and checks what the
 * submission works out: how far a tile reaches, which warnings it earns, whether a drawn image can
 * serve as its texture, and where framebuffer copies are queued. The fixture's constructor leaves
 * scissor, combiner and other mode ready for drawing. A test then draws the source image, loads
 * from it and draws tiles, in that order, because a load can only find an image that was drawn
 * before it. A second frame needs startRecording first; it is given the same recording, so
 * references into it stay in use.
 */
#include "fake_console.hpp"

#include <gtest/gtest.h>

using namespace Ulvo;

namespace {

// At 320 by 240 pixels of 16 bits an image takes 0x25800 bytes, so the two don't overlap and
// drawing one can't change the other.
constexpr uint32_t image = 0x100000, source = 0x180000;
constexpr uint64_t usesTexel0 = 1ull << 5; // one cycle, colour input a

class SubmittedLists : public testing::Test {
protected:
    SubmittedLists() {
        // Tile warnings are gathered only in developer mode, as the end of the first test shows.
        developer.developerMode = true;
        state.core.userConfig = &developer;
        // Rectangles are in quarter pixels, so 320 * 4 is the right edge of a 320 pixel wide
        // screen.
        rdp.setScissor(0, {0, 0, 320 * 4, 240 * 4});
        rdp.setCombine(usesTexel0);
        rdp.setOtherMode(0, 0);
    }

    void drawSource() {
        rdp.setColorImage(FormatRGBA, Size16Bit, 320, source);
        // The source is filled without sampling a texture. The combiner is put back afterwards
        // because drawTile relies on it.
        rdp.setCombine(0);
        rdp.fillRect({0, 0, 320 * 4, 240 * 4});
        rdp.setCombine(usesTexel0);
    }
    /// The first 32 by 32 pixels.
    void loadSource() {
        rdp.setTextureImage(FormatRGBA, Size16Bit, 320, source);
        // A row of 32 texels of 16 bits is 64 bytes, which makes 8 words of 64 bits. The load
        // below names its last texel, 31, in quarter texels, and so covers 32.
        rdp.setTile(7, {.siz = Size16Bit, .line = 8});
        rdp.loadTile(7, 0, 0, 31 * 4, 31 * 4);
        rdp.setColorImage(FormatRGBA, Size16Bit, 320, image);
    }
    /// As large as what it shows, from texel `first` on.
    void drawTile(const TileDescriptor& tile, int first, int width, int height) {
        rdp.tiles[0] = tile;
        // The tile was written straight into the array, so the change has to be announced by hand
        // for the next draw call to take it up.
        state.setChangeBit(Change::Texture);
        // Texture coordinates count 32 to a texel and the steps 1024 to a texel, so this samples
        // one texel per pixel. A first texel of -10 becomes -320.
        rdp.texRect({0, 0, width * 4, height * 4}, 0,
                    {.s = int16_t(first * 32), .t = int16_t(first * 32), .dsdx = 1024, .dtdy = 1024});
    }

    FakeConsole console;
    State& state = console.state;
    RDP& rdp = state.rdp;
    UserConfiguration developer;
};

} // namespace

TEST_F(SubmittedLists, WarnsOfTilesThatCannotBeMeantSo) {
    rdp.setColorImage(FormatRGBA, Size16Bit, 320, image);
    const std::string leftBehindRight = "The tile uses horizontal clamp, but the left coordinate is a higher value "
                                        "than the right coordinate. Only one column of pixels can be used.",
                      topBelowBottom = "The tile uses vertical clamp, but the top coordinate is a higher value than "
                                       "the bottom coordinate. Only one row of pixels can be used.",
                      tooLarge = "The tile can sample more bytes than what TMEM can hold due to using a big mask or "
                                 "big clamp coordinates. Unable to provide a fast path for texture sampling.";
    // Edges are in quarter texels: from 40 to 20 is from texel 10 back to 5, which leaves one
    // column unless a mask repeats the tile, 5 giving 32 texels. A mask of 13 allows 8192 texels,
    // yet only the 32 that are sampled count. Both tiles that are too large need 8192 bytes, 64 *
    // 32 * 4 and 64 * 64 * 2, where TMEM has 4096.
    const struct {
        const char* what;
        TileDescriptor tile;
        int width, height;
        std::vector<std::string> warnings;
        uint16_t reachedWidth, reachedHeight;
    } cases[] = {
        {"edges exchanged",
         {.siz = 1, .line = 4, .uls = 40, .ult = 40, .lrs = 20, .lrt = 20},
         8,
         8,
         {leftBehindRight, topBelowBottom},
         1,
         1},
        {"which doesn't matter when it repeats",
         {.siz = 1, .line = 4, .masks = 5, .maskt = 5, .uls = 40, .ult = 40, .lrs = 20, .lrt = 20},
         8,
         8,
         {},
         32,
         32},
        {"endless, but sampled where there is something",
         {.siz = 2, .line = 8, .masks = 13, .maskt = 14},
         32,
         32,
         {},
         32,
         32},
        {"endless colours of 32 bits", {.siz = 3, .line = 16, .masks = 13, .maskt = 13}, 64, 32, {tooLarge}, 64, 32},
        {"larger than TMEM", {.siz = 2, .line = 16, .masks = 6, .maskt = 6}, 8, 8, {tooLarge}, 64, 64},
    };
    for (const auto& c : cases) drawTile(c.tile, 0, c.width, c.height);
    console.submission.submitList();

    const WorkloadDrawData& frame = state.drawData();
    // Warnings come in the order of the draws, so one iterator walks along with the cases. It must
    // stand at the end after the loop, or there was a warning that no case expects.
    auto warning = frame.warnings.begin();
    for (uint32_t i = 0; i < std::size(cases); ++i) {
        const auto& c = cases[i];
        EXPECT_EQ(frame.drawCallTiles[i].width, c.reachedWidth) << c.what;
        EXPECT_EQ(frame.drawCallTiles[i].height, c.reachedHeight) << c.what;
        for (const std::string& text : c.warnings) {
            ASSERT_NE(warning, frame.warnings.end()) << c.what;
            EXPECT_EQ(warning->kind, Warning::Kind::TextureTile);
            EXPECT_EQ(warning->index, i);
            EXPECT_EQ(warning->message, "Texture tile #" + std::to_string(i) + ": " + text) << c.what;
            ++warning;
        }
    }
    EXPECT_EQ(warning, frame.warnings.end());

    developer.developerMode = false;
    state.startRecording(state.drawData());
    for (const auto& c : cases) drawTile(c.tile, 0, c.width, c.height);
    console.submission.submitList();
    EXPECT_TRUE(state.drawData().warnings.empty());
}

TEST_F(SubmittedLists, DrawnImagesAreTexturesWhereTheyHoldAllThatIsSampled) {
    const struct {
        const char* what;
        uint8_t mask;
        int first, size;
        bool onGPU;
        uint16_t last = 31; // texel of the tile
    } cases[] = {
        {"all of it", 0, 0, 32, true},           {"a texel more than there is", 0, 0, 33, false, 32},
        {"repeated", 5, -10, 50, true},          {"a part of what could repeat", 6, 0, 32, true},
        {"more than there is", 6, 0, 40, false}, {"more than there is, on the other side", 6, -1, 20, false},
    };
    drawSource();
    loadSource();
    // The load has 32 by 32 texels. With a mask of 5, texel -10 wraps to 22 and stays inside. With
    // a mask of 6, texels 32 to 39 lie outside, and -1 wraps to 63, which does too.
    for (const auto& c : cases)
        drawTile({.siz = 2,
                  .line = 8,
                  .masks = c.mask,
                  .maskt = c.mask,
                  .lrs = uint16_t(c.last * 4),
                  .lrt = uint16_t(c.last * 4)},
                 c.first, c.size, c.size);
    console.submission.submitList();
    // Filling the source has left no tile behind, so tile i belongs to case i.
    for (size_t i = 0; i < std::size(cases); ++i)
        EXPECT_EQ(state.drawData().drawCallTiles[i].fromFramebuffer, cases[i].onGPU) << cases[i].what;
    EXPECT_TRUE(state.drawData().framebufferPairs.back().hasDrawnImage) << "it reads what the first pair drew";
}

/// Nothing of the frame is drawn after the load, but the next one may draw with it.
TEST_F(SubmittedLists, CopiesForTheNextFrameAreMadeLast) {
    drawSource();
    loadSource();
    console.submission.submitList();
    const auto& pairs = state.drawData().framebufferPairs;
    ASSERT_EQ(pairs.size(), 1u);
    EXPECT_TRUE(pairs[0].framebufferOperations.empty());
    EXPECT_EQ(pairs[0].followingOperations.size(), 1u);

    // The source isn't drawn again, so the load depends on the image being remembered from the
    // frame before.
    state.startRecording(state.drawData());
    loadSource();
    console.submission.submitList();
    ASSERT_EQ(pairs.size(), 1u) << "a frame that draws nothing copies all the same";
    // Which of the two lists holds the copy doesn't matter here, as the pair has no draw call that
    // it could come before or after.
    EXPECT_EQ(pairs[0].framebufferOperations.size() + pairs[0].followingOperations.size(), 1u);
}
