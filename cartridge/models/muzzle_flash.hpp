/// Images of flashes: 32 x 32 texels of grey, 4 bits each. They lie among the images of effects.
#pragma once

#include "cartridge/image.hpp"

namespace cartridge {

inline constexpr u32 muzzle_flash_image_bytes = 512, muzzle_flash_images = 0x802B6CB8;
/// A star as one looks into the muzzle, or a jet that comes from the top's middle; two frames of each.
constexpr u32 muzzle_flash_image(bool is_jet, u32 frame) {
    return muzzle_flash_images + (is_jet * 2 + frame) * muzzle_flash_image_bytes;
}
Bytes muzzle_flash_bytes(); // all four
Bytes hit_glow_bytes();

} // namespace cartridge
