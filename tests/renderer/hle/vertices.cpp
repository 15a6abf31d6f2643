/*
 * Runs vertex, triangle and line commands on the RSP and checks what is recorded: vertex arrays,
 * tables of transforms and lights, face indices, draw calls and the image area that they touch.
 * Loading fills slots and appends vertices; drawing then names slots and appends face indices.
 * Matrices, fog and lights are stored with a vertex when it is loaded, while culling and the
 * grouping into draw calls follow the state at drawing time.
 */
#include "vertex_fixture.hpp"

using namespace Ulvo;

class Vertices : public VertexFixture {
protected:
    static constexpr uint32_t targetAddress = 0x50000; // of branches

    // Flushing moves the open draw call into the list. Something must have been drawn before,
    // since back() needs lists that aren't empty.
    DrawCall& lastDraw() {
        state.flushDrawCall();
        return state.currentPair().projections.back().drawCalls.back();
    }
};

TEST_F(Vertices, FitTheSlotsOrAreIgnored) {
    write(std::vector<Vertex>(256));
    // There are 256 slots, and a load that doesn't fit is dropped whole, not cut. Adding 8 to ~0u
    // - 7 overflows to 0, so comparing the plain sum with 256 would let it through.
    const struct {
        uint32_t first, count, recorded;
    } cases[] = {{240, 16, 16}, {250, 7, 0}, {0, 256, 256}, {1, 256, 0}, {256, 1, 0}, {~0u - 7, 8, 0}, {0, ~0u, 0}};
    for (const auto& c : cases) {
        const uint32_t before = recording.vertexCount();
        rsp.setVertices(vertexAddress, c.count, c.first);
        EXPECT_EQ(recording.vertexCount() - before, c.recorded) << c.first << " + " << c.count;
    }
}

TEST_F(Vertices, AreRecordedWithWhatTransformsThem) {
    const Vertex vertex{32, -16, 0, 64, -32, 0x11223344};
    write({vertex});
    rsp.setTexture(0, 0, true, 0x8000, 0xFFFF);
    rsp.setVertices(vertexAddress, 1, 0);
    // The pixel is (160 + 32, 120 + 16). s is 64 / 32 = 2, halved by the scale 0x8000; t is -1
    // times 0xFFFF / 0x10000, which is why it is compared with a tolerance.
    EXPECT_EQ(recording.screenPositions[0], (float4{192, 136, 511.0f / 1024, 0}));
    EXPECT_EQ(recording.texCoords[0].x, 1.0f);
    EXPECT_NEAR(recording.texCoords[0].y, -1.0f, 1e-4);
    EXPECT_EQ(recording.colors[0].a, 0x44);
    // The transform tables have an entry 0 already, so the first matrices in use get index 1.
    EXPECT_EQ(recording.worldIndices[0], 1);
    EXPECT_EQ(recording.viewProjIndices[0], 1);
    EXPECT_EQ(recording.fogIndices[0] + recording.lightCounts[0] + recording.lookAtIndices[0], 0);

    // Nothing changed: the tables stay as they are.
    rsp.setVertices(vertexAddress, 1, 0);
    EXPECT_EQ(recording.worldTransforms.size(), 2u);
    EXPECT_EQ(recording.viewTransforms.size(), 2u);

    rsp.setGeometryMode(GeometryMode::Fog | GeometryMode::Lighting | GeometryMode::TextureGen |
                        GeometryMode::TextureGenLinear);
    rsp.setLightCount(2);
    // Both loads have the same state, so the tables must hold one set for vertices 2 and 3: three
    // lights, one fog and one look-at entry.
    for (int i = 0; i < 2; ++i) rsp.setVertices(vertexAddress, 1, 0);
    EXPECT_EQ(recording.fogIndices[3], 1);
    EXPECT_EQ(recording.lightIndices[3], 0);
    EXPECT_EQ(recording.lightCounts[3], 3); // and the ambient light
    EXPECT_EQ(recording.lookAtIndices[3], 3);
    EXPECT_EQ(recording.rspLights.size(), 3u);
    EXPECT_EQ(recording.rspFogs.size() + recording.rspLookAts.size(), 2u);
}

