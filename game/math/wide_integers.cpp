/*
 * Does 64-bit arithmetic and float conversion on host integers, and division that stores quotient
 * and remainder together. Signed division goes through the unsigned one on magnitudes, and the
 * unsigned one splits by whether the divisor needs more than 32 bits. Remainders are worked out
 * from the quotient, not by a second division.
 */
#include "game/math/wide_integers.hpp"

#include "guest/errors.hpp"

namespace game {

u64 divide_u64(u64 dividend, u64 divisor) {
    // A zero divisor has no high half, so it goes to the narrow division, which breaks on it. The
    // wide one needs no check of its own.
    return divisor >> 32 ? divide_u64_wide(dividend, divisor) : divide_u64_narrow(dividend, divisor);
}
u64 remainder_u64(u64 dividend, u64 divisor) { return dividend - divide_u64(dividend, divisor) * divisor; }

u64 divide_u64_wide(u64 dividend, u64 divisor) { return dividend / divisor; }

u64 divide_u64_narrow(u64 dividend, u64 divisor) {
    if (divisor == 0) do_break(address_of<divide_u64_narrow>);
    return dividend / divisor;
}

s64 divide_s64(s64 dividend, s64 divisor) {
    // Negating as unsigned keeps the smallest integer in range: its magnitude is 2^63, which an
    // s64 can't hold.
    const auto magnitude = [](s64 value) { return value < 0 ? -u64(value) : u64(value); };
    const s64 quotient = s64(divide_u64(magnitude(dividend), magnitude(divisor)));
    return (dividend < 0) == (divisor < 0) ? quotient : -quotient;
}

template <class Result, class Integer>
static void store_division(Ptr<Result> result, Integer dividend, Integer divisor, Integer quotient) {
    const Integer remainder = dividend - quotient * divisor;
    // -7 / 2 gives -3 and leaves -1, so nothing is adjusted. 7 / -2 gives -3 and 1 at first, which
    // becomes -2 and 1 + 2 = 3.
    const bool adjust = quotient < 0 && remainder > 0;
    result->quotient = quotient + adjust;
    result->remainder = adjust ? remainder - divisor : remainder;
}

Ptr<Division> divide_with_remainder(Ptr<Division> result, s32 dividend, s32 divisor) {
    // Besides zero, the one quotient that doesn't fit, 2^31, has to break before the host divides.
    if (divisor == 0 || (dividend == INT32_MIN && divisor == -1)) do_break(address_of<divide_with_remainder>);
    store_division(result, dividend, divisor, dividend / divisor);
    return result;
}

void divide_s64_with_remainder(Ptr<WideDivision> result, s64 dividend, s64 divisor) {
    store_division(result, dividend, divisor, divide_s64(dividend, divisor));
}

s32 compare_s64(s64 first, s64 second) { return first < second ? 0 : first == second ? 1 : 2; }
u64 multiply_64(u64 first, u64 second) { return first * second; }

s64 float_to_s64(float value) {
    const u32 bits = std::bit_cast<u32>(value), exponent = bits >> 23 & 0xFF;
    if (exponent < 127) return 0;
    if (exponent > 190) return INT64_MIN;
    const u64 mantissa = (bits & 0x7FFFFF) | 0x800000;
    // The mantissa is a whole number scaled by 2^23, and 150 is 127 + 23. For 5.5 the exponent is
    // 129, and 0xB00000 >> 21 is 5.
    const u64 magnitude = exponent < 150 ? mantissa >> (150 - exponent) : mantissa << (exponent - 150);
    return s64(bits >> 31 ? -magnitude : magnitude);
}

float s64_to_float(s64 value) {
    if (value == 0) return 0;
    const u64 magnitude = value < 0 ? -u64(value) : u64(value);
    const u32 length = u32(std::bit_width(magnitude));
    // The highest set bit is moved to bit 23, which the float leaves out. For 5 the length is 3,
    // the mantissa 0xA00000 and the exponent 129.
    const u32 mantissa = u32(length > 24 ? magnitude >> (length - 24) : magnitude << (24 - length));
    return std::bit_cast<float>(u32(value < 0) << 31 | (length + 126) << 23 | (mantissa & 0x7FFFFF));
}

extern const std::span<const RoutineEntry> wide_integer_routines{
    routines<divide_u64, remainder_u64, divide_u64_wide, divide_u64_narrow, divide_s64, divide_with_remainder,
             divide_s64_with_remainder, compare_s64, multiply_64, float_to_s64, s64_to_float>};

} // namespace game
