/*
 * Feeds small made-up workloads to the vertex compute shaders and compares the buffers they write
 * with expected results. The large test fills one Vertices, binds its arrays to the shader's
 * slots, dispatches, then runs process on the CPU over the same arrays and compares vertex by
 * vertex within a tolerance. The others bind a few handwritten values and check one corner case
 * each: a vertex with a w of zero, edits to finished screen positions, and a depth test that lets
 * a triangle through or blanks it. Inputs and result buffers must be bound before run, and results
 * are read back after it.
 */
#include "tests/renderer/shaders/compute.hpp"

#include "renderer/shaders/gpu_records.hpp"

#include <cmath>
#include <random>

using namespace Ulvo;

namespace {

// The workload's arrays, as the recorder fills them.
struct Vertices {
    // Three values a vertex, so vertex i starts at i * 3. Position minus velocity is where the
    // vertex was in the previous frame.
    std::vector<int16_t> positions, velocities;
    std::vector<float> texcoords;
    // Four bytes a vertex. An unlit vertex reads them as unsigned colour and alpha; a lit one
    // reads the first three as a signed normal and still takes its alpha from the fourth.
    std::vector<uint8_t> colors; // or normals
    // One entry a vertex. viewProjIndices picks both a matrix and a viewport, so those two arrays
    // run in parallel. fogIndices counts from one, with 0 for no fog, and lookAtIndices keeps
    // flags in its low two bits and an index above them.
    std::vector<uint16_t> viewProjIndices, worldIndices, fogIndices, lightIndices, lookAtIndices;
    // How many lights from lightIndices on belong to the vertex, the ambient one at the end
    // included; 0 means unlit.
    std::vector<uint8_t> lightCounts;

    std::vector<RSPViewport> viewports;
    std::vector<RSPFog> fogs;
    std::vector<RSPLight> lights;
    std::vector<RSPLookAt> lookAts;
    std::vector<float4x4> viewProjs, worlds;

