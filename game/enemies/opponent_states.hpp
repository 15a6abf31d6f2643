/// What the opponent does from frame to frame, by his state; and what follows when one of his motions has ended. The
/// tables of opponent.hpp say which routine is for which number.
#pragma once

#include "game/enemies/opponent_choices.hpp"

namespace game {

// --- states: they tell what becomes of the frame, see OpponentFrame --------------------------------------------------

s32 ai_move_step(Ptr<Character> opponent); // walks
GUEST_ROUTINE(0x800B144C, ai_move_step);
s32 ai_move_fire_step(Ptr<Character> opponent); // approaches, and fires on the way with some weapons
GUEST_ROUTINE(0x800B15E0, ai_move_fire_step);
s32 ai_timed_fire(Ptr<Character> opponent, Ptr<Character> again); // fires at who lies on the ground
GUEST_ROUTINE(0x800B2300, ai_timed_fire);
s32 ai_defeat_finish(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B23D0, ai_defeat_finish);
s32 ai_hit_hold(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B247C, ai_hit_hold);
s32 ai_special_step(Ptr<Character> opponent); // faces the player, or strikes him
GUEST_ROUTINE(0x800B24CC, ai_special_step);
s32 ai_count_step(Ptr<Character> opponent); // a special move, for as long as it lasts
GUEST_ROUTINE(0x800B2914, ai_count_step);
// These just go on.
s32 ai_handler_continue(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B182C, ai_handler_continue);
s32 ai_handler_continue_too(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B24C4, ai_handler_continue_too);

// --- what follows a motion -------------------------------------------------------------------------------------------

void ai_enter_idle(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B0140, ai_enter_idle);
void ai_defeat_wait(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B0174, ai_defeat_wait);
void ai_attack_step(Ptr<Character> opponent); // another shot of the burst
GUEST_ROUTINE(0x800B01D4, ai_attack_step);
void ai_after_hit(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B0400, ai_after_hit, ai_defeat_step);
void ai_special_or_next(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B0560, ai_special_or_next);
void ai_approach_or_attack(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B0630, ai_approach_or_attack);
void ai_fire_now(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B0678, ai_fire_now);
void ai_weapon_lowered(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B06A4, ai_weapon_lowered, ai_after_walk);
void ai_start_turn(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B094C, ai_start_turn);
void ai_walk_step(Ptr<Character> opponent); // the next step, unless he is there or may attack
GUEST_ROUTINE(0x800B0978, ai_walk_step);
void ai_start_side_turn(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B0D44, ai_start_side_turn);
void ai_reposition(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B0E0C, ai_reposition);
void ai_leave_turn(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B0EF8, ai_leave_turn);
s32 ai_face_random(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B0F44, ai_face_random);
void ai_idle_step(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B0FBC, ai_idle_step);
void ai_fire_by_kind(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B1080, ai_fire_by_kind);
void ai_step_turn(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B10E8, ai_step_turn);
// Nothing follows these.
void ai_handler_none(Ptr<Character> opponent);
GUEST_ROUTINE(0x800AE574, ai_handler_none);
void ai_handler_none_too(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B0128, ai_handler_none_too);
void ai_special_lasts(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B1158, ai_special_lasts);

// --- ways ------------------------------------------------------------------------------------------------------------

/// Turns along the wall that he touches.
void ai_steer_step(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B1268, ai_steer_step);
bool ai_home_reached_test(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B3164, ai_home_reached_test);
bool ai_position_reached_test(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B37F8, ai_position_reached_test);
/// Finds a way round what he is stuck at.
bool ai_find_way_round(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B2ED4, ai_find_way_round, ai_param_target_test);
void ai_move_target_reached_test(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B3060, ai_move_target_reached_test);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr GlobalArray<0x8010F658, u8, 16> opponent_bursts; // shots, by weapon

inline constexpr Global<0x8011A300, double> comes_nearer_from;   // the burning one, when he was hit
inline constexpr Global<0x8011A330, double> fires_while_walking; // within this, times his kind's factor
/// How far motions turn the figure by themselves: coming nearer, and steps with a turn; both ways each.
inline constexpr GlobalArray<0x8011A338, double, 4> own_turns;
inline constexpr GlobalArray<0x8011A378, double, 2>
    wall_turns; // from a wall's bearing to its direction, left and right
inline constexpr Global<0x8011A3E0, double> frames_with_weapon_up; // while he walks
inline constexpr Global<0x8011A3E8, double> frames_with_weapon_down;
inline constexpr Global<0x8011A420, double> barrels_fire_within;  // a bearing
inline constexpr GlobalArray<0x8011A690, double, 2> sweep_frames; // he fires between these
inline constexpr Global<0x8011A6A0, double> scatter_frame;

union OpponentStrike {
    u8 bytes[48];
    Field<0x00, double> frame; // on which it lands; the player's aim goes back over as many
    Field<0x08, double> reach;
    Inner<0x10, Arc> arc;
    Field<0x20, double> height;
    Field<0x28, double> turn_frames; // of who is struck
};
static_assert(fits(&OpponentStrike::frame, &OpponentStrike::reach, &OpponentStrike::arc, &OpponentStrike::height,
                   &OpponentStrike::turn_frames));
inline constexpr Global<0x8011A6E0, OpponentStrike> opponent_strike;

// How near counts as reached.
inline constexpr Global<0x8011A748, double> way_round_begins;
inline constexpr Global<0x8011A750, double> way_round_ends;
inline constexpr Global<0x8011A758, double> home_reached;
inline constexpr Global<0x8011A798, double> place_reached;

} // namespace game
