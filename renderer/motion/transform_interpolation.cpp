/*
 * Decides once per pair of matrices which of their parts are blended, then gives the matrix for
 * any place between them. The movement found by the constructor is meant to come back as
 * `lastMovement` for the next pair.
 */
#include "renderer/motion/transform_interpolation.hpp"

namespace Ulvo {

// Any other value in a group's parts counts as never.
constexpr uint8_t always = 1, automatic = 2;

/// Whether something goes on about as it moved before. What turns back at once or is suddenly elsewhere was put there.
static bool movesOn(float3 lastMovement, float3 movement) {
    // The step is divided by the cosine between both movements, so turning makes it count for
    // more. After a movement of 3, a step of 20 straight on gives 20 / 3 = 6.7 and passes; at a
    // right angle the divisor is `least` and it fails. A step of 0 always passes.
    constexpr float least = 1e-6f, smallStep = 5, growth = 10;
    const float lastLength = std::max(length(lastMovement), least), step = length(movement);
    const float agreement = dot(lastMovement / lastLength, movement / std::max(step, least));
    const float distance = step / std::max(agreement, least);
    return distance < smallStep || distance / lastLength < growth;
}

TransformInterpolation::TransformInterpolation(uint32_t index, const float4x4& previous, const float4x4& current,
                                               const TransformGroup& group, float4 lastMovement)
    : previousIndex(index) {
    if (group.position == automatic) {
        movement = current[3] - previous[3];
        parts.position = movesOn(xyz(lastMovement), xyz(movement));
    } else {
        parts.position = group.position == always;
    }
    // These can't be told from how they change, so they are blended together.
    const bool followsRotation = group.rotation == automatic;
    // Automatic scale and skew follow only an automatic rotation: with rotation 1 and scale 2, the
    // scale isn't blended.
    parts.rotation = group.rotation == always || followsRotation;
    parts.scale = group.scale == always || (group.scale == automatic && followsRotation);
    parts.skew = group.skew == always || (group.skew == automatic && followsRotation);
    parts.perspective = group.perspective == always;
    if (group.decompose == 1) {
        previousParts = DecomposedTransform(previous);
        currentParts = DecomposedTransform(current);
    }
}

float4x4 TransformInterpolation::evaluate(const float4x4& previous, const float4x4& current, float t) const {
    if (!previousIndex || t == 1) return current;
    // If either matrix couldn't be taken apart, both are blended as they are, without regard to
    // scale and skew.
    if (previousParts.valid && currentParts.valid)
        return composeMatrix(interpolateDecomposed(previousParts, currentParts, t, parts, true));
    return lerpMatrixComponents(previous, current, parts.position, parts.rotation, parts.perspective, t);
}

} // namespace Ulvo
