/*
 * Checks the conversions between UTF-8 and UTF-16 and the test for valid UTF-8. One table of
 * matching texts serves both directions. Malformed input has to give no result at all, not a
 * shortened or repaired text.
 */
#include "platform/text.hpp"

using namespace std::string_literals;

TEST(Text, ConvertsBothWays) {
    // The pairs stand on both sides of each change in length: U+7F and U+80, U+7FF and U+800,
    // U+FFFF and U+10000, the last being the first to need two UTF-16 units. The s suffix keeps
    // the text after an embedded zero.
    const std::pair<std::string, std::u16string> cases[] = {
        {"", u""},
        {"abc", u"abc"},
        {"a\0b"s, u"a\0b"s},
        {"\x7F\xC2\x80", u"\x7F\x80"},
        {"\xDF\xBF\xE0\xA0\x80", u"\x7FF\x800"},
        {"\xED\x9F\xBF\xEE\x80\x80", u"\xD7FF\xE000"}, // around the surrogates
        {"\xEF\xBF\xBF\xF0\x90\x80\x80", u"\xFFFF\xD800\xDC00"},
        {"\xF0\x9F\x98\x80\xF4\x8F\xBF\xBF", u"\xD83D\xDE00\xDBFF\xDFFF"},
    };
    for (const auto& [utf8, utf16] : cases) {
        EXPECT_EQ(platform::to_utf16(utf8), utf16) << utf8;
        EXPECT_EQ(platform::to_utf8(utf16), utf8) << utf8;
        EXPECT_TRUE(platform::is_utf8(utf8)) << utf8;
    }
}

TEST(Text, RefusesMalformedUtf8) {
    const std::pair<const char*, std::string> cases[] = {
        {"no lead byte", "\xFF"},
        {"continuation alone", "\x80"},
        {"slash in two bytes", "\xC0\xAF"},
        {"overlong, two bytes", "\xC1\xBF"},
        {"overlong, three bytes", "\xE0\x9F\xBF"},
        {"overlong, four bytes", "\xF0\x8F\xBF\xBF"},
        {"first surrogate", "\xED\xA0\x80"},
        {"last surrogate", "\xED\xBF\xBF"},
        {"above the last character", "\xF4\x90\x80\x80"},
        {"five bytes", "\xF8\x88\x80\x80\x80"},
        {"cut after one of two", "\xC3"},
        {"cut after two of three", "\xE2\x82"},
        {"cut after three of four", "\xF0\x9F\x98"},
        {"letter for a continuation", "\xE2\x82z"},
        {"lead for a continuation", "\xC3\xC3\xA9"},
    };
    for (const auto& [what, bytes] : cases) {
        // With the bad bytes last, a cut character meets the end of the text; with them first, it
        // meets a space where a continuation belongs.
        EXPECT_FALSE(platform::is_utf8("ok " + bytes)) << what;
        EXPECT_EQ(platform::to_utf16("ok " + bytes), std::nullopt) << what;
        EXPECT_EQ(platform::to_utf16(bytes + " ok"), std::nullopt) << what;
    }
}

TEST(Text, RefusesUnpairedSurrogates) {
    // In the last text a valid pair follows, but the first unit still has no partner.
    for (const std::u16string& text : {u"\xD800"s, u"\xDC00"s, u"\xDC00\xD800"s, u"\xD800z"s, u"\xD800\xD800\xDC00"s})
        EXPECT_EQ(platform::to_utf8(text), std::nullopt) << testing::PrintToString(text);
}
