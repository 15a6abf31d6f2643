#pragma once

#include "renderer/common/tile_descriptor.hpp"
#include "renderer/gpu/render_interface.hpp"

#include <vector>

namespace Ulvo {

/// A texture of the game's, or an image that replaces one.
struct Texture {
    std::unique_ptr<RenderTexture> texture; // decoded; on some devices larger than the texture, which is its corner
    std::unique_ptr<RenderTexture> tmem;    // the bytes as the game loaded them
    RenderFormat format = RenderFormat::UNKNOWN;
    uint32_t width = 0, height = 0; // texels
    uint32_t mipmaps = 0;           // of a replacement, as what follows
    bool hasLevelsInRow = false;    // instead of each in a level of its own
    uint64_t memorySize = 0;        // bytes

    // Where it came from.
    uint64_t creationFrame = 0;
    std::vector<uint8_t> bytesTMEM;
    TileDescriptor loadTile;
    uint32_t tlut = 0;
    bool decodeTMEM = false;
};

} // namespace Ulvo
