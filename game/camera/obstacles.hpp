/// Keeps walls and things from standing between the character and the eye.
#pragma once

#include "game/camera/camera.hpp"

namespace game {

union Node;

/// Puts the eye before the first obstacle, lets it slide along walls beside it, and keeps it out of walls and things.
void camera_stage_collision(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x800352E4, camera_stage_collision);

/// With a wall this near on its left, or on its right when the offset is negative, the eye moves along it towards him.
/// Says whether it did.
bool camera_side_probe(Ptr<Camera> camera, Ptr<Character> character, float offset);
GUEST_ROUTINE(0x8003ABFC, camera_side_probe);
/// Where the line through the eye and the character meets a wall.
bool camera_edge_intersection(s16 node, Ptr<Camera> camera, Ptr<Vector> place);
GUEST_ROUTINE(0x8003A874, camera_edge_intersection);

union ObstacleConstants {
    u8 bytes[24];
    // The chase puts up with obstacles: from this near behind him, and nearer to him than these shares of the eye.
    Field<0x00, double> behind;
    Field<0x08, double> tolerated_share;
    Field<0x10, double> still_tolerated_share;
};
static_assert(fits(&ObstacleConstants::behind, &ObstacleConstants::tolerated_share,
                   &ObstacleConstants::still_tolerated_share));
inline constexpr Global<0x80116148, ObstacleConstants> obstacle_constants;
inline constexpr Global<0x801166B0, double> room_beside_eye;

} // namespace game
