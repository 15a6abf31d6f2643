/// Random loads, tiles and rectangles: the renderer must draw what a small model of the console's texture memory says.
#include "renderer/common/tile_descriptor.hpp"
#include "tests/renderer/app/drawn_lists.hpp"

#include <random>

namespace {

using Color = std::array<int, 3>;

uint16_t toPixel(const Color& c) { return uint16_t(c[0] >> 3 << 11 | c[1] >> 3 << 6 | c[2] >> 3 << 1 | 1); }

// The upper bits of a channel are repeated below its five, so that the range is filled: 31 becomes
// 248 | 7 = 255, and 16 becomes 128 | 4 = 132.
Color fromPixel(int v) {
    const auto channel = [v](int shift) { return (v >> shift & 31) << 3 | (v >> shift & 31) >> 2; };
    return {channel(11), channel(6), channel(1)};
}

bool isNear(uint16_t a, uint16_t b) {
    for (const int shift : {1, 6, 11})
        if (std::abs((a >> shift & 31) - (b >> shift & 31)) > 1) return false;
    return true;
}

struct TextureMemory {
    const FakeMemory& console;
    std::array<uint8_t, 4096> bytes{};

    /// Eight of the console's bytes. Odd rows have the halves of their words exchanged; of 32-bit colours, blue and
    /// alpha lie in the upper half of the memory.
    void store(const TileDescriptor& t, int row, int word, uint32_t from) {
        // Tiles count in words of eight bytes. As places are multiples of 8, an XOR with 4
        // exchanges the halves of a word and never leaves it.
        const int place = (t.tmem + row * t.line) * 8, exchange = row % 2 * 4;
        for (int i = 0; i < 8; ++i) {
            // When split, eight bytes hold two colours and give four bytes to either half, each of
            // which wraps by itself. With place 0, word 1 and i = 6, the blue of the second colour
            // goes to 4 + 2 + 2048 = 2054.
            const int address = t.isSplit() ? ((place + word * 4 + i / 4 * 2 + i % 2) & 2047) + (i & 2) * 1024
                                            : (place + word * 8 + i) & 4095;
            // The console's memory keeps the bytes of each 32-bit word reversed. The XOR applies
            // to the sum, since `from` needn't be a multiple of four.
            bytes[address ^ exchange] = console[(from + i) ^ 3];
        }
    }

    void loadPalette(int place, uint32_t from) {
        // Each 16-bit colour is written four times and so fills eight bytes: i = 10 takes the
        // first byte of the second colour.
        for (int i = 0; i < 16 * 8; ++i) bytes[place * 8 + i] = console[(from + i / 8 * 2 + i % 2) ^ 3];
    }

    Color texel(const TileDescriptor& t, int x, int y) const {
        const int row = (t.tmem + y * t.line) * 8, exchange = y % 2 * 4;
        const bool hasPalette = t.fmt == FormatCI;
        const auto byte = [&](int i) { return bytes[((row + i) & (hasPalette ? 2047 : 4095)) ^ exchange]; };
        if (t.isSplit()) {
            const int place = ((row + 2 * x) & 2047) ^ exchange;
            return {bytes[place], bytes[place + 1], bytes[place + 2048]};
        }
        if (t.siz == Size16Bit) return fromPixel(byte(2 * x) << 8 | byte(2 * x + 1));
        int value = t.siz == Size8Bit ? byte(x) : byte(x / 2) >> (x % 2 ? 0 : 4) & 15;
        if (hasPalette) {
            // A 4-bit index picks from one of 16 groups: 5 in palette 3 is colour 53, at byte 2048
            // + 424.
            if (t.siz == Size4Bit) value += t.palette * 16;
            return fromPixel(bytes[2048 + value * 8] << 8 | bytes[2049 + value * 8]);
        }
        if (t.siz == Size4Bit) value *= 17;
        return {value, value, value};
    }
};

/// How a tile repeats along an axis.
struct Axis {
    // The mask is how many bits of a texel's number are kept: 3 repeats after 8 texels, 0 doesn't
    // repeat. The edges below are in quarters of a texel.
    uint8_t shift, modes, mask;
    int upper, lower;

