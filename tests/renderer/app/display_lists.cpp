/// Display lists on their whole way: what they leave in the console's memory, and what is then on the screen.
#include "tests/renderer/app/drawn_lists.hpp"

namespace {

/// Blended colours may be a step of five bits off.
void expectNear(uint16_t color, uint16_t expected) {
    // The shifts reach red, green and blue, five bits each. The alpha bit at the bottom is not
    // compared.
    for (const int shift : {11, 6, 1})
        EXPECT_NEAR(color >> shift & 31, expected >> shift & 31, 1) << std::hex << color << " for " << expected;
}

} // namespace

// Each `draw` works on the picture that the one before it left, and the later checks count on
// that.
TEST_F(DrawnLists, Rectangles) {
    draw(lists::head + fill(0xF801F801) + end);
    for (uint32_t y = 0; y < 240; ++y)
        for (uint32_t x = 0; x < 320; ++x) ASSERT_EQ(pixel(x, y), red) << x << ", " << y;

    // The scissor is in quarter pixels: 0x40 and 0x80 are 16 and 32. The fill covers the whole
    // picture but may change pixels 16 to 31 on each axis and no others.
    draw(lists::head + Commands{{0xED040040, 0x00080080}} + fill(0x07C107C1) + end);
    for (uint32_t y = 0; y < 240; ++y)
        for (uint32_t x = 0; x < 320; ++x)
            ASSERT_EQ(pixel(x, y), x / 16 == 1 && y / 16 == 1 ? green : red) << x << ", " << y;

    draw(begin + primitiveOnly + Commands{{0xFA000000, 0x0000FFFF}} + square + end);
    // The first and last pixel inside the square, then the neighbours just outside, which are
    // still red from the first list.
    for (const uint32_t p : {10, 19}) EXPECT_EQ(pixel(p, p), blue);
    for (const uint32_t x : {9, 20}) EXPECT_EQ(pixel(x, 10), red);
}

TEST_F(DrawnLists, Textures) {
    // The sixteen texels all differ, and swapping x and y changes them, so a wrong row or a flip
    // is noticed. Odd columns have the alpha bit: x = 1, y = 2 gives 9, 18, 15 and 1, which is
    // 0x4C9F.
    const auto texel = [](uint32_t x, uint32_t y) {
        return uint16_t(x * 9 << 11 | y * 9 << 6 | (x ^ y) * 5 << 1 | (x & 1));
    };
    for (uint32_t i = 0; i < 16; ++i) memory.write16(texture + 2 * i, texel(i % 4, i / 4));
    const uint16_t alpha = 1;
    // Compares the four by four pixels from 20, 20 on with the alpha bit set on both sides, so
    // that it does not count. The pixel to the right of them must still be red.
    const auto check = [&](const char* what, auto&& expected) {
        for (uint32_t y = 0; y < 4; ++y)
            for (uint32_t x = 0; x < 4; ++x)
                EXPECT_EQ(pixel(20 + x, 20 + y) | alpha, expected(x, y) | alpha) << what << " " << x << ", " << y;
        EXPECT_EQ(pixel(24, 20), red) << what;
    };
    // From here on this list hides the colour of the same name, which is why the colour is written
    // `::red` below.
    const Commands red = lists::head + fill(0xF801F801);
    draw(red + begin + smallTexture + Commands{{0xE4060060, 0x00050050}} + texelSteps + end);
    check("as it is", texel);
    draw(red + begin + smallTexture + Commands{{0xE5060060, 0x00050050}} + texelSteps + end);
    check("flipped", [&](uint32_t x, uint32_t y) { return texel(y, x); });
    // Copying includes the last pixel, so the rectangle ends at 0x5C / 4 = 23 instead of 24, and
    // the step of 0x1000 is four texels at a time.
    draw(red + begin + smallTexture +
         Commands{{0xE3000A01, 0x00200000},
                  {0xE2001E01, 1},
                  {0xE405C05C, 0x00050050},
                  {0xE1000000, 0},
                  {0xF1000000, 0x10000400}} +
         end);
    // Even columns have no alpha, so the red below them stays.
    check("copied where it is opaque", [&](uint32_t x, uint32_t y) { return x & 1 ? texel(x, y) : ::red; });

    // Sixteen colours behind the texels of four bits.
    for (uint32_t i = 0; i < 16; ++i) memory.write16(texture + 0x1000 + 2 * i, uint16_t(i << 12 | i << 7 | 1));
    // Two texels share a byte, the left one in the upper half: byte 3 is 0x67. The texels count
    // from 0 to 15, so each colour is used once.
    for (uint32_t i = 0; i < 8; ++i) memory.write8(texture + i, uint8_t((2 * i) << 4 | (2 * i + 1)));
    draw(red + begin +
         Commands{{0xFD100000, texture + 0x1000},
                  {0xF5000100, 0x07000000},
                  {0xF0000000, 0x0703C000},
                  {0xFD480001, texture},
                  {0xF5480200, 0x07000000},
                  {0xF4000000, 0x0700400C},
                  {0xF5400200, 0x00080200},
                  {0xF2000000, 0x0000C00C},
                  {0xE3001001, 0x00008000}} +
         texelOnly + Commands{{0xE3001201, 0}, {0xE4060060, 0x00050050}} + texelSteps + end);
    check("with a palette", [](uint32_t x, uint32_t y) {
        // Colour i has 2 * i in both red and green: i << 12 is the same as 2 * i << 11. The alpha
        // bit can be left out because `check` ignores it.
        const uint32_t i = y * 4 + x;
        return uint16_t(i << 12 | i << 7);
    });
}

