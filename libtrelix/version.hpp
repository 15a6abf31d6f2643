#pragma once

#include "guest/types.hpp"

#include <optional>
#include <string>
#include <string_view>

namespace trelix {

struct Version {
    s32 major = 0, minor = 0, patch = 0;
    std::string suffix; // empty, or beginning with "-" or "+"
    friend bool operator==(const Version&, const Version&) = default;
};

/// Three numbers up to 65535 with dots between them, and a suffix perhaps.
std::optional<Version> parse_version(std::string_view text);

} // namespace trelix
