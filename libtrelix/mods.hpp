/// The player's mods: where they lie, which are turned on, and which aren't let in. None can be opened or loaded yet.
///
/// Everything here may be called from any thread.
#pragma once

#include "libtrelix/version.hpp"

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

namespace trelix {

// --- at start --------------------------------------------------------------------------------------------------------

/// Numbers the games that mods can be for, from 0 on. An id keeps its first number.
u32 register_mod_game_id(const std::string& mod_game_id);

void create_mod_folders(); // one that can't be made is reported on standard error
/// Goes through the folder of mods, reports those that can't be opened, and reads the mod list.
void open_mods();

std::filesystem::path get_mod_folder_path();

enum class ModOpenErrorCode : u32 { not_supported, unreadable };
const char* mod_open_error_to_string(ModOpenErrorCode code);

struct ModOpenError {
    std::filesystem::path path;
    ModOpenErrorCode code;
    std::string detail;
};
std::vector<ModOpenError> get_mod_open_errors(); // of the last open_mods

// --- open and loaded mods: none, until there is a loader for them ----------------------------------------------------

struct ModDetails {
    std::string mod_id;
    std::string mod_game_id;
    std::string display_name;
    bool is_game_mode; // changes the game as a whole, and is chosen when the game starts
};
std::vector<ModDetails> get_mod_details(const std::string& mod_game_id); // with an empty id those of all games
std::optional<ModDetails> get_mod_details_by_id(const std::string& mod_id);

struct ModLoadError {
    std::string mod_id;
    u32 code;
    std::string detail;
};
std::vector<ModLoadError> get_mod_load_errors(); // of the last start of a game
void unload_mods();

// --- the mod list, kept in "mods.json" -------------------------------------------------------------------------------

bool is_mod_enabled(const std::string& mod_id);
bool is_mod_auto_enabled(const std::string& mod_id); // because an enabled mod needs it
void enable_mod(const std::string& mod_id, bool enabled);
/// Past the end of the game's mods means the last place.
void set_mod_order_position(const std::string& mod_game_id, const std::string& mod_id, size_t position);

std::string get_latest_game_mode();
void set_game_mode(const std::string& game_mode);

// --- mods that aren't let in -----------------------------------------------------------------------------------------

enum class DenyReason : u32 { none, integrated, outdated, broken };
const char* mod_deny_reason_text(DenyReason reason);

/// Denies the versions up to the given one; with -1, -1, -1 all of them. Takes the place of the mod's earlier entry.
void add_denied_mod(const std::string& mod_id, DenyReason reason, const Version& version);
bool is_mod_denied(const std::string& mod_id, const Version& version);
DenyReason get_mod_deny_reason(const std::string& mod_id);
Version get_mod_deny_version(const std::string& mod_id); // -1, -1, -1 when there is no entry

} // namespace trelix
