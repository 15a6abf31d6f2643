#pragma once

#include "platform/report_once.hpp"

#include <volk.h>

namespace Ulvo {

/// Tells of a refused call on standard error. What fails in one frame may do so in all that follow.
inline bool succeeded(VkResult result, const char* call) {
    if (result == VK_SUCCESS) return true;
    char message[128];
    std::snprintf(message, sizeof message, "%s failed with error code 0x%X.", call, unsigned(result));
    platform::report_once(message);
    return false;
}

} // namespace Ulvo
