/*
 * Searches, measures, copies and joins texts. Looking for 0 with find_char gives the terminator's
 * place, from which both the length and the joining follow.
 */
#include "game/text/strings.hpp"

namespace game {

Ptr<char> find_char(Ptr<char> text, char wanted) {
    // The match is tested before the end, so that 0 itself can be found.
    for (; *text != wanted; ++text)
        if (*text == 0) return null;
    return text;
}

u32 sdk_string_length(Ptr<char> text) { return u32(find_char(text, 0) - text); }
u32 string_length(Ptr<char> text) { return sdk_string_length(text); }

void string_copy(Ptr<char> to, Ptr<char> from) {
    while (const char c = *from++) *to++ = c;
    *to = char(0);
}

// The text needs room for the added one behind it.
bool concat_string(Ptr<char> text, Ptr<char> added) {
    string_copy(find_char(text, 0), added);
    return true;
}

extern const std::span<const RoutineEntry> string_routines{
    routines<find_char, sdk_string_length, string_length, string_copy, concat_string>};

} // namespace game
