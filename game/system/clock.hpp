/// Play time.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// From frames at 30 a second. The hours start anew after 99.
void frames_to_clock(u32 frames, Ptr<u32> hours, Ptr<u32> minutes, Ptr<u32> seconds);
GUEST_ROUTINE(0x8008EAA0, frames_to_clock);

/// How far the frame counter has come on its way to two hours: 0 to 255.
u8 play_time_level();
GUEST_ROUTINE(0x8008EA1C, play_time_level);

} // namespace game
