#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>

namespace Ulvo {

/// Where a processor does the GPU's work, frames are drawn after a picture has gone to the window: side by side the two
/// take longer, and pictures come unevenly.
class WindowTurn {
public:
    void begin() {
        const std::lock_guard lock(mutex);
        latestEnd = Clock::now() + patience;
    }
    void end() {
        {
            const std::lock_guard lock(mutex);
            latestEnd = {};
        }
        ended.notify_all();
    }

    /// Returns when no picture is on its way to the window, or when that has long been up to the display alone.
    void waitForEnd() {
        std::unique_lock lock(mutex);
        while (Clock::now() < latestEnd) ended.wait_until(lock, latestEnd);
    }

private:
    using Clock = std::chrono::steady_clock;
    static constexpr std::chrono::milliseconds patience{15};

    std::mutex mutex;
    std::condition_variable ended;
    Clock::time_point latestEnd; // of the turn under way
};

} // namespace Ulvo
