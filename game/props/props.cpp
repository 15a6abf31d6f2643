/*
 * Puts up what the map's placement list names, then updates and draws it. `stage_props_spawn`
 * hands kinds with code of their own to their spawners and gives the rest to `spawn_plain`, which
 * fills a record, applies what the stage remembers and links it to its zones. From then on
 * `prop_update` first takes a message and then follows either the damage path or the trigger path.
 * The memory byte of each prop joins these steps: 0 keeps it from being put up, and both paths
 * look at it again every frame. Slots can be freed within an update, so callers check the role
 * before they go on.
 */
#include "game/props/props.hpp"

#include "game/effects/debris.hpp"
#include "game/effects/flames.hpp"
#include "game/effects/sparks.hpp"
#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/math/random.hpp"
#include "game/math/trigonometry.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/props/beams.hpp"
#include "game/props/breakables.hpp"
#include "game/props/flying_machine.hpp"
#include "game/props/lifts.hpp"
#include "game/props/loose_sheets.hpp"
#include "game/props/machines.hpp"
#include "game/props/messages.hpp"
#include "game/props/panes.hpp"
#include "game/props/pickups.hpp"
#include "game/props/turrets.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/system/keyed_list.hpp"
#include "game/upward_calls.hpp"
#include "game/versus/match_settings.hpp"
#include "game/versus/tokens.hpp"
#include "game/weapons/blasts.hpp"
#include "game/weapons/missiles.hpp"
#include "game/world/body_boxes.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/map_tables.hpp"

#include <algorithm>
#include <numbers>

