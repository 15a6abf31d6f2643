/*
 * Keeps the registered games and decides which cartridge image each may run with. A player's file
 * goes through select_rom, which brings it into big-endian order, compares its digest and writes
 * the copy. check_stored_roms and load_stored_rom both go through read_stored_rom, which sets the
 * validity that is_rom_valid reports; loading also hands the image to the cartridge. Games have to
 * be registered before any of this, since each step looks them up by id.
 */
#include "libtrelix/games.hpp"

#include "guest/errors.hpp"
#include "libtrelix/cartridge.hpp"
#include "libtrelix/mods.hpp"
#include "libtrelix/runtime.hpp"
#include "libtrelix/safe_files.hpp"
#include "platform/files.hpp"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <deque>

#define XXH_INLINE_ALL
#include <xxhash.h>

namespace trelix {

namespace {

// The atomic member makes this neither copyable nor movable, so entries are built in place in the
// deque.
struct Game {
    GameEntry entry;
    std::atomic<bool> rom_valid = false;
    std::filesystem::path players_file; // that the game reads, since no copy could be written

    explicit Game(const GameEntry& e) : entry(e) {}
};

std::deque<Game> games; // its elements stay where they are
SaveType save_type = SaveType::none;

Game* find(const std::string& game_id) {
    const auto found = std::ranges::find_if(games, [&](const Game& game) { return game.entry.game_id == game_id; });
    return found == games.end() ? nullptr : &*found;
}

std::filesystem::path stored_rom_path(const GameEntry& game) { return get_app_folder() / (game.game_id + ".z64"); }

// A pipe or a device may never end, and a cartridge has to fit into its part of the console's bus.
std::optional<std::vector<u8>> read_image(const std::filesystem::path& path) {
    constexpr u64 largest = 0x10000000;
    std::error_code error;
    if (!std::filesystem::is_regular_file(path, error)) return std::nullopt;
    const u64 size = std::filesystem::file_size(path, error);
    // file_size reports failure through the error code, and its result means nothing then.
    if (error || size > largest) return std::nullopt;
    return platform::read_file(path);
}

// False when the image doesn't begin as cartridges do in any byte order.
bool make_big_endian(std::vector<u8>& image) {
    // Pads with zeros to whole groups of four, so that the loop below ends exactly at the end: 5
    // bytes become 8. An empty image stays empty and has no first word to read.
    image.resize((image.size() + 3) & ~size_t(3));
    if (image.empty()) return false;

    u32 start;
    std::memcpy(&start, image.data(), sizeof start);
    ptrdiff_t swapped; // bytes that stand in reverse order together
    // The swap turns the little-endian load into the order of the bytes in the file. Bytes 37 80
    // 40 12 give 0x37804012, and reversing each pair yields 80 37 12 40.
    switch (__builtin_bswap32(start)) {
    case 0x80371240: return true;
    case 0x37804012: swapped = 2; break;
    case 0x40123780: swapped = 4; break;
    default: return false;
    }
    for (auto group = image.begin(); group != image.end(); group += swapped) std::reverse(group, group + swapped);
    return true;
}

// What lies in the copy's place may be the player's only dump: one in another byte order becomes the copy, anything
// else is kept under another name. A file that can't be read at the moment may be good.
std::optional<std::vector<u8>> read_stored_rom(Game& game) {
    const GameEntry& entry = game.entry;
    const auto path = stored_rom_path(entry);
    auto image = read_image(path);
    // The bytes are compared as they stand, without conversion, because select_rom writes copies
    // in big-endian order already.
    game.rom_valid = image && cartridge_digest(*image) == entry.rom_hash;
    if (image && !game.rom_valid) {
        // Here select_rom reads and overwrites the same path, so the image in hand is out of date
        // after a success. Otherwise it still holds the content that failed, and the digest below
        // fails again.
        if (select_rom(path, entry.game_id) == RomResult::stored) image = read_image(path);
        else set_aside(path);
        game.rom_valid = image && cartridge_digest(*image) == entry.rom_hash;
    }
    // The player's own file is only the second choice. It is converted in memory and checked anew
    // each time, as it may have changed since it was selected.
    if (!game.rom_valid && !game.players_file.empty()) {
        image = read_cartridge_file(game.players_file);
        game.rom_valid = image && cartridge_digest(*image) == entry.rom_hash;
    }
    if (!game.rom_valid) return std::nullopt;
    return image;
}

} // namespace

bool register_game(const GameEntry& game) {
    if (game.display_name.empty()) {
        vesperin::show_error_message("Game display name was not set.");
        vesperin::exit_with_error();
    }
    // A repeated id leaves the first entry untouched, but the mod game id below is registered all
    // the same.
    if (!find(game.game_id)) games.emplace_back(game);
    if (!game.mod_game_id.empty()) register_mod_game_id(game.mod_game_id);
    return true;
}

const GameEntry* find_game(const std::string& game_id) {
    const Game* game = find(game_id);
    return game ? &game->entry : nullptr;
}

std::vector<const GameEntry*> get_games() {
    std::vector<const GameEntry*> entries;
    for (const Game& game : games) entries.push_back(&game.entry);
    return entries;
}

// An empty name matches any image, so for such a game select_rom calls every wrong image another
// release. The size is tested before the comparison: a name of 20 bytes needs an image of at least
// 52.
bool has_internal_name(std::span<const u8> image, const std::string& name) {
    constexpr size_t name_offset = 0x20;
    if (name.empty()) return true;
    return image.size() >= name_offset + name.size() && std::equal(name.begin(), name.end(), &image[name_offset]);
}

// Depends on byte order and padding, so dumps have to pass make_big_endian before they are
// compared with rom_hash.
u64 cartridge_digest(std::span<const u8> image) { return XXH3_64bits(image.data(), image.size()); }

std::optional<std::vector<u8>> read_cartridge_file(const std::filesystem::path& file) {
    auto image = read_image(file);
    if (!image || !make_big_endian(*image)) return std::nullopt;
    return image;
}

// Only the validity and the tidying of files matter here; the images are dropped again.
void check_stored_roms() {
    for (Game& game : games) read_stored_rom(game);
}

bool is_rom_valid(const std::string& game_id) {
    const Game* game = find(game_id);
    return game && game->rom_valid;
}

// Leaves rom_valid as it was: the result shows in is_rom_valid only after the next check or load.
RomResult select_rom(const std::filesystem::path& file, const std::string& game_id) {
    Game* const known = find(game_id);
    if (!known) return RomResult::unknown_game_id;
    const GameEntry* const game = &known->entry;

    auto image = read_image(file);
    // An empty file is caught here, or make_big_endian would have it reported as an unknown byte
    // order.
    if (!image || image->empty()) return RomResult::unreadable;
    if (!make_big_endian(*image)) return RomResult::unknown_byte_order;
    if (cartridge_digest(*image) != game->rom_hash)
        return has_internal_name(*image, game->internal_name) ? RomResult::other_release : RomResult::other_game;

    const auto copy = stored_rom_path(*game);
    if (platform::write_file(copy, *image)) return RomResult::stored;
    std::fprintf(stderr, "Couldn't store the cartridge as %s: %s\n", copy.c_str(), std::strerror(errno));
    // Made absolute so that a later change of the working directory doesn't lead elsewhere.
    known->players_file = std::filesystem::absolute(file);
    return RomResult::not_stored;
}

// Reads and checks the file again instead of relying on the last check. On failure the image
// already in place remains.
bool load_stored_rom(const std::string& game_id) {
    Game* game = find(game_id);
    if (!game) return false;
    auto image = read_stored_rom(*game);
    if (!image) return false;
    release_rom_image(std::move(*image));
    return true;
}

// One setting for the whole program. do_dma asks is_sram_allowed on each access to save memory and
// exits when it says no, so the type has to be set before the game gets there.
void set_save_type(SaveType type) { save_type = type; }
SaveType get_save_type() { return save_type; }
bool is_eeprom_allowed() {
    return save_type == SaveType::eeprom_512 || save_type == SaveType::eeprom_2k || save_type == SaveType::any;
}
bool is_sram_allowed() { return save_type == SaveType::sram || save_type == SaveType::any; }
bool is_flashram_allowed() { return save_type == SaveType::flash || save_type == SaveType::any; }

} // namespace trelix
