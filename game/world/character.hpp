/// The record of a character, be it a player, an enemy or a figure in a scene.
///
/// Its body is animated in two halves. The lower one is hip, waist and legs, and carries the figure along; the upper
/// one is chest, head and arms, and aims. Fields of the lower half have plain names: `animation`, `frame`.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/math/matrix.hpp"
#include "game/objects/object_pool.hpp"
#include "game/world/body.hpp"
#include "game/world/orders.hpp"

namespace game {

/// Left and right are the figure's own.
struct Bone {
    enum Number : u8 {
        hip = 0,
        waist = 1,
        left_thigh = 2,
        left_shin = 3,
        left_foot = 4,
        right_thigh = 5,
        right_shin = 6,
        right_foot = 7, // which kicks
        chest = 8,
        head = 9,
        left_upper_arm = 10,
        left_forearm = 11,
        left_hand = 12,
        right_upper_arm = 13,
        right_forearm = 14,
        right_hand = 15, // which holds the weapon: x lies along the barrel, y is up
    };
};

/// One number that changes along a curve from key to key. A frame's time lies between the key behind and the one ahead.
union AnimationTrack {
    u8 bytes[44];
    Field<0x00, u8> key; // number of the key ahead, from 1 on
    Field<0x01, u8> key_count;
    Field<0x02, u16> key_words; // length of the last key that was read
    Field<0x04, s16> previous_direction;
    Field<0x06, s16> direction; // 1 while the time is before the key ahead, -1 past it
    Field<0x08, Ptr<u32>> next_key;
    Field<0x0C, float> time_behind;
    Field<0x10, float> value_behind;
    Field<0x14, float> slope_into_behind;
    Field<0x18, float> slope_behind;
    Field<0x1C, float> time_ahead;
    Field<0x20, float> value_ahead;
    Field<0x24, float> slope_ahead;
    Field<0x28, float> slope_after_ahead;
};
static_assert(fits(&AnimationTrack::key, &AnimationTrack::key_count, &AnimationTrack::key_words,
                   &AnimationTrack::previous_direction, &AnimationTrack::direction, &AnimationTrack::next_key,
                   &AnimationTrack::time_behind, &AnimationTrack::value_behind, &AnimationTrack::slope_into_behind,
                   &AnimationTrack::slope_behind, &AnimationTrack::time_ahead, &AnimationTrack::value_ahead,
                   &AnimationTrack::slope_ahead, &AnimationTrack::slope_after_ahead));

/// Something that an animation sets off in one of its frames, such as a step's sound.
union AnimationEvent {
    u8 bytes[6];
    Field<0, s16> kind;
    Field<2, u16> frame;
    Field<4, s16> parameter;
};
static_assert(fits(&AnimationEvent::kind, &AnimationEvent::frame, &AnimationEvent::parameter));

/// A place on the floor plan.
union FloorPoint {
    u8 bytes[8];
    Field<0, float> x;
    Field<4, float> z;
};
static_assert(fits(&FloorPoint::x, &FloorPoint::z));

union Character {
    enum Role : s16 { free = 0, player = 1, opponent = 2, enemy = 4, actor = 8 };

