/*
 * Formats the message into 300 bytes, cutting off what is longer, and passes it on with a prefix
 * to be reported once.
 */
#include "game/system/cartridge_faults.hpp"

#include "platform/report_once.hpp"

#include <cstdarg>
#include <cstdio>
#include <string>

namespace game {

void report_cartridge_fault(const char* format, ...) {
    char text[300];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);

    platform::report_once(std::string("[cartridge] ") + text);
}

} // namespace game
