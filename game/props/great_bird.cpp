/*
 * Runs two flights of a machine with a rotor and a tail. The first is driven by motion bits: the
 * timer sets some of them at fixed moments, and each frame they are turned into changes of place
 * and angle, while sound and smoke depend on the player's area. The second, which leaves, follows
 * its timer alone. Both share the engine's sound channel, the frame count, the shaking and the
 * global pointer, which is cleared when either is freed.
 */
#include "game/props/great_bird.hpp"

#include "game/effects/flames.hpp"
#include "game/game_state.hpp"
#include "game/math/trigonometry.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/stages.hpp"
#include "game/world/character.hpp"
#include "vesperin/os_routines.hpp"

#include <cmath>
#include <numbers>

namespace game {
namespace {

using enum GreatBird::Motion;
constexpr u16 engine_channel = 2, engine_sound = 116;
constexpr s16 engine_starts = 12;
enum Part : s32 { rotor = 1, tail = 2 };

/// Its number counts frames. Returns that.
s16 count_frame(const Machine& bird) {
    constexpr s16 last = 32760;
    // Goes back to 0 before an s16 could overflow. The engine sound starts when the count becomes
    // 12, and so again after each return to 0.
    bird.number = bird.number >= last ? s16(0) : s16(bird.number + 1);
    if (bird.number == engine_starts) sound_play(engine_channel, engine_sound, 100, 64, sound_get_acoustics_reverb());
    return bird.number;
}

void run_engine(const Machine& bird, double rotor_turn, double tail_turn) {
    bird.part_angles[rotor].y += rotor_turn;
    bird.part_angles[tail].x += tail_turn;
    // Up one unit in one frame and down one in the next, so the shaking cancels out over two
    // frames.
    bird.position->y += bird.shakes_up & 1 ? 1.0f : -1.0f;
    bird.shakes_up = bird.shakes_up ^ 1;
}

/// Smoke from afar, as thick as the player's area is near.
void smoke(const Machine& bird, s16 area, s16 frame) {
    constexpr float far = 5000, near = 2000, quarter = std::numbers::pi_v<float> / 2;
    // The low two bits of the clock give 0 to 3, so the speed of the far smoke is 0, 100, 200 or
    // 300.
    const s32 chance = s32(u32(osGetTime_trelix()) & 3);
    const float x = sin_f32(bird.heading), z = cos_f32(bird.heading);
    const Local<Vector> offset;
    const auto drift = [&](s32 period, Point from, s32 speed, s32 mode) {
        // Makes a puff in frames that the period divides: with 20, frame 40 has one and frame 45
        // none.
        if (frame % period != 0) return;
        *offset = from;
        spawn_drifting_smoke(bird.prop->body, offset, -quarter, 0, speed, mode);
    };
    constexpr s32 periods[]{20, 65};
    for (const s32 mode : {0, 1}) {
        const double aside = area == 2 ? double(bird_constants->smoke_xs[mode]) : 0.0;
        drift(periods[mode], {float(aside + x * far), -400, z * far}, chance * 100, mode);
    }
    // Area 4 gets a third smoke from 2000 units away, on top of the two from 5000.
    if (area == 4) drift(80, {x * near, 400, z * near}, 20, 2);
}

void be_heard(const Machine& bird, s16 frame) {
    // Without a player the area is -1, which gives no smoke and volume 0.
    const s16 area = player_records[0] ? s16(player_records[0]->area) : s16(-1);
    if (area == 2 || area == 4) smoke(bird, area, frame);
    if (area == 4) return engine_sound_place(engine_channel, *bird.position, 50, *bird_sound);
    // In area 2 the engine has a fixed volume in the middle, wherever the bird is. Elsewhere it is
    // muted but not stopped, so it can be heard again when the player comes back.
    sound_channel_set_volume(engine_channel, area == 2 ? 40 : 0);
    if (area == 2) sound_channel_set_pan(engine_channel, 64);
}

void leave_fire(const Machine& bird) {
    // All four flames start 500 units below the bird, spread by up to 300 units along x and z.
    constexpr Point below[]{{0, -500, 0}, {300, -500, 0}, {0, -500, -300}, {-300, -500, 300}};
    const Local<Vector> place;
    for (s32 i = 0; i < 4; ++i) {
        *place = {bird.position->x + below[i].x, bird.position->y + below[i].y, bird.position->z + below[i].z};
        spawn_flame_sprite(place, bird.prop->angles, -5 * i, 8.0f, 1);
    }
}

/// False: it has flown away.
bool keep_time(const Machine& bird) {
    // Each case fits a single value of the timer, so a timer that skips one misses its action. New
    // motions are added to those already running.
    switch (bird.timer) {
    case GreatBird::tilts: bird.motions |= noses_down; break;
    case GreatBird::takes_off: bird.motions |= rolls_right | noses_up | rises; break;
    case 931:
    case 936: leave_fire(bird); break;
    case 951: return false;
    case 306:
    case 1101: bird.timer = 0; break;
    }
    return true;
}

/// Up to the farthest angle in steps.
template <class Angle>
void tilt(const Machine& bird, GreatBird::Motion motion, const Angle& angle, const BirdConstants::Tilt& by, float end) {
    // The sign of the end angle gives the direction. The angle goes on by steps until it has
    // reached the farthest value, then is set to the end exactly, and the motion clears its own
    // bit.
    if (!(bird.motions & motion)) return;
    const bool goes_on = end > 0 ? by.farthest > angle : angle > by.farthest;
    if (goes_on) {
        angle = float(end > 0 ? angle + by.step : angle - by.step);
    } else {
        angle = end;
        bird.motions.clear(motion);
    }
}

void level_out(const Machine& bird) {
    const Vector& angles = *bird.angles;
    // An angle no larger than one step becomes 0 instead of changing sign: with a step of 0.02,
    // 0.03 goes to 0.01 and then to 0.
    const auto back = [](const auto& angle, double step) {
        angle = float(std::abs(angle) > step ? (angle > 0 ? angle - step : angle + step) : 0.0);
    };
    back(angles.z, bird_constants->roll_step);
    back(angles.x, bird_constants->pitch_step);
    // The exact test works because the last step assigns 0 itself. Both angles must be level
    // before the engine bit replaces this motion.
    if (angles.x == 0 && angles.z == 0) bird.motions = u16((bird.motions & ~levels_out) | engine_runs);
}

void move(const Machine& bird) {
    constexpr float speed = 50, climb = 80, roll = std::numbers::pi_v<float> / 6, pitch = std::numbers::pi_v<float> / 9;
    const BirdConstants& c = *bird_constants;
    const Vector &place = *bird.position, &angles = *bird.angles;
    // Taken once for the frame, so an engine bit set by levelling out turns the rotor from the
    // next frame on.
    const u16 motions = bird.motions;
    // Flying on and back together cancel to 0. At heading 0 the way on is 50 units along z.
    const float way = (motions & flies_on ? speed : 0) - (motions & flies_back ? speed : 0);
    place.x += sin_f32(bird.heading) * way;
    place.z += cos_f32(bird.heading) * way;
    if (motions & engine_runs) run_engine(bird, c.rotor_turn, c.tail_turn);
    tilt(bird, rolls_left, angles.z, *c.left, roll);
    tilt(bird, rolls_right, angles.z, *c.right, -roll);
    tilt(bird, noses_down, angles.x, *c.down, pitch);
    tilt(bird, noses_up, angles.x, *c.up, -pitch);
    if (motions & rises) place.y += climb;
    if (motions & sinks) place.y -= climb;
    if (motions & levels_out) level_out(bird);
}

void leave(Ptr<ObjectSlot> slot) {
    sound_channel_set_volume(engine_channel, 0);
    great_bird = null;
    object_free(slot);
}

} // namespace

void great_bird_setup(Ptr<Machine> bird) {
    bird_smokes = 1;
    bird->shakes_up = 0;
    machine_pose(*bird, bird_places, bird_angles);
}

void great_bird_update(Ptr<ObjectSlot> slot) {
    const Machine& bird = *slot->record.as<Machine>();
    if (machine_is_elsewhere()) return leave(slot);
    be_heard(bird, count_frame(bird));
    // Comes before the move, so motions set by the timer act in this same frame.
    if (!keep_time(bird)) {
        great_bird = null;
        object_free(slot);
        // The record belongs to the freed object, so nothing below may touch it.
        return;
    }
    move(bird);
    machine_end_frame(slot);
}

// --- the one that leaves ---------------------------------------------------------------------------------------------

bool spawn_leaving_bird(float x, float y, float z) {
    const Ptr<ObjectSlot> slot = broken_thing_alloc(2);
    if (!slot) return false;
    const Ptr<Machine> pointer = slot->record.as<Machine>();
    const Machine& bird = *pointer;
    // The bird takes on the zone and area of the player, if there is one.
    if (const Ptr<Character> player = player_records[0]) {
        bird.prop->zone_word = u16(player->zone);
        bird.area = player->area.value();
    }
    great_bird = pointer;
    for (u32 i = 0; i < leaving_bird_models.size(); ++i) bird_models[i] = leaving_bird_models[i];
    bird.count = u8(leaving_bird_models.size());
    bird.models = bird_models;
    leaving_bird_setup(pointer);
    // The engine bit and the given place follow the setup, so that they hold whatever its pose has
    // set.
    bird.motions |= engine_runs;
    *bird.position = {x, y, z};
    slot->update = callback<leaving_bird_update>;
    slot->draw = callback<machine_draw>;
    return true;
}

void leaving_bird_setup(Ptr<Machine> bird) {
    bird_smokes = 0;
    bird->shakes_up = 0;
    machine_pose(*bird, leaving_bird_places, leaving_bird_angles);
    // The flight is timed from 1: it hovers up to 60, flies on after that, and is removed once
    // past 400.
    bird->timer = 1;
}

void leaving_bird_update(Ptr<ObjectSlot> slot) {
    constexpr s32 sets_out = 60, is_on_its_way = 200, is_gone = 400;
    constexpr float speed = 50, descent = 5;
    const Machine& bird = *slot->record.as<Machine>();
    if (stage_data_index != 16 || bird.timer > is_gone) return leave(slot);
    count_frame(bird);
    engine_sound_place(engine_channel, *bird.position, 127, *leaving_bird_sound);
    if (bird.timer > sets_out) {
        bird.position->z += speed;
        // Sinks for timer values 61 to 199. With one count a frame that makes 139 steps of 5, or
        // 695 units, after which it flies level.
        if (bird.timer < is_on_its_way) bird.position->y -= descent;
    }
    if (bird.motions & engine_runs) run_engine(bird, leaving_bird_rotors->turn, leaving_bird_rotors->tail_turn);
    machine_end_frame(slot);
}

extern const std::span<const RoutineEntry> great_bird_routines{
    routines<great_bird_setup, great_bird_update, spawn_leaving_bird, leaving_bird_setup, leaving_bird_update>};

} // namespace game
