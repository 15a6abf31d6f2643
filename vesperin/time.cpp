/*
 * Derives the console's tick count from the host's clock and fires the game's timers from one host
 * thread. set_timer() and stop_timer() edit a list under a mutex; the thread sleeps until the
 * earliest entry is due and then posts its message to the guest queue. Expiries are in count
 * ticks, so set_time() doesn't move them.
 */
#include "vesperin/time.hpp"

#include "platform/clock.hpp"
#include "platform/thread.hpp"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

namespace vesperin {

static const u64 start_time = platform::nanoseconds();
static u64 time_offset = 0;

u64 get_start_time() { return start_time; }
// Three ticks take 64 nanoseconds.
u64 get_count_ticks() { return (platform::nanoseconds() - start_time) * 3 / 64; }
u64 get_time() { return get_count_ticks() - time_offset; }
// The offset may wrap below zero, which unsigned arithmetic undoes: setting 1000 at count 400
// stores -600, and get_time() then gives 400 + 600.
void set_time(u64 ticks) { time_offset = get_count_ticks() - ticks; }

// --- timers ----------------------------------------------------------------------------------------------------------

namespace {

/// A copy of the guest's record, since host threads don't touch guest memory.
struct Timer {
    u64 expiry;
    Ptr<TimerRecord> record;
    u64 interval;
    Ptr<GuestMessageQueue> queue;
    u32 message;
};

struct Timers {
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<Timer> running;
};
Timers& timers = *new Timers; // never destroyed: the timer thread runs until the process has ended

std::chrono::steady_clock::time_point host_time(u64 ticks) {
    return std::chrono::steady_clock::time_point(std::chrono::nanoseconds(start_time + ticks * 64 / 3));
}

void run_timers() {
    platform::set_thread_name("Timer Thread");
    platform::use_exact_timers();
    set_native_thread_priority(3);
    std::unique_lock lock(timers.mutex);
    for (;;) {
        // Searched afresh after each wait, since the list may have changed while the lock was
        // released. Equal expiries go by record address.
        const auto next = std::ranges::min_element(
            timers.running, {}, [](const Timer& timer) { return std::pair(timer.expiry, timer.record); });
        if (next == timers.running.end()) {
            timers.changed.wait(lock);
        } else if (const auto expiry = host_time(next->expiry); expiry > std::chrono::steady_clock::now()) {
            timers.changed.wait_until(lock, expiry);
        } else {
            // Sent with the lock held, so stop_timer() can't return between the choice of a timer
            // and its message.
            enqueue_external_message_src(next->queue, next->message, false, MessageSource::timer);
            // Counts from now, not from the missed expiry, so a late wake causes no burst: due at
            // 1000 with interval 500 but handled at 1020, it fires next at 1520.
            if (next->interval) next->expiry = get_count_ticks() + next->interval;
            else timers.running.erase(next);
        }
    }
}

void remove(Ptr<TimerRecord> timer) {
    std::erase_if(timers.running, [&](const Timer& running) { return running.record == timer; });
}

} // namespace

s32 set_timer(Ptr<TimerRecord> timer, u64 countdown, u64 interval, Ptr<GuestMessageQueue> queue, u32 message) {
    timer->expiry = get_count_ticks() + (countdown ? countdown : interval);
    timer->interval = interval;
    timer->queue = queue;
    timer->message = message;
    {
        const std::lock_guard lock(timers.mutex);
        remove(timer);
        timers.running.push_back({timer->expiry, timer, interval, queue, message});
    }
    // The new timer may be due before the one the thread sleeps for. Stopping needs no such call:
    // the thread wakes, finds nothing due and waits again.
    timers.changed.notify_one();
    return 0;
}

s32 stop_timer(Ptr<TimerRecord> timer) {
    const std::lock_guard lock(timers.mutex);
    remove(timer);
    return 0;
}

void start_timer_thread() { std::thread(run_timers).detach(); }

} // namespace vesperin
