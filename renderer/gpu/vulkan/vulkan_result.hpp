#pragma once

#include <volk.h>

#include <cstdio>

namespace Ulvo {

/// Tells of a refused call on standard error.
inline bool succeeded(VkResult result, const char* call) {
    if (result != VK_SUCCESS) std::fprintf(stderr, "%s failed with error code 0x%X.\n", call, unsigned(result));
    return result == VK_SUCCESS;
}

} // namespace Ulvo