    /// How he moves and is drawn.
    enum Flag : u32 {
        was_put_elsewhere = 0x00000001, // or the next step would carry him on from the old place
        blends_from_pose = 0x00000002,  // to be cleared with it
        upper_ended = 0x00000004,       // both from an animation's last frame until another one is loaded
        ended = 0x00000008,
        touches_wall = 0x00000010,
        skips_blend = 0x00000020, // once
        on_stairs = 0x00000040,
        wants_to_aim = 0x00000080,
        out_of_view = 0x00000100,
        in_the_air = 0x00000200, // he falls, or steps through a door: the floor doesn't hold him
        leaves = 0x00000400,     // and all that belongs to him frees itself
        crouches = 0x00000800,
        aims_at_focus = 0x00001000,
        on_slope = 0x00002000,
        fires = 0x00004000,
        other_foot = 0x00008000, // comes first: of pairs of animations the second one is taken
        keeps_motion = 0x00010000,
        has_own_animations = 0x00020000, // as opponents do, who don't reload either
        may_not_aim = 0x00040000,
        flashes = 0x00080000,
        at_wall = 0x00100000, // with his back to it; see `wall_ends`
        leans_out = 0x00200000,
        to_the_left = 0x00400000, // he turns or slides
        turns_camera = 0x00800000,
        lamp_on = 0x01000000,       // or weapon raised
        past_left_end = 0x02000000, // he leans; else past the right one
        leans_far = 0x04000000,
        counts_steps = 0x08000000,
        ends_lean = 0x10000000,
        hidden = 0x20000000, // for this frame: he blinks
        idle = 0x40000000,
    };
    /// What a player is about to do.
    enum Intent : u32 {
        drops_no_magazine = 0x00000001,
        keeps_target = 0x00000004,
        aims_at_player = 0x00000020,
        aims_at_thing = 0x00000040,
        turns_first = 0x00000100, // the stick doesn't change his heading meanwhile
        may_fidget = 0x00000200,
        has_quiet_gun = 0x00000400,
        left_wall = 0x00000800, // and hasn't turned yet
        lacks_room = 0x00002000,
        reloads = 0x00004000,
        holds_aim = 0x00008000,
        leaves_map = 0x00010000,
        entered_zone = 0x00020000, // in this frame
        has_aimed = 0x00080000,
        will_reload = 0x00100000,
        changes_target = 0x00200000,
        holds_aim_line = 0x00400000,
        may_use_lamp = 0x01000000,
        will_idle = 0x02000000,
    };
    /// What he notices, and who notices him.
    enum Notice : u32 {
        has_free_line = 0x00000001,   // to the player
        in_line_of_fire = 0x00000004, // of another player
        kneels = 0x00000008,
        goes_back = 0x00000010, // on his route
        range_changed_too = 0x00000020,
        keeps_animation = 0x00000040,
        sees_player = 0x00000080,
        may_fall = 0x00000100,
        on_route = 0x00000200,
        turns_aim = 0x00000800,
        will_fire_burst = 0x00001000,
        fires_burst = 0x00004000,
        has_shifted_aim = 0x00008000,
        range_changed = 0x00010000,
        aims_at_route = 0x00020000, // at its point, not at the player
        was_woken = 0x00040000,
        catches_sight = 0x00080000, // in this frame
        loses_sight = 0x00100000,   // in this frame
        has_request = 0x00200000,
        alarmed = 0x00400000,
        seen_by_first_view = 0x02000000, // and so on: << view
        seen_by_any_view = 0x1E000000,
        changed_zone = 0x40000000,
    };

    u8 bytes[6528];
    Inner<0x0000, Body> body;
    BODY_MEMBERS;
    Field<0x008A, s16> zone;     // an index; where he stands
    Field<0x008C, s16> old_zone; // -1: look for it anew
    Field<0x00F4, u32> flags;
    Field<0x00F8, u32> intents;
    Field<0x00FC, u32> notices;

    // --- turning and moving -------------------------------------------------------------------------------------
    Field<0x0100, float> old_height; // his y before this frame
    Field<0x0104, float> aim_screen_x;
    Field<0x0108, float> aim_screen_y;
    Field<0x010C, float> aim_turn;    // that the body takes over from the aim
    Field<0x0110, float> old_heading; // before this frame's turn
    Field<0x0114, float> goal_heading;
    Field<0x0118, float> turn;      // that is still to be made; positive to the left
    Field<0x0120, float> turn_step; // in each of the `turn_frames`
    Field<0x0124, float> slide_heading;
    Field<0x0128, float> slide_turn;
    Field<0x012C, float> shot_direction; // the last shot's flight, from his heading: 0 came from behind, pi from ahead
    Field<0x0130, float> last_turn;
    Inner<0x0140, Vector> step; // of a way that isn't the animation's

