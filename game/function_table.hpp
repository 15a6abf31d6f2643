/// All game routines, as the section table that the runtime loads.
#pragma once

#include "guest/function_table.hpp"

#include <span>

namespace game {

inline constexpr u32 boot_address = 0x80025C00;

std::span<trelix::SectionEntry> sections();
std::span<const u32> overlays(); // the game has none

} // namespace game
