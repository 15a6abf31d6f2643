/// The wall or the thing's edge to which a character can turn his back, or which he can climb: of those that he touches
/// the one that he faces most.
#pragma once

#include "game/math/angle_bounds.hpp"
#include "game/world/character.hpp"

namespace game {

struct WallBeside {
    enum Kind : s32 { none = 0, of_map = 1, of_thing = 2 };
    Kind kind = none;
    Point from{}, to{}; // its ends; the room is on the left of one who goes along
    s16 floor = 0, top = 0;
    float bearing = 0; // of the way to it, from his heading
    u32 count = 0;     // of all that he touches
    Ptr<ObjectSlot> thing;
};
WallBeside wall_beside(const Character& character);
/// The same for the game's own code, with each value at an address.
s32 character_node_link_update(Ptr<Character> character, Ptr<float> from_x, Ptr<float> from_z, Ptr<float> to_x,
                               Ptr<float> to_z, Ptr<s16> floor, Ptr<s16> top, Ptr<float> bearing, Ptr<u32> count,
                               Ptr<Ptr<ObjectSlot>> thing);
GUEST_ROUTINE(0x800AC96C, character_node_link_update);

/// The shortest way from a place to the endless line through two points, without height.
Point way_to_line(Point place, Point a, Point b);
void point_line_foot_offset(float a_x, float a_z, float b_x, float b_z, float x, float z, Ptr<float> way_x,
                            Ptr<float> way_z);
GUEST_ROUTINE(0x800AC7C0, point_line_foot_offset);

float segment_heading_angle(Ptr<Character> character, float from_x, float from_z, float to_x, float to_z);
GUEST_ROUTINE(0x800AC8A4, segment_heading_angle);
inline constexpr Global<0x80119F80, AngleBounds> wall_bearing_bounds;

} // namespace game
