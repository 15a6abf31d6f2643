/// Finds the jump tables of a function, for generators that can't look up where a register leads.
#pragma once

#include "N64Trelix/context.hpp"
#include "N64Trelix/instructions.hpp"

#include <span>

namespace N64Trelix {

struct JumpTableInfo {
    u32 address; // of the table
    u32 index_register;
    u32 rom;
    u32 load_address;      // of the instruction that reads an entry
    u32 index_add_address; // of the one that adds the index
    u32 jr_address;
    u16 section_index;
    u32 got_offset;
    bool gp_relative;
    std::vector<u32> entries; // addresses in the function
};

/// False when the function uses its stack or a table in a way that isn't understood. A table without entries is a tail
/// call through a table of functions, and isn't listed.
bool analyze_function(const TranslationContext& context, const CodeFunction& function,
                      std::span<const Instruction> instructions, std::vector<JumpTableInfo>& jump_tables);

} // namespace N64Trelix
