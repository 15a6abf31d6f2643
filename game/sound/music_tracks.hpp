/// The music in the background: which track the game wants.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

inline constexpr u8 no_track = 255;
inline constexpr Global<0x8016A4C0, u8> current_track;
inline constexpr Global<0x8010DD78, u8> pending_track; // to start when the one before has ended

/// Fades the music out.
void sound_request_20();
GUEST_ROUTINE(0x80094198, sound_request_20);

} // namespace game
