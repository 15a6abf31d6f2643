/// What a player can begin to do besides walking. None of it is built yet: nothing begins.
#pragma once

#include "game/world/character.hpp"

namespace game {

/// Has the action button do what fits the place: open, use, take, strike.
void character_update_main(Ptr<ObjectSlot> player);
GUEST_ROUTINE(0x800A8ED0, character_update_main);

/// Raises the weapon. True when he does so now.
bool aim_enter(Ptr<Character> player);
GUEST_ROUTINE(0x8005C984, aim_enter);
void player_choose_lock_on_target(Ptr<Character> player);
GUEST_ROUTINE(0x80058438, player_choose_lock_on_target);
inline constexpr GlobalArray<0x801C6FF8, float, 4> target_distances;

void player_reload_start(Ptr<Character> player);
GUEST_ROUTINE(0x80062430, player_reload_start);
void reload_step(Ptr<Character> player); // while he reloads; also a state of its own
GUEST_ROUTINE(0x8005FA70, reload_step);
void player_weapon_cycle(Ptr<Character> player);
GUEST_ROUTINE(0x80062AE8, player_weapon_cycle);

/// Throws a charge.
void character_start_item4_use(Ptr<Character> player);
GUEST_ROUTINE(0x800AC434, character_start_item4_use);
/// Lets him down from the ledge that he walks over. True when he drops now.
bool character_node_follow_step(Ptr<Character> player);
GUEST_ROUTINE(0x800AC52C, character_node_follow_step);

// What is left of the rounds that players of a match bring or find.
inline constexpr GlobalArray<0x801A8C60, s8, 4> repeater_reserves;
inline constexpr GlobalArray<0x801BFBF0, s8, 4> scatter_gun_reserves;

} // namespace game
