/*
 * Pins down the game's sine and cosine in three ways: bit for bit at chosen angles, against the
 * standard library over a wide range, and for inputs that have no proper answer. Square roots and
 * the random sequence are checked beside them. The fixture holds a GameMachine for each test,
 * since the constants and the seed are game state that tests write before they call.
 */
#include "game/math/trigonometry.hpp"
#include "game/math/random.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

using namespace game;

struct Trigonometry : testing::Test {
    GameMachine machine;
};

// In about one of twenty cases the last bit differs from the true sine's, and the game's motion depends on that.
TEST_F(Trigonometry, GivesTheseBits) {
    const struct {
        float angle;
        u32 sine, cosine;
    } cases[]{
        {0.0f, 0x00000000, 0x3F800000},        {1.0f, 0x3F576AA4, 0x3F0A5141},
        {1.4f, 0x3F7C466F, 0x3E2E0BDF},        {1.6f, 0x3F7FE40E, 0xBCEF33E3},
        {-1.6f, 0xBF7FE40E, 0xBCEF33E3},       {3.14159265f, 0xB3BBBD2E, 0xBF800000},
        {-397.46469f, 0xBF7FA335, 0xBD59E361}, {-286.5481f, 0x3F1D98D9, 0xBF49BD87},
        {2.0e8f, 0xBF2D559B, 0xBF3C641C},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(std::bit_cast<u32>(sin_f32(c.angle)), c.sine) << "sine of " << c.angle;
        EXPECT_EQ(std::bit_cast<u32>(cos_f32(c.angle)), c.cosine) << "cosine of " << c.angle;
    }
}

TEST_F(Trigonometry, StaysCloseToTheTruth) {
    // The fixed seed gives the same angles in each run, so a failure can be repeated. The bound of
    // 7e-8 is little more than one step of a float just below 1, about 6e-8.
    std::mt19937 random(1);
    std::uniform_real_distribution<float> angles(-5000, 5000);
    for (int i = 0; i < 100000; ++i) {
        const float angle = angles(random);
        ASSERT_NEAR(sin_f32(angle), std::sin(double(angle)), 7e-8) << angle;
        ASSERT_NEAR(cos_f32(angle), std::cos(double(angle)), 7e-8) << angle;
    }
}

TEST_F(Trigonometry, HasFixedResultsOutsideItsRange) {
    // Three different values show which constant an answer came from.
    cosine_constants->beyond_range = 0.25f;
    sine_constants->beyond_range = 0.5f;
    not_a_number = 0.75f;
    // 2^28 is already outside, while 2.0e8 in the table above still has a real sine.
    for (const float huge : {0x1p28f, -3.0e8f, INFINITY}) {
        EXPECT_EQ(cos_f32(huge), 0.25f);
        EXPECT_EQ(sin_f32(huge), 0.5f);
    }
    EXPECT_EQ(cos_f32(-NAN), 0.75f);
    EXPECT_EQ(sin_f32(NAN), 0.75f);
    EXPECT_EQ(sin_f32(1.0e-4f), 1.0e-4f) << "tiny angles are their own sine";

    EXPECT_EQ(sqrt_f32(2.0f), std::sqrt(2.0f));
    EXPECT_TRUE(std::isnan(sqrt_f32(-1.0f)));
    EXPECT_TRUE(std::signbit(sqrt_f32(-0.0f)));
}

TEST_F(Trigonometry, RandomNumbersFollowFromTheSeed) {
    random_seed = 0;
    EXPECT_EQ(random_u32(), 1u);
    EXPECT_EQ(random_u32(), 10u);
    // Each call moves the seed on, so these three values hold only in this order.
    random_seed = 0x12345678;
    for (const u32 next : {0x12D91159u, 0x16791A82u, 0x16E82C9Bu}) EXPECT_EQ(random_u32(), next);
}