/// Near by, a surface shows its detail texture. The first of its own textures is the tile behind that.
TEST_F(DrawnLists, DetailTexturesAreSeenNearBy) {
    // Each texture has a single colour, so one pixel tells which of the two was used.
    for (uint32_t i = 0; i < 16; ++i) {
        memory.write16(texture + 2 * i, green);
        memory.write16(texture + 0x100 + 2 * i, blue);
    }
    const Commands second{{0xFD100003, texture + 0x100},
                          {0xF5100240, 0x07000000},
                          {0xF4000000, 0x0700C00C},
                          {0xF5100240, 0x01080200},
                          {0xF2000000, 0x0100C00C}};
    const Commands detail{{0xE3000F00, 0x10000}, {0xE3000D01, 0x40000}}, rectangle{{0xE4060060, 0x00050050}};
    // A step of 0x0400 is one texel a pixel. At half of that the surface is near and its detail is
    // seen, while at one or two texels a pixel the tile behind it is.
    for (const auto& [step, expected] : {std::pair(0x02000200u, green), {0x04000400u, blue}, {0x08000800u, blue}}) {
        draw(lists::head + fill(0xF801F801) + begin + smallTexture + second + detail + rectangle +
             Commands{{0xE1000000, 0}, {0xF1000000, step}} + end);
        EXPECT_EQ(pixel(21, 21), expected) << std::hex << step;
    }
}

