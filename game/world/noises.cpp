/*
 * Keeps the table of noises and answers which of them a character hears. An entry whose kind is
 * `no_noise` is free, and its other fields mean nothing. The keeper object clears the table when
 * it is made and ages it at each update; a new noise takes the first free entry, and listeners go
 * through the table in the same order.
 */
#include "game/world/noises.hpp"

#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/world/character.hpp"

namespace game {

bool spawn_noise_event_keeper() {
    constexpr s16 keeper_kind = 5;
    const Ptr<ObjectSlot> slot = object_alloc(keeper_kind, 4, not_drawn);
    if (!slot) return false;
    slot->role = keeper_role;
    *slot->record.as<s16>() = 2; // in use
    slot->update = callback<noise_events_update>;
    slot->draw = null;
    for (u32 i = 0; i < noises.count; ++i) noises[i].kind = no_noise;
    slot->drawable = 1;
    return true;
}

void noise_events_update(Ptr<ObjectSlot>) {
    for (u32 i = 0; i < noises.count; ++i) {
        const Noise& noise = noises[i];
        if (noise.kind == no_noise) continue;
        // A noise starts with 1: the first update makes that 0 and the second frees the entry, so
        // whoever listens between the two still hears it.
        if (noise.frames_left > 0) --noise.frames_left;
        else noise.kind = no_noise;
    }
}

void noise_event_add(float x, float y, float z, u8 kind, s16 area) {
    if (player_mode_bits.has(two_players)) return;
    for (u32 i = 0; i < noises.count; ++i) {
        const Noise& noise = noises[i];
        if (kind == soft_noise && noise.kind == soft_noise) return; // one at a time will do
        if (noise.kind != no_noise) continue;
        *noise.position = {x, y, z};
        noise.kind = kind;
        noise.frames_left = 1;
        noise.area = area;
        return;
    }
}

static float hearing_distance(u8 kind) {
    switch (kind) {
    case players_noise: return player_records[0]->intents.has(Character::has_quiet_gun) ? 300 : 1500;
    case loud_noise:
    case blast_noise: return 1500;
    default: return 600;
    }
}

// The order of the table decides, not the distance. When nothing is heard, `heard` is left as it
// was, so it may be read only after a kind other than `no_noise`.
u8 noise_event_find_heard(Ptr<Character> listener, Ptr<Ptr<Noise>> heard) {
    for (u32 i = 0; i < noises.count; ++i) {
        const Noise& noise = noises[i];
        if (noise.kind == no_noise || (noise.area != listener->area && noise.area != current_areas[0].second)) continue;
        // The limit itself is out of reach: a soft noise is heard at 599, but not at 600.
        if (!(hearing_distance(noise.kind) > distance_between(*listener->hip, *noise.position))) continue;
        *heard = pointer_to(noise);
        return noise.kind;
    }
    return no_noise;
}

extern const std::span<const RoutineEntry> noise_routines{
    routines<spawn_noise_event_keeper, noise_events_update, noise_event_add, noise_event_find_heard>};

} // namespace game
