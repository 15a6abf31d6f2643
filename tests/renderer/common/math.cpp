/*
 * Tests the matrix, rotation and number helpers, partly with worked values and partly by going
 * there and back: take apart and compose, invert and multiply, split and merge. Vectors are rows
 * multiplied from the left, so translation sits in the last row of a matrix. Random matrices come
 * from generators with fixed seeds, and the comparisons allow for the rounding of floats.
 */
#include "renderer/common/math.hpp"

#include <numbers>
#include <random>

using namespace Ulvo;

static float4x4 randomMatrix(std::mt19937& random) {
    std::uniform_real_distribution<float> element(-2, 2);
    float4x4 m;
    for (float4& row : m.rows) row = {element(random), element(random), element(random), element(random)};
    return m;
}

static void expectNear(const float4x4& a, const float4x4& b, float tolerance) {
    for (int i = 0; i < 4; ++i) {
        for (int j = 0; j < 4; ++j) EXPECT_NEAR(a[i][j], b[i][j], tolerance) << "element " << i << ", " << j;
    }
}

TEST(Math, ProductsApplyTheLeftMatrixFirst) {
    const float4 point{1, 2, 3, 1};
    // Scaling first gives (2, 6, 12), then moving gives (12, 26, 42). The other way round, (11,
    // 22, 33) is scaled to (22, 66, 132).
    EXPECT_EQ(point * (scaleMatrix({2, 3, 4}) * translationMatrix({10, 20, 30})), (float4{12, 26, 42, 1}));
    EXPECT_EQ(point * (translationMatrix({10, 20, 30}) * scaleMatrix({2, 3, 4})), (float4{22, 66, 132, 1}));
}

TEST(Math, InverseAndDeterminantMatchAPlainElimination) {
    std::mt19937 random(1);
    for (int i = 0; i < 200; ++i) {
        const float4x4 m = randomMatrix(random);
        // The reference is worked out in doubles, so that its own rounding stays far below the
        // tolerance.
        double rows[4][4], expected = 1;
        for (int r = 0; r < 4; ++r) {
            for (int c = 0; c < 4; ++c) rows[r][c] = m[r][c];
        }
        for (int c = 0; c < 4; ++c) {
            int pivot = c;
            for (int r = c; r < 4; ++r) {
                // The largest element of the column becomes the pivot, which keeps the factors at
                // 1 or below and the errors small.
                if (std::abs(rows[r][c]) > std::abs(rows[pivot][c])) pivot = r;
            }
            if (pivot != c) {
                std::swap(rows[pivot], rows[c]);
                // Swapping two rows flips the sign of a determinant.
                expected = -expected;
            }
            // Once everything below the diagonal is gone, the determinant is the product of the
            // pivots, gathered here one by one.
            expected *= rows[c][c];
            for (int r = c + 1; r < 4; ++r) {
                const double factor = rows[r][c] / rows[c][c];
                for (int k = c; k < 4; ++k) rows[r][k] -= factor * rows[c][k];
            }
        }
        EXPECT_NEAR(determinant(m), expected, 1e-4);
        EXPECT_NEAR(determinant(transpose(m)), expected, 1e-4);
        // The inverse divides by the determinant, so a small one would magnify rounding errors
        // beyond the tolerance.
        if (std::abs(expected) > 0.1) expectNear(m * inverse(m), identityMatrix, 1e-3f);
    }
}

TEST(Math, ReadsTheConsolesFixedPoint) {
    // Element (i, j) is i * 4 + j and as many quarters, the halfwords of each 32-bit word swapped.
    uint16_t words[32];
    for (int e = 0; e < 16; ++e) {
        // The sixteen integer halves come first, then the sixteen fractions, and e ^ 1 swaps
        // neighbours. Element 5 has its integer -3 in words[4] and its fraction 0x4000 in
        // words[20], which makes -2.75.
        words[e ^ 1] = uint16_t(e - 8);
        words[16 + (e ^ 1)] = uint16_t(e % 4 * 0x4000);
    }
    const float4x4 m = matrixFromFixedPoint(words);
    for (int e = 0; e < 16; ++e) EXPECT_EQ(m[e / 4][e % 4], float(e - 8) + float(e % 4) * 0.25f);
    // The fraction counts upwards even from a negative integer: -1 + 0.5.
    EXPECT_EQ(fixedToFloat(-1, 0x8000), -0.5f);
}

TEST(Math, ReplacesOneHalfOfAFixedPointElement) {
    float4x4 m = identityMatrix;
    m[1][2] = -2.25f; // integer -3, fraction 0.75
    EXPECT_EQ(setMatrixElementInteger(m, 1, 2, 5), 5.75f);
    EXPECT_EQ(m[1][2], 5.75f);
    m[1][2] = -2.25f;
    // The integer half is still -3, so a fraction of one half gives -2.5.
    EXPECT_EQ(setMatrixElementFraction(m, 1, 2, 0x8000), -2.5f);
}

