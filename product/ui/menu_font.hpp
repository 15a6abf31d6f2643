/// The menus' letters, a font file built into the program.
#pragma once

#include "guest/types.hpp"

#include <span>

namespace kestrun {

std::span<const u8> menu_font();

} // namespace kestrun
