/// The game's audio microcode: it carries out a list of commands that fetch, decode, resample and mix samples in the
/// signal processor's data memory. game/sound/synthesizer/commands.hpp tells what the commands look like.
#pragma once

#include "vesperin/rsp.hpp"

namespace rsp {

/// Runs the task whose record lies in the data memory.
vesperin::RspMicrocode aspMain;

/// How the resampler weighs the four samples around a place between the second and the third. The first row is for a
/// place on the second, the last for one on the third.
inline constexpr u32 interpolation_steps = 256, interpolation_bits = 14; // of a weight's fraction
extern const std::array<std::array<s16, 4>, interpolation_steps + 1> interpolation;

} // namespace rsp