    uint32_t count() const { return uint32_t(worldIndices.size()); }
};

struct ProcessedVertex {
    // Screen x, y and depth, with the w of clip space kept in the fourth component.
    float4 position;
    float2 texcoord;
    float4 color;
};

// The console's geometry processor, one vertex at a time.
ProcessedVertex process(const Vertices& all, uint32_t i, float weight) {
    // Vectors are rows: a matrix keeps its translation in the last row, and position * world *
    // viewProj applies the world first.
    const float4x4 &world = all.worlds[all.worldIndices[i]], &viewProj = all.viewProjs[all.viewProjIndices[i]];
    const RSPViewport& viewport = all.viewports[all.viewProjIndices[i]];
    const auto component = [&](int axis) {
        // Weight 1 gives the position of this frame, 0 that of the previous one. Position 100 with
        // velocity 40 and weight 0.75 gives 100 - 40 * 0.25 = 90.
        return float(all.positions[i * 3 + axis]) - float(all.velocities[i * 3 + axis]) * (1 - weight);
    };
    const float4 position = float4{component(0), component(1), component(2), 1} * world, clip = position * viewProj;
    ProcessedVertex result;
    // y is negated because clip space points up and the screen down. With scale and translate at
    // 120, a clip.y / clip.w of 0.5 lands on row 60.
    result.position = {clip.x / clip.w * viewport.scale.x + viewport.translate.x,
                       -clip.y / clip.w * viewport.scale.y + viewport.translate.y,
                       clip.z / clip.w * viewport.scale.z + viewport.translate.z, clip.w};

    const uint8_t* bytes = &all.colors[i * 4];
    // Not normalised: random bytes give lengths up to about 1.75, which is one reason why the
    // products below are clamped.
    const float3 normal = float3{float(int8_t(bytes[0])), float(int8_t(bytes[1])), float(int8_t(bytes[2]))} / 127.0f;
    // Takes a direction from world space into the model's by its dot products with the rows of the
    // world matrix, so the normal itself can stay untransformed. Normalising removes the length
    // that scale and distance bring in; a zero direction stays zero instead of becoming NaN.
    const auto inModel = [&](float3 direction) {
        const float3 d{dot(xyz(world[0]), direction), dot(xyz(world[1]), direction), dot(xyz(world[2]), direction)};
        return length(d) > 0 ? d / length(d) : d;
    };
    result.color = float4{float(bytes[0]), float(bytes[1]), float(bytes[2]), float(bytes[3])} / 255.0f;
    if (const uint32_t count = all.lightCounts[i]) {
        const RSPLight* lights = &all.lights[all.lightIndices[i]];
        // The last light is ambient: its colour starts the sum and its posDir is not read. With a
        // count of 1 the loop does not run and this colour is all there is.
        float3 sum = lights[count - 1].col;
        for (uint32_t light = 0; light + 1 < count; light++) {
            // With kc set, posDir is a place in world space and the way runs from the vertex to
            // it; otherwise it is a direction already.
            const float3 way = lights[light].kc ? lights[light].posDir - xyz(position) : lights[light].posDir;
            sum = sum + lights[light].col * std::clamp(dot(normal, inModel(way)), 0.0f, 1.0f);
        }
        result.color = {std::min(sum.x, 1.0f), std::min(sum.y, 1.0f), std::min(sum.z, 1.0f), result.color.w};
    }
    if (all.fogIndices[i] > 0) {
        const RSPFog& fog = all.fogs[all.fogIndices[i] - 1];
        // A w of zero or less gives no usable quotient, so a depth of -1 stands in for it.
        const float depth = clip.w > 0 ? clip.z / clip.w : -1;
        // Fog replaces the alpha, whether the vertex is lit or not. With mul 4000 and offset
        // -3800, a depth of 0.98 gives 120, so alpha becomes 120 / 255, about 0.47.
        result.color.w = std::clamp(depth * fog.mul + fog.offset, 0.0f, 255.0f) / 255;
    }
    result.texcoord = {all.texcoords[i * 2], all.texcoords[i * 2 + 1]};
    // Nonzero means generated coordinates. Bit 1 chooses the arc cosine and the bits above it are
    // the index: 7 is look-at 1 with the arc cosine.
    if (const uint32_t lookAt = all.lookAtIndices[i]) {
        const auto generate = [&](float3 direction) {
            const float turn = std::clamp(dot(normal, inModel(direction)), -1.0f, 1.0f);
            // Both forms map a turn of -1, 0 and 1 to 0, 0.5 and 1, but the arc cosine follows the
            // angle evenly. The clamp keeps its argument in the range where it is defined.
            return (lookAt & 2 ? std::acos(-turn) / float(M_PI) : turn * 0.5f + 0.5f) / 64;
        };
        const RSPLookAt& vectors = all.lookAts[lookAt >> 2];
        result.texcoord = result.texcoord * float2{generate(vectors.x), generate(vectors.y)};
    }
    return result;
}

class VertexShaders : public ComputeTest {};

TEST_F(VertexShaders, DoWhatTheConsolesGeometryProcessorDoes) {
    std::mt19937 random(1);
    const auto number = [&](float from, float to) { return std::uniform_real_distribution<float>(from, to)(random); };
    // Braces evaluate from left to right, so the random draws happen in a fixed order.
    const auto vector = [&](float from, float to) {
        return float3{number(from, to), number(from, to), number(from, to)};
    };

    Vertices all;
    all.viewports = {{{160, 120, 0.499f}, {160, 120, 0.499f}}, {{80, 60, 0.25f}, {100, 90, 0.5f}}};
    // w becomes -z, so after the shift by -900 the vertices have a w above 500 and stay in front
    // of the camera. The second matrix of viewProjs only scales and leaves w at 1, the case
    // without perspective.
    const float4x4 perspective{{{1.3f, 0, 0, 0}, {0, 1.7f, 0, 0}, {0, 0, -1.02f, -1}, {0, 0, -20.2f, 0}}};
    all.viewProjs = {translationMatrix({0, 0, -900}) * perspective, scaleMatrix({0.003f, 0.004f, 0.001f})};
    // No change, an uneven scale with a shift, and a quarter turn with a scale of 0.3 and a shift.
    all.worlds = {identityMatrix,
                  scaleMatrix({0.5f, 2, 0.25f}) * translationMatrix({10, -20, 30}),
                  {{{0, 0.3f, 0, 0}, {-0.3f, 0, 0, 0}, {0, 0, 0.3f, 0}, {5, 6, 7, 1}}}};
    all.fogs = {{4000, -3800}, {-500, 200}};
    // A vertex starts at light 2 at most and has at most three, so the highest index read is 4.
    for (int i = 0; i < 6; i++) all.lights.push_back({.posDir = vector(-127, 127), .col = vector(0, 0.7f)});
    all.lights[1].kc = 1; // a place that shines without losing strength
    all.lookAts = {{{1, 0, 0}, {0, 1, 0}}, {{0.6f, 0.8f, 0}, {0, 0, 1}}};

    constexpr uint32_t count = 130; // more than two groups
    // The choices below repeat after 2, 3, 4 or 5 vertices, so their combinations repeat after 60,
    // and the 128 vertices that are checked hold each of them at least twice.
    for (uint32_t i = 0; i < count; i++) {
        for (int axis = 0; axis < 3; axis++) {
            all.positions.push_back(int16_t(number(-300, 300)));
            all.velocities.push_back(int16_t(number(-50, 50)));
        }
        for (int byte = 0; byte < 4; byte++) all.colors.push_back(uint8_t(random()));
        const bool generated = i % 5 >= 3;
        // For generated coordinates the input is a scale: 1984 times a result of at most 1 / 64
        // gives 0 to 31.
        for (int axis = 0; axis < 2; axis++) all.texcoords.push_back(generated ? 1984 : number(-10, 50));
        all.viewProjIndices.push_back(i % 2);
        all.worldIndices.push_back(i % 3);
        all.fogIndices.push_back(i % 3);
        all.lightCounts.push_back(i % 4);
        all.lightIndices.push_back(i % 3);
        // Vertex 3 gets 1 | 2 | 4 = 7, vertex 4 gets 1.
        all.lookAtIndices.push_back(generated ? 1 | (i & 2) | (i % 2) << 2 : 0);
    }

    RSPProcessDescriptorSet set(device.get());
    bindFormatted(set, set.srcPos, RenderFormat::R16_SINT, all.positions);
    bindFormatted(set, set.srcVel, RenderFormat::R16_SINT, all.velocities);
    bindFormatted(set, set.srcTc, RenderFormat::R32_FLOAT, all.texcoords);
    bindFormatted(set, set.srcCol, RenderFormat::R8_UINT, all.colors);
    // The same bytes once more, now read as signed, just as process takes both colour and normal
    // from one array.
    bindFormatted(set, set.srcNorm, RenderFormat::R8_SINT, all.colors);
    bindFormatted(set, set.srcViewProjIndices, RenderFormat::R16_UINT, all.viewProjIndices);
    bindFormatted(set, set.srcWorldIndices, RenderFormat::R16_UINT, all.worldIndices);
    bindFormatted(set, set.srcFogIndices, RenderFormat::R16_UINT, all.fogIndices);
    bindFormatted(set, set.srcLightIndices, RenderFormat::R16_UINT, all.lightIndices);
    bindFormatted(set, set.srcLightCounts, RenderFormat::R8_UINT, all.lightCounts);
    bindFormatted(set, set.srcLookAtIndices, RenderFormat::R16_UINT, all.lookAtIndices);
    bindStructured(set, set.rspViewportVector, all.viewports);
    bindStructured(set, set.rspFogVector, all.fogs);
    bindStructured(set, set.rspLightVector, all.lights);
    bindStructured(set, set.rspLookAtVector, all.lookAts);
    bindStructured(set, set.viewProjTransforms, all.viewProjs);
    bindStructured(set, set.worldTransforms, all.worlds);
    RenderBuffer* const positions = bindResult(set, set.dstPos, std::vector<float4>(count));
    RenderBuffer* const texcoords = bindResult(set, set.dstTc, std::vector<float2>(count));
    RenderBuffer* const colors = bindResult(set, set.dstCol, std::vector<float4>(count));

    constexpr uint32_t first = 2; // as if the others had been processed before
    const RSPProcessCB constants{first, count - first, 0.25f, 0.75f};
    // Rounded up to whole groups of 64: (130 + 63) / 64 = 3.
    run(library->rspProcess, {&set}, &constants, (count + 63) / 64);

    const auto gotPositions = readBuffer<float4>(positions, count), gotColors = readBuffer<float4>(colors, count);
    const auto gotTexcoords = readBuffer<float2>(texcoords, count);
    EXPECT_EQ(gotPositions[first - 1], float4{}) << "before the range";
    // Relative above 1 and absolute below: 160 may be off by 0.16, 0.5 by 0.001. A NaN from the
    // shader fails, since comparisons with it are false.
    const auto near = [](float got, float expected, float tolerance) {
        return std::abs(got - expected) <= tolerance * std::max(1.0f, std::abs(expected));
    };
    for (uint32_t i = first; i < count; i++) {
        const ProcessedVertex expected = process(all, i, constants.curFrameWeight);
        for (int axis = 0; axis < 4; axis++) {
            EXPECT_TRUE(near(gotPositions[i][axis], expected.position[axis], 1e-3f))
                << "position " << axis << " of vertex " << i;
            EXPECT_TRUE(near(gotColors[i][axis], expected.color[axis], 1e-3f))
                << "colour " << axis << " of vertex " << i;
        }
        EXPECT_TRUE(near(gotTexcoords[i].x, expected.texcoord.x, 1e-3f) &&
                    near(gotTexcoords[i].y, expected.texcoord.y, 1e-3f))
            << "texture coordinates of vertex " << i;
    }
}

TEST_F(VertexShaders, KeepAVertexInTheCamerasPlaneFinite) {
    RSPProcessDescriptorSet set(device.get());
    bindFormatted<int16_t>(set, set.srcPos, RenderFormat::R16_SINT, {10, 20, 0});
    bindFormatted<int16_t>(set, set.srcVel, RenderFormat::R16_SINT, {0, 0, 0});
    bindFormatted<float>(set, set.srcTc, RenderFormat::R32_FLOAT, {0, 0});
    bindFormatted<uint8_t>(set, set.srcCol, RenderFormat::R8_UINT, {0, 0, 0, 0});
    bindFormatted<uint8_t>(set, set.srcNorm, RenderFormat::R8_SINT, {0, 0, 0, 0});
    // The first matrix and viewport, no fog, no lights, no generated coordinates.
    for (const uint32_t index : {set.srcViewProjIndices, set.srcWorldIndices, set.srcFogIndices, set.srcLightIndices,
                                 set.srcLightCounts, set.srcLookAtIndices})
        bindFormatted<uint16_t>(set, index, RenderFormat::R16_UINT, {0});
    bindStructured<RSPViewport>(set, set.rspViewportVector, {{{160, 120, 0.5f}, {160, 120, 0.5f}}});
    bindStructured<RSPFog>(set, set.rspFogVector, {{}});
    bindStructured<RSPLight>(set, set.rspLightVector, {{}});
    bindStructured<RSPLookAt>(set, set.rspLookAtVector, {{}});
    // w becomes -z and z is 0, so the vertex gets the clip space position (10, 20, -10, 0), and a
    // plain division by w would not be finite.
    bindStructured<float4x4>(set, set.viewProjTransforms,
                             {{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, -1}, {0, 0, -10, 0}}}});
    bindStructured<float4x4>(set, set.worldTransforms, {identityMatrix});
    RenderBuffer* const positions = bindResult<float4>(set, set.dstPos, {{}});
    bindResult<float2>(set, set.dstTc, {{}});
    bindResult<float4>(set, set.dstCol, {{}});
    const RSPProcessCB constants{0, 1, 0, 1};
    run(library->rspProcess, {&set}, &constants, 1);

    // The raster shaders get the clip space position back.
    const float4 position = readBuffer<float4>(positions, 1)[0];
    // Undoes the viewport and the division. A stored w of 0 would give infinity times zero, a NaN,
    // and fail, so the shader has to divide by a w other than zero and store that same one.
    EXPECT_NEAR((position.x - 160) / 160 * position.w, 10, 0.1f);
    EXPECT_NEAR((120 - position.y) / 120 * position.w, 20, 0.1f);
}

