/*
 * Runs blasts as flat discs that grow frame by frame and harm what they reach. A new blast takes
 * an object slot and, if one is free, an entry in the shared blast_zones table. Its update widens
 * the disc and copies the new scale into that entry until the disc passes its largest size, when
 * entry and slot are given back together. The tests for characters, props and things read just the
 * table, so a blast without an entry is still drawn and heard but harms nobody.
 */
#include "game/weapons/blasts.hpp"

#include "game/characters/damage.hpp"
#include "game/effects/rings.hpp"
#include "game/enemies/enemy_states.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "game/props/pieces.hpp"
#include "game/props/prop_kinds.hpp"
#include "game/weapons/missiles.hpp"
#include "game/world/character_states.hpp"
#include "game/world/lights.hpp"
#include "game/world/noises.hpp"
#include "game/world/placements.hpp"
#include "game/world/things.hpp"

#include <algorithm>
#include <cmath>

namespace game {
namespace {

constexpr s16 no_zone = -1;
constexpr float first_scale = 0.1f;

// Takes the first free entry and copies into it all that the harm tests need, so they never have
// to look at the blast itself. With a full table it returns no_zone, which callers must check
// before indexing.
s16 take_zone(const Blast& blast) {
    for (u32 i = 0; i < blast_zones.count; ++i) {
        const BlastZone& zone = blast_zones[i];
        if (zone.in_use) continue;
        zone.in_use = 1;
        zone.spared_role = blast.spared_role;
        copy(zone.centre, blast.centre);
        zone.scale = blast.scale;
        zone.area = u8(blast.area);
        // Entries are reused: marks left by an earlier blast would spare its victims from this
        // one.
        zone.hurt = 0;
        zone.owner = blast.owner;
        return s16(i);
    }
    return no_zone;
}

// The distance is multiplied by the disc's scale, the height range is not: at scale 5 a blast
// reaches five times as far as at scale 1, but no higher.
struct Reach {
    double distance; // at scale 1
    double height, height_range;
};
/// Calls `hurt` for each blast that reaches a body.
template <class Hurt> void for_blasts_at(const Body& body, Reach reach, Hurt hurt) {
    for (u32 i = 0; i < blast_zones.count; ++i) {
        const BlastZone& zone = blast_zones[i];
        if (!zone.in_use || zone.area != body.area) continue;
        // Both comparisons are strict, so a body exactly on the edge is spared. One body can be
        // reported for several blasts in the same call.
        if (plan_distance(*body.position, *zone.centre) < reach.distance * zone.scale &&
            std::abs(zone.centre->y - reach.height) < reach.height_range)
            hurt(zone);
    }
}

// A plain enemy isn't marked in the zone; its own state keeps it from being killed again. An
// opponent just gets a bit in its phase.
void hurt_enemy(Ptr<Character> enemy, const BlastZone& zone) {
    constexpr u8 hit_by_blast = 0x80;
    if (enemy->role & Character::enemy) {
        if (enemy->state != EnemyState::is_hit && enemy->state != EnemyState::dies)
            character_set_action_state(enemy, EnemyState::is_killed_by_blast);
    } else if (enemy->role & Character::opponent) {
        // The mark keeps the same blast from setting the bit again in later frames, even if it has
        // been cleared in between.
        if (!zone.hurt.has(BlastZone::opponent)) enemy->phase |= hit_by_blast;
        zone.hurt |= BlastZone::opponent;
    }
}

} // namespace

void damage_zone_table_clear() {
    for (u32 i = 0; i < blast_zones.count; ++i) blast_zones[i].in_use = 0;
}

// False both in scenes and when no slot is free. The flash tells them apart: a scene still gets
// it, a failed allocation doesn't.
bool blast_zone_spawn(float x, float y, float z, s16 area, s16 spared_role, BlastSize size, u8 owner) {
    const bool in_scene = game_mode_bits.has(mode_event) || event_camera_on;
    const Ptr<ObjectSlot> slot = in_scene ? Ptr<ObjectSlot>() : object_alloc(13, 4, 32);
    if (!slot && !in_scene) return false;
    flashing_area = area;
    flash_frame = 0;
    if (in_scene) return false;
    slot->role = effect_role;
    slot->enable_bits |= event_is_updated;
    slot->update = callback<blast_zone_update>;
    slot->draw = callback<blast_zone_draw>;

    const Blast& blast = *slot->record.as<Blast>();
    blast.in_use = 1;
    blast.size = size;
    *blast.centre = {x, y, z};
    blast.scale = first_scale;
    blast.frame = 0;
    blast.owner = owner;
    blast.spared_role = spared_role;
    blast.area = area;
    // Comes last because take_zone copies centre, scale, owner, spared role and area out of the
    // blast.
    blast.zone = take_zone(blast);
    return true;
}
bool spawn_large_blast(float x, float y, float z, s16 area, s16 spared_role, u8 owner) {
    return blast_zone_spawn(x, y, z, area, spared_role, BlastSize::large, owner);
}
bool spawn_small_blast(float x, float y, float z, s16 area, s16 spared_role, u8 owner) {
    return blast_zone_spawn(x, y, z, area, spared_role, BlastSize::small, owner);
}

// Growth starts from 0.1 and ends once the scale is above 2 for a small blast or 5 for a large
// one. The noise is made once, when the frame count reaches 6.
void blast_zone_update(Ptr<ObjectSlot> slot) {
    const Blast& blast = *slot->record.as<Blast>();
    const bool small = blast.size == BlastSize::small;
    const float largest = small ? 2 : 5;
    constexpr u8 heard_in_frame = 6;

    ++blast.frame;
    blast.scale += small ? blast_constants->small_growth : blast_constants->large_growth;
    if (blast.frame == heard_in_frame)
        noise_event_add(blast.centre->x, blast.centre->y, blast.centre->z, blast_noise, blast.area);
    const s16 zone = blast.zone;
    if (blast.scale > largest) {
        // The index is known only to this blast. If the slot went first, the entry would stay in
        // use and go on hurting at its last scale.
        if (zone != no_zone) blast_zones[u32(zone)].in_use = 0;
        blast.zone = no_zone;
        object_free(slot);
        return;
    }
    // Without this copy the harm would keep the reach of scale 0.1 while the visible disc grows.
    if (zone != no_zone) blast_zones[u32(zone)].scale = blast.scale;
    matrix_start();
    copy(current_matrix->translation, blast.centre);
    matrix_scale(blast.scale, 1, blast.scale);
    matrix_copy(blast.matrix, current_matrix);
    slot->drawable = 1;
}

void blast_zone_draw(Ptr<ObjectSlot> slot) {
    const Blast& blast = *slot->record.as<Blast>();
    constexpr u32 colour = 0xFFBE5A00;
    constexpr s32 first_alpha = 220, fade = 10;
    matrix_to_fixed(blast.matrix, blast.fixed_matrix);
    // The colour's low byte is 0 and takes the alpha. Frame 1 gives 210, frame 22 gives 0; below
    // that the clamp matters, since a negative number would spill into the colour's other bits.
    disc_draw(blast.fixed_matrix, colour | u32(std::max(first_alpha - fade * blast.frame, 0)));
}

void area_damage_apply(Ptr<Character> character) {
    const BlastConstants& constants = *blast_constants;
    const double middle = character->position->y + constants.middle_of_characters * character->size->y;
    for_blasts_at(*character->body, {constants.reach_on_characters, middle, constants.height_on_characters},
                  [&](const BlastZone& zone) {
                      // A spared role of 0 spares nobody, as with charges. Thrown bombs pass the
                      // opponent's role instead.
                      if (zone.spared_role != 0 && zone.spared_role == character->role) return;
                      if (character->slot->role == enemy_role) return hurt_enemy(character, zone);
                      if (character->slot->role != player_role) return;
                      constexpr s32 damage = 40;
                      // Player 0 gets 0x01, player 2 gets 0x04. The disc covers a player for many
                      // frames, and without the mark each of them would cost 40.
                      const u8 bit = u8(BlastZone::first_player << (character->number & 7));
                      if (!zone.hurt.has(bit)) {
                          character_apply_damage(damage, character, zone.owner);
                          character_hit_from_point(character, zone.centre->x, zone.centre->z);
                      }
                      zone.hurt |= bit;
                  });
}

void damage_zone_prop_test(Ptr<Breakable> prop) {
    // Keeps the first breaker in later frames. Among blasts that reach the prop in the same call,
    // the last one in the table is named.
    if (prop->state != not_broken) return;
    const BlastConstants& constants = *blast_constants;
    // In a one-player game a charge's blast has owner 4, so it leaves such a crate whole.
    const bool explodes = prop->kind == PropKind::crate && prop->flags.has(PropPlacement::explodes);
    for_blasts_at(*prop->body, {constants.reach_on_props, prop->position->y, constants.height_on_props * prop->size->y},
                  [&](const BlastZone& zone) {
                      // Alone, one of them doesn't set off the next, unless these owners are behind it.
                      if (player_mode_bits.has(one_player) && explodes && zone.owner != 5 && zone.owner != 9) return;
                      prop->hit_points = 0;
                      prop->state = was_hit;
                      prop->breaker = zone.owner;
                  });
}

// Only takes the hit points; the thing's own update must act on that. charge_update calls this
// first and then finds the charge set off in the same frame.
void damage_zone_thing_test(Ptr<Missile> thing) {
    if (thing->hit_points <= 0 || thing->presence.has(Body::unhittable)) return;
    const BlastConstants& constants = *blast_constants;
    for_blasts_at(*thing->body,
                  {constants.reach_on_things, thing->position->y, constants.height_on_things * thing->size->y},
                  [&](const BlastZone& zone) {
                      thing->hit_points = 0;
                      thing->shooter_number = zone.owner;
                  });
}

extern const std::span<const RoutineEntry> blast_routines{
    routines<damage_zone_table_clear, blast_zone_spawn, spawn_large_blast, spawn_small_blast, blast_zone_update,
             blast_zone_draw, area_damage_apply, damage_zone_prop_test, damage_zone_thing_test>};

} // namespace game
