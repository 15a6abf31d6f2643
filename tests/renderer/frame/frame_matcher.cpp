/*
 * Tests how the matcher finds, for each thing and view of a frame, its counterpart in the frame
 * before, and what is blended from that. Small hand-made frames fill the same draw data that the
 * game's commands would. A matcher carries the last frame along, so the order of its match() calls
 * is the order of the frames, and its first frame finds nothing.
 */
#include "renderer/frame/interpolated_transforms.hpp"

#include <cmath>
#include <gtest/gtest.h>

using namespace Ulvo;

namespace {

/// A frame as the game records it: things of one triangle each, all seen by one camera.
struct Frame : WorkloadDrawData {
    struct Thing {
        float3 position;
        TransformGroup group{};
        uint32_t geometryMode = 0;
        float textureS = 0; // where its tile begins, in quarter texels
        VertexPosition corner{};
    };

    explicit Frame(const std::vector<Thing>& things) {
        startFramebufferPair(0x100000, 0, 2, 320, 0);
        projTransforms.push_back(uniformScaleMatrix(0.001f));
        // With w at 1 the projection just shrinks the scene: x = 100 becomes 0.1.
        projTransforms.back()[3].w = 1;
        viewTransforms.push_back(identityMatrix);
        viewProjTransforms.push_back(projTransforms.back());
        viewProjGroupIndices.push_back(0);
        rspViewports.emplace_back();
        FramebufferPair& pair = currentFramebufferPair();
        pair.addProjection(1, ProjectionType::Perspective);
        for (const Thing& thing : things) {
            // Taken before the transform is added, so it is the index this thing is about to get.
            // The group index, first vertex and tile index below depend on the same order.
            const uint16_t world = uint16_t(worldTransforms.size());
            worldTransforms.push_back(translationMatrix(thing.position));
            worldGroupIndices.push_back(uint32_t(transformGroups.size()));
            transformGroups.push_back(thing.group);
            worldFirstVertices.push_back(vertexCount());
            // All three vertices share one point. Things with different corners therefore differ
            // in shape, wherever they stand.
            positions.insert(positions.end(), 3, thing.corner);
            // There has to be one velocity for each position, which the matcher fills in for
            // models that change.
            velocities.resize(positions.size());
            pair.addDrawCall({.minWorldIndex = world,
                              .maxWorldIndex = world,
                              .triangleCount = 1,
                              .rdpTileIndex = uint32_t(rdpTiles.size()),
                              .rdpTileCount = 1,
                              .geometryMode = thing.geometryMode});
            // The tile spans 124 quarter texels from its first to its last, which are 32 texels,
            // and it repeats after 32 as well.
            rdpTiles.push_back({.masks = 32, .maskt = 32, .uls = thing.textureS, .lrs = thing.textureS + 124});
            drawCallTiles.emplace_back();
        }
    }
};

using Things = std::vector<Frame::Thing>;

/// Which of the last frame's things each one is taken for; -1 for none.
std::vector<int> match(FrameMatcher& matcher, Frame& frame) {
    matcher.match(frame);
    std::vector<int> found;
    for (size_t i = 1; i < matcher.frame().worlds.size(); ++i)
        found.push_back(int(matcher.frame().worlds[i].previousIndex.value_or(0)) - 1);
    return found;
}

} // namespace

TEST(FrameMatcher, TellsThingsApart) {
    // The first two are tied to their ids even where positions say otherwise. The group for many
    // leaves its order at the default, so things that share id 9 are told apart by place. Id 0 is
    // not matched at all.
    const TransformGroup seven{.id = 7, .order = 0}, eight{.id = 8, .order = 0}, never{.id = 0}, many{.id = 9};
    const struct {
        const char* what;
        Things before, now;
        std::vector<int> found;
    } cases[] = {
        {"the nearest", {{{0, 0, 0}}, {{100, 0, 0}}}, {{{98, 0, 0}}, {{2, 0, 0}}}, {1, 0}},
        {"by their shapes",
         {{.position = {0, 0, 0}, .corner = {1}}, {.position = {9, 0, 0}, .corner = {2}}},
         {{.position = {0, 0, 0}, .corner = {2}}, {.position = {9, 0, 0}, .corner = {1}}},
         {1, 0}},
        {"another kind of draw", {{{0, 0, 0}, {}, 1}}, {{{0, 0, 0}, {}, 2}}, {-1}},
        {"by their ids", {{{0, 0, 0}, seven}, {{9, 0, 0}, eight}}, {{{0, 0, 0}, eight}, {{9, 0, 0}, seven}}, {1, 0}},
        {"one id for many", {{{0, 0, 0}, many}, {{9, 0, 0}, many}}, {{{9, 0, 0}, many}, {{0, 0, 0}, many}}, {1, 0}},
        {"never", {{{0, 0, 0}, never}}, {{{0, 0, 0}, never}}, {-1}},
        {"more than before", {{{0, 0, 0}}}, {{{50, 0, 0}}, {{1, 0, 0}}}, {-1, 0}},
    };
    // In the last case two things compete for one: the thing 1 unit away gets it, the one 50 away
    // gets none, as nothing is given out twice.
    for (const auto& c : cases) {
        Frame before(c.before), now(c.now);
        FrameMatcher matcher;
        EXPECT_EQ(match(matcher, before), std::vector<int>(c.before.size(), -1)) << c.what;
        EXPECT_EQ(match(matcher, now), c.found) << c.what;
    }
}

