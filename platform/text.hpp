/// Conversions between Unicode encodings. Text that is not well-formed gives no result, never a replacement.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace platform {

std::optional<std::u16string> to_utf16(std::string_view utf8);
std::optional<std::string> to_utf8(std::u16string_view utf16);

bool is_utf8(std::string_view bytes);

} // namespace platform
