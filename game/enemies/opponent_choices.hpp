/// What the opponent does next: by his kind, his health, where the player is, and chance.
#pragma once

#include "game/enemies/opponent_senses.hpp"

namespace game {

/// When a walk, a turn or a burst has ended.
void ai_choose_next_action(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B38F0, ai_choose_next_action);
/// Attacks, or looks for another place first.
void ai_attack_cycle(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B2974, ai_attack_cycle);
/// On which side of the player he begins to fire.
void ai_choose_attack_offset(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B3D6C, ai_choose_attack_offset);

// Comes nearer, or walks off, on one side or the other.
void ai_start_approach(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B2D10, ai_start_approach);
void ai_start_walk_random(Ptr<Character> opponent);
GUEST_ROUTINE(0x800B2D90, ai_start_walk_random);

/// Fires at once, without raising the weapon first.
void opponent_fires(const Character& opponent);
/// How much he is inclined to attack. Below a chance from 0 to 9 he does something else.
s32 readiness_to_attack();

inline constexpr GlobalArray<0x8010F6B0, u8, 8> readiness_by_stage; // by the kind of its data
inline constexpr GlobalArray<0x8010F6B8, u8, 4> readiness_by_difficulty;

union ChoiceConstants {
    u8 bytes[104];
    // His goal lies so far ahead that he walks on: a place of his, and a route.
    Inner<0x00, Arc> way_to_place;
    Inner<0x10, Arc> way_on_route;
    // The player is near. Outside the first arc he walks away, inside the second he attacks.
    Inner<0x38, Arc> near_player;
    Inner<0x48, Arc> near_player_ahead;
    Inner<0x58, Arc> player_ahead; // at any distance
};
static_assert(fits(&ChoiceConstants::way_to_place, &ChoiceConstants::way_on_route, &ChoiceConstants::near_player,
                   &ChoiceConstants::near_player_ahead, &ChoiceConstants::player_ahead));
inline constexpr Global<0x8011A7A0, ChoiceConstants> choice_constants;
inline constexpr Global<0x8011A808, double> near_obstacle; // he changes his place
inline constexpr Global<0x8011A738, double> lowest_fan;    // no shot of the seeking kind at a player so much lower
inline constexpr Global<0x8011A740, double> least_throw;   // of the bombing kind

} // namespace game