    struct Place {
        int texel, next, part; // the part of the next one, in 1/32
    };
    Place find(int coordinate) const { // in 1/32 texels
        // Shifts from 11 on enlarge: 96, or three texels, becomes 48 with shift 1 but 192 with
        // shift 15.
        coordinate = shift <= 10 ? coordinate >> shift : coordinate << (16 - shift);
        int texel = (coordinate - upper * 8) >> 5, part = (coordinate - upper * 8) & 31;
        // Without a mask a tile is clamped whatever its modes. At the edges the part becomes 0,
        // which keeps the next texel out of the filter.
        if (!mask || modes & TileDescriptor::Clamp) {
            if (coordinate >= lower * 8) texel = (lower - upper) / 4, part = 0;
            else if (texel < 0) texel = part = 0;
        }
        return {repeat(texel), repeat(texel + 1), part};
    }

private:
    int repeat(int texel) const {
        if (!mask) return texel;
        // With mask 3, mirroring turns texel 8 into 7, 9 into 6 and -1 into 0.
        if (modes & TileDescriptor::Mirror && texel >> mask & 1) texel = ~texel;
        return texel & ((1 << mask) - 1);
    }
};

// load() changes the model at once and returns the commands for the same load, so the model is
// ahead of the renderer until the list is drawn. Both must get the same loads in the same order. A
// palette leaves `loaded` as it was.
class TexturesInMemory : public DrawnLists {
protected:
    int below(int end) { return int(random() / 8 % uint32_t(end)); }
    bool oneIn(int count) { return below(count) == 0; }

    static Commands setTile(const TileDescriptor& t, uint32_t index) {
        return {{0xF5000000u | t.fmt << 21 | t.siz << 19 | t.line << 9 | t.tmem,
                 index << 24 | t.palette << 20 | t.cmt << 18 | t.maskt << 14 | t.shiftt << 10 | t.cms << 8 |
                     t.masks << 4 | t.shifts}};
    }

    /// A palette, or a texture of which `loaded` tells the place and the size.
    Commands load() {
        const uint32_t from = texture + uint32_t(below(0x4000)) * 8;
        if (oneIn(4)) {
            const int place = 256 + below(16) * 16;
            tmem.loadPalette(place, from);
            return Commands{{0xFD100000, from}} + setTile({.tmem = uint16_t(place)}, 7) +
                   Commands{{0xF0000000, 0x0703C000}};
        }
        width = 1 + below(40);
        height = 1 + below(30);
        loaded = {.siz = uint8_t(1 + below(3)), .tmem = uint16_t(below(512))};
        // The bytes of a row, rounded up to whole words: 5 texels of 16 bits are 10 bytes, so 2
        // words.
        const int words = ((width << loaded.siz >> 1) + 7) / 8;
        loaded.line = uint16_t(loaded.isSplit() ? (words + 1) / 2 : words);
        const Commands image{{0xFD000000u | loaded.siz << 19 | 99, from}};
        if (oneIn(2)) {
            // The image is 100 texels wide and left + width is at most 59, so no row runs into the
            // next.
            const int left = below(20), rowBytes = 100 << loaded.siz >> 1;
            loaded.line += uint16_t(below(3));
            for (int i = 0; i < height * words; ++i)
                tmem.store(loaded, i / words, i % words,
                           from + (left << loaded.siz >> 1) + i / words * rowBytes + i % words * 8);
            return image + setTile(loaded, 7) +
                   Commands{{0xF4000000u | left << 14, 7u << 24 | (left + width - 1) << 14 | (height - 1) << 2}};
        }
        // In one go, cut into rows by a counter.
        const int rowWords = loaded.isSplit() ? loaded.line * 2 : loaded.line, dxt = (2047 + rowWords) / rowWords;
        height = std::min(height, (2047 << loaded.siz >> 1) / 8 / rowWords);
        const int texels = height * rowWords * 16 >> loaded.siz;
        TileDescriptor block = loaded;
        // With a line of 0, the row only decides whether halves are exchanged, and the words
        // follow each other without gaps. Tiles are drawn with the line in `loaded`.
        block.line = 0;
        // dxt is 2048 / rowWords rounded up, so the excess adds up along the block, and the model
        // has to count likewise. With 20 words a row dxt is 103, and word 179, the last of row 8,
        // gives 18437 >> 11 = 9.
        for (int i = 0; i < height * rowWords; ++i) tmem.store(block, i * dxt >> 11, i, from + i * 8);
        return image + setTile(block, 7) + Commands{{0xF3000000, 7u << 24 | (texels - 1) << 12 | dxt}};
    }

