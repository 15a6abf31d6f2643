/*
 * Turns unsigned numbers into decimal text, plain or as two-byte characters, and reads leading
 * digits back; the wide form is made from the plain one.
 */
#include "game/text/decimal_text.hpp"

namespace game {

void int_to_decimal(Ptr<char> text, u32 value) {
    // Counting the digits first lets them be written from the last backwards: 205 gives length 3.
    u32 length = 1;
    for (u32 rest = value; rest >= 10; rest /= 10) ++length;
    text[length] = char(0);
    for (; length > 0; value /= 10) text[--length] = char('0' + value % 10);
}

void format_number(Ptr<char> text, u32 value) {
    // Ten digits for the largest value, 4294967295, and the terminator.
    const Local<char, 11> digits;
    int_to_decimal(digits, value);
    for (Ptr<char> digit = digits; *digit != 0; ++digit) {
        if (!is_digit(*digit)) continue;
        *text++ = char(0x82);
        *text++ = char(*digit - '0' + 0x4F);
    }
    *text = char(0);
}

Ptr<char> string_to_int(Ptr<char> text, Ptr<s32> value) {
    s32 number = 0;
    for (; is_digit(*text); ++text) number = number * 10 + (*text - '0');
    *value = number;
    // Without a leading digit the value is 0 and the place returned is the text itself.
    return text;
}

extern const std::span<const RoutineEntry> decimal_text_routines{
    routines<int_to_decimal, format_number, string_to_int>};

} // namespace game
