/*
 * Checks how texture loads are recorded and what replaying them puts into the 4096 bytes of TMEM.
 * A test sets an image and a tile, issues a load, replays what was recorded and compares rdp.tmem
 * with an array that it computes byte by byte. Others cover loads that are refused, warnings, and
 * loads from what the current framebuffer pair has drawn. Tile lines and TMEM positions are in
 * 8-byte words, tile rectangles in quarter texels.
 */
#include "tests/renderer/hle/fake_console.hpp"

#include <gtest/gtest.h>

using namespace Ulvo;

namespace {

constexpr uint32_t image = 0x400000;

/// Memory whose bytes can be told apart: each is a mix of its address.
struct TextureLoads : testing::Test {
    FakeConsole console;
    State& state = console.state;
    RDP& rdp = state.rdp;
    std::array<uint8_t, 4096> expected{};

    TextureLoads() {
        for (uint32_t i = 0; i < 0x20000; ++i) console.memory.write8(image + i, source(image + i));
        rdp.tmem.fill(0);
    }

    // Neighbours within a page of 256 bytes differ by 7, and the next page adds 31, so a wrong
    // column or row shows. The value at image + 1 is 7 + 0 + 0x40 = 71.
    static uint8_t source(uint32_t address) { return uint8_t(address * 7 + (address >> 8) * 31 + (address >> 16)); }

    void replay() {
        for (const LoadOperation& operation : state.drawData().loadOperations) rdp.replayLoad(operation);
    }

    void expectTMEM(const std::string& what) {
        for (uint32_t i = 0; i < 4096; ++i)
            if (rdp.tmem[i] != expected[i]) {
                ADD_FAILURE() << what << ": byte " << i << " is " << int(rdp.tmem[i]) << ", not " << int(expected[i]);
                return;
            }
    }
};

} // namespace

TEST_F(TextureLoads, TilesOfAllSizes) {
    const struct {
        uint8_t fmt, siz;
        uint16_t line, tmem;
        uint32_t left, top, width, height; // texels
    } cases[]{
        {FormatI, Size8Bit, 4, 0, 0, 0, 32, 32},
        {FormatRGBA, Size16Bit, 8, 0, 0, 0, 32, 32},
        {FormatRGBA, Size16Bit, 8, 5, 4, 3, 32, 8},
        {FormatRGBA, Size16Bit, 3, 500, 0, 0, 12, 16}, // around the end of TMEM
        {FormatRGBA, Size16Bit, 1, 0, 1, 0, 4, 4},     // from an address that is no multiple of 4
        {FormatIA, Size8Bit, 2, 100, 3, 1, 16, 5},
        {FormatRGBA, Size32Bit, 4, 0, 0, 0, 16, 32},
        {FormatRGBA, Size32Bit, 4, 250, 2, 5, 16, 9}, // around the end of both halves
        {FormatIA, Size32Bit, 8, 0, 0, 0, 16, 16},    // not split
    };
    for (const auto& c : cases) {
        // Starting over on the same data empties its list of loads, so replay() runs this row's
        // load alone.
        state.startRecording(state.drawData());
        rdp.tmem.fill(0);
        expected.fill(0);
        constexpr uint32_t imageWidth = 64;
        rdp.setTextureImage(c.fmt, c.siz, imageWidth, image);
        rdp.setTile(7, {.fmt = c.fmt, .siz = c.siz, .line = c.line, .tmem = c.tmem});
        // The lower right corner is inclusive: 32 texels from 0 on end at 31 * 4 = 124.
        rdp.loadTile(7, uint16_t(c.left * 4), uint16_t(c.top * 4), uint16_t((c.left + c.width - 1) * 4),
                     uint16_t((c.top + c.height - 1) * 4));
        ASSERT_EQ(state.drawData().loadOperations.size(), 1u);
        replay();

        // Sizes 1, 2 and 3 give 1, 2 and 4 bytes.
        const uint32_t texelBytes = 1u << c.siz >> 1;
        const bool isSplit = c.fmt == FormatRGBA && c.siz == Size32Bit;
        for (uint32_t y = 0; y < c.height; ++y)
            for (uint32_t byte = 0; byte < c.width * texelBytes; ++byte) {
                const uint8_t value = source(image + ((c.top + y) * imageWidth + c.left) * texelBytes + byte);
                const uint32_t row = c.tmem * 8 + y * c.line * 8, exchanged = y % 2 * 4;
                // 32-bit RGBA keeps red and green in the lower 2048 bytes, and blue and alpha at
                // the same offset in the upper ones, so positions wrap at 2048 within a half. In a
                // row that starts at 0, byte 6, the blue of texel 1, goes to 2048 + 2.
                if (isSplit)
                    expected[((row + byte / 4 * 2 + byte % 2) % 2048 ^ exchanged) + (byte % 4 < 2 ? 0 : 2048)] = value;
                else expected[(row + byte) % 4096 ^ exchanged] = value;
            }
        expectTMEM("format " + std::to_string(c.fmt) + " size " + std::to_string(c.siz) + " at " +
                   std::to_string(c.tmem));
    }
}

