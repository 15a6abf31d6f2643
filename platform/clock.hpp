/// The time by which the program runs, and exact sleep.
#pragma once

#include <cstdint>

namespace platform {

/// Time since some fixed point in the past; never jumps.
std::uint64_t nanoseconds();

/// Sleeps until nanoseconds() reaches the given time; returns at once when it has passed.
void sleep_until(std::uint64_t nanoseconds);

/// Lets the calling thread's other timed waits end on time, too. The kernel wakes threads up to 50 microseconds late,
/// to save power.
void use_exact_timers();

} // namespace platform
