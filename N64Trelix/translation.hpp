/// Console code, function by function, as operations of a generator.
#pragma once

#include "N64Trelix/generator.hpp"

namespace N64Trelix {

/// Addresses in each section that are called although no function is known there.
using StaticFunctions = std::vector<std::vector<u32>>;

enum class FunctionSearch : u32 { not_found, found, inside_section, ambiguous };

/// What a call of the target means: a function of the section if there is one, else the only one that never moves.
std::pair<FunctionSearch, u32> find_function_by_vram_section(const TranslationContext& context, u16 section_index,
                                                             u32 target);

/// False when the function has something that can't be translated; the standard streams say what.
bool translate_function(Generator& generator, const TranslationContext& context, u32 function_index,
                        bool tag_reference_relocs, StaticFunctions* static_functions = nullptr);

} // namespace N64Trelix
