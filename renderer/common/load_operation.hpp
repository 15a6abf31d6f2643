/// A texture load as the display list asked for it. Loads are only recorded; texture memory is filled when the frame is
/// submitted, so that every draw finds it as it was.
#pragma once

#include <cstdint>

#include "renderer/common/tile_descriptor.hpp"

namespace Ulvo {

enum class LoadOperationType : uint32_t { Tile, Block, TLUT };

struct LoadOperation {
    LoadOperationType type = LoadOperationType::Tile;
    TileDescriptor tile; // with the rectangle of this load
    ImageDescriptor textureImage;
    uint8_t tileIndex = 0;
    uint16_t uls = 0, ult = 0, lrs = 0, lrt = 0; // the command's values; a block's lrt is its dxt
    bool readsDrawnImage = false;                // rows of an image that was drawn in the same frame
};

} // namespace Ulvo
