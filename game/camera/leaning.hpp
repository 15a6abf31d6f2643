/// The two modes of a character at a wall: while he turns his back to it the camera comes round along the wall, and
/// when he is near its end it looks past that.
#pragma once

#include "game/camera/camera.hpp"

namespace game {

void camera_enter_along_wall(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80035954, camera_enter_along_wall, camera_enter_state10);
void camera_mode_along_wall(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80037DDC, camera_mode_along_wall, camera_mode_state10);
void camera_mode_side_offset(Ptr<ObjectSlot> slot); // looks_past_wall
GUEST_ROUTINE(0x80037F78, camera_mode_side_offset);
/// Moves the eye and what it looks at sideways, so far that one sees round the corner.
void camera_side_offset_step(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80036184, camera_side_offset_step);

union AlongWallConstants {
    u8 bytes[56];
    Field<0x00, double> from_left; // of the direction in which he slides
    Field<0x08, double> from_right;
    Field<0x30, double> share; // of the turn, in each frame
};
static_assert(fits(&AlongWallConstants::from_left, &AlongWallConstants::from_right, &AlongWallConstants::share));
inline constexpr Global<0x80116460, AlongWallConstants> along_wall_constants;

union PastWallConstants {
    u8 bytes[48];
    Field<0x00, double> turned_round; // his heading, when it leads into the wall
    Field<0x08, double> near_end;
    Field<0x10, double> seen_from_left; // from behind him, at least
    Field<0x18, double> seen_from_right;
    Field<0x20, double> share;
    Field<0x28, double> target_height;
};
static_assert(fits(&PastWallConstants::turned_round, &PastWallConstants::near_end, &PastWallConstants::seen_from_left,
                   &PastWallConstants::seen_from_right, &PastWallConstants::share, &PastWallConstants::target_height));
inline constexpr Global<0x80116228, PastWallConstants> past_wall_constants;

} // namespace game
