/*
 * Checks the bookkeeping of a workload's data without a GPU: what a fresh start leaves in the
 * lists, when a framebuffer pair is used again instead of adding another, and which draw calls
 * make a pair pass its blend check.
 */
#include "renderer/frame/workload_draw_data.hpp"

#include <gtest/gtest.h>

using namespace Ulvo;

TEST(WorkloadDrawData, BeginsWithWhatIndexZeroMeans) {
    WorkloadDrawData drawData;
    drawData.viewTransforms.push_back({});
    drawData.rdpTiles.resize(3);
    drawData.positions.resize(2);
    drawData.snapshotCounts();
    // Leaves an uploaded count behind, so that begin has more to clear than the lists.
    drawData.markUploaded();
    drawData.begin(7);
    EXPECT_EQ(drawData.id, 7u);
    for (const auto* transforms : {&drawData.viewTransforms, &drawData.projTransforms})
        EXPECT_EQ(*transforms, std::vector{identityMatrix});
    EXPECT_EQ(drawData.viewProjTransforms, std::vector{identityMatrix});
    EXPECT_EQ(drawData.worldTransforms, std::vector{identityMatrix});
    EXPECT_EQ(drawData.rspViewports, std::vector{RSPViewport{}});
    EXPECT_EQ(drawData.positions.size() + drawData.positions.uploaded + drawData.rdpTiles.size(), 0u);
}

TEST(WorkloadDrawData, EmptyPairsAreUsedAgain) {
    WorkloadDrawData drawData;
    EXPECT_EQ(drawData.currentFramebufferPairIndex(), 0);
    EXPECT_TRUE(drawData.startFramebufferPair(0x1000, 0, 2, 320, 0x8000));
    // The pair has no draw calls yet, so it takes the new address and none is added.
    EXPECT_FALSE(drawData.startFramebufferPair(0x2000, 0, 3, 64, 0x9000));
    EXPECT_EQ(drawData.currentFramebufferPairIndex(), 0);
    ASSERT_EQ(drawData.framebufferPairs.size(), 1u);
    EXPECT_EQ(drawData.framebufferPairs[0].colorAddress, 0x2000u);

    // Also when it was ended: what is drawn into it now has yet to be.
    drawData.endedPairCount = 1;
    drawData.startFramebufferPair(0x3000, 0, 2, 320, 0);
    EXPECT_EQ(drawData.endedPairCount, 0u);
    drawData.framebufferPairs[0].addProjection(0, ProjectionType::Rectangle);
    // A draw call makes the pair count as used; the next start has to add a second one.
    drawData.framebufferPairs[0].addDrawCall({});
    EXPECT_TRUE(drawData.startFramebufferPair(0x1000, 0, 2, 320, 0));
    EXPECT_TRUE(drawData.framebufferPairs[1].projections.empty());
}

TEST(FramebufferPair, FadesAreNoPictureOfTheirOwn) {
    // (nothing + blend colour * the image's alpha), in the first cycle
    DrawCall fade{.otherMode = OtherModeL::ForceBlend | 3u << 26 | 2u << 22 | 1u << 18};
    FramebufferPair pair;
    pair.addProjection(0, ProjectionType::Rectangle);
    pair.addDrawCall(fade);
    // A single fade isn't enough; the second one makes the pair pass.
    EXPECT_FALSE(pair.passesBlendRectCheck());
    pair.addDrawCall(fade);
    EXPECT_TRUE(pair.passesBlendRectCheck());

    // Without this the two fades from before would already pass the check.
    pair.reset();
    fade.otherMode &= ~uint64_t(OtherModeL::ForceBlend); // its only cycle passes the pixel on
    pair.addProjection(0, ProjectionType::Rectangle);
    pair.addDrawCall(fade);
    EXPECT_TRUE(pair.passesBlendRectCheck());
}
