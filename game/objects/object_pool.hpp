/// The object pool. Every live thing of the game is a slot of one fixed pool, with an update and a draw routine, a
/// record of its kind's own data, and a place in up to three lists: who updates, who draws, and who is tracked by
/// others.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

union ObjectSlot;
union ObjectRecord; // of the kind's own type: slot->record.as<Door>()

union ObjectLinks {
    u8 bytes[8];
    Field<0, Ptr<ObjectSlot>> previous;
    Field<4, Ptr<ObjectSlot>> next;
};

/// What an object is to others, as bits.
enum ObjectRole : u8 {
    player_role = 1,
    enemy_role = 2,
    dialog_role = 4,
    target_role = 8, // a thing that can be hit and aimed at
    effect_role = 16,
    scene_role = 32,
    shot_role = 64,
    keeper_role = 128, // no body: it looks after something
};

enum : s16 { not_updated = 32, not_drawn = 4096 }; // in place of an update order and of a draw key

union ObjectSlot {
    u8 bytes[56];
    Inner<0x00, ObjectLinks> free;
    Inner<0x08, ObjectLinks> updates;
    Inner<0x10, ObjectLinks> draws;
    Inner<0x18, ObjectLinks> tracked;
    Field<0x20, Ptr<ObjectSlot>> owner; // or partner, as the kind has it; the pool never touches it
    Field<0x24, Callback<void(Ptr<ObjectSlot>)>> update;
    Field<0x28, Callback<void(Ptr<ObjectSlot>)>> draw;
    Field<0x2C, Ptr<ObjectRecord>> record;
    Field<0x30, s16> draw_key; // the draw list's order, and the layers it is drawn in
    Field<0x32, u8> update_order;
    Field<0x33, u8> kind;
    Field<0x34, u8> role;
    Field<0x35, u8> drawable;
    Field<0x36, u16> enable_bits; // matched against the game mode
};
static_assert(fits(&ObjectSlot::free, &ObjectSlot::updates, &ObjectSlot::draws, &ObjectSlot::tracked,
                   &ObjectSlot::owner, &ObjectSlot::update, &ObjectSlot::draw, &ObjectSlot::record,
                   &ObjectSlot::draw_key, &ObjectSlot::update_order, &ObjectSlot::kind, &ObjectSlot::role,
                   &ObjectSlot::drawable, &ObjectSlot::enable_bits));

inline constexpr GlobalArray<0x8015D6F0, ObjectSlot, 571> object_slots;
inline constexpr Global<0x80134738, Ptr<ObjectSlot>> free_head;
inline constexpr Global<0x801B0D60, Ptr<ObjectSlot>> last_free_slot;
inline constexpr Global<0x801D3634, Ptr<ObjectSlot>> update_head;
inline constexpr Global<0x801791E4, Ptr<ObjectSlot>> update_tail;
inline constexpr Global<0x8013AA14, Ptr<ObjectSlot>> draw_head;
inline constexpr Global<0x801AADD0, Ptr<ObjectSlot>> draw_tail;
inline constexpr Global<0x801788F0, Ptr<ObjectSlot>> tracked_head;
inline constexpr Global<0x8013AA8C, Ptr<ObjectSlot>> tracked_tail;

/// Empties the pool without calling any routine of the objects.
void object_pool_init();
GUEST_ROUTINE(0x80027140, object_pool_init);

void object_kind_tables_reset();
GUEST_ROUTINE(0x8002720C, object_kind_tables_reset);

/// Takes a slot and a record of the kind; null when either has run out. The creator fills in routines and record.
Ptr<ObjectSlot> object_alloc(s16 kind, s16 update_order, s16 draw_key);
GUEST_ROUTINE(0x80027470, object_alloc);

/// Returns the slot to the pool; the next allocation hands it out again. An object may free itself while it updates.
bool object_free(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x800277A4, object_free);

/// The first record of the kind that nobody uses; marks nothing.
Ptr<ObjectRecord> object_kind_record_find(s16 kind);
GUEST_ROUTINE(0x80027A38, object_kind_record_find);
void object_kind_record_release(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80027F94, object_kind_record_release);

/// Kind 18 never runs out: its oldest object makes room.
Ptr<ObjectRecord> kind18_record_take();
GUEST_ROUTINE(0x80029034, kind18_record_take);
void kind18_record_release(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80029144, kind18_record_release);

void object_update_list_insert(Ptr<ObjectSlot> slot, s16 order);
GUEST_ROUTINE(0x800275A4, object_update_list_insert);
void object_draw_list_insert(Ptr<ObjectSlot> slot, s16 key);
GUEST_ROUTINE(0x8002767C, object_draw_list_insert);
void object_tracked_list_append(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80027754, object_tracked_list_append);

// These return false when there was nothing to remove.
bool object_update_list_remove(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80027828, object_update_list_remove);
bool object_draw_list_remove(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x800278D0, object_draw_list_remove);
bool object_tracked_list_remove(Ptr<ObjectSlot> slot); // from the tracked list
GUEST_ROUTINE(0x80027978, object_tracked_list_remove);

/// Once a frame: updates every object that the game mode enables.
void object_run_updates();
GUEST_ROUTINE(0x80028060, object_run_updates);

/// Once a view: draws the enabled objects of these layers.
void object_draw_walk(s16 layers);
GUEST_ROUTINE(0x800280C4, object_draw_walk);

} // namespace game
