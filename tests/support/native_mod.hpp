/// Makes mods of native code for tests, as their authors do.
#pragma once

#include "guest/types.hpp"
#include "tests/support/checkout.hpp"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

/// Compiles C code, or a file of C++, as a mod's library. It may include "libtrelix/mod.h" or "libtrelix/mod.hpp".
inline void compile_mod(const std::filesystem::path& source, const std::filesystem::path& library) {
    const std::string compiler = source.extension() == ".cpp" ? "g++ -std=c++20" : "cc";
    const std::string command = compiler + " -O2 -fPIC -shared -Wall -Werror -Wl,-Bsymbolic -I" + source_path("") +
                                " '" + source.string() + "' -o '" + library.string() + "'";
    ASSERT_EQ(std::system(command.c_str()), 0) << command;
}

/// A mod in a folder: its manifest's members but for id, name and version, and its code.
inline void make_native_mod(const std::filesystem::path& folder, const std::string& game, const std::string& members,
                            const std::string& code) {
    const std::string id = folder.filename();
    std::filesystem::create_directories(folder);
    std::ofstream(folder / "mod.json") << "{\"id\": \"" << id << "\", \"game\": \"" << game
                                       << "\", \"version\": \"1.0.0\", \"name\": \"The " << id << "\""
                                       << (members.empty() ? "" : ", ") << members << "}";
    if (code.empty()) return;
    std::ofstream(folder / "code.c") << "#include \"libtrelix/mod.h\"\n" << code;
    compile_mod(folder / "code.c", folder / "code.so");
}
