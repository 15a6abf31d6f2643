/// From one place to another: how far it is, and in which direction.
#pragma once

#include "game/math/vector.hpp"
#include "guest/routine.hpp"

#include <cmath>

namespace game {

// --- between two places ----------------------------------------------------------------------------------------------

inline float distance_between(Point a, Point b) {
    const float x = b.x - a.x, y = b.y - a.y, z = b.z - a.z;
    return std::sqrt(x * x + y * y + z * z);
}
/// As on a floor plan: heights don't count.
inline float plan_distance(Point a, Point b) {
    const float x = b.x - a.x, z = b.z - a.z;
    return std::sqrt(z * z + x * x);
}

float distance_3d(Ptr<Vector> a, Ptr<Vector> b);
GUEST_ROUTINE(0x8004387C, distance_3d);
float distance_xz(Ptr<Vector> a, Ptr<Vector> b);
GUEST_ROUTINE(0x800438F0, distance_xz);

// --- angles ----------------------------------------------------------------------------------------------------------

/// The angles of this arc tangent. It is a continued fraction of the ratio, or of its inverse for ratios beyond 1.
union BearingConstants {
    u8 bytes[80];
    Field<0x00, double> one;
    Field<0x08, double> minus_one;
    Field<0x10, double> first_divisor;
    Field<0x18, double> divisor_above_one;
    Field<0x20, double> above_one; // less the inverse's angle
    Field<0x28, double> divisor;
    Field<0x30, double> divisor_below_minus_one;
    Field<0x38, double> below_minus_one; // the same for ratios below -1
    Field<0x40, double> behind_left;     // added when x is negative, and y isn't
    Field<0x48, double> behind_right;    // taken off when both are
};
static_assert(fits(&BearingConstants::one, &BearingConstants::minus_one, &BearingConstants::first_divisor,
                   &BearingConstants::divisor_above_one, &BearingConstants::above_one, &BearingConstants::divisor,
                   &BearingConstants::divisor_below_minus_one, &BearingConstants::below_minus_one,
                   &BearingConstants::behind_left, &BearingConstants::behind_right));
inline constexpr Global<0x801167D0, BearingConstants> bearing_constants;

/// In radians. The heading from one place to another is atan2_f32(x, z) of the way between them, its pitch
/// atan2_f32(y, distance).
float atan2_f32(float y, float x);
GUEST_ROUTINE(0x8003F8D8, atan2_f32);
float atan_series_f32(float ratio);
GUEST_ROUTINE(0x8003F7A0, atan_series_f32);

/// By how much one turns who looks from a place to one point and then to another; at most half a turn.
float heading_difference(Ptr<Vector> from, Ptr<Vector> first, Ptr<Vector> second);
GUEST_ROUTINE(0x80045F18, heading_difference);

/// Turns a direction about the vertical axis; the result's y stays as it is.
void rotate_vector_y(Ptr<Vector> direction, Ptr<Vector> result, float angle);
GUEST_ROUTINE(0x8003F9C0, rotate_vector_y);

} // namespace game