TEST(Math, TruncatesWhatAnIntegerCanNotHold) {
    EXPECT_EQ(truncateToInt(-1.9f), -1);
    // A plain cast of such a value is undefined in C++. The result is held at the nearest limit
    // instead, and NaN becomes 0.
    EXPECT_EQ(truncateToInt(3e9f), INT32_MAX);
    EXPECT_EQ(truncateToInt(-INFINITY), INT32_MIN);
    EXPECT_EQ(truncateToInt(NAN), 0);
}

TEST(Math, DecomposedMatricesComposeAgain) {
    std::mt19937 random(2);
    int decomposed = 0;
    for (int i = 0; i < 500; ++i) {
        float4x4 m = randomMatrix(random);
        // Odd rounds have no perspective, even ones keep a random last column.
        if (i % 2) m[0].w = m[1].w = m[2].w = 0;
        m[3].w = 1;
        float4x4 affine = m;
        affine[0].w = affine[1].w = affine[2].w = 0;
        // Nearly flat matrices are left out, as their parts can't be recovered precisely. The
        // count at the end makes sure that enough remain.
        if (std::abs(determinant(affine)) < 0.2f) continue;
        const DecomposedTransform parts(m);
        ASSERT_TRUE(parts.valid);
        EXPECT_NEAR(length(parts.rotation), 1, 1e-5);
        expectNear(composeMatrix(parts), m, 2e-4f);
        ++decomposed;
    }
    EXPECT_GT(decomposed, 300);
}

TEST(Math, DecomposesKnownMatrices) {
    const DecomposedTransform mirrored(scaleMatrix({-1, 1, 1}));
    // No rotation can mirror, so all three scales turn negative. That leaves the rows (1, 0, 0),
    // (0, -1, 0) and (0, 0, -1), which are half a turn about x.
    EXPECT_EQ(xyz(mirrored.scale), (float3{-1, -1, -1}));
    EXPECT_EQ(mirrored.rotation, (float4{1, 0, 0, 0}));

    const DecomposedTransform moved(translationMatrix({4, 5, 6}));
    EXPECT_EQ(moved.translation, (float4{4, 5, 6, 1}));
    EXPECT_EQ(moved.rotation, (float4{0, 0, 0, 1}));
    EXPECT_EQ(xyz(moved.scale), (float3{1, 1, 1}));
    EXPECT_EQ(moved.perspective, (float4{0, 0, 0, 1}));

    // A last element this close to zero counts as zero, and an axis scaled to nothing has no
    // direction left, so neither matrix can be decomposed.
    float4x4 pointless = identityMatrix;
    pointless[3][3] = 1e-8f;
    EXPECT_FALSE(DecomposedTransform(pointless).valid);
    EXPECT_FALSE(DecomposedTransform(scaleMatrix({1, 0, 1})).valid);
}

TEST(Math, TellsHowFarAMatrixTurns) {
    constexpr float angle = 0.7f;
    for (const auto turn : {rotationX, rotationY, rotationZ}) {
        const float3x3 turned = turn(angle);
        // Each row gets a length of its own and the matrix a translation. Both must drop out
        // before the trace, which is 1 + 2 cos(angle) for a pure rotation about any axis.
        const float4x4 large{{turned[0] * 3, turned[1] * 2, turned[2] * 5, {4, 5, 6, 1}}};
        EXPECT_NEAR(trace3x3(normalizeRows3x3(upper3x3(large))), 1 + 2 * std::cos(angle), 1e-6f);
    }
    EXPECT_EQ(rotationZ(angle)[0], (float4{std::cos(angle), -std::sin(angle), 0, 0}));
}

TEST(Math, RotationsBlendTheShortWayRound) {
    constexpr float degree = std::numbers::pi_v<float> / 180;
    const auto turned = [](float angle) {
        DecomposedTransform t(identityMatrix);
        // A quaternion holds the sine and cosine of half the angle.
        t.rotation = {0, 0, std::sin(angle / 2), std::cos(angle / 2)};
        return t;
    };
    const InterpolatedParts rotation{.rotation = true};
    for (const bool spherical : {false, true}) {
        DecomposedTransform to = turned(60 * degree);
        // Blending must first flip one of two quaternions whose dot product is negative. Without
        // that, the middle between 0 and 60 degrees would come out as -150 instead of 30.
        to.rotation = -to.rotation; // the same rotation
        const DecomposedTransform half = interpolateDecomposed(turned(0), to, 0.5f, rotation, spherical);
        // Either sign is the same rotation, hence the absolute value.
        EXPECT_NEAR(std::abs(dot(half.rotation, turned(30 * degree).rotation)), 1, 1e-4) << spherical;
        // Between equal rotations the angle is 0, and a spherical blend that divided by its sine
        // would give NaN.
        const DecomposedTransform still = interpolateDecomposed(turned(1), turned(1), 0.5f, rotation, spherical);
        EXPECT_NEAR(dot(still.rotation, turned(1).rotation), 1, 1e-6) << spherical;
    }
}

