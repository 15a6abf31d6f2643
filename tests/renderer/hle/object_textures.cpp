/*
 * Runs lists of the object microcodes on a FakeConsole and looks at the recording they leave. One
 * test counts how often a texture is loaded, the other checks that the draw calls of a background
 * are marked as one command. Running a list starts a new task but not a new recording, so loads
 * and markers add up over several runs.
 */
#include "tests/renderer/hle/fake_console.hpp"

#include <gtest/gtest.h>

using namespace Ulvo;

/// The game writes down beside each texture of an object how it knows that it is loaded.
TEST(ObjectTextures, AreLoadedOnce) {
    constexpr uint32_t address = 0x1000, image = 0x200000, notedAs = address + 16;
    // The tile shows how length and line are turned into a load. For the block, 64 words hold 256
    // texels of 16 bits, so the last is 255. For 32 by 8 texels the right edge is texel 31 in
    // quarters, 124, and the bottom is 8 * 4 - 1 = 31.
    const struct {
        const char* name;
        uint32_t type;
        uint16_t length, line;
        TileDescriptor tile;
    } cases[]{
        {"16 colours", 0x30, 15, 0, {.tmem = 256, .lrs = 15 * 4}},
        {"64 words in a row", 0x1033, 63, 0x100, {.siz = Size16Bit, .tmem = 256, .lrs = 255, .lrt = 0x100}},
        {"32 by 8 texels", 0xFC1034, 31, 31, {.siz = Size16Bit, .line = 8, .tmem = 256, .lrs = 31 * 4, .lrt = 31}},
    };
    for (const GBIFamily family : {GBIFamily::S2DEX, GBIFamily::S2DEX2}) {
        const bool isNew = family == GBIFamily::S2DEX2;
        const Commands load{{isNew ? 0x05000017u : 0xC1000017u, address}}, end{{isNew ? 0xDF000000 : 0xB8000000, 0}};
        for (const auto& c : cases) {
            FakeConsole console(family);
            const auto& loads = console.state.drawData().loadOperations;
            const uint32_t words[]{c.type, image, 256u << 16 | c.length, uint32_t(c.line) << 16 | 4, 1, 1};
            for (uint32_t i = 0; i < 6; ++i) console.memory.write32(address + 4 * i, words[i]);
            // The second of the two commands must find the texture noted as loaded, so one load
            // remains.
            console.run(load + load + end);
            ASSERT_EQ(loads.size(), 1u) << c.name;
            EXPECT_EQ(loads[0].tile, c.tile) << c.name;
            EXPECT_EQ(loads[0].textureImage.address, image);

            // With a note of 0 the older microcode, which still remembers 1, sees a mismatch and
            // loads again. The newer one starts the task from 0, takes the note as fulfilled and
            // loads nothing.
            console.memory.write32(notedAs, 0);
            console.run(load + end);
            EXPECT_EQ(loads.size(), isNew ? 1u : 2u) << "only the newer microcode forgets with each task";
        }
    }
}

/// They are drawn in strips, but a developer who looks for one finds all of it.
TEST(Backgrounds, AreMarkedAsSingleCommands) {
    constexpr uint32_t address = 0x1000, image = 0x200000;
    // Sizes are in quarter pixels. 48 rows in strips of 16 make 3 draw calls, so the second
    // background starts at call 3.
    constexpr uint16_t width = 64 * 4, height = 48 * 4, rowsAtOnce = 16 * 4;
    const uint16_t record[]{0, width,  0,           width,          0, height,
                            0, height, image >> 16, image & 0xFFFF, 0, FormatRGBA << 8 | Size16Bit,
                            0, 0,      0,           rowsAtOnce};
    FakeConsole console(GBIFamily::S2DEX2);
    for (uint32_t i = 0; i < std::size(record); ++i) console.memory.write16(address + 2 * i, record[i]);
    const Commands background{{0x0A000000, address}}, end{{0xDF000000, 0}};
    console.run(background + background + end);
    const auto& markers = console.state.drawData().drawCallMarkers;
    ASSERT_EQ(markers.size(), 2u);
    EXPECT_EQ(markers[0].textureHash,
              hashBackground({console.memory + image, width / 4 * 2 * 48}, {Size16Bit, FormatRGBA}));
    EXPECT_EQ(markers[0].count, 3u);
    EXPECT_EQ(markers[1].callIndex, 3u);
}
