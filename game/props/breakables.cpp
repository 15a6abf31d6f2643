/*
 * Spawns, updates and draws props that break into flying pieces. Spawning takes a slot, lays out
 * the pieces, places the thing from the map and hooks up its callbacks. From then on prop.state
 * drives it: a hit turns not_broken into was_hit, the next update answers by bursting it or making
 * it whole again, and pieces_fly later gives way to pieces_lie. Contacts, damage and messages are
 * looked at after the state is handled, so what they find waits a frame, during which the thing is
 * drawn lit up.
 */
#include "game/props/breakables.hpp"

#include "game/effects/flames.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/lights.hpp"
#include "game/math/bearings.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/objects/part_matrices.hpp"
#include "game/props/messages.hpp"
#include "game/sound/requests.hpp"
#include "game/upward_calls.hpp"
#include "game/versus/match_settings.hpp"
#include "game/weapons/blasts.hpp"
#include "game/world/body_boxes.hpp"
#include "game/world/character.hpp"
#include "game/world/lights.hpp"
#include "game/world/noises.hpp"
#include "game/world/weapons.hpp"

namespace game {
namespace {

constexpr u16 burst_sound = 88;

/// What crates and machines have for themselves.
struct Style {
    Ptr<BurstConstants> constants;
    s32 points; // of a match
    u16 hit_sound;
    u8 blast_owner; // for who plays alone
    float glow_width, glow_height;
};
// The first style also serves the smaller machines, which share breakable_prop_update(). Its last
// three numbers matter only to them, since a crate bursts in smoke without blast or glow.
constexpr Style crates{burst_constants, 100, 67, 5, 1.0f, 0.4f},
    large_machines{large_burst_constants, 300, 65, 9, 0.7f, 0.35f};

bool is_large(const Prop& prop) { return prop.kind == PropKind::large_machine; }
/// It only breaks when something else does it.
bool is_tough(const Prop& prop) { return prop.kind == PropKind::crate && prop.flags.has(PropPlacement::explodes); }

/// A launcher, or the rules of the game, break anything at once.
bool breaks_at_once(const BrokenThing& thing) {
    if (player_mode_bits.has(one_hit_mode)) return true;
    const Ptr<ObjectSlot> shooter = thing.shooter;
    // The role is tested before the record is read as a Character, because other objects keep
    // something else there.
    return shooter && shooter->role == player_role && shooter->record.as<Character>()->weapon == Weapon::launcher;
}

/// Breaking things sound alike wherever they stand.
void play(u16 channel, u16 sound, s32 volume) { sound_play(channel, sound, volume, 64, sound_get_acoustics_reverb()); }

// Points count only in a match of the last_one_standing type, and only while the bout runs. The
// remainder keeps the breaker's number inside the score table.
void score(const BrokenThing& thing, s32 points) {
    if (!player_mode_bits.has(one_player) && match_phase == bout_runs && match_settings->type == last_one_standing)
        player_scores[u32(thing.breaker) % player_scores.count] += points;
}

void show_burst(const BrokenThing& thing, const Style& style) {
    const Vector& place = *thing.position;
    if (thing.prop->kind == PropKind::crate) {
        spawn_smoke_pair(thing.position, thing.angles);
    } else {
        // Alone, the blast belongs to the style's fixed owner number; in a match it belongs to
        // whoever broke the thing.
        spawn_large_blast(place.x, float(place.y + style.constants->blast_height), place.z, thing.area, 0,
                          player_mode_bits.has(one_player) ? style.blast_owner : u8(thing.breaker));
        spawn_fire_burst_dark_smoke(thing.position, null);
        spawn_area_glow(thing.position, style.glow_width, style.glow_height, 100, thing.area);
    }
    play(8, burst_sound, 127);
    noise_event_add(place.x, place.y, place.z, blast_noise, thing.area);
}

// Turns a thing without hit points into pieces. Score, event, piece speeds and effects all hang on
// this one call, so it must run once for each thing.
void burst(Ptr<ObjectSlot> slot, const Style& style) {
    const BrokenThing& thing = *slot->record.as<BrokenThing>();
    const PieceNumbers& numbers = *piece_numbers();
    const bool large = is_large(*thing.prop);
    // A smaller prop that explodes counts double, 2 * 100 = 200; a large machine stays at 300 even
    // with that flag.
    score(thing, !large && thing.prop->flags.has(PropPlacement::explodes) ? 2 * style.points : style.points);
    event_trigger(EventTrigger::prop_broken, s16(thing.prop->key));
    pieces_burst(slot);
    for (s32 i = 0; i < thing.count; ++i) {
        // Large machines have speeds of their own but share the spins with the smaller props.
        copy(thing.speeds[i], large ? numbers.large_speeds[i] : numbers.speeds[i]);
        copy(thing.spins[i], numbers.spins[i]);
    }
    show_burst(thing, style);
}

// Answers was_hit. With 3 hit points an ordinary hit leaves 2 and the thing becomes not_broken
// again, ready for the next one; with 1 it bursts. A tough crate loses nothing here, so it bursts
// only if its points were already brought to zero elsewhere, as hear() does.
void take_hit(Ptr<ObjectSlot> slot, const Style& style) {
    const BrokenThing& thing = *slot->record.as<BrokenThing>();
    if (!is_tough(*thing.prop)) thing.hit_points = breaks_at_once(thing) ? s8(0) : s8(thing.hit_points - 1);
    if (thing.hit_points <= 0) return burst(slot, style);
    thing.prop->state = not_broken;
    play(4, style.hit_sound, 64);
}

void hear(const BrokenThing& thing) {
    const Prop& prop = *thing.prop;
    const auto message = next_prop_message(prop.key);
    if (prop.state != not_broken) return;
    // Zero hit points together with was_hit make the next take_hit() burst it, even a tough crate.
    if (message == PropMessage::destroy) {
        prop.state = was_hit;
        thing.hit_points = 0;
    } else if (!is_large(prop)) {
        // The active bit is kept in the prop's memory; while it is set, update() leaves out the
        // damage zone test for smaller props.
        if (message == PropMessage::activate) prop_remember(prop.memory, PropMemory::active);
        if (message == PropMessage::deactivate) prop_forget(prop.memory, PropMemory::active);
    }
}

/// Only the wreck stays; what is left of a large machine lies around it.
void come_to_rest(const BrokenThing& thing) {
    thing.prop->state = pieces_lie;
    // A large machine returns before its count of shown parts is cut, so its pieces stay visible.
    if (is_large(*thing.prop)) return;
    thing.shown = 1;
    // prop_support_fall() counts in this same field and stops at 4, so the wreck needs a fresh
    // count if it still has to fall.
    thing.bounces[0] = 0;
}

// The old state is dealt with before new hits are looked for. In the other order a hit would be
// used up in the frame that found it, and the draw routine would not see was_hit.
void update(Ptr<ObjectSlot> slot, const Style& style) {
    const Ptr<BrokenThing> pointer = slot->record.as<BrokenThing>();
    const BrokenThing& thing = *pointer;
    const Prop& prop = *thing.prop;
    const bool large = is_large(prop);
    if (prop.state == was_hit) {
        take_hit(slot, style);
    } else {
        if (prop.state == pieces_fly) {
            const BurstConstants& c = *style.constants;
            pieces_fly_on(thing, c.gravity, {c.flat_bounce, c.upward_bounce, c.spin_bounce}, c.floor, 1);
            if (thing.frames > flight_frames) come_to_rest(thing);
        }
        // A told_state other than zero is the number of the thing this one stands on; zero means
        // that it stands on none.
        if (!large && prop.told_state != 0) prop_support_fall(pointer);
    }
    hear(thing);
    // Frames count from the hit that breaks it, and flight_frames is measured against this count.
    if (prop.state != not_broken) ++thing.frames;
    prop_contact_check(pointer);
    if (large || !(prop_memory(prop.memory) & PropMemory::active)) damage_zone_prop_test(pointer.as<Breakable>());
    // Built after all movement, so that drawing uses this frame's places. The contact check above
    // still worked with the matrices as they were before.
    object_part_matrices_build(pointer.as<PartedThing>());
    slot->drawable = 1;
}

Ptr<ObjectSlot> spawn(Ptr<PropPlacement> placement, s32 memory, s32 number, void (*shape)(Ptr<BrokenThing>)) {
    const Ptr<ObjectSlot> slot = broken_thing_alloc(2);
    if (!slot) return null;
    // The shape comes before the placing, because stage_prop_place() changes the height of part 0
    // for a broken thing and the shape would overwrite it.
    shape(slot->record.as<BrokenThing>());
    stage_prop_place(slot, placement, memory, number);
    slot->draw = callback<breakable_prop_draw>;
    return slot;
}

} // namespace

// --- putting them up -------------------------------------------------------------------------------------------------

bool breakable_prop_spawn(Ptr<PropPlacement> placement, s32 memory, s32 number) {
    const Ptr<ObjectSlot> slot = spawn(placement, memory, number, breakable_prop_parts_init);
    if (!slot) return false;
    // The shared shape has just handed out the crate models, so this must follow it. Both lists
    // have 19 entries, so the same piece numbers fit either.
    if (placement->kind != PropKind::crate) slot->record.as<BrokenThing>()->piece_models = machine_pieces;
    slot->update = callback<breakable_prop_update>;
    return true;
}
bool large_machine_spawn(Ptr<PropPlacement> placement, s32 memory, s32 number) {
    const Ptr<ObjectSlot> slot = spawn(placement, memory, number, large_machine_parts_init);
    if (!slot) return false;
    slot->update = callback<large_machine_update>;
    return true;
}
bool jar_spawn(Ptr<PropPlacement> placement, s32 memory, s32 number) {
    const Ptr<ObjectSlot> slot = spawn(placement, memory, number, jar_parts_init);
    if (!slot) return false;
    // Replaces the hit points that the placement gave. One point is enough, because jar_update()
    // never subtracts any: it asks only whether they are above zero.
    slot->record.as<BrokenThing>()->hit_points = 1;
    slot->update = callback<jar_update>;
    return true;
}

void breakable_prop_parts_init(Ptr<BrokenThing> thing) {
    const PieceNumbers& numbers = *piece_numbers();
    pieces_begin(*thing, crate_pieces);
    for (s32 i = 0; i < thing->count; ++i) {
        copy(thing->places[i], numbers.places[i]);
        thing->piece_angles[i] = Point{0, numbers.headings[i], 0};
    }
}
void large_machine_parts_init(Ptr<BrokenThing> thing) {
    const PieceNumbers& numbers = *piece_numbers();
    pieces_begin(*thing, large_machine_pieces);
    for (s32 i = 0; i < thing->count; ++i) {
        // The places are packed three numbers to a piece, so piece 2 reads entries 6, 7 and 8; the
        // angles are packed in twos, so it reads 4 and 5.
        const auto axis = [&](s32 number) { return float(numbers.large_places[3 * i + number]); };
        thing->places[i] = Point{axis(0), axis(1), axis(2)};
        thing->piece_angles[i] = Point{0, numbers.large_angles[2 * i], numbers.large_angles[2 * i + 1]};
    }
}
void jar_parts_init(Ptr<BrokenThing> thing) {
    const PieceNumbers& numbers = *piece_numbers();
    pieces_begin(*thing, jar_pieces);
    for (s32 i = 0; i < thing->count; ++i) {
        // Jar pieces lie in one plane: two numbers for the place, with z at 0, and one turn about
        // the last axis.
        thing->places[i] = Point{float(numbers.jar_places[2 * i]), float(numbers.jar_places[2 * i + 1]), 0};
        thing->piece_angles[i] = Point{0, 0, numbers.jar_turns[i]};
    }
}

void stage_prop_place(Ptr<ObjectSlot> slot, Ptr<PropPlacement> placement, s32 memory, s32 number) {
    const BrokenThing& thing = *slot->record.as<BrokenThing>();
    const Prop& prop = *thing.prop;
    prop_take_placement(prop, *placement, memory, number);
    thing.hit_points = s8(placement->hit_points);
    // A prop remembered as broken starts with its wreck model, no body presence and the state
    // pieces_lie, so the updates neither burst it nor score it again.
    const bool is_broken = prop_memory(memory) & PropMemory::broken;
    prop.presence = is_broken ? Body::gone : Body::normal;
    thing.model = prop_model(is_broken ? u32(prop.wreck) : placement->model);
    if (is_broken) {
        prop.state = pieces_lie;
        thing.places[0].y = 1;
        object_tracked_list_remove(slot);
    }
    object_bounds_update(slot);
    prop_place_footprint(*prop.body);
    group_records_link_object(slot, s16(number));
}

// --- each frame ------------------------------------------------------------------------------------------------------

void breakable_prop_update(Ptr<ObjectSlot> slot) { update(slot, crates); }
void large_machine_update(Ptr<ObjectSlot> slot) { update(slot, large_machines); }

// Works like update(), but with no points, event or noise for the characters to hear. A jar that
// is hit with its point left simply becomes whole again.
void jar_update(Ptr<ObjectSlot> slot) {
    const Ptr<BrokenThing> pointer = slot->record.as<BrokenThing>();
    const BrokenThing& thing = *pointer;
    const Prop& prop = *thing.prop;
    if (prop.state == was_hit && thing.hit_points > 0) {
        prop.state = not_broken; // only blasts and messages break it
    } else if (prop.state == was_hit) {
        const PieceNumbers& numbers = *piece_numbers();
        pieces_burst(slot);
        for (s32 i = 0; i < thing.count; ++i) {
            copy(thing.speeds[i], numbers.jar_speeds[i]);
            copy(thing.spins[i], numbers.jar_spins[i]);
        }
        spawn_smoke_pair(thing.position, thing.angles);
        play(8, burst_sound, 127);
    } else if (prop.state == pieces_fly) {
        const JarConstants& c = *jar_constants;
        pieces_fly_on(thing, c.gravity, {c.flat_bounce, c.upward_bounce, c.spin_bounce}, 0, 0);
        if (thing.frames > flight_frames) {
            prop.state = pieces_lie;
            thing.shown = 1;
        }
    }
    if (prop.state != not_broken) ++thing.frames;
    damage_zone_prop_test(pointer.as<Breakable>());
    object_part_matrices_build(pointer.as<PartedThing>());
    // Runs last, so a message marks the jar now and the burst follows in the next update.
    jar_hit_take(pointer);
    slot->drawable = 1;
}

void jar_hit_take(Ptr<BrokenThing> thing) {
    if (!next_prop_message(thing->prop->key) || thing->prop->state != not_broken) return;
    thing->prop->state = was_hit;
    // Without this the jar would still have its one point, and the next update would undo the hit.
    thing->hit_points = 0;
}

// Tests a ball whose middle lies one reach up the prop's own axis, so it spans from the prop's
// origin to twice the reach. The first character with a hip inside is enough. Since take_hit()
// makes a surviving prop whole before this runs, someone who stays inside costs an ordinary crate
// one point every frame.
void prop_contact_check(Ptr<BrokenThing> thing) {
    const double reach = touch_reach;
    copy(Ptr<Matrix>(current_matrix), pointer_to(thing->matrices[0]));
    const Point middle = matrix_point(0.0f, float(reach), 0.0f);
    for (u32 i = 0; i < characters.count; ++i) {
        if (characters[i].role == Character::free || distance_between(middle, *characters[i].hip) > reach) continue;
        if (thing->prop->state == not_broken) thing->prop->state = was_hit;
        return;
    }
}

// Lets a prop drop once its carrier has burst. If no carrier is found, or it is still whole, the
// prop stays where it is.
void prop_support_fall(Ptr<BrokenThing> thing) {
    constexpr u8 last_bounce = 4;
    const auto carrier = [&]() -> Ptr<BrokenThing> {
        for (u32 i = 0; i < broken_things.count; ++i) {
            const BrokenThing& other = broken_things[i];
            if (other.role != 0 && other.prop->kind <= PropKind::large_machine &&
                other.number == thing->prop->told_state)
                return pointer_to(other);
        }
        return null;
    }();
    if (!carrier || (carrier->prop->state != pieces_fly && carrier->prop->state != pieces_lie)) return;
    const float floor = thing->area < 0 ? 0.0f : float(stage_areas[u32(s16(thing->area))].floor);
    const Vector& speed = thing->speeds[0];
    // After four counted bounces the height is set to the floor for good, which ends the movement.
    if (thing->bounces[0] >= last_bounce) {
        thing->position->y = floor;
        return;
    }
    // Speed changes before height. Below the floor only the speed is scaled and the bounce
    // counted; the height is not lifted, so each frame spent down there counts as a bounce.
    speed.y = float(speed.y - carried_fall->gravity);
    thing->position->y += speed.y;
    if (thing->position->y >= floor) return;
    speed.y = float(speed.y * carried_fall->bounce);
    ++thing->bounces[0];
}

// --- drawing ---------------------------------------------------------------------------------------------------------

void breakable_prop_draw(Ptr<ObjectSlot> slot) {
    if (!broken_thing_is_seen(*slot)) return;
    const BrokenThing& thing = *slot->record.as<BrokenThing>();
    view_fog_set(thing.area);
    const bool lights_up = thing.prop->state == was_hit;
    const LightSet<1>& usual = turning_lights[0];
    if (lights_up) {
        // The hit light takes its sideways direction from the usual turning light and keeps its
        // own height.
        for (const s32 axis : {0, 2}) hit_lights->lights[0].direction[axis] = usual.lights[0].direction[axis].value();
        lights_append(*hit_lights);
    } else {
        object_lights_set(thing.prop);
    }
    pieces_draw(thing, 0);
    // The usual light is put back so that whatever is drawn next is not lit as if hit.
    if (lights_up) lights_append(usual);
}

extern const std::span<const RoutineEntry> breakable_routines{
    routines<breakable_prop_spawn, large_machine_spawn, jar_spawn, stage_prop_place, breakable_prop_parts_init,
             large_machine_parts_init, jar_parts_init, breakable_prop_update, large_machine_update, jar_update,
             jar_hit_take, prop_contact_check, prop_support_fall, breakable_prop_draw>};

} // namespace game