    // --- aiming -------------------------------------------------------------------------------------------------
    Field<0x014C, float> aim_pitch_step;
    Field<0x0150, float> aim_yaw_step;
    Field<0x0154, float> aim_pitch;        // positive is down
    Field<0x0158, float> aim_yaw;          // from his heading; positive is to the left
    Field<0x015C, float> aim_pitch_return; // steps that bring them back to 0
    Field<0x0160, float> aim_yaw_return;

    // --- pose ---------------------------------------------------------------------------------------------------
    Inner<0x0164, Vector> hip; // in the world; others aim at it
    Inner<0x0170, Vector> hip_motion;
    Inner<0x017C, Vector> upper_root;
    Inner<0x0188, Vector> old_upper_root;
    Array<0x0194, AnimationTrack, 3> upper_root_tracks;
    Array<0x0218, AnimationTrack, 60> tracks;  // the upper half's from 30 on
    Array<0x0C68, Vector, 16> joints;          // in the world, by bone
    Array<0x0D28, float, 60> track_values;     // of this frame
    Array<0x0E18, float, 60> old_track_values; // from which the next animation blends
    // Hip, waist, left and right foot; chest, what he looks at, left and right hand.
    Array<0x0F08, Vector, 8> pose_points;
    Array<0x0F68, Vector, 8> old_pose_points;
    Array<0x0FC8, FixedMatrix, 16> fixed_bones; // by bone, written when he is drawn; the hip has none
    Array<0x13C8, Matrix, 16> bones;            // in the world, by bone

    // --- animations ---------------------------------------------------------------------------------------------
    Field<0x16C8, float> upper_frame;
    Field<0x16CC, float> frame;
    Field<0x16D0, float> upper_last_frame;
    Field<0x16D4, float> last_frame;
    Field<0x16D8, float> upper_speed; // frames in a frame
    Field<0x16DC, float> speed;
    Field<0x16E0, s16> requested_upper_animation; // to be loaded in the next pose step; 0 is none
    Field<0x16E2, s16> requested_animation;
    Field<0x16E4, s16> upper_animation;
    Field<0x16E6, s16> animation;
    Field<0x16E8, u16> upper_repeats; // 1 when it runs for the first time
    Field<0x16EA, u16> repeats;
    Field<0x176E, u8> event_count;
    Field<0x176F, u8> upper_event_count;
    Field<0x1770, u8> animation_mode;
    Field<0x1771, u8> upper_animation_mode;
    Array<0x1772, AnimationEvent, 3> events;
    Array<0x1784, AnimationEvent, 3> upper_events;

    // --- what he does -------------------------------------------------------------------------------------------
    Field<0x16EC, s16> state; // see game/world/character_states.hpp
    Field<0x16EE, s16> old_state;
    Field<0x16EE, u8> opponent_motion; // opponents have these two in place of an old state
    Field<0x16EF, u8> opponent_action;
    Field<0x16F0, u8> phase;     // of the state
    Field<0x16F1, u8> old_phase; // at the start of the frame
    Field<0x16F2, u8> opponent_flags;
    Field<0x16F3, u8> lock_timer;
    Field<0x16F4, u8> index; // of his record
    Field<0x16F5, u8> kind;  // see game/world/character_kinds.hpp
    Field<0x1740, Ptr<ObjectSlot>> slot;
    Field<0x1748, u8> stairs; // 1 he goes up, 2 down
    Field<0x1749, u8> runs;
    Field<0x174A, u8> shot_timer; // and an opponent's shots in this burst
    Field<0x174B, u8> burst_count;
    Field<0x174C, u8> shots_left;
    Field<0x174D, u8> hit_timer; // frames in which nothing hits him again
    Field<0x174E, u8> turn_frames;
    Field<0x1750, u32> state_frames;
    Field<0x1756, u8> hold_timer;
    Field<0x175B, u8> crouch_timer;
    Field<0x1761, u8> step_counter;
    Field<0x1769, u8> gait; // 0 to 4 to the left, from 5 on to the right, the farther he turns
    Field<0x176C, u8> aim_frames;
    Field<0x176D, u8> aim_frame; // of those
    Field<0x1940, u8> countdown;

