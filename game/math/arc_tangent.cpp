/*
 * Computes arc tangents with a continued fraction of fixed depth. sdk_atan2_f32 feeds it ratios
 * from -1 to 1, inverting larger ones and correcting the angle afterwards, and then moves the
 * result into its quadrant. asin_f32 goes the same way with the cosine that belongs to the sine.
 */
#include "game/math/arc_tangent.hpp"

#include "game/math/trigonometry.hpp"

#include <cmath>

namespace game {

constexpr float quarter_turn = 0x1.921fb6p+0f;

/// The continued fraction t / (1 + t^2 / (3 + 4t^2 / (5 + 9t^2 / ...))), from the inside out.
static float arc_tangent(float t) {
    float sum = 29;
    for (s32 k = 14; k > 0; --k) sum = t * float(k * k) * t / sum + float(2 * k - 1);
    return t / sum;
}

float sdk_atan2_f32(float y, float x) {
    if (x == 0) return y == 0 ? 0 : y > 0 ? quarter_turn : -quarter_turn;

    const ArcTangentConstants& constants = *arc_tangent_constants;
    const float ratio = y / x;
    float angle = arc_tangent(std::abs(ratio) > 1 ? 1 / ratio : ratio);
    if (ratio > 1) angle = float(constants.above_one - double(angle));
    if (ratio < -1) angle = float(constants.below_minus_one - double(angle));
    if (x > 0) return angle;
    // For a negative x, a y of 0 goes with the lower side here, whereas atan2_f32 puts it with the
    // upper one.
    return y <= 0 ? float(double(angle) - constants.left_below) : float(double(angle) + constants.left_above);
}

float asin_f32(float sine) {
    if (std::abs(sine) > 1) return 0;
    const float cosine = sqrt_f32_alt(1 - sine * sine);
    return sdk_atan2_f32(sine, cosine);
}

extern const std::span<const RoutineEntry> arc_tangent_routines{routines<sdk_atan2_f32, asin_f32>};

} // namespace game
