/*
 * Unpacks one compressed block into 16 RGBA texels on the CPU. blockDecoder picks the function by
 * format; it reads 8 bytes for BC1 and BC4 and 16 for the others. BC1 to BC3 start from
 * decodeColors, which writes all four channels, so separate alpha has to be written after it. BC7
 * stands alone: it takes its fields in order through Bits, and one wrong count shifts all that
 * follows. Blocks are copied straight into integers, which needs a little-endian machine.
 */
#include "renderer/textures/block_decoding.hpp"

#include <bit>
#include <cstring>
#include <utility>

namespace Ulvo {

namespace {

using Texel = std::array<uint8_t, 4>;

Texel from565(uint32_t v) {
    const uint32_t r = v >> 11, g = v >> 5 & 63, b = v & 31;
    // The top bits also fill the empty low ones, so 31 becomes 248 | 7 = 255 and 0 stays 0.
    return {uint8_t(r << 3 | r >> 2), uint8_t(g << 2 | g >> 4), uint8_t(b << 3 | b >> 2), 255};
}

/// Two colours and two between them; or one between them, and nothing.
void decodeColors(const uint8_t* block, BlockTexels& texels, bool mayBeClear) {
    uint16_t ends[2];
    uint32_t indices;
    std::memcpy(ends, block, sizeof ends);
    std::memcpy(&indices, block + 4, sizeof indices);
    Texel colors[4]{from565(ends[0]), from565(ends[1]), {}, {}};
    // The order of the packed values chooses the kind of block: a greater first one means four
    // colours. BC2 and BC3 pass false, so the order has no effect there.
    const bool hasClear = mayBeClear && ends[0] <= ends[1];
    for (int c = 0; c < 4; ++c) {
        const int a = colors[0][c], b = colors[1][c];
        // For 255 and 0 the thirds are 170 and 85, the middle is 127. The clear colour keeps its
        // zeros, alpha included.
        colors[2][c] = uint8_t(hasClear ? (a + b) / 2 : (2 * a + b) / 3);
        if (!hasClear) colors[3][c] = uint8_t((a + 2 * b) / 3);
    }
    for (Texel& texel : texels) texel = colors[indices & 3], indices >>= 2;
}

/// Two values and those between them, for one channel.
void decodeChannel(const uint8_t* block, BlockTexels& texels, int channel) {
    // When a isn't greater, four values lie between and the last two slots are 0 and 255. For 70
    // and 0 the first value between is 6 * 70 / 7 = 60.
    const int a = block[0], b = block[1], between = a > b ? 6 : 4;
    uint8_t values[8]{uint8_t(a), uint8_t(b)};
    for (int i = 1; i <= between; ++i) values[i + 1] = uint8_t(((between + 1 - i) * a + i * b) / (between + 1));
    if (between == 4) values[7] = 255;
    uint64_t indices = 0;
    // Sixteen indices of 3 bits fill 6 bytes; the upper two bytes of the integer stay 0.
    std::memcpy(&indices, block + 2, 6);
    for (Texel& texel : texels) texel[channel] = values[indices & 7], indices >>= 3;
}

void decodeBC1(const uint8_t* block, BlockTexels& texels) { decodeColors(block, texels, true); }

void decodeBC2(const uint8_t* block, BlockTexels& texels) {
    decodeColors(block + 8, texels, false);
    // Four bits each, the low half of a byte first; times 17 spreads 0 to 15 over 0 to 255.
    for (int i = 0; i < 16; ++i) texels[i][3] = uint8_t((block[i / 2] >> i % 2 * 4 & 15) * 17);
}

void decodeBC3(const uint8_t* block, BlockTexels& texels) {
    decodeColors(block + 8, texels, false);
    decodeChannel(block, texels, 3);
}

void decodeBC4(const uint8_t* block, BlockTexels& texels) {
    // decodeChannel writes red alone, so the other channels are set here. decodeBC5 adds green
    // afterwards, or this would wipe it out.
    texels.fill({0, 0, 0, 255});
    decodeChannel(block, texels, 0);
}

void decodeBC5(const uint8_t* block, BlockTexels& texels) {
    decodeBC4(block, texels);
    decodeChannel(block + 8, texels, 1);
}

// BC7: the texels of a block belong to up to three subsets, each with two colours and others between them.

/// Which subset a texel belongs to: a bit for each, from the first on.
constexpr uint16_t twoSubsets[64]{
    0xCCCC, 0x8888, 0xEEEE, 0xECC8, 0xC880, 0xFEEC, 0xFEC8, 0xEC80, 0xC800, 0xFFEC, 0xFE80, 0xE800, 0xFFE8,
    0xFF00, 0xFFF0, 0xF000, 0xF710, 0x008E, 0x7100, 0x08CE, 0x008C, 0x7310, 0x3100, 0x8CCE, 0x088C, 0x3110,
    0x6666, 0x366C, 0x17E8, 0x0FF0, 0x718E, 0x399C, 0xAAAA, 0xF0F0, 0x5A5A, 0x33CC, 0x3C3C, 0x55AA, 0x9696,
    0xA55A, 0x73CE, 0x13C8, 0x324C, 0x3BDC, 0x6996, 0xC33C, 0x9966, 0x0660, 0x0272, 0x04E4, 0x4E40, 0x2720,
    0xC936, 0x936C, 0x39C6, 0x639C, 0x9336, 0x9CC6, 0x817E, 0xE718, 0xCCF0, 0x0FCC, 0x7744, 0xEE22};
/// Two bits for each.
constexpr uint32_t threeSubsets[64]{
    0xAA685050, 0x6A5A5040, 0x5A5A4200, 0x5450A0A8, 0xA5A50000, 0xA0A05050, 0x5555A0A0, 0x5A5A5050,
    0xAA550000, 0xAA555500, 0xAAAA5500, 0x90909090, 0x94949494, 0xA4A4A4A4, 0xA9A59450, 0x2A0A4250,
    0xA5945040, 0x0A425054, 0xA5A5A500, 0x55A0A0A0, 0xA8A85454, 0x6A6A4040, 0xA4A45000, 0x1A1A0500,
    0x0050A4A4, 0xAAA59090, 0x14696914, 0x69691400, 0xA08585A0, 0xAA821414, 0x50A4A450, 0x6A5A0200,
    0xA9A58000, 0x5090A0A8, 0xA8A09050, 0x24242424, 0x00AA5500, 0x24924924, 0x24499224, 0x50A50A50,
    0x500AA550, 0xAAAA4444, 0x66660000, 0xA5A0A5A0, 0x50A050A0, 0x69286928, 0x44AAAA44, 0x66666600,
    0xAA444444, 0x54A854A8, 0x95809580, 0x96969600, 0xA85454A8, 0x80959580, 0xAA141414, 0x96960000,
    0xAAAA1414, 0xA05050A0, 0xA0A5A5A0, 0x96000000, 0x40804080, 0xA9A8A9A8, 0xAAAAAA44, 0x2A4A5254};
/// The texel of each further subset whose index lacks its first bit, which is known to be 0.
constexpr uint8_t anchorOfTwo[64]{15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 2,  8, 2, 2, 8,
                                  8,  15, 2,  8,  2,  2,  8,  8,  2,  2,  15, 15, 6,  8,  2,  8,  15, 15, 2, 8, 2, 2,
                                  2,  15, 15, 6,  6,  2,  6,  8,  15, 15, 2,  2,  15, 15, 15, 15, 15, 2,  2, 15};
constexpr uint8_t firstAnchorOfThree[64]{
    3, 3,  15, 15, 8, 3,  15, 15, 8,  8, 6,  6, 6,  5,  3,  3,  3, 3,  8, 15, 3, 3, 6, 10, 5, 8,  8, 6,  8,  5,  15, 15,
    8, 15, 3,  5,  6, 10, 8,  15, 15, 3, 15, 5, 15, 15, 15, 15, 3, 15, 5, 5,  5, 8, 5, 10, 5, 10, 8, 13, 15, 12, 3,  3};
constexpr uint8_t secondAnchorOfThree[64]{15, 8, 8,  3,  15, 15, 3,  8,  15, 15, 15, 15, 15, 15, 15, 8,
                                          15, 8, 15, 3,  15, 8,  15, 8,  3,  15, 6,  10, 15, 15, 10, 8,
                                          15, 3, 15, 10, 10, 8,  9,  10, 6,  15, 8,  15, 3,  6,  6,  8,
                                          15, 3, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 3,  15, 15, 8};

/// How many bits each part of a block has.
struct Mode {
    uint8_t subsets, partition, rotation, selection, color, alpha;
    bool hasLowBits, sharesLowBits; // of colours, for each of them or for both of a subset
    uint8_t index, secondIndex;
};
// The row is the number of zero bits before the block's first set bit. Each row must add up to 128
// bits: row 6 has 7 for the mode, 42 of colour, 14 of alpha, 2 low bits and 63 of indices.
constexpr Mode modes[8]{{3, 4, 0, 0, 4, 0, true, false, 3, 0},  {2, 6, 0, 0, 6, 0, true, true, 3, 0},
                        {3, 6, 0, 0, 5, 0, false, false, 2, 0}, {2, 6, 0, 0, 7, 0, true, false, 2, 0},
                        {1, 0, 2, 1, 5, 6, false, false, 2, 3}, {1, 0, 2, 0, 7, 8, false, false, 2, 2},
                        {1, 0, 0, 0, 7, 7, true, false, 4, 0},  {2, 6, 0, 0, 5, 5, true, false, 2, 0}};

/// Shares of the second colour, in 64ths, by an index's bits.
constexpr uint8_t shares[5][16]{{},
                                {},
                                {0, 21, 43, 64},
                                {0, 9, 18, 27, 37, 46, 55, 64},
                                {0, 4, 9, 13, 17, 21, 26, 30, 34, 38, 43, 47, 51, 55, 60, 64}};

// A block as a queue of 128 bits, lowest first; high refills what take removes from low.
struct Bits {
    uint64_t low, high;

