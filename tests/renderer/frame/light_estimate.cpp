/*
 * Checks how LightAccumulator boils the lights of several lists down to one: it adds lists, asks
 * for an estimate with two factors, and starts over after a reset.
 */
#include "renderer/frame/light_estimate.hpp"

#include <gtest/gtest.h>

#include <array>

using namespace Ulvo;

static void expectNear(float3 seen, float3 expected) {
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(seen[i], expected[i], 1e-5f) << i;
}

TEST(LightAccumulator, FindsTheStrongestLight) {
    const float3 red{1, 0, 0}, blue{0, 0, 1}, grey{0.2f, 0.2f, 0.2f};
    LightAccumulator lights;
    LightDescription light = lights.estimateLight(2, 100);
    // Without lights there is a default, scaled by the first argument: 2 * {0.8, 0.7, 0.6}. The
    // second is the distance.
    expectNear(light.diffuseColor, {1.6f, 1.4f, 1.2f});
    expectNear(light.position, float3{0.4472136f, 0.8944272f, 0} * 100);

    const RSPLight fromAbove{.posDir = {0, 127, 0}, .col = red}, alsoFromAbove{.posDir = {0, 127, 0}, .col = blue};
    const RSPLight fromTheSide{.posDir = {127, 0, 0}, .col = {1, 0.8f, 0}}, lamp{.col = {9, 9, 9}, .kc = 1};
    const RSPLight ambient{.col = grey};
    lights.add(std::array{fromTheSide, fromAbove, ambient});
    lights.add(std::array{alsoFromAbove, lamp, ambient});
    // Red and blue share a direction, so they sum to {1, 0, 1}, and averaged over two lists give
    // 0.5 each. The bright lamp, with its kc, doesn't count.
    light = lights.estimateLight(1, 10);
    expectNear(light.diffuseColor, {0.5f, 0, 0.5f});
    expectNear(light.specularColor, {0.25f, 0, 0.25f});
    expectNear(light.position, {0, 10, 0});
    EXPECT_EQ(lights.ambientCount, 2);
    expectNear(lights.ambientSum, grey * 2);

    lights.reset();
    EXPECT_EQ(lights.ambientCount, 0);
    expectNear(lights.estimateLight(1, 1).diffuseColor, {0.8f, 0.7f, 0.6f});
}
