/// Lines in the air that follow the muzzle of a weapon: a red one while its owner aims, a pale one, beside it, while
/// his lamp is on. When he works on something with a tool, the red one is the wire between his hands instead.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

bool spawn_aiming_trail(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x80077BBC, spawn_aiming_trail);
bool spawn_lamp_trail(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x80077CA0, spawn_lamp_trail);

void weapon_trail_update(Ptr<ObjectSlot> trail);
GUEST_ROUTINE(0x80077370, weapon_trail_update);
void weapon_trail_draw(Ptr<ObjectSlot> trail);
GUEST_ROUTINE(0x80077640, weapon_trail_draw);
void weapon_wire_shape(Ptr<ObjectSlot> trail);
GUEST_ROUTINE(0x80077D84, weapon_wire_shape);
void weapon_wire_draw(Ptr<ObjectSlot> trail);
GUEST_ROUTINE(0x800780D0, weapon_wire_draw);

union TrailPoint {
    u8 bytes[6];
    Array<0, s16, 3> place;
};

union Trail {
    enum Look : s16 { aiming = 1, lamp = 2 };
    static constexpr s32 longest = 11; // of the twelve points
    u8 bytes[280];
    Field<0x000, s16> look;
    Field<0x004, s32> length;
    Field<0x008, s32> frames;
    Array<0x010, Vertex, 12> vertices;
    Array<0x0D0, TrailPoint, 12> points; // the newest first
};
static_assert(fits(&Trail::look, &Trail::length, &Trail::frames, &Trail::vertices, &Trail::points));

union TrailConstants {
    u8 bytes[80];
    Field<0x00, double> frame_wire_is_taken; // of the animation
    Field<0x08, double> lamp_offset;         // of the second trail, along the barrel
    Field<0x10, double> frame_wire_is_seen;
    Array<0x18, double, 3> widths_end; // distances to the viewer, from which on lines are thinner
    // The ends of the wire, in the frames of the hands.
    Field<0x30, double> left_end_x;
    Field<0x38, double> left_end_z;
    Field<0x40, double> right_end_x;
    Field<0x48, double> right_end_y;
};
static_assert(fits(&TrailConstants::frame_wire_is_taken, &TrailConstants::lamp_offset,
                   &TrailConstants::frame_wire_is_seen, &TrailConstants::widths_end, &TrailConstants::left_end_x,
                   &TrailConstants::left_end_z, &TrailConstants::right_end_x, &TrailConstants::right_end_y));
inline constexpr Global<0x80117FD0, TrailConstants> trail_constants;

} // namespace game
