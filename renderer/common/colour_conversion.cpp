/*
 * Converts by plain arithmetic without shared state, scaling channels by 255 and depths by 262143.
 */
#include "renderer/common/colour_conversion.hpp"

#include <algorithm>

namespace Ulvo {

static uint32_t byteOf(float channel) {
    const float v = std::max(std::min(255.0f, channel * 255.0f), 0.0f); // NaN becomes 255
    const uint32_t whole = uint32_t(v);
    // Adds 1 only for a fraction above one half: 0.5 gives just under 1 and is cut to 0, 0.75
    // gives 1.
    return whole + uint32_t((v - float(whole)) * 1.9999999f);
}

uint32_t packColorRGBA8(float4 color) {
    return byteOf(color.x) << 24 | byteOf(color.y) << 16 | byteOf(color.z) << 8 | byteOf(color.w);
}

float4 unpackColorRGBA8(uint32_t color) {
    return float4{float(color >> 24), float(color >> 16 & 0xFF), float(color >> 8 & 0xFF), float(color & 0xFF)} /
           255.0f;
}

float4 unpackColorRGBA5551(uint32_t color) {
    const auto channel = [&](int shift) {
        const uint32_t bits = color >> shift & 0x1F;
        // Repeating the top bits fills the byte's range: 31 becomes 255, 16 becomes 132.
        return float(bits << 3 | bits >> 2) / 255.0f;
    };
    return {channel(11), channel(6), channel(1), float(color & 1)};
}

float decodeDepth16(uint16_t value) {
    const int exponent = value >> 13;
    const int mantissa = value >> 2 & 0x7FF;
    // Each higher exponent halves the step until 6. 0xFFFF gives 2047 + 262144 - 2048 = 262143,
    // thus 1.
    const int depth18 = (mantissa << std::max(6 - exponent, 0)) + 0x40000 - (0x40000 >> exponent);
    return float(depth18) / 262143.0f;
}

} // namespace Ulvo