    // --- what he sees of others ---------------------------------------------------------------------------------
    Field<0x1718, float> player_distance; // without height
    Field<0x171C, float> player_bearing;  // from his heading
    Array<0x1720, float, 4> view_distances;
    Array<0x1730, float, 4> view_bearings; // in the frame of each view's camera; positive is on the left
    Field<0x1930, s16> search_timer;
    Field<0x1932, u8> burst_shots;
    Field<0x1934, u8> range; // a band of distances to the player
    Field<0x1935, u8> old_range;
    Field<0x1938, float> view_heading; // where he looks, from his heading
    Field<0x194C, float> home_distance;
    Field<0x1950, float> half_view_angle;
    Field<0x1954, float> fighting_range;
    Field<0x1960, Ptr<ObjectSlot>> watched; // what hides the player from him
    Field<0x1964, s16> firing_animation;
    Field<0x1966, s16> aiming_animation;

    // --- weapon, rounds, health ---------------------------------------------------------------------------------
    Field<0x174F, u8> repeater_rounds;
    Field<0x1757, u8> aim_result; // of the last cast: 0 nothing, 1 a wall, 2 an area box, 3 an object
    Field<0x1758, u8> weapon;     // see game/world/weapons.hpp
    Field<0x1759, u8> second_weapon;
    Field<0x1760, u8> hit_bone;
    Field<0x1762, u8> style; // how he fires: 0 with one hand, 1 in bursts, 2 single shots with both
    Field<0x1763, u8> scatter_gun_rounds;
    Field<0x1767, u8> hand_gun_rounds;
    Field<0x176B, s8> health;     // 100 is full; he is dead when it is 0 or less
    Field<0x1796, u16> hit_bones; // 1 << bone, of the last hit
    Field<0x1798, s8> hit_count;  // in a row
    Inner<0x1898, Vector> aim_point;
    Field<0x18A4, float> aim_surface_pitch; // how the surface there lies
    Field<0x18A8, float> aim_surface_heading;
    Field<0x18FC, float> dead_frames;
    Inner<0x1900, Vector> aim_target;
    Inner<0x190C, Vector> focus;
    Field<0x1918, float> head_pitch;
    Field<0x192C, float> target_distance;
    Field<0x193C, u8> damage; // of a blow that waits; a player's has 0x80
    Field<0x193D, u8> shooter_number;
    Field<0x193E, u8> shooter_weapon;
    Field<0x1944, Ptr<ObjectSlot>> shooter;
    Field<0x1978, float> hit_direction; // where the last one came from, from his heading
    Field<0x197C, u8> partner;          // index of the record of whom he struggles with

    // --- walls and floors ---------------------------------------------------------------------------------------
    Array<0x17D8, s16, 30> touched_nodes;              // up to a -1
    Array<0x1814, Ptr<ObjectSlot>, 6> touched_objects; // up to a null; of the edges that he touches
    Array<0x182C, float, 12> touched_edge_xs;          // both ends of each
    Array<0x185C, float, 12> touched_edge_zs;
    Array<0x18B4, FloorPoint, 2> wall_ends; // of the wall behind him, as he looks into the room: left, right
    Field<0x18C5, u8> wall_count;           // of those to choose from; 0: he is at none
    Field<0x18C6, s16> wall_floor;
    Field<0x18C8, s16> wall_top;
    Field<0x1924, float> left_floor; // under each foot
    Field<0x1928, float> right_floor;

