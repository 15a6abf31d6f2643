/*
 * Draws fill and texture rectangles through a fake console and checks what is recorded for them:
 * the rectangle, its texture coordinates, texel ranges, drawn areas and projections. The fixture's
 * constructor sets a 16-bit image 320 pixels wide and tile 2, so that a test can draw at once.
 * Results are then read from the current draw call or from the end of the recorded arrays.
 * Rectangle coordinates are quarter pixels, so 1280 is the image's right edge.
 */
#include "tests/renderer/hle/fake_console.hpp"

#include <gtest/gtest.h>

using namespace Ulvo;

namespace {

struct Rectangles : testing::Test {
    FakeConsole console;
    State& state = console.state;
    RDP& rdp = state.rdp;
    const DrawCall& drawn = state.drawCall;

    Rectangles() {
        rdp.setColorImage(FormatRGBA, Size16Bit, 320, 0x100000);
        rdp.setCombine(0xFFFCF279FCFFFFFF); // the texture alone
        rdp.setTile(2, {.siz = Size16Bit, .line = 8});
    }

    void setCycle(CycleType cycle) { rdp.setOtherMode(uint32_t(cycle) << 20, 0); }

    /// The texture's corners on the screen: upper left, upper right, lower left, lower right.
    std::array<float2, 4> texCoords() const {
        // A rectangle is recorded as two triangles that share the upper right and lower left
        // corners, so the last six entries belong to the newest one. One must have been drawn
        // already, or the subtraction goes below zero.
        const auto& all = state.drawData().rawTexCoords;
        const float2* first = &all[all.size() - 6];
        EXPECT_EQ(first[1], first[4]);
        EXPECT_EQ(first[2], first[5]);
        return {first[0], first[1], first[2], first[3]};
    }
    const DrawCallTile& tile() const { return state.drawData().drawCallTiles[drawn.rdpTileIndex]; }
};

using Corners = std::array<float2, 4>;

} // namespace

TEST_F(Rectangles, HaveTheLastPixelInFillAndCopyMode) {
    // Fill mode widens to whole pixels and includes the last one: 1 goes down to 0, and 1276 / 4 =
    // 319 is still drawn, so the edge becomes 320 * 4 = 1280.
    setCycle(CycleType::Fill);
    rdp.fillRect({1, 2, 1276, 956});
    EXPECT_EQ(drawn.rect, (FixedRect{0, 0, 1280, 960})) << "all of it, since it may be enlarged";
    setCycle(CycleType::One);
    rdp.fillRect({1, 2, 1276, 956});
    EXPECT_EQ(drawn.rect, (FixedRect{1, 2, 1276, 956}));
}

// A step of 1024 is one texel per pixel, and starts are in 1/32 texel. In the third row s starts
// at -64 / 32 = -2 and gains 16 * 0.5 = 8, which ends at 6. In copy mode 60 still means 16 pixels,
// as the last is included, and a step of 4096 is one texel per pixel.
TEST_F(Rectangles, TakeTheirTextureFromAStartByASteps) {
    const struct {
        CycleType cycle;
        FixedRect rect;
        RectTexture texture;
        Corners corners;
    } cases[]{
        {CycleType::One, {0, 0, 64, 32}, {.dsdx = 1024, .dtdy = 1024}, {{{0, 0}, {16, 0}, {0, 8}, {16, 8}}}},
        {CycleType::One,
         {0, 0, 64, 32},
         {.dsdx = 1024, .dtdy = 1024, .flip = true},
         {{{0, 0}, {0, 16}, {8, 0}, {8, 16}}}},
        {CycleType::One,
         {0, 0, 64, 32},
         {.s = -64, .t = 48, .dsdx = 512, .dtdy = -1024},
         {{{-2, 1.5f}, {6, 1.5f}, {-2, -6.5f}, {6, -6.5f}}}},
        {CycleType::Copy, {0, 0, 60, 28}, {.dsdx = 4096, .dtdy = 1024}, {{{0, 0}, {16, 0}, {0, 8}, {16, 8}}}},
        // A start between two rows moves the texture by a row's step.
        {CycleType::One, {0, 2, 64, 34}, {.dsdx = 1024, .dtdy = 1024}, {{{0, 1}, {16, 1}, {0, 9}, {16, 9}}}},
    };
    for (const auto& c : cases) {
        setCycle(c.cycle);
        rdp.texRect(c.rect, 2, c.texture);
        const Corners corners = texCoords();
        for (int i = 0; i < 4; ++i)
            EXPECT_EQ(corners[i], c.corners[i])
                << "row " << &c - cases << " corner " << i << ": " << corners[i].x << ' ' << corners[i].y;
    }
}

