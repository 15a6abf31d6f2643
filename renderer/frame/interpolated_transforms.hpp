/// The transforms and texture tiles that a frame is drawn with, where they aren't just those of the game.
#pragma once

#include "renderer/frame/frame_matcher.hpp"

namespace Ulvo {

/// Fills the blended lists as far as a frame needs them. `matched` is null when there is nothing to blend with. In a
/// picture that is wider by `aspectRatioScale` nothing gets wider itself: views show more at the sides if nothing ends
/// them there, and stay with what lies flat over them. `originExtension` as in ScreenMapping. A
/// camera takes the place of all perspective views.
BlendedParts blendFrame(WorkloadDrawData& drawData, const FrameMatcher* matched, FrameWeights weights,
                        float aspectRatioScale, float originExtension = 0,
                        const std::optional<SceneCamera>& camera = std::nullopt);

} // namespace Ulvo
