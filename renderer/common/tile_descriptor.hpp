/// Images and texture tiles as the console's commands describe them.
#pragma once

#include <cstdint>

namespace Ulvo {

enum ImageFormat : uint8_t { FormatRGBA, FormatYUV, FormatCI, FormatIA, FormatI, FormatDepth };
enum PixelSize : uint8_t { Size4Bit, Size8Bit, Size16Bit, Size32Bit };

struct ImageDescriptor {
    uint32_t address = 0;
    uint8_t fmt = 0;
    uint8_t siz = 0;
    uint16_t width = 0; // pixels

    uint32_t rowBytes() const { return uint32_t(width) << siz >> 1; }

    bool operator==(const ImageDescriptor&) const = default;
};

struct TileDescriptor {
    static constexpr uint8_t Mirror = 1, Clamp = 2;

    uint8_t fmt = 0;
    uint8_t siz = 0;
    uint16_t line = 0; // from row to row, in 64-bit words
    uint16_t tmem = 0; // where the tile starts, in 64-bit words
    uint8_t palette = 0;
    uint8_t cms = 0, cmt = 0;                    // Mirror, Clamp
    uint8_t masks = 0, maskt = 0;                // log2 of the repeated size, 0 when it doesn't repeat
    uint8_t shifts = 0, shiftt = 0;              // of the texture coordinates
    uint16_t uls = 0, ult = 0, lrs = 0, lrt = 0; // quarter texels; a block load keeps its dxt in lrt

    /// 32-bit colours lie in both halves of TMEM: red and green in the lower, blue and alpha in the upper one.
    bool isSplit() const { return siz == Size32Bit && fmt == FormatRGBA; }

    /// Whether that many texels and rows, from the tile's first on, can't all lie in TMEM.
    bool exceedsTMEM(uint32_t width, uint32_t height) const {
        const uint32_t available = isSplit() ? 2048 : 4096;
        return available < (width << (siz <= Size16Bit ? siz : 2)) / 2 + (height - 1) * 8 * line;
    }

    /// What a shift does to a texture coordinate.
    static constexpr float shiftFactor(uint8_t shift) {
        return shift <= 10 ? 1.0f / float(1 << shift) : float(1 << (16 - shift));
    }

    bool operator==(const TileDescriptor&) const = default;
};
static_assert(sizeof(TileDescriptor) == 22);

} // namespace Ulvo
