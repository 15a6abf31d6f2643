/// Textures as pictures, for files. On the screen the GPU decodes them (shaders/glsl/tmem.glsl).
#pragma once

#include "renderer/textures/texture_hash.hpp"

#include <cstdint>
#include <vector>

namespace Ulvo {

/// Red, green, blue and alpha of each texel, row by row. `tlut` as in hashTmemTexture.
std::vector<uint8_t> decodeTexture(TMEM tmem, const TileDescriptor& tile, uint32_t width, uint32_t height,
                                   uint32_t tlut);

} // namespace Ulvo
