/// Messages about what the game gives us. Faulty data comes again with every frame.
#pragma once

#include <cstdio>
#include <mutex>
#include <set>
#include <string>

namespace platform {

/// Prints a line on standard error, unless one with this message was printed before. The place may be another each time.
inline void report_once(const std::string& message, const std::string& place = "") {
    static std::mutex mutex;
    static std::set<std::string> reported;
    const std::lock_guard lock(mutex);
    if (reported.insert(message).second) std::fprintf(stderr, "%s%s\n", message.c_str(), place.c_str());
}

} // namespace platform
