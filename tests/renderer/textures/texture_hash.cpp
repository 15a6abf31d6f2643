/*
 * Checks which bytes of texture memory go into a texture's hash, in versions 0 to 5 of the scheme.
 * Each case lists spans of bytes; the test strings them together, appends the shape and compares
 * the XXH3 of that with hashTmemTexture. A second test sends random tiles through the hashing to
 * see that it stays within the memory. XXH_INLINE_ALL must be defined before xxhash.h is included,
 * as it makes the functions part of this source.
 */
#define XXH_INLINE_ALL
#include "renderer/textures/texture_hash.hpp"

#include <algorithm>
#include <array>
#include <gtest/gtest.h>
#include <numeric>
#include <random>
#include <xxhash.h>

using namespace Ulvo;

namespace {

struct Span {
    uint32_t start, length;
};

struct HashCase {
    const char* name;
    TileDescriptor tile;
    uint32_t width, height, tlut, version;
    std::vector<Span> expected; // what is hashed before the shape
};

const uint8_t twoColours = 0x31; // a byte of two 4-bit texels, 3 and 1

std::vector<Span> rows(uint32_t start, uint32_t stride, uint32_t length, uint32_t count) {
    std::vector<Span> spans;
    for (uint32_t i = 0; i < count; ++i) spans.push_back({start + i * stride, length});
    return spans;
}

// Both line and tmem count words of 8 bytes: tmem = 500 starts at 4000, which leaves 96 bytes
// before the end and 104 from the beginning. Of 15 texels in an odd row, the last 7 have their
// halves exchanged: 8 to 11 lie at 28, 12 to 14 at 24. Palette 2 begins at 2048 + 2 * 16 * 8, and
// its colours 1 and 3 lie 8 and 24 bytes further, hashed by index and not by appearance.
const HashCase hashCases[] = {
    {"rows side by side", {.siz = Size16Bit, .line = 8}, 32, 32, 0, 0, {{0, 2048}}},
    {"the same, today", {.siz = Size16Bit, .line = 8}, 32, 32, 0, 5, {{0, 2048}}},
    {"gaps were hashed once", {.siz = Size16Bit, .line = 16}, 32, 32, 0, 1, {{0, 64 + 128 * 31}}},
    {"gaps are left out", {.siz = Size16Bit, .line = 16}, 32, 32, 0, 2, rows(0, 128, 64, 32)},
    {"wraps around", {.siz = Size8Bit, .line = 25, .tmem = 500}, 200, 1, 0, 5, {{4000, 96}, {0, 104}}},
    {"odd row, swapped end", {.siz = Size8Bit, .line = 2}, 12, 2, 0, 4, {{0, 12}, {16, 8}, {28, 4}}},
    {"odd row, long swapped end", {.siz = Size8Bit, .line = 2}, 15, 2, 0, 5, {{0, 15}, {16, 8}, {24, 3}, {28, 4}}},
    {"odd row before version 4", {.siz = Size8Bit, .line = 2}, 12, 2, 0, 3, {{0, 12}, {16, 12}}},
    {"two halves", {.siz = Size32Bit, .line = 4}, 16, 4, 0, 5, {{0, 128}, {2048, 128}}},
    {"palette, the colours in use",
     {.fmt = FormatCI, .line = 1, .tmem = 8, .palette = 2},
     16,
     4,
     0x8000,
     5,
     {{64, 32}, {2048 + 256 + 8, 8}, {2048 + 256 + 24, 8}}},
    {"palette, all of it",
     {.fmt = FormatCI, .line = 1, .tmem = 8, .palette = 2},
     16,
     4,
     0xC000,
     4,
     {{64, 32}, {2048 + 256, 128}}},
    {"large palette", {.fmt = FormatCI, .siz = Size8Bit, .line = 1}, 8, 1, 0x8000, 3, {{0, 8}, {2048, 2048}}},
};

} // namespace

TEST(TextureHash, CoversWhatTheTextureUses) {
    std::array<uint8_t, tmemSize> tmem;
    std::mt19937 random(1);
    std::generate(tmem.begin(), tmem.end(), random);
    // These are the 32 bytes that the cases with tmem = 8 read as indices, so that just two
    // colours are in use.
    std::fill_n(tmem.begin() + 64, 32, twoColours);
    for (const HashCase& test : hashCases) {
        std::vector<uint8_t> bytes;
        const auto append = [&bytes](const auto& value) {
            const auto* data = reinterpret_cast<const uint8_t*>(&value);
            bytes.insert(bytes.end(), data, data + sizeof(value));
        };
        for (const Span& span : test.expected)
            bytes.insert(bytes.end(), &tmem[span.start], &tmem[span.start] + span.length);
        // Order and widths count: 16 bits each for width and height, then tlut, then the tile's
        // fields in their own types. The palette's number is left out and matters only through the
        // colours it selects.
        append(uint16_t(test.width));
        append(uint16_t(test.height));
        append(test.tlut);
        append(test.tile.line);
        append(test.tile.siz);
        append(test.tile.fmt);
        EXPECT_EQ(hashTmemTexture(tmem, test.tile, test.width, test.height, test.tlut, test.version),
                  XXH3_64bits(bytes.data(), bytes.size()))
            << test.name;
    }
}

/// Tiles come from display lists. The address checks find what is read outside.
TEST(TextureHash, StaysInTextureMemory) {
    // An allocation of exactly this size lets the address checks notice a read past either end.
    const auto tmem = std::make_unique<std::array<uint8_t, tmemSize>>();
    std::mt19937 random(2);
    for (int i = 0; i < 20000; ++i) {
        const auto number = [&random](uint32_t limit) { return uint16_t(random() % limit); };
        const TileDescriptor tile = {.fmt = uint8_t(number(8)),
                                     .siz = uint8_t(number(4)),
                                     .line = number(512),
                                     .tmem = number(512),
                                     .palette = uint8_t(number(256))};
        const uint32_t tlut = uint32_t(number(4)) << 14;
        // Every eighth height is number(1), which can only be 0; widths may be 0 as well.
        hashTmemTexture(*tmem, tile, number(300), number(i % 8 ? 40 : 1), tlut, number(6));
        // The start lies inside the memory, but with lengths up to 65535 the region often reaches
        // far past its end.
        hashTmemRegion(*tmem, number(tmemSize), number(0x10000));
    }
}
