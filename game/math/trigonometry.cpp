/*
 * Reckons square roots, sines and cosines of floats. Larger angles lose their nearest half-turns
 * in doubles, and the rest goes through one odd polynomial whose sign flips for an odd count.
 */
#include "game/math/trigonometry.hpp"

#include <cmath>

namespace game {

static constexpr u32 too_large = 155 << 23; // the bits of 2^28

static double sine_polynomial(const TrigonometryConstants& constants, double r) {
    const auto& coefficients = constants.coefficients;
    const double square = r * r;
    double sum = coefficients[3] * square;
    sum = (coefficients[2] + sum) * square;
    sum = (coefficients[1] + sum) * square;
    return r * square * (coefficients[0] + sum) + r;
}

static float reduced_sine(const TrigonometryConstants& constants, double angle, double half_turns, bool negated) {
    // The half-turn comes in two parts, the large one taken off first, so that little precision is
    // lost when nearly equal numbers cancel.
    const double rest = angle - half_turns * constants.half_turn_high - half_turns * constants.half_turn_low;
    const float sine = float(sine_polynomial(constants, rest));
    return negated ? -sine : sine;
}

float sqrt_f32(float value) { return std::sqrt(value); }
float sqrt_f32_alt(float value) { return std::sqrt(value); }

float cos_f32(float angle) {
    const TrigonometryConstants& constants = *cosine_constants;
    if (std::isnan(angle)) return not_a_number;
    // Without the sign bit, the bits of floats sort like their sizes. Infinities end here too; NaN
    // would as well, so it is tested before.
    if ((std::bit_cast<u32>(angle) & 0x7FFFFFFF) >= too_large) return constants.beyond_range;

    // The cosine is the sine a quarter of a turn on, so the nearest odd number of quarter-turns is taken off.
    const double half = constants.halves[0], positive = std::fabs(angle);
    const double shifted = positive * constants.half_turns_per_radian + half;
    const s32 n = to_s32(shifted >= 0 ? shifted + half : shifted - half);
    // For angle 0, n is 1 and half a half-turn is taken off: the sine of -90 degrees is -1,
    // negated to 1.
    return reduced_sine(constants, positive, n - constants.halves[1], n % 2 != 0);
}

float sin_f32(float angle) {
    const TrigonometryConstants& constants = *sine_constants;
    const u32 size = std::bit_cast<u32>(angle) & 0x7FFFFFFF;
    // The cubic term is too small here to change a float.
    if (size < std::bit_cast<u32>(0x1p-12f)) return angle;
    if (size < std::bit_cast<u32>(1.5f)) return float(sine_polynomial(constants, angle));
    if (std::isnan(angle)) return not_a_number;
    if (size >= too_large) return constants.beyond_range;

    const double half_turns = double(angle) * constants.half_turns_per_radian;
    const s32 n = to_s32(half_turns >= 0 ? half_turns + constants.halves[0] : half_turns - constants.halves[1]);
    // For a negative odd n the remainder is -1, hence the comparison with 0.
    return reduced_sine(constants, angle, n, n % 2 != 0);
}

extern const std::span<const RoutineEntry> trigonometry_routines{routines<sqrt_f32, sqrt_f32_alt, cos_f32, sin_f32>};

} // namespace game
