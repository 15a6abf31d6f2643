/// An arrow before each of two players' eyes. It points to the other one, or to the light that he has to catch next.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/math/matrix.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

/// False when there is no room for it.
bool pointer_arrow_spawn(Ptr<ObjectSlot> player);
GUEST_ROUTINE(0x80076F40, pointer_arrow_spawn);
void pointer_arrow_update(Ptr<ObjectSlot> arrow);
GUEST_ROUTINE(0x800767AC, pointer_arrow_update);
void pointer_arrow_draw(Ptr<ObjectSlot> arrow); // only in its player's view
GUEST_ROUTINE(0x80076D54, pointer_arrow_draw);

union ArrowConstants {
    u8 bytes[56];
    Field<0x00, double> share_of_height; // of the camera's height offset
    Array<0x08, double, 3> place;        // from the eye, in the camera's frame
    Array<0x20, double, 3> first_place;
};
static_assert(fits(&ArrowConstants::share_of_height, &ArrowConstants::place, &ArrowConstants::first_place));
inline constexpr Global<0x80117F90, ArrowConstants> arrow_constants;
inline constexpr Ptr<DisplayCommand> arrow_model(0x01006EB0); // points along +z

} // namespace game
