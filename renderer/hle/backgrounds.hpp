/// Backgrounds of the two-dimensional microcodes: images that texture memory can't hold, drawn strip by strip.
#pragma once

#include <cstdint>

namespace Ulvo {

class State;

/// The record at the address says which part of which image fills which part of the screen. One in copy mode comes
/// pixel for pixel; others can be scaled, mirrored and filtered.
void drawBackground(State& state, uint32_t address, bool inCopyMode);

} // namespace Ulvo
