/*
 * Plays the scenes of a large machine from a single timer. In each update keep_time() compares the
 * timer with fixed times, which set a starting pose, spawn effects or switch bits in
 * machine.motions, and move() then shifts the parts for every bit that is on. A sequence ends by
 * setting the timer to 0, which matches none of the marks. The lights follow the burning bit.
 */
#include "game/props/cradle.hpp"

#include "game/effects/fire_grids.hpp"
#include "game/effects/flames.hpp"
#include "game/effects/glows.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/math/trigonometry.hpp"
#include "game/sound/requests.hpp"
#include "game/world/lights.hpp"
#include "vesperin/os_routines.hpp"

#include <numbers>

namespace game {
namespace {

// The resting angle of the arms is 40 degrees in radians.
constexpr float pi = std::numbers::pi_v<float>, arms_rest = 0.698132f;
// Indexes into the places and angles of the parts. Each foot must directly follow its own part,
// because sink() moves a part and the next number together.
enum Part : s32 {
    first_arm = 2,
    second_arm = 3,
    third_arm = 4,
    lid = 5,
    front = 6,
    front_foot = 7,
    back = 8,
    back_foot = 9
};
enum Motion : u16 {
    arms_close = 0x0001,
    lid_rises = 0x0004,
    front_sinks = 0x0040,
    front_foot_sinks = 0x0080,
    back_sinks = 0x0200,
    back_foot_sinks = 0x0400,
    walks = 0x0800,
    turns = 0x1000,
    is_intact = cradle_is_intact,
    burns = cradle_is_burning,
    breaks_up = 0x8000,
};

// --- the timer -------------------------------------------------------------------------------------------------------

/// What begins and ends at a time.
struct Mark {
    s32 time;
    u16 begins, ends;
    bool is_last; // of its sequence
};
// Only the first row with a matching time is used, so things that happen together must share one
// row. Rows without a last mark run on: from 1101 walking, turning, burning and breaking up follow
// each other until 2012.
constexpr Mark marks[]{
    {6, arms_close, 0, false},    {31, lid_rises, 0, false},   {96, front_sinks, 0, false},
    {106, back_sinks, 0, false},  {500, 0, 0, true},           {506, arms_close, 0, false},
    {531, lid_rises, 0, false},   {800, 0, 0, true},           {806, front_sinks, 0, false},
    {816, back_sinks, 0, false},  {1100, 0, 0, true},          {1101, walks, 0, false},
    {1400, 0, walks, false},      {1401, turns, 0, false},     {1700, 0, turns, false},
    {1713, burns, 0x2000, false}, {1943, breaks_up, 0, false}, {2012, 0, breaks_up, true},
};
// The place in the list, plus one, is the flare's number. 1713 stands twice, so flares 1 and 2
// start in the same frame.
constexpr s32 flare_times[]{1713, 1713, 1716, 1723, 1753, 1768, 1773, 1783, 1798, 1801, 1803};

void rest_arms(const Machine& machine) {
    for (const s32 arm : {first_arm, second_arm, third_arm}) machine.part_angles[arm].x = arms_rest;
}

/// Sequences that begin from a pose of their own.
void take_pose(const Machine& machine) {
    const s32 time = machine.timer;
    const auto stand_still = [&] { machine.timer = 0; };
    switch (time) {
    case cradle_closes_arms:
        // Drops every motion still running and keeps only the intact bit, so an interrupted
        // sequence cannot disturb this one.
        machine.motions &= is_intact;
        machine.part_angles[first_arm].x = 0.015708f;
        machine.part_angles[second_arm].x = machine.part_angles[third_arm].x = pi;
        machine.places[lid].y = -45;
        break;
    case cradle_closes_lid:
        machine.motions &= is_intact;
        // Raised heights, from which sink() later lowers the parts.
        machine.places[front].y = 75;
        machine.places[front_foot].y = 200;
        machine.places[back].y = 25;
        machine.places[back_foot].y = 55;
        break;
    case cradle_is_new: cradle_setup(pointer_to(machine)); break;
    case cradle_rests:
        // The full setup comes first, since it poses all the parts and would undo the lid and arms
        // set below.
        cradle_setup(pointer_to(machine));
        machine.places[lid].y = 0;
        rest_arms(machine);
        break;
    case cradle_lies_open:
        for (const s32 part : {front, front_foot, back, back_foot}) machine.places[part].y = 0;
        rest_arms(machine);
        stand_still();
        break;
    case cradle_pulses: {
        const Vector& place = *machine.position;
        const CradleConstants& c = *cradle_constants;
        spawn_pulse(place.x, float(place.y - c.pulse_depth), float(place.z + c.pulse_z));
        // With the timer at 0 the pulse is spawned once and not again in the next frame.
        stand_still();
        break;
    }
    }
}

void burn(const Machine& machine) {
    constexpr u16 channel = 4, blast_sound = 86;
    const s32 time = machine.timer;
    if (time == cradle_burns) {
        // The old fire is cleared before the new grid starts.
        cradle_fire_grid_clear();
        spawn_cradle_fire_grid();
    }
    for (u32 i = 0; i < std::size(flare_times); ++i)
        if (time == flare_times[i]) spawn_flare(u8(i + 1));
    if (time == 1943) {
        sound_play(channel, blast_sound, 127, 64, sound_get_acoustics_reverb());
        for (const s32 start : {0, -5, -8, -11})
            spawn_flame_sprite(machine.position, machine.prop->angles, start, 4.0f, 1);
    }
    if (time == 1978) sound_stop(channel, 10);
}

void keep_time(const Machine& machine) {
    // Poses come before marks because they may clear motions or stop the timer, and the marks read
    // the timer afresh.
    take_pose(machine);
    burn(machine);
    for (const Mark& mark : marks) {
        if (machine.timer != mark.time) continue;
        // Ending bits are cleared before beginning bits are set, so a bit named in both would stay
        // on.
        machine.motions = u16((machine.motions & ~mark.ends) | mark.begins);
        if (mark.is_last) machine.timer = 0;
        return;
    }
}

// --- motions ---------------------------------------------------------------------------------------------------------

void close_arms(const Machine& machine) {
    const CradleConstants& c = *cradle_constants;
    const auto& first = machine.part_angles[first_arm].x;
    if (first < c.arms_shut) first += c.first_arm_turn;
    for (const s32 arm : {second_arm, third_arm}) machine.part_angles[arm].x -= c.arms_turn;
    // The second arm speaks for the third, which starts at the same angle and takes the same
    // steps. The first arm is not waited for.
    if (machine.part_angles[second_arm].x > c.arms_shut) return;
    machine.part_angles[second_arm].x = machine.part_angles[third_arm].x = arms_rest;
    machine.motions.clear(arms_close);
}

/// Two parts come down to where they are at first; then a foot goes on by itself.
void sink(const Machine& machine, s32 part, double speed, Motion motion, Motion next) {
    bool is_down = true;
    for (const s32 one : {part, part + 1}) {
        const auto& height = machine.places[one].y;
        const float lowest = cradle_places[u32(one)].y;
        // Never goes below the resting height: with a lowest of 10, a height of 12 and a speed of
        // 5, the result is 10 and not 7. Both parts must be down before the next motion takes
        // over.
        height = std::max(lowest, float(height - speed));
        is_down &= height <= lowest;
    }
    if (is_down) machine.motions = u16((machine.motions & ~motion) | next);
}
template <class Counter>
void sink_foot(const Machine& machine, s32 foot, float speed, const Counter& frames, Motion motion) {
    constexpr float duration = 11;
    // Eleven calls move the foot and the twelfth only resets the count for the next run. The front
    // foot thus sinks 11 * 6 = 66 and the back foot 11 * 2 = 22.
    if (frames >= duration) {
        frames = 0.0f;
        machine.motions.clear(motion);
        return;
    }
    frames += 1.0f;
    machine.places[foot].y -= speed;
}

void break_up(const Machine& machine) {
    constexpr float drift = 6;
    constexpr s32 spinning_parts = 7;
    for (s32 i = 0; i < machine.count; ++i) {
        // Parts drift outwards 36 degrees apart: part 0 goes along +z and part 5 along -z. The
        // first five rise by 3 a frame, the others drop by 10.
        const float way = 2 * pi * float(i) / 10;
        const Vector& place = machine.places[i];
        place = {place.x + drift * sin_f32(way), place.y + (i < 5 ? 3.0f : -10.0f), place.z + drift * cos_f32(way)};
        if (i < spinning_parts) machine.part_angles[i].x += cradle_constants->wreck_spins[i % 5];
    }
}

void move(const Machine& machine) {
    constexpr float stride = 45;
    const CradleConstants& c = *cradle_constants;
    // A copy taken at the start, so a foot motion switched on by sink() begins in the next frame.
    const u16 motions = machine.motions;
    if (motions & arms_close) close_arms(machine);
    // The lid stops by its height, not by its bit, which stays on until a pose clears it.
    if (motions & lid_rises && machine.places[lid].y < 3) machine.places[lid].y += c.lid_rise;
    if (motions & front_sinks) sink(machine, front, c.front_sinks, Motion::front_sinks, front_foot_sinks);
    // The two numbers of home serve as frame counters, one for each foot, so both feet can sink at
    // once.
    if (motions & front_foot_sinks) sink_foot(machine, front_foot, 6, machine.home->x, front_foot_sinks);
    if (motions & back_sinks) sink(machine, back, c.back_sinks, Motion::back_sinks, back_foot_sinks);
    if (motions & back_foot_sinks) sink_foot(machine, back_foot, 2, machine.home->y, back_foot_sinks);
    if (motions & walks) {
        machine.position->x -= sin_f32(machine.heading) * stride;
        machine.position->z -= cos_f32(machine.heading) * stride;
    }
    if (motions & breaks_up) break_up(machine);
    if (motions & turns) machine.heading -= c.turn;
}

/// White, or the flicker of fire.
void shine(const Machine& machine) {
    const LightSet<2>& lights = *machine.lights;
    const bool is_burning = machine.motions & burns;
    // A number from 0 to 3, so the firelight's red runs from 40 to 55 and its green from 20 to 29.
    const u8 chance = u8(osGetTime_trelix() & 3);
    wait_for_graphics_tasks(); // the last frame may still be lit by them
    for (const s32 i : {0, 1})
        light_colour_set(lights.lights[i], is_burning ? LightColour{140, 140, 140} : LightColour{255, 255, 255});
    light_colour_set(*lights.ambient,
                     is_burning ? LightColour{u8(5 * chance + 40), u8(3 * chance + 20), 0} : LightColour{0, 0, 0});
}

} // namespace

void cradle_setup(Ptr<Machine> pointer) {
    const Machine& machine = *pointer;
    constexpr s8 ways[2][3]{{10, 20, 100}, {0, -100, -50}};
    machine_pose(machine, cradle_places, cradle_angles);
    // Must come before shine(), which would otherwise still see a burning bit and choose
    // firelight.
    machine.motions = is_intact;
    for (s32 i = 0; i < 2; ++i)
        for (s32 axis = 0; axis < 3; ++axis) machine.lights->lights[i].direction[axis] = ways[i][axis];
    shine(machine);
}

void cradle_update(Ptr<ObjectSlot> slot) {
    if (machine_is_elsewhere()) {
        // The shared pointer is cleared before the slot is freed, so it does not keep pointing at
        // a freed object.
        cradle = null;
        object_free(slot);
        return;
    }
    const Machine& machine = *slot->record.as<Machine>();
    shine(machine);
    // Time comes before movement, so a motion moves in the very frame that begins it and no longer
    // in the one that ends it. The light was chosen earlier, so fire shows in it one frame late.
    keep_time(machine);
    move(machine);
    machine_end_frame(slot);
}

extern const std::span<const RoutineEntry> cradle_routines{routines<cradle_setup, cradle_update>};

} // namespace game
