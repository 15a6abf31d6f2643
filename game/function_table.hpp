/// What the runtime needs to know of the game: how its cartridge is recognised, and all its routines as a section table.
#pragma once

#include "guest/function_table.hpp"

#include <span>

namespace game {

inline constexpr char internal_name[] = "KES TRUN"; // in the header of its cartridge
inline constexpr u32 boot_address = 0x80025C00;

std::span<trelix::SectionEntry> sections();
std::span<const u32> overlays(); // the game has none

} // namespace game
