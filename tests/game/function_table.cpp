/*
 * Checks that the routines declared in the headers and the entries of the first section's function
 * table are the same set. The headers of three source folders are read as plain text, and each
 * GUEST_ROUTINE line goes into a map from address to name. The table is then compared with that
 * map in both directions, so a routine missing on either side is reported.
 */
#include "game/function_table.hpp"
#include "tests/support/checkout.hpp"

#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>

// A routine that isn't listed can't be called by address, and a wrong address sends callers elsewhere. Mods find
// routines by their names, older ones too.
TEST(GameFunctionTable, HoldsEveryRoutineOnce) {
    std::map<u32, std::string> declared;
    std::set<std::string> names;
    for (const char* folder : {"game", "vesperin", "libtrelix"}) {
        for (const auto& file : std::filesystem::recursive_directory_iterator(source_path(folder))) {
            if (file.path().extension() != ".hpp") continue;
            std::ifstream in(file.path());
            for (std::string text; std::getline(in, text);) {
                u32 address = 0;
                char name[100], older[100];
                // Two matches mean a routine with one name, three mean that an older name follows;
                // other lines give fewer and are skipped.
                const int found = std::sscanf(text.c_str(), " GUEST_ROUTINE(0x%8X, %99[a-zA-Z0-9_], %99[a-zA-Z0-9_]);",
                                              &address, name, older);
                if (found < 2) continue;
                // Current and older names share one set, so an older name can't be another
                // routine's current one. The older buffer is only filled, and only read, when
                // three fields matched.
                EXPECT_TRUE(names.insert(name).second && (found == 2 || names.insert(older).second))
                    << text << " has a name that another routine has, too";
                const auto [other, fresh] = declared.try_emplace(address, name);
                EXPECT_TRUE(fresh) << name << " and " << other->second << " share an address";
            }
        }
    }
    EXPECT_GT(declared.size(), 50u);

    const trelix::SectionEntry& section = game::sections()[0];
    std::set<u32> listed;
    for (const trelix::FunctionEntry& function : std::span(section.functions, section.function_count)) {
        const u32 address = section.ram + function.offset;
        EXPECT_TRUE(listed.insert(address).second) << std::hex << address << " is listed twice";
        EXPECT_TRUE(declared.contains(address)) << std::hex << address << " is listed, but declared nowhere";
        EXPECT_LT(function.offset, section.size);
    }
    for (const auto& [address, name] : declared) EXPECT_TRUE(listed.contains(address)) << name << " is not listed";
}
