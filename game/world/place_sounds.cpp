/*
 * Turns something that happens at a place into a call of `sound_play`, with a channel, a sound and
 * a side. Impacts are first turned into a sound number and then take the same way as cries. Side
 * and closeness are measured from where the first camera is at the moment of asking; without a
 * listener they are the middle and 1.
 */
#include "game/world/place_sounds.hpp"

#include "game/camera/camera.hpp"
#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/math/random.hpp"
#include "game/sound/requests.hpp"

#include <cmath>

namespace game {
namespace {

u16 high_cry() { return u16(125 + random_u32() % 6); }
u16 low_cry() { return random_u32() % 10 < 5 ? 137 : 138; }
// Only the low 16 bits of `on_head` count. Other hits give 141 up to 140 + `cries`, which is 141
// to 157 for 17; chance can pick 144 there too.
u16 enemy_cry(s32 on_head, u32 cries) { return u16(on_head) != 0 ? 144 : u16(141 + random_u32() % cries); }

/// The one who hears is the first camera. There is none for several players, and before a stage has one.
Ptr<Camera> listener() { return player_mode_bits.has(one_player) ? cameras[0].value() : Ptr<Camera>(); }

} // namespace

void sound_kind_request(u8 kind, float x, float z, s32 number) {
    enum Channel : u16 { first_player = 2, others = 3, things = 4 };
    struct {
        Channel channel;
        u16 sound;
    } heard;
    switch (kind) {
    case cry:
    case first_players_cry: heard = {first_player, high_cry()}; break;
    case enemy_hit: heard = {others, enemy_cry(number, 17)}; break;
    case enemy_shot: heard = {others, enemy_cry(number, 15)}; break;
    case enemy_low_cry:
    case other_players_low_cry: heard = {others, low_cry()}; break;
    case other_players_cry: heard = {others, high_cry()}; break;
    case first_players_low_cry: heard = {first_player, low_cry()}; break;
    // Here `number` is the sound itself, cut to 16 bits. Of the kinds above, only the two enemy
    // hits look at it, and the rest ignore it.
    default: heard = {things, u16(number)};
    }
    sound_play(heard.channel, heard.sound, heard.channel == things ? 64 : 127, position_to_sound_pan(x, z),
               sound_get_acoustics_reverb());
}

void impact_sound_request(u8 material, Ptr<Vector> place) {
    enum Impact : u16 { on_stone = 65, on_earth = 66, on_wood = 67, on_iron = 69 };
    constexpr Impact impacts[]{on_wood, on_earth, on_stone, on_stone, on_iron, on_stone, on_stone};
    // The table covers materials 0 to 6; from 7 on they sound like earth.
    const Impact impact = material < std::size(impacts) ? impacts[material] : on_earth;
    sound_kind_request(sound_by_number, place->x, place->z, impact);
}

u8 position_to_sound_pan(float x, float z) {
    constexpr u8 middle = 64;
    const Ptr<Camera> camera = listener();
    if (!camera) return middle;

    const SoundSides& sides = *sound_sides;
    const float heading = camera->yaw;
    const float bearing = atan2_f32(camera->position->x - x, camera->position->z - z);
    float difference = bearing - heading;
    if (difference > sides.highest) difference = float(bearing - (sides.taken_off + heading));
    else if (difference < sides.lowest) difference = float(sides.added + bearing - heading);

    // On the right, a difference of `right_middle` gives `right` itself, and 0 gives `right -
    // right_span`. On the left, `-left_middle` gives 0, and differences close to 0 come near
    // `left_span`. For a sound to pass the middle without a jump, `right - right_span` and
    // `left_span` have to agree.
    const double pan = difference >= 0 ? sides.right - sides.right_span * std::abs(difference - sides.right_middle) /
                                                           sides.right_middle
                                       : sides.left_span * std::abs(difference + sides.left_middle) / sides.left_middle;
    return u8(to_u32(pan));
}

float listener_closeness(float x, float z) {
    const Ptr<Camera> camera = listener();
    if (!camera) return 1;
    const double closeness = nearby / plan_distance(*camera->position, {x, 0, z});
    // `highest_closeness` only decides when the limit applies; the result is then 2, so changing
    // one without the other makes the factor jump. There is no lower limit, and far sounds come
    // close to 0.
    return closeness > highest_closeness ? 2.0f : float(closeness);
}

extern const std::span<const RoutineEntry> place_sound_routines{
    routines<sound_kind_request, impact_sound_request, position_to_sound_pan, listener_closeness>};

} // namespace game
