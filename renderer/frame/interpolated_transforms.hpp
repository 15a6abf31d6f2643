/// The transforms and texture tiles that a frame is drawn with, where they aren't just those of the game.
#pragma once

#include "renderer/frame/frame_matcher.hpp"

namespace Ulvo {

/// Whether the pair draws the whole screen, and not a picture of another shape that is part of one. Only the screen
/// gets wider with the window.
bool hasScreenShape(const FramebufferPair& pair);

/// Fills the blended lists as far as a frame needs them. `matched` is null when there is nothing to blend with. In a
/// picture that is wider by `aspectRatioScale` views show more at the sides, and nothing gets wider itself.
BlendedParts blendFrame(WorkloadDrawData& drawData, const FrameMatcher* matched, FrameWeights weights,
                        float aspectRatioScale);

} // namespace Ulvo