TEST_F(DrawnLists, Triangles) {
    // The background is black with its alpha bit set, so an untouched pixel reads 1.
    const Commands black = lists::head + fill(0x00010001), scene = begin + flatView + shadeOnly + loadVertices;
    draw(black + scene + triangle + end);
    EXPECT_EQ(pixel(140, 100), red);
    EXPECT_EQ(pixel(127, 100), 1);
    EXPECT_EQ(pixel(190, 150), 1);

    const Commands culling{{0xD9000000, 0x00200404}};
    draw(black + scene + culling + triangle + end);
    EXPECT_EQ(pixel(140, 100), red);
    // The same culling that kept the triangle above must drop it when its corners run the other
    // way round.
    draw(black + scene + culling + reversedTriangle + end);
    EXPECT_EQ(pixel(140, 100), 1) << "seen from behind";

    // Moved after it was transformed: the first triangle stays.
    draw(black + scene + triangle + Commands{{0x02180000, 0x03E80280}} + triangle + end);
    EXPECT_EQ(pixel(140, 100), red);
    EXPECT_EQ(pixel(200, 120), red);

    // Half green over red.
    setVertices(vertices, 0x00FF0080, 0);
    draw(lists::head + fill(0xF801F801) + begin + Commands{{0xE200001C, 0x00504240}} + flatView + shadeOnly +
         loadVertices + triangle + end);
    // An alpha of 0x80 is about one half, which leaves 15 of 31 for both red and green. Rounding
    // may go either way, hence the tolerance.
    expectNear(pixel(140, 100), 0x7BC1);
    EXPECT_EQ(pixel(127, 100), red);
}

TEST_F(DrawnLists, Depth) {
    // Fills the depth image as if it were a picture, with 0xFFFC as the farthest depth.
    const Commands farthest = lists::head + Commands{{0xFF10013F, depthImage}} + fill(0xFFFCFFFC);
    const Commands scene = begin + Commands{{0xE200001C, 0x0F0A4030}, {0xD9000000, 0x00200005}} + flatView +
                           Commands{{0xD9000000, 0x00200005}} + shadeOnly;
    const Commands near = loadVertices + triangle, far = loadOthers + triangle;
    // The nearer triangle has to win whether it is drawn first or last. Its depth must also be
    // stored, while pixels beside it keep the cleared value.
    for (const bool nearFirst : {true, false}) {
        draw(farthest + lists::head + fill(0x00010001) + scene + (nearFirst ? near + far : far + near) + end);
        EXPECT_EQ(pixel(140, 100), red) << nearFirst;
        EXPECT_LT(screen.pixel(depthImage, 140, 100), 0xFFFC);
        EXPECT_EQ(screen.pixel(depthImage, 120, 100), 0xFFFC);
    }

    // The square takes its depth from a command instead of from corners, at 0x7FFF, the greatest
    // one there is.
    const Commands backdrop =
        Commands{{0xEF000CF0, 0x0F0A4034}, {0xEE000000, 0x7FFF0000}, {0xFA000000, 0x00FF00FF}} + primitiveOnly + square;
    draw(farthest + lists::head + fill(0x00010001) + backdrop + end);
    EXPECT_EQ(pixel(15, 15), green) << "nothing is as far away as a cleared image";

    setVertices(vertices + 0x200, 0x00FF00FF, 64);
    // A decal is drawn where its depth agrees with the stored one. It therefore shows on the far
    // triangle but not on the near one, whose depth is different.
    const Commands onlyDecals{{0xE200001C, 0x0F0A4C30}}, decal = Commands{{0x01003006, vertices + 0x200}} + triangle;
    draw(farthest + lists::head + fill(0x00010001) + scene + far + onlyDecals + decal + end);
    EXPECT_EQ(pixel(140, 100), green);
    draw(farthest + lists::head + fill(0x00010001) + scene + near + onlyDecals + decal + end);
    EXPECT_EQ(pixel(140, 100), red) << "it lies on something else";
}

TEST_F(DrawnLists, AreAsNoisyAsTheySay) {
    // The image has 32 bits a pixel here, so that small changes to the grey are not lost in
    // rounding.
    const Commands deepImage{{0xFF18013F, image}}, noise{{0xE3001801, 0x80}};
    for (const uint32_t strength : {1024, 0}) {
        draw(begin + deepImage + noise + Commands{{0xE0554C56, 0x10000064}, {0x6400002B, strength}} + primitiveOnly +
             Commands{{0xFA000000, 0x808080FF}} + square + end);
        uint32_t noisyPixels = 0;
        for (uint32_t i = 0; i < 100; ++i)
            noisyPixels += memory.read32(image + ((10 + i / 10) * 320 + 10 + i % 10) * 4) != 0x808080FF;
        // Works both ways: strength 0 must leave every pixel exactly grey, and 1024 must change at
        // least one.
        EXPECT_EQ(noisyPixels > 0, strength > 0) << strength << ": " << noisyPixels;
    }
}