    // --- ways ---------------------------------------------------------------------------------------------------
    Field<0x16F6, s16> curve; // which piece of his way he is on
    Field<0x16F8, float> curve_share;
    Field<0x16FC, float> curve_step;
    Array<0x1700, float, 3> curve_xs; // start, control point, end
    Array<0x170C, float, 3> curve_zs;
    Field<0x18AC, u8> route; // its id, or an opponent's key
    Field<0x18AD, u8> route_length;
    Field<0x18AE, s16> route_start; // in `route_points`; -1 is none
    Inner<0x191C, FloorPoint> goal;
    Field<0x1948, s16> home_x; // where his map puts him
    Field<0x194A, s16> home_z;
    Inner<0x1958, Orders> orders;

    // --- where he comes from ------------------------------------------------------------------------------------
    Field<0x1764, u8> item; // that he drops; 255 is none
    Field<0x1765, u8> event_id;
    Field<0x1766, u8> call_class;
    Field<0x176A, u8> saved_index; // of the SavedCharacter that he was made from
    Field<0x193F, u8> traits;      // see CharacterPlacement

    // --- scenes -------------------------------------------------------------------------------------------------
    Field<0x18CC, u8> scene_id; // 255 is the player; with 0x80 he stays after the scene
    Field<0x18CD, u8> scene_flags;
    Field<0x18CE, u8> scene_action;
    Field<0x18D1, u8> scene_started;
    Field<0x18D2, u8> scene_phase;
    Array<0x18D4, float, 5> scene_values; // as the action has them
    Field<0x18E8, float> scene_distance;
    Field<0x18F4, float> scene_turn;

