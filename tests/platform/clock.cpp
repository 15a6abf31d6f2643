/*
 * Checks that platform::sleep_until() does not wake before the given time, stays close to it, and
 * sleeps on when signals interrupt it.
 */
#include "platform/clock.hpp"

#include <algorithm>
#include <csignal>
#include <sys/time.h>

constexpr std::uint64_t millisecond = 1'000'000;

TEST(Clock, SleepsUntilTheTimeAndHardlyLonger) {
    // Starts at the largest value, so the first round replaces it.
    std::uint64_t least_delay = ~0ull;
    for (int i = 0; i < 20; ++i) {
        const std::uint64_t end = platform::nanoseconds() + 2 * millisecond;
        platform::sleep_until(end);
        const std::uint64_t woken = platform::nanoseconds();
        ASSERT_GE(woken, end);
        least_delay = std::min(least_delay, woken - end);
    }
    EXPECT_LT(least_delay, millisecond / 2); // the others may be the fault of a busy machine
}

TEST(Clock, SignalsDoNotCutASleepShort) {
    static volatile std::sig_atomic_t signals;
    signals = 0;
    std::signal(SIGALRM, [](int) { signals = signals + 1; });
    // The numbers are microseconds: a signal after 2 ms and then every 2 ms, so about fifteen fall
    // into the 30 ms sleep. All zeros stop the timer.
    const itimerval often{{0, 2000}, {0, 2000}}, never{};
    const std::uint64_t end = platform::nanoseconds() + 30 * millisecond;
    setitimer(ITIMER_REAL, &often, nullptr);
    platform::sleep_until(end);
    const std::uint64_t woken = platform::nanoseconds();
    setitimer(ITIMER_REAL, &never, nullptr);
    EXPECT_GE(woken, end);
    EXPECT_GT(signals, 0);
}
