/// What can be wrong with mods, and how the player is told.
#pragma once

#include "guest/types.hpp"

#include <filesystem>
#include <string>

namespace trelix {

/// A file or folder that is no mod, or no usable one.
enum class ModOpenErrorCode : u32 {
    unreadable = 1,
    no_manifest = 2,
    bad_manifest = 3,
    unknown_game = 4,
    same_id = 5,
    bad_archive = 6,
};
struct ModOpenError {
    std::filesystem::path path;
    ModOpenErrorCode code;
    std::string detail;
};
const char* mod_open_error_to_string(ModOpenErrorCode code);

/// Why a mod that is turned on can't be loaded.
enum class ModLoadErrorCode : u32 {
    no_code_image = 2,
    no_symbol_file = 3,
    bad_symbol_file = 4,
    unnamed_dependency = 5,
    bad_library = 6,
    missing_symbol = 7,
    changes_no_routine = 8,
    routine_is_taken = 9,
    calls_no_routine = 10,
    missing_function = 11,
    missing_event = 12,
    untranslatable = 13,
    no_hooks_allowed = 14,
    missing_mod = 15,
    old_mod = 16,
    circle = 17,
    denied = 18,
    old_program = 19,
    too_large = 20,
};
struct ModLoadError {
    std::string mod_id;
    ModLoadErrorCode code;
    std::string detail; // the reason itself for a mod that is denied
};
const char* mod_load_error_to_string(ModLoadErrorCode code);

/// The text with its detail.
std::string describe(const ModLoadError& error);

} // namespace trelix
