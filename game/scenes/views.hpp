/// Cameras of scenes. A script opens views, numbered from 1 on, moves their eyes and targets, and shows one at a time.
/// View 255 is the game's own camera.
#pragma once

#include "game/math/vector.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

union ViewGoal {
    u8 bytes[16];
    Field<0, float> frames; // until it is reached
    Inner<4, Vector> place; // or where that is from somebody, or from the target
};
static_assert(fits(&ViewGoal::frames, &ViewGoal::place));

union SceneView {
    enum Zoom : s16 { widest = 1, normal = 2, near = 3, nearest = 4, lost = 5 }; // whom it should follow isn't there
    enum State : u8 {
        rests = 0,
        jumps = 1, // with eye and target
        eye_jumps = 2,
        glides = 3,
        orbits = 4,
        target_jumps = 5,
        ends = 6,
        follows_machine = 200, // the cradle
    };
    enum Flag : u8 {
        has_just_begun = 0x01,
        eye_stays_with_goal = 0x02, // also after it has come there
        eye_follows = 0x04,         // a character
        target_stays_with_goal = 0x08,
        target_follows = 0x10,
        eye_orbits = 0x20, // its goal is distance, yaw and pitch from the target
        eye_goes_with_target = 0x80,
    };

    u8 bytes[96];
    Field<0x00, s16> number; // 0 in a record that is free
    Field<0x02, s16> zoom;
    Inner<0x04, Vector> eye;
    Inner<0x1C, Vector> target;
    Field<0x28, Ptr<ObjectSlot>> slot;
    Field<0x2D, u8> flags;
    Field<0x2E, u8> state;
    Field<0x2F, u8> target_character;
    Field<0x30, u8> eye_character;
    Inner<0x34, ViewGoal> eye_goal;
    Inner<0x44, ViewGoal> target_goal;
    Inner<0x54, Vector> orbit_step; // in a frame, as the eye's goal has it
};
static_assert(fits(&SceneView::number, &SceneView::zoom, &SceneView::eye, &SceneView::target, &SceneView::slot,
                   &SceneView::flags, &SceneView::state, &SceneView::target_character, &SceneView::eye_character,
                   &SceneView::eye_goal, &SceneView::target_goal, &SceneView::orbit_step));

inline constexpr s32 game_camera = 255;
inline constexpr GlobalArray<0x8011F788, Ptr<SceneView>, 10> scene_views; // null: not open
inline bool scene_view_is_open(s32 view) { return view > 0 && u32(view) < scene_views.count && scene_views[u32(view)]; }
void end_scene_views(); // all of them

/// Opens a view where the game's camera is. False when it is open. Both complete `EventWait::view_ready`.
bool view_open(s32 view);
GUEST_ROUTINE(0x800A0DC8, view_open);
bool view_spawn(s32 view, float eye_x, float eye_y, float eye_z, float x, float y, float z);
GUEST_ROUTINE(0x800A08C8, view_spawn);
void view_update(Ptr<ObjectSlot> view);
GUEST_ROUTINE(0x8009FE34, view_update);

/// Makes the scene show a view, or none. Nothing is drawn from `sequence_view_end` to the next begin.
bool sequence_camera_begin(s32 view);
GUEST_ROUTINE(0x8009E9F8, sequence_camera_begin);
bool sequence_view_end(s32 view);
GUEST_ROUTINE(0x8009EFAC, sequence_view_end);

/// Opens a view with its eye and target at these places, if it isn't open.
bool view_set_goals(s32 view, float eye_x, float eye_y, float eye_z, float x, float y, float z);
GUEST_ROUTINE(0x8009EF08, view_set_goals);
/// Zoom 0 has it stand still.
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
// At once.
bool view_eye_set(s32 view, u32 flags, u32 character, s32 x, s32 y, s32 z);
GUEST_ROUTINE(0x8009DD48, view_eye_set);
bool view_target_set(s32 view, u32 flags, u32 character, s32 x, s32 y, s32 z);
GUEST_ROUTINE(0x8009DE54, view_target_set);

// --- for single scenes -----------------------------------------------------------------------------------------------

// Between a view and the game's camera. False when the view isn't open.
bool view_reset_to_saved(s32 view);
GUEST_ROUTINE(0x800A12D4, view_reset_to_saved);
bool view_copy_to_camera(s32 view);
GUEST_ROUTINE(0x800A1344, view_copy_to_camera);

// View 1 looks at the cradle, from the moment on at which it comes by, or at once.
bool view1_track_wait();
GUEST_ROUTINE(0x800A13C4, view1_track_wait);
bool view1_track();
GUEST_ROUTINE(0x800A13E8, view1_track);
inline constexpr Global<0x80119798, double> above_cradle; // where it looks

inline constexpr Global<0x8015D250, u8> view_follows_machine; // view 8, the one that flies

} // namespace game
