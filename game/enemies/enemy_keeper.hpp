/// Brings the enemies of a map into play and keeps them out of it. Those of an area come when the player can see into
/// it for the first time, and again when he comes back; whole classes come when somebody calls them, on the board
/// `called_enemies`.
#pragma once

#include "game/objects/object_pool.hpp"

namespace game {

/// Makes the object that does it.
bool spawn_enemy_keeper();
GUEST_ROUTINE(0x80034364, spawn_enemy_keeper);
void map_entry_spawner_update(Ptr<ObjectSlot> keeper);
GUEST_ROUTINE(0x8003463C, map_entry_spawner_update);

/// Brings those of a class or of an area who live and aren't there yet; without a filter all of them.
enum EnemyFilter : u32 { of_class = 1, of_area = 2 };
void spawn_map_entry_characters(u16 value, u32 filter);
GUEST_ROUTINE(0x80034420, spawn_map_entry_characters);
/// By the index that their map remembers them by.
bool character_entry_is_live(s32 saved);
GUEST_ROUTINE(0x80034310, character_entry_is_live);

/// Keeps enemies from coming, for good.
enum KeptOut : s32 { whole_class = 0, whole_area = 1, all_of_any_area = 2 };
void map_entries_disable(s32 filter, s32 value);
GUEST_ROUTINE(0x80034538, map_entries_disable);

s32 count_enemies_in_play();
GUEST_ROUTINE(0x800347AC, count_enemies_in_play, count_characters_in_state2);

// The areas in play in the frame before, the one that the player has just left, and the one whose enemies come now.
inline constexpr Global<0x80103D70, s16> last_area;
inline constexpr Global<0x80103D72, s16> last_second_area;
inline constexpr Global<0x80103D74, s16> left_area; // for one frame; else -1
inline constexpr Global<0x80103D76, s16> entered_area;
inline constexpr Global<0x80103D78, u8> entry_tries; // for which they are still tried

} // namespace game
