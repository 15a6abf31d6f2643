/// The player's mods: where they lie, which are turned on and in which order, what he has set for them, and how they
/// are loaded. How mods are built stands in docs/mods; the parts of the mod system are in libtrelix/mods.
///
/// Everything here may be called from any thread.
#pragma once

#include "libtrelix/mods/errors.hpp"
#include "libtrelix/mods/manifest.hpp"

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

namespace trelix {

// --- at start --------------------------------------------------------------------------------------------------------

/// Numbers the games that mods can be for, from 0 on. An id keeps its first number.
u32 register_mod_game_id(const std::string& mod_game_id);

void create_mod_folders(); // one that can't be made is reported on standard error
/// Goes through the folder of mods, reports those that can't be opened, and reads the mod list. None of their code
/// runs.
void open_mods();

std::filesystem::path get_mod_folder_path();

std::vector<ModOpenError> get_mod_open_errors(); // of the last open_mods

// --- when a game starts ----------------------------------------------------------------------------------------------

/// Loads the game's mods that are turned on, before it boots, and returns how many bytes of guest memory they take from
/// the address on. Nothing when they can't be loaded: the game is then as if there were none.
std::optional<u32> load_mods(const std::string& mod_game_id, const std::string& game_mode, u32 address);

/// A file remembers that mods are being started. Should they end the program before this is called, the next start does
/// without them, or the player would never reach the menu that turns them off. Where the file can't be written, no mod
/// is loaded.
void mods_have_started();
bool are_mods_starting();
/// Leaves the file, for a player who ends the program because the game stands still.
void mods_have_hung();

std::vector<ModLoadError> get_mod_load_errors(); // of the last start of a game
std::string get_mod_load_report();               // the same for the player

/// Turns off the mods that failed to load, and those that need them. False when the next start won't know of it.
bool disable_failed_mods();

/// Whether other mods would load than those that have, or in another order.
bool is_restart_needed();

// --- open mods -------------------------------------------------------------------------------------------------------

struct ModDetails {
    std::string mod_id;
    std::string mod_game_id;
    std::string display_name;
    bool is_game_mode = false; // changes the game as a whole, and is chosen when the game starts
    std::string version = {}, author = {}, description = {};
};
/// In the order that they load in, were all turned on. With an empty id those of all games.
std::vector<ModDetails> get_mod_details(const std::string& mod_game_id);
std::optional<ModDetails> get_mod_details_by_id(const std::string& mod_id);

/// Why the mod can't load, even were it turned on; empty when it can.
std::string get_mod_obstacle(const std::string& mod_id);

bool has_mod_code(const std::string& mod_id);
/// The mod's picture, a PNG or DDS file; empty when it has none.
std::vector<u8> get_mod_thumbnail(const std::string& mod_id);

// --- the mod list, kept in "mods.json" -------------------------------------------------------------------------------

bool is_mod_enabled(const std::string& mod_id);
bool is_mod_auto_enabled(const std::string& mod_id);    // because an enabled mod needs it
std::string get_needing_mod(const std::string& mod_id); // that mod's name; empty when there is none
void enable_mod(const std::string& mod_id, bool enabled);

/// Moves a mod among those of its game. What others need still loads before them.
void set_mod_order_position(const std::string& mod_game_id, const std::string& mod_id, size_t position);

std::string get_latest_game_mode();
void set_game_mode(const std::string& game_mode);

// --- what the player can set for a mod -------------------------------------------------------------------------------

std::vector<mods::ModOption> get_mod_config_schema(const std::string& mod_id);
/// Whether each option matters, as far as others are concerned.
std::vector<bool> get_mod_config_relevance(const std::string& mod_id);
ConfigValue get_mod_config_value_by_id(const std::string& mod_id, const std::string& option_id);
/// Counts at once. False for a value that can't be.
bool set_mod_config_value(const std::string& mod_id, const std::string& option_id, const ConfigValue& value);

} // namespace trelix