TEST(FrameMatcher, TellsViewsApart) {
    /// Players beside each other on the screen, who look at one thing from these sides.
    struct Views : WorkloadDrawData {
        explicit Views(const std::vector<float>& angles) {
            constexpr float distance = 10;
            startFramebufferPair(0x100000, 0, 2, 320, 0);
            for (const float angle : angles) {
                const float s = std::sin(angle), c = std::cos(angle);
                const uint32_t index = uint32_t(viewTransforms.size());
                // The camera circles the origin, which it sees at w = 10 from any angle. z is w -
                // 0.5 throughout.
                viewTransforms.push_back(
                    {{{c, 0, s, s}, {0, 1, 0, 0}, {-s, 0, c, c}, {0, 0, 0.95f * distance, distance}}});
                projTransforms.push_back(identityMatrix);
                viewProjTransforms.push_back(viewTransforms.back());
                viewProjGroupIndices.push_back(0);
                // Each view has a viewport of its own, which tells the players apart when their
                // cameras trade angles.
                rspViewports.push_back({.translate = {float(index), 0, 0}});
                currentFramebufferPair().addProjection(index, ProjectionType::Perspective);
            }
        }
    };
    // A turn of 0.3 still counts as the same view, one of 0.7 as a cut. Players who swap angles
    // keep their own viewports, and these decide.
    const struct {
        const char* what;
        std::vector<float> before, now;
        std::vector<uint32_t> found; // 0 for none
    } cases[] = {{"a step aside", {0}, {0.3f}, {1}},
                 {"another side", {0}, {0.7f}, {0}},
                 {"players who change places", {0, 0.3f}, {0.3f, 0}, {1, 2}}};
    for (const auto& c : cases) {
        Views before(c.before), now(c.now);
        FrameMatcher matcher;
        matcher.match(before);
        matcher.match(now);
        for (size_t i = 0; i < c.found.size(); ++i)
            EXPECT_EQ(matcher.frame().views[i + 1].previousIndex.value_or(0), c.found[i]) << c.what;
    }
}

TEST(FrameMatcher, BlendsScrollingTextures) {
    // Four texels a frame, and round again where the texture repeats.
    FrameMatcher matcher;
    std::vector<float> shown;
    // Growing the vector moves the pointers, not the frames, so each frame keeps its address until
    // the test ends.
    std::vector<std::unique_ptr<Frame>> frames;
    for (const float s : {96, 112, 0, 16, 16}) {
        Frame& frame = *frames.emplace_back(std::make_unique<Frame>(Things{{.textureS = s}}));
        matcher.match(frame);
        if (frames.size() == 1) continue;
        const BlendedParts blended = blendFrame(frame, &matcher, {0, 0.5f}, 1);
        // If no tile moved, there are no blended ones and the frame's own are used. Halfway from
        // 96 to 112 is 104. The step from 112 to 0 crosses the repeat of 128 quarter texels, so it
        // starts from 112 - 128 = -16 and gives -8.
        shown.push_back((blended.tiles ? frame.blendedTiles : frame.rdpTiles)[0].uls);
    }
    EXPECT_EQ(shown, (std::vector<float>{104, -8, 8, 16}));
}

TEST(FrameMatcher, BlendsModelsThatChangeTheirShape) {
    const TransformGroup changing{.vertex = 1};
    // The group asks for its vertices to be blended; z jumps across nearly the whole 16-bit range.
    Frame before({{.group = changing, .corner = {10, 20, -32768}}}), now({{.group = changing, .corner = {13, 20, 1}}});
    FrameMatcher matcher;
    matcher.match(before);
    EXPECT_FALSE(matcher.frame().movesVertices);
    matcher.match(now);
    EXPECT_TRUE(matcher.frame().movesVertices);
    for (const VertexPosition& velocity : now.velocities) {
        EXPECT_EQ(velocity.x, 3);
        EXPECT_EQ(velocity.y, 0);
        // 1 - (-32768) is 32769, which wraps to -32767 in 16 bits. Adding it to -32768 in the same
        // arithmetic still leads to 1.
        EXPECT_EQ(velocity.z, -32767);
    }
}
