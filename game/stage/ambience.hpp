/// What is heard in the background of a place, while somebody plays alone: a sound that goes on, or one that comes back
/// now and then.
#pragma once

#include "game/objects/object_pool.hpp"

namespace game {

/// Some places have none; then there is no object, and the result is false.
bool spawn_ambience_object();
GUEST_ROUTINE(0x800CD370, spawn_ambience_object);
void ambience_update(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x800CD564, ambience_update);

/// Starts a sound that goes on again after a pause, in which all sounds end. Null: there is none.
inline constexpr Global<0x8017934C, Callback<void()>> sound_restart_hook;
void ambience_restart();
GUEST_ROUTINE(0x800CDD6C, ambience_restart);

enum BackgroundSound : u8 {
    wind_sound = 100,
    hum_sound = 101,
    drips_sound = 111,
    owl_sound = 112,
    water_sound = 113,
    bubbles_sound = 172,
};
union Ambience {
    u8 bytes[6];
    Field<0, u8> added_wait; // of the sounds that come back, in frames
    Field<1, u8> goes_on;
    Field<2, u8> plays; // the sound that goes on
    Field<3, u8> sound;
    Field<4, u16> counter;
};
static_assert(fits(&Ambience::added_wait, &Ambience::goes_on, &Ambience::plays, &Ambience::sound, &Ambience::counter));
inline constexpr Global<0x8011F9D0, Ambience> ambience;
inline constexpr Global<0x8011B6C8, double> quieter; // every other sound that comes back

} // namespace game
