/// How scripts are written: each command has a name and its operands, each condition as well. The game's own table of
/// formats follows from this one.
#pragma once

#include "cartridge/image.hpp"

#include <map>

namespace cartridge {

struct CommandForm {
    std::string_view name;
    /// Names of the operands. "*" before one: it has two bytes. "?" behind it: it may be left out, and is 0 then. "_"
    /// before it: it isn't written, since it follows from the others or nobody reads it.
    std::string_view operands;
    bool is_left_out = false; // while a scene is skipped
};
std::span<const CommandForm> command_forms(); // by their numbers

struct ConditionForm {
    u8 type;
    std::string_view operands; // one makes the whole value; of two, the first is its upper byte
};
const std::map<std::string_view, ConditionForm>& condition_forms();

/// Words that an operand of this name may have besides numbers.
const std::map<std::string_view, int>& operand_words(std::string_view operand);

std::vector<std::string_view> words_of(std::string_view line);

/// Writes the game's table of formats.
void put_command_formats();

} // namespace cartridge
