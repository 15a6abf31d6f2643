/// Zero-terminated texts.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// Null when the text doesn't have the character. Its terminator counts as one.
Ptr<char> find_char(Ptr<char> text, char wanted);
GUEST_ROUTINE(0x800FBA70, find_char);
u32 sdk_string_length(Ptr<char> text);
GUEST_ROUTINE(0x800FBAA8, sdk_string_length);
u32 string_length(Ptr<char> text);
GUEST_ROUTINE(0x8008E7C0, string_length);
void string_copy(Ptr<char> to, Ptr<char> from);
GUEST_ROUTINE(0x800EEB10, string_copy);
bool concat_string(Ptr<char> text, Ptr<char> added);
GUEST_ROUTINE(0x8008EA74, concat_string);

} // namespace game
