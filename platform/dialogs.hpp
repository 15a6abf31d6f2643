/// The desktop's own file dialogs. They wait for the user, so call them from a thread that may stand still.
#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct FileFilter {
    std::string name;
    std::vector<std::string> extensions; // without the dot; none: all files
};

enum class DialogResult { chosen, cancelled, unavailable };

struct Chosen {
    DialogResult result;
    std::filesystem::path path;
};

Chosen open_file(std::string_view title, std::span<const FileFilter> filters);

/// Asks before it lets the user pick a file that exists.
Chosen save_file(std::string_view title, std::span<const FileFilter> filters);

Chosen open_folder(std::string_view title);

} // namespace platform
