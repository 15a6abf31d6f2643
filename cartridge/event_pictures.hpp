/// The pictures that scripts show: see game/events/event_screens.hpp. All have half a byte for each texel.
#pragma once

#include "cartridge/image.hpp"

namespace cartridge {

// Entries of the archive of 2D art.
Bytes ground_art();
Bytes sky_art();
Bytes card_art();
/// Behind the logos, in their entry: the first picture of the roll is the second logo.
Bytes roll_pictures_art();

void put_event_sprites();
void put_roll_sprites(u32 place);

} // namespace cartridge