    // The fixed seed repeats the same frames in each run. One more call of below() changes
    // everything after it.
    std::minstd_rand random{1};
    TextureMemory tmem{memory};
    TileDescriptor loaded;
    int width = 0, height = 0;
};

TEST_F(TexturesInMemory, AreDrawnAsTheConsoleDoes) {
    for (int frame = 0; frame < 10; ++frame) {
        // Refilled only between frames: the model copies these bytes while the list is built, the
        // renderer gets them when it is drawn.
        for (uint32_t i = 0; i < 0x28000; i += 2) memory.write16(texture + i, uint16_t(random() >> 8));
        Commands list = begin;
        std::vector<uint16_t> expected(320 * 240);
        for (int cell = 0; cell < 20 * 16; ++cell) {
            while (loaded.line == 0 || oneIn(3)) list = list + load();

            // What was loaded, or anything else that is there.
            TileDescriptor t = loaded;
            if (oneIn(3)) t = {.siz = uint8_t(below(4)), .line = uint16_t(1 + below(16)), .tmem = uint16_t(below(512))};
            if (t.siz < Size16Bit) t.fmt = oneIn(2) ? FormatCI : FormatI;
            t.palette = uint8_t(below(16));
            const auto axis = [&](int size) {
                const int upper = oneIn(3) ? below(100) : 0;
                return Axis{uint8_t(oneIn(6) ? (below(9) + 11) % 16 : 0), uint8_t(below(4)),
                            uint8_t(oneIn(2) ? below(8) : 0), upper, upper + (size - 1) * 4};
            };
            const Axis s = axis(width), v = axis(height);
            t.shifts = s.shift, t.cms = s.modes, t.masks = s.mask;
            t.shiftt = v.shift, t.cmt = v.modes, t.maskt = v.mask;

            // Starts in 1/32 texels, steps in 1/1024. The console drops what is below 1/32 before it shifts or filters.
            const bool flip = oneIn(5), filter = oneIn(3);
            const auto step = [&](const Axis& along) {
                const int fine = oneIn(3) ? below(8192) - 4096 : 1024;
                return filter || along.shift > 10 ? fine / 32 * 32 : fine;
            };
            const int stepS = step(s), stepT = step(v);
            const int startS = s.upper * 8 + (oneIn(2) ? below(1280) - 640 : 0), startT = v.upper * 8 + below(320);
            const int left = cell % 20 * 16, top = cell / 20 * 15;
            list = list + texelOnly + setTile(t, 2) +
                   Commands{{0xE3001001, t.fmt == FormatCI ? 0x8000u : 0},
                            {0xE3001201, filter ? 0x2000u : 0},
                            {0xF2000000u | s.upper << 12 | v.upper, 2u << 24 | s.lower << 12 | v.lower},
                            {(flip ? 0xE5000000u : 0xE4000000u) | (left + 16) << 14 | (top + 15) << 2,
                             2u << 24 | left << 14 | top << 2},
                            {0xE1000000, uint32_t(startS) << 16 | uint16_t(startT)},
                            {0xF1000000, uint32_t(stepS) << 16 | uint16_t(stepT)}};
            for (int i = 0; i < 16 * 15; ++i) {
                const int x = i % 16, y = i / 16;
                // Times 32, the start is in 1/1024 as well: from 40 with a step of 1024, pixel 2
                // lies at (1280 + 2048) >> 5 = 104, or 3.25 texels. Flipped rectangles exchange x
                // and y.
                const Axis::Place column = s.find((startS * 32 + (flip ? y : x) * stepS) >> 5),
                                  row = v.find((startT * 32 + (flip ? x : y) * stepT) >> 5);
                // This has to be read now, before the load of a later cell overwrites it.
                Color c = tmem.texel(t, column.texel, row.texel);
                if (filter) { // between the three nearest
                    const Color right = tmem.texel(t, column.next, row.texel),
                                under = tmem.texel(t, column.texel, row.next),
                                last = tmem.texel(t, column.next, row.next);
                    // From f + g = 32 on, the weights are taken from the opposite texel. With f =
                    // 24 and g = 16, `last` and `under` get 8/32 each, `right` 16/32.
                    const int f = column.part, g = row.part;
                    for (int k = 0; k < 3; ++k)
                        c[k] = f + g < 32
                                   ? c[k] + (f * (right[k] - c[k]) + g * (under[k] - c[k])) / 32
                                   : last[k] + ((32 - f) * (under[k] - last[k]) + (32 - g) * (right[k] - last[k])) / 32;
                }
                expected[(top + y) * 320 + left + x] = toPixel(c);
            }
        }
        draw(lists::head + list + end);
        for (uint32_t i = 0; i < expected.size(); ++i)
            ASSERT_PRED2(isNear, pixel(i % 320, i / 320), expected[i])
                << "frame " << frame << ": " << i % 320 << ", " << i / 320;
    }
}

} // namespace