TEST_F(Vertices, ForcedMatrixIsMadeFromTheProjection) {
    setMatrix({{{0.5, 0, 0, 0}, {0, 0.25, 0, 0}, {0, 0, 1, 0}, {1, 0, 0, 1}}}, load | projection);
    const float4x4 forced = {{{2, 0, 0, 0}, {0, 2, 0, 0}, {0, 0, 2, 0}, {0, 4, 0, 1}}};
    console.memory.writeMatrix(matrixAddress, forced);
    rsp.forceMatrix(matrixAddress);
    write({{}});
    rsp.setVertices(vertexAddress, 1, 0);
    rsp.setVertices(vertexAddress, 1, 0);
    ASSERT_EQ(recording.worldTransforms.size(), 2u);
    // A forced matrix replaces the whole product, but the recording keeps world and
    // view-projection apart. Their product is what has to match, and the second load must not add
    // another transform.
    EXPECT_LT(matrixAbsDifference(recording.worldTransforms[1] * recording.viewProjTransforms[1], forced), 1e-5f);
}

TEST_F(Vertices, InATriangleStayAsTheyWereDrawn) {
    loadTriangle();
    rsp.modifyVertex(0, 24, uint32_t(400) << 16 | 200); // not drawn yet, so it is changed itself
    EXPECT_EQ(recording.vertexCount(), 3u);
    rsp.drawIndexedTri(0, 1, 2);
    // A triangle refers to vertex 0 by now, so this change makes a copy, vertex 3, and the
    // following ones go to that copy. Positions are quarter pixels: -8 and 6 give -2 and 1.5. Slot
    // 256 is past the end and is ignored.
    rsp.modifyVertex(0, 24, uint32_t(uint16_t(-8)) << 16 | 6);
    rsp.modifyVertex(0, 28, 0x8000);
    rsp.modifyVertex(0, 16, 0x01020304);
    rsp.modifyVertex(0, 20, 32 << 16 | 64);
    rsp.modifyVertex(256, 24, 0);
    ASSERT_EQ(recording.vertexCount(), 4u);
    EXPECT_EQ(recording.faceIndices, (std::vector<uint32_t>{0, 1, 2}));
    EXPECT_EQ(recording.screenPositions[0].x, 100);
    EXPECT_EQ(recording.screenPositions[3], (float4{-2, 1.5, 0.5, 0}));
    EXPECT_EQ(recording.colors[3].b, 3);
    EXPECT_EQ(recording.texCoords[3], (float2{1, 2}));
    ASSERT_EQ(recording.positionModifiers.size(), 3u);
    // The code is the vertex's index times 4 plus the kind of change. The three entries are the
    // move before drawing and the two changes to the copy's position.
    EXPECT_EQ(recording.positionModifiers[2].code, 3u * 4 + VertexModification::ScreenZ);
}

TEST_F(Vertices, VelocityAndIndexedColors) {
    write({{10, 20, 30}}, 24);
    const int16_t before[] = {7, 21, 30};
    for (uint32_t i = 0; i < 3; ++i) console.memory.write16(vertexAddress + 16 + 2 * i, uint16_t(before[i]));
    rsp.setVerticesWithVelocity(vertexAddress, 1, 0);
    // The earlier position lies behind the vertex's 16 bytes, and velocity is the new one minus
    // the old: 10 - 7, 20 - 21 and 30 - 30.
    const VertexPosition velocity = recording.velocities[0];
    EXPECT_TRUE(velocity.x == 3 && velocity.y == -1 && velocity.z == 0);

    // These vertices take 12 bytes, and the low byte of the fourth half is the colour's offset in
    // bytes: 0x08 from 0x60000 on is 0x60008. The 0xAA above it has no effect.
    const uint16_t halves[] = {1, 2, 3, 0xAA08, 64, 32};
    for (uint32_t i = 0; i < 6; ++i) console.memory.write16(vertexAddress + 2 * i, halves[i]);
    console.memory.write32(0x60008, 0x11223344);
    rsp.setVertexColorBase(0x60000);
    rsp.setVerticesIndexedColor(vertexAddress, 1, 0);
    EXPECT_EQ(recording.positions[1].z, 3);
    EXPECT_EQ(recording.colors[1].g, 0x22);
}

