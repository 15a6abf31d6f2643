/// Messages about what the game sends us. A faulty display list comes again with every frame.
#pragma once

#include <cstdio>
#include <mutex>
#include <set>
#include <string>

namespace Ulvo {

/// Prints a line on standard error, unless it was printed before.
inline void reportOnce(const std::string& message) {
    static std::mutex mutex;
    static std::set<std::string> reported;
    const std::lock_guard lock(mutex);
    if (reported.insert(message).second) std::fprintf(stderr, "%s\n", message.c_str());
}

} // namespace Ulvo
