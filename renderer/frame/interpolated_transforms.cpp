#include "renderer/frame/interpolated_transforms.hpp"

#include <cmath>

namespace Ulvo {

bool hasScreenShape(const FramebufferPair& pair) {
    constexpr float screenShape = 4.0f / 3.0f;
    const FixedRect& view = pair.scissorUnion;
    if (view.isEmpty()) return true;
    return std::abs(float(view.right - view.left) / float(view.bottom - view.top) / screenShape - 1) < 0.1f;
}

static void blendViews(WorkloadDrawData& drawData, const FrameMatcher& matched, float weight) {
    for (size_t i = 0; i < drawData.viewTransforms.size(); ++i) {
        const TransformInterpolation& view = matched.frame().views[i];
        if (!view.previousIndex) continue;
        const float4x4& before = matched.frameBefore().drawData->viewTransforms[*view.previousIndex];
        drawData.blendedViewProjTransforms[i] =
            view.evaluate(before, drawData.viewTransforms[i], weight) * drawData.projTransforms[i];
    }
}

static void widenViews(WorkloadDrawData& drawData, float aspectRatioScale) {
    std::vector<bool> widened(drawData.viewProjTransforms.size());
    const float4x4 narrow = scaleMatrix({1 / aspectRatioScale, 1, 1});
    for (const FramebufferPair& pair : drawData.framebufferPairs) {
        if (!hasScreenShape(pair)) continue;
        for (const Projection& projection : pair.projections) {
            if (!projection.usesFaceIndices() || widened[projection.transformIndex]) continue;
            widened[projection.transformIndex] = true;
            float4x4& transform = drawData.blendedViewProjTransforms[projection.transformIndex];
            transform = transform * narrow;
        }
    }
}

/// For normals: the upper 3x3 part alone, turned the same way and stretched the other.
static float4x4 normalMatrix(const float4x4& world) {
    float4x4 m = world;
    for (int i = 0; i < 3; ++i) m[i].w = 0;
    m[3] = {0, 0, 0, 1};
    return transpose(inverse(m));
}

static void blendWorlds(WorkloadDrawData& drawData, const FrameMatcher& matched, FrameWeights weights) {
    drawData.blendedWorldTransforms.clear();
    drawData.previousWorldTransforms.clear();
    drawData.normalTransforms.clear();
    for (size_t i = 0; i < drawData.worldTransforms.size(); ++i) {
        const TransformInterpolation& world = matched.frame().worlds[i];
        const float4x4& now = drawData.worldTransforms[i];
        const float4x4& before =
            world.previousIndex ? matched.frameBefore().drawData->worldTransforms[*world.previousIndex] : now;
        drawData.blendedWorldTransforms.push_back(world.evaluate(before, now, weights.current));
        drawData.previousWorldTransforms.push_back(world.evaluate(before, now, weights.previous));
        drawData.normalTransforms.push_back(normalMatrix(drawData.blendedWorldTransforms.back()));
    }
}

static void blendTiles(WorkloadDrawData& drawData, const FrameMatcher& matched, float weight) {
    drawData.blendedTiles.assign(drawData.rdpTiles.begin(), drawData.rdpTiles.end());
    for (size_t i = 0; i < drawData.blendedTiles.size(); ++i) {
        const TileInterpolation& movement = matched.frame().tiles[i];
        if (!movement.valid) continue;
        RDPTile& tile = drawData.blendedTiles[i];
        const float4 corners = lerp(movement.base, float4{tile.uls, tile.ult, tile.lrs, tile.lrt}, weight);
        tile.uls = corners.x;
        tile.ult = corners.y;
        tile.lrs = corners.z;
        tile.lrt = corners.w;
    }
}

BlendedParts blendFrame(WorkloadDrawData& drawData, const FrameMatcher* matched, FrameWeights weights,
                        float aspectRatioScale) {
    const bool isWide = std::abs(aspectRatioScale - 1) > 1e-6f;
    if (isWide || matched)
        drawData.blendedViewProjTransforms.assign(drawData.viewProjTransforms.begin(),
                                                  drawData.viewProjTransforms.end());
    if (matched) {
        if (weights.current < 1) blendViews(drawData, *matched, weights.current);
        blendWorlds(drawData, *matched, weights);
        if (matched->frame().movesTiles) blendTiles(drawData, *matched, weights.current);
    }
    if (isWide) widenViews(drawData, aspectRatioScale);
    return {.views = isWide || matched, .worlds = matched != nullptr, .tiles = matched && matched->frame().movesTiles};
}

} // namespace Ulvo