TEST_F(DrawnLists, CallEachOther) {
    // The inner list has its own end, which returns to the caller. The caller then goes on with
    // another colour and a second rectangle, from 30 to 40.
    const Commands inner = Commands{{0xFA000000, 0x00FF00FF}} + square + lists::end;
    std::memcpy(memory + 0x310000, inner.data(), inner.size() * sizeof inner[0]);
    draw(lists::head + fill(0xF801F801) + begin + primitiveOnly +
         Commands{{0xDE000000, 0x310000}, {0xFA000000, 0x0000FFFF}, {0xF60A00A0, 0x00078078}} + end);
    EXPECT_EQ(pixel(15, 15), green);
    EXPECT_EQ(pixel(35, 35), blue);

    testing::internal::CaptureStderr();
    // A list that calls itself has to be reported instead of being followed for ever, and the next
    // list must draw as usual.
    draw({{0xDE000000, list}});
    EXPECT_NE(testing::internal::GetCapturedStderr(), "");
    draw(begin + primitiveOnly + Commands{{0xFA000000, 0x0000FFFF}} + square + end);
    EXPECT_EQ(pixel(15, 15), blue);
}

/// The game loads what it drew as a texture, with and without a detour through its memory.
TEST_F(DrawnLists, DrawnImagesAsTextures) {
    constexpr uint32_t other = 0x180000;
    for (const bool onGPU : {true, false}) {
        screen.application.emulatorConfig.copyWithGPU = onGPU;
        // The picture is red and the other image green, so green at 21, 21 can only have come
        // through the texture. The tile starts at texel 0x28 / 4 = 10, and the rectangle's
        // coordinates start there too: 0x140 / 32 = 10.
        draw(lists::head + fill(0xF801F801) + Commands{{0xFF10013F, other}} + fill(0x07C107C1) + begin +
             Commands{{0xFD10013F, other},
                      {0xF5105000, 0x07000000},
                      {0xF4028028, 0x0704C04C},
                      {0xF5105000, 0},
                      {0xF2028028, 0x0004C04C}} +
             texelOnly +
             Commands{{0xE3001201, 0}, {0xE4060060, 0x00050050}, {0xE1000000, 0x01400140}, {0xF1000000, 0x04000400}} +
             end);
        EXPECT_EQ(pixel(21, 21), green) << onGPU;
        EXPECT_EQ(pixel(30, 30), red) << onGPU;
    }
}

TEST_F(DrawnLists, KeepWhatTheProcessorPaints) {
    draw(lists::head + fill(0xF801F801) + end);
    // Showing the picture before the processor writes to it makes sure that a picture already
    // drawn and shown takes up the change.
    screen.show(image);
    for (uint32_t x = 0; x < 320; ++x) memory.write16(image + (50 * 320 + x) * 2, 0xFFFF);
    Picture picture = screen.show(image);
    EXPECT_EQ(picture.at(100, 50), (std::array<uint8_t, 3>{255, 255, 255})) << "shown at once";

    draw(begin + primitiveOnly + Commands{{0xFA000000, 0x00FF00FF}} + square + end);
    EXPECT_EQ(pixel(100, 50), 0xFFFF);
    picture = screen.show(image);
    EXPECT_EQ(picture.at(100, 50), (std::array<uint8_t, 3>{255, 255, 255}));
    EXPECT_EQ(picture.at(15, 15), (std::array<uint8_t, 3>{0, 255, 0}));
    EXPECT_EQ(picture.at(100, 60), (std::array<uint8_t, 3>{255, 0, 0}));
}
