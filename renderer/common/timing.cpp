/*
 * Reads the platform's clock, sleeps up to a deadline and gathers elapsed times for a graph. The
 * sleep asks to be woken early by an estimate learned for each thread, then spins until the
 * deadline. The timer adds spans from start to end to a total, which pushHistory() writes into a
 * ring; measure() does that whole round in one call.
 */
#include "renderer/common/timing.hpp"

#include "platform/clock.hpp"

#include <cmath>
#include <numeric>

namespace Ulvo {

Timestamp now() { return Timestamp(platform::nanoseconds()); }

// The division drops the rest: 1,999 ns count as 1 microsecond, in the two functions below as
// well.
int64_t elapsedMicroseconds(Timestamp since) { return (now() - since) / 1000; }
double elapsedMilliseconds(Timestamp since) { return double(elapsedMicroseconds(since)) / 1e3; }
double elapsedSeconds(Timestamp since) { return double(elapsedMicroseconds(since)) / 1e6; }

namespace {

/// How late a thread's sleeps end, as a running mean and variance, in nanoseconds.
struct Lateness {
    double estimate = 100'000;
    double mean = 100'000;
    double squares = 0;
    int64_t count = 1;

    void add(double observed) {
        constexpr double busySystem = 2'000'000; // says nothing about the next sleep
        if (observed >= busySystem) return;
        ++count;
        const double before = observed - mean;
        mean += before / double(count);
        squares += before * (observed - mean);
        // Mean plus two standard deviations. A first observation of 50,000 makes the mean 75,000
        // and squares 1.25e9, so the estimate is about 145,700. The count starts at 1 and has
        // grown by now, so the divisor is at least 1.
        estimate = mean + 2 * std::sqrt(squares / double(count - 1));
    }
};

} // namespace

void preciseSleepUntil(Timestamp deadline) {
    thread_local Lateness lateness;
    // The estimate is read anew each round: after an early wake it sleeps again only if more than
    // the estimate is left.
    for (Timestamp wake; (wake = deadline - Timestamp(lateness.estimate)) > now();) {
        platform::sleep_until(uint64_t(wake));
        lateness.add(double(now() - wake));
    }
    while (now() < deadline) {
    }
}

void ProfilingTimer::start() { startTime = now(); }

double ProfilingTimer::end() {
    total += elapsedMilliseconds(startTime);
    startTime = 0;
    return total;
}

void ProfilingTimer::reset() { total = 0.0; }

void ProfilingTimer::pushHistory() {
    // Without this, a timer with no history would write out of bounds and divide by zero below.
    if (history.empty()) return;
    history[nextSample] = total;
    nextSample = (nextSample + 1) % uint32_t(history.size());
}

void ProfilingTimer::measure() {
    if (startTime == 0) {
        reset();
        start();
    }
    end();
    pushHistory();
    reset();
    start();
}

// Slots not yet written count as 0: one sample of 8 ms in a ring of four averages 2 ms.
double ProfilingTimer::historyAverage() const {
    return history.empty() ? 0.0 : std::accumulate(history.begin(), history.end(), 0.0) / double(history.size());
}

} // namespace Ulvo
