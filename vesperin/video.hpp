/// The console's video interface: which frame buffer is shown, how, and who hears of it.
///
/// The game's calls change what holds from the next tick on. At the tick the VI thread turns that into register values.
#pragma once

#include "guest/memory.hpp"

#include <array>

namespace vesperin {

union GuestMessageQueue;

union VideoMode {
    std::array<u32, 20> words;
    guest::Field<0x04, u32> control;
    guest::Field<0x08, u32> width;
    guest::Field<0x0C, u32> burst;
    guest::Field<0x10, u32> vertical_sync;
    guest::Field<0x14, u32> horizontal_sync;
    guest::Field<0x18, u32> leap;
    guest::Field<0x1C, u32> horizontal_start;
    guest::Field<0x20, u32> x_scale;
    // The second field's values follow these; the picture isn't interlaced.
    guest::Field<0x28, u32> origin;
    guest::Field<0x2C, u32> y_scale;
    guest::Field<0x30, u32> vertical_start;
    guest::Field<0x34, u32> vertical_burst;
    guest::Field<0x38, u32> vertical_interrupt;
};
static_assert(sizeof(VideoMode) == 0x50 &&
              guest::fits(&VideoMode::control, &VideoMode::width, &VideoMode::burst, &VideoMode::vertical_sync,
                          &VideoMode::horizontal_sync, &VideoMode::leap, &VideoMode::horizontal_start,
                          &VideoMode::x_scale, &VideoMode::origin, &VideoMode::y_scale, &VideoMode::vertical_start,
                          &VideoMode::vertical_burst, &VideoMode::vertical_interrupt));

/// What the console's boot code finds out about the television.
enum TelevisionType : u32 { pal, ntsc, mpal };
inline constexpr guest::Global<0x80000300, u32> television_type;

extern const VideoMode placeholder_mode; // a low-resolution picture of 320 by 240

/// In the console's own order.
struct ViRegisters {
    u32 control = 0;
    u32 origin = 0;
    u32 width = 0;
    u32 vertical_interrupt = 0;
    u32 current_line = 0;
    u32 burst = 0;
    u32 vertical_sync = 0;
    u32 horizontal_sync = 0;
    u32 leap = 0;
    u32 horizontal_start = 0;
    u32 vertical_start = 0;
    u32 vertical_burst = 0;
    u32 x_scale = 0;
    u32 y_scale = 0;

    bool operator==(const ViRegisters&) const = default;
};
static_assert(sizeof(ViRegisters) == 14 * 4);

/// As when the console is switched on: with its memory the last game's mode and queue have gone.
void reset_vi();

void set_vi_mode(guest::Ptr<VideoMode> mode);
void set_next_framebuffer(u32 framebuffer);
void set_vi_black(bool on);
void set_vi_special_features(u32 features);
void set_vi_event(guest::Ptr<GuestMessageQueue> queue, u32 message, u32 retrace_count);
u32 get_current_framebuffer();
u32 get_next_framebuffer();

// --- for the VI thread -----------------------------------------------------------------------------------------------

/// When the next tick is due, 60 a second from `start` on. Ticks that were missed are gone.
u64 next_vi_tick(u64 start, u64 now);

/// The picture while no game runs. Returns its frame buffer.
u32 set_placeholder_vi_state(bool alternate);

/// Makes the next state the current one. The registers keep their values until a mode has been set.
void update_vi(ViRegisters& registers);

/// Posts the game's message, every so many ticks.
void post_vi_message();

} // namespace vesperin
