/// How enemies turn: to a goal, to one side, or to the player, with their weapon up or not. Turns are spread over some
/// frames; see `timed_turn_start`.
#pragma once

#include "game/math/vector.hpp"
#include "game/world/character.hpp"

namespace game {

/// Where somebody's surroundings are, in his own frame: x is on his left, z ahead.
Point place_around(Point foot, float heading, Point offset);

/// By how much he would have to turn to face a place.
float turn_to_face(const Character& enemy, Point place);

/// Turns beyond these bounds take more than one step.
union StepBounds {
    u8 bytes[16];
    Field<0x00, double> left;
    Field<0x08, double> right; // negative

    float step(float turn, float largest) const { return turn > left ? largest : turn < right ? -largest : turn; }
};
static_assert(fits(&StepBounds::left, &StepBounds::right));

/// In a frame nobody who walks turns by more than ten degrees.
void turn_while_walking(const Character& enemy, float turn, const StepBounds& bounds);

// --- goals -----------------------------------------------------------------------------------------------------------

void character_goal_set(Ptr<Character> enemy, float x, float z); // his goal
GUEST_ROUTINE(0x8002C43C, character_goal_set);
/// The same, and turns to it within six frames. Returns the turn in each of them.
float character_goal_set_and_turn(Ptr<Character> enemy, float x, float z);
GUEST_ROUTINE(0x8002D968, character_goal_set_and_turn, aim_at_point);

/// Finds the turn to his goal.
void character_heading_to_target(Ptr<Character> enemy);
GUEST_ROUTINE(0x800C9C90, character_heading_to_target);
/// Begins to go there: turns within his first step.
void character_select_move_animation(Ptr<Character> enemy);
GUEST_ROUTINE(0x800C9D44, character_select_move_animation);
/// Begins to step out of the player's line of fire, to the side where the picture has more room.
void character_turn_sideways(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CAB80, character_turn_sideways);

// --- turning ---------------------------------------------------------------------------------------------------------

/// A frame of a timed turn. True when it was over before.
bool turn_step(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002D2D0, turn_step);
/// The phases of states in which he walks.
struct WalkPhase {
    enum Number : u8 { starts = 0, walks = 1, last_step = 2, first_step = 3 };
};
/// A frame of his first step; then he walks.
void turn_in_place_phase(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002D308, turn_in_place_phase);
/// Takes off what an animation has turned him.
void yaw_step_toward_zero(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002C3E8, yaw_step_toward_zero);

/// Turns to the edge that he stands at, if he faces it. It becomes his wall in any case.
bool character_edge_query(Ptr<Character> enemy);
GUEST_ROUTINE(0x800C9B6C, character_edge_query);

// --- aiming ----------------------------------------------------------------------------------------------------------

/// Turns body and weapon one step towards where the player is now.
void character_aim_step_toward_player(Ptr<Character> enemy);
GUEST_ROUTINE(0x800C9910, character_aim_step_toward_player);
/// Begins to aim at where the player's head is now, for as long as the animation takes.
void character_start_aim_at_player(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CA174, character_start_aim_at_player);

// --- data ------------------------------------------------------------------------------------------------------------

/// Turns from these bounds on have animations of their own, which may turn the figure by themselves.
union FirstStepTurns {
    u8 bytes[32];
    Field<0x00, double> large_left;
    Field<0x08, double> own_left;
    Field<0x10, double> large_right; // negative
    Field<0x18, double> own_right;
};
static_assert(fits(&FirstStepTurns::large_left, &FirstStepTurns::own_left, &FirstStepTurns::large_right,
                   &FirstStepTurns::own_right));
inline constexpr Global<0x8011B318, FirstStepTurns> first_step_turns;
// What is added to the heading when such a step has ended, to the left and to the right.
inline constexpr GlobalArray<0x80115B50, double, 2> large_step_turns;
// And for one who turns about on the spot: taken off headings above 0, added to others.
inline constexpr GlobalArray<0x80115AE0, double, 2> turns_back_home;

inline constexpr GlobalArray<0x8011B2E0, double, 2> faced_edge;   // how far aside it may be, left and right
inline constexpr Global<0x8011B2F0, double> edge_turn_share;      // in each of four frames
inline constexpr Global<0x80115BD0, double> goal_turn_frames;     // of a turn to a point
inline constexpr Global<0x8011B2B0, StepBounds> aim_yaw_bounds;   // as his aim follows the player
inline constexpr Global<0x8011B2C0, StepBounds> aim_pitch_bounds; // the same
inline constexpr Global<0x8011B338, double> frames_without_aim;   // of an animation of aiming
inline constexpr Global<0x8011B3C8, double> side_step_aim_frames; // in which the weapon goes back

} // namespace game
