/// The games this program can run, and the program's own checked copies of their cartridges.
#pragma once

#include "guest/context.hpp"

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace trelix {

enum class SaveType : u32 { none, eeprom_512, eeprom_2k, sram, flash, any };

struct GameEntry {
    u64 rom_hash = 0;               // the cartridge's digest
    std::string internal_name = {}; // in the cartridge's header
    std::string display_name = {};
    std::string game_id = {};     // names the stored copy and the save file too
    std::string mod_game_id = {}; // what mods call the game; empty: it takes none
    SaveType save_type = SaveType::none;
    u32 boot_address = 0;
    TranslatedFunction* boot_function = nullptr;
    TranslatedFunction* thread_callback = nullptr;         // on each new guest thread, before its entry function
    TranslatedFunction* initialisation_callback = nullptr; // once per game start
};

/// On the main thread, before the runtime starts. A game id that is taken keeps its first entry.
bool register_game(const GameEntry& game);
const GameEntry* find_game(const std::string& game_id); // null when unknown; entries stay where they are
std::vector<const GameEntry*> get_games();              // in the order they were registered in

/// A cartridge dump in the console's big-endian byte order, whichever order its file has. Nothing when it is no dump.
std::optional<std::vector<u8>> read_cartridge_file(const std::filesystem::path& file);
bool has_internal_name(std::span<const u8> image, const std::string& name);
u64 cartridge_digest(std::span<const u8> image);

/// Checks the stored copy of every game anew. A file with other content in its place is kept under another name; one
/// that can't be read is left alone.
void check_stored_roms();
/// Whether the stored copy passed the last check, or the file that serves in its place.
bool is_rom_valid(const std::string& game_id);

enum class RomResult {
    stored = 0,
    unreadable = 1, // or empty, or too large for any cartridge
    unknown_byte_order = 2,
    other_game = 3,
    other_release = 5, // or a changed image
    unknown_game_id = 6,
    not_stored = 7, // but the right cartridge: until the program ends, the game reads the file itself
};

/// Checks a cartridge file of the player's, in any byte order, and keeps a copy when it is the game's. Standard error
/// says why one can't be kept.
RomResult select_rom(const std::filesystem::path& file, const std::string& game_id);

/// Makes the stored copy the cartridge that the game reads. False when there is none or its content is wrong.
bool load_stored_rom(const std::string& game_id);

// The save memory of the running game.
void set_save_type(SaveType type);
SaveType get_save_type();
bool is_eeprom_allowed();
bool is_sram_allowed();
bool is_flashram_allowed();

} // namespace trelix
