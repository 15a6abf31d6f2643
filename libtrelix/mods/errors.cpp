/*
 * Maps the codes for mods that can't be opened or loaded to fixed texts, and joins a load error's
 * text with its detail. A code outside the lists gets a general text, so callers never receive
 * null.
 */
#include "libtrelix/mods/errors.hpp"

namespace trelix {

const char* mod_open_error_to_string(ModOpenErrorCode code) {
    // Without a default case a compiler can warn when a new code has no text here. A value outside
    // the enumeration leaves the switch and reaches the last line.
    switch (code) {
    case ModOpenErrorCode::unreadable: return "Can't be read";
    case ModOpenErrorCode::no_manifest: return "Has no mod.json";
    case ModOpenErrorCode::bad_manifest: return "mod.json has a mistake";
    case ModOpenErrorCode::unknown_game: return "Is for a game that this program doesn't have";
    case ModOpenErrorCode::same_id: return "Another mod has the same id";
    case ModOpenErrorCode::bad_archive:
        return "The zip file is damaged, or packed in a way that this program can't read";
    }
    return "Unknown error";
}

const char* mod_load_error_to_string(ModLoadErrorCode code) {
    // Load codes begin at 2, so 0 or 1 would get the general text at the end. The file names in
    // these texts must agree with those that has_console_code looks for.
    switch (code) {
    case ModLoadErrorCode::no_code_image: return "Has mod_syms.bin but no mod_binary.bin";
    case ModLoadErrorCode::no_symbol_file: return "Has mod_binary.bin but no mod_syms.bin";
    case ModLoadErrorCode::bad_symbol_file: return "mod_syms.bin can't be read";
    case ModLoadErrorCode::unnamed_dependency: return "Its code needs a mod that mod.json doesn't name";
    case ModLoadErrorCode::bad_library: return "Its library can't be loaded";
    case ModLoadErrorCode::missing_symbol: return "Its library lacks a function";
    case ModLoadErrorCode::changes_no_routine: return "Changes a routine that the game doesn't have";
    case ModLoadErrorCode::routine_is_taken: return "Another mod replaces the same routine";
    case ModLoadErrorCode::calls_no_routine: return "Calls a routine that the game doesn't have";
    case ModLoadErrorCode::missing_function: return "Needs a function that nobody offers";
    case ModLoadErrorCode::missing_event: return "Needs an event that nobody has";
    case ModLoadErrorCode::untranslatable: return "Its code can't be translated";
    case ModLoadErrorCode::no_hooks_allowed: return "Hooks aren't allowed";
    case ModLoadErrorCode::missing_mod: return "Needs a mod that isn't there";
    case ModLoadErrorCode::old_mod: return "Needs a newer version of a mod";
    case ModLoadErrorCode::circle: return "Needs a mod that needs this one";
    case ModLoadErrorCode::denied: return "Isn't let in";
    case ModLoadErrorCode::old_program: return "Needs a newer version of this program";
    case ModLoadErrorCode::too_large: return "Is too large";
    }
    return "Unknown error";
}

std::string describe(const ModLoadError& error) {
    // For a denied mod the detail is the whole message, so the fixed text is left out.
    if (error.code == ModLoadErrorCode::denied) return error.detail;
    const std::string text = mod_load_error_to_string(error.code);
    // The code missing_mod with the detail abc gives "Needs a mod that isn't there (abc)"; without
    // a detail there are no brackets.
    return error.detail.empty() ? text : text + " (" + error.detail + ')';
}

} // namespace trelix