namespace game {
namespace {

constexpr float pi = std::numbers::pi_v<float>;

// --- what the stage remembers ----------------------------------------------------------------------------------------

void hide(const Prop& prop) {
    prop.presence = Body::gone;
    // One that was already shown keeps its hidden bit clear, so `prop_draw` goes on drawing it
    // although its presence is gone.
    if (!(prop_memory(prop.memory) & PropMemory::was_shown)) prop_remember(prop.memory, PropMemory::hidden);
}

/// Has a prop that hears messages be as the player left it.
void restore(Ptr<ObjectSlot> slot) {
    using enum PropMemory::Bit;
    const Prop& prop = *slot->record.as<Prop>();
    const u8 memory = prop_memory(prop.memory);
    // Follows `told_state` through the door table to a zone and from there to the object linked to
    // it. A number beyond the table or a door without a zone gives null, and the prop then has no
    // owner to circle.
    const auto driver = [&] {
        const s16 zone = prop.told_state < door_zones.count ? s16(door_zones[prop.told_state]) : s16(-1);
        return zone < 0 ? Ptr<ObjectSlot>() : stage_zones[u32(zone)].object.value();
    };
    switch (prop.kind) {
    case PropKind::circling:
    case PropKind::second_circling:
        slot->owner = driver();
        // The second kind goes one link further and circles the owner of what drives the door.
        if (slot->owner && prop.kind == PropKind::second_circling) slot->owner = slot->owner->owner.value();
        [[fallthrough]];
    case PropKind::secret:
    case PropKind::obstacle:
    case PropKind::second_secret:
    case PropKind::hand_repeater:
    case PropKind::third_secret:
    case PropKind::detector: return hide(prop);
    case PropKind::sparks:
        // Only the first visit chooses the start: active, unless the lowest flag is set.
        // `was_set_up` keeps later visits from undoing what messages have changed since.
        if (!(memory & was_set_up)) prop_remember(prop.memory, was_set_up | (prop.flags & 1 ? 0u : u32(active)));
        prop.presence = prop_memory(prop.memory) & active ? Body::hit : Body::gone;
        break;
    case PropKind::lift:
        if (!player_mode_bits.has(one_player)) prop_remember(prop.memory, runs);
        // A lift keeps the index of its route in `opacity`.
        prop.opacity = route_index(prop.item);
        if (memory & arrived) lift_place_at_end(prop);
        break;
    case PropKind::barrier:
        if (!(memory & was_set_up)) prop_remember(prop.memory, was_set_up | hidden);
        if (prop_memory(prop.memory) & hidden) prop.presence = Body::gone;
        break;
    }
}

/// Some things are only there in some kinds of game.
void suit_game(const Prop& prop) {
    using enum PropMemory::Bit;
    if (!prop.behaviour.has(PropPlacement::is_trigger)) return;
    // In a game for one, a trigger with this flag starts hidden and waits for a message.
    // `was_set_up` lets that happen once, so one that has been shown stays shown on a later visit.
    if (player_mode_bits.has(one_player) && prop.flags.has(PropPlacement::breaks)) {
        if (!(prop_memory(prop.memory) & was_set_up)) prop_remember(prop.memory, was_set_up | hidden);
        if (prop_memory(prop.memory) & hidden) prop.presence = Body::gone;
    }
    const bool is_weapon = prop.kind == PropKind::hand_repeater || prop.kind == PropKind::hand_scatter_gun;
    // `hit_points` was raised to at least 1 before this, so placements with 0 or 1 keep their
    // weapon in a two-player game and one with 3 loses it. With `seven_colours` both kinds of
    // weapon go, whatever the number.
    if (player_mode_bits.has(two_players) && is_weapon &&
        (match_settings->type == seven_colours || prop.hit_points != 1)) {
        prop_remember(prop.memory, hidden);
        prop.presence = Body::gone;
    }
}

bool spawn_plain(Ptr<PropPlacement> placement, s32 memory, s32 number) {
    constexpr s16 plain = 1, tracked = 19; // kinds of the object pool
    const bool large = placement->flags.has(PropPlacement::large);
    const bool is_trigger = placement->behaviour.has(PropPlacement::is_trigger);
    // Only a small trigger in a game for one is allocated as plain. Large things, things that are
    // no triggers and everything in other modes are allocated as tracked.
    const Ptr<ObjectSlot> slot = object_alloc(
        !large && is_trigger && player_mode_bits.has(one_player) ? plain : tracked, 4, large ? s16(32) : s16(2));
    if (!slot) return false;
    const Ptr<Prop> record = slot->record.as<Prop>();
    const Prop& prop = *record;
    fill_memory(record.address, 0, sizeof(Prop));
    slot->role = target_role;
    slot->owner = null;
    slot->update = callback<prop_update>;
    slot->draw = callback<prop_draw>;
    slot->enable_bits |= event_is_updated;
    prop.role = prop_thing;
    prop_record_init(slot, placement, memory, number);

    // A first value only: the trigger, broken, `restore` and `suit_game` steps below may each
    // replace it, so their order matters.
    prop.presence = prop.behaviour.has(PropPlacement::drives_zones) ? Body::untouchable : Body::normal;
    // A placement with 0 still gets 1, because `prop_damage_update` takes 0 or less as broken and
    // would break it in its first frame.
    prop.hit_points = s16(std::max<s32>(1, placement->hit_points));
    prop.first_heading = prop.hit_points; // matches read it as a size
    if (is_trigger) {
        constexpr u16 lies_about = 0x100;
        prop.presence = lies_about;
        if (prop.kind == PropKind::quiet_gun || prop.kind == PropKind::magazine) {
            *prop.scale = {1.8f, 1.8f, 1.8f};
            prop.angles->z = pi / 2;
        }
    }
    // Something broken on an earlier visit comes back as its wreck, without the explosion or the
    // event that `prop_damage_update` gives at the moment of breaking.
    if (prop_memory(memory) & PropMemory::broken) {
        prop.presence = Body::gone;
        prop_model_set(record, prop.wreck);
        object_tracked_list_remove(slot);
        if (!prop.flags.has(PropPlacement::hears_messages)) prop.position->y += wreck_height;
    }
    if (prop.flags.has(PropPlacement::hears_messages)) restore(slot);
    suit_game(prop);
    match_item_place(record);

    // Place, angles and scale must be final here, since the matrix is built from them and a prop
    // that is not updated by damage or as a turning weapon keeps this one.
    footprint_shape(*prop.body);
    object_matrix_build(record.as<ModelRecord>());
    footprint_place(*prop.body);
    group_records_link_object(slot, s16(number));
    if (prop.kind == PropKind::lift) lift_floor_follows(slot);
    slot->drawable = 1;
    return true;
}

} // namespace

u8 prop_memory(s32 memory) { return stage_progress->props[memory]; }
void prop_remember(s32 memory, u32 bits) { saved_prop_change(memory, 1, bits); }
// Passes the bits to keep, not those to drop: forgetting `hidden`, 0x04, passes ~0x04 and leaves
// the other bits alone. By the same rule a call with 0 keeps nothing, which is how a prop is made
// to be gone for good.
void prop_forget(s32 memory, u32 bits) { saved_prop_change(memory, 0, ~bits); }

Ptr<DisplayCommand> prop_model(u32 number) { return prop_models[u32(s16(stage_data_kind))][s32(number)]; }

// --- putting them up -------------------------------------------------------------------------------------------------

bool stage_props_spawn() {
    machines_forget();
    const Local<s32> first, count;
    if (!saved_props_find(first, count)) return false;
    for (s32 i = 0; i < *count; ++i) {
        const Ptr<PropPlacement> placement = prop_placements + i;
        const s32 memory = *first + i;
        // The order counts, as `prop_spawn_special` spawns while it answers: the byte must be
        // tested before it, or things gone for good would return. `match_item_not_in_play` is
        // asked only about kinds left to `spawn_plain`.
        if (prop_memory(memory) == 0 || prop_spawn_special(placement, memory, i) || match_item_not_in_play(placement))
            continue;
        // One failed allocation ends the whole list; what was put up before it stays.
        if (!spawn_plain(placement, memory, i)) return false;
    }
    return true;
}

// True means that the kind has a spawner of its own, not that this spawner found room.
bool prop_spawn_special(Ptr<PropPlacement> placement, s32 memory, s32 number) {
    switch (placement->kind) {
    case PropKind::crate:
    case PropKind::machine: breakable_prop_spawn(placement, memory, number); return true;
    case PropKind::large_machine: large_machine_spawn(placement, memory, number); return true;
    case PropKind::pane:
    case PropKind::pane + 1:
    case PropKind::pane + 2: shatter_prop_spawn(placement, memory, number); return true;
    case PropKind::loose_sheet: loose_sheet_spawn(placement, memory, number); return true;
    case PropKind::flying_machine: spawn_track_object(placement, memory, number); return true;
    case PropKind::jar:
    case PropKind::jar + 1: jar_spawn(placement, memory, number); return true;
    case PropKind::cradle:
    case PropKind::great_bird:
    case PropKind::platform:
    case PropKind::idle_machine: machine_spawn(placement, memory, number); return true;
    case PropKind::carrier: carrier_spawn(placement, memory, number); return true;
    case PropKind::turret: spawn_gun_turret(placement, memory, number); return true;
    case PropKind::beam: spawn_beam_emitter(placement, memory, number); return true;
    }
    return false;
}

void prop_take_placement(const Prop& prop, const PropPlacement& placement, s32 memory, s32 number) {
    const auto point = [](const auto& words) { return Point{float(words[0]), float(words[1]), float(words[2])}; };
    *prop.position = point(placement.position);
    *prop.size = point(placement.size);
    for (const Vector* way : {&*prop.centre, &*prop.motion, &*prop.body->middle}) *way = {0, 0, 0};
    *prop.angles = {0, prop_turn->radians(placement.heading), 0};
    // Packs two numbers into 16 bits, hit points in the top four and the zone below: 3 hit points
    // in zone 5 give 0x3005. A zone of 4096 or more would run into the hit points, and hit points
    // above 15 lose their upper bits.
    prop.zone_word = u16(placement.hit_points << 12 | placement.zone);
    prop.area = area_of_zone(s16(placement.zone));
    prop.number = s16(number);
    prop.memory = u16(memory);
    prop.kind = placement.kind.value();
    prop.flags = placement.flags.value();
    prop.value = placement.value.value();
    prop.item = placement.item.value();
    prop.told_state = placement.state.value();
    prop.options = placement.options.value();
    prop.key = placement.key.value();
    prop.wreck = placement.wreck.value();
    prop.behaviour = placement.behaviour.value();
}

// Builds the current matrix from place and heading alone, so scale and tilt do not affect the
// footprint. The shape has to be made before it is placed.
void prop_place_footprint(const Body& prop) {
    footprint_shape(prop);
    matrix_start();
    matrix_move(Point(*prop.position));
    matrix_rotate_y(prop.heading);
    footprint_place(prop);
}

void prop_record_init(Ptr<ObjectSlot> slot, Ptr<PropPlacement> placement, s32 memory, s32 number) {
    const Ptr<Prop> prop = slot->record.as<Prop>();
    prop_take_placement(*prop, *placement, memory, number);
    // Home is the place from the map. `prop_orbit_update` circles around it, and a wreck takes its
    // height from it again, so it must be copied before anything moves the prop.
    copy(prop->home, prop->position);
    *prop->scale = {1, 1, 1};
    object_bounds_update(slot);
    prop_model_set(prop, placement->model);
}

// Does not stop at the first match, since several zones may name the same thing and each needs the
// link.
void group_records_link_object(Ptr<ObjectSlot> slot, s16 number) {
    for (s16 i = 0; i < zone_count; ++i) {
        const Zone& zone = stage_zones[u32(i)];
        if (zone.flags.has(Zone::holds_object) && zone.thing == number) zone.object = slot;
    }
}

// A state of -1 does not mean that nothing is there: a linked prop that drives no zones is
// returned with -1 as well. Null comes back when the zone holds no object or none has been linked
// yet.
Ptr<Prop> group_record_prop_state_get(s16 index, Ptr<s32> state) {
    const Zone& zone = stage_zones[u32(index)];
    *state = -1;
    if (!zone.flags.has(Zone::holds_object) || !zone.object) return null;
    const Ptr<Prop> prop = zone.object->record.as<Prop>();
    if (prop->behaviour.has(PropPlacement::drives_zones)) *state = prop->told_state;
    return prop;
}

Ptr<DisplayCommand> prop_model_set(Ptr<Prop> prop, s32 model) {
    prop->model = prop_model(u32(model));
    return prop->model;
}

/// Doors have numbers of their own.
Ptr<ObjectSlot> prop_find_by_number(s16 number) {
    // Searches the tracked list alone, so a prop that was broken and taken off that list is not
    // found any more.
    for (Ptr<ObjectSlot> slot = tracked_head; slot; slot = slot->tracked->next) {
        const Body& body = *slot->record.as<Body>();
        if (slot->role & target_role && body.role != door_thing && body.number == number) return slot;
    }
    return null;
}

// --- messages --------------------------------------------------------------------------------------------------------

static Body::Presence presence_when_shown(u8 kind) {
    // Kinds not named here become visible through their cleared hidden bit, but their presence
    // stays gone.
    switch (kind) {
    case PropKind::secret:
    case PropKind::obstacle:
    case PropKind::detector: return Body::hit;
    case PropKind::relay:
    case PropKind::barrier: return Body::normal;
    default: return Body::gone;
    }
}

/// Sparks leave what they are told for a frame to whatever has the same key.
enum SparkStep : s16 { rests = 0, leaves_message = 1, takes_message = 2 };

// Takes one message a frame at most. False makes `prop_update` skip the rest of this frame; the
// next update finds the memory byte at 0 and decides what becomes of the slot.
bool prop_messages_take(Ptr<ObjectSlot> slot) {
    using enum PropMemory::Bit;
    const Ptr<Prop> pointer = slot->record.as<Prop>();
    const Prop& prop = *pointer;
    if (!prop.flags.has(PropPlacement::hears_messages)) return true;
    // Sparks see the same message again in the second frame, because it is still in the list.
    // Starting over then would put `step` back to 1 each time, and `prop_spark_update` would never
    // reach the step that takes it.
    const auto begin = [&] {
        if (prop.step != leaves_message && prop.step != takes_message) prop.step = leaves_message;
    };
    // Sparks pass false here and so only look at the message. Every other kind takes it out of the
    // list at once.
    switch (next_prop_message(prop.key, prop.kind != PropKind::sparks).value_or(0)) {
    case PropMessage::show:
        prop_remember(prop.memory, was_shown);
        prop_forget(prop.memory, hidden);
        prop.presence = presence_when_shown(prop.kind);
        break;
    case PropMessage::hide:
        prop_forget(prop.memory, was_shown);
        prop_remember(prop.memory, hidden);
        prop.presence = Body::gone;
        break;
    case PropMessage::wreck:
        prop_remember(prop.memory, broken);
        prop.presence = Body::gone;
        prop_model_set(pointer, prop.wreck);
        object_tracked_list_remove(slot);
        break;
    // Unlike `wreck`, this leaves the breaking to `prop_damage_update`, with its event and
    // explosion, in the same frame for a thing that is damaged.
    case PropMessage::destroy: prop.hit_points = 0; break;
    case PropMessage::vanish: saved_prop_change(prop.memory, 0, 0); return false;
    case PropMessage::start: prop_remember(prop.memory, runs); break;
    case PropMessage::stop: prop_forget(prop.memory, runs); break;
    case PropMessage::activate:
        prop_remember(prop.memory, active);
        prop.presence = Body::normal;
        begin();
        break;
    case PropMessage::deactivate:
        if (prop.kind == PropKind::relay) break; // it passes this one on when it is destroyed
        prop_forget(prop.memory, active);
        prop.presence = Body::gone;
        begin();
        break;
    }
    return true;
}

// --- each frame ------------------------------------------------------------------------------------------------------

void prop_update(Ptr<ObjectSlot> slot) {
    if (!prop_messages_take(slot)) return;
    const Ptr<Prop> prop = slot->record.as<Prop>();
    // A prop with both behaviours follows the damage path only.
    if (prop->behaviour.has(PropPlacement::is_damaged)) {
        prop_damage_update(slot);
        // The damage update may have freed the slot. A role of 0 is the sign of that, and the
        // matrix is then left alone.
        if (slot->role) object_matrix_build(prop.as<ModelRecord>());
    } else if (prop->behaviour.has(PropPlacement::is_trigger)) {
        prop_trigger_update(slot);
    }
}

static void explode(const Prop& prop) {
    const Vector& place = *prop.position;
    const auto be_heard = [](s32 volume) { sound_play(8, 88, volume, 64, sound_get_acoustics_reverb()); };
    if (prop.kind == PropKind::lift) {
        constexpr u8 by_itself = 5;
        // In a game for one the blast counts as nobody's shot; otherwise it carries the number of
        // whoever shot the lift.
        spawn_large_blast(place.x, place.y, place.z, prop.area, 0,
                          player_mode_bits.has(one_player) ? by_itself : u8(prop.shooter_number));
        spawn_smoke_sprite(prop.position, prop.angles, 1, 0, 2.0f);
        spawn_flame_sprite(prop.position, prop.angles, 0, 2.0f, 1);
        be_heard(127);
        return;
    }
    // Lifts the thing itself, so that smoke, flame and debris start higher. A wreck is put back to
    // its home height afterwards in `prop_damage_update`.
    prop.position->y += explosion_height;
    spawn_smoke_sprite(prop.position, prop.angles, 1, 0, 0.8f);
    spawn_flame_sprite(prop.position, prop.angles, 0, 1.0f, 1);
    const Local<Vector> angles;
    *angles = {prop.angles->x, float(prop.angles->y + splinter_turn), prop.angles->z};
    for (int burst = 0; burst < 2; ++burst)
        spawn_debris_burst(prop.position, angles, pi, splinter_size, 10.0f, 200.0f, 192, 128, 0, 255);
    be_heard(107);
}

void prop_damage_update(Ptr<ObjectSlot> slot) {
    const Ptr<Prop> pointer = slot->record.as<Prop>();
    const Prop& prop = *pointer;
    switch (prop.kind) {
    case PropKind::sparks: return prop_spark_update(slot);
    case PropKind::lift:
        prop_lift_update(slot);
        if (prop.flags.has(PropPlacement::explodes)) damage_zone_thing_test(pointer.as<Missile>());
        break;
    case PropKind::circling:
    case PropKind::second_circling: prop_orbit_update(slot); break;
    }

    constexpr s16 frames_to_vanish = 3;
    const auto vanish = [&] {
        prop.state = Prop::vanishes;
        prop.frames = 0;
    };
    // `vanish` sets the count to 0 and this line stands before it, so the count runs 1, 2, 3 over
    // the next three frames and the slot is freed in the third.
    if (prop.state == Prop::vanishes && ++prop.frames >= frames_to_vanish) object_free(slot);
    // Goes on when the hit points are used up or the memory byte has become 0. The state must
    // still be whole, so a wreck or a vanishing thing does not break a second time.
    if (prop.state != Prop::whole || (prop.hit_points > 0 && prop_memory(prop.memory) != 0)) return;

    // Tells props under the relay's key with bit 0x100 set: key 5 leaves the message under 0x105.
    if (prop.kind == PropKind::relay)
        keyed_list_add(for_props, s16(prop.key | 0x100), PropMessage::deactivate, slot.address);
    // Without this flag, lost hit points alone do not remove a prop; only a memory byte of 0 does.
    if (!prop.flags.has(PropPlacement::breaks)) {
        if (prop_memory(prop.memory) == 0) vanish();
        return;
    }
    event_trigger(EventTrigger::prop_broken, s16(prop.key));
    if (prop.flags.has(PropPlacement::explodes)) explode(prop);
    if (prop.flags.has(PropPlacement::becomes_wreck)) {
        prop.hit_points = 0;
        prop.presence = Body::gone;
        prop.angles->x = prop.angles->z = 0;
        prop.position->y = prop.home->y.value();
        prop_model_set(pointer, prop.wreck);
        prop_remember(prop.memory, PropMemory::broken);
        object_tracked_list_remove(slot);
        prop.state = Prop::wrecked;
    } else {
        // With no wreck to leave, the byte becomes 0 and the prop is not put up on a later visit.
        saved_prop_change(prop.memory, 0, 0);
        vanish();
    }
}

/// What a thing of a kind gives: items count from 1, and so do the pages that tell of them from 0.
static s32 item_of(u8 kind) {
    switch (kind) {
    case PropKind::repeater_rounds: return 1;
    case PropKind::scatter_gun_rounds: return 2;
    case PropKind::remedy: return 3;
    case PropKind::charges: return 4;
    case PropKind::quiet_gun: return 5;
    case PropKind::lamp: return 6;
    case PropKind::hand_repeater: return 7;
    case PropKind::hand_scatter_gun: return 8;
    case PropKind::detector: return 9;
    case PropKind::key: return 10;
    case PropKind::rockets: return 12;
    case PropKind::magazine: return 13;
    case PropKind::ammunition_belt: return 14;
    default: return 0;
    }
}

void prop_trigger_update(Ptr<ObjectSlot> slot) {
    const Ptr<Prop> prop = slot->record.as<Prop>();
    const bool alone = player_mode_bits.has(one_player);
    const u8 memory = prop_memory(prop->memory);
    // Tested only in a game for one. It comes before the test for 0 and before the offer, so a
    // hidden thing cannot be picked up.
    if (alone && memory & PropMemory::hidden) return;
    if (memory == 0) {
        object_free(slot);
        return;
    }
    const u8 kind = prop->kind;
    switch (kind) {
    case PropKind::carried_token: return match_token_update(slot);
    case PropKind::coloured_token: return match_colour_update(slot);
    case PropKind::caught_token: return match_light_update(slot);
    }
    const s32 item = item_of(kind);
    if (item == 0) return;
    // Pages count from 0, so item 12 goes with page 11.
    prop_offer_item(slot, item, item - 1);
    const bool is_weapon = kind == PropKind::hand_repeater || kind == PropKind::hand_scatter_gun;
    // The offer may have ended with the slot freed, so the role is checked before the record is
    // used again. Only weapons in matches turn as they lie and need a new matrix each frame.
    if (!is_weapon || alone || !slot->role) return;
    prop->heading += lying_weapon_turn;
    object_matrix_build(prop.as<ModelRecord>());
}

void prop_orbit_update(Ptr<ObjectSlot> slot) {
    const Prop& prop = *slot->record.as<Prop>();
    // Written every frame after the messages were taken, so a presence set by `activate` does not
    // last. Without an owner the prop stays where it is.
    prop.presence = Body::gone;
    if (!slot->owner) return;
    const Prop& owner = *slot->owner->record.as<Prop>();
    const float radius = owner.user_number; // in its place
    // With a radius of 50, an owner's heading of 0 puts it 50 beyond home along z, and a quarter
    // turn puts it 50 beyond along x. The height is left as it was.
    prop.position->x = sin_f32(owner.heading) * radius + prop.home->x;
    prop.position->z = cos_f32(owner.heading) * radius + prop.home->z;
}

void prop_spark_update(Ptr<ObjectSlot> slot) {
    const Prop& prop = *slot->record.as<Prop>();
    // Comes before the test for `active`, since sparks that were just switched off still have to
    // take their message. Testing this step first leaves the message in the list for one more
    // frame.
    if (prop.step == takes_message) {
        next_prop_message(prop.key);
        prop.step = rests;
    } else if (prop.step == leaves_message) {
        prop.step = takes_message;
    }
    if (!(prop_memory(prop.memory) & PropMemory::active)) return;
    ++prop.frames;
    // The period, 10 to 59, is drawn anew each frame, so sparks come irregularly: none in the
    // first nine frames, and in frame 60 only if 10, 12, 15, 20 or 30 is drawn.
    const s32 period = s32(random_u32() % 50) + 10;
    if (prop.frames % period != 0 || !viewed_areas().has(prop.area)) return;

    const SparkBoxConstants& constants = *spark_box_constants;
    // At least 1, because the remainder by `width` below must not divide by 0.
    const s32 width = std::max(1, to_s32(prop.size->x.value()));
    const Local<Vector> from, to;
    const auto put = [&](const Vector& end, double height) {
        const float along = float((s32(random_u32()) % width - width / 2) * constants.spread);
        // Spreads the ends across the heading: at heading 0 they differ along x while z stays the
        // same.
        end = {prop.position->x + along * cos_f32(prop.heading), float(height),
               prop.position->z - along * sin_f32(prop.heading)};
    };
    // Higher sparks are longer. Step 0 reaches from the prop's height to one height step above it,
    // step 2 from two to five, and step 5 from five to eleven.
    const u32 step = random_u32() % 6;
    const double start = step * constants.height_step + prop.position->y;
    put(*from, start);
    put(*to, start + (step + 1) * constants.height_step);
    const Ptr<Character> player = player_records[0];
    constexpr u16 low_spark = 182, high_spark = 181;
    // Only the sound depends on the first player being alive and near; the spark is drawn in
    // either case.
    if (player && player->health > 0 && plan_distance(*player->position, *prop.position) < constants.heard_within)
        play_at(*from, 4, step < 2 ? low_spark : high_spark, 100);
    spawn_spark_line(from, to);
}

void prop_sound_play(u8 variant, Ptr<Vector> place) {
    play_at(*place, 4, variant == 1 ? 88 : variant == 0 ? 89 : 87, 60);
}

// --- drawing ---------------------------------------------------------------------------------------------------------

/// RGBA.
static u32 token_colour(const Prop& prop) {
    const u32 opacity = u8(prop.opacity);
    if (prop.kind == PropKind::carried_token) return 0xFFFFFFFF;
    if (prop.kind == PropKind::coloured_token) {
        // Three bytes for each colour, so a `pickup` of 2 reads entries 6, 7 and 8.
        const auto part = [&](s32 i) { return u32(token_colours[u32(3 * prop.pickup + i)]); };
        return part(0) << 24 | part(1) << 16 | part(2) << 8 | opacity;
    }
    const u32 size = u32(prop.hit_points);
    // The size brightens the colour: size 2 gives 0x1E1E84 when tinted and 0x701E1E when not, each
    // followed by the opacity. Untinted red fits its byte up to size 4, which gives 0xE0.
    if (prop.tint != 0)
        return size * 0x0F000000 | (size * 0x000F0000 & 0x00FF0000) | (size * 0x4200 & 0xFFFF) | opacity;
    const u32 grey = size * 15 & 0xFF;
    return size * 0x38000000 | grey << 16 | grey << 8 | opacity;
}

void prop_draw(Ptr<ObjectSlot> slot) {
    using namespace gfx;
    const Ptr<Prop> prop = slot->record.as<Prop>();
    // Asks the hidden bit and not the presence, because wrecks have a presence of gone and must
    // still be drawn.
    if (prop_memory(prop->memory) & PropMemory::hidden) return;
    if (player_mode_bits.has(one_player) && !viewed_areas().has(prop->area)) return;
    // Relies on the three kinds of token having numbers in a row, 12 to 14.
    const bool is_token = prop->kind >= PropKind::carried_token && prop->kind <= PropKind::caught_token;
    if (is_token) {
        // The first cycle yields the token's plain colour and the second multiplies it by the
        // shade, so the model's own texture plays no part.
        constexpr Mix painted{zero, zero, zero, primitive}, in_light{combined, zero, shade, zero};
        constexpr u32 translucent = 0x0C1849D8;
        append(main_gfx_pointer,
               {primitive_colour(token_colour(*prop)), combine(painted, painted, in_light, unchanged)});
        if (prop->kind != PropKind::carried_token && prop->opacity < 255)
            append(main_gfx_pointer, {render_mode(translucent)});
    }
    object_draw_model(prop.as<ModelRecord>());
    if (!is_token) return;
    constexpr Mix textured{texel, zero, shade, zero}, cover{zero, zero, zero, texel};
    constexpr u32 surface_in_fog = 0xC8112078;
    // Combiner and render mode stay set in the display list, so they are put back for whatever is
    // drawn after a token.
    append(main_gfx_pointer, {combine(textured, cover, unchanged, unchanged), render_mode(surface_in_fog)});
}

extern const std::span<const RoutineEntry> prop_routines{
    routines<stage_props_spawn, prop_spawn_special, prop_record_init, group_records_link_object,
             group_record_prop_state_get, prop_model_set, prop_find_by_number, prop_update, prop_messages_take,
             prop_damage_update, prop_trigger_update, prop_orbit_update, prop_spark_update, prop_sound_play,
             prop_draw>};

} // namespace game
