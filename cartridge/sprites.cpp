/*
 * Fills one sprite record in guest memory from a settings struct, storing the two enums as bytes
 * and the image and palette addresses as guest pointers.
 */
#include "cartridge/sprites.hpp"

namespace cartridge {

void put(const game::Sprite2D& place, const SpriteSettings& settings) {
    place.format = u8(settings.format);
    place.texel_size = u8(settings.texel_size);
    place.width = settings.width;
    place.height = settings.height;
    place.texels = guest::Ptr<u8>(settings.texels);
    place.palette = guest::Ptr<u16>(settings.palette);
    place.flags = settings.flags;
    // Callers can't choose `z` or `step`; both are zeroed so that no older value stays.
    place.z = 0;
    place.x = settings.x;
    place.y = settings.y;
    place.scale_x = settings.scale_x;
    place.scale_y = settings.scale_y;
    place.red = settings.colour[0];
    place.green = settings.colour[1];
    place.blue = settings.colour[2];
    place.alpha = settings.colour[3];
    place.step = 0;
}

} // namespace cartridge
