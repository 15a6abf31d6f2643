/// The console's clock and its timers.
#pragma once

#include "vesperin/messages.hpp"

namespace vesperin {

/// When the console was switched on, in platform::nanoseconds().
u64 get_start_time();

u64 get_count_ticks(); // 46,875 a millisecond, from the start on
u64 get_time();
void set_time(u64 ticks);

union TimerRecord {
    u8 bytes[0x20];
    guest::Field<0x08, u64> interval; // 0 for a timer that fires once
    guest::Field<0x10, u64> expiry;
    guest::Field<0x18, Ptr<GuestMessageQueue>> queue;
    guest::Field<0x1C, u32> message;
};
static_assert(guest::fits(&TimerRecord::interval, &TimerRecord::expiry, &TimerRecord::queue, &TimerRecord::message));

/// Sends the message after the countdown and then at every interval, in ticks; without a countdown, after one interval.
/// A timer that is already running starts anew.
s32 set_timer(Ptr<TimerRecord> timer, u64 countdown, u64 interval, Ptr<GuestMessageQueue> queue, u32 message);
/// Nothing is sent for the timer once this has returned.
s32 stop_timer(Ptr<TimerRecord> timer);

void start_timer_thread();

/// The address as the console's devices see it.
constexpr u32 virtual_to_physical(u32 address) {
    return address >= 0x80000000 && address < 0xC0000000 ? address & 0x1FFFFFFF : address;
}

} // namespace vesperin
