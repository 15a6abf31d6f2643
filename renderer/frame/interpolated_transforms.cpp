/*
 * Prepares the matrices and tiles for a frame drawn partway between two of the game's, in a wider
 * picture or from another camera. blendFrame copies the game's view-projections, and the view
 * steps then overwrite that copy in turn, while world transforms and tiles go to lists of their
 * own. The game's lists are only read, so the same frame can be blended again with another weight.
 */
#include "renderer/frame/interpolated_transforms.hpp"

#include "renderer/frame/screen_mapping.hpp"

#include <cmath>

namespace Ulvo {

// Needs the copied view-projections in place: a view without a predecessor is skipped and keeps
// the game's. The projection isn't blended but taken from the current frame.
static void blendViews(WorkloadDrawData& drawData, const FrameMatcher& matched, float weight) {
    for (size_t i = 0; i < drawData.viewTransforms.size(); ++i) {
        const TransformInterpolation& view = matched.frame().views[i];
        if (!view.previousIndex) continue;
        const float4x4& before = matched.frameBefore().drawData->viewTransforms[*view.previousIndex];
        drawData.blendedViewProjTransforms[i] =
            view.evaluate(before, drawData.viewTransforms[i], weight) * drawData.projTransforms[i];
    }
}

static void widenViews(WorkloadDrawData& drawData, float aspectRatioScale, float originExtension) {
    std::vector<bool> widened(drawData.viewProjTransforms.size());
    for (const FramebufferPair& pair : drawData.framebufferPairs) {
        if (!pair.isOnScreen) continue;
        const ScreenMapping mapping{.width = pair.colorWidth, .originExtension = originExtension};
        for (const Projection& projection : pair.projections) {
            const uint32_t index = projection.transformIndex;
            // Projections can share a transform, and narrowing it twice at a ratio of 4/3 would
            // leave 0.5625 of the width in place of 0.75.
            if (!projection.usesFaceIndices() || widened[index]) continue;
            widened[index] = true;
            const float narrow = 1 / aspectRatioScale;
            float4x4 place = scaleMatrix({narrow, 1, 1});
            const RSPViewport& view = drawData.rspViewports[index];
            const float fromAnchor = view.translate.x - mapping.anchor(uint16_t(drawData.viewportOrigins[index]));
            // Moves the view's centre so that its distance from the anchor shrinks like its size.
            // With narrow 0.75, a centre 80 right of the anchor and a scale of 40, the shift is
            // -0.5, which is 20 to the left: 60 is 0.75 of 80. A scale of 0 can't be divided by.
            if (view.scale.x != 0) place[3].x = fromAnchor * (narrow - 1) / view.scale.x;
            drawData.blendedViewProjTransforms[index] = drawData.blendedViewProjTransforms[index] * place;
        }
    }
}

static void blendWorlds(WorkloadDrawData& drawData, const FrameMatcher& matched, float weight) {
    drawData.blendedWorldTransforms.clear();
    for (size_t i = 0; i < drawData.worldTransforms.size(); ++i) {
        const TransformInterpolation& world = matched.frame().worlds[i];
        const float4x4& now = drawData.worldTransforms[i];
        // Without a predecessor it is blended with itself but still appended, as the list has to
        // stay parallel to the game's.
        const float4x4& before =
            world.previousIndex ? matched.frameBefore().drawData->worldTransforms[*world.previousIndex] : now;
        drawData.blendedWorldTransforms.push_back(world.evaluate(before, now, weight));
    }
}

static void blendTiles(WorkloadDrawData& drawData, const FrameMatcher& matched, float weight) {
    drawData.blendedTiles.assign(drawData.rdpTiles.begin(), drawData.rdpTiles.end());
    for (size_t i = 0; i < drawData.blendedTiles.size(); ++i) {
        const TileInterpolation& movement = matched.frame().tiles[i];
        if (!movement.valid) continue;
        RDPTile& tile = drawData.blendedTiles[i];
        // Goes from the base to the tile's own corners: from 0 to 8 at weight 0.25 gives 2.
        const float4 corners = lerp(movement.base, float4{tile.uls, tile.ult, tile.lrs, tile.lrt}, weight);
        tile.uls = corners.x;
        tile.ult = corners.y;
        tile.lrs = corners.z;
        tile.lrt = corners.w;
    }
}

BlendedParts blendFrame(WorkloadDrawData& drawData, const FrameMatcher* matched, FrameWeights weights,
                        float aspectRatioScale, float originExtension, const std::optional<SceneCamera>& camera) {
    const bool isWide = std::abs(aspectRatioScale - 1) > 1e-6f;
    const bool changesViews = isWide || matched || camera;
    if (changesViews)
        drawData.blendedViewProjTransforms.assign(drawData.viewProjTransforms.begin(),
                                                  drawData.viewProjTransforms.end());
    if (matched) {
        // At weight 1 the copy already holds the current views.
        if (weights.current < 1) blendViews(drawData, *matched, weights.current);
        blendWorlds(drawData, *matched, weights.current);
        if (matched->frame().movesTiles) blendTiles(drawData, *matched, weights.current);
    }
    if (camera)
        for (const FramebufferPair& pair : drawData.framebufferPairs)
            for (const Projection& projection : pair.projections)
                if (projection.type == ProjectionType::Perspective)
                    drawData.blendedViewProjTransforms[projection.transformIndex] = camera->view * camera->projection;
    // Has to be last: the steps above replace whole matrices and would discard the narrowing,
    // which the camera's needs too.
    if (isWide) widenViews(drawData, aspectRatioScale, originExtension);
    // A list whose flag is clear wasn't filled here and may hold an earlier frame's values.
    return {.views = changesViews, .worlds = matched != nullptr, .tiles = matched && matched->frame().movesTiles};
}

} // namespace Ulvo
