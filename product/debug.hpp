/// Crash reports and running statistics on standard output, switched on by the environment variable KESTRUN_DEBUG.
#pragma once

#include "guest/types.hpp"
#include "vesperin/threads.hpp"

#include <atomic>

namespace kestrun {

/// Counted always, printed and all but the threads reset once a second.
struct Counters {
    std::atomic<u32> display_lists, screen_updates, audio_tasks, threads;
};
inline constinit Counters counters{};

void install_debug_handlers();

/// Each guest thread calls this as it starts: its state is printed from then on, and a crash, even of a full stack.
void debug_note_game_thread(guest::Ptr<vesperin::OSThread> thread);

} // namespace kestrun
