/// 64-bit arithmetic for a processor whose registers are used with 32, and division with its remainder.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

union Division {
    u8 bytes[8];
    Field<0, s32> quotient;
    Field<4, s32> remainder;
};
union WideDivision {
    u8 bytes[16];
    Field<0, s64> quotient;
    Field<8, s64> remainder;
};

u64 divide_u64(u64 dividend, u64 divisor);
GUEST_ROUTINE(0x800FE810, divide_u64);
u64 remainder_u64(u64 dividend, u64 divisor);
GUEST_ROUTINE(0x800FE830, remainder_u64);
u64 divide_u64_wide(u64 dividend, u64 divisor); // by 2^32 and more
GUEST_ROUTINE(0x800FE4D8, divide_u64_wide);
u64 divide_u64_narrow(u64 dividend, u64 divisor); // by less
GUEST_ROUTINE(0x800FE5D4, divide_u64_narrow);
s64 divide_s64(s64 dividend, s64 divisor);
GUEST_ROUTINE(0x800FE6A0, divide_s64);

// Towards zero, except that a negative quotient with a positive remainder goes up by one: 7 / -2 is -2 and leaves 3.
Ptr<Division> divide_with_remainder(Ptr<Division> result, s32 dividend, s32 divisor);
GUEST_ROUTINE(0x800FE270, divide_with_remainder);
void divide_s64_with_remainder(Ptr<WideDivision> result, s64 dividend, s64 divisor);
GUEST_ROUTINE(0x800FE2F4, divide_s64_with_remainder);

/// 0 when the first is below the second, 1 when they are equal, 2 when it is above.
s32 compare_s64(s64 first, s64 second);
GUEST_ROUTINE(0x800FE430, compare_s64);
u64 multiply_64(u64 first, u64 second);
GUEST_ROUTINE(0x800FE4A4, multiply_64);

/// Towards zero. What doesn't fit gives the smallest integer, but from 2^63 up to 2^64 it wraps.
s64 float_to_s64(float value);
GUEST_ROUTINE(0x800FE870, float_to_s64);
/// Bits that a float has no room for are dropped, not rounded.
float s64_to_float(s64 value);
GUEST_ROUTINE(0x800FE960, s64_to_float);

} // namespace game
