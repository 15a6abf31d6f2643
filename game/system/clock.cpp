/*
 * Turns counts of frames into play time with whole-number divisions, which drop any remainder.
 */
#include "game/system/clock.hpp"

#include "game/game_state.hpp"

namespace game {

void frames_to_clock(u32 frames, Ptr<u32> hours, Ptr<u32> minutes, Ptr<u32> seconds) {
    // 111600 frames are 3720 seconds: 1 hour, 2 minutes, 0 seconds.
    const u32 all_seconds = frames / 30;
    *hours = all_seconds / 3600 % 100;
    *minutes = all_seconds / 60 % 60;
    *seconds = all_seconds % 60;
}

u8 play_time_level() {
    constexpr u32 frames_per_minute = 30 * 60, last_minute = 120;
    const u32 minutes = frame_counter / frames_per_minute;
    // Limited before it is scaled, so that it fits a byte: 30 minutes give 63, 120 or more give
    // 255.
    return u8((minutes < last_minute ? minutes : last_minute) * 255 / last_minute);
}

extern const std::span<const RoutineEntry> clock_routines{routines<frames_to_clock, play_time_level>};

} // namespace game