TEST_F(Vertices, DepthDecidesBranches) {
    write({{0, 0, 0}});
    rsp.setVertices(vertexAddress, 1, 0); // halfway into the picture: at 511 of 1023
    const auto branches = [&](uint32_t slot, uint32_t depth) {
        Cursor cursor = console.at(FakeConsole::lists);
        rsp.branchZ(targetAddress, slot, depth, cursor);
        // A branch that is taken leaves the cursor one command before its target.
        return cursor == console.at(targetAddress) - 1;
    };
    EXPECT_FALSE(branches(0, 511 << 16));
    EXPECT_TRUE(branches(0, 512 << 16));
    for (const uint32_t slot : {1u, 256u, 2047u}) EXPECT_FALSE(branches(slot, ~0u)) << "nothing was loaded there";
    // Forcing overrides both the depth test and the check that the slot was loaded.
    rsp.setForceBranch(true);
    for (const uint32_t slot : {0u, 1u}) EXPECT_TRUE(branches(slot, 0));

    Cursor cursor = console.at(FakeConsole::lists);
    rsp.setForceBranch(false);
    // w is 1 and must be less than the limit, so 1 doesn't branch and 2 does.
    rsp.branchW(targetAddress, 0, 1, cursor);
    EXPECT_EQ(cursor, console.at(FakeConsole::lists));
    rsp.branchW(targetAddress, 0, 2, cursor);
    EXPECT_EQ(cursor, console.at(targetAddress) - 1);
}

TEST_F(Vertices, TrianglesShareADrawCallUntilTheStateChanges) {
    loadTriangle();
    rsp.drawIndexedTri(0, 1, 2);
    rsp.drawIndexedTri(0, 1, 2);
    rsp.setGeometryMode(cullBack);
    // Two changes without a triangle between them lead to one new draw call, not two.
    rsp.setGeometryMode(0);
    rsp.drawIndexedTri(0, 1, 2);
    EXPECT_EQ(lastDraw().triangleCount, 1u);
    EXPECT_EQ(state.currentPair().projections.back().drawCalls.front().triangleCount, 2u);
    EXPECT_EQ(lastDraw().minWorldIndex, 1);
    EXPECT_EQ(lastDraw().maxWorldIndex, 1);

    // With both faces culled the triangle can't show, and the count stays at the two draw calls
    // from before.
    rsp.setGeometryMode(cullFront | cullBack);
    rsp.drawIndexedTri(0, 1, 2);
    rsp.setForceBranch(true);
    EXPECT_EQ(recording.drawCallCount, 2u);
}

TEST_F(Vertices, OnlyVisibleTrianglesChangeTheImage) {
    loadTriangle();
    const FixedRect all{128 * 4, 88 * 4, 192 * 4, 152 * 4};
    rsp.setGeometryMode(cullBack);
    rsp.drawIndexedTri(2, 1, 0); // seen from behind, though the GPU still decides
    EXPECT_TRUE(state.currentPair().drawnColorRect.isNull());
    EXPECT_EQ(recording.faceIndices.size(), 3u);
    rsp.drawIndexedTri(0, 1, 2);
    EXPECT_EQ(state.currentPair().drawnColorRect, all);
    EXPECT_TRUE(state.currentPair().drawnDepthRect.isNull());
    rsp.setOtherMode(0, OtherModeL::DepthUpdate);
    rsp.drawIndexedTri(0, 1, 2);
    EXPECT_EQ(state.currentPair().drawnDepthRect, all);

    // The other faces are drawn by turning them round.
    rsp.modifyGeometryMode(~cullBack, cullFront);
    // Reversing the order lets back-face culling do the work of front-face culling, so 2, 1, 0 is
    // recorded as 0, 1, 2.
    rsp.drawIndexedTri(2, 1, 0);
    EXPECT_EQ((std::vector(recording.faceIndices.end() - 3, recording.faceIndices.end())), (std::vector{0u, 1u, 2u}));
}

