/*
 * Reads and writes whole files in binary mode, so that line ends stay as they are.
 */
#pragma once

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

// A file that can't be opened reads as an empty string.
inline std::string read_text_file(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator(file), {}};
}

inline void write_text_file(const std::filesystem::path& path, const std::string& text) {
    std::ofstream(path, std::ios::binary) << text;
}
