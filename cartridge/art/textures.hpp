/// Pictures in the console's texture formats.
#pragma once

#include "cartridge/art/drawing.hpp"
#include "cartridge/image.hpp"

namespace cartridge::art {

/// Five bits for red, green and blue, and one that says that there is something.
u16 to_texel(Colour colour);

/// 16 bits for each texel. What lies between two colours is dithered.
Bytes full_colour(const Picture& picture);

/// One byte for each texel: four bits of light, four of cover.
Bytes light_and_cover(const Mask& light, const Mask& cover);

/// Half a byte for each texel.
Bytes halves(const std::vector<int>& levels);
/// The same, each level being light and cover at once.
Bytes grey(const Mask& mask);

/// One byte for each texel: its place in a palette of 256 colours, which is chosen for the picture.
struct Indexed {
    Bytes palette, texels;
};
Indexed indexed(const Picture& picture);

} // namespace cartridge::art
