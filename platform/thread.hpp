/// What the host lets the calling thread say about itself.
#pragma once

#include <string>
#include <string_view>

namespace platform {

/// Names the calling thread for debuggers and process lists. The kernel keeps 15 bytes; no character is cut in two.
void set_thread_name(std::string_view name);

std::string thread_name();

/// Gives the calling thread precedence over the usual threads, a little more with each step. Without effect where the
/// host doesn't let us.
void raise_thread_priority(int steps);

/// Lets the calling thread run as soon as it wakes up, however busy the processor is: for threads that only ever run
/// for a moment. Without effect where the host doesn't let us.
void make_thread_realtime();

/// The core that the calling thread runs on, and a wish to run on that one from now on. Threads that take turns wake
/// each other several times faster on one core than across cores.
int current_core();
void stay_on_core(int core);

/// Takes back what a thread inherits of all this from the one that started it.
void use_usual_scheduling();

} // namespace platform
