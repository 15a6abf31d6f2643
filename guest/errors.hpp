/// How the program says that something went wrong, and its ways out.
#pragma once

#include "guest/types.hpp"

#include <source_location>
#include <string>

namespace vesperin {

using MessageBox = void (*)(const char* text);
void set_message_box(MessageBox message_box);

/// Writes the text to standard error and shows it to the player, when there is a way to.
void show_error_message(const std::string& text);

/// Ends the process at once, whatever its threads are doing: no static destructors run.
[[noreturn]] void end_process(int status);

/// The same for what should never happen. Says where it was called from.
[[noreturn]] void exit_with_error(int status = 1, std::source_location where = std::source_location::current());

} // namespace vesperin

/// The game jumped past the end of a jump table, or ran into a break instruction.
[[noreturn]] void switch_error(const char* function, u32 address, u32 jump_table);
[[noreturn]] void do_break(u32 address);
