/*
 * Changes the RSP state directly and then loads a vertex, because transforms, viewports, lights
 * and look-at vectors are recorded along with vertices. A change that no vertex follows would not
 * show up in the recording. The tests read the newest entry with back(), or count entries from the
 * start of the recording when they compare several states. Other modes are the exception: they are
 * read from the RDP state without a vertex.
 */
#include "vertex_fixture.hpp"

using namespace Ulvo;

/// What the next vertices are recorded with.
class GeometryState : public VertexFixture {
protected:
    // Loads one vertex to have the current matrix recorded. The result refers into the recording,
    // so a caller that goes on to load vertices should keep a copy, as the test of addresses does.
    const float4x4& recordedWorld() {
        loadVertices({{}});
        return recording.worldTransforms.back();
    }
    std::pair<float4x4, float4x4> recordedViewAndProjection() {
        loadVertices({{}});
        return {recording.viewTransforms.back(), recording.projTransforms.back()};
    }
};

TEST_F(GeometryState, ProjectionsAreTakenApartWhereTheyCanBe) {
    const float4x4 perspective = {{{2, 0, 0, 0}, {0, 2, 0, 0}, {0, 0, -1, -1}, {0, 0, -2, 0}}};
    // 0.8 and 0.6 form a pure rotation, since their squares add up to 1. Together with a shift of
    // -5 this is a view that can be separated from a perspective.
    const float4x4 view = {{{0.8f, 0, 0.6f, 0}, {0, 1, 0, 0}, {-0.6f, 0, 0.8f, 0}, {0, 0, -5, 1}}};

    setMatrix(perspective, load | projection);
    EXPECT_EQ(recordedViewAndProjection(), std::pair(identityMatrix, perspective));
    EXPECT_EQ(rsp.currentProjectionType(), ProjectionType::Perspective);

    setMatrix(view, projection); // in front of it
    // Taking a product apart involves rounding, so the parts are compared by the sum of their
    // differences and not for equality.
    const auto isTakenApart = [&] {
        const auto [v, p] = recordedViewAndProjection();
        return matrixAbsDifference(v, view) + matrixAbsDifference(p, perspective) < 1e-3f;
    };
    EXPECT_TRUE(isTakenApart());
    setMatrix(view * perspective, load | projection); // both at once
    EXPECT_TRUE(isTakenApart());

    setMatrix(uniformScaleMatrix(0.5f), load | projection);
    EXPECT_EQ(rsp.currentProjectionType(), ProjectionType::Orthographic);
}

TEST_F(GeometryState, MatrixStack) {
    const float4x4 a = translationMatrix({1, 0, 0}), b = translationMatrix({0, 2, 0});
    setMatrix(a, load);
    setMatrix(b, push);
    EXPECT_EQ(recordedWorld(), translationMatrix({1, 2, 0}));
    // Only one matrix was pushed. Popping three must stop at the bottom entry, which is a.
    rsp.popModelView(3);
    EXPECT_EQ(recordedWorld(), a);
    for (int i = 0; i < 40; ++i) setMatrix(b, push | load); // deeper than there is room for
    // Coming back to a after 31 steps means that the stack has no more than 32 entries and that
    // the surplus pushes have left the bottom one alone.
    rsp.popModelView(31);
    EXPECT_EQ(recordedWorld(), a);
}

