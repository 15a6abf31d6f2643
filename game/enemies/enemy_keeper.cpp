#include "game/enemies/enemy_keeper.hpp"

#include "game/enemies/enemy_update.hpp"
#include "game/game_state.hpp"
#include "game/stage/progress.hpp"
#include "game/system/keyed_list.hpp"
#include "game/upward_calls.hpp"
#include "game/world/character.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/placements.hpp"

#include <algorithm>

namespace game {
namespace {

bool is_in_play(const Character& character) { return character.slot && character.slot->role == enemy_role; }

/// Calls something with each enemy whom the map remembers.
void for_each_saved(auto&& handle) {
    const Local<s16> first, count;
    if (!saved_characters_find(first, count)) return;
    for (s32 i = *first, end = *first + *count; i < end; ++i) handle(i, stage_progress->characters[i]);
}

} // namespace

bool spawn_enemy_keeper() {
    constexpr s16 keeper_kind = 5;
    const Ptr<ObjectSlot> slot = object_alloc(keeper_kind, 4, not_drawn);
    if (!slot) return false;
    slot->role = keeper_role;
    slot->update = callback<map_entry_spawner_update>;
    slot->draw = null;
    slot->enable_bits |= event_is_updated;
    *slot->record.as<s16>() = 2; // in use
    slot->drawable = 1;
    for (u32 i = 1; i < characters.count; ++i) characters[i].role = s16(Character::free);
    opponent_present = 0;
    last_area = last_second_area = left_area = entered_area = -1;
    entry_tries = 0;
    return true;
}

bool character_entry_is_live(s32 saved) {
    for (u32 i = 1; i < characters.count; ++i)
        if (is_in_play(characters[i]) && characters[i].saved_index == saved) return true;
    return false;
}

s32 count_enemies_in_play() {
    s32 count = 0;
    for (u32 i = 1; i < characters.count; ++i) count += is_in_play(characters[i]);
    return count;
}

void spawn_map_entry_characters(u16 value, u32 filter) {
    for_each_saved([&](s32 index, const SavedCharacter& saved) {
        if (filter & of_class && character_placements[saved.placement].call_class != value) return;
        if (filter & of_area && u16(saved.area) != value) return;
        if (saved.health > 0 && !character_entry_is_live(index)) spawn_ai_character(s16(index));
    });
}

void map_entries_disable(s32 filter, s32 value) {
    for_each_saved([&](s32, const SavedCharacter& saved) {
        const CharacterPlacement& placement = character_placements[saved.placement];
        const bool is_meant = (filter == whole_class && placement.call_class == value) ||
                              (filter == whole_area && saved.area == value) ||
                              (filter == all_of_any_area && saved.area != SavedCharacter::never_stored);
        if (saved.health <= 0 || !is_meant) return;
        placement.traits |= CharacterPlacement::disabled;
        saved.health = 0;
    });
}

void map_entry_spawner_update(Ptr<ObjectSlot>) {
    const Local<s16> called_class;
    const Local<u32> value;
    if (keyed_list_take(called_enemies, 0, called_class, 1, value)) {
        spawn_map_entry_characters(u16(*called_class), of_class);
        event_wait_complete(EventWait::enemies_came, u16(*called_class));
    }
    left_area = -1;
    if (entry_tries != 0) {
        --entry_tries;
        spawn_map_entry_characters(u16(entered_area), of_area);
    }
    const s16 first = current_areas[0].first, second = current_areas[0].second;
    if (last_second_area != -1 && last_second_area != first && last_second_area != second)
        left_area = last_second_area.value();
    if (second != -1 && second != last_area && second != last_second_area) {
        entered_area = second;
        entry_tries = 10;
    }
    last_area = first;
    last_second_area = second;
}

extern const std::span<const RoutineEntry> enemy_keeper_routines{
    routines<spawn_enemy_keeper, map_entry_spawner_update, spawn_map_entry_characters, character_entry_is_live,
             map_entries_disable, count_enemies_in_play>};

} // namespace game
