/// What the sample cartridge shows: its pictures, drawn anew with every build.
#pragma once

#include "cartridge/art/drawing.hpp"

namespace cartridge::art {

Shape kestrel(); // hovering; its wings reach from x = -1 to 1
Shape keep();    // 80 wide, standing on y = 0

// With so many texels to a pixel.
Picture title_picture(float scale);
Picture castle_at_dusk(float scale); // the same without the name
Picture first_logo(float scale);  // 208 x 116, on white
Picture second_logo(float scale); // 256 x 160, on black

} // namespace cartridge::art
