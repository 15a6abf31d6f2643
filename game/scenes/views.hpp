/// Cameras of scenes. A script opens views, numbered from 1 on, moves their eyes and targets, and shows one at a time.
/// View 255 is the game's own camera.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

union SceneView;
inline constexpr s32 game_camera = 255;
inline constexpr GlobalArray<0x8011F788, Ptr<SceneView>, 10> scene_views; // null: not open
inline bool scene_view_is_open(s32 view) { return view > 0 && u32(view) < scene_views.count && scene_views[u32(view)]; }

/// Opens a view where the game's camera is. False when it is open. Both complete `EventWait::view_ready`.
bool view_open(s32 view);
GUEST_ROUTINE(0x800A0DC8, view_open);
/// Makes the scene show a view, or none. Nothing is drawn from `sequence_view_end` to the next begin.
bool sequence_camera_begin(s32 view);
GUEST_ROUTINE(0x8009E9F8, sequence_camera_begin);
bool sequence_view_end(s32 view);
GUEST_ROUTINE(0x8009EFAC, sequence_view_end);

/// Opens a view with its eye and target at these places, if it isn't open.
bool view_set_goals(s32 view, float eye_x, float eye_y, float eye_z, float x, float y, float z);
GUEST_ROUTINE(0x8009EF08, view_set_goals);
bool view_mode_set(s32 view, u8 zoom);
GUEST_ROUTINE(0x800A0E64, view_mode_set);

// Movements. Each completes `EventWait::camera_step` twice: for the view when it begins, for the view with 0x8000 when
// it is over. False: the view is busy or not open, and nothing will be completed.
bool view_eye_move(s32 view, u32 flags, u32 character, s32 x, s32 y, s32 z, s32 frames);
GUEST_ROUTINE(0x8009D7F8, view_eye_move);
bool view_target_move(s32 view, u32 flags, u32 character, s32 x, s32 y, s32 z, s32 frames);
GUEST_ROUTINE(0x8009DAD8, view_target_move);
bool view_orbit_start(s32 view, float distance, float yaw, float pitch, s32 frames);
GUEST_ROUTINE(0x8009D684, view_orbit_start);

} // namespace game
