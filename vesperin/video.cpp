/*
 * Keeps two copies of the video state under one mutex. The game's calls write to `next`;
 * update_vi() turns that into register values and makes it `current`, from which post_vi_message()
 * takes the queue, the message and the tick count. A change is therefore seen as a whole at a
 * tick, never halfway.
 */
#include "vesperin/video.hpp"

#include "vesperin/messages.hpp"
#include "vesperin/time.hpp"

#include <mutex>

namespace vesperin {

// Bits of the control register.
constexpr u32 gamma_dither = 1 << 2;
constexpr u32 gamma = 1 << 3;
constexpr u32 divot = 1 << 4;
constexpr u32 antialias_mode = 3 << 8;
constexpr u32 dither_filter = 1 << 16;

namespace {
struct ViState {
    const VideoMode* mode = nullptr; // the game may change its record at any time
    u32 framebuffer = 0;
    Ptr<GuestMessageQueue> queue;
    u32 message = 0;
    bool black = false;
    // Separate from the mode's own value, so that special features can alter it without writing to
    // the game's record.
    u32 control = 0;
    u32 retrace_count = 1;
};
} // namespace

static std::mutex mutex;
static ViState current, next;
static u32 retraces_left = 1;

const VideoMode placeholder_mode{{
    0x02000000, 0x0000311E, 0x00000140, 0x03E52239, 0x0000020D, 0x00000C15, 0x0C150C15, 0x006C02EC,
    0x00000200, 0,          0x00000280, 0x00000400, 0x002501FF, 0x000E0204, 0x00000002, // first field
    0x00000280, 0x00000400, 0x002501FF, 0x000E0204, 0x00000002,                         // second field
}};

void reset_vi() {
    const std::scoped_lock lock(mutex);
    current = next = {};
    retraces_left = 1;
}

void set_vi_mode(Ptr<VideoMode> mode) {
    const std::scoped_lock lock(mutex);
    next.mode = &*mode;
    // Replaces the whole register, so special features set before the mode are lost and must be
    // set after it.
    next.control = mode->control;
}

void set_next_framebuffer(u32 framebuffer) {
    const std::scoped_lock lock(mutex);
    next.framebuffer = framebuffer;
}

void set_vi_black(bool on) {
    const std::scoped_lock lock(mutex);
    next.black = on;
}

void set_vi_special_features(u32 features) {
    const std::scoped_lock lock(mutex);
    u32& control = next.control;
    // Bits that are absent leave their setting alone. When both bits of a pair are given, the
    // later line wins: 0x03 turns gamma off.
    if (features & 0x01) control |= gamma;
    if (features & 0x02) control &= ~gamma;
    if (features & 0x04) control |= gamma_dither;
    if (features & 0x08) control &= ~gamma_dither;
    if (features & 0x10) control |= divot;
    if (features & 0x20) control &= ~divot;
    if (features & 0x40) control = (control & ~antialias_mode) | dither_filter;
    // Undoes 0x40 by taking the antialias bits from the mode again: 0x311E became 0x1301E and is
    // now 0x311E once more.
    if (features & 0x80) {
        control &= ~dither_filter;
        if (next.mode) control = (control & ~antialias_mode) | (next.mode->control & antialias_mode);
    }
}

void set_vi_event(Ptr<GuestMessageQueue> queue, u32 message, u32 retrace_count) {
    const std::scoped_lock lock(mutex);
    next.queue = queue;
    next.message = message;
    next.retrace_count = retrace_count;
}

u32 get_current_framebuffer() {
    const std::scoped_lock lock(mutex);
    return current.framebuffer;
}

u32 get_next_framebuffer() {
    const std::scoped_lock lock(mutex);
    return next.framebuffer;
}

u64 next_vi_tick(u64 start, u64 now) {
    constexpr u64 second = 1'000'000'000, rate = 60;
    // `now` must not lie before `start`, or the difference wraps. From start 0, time 16,666,666
    // still gives tick 1, due at 16,666,667; asked at that moment, it gives tick 2, due at
    // 33,333,334.
    const u64 tick = (now - start) * rate / second + 1;
    return start + (tick * second + rate - 1) / rate; // rounded up: a moment earlier it would still be the tick before
}

u32 set_placeholder_vi_state(bool alternate) {
    const std::scoped_lock lock(mutex);
    next.mode = &placeholder_mode;
    next.control = placeholder_mode.control;
    // The two buffers lie 0x25800 bytes apart, which is 320 * 240 pixels of two bytes.
    return next.framebuffer = alternate ? 0x80725800 : 0x80700000;
}

void update_vi(ViRegisters& registers) {
    const std::scoped_lock lock(mutex);
    // `current` stays as it is too, so a queue set before any mode gets no messages yet.
    if (!next.mode) return;
    const VideoMode& mode = *next.mode;
    // The mode is read again at each call, so later changes to the game's record show, except in
    // control, which was copied when the mode was set.
    registers = {
        .control = next.control,
        .origin = virtual_to_physical(next.framebuffer) + mode.origin,
        .width = mode.width,
        .vertical_interrupt = mode.vertical_interrupt,
        .burst = mode.burst,
        .vertical_sync = mode.vertical_sync,
        .horizontal_sync = mode.horizontal_sync,
        .leap = mode.leap,
        .horizontal_start = next.black ? 0 : mode.horizontal_start.value(),
        .vertical_start = mode.vertical_start,
        .vertical_burst = mode.vertical_burst,
        .x_scale = mode.x_scale,
        .y_scale = mode.y_scale,
    };
    current = next;
}

void post_vi_message() {
    const std::scoped_lock lock(mutex);
    if (retraces_left > 1) {
        --retraces_left;
        return;
    }
    // With a count of 2, this call posts, the next only lowers the counter to 1, and the one after
    // posts again. A count of 0 acts like 1. A new count starts to matter only once the old one
    // has run out.
    retraces_left = current.retrace_count;
    if (current.queue) enqueue_external_message_src(current.queue, current.message, false, MessageSource::vi);
}

} // namespace vesperin
