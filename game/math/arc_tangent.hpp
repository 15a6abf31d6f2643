/// Arc tangent and arc sine, exact to the bit: the host's own must not stand in.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// What brings an angle into its quadrant.
union ArcTangentConstants {
    u8 bytes[32];
    Field<0x00, double> above_one;       // less the angle, for ratios above 1
    Field<0x08, double> below_minus_one; // the same for ratios below -1
    Field<0x10, double> left_below;      // taken off when x and y are negative
    Field<0x18, double> left_above;      // added when only x is
};
static_assert(fits(&ArcTangentConstants::above_one, &ArcTangentConstants::below_minus_one,
                   &ArcTangentConstants::left_below, &ArcTangentConstants::left_above));
inline constexpr Global<0x8011CD60, ArcTangentConstants> arc_tangent_constants;

float sdk_atan2_f32(float y, float x);
GUEST_ROUTINE(0x800EEBF0, sdk_atan2_f32);
float asin_f32(float sine); // 0 for what isn't a sine
GUEST_ROUTINE(0x800EEB40, asin_f32);

} // namespace game
