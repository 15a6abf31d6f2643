/*
 * Decodes a texture from texture memory into RGBA bytes on the CPU. decodeTexture works out where
 * each texel lies, then reads it according to the palette mode, the format and the size; the
 * helpers before it widen the few bits of a channel to eight. Nothing is kept between calls, and
 * places are wrapped, so that no tile leads outside texture memory.
 */
#include "renderer/textures/texture_decoding.hpp"

#include <array>

namespace Ulvo {

namespace {

using Texel = std::array<uint8_t, 4>;

constexpr Texel grey(uint32_t value, uint32_t alpha) {
    return {uint8_t(value), uint8_t(value), uint8_t(value), uint8_t(alpha)};
}

// The upper bits of a channel are repeated below it, so that 31 becomes 255 and 16 becomes 132.
// The lowest bit is the alpha.
Texel fromRGBA16(uint32_t v) {
    const auto channel = [v](int first) { return uint8_t((v >> first & 31) << 3 | (v >> first & 31) >> 2); };
    return {channel(11), channel(6), channel(1), uint8_t(v & 1 ? 255 : 0)};
}

// Without a palette, an indexed texel shows its index: palette 2 and nibble 5 give 37. For IA,
// three bits of grey are repeated to fill eight and the last is alpha: nibble 11 gives grey 182
// and alpha 255. Otherwise 17 spreads 0 to 15 over 0 to 255.
Texel fromNibble(uint8_t fmt, uint8_t palette, uint32_t nibble) {
    switch (fmt) {
    case FormatCI: return grey(palette << 4 | nibble, palette << 4 | nibble);
    case FormatIA: return grey((nibble & 14) << 4 | (nibble & 14) << 1 | nibble >> 2, nibble & 1 ? 255 : 0);
    default: return grey(nibble * 17, nibble * 17);
    }
}

Texel fromByte(uint8_t fmt, uint32_t byte) {
    return fmt == FormatIA ? grey((byte >> 4) * 17, (byte & 15) * 17) : grey(byte, byte);
}

} // namespace

std::vector<uint8_t> decodeTexture(TMEM tmem, const TileDescriptor& tile, uint32_t width, uint32_t height,
                                   uint32_t tlut) {
    constexpr uint32_t upperHalf = tmemSize / 2;
    // With a palette or split texels, the upper half of the memory holds the colours or the other
    // half of each texel, so texels wrap around within the lower half.
    const uint32_t mask = tile.isSplit() || tlut ? upperHalf - 1 : tmemSize - 1;
    // Others are black here, as they are on the screen.
    const bool isKnown = tlut ? tlut >= 0x8000 : tile.fmt != FormatYUV && tile.fmt <= FormatI;
    std::vector<uint8_t> pixels;
    pixels.reserve(size_t(width) * height * 4);
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            // The shifts turn texels into bytes: texel 5 is at byte 2 with a `siz` of 0, and at
            // byte 10 with 2. A split texel has two bytes in each half.
            const uint32_t place = tile.tmem * 8u + y * tile.line * 8u + (x << (tile.isSplit() ? 2 : tile.siz) >> 1);
            // In odd rows the two halves of each 8-byte word are swapped, which flipping the 4
            // undoes.
            const auto byte = [&](uint32_t i) { return tmem[((place + i) ^ (y & 1 ? 4 : 0)) & mask]; };
            const uint32_t first = byte(0), nibble = x & 1 ? first & 15 : first >> 4;
            Texel texel{};
            if (!isKnown) {
                texel[3] = 255;
            } else if (tlut) {
                // Each colour takes 8 bytes: palette 2 and nibble 5 give colour 37, which is 296
                // bytes into the upper half. With other sizes the first byte alone is the index.
                const uint32_t entry =
                    upperHalf + (tile.siz == Size4Bit ? (tile.palette * 16u + nibble) * 8 : first * 8);
                const uint32_t a = tmem[entry % tmemSize], b = tmem[(entry + 1) % tmemSize];
                texel = tlut == 0xC000 ? grey(a, b) : fromRGBA16(a << 8 | b);
            } else if (tile.siz == Size4Bit) {
                texel = fromNibble(tile.fmt, tile.palette, nibble);
            } else if (tile.siz == Size8Bit) {
                texel = fromByte(tile.fmt, first);
            } else if (tile.siz == Size16Bit) {
                texel = tile.fmt == FormatIA     ? grey(first, byte(1))
                        : tile.fmt == FormatRGBA ? fromRGBA16(first << 8 | byte(1))
                                                 : Texel{uint8_t(first), byte(1), uint8_t(first), byte(1)};
            } else if (tile.isSplit()) {
                // The same place in the upper half, which has blue and alpha. It is even, since
                // split texels take two bytes here, so `other + 1` stays inside the memory.
                const uint32_t other = (((place ^ (y & 1 ? 4 : 0)) & mask) | upperHalf);
                texel = {uint8_t(first), byte(1), tmem[other], tmem[other + 1]};
            } else {
                const uint32_t start = x & 1 ? 0 : 2;
                texel = {byte(start), byte(start + 1), byte(start), byte(start + 1)};
            }
            pixels.insert(pixels.end(), texel.begin(), texel.end());
        }
    return pixels;
}

} // namespace Ulvo
