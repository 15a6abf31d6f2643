/// What walls, floors and roofs are made of, as textures that repeat without a seam.
#pragma once

#include "cartridge/image.hpp"

namespace cartridge::art {

/// All are as large: 128 x 64 greys of four bits, which fill the console's texture memory. Whoever draws with them
/// chooses the colours of black and white, so one texture does for many surfaces.
struct Texture {
    static constexpr int width = 128, height = 64, bytes = width * height / 2;
    enum Name : int {
        masonry,
        cobbles,
        planks,
        thatch,
        tiles,
        earth,
        water,
        window, // lies on its side: its top is on the right
        cloth,
        moon, // a disc that fills the texture
        stars,
        count
    };
};

Bytes texture(Texture::Name name);

} // namespace cartridge::art
