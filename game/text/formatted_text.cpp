/*
 * Expands a format piece by piece and hands each piece to an output function. format_engine sends
 * plain stretches as they stand; for each percent sign it runs read_modifiers, put_field and
 * Pieces::send_field in that order, all on one shared FormatField. Converted digits go into a
 * small prefix buffer, while strings stay where they are. Long runs of zeros exist only as counts
 * in the field, so a large precision needs no more buffer. The modifiers and counts are set anew
 * for each conversion, but the written total runs through the whole call.
 */
#include "game/text/formatted_text.hpp"

#include "game/math/wide_integers.hpp"
#include "game/system/bytes.hpp"
#include "game/text/decimal_text.hpp"
#include "game/text/strings.hpp"

#include <algorithm>
#include <cmath>

namespace game {
namespace {

// Holds the prefix and the converted number behind it. The longest is a double with an exponent: a
// sign, 24 digits, the point and five characters such as e+308 make 31.
constexpr u32 prefix_room = 32;
// 19 digits take three chunks, as the number still wanted falls from 19 to 11 to 3.
constexpr s32 digits_per_chunk = 8, most_digits = 19;

template <class T> T next_argument(Ptr<VariableArguments> arguments) {
    VariableArguments rest = *arguments;
    // Reading moves the local copy on; storing it back makes the next call find the following
    // argument.
    const T value = rest.next<T>();
    *arguments = rest;
    return value;
}

/// Reads digits, or takes an argument for '*'.
s32 read_number(Ptr<char>& format, Ptr<VariableArguments> arguments) {
    if (*format == '*') {
        ++format;
        return next_argument<s32>(arguments);
    }
    // From 999 on, further digits are skipped but not added, so the number can't overflow: 123456
    // reads as 1234.
    s32 number = 0;
    for (; is_digit(*format); ++format)
        if (number < 999) number = number * 10 + (*format - '0');
    return number;
}

/// Reads what stands between the percent sign and the conversion character.
void read_modifiers(Ptr<FormatField> field, Ptr<char>& format, Ptr<VariableArguments> arguments) {
    field->flags = 0;
    // The end must be tested first, because find_char would find the terminator too.
    for (; *format != 0; ++format) {
        const Ptr<char> flag = find_char(flag_characters, *format);
        if (!flag) break;
        field->flags |= flag_bits[u32(flag - flag_characters)];
    }

    // A star takes its argument at once, so arguments come in the order width, precision, value.
    field->width = read_number(format, arguments);
    // Only a star can bring a negative width: -8 means 8, left-justified.
    if (field->width < 0) {
        field->width = -field->width;
        field->flags |= FormatField::left_justify;
    }

    field->precision = -1;
    // A point without digits gives 0; a negative argument for a star counts as no precision.
    if (*format == '.') field->precision = std::max(read_number(++format, arguments), -1);

    field->size = char(0);
    if (*format != 0 && find_char(size_characters, *format)) field->size = *format++;
    // A double l becomes 'L', the only size for which next_integer takes 64 bits; a single l
    // leaves it at 32.
    if (field->size == 'l' && *format == 'l') {
        field->size = 'L';
        ++format;
    }
}

/// Sends pieces of text until the output has enough.
struct Pieces {
    TextOutput output;
    Ptr<char> place;
    Ptr<FormatField> field; // counts what came out

    // Empty or negative counts succeed without calling the output. After a refusal, false goes up
    // through pad and send_field and ends format_engine; the refused piece isn't counted.
    bool send(Ptr<char> text, s32 count) {
        if (count <= 0) return true;
        place = output(place, text, u32(count));
        if (!place) return false;
        field->written += count;
        return true;
    }
    // The padding text is used in blocks of its own length: 70 goes out as 32, 32 and 6.
    bool pad(Ptr<char> padding, s32 count) {
        for (; count > padding_length; count -= padding_length)
            if (!send(padding, padding_length)) return false;
        return send(padding, count);
    }
    bool send_field(Ptr<char> prefix) {
        const FormatField& f = *field;
        // Negative when the field is longer than its width; pad then sends nothing and the field
        // comes out uncut.
        const s32 spare = f.width - field_length(f);
        const bool left = f.flags.has(FormatField::left_justify);
        // The tail lies in memory right behind the text's first part, without the zeros that come
        // out between them.
        return pad(padding_spaces, left ? 0 : spare) && send(prefix, f.prefix_count) &&
               pad(padding_zeros, f.prefix_zeros) && send(f.text, f.text_count) && pad(padding_zeros, f.text_zeros) &&
               send(f.text.value() + f.text_count, f.tail_count) && pad(padding_zeros, f.tail_zeros) &&
               pad(padding_spaces, left ? spare : 0);
    }

