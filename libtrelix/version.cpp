/*
 * Parses a version by taking numbers and dots off the front of a view until only the suffix is
 * left.
 */
#include "libtrelix/version.hpp"

#include <charconv>

namespace trelix {

// Takes the digits off the front of the text.
static std::optional<s32> take_number(std::string_view& text) {
    // The type sets the range: from_chars fails on 65536, as it does on a minus sign or a missing
    // digit.
    u16 number;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc{}) return std::nullopt;
    text.remove_prefix(size_t(end - text.data()));
    return number;
}

static bool take_dot(std::string_view& text) {
    if (!text.starts_with('.')) return false;
    text.remove_prefix(1);
    return true;
}

std::optional<Version> parse_version(std::string_view text) {
    const auto major = take_number(text);
    if (!major || !take_dot(text)) return std::nullopt;
    const auto minor = take_number(text);
    if (!minor || !take_dot(text)) return std::nullopt;
    const auto patch = take_number(text);
    if (!patch || !(text.empty() || text.starts_with('-') || text.starts_with('+'))) return std::nullopt;
    return Version{*major, *minor, *patch, std::string(text)};
}

} // namespace trelix
