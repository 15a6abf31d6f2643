/// Numbers to texts and back.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

constexpr bool is_digit(char c) { return c >= '0' && c <= '9'; }

void int_to_decimal(Ptr<char> text, u32 value);
GUEST_ROUTINE(0x8008E7E8, int_to_decimal);

/// In full-width digits, two bytes each.
void format_number(Ptr<char> text, u32 value);
GUEST_ROUTINE(0x8008E854, format_number);

/// Reads the digits that the text starts with and returns the place behind them.
Ptr<char> string_to_int(Ptr<char> text, Ptr<s32> value);
GUEST_ROUTINE(0x8008E8DC, string_to_int);

} // namespace game
