/// Loads mods together, and binds their code to the game's and to each other's.
#pragma once

#include "libtrelix/mods/open_mod.hpp"

namespace trelix::mods {

struct LoadResult {
    u32 size = 0; // of guest memory from the start on
    std::vector<ModLoadError> errors;
};

/// In this order, into guest memory from the start on, while no guest thread runs. When there are errors, nothing of
/// the game has changed and nothing of the mods is left; they are all told at once.
LoadResult load_mods_at(const OpenMods& mods, u32 start);

/// Loaded mods are known by their places in that order. They stay until the process ends.
const OpenMod& get_loaded_mod(u64 number);
bool is_dependency_met(u64 number, const std::string& dependency);

} // namespace trelix::mods
