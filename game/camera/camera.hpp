/// The camera of a view, which follows a character. Once a frame it asks:
///
///     what does the player wish?          player_look.hpp, lock_on.hpp
///     where does the eye want to be?      by its mode: following.hpp, chase.hpp, leaning.hpp, swings.hpp,
///                                         area_cameras.hpp, gun_seat.hpp; how high, heights.hpp
///     what does it have to look at?       aim_view.hpp
///     what do the walls say?              obstacles.hpp
#pragma once

#include "game/math/matrix.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

union Character;

union Camera {
    enum Mode : s16 {
        follows = 0,
        chases = 1, // along curves, while he runs
        looks_along_wall = 2,
        looks_past_wall = 3,
        swings_to_door = 4,
        swings_to_thing = 5,
        glides = 6, // to an area's marker
        fixed = 7,  // at such a marker
        on_rail = 8,
        at_gun = 9, // sees what the gun's seat shows
    };
    enum Flag : u16 {
        player_looks = 0x0001, // he turns the view himself
        obstructed = 0x0002,
        heads_left = 0x0004, // where he runs, as it sees him; while it chases
        holds_aim_turn = 0x0008,
        holds_elevation = 0x0010,
        turns_to_lock = 0x0020,
        holds_lock_elevation = 0x0040,
        holds_aside_turn = 0x0080,
        moved_aside = 0x0100, // from a wall beside it
        goes_behind = 0x0200, // him, without the turns
        keeps_elevation = 0x0400,
        holds_behind_turn = 0x0800,
        keeps_side = 0x1000, // it doesn't turn behind him by itself
        tolerates_walls = 0x2000,
        obstructed_nearby = 0x4000,
        heads_right = 0x8000,
        // Several of them.
        looks_elsewhere = player_looks | turns_to_lock | holds_lock_elevation,
        kept_by_walls = obstructed | moved_aside,
        heads_aside = heads_left | heads_right,
    };

    u8 bytes[368];
    Inner<0x00, Vector> position;
    // The view looks along +z of the camera's frame.
    Field<0x0C, float> pitch; // positive is up
    Field<0x10, float> yaw;
    Field<0x14, float> roll;
    Field<0x18, s16> view;
    Field<0x1A, s16> role; // 0 in a record that is free
    Inner<0x1C, Vector> saved_position;
    Inner<0x28, Vector> target;
    Field<0x40, float> start_height; // from the character's feet
    Inner<0x44, Matrix> matrix;
    Field<0x74, float> platform_height; // the eye is higher by it, since he stands above his area's floor
    Field<0x78, float> height_to_lose;  // the same: what an area's camera has left
    Field<0x7C, float> own_height;      // above his feet, before an area's camera took over
    Field<0xE8, u16> scanned;           // index of the character that is looked at in this frame, as one to lock on to
    Field<0xEA, u8> swing_frame;
    Field<0xEB, u8> lost_count;
    Field<0xEC, s16> mode;
    Field<0xEE, s16> curve; // which piece of the chase it is on
    Field<0xF0, float> curve_share;
    Array<0xF4, float, 3> curve_xs; // start, control point, end
    Array<0x100, float, 3> curve_zs;
    Field<0x10C, float> height_offset; // negative while he ducks, and the eye with him

    // Turns about the character in this frame, from where the eye is.
    Field<0x110, float> look_turn;   // as the player wishes
    Field<0x11C, float> wall_turn;   // along a wall at his back; and that of a swing
    Field<0x150, float> aim_turn;    // brings into view what he aims at
    Field<0x158, float> lock_turn;   // keeps the locked target in view
    Field<0x168, float> aside_turn;  // so that he doesn't hide what he aims at
    Field<0x16C, float> behind_turn; // slowly behind him
    Field<0x154, float> elevation;
    Field<0x15C, float> lock_elevation;

