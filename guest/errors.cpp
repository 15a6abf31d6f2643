/*
 * Reports failures and ends the process; each way out here goes through `end_process`, after its
 * message was written.
 */
#include "guest/errors.hpp"

#include <cstdio>
#include <cstdlib>

namespace vesperin {

// Null until one is set; until then messages go to standard error alone.
static MessageBox message_box;

void set_message_box(MessageBox shown_by) { message_box = shown_by; }

void show_error_message(const std::string& text) {
    std::fprintf(stderr, "%s\n", text.c_str());
    if (message_box) message_box(text.c_str());
}

void end_process(int status) {
    // `quick_exit` need not flush streams, and what `switch_error` and `do_break` print may still
    // wait in standard output's buffer.
    std::fflush(stdout);
    std::quick_exit(status);
}

void exit_with_error(int status, std::source_location where) {
    std::fprintf(stderr, "Exiting with exit status '%i'. Function %s, at file %s:%i\n", status, where.function_name(),
                 where.file_name(), int(where.line()));
    end_process(status);
}

} // namespace vesperin

void switch_error(const char* function, u32 address, u32 jump_table) {
    std::printf("Switch-case out of bounds in %s at 0x%08X for jump table at 0x%08X\n", function, address, jump_table);
    vesperin::end_process(1);
}

void do_break(u32 address) {
    std::printf("Encountered break at original vram 0x%08X\n", address);
    vesperin::end_process(1);
}