TEST_F(VertexShaders, MoveVerticesOnTheScreen) {
    // Two signed halves in one word. Cutting y to 16 bits keeps its sign from running over into x:
    // pair(4, -8) is 0x0004FFF8.
    const auto pair = [](int x, int y) { return uint32_t(x) << 16 | uint16_t(y); };
    // Pairs of a target and a value, the target being vertex * 4 plus a kind. By the expected
    // values, kind 0 sets x and y in quarter pixels, kind 1 sets the depth in 65536ths, and kind 2
    // moves x and y by quarter pixels.
    std::vector<uint32_t> modifications{1 * 4 + 0,   pair(-40, 80), 2 * 4 + 1,     0x8000,    3 * 4 + 2,
                                        pair(4, -8), 1 * 4 + 0,     pair(20, -12), 1 * 4 + 1, 0x4000};
    RSPModifyDescriptorSet set(device.get());
    bindFormatted(set, set.srcModifyPos, RenderFormat::R32_UINT, modifications);
    RenderBuffer* const positions = bindResult(set, set.screenPos, std::vector<float4>(5, {10, 20, 0.75f, 2}));
    const RSPModifyCB constants{uint32_t(modifications.size() / 2)};
    run(library->rspModify, {&set}, &constants, 1);

    // Vertex 1 ends at (20 / 4, -12 / 4) with depth 0x4000 / 65536 = 0.25, and vertex 3 moves from
    // (10, 20) by (1, -2). These values are exact in binary, so plain equality works.
    const std::vector<float4> expected{
        {10, 20, 0.75f, 2}, {5, -3, 0.25f, 2}, {10, 20, 0.5f, 2}, {11, 18, 0.75f, 2}, {10, 20, 0.75f, 2}};
    EXPECT_EQ(readBuffer<float4>(positions, 5), expected) << "of two changes the later one holds";
}

