/// A debugging aid: remembers which routines wrote the commands of the frame's display lists.
#pragma once

#include "guest/types.hpp"
#include "renderer/inspector/frame_details.hpp"

namespace kestrun {

/// Begins with it, which makes the game's drawing somewhat slower. To be called before the game starts.
void remember_command_writers();

/// A number for those who wrote the command at a physical address; 0 when that isn't known.
u32 writer_of(u32 address);

/// The routines behind such a number, from the inside out. May take a moment when some are asked for the first time.
std::vector<Ulvo::WritingRoutine> writing_routines(u32 writer);

} // namespace kestrun
