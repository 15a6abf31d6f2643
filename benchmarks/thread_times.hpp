/// Which of the program's threads the processor's time went to.
#pragma once

#include <filesystem>
#include <fstream>
#include <map>
#include <string>

#include <unistd.h>

/// Milliseconds of processor time so far. `group` gets a thread's name, and whether it is the first thread; it says
/// under which name the time counts, or nothing when it doesn't.
template <class F> std::map<std::string, double> thread_times(F group) {
    std::map<std::string, double> times;
    for (const auto& task : std::filesystem::directory_iterator("/proc/self/task")) {
        std::string name;
        std::getline(std::ifstream(task.path() / "comm"), name);
        double nanoseconds = 0;
        std::ifstream(task.path() / "schedstat") >> nanoseconds;
        const std::string counted = group(name, task.path().filename() == std::to_string(getpid()));
        if (!counted.empty()) times[counted] += nanoseconds / 1e6;
    }
    return times;
}
