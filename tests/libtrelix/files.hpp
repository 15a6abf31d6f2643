#pragma once

#include "guest/types.hpp"
#include "libtrelix/runtime.hpp"
#include "platform/files.hpp"

#include <vector>

using Bytes = std::vector<u8>;

/// The program's folder, empty, in the test's own.
inline std::filesystem::path fresh_app_folder() {
    const auto folder = std::filesystem::current_path() / "program";
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder / "saves");
    trelix::set_app_folder(folder);
    return folder;
}

/// Empty when there is no such file.
inline Bytes content_of(const std::filesystem::path& file) { return platform::read_file(file).value_or(Bytes()); }
