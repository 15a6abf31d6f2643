/// Where things are between two frames of the game.
#pragma once

#include "renderer/common/math.hpp"

#include <cstdint>
#include <optional>

namespace Ulvo {

/// How the in-between frames blend the transforms of a group. The parts: 0 never, 1 always, 2 when it looks right.
struct TransformGroup {
    static constexpr uint32_t NeverMatched = 0, Automatic = 0xFFFFFFFF;

    uint32_t id = Automatic; // the same thing has the same id from frame to frame
    uint8_t decompose = 1;
    uint8_t position = 2, rotation = 2, scale = 2, skew = 2, perspective = 2, vertex = 0, tile = 2;
    uint8_t order = 1;    // 1: equal ids are told apart by their draw calls
    uint8_t editable = 0; // may be changed after it was recorded
    uint8_t unused[2] = {0, 0};

    bool operator==(const TransformGroup&) const = default;
};
static_assert(sizeof(TransformGroup) == 16);

/// How a transform of one frame continues a transform of the frame before. Without one it stays as it is.
struct TransformInterpolation {
    std::optional<uint32_t> previousIndex; // of the transform before
    float4 movement{};                     // since then, when it decides whether the position is blended
    InterpolatedParts parts{};
    DecomposedTransform previousParts, currentParts; // valid when the parts are blended each for itself

    TransformInterpolation() = default;
    /// `lastMovement` is that of the transform before.
    TransformInterpolation(uint32_t previousIndex, const float4x4& previous, const float4x4& current,
                           const TransformGroup& group, float4 lastMovement);

    /// From 0, the previous matrix, to 1, the current one.
    float4x4 evaluate(const float4x4& previous, const float4x4& current, float t) const;
};

} // namespace Ulvo
