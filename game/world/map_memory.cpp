/*
 * Keeps two tables in the stage's progress, one of characters and one of prop bytes, that several
 * maps divide between them. Opening a share picks a free slot and the place behind the share
 * before it; the fill step then copies in the map's characters, or starts its props' bytes, and
 * writes down the share. Shares are handed out from the front, and the count of all characters
 * relies on that. A share is found again by the current map's number.
 */
#include "game/world/map_memory.hpp"

#include "game/enemies/saved_enemies.hpp"
#include "game/game_state.hpp"
#include "game/math/bounded_values.hpp"
#include "game/scenes/sequences.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/placements.hpp"
#include "game/world/weapons.hpp"

namespace game {
namespace {

constexpr s32 share_count = 5;

/// The current map's share; null when it has none.
template <class Shares> Ptr<MapShare> find_share(const Shares& shares) {
    for (s32 i = 0; i < share_count; ++i)
        if (shares[i].map == current_map) return pointer_to(shares[i]);
    return Ptr<MapShare>();
}

template <class Shares> void open_share(const Shares& shares, u32 keep_others, void (*fill)(s32 share, s16 first)) {
    if (keep_others == 0) return fill(0, 0);
    for (s32 i = 0; i < share_count && shares[i].map != current_map; ++i) {
        if (shares[i].map != MapShare::free) continue;
        // If share 0 has first 0 and count 12, share 1 begins at 12.
        return fill(i, i == 0 ? s16(0) : s16(shares[i - 1].first + shares[i - 1].count));
    }
}

template <class T> bool tell_share(Ptr<MapShare> share, Ptr<T> first, Ptr<T> count) {
    *first = share ? T(share->first) : T(-1);
    *count = share ? T(share->count) : T(-1);
    return bool(share);
}

/// How many placements fit into what other maps have left.
template <class Placements> s16 placed_count(const Placements& placements, s32 room) {
    s16 count = 0;
    while (count < room && placements[u32(count)].position[0] != -1) ++count;
    return count;
}

u8 health_at_first(const CharacterPlacement& character) {
    const u8 kind = character.kind;
    // Asked first, so even armour that is frail starts with 1.
    if (character.traits.has(CharacterPlacement::frail) || player_mode_bits.has(one_hit_mode)) return 1;
    // 127 is the most that the saved health, a signed byte, can hold.
    if (kind == CharacterKind::armour) return 127;
    return kind < CharacterKind::first_opponent ? enemy_health(kind) : 1;
}

s16 heading_in_radians(const CharacterPlacement& character) {
    const Local<float> heading;
    *heading = float(character.heading);
    angle_add_wrap_180(heading, 180);
    return to_s16(half_turn_in_radians * *heading / half_turn_in_degrees);
}

} // namespace

// --- characters ------------------------------------------------------------------------------------------------------

void saved_characters_open(u32 keep_others) {
    open_share(stage_progress->character_shares, keep_others, saved_characters_fill);
}

void saved_characters_fill(s32 share_index, s16 first) {
    const StageProgress& progress = *stage_progress;
    // What is left of the table behind first limits the count; placements beyond it get no entry.
    const s16 count = placed_count(character_placements, progress.characters.count - first);
    for (s16 i = 0; i < count; ++i) {
        const CharacterPlacement& placement = character_placements[u32(i)];
        const SavedCharacter& saved = progress.characters[first + i];
        for (s32 axis = 0; axis < 3; ++axis) saved.position[axis] = s16(placement.position[axis]);
        saved.heading = heading_in_radians(placement);
        saved.zone = s16(placement.zone);
        saved.placement = u8(i);
        saved.health = s8(health_at_first(placement));
        saved.area = SavedCharacter::never_stored;
        // Has to come before the interval is changed, which would otherwise be overwritten.
        copy(saved.orders, placement.orders);
        // The later the map, the quicker they are with their shots.
        const u8 interval = saved.orders->interval;
        // Whole-number division: map 31 takes 100 * 31 / 155 = 20 off an interval of 100 and
        // leaves 80, while map 0 takes nothing.
        saved.orders->interval = u8(interval - interval * current_map / 155);
    }
    // Written even with a count of 0: the map then has a share, with nobody in it.
    const MapShare& share = progress.character_shares[share_index];
    share.map = s16(current_map);
    share.first = first;
    share.count = count;
}

bool saved_characters_find(Ptr<s16> first, Ptr<s16> count) {
    return tell_share(find_share(stage_progress->character_shares), first, count);
}

s32 saved_character_count() {
    const auto& shares = stage_progress->character_shares;
    s32 used = 0;
    while (used < share_count && shares[used].map != MapShare::free) ++used;
    // Each share begins where the one before it ends, so the last one's end is the sum: 12 and 5
    // characters give 12 + 5 = 17.
    return used == 0 ? 0 : shares[used - 1].first + shares[used - 1].count;
}

// --- props -----------------------------------------------------------------------------------------------------------

void saved_props_open(u32 keep_others) { open_share(stage_progress->prop_shares, keep_others, saved_props_fill); }

void saved_props_fill(s32 share_index, s16 first) {
    const StageProgress& progress = *stage_progress;
    const MapShare& share = progress.prop_shares[share_index];
    share.map = s16(current_map);
    share.first = first;
    share.count = placed_count(prop_placements, progress.props.count - first);
    // Each prop's byte starts as 1, and an entry is one byte, so first serves as an offset.
    fill_memory(Ptr<u8>(progress.props).address + u32(first), 1, u32(share.count));
}

bool saved_props_find(Ptr<s32> first, Ptr<s32> count) {
    return tell_share(find_share(stage_progress->prop_shares), first, count);
}

u32 saved_prop_change(s32 prop, u32 sets, u32 bits) {
    const Reference<u8> state = stage_progress->props[prop];
    // Only the low 8 bits count, so 0x100 is the same as no bits. With a byte of 5 and bits of 4,
    // setting gives 5 and clearing leaves 4.
    const u32 mask = bits & 0xFF, value = mask == 0 ? 0 : sets != 0 ? mask | state : mask & state;
    state = u8(value);
    return value;
}

void player_store_carried_values(Ptr<Character> player) {
    const StageProgress& progress = *stage_progress;
    progress.health = u8(player->health);
    // With play not updated, empty hands are taken for the scene's doing, and the weapon from
    // before it is stored. While play is updated, having no weapon is stored as just that.
    const bool scene_has_taken_it = player->weapon == Weapon::none && !game_mode_bits.has(play_is_updated);
    progress.weapon = scene_has_taken_it ? weapon_before_scene.value() : player->weapon.value();
    progress.hand_gun_rounds = u8(player->hand_gun_rounds);
    progress.repeater_rounds = u8(player->repeater_rounds);
    progress.scatter_gun_rounds = u8(player->scatter_gun_rounds);
}

extern const std::span<const RoutineEntry> map_memory_routines{
    routines<saved_characters_open, saved_characters_fill, saved_characters_find, saved_character_count,
             saved_props_open, saved_props_fill, saved_props_find, saved_prop_change, player_store_carried_values>};

} // namespace game
