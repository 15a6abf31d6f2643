#include "platform/thread.hpp"

#include <pthread.h>
#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>

namespace platform {

constexpr std::size_t longest_name = 15;

void set_thread_name(std::string_view name) {
    std::size_t length = name.size();
    if (length > longest_name) {
        const auto continues_character = [&](std::size_t at) { return (name[at] & 0xC0) == 0x80; };
        length = longest_name;
        while (length > 0 && continues_character(length)) --length;
    }
    pthread_setname_np(pthread_self(), std::string(name.substr(0, length)).c_str());
}

std::string thread_name() {
    char name[longest_name + 1] = {};
    pthread_getname_np(pthread_self(), name, sizeof name);
    return name;
}

// On Linux a thread has a nice value of its own, and id 0 is the calling thread.
void raise_thread_priority(int steps) { setpriority(PRIO_PROCESS, 0, -steps); }

void make_thread_realtime() {
    const sched_param lowest{.sched_priority = sched_get_priority_min(SCHED_RR)};
    sched_setscheduler(0, SCHED_RR | SCHED_RESET_ON_FORK, &lowest);
}

int current_core() { return sched_getcpu(); }

void stay_on_core(int core) {
    cpu_set_t cores;
    CPU_ZERO(&cores);
    CPU_SET(core, &cores);
    sched_setaffinity(0, sizeof cores, &cores);
}

void use_usual_scheduling() {
    raise_thread_priority(0);
    cpu_set_t cores; // the first thread's, which may be fewer than there are
    if (sched_getaffinity(getpid(), sizeof cores, &cores) == 0) sched_setaffinity(0, sizeof cores, &cores);
}

} // namespace platform
