/// Formatted printing into guest memory, with the conversions of C.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// Takes the next piece of text and returns the place for the one after it, or null to end the output.
using TextOutput = Callback<Ptr<char>(Ptr<char> place, Ptr<char> text, u32 count)>;

/// One conversion. It comes out as the prefix, zeros, the text's first part, zeros, its second part, and zeros again.
union FormatField {
    enum Flag : s32 { space_sign = 1, plus_sign = 2, left_justify = 4, alternate = 8, zero_pad = 16 };

    u8 bytes[56];
    Field<0x00, s64> integer;
    Field<0x00, double> number;
    Field<0x08, Ptr<char>> text;
    Field<0x0C, s32> prefix_count;
    Field<0x10, s32> prefix_zeros;
    Field<0x14, s32> text_count;
    Field<0x18, s32> text_zeros;
    Field<0x1C, s32> tail_count;
    Field<0x20, s32> tail_zeros;
    Field<0x24, s32> precision; // -1: none was given
    Field<0x28, s32> width;
    Field<0x2C, s32> written; // characters that came out so far, before this field
    Field<0x30, s32> flags;
    Field<0x34, char> size; // 'h', 'l', 'L' for 64 bits, or 0
};
static_assert(fits(&FormatField::integer, &FormatField::text, &FormatField::prefix_count, &FormatField::prefix_zeros,
                   &FormatField::text_count, &FormatField::text_zeros, &FormatField::tail_count,
                   &FormatField::tail_zeros, &FormatField::precision, &FormatField::width, &FormatField::written,
                   &FormatField::flags, &FormatField::size));

inline constexpr s32 padding_length = 32;
inline constexpr GlobalText<0x80114940, 36> padding_spaces;
inline constexpr GlobalText<0x80114964, 36> padding_zeros;
inline constexpr GlobalText<0x80114AF0, 20> lower_digits;
inline constexpr GlobalText<0x80114B04, 20> upper_digits;
inline constexpr GlobalText<0x8011D1C0, 8> flag_characters;
inline constexpr GlobalArray<0x8011D1C8, s32, 5> flag_bits; // of the flag characters, in their order
inline constexpr GlobalText<0x8011D1E0, 4> size_characters;
inline constexpr GlobalArray<0x8011D340, double, 9> powers_of_ten; // 10, 10^2, 10^4, 10^8 ...
inline constexpr GlobalText<0x8011D388, 4> nan_text;
inline constexpr GlobalText<0x8011D38C, 4> infinity_text;
inline constexpr Global<0x8011D390, double> format_one;
inline constexpr Global<0x8011D398, double> digit_chunk; // eight digits are made at a time
inline constexpr GlobalText<0x8011D3A0, 4> zero_digit;

/// format_string(buffer, format, PackedArguments<2>(5, 1.5)). Returns the length. The buffer must have room.
s32 format_string(Ptr<char> buffer, Ptr<char> format, VariableArguments arguments);
GUEST_ROUTINE(0x800F57F0, format_string);

Ptr<char> copy_to_buffer(Ptr<char> place, Ptr<char> text, u32 count); // the output of format_string
GUEST_ROUTINE(0x800F5848, copy_to_buffer);

/// Returns how many characters came out.
s32 format_engine(TextOutput output, Ptr<char> place, Ptr<char> format, Ptr<u32> arguments);
GUEST_ROUTINE(0x800FBB00, format_engine);

/// Converts the next argument. The prefix has room for the converted number behind it.
void put_field(Ptr<FormatField> field, Ptr<VariableArguments> arguments, char conversion, Ptr<char> prefix);
GUEST_ROUTINE(0x800FC070, put_field);
void format_integer(Ptr<FormatField> field, char conversion);
GUEST_ROUTINE(0x800FD560, format_integer);
void format_double(Ptr<FormatField> field, char conversion);
GUEST_ROUTINE(0x800FD7B0, format_double);

enum class DoubleKind : s32 { zero, finite, infinity, nan };
struct SplitDouble {
    DoubleKind kind;
    s32 exponent; // of two: the value is below 2^exponent, but not below half of that
};
SplitDouble split_double(double value);
GUEST_ROUTINE(0x800FDBF0, split_double);

/// Lays the significant digits out around the decimal point. The first one counts 10^exponent.
void place_double_digits(Ptr<FormatField> field, char conversion, Ptr<char> digits, s32 count, s32 exponent);
GUEST_ROUTINE(0x800FDC88, place_double_digits);

// Debug output, which the finished game leaves out.
void debug_print_stub(Ptr<char> format, VariableArguments arguments);
GUEST_ROUTINE(0x800F5880, debug_print_stub);
void debug_print_stub_2(Ptr<char> format, VariableArguments arguments);
GUEST_ROUTINE(0x800F5894, debug_print_stub_2);

} // namespace game
