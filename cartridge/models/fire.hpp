/// Images of light and cover, four bits of each, as smoke, fire and marks have them.
#pragma once

#include "cartridge/image.hpp"

#include <functional>

namespace cartridge {

struct LightAndCover {
    float light, cover; // from 0 to 1
};
/// Asks for each texel's middle, with both coordinates from -1 to 1.
Bytes light_and_cover_image(int side, const std::function<LightAndCover(float u, float v)>& at);

// Fire, 32 x 32 texels in each image: two of a ball, and two of a jet that comes from the middle of the top. Either
// pair takes turns.
inline constexpr u32 fire_images = 0x01008500, fire_image_count = 4, fire_image_bytes = 1024;
enum FireImage : u32 { first_ball = 0, first_jet = 2 };
Bytes fire_image(u32 number);

} // namespace cartridge
