/// What a shot does to an enemy: more or less damage by the part of him that it hits, and how he staggers or falls.
#pragma once

#include "game/player/blows.hpp"

namespace game {

/// Takes the damage of a blow, which has 0x80 when it is the player's. False: he dies.
bool ai_character_take_hit(Ptr<Character> enemy, s32 blow);
GUEST_ROUTINE(0x800CAF94, ai_character_take_hit);

/// Calls out that he has seen the player, unless somebody else does. Others hear it.
bool character_call_out(Ptr<Character> enemy);
GUEST_ROUTINE(0x800CAE74, character_call_out, character_sound_and_marker);

/// How he falls, as `staggering` has it for those who live.
inline constexpr GlobalArray<0x8011043C, StaggerAnimations, 4> falling;

union EnemyHitConstants {
    u8 bytes[56];
    Field<0x00, double> near_player; // he calls otherwise
    Array<0x08, double, 2> behind;   // a shot within these came from behind, left and right
    Field<0x18, double> left_turn;   // he turns to face a shot by its direction less this
    Field<0x20, double> right_turn;  // or with this added
    Field<0x28, double> turn_share;  // in each of three frames
    Field<0x30, double> aim_return;  // frames
};
static_assert(fits(&EnemyHitConstants::near_player, &EnemyHitConstants::behind, &EnemyHitConstants::left_turn,
                   &EnemyHitConstants::right_turn, &EnemyHitConstants::turn_share, &EnemyHitConstants::aim_return));
inline constexpr Global<0x8011B3E0, EnemyHitConstants> enemy_hit_constants;

} // namespace game