    static s32 field_length(const FormatField& f) {
        return f.prefix_count + f.prefix_zeros + f.text_count + f.text_zeros + f.tail_count + f.tail_zeros;
    }
};

// Must run after the other counts are set, as it turns the width still missing into zeros behind
// the sign: -42 in a width of 6 becomes -00042. Left justification overrules it.
void fill_width_with_zeros(const FormatField& field) {
    if ((field.flags & (FormatField::left_justify | FormatField::zero_pad)) != FormatField::zero_pad) return;
    field.prefix_zeros += std::max(field.width - Pieces::field_length(field), 0);
}

void put_prefix(const FormatField& field, Ptr<char> prefix, char c) { prefix[field.prefix_count++] = c; }

void put_sign(const FormatField& field, Ptr<char> prefix, bool negative) {
    if (negative) put_prefix(field, prefix, '-');
    else if (field.flags.has(FormatField::plus_sign)) put_prefix(field, prefix, '+');
    else if (field.flags.has(FormatField::space_sign)) put_prefix(field, prefix, ' ');
}

// Each set bit i of the exponent multiplies by 10^(2^i): 12 is 4 + 8, so 10^4 and 10^8 are used.
// The exponent must not be negative, or the shift would never reach zero.
double times_power_of_ten(double value, s32 exponent) {
    for (u32 i = 0; exponent >> i; ++i)
        if (exponent >> i & 1) value *= powers_of_ten[i];
    return value;
}

/// Keeps so many significant digits, without zeros at their end. A zero stands before the first digit.
void round_digits(Ptr<char>& digits, s32& count, s32& exponent, s32 kept) {
    // Rounding up drops nines at the end, since they'd turn into zeros: 1996 kept to three digits
    // becomes a single 2 with the same exponent.
    const bool up = kept < count && digits[kept] >= '5';
    count = std::min(count, kept);
    while (count > 0 && digits[count - 1] == (up ? '9' : '0')) --count;
    if (!up) return;
    // No digit is left to raise, so the zero in front takes the carry: 999 kept to two digits
    // becomes 1, one power of ten higher.
    if (count == 0) {
        --digits;
        ++count;
        ++exponent;
    }
    ++digits[count - 1];
}

s64 next_integer(const FormatField& field, Ptr<VariableArguments> arguments) {
    return field.size == 'L' ? next_argument<s64>(arguments) : next_argument<s32>(arguments);
}

} // namespace

s32 format_string(Ptr<char> buffer, Ptr<char> format, VariableArguments arguments) {
    const s32 length = format_engine(callback<copy_to_buffer>, buffer, format, Ptr<u32>(arguments.address));
    // The engine sends no terminator. The pieces lie end to end, so the length is also its place.
    buffer[length] = char(0);
    return length;
}

Ptr<char> copy_to_buffer(Ptr<char> place, Ptr<char> text, u32 count) {
    copy_bytes(place.as<u8>(), text.as<u8>(), count);
    return place + s32(count);
}

s32 format_engine(TextOutput output, Ptr<char> place, Ptr<char> format, Ptr<u32> first_argument) {
    const Local<FormatField> field;
    const Local<VariableArguments> arguments;
    const Local<char, prefix_room> prefix;
    *arguments = VariableArguments{first_argument.address};
    Pieces pieces{output, place, field};

    while (true) {
        const Ptr<char> plain = format;
        while (*format != 0 && *format != '%') ++format;
        // The end is tested after sending, so that the last plain stretch still comes out.
        if (!pieces.send(plain, format - plain) || *format == 0) return field->written;

        read_modifiers(field, ++format, arguments);
        // A format that breaks off inside a conversion ends here, before the step below could pass
        // its terminator.
        if (*format == 0) return field->written;
        put_field(field, arguments, *format++, prefix);
        if (!pieces.send_field(prefix)) return field->written;
    }
}

void put_field(Ptr<FormatField> place, Ptr<VariableArguments> arguments, char conversion, Ptr<char> prefix) {
    const FormatField& field = *place;
    // Each conversion sets only the parts it uses; 'n' sets none and yields at most padding.
    field.prefix_count = field.prefix_zeros = 0;
    field.text_count = field.text_zeros = 0;
    field.tail_count = field.tail_zeros = 0;

    switch (conversion) {
    // A single character travels as the prefix, with no text behind it.
    case 'c': put_prefix(field, prefix, next_argument<char>(arguments)); break;

    case 'd':
    case 'i':
        field.integer = next_integer(field, arguments);
        if (field.size == 'h') field.integer = s16(field.integer);
        put_sign(field, prefix, field.integer < 0);
        // Set after the sign, because the digits are written right behind it.
        field.text = prefix + field.prefix_count;
        format_integer(place, conversion);
        break;

    case 'o':
    case 'u':
    case 'x':
    case 'X':
        field.integer = next_integer(field, arguments);
        // next_integer extends the sign to 64 bits. Cut back, -1 comes out as 65535 with 'h' and
        // as 4294967295 without a size.
        if (field.size == 'h') field.integer = u16(field.integer);
        else if (field.size == 0) field.integer = u32(field.integer);
        if (field.flags.has(FormatField::alternate)) {
            // As a prefix the base mark stays ahead of any zeros: 18 in base 16, zero-padded to a
            // width of 6, becomes 0x0012.
            put_prefix(field, prefix, '0');
            if (conversion == 'x' || conversion == 'X') put_prefix(field, prefix, conversion);
        }
        field.text = prefix + field.prefix_count;
        format_integer(place, conversion);
        break;

    case 'e':
    case 'E':
    case 'f':
    case 'g':
    case 'G':
        field.number = next_argument<double>(arguments);
        // The sign bit also gives negative zero its minus. format_double then works on the
        // magnitude alone.
        put_sign(field, prefix, std::signbit(field.number.value()));
        field.text = prefix + field.prefix_count;
        format_double(place, conversion);
        break;

    case 'n': {
        const auto count = next_argument<Ptr<s32>>(arguments);
        if (field.size == 'h') *count.as<s16>() = s16(field.written);
        else if (field.size == 'L') *count.as<s64>() = field.written;
        else *count = field.written;
        break;
    }

    case 'p':
        field.integer = next_argument<s32>(arguments);
        field.text = prefix;
        format_integer(place, 'x');
        break;

    case 's':
        field.text = next_argument<Ptr<char>>(arguments);
        // The full length is measured before the precision cuts it, so the text needs a terminator
        // even then.
        field.text_count = s32(sdk_string_length(field.text));
        if (field.precision >= 0) field.text_count = std::min<s32>(field.text_count, field.precision);
        break;

    default: put_prefix(field, prefix, conversion); break; // '%' too
    }
}

void format_integer(Ptr<FormatField> place, char conversion) {
    const FormatField& field = *place;
    const u32 base = conversion == 'o' ? 8 : conversion == 'x' || conversion == 'X' ? 16 : 10;
    const Ptr<char> digits = conversion == 'X' ? Ptr<char>(upper_digits) : Ptr<char>(lower_digits);
    const bool is_signed = conversion == 'd' || conversion == 'i';
    u64 rest = u64(field.integer.value());
    // Negating the unsigned value also works for the smallest s64, whose magnitude an s64 can't
    // hold.
    if (is_signed && field.integer < 0) rest = -rest;

    // Octal needs the most room: 22 digits for 64 bits.
    std::array<char, 24> text;
    auto first = text.end();
    // Zero gives one digit, or none at all when the precision is 0.
    if (rest != 0 || field.precision != 0) {
        do {
            *--first = digits[s32(remainder_u64(rest, base))];
            rest = divide_u64(rest, base);
        } while (rest != 0);
    }

    field.text_count = s32(text.end() - first);
    for (Ptr<char> to = field.text; first != text.end(); ++first) *to++ = *first;
    // The precision is a least number of digits: 7 with precision 3 becomes 007. Giving one also
    // turns zero padding to the width off.
    field.prefix_zeros = std::max(field.precision - field.text_count, 0);
    if (field.precision < 0) fill_width_with_zeros(field);
}

void format_double(Ptr<FormatField> place, char conversion) {
    const FormatField& field = *place;
    const bool general = conversion == 'g' || conversion == 'G';
    // For 'g' the precision counts significant digits, so it's at least 1.
    if (field.precision < 0) field.precision = 6;
    else if (field.precision == 0 && general) field.precision = 1;

    const SplitDouble split = split_double(field.number);
    if (split.kind == DoubleKind::infinity || split.kind == DoubleKind::nan) {
        // The sign is already in the prefix. Returning here skips the zero fill, so the width is
        // made up with spaces.
        field.text = split.kind == DoubleKind::nan ? Ptr<char>(nan_text) : Ptr<char>(infinity_text);
        field.text_count = 3;
        return;
    }

    const Local<char, 1 + 3 * digits_per_chunk> buffer;
    *buffer = '0'; // a carry may turn it into a one
    Ptr<char> digits = Ptr<char>(buffer) + 1;
    s32 count = 0, exponent = 0;
    if (split.kind == DoubleKind::finite) {
        // Scaled to four to eight digits before the point; the powers of ten come in steps of 10^4.
        double rest = std::fabs(field.number);
        // 30103 / 100000 is about log10 of 2, which turns the power of two into one of ten. For
        // 1.5 the split exponent is 1, so this gives -4 and the value becomes 15000.
        exponent = split.exponent * 30103 / 100000 - 4;
        if (exponent < 0) {
            // Both branches round down to a multiple of 4: -5 becomes -8 here, and 6 becomes 4
            // below.
            exponent = -((3 - exponent) & ~3);
            // The factors go onto the value one by one. The smallest values need 10^312, which no
            // double can hold by itself.
            rest = times_power_of_ten(rest, -exponent);
        } else {
            exponent &= ~3;
            rest /= times_power_of_ten(format_one, exponent);
        }

        // Allows for up to four leading zeros in the first chunk and one digit to round by. For
        // 'f' it can be 0 or less when the value lies far below the last printed place; no digits
        // are made then.
        s32 wanted = std::min(field.precision + (conversion == 'f' ? exponent + 10 : 6), most_digits);
        for (; rest > 0 && wanted > 0; wanted -= digits_per_chunk) {
            s32 chunk = to_s32(rest);
            rest = (rest - chunk) * digit_chunk;
            count += digits_per_chunk;
            // Chunks keep their leading zeros, as they continue the digits before them: 42 is
            // written as 00000042.
            for (s32 i = 1; i <= digits_per_chunk; ++i, chunk /= 10) digits[count - i] = char('0' + chunk % 10);
        }
        // From here the exponent belongs to the first digit. 1.5 stands as 00015000 with exponent
        // 3, and dropping three zeros brings it to 0.
        exponent += digits_per_chunk - 1;
        for (; count > 0 && *digits == '0'; ++digits, --count) --exponent;

        // 12.346 as 'f' with precision 2 has exponent 1 and keeps four digits, 12.35. A negative
        // result means that the value is too small even to round up, so it prints as zero.
        const s32 significant = field.precision + (conversion == 'f' ? exponent + 1 : general ? 0 : 1);
        if (significant >= 0) round_digits(digits, count, exponent, significant);
        else count = 0;
    }
    place_double_digits(place, conversion, digits, count, exponent);
    // Unlike in format_integer, a precision doesn't turn zero padding off.
    fill_width_with_zeros(field);
}

SplitDouble split_double(double value) {
    // The shift drops the sign and exponent bits, so only the mantissa decides between infinity
    // and NaN.
    const u64 bits = std::bit_cast<u64>(value), mantissa = bits << 12;
    const s32 exponent = s32(bits >> 52 & 0x7FF);
    if (exponent == 0) return {DoubleKind::zero, 0}; // the smallest numbers too
    if (exponent == 0x7FF) return {mantissa ? DoubleKind::nan : DoubleKind::infinity, 0};
    // 1.0 has 1023 stored and gives 1, as it lies below 2^1 but not below 2^0.
    return {DoubleKind::finite, exponent - 1022};
}

void place_double_digits(Ptr<FormatField> place, char conversion, Ptr<char> digits, s32 count, s32 exponent) {
    const FormatField& field = *place;
    // The value is zero or was rounded to it; one digit lets the layout below go on as usual.
    if (count == 0) {
        digits = zero_digit;
        count = 1;
    }
    s32 precision = field.precision;
    const bool alternate = field.flags.has(FormatField::alternate);
    if (conversion == 'g' || conversion == 'G') {
        const bool plain = exponent >= -4 && exponent < precision;
        // round_digits left no zeros at the end, so limiting the precision to the count keeps them
        // out of the text.
        if (!alternate) precision = std::min(precision, count);
        // Turns significant digits into places behind the point: 1234.5 has five digits and
        // exponent 3, which leaves 1.
        precision = std::max(precision - (plain ? exponent + 1 : 1), 0);
        // Keeps the case: 'g' becomes 'e' and 'G' becomes 'E'.
        conversion = plain ? 'f' : char(conversion - 'g' + 'e');
    }
    const bool plain = conversion == 'f';

    Ptr<char> end = field.text;
    const auto put_digits = [&](s32 n) {
        for (; n > 0; --n) *end++ = *digits++;
    };
    const auto put_point = [&] {
        if (precision > 0 || alternate) *end++ = '.';
    };
    // Ends the text's first part; whatever is written afterwards belongs to the tail.
    const auto end_text = [&](s32 zeros) {
        field.text_count = end - field.text;
        field.text_zeros = zeros;
    };

    const s32 whole = plain ? exponent + 1 : 1; // digits before the point
    if (whole <= 0) {
        *end++ = '0';
        put_point();
        // 0.05 with precision 3 comes out as "0.", one zero, the 5 and one zero in the tail.
        end_text(std::min(-whole, precision));
        precision -= field.text_zeros;
        put_digits(std::min(count, precision));
        field.tail_zeros = std::max(precision - count, 0);
    } else if (count < whole) {
        // 1200 with precision 2 has the digits 12: two zeros follow them, then the point and two
        // more zeros.
        put_digits(count);
        end_text(whole - count);
        put_point();
        field.tail_zeros = precision;
    } else {
        const s32 fraction = std::min(count - whole, precision);
        put_digits(whole);
        put_point();
        put_digits(fraction);
        // These zeros come before the tail, which is the exponent if there is one: 1.500000e+00.
        end_text(precision - fraction);
    }
    if (!plain) {
        const s32 size = std::abs(exponent);
        *end++ = conversion;
        *end++ = exponent < 0 ? '-' : '+';
        // The exponent has at least two digits, and a third only from 100 on.
        if (size >= 100) *end++ = char('0' + size / 100);
        *end++ = char('0' + size / 10 % 10);
        *end++ = char('0' + size % 10);
    }
    field.tail_count = end - field.text - field.text_count;
}

void debug_print_stub(Ptr<char>, VariableArguments) {}
void debug_print_stub_2(Ptr<char>, VariableArguments) {}

extern const std::span<const RoutineEntry> formatted_text_routines{
    routines<format_string, copy_to_buffer, format_engine, put_field, format_integer, format_double, split_double,
             place_double_digits, debug_print_stub, debug_print_stub_2>};

} // namespace game
