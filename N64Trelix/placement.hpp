/// Where a mod's code and data lie in guest memory.
#pragma once

#include "N64Trelix/context.hpp"

namespace N64Trelix {

/// Where sections with a fixed address may lie: between the game's memory and the first mod.
inline constexpr u32 fixed_sections_start = 0x80801000, fixed_sections_end = 0x81000000;

/// Gives every section its address: those that can lie anywhere follow each other from `address` on, which is moved
/// behind them. False when they don't fit before `end`, or a fixed one isn't where it may be.
bool place_sections(TranslationContext& context, u32& address, u32 end);

/// Copies the placed sections to guest memory and lets their data point to where the sections lie now.
void load_sections(const TranslationContext& context);

} // namespace N64Trelix
