/// Where the program and its user keep their files.
#pragma once

#include <filesystem>

namespace platform {

/// The running program's own file and the folder it lies in.
std::filesystem::path program_path();
std::filesystem::path program_folder();

/// Where programs keep what they store for the user who runs them.
std::filesystem::path user_data_folder();

} // namespace platform
