#include "platform/text.hpp"

namespace platform {

constexpr char32_t last_character = 0x10FFFF;

static bool is_high_surrogate(char32_t unit) { return unit >= 0xD800 && unit <= 0xDBFF; }
static bool is_low_surrogate(char32_t unit) { return unit >= 0xDC00 && unit <= 0xDFFF; }
static bool is_surrogate(char32_t unit) { return is_high_surrogate(unit) || is_low_surrogate(unit); }

// Both take one character off the front of a text that isn't empty.

static std::optional<char32_t> next_character(std::string_view& text) {
    constexpr char32_t least_of_length[] = {0, 0, 0x80, 0x800, 0x10000};

    const auto lead = static_cast<unsigned char>(text.front());
    const std::size_t length = lead < 0x80            ? 1
                               : lead >> 5 == 0b110   ? 2
                               : lead >> 4 == 0b1110  ? 3
                               : lead >> 3 == 0b11110 ? 4
                                                      : 0;
    if (length == 0 || length > text.size()) return std::nullopt;

    char32_t character = length == 1 ? lead : lead & (0x7F >> length);
    for (const char byte : text.substr(1, length - 1)) {
        if ((byte & 0xC0) != 0x80) return std::nullopt;
        character = character << 6 | (byte & 0x3F);
    }
    if (character < least_of_length[length] || character > last_character || is_surrogate(character))
        return std::nullopt;
    text.remove_prefix(length);
    return character;
}

static std::optional<char32_t> next_character(std::u16string_view& text) {
    const char32_t first = text.front();
    text.remove_prefix(1);
    if (!is_surrogate(first)) return first;
    if (!is_high_surrogate(first) || text.empty() || !is_low_surrogate(text.front())) return std::nullopt;
    const char32_t second = text.front();
    text.remove_prefix(1);
    return 0x10000 + ((first - 0xD800) << 10 | (second - 0xDC00));
}

static void append(std::u16string& text, char32_t character) {
    if (character < 0x10000) {
        text += static_cast<char16_t>(character);
    } else {
        text += static_cast<char16_t>(0xD800 + ((character - 0x10000) >> 10));
        text += static_cast<char16_t>(0xDC00 + (character & 0x3FF));
    }
}

static void append(std::string& text, char32_t character) {
    const auto continuation = [&](int shift) { text += static_cast<char>(0x80 | (character >> shift & 0x3F)); };
    if (character < 0x80) {
        text += static_cast<char>(character);
    } else if (character < 0x800) {
        text += static_cast<char>(0xC0 | character >> 6);
        continuation(0);
    } else if (character < 0x10000) {
        text += static_cast<char>(0xE0 | character >> 12);
        continuation(6);
        continuation(0);
    } else {
        text += static_cast<char>(0xF0 | character >> 18);
        continuation(12);
        continuation(6);
        continuation(0);
    }
}

template <typename To, typename From> static std::optional<To> convert(From text) {
    To converted;
    converted.reserve(text.size());
    while (!text.empty()) {
        const auto character = next_character(text);
        if (!character) return std::nullopt;
        append(converted, *character);
    }
    return converted;
}

std::optional<std::u16string> to_utf16(std::string_view utf8) { return convert<std::u16string>(utf8); }
std::optional<std::string> to_utf8(std::u16string_view utf16) { return convert<std::string>(utf16); }

bool is_utf8(std::string_view bytes) {
    while (!bytes.empty()) {
        if (!next_character(bytes)) return false;
    }
    return true;
}

} // namespace platform
