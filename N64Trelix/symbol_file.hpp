/// "mod_syms.bin": what a mod's code image ("mod_binary.bin") consists of. Both come from strangers.
#pragma once

#include "N64Trelix/context.hpp"

#include <span>

namespace N64Trelix {

enum class SymbolFileResult : u32 {
    success,
    no_symbol_file,
    wrong_version,
    malformed,         // standard output says what is wrong
    outside_code_image // a section or function ends behind the image
};

/// Fills the context, or leaves it empty. `host_sections` knows the game's sections by their places in the cartridge.
SymbolFileResult read_mod_symbol_file(std::span<const u8> file, std::vector<u8> code_image,
                                      const std::unordered_map<u32, u16>& host_sections, TranslationContext& context);

/// Empty when the context refers to what no file can hold.
std::vector<u8> write_mod_symbol_file(const TranslationContext& context);

} // namespace N64Trelix
