/// What the console's OS needs of the runtime that stands above it. The runtime hands it in before it starts anything.
#pragma once

#include "guest/types.hpp"

#include <atomic>

namespace moodycamel {
class LightweightSemaphore;
}

namespace vesperin {

struct Runtime {
    /// Runs a guest thread's code on the calling thread and returns when the code does.
    void (*run_thread_function)(u32 entry, u32 stack, u32 argument);
    const std::atomic<bool>* quit;
    bool (*is_game_started)();
    moodycamel::LightweightSemaphore* renderer_may_shut_down;
};

void set_runtime(const Runtime& runtime);
const Runtime& runtime();

/// True once the program is on its way out. The flag wakes nobody: whoever sets it then calls the functions that join
/// the OS's threads, and each of those wakes its own.
inline bool quitting() { return runtime().quit->load(std::memory_order_acquire); }

} // namespace vesperin
