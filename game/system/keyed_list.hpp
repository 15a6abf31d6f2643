/// Boards on which routines leave each other values under a key. There is room for twenty on all of them together.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// Who is told something there, or about what.
enum Board : u32 {
    no_board = 0,               // the entry is free
    crossed_lines = 1,          // on the floor: a line's value, and the slot of who crossed it
    called_enemies = 2,         // by their class
    offered_items = 0x10001,    // to a player, who is the key: the item, and the slot of the thing
    told_to_opponent = 0x20002, // the number of a route
    for_doors = 0x80001,        // by the index of their placement
    for_props = 0x80002,        // by 0x100 and the key that their map gives them
    for_flame_thrower = 0x400008,
};

union KeyedEntry {
    u8 bytes[20];
    Field<0x00, Ptr<KeyedEntry>> previous;
    Field<0x04, Ptr<KeyedEntry>> next;
    Field<0x08, u32> value;
    Field<0x0C, Board> board;
    Field<0x10, s16> key;
    Field<0x12, s16> second_key;
};
static_assert(fits(&KeyedEntry::previous, &KeyedEntry::next, &KeyedEntry::value, &KeyedEntry::board, &KeyedEntry::key,
                   &KeyedEntry::second_key));

inline constexpr GlobalArray<0x801BF9D0, KeyedEntry, 20> keyed_entries;
inline constexpr Global<0x80187FE0, Ptr<KeyedEntry>> keyed_list_head;
inline constexpr Global<0x801D3630, Ptr<KeyedEntry>> keyed_list_tail;
inline constexpr Global<0x80169E0A, s16> keyed_list_count;

void keyed_list_reset();
GUEST_ROUTINE(0x8004DE10, keyed_list_reset);

/// False when the board has the same keys already, and without a board. When there is no room, the oldest entry gives
/// way: nobody takes what was left for things that are gone.
bool keyed_list_add(Board board, s16 key, s16 second_key, u32 value);
GUEST_ROUTINE(0x8004DE48, keyed_list_add);

/// Finds the board's oldest entry with the key and hands out the rest of it. Removes it when `remove` is 1.
bool keyed_list_take(Board board, s16 key, Ptr<s16> second_key, s16 remove, Ptr<u32> value);
GUEST_ROUTINE(0x8004DF54, keyed_list_take);

void keyed_list_link(Ptr<KeyedEntry> entry);
GUEST_ROUTINE(0x8004DFDC, keyed_list_link);
bool keyed_list_unlink(Ptr<KeyedEntry> entry); // false when it wasn't in the list
GUEST_ROUTINE(0x8004E038, keyed_list_unlink);

} // namespace game
