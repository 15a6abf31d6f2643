/*
 * Names, prioritises and pauses the calling thread, and runs callers' long work on a helper
 * thread. run() hands over a pointer under the mutex and waits until loop() has done the work and
 * cleared the pointer. Both directions share one condition variable.
 */
#include "renderer/common/threads.hpp"

#include "platform/thread.hpp"

#include <chrono>
#include <iterator>

namespace Ulvo {

void setCurrentThreadName(std::string_view name) { platform::set_thread_name(name); }

void setCurrentThreadPriority(uint32_t level) {
    // Level 0 gives -15 and level 5 gives 2; level 6 has no entry and gives 0, as level 3 does.
    constexpr int steps[] = {-15, -2, -1, 0, 1, 2};
    platform::raise_thread_priority(level < std::size(steps) ? steps[level] : 0);
}

void sleepMilliseconds(uint32_t milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); }

PatientThread::PatientThread(std::string_view name)
    : thread([this, name = std::string(name)] {
          setCurrentThreadName(name);
          setCurrentThreadPriority(0);
          loop();
      }) {}

PatientThread::~PatientThread() {
    {
        const std::lock_guard lock(mutex);
        // Changed under the mutex, so that loop() can't test the flag and then miss the
        // notification before it waits.
        isRunning = false;
    }
    workChanged.notify_all();
    thread.join();
}

void PatientThread::run(const std::function<void()>& newWork) {
    std::unique_lock lock(mutex);
    // Only the address is kept: newWork outlives its use because this call doesn't return before
    // loop() has cleared the pointer.
    work = &newWork;
    workChanged.notify_all();
    workChanged.wait(lock, [this] { return !work; });
}

void PatientThread::loop() {
    // The mutex stays locked while the work runs, so the work must not call run() on the same
    // object.
    std::unique_lock lock(mutex);
    while (true) {
        workChanged.wait(lock, [this] { return work || !isRunning; });
        if (!isRunning) return;
        (*work)();
        work = nullptr;
        workChanged.notify_all();
    }
}

} // namespace Ulvo
