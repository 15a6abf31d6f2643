/// Finds out what in a frame was where in the frame before, so that frames can be drawn in between.
#pragma once

#include "renderer/frame/workload_draw_data.hpp"
#include "renderer/motion/transform_interpolation.hpp"

namespace Ulvo {

/// How the image of a texture tile moves: left, top, right and bottom in quarter texels.
struct TileInterpolation {
    float4 step{}; // from frame to frame, as if the texture didn't repeat
    float4 base{}; // where the tile comes from
    bool valid = false;
};

/// Projections of a frame that show the world through the same camera.
struct Camera {
    ProjectionType type = ProjectionType::None;
    std::vector<const Projection*> projections;
    const FramebufferPair* pair = nullptr; // of the first one
};

struct MatchedFrame {
    WorkloadDrawData* drawData = nullptr;
    std::vector<Camera> cameras;
    std::map<uint32_t, uint32_t> worldsById; // with ids that the game gave
    std::vector<uint64_t> shapes;            // hashes of each world transform's vertices

    // One element for each of the frame's.
    std::vector<TransformInterpolation> views, worlds;
    std::vector<TileInterpolation> tiles;
    bool movesVertices = false; // the frame's velocities were written
    bool movesTiles = false;

    const float4x4& view(const Projection& projection) const {
        return drawData->viewTransforms[projection.transformIndex];
    }
    const float4x4& projection(const Projection& projection) const {
        return drawData->projTransforms[projection.transformIndex];
    }
    const float4x4& viewProj(const Projection& projection) const {
        return drawData->viewProjTransforms[projection.transformIndex];
    }
    const TransformGroup& viewGroup(uint32_t index) const {
        return drawData->transformGroups[drawData->viewProjGroupIndices[index]];
    }
    const TransformGroup& worldGroup(uint32_t index) const {
        return drawData->transformGroups[drawData->worldGroupIndices[index]];
    }
};

class FrameMatcher {
public:
    /// For frame after frame. What was recorded for the last one must still be there.
    void match(WorkloadDrawData& drawData);

    /// The next frame follows none that is known.
    void forget() { current = {}; }

    const MatchedFrame& frame() const { return current; }
    const MatchedFrame& frameBefore() const { return previous; }

private:
    void matchCameras(const Camera& camera, const Camera& before);
    void matchViews(const Camera& camera, const Camera& before);
    void matchWorld(uint32_t index, uint32_t before);
    void matchTile(uint32_t index, uint32_t before);

    MatchedFrame current, previous;
    std::vector<bool> worldTaken, tileTaken; // of the previous frame's
};

} // namespace Ulvo
