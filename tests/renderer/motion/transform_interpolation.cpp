/*
 * Checks how a matrix is blended between two frames, and at which moments the frames in between
 * fall. A TransformInterpolation is made from the previous and the current matrix, a group's
 * settings and the movement before; evaluate then takes the same two matrices and a weight, and
 * gives the current one where blending doesn't fit. A FrameSchedule keeps state from one source
 * frame to the next, since the rates needn't divide evenly.
 */
#include "renderer/motion/transform_interpolation.hpp"
#include "renderer/motion/frame_schedule.hpp"

#include <gtest/gtest.h>

using namespace Ulvo;

static float distance(const float4x4& a, const float4x4& b) { return matrixAbsDifference(a, b); }

static float4x4 turned(float angle, float3 position) {
    const float3x3 r = rotationY(angle);
    return {{r[0], r[1], r[2], extend(position, 1)}};
}

TEST(TransformInterpolation, BlendsPositionsThatMoveOn) {
    struct Case {
        const char* what;
        float3 before, now;
        bool blended;
    };
    // The movement is judged by the one before: 30 and then 60 is blended, 1 and then 20 isn't,
    // nor is a reversal or a start from rest.
    for (const Case& c : {Case{"faster", {1, 0, 0}, {1.5f, 0, 0}, true}, Case{"at a run", {30, 0, 0}, {60, 0, 0}, true},
                          Case{"far away", {1, 0, 0}, {20, 0, 0}, false}, Case{"back", {1, 0, 0}, {-1, 0, 0}, false},
                          Case{"from a rest", {0, 0, 0}, {9, 0, 0}, false}}) {
        const float4x4 previous = translationMatrix({100, 0, 0}),
                       current = translationMatrix(float3{100, 0, 0} + c.now);
        const TransformInterpolation motion(0, previous, current, {}, extend(c.before, 0));
        const float4x4 expected = c.blended ? translationMatrix(float3{100, 0, 0} + c.now / 2) : current;
        EXPECT_LT(distance(motion.evaluate(previous, current, 0.5f), expected), 1e-3f) << c.what;
        // The movement is kept even where nothing was blended.
        EXPECT_EQ(xyz(motion.movement), c.now) << c.what;
    }
}

TEST(TransformInterpolation, DoesWhatItsGroupSays) {
    const float4x4 previous = turned(0, {0, 0, 0}), current = turned(1, {100, 0, 0});
    const auto halfway = [&](const TransformGroup& group) {
        return TransformInterpolation(0, previous, current, group, {}).evaluate(previous, current, 0.5f);
    };
    // A part set to 0 has the current matrix's value at once, not the previous one's.
    const TransformGroup still = {
        .decompose = 1, .position = 0, .rotation = 0, .scale = 0, .skew = 0, .perspective = 0};
    EXPECT_LT(distance(halfway(still), current), 1e-4f);
    TransformGroup moves = still, turns = still, plain = still;
    moves.position = turns.rotation = 1;
    EXPECT_LT(distance(halfway(moves), turned(1, {50, 0, 0})), 1e-3f);
    // Mixing the elements instead would shrink the turned axes to cos(0.5) = 0.88 of their length.
    EXPECT_LT(distance(halfway(turns), turned(0.5f, {100, 0, 0})), 0.1f) << "round the arc";
    plain.decompose = 0;
    plain.position = plain.rotation = 1;
    EXPECT_LT(distance(halfway(plain), lerpMatrix(previous, current, 0.5f)), 1e-4f) << "element by element";
    EXPECT_EQ(TransformInterpolation().evaluate(previous, current, 0.5f), current) << "unmatched";
}

TEST(FrameSchedule, IsEven) {
    const auto places = [](uint32_t source, uint32_t target, int frames) {
        FrameSchedule schedule;
        std::vector<float> all;
        for (int frame = 0; frame < frames; ++frame)
            for (const float place : schedule.next(source, target)) all.push_back(float(frame) + place);
        return all;
    };
    EXPECT_EQ(places(20, 60, 1), (std::vector<float>{20.0f / 60, 40.0f / 60, 1}));
    // 30 to 144 is 4.8 places a frame, so a frame gets 4 or 5; after 30 frames they must add up to
    // exactly 144.
    for (const auto& [source, target] : {std::pair{30u, 144u}, {20u, 75u}, {59u, 60u}}) {
        const std::vector<float> all = places(source, target, int(source));
        ASSERT_EQ(all.size(), target);
        for (size_t i = 0; i < all.size(); ++i)
            EXPECT_NEAR(all[i], float(i + 1) * float(source) / float(target), 1e-3f);
    }

    FrameSchedule schedule;
    // Stops between two even points, as 4.8 isn't whole, so there is a remainder to forget.
    schedule.next(30, 144);
    EXPECT_EQ(schedule.next(20, 60).size(), 3u) << "begins anew with other rates";
}
