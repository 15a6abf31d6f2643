/// The camera of a scene: an object that has the picture show one of the scene's views, and moves with it.
#pragma once

#include "game/objects/object_pool.hpp"

namespace game {

inline constexpr Global<0x8011F7B0, Ptr<ObjectSlot>> scene_camera; // null when there is none
inline constexpr Global<0x8011F785, u8> shown_view;                // 0: the picture stands

/// What the camera does, as the step of its `SceneKeeper`.
struct SceneCameraMode {
    enum Number : s16 { shows_one = 0, shows_one_too = 1, shows_two = 2, ends = 3 }; // the second view of two players
};
void scene_camera_mode_set(SceneCameraMode::Number mode); // when there is one
inline void end_scene_camera() { scene_camera_mode_set(SceneCameraMode::ends); }

bool spawn_sequence_camera();
GUEST_ROUTINE(0x800A0D54, spawn_sequence_camera);
void sequence_camera_update(Ptr<ObjectSlot> camera);
GUEST_ROUTINE(0x800A09C8, sequence_camera_update);

/// Pitch, yaw and roll of the view from a scene's target back to its eye.
void view_direction_angles(Ptr<float> angles);
GUEST_ROUTINE(0x8009CE00, view_direction_angles);
/// The same for the game's own camera, as its record has them.
void saved_view_angles(Ptr<float> angles);
GUEST_ROUTINE(0x8009D5B8, saved_view_angles);

inline constexpr Global<0x80119730, double> half_turn_to_camera;
union SceneCameraConstants {
    u8 bytes[24];
    Field<0x00, double> half_turn;
    // Keep the views of one and two players from looking straight up or down.
    Field<0x08, double> target_shift;
    Field<0x10, double> second_target_shift;
};
static_assert(fits(&SceneCameraConstants::half_turn, &SceneCameraConstants::target_shift,
                   &SceneCameraConstants::second_target_shift));
inline constexpr Global<0x801197A0, SceneCameraConstants> scene_camera_constants;

} // namespace game
