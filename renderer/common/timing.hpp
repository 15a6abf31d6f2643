/// The renderer's clock, the timer behind its graphs, and the sleep that paces frames.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace Ulvo {

/// Nanoseconds of a clock that never jumps.
using Timestamp = int64_t;

Timestamp now();

int64_t elapsedMicroseconds(Timestamp since);
double elapsedMilliseconds(Timestamp since);
double elapsedSeconds(Timestamp since);

/// Returns when the clock has reached the deadline, microseconds late at most: it learns how late this thread's sleeps
/// end, sleeps that much less, and watches the clock for the rest.
void preciseSleepUntil(Timestamp deadline);

/// Adds up the time between start and end, and keeps the last totals for a graph. Measured by one thread; others may
/// look at it for display.
class ProfilingTimer {
public:
    explicit ProfilingTimer(std::size_t historySize = 0) : history(historySize) {}

    void start();
    double end(); // the total so far, in milliseconds
    void reset();
    void pushHistory();

    /// Records the time since the last call.
    void measure();

    uint32_t historyIndex() const { return nextSample; } // the oldest sample
    std::size_t historySize() const { return history.size(); }
    const std::atomic<double>* historyData() const { return history.data(); }
    double historyAverage() const;

private:
    std::vector<std::atomic<double>> history; // milliseconds, a ring
    std::atomic<uint32_t> nextSample = 0;
    double total = 0.0;
    Timestamp startTime = 0; // 0: not running
};

} // namespace Ulvo
