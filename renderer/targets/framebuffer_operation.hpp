/// Work between the draws of a frame that moves pixels from one image to another: recorded while the display list is
/// processed, carried out on the GPU wherever the frame is drawn.
#pragma once

#include "renderer/common/math.hpp"

#include <cstdint>
#include <variant>

namespace Ulvo {

/// A part of an image in console memory that a texture load reads.
struct TileCopyRegion {
    uint32_t address = 0; // of the image
    uint8_t siz = 0, format = 0;
    uint32_t imageWidth = 0, imageHeight = 0;
    uint32_t left = 0, top = 0, right = 0, bottom = 0; // pixels and rows of the image
    uint32_t lineWidth = 0;                            // texels from row to row in TMEM
    uint32_t ditherMode = 0;                           // that most of the image's draws used

    uint32_t width() const { return right > left ? right - left : 0; }
    uint32_t height() const { return bottom > top ? bottom - top : 0; }

    bool operator==(const TileCopyRegion&) const = default;
};

/// Which of a copy's texels a draw takes from every row.
struct TileCopySampling {
    uint32_t first = 0; // as the console counts them
    uint32_t step = 1;  // a power of two
};

enum class PaletteFormat : uint32_t { None, RGBA16, IA16 };

/// Draws pixels that the processor changed over the image's render target.
struct RamUploadOperation {
    uint32_t address = 0;       // of the image
    uint64_t poolTextureId = 0; // FramebufferTexture with the pixels
    uint8_t siz = 0;
    uint32_t width = 0, height = 0;
};

/// Copies a part of an image's render target into a texture of its own.
struct TileCopyOperation {
    uint64_t tileCopyId = 0;
    TileCopyRegion region;
};

/// Reads the bytes of one tile copy as pixels of another format, into a second one.
struct ReinterpretOperation {
    uint64_t sourceId = 0;
    uint8_t sourceSiz = 0, sourceFormat = 0;
    uint64_t targetId = 0;
    uint8_t targetSiz = 0, targetFormat = 0;
    TileCopySampling sampling;
    uint64_t tlutHash = 0; // of the palette in the texture cache; 0: none
    PaletteFormat tlutFormat = PaletteFormat::None;
};

using FramebufferOperation = std::variant<RamUploadOperation, TileCopyOperation, ReinterpretOperation>;

} // namespace Ulvo
