/// What a texture is known by: a hash of the texture memory it uses. Replacement packs name their images by it, so each
/// version stays as it is for ever.
#pragma once

#include "renderer/common/tile_descriptor.hpp"

#include <span>

namespace Ulvo {

inline constexpr size_t tmemSize = 4096;
using TMEM = std::span<const uint8_t, tmemSize>;

inline constexpr uint32_t currentTextureHashVersion = 5;

/// Of the texels, the palette and the shape. `tlut` are the palette bits of the other mode: 0, 0x8000 or 0xC000.
uint64_t hashTmemTexture(TMEM tmem, const TileDescriptor& tile, uint32_t width, uint32_t height, uint32_t tlut,
                         uint32_t version = currentTextureHashVersion);

/// Of a background that a game has drawn in parts, since texture memory has no room for it: the console's memory as the
/// host has it, and what the game says about it.
struct BackgroundFormat {
    uint8_t siz, fmt;
    uint16_t loadMode, palette;
};
uint64_t hashBackground(std::span<const uint8_t> memory, const BackgroundFormat& format);

/// Of some bytes and where they lie; for what is read from texture memory without being one texture.
uint64_t hashTmemRegion(TMEM tmem, uint16_t start, uint16_t size);

} // namespace Ulvo