TEST_F(TextureLoads, BlocksAreCutIntoLines) {
    const struct {
        uint8_t siz;
        uint16_t dxt;
        uint32_t exchangedEvery; // words; 0: never
    } cases[]{{Size16Bit, 0, 0},     {Size16Bit, 0x800, 1}, {Size16Bit, 0x400, 2},
              {Size16Bit, 0x100, 8}, {Size8Bit, 0x200, 4},  {Size32Bit, 0x400, 2}};
    for (const auto& c : cases) {
        state.startRecording(state.drawData());
        expected.fill(0);
        rdp.tmem.fill(0);
        constexpr uint32_t first = 2, texels = 2000; // more than there is room for behind the tile's start
        rdp.setTextureImage(FormatRGBA, c.siz, 1, image);
        rdp.setTile(7, {.fmt = FormatRGBA, .siz = c.siz, .tmem = 70});
        rdp.loadBlock(7, first, 0, first + texels - 1, c.dxt);
        ASSERT_EQ(state.drawData().loadOperations.size(), 1u);
        replay();
        // The tile starts at byte 70 * 8 = 560, so the 4000 bytes of 16-bit texels wrap round at
        // 4096. The 32-bit load even overwrites part of itself, so this loop has to run in loading
        // order.
        for (uint32_t byte = 0; byte < texels << c.siz >> 1; ++byte) {
            // dxt is added once per word, and the line changes when the sum reaches 0x800. With
            // 0x400 that is every 2 words: bytes 16 to 31 are exchanged, 32 to 47 are not. The
            // test for 0 comes first because exchangedEvery is also the divisor.
            const uint32_t exchange = c.exchangedEvery && byte / 8 / c.exchangedEvery % 2 ? 4 : 0;
            const uint32_t place = c.siz == Size32Bit
                                       ? ((560 + byte / 4 * 2 + byte % 2) % 2048 ^ exchange) + (byte % 4 < 2 ? 0 : 2048)
                                       : (560 + byte) % 4096 ^ exchange;
            expected[place] = source(image + (first << c.siz >> 1) + byte);
        }
        expectTMEM("size " + std::to_string(c.siz) + " dxt " + std::to_string(c.dxt));
    }
}

TEST_F(TextureLoads, PaletteColorsAreStoredFourTimes) {
    rdp.setTextureImage(FormatRGBA, Size16Bit, 1, image);
    rdp.setTile(7, {.siz = Size4Bit, .tmem = 256});
    // These are 16 colours of 2 bytes, and each fills a word from byte 2048 on. Byte 11 belongs to
    // colour 1 and equals the image's byte 1 * 2 + 1 = 3.
    rdp.loadTLUT(7, 0, 0, 15 * 4, 0);
    replay();
    for (uint32_t i = 0; i < 16 * 8; ++i) expected[2048 + i] = source(image + i / 8 * 2 + i % 2);
    expectTMEM("16 colours");
}

TEST_F(TextureLoads, WhatMakesNoSenseIsLeftOut) {
    rdp.setTextureImage(FormatRGBA, Size16Bit, 64, image);
    rdp.setTile(7, {.siz = Size16Bit, .line = 8});
    state.changeBits = 0;
    rdp.loadTile(7, 40, 0, 36, 12); // from right to left
    EXPECT_EQ(rdp.tiles[7].lrs, 36) << "the tile has the rectangle all the same";
    EXPECT_EQ(state.changeBits, 0u);
    rdp.loadTile(7, 0, 40, 36, 12); // from bottom to top
    rdp.loadTLUT(7, 40, 0, 0, 0);
    rdp.loadTLUT(7, 0, 40, 40, 0);
    rdp.loadBlock(7, 0, 0, 2048, 0); // too many texels
    EXPECT_EQ(state.drawData().loadOperations.size(), 0u);

    state.setExtendedAddressing(true);
    // The image begins 64 bytes before the end of memory. One row of 32 texels fits, but a second
    // one would start 128 bytes in, past the end.
    rdp.setTextureImage(FormatRGBA, Size16Bit, 64, 0x80000000 + consoleMemorySize - 64);
    testing::internal::CaptureStderr();
    rdp.loadTile(7, 0, 0, 31 * 4, 0); // its 64 bytes just fit
    EXPECT_EQ(state.drawData().loadOperations.size(), 1u);
    // Two loads are refused, yet the captured text has the message a single time.
    rdp.loadTile(7, 0, 0, 31 * 4, 4);
    rdp.loadTile(7, 0, 0, 31 * 4, 4);
    EXPECT_EQ(state.drawData().loadOperations.size(), 1u);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "A texture load that reads past the console's memory was left out.\n");
    rdp.loadTLUT(7, 0, 0, 31 * 4, 0); // as many bytes, though they take four times the room in texture memory
    EXPECT_EQ(state.drawData().loadOperations.size(), 2u);
    replay();
}

