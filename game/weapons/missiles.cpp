/*
 * Turns directions into motion and back, and sets up, moves, draws and sounds what flies. A new
 * missile starts as a cleared record; its launcher fills in the position, then the shape, then the
 * flight. Each frame the motion is added to the position and the model placed anew from the
 * result.
 */
#include "game/weapons/missiles.hpp"

#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/math/trigonometry.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/sound/requests.hpp"
#include "game/world/place_sounds.hpp"

namespace game {

// Heading 0 points along +z and a quarter turn along +x: a way of (10, 0, 0) gives pitch 0 and
// heading pi/2. way_along is the inverse.
Bearing bearing_between(Point from, Point to) {
    const float x = to.x - from.x, z = to.z - from.z;
    return {atan2_f32(to.y - from.y, sqrt_f32(x * x + z * z)), atan2_f32(x, z)};
}

Point way_along(Bearing bearing, float length) {
    const float flat = length * cos_f32(bearing.pitch);
    return {flat * sin_f32(bearing.heading), length * sin_f32(bearing.pitch), flat * cos_f32(bearing.heading)};
}

Point point_at_hand(const Character& character, double x, double y, Bone::Number hand) {
    copy(Ptr<Matrix>(current_matrix), pointer_to(character.bones[hand]));
    return matrix_point(float(x), float(y), 0.0f);
}

Ptr<Character> character_of(Ptr<ObjectSlot> owner) {
    return owner && owner->role & (player_role | enemy_role) ? owner->record.as<Character>() : null;
}

// With one player the blast carries the caller's code for the kind of weapon, otherwise the
// thrower's number, so the same value can mean either.
u8 blast_owner(const Character& thrower, u8 alone) {
    return player_mode_bits.has(one_player) ? alone : u8(thrower.number);
}

Ptr<ObjectSlot> missile_alloc(Ptr<ObjectSlot> owner, Missile::Kind kind, ObjectRole role, s16 draw_key,
                              Tracked tracked) {
    const Ptr<ObjectSlot> slot = object_alloc(s16(tracked), 4, draw_key);
    if (!slot) return null;
    slot->role = role;
    slot->enable_bits |= event_is_updated;
    slot->owner = owner;
    const Ptr<Missile> missile = slot->record.as<Missile>();
    // Clearing also sets the start values: state 0 is flying, and the frame count begins at 0. The
    // caller still has to set the callbacks and the position.
    fill_memory(missile.address, 0, sizeof(Missile));
    missile->role = kind;
    *missile->scale = {1, 1, 1};
    return slot;
}

// The position and angles must be set before, because the matrix built here from them comes before
// the footprint is placed.
void missile_shape(Ptr<Missile> missile, Point half_size) {
    *missile->size = half_size;
    footprint_shape(*missile->body);
    object_matrix_build(missile.as<ModelRecord>());
    footprint_place(*missile->body);
}

void missile_fly(const Missile& missile, Bearing bearing, float speed) {
    missile.pitch = bearing.pitch;
    missile.heading = bearing.heading;
    *missile.motion = way_along(bearing, speed);
}

void missile_move(const Missile& missile) { *missile.position = moved(*missile.position, *missile.motion); }

void missile_place_model(Ptr<Missile> missile) {
    // The sign is turned just for the matrix and then put back, as steering reads the pitch as
    // positive upwards.
    const float pitch = missile->pitch;
    missile->pitch = -pitch; // a model's turn about x is positive downwards
    object_matrix_build(missile.as<ModelRecord>());
    missile->pitch = pitch;
}

void missile_draw(Ptr<ObjectSlot> slot) { object_draw_model(slot->record.as<ModelRecord>()); }

void line_end_set(const Vertex& end, Point place) {
    end.position[0] = to_s16(place.x);
    end.position[1] = to_s16(place.y);
    end.position[2] = to_s16(place.z);
}

void play_at(Point place, u16 channel, u16 sound, s32 volume) {
    sound_play(channel, sound, volume, position_to_sound_pan(place.x, place.z), sound_get_acoustics_reverb());
}

void play_explosion(Point place) {
    constexpr u16 channel = 8, explosion = 88;
    play_at(place, channel, explosion, 127);
}

} // namespace game