// The scissor starts at pixel (10, 2) and the rectangle ends at (16, 8), which at one texel per
// pixel gives the ranges expected for s and t.
TEST_F(Rectangles, CountOnlyVisibleTexels) {
    rdp.setScissor(0, {40, 8, 80, 400});
    rdp.texRect({0, 0, 64, 32}, 2, {.dsdx = 1024, .dtdy = 1024});
    EXPECT_EQ(tile().minS, 10);
    EXPECT_EQ(tile().maxS, 16);
    EXPECT_EQ(tile().minT, 2);
    EXPECT_EQ(tile().maxT, 8);
    EXPECT_EQ(state.currentPair().drawnColorRect, (FixedRect{40, 8, 64, 32}));

    // Draws in the same state share their tile.
    state.setChangeBit(Change::Texture);
    rdp.texRect({0, 0, 64, 32}, 2, {.dsdx = 1024, .dtdy = 1024, .flip = true});
    EXPECT_EQ(tile().minS, 2) << "flipped, rows go along s";
    EXPECT_EQ(tile().maxS, 8);
    state.setChangeBit(Change::Texture);
    // This one ends at pixel 5, left of the scissor's edge at 10; an empty range has its minimum
    // above its maximum.
    rdp.texRect({0, 0, 20, 32}, 2, {.dsdx = 1024, .dtdy = 1024});
    EXPECT_GT(tile().minS, tile().maxS) << "nothing of it shows";
}

// Origins count the screen's width as 1024, which is 1280 quarter pixels here. From the right
// origin, -200 becomes 1080, and 0 with an offset of -64 becomes 1216. NoOrigin leaves a
// coordinate as given.
TEST_F(Rectangles, FollowTheEdgesOfAWiderScreen) {
    constexpr uint16_t left = 0, middle = 512, right = 1024;
    const struct {
        RectAlign align;
        FixedRect rect, aligned;
    } cases[]{
        {{.leftOrigin = right, .rightOrigin = right, .rightOffset = -64}, {-200, 0, 0, 40}, {1080, 0, 1216, 40}},
        {{.leftOrigin = middle, .rightOrigin = right, .topOffset = 4, .bottomOffset = 8},
         {0, 0, 0, 40},
         {640, 4, 1280, 48}},
        {{.leftOrigin = left, .rightOrigin = NoOrigin}, {8, 0, 40, 40}, {8, 0, 40, 40}},
    };
    for (const auto& c : cases) {
        rdp.setRectAlign(c.align);
        rdp.fillRect(c.rect);
        EXPECT_EQ(drawn.rect, c.aligned);
        rdp.setScissorAlign(c.align);
        rdp.setScissor(0, c.rect);
        EXPECT_EQ(rdp.scissorStack.top().rect, c.aligned);
        rdp.setScissorAlign({});
        rdp.setScissor(0, {0, 0, 4000, 4000});
    }
    // The limits apply after the origin: the left edge lands on 1280 and is held to 600, and the
    // right one is raised to 100. The scissor is then inside out and shows nothing.
    rdp.setScissorAlign({.leftOrigin = right, .minX = 100, .minY = 10, .maxX = 600, .maxY = 60});
    rdp.setScissor(0, {0, 0, 40, 80});
    EXPECT_EQ(rdp.scissorStack.top().rect, (FixedRect{600, 10, 100, 60}));

    state.resetTaskOverrides(); // as at the end of a frame
    rdp.setScissor(0, {0, 0, 40, 80});
    rdp.fillRect({0, 0, 40, 40});
    EXPECT_EQ(rdp.scissorStack.top().rect, (FixedRect{0, 0, 40, 80}));
    EXPECT_EQ(drawn.rect, (FixedRect{0, 0, 40, 40}));
}

TEST_F(Rectangles, EmptyOnesLeaveNoTrace) {
    state.changeBits = 0;
    for (const FixedRect& rect : {FixedRect{40, 0, 40, 40}, FixedRect{0, 40, 40, 40}, FixedRect{44, 0, 40, 40}})
        rdp.fillRect(rect);
    EXPECT_TRUE(rdp.colorImageChanged) << "no framebuffer pair was started";
    EXPECT_EQ(state.drawData().framebufferPairs.size(), 0u);
    EXPECT_TRUE(state.drawData().rawPositions.empty());
}

TEST_F(Rectangles, AndTrianglesInPlaceHaveProjectionsOfTheirOwn) {
    const std::array<float4, 6> positions{
        {{1.5f, 2, 0, 1}, {10, 2, 0, 1}, {1.5f, 8.25f, 0, 1}, {4, 4, 0, 1}, {5, 4, 0, 1}, {4, 5, 0, 1}}};
    const std::array<float2, 6> texCoords{};
    const std::array<float4, 6> colors{};
    rdp.fillRect({0, 0, 4, 4});
    rdp.fillRect({4, 0, 8, 4});
    // Nothing changes between the two calls, so they share a draw call, which flushDrawCall closes
    // before the lists are read.
    rdp.drawTriangles(1, positions.data(), texCoords.data(), colors.data(), 2, 0);
    rdp.drawTriangles(1, positions.data() + 3, texCoords.data(), colors.data(), 2, 0);
    state.flushDrawCall();
    const auto& projections = state.currentPair().projections;
    ASSERT_EQ(projections.size(), 2u);
    EXPECT_EQ(projections[0].type, ProjectionType::Rectangle);
    EXPECT_EQ(projections[0].drawCalls.size(), 2u);
    EXPECT_EQ(projections[1].type, ProjectionType::Triangle);
    ASSERT_EQ(projections[1].drawCalls.size(), 1u);
    EXPECT_EQ(projections[1].drawCalls[0].triangleCount, 2u);
    // The lower right corner comes from the triangles: x = 10 gives 40, and y = 8.25 is rounded up
    // to 9 rows, which gives 36.
    EXPECT_EQ(state.currentPair().drawnColorRect, (FixedRect{0, 0, 40, 36}));
}
