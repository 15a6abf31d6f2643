/*
 * Measures distances and directions between points and turns directions about the vertical axis.
 * atan2_f32 gets the angle of the ratio from atan_series_f32 and settles the quadrant itself, and
 * heading_difference compares two such headings. rotate_vector_y turns the way headings count,
 * from z towards x.
 */
#include "game/math/bearings.hpp"

#include "game/math/trigonometry.hpp"

#include <numbers>

namespace game {

float distance_3d(Ptr<Vector> a, Ptr<Vector> b) { return distance_between(*a, *b); }
float distance_xz(Ptr<Vector> a, Ptr<Vector> b) { return plan_distance(*a, *b); }

float atan2_f32(float y, float x) {
    constexpr float quarter_turn = 0x1.921FB6p+0f;
    if (x == 0) return y == 0 ? 0 : y > 0 ? quarter_turn : -quarter_turn;

    const float angle = atan_series_f32(y / x);
    if (x > 0) return angle;
    return y < 0 ? float(angle - bearing_constants->behind_right) : float(angle + bearing_constants->behind_left);
}

// ratio / (1 + ratio^2 / (3 + (2 ratio)^2 / (5 + (3 ratio)^2 / ...))), from the inside out
float atan_series_f32(float ratio) {
    const BearingConstants& constants = *bearing_constants;
    const bool above = ratio > constants.one, below = ratio < constants.minus_one;
    const float part = above || below ? float(constants.one / ratio) : ratio;

    constexpr s32 levels = 24;
    const double first_divisor = constants.first_divisor;
    float inner = 0;
    for (s32 level = levels; level > 1; --level) {
        const float square = float(level * level) * part * part;
        // The divisor is added up in double and each level is rounded to float once, so the last
        // bits of the result depend on these types. Level 1 follows apart, below.
        inner = float(square / (inner + (2 * level + first_divisor)));
    }
    inner = float(part * part / (2 + first_divisor + inner));

    if (above) return float(constants.above_one - part / (constants.divisor_above_one + inner));
    if (below) return float(constants.below_minus_one - part / (constants.divisor_below_minus_one + inner));
    return float(part / (constants.divisor + inner));
}

void rotate_vector_y(Ptr<Vector> direction, Ptr<Vector> result, float angle) {
    const float cosine = cos_f32(angle), sine = sin_f32(angle);
    // The new z is written before x is worked out from direction->z, so the result has to be a
    // vector of its own for x to come from the old z.
    result->z = cosine * direction->z - sine * direction->x;
    result->x = cosine * direction->x + sine * direction->z;
}

float heading_difference(Ptr<Vector> from, Ptr<Vector> first, Ptr<Vector> second) {
    const auto heading = [from](Ptr<Vector> to) { return double(atan2_f32(to->x - from->x, to->z - from->z)); };
    // Headings jump by a whole turn behind the viewer: from 3.0 to -3.0 the plain difference is
    // -6, which the remainder turns into 0.28.
    return float(std::remainder(heading(second) - heading(first), 2 * std::numbers::pi));
}

extern const std::span<const RoutineEntry> bearing_routines{
    routines<distance_3d, distance_xz, atan2_f32, atan_series_f32, rotate_vector_y, heading_difference>};

} // namespace game