    uint32_t take(uint32_t count) {
        // Modes that lack a part ask for 0 bits, and the shift by 64 below would be undefined.
        if (count == 0) return 0;
        const uint32_t value = uint32_t(low & ((uint64_t(1) << count) - 1));
        low = low >> count | high << (64 - count);
        high >>= count;
        return value;
    }
};

void decodeBC7(const uint8_t* block, BlockTexels& texels) {
    // A block without a mode comes out as transparent black.
    texels.fill({});
    if (block[0] == 0) return; // no mode
    const int number = std::countr_zero(block[0]);
    const Mode& mode = modes[number];
    Bits bits;
    std::memcpy(&bits, block, sizeof bits);
    bits.take(uint32_t(number) + 1);
    const uint32_t partition = bits.take(mode.partition), rotation = bits.take(mode.rotation);
    const bool swapsIndices = bits.take(mode.selection);

    uint8_t ends[6][4];
    const int count = mode.subsets * 2;
    // The stream holds red for all the ends, then green, blue and alpha, hence the channel in the
    // outer loop.
    for (int c = 0; c < 4; ++c)
        for (int i = 0; i < count; ++i) ends[i][c] = uint8_t(bits.take(c < 3 ? mode.color : mode.alpha));
    // When a pair shares its low bit, the odd end copies it from the even one and reads nothing.
    uint32_t lowBits[6]{};
    if (mode.hasLowBits)
        for (int i = 0; i < count; ++i) lowBits[i] = mode.sharesLowBits && i % 2 ? lowBits[i - 1] : bits.take(1);
    for (int i = 0; i < count; ++i)
        for (int c = 0; c < 4; ++c) {
            const int size = (c < 3 ? mode.color : mode.alpha) + mode.hasLowBits;
            // Moves the value to the top of the byte and repeats its top bits below: 17 in 5 bits
            // gives 136 | 4 = 140.
            const uint32_t value = (mode.hasLowBits ? ends[i][c] << 1 | lowBits[i] : ends[i][c]) << (8 - size);
            ends[i][c] = uint8_t(c == 3 && mode.alpha == 0 ? 255 : value | value >> size);
        }

    uint8_t subsets[16], indices[2][16];
    for (uint32_t i = 0; i < 16; ++i) {
        subsets[i] = uint8_t(mode.subsets == 2   ? twoSubsets[partition] >> i & 1
                             : mode.subsets == 3 ? threeSubsets[partition] >> 2 * i & 3
                                                 : 0);
        // Anchors must be known while reading, as a missed one would shift all later indices by a
        // bit.
        const bool isAnchor =
            i == 0 || (mode.subsets == 2 && i == anchorOfTwo[partition]) ||
            (mode.subsets == 3 && (i == firstAnchorOfThree[partition] || i == secondAnchorOfThree[partition]));
        indices[0][i] = uint8_t(bits.take(mode.index - isAnchor));
    }
    // Modes with second indices have a single subset, so texel 0 is their one anchor.
    for (uint32_t i = 0; i < 16; ++i)
        indices[1][i] = uint8_t(mode.secondIndex ? bits.take(mode.secondIndex - (i == 0)) : 0);

    const bool hasSecond = mode.secondIndex != 0;
    const uint8_t sizes[2]{mode.index, mode.secondIndex};
    // Colour goes by the first indices and alpha by the second, unless the selection bit swaps
    // them. Without second indices both use the first.
    const int forColor = hasSecond && swapsIndices, forAlpha = hasSecond && !swapsIndices;
    for (int i = 0; i < 16; ++i) {
        const auto *from = ends[subsets[i] * 2], *to = ends[subsets[i] * 2 + 1];
        const int color = shares[sizes[forColor]][indices[forColor][i]],
                  alpha = shares[sizes[forAlpha]][indices[forAlpha][i]];
        for (int c = 0; c < 4; ++c) {
            const int share = c < 3 ? color : alpha;
            // From 0 to 255, index 1 of 2 bits has share 21: (21 * 255 + 32) >> 6 = 84. The 32
            // rounds.
            texels[i][c] = uint8_t(((64 - share) * from[c] + share * to[c] + 32) >> 6);
        }
        // 1, 2 or 3 trades red, green or blue with alpha, which gives that colour the indices
        // meant for alpha. It waits until all four channels are mixed.
        if (rotation) std::swap(texels[i][rotation - 1], texels[i][3]);
    }
}

} // namespace

// sRGB block formats have no case here; dxgiToRenderFormat replaces them with their UNORM forms.
BlockDecoder blockDecoder(RenderFormat format) {
    switch (format) {
    case RenderFormat::BC1_UNORM: return decodeBC1;
    case RenderFormat::BC2_UNORM: return decodeBC2;
    case RenderFormat::BC3_UNORM: return decodeBC3;
    case RenderFormat::BC4_UNORM: return decodeBC4;
    case RenderFormat::BC5_UNORM: return decodeBC5;
    case RenderFormat::BC7_UNORM: return decodeBC7;
    default: return nullptr;
    }
}

} // namespace Ulvo
