/// A small board on which routines leave each other values under an owner and a key.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

union KeyedEntry {
    u8 bytes[20];
    Field<0x00, Ptr<KeyedEntry>> previous;
    Field<0x04, Ptr<KeyedEntry>> next;
    Field<0x08, u32> value;
    Field<0x0C, u32> owner; // 0: the entry is free
    Field<0x10, s16> key;
    Field<0x12, s16> second_key;
};
static_assert(fits(&KeyedEntry::previous, &KeyedEntry::next, &KeyedEntry::value, &KeyedEntry::owner, &KeyedEntry::key,
                   &KeyedEntry::second_key));

inline constexpr GlobalArray<0x801BF9D0, KeyedEntry, 20> keyed_entries;
inline constexpr Global<0x80187FE0, Ptr<KeyedEntry>> keyed_list_head;
inline constexpr Global<0x801D3630, Ptr<KeyedEntry>> keyed_list_tail;
inline constexpr Global<0x80169E0A, s16> keyed_list_count;

void keyed_list_reset();
GUEST_ROUTINE(0x8004DE10, keyed_list_reset);

/// False when the same owner and keys are there already, and without an owner. On a full board the oldest entry gives
/// way: nobody takes what was left for things that are gone.
bool keyed_list_add(u32 owner, s16 key, s16 second_key, u32 value);
GUEST_ROUTINE(0x8004DE48, keyed_list_add);

/// Finds the oldest entry of the owner and key and hands out the rest of it. Removes it when `remove` is 1.
bool keyed_list_take(u32 owner, s16 key, Ptr<s16> second_key, s16 remove, Ptr<u32> value);
GUEST_ROUTINE(0x8004DF54, keyed_list_take);

void keyed_list_link(Ptr<KeyedEntry> entry);
GUEST_ROUTINE(0x8004DFDC, keyed_list_link);
bool keyed_list_unlink(Ptr<KeyedEntry> entry); // false when it wasn't in the list
GUEST_ROUTINE(0x8004E038, keyed_list_unlink);

} // namespace game
