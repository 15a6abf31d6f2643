/*
 * Fills the constants for turning numbers into text and for keeping angles between -pi and pi.
 */
#include "cartridge/image.hpp"

#include "game/math/bounded_values.hpp"
#include "game/text/formatted_text.hpp"

#include <numbers>

namespace cartridge {

using namespace game;

void system_data() {
    put(padding_spaces, std::string(padding_length, ' '));
    put(padding_zeros, std::string(padding_length, '0'));
    put(lower_digits, "0123456789abcdef");
    put(upper_digits, "0123456789ABCDEF");
    put(size_characters, "hlL");
    put(nan_text, "NaN");
    put(infinity_text, "Inf");
    put(zero_digit, "0");

    put(flag_characters, " +-#0");
    // The order is that of the characters above, since flag and bit are matched by index: '-' is
    // at 2, and so is left_justify.
    constexpr s32 bits[]{FormatField::space_sign, FormatField::plus_sign, FormatField::left_justify,
                         FormatField::alternate, FormatField::zero_pad};
    for (u32 i = 0; i < std::size(bits); ++i) flag_bits[i] = bits[i];

    // The exponents are powers of two, so others come from multiplying entries: 1e13 is 1e8 * 1e4
    // * 1e1.
    constexpr double powers[powers_of_ten.count]{1e1, 1e2, 1e4, 1e8, 1e16, 1e32, 1e64, 1e128, 1e256};
    for (u32 i = 0; i < powers_of_ten.count; ++i) powers_of_ten[i] = powers[i];
    format_one = 1;
    // Eight digits at a time fit a 32-bit whole number.
    digit_chunk = 1e8;

    angle_wrap->added_below_zero = 2 * std::numbers::pi;
    angle_wrap->highest = std::numbers::pi;
    angle_wrap->taken_above = 2 * std::numbers::pi;
}

} // namespace cartridge
