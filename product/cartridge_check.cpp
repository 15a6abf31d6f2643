/*
 * Looks for the game's cartridge image and hands candidates to trelix::select_rom until one
 * settles the matter. check_rom() returns at once when a valid copy is already there; otherwise it
 * gathers files by their endings, tries them in order and, without a launcher, goes on asking the
 * player until a file is accepted or none is chosen.
 */
#include "product/cartridge_check.hpp"

#include "guest/errors.hpp"
#include "libtrelix/games.hpp"
#include "platform/dialogs.hpp"
#include "product/game_entry.hpp"
#include "product/program.hpp"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <string>
#include <vector>

namespace kestrun {

namespace fs = std::filesystem;
using trelix::RomResult;

/// One for each byte order that dumps are made in.
static constexpr const char* cartridge_endings[] = {".z64", ".n64", ".v64"};

static void add_cartridges(std::vector<fs::path>& candidates, const fs::path& folder) {
    std::error_code error;
    // Errors go into the error code instead of being thrown, so a folder that is missing or can't
    // be read just adds no candidates.
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        std::string extension = entry->path().extension();
        // Lower case lets "GAME.Z64" match, too. tolower needs an unsigned char, as negative
        // values are undefined for it.
        std::ranges::transform(extension, extension.begin(), [](unsigned char c) { return char(std::tolower(c)); });
        if (std::ranges::find(cartridge_endings, extension) != std::end(cartridge_endings))
            candidates.push_back(entry->path());
    }
}

/// The first file that holds the game's cartridge decides, be its copy stored or not.
static RomResult try_rom_candidates(const std::vector<fs::path>& candidates) {
    for (const fs::path& candidate : candidates) {
        const RomResult result = trelix::select_rom(candidate, game_id);
        if (result == RomResult::stored) std::printf("[kestrun] using ROM %s\n", candidate.c_str());
        if (result == RomResult::stored || result == RomResult::not_stored) return result;
    }
    return RomResult::other_game;
}

static std::vector<fs::path> choose_rom_file() {
    const platform::FileFilter filters[]{{"N64 ROM (*.z64, *.n64, *.v64)", {"z64", "n64", "v64"}}, {"All files", {}}};
    const platform::Chosen chosen = platform::open_file("Select your Kestrun - Grelmark (USA) ROM", filters);
    // An empty list tells check_rom() that no file was chosen, which ends its loop.
    if (chosen.result != platform::DialogResult::chosen) return {};
    return {chosen.path};
}

bool check_rom(const fs::path& cartridge, bool launcher) {
    if (trelix::is_rom_valid(game_id)) return true;

    std::vector<fs::path> candidates;
    if (!cartridge.empty()) candidates.push_back(cartridge);
    // A launcher that names a file gets an answer about that file alone; the folders are searched
    // only when it names none.
    if (cartridge.empty() || !launcher) {
        std::error_code error;
        const fs::path current = fs::current_path(error);
        for (const fs::path& folder : {get_base_path(), current, current / "rom"}) add_cartridges(candidates, folder);
    }

    RomResult result = try_rom_candidates(candidates);
    while (result != RomResult::stored) {
        // This comes before the test for not_stored, so a right cartridge whose copy wasn't stored
        // counts as failure with a launcher, and as success without one.
        if (launcher) { // which may start the program without the file next time
            std::fputs("[kestrun] no usable ROM\n", stderr);
            return false;
        }
        if (result == RomResult::not_stored) return true;
        candidates = choose_rom_file();
        if (candidates.empty()) {
            vesperin::show_error_message("Kestrun - Grelmark (USA) ROM not found.\n\nPlace your big-endian .z64 ROM "
                                         "next to the executable, or run with --rom <path>.");
            return false;
        }
        result = try_rom_candidates(candidates);
        if (result == RomResult::other_game)
            vesperin::show_error_message("That file isn't a Kestrun - Grelmark (USA) ROM.\n\nA big-endian .z64 dump of "
                                         "the USA release is needed.");
    }
    return true;
}

} // namespace kestrun
