/*
 * Builds frames of a single triangle and asks findDrawCalls what lies under a point of a 320 by
 * 240 picture, so that the answer is either the one draw call or none.
 */
#include "renderer/inspector/debugger.hpp"

#include <gtest/gtest.h>

#include <array>

using namespace Ulvo;

TEST(DrawCallsUnderTheMouse, AreThoseThatAreSeenThere) {
    using Triangle = std::array<float3, 3>; // to the right, up and ahead of the camera
    // Divided by a w of -5, the corners of behind land where the wall's do, at (-128, 336), (448,
    // 336) and (160, -96), so just the sign of w tells the two apart.
    const Triangle wall{{{-9, -9, 5}, {9, -9, 5}, {0, 9, 5}}}, behind{{{-9, 9, -5}, {9, 9, -5}, {0, -9, -5}}};
    // Its divided corners span y from 96 to 144, yet y = 200 shows the floor 1.5 ahead (120 + 120
    // / 1.5), and y = 130 would be 12 ahead, past its end at 5.
    const Triangle floor{{{-10, -1, 5}, {10, -1, 5}, {0, -1, -5}}}; // goes on below the camera
    const struct {
        const char* what;
        Triangle triangle;
        float2 point;
        bool isFound;
    } cases[]{
        {"a wall", wall, {160, 120}, true},
        {"beside it", wall, {310, 20}, false},
        {"what is behind the camera", behind, {160, 120}, false},
        {"the floor at the camera's feet", floor, {160, 200}, true},
        {"above it", floor, {160, 130}, false},
    };
    for (const auto& c : cases) {
        WorkloadDrawData frame;
        frame.startFramebufferPair(0x1000, 0, 2, 320, 0);
        frame.currentFramebufferPair().addProjection(0, ProjectionType::Perspective);
        DrawCall call;
        call.triangleCount = 1;
        frame.currentFramebufferPair().addDrawCall(call);
        for (const float3& corner : c.triangle) {
            const float w = corner.z;
            frame.faceIndices.push_back(uint32_t(frame.clipPositions.size()));
            frame.clipPositions.push_back({corner.x, corner.y, w - 1, w});
            frame.screenPositions.push_back(
                {160 + 160 * corner.x / w, 120 - 120 * corner.y / w, 0.5f + 0.5f * (w - 1) / w, 0});
        }
        EXPECT_EQ(findDrawCalls(frame, c.point).size(), c.isFound) << c.what;
    }
}