TEST_F(Vertices, BesideTheConsolesPictureDrawTheNearestColumn) {
    UserConfiguration wide;
    // The image ends at column 320. Once the aspect ratio is expanded the triangle may show, so it
    // has to count as drawn: the rectangle takes its rows, 90 to 120, and the image's last column.
    write({{170, 0}, {200, 0}, {170, 30}}); // right of the picture, from 330 on
    rsp.setVertices(vertexAddress, 3, 0);
    rsp.drawIndexedTri(0, 1, 2);
    EXPECT_TRUE(state.currentPair().drawnColorRect.isNull());
    wide.aspectRatio = AspectRatioMode::Expand;
    state.core.userConfig = &wide;
    rsp.drawIndexedTri(0, 1, 2);
    EXPECT_EQ(state.currentPair().drawnColorRect, (FixedRect{319 * 4, 90 * 4, 320 * 4, 120 * 4}));
}

TEST_F(Vertices, OfAnotherRecordingAreNotDrawn) {
    loadTriangle();
    WorkloadDrawData next;
    state.startRecording(next);
    // The slots still refer to vertices of the earlier recording, whose indices would mean nothing
    // in this one, so these commands must add nothing.
    rsp.drawIndexedTri(0, 1, 2);
    rsp.drawIndexedTri(0, 1, 2, true);
    rsp.drawIndexedLine(0, 1, 2, 0);
    rsp.vertexTestZ(0);
    rsp.endVertexTestZ();
    rsp.modifyVertex(0, 16, 0);
    state.flushDrawCall();
    EXPECT_EQ(next.drawCallCount + next.vertexCount(), 0u);

    // But what they are loaded under is still there.
    loadTriangle();
    rsp.drawIndexedTri(0, 1, 2);
    EXPECT_EQ(next.screenPositions[0], (float4{128, 88, 511.0f / 1024, 0}));
    EXPECT_EQ(next.worldIndices[0], 1);
    EXPECT_EQ(next.viewProjIndices[0], 1);
    EXPECT_EQ(next.worldTransforms[1], identityMatrix);
}

TEST_F(Vertices, WithoutAPlaceOnTheScreenDoNoHarm) {
    setMatrix({}, load | projection); // w is 0 for all of them
    loadTriangle(INT16_MAX);
    rsp.drawIndexedTri(0, 1, 2);
    rsp.drawIndexedLine(0, 1, 2, 0);
    state.flushDrawCall();
    EXPECT_EQ(recording.drawCallCount, 1u);
    const FixedRect drawn = state.currentPair().drawnColorRect, picture{0, 0, 320 * 4, 240 * 4};
    // Dividing by a w of 0 must not produce an area that reaches outside the picture; having no
    // area is fine too.
    EXPECT_TRUE(drawn.isNull() || picture.contains(drawn));
}

TEST_F(Vertices, AtTheEyeHideNoneOfTheOthers) {
    // This makes w equal to z, so the vertex at the origin has w = 0 and no place on the screen.
    // The others do: (0, 0, 64) is at (160, 120), and (64, 32, 64) at (160 + 128, 120 - 64) =
    // (288, 56). The drawn area must contain their box.
    float4x4 perspective = identityMatrix;
    perspective[2].w = 1;
    perspective[3].w = 0;
    setMatrix(perspective, load | projection);
    loadVertices({{0, 0, 0}, {0, 0, 64}, {64, 32, 64}});
    rsp.drawIndexedTri(0, 1, 2);
    EXPECT_TRUE(state.currentPair().drawnColorRect.contains({160 * 4, 56 * 4, 288 * 4, 120 * 4}));
}

