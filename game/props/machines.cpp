/*
 * Puts up large machines made of parts, and moves two of them, the platform and the carrier. A
 * spawn claims a slot, fills the list of models, sets up the parts and then places the whole.
 * After that each update looks at the timer, sets or clears motions, shifts the position by them
 * and ends in machine_end_frame, which steps the timer and builds the matrices that drawing
 * converts. The timer has to be set from outside to start anything, as 0 means rest.
 */
#include "game/props/machines.hpp"

#include "game/effects/glows.hpp"
#include "game/game_state.hpp"
#include "game/graphics/lights.hpp"
#include "game/objects/part_matrices.hpp"
#include "game/props/cradle.hpp"
#include "game/props/great_bird.hpp"
#include "game/stage/stages.hpp"
#include "game/world/areas.hpp"
#include "game/world/character.hpp"
#include "game/world/lights.hpp"

namespace game {
namespace {

// Overwrites the entries of a list with consecutive models: a `first` of 50 gives 50, 51, 52 and
// so on. The end mark stays in place, so that the next spawn can fill the list again. The capacity
// is tested first, so that no entry past it is read.
void fill_models(const Machine& machine, Ptr<Ptr<DisplayCommand>> models, u32 first) {
    s32 count = 0;
    for (; count < s32(machine.places.count) && models[count] != no_more_pieces; ++count)
        models[count] = prop_model(first + u32(count));
    machine.count = u8(count);
    machine.models = models;
}

void place(const Machine& machine, const PropPlacement& placement, s32 memory) {
    prop_take_placement(*machine.prop, placement, memory, 0);
    prop_place_footprint(*machine.prop->body);
}

// The fixed-point matrices lie in the record, not on the stack, because the display list points to
// them and is read after this has returned.
void draw_parts(const Machine& machine) {
    for (s32 i = 0; i < machine.count; ++i) {
        const Ptr<FixedMatrix> matrix = pointer_to(machine.fixed_matrices[i]);
        matrix_to_fixed(pointer_to(machine.matrices[i]), matrix);
        append(main_gfx_pointer, {gfx::load_matrix(matrix), gfx::call(machine.models[i])});
    }
}
bool is_seen(const ObjectSlot& slot) { return slot.drawable && viewed_areas().has(slot.record.as<Machine>()->area); }

void set_up_platform(const Machine& machine, const PropPlacement& placement) {
    fill_models(machine, platform_models, placement.model);
    // Cuts the count to one part before platform_setup, whose machine_pose copies `count` places
    // from a table of a single Vector.
    machine.count = 1;
    platform_setup(pointer_to(machine));
}

} // namespace

// A platform pointer left from another map would keep carrier_spawn from putting the carrier in
// its place.
void machines_forget() { cradle = great_bird = platform = carrier = null; }
bool machine_is_elsewhere() { return stage_data_index != 39; }

void machine_end_frame(Ptr<ObjectSlot> slot) {
    const Ptr<Machine> machine = slot->record.as<Machine>();
    // A timer at 0 stays there, so a sequence that has just ended doesn't begin again.
    if (machine->timer > 0) ++machine->timer;
    object_part_matrices_build(machine.as<PartedThing>());
    slot->drawable = 1;
}

// Needs `count` set beforehand, and as many entries in both tables. It clears the motions too, so
// a kind that starts with a motion must set its bit afterwards.
void machine_pose(const Machine& machine, Ptr<Vector> places, Ptr<Vector> angles) {
    machine.motions = 0;
    machine.timer = 0;
    *machine.home = {0, 0, 0};
    for (s32 i = 0; i < machine.count; ++i) {
        copy(machine.places[i], places[i]);
        copy(machine.part_angles[i], angles[i]);
    }
}

// --- putting them up -------------------------------------------------------------------------------------------------

bool machine_spawn(Ptr<PropPlacement> placement, s32 memory, s32 number) {
    const Ptr<ObjectSlot> slot = broken_thing_alloc(2);
    if (!slot) return false;
    const Ptr<Machine> pointer = slot->record.as<Machine>();
    const Machine& machine = *pointer;
    slot->enable_bits |= mode_event;
    slot->update = null;
    slot->draw = null;
    group_records_link_object(slot, s16(number));
    switch (placement->kind) {
    case PropKind::great_bird:
        fill_models(machine, bird_models, placement->model);
        great_bird = pointer;
        great_bird_setup(pointer);
        machine.motions = GreatBird::engine_runs;
        slot->update = callback<great_bird_update>;
        slot->draw = callback<machine_draw>;
        break;
    case PropKind::platform:
        platform = pointer;
        set_up_platform(machine, *placement);
        slot->update = callback<platform_update>;
        slot->draw = callback<machine_lit_draw>;
        break;
    case PropKind::cradle:
        fill_models(machine, cradle_models, placement->model);
        cradle = pointer;
        cradle_setup(pointer);
        spawn_follow_marker();
        spawn_green_follow_marker();
        slot->update = callback<cradle_update>;
        slot->draw = callback<machine_lit_draw>;
        break;
    }
    place(machine, *placement, memory);
    return true;
}

bool carrier_spawn(Ptr<PropPlacement> placement, s32 memory, s32 number) {
    const Ptr<ObjectSlot> slot = broken_thing_alloc(2);
    if (!slot) return false;
    const Ptr<Machine> machine = slot->record.as<Machine>();
    slot->enable_bits |= mode_event;
    group_records_link_object(slot, s16(number));
    carrier = machine;
    // Whoever sets the platform's timer reaches the carrier through this. A real platform has the
    // pointer in the end whichever is spawned first, since machine_spawn sets it without asking.
    if (!platform) platform = machine;
    set_up_platform(*machine, *placement);
    slot->update = callback<carrier_update>;
    slot->draw = callback<machine_draw>;
    place(*machine, *placement, memory);
    return true;
}

// --- platform and carrier --------------------------------------------------------------------------------------------

void platform_setup(Ptr<Machine> pointer) {
    const Machine& machine = *pointer;
    const LightSet<2>& lights = *machine.lights;
    const auto shine = [](const Light& light, LightColour colour, std::array<s8, 3> way) {
        light_colour_set(light, colour);
        for (s32 i = 0; i < 3; ++i) light.direction[i] = way[u32(i)];
    };
    shine(lights.lights[0], {245, 245, 255}, {0, -20, -100});
    shine(lights.lights[1], {55, 55, 65}, {0, -100, -50});
    light_colour_set(*lights.ambient, {0, 0, 0});
    machine_pose(machine, platform_place, platform_angles);
}

void platform_update(Ptr<ObjectSlot> slot) {
    enum Motion : u16 { rises = 1, sinks = 2, slows = 4, stops = 8 };
    if (machine_is_elsewhere()) {
        object_free(slot);
        return;
    }
    const Machine& machine = *slot->record.as<Machine>();
    const auto& motions = machine.motions;
    // Kept from before any reset below; it steps on only in machine_end_frame. A rise moves at
    // times 1 to 299, 3 units each, 897 in all.
    const s32 time = machine.timer;
    switch (time) {
    case rise_begins: motions |= rises; break;
    case descent_begins: motions |= sinks; break;
    // Swaps one bit for the next: with only sinks set, 2 ^ (2 | 4) leaves 4, slows. At 348, 4 ^ (4
    // | 8) leaves 8, stops.
    case 331: motions = u16((motions & ~slows) ^ (sinks | slows)); break;
    case 348: motions = u16((motions & ~stops) ^ (slows | stops)); break;
    case 300:
    case 600:
        motions = 0;
        machine.timer = 0;
        break;
    }
    const auto& height = machine.position->y;
    if (motions & rises) height += 3.0f;
    if (motions & sinks) height -= 3.0f;
    if (motions & slows) height -= 3 - float(time - 329) / 15;
    // The steps shrink from 2 - 2/7, about 1.71, at 348 to 2 - 13/7, about 0.14, at 359. The limit
    // of 61 ends them there; after 360 they would turn upward.
    if (motions & stops && time - 299 < 61) height -= 2 - float(time - 346) / 7;
    machine_end_frame(slot);
}

void carrier_update(Ptr<ObjectSlot> slot) {
    constexpr u8 rides = 8; // what a figure does in a scene
    const Machine& machine = *slot->record.as<Machine>();
    const Ptr<Character> player = player_records[0];
    switch (machine.timer) {
    case rise_begins: machine.motions = 1; break;
    case descent_begins: machine.motions = 2; break;
    case 300:
    case 600:
        machine.motions = 0;
        machine.timer = 0;
        if (player) player->scene_action = 0;
        break;
    }
    // Here the motions are plain numbers, 1 up and 2 down. Either way lasts 299 frames, so a rise
    // covers 598 units in height and 299 along z, and a descent takes both back.
    if (machine.motions != 0) {
        const float way = machine.motions == 1 ? 1.0f : -1.0f;
        const auto carry = [&](const Vector& place) { place = {place.x, place.y + 2 * way, place.z + way}; };
        carry(*machine.position);
        if (player) {
            carry(*player->position);
            player->scene_action = rides;
        }
    }
    machine_end_frame(slot);
}

// --- drawing ---------------------------------------------------------------------------------------------------------

void machine_draw(Ptr<ObjectSlot> slot) {
    if (!is_seen(*slot)) return;
    const Machine& machine = *slot->record.as<Machine>();
    object_lights_set(machine.prop);
    draw_parts(machine);
}
void machine_lit_draw(Ptr<ObjectSlot> slot) {
    if (!is_seen(*slot)) return;
    const Machine& machine = *slot->record.as<Machine>();
    lights_append(*machine.lights);
    draw_parts(machine);
}

extern const std::span<const RoutineEntry> machine_routines{
    routines<machine_spawn, carrier_spawn, machine_draw, machine_lit_draw, platform_setup, platform_update,
             carrier_update>};

} // namespace game
