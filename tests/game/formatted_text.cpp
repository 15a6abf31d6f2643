/*
 * Checks the game's printf-like formatting, with formats, texts and results all in the machine's
 * own memory. The fixture's print() formats into a scratch buffer and hands back a host string.
 * One test compares it with results written out by hand, one with the host's snprintf over many
 * combinations of flags, width and precision, and the last drives the engine beneath with an
 * output routine that stops it early.
 */
#include "game/text/formatted_text.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>

using namespace game;

struct FormattedText : testing::Test {
    GameMachine machine;

    // Every call writes to the same buffer, so the text is copied out before it returns. The
    // length returned must match the text each time, which makes every use of print() a check of
    // both.
    template <class... Args> static std::string print(const std::string& format, Args... args) {
        const auto buffer = GameMachine::scratch<char>(0x1000);
        const s32 length = format_string(buffer, GameMachine::text(format), PackedArguments<2>(args...));
        const std::string text = read_text(buffer);
        EXPECT_EQ(length, s32(text.size())) << format;
        return text;
    }
};

TEST_F(FormattedText, Conversions) {
    // Kept at an offset of its own, so that the formats, which are placed anew for each call,
    // don't overwrite it.
    const Ptr<char> abc = GameMachine::text("abc", 0x800);
    // Written by hand because some results aren't what a host gives: infinity is Inf and isn't
    // padded with zeros, a pointer is extended to 64 bits with its sign, and a format that breaks
    // off after the percent sign prints nothing for it.
    const std::string results[][2]{
        {print("plain"), "plain"},
        {print("%5d", 42), "   42"},
        {print("%-5d|", 42), "42   |"},
        {print("%05d", -42), "-0042"},
        {print("%.0d", 0), ""},
        {print("%#o %#x %X", 8, 255, 255), "010 0xff FF"},
        {print("%f", 1.5), "1.500000"},
        {print("%.2e", 12345.0), "1.23e+04"},
        {print("%g %g", 0.0001, 0.00001), "0.0001 1e-05"},
        {print("%.2s|%5s|%-5s|", abc, abc, abc), "ab|  abc|abc  |"},
        {print("%c%c%%%y", 65, 'b'), "Ab%y"},
        {print("%*d|%-*d|%*d|%.*f|%.*f", 4, 1, 4, 2, -4, 3, 1, 2.25, -1, 0.5), "   1|2   |3   |2.3|0.500000"},
        {print("%hd %hu %lld %Lx", 0x18000, -1, s64(-5000000000), u64(0x123456789AB)),
         "-32768 65535 -5000000000 123456789ab"},
        {print("%p", Ptr<u8>(0x80001234)), "ffffffff80001234"},
        {print("%d %s %d %.1f %d", 1, abc, 2, 3.5, 4), "1 abc 2 3.5 4"},
        {print("%f %E %05g", INFINITY, -NAN, -INFINITY), "Inf -NaN  -Inf"},
        {print("%f %g", 1e-310, -1e-310), "0.000000 -0"}, // too small to count
        {print("%.2f %.0f %.1f %.3g", 0.006, 9.7, 99.96, 9999.0), "0.01 10 100.0 1e+04"},
        {print("50%"), "50"},
        {print("50%-08.3l"), "50"},
    };
    for (const auto& [text, expected] : results) EXPECT_EQ(text, expected);

    // A width is read up to four digits, so 12345 counts as 1234.
    EXPECT_EQ(print("%1234d", 1).size(), 1234u);
    EXPECT_EQ(print("%12345d", 1).size(), 1234u) << "further digits of a width are skipped";

    const auto count = GameMachine::scratch<s32>(0x900);
    const auto wide = GameMachine::scratch<s64>(0x908);
    // All bits are set beforehand to show how much %hn writes. Eight characters are out by then,
    // three and a padded five, and memory is big-endian, so the upper half becomes 0008 and the
    // lower stays FFFF.
    count[1] = -1;
    EXPECT_EQ(print("abc%n%5d%hn%Ln", count, 7, count + 1, wide), "abc    7");
    EXPECT_EQ(count[0], 3);
    EXPECT_EQ(count[1], 0x0008FFFF);
    EXPECT_EQ(wide[0], 8);
}

