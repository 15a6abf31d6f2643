/*
 * Flies one machine along six keyed tracks, three for its angles and three for its place. Spawning
 * starts the tracks and leaves the machine waiting; starting it changes its state, and from then
 * on each update reads the tracks, sets the engine's volume and pan, moves the clock on and places
 * the parts, until the end time frees the object. The tracks, the clock and the pointer to the
 * machine are global, so they serve one flight at a time.
 */
#include "game/props/flying_machine.hpp"

#include "game/camera/camera.hpp"
#include "game/characters/animation_tracks.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/props/breakables.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/ambience.hpp"

#include <algorithm>

namespace game {
namespace {

constexpr u16 engine_channel = 6, engine_sound = 116;
enum State : s16 { flies = 0, waits = 4 };
constexpr GlobalArray<0x80159A48, AnimationTrack, 6> flight_tracks;

void be_heard(const Vector& place) {
    const FlightConstants& c = *flight_constants;
    const bool in_scene = game_mode_bits.has(event_is_updated) || event_camera_on;
    const Hearing heard = in_scene ? heard_in_scene(place) : heard_from(player_eye[0], cameras[0]->yaw, place);
    // Volume falls in a straight line with distance and is cut again when the bearing is beyond a
    // limit on either side; the right has negative bearings.
    double volume = c.at_listener - c.loss * (heard.distance * 127.0);
    if (heard.bearing > c.muffled_on_left || -heard.bearing > c.muffled_on_right) volume *= c.muffled_share;
    // Far away the sum drops below zero, which has no valid u16 value, so it is clamped before the
    // conversion.
    sound_channel_set_volume(engine_channel, u16(std::clamp(volume, 0.0, double(c.loudest))));
    sound_channel_set_pan(engine_channel, pan_at(heard.bearing, *c.pan));
}

void place_parts(const BrokenThing& machine) {
    constexpr float size = 0.6f;
    matrix_start();
    matrix_move(Point(*machine.position));
    matrix_turn_zyx(*machine.angles);
    matrix_scale(size, size, size);
    matrix_copy(pointer_to(machine.matrices[0]), current_matrix);
    // Part 0 is the body, already stored. The others build on its matrix, so its scale shrinks
    // their offsets too: 100 units become 60.
    for (s32 i = 1; i < machine.count; ++i) {
        const MatrixScope whole;
        matrix_move(Point(machine.places[i]));
        matrix_rotate_y(machine.piece_angles[i].y);
        matrix_rotate_x(machine.piece_angles[i].x);
        matrix_copy(pointer_to(machine.matrices[i]), current_matrix);
    }
}

} // namespace

bool spawn_track_object(Ptr<PropPlacement> placement, s32 memory, s32 number) {
    const Ptr<ObjectSlot> slot = broken_thing_alloc(2);
    if (!slot) return false;
    const BrokenThing& machine = *slot->record.as<BrokenThing>();
    flying_machine = slot;
    stage_prop_place(slot, placement, memory, number);
    machine.count = u8(flying_part_models.count);
    machine.piece_models = flying_part_models;
    machine.model = flying_part_models[0].value();
    machine.shown = 7;
    machine.prop->state = waits;
    machine.frames = 0;
    machine.presence = Body::gone;
    // The table is flat, three numbers to a part: part 2 takes entries 6, 7 and 8.
    for (u32 i = 0; i < flying_part_models.count; ++i)
        machine.places[s32(i)] = Point{float(flying_part_places[3 * i]), float(flying_part_places[3 * i + 1]),
                                       float(flying_part_places[3 * i + 2])};
    slot->update = callback<track_object_update>;
    slot->draw = callback<breakable_prop_draw>;

    // The top byte names the segment and is masked off: 0x01008438 becomes offset 0x8438 from the
    // start of segment 1.
    const FlightPath& path = *Ptr<FlightPath>(segment_1 + (flight_path_place & 0xFFFFFF));
    for (u32 i = 0; i < flight_tracks.count; ++i) {
        const Ptr<AnimationTrack> track = flight_tracks + i;
        anim_track_start_with_values(Ptr<PlainKey>(segment_1 + (path.tracks[s32(i)] & 0xFFFFFF)), track);
        track->key_count = path.key_counts[s32(i)].value();
    }
    flight_time = 1.0f;
    return true;
}

bool track_object_start() {
    if (!flying_machine) return false;
    flying_machine->record.as<BrokenThing>()->prop->state = flies;
    return true;
}

void track_object_sound_restart() { sound_play(engine_channel, engine_sound, 100, 64, sound_get_acoustics_reverb()); }

void track_object_update(Ptr<ObjectSlot> slot) {
    const BrokenThing& machine = *slot->record.as<BrokenThing>();
    // Leaves before the clock moves or the object becomes drawable, so a waiting machine stays at
    // the start of its path.
    if (machine.prop->state == waits) return;
    const FlightConstants& c = *flight_constants;
    // An exact comparison: the sums of time steps from 1 must meet this value to the bit. Keep
    // that in mind when changing the step or the start.
    if (flight_time == c.sound_starts) {
        track_object_sound_restart();
        sound_restart_hook = callback<track_object_sound_restart>;
    }
    const auto next = [&](u32 track) { return anim_track_advance(flight_time, flight_tracks + track, true); };
    const float pitch = next(0), heading = next(1), roll = next(2), x = next(3), y = next(4), z = next(5);
    *machine.angles = {pitch, heading, roll};
    *machine.position = {x, y, z};
    be_heard(*machine.position);

    flight_time = float(flight_time + c.time_step);
    if (flight_time > c.end) {
        // Clears the hook only if it is still this one, so that another sound's hook survives.
        if (sound_restart_hook == callback<track_object_sound_restart>) sound_restart_hook = null;
        sound_stop(engine_channel, 10);
        // Cleared before the object is freed, so that a later start finds no machine and returns
        // false.
        flying_machine = null;
        object_free(slot);
        return;
    }
    machine.piece_angles[1].y += c.rotor_turn;
    machine.piece_angles[2].x += c.tail_turn;
    ++machine.frames;
    place_parts(machine);
    slot->drawable = 1;
}

extern const std::span<const RoutineEntry> flying_machine_routines{
    routines<spawn_track_object, track_object_start, track_object_update, track_object_sound_restart>};

} // namespace game
