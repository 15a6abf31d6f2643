/// Play time.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// From frames at 30 a second. The hours start anew after 99.
void frames_to_clock(u32 frames, Ptr<u32> hours, Ptr<u32> minutes, Ptr<u32> seconds);
GUEST_ROUTINE(0x8008EAA0, frames_to_clock);

} // namespace game