template <class T> static void expect_same_as_host(const std::string& format, T value) {
    char expected[512];
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wformat-nonliteral"
    // The same format goes to both sides, so the value's type must fit the conversion, including
    // the ll for 64 bits. The buffer must hold the longest result, which the limit on %f below
    // keeps short.
    std::snprintf(expected, sizeof expected, format.c_str(), value);
#pragma GCC diagnostic pop
    EXPECT_EQ(FormattedText::print(format, value), expected) << format << " of " << value;
}

TEST_F(FormattedText, AgreesWithTheHost) {
    for (const char* flags : {"", "-", "+", " ", "0", "+0", "-#", "#0", "+-0 "}) {
        for (const char* width : {"", "1", "9", "40"}) {
            for (const char* precision : {"", ".", ".1", ".3", ".7"}) {
                const std::string start = std::string("%") + flags + width + precision;
                const bool alternate = start.find('#') != std::string::npos;
                for (const char* conversion : {"d", "i", "u", "x", "X", "o"}) {
                    if (alternate && *conversion == 'o') continue; // here the zero always comes on top
                    for (const s32 value : {1, -1, 7, 1234567, INT32_MIN, INT32_MAX})
                        if (!alternate || *conversion != 'u') expect_same_as_host(start + conversion, value);
                    for (const s64 value : {s64(1), s64(-99999999999), INT64_MIN, INT64_MAX})
                        if (!alternate || *conversion != 'u') expect_same_as_host(start + "ll" + conversion, value);
                }
                // %f is tried only below 1e18: the largest value here would need 309 digits before
                // the point, far more than a double determines.
                for (const char* conversion : {"e", "E", "f", "g", "G"})
                    for (const double value : {0.0, -0.0, 1.0, -1.5, 1 / 3.0, 0.0999999, 0.00012344, 7.3e-5, 123456.789,
                                               99999.96, 1e15, 6.02e23, 1.7e-12, 4.9e-300, 1.7976e308})
                        if (*conversion != 'f' || value < 1e18) expect_same_as_host(start + conversion, value);
            }
        }
    }
}

// --- an output of one's own ------------------------------------------------------------------------------------------

namespace game {
Ptr<char> take_ten(Ptr<char> place, Ptr<char> text, u32 count);
GUEST_ROUTINE(0x80030000, take_ten);
Ptr<char> take_ten(Ptr<char> place, Ptr<char> text, u32 count) {
    place = copy_to_buffer(place, text, count);
    // The text is copied first and measured afterwards, so the piece that crosses the limit is
    // still in the buffer. Null tells the engine to stop.
    return place - GameMachine::scratch<char>(0x1000) < 10 ? place : null;
}
} // namespace game

TEST_F(FormattedText, EndsWhenTheOutputHasEnough) {
    // The engine calls its output by guest address, so the routine has to be registered there
    // before it can be reached.
    trelix::add_function_to_map(0x80030000, routines<take_ten>[0].function);
    const PackedArguments<4> arguments(7, 123456, 8);
    const VariableArguments first = arguments;
    // The first number and the comma make 7 characters, which is accepted. The second number
    // brings them to 13 and is answered with null, so 7 is returned although the number can be
    // read in the buffer, and the 8 is never printed.
    EXPECT_EQ(format_engine(callback<take_ten>, GameMachine::scratch<char>(0x1000), GameMachine::text("%5d, %d, %d"),
                            Ptr<u32>(first.address)),
              7);
    EXPECT_EQ(read_text(GameMachine::scratch<char>(0x1000)), "    7, 123456");
}
