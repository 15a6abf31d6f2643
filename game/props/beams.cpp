/*
 * Runs lamps that throw a beam, which either hurts or only raises an event when somebody touches
 * it. Each lamp takes two object slots: the lamp's own, which aims, slides and tests for touches,
 * and the beam's, which finds its lamp through its owner and draws the line. Whether a lamp shines
 * or slides is kept in the prop memory, and both slots read the shining from there. A lamp in its
 * starting state is aimed once, which fixes the beam's ends and length, and only a later update
 * tests for touches.
 */
#include "game/props/beams.hpp"

#include "game/characters/damage.hpp"
#include "game/enemies/opponent.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "game/math/trigonometry.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/props/messages.hpp"
#include "game/stage/stages.hpp"
#include "game/upward_calls.hpp"
#include "game/weapons/missiles.hpp"
#include "game/weapons/ray.hpp"
#include "game/weapons/shots.hpp"
#include "game/world/areas.hpp"
#include "game/world/body_boxes.hpp"
#include "game/world/sweeps.hpp"

namespace game {
namespace {

constexpr s16 beams_map = 62; // where they fight an opponent

bool is_alone() { return player_mode_bits.has(one_player); }
bool shines(const BeamLamp& lamp) { return prop_memory(lamp.prop->memory) & PropMemory::active; }
s32 look_of(const BeamLamp& lamp) { return lamp.prop->flags & BeamLamp::hurts ? hurting_beam : calling_beam; }

// Tilt and heading make a direction of length one, so the distances along it are true ones. With
// heading and turn adding up to 0 and no tilt it is (0, 0, 1), and the beam runs along z. The end
// lies at full reach until beam_clip shortens it.
void put_beam(const BeamLamp& lamp) {
    const BeamConstants& c = *beam_constants;
    const float heading = float(lamp.heading + c.turn), flat = cos_f32(lamp.tilt);
    const Point way{flat * sin_f32(heading), sin_f32(lamp.tilt), flat * cos_f32(heading)};
    const auto along = [&](double distance) {
        const Vector& place = *lamp.position;
        return Point{float(place.x + distance * way.x), float(place.y + distance * way.y),
                     float(place.z + distance * way.z)};
    };
    *lamp.beam_end = along(c.reach);
    *lamp.beam_start = along(c.start);
}

// A beam that doesn't hurt, or a victim already dead, only raises the event. The caller comes here
// on each update in which the sweep finds somebody, so the damage is dealt again while he stays in
// the beam.
void touch(const BeamLamp& lamp, s32 index) {
    constexpr u16 burning_sound = 179;
    const Character& victim = characters[u32(index)];
    if (!(lamp.prop->flags & BeamLamp::hurts) || victim.health <= 0) {
        event_trigger(EventTrigger::beam_touched, s16(lamp.prop->key));
        return;
    }
    if (current_map == beams_map && index != 0) return opponent_defeat();
    // While an event holds the camera the first player isn't hurt.
    if (event_camera_on && index == 0) return;
    character_apply_damage(is_alone() ? 100 : 5, pointer_to(victim), nobody);
    if (is_alone()) play_at(*lamp.position, 8, burning_sound, 127);
}

// The timer climbs from 0 to 30 in 30 calls and the next one resets it, so the sound is due on
// every 31st call. It is reset even when nothing is played, so coming into range can mean a wait.
void hum(const BeamLamp& lamp) {
    constexpr s16 period = 30;
    constexpr u16 hum_sound = 178;
    if (lamp.hum_timer < period) {
        ++lamp.hum_timer;
        return;
    }
    lamp.hum_timer = 0;
    const Ptr<Character> player = player_records[0];
    if (is_alone() && player && player->health > 0 && !(lamp.prop->flags & BeamLamp::is_silent) &&
        plan_distance(*player->position, *lamp.position) < beam_constants->heard_within)
        play_at(*lamp.position, 4, hum_sound, 127);
}

} // namespace

// Takes both slots before the lamp is set up, so if the second is refused only the first has to be
// given back. False means that nothing was made.
bool spawn_beam_emitter(Ptr<PropPlacement> placement, s32 memory, s32 number) {
    const Ptr<ObjectSlot> slot = object_alloc(1, 4, 2);
    if (!slot) return false;
    const Ptr<BeamLamp> pointer = slot->record.as<BeamLamp>();
    const BeamLamp& lamp = *pointer;
    fill_memory(pointer.address, 0, sizeof(BeamLamp));
    lamp.role = prop_thing;
    const Ptr<ObjectSlot> beam_slot = object_alloc(20, 4, 128);
    if (!beam_slot) {
        object_free(slot);
        return false;
    }
    slot->role = target_role;
    slot->owner = null;
    slot->update = callback<beam_emitter_update>;
    slot->draw = callback<beam_emitter_draw>;

    const Prop& prop = *lamp.prop;
    const BeamConstants& c = *beam_constants;
    // Must come before the lines below, which work from the position and heading that the
    // placement gives.
    prop_take_placement(prop, *placement, memory, number);
    *prop.scale = {1, 1, 1};
    prop.presence = Body::gone;
    prop.model = beam_lamp_model;
    copy(lamp.first_place, lamp.position);
    // An item equal to level_tilt gives a level beam; one larger by half_turn gives a tilt of
    // turn.
    lamp.tilt = float((placement->item - c.level_tilt) / c.half_turn * c.turn);
    put_beam(lamp);
    object_bounds_update(slot);

    // The placement's hit points serve as speed here, and 0 stands for 1.
    const float speed = placement->hit_points == 0 ? 1.0f : float(placement->hit_points);
    const float way = float(lamp.heading + c.slide_turn);
    // Cosine goes to x and sine to z, the reverse of put_beam; slide_turn is part of the same
    // angle.
    if (prop.flags & BeamLamp::slides_upwards) *lamp.slide = {0, speed, 0};
    else *lamp.slide = {speed * cos_f32(way), 0, speed * sin_f32(way)};

    // The placement's flags count only the first time. Later spawns find was_set_up and keep what
    // was remembered, so a lamp that was switched off stays dark.
    if (!(prop_memory(memory) & PropMemory::was_set_up)) {
        prop_remember(memory, PropMemory::was_set_up);
        if (!(prop.flags & BeamLamp::starts_dark)) prop_remember(memory, PropMemory::active);
        if (prop.flags & BeamLamp::slides) prop_remember(memory, PropMemory::runs);
    }
    prop_place_footprint(*prop.body);
    object_matrix_build(pointer.as<ModelRecord>());

    const Ptr<BeamLine> beam = beam_slot->record.as<BeamLine>();
    fill_memory(beam.address, 0, sizeof(BeamLine));
    beam->in_use = 128;
    beam_slot->role = effect_role;
    // beam_update and beam_draw reach the lamp through this owner.
    beam_slot->owner = slot;
    beam_slot->update = callback<beam_update>;
    beam_slot->draw = callback<beam_draw>;
    // Colours are written once here, while the width is looked up again at each draw.
    for (const s32 end : {0, 1}) beam_vertex_colour(beam, end, look_of(lamp));
    slot->drawable = beam_slot->drawable = 1;
    return true;
}

void beam_vertex_colour(Ptr<BeamLine> beam, s32 vertex, s32 look) {
    for (s32 i = 0; i < 4; ++i) beam->line[vertex].colour[i] = beam_looks[u32(look)].colour[i].value();
}

// --- the lamp --------------------------------------------------------------------------------------------------------

void beam_emitter_update(Ptr<ObjectSlot> slot) {
    const Ptr<BeamLamp> pointer = slot->record.as<BeamLamp>();
    const BeamLamp& lamp = *pointer;
    const Prop& prop = *lamp.prop;
    // Messages are heard before the test for darkness, or a dark lamp could never be switched on.
    beam_emitter_messages(slot);
    if (!shines(lamp)) return;
    // With one player a lamp out of view rests: it neither tests, hums nor slides. One that is
    // starting is let through, so its beam is aimed before anybody sees it.
    if (is_alone() && prop.state != BeamLamp::starts && !viewed_areas().has(lamp.area)) return;
    if (prop.state == BeamLamp::watches) {
        const Local<s32> touched;
        if (sweep_test_beam(lamp.beam_start, lamp.beam_end, lamp.length, lamp.tilt, lamp.area, touched))
            touch(lamp, *touched);
        hum(lamp);
    } else if (prop.state == BeamLamp::starts) {
        beam_emitter_aim(slot);
        prop.state = prop.flags & BeamLamp::is_harmless ? BeamLamp::only_shines : BeamLamp::watches;
    }
    if (prop.flags & BeamLamp::slides && prop_memory(prop.memory) & PropMemory::runs) beam_emitter_slide(slot);
    // Comes after sliding, so the model stands where the lamp has just moved.
    object_matrix_build(pointer.as<ModelRecord>());
}

/// Other things may have the same key: a message stays for a frame after it was heard.
void beam_emitter_messages(Ptr<ObjectSlot> slot) {
    // A message is acted on in one update and taken away in the next, which looks at no new one.
    // Each message thus costs the lamp two updates.
    const BeamLamp& lamp = *slot->record.as<BeamLamp>();
    const Prop& prop = *lamp.prop;
    if (lamp.has_heard) {
        next_prop_message(prop.key);
        lamp.has_heard = 0;
        return;
    }
    const auto message = next_prop_message(prop.key, false);
    lamp.has_heard = message.has_value();
    if (message == PropMessage::deactivate) prop_forget(prop.memory, PropMemory::active | PropMemory::runs);
    if (message == PropMessage::activate) prop_remember(prop.memory, PropMemory::active | PropMemory::runs);
    // Going back to the starting state makes the next update that isn't skipped aim and clip the
    // beam again. Aiming anew doesn't light a dark lamp.
    if (message == PropMessage::activate || message == PropMessage::aim_anew) prop.state = BeamLamp::starts;
}

// The order matters: put_beam restores the full reach, clipping can then only work on a fresh end,
// and the length is measured last. It counts from the lamp, not from beam_start.
void beam_emitter_aim(Ptr<ObjectSlot> slot) {
    const BeamLamp& lamp = *slot->record.as<BeamLamp>();
    put_beam(lamp);
    beam_clip(slot);
    lamp.length = distance_between(*lamp.position, *lamp.beam_end);
}

void beam_clip(Ptr<ObjectSlot> slot) {
    const BeamLamp& lamp = *slot->record.as<BeamLamp>();
    Ray ray(*lamp.beam_start, *lamp.beam_end);
    ray.meet_walls();
    ray.meet_boxes();
    ray.meet_bodies(slot, swept_things);
    if (ray.met != Ray::nothing) *lamp.beam_end = ray.place;
    // Without an area there is no floor to hold the beam to, and -1 must not be used as an index.
    if (lamp.area == -1) return;
    const Area& area = stage_areas[u32(s16(lamp.area))];
    const Vector& end = *lamp.beam_end;
    // Only the height is changed, so an end below the floor is lifted straight up. The ceiling
    // counts only in closed areas.
    if (end.y < area.floor) end.y = area.floor;
    if (area.flags.has(Area::closed) && end.y > area.ceiling) end.y = area.ceiling;
}

void beam_emitter_slide(Ptr<ObjectSlot> slot) {
    const BeamLamp& lamp = *slot->record.as<BeamLamp>();
    const BeamConstants& c = *beam_constants;
    const bool is_level = !(lamp.prop->flags & BeamLamp::slides_upwards);
    // Four bits of the options, 8 to 11, give 1 to 16 units of way: 0x0300 means 3 + 1 = 4 times
    // slide_way, before the factor for level slides.
    const double way = c.slide_way * ((lamp.prop->options >> 8 & 15) + 1) * (is_level ? c.level_slide_factor : 1.0);
    // The distance has no sign, so the lamp swings equally far to both sides of its first place.
    // With a way of 40 and a speed of 1 it turns at 41, is back at 40 in the same update, and goes
    // on from there.
    if (distance_between(*lamp.position, *lamp.first_place) > way)
        *lamp.slide = {-lamp.slide->x, -lamp.slide->y, -lamp.slide->z};
    // All three points move alike, so the length stays valid without measuring. The beam isn't
    // clipped again until the lamp is next aimed.
    for (const Vector* place : {&*lamp.position, &*lamp.beam_start, &*lamp.beam_end})
        *place = moved(*place, *lamp.slide);
}

void beam_emitter_draw(Ptr<ObjectSlot> slot) {
    const Ptr<ModelRecord> lamp = slot->record.as<ModelRecord>();
    if (!is_alone() || viewed_areas().has(lamp->area)) object_draw_model(lamp);
}

// --- the beam --------------------------------------------------------------------------------------------------------

void beam_update(Ptr<ObjectSlot> slot) {
    const BeamLine& beam = *slot->record.as<BeamLine>();
    const BeamLamp& lamp = *slot->owner->record.as<BeamLamp>();
    // Follows the memory on each update, so the beam goes dark or lights up without a message of
    // its own.
    beam.is_hidden = !shines(lamp);
}

void beam_draw(Ptr<ObjectSlot> slot) {
    using namespace gfx;
    const BeamLine& beam = *slot->record.as<BeamLine>();
    const BeamLamp& lamp = *slot->owner->record.as<BeamLamp>();
    const BeamConstants& c = *beam_constants;
    // The first player must exist, because the distance below is measured from his position.
    if (beam.is_hidden || !player_records[0] || (is_alone() && !viewed_areas().has(lamp.area))) return;
    const float distance = plan_distance(*player_records[0]->position, *lamp.position);
    if (distance >= c.seen_within && current_map != beams_map) return;
    // The line is drawn from the lamp itself, whereas the test for touches begins at beam_start.
    line_end_set(beam.line[0], *lamp.position);
    line_end_set(beam.line[1], *lamp.beam_end);
    const u8 width = distance < c.wide_within ? u8(beam_looks[u32(look_of(lamp))].width) : u8(0);
    // The ends are already places in the world, so an identity matrix is loaded. Both are read
    // from one address, as line[1] follows line[0].
    append(main_gfx_pointer,
           {load_matrix(fixed_identity_matrix), call(tracer_setup), load_vertices(pointer_to(beam.line[0]), 2),
            line(0, 1, width), low_mode(0, 2, 0), pipe_sync()});
}

extern const std::span<const RoutineEntry> beam_routines{
    routines<spawn_beam_emitter, beam_vertex_colour, beam_emitter_update, beam_emitter_messages, beam_emitter_aim,
             beam_clip, beam_emitter_slide, beam_emitter_draw, beam_update, beam_draw>};

} // namespace game