TEST_F(VertexShaders, PassTrianglesOnWhileAVertexIsVisible) {
    const auto depth = makeTexture<float>(RenderFormat::D32_FLOAT, 4, 4, std::vector<float>(16, 0.5f));
    // Against a depth of 0.5 everywhere: in front, behind, outside the 4 x 4 texture at x 5, and
    // with a negative w. Just the first is visible.
    const std::vector<float4> vertices{{1, 1, 0.4f, 1}, {1, 1, 0.6f, 1}, {5, 1, 0.1f, 1}, {1, 1, 0.1f, -1}};
    const std::vector<uint32_t> faces{7, 8, 9, 10, 11, 12};
    for (uint32_t vertex = 0; vertex < vertices.size(); vertex++) {
        RSPVertexTestZDescriptorSet set(device.get());
        FramebufferDescriptorSet framebufferSet(device.get());
        framebufferSet.descriptorSet->setTexture(framebufferSet.gBackgroundDepth, depth.get(),
                                                 RenderTextureLayout::SHADER_READ);
        bindStructured(set, set.screenPos, vertices);
        bindStructured(set, set.srcFaceIndices, faces);
        // 99 marks the slots around the triangle, which have to stay untouched.
        RenderBuffer* const result = bindResult(set, set.dstFaceIndices, std::vector<uint32_t>(5, 99));
        // Three indices are read from index 2 on and written from index 1 on: 9, 10 and 11 go to
        // slots 1 to 3. A hidden vertex leaves zeros there, a triangle without area.
        const RSPVertexTestZCB constants{{1, 1}, vertex, 2, 1, 3};
        run(library->rspVertexTestZ, {&set, &framebufferSet}, &constants, 1);
        const std::vector<uint32_t> visible{99, 9, 10, 11, 99}, hidden{99, 0, 0, 0, 99};
        EXPECT_EQ(readBuffer<uint32_t>(result, 5), vertex == 0 ? visible : hidden) << "vertex " << vertex;
    }
}

} // namespace