TEST_F(TextureLoads, DevelopersAreToldOfOddSizes) {
    UserConfiguration configuration;
    configuration.developerMode = true;
    state.core.userConfig = &configuration;
    rdp.setTextureImage(FormatRGBA, Size32Bit, 64, image);
    rdp.setTile(3, {.siz = Size8Bit, .line = 8});
    // The palette load gives two warnings, for the image's size and for the tile's, both as
    // operation 0. The block load gives one about the mismatch, as operation 1.
    rdp.loadTLUT(3, 0, 0, 60, 0);
    rdp.loadBlock(3, 0, 0, 60, 0);
    const auto& warnings = state.drawData().warnings;
    ASSERT_EQ(warnings.size(), 3u);
    EXPECT_EQ(warnings[0].message,
              "Load Operation #0: RDP::loadTLUT called with incorrect texture image siz 3. Loading "
              "TLUTs that don't use 16-bit formats might not work correctly.");
    EXPECT_EQ(warnings[1].message, "Load Operation #0: RDP::loadTLUT called with incorrect tile descriptor #3 with siz "
                                   "1. Loading TLUTs that don't use 4-bit formats as their tile size might not work "
                                   "correctly.");
    EXPECT_EQ(warnings[2].message, "Load Operation #1: RDP::loadBlock called with texture image siz 3 and tile "
                                   "descriptor #3 with siz 1. Pixel size mismatch might not work correctly.");
    EXPECT_EQ(warnings[2].index, 1u);
}

TEST_F(TextureLoads, EndTheFramebufferPairThatTheyRead) {
    const auto draw = [&](uint32_t otherModeL) {
        rdp.setOtherMode(0, otherModeL);
        rdp.setColorImage(FormatRGBA, Size16Bit, 320, 0x100000);
        rdp.setDepthImage(0x200000);
        rdp.fillRect({0, 40, 80, 80}); // rows 10 to 19
    };
    const auto load = [&](uint32_t address, uint32_t rows) {
        rdp.setTextureImage(FormatRGBA, Size16Bit, 320, address);
        rdp.setTile(7, {.siz = Size16Bit, .line = 4});
        rdp.loadTile(7, 0, 0, 15 * 4, uint16_t((rows - 1) * 4));
    };
    using Reason = FramebufferPair::EndReason;
    // A row is 320 * 2 = 640 bytes, so 11 rows from the start reach row 10, the first one drawn,
    // and 10 rows do not. Reading depth matters once the draw has written it, which 0x20 in
    // otherModeL turns on.
    const struct {
        uint32_t address, rows, otherModeL;
        Reason reason;
    } cases[]{
        {0x100000, 10, 0, Reason::None}, // ends above the drawn rows
        {0x100000, 11, 0, Reason::ColorSampled},
        {0x100000 + 19 * 640, 1, 0, Reason::ColorSampled},
        {0x100000 + 20 * 640, 1, 0, Reason::None},
        {0x200000 + 15 * 640, 1, 0, Reason::None},
        {0x200000 + 15 * 640, 1, 0x20, Reason::DepthSampled},
    };
    for (const auto& c : cases) {
        state.startRecording(state.drawData());
        draw(c.otherModeL);
        load(c.address, c.rows);
        EXPECT_EQ(state.currentPair().endReason, c.reason) << std::hex << c.address << ' ' << c.rows;
        // A further draw joins the pair if it is still open, or starts a second one if the load
        // has ended it.
        rdp.fillRect({0, 0, 4, 4});
        EXPECT_EQ(state.drawData().framebufferPairs.size(), c.reason == Reason::None ? 1u : 2u);
    }
}