    Field<0x114, float> saved_pitch;
    Field<0x118, float> saved_yaw;
    Field<0x120, float> distance_step;
    Field<0x124, float> swing_distance;
    Field<0x128, float> look_ahead; // how far before the character a swing looks
    Field<0x12C, float> look_ahead_step;
    Field<0x130, u8> swing_frames;
    Field<0x131, u8> look_ahead_frames;
    Field<0x132, u16> flags;
    Field<0x134, u8> aside_frames;
    Field<0x135, u8> glide_frames;
    Field<0x136, u8> corrects_distance;
    Field<0x138, float> aside;      // how far beside him it looks, past the end of a wall
    Field<0x13C, float> aside_goal; // positive is to the left
    Field<0x140, float> distance;   // to the character, without height
    Field<0x144, Ptr<ObjectSlot>> slot;
    Field<0x148, float> near_height;     // is added when the eye is close to him
    Field<0x14C, float> lead;            // how far before him it looks
    Field<0x160, float> relative_yaw;    // from his heading
    Field<0x164, Ptr<Character>> locked; // null is nobody
};
static_assert(fits(&Camera::position, &Camera::pitch, &Camera::yaw, &Camera::roll, &Camera::view, &Camera::role,
                   &Camera::saved_position, &Camera::target, &Camera::start_height, &Camera::matrix,
                   &Camera::platform_height, &Camera::height_to_lose, &Camera::own_height, &Camera::scanned,
                   &Camera::swing_frame, &Camera::lost_count, &Camera::mode, &Camera::curve, &Camera::curve_share,
                   &Camera::curve_xs, &Camera::curve_zs, &Camera::height_offset, &Camera::look_turn, &Camera::wall_turn,
                   &Camera::aim_turn, &Camera::lock_turn, &Camera::aside_turn, &Camera::behind_turn, &Camera::elevation,
                   &Camera::lock_elevation, &Camera::saved_pitch, &Camera::saved_yaw, &Camera::distance_step,
                   &Camera::swing_distance, &Camera::look_ahead, &Camera::look_ahead_step, &Camera::swing_frames,
                   &Camera::look_ahead_frames, &Camera::flags, &Camera::aside_frames, &Camera::glide_frames,
                   &Camera::corrects_distance, &Camera::aside, &Camera::aside_goal, &Camera::distance, &Camera::slot,
                   &Camera::near_height, &Camera::lead, &Camera::relative_yaw, &Camera::locked));

inline constexpr GlobalArray<0x80179280, Ptr<Camera>, 4> cameras; // of the views

/// Gives a character's view its camera. False when there is no room for one.
bool spawn_camera_object(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x800347F0, spawn_camera_object);
void camera_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80034DBC, camera_update);

inline const Camera& camera_of(Ptr<ObjectSlot> slot) { return *slot->record.as<Camera>(); }
inline Ptr<Character> followed_by(Ptr<ObjectSlot> slot) { return slot->owner->record.as<Character>(); }

// --- the fourth view, when only three play: it follows whoever leads -------------------------------------------------

inline constexpr Global<0x801BE490, s16> makes_fourth_view;  // the next one, whomever it follows
inline constexpr Global<0x80165E68, s16> fourth_view_player; // whom it follows
void camera_follow_leader(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8003AFBC, camera_follow_leader);

// --- modes: each has a routine that is called once a frame -----------------------------------------------------------

inline constexpr GlobalArray<0x80103D80, Callback<void(Ptr<ObjectSlot>)>, 10> camera_modes;
/// Some things that a character does take a mode of their own.
void camera_mode_by_player_state(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80039C1C, camera_mode_by_player_state);

// --- constants -------------------------------------------------------------------------------------------------------

union CameraStart {
    u8 bytes[32];
    Field<0x00, double> eye_height; // above his feet
    Field<0x08, double> eye_height_in_matches;
    Field<0x10, double> look_ahead;
    Field<0x18, double> look_down; // below the eye
};
static_assert(fits(&CameraStart::eye_height, &CameraStart::eye_height_in_matches, &CameraStart::look_ahead,
                   &CameraStart::look_down));
inline constexpr Global<0x80116110, CameraStart> camera_start;
inline constexpr Global<0x80116130, double> ducking_of_target; // share of the eye's

/// An angle within a view, which follows from the view's own.
union ShareOfView {
    u8 bytes[16];
    Field<0, double> radians_per_degree;
    Field<8, double> share;
    float angle() const;
};
static_assert(fits(&ShareOfView::radians_per_degree, &ShareOfView::share));
inline constexpr Global<0x80179298, float> view_width_factor; // of views that are half as high

} // namespace game