TEST_F(GeometryState, InsertedMatrixElements) {
    // The word holds two neighbouring elements, 3 and 4. The fractions lie 32 bytes further on,
    // where 0x8000 adds a half to the first, which gives 3.5 and 4. Offsets that cross into the
    // next row or lie past the matrices must change nothing, so the second row stays that of the
    // identity.
    rsp.insertMatrix(uint16_t(-128), 0x0003'0004); // integers of the modelview matrix
    rsp.insertMatrix(uint16_t(-128 + 32), 0x8000'0000);
    rsp.insertMatrix(uint16_t(-128 + 6), 0xFFFF'FFFF); // would leave its row
    rsp.insertMatrix(200, 0xFFFF'FFFF);
    rsp.setModelViewProjDirty(true);
    EXPECT_EQ(recordedWorld()[0], (float4{3.5, 4, 0, 0}));
    EXPECT_EQ(recordedWorld()[1], (float4{0, 1, 0, 0}));

    setMatrix(identityMatrix, load | projection);
    // Loading a vertex first has the new projection worked in before the product is altered. As
    // the projection is the identity, the altered product can be read back as the world matrix.
    // Byte 24 is element 12, the first of the last row.
    recordedWorld();
    rsp.insertMatrix(24, 0x0007'0000); // the product of both
    EXPECT_EQ(recordedWorld()[3].x, 7);
}

TEST_F(GeometryState, ViewportsFollowTheirOrigin) {
    rsp.setViewportAlign(128, 0, 8);
    // The viewport's centre is in quarter pixels: 640 and 480 are 160 and 120. The origin of 128
    // moves it by 40 pixels, and the offset of 8 quarter pixels by 2.
    setViewport({512, 512, 511, 0, 640, 480, 511, 0});
    loadVertices({{}});
    EXPECT_EQ(recording.screenPositions.back().x, 160 + 160 / 4);
    EXPECT_EQ(recording.screenPositions.back().y, 120 + 2);
    EXPECT_EQ(recording.viewportOrigins.back(), 128);
}

TEST_F(GeometryState, Lights) {
    constexpr uint32_t lightAddress = 0x43000;
    // Read as a directional light, the third word starts with the signed bytes -1, -2 and 0. Read
    // as a point light, the third and fourth words hold the 16-bit position -2, 5 and 16, while 2,
    // 3 and 4 come from the last bytes of the first two words and the third byte of the fourth.
    const uint32_t words[] = {0xFF008002, 0x00FF0003, 0xFFFE0005, 0x00100400};
    for (uint32_t i = 0; i < 4; ++i) console.memory.write32(lightAddress + 4 * i, words[i]);
    rsp.setGeometryMode(GeometryMode::Lighting);
    rsp.setLight(0, lightAddress);
    rsp.setLightColor(1, 0x33333300);
    // Eight lights are recorded at most, so 8 is the first index past them. None of these calls
    // may alter lights 0 and 1.
    for (const uint32_t nowhere : {8u, 2730u, ~0u}) {
        rsp.setLight(nowhere, lightAddress);
        rsp.setLightColor(nowhere, 0);
    }
    rsp.setLightCount(0xFF); // more than there are
    loadVertices({{}});
    ASSERT_EQ(recording.rspLights.size(), 8u);
    const RSPLight directional{.posDir = {-1, -2, 0}, .col = {1, 0, 128.0f / 255}, .colc = {0, 1, 0}};
    EXPECT_EQ(recording.rspLights[0], directional);
    EXPECT_EQ(recording.rspLights[1].col, (float3{0.2f, 0.2f, 0.2f}));

    // The same bytes are a point light where the microcode has them.
    GBI gbi = *console.interpreter.currentGBI;
    // This is a copy, so the manager's own entry keeps its setting. The light isn't set again: its
    // bytes from before have to serve for the new reading.
    gbi.pointLighting = true;
    rsp.setGBI(gbi);
    rsp.setGeometryMode(GeometryMode::PointLighting);
    rsp.setLightCount(1);
    loadVertices({{}});
    const RSPLight point{.posDir = {-2, 5, 16}, .col = directional.col, .colc = {0, 1, 0}, .kc = 2, .kl = 3, .kq = 4};
    EXPECT_EQ(recording.rspLights[8], point);

    rsp.setGeometryMode(GeometryMode::TextureGen);
    // A direction of 5 along z is recorded with length 1. A direction of zero has no length to
    // divide by and stays zero.
    console.memory.write32(lightAddress + 8, 0x00000500);
    rsp.setLookAt(false, lightAddress);
    console.memory.write32(lightAddress + 8, 0);
    rsp.setLookAt(true, lightAddress);
    loadVertices({{}});
    EXPECT_EQ(recording.rspLookAts[0], (RSPLookAt{{0, 0, 1}, {0, 0, 0}}));
}

TEST_F(GeometryState, OtherModeFields) {
    // Starts from a low half full of ones, so that cleared bits can be seen. Length 2 at shift 4
    // covers the mask 0x30; putting 0x10 there leaves 0xFFFFFFDF. Lengths of 32 and more replace
    // the whole half, and a shift past its end changes nothing.
    const auto result = [&](uint32_t length, uint32_t shift, uint32_t data) {
        rsp.setOtherMode(0, ~0u);
        rsp.setOtherModeL(length, shift, data);
        return uint32_t(state.rdp.otherMode);
    };
    EXPECT_EQ(result(2, 4, 0x10), 0xFFFFFFDFu);
    EXPECT_EQ(result(32, 0, 5), 5u);
    EXPECT_EQ(result(256, 0, 5), 5u);
    EXPECT_EQ(result(8, 255, 0), ~0u);

    rsp.setOtherMode(1, 2);
    rsp.pushOtherMode();
    rsp.setOtherMode(3, 4);
    rsp.popOtherMode();
    EXPECT_EQ(state.rdp.otherMode, uint64_t(1) << 32 | 2);
}

TEST_F(GeometryState, TransformGroups) {
    rsp.setTransformGroup({.id = 7, .editable = 1}, false, false);
    loadVertices({{}});
    rsp.setTransformGroup({.id = 8}, true, false);
    setMatrix(identityMatrix, load);
    loadVertices({{}});
    // Popping more groups than were pushed ends at the first one, 7.
    rsp.popTransformGroup(9, false);
    setMatrix(identityMatrix, load);
    loadVertices({{}});
    const auto group = [&](size_t world) -> const TransformGroup& {
        return recording.transformGroups[recording.worldGroupIndices[world]];
    };
    EXPECT_EQ(group(1).id, 7u);
    EXPECT_EQ(group(2).id, 8u);
    EXPECT_EQ(group(3).id, 7u);

    // An edit changes the position but doesn't bring its id along: the group remains 7 although 99
    // is passed.
    rsp.editTransformGroups(matrixAddress, {.id = 99, .position = 0}, false);
    EXPECT_EQ(group(1), (TransformGroup{.id = 7, .position = 0}));
    EXPECT_EQ(group(2), TransformGroup{.id = 8}); // doesn't allow it
}

TEST_F(GeometryState, AddressesOutsideTheMemoryAreIgnored) {
    state.setExtendedAddressing(true);
    const float4x4 before = recordedWorld();
    // The second address is that of the last word in memory. It starts inside, but what is read
    // from there would run past the end.
    for (const uint32_t address : {0xFFFFFFFFu, 0x80000000 + consoleMemorySize - 4}) {
        rsp.setMatrix(address, load);
        rsp.forceMatrix(address);
        rsp.setViewport(address);
        rsp.setLight(0, address);
        rsp.setLookAt(true, address);
        rsp.setVertexColorBase(address);
        const uint32_t vertices = recording.vertexCount();
        rsp.setVertices(address, 1, 0);
        rsp.setVerticesWithVelocity(address, 1, 0);
        // The vertices themselves are in memory here; it is the colour base set above that lies
        // outside.
        rsp.setVerticesIndexedColor(vertexAddress, 1, 0);
        EXPECT_EQ(recording.vertexCount(), vertices);
    }
    EXPECT_EQ(recordedWorld(), before);
}
