/// How enemies fight. One who sees the player turns to him, aims, fires a burst, waits and aims anew, or steps aside.
/// The aim lasts for as many frames as his orders' interval, and goes to where the player was when it began: who runs
/// is seldom hit. Each routine is a state of enemy_states.hpp.
#pragma once

#include "game/characters/aim_turns.hpp"

namespace game {

void enemy_turns_to_target(Ptr<Character> enemy); // turns to his target, then aims
GUEST_ROUTINE(0x8002DA34, enemy_turns_to_target, look_round_handler);
void enemy_aims(Ptr<Character> enemy);
GUEST_ROUTINE(0x80030F08, enemy_aims, character_state_aimed_fire);
void character_state_burst_fire(Ptr<Character> enemy); // fires
GUEST_ROUTINE(0x80031148, character_state_burst_fire);
/// Whether the burst may go on.
bool character_burst_limit_test(Ptr<Character> enemy);
GUEST_ROUTINE(0x80031100, character_burst_limit_test);
void enemy_waits_between_bursts(Ptr<Character> enemy);
GUEST_ROUTINE(0x80031488, enemy_waits_between_bursts, character_state_engage);

void enemy_steps_aside(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CADDC, enemy_steps_aside, character_enter_state_31);
void character_state_turn_to_player(Ptr<Character> enemy); // and turns back to the player
GUEST_ROUTINE(0x800329B8, character_state_turn_to_player);

void enemy_takes_cover(Ptr<Character> enemy); // turns his back to cover
GUEST_ROUTINE(0x8002EA5C, enemy_takes_cover, character_state_turn_back);
void character_state_aim_at_target(Ptr<Character> enemy); // leans out of it and aims
GUEST_ROUTINE(0x8002EBD0, character_state_aim_at_target);
void enemy_returns_to_cover(Ptr<Character> enemy); // leans back
GUEST_ROUTINE(0x8002F004, enemy_returns_to_cover, character_state_turn_back_b);
void character_state_hold_and_retarget(Ptr<Character> enemy); // waits behind a low wall
GUEST_ROUTINE(0x80031E54, character_state_hold_and_retarget);

void attack_handler(Ptr<Character> enemy); // strikes
GUEST_ROUTINE(0x8002DBBC, attack_handler);
void enemy_kneels_and_fires(Ptr<Character> enemy);
GUEST_ROUTINE(0x8003326C, enemy_kneels_and_fires, character_state_stand_and_fire);
struct KneelPhase { // who has recovered still kneels, and fires at once
    enum Number : u8 { kneels_down = 0, fires = 1 };
};
void character_state_target_route_point(Ptr<Character> enemy); // fires at his route's first point
GUEST_ROUTINE(0x80033540, character_state_target_route_point);

// --- data ------------------------------------------------------------------------------------------------------------

/// By how much a shot turns his aim, so that a burst follows a player who walks. Enemies with odd numbers and those
/// with long guns turn to the side on which he is.
union EnemyRecoil {
    u8 bytes[56];
    Field<0x00, double> one_hand_left;
    Field<0x08, double> one_hand_right;
    Field<0x10, double> one_hand; // of even ones
    Field<0x18, double> right;
    Field<0x20, double> left;
    // Frames in which the aim goes back after the burst.
    Field<0x28, double> pitch_return;
    Field<0x30, double> yaw_return;
};
static_assert(fits(&EnemyRecoil::one_hand_left, &EnemyRecoil::one_hand_right, &EnemyRecoil::one_hand,
                   &EnemyRecoil::right, &EnemyRecoil::left, &EnemyRecoil::pitch_return, &EnemyRecoil::yaw_return));
inline constexpr Global<0x80115F00, EnemyRecoil> enemy_recoil;

/// Where shots go around the player. Steps are for each unit of distance.
union EnemyAimConstants {
    u8 bytes[104];
    Field<0x00, double> side_step_return; // frames in which the aim goes back meanwhile
    Array<0x08, double, 4> first_shots;   // of somebody out of view: over his head, into the ground, left, right
    Field<0x28, double> step_aside;
    Field<0x30, double> step_up;
    Field<0x38, double> lost_return; // frames in which the aim goes back from a player out of sight
    Field<0x50, double> far;         // they wait twice as long behind cover
    Field<0x58, double> step_aside_from_cover;
    Field<0x60, double> step_up_from_cover;
};
static_assert(fits(&EnemyAimConstants::side_step_return, &EnemyAimConstants::first_shots,
                   &EnemyAimConstants::step_aside, &EnemyAimConstants::step_up, &EnemyAimConstants::lost_return,
                   &EnemyAimConstants::far, &EnemyAimConstants::step_aside_from_cover,
                   &EnemyAimConstants::step_up_from_cover));
inline constexpr Global<0x80115F58, EnemyAimConstants> enemy_aim_constants;

/// From cover a figure may aim over its shoulder.
union CoverAimConstants {
    u8 bytes[88];
    Field<0x00, double> half_turn;
    Field<0x08, double> below_head; // of the player
    Field<0x10, double> aim_half_turn;
    Inner<0x18, AngleBounds> bounds;
    Inner<0x38, TurnLimits> limits;
};
static_assert(fits(&CoverAimConstants::half_turn, &CoverAimConstants::below_head, &CoverAimConstants::aim_half_turn,
                   &CoverAimConstants::bounds, &CoverAimConstants::limits));
inline constexpr Global<0x80115C70, CoverAimConstants> cover_aim_constants;
inline constexpr GlobalArray<0x80115C50, double, 2> cover_headings;   // from the wall's own: on the left, on the right
inline constexpr GlobalArray<0x80115CC8, double, 2> turns_into_cover; // taken off headings from 0 on, added to others

/// The turn back to the player after a step aside. The animation may turn the figure, too.
union TurnBackConstants {
    u8 bytes[64];
    Field<0x00, double> least_left;
    Field<0x08, double> own_left;
    Field<0x10, double> frames_left;
    Field<0x18, double> least_right; // negative
    Field<0x20, double> own_right;
    Field<0x28, double> frames_right;
    Field<0x30, double> end_left;
    Field<0x38, double> end_right;
};
static_assert(fits(&TurnBackConstants::least_left, &TurnBackConstants::own_left, &TurnBackConstants::frames_left,
                   &TurnBackConstants::least_right, &TurnBackConstants::own_right, &TurnBackConstants::frames_right,
                   &TurnBackConstants::end_left, &TurnBackConstants::end_right));
inline constexpr Global<0x80116018, TurnBackConstants> turn_back_constants;

inline constexpr GlobalArray<0x8011B3D0, double, 2> side_step_bounds; // places on the screen
inline constexpr GlobalArray<0x80116070, double, 2> kneeling_arc;     // he fires at a player so far aside

/// Of a strike's animation, those between which it lands.
union StrikeFrames {
    u8 bytes[2];
    Field<0, u8> after;
    Field<1, u8> before;
};
inline constexpr GlobalArray<0x80103BEC, StrikeFrames, 4> strike_frames; // both hands, one; the same with a pole
inline constexpr Global<0x80115BD8, double> strike_aim_return;
inline constexpr Global<0x80115BE0, double> strike_turn_frames;

} // namespace game
