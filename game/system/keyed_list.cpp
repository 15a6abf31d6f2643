/*
 * Keeps a fixed pool of entries and strings those in use into a doubly linked list, newest at the
 * tail. An entry counts as free while its board is no_board, so adding looks for a slot by that
 * field alone and removing has only to set it. Searches run from the head, which makes the oldest
 * match win.
 */
#include "game/system/keyed_list.hpp"

namespace game {

void keyed_list_reset() {
    for (u32 i = 0; i < keyed_entries.count; ++i) keyed_entries[i].board = no_board;
    keyed_list_count = 0;
    keyed_list_tail = null;
    keyed_list_head = null;
}

bool keyed_list_add(Board board, s16 key, s16 second_key, u32 value) {
    if (board == no_board) return false;
    // A duplicate is refused whatever its value, so the stored value stays as it was.
    for (Ptr<KeyedEntry> entry = keyed_list_head; entry; entry = entry->next)
        if (entry->board == board && entry->key == key && entry->second_key == second_key) return false;
    // With every slot taken, unlinking the head sets its board to no_board, and the scan below
    // then finds that slot.
    if (keyed_list_count >= s32(keyed_entries.count)) keyed_list_unlink(keyed_list_head);

    for (u32 i = 0; i < keyed_entries.count; ++i) {
        const KeyedEntry& entry = keyed_entries[i];
        if (entry.board != no_board) continue;
        keyed_list_link(pointer_to(entry));
        entry.board = board;
        entry.key = key;
        entry.second_key = second_key;
        entry.value = value;
        return true;
    }
    return false;
}

bool keyed_list_take(Board board, s16 key, Ptr<s16> second_key, s16 remove, Ptr<u32> value) {
    for (Ptr<KeyedEntry> entry = keyed_list_head; entry; entry = entry->next) {
        if (entry->board != board || entry->key != key) continue;
        *second_key = entry->second_key;
        *value = entry->value;
        if (remove == 1) keyed_list_unlink(entry);
        return true;
    }
    return false;
}

void keyed_list_link(Ptr<KeyedEntry> entry) {
    entry->previous = keyed_list_tail;
    entry->next = null;
    if (keyed_list_head) keyed_list_tail->next = entry;
    else keyed_list_head = entry;
    keyed_list_tail = entry;
    ++keyed_list_count;
}

bool keyed_list_unlink(Ptr<KeyedEntry> entry) {
    // A free entry's links are stale, so a second removal has to stop here before they are
    // followed.
    if (entry->board == no_board || keyed_list_count == 0) return false;
    const Ptr<KeyedEntry> previous = entry->previous, next = entry->next;
    if (entry == keyed_list_head) keyed_list_head = next;
    else previous->next = next;
    if (entry == keyed_list_tail) keyed_list_tail = previous;
    else next->previous = previous;
    entry->board = no_board;
    --keyed_list_count;
    return true;
}

extern const std::span<const RoutineEntry> keyed_list_routines{
    routines<keyed_list_reset, keyed_list_add, keyed_list_take, keyed_list_link, keyed_list_unlink>};

} // namespace game
