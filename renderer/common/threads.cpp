#include "renderer/common/threads.hpp"

#include "platform/thread.hpp"

#include <chrono>
#include <iterator>
#include <thread>

namespace Ulvo {

void setCurrentThreadName(std::string_view name) { platform::set_thread_name(name); }

void setCurrentThreadPriority(uint32_t level) {
    constexpr int steps[] = {-15, -2, -1, 0, 1, 2};
    platform::raise_thread_priority(level < std::size(steps) ? steps[level] : 0);
}

void sleepMilliseconds(uint32_t milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); }

} // namespace Ulvo
