#pragma once

#include "renderer/frame/workload_draw_data.hpp"

namespace Ulvo {

/// Whether the pair draws the whole screen, and not a picture of another shape that is part of one. Only the screen
/// gets wider with the window.
bool hasScreenShape(const FramebufferPair& pair);

/// Fills the blended view transforms with those of the game, so that they show more at the sides of a wider picture and
/// nothing gets wider itself.
void widenViews(WorkloadDrawData& drawData, float aspectRatioScale);

} // namespace Ulvo
