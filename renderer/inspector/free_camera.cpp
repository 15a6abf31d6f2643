/*
 * Takes over the view and projection of one of the game's projections, then changes only the view
 * as the mouse moves.
 */
#include "renderer/inspector/free_camera.hpp"

#include <algorithm>

namespace Ulvo {

void FreeCamera::setFromProjection(const WorkloadDrawData& frame, const Projection& projection) {
    camera = {frame.viewTransforms[projection.transformIndex], frame.projTransforms[projection.transformIndex]};
    nearPlane = std::max(1e-5f, projectionNearPlane(camera.projection));
    farPlane = std::max(1e-4f, projectionFarPlane(camera.projection));
}

void FreeCamera::move(Mode mode, float2 movement) {
    // Moving across the whole window covers a fifth of the depth range: 200 units with planes at 1
    // and 1001.
    const float speed = (farPlane - nearPlane) / 5;
    if (mode == Mode::Look) {
        const auto rotation = [](const float3x3& m) {
            return float4x4{{m.rows[0], m.rows[1], m.rows[2], {0, 0, 0, 1}}};
        };
        float4x4 toWorld = inverse(camera.view);
        // The position is set aside during the turns and put back, otherwise the camera would
        // swing around the world's origin.
        const float4 place = std::exchange(toWorld[3], {0, 0, 0, 1});
        toWorld = rotation(rotationX(5 * movement.y)) * toWorld * rotation(rotationY(5 * movement.x));
        toWorld[3] = place;
        camera.view = inverse(toWorld);
        return;
    }
    const float3 way = mode == Mode::Dolly ? float3{0, 0, speed * (movement.x + movement.y)}
                                           : float3{speed * movement.x, -speed * movement.y, 0};
    camera.view = camera.view * translationMatrix(way);
}

} // namespace Ulvo
