#pragma once

#include "renderer/gpu/render_types.hpp"

#include <array>

namespace Ulvo {

/// Four by four texels of four bytes: red, green, blue and alpha.
using BlockTexels = std::array<std::array<uint8_t, 4>, 16>;
using BlockDecoder = void (*)(const uint8_t* block, BlockTexels& texels);

/// For the formats that pack texels into blocks; null for all others, and for BC6H, which has no such colours.
BlockDecoder blockDecoder(RenderFormat format);

} // namespace Ulvo