    // --- figure -------------------------------------------------------------------------------------------------
    Field<0x1744, Ptr<Ptr<DisplayCommand>>> models; // of the bones from 1 on, as detailed as he is near
    Field<0x175A, u8> limb_layout;
    Field<0x1768, u8> detail;          // 1 to 3
    Field<0x179B, s8> strip_slot;      // of the strips that close his joints; -1 is none
    Inner<0x17A0, LightSet<3>> lights; // the area's, a marker's or the lamp's, a shot's flash
    Field<0x188C, u32> segment_7;      // where his models and textures lie
    Field<0x1890, u32> segment_9;
    Field<0x1894, u32> segment_8;
    // Breathing: how far chest and arms are from their size, how slow it is, and how much of it a frame brings.
    Field<0x1968, float> chest_scale;
    Field<0x196C, float> arm_scale;
    Field<0x1970, float> breath_slowness;
    Field<0x1974, float> breath_rate;
};
static_assert(fits(
    &Character::body, &Character::flags, &Character::intents, &Character::notices, &Character::old_height,
    &Character::aim_screen_x, &Character::aim_screen_y, &Character::aim_turn, &Character::old_heading,
    &Character::goal_heading, &Character::turn, &Character::turn_step, &Character::slide_heading,
    &Character::slide_turn, &Character::shot_direction, &Character::last_turn, &Character::step,
    &Character::aim_pitch_step, &Character::aim_yaw_step, &Character::aim_pitch, &Character::aim_yaw,
    &Character::aim_pitch_return, &Character::aim_yaw_return, &Character::hip, &Character::hip_motion,
    &Character::upper_root, &Character::old_upper_root, &Character::upper_root_tracks, &Character::tracks,
    &Character::joints, &Character::track_values, &Character::old_track_values, &Character::pose_points,
    &Character::old_pose_points, &Character::fixed_bones, &Character::bones, &Character::upper_frame, &Character::frame,
    &Character::upper_last_frame, &Character::last_frame, &Character::upper_speed, &Character::speed,
    &Character::requested_upper_animation, &Character::requested_animation, &Character::upper_animation,
    &Character::animation, &Character::upper_repeats, &Character::repeats, &Character::event_count,
    &Character::upper_event_count, &Character::animation_mode, &Character::upper_animation_mode, &Character::events,
    &Character::upper_events, &Character::state, &Character::old_state, &Character::phase, &Character::old_phase,
    &Character::opponent_flags, &Character::lock_timer, &Character::index, &Character::kind, &Character::slot,
    &Character::stairs, &Character::runs, &Character::shot_timer, &Character::burst_count, &Character::shots_left,
    &Character::hit_timer, &Character::turn_frames, &Character::state_frames, &Character::hold_timer,
    &Character::crouch_timer, &Character::step_counter, &Character::gait, &Character::aim_frames, &Character::aim_frame,
    &Character::countdown, &Character::player_distance, &Character::player_bearing, &Character::view_distances,
    &Character::view_bearings, &Character::search_timer, &Character::burst_shots, &Character::range,
    &Character::old_range, &Character::view_heading, &Character::home_distance, &Character::half_view_angle,
    &Character::fighting_range, &Character::watched, &Character::firing_animation, &Character::aiming_animation,
    &Character::repeater_rounds, &Character::aim_result, &Character::weapon, &Character::second_weapon,
    &Character::hit_bone, &Character::style, &Character::scatter_gun_rounds, &Character::hand_gun_rounds,
    &Character::health, &Character::hit_bones, &Character::hit_count, &Character::aim_point,
    &Character::aim_surface_pitch, &Character::aim_surface_heading, &Character::dead_frames, &Character::aim_target,
    &Character::focus, &Character::head_pitch, &Character::target_distance, &Character::damage,
    &Character::shooter_number, &Character::shooter_weapon, &Character::shooter, &Character::hit_direction,
    &Character::partner, &Character::touched_nodes, &Character::touched_objects, &Character::touched_edge_xs,
    &Character::touched_edge_zs, &Character::wall_ends, &Character::wall_count, &Character::wall_floor,
    &Character::wall_top, &Character::left_floor, &Character::right_floor, &Character::curve, &Character::curve_share,
    &Character::curve_step, &Character::curve_xs, &Character::curve_zs, &Character::route, &Character::route_length,
    &Character::route_start, &Character::goal, &Character::home_x, &Character::home_z, &Character::orders,
    &Character::item, &Character::event_id, &Character::call_class, &Character::saved_index, &Character::traits,
    &Character::scene_id, &Character::scene_flags, &Character::scene_action, &Character::scene_started,
    &Character::scene_phase, &Character::scene_values, &Character::scene_distance, &Character::scene_turn,
    &Character::models, &Character::limb_layout, &Character::detail, &Character::strip_slot, &Character::lights,
    &Character::segment_7, &Character::segment_9, &Character::segment_8, &Character::chest_scale, &Character::arm_scale,
    &Character::breath_slowness, &Character::breath_rate));

inline constexpr GlobalArray<0x80179350, Character, 8> characters; // the first ones are the players'
inline constexpr GlobalArray<0x801390C0, Ptr<Character>, 4> player_records;

// The opponent that fights by rules of its own, of whom there is one at most.
inline constexpr Global<0x801D362C, u32> opponent_present;
inline constexpr Global<0x801AADD8, Ptr<Character>> opponent;

// What each player aims at; null is nothing.
inline constexpr GlobalArray<0x80138EF8, Ptr<Character>, 4> locked_targets;
inline constexpr GlobalArray<0x80188C38, Ptr<Body>, 4> aimed_bodies; // in the line of fire
inline constexpr GlobalArray<0x801D41A0, Ptr<ObjectSlot>, 4> aim_lines;

/// Has both halves load an animation in the next pose step.
void request_animation(const Character& character, s16 animation);

/// Turns him by an angle, in equal steps.
void timed_turn_start(const Character& character, float angle, u8 frames);

/// Lets the aim return to straight ahead, in that many steps.
void aim_return_start(const Character& character, double steps);

} // namespace game
