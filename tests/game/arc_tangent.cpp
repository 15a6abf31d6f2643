/*
 * Compares the game's arc tangents and arc sine with the standard library's around the circle,
 * then checks their exact bits on the axes, where the two arc tangents differ from each other.
 */
#include "game/math/arc_tangent.hpp"
#include "game/math/bearings.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>

using namespace game;

TEST(ArcTangent, CoversTheCircle) {
    GameMachine machine;
    for (double degrees = -179.5; degrees < 180; degrees += 0.5) {
        const double angle = degrees * M_PI / 180;
        // A radius of 3 shows that the length doesn't matter. Half a turn itself is left out,
        // since its sign is a matter of choice.
        const float y = float(std::sin(angle) * 3), x = float(std::cos(angle) * 3);
        EXPECT_NEAR(sdk_atan2_f32(y, x), angle, 1e-6) << degrees;
        EXPECT_NEAR(atan2_f32(y, x), angle, 1e-6) << degrees;
        const float sine = float(std::sin(angle));
        // The sine of 150 degrees is that of 30, so the angle itself can't be expected here.
        EXPECT_NEAR(asin_f32(sine), std::asin(sine), 1e-6) << degrees;
    }
}

TEST(ArcTangent, IsExactOnTheAxes) {
    GameMachine machine;
    constexpr u32 quarter_turn = 0x3FC90FDB, half_turn = 0x40490FDB, minus = 0x80000000;
    const struct {
        const char* name;
        float result;
        u32 bits;
    } cases[]{
        {"nowhere", sdk_atan2_f32(0, 0), 0},
        {"up", sdk_atan2_f32(1, 0), quarter_turn},
        {"down", sdk_atan2_f32(-1, 0), quarter_turn | minus},
        {"right", sdk_atan2_f32(0, 5), 0},
        {"left", sdk_atan2_f32(0, -5), half_turn | minus},
        {"bearing of nowhere", atan2_f32(-0.0f, -0.0f), 0},
        {"bearing up", atan2_f32(1, 0), quarter_turn},
        {"bearing down", atan2_f32(-1, 0), quarter_turn | minus},
        {"bearing left", atan2_f32(-0.0f, -5), half_turn},
        {"bearing left, from below", atan2_f32(-1e-30f, -1), half_turn | minus},
        {"sine 1", asin_f32(1), quarter_turn},
        {"sine -1", asin_f32(-1), quarter_turn | minus},
        {"no sine", asin_f32(1.5f), 0},
    };
    // Bits are compared because 0 and -0 are equal as floats. To the left the first function gives
    // minus half a turn for y = 0, the second plus half a turn even for -0.
    for (const auto& c : cases) EXPECT_EQ(std::bit_cast<u32>(c.result), c.bits) << c.name;
}
