/// Sounds that come from a place on the map. Who plays alone hears from which side; for several players all sounds come
/// from the middle.
#pragma once

#include "game/math/vector.hpp"
#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// What is heard. Cries are chosen by chance, and some figures have a low voice.
enum PlaceSound : u8 {
    cry = 0, // of who plays alone
    enemy_hit = 1,
    enemy_shot = 2,
    enemy_low_cry = 3,
    sound_by_number = 4, // the other parameter, as all from 9 on
    first_players_cry = 5,
    other_players_cry = 6,
    first_players_low_cry = 7, // and that of who plays alone
    other_players_low_cry = 8,
};
/// With enemies, a number other than 0 stands for a hit on the head.
void sound_kind_request(u8 kind, float x, float z, s32 number);
GUEST_ROUTINE(0x8002BE5C, sound_kind_request);

/// The sound of a shot that hits something of this material.
void impact_sound_request(u8 material, Ptr<Vector> place);
GUEST_ROUTINE(0x8002BDF4, impact_sound_request);

/// From which side a sound at this place is heard, for `sound_play`: 0 is left, 64 the middle.
u8 position_to_sound_pan(float x, float z);
GUEST_ROUTINE(0x8002C060, position_to_sound_pan);
/// A factor for its volume: the nearer, the larger, and 2 at most.
float listener_closeness(float x, float z);
GUEST_ROUTINE(0x8002C230, listener_closeness);

/// Where a sound comes from, by the way to the listener and his heading.
union SoundSides {
    u8 bytes[80];
    // Differences beyond half a turn are wrapped.
    Field<0x00, double> highest;
    Field<0x08, double> taken_off;
    Field<0x10, double> lowest;
    Field<0x18, double> added;
    // On the right: right - span * |difference - middle| / middle.
    Field<0x20, double> right_middle;
    Field<0x28, double> right_span;
    Field<0x30, double> right;
    // On the left: span * |difference + middle| / middle.
    Field<0x40, double> left_middle;
    Field<0x48, double> left_span;
};
static_assert(fits(&SoundSides::highest, &SoundSides::taken_off, &SoundSides::lowest, &SoundSides::added,
                   &SoundSides::right_middle, &SoundSides::right_span, &SoundSides::right, &SoundSides::left_middle,
                   &SoundSides::left_span));
inline constexpr Global<0x80115A70, SoundSides> sound_sides;
inline constexpr Global<0x80115AC8, double> nearby; // closeness is this, divided by the distance
inline constexpr Global<0x80115AD0, double> highest_closeness;

} // namespace game