TEST_F(Vertices, Lines) {
    // Returns the screen positions of the corners that one line appends: six for its two
    // triangles, or none if it is left out. The line is 1.5 pixels wide plus half of width.
    const auto corners = [&](std::vector<Vertex> ends, uint8_t width) {
        write(ends);
        rsp.setVertices(vertexAddress, 2, 0);
        const size_t before = recording.faceIndices.size();
        rsp.drawIndexedLine(0, 1, 1, width);
        std::vector<float2> result;
        for (size_t i = before; i < recording.faceIndices.size(); ++i) {
            const float4 p = recording.screenPositions[recording.faceIndices[i]];
            result.push_back({p.x, p.y});
        }
        return result;
    };
    // From (160, 120) to the right, three quarters of a pixel to each side; then straight down.
    EXPECT_EQ(corners({{0, 0}, {20, 0}}, 0),
              (std::vector<float2>{
                  {160, 119.25}, {160, 120.75}, {180, 120.75}, {160, 119.25}, {180, 120.75}, {180, 119.25}}));
    EXPECT_EQ(corners({{0, 0}, {0, -20}}, 1),
              (std::vector<float2>{{159, 120}, {161, 120}, {161, 140}, {159, 120}, {161, 140}, {159, 140}}));
    // Upwards, the triangles start at the line's lower end, which is its first.
    EXPECT_EQ(corners({{0, 0}, {0, 20}}, 1)[0], (float2{161, 120}));

    // Shortened where it leaves the guard band, four times the half screen.
    const auto cut = corners({{0, 0}, {1024, 0}}, 0);
    ASSERT_EQ(cut.size(), 6u);
    // Half the screen is 128 pixels in this viewport, so the band ends 4 * 128 = 512 to the right
    // of the centre. The next line has both ends beyond that and is dropped.
    EXPECT_EQ(cut[2], (float2{160 + 512, 120.75}));
    EXPECT_TRUE(corners({{600, 0}, {700, 0}}, 0).empty());

    // The new end has the old one's fog.
    write({{0, 0}, {1024, 0}});
    rsp.setVertices(vertexAddress, 1, 0);
    rsp.setGeometryMode(GeometryMode::Fog);
    rsp.setVertices(vertexAddress + 16, 1, 1);
    // The first end was loaded without fog and the second with it. The second is outside the guard
    // band, so a new vertex takes its place. In the last triangle one corner is at the start and
    // two are at that new end.
    rsp.clearGeometryMode(GeometryMode::Fog);
    rsp.drawIndexedLine(0, 1, 1, 0);
    const auto lastCorners = std::span(recording.faceIndices).last(3);
    EXPECT_EQ(recording.fogIndices[lastCorners[0]], 0);
    for (const uint32_t corner : lastCorners.last(2)) EXPECT_EQ(recording.fogIndices[corner], 1);

    // Lines have no back, and flat ones the colour of the vertex that was named.
    rsp.modifyGeometryMode(~smooth, cullFront | cullBack);
    write({{0, 0, 0, 0, 0, 0x000000FF}, {20, 0, 0, 0, 0, 0x00FF0080}});
    rsp.setVertices(vertexAddress, 2, 0);
    rsp.drawIndexedLine(0, 1, 1, 0);
    // A line adds four vertices and its last index names the fourth, so 3 less is the first, at
    // the line's start. Green comes from the named vertex 1, but alpha is the start's own 0xFF,
    // not the 0x80 of vertex 1.
    const VertexColor color = recording.colors[recording.faceIndices.back() - 3];
    EXPECT_EQ(color.g, 0xFF);
    EXPECT_EQ(color.a, 0xFF);
    // Drawing a line must leave the cull bits of the geometry mode as they were.
    EXPECT_EQ(rsp.geometryMode() & (cullFront | cullBack), cullFront | cullBack);
}
