/// Where the program and its user keep their files.
#pragma once

#include <filesystem>

namespace platform {

/// The running program's own file and the folder it lies in.
std::filesystem::path program_path();
std::filesystem::path program_folder();

std::filesystem::path home_folder();

/// Where the desktop keeps the user's documents; the home folder when nothing else is set up.
std::filesystem::path documents_folder();

} // namespace platform
