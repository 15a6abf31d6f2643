/// The console's packed colours and depths as floats, and back.
#pragma once

#include "renderer/common/math.hpp"

#include <cstdint>

namespace Ulvo {

/// Red in the top byte. A value halfway between two bytes becomes the lower one.
uint32_t packColorRGBA8(float4 color);
float4 unpackColorRGBA8(uint32_t color);

/// Red in the top five bits, alpha in the lowest.
float4 unpackColorRGBA5551(uint32_t color);

/// 0 to 1. The value holds an exponent of 3 bits, a mantissa of 11, and 2 bits of the depth's slope, which don't count.
float decodeDepth16(uint16_t value);

} // namespace Ulvo
