/*
 * Narrows the view transforms of pairs shaped like the screen, so that a wider target shows more
 * at the sides; the results go to blendedViewProjTransforms and the originals stay.
 */
#include "renderer/frame/view_transforms.hpp"

#include <cmath>

namespace Ulvo {

bool hasScreenShape(const FramebufferPair& pair) {
    constexpr float screenShape = 4.0f / 3.0f;
    const FixedRect& view = pair.scissorUnion;
    if (view.isEmpty()) return true;
    // Up to 10% off 4:3 will do: 320 by 220 is about 9% off and passes, 320 by 200 is 20% off.
    return std::abs(float(view.right - view.left) / float(view.bottom - view.top) / screenShape - 1) < 0.1f;
}

void widenViews(WorkloadDrawData& drawData, float aspectRatioScale) {
    drawData.blendedViewProjTransforms.assign(drawData.viewProjTransforms.begin(), drawData.viewProjTransforms.end());
    std::vector<bool> widened(drawData.viewProjTransforms.size());
    const float4x4 narrow = scaleMatrix({1 / aspectRatioScale, 1, 1});
    for (const FramebufferPair& pair : drawData.framebufferPairs) {
        if (!hasScreenShape(pair)) continue;
        for (const Projection& projection : pair.projections) {
            // Projections can share a transform, and narrowing it twice would squeeze the view too
            // far.
            if (!projection.usesFaceIndices() || widened[projection.transformIndex]) continue;
            widened[projection.transformIndex] = true;
            float4x4& transform = drawData.blendedViewProjTransforms[projection.transformIndex];
            transform = transform * narrow;
        }
    }
}

} // namespace Ulvo
