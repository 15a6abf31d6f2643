/// Makes the players when a stage is set up.
#pragma once

#include "game/world/character.hpp"

namespace game {

/// Makes a player, with all that follows him: his camera, what draws the rooms around him, shadow, weapon and lamp.
/// Nothing when the pool is empty.
void create_player_character(s32 player);
GUEST_ROUTINE(0x800593EC, create_player_character);

/// Gives him the health, weapon and rounds with which he left the last map; `player_store_carried_values` has kept
/// them.
void player_restore_carried_values(Ptr<Character> player);
GUEST_ROUTINE(0x80051914, player_restore_carried_values);

void place_at_start(const Character& player);
/// With which he begins: who has animations of his own has a weapon of his own, too.
u8 first_weapon(const Character& player);
/// Has him begin anew, in his first pose.
void take_first_pose(const Character& player, s16 animation);
/// Gives him the box of one who stands still.
void stand_in_box(const Character& player);
/// Brings the footprint to where he is, and leaves his frame in the current matrix.
void place_footprint(const Character& player);

inline constexpr Global<0x80134710, u32> player_leaves_map; // and nobody fights him any more

} // namespace game
