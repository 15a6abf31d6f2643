/// What every thread of the renderer says about itself when it starts.
#pragma once

#include <cstdint>
#include <string_view>

namespace Ulvo {

/// Names the calling thread for debuggers and process lists.
void setCurrentThreadName(std::string_view name);

/// 0 idle, 1 lowest, 2 below normal, 3 normal, 4 above normal, 5 highest; anything else is normal. Above normal needs
/// rights that the host may not give.
void setCurrentThreadPriority(uint32_t level);

void sleepMilliseconds(uint32_t milliseconds);

} // namespace Ulvo
