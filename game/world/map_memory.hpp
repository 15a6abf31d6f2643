/// What maps remember when the player leaves them: where each character stands and how he is, and a byte for each prop.
/// Up to five maps of a stage have a share of these tables, which are `stage_progress`'s. A map beyond those, or one
/// that finds no room, forgets everything: its index is -1, and callers leave that alone.
#pragma once

#include "game/world/character.hpp"

namespace game {

// Each of these gives the current map a share, filled from its tables. With others to be kept it gets one only if it
// has none yet; else it begins anew with the first one.
void saved_characters_open(u32 keep_others);
GUEST_ROUTINE(0x80051D08, saved_characters_open);
void saved_props_open(u32 keep_others);
GUEST_ROUTINE(0x80052100, saved_props_open);

// The share of the current map. False, and -1 for both, when it has none.
bool saved_characters_find(Ptr<s16> first, Ptr<s16> count);
GUEST_ROUTINE(0x8005208C, saved_characters_find);
bool saved_props_find(Ptr<s32> first, Ptr<s32> count);
GUEST_ROUTINE(0x8005223C, saved_props_find);

/// How many characters all maps remember.
s32 saved_character_count();
GUEST_ROUTINE(0x80051DD4, saved_character_count);

/// Sets these bits in a prop's byte, or clears all others; without bits the byte becomes 0. Returns its new value.
u32 saved_prop_change(s32 prop, u32 sets, u32 bits);
GUEST_ROUTINE(0x800522B0, saved_prop_change);

/// Remembers what a player takes with him to the next map: his health, weapon and rounds.
void player_store_carried_values(Ptr<Character> player);
GUEST_ROUTINE(0x800518D4, player_store_carried_values);

// --- steps -----------------------------------------------------------------------------------------------------------

void saved_characters_fill(s32 share, s16 first);
GUEST_ROUTINE(0x80051E34, saved_characters_fill);
void saved_props_fill(s32 share, s16 first);
GUEST_ROUTINE(0x800521A4, saved_props_fill);

inline constexpr Global<0x80116D58, double> half_turn_in_radians; // of placements' headings
inline constexpr Global<0x80116D60, double> half_turn_in_degrees;

} // namespace game
