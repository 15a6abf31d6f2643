/// A debugging aid: lists the larger rectangles that the game draws, with all that decides what they look like.
#pragma once

#include "guest/types.hpp"

namespace kestrun {

/// Prints a display list's rectangles on standard error while the environment variable KESTRUN_DLDUMP is set, in
/// developer mode also in words and with the routines that draw them.
void dump_display_list(u32 physical_address);

} // namespace kestrun
