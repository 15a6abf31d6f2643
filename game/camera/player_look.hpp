/// How the player himself turns the view: with the right stick, or with two buttons. Pressed twice, these also bring
/// the camera behind his character.
#pragma once

#include "game/camera/camera.hpp"

namespace game {

void camera_look_input(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80035970, camera_look_input);

/// What was pressed lately, by view.
union RecentPresses {
    u8 bytes[10];
    Array<0, u16, 5> buttons;
};
inline constexpr GlobalArray<0x8011D3D0, RecentPresses, 4> recent_presses;
inline constexpr GlobalArray<0x8011D3F8, s16, 4> latest_press; // in them
void keep_presses(const Camera& camera);                       // once a frame

// By view: frames in which the camera has turned by itself, past a wall behind a running character.
inline constexpr GlobalArray<0x801C1748, s16, 4> frames_past_wall;

/// For how many frames the view was turned to the left and to the right on the training map.
inline constexpr GlobalArray<0x8011D3C0, s32, 2> trained_frames;

union LookConstants {
    u8 bytes[80];
    // While it tolerates walls, it turns behind him from this angle on, for so many frames.
    Field<0x00, double> far_from_behind;
    Field<0x08, double> most_frames;
    Field<0x10, double> fastest_right; // turns are added to, up to these
    Field<0x18, double> fastest_left;
    Field<0x20, double> slowest;
    Field<0x28, double> near_behind; // there it is done with that wall
    Field<0x30, double> slowest_past_wall;
    Field<0x38, double> slowdown_left;
    Field<0x40, double> slowdown_right;
    Field<0x48, double> training_frames; // that prove that he knows how
};
static_assert(fits(&LookConstants::far_from_behind, &LookConstants::most_frames, &LookConstants::fastest_right,
                   &LookConstants::fastest_left, &LookConstants::slowest, &LookConstants::near_behind,
                   &LookConstants::slowest_past_wall, &LookConstants::slowdown_left, &LookConstants::slowdown_right,
                   &LookConstants::training_frames));
inline constexpr Global<0x80116178, LookConstants> look_constants;

} // namespace game