TEST(Math, BlendsOnlyTheChosenParts) {
    const float4x4 from = scaleMatrix({2, 2, 2}) * translationMatrix({10, 0, 0});
    const float4x4 to = scaleMatrix({4, 4, 4}) * translationMatrix({20, 0, 0});
    const DecomposedTransform a(from), b(to);
    // A quarter of the way from 10 to 20 is 12.5. Parts that aren't chosen come from the second
    // transform, not the first.
    const DecomposedTransform moved = interpolateDecomposed(a, b, 0.25f, {.position = true}, false);
    EXPECT_EQ(moved.translation, (float4{12.5f, 0, 0, 1}));
    EXPECT_EQ(moved.scale, b.scale);

    EXPECT_EQ(lerpMatrixComponents(from, to, false, false, false, 0.5f), to);
    // The second flag blends the upper rows, (2 + 4) / 2 = 3, the first one the translation row,
    // (10 + 20) / 2 = 15. Rows that aren't chosen are those of the target.
    const float4x4 turned = lerpMatrixComponents(from, to, false, true, false, 0.5f);
    EXPECT_EQ(turned[0][0], 3);
    EXPECT_EQ(turned[3], to[3]);
    const float4x4 shifted = lerpMatrixComponents(from, to, true, false, false, 0.5f);
    EXPECT_EQ(shifted[0], to[0]);
    EXPECT_EQ(shifted[3], (float4{15, 0, 0, 1}));
}

TEST(Math, TakesAViewAndItsProjectionApart) {
    float4x4 projection = scaleMatrix({1.5f, 2, -1.002f});
    projection[2][3] = -1;
    projection[3] = {0, 0, -20, 0};
    const float angle = 0.7f;
    float4x4 view = identityMatrix;
    view[0] = {std::cos(angle), 0, std::sin(angle), 0};
    view[2] = {-std::sin(angle), 0, std::cos(angle), 0};
    view[3] = {30, -10, 200, 1};

    float4x4 foundView, foundProjection;
    splitMergedProjection(view * projection, foundView, foundProjection);
    expectNear(foundView, view, 1e-3f);
    expectNear(foundProjection, projection, 1e-3f);

    // The camera looks straight ahead, but for the last bit of a fixed-point number.
    float4x4 rounded = translationMatrix({0, 0, -200}) * projection;
    rounded[0][2] = 0x1p-16f;
    // Without a turn worth the name there is nothing to split: the view is the identity and the
    // projection keeps the whole product, the distance of 200 included.
    for (const float4x4& whole : {identityMatrix, rounded}) {
        splitMergedProjection(whole, foundView, foundProjection);
        EXPECT_EQ(foundView, identityMatrix);
        EXPECT_EQ(foundProjection, whole);
    }
}

TEST(Math, FindsThePlanesOfAProjection) {
    // The depth runs from -1 at the near plane to 1 at the far one. The height belongs to half an
    // angle of 0.5, so the whole field of view is 1 radian.
    const float near = 10, far = 1000, height = 1 / std::tan(0.5f);
    float4x4 projection = scaleMatrix({height, height, (near + far) / (near - far)});
    projection[2][3] = -1;
    projection[3] = {0, 0, 2 * near * far / (near - far), 0};
    EXPECT_NEAR(projectionNearPlane(projection), near, 0.01);
    EXPECT_NEAR(projectionFarPlane(projection), far, 1);
    EXPECT_NEAR(projectionFovY(projection), 1, 1e-5);
}

TEST(Math, BarycentricWeightsLeadBack) {
    const float2 a{1, 1}, b{5, 2}, c{2, 7}, p{2.5f, 3};
    const float2 weights = barycentric2D(p, a, b, c);
    // The weights belong to b and c; what is left up to 1 is the share of a.
    const float2 back = a + (b - a) * weights.x + (c - a) * weights.y;
    EXPECT_NEAR(back.x, p.x, 1e-5);
    EXPECT_NEAR(back.y, p.y, 1e-5);
}

TEST(Math, RandomNumbersFollowTheirState) {
    uint32_t state = 0;
    // The number is the low 24 bits of the new state as a fraction: 0x6EF35F / 0x1000000.
    EXPECT_FLOAT_EQ(nextRandom(state), 0.43340105f);
    EXPECT_EQ(state, 0x3C6EF35Fu);
}
