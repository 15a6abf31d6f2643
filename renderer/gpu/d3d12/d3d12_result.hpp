#pragma once

#include "renderer/gpu/d3d12/d3d12_headers.hpp"

#include <cstdio>

namespace Ulvo {

/// Tells of a refused call on standard error.
inline bool succeeded(HRESULT result, const char* call) {
    if (FAILED(result)) std::fprintf(stderr, "%s failed with error code 0x%X.\n", call, unsigned(result));
    return SUCCEEDED(result);
}

} // namespace Ulvo
