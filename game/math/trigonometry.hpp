/// Sine, cosine and square root. Motion and placement depend on their exact bits, so the host's own must not stand in.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// An angle is reduced by whole half-turns, in two parts for precision; a polynomial gives the sine of what is left.
union TrigonometryConstants {
    u8 bytes[80];
    Array<0x00, double, 4> coefficients; // of the third, fifth, seventh and ninth power
    Field<0x20, double> half_turns_per_radian;
    Field<0x28, double> half_turn_high;
    Field<0x30, double> half_turn_low;
    Field<0x38, float> beyond_range; // the result for angles too large to reduce
    Array<0x40, double, 2> halves;
};
static_assert(fits(&TrigonometryConstants::coefficients, &TrigonometryConstants::half_turns_per_radian,
                   &TrigonometryConstants::half_turn_high, &TrigonometryConstants::half_turn_low,
                   &TrigonometryConstants::beyond_range, &TrigonometryConstants::halves));

inline constexpr Global<0x8011D008, TrigonometryConstants> cosine_constants;
inline constexpr Global<0x8011D0D8, TrigonometryConstants> sine_constants;
inline constexpr Global<0x8011D1B0, float> not_a_number;

float sqrt_f32(float value);
GUEST_ROUTINE(0x800F3B80, sqrt_f32);
float sqrt_f32_alt(float value); // the game has it twice
GUEST_ROUTINE(0x800EEDB0, sqrt_f32_alt);

// Angles are in radians.
float cos_f32(float angle);
GUEST_ROUTINE(0x800F3B90, cos_f32);
float sin_f32(float angle);
GUEST_ROUTINE(0x800F5290, sin_f32);

} // namespace game
