/*
 * Reads the monotonic clock and sleeps to absolute times on it, so both share one time scale.
 */
#include "platform/clock.hpp"

#include <cerrno>
#include <ctime>
#include <sys/prctl.h>

namespace platform {

constexpr std::uint64_t second = 1'000'000'000;

std::uint64_t nanoseconds() {
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return static_cast<std::uint64_t>(now.tv_sec) * second + static_cast<std::uint64_t>(now.tv_nsec);
}

void use_exact_timers() { prctl(PR_SET_TIMERSLACK, 1UL); }

void sleep_until(std::uint64_t nanoseconds) {
    // Timer slack belongs to a thread, so each thread sets it once, at its first sleep.
    [[maybe_unused]] thread_local const bool exact = (use_exact_timers(), true);

    const timespec end{static_cast<time_t>(nanoseconds / second), static_cast<long>(nanoseconds % second)};
    // The end is absolute, so starting again after a signal doesn't lengthen the sleep.
    while (clock_nanosleep(CLOCK_MONOTONIC, TIMER_ABSTIME, &end, nullptr) == EINTR) {
    }
}

} // namespace platform
