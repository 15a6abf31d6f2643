/// Area boxes: what stands in the way of shots and sight within an area, such as pillars and furniture. Neither figures
/// nor the camera heed them.
#pragma once

#include "game/world/body.hpp"

namespace game {

union AreaBox {
    enum : u8 { no_area = 255 };
    enum : u16 { plain = 0x0100 }; // of its kind: the model has its own colours
    u8 bytes[56];
    Inner<0x00, Vector> position; // its x is -1 behind the last box
    Inner<0x0C, Box> box;         // in the world; of a turned one from its position
    Inner<0x24, Vector> size;     // half of it, but the whole height
    Array<0x30, u8, 2> areas;     // that it stands in
    Field<0x34, s16> turn;        // in degrees; 0 is none
    Field<0x36, s16> kind;        // -1: it is switched off
    Field<0x37, u8> model;        // of the scenery that is seen there
};
static_assert(fits(&AreaBox::position, &AreaBox::box, &AreaBox::size, &AreaBox::areas, &AreaBox::turn, &AreaBox::kind));

inline constexpr GlobalArray<0x80166750, AreaBox, 250> area_boxes; // the last one is the end mark's

} // namespace game
