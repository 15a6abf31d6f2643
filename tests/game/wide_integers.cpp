/*
 * Checks 64-bit division, multiplication, comparison and conversion to and from float. Quotients,
 * remainders and the product are also reached by guest address, with each 64-bit value split over
 * two registers; the other routines are called directly. The tables settle how results round and
 * what comes of values that don't fit.
 */
#include "game/math/wide_integers.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

using namespace game;

struct WideIntegers : testing::Test {
    GameMachine machine;

    /// Through registers, as the game's compiler hands 64-bit values over: the high word first.
    u64 call(u32 address, u64 a, u64 b) {
        // The call needs a statement of its own: within one expression, the low word in r[3] could
        // be read before the routine has run.
        const u32 high = machine.call(address, {u32(a >> 32), u32(a), u32(b >> 32), u32(b)});
        return u64(high) << 32 | u32(machine.registers.r[3]);
    }
};

TEST_F(WideIntegers, TravelInPairsOfRegisters) {
    // The wide remainder has equal high words, so the low words must decide that nothing is
    // divided off. The product is larger than 64 bits, and its low 64 bits are what is kept.
    const struct {
        const char* name;
        u32 address;
        u64 a, b, result;
    } cases[]{
        {"quotient", address_of<divide_u64>, ~0ull, 10, 0x1999999999999999},
        {"remainder", address_of<remainder_u64>, ~0ull, 10, 5},
        {"wide divisor", address_of<divide_u64>, ~0ull, 0x123456789A, 0x0E100000},
        {"wide remainder", address_of<remainder_u64>, 0x100000005, 0x100000006, 0x100000005},
        {"signed quotient", address_of<divide_s64>, u64(-7), 2, u64(-3)},
        {"both negative", address_of<divide_s64>, u64(-7), u64(-2), 3},
        {"product", address_of<multiply_64>, 0x123456789, 0x987654321, 0x123456789 * 0x987654321ull},
    };
    for (const auto& c : cases) EXPECT_EQ(call(c.address, c.a, c.b), c.result) << c.name;
}

TEST_F(WideIntegers, Compare) {
    // The result is 0 for less, 1 for equal and 2 for greater. The high words decide first:
    // 0x1FFFFFFFF is below 0x200000000 although its low word is larger. A low word of 0x80000000
    // doesn't make a number negative.
    const struct {
        s64 a, b;
        s32 result;
    } cases[]{{-1, 0, 0}, {0, 0, 1}, {1, 0, 2}, {0x80000000, 1, 2}, {0x1FFFFFFFF, 0x200000000, 0}, {INT64_MIN, 1, 0}};
    for (const auto& c : cases) EXPECT_EQ(compare_s64(c.a, c.b), c.result) << c.a << " and " << c.b;
}

TEST_F(WideIntegers, DivisionsWithRemainder) {
    // Quotient * divisor + remainder gives the dividend, but a negative quotient with a positive
    // remainder is moved up by one. So 7 by -2 isn't -3 and 1 but -2 and 3, as -2 * -2 + 3 = 7.
    // For -7 by 2 the remainder is negative, and -3 and -1 stay.
    const struct {
        s32 dividend, divisor, quotient, remainder;
    } cases[]{{1234, 10, 123, 4}, {-7, 2, -3, -1}, {7, -2, -2, 3}, {-7, -2, 3, -1}, {6, -2, -3, 0}};
    const auto narrow = GameMachine::scratch<Division>();
    const auto wide = GameMachine::scratch<WideDivision>(16);
    for (const auto& c : cases) {
        EXPECT_TRUE(divide_with_remainder(narrow, c.dividend, c.divisor) == narrow);
        EXPECT_EQ(narrow->quotient, c.quotient) << c.dividend << " by " << c.divisor;
        EXPECT_EQ(narrow->remainder, c.remainder) << c.dividend << " by " << c.divisor;
        // With both sides shifted by 32 bits the quotient stays the same and the remainder is
        // shifted too, so the narrow table serves here as well.
        divide_s64_with_remainder(wide, s64(c.dividend) << 32, s64(c.divisor) << 32);
        EXPECT_EQ(wide->quotient, c.quotient) << c.dividend << " by " << c.divisor;
        EXPECT_EQ(wide->remainder, s64(c.remainder) << 32) << c.dividend << " by " << c.divisor;
    }

    const testing::ExitedWithCode failure(1);
    EXPECT_EXIT(divide_u64(1, 0), failure, "");
    EXPECT_EXIT(divide_with_remainder(narrow, 1, 0), failure, "");
    // The quotient would be 2147483648, one more than an s32 holds.
    EXPECT_EXIT(divide_with_remainder(narrow, INT32_MIN, -1), failure, "");
}

TEST_F(WideIntegers, FloatsToIntegers) {
    // Fractions are cut off towards zero. From 2^63 up to below 2^64 the bits are those of the
    // unsigned number, as 1.5 * 2^63 = 3 * 2^62 shows; 2^64, NaN and minus infinity give the top
    // bit alone.
    const struct {
        float value;
        u64 result;
    } cases[]{
        {-1.5f, ~0ull},          {0.99f, 0},
        {0x1p40f, 1ull << 40},   {-0x1p63f, 1ull << 63},
        {0x1.8p63f, 3ull << 62}, {0x1p64f, 1ull << 63},
        {NAN, 1ull << 63},       {-INFINITY, 1ull << 63},
        {8388609.0f, 8388609},
    };
    for (const auto& c : cases) EXPECT_EQ(u64(float_to_s64(c.value)), c.result) << c.value;
}

TEST_F(WideIntegers, IntegersToFloatsDropWhatDoesntFit) {
    // Rounding goes towards zero, not to the nearest: 0x1FFFFFF is 33554431 and becomes 33554430,
    // though 33554432 is just as near.
    const struct {
        s64 value;
        float result;
    } cases[]{
        {0, 0.0f},
        {1, 1.0f},
        {-3, -3.0f},
        {0x1000001, 16777216.0f},
        {0x1FFFFFF, 33554430.0f},
        {-0x1FFFFFF, -33554430.0f},
        {INT64_MIN, -0x1p63f},
        {INT64_MAX, 0x1.fffffep62f},
    };
    for (const auto& c : cases) EXPECT_EQ(s64_to_float(c.value), c.result) << c.value;

    std::mt19937_64 random(5);
    for (int i = 0; i < 10000; ++i) {
        // The random shift yields numbers of many lengths, short ones that fit a float exactly and
        // long ones that don't.
        const s64 value = s64(random()) >> random() % 64;
        // The neighbour away from zero must already lie beyond the value; otherwise more was
        // dropped than necessary.
        const float result = s64_to_float(value), next = std::nextafter(result, value < 0 ? -INFINITY : INFINITY);
        ASSERT_LE(std::fabs((long double)result), std::fabs((long double)value));
        ASSERT_GT(std::fabs((long double)next), std::fabs((long double)value)) << value;
    }
}
