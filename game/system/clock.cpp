#include "game/system/clock.hpp"

namespace game {

void frames_to_clock(u32 frames, Ptr<u32> hours, Ptr<u32> minutes, Ptr<u32> seconds) {
    const u32 all_seconds = frames / 30;
    *hours = all_seconds / 3600 % 100;
    *minutes = all_seconds / 60 % 60;
    *seconds = all_seconds % 60;
}

extern const std::span<const RoutineEntry> clock_routines{routines<frames_to_clock>};

} // namespace game
