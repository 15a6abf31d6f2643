/// Noises that enemies can hear. Whoever plays such a sound leaves a noise at its place; it is there for two frames.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/world/body.hpp"

namespace game {

union Character;

/// How far each is heard stands in noises.cpp.
enum NoiseKind : u8 { no_noise = 0, players_noise = 1, loud_noise = 2, soft_noise = 3, blast_noise = 4 };

union Noise {
    u8 bytes[16];
    Inner<0x0, Vector> position;
    Field<0xC, u8> kind;
    Field<0xD, s8> frames_left;
    Field<0xE, s16> area;
};
static_assert(fits(&Noise::position, &Noise::kind, &Noise::frames_left, &Noise::area));
inline constexpr GlobalArray<0x80185F50, Noise, 5> noises;

/// Makes the object that lets noises fade, and silences all there are.
bool spawn_noise_event_keeper();
GUEST_ROUTINE(0x800C7630, spawn_noise_event_keeper);
void noise_events_update(Ptr<ObjectSlot> keeper);
GUEST_ROUTINE(0x800C76AC, noise_events_update);

/// Is lost among five others, and in matches between players, where nobody listens.
void noise_event_add(float x, float y, float z, u8 kind, s16 area);
GUEST_ROUTINE(0x800C7718, noise_event_add);

/// The kind of the first noise that a character hears, and its record. It must be near enough, and in his area or in
/// the one that is seen beside the player's.
u8 noise_event_find_heard(Ptr<Character> listener, Ptr<Ptr<Noise>> heard);
GUEST_ROUTINE(0x800C77D0, noise_event_find_heard);

} // namespace game
