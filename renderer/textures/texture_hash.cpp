/*
 * Turns texture memory, tile settings and background images into 64-bit XXH3 hashes. For a tile,
 * one hasher is fed in a fixed sequence: texel rows, then the palette, then the size and format.
 * The texel pass also notes which palette colours occur, and from version 5 the palette pass
 * hashes just those, so it has to come second. Each `version` check keeps an older way of hashing
 * alive. A change in the bytes fed in, or in their order, gives other hashes for the same texture.
 */
#define XXH_INLINE_ALL
#include "renderer/textures/texture_hash.hpp"

#include <algorithm>
#include <bitset>
#include <xxhash.h>

namespace Ulvo {

namespace {

constexpr uint32_t paletteStart = tmemSize / 2; // the upper half holds palettes, each colour four times
constexpr uint32_t colourSize = 8;

// Holds the hash state for one texture. It keeps a reference to the tile, so it must not outlive
// it.
class TextureHasher {
public:
    // Offsets wrap at `regionSize`. It is 2048 when the upper half serves another purpose: for
    // split tiles, whose texels lie in both halves, and from version 3 also for textures with a
    // palette.
    TextureHasher(TMEM tmem, const TileDescriptor& tile, uint32_t tlut, uint32_t version)
        : tmem(tmem),
          tile(tile),
          tlut(tlut),
          version(version),
          regionSize(tile.isSplit() || (tlut && version >= 3) ? tmemSize / 2 : tmemSize) {
        XXH3_64bits_reset(&state);
    }

    // A row takes `width << siz >> 1` bytes, at least one. Five 4-bit texels give 5 >> 1 = 2
    // bytes, so the fifth isn't hashed. A split tile is hashed as 16 bits per texel, once in each
    // half; for others the loop runs once, with a base of 0.
    void addTexels(uint32_t width, uint32_t height) {
        const uint32_t rowBytes = std::max(1u, width << (tile.isSplit() ? uint32_t(Size16Bit) : tile.siz) >> 1);
        const uint32_t stride = tile.line * 8;
        const uint32_t start = tile.tmem * 8 % regionSize;
        for (uint32_t base = 0; base < (tile.isSplit() ? tmemSize : 1u); base += tmemSize / 2) {
            // Rows without a gap between them go in as one span, as do all textures before version
            // 2. Otherwise each row is hashed alone, so that foreign bytes in the gaps don't
            // change the hash.
            if (version < 2 || stride <= rowBytes) {
                addSpan(start, base, rowBytes + stride * (height - 1), false);
                continue;
            }
            for (uint32_t row = 0; row < height; ++row)
                addSpan((start + row * stride) % regionSize, base, rowBytes, row & 1);
        }
    }

    // A 4-bit tile has one of 16 palettes of 16 colours, 128 bytes each: palette 3 starts at 2048
    // + 384 = 2432. Other sizes take all 256 colours.
    void addPalette() {
        const bool small = tile.siz == Size4Bit;
        const uint32_t palette = paletteStart + (small ? tile.palette % 16 * 16 * colourSize : 0);
        const uint32_t colours = small ? 16 : 256;
        if (version < 5) return add(palette, colours * colourSize);
        // Hashes runs of used colours. With 0, 1, 2 and 5 in use, that is 24 bytes from offset 0
        // and 8 bytes from offset 40.
        for (uint32_t i = 0; i < colours;) {
            uint32_t end = i;
            while (end < colours && usedColours[end]) ++end;
            if (end > i) add(palette + i * colourSize, (end - i) * colourSize);
            i = end + 1;
        }
    }

    // The type's width goes into the hash with the value: the same number as `uint16_t` and as
    // `uint32_t` gives different hashes.
    template <typename T> void addValue(T value) { XXH3_64bits_update(&state, &value, sizeof(value)); }

    uint64_t digest() { return XXH3_64bits_digest(&state); }

private:
    void add(uint32_t start, uint32_t length) { XXH3_64bits_update(&state, &tmem[start], length); }

    void addTexelBytes(uint32_t start, uint32_t length) {
        add(start, length);
        if (version < 5 || !tlut) return;
        for (const uint8_t byte : tmem.subspan(start, length)) {
            if (tile.siz == Size4Bit) {
                usedColours.set(byte & 15);
                usedColours.set(byte >> 4);
            } else {
                usedColours.set(byte);
            }
        }
    }

    // What runs past the region goes on at its beginning, but no further than `start`, so that no
    // byte is hashed twice. With a region of 4096, 200 bytes from 4000 become 96 bytes there and
    // 104 from 0.
    void addSpan(uint32_t start, uint32_t base, uint32_t length, bool oddRow) {
        if (uint64_t(start) + length > regionSize) {
            const uint32_t before = regionSize - start;
            addTexelBytes(base + start, before);
            length = std::min(start, length - before);
            start = 0;
        }
        if (oddRow && version >= 4) { // the halves of its 64-bit words are swapped
            // Spans start at a multiple of eight, so just the last, partial word needs care: its
            // first four bytes lie in the upper half. Of 6 remaining bytes, the last two are at
            // offsets 0 and 1 and the first four at 4 to 7.
            const uint32_t whole = length / 8 * 8, rest = length % 8;
            addTexelBytes(base + start, whole);
            start += whole;
            if (rest > 4) addTexelBytes(base + start, rest - 4);
            length = std::min(rest, 4u);
            start += 4;
        }
        // With nothing left, `start` may already lie behind the end of texture memory, where it
        // must not be indexed.
        if (length) addTexelBytes(base + start, length);
    }

    const TMEM tmem;
    const TileDescriptor& tile;
    const uint32_t tlut, version, regionSize;
    std::bitset<256> usedColours;
    XXH3_state_t state;
};

} // namespace

uint64_t hashTmemTexture(TMEM tmem, const TileDescriptor& tile, uint32_t width, uint32_t height, uint32_t tlut,
                         uint32_t version) {
    TextureHasher hasher(tmem, tile, tlut, version);
    hasher.addTexels(uint16_t(width), uint16_t(height));
    if (tlut) hasher.addPalette();
    hasher.addValue(uint16_t(width));
    hasher.addValue(uint16_t(height));
    hasher.addValue(tlut);
    hasher.addValue(tile.line);
    hasher.addValue(tile.siz);
    hasher.addValue(tile.fmt);
    return hasher.digest();
}

// `start` must lie within texture memory. The bytes are cut off at its end, but the size is hashed
// as it was asked for.
uint64_t hashTmemRegion(TMEM tmem, uint16_t start, uint16_t size) {
    XXH3_state_t state;
    XXH3_64bits_reset(&state);
    XXH3_64bits_update(&state, &tmem[start], std::min<size_t>(size, tmemSize - start));
    XXH3_64bits_update(&state, &start, sizeof(start));
    XXH3_64bits_update(&state, &size, sizeof(size));
    return XXH3_64bits_digest(&state);
}

uint64_t hashBackground(std::span<const uint8_t> memory, const BackgroundFormat& format) {
    XXH3_state_t state;
    XXH3_64bits_reset(&state);
    XXH3_64bits_update(&state, memory.data(), memory.size());
    const auto add = [&](auto value) { XXH3_64bits_update(&state, &value, sizeof value); };
    add(format.siz), add(format.fmt), add(format.loadMode), add(format.palette);
    return XXH3_64bits_digest(&state);
}

} // namespace Ulvo
