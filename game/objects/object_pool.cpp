/*
 * Hands out and takes back the slots of a fixed pool, pairs each with a record from its kind's
 * table, and walks the slots to update and draw them. object_alloc finds a record, takes the first
 * free slot and links it into the lists its arguments ask for; object_free undoes this in one
 * call. A record counts as taken once its creator sets the in-use field, so that must happen
 * before the next allocation of the kind. Kind 18 also keeps its records chained by age, so that
 * the oldest can be recycled. object_pool_init has to run before anything else here.
 */
#include "game/objects/object_pool.hpp"

#include "game/game_state.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/objects/screen_record.hpp"
#include "game/world/area_drawing.hpp"
#include "game/world/character.hpp"
#include "game/world/scenery.hpp"
#include "game/world/things.hpp"

namespace game {
namespace {

// --- the records of each kind ----------------------------------------------------------------------------------------

struct Kind {
    u32 records = 0;
    u16 record_size = 0;
    u16 count = 0;
    u16 in_use = 0;

    // The in-use field lies at a different offset in each kind, so it is reached by address: the
    // record's start plus in_use.
    Reference<u16> used(Ptr<ObjectRecord> record) const { return *Ptr<u16>(record.address + in_use); }
    Ptr<ObjectRecord> operator[](u32 index) const { return Ptr<ObjectRecord>(records + index * record_size); }
};

/// A kind is a table of records, and the field that their creators set: it is 0 in a record that is free.
template <u32 Address, class Record, u32 Count, u32 InUse, class T>
constexpr Kind kind(GlobalArray<Address, Record, Count>, Field<InUse, T> Record::*) {
    // Kind::used reads and writes 16 bits, so a field of another width would be only partly tested
    // or would spill into its neighbour.
    static_assert(sizeof(T) == 2);
    return {Address, sizeof(Record), Count, InUse};
}

// Records of the chained kind know their neighbours in age by index.
union ChainedRecord {
    u8 bytes[184];
    Field<0xAC, u16> in_use;
    Field<0xB0, s16> newer;
    Field<0xB2, s16> older;
    Field<0xB4, Ptr<ObjectSlot>> owner;
};
constexpr GlobalArray<0x801A8CB0, ChainedRecord, 40> chained_records;
// Both are indexes into chained_records. They are 0 when the chain is empty, which looks the same
// as a chain of record 0 alone.
constexpr Global<0x8011D3B0, s32> oldest_chained;
constexpr Global<0x8011D3B4, s32> newest_chained;

// Kinds 1 and 19 share this table, so things of both compete for the same 84 records. The kind
// with no entries, 9, has a count of 0, so its allocation fails.
constexpr Kind things = kind(GlobalArray<0x801B2780, Prop, 84>(), &Prop::role);
// In numbers: kinds whose records have no type yet.
constexpr std::array<Kind, 22> kinds{{
    kind(characters, &Character::role),
    things,
    kind(effect_records, &EffectRecord::in_use),
    kind(GlobalArray<0x80178870, ScreenRecord, 10>(), &ScreenRecord::in_use),
    kind(GlobalArray<0x80165580, AreaDrawing, 8>(), &AreaDrawing::in_use),
    {0x801A8C80, 4, 10, 0x00},
    kind(GlobalArray<0x80130D90, LitScenery, 80>(), &LitScenery::in_use),
    {0x8016A4F0, 3880, 15, 0x92},
    {0x801BFC00, 568, 10, 0x92},
    {},
    {0x801B0D68, 96, 10, 0x00},
    {0x8013A120, 368, 4, 0x1A},
    {0x801BF7E8, 232, 2, 0x00},
    {0x801C3820, 144, 15, 0x00},
    {0x80159D30, 680, 20, 0x2A4},
    kind(small_effect_records, &SmallEffectRecord::in_use),
    {0x801D2CA0, 488, 5, 0x1E0},
    {0x80169E10, 280, 5, 0x00},
    kind(chained_records, &ChainedRecord::in_use),
    things,
    {0x80178A90, 40, 20, 0x00},
    kind(GlobalArray<0x801B1190, PlainScenery, 70>(), &PlainScenery::in_use),
}};
enum : s16 { character_kind = 0, thing_kind = 1, tracked_thing_kind = 19, chained_kind = 18 };

// With an empty chain both ends are 0 and the search picks record 0 first, so it links to itself
// and is rightly oldest and newest at once. The outer links of the two ends mean nothing.
Ptr<ObjectRecord> chain_as_newest(s32 index) {
    chained_records[newest_chained].newer = s16(index);
    chained_records[index].older = s16(newest_chained);
    newest_chained = index;
    return (chained_records + index).as<ObjectRecord>();
}

// --- the lists -------------------------------------------------------------------------------------------------------

/// A list through one pair of the slots' links, with its ends in two of the game's variables.
template <auto Links, const auto& head, const auto& tail> struct SlotList {
    static const ObjectLinks* links(Ptr<ObjectSlot> slot) { return (slot.operator->()->*Links).operator->(); }

    // The list must not be empty, since the old head is written to; insert_ordered sends that case
    // to append.
    void insert_first(Ptr<ObjectSlot> slot) const {
        links(slot)->previous = null;
        links(slot)->next = head;
        links(head)->previous = slot;
        head = slot;
    }
    void append(Ptr<ObjectSlot> slot) const {
        links(slot)->next = null;
        links(slot)->previous = tail;
        if (tail) links(tail)->next = slot;
        else head = slot;
        tail = slot;
    }
    void insert_before(Ptr<ObjectSlot> member, Ptr<ObjectSlot> slot) const {
        const Ptr<ObjectSlot> previous = links(member)->previous;
        links(previous)->next = slot;
        links(member)->previous = slot;
        links(slot)->previous = previous;
        links(slot)->next = member;
    }

    /// Keeps the list ordered by key, equal keys in the order they came. The first key always goes to the front, the
    /// last one always to the back.
    void insert_ordered(Ptr<ObjectSlot> slot, s32 key, s32 first_key, s32 last_key, auto key_of) const {
        // With keys 3, 5, 5, 9 a new 5 stops at 9 and goes in before it, behind the other fives. A
        // new first key skips this order, so among objects with that key the latest comes first.
        if (!head) return append(slot);
        Ptr<ObjectSlot> member = head;
        while (member && key_of(member) <= key) member = links(member)->next;
        if (key == first_key || member == head) insert_first(slot);
        else if (!member || key == last_key) append(slot);
        else insert_before(member, slot);
    }

    // The slot keeps its own links, so that a walk can go on from an object that freed itself.
    bool remove(Ptr<ObjectSlot> slot) const {
        // Apart from the empty list, membership isn't checked: a slot that isn't in the list would
        // have its stale links followed and written through. Callers must know that it is a
        // member.
        if (!head) return false;
        const Ptr<ObjectSlot> previous = links(slot)->previous, next = links(slot)->next;
        if (slot == head) {
            head = slot == tail ? Ptr<ObjectSlot>() : next;
            if (slot == tail) tail = null;
            else links(next)->previous = null;
        } else if (slot == tail) {
            tail = previous;
            links(previous)->next = null;
        } else {
            links(previous)->next = next;
            links(next)->previous = previous;
        }
        return true;
    }
};
constexpr SlotList<&ObjectSlot::updates, update_head, update_tail> update_list;
constexpr SlotList<&ObjectSlot::draws, draw_head, draw_tail> draw_list;
constexpr SlotList<&ObjectSlot::tracked, tracked_head, tracked_tail> tracked_list;

} // namespace

void object_pool_init() {
    const Ptr<ObjectSlot> first = object_slots, last = object_slots + (object_slots.count - 1);
    for (Ptr<ObjectSlot> slot = first; slot <= last; ++slot) {
        slot->free->previous = slot == first ? Ptr<ObjectSlot>() : slot - 1;
        slot->free->next = slot == last ? Ptr<ObjectSlot>() : slot + 1;
        // object_tracked_list_remove tells from these links whether a slot is in the list, so they
        // must start as null. The update and draw links need no reset, as object_free goes by the
        // order and the key.
        slot->tracked->previous = null;
        slot->tracked->next = null;
    }
    free_head = first;
    last_free_slot = last;
    update_head = update_tail = null;
    draw_head = draw_tail = null;
    tracked_head = tracked_tail = null;
    object_kind_tables_reset();
}

void object_kind_tables_reset() {
    // Only the in-use field is cleared; the rest of a record keeps its old contents, and its
    // creator has to overwrite them.
    for (const Kind& kind : kinds)
        for (u32 i = 0; i < kind.count; ++i) kind.used(kind[i]) = 0;
    for (u32 i = 0; i < characters.count; ++i) {
        characters[i].index = u8(i);
        characters[i].slot = null;
    }
    oldest_chained = newest_chained = 0;
}

Ptr<ObjectSlot> object_alloc(s16 kind, s16 update_order, s16 draw_key) {
    // As one slot always stays in the free list, free_head is never null, and both object_alloc
    // and object_free can write to its links without a test. Of the 571 slots, 570 can be live.
    if (free_head == last_free_slot) return null; // the last slot is never handed out
    const Ptr<ObjectRecord> record = object_kind_record_find(kind);
    if (!record) return null;

    // Read only after the record was found: for kind 18 that search may free an object, which puts
    // another slot at the head.
    const Ptr<ObjectSlot> slot = free_head;
    free_head = slot->free->next;
    free_head->free->previous = null;

    // The low byte enables updates and the high byte drawing. 0x0901 thus updates while bit 0 of
    // the game mode is set, and draws while bit 8 or bit 11 is.
    slot->enable_bits = 0x0901;
    slot->record = record;
    slot->update_order = u8(update_order);
    slot->draw_key = draw_key;
    slot->role = 0;
    slot->kind = u8(kind);
    // The object stays unseen until this becomes 1. The routines and the owner aren't reset, so a
    // reused slot holds those of its last object until the creator sets them.
    slot->drawable = 0;

    if (kind == character_kind || kind == 7 || kind == tracked_thing_kind) object_tracked_list_append(slot);
    // From here on it is an ordinary thing; release finds its record all the same, as both kinds
    // use one table.
    if (kind == tracked_thing_kind) slot->kind = thing_kind;
    if (update_order != not_updated) object_update_list_insert(slot, update_order);
    if (draw_key != not_drawn) object_draw_list_insert(slot, draw_key);
    return slot;
}

// Must be called once for each allocation: a second call would link the slot to itself in the free
// list. Freed slots go to the front, so last_free_slot stays at the back.
bool object_free(Ptr<ObjectSlot> slot) {
    slot->free->next = free_head;
    free_head->free->previous = slot;
    slot->free->previous = null;
    free_head = slot;

    slot->role = 0;
    slot->enable_bits = 0;
    object_kind_record_release(slot);
    if (slot->update_order != not_updated) object_update_list_remove(slot);
    if (slot->draw_key != not_drawn) object_draw_list_remove(slot);
    object_tracked_list_remove(slot);
    return true;
}

// For kind 18 this is more than a search: the record is chained as the newest, and an older object
// may be freed for it.
Ptr<ObjectRecord> object_kind_record_find(s16 kind) {
    if (kind < 0 || kind >= s16(kinds.size())) return null;
    if (kind == chained_kind) return kind18_record_take();
    const Kind& table = kinds[kind];
    for (u32 i = 0; i < table.count; ++i)
        if (table.used(table[i]) == 0) return table[i];
    return null;
}

void object_kind_record_release(Ptr<ObjectSlot> slot) {
    const u8 kind = slot->kind;
    if (kind >= kinds.size() || kinds[kind].count == 0) return;
    if (kind == chained_kind) return kind18_record_release(slot);
    kinds[kind].used(slot->record) = 0;
    if (kind == character_kind) slot->record.as<Character>()->slot = null;
}

Ptr<ObjectRecord> kind18_record_take() {
    for (s32 i = 0; i < s32(chained_records.count); ++i)
        if (chained_records[i].in_use == 0) return chain_as_newest(i);

    // Kept in a local because object_free ends in kind18_record_release, which moves
    // oldest_chained on. If records 0 to 39 were taken in order, the next request frees 0, makes 1
    // the oldest and chains 0 behind 39.
    const s32 oldest = oldest_chained;
    object_free(chained_records[oldest].owner);
    return chain_as_newest(oldest);
}

void kind18_record_release(Ptr<ObjectSlot> slot) {
    const auto record = slot->record.as<ChainedRecord>();
    const s32 index = record - chained_records;
    record->in_use = 0;
    // The ends are told by index, not by their links, which may be stale there. Emptying the chain
    // sets both to 0, as chain_as_newest expects.
    if (index == oldest_chained) {
        if (index == newest_chained) oldest_chained = newest_chained = 0;
        else oldest_chained = record->newer;
    } else if (index == newest_chained) {
        newest_chained = record->older;
    } else {
        chained_records[record->older].newer = record->newer;
        chained_records[record->newer].older = record->older;
    }
}

void object_update_list_insert(Ptr<ObjectSlot> slot, s16 order) {
    update_list.insert_ordered(slot, order, 1, 16, [](Ptr<ObjectSlot> member) { return s32(member->update_order); });
}
void object_draw_list_insert(Ptr<ObjectSlot> slot, s16 key) {
    draw_list.insert_ordered(slot, key, 1, 512, [](Ptr<ObjectSlot> member) { return s32(member->draw_key); });
}
void object_tracked_list_append(Ptr<ObjectSlot> slot) { tracked_list.append(slot); }

bool object_update_list_remove(Ptr<ObjectSlot> slot) { return update_list.remove(slot); }
bool object_draw_list_remove(Ptr<ObjectSlot> slot) { return draw_list.remove(slot); }

bool object_tracked_list_remove(Ptr<ObjectSlot> slot) {
    const ObjectLinks& links = *slot->tracked;
    // object_free calls this for untracked slots too. Those have null links and are at neither
    // end, so they are turned away before remove would write through null.
    const bool inside = links.previous && links.next;
    if (slot != tracked_head && slot != tracked_tail && !inside) return false;
    if (!tracked_list.remove(slot)) return false;
    links.previous = null;
    links.next = null;
    return true;
}

void object_run_updates() {
    // The link is read after the update, so an object that was inserted further back meanwhile
    // still gets its turn in this walk.
    for (Ptr<ObjectSlot> slot = update_head; slot; slot = slot->updates->next)
        if (slot->update && (slot->enable_bits & game_mode_bits & 0x00FF) != 0) slot->update(slot);
}

void object_draw_walk(s16 layers) {
    // The key is both order and layer mask: 5 is drawn after 4 and before 6, and in a walk whose
    // layers include bit 1 or bit 4.
    for (Ptr<ObjectSlot> slot = draw_head; slot; slot = slot->draws->next)
        if (slot->draw && (slot->draw_key & layers) != 0 && (slot->enable_bits & game_mode_bits & 0xFF00) != 0 &&
            slot->drawable == 1)
            slot->draw(slot);
}

extern const std::span<const RoutineEntry> object_pool_routines{
    routines<object_pool_init, object_kind_tables_reset, object_alloc, object_free, object_kind_record_find,
             object_kind_record_release, kind18_record_take, kind18_record_release, object_update_list_insert,
             object_draw_list_insert, object_tracked_list_append, object_update_list_remove, object_draw_list_remove,
             object_tracked_list_remove, object_run_updates, object_draw_walk>};

} // namespace game
