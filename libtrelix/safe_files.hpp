/// Files that the player can't afford to lose. A new version is complete on disk beside the file (".temp") before it
/// takes the file's place, and the version before it stays beside it (".bak"): whenever the program or the power dies,
/// both are whole.
#pragma once

#include "guest/types.hpp"

#include <filesystem>
#include <fstream>
#include <optional>
#include <vector>

namespace trelix {

struct InputFile {
    std::optional<std::vector<u8>> bytes; // the backup's when the file itself has none; nothing when that hasn't either
    std::vector<std::filesystem::path> unreadable; // what is there all the same: set it aside before writing
};
InputFile open_input_file_with_backup(const std::filesystem::path& path);

/// Nothing changes until the output is finalised.
std::ofstream open_output_file_with_backup(const std::filesystem::path& path);
/// Puts what was written in the file's place. False, with the file as it was, when that or any of the writing failed.
bool finalize_output_file_with_backup(const std::filesystem::path& path, std::ofstream& output);

/// Keeps a file that can't be used under another name, so that a new one can take its place. False when it still stands
/// in the way.
bool set_aside(const std::filesystem::path& path);

/// Makes a folder that lasts, with those above it. True when it is there already.
bool make_folder(const std::filesystem::path& path);

} // namespace trelix
