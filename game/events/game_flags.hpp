/// What has happened, as 256 flags and 16 fields of two bits. The flags 64 to 97 are kept with the options, for all
/// games to come; the others belong to the running game. From 128 on only every 32nd eight have a place.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// Kinds of game that the main menu offers once they are unlocked.
enum UnlockFlag : u8 {
    first_bonus_flag = 64,
    last_bonus_flag = 83,
    gauntlet_unlocked = 93,
    one_hit_unlocked = 95,
    arsenal_unlocked = 96,
};

/// What kind of story it is. Scripts ask, too.
enum StoryFlag : u8 {
    practises_flag = 63, // single stages
    // How it ends, and how an opponent fights. Without either it is the best ending.
    plain_ending_flag = 128,
    second_ending_flag = 129,
};

bool game_flag_test(u8 flag);
GUEST_ROUTINE(0x80099330, game_flag_test);
void game_flag_set(u8 flag, u8 on);
GUEST_ROUTINE(0x800993AC, game_flag_set);
u8 game_flag_test_byte(u8 flag);
GUEST_ROUTINE(0x8009338C, game_flag_test_byte);

/// The base, and one more for each of the flags 44 and 45. Nobody in the game asks.
s32 game_flags_count_44_45(s32 base);
GUEST_ROUTINE(0x80099170, game_flags_count_44_45);
void game_flags_debug_dump(); // printed all flags while the game was made
GUEST_ROUTINE(0x8009959C, game_flags_debug_dump);

u8 one_hit_is_unlocked();
GUEST_ROUTINE(0x8008ECA0, one_hit_is_unlocked);
u8 gauntlet_is_unlocked();
GUEST_ROUTINE(0x8008ECC0, gauntlet_is_unlocked);
u8 arsenal_is_unlocked();
GUEST_ROUTINE(0x8008ECE0, arsenal_is_unlocked);

void game_field_set(u32 field, u32 value);
GUEST_ROUTINE(0x8009C898, game_field_set);
u32 game_field_get(u32 field);
GUEST_ROUTINE(0x8009C8C8, game_field_get);

} // namespace game
