/// How the stick becomes a heading and steps, and which animation each way of standing has.
#pragma once

#include "game/characters/stances.hpp"
#include "game/player/stick.hpp"

namespace game {

/// The phases of moving.
struct MovePhase {
    enum Number : u8 {
        starts = 1, // and stops
        walks = 2,  // or runs
        turns = 3,  // within his first step
        steps = 4,  // and turns in the end
    };
};

/// Turns him to where the stick points, as his camera sees it; while he walks, in small steps.
void player_stick_heading(Ptr<Character> player);
GUEST_ROUTINE(0x8005AAF8, player_stick_heading);

/// Begins a walk: finds the `gait` by how far he has to turn, and spreads the turn over seven frames.
void player_gait_select(Ptr<Character> player);
GUEST_ROUTINE(0x8005B01C, player_gait_select);
/// Requests the first step of the gait.
void player_gait_animation(Ptr<Character> player);
GUEST_ROUTINE(0x8005AE5C, player_gait_animation);

inline bool crouches(const Character& player) { return player.flags.has(Character::crouches); }
/// Whether what he was doing is over, for his legs or for his arms.
inline bool has_ended(const Character& player) {
    return player.flags.has(Character::ended) || player.flags.has(Character::upper_ended);
}

/// How he stands, whatever he has just done.
s16 player_stance_id(Ptr<Character> player);
GUEST_ROUTINE(0x8005C760, player_stance_id);

/// Ends a turn that an animation has made: what the hip has turned by itself becomes the heading.
void character_heading_add_offset(Ptr<Character> character);
GUEST_ROUTINE(0x800CA8CC, character_heading_add_offset);

/// The turn that the hip makes in the animation.
inline float hip_turn(const Character& character) { return character.track_values[1]; }
/// One frame of a timed turn.
void timed_turn_step(const Character& character);
/// Requests an animation. While he reloads, only the lower half has it.
void request_beside_reload(const Character& player, s16 animation);

// --- animations ------------------------------------------------------------------------------------------------------

inline constexpr Global<0x80105450, StanceAnimations> crouching;
inline constexpr Global<0x80105470, StanceAnimations> going_down;
inline constexpr Global<0x80105490, StanceAnimations> rising;

// The same with his back to a wall, by weapon class; and how he turns it to one that he sees on his left or right.
inline constexpr GlobalArray<0x801054B0, s16, 4> turns_from_right_wall;
inline constexpr GlobalArray<0x801054B8, s16, 4> turns_from_left_wall;
inline constexpr GlobalArray<0x801054C0, s16, 4> standing_at_wall;
inline constexpr GlobalArray<0x801054D8, s16, 4> crouching_at_wall;
inline constexpr GlobalArray<0x801054E0, s16, 4> going_down_at_wall;
inline constexpr GlobalArray<0x801054E8, s16, 4> rising_at_wall;

/// First steps: crouching and standing, with one hand at the weapon, with both, and with a launcher.
union FirstSteps {
    u8 bytes[12];
    Array<0, s16, 6> animations;
};
// By gait. The stick may be pushed little by little, or at once.
inline constexpr GlobalArray<0x80105A58, Ptr<FirstSteps>, 10> slow_starts;
inline constexpr GlobalArray<0x80105A80, Ptr<FirstSteps>, 10> quick_starts;
inline constexpr GlobalArray<0x80105AA8, Ptr<FirstSteps>, 10> starts_at_wall;

// --- constants: angles of turns; left is positive --------------------------------------------------------------------

union HeadingConstants {
    u8 bytes[72];
    // A turn beyond half of a whole one goes the other way round.
    Field<0x00, double> farthest_left;
    Field<0x08, double> whole_left;
    Field<0x10, double> farthest_right;
    Field<0x18, double> whole_right;
    // Beyond these he turns at once, and starts anew.
    Field<0x20, double> about_left;
    Field<0x28, double> about_right;
    // In a frame.
    Field<0x30, double> fastest_left;
    Field<0x38, double> fastest_right;
    Field<0x40, double> step_right;
};
static_assert(fits(&HeadingConstants::farthest_left, &HeadingConstants::whole_left, &HeadingConstants::farthest_right,
                   &HeadingConstants::whole_right, &HeadingConstants::about_left, &HeadingConstants::about_right,
                   &HeadingConstants::fastest_left, &HeadingConstants::fastest_right, &HeadingConstants::step_right));
inline constexpr Global<0x80117170, HeadingConstants> heading_constants;

/// A gait is for turns up to its bound. Its animation may turn by itself: that much is taken off.
union GaitConstants {
    u8 bytes[184];
    Field<0x00, double> quick_push; // of the stick, from which on he starts at once
    Field<0x08, double> quick_push_on_stairs;
    Field<0x10, double> left_bound_0;
    Field<0x18, double> left_bound_1;
    Field<0x20, double> rolling_frames_1; // for the turn after a roll
    Field<0x28, double> left_own_1;
    Field<0x30, double> left_bound_2;
    Field<0x38, double> left_rolling_2;
    Field<0x40, double> left_own_2;
    Field<0x48, double> left_bound_3;
    Field<0x50, double> left_rolling_3;
    Field<0x58, double> left_own_3;
    Field<0x60, double> left_rolling_4;
    Field<0x68, double> left_own_4;
    Field<0x70, double> right_bound_0;
    Field<0x78, double> right_bound_1;
    Field<0x80, double> right_own_1;
    Field<0x88, double> right_bound_2;
    Field<0x90, double> right_rolling_2;
    Field<0x98, double> right_own_2;
    Field<0xA0, double> right_bound_3;
    Field<0xA8, double> right_own_3;
    Field<0xB0, double> right_own_4; // and after a roll for both
};
static_assert(fits(&GaitConstants::quick_push, &GaitConstants::quick_push_on_stairs, &GaitConstants::left_bound_0,
                   &GaitConstants::left_bound_1, &GaitConstants::rolling_frames_1, &GaitConstants::left_own_1,
                   &GaitConstants::left_bound_2, &GaitConstants::left_rolling_2, &GaitConstants::left_own_2,
                   &GaitConstants::left_bound_3, &GaitConstants::left_rolling_3, &GaitConstants::left_own_3,
                   &GaitConstants::left_rolling_4, &GaitConstants::left_own_4, &GaitConstants::right_bound_0,
                   &GaitConstants::right_bound_1, &GaitConstants::right_own_1, &GaitConstants::right_bound_2,
                   &GaitConstants::right_rolling_2, &GaitConstants::right_own_2, &GaitConstants::right_bound_3,
                   &GaitConstants::right_own_3, &GaitConstants::right_own_4));
inline constexpr Global<0x801171B8, GaitConstants> gait_constants;

union HeadingOffset {
    u8 bytes[32];
    Field<0x00, double> crouched; // added to the hip's own turn
    Field<0x08, double> standing;
    Field<0x10, double> whole_turn;
    Field<0x18, double> least_heading;
};
static_assert(fits(&HeadingOffset::crouched, &HeadingOffset::standing, &HeadingOffset::whole_turn,
                   &HeadingOffset::least_heading));
inline constexpr Global<0x8011B350, HeadingOffset> heading_offset;

} // namespace game
