/*
 * Turns the command line into a choice of game and mode, or into an explanation on standard error.
 * One pass collects both options, so their order doesn't matter. The game is then settled first,
 * because the modes that can be offered depend on it. Validity of ROMs is taken from the last
 * check of the stored copies, which therefore has to run before this.
 */
#include "libtrelix/game_options.hpp"

#include "libtrelix/games.hpp"

#include <algorithm>
#include <cstdio>
#include <string_view>

namespace trelix {

namespace {

// Both members at their defaults mean that the option wasn't given at all.
struct Option {
    const char* value = nullptr;
    bool without_value = false;
};

// Whatever follows is the value, even another option: in "--game --game-mode x" the game is called
// "--game-mode", and x is passed over. When an option is repeated, the later value replaces the
// earlier.
void read_option(Option& option, std::span<const char* const>& arguments) {
    if (arguments.size() > 1) option.value = arguments[1];
    else option.without_value = true;
    // Drops name and value together. The minimum keeps subspan within its range when the name is
    // the last argument.
    arguments = arguments.subspan(std::min<size_t>(arguments.size(), 2));
}

void print_games() {
    for (const GameEntry* game : get_games())
        std::fprintf(stderr, "\"%s\" (%s)%s\n", game->mod_game_id.c_str(), game->display_name.c_str(),
                     is_rom_valid(game->game_id) ? "" : " (No ROM)");
}

// Looks for the name that mods use, not for game_id. A game without a valid ROM gets its own
// message and then the general one with the list, where it is marked.
const GameEntry* choose_game(const std::string& name) {
    const auto games = get_games();
    const auto game = std::ranges::find(games, name, &GameEntry::mod_game_id);
    if (game != games.end()) {
        if (is_rom_valid((*game)->game_id)) return *game;
        std::fprintf(stderr, "Game \"%s\" does not have a valid ROM. Please select a ROM on the launcher first.\n",
                     name.c_str());
    }
    std::fprintf(stderr, "Game \"%s\" is not available. Possible options are:\n", name.c_str());
    print_games();
    return nullptr;
}

// Ordinary mods carry a mod_game_id too, so the flag is needed to tell modes from them.
bool is_mode_of(const GameEntry& game, const ModDetails& mod) {
    return mod.is_game_mode && mod.mod_game_id == game.mod_game_id;
}

bool is_enabled(const ModDetails& mode) { return is_mod_enabled(mode.mod_id) || is_mod_auto_enabled(mode.mod_id); }

void print_modes(const GameEntry& game, std::span<const ModDetails> mods) {
    for (const ModDetails& mod : mods)
        if (is_mode_of(game, mod))
            std::fprintf(stderr, "\"%s\" (%s)%s\n", mod.mod_id.c_str(), mod.display_name.c_str(),
                         is_enabled(mod) ? "" : " (Disabled)");
}

// A mode of another game counts as not available, even when its id matches. A disabled one gets
// both messages, as in choose_game.
bool is_mode_available(const GameEntry& game, const std::string& name, std::span<const ModDetails> mods) {
    const auto mode =
        std::ranges::find_if(mods, [&](const ModDetails& mod) { return is_mode_of(game, mod) && mod.mod_id == name; });
    if (mode != mods.end()) {
        if (is_enabled(*mode)) return true;
        std::fprintf(stderr, "Game mode \"%s\" is disabled. Please enable it on the mods menu first.\n", name.c_str());
    }
    std::fprintf(stderr, "Game mode \"%s\" is not available. Possible options are:\n", name.c_str());
    print_modes(game, mods);
    return false;
}

} // namespace

std::optional<GameChoice> parse_game_args(std::span<const char* const> arguments, std::span<const ModDetails> mods) {
    Option game_option, mode_option;
    while (!arguments.empty()) {
        const std::string_view argument = arguments.front();
        if (argument == "--game") read_option(game_option, arguments);
        else if (argument == "--game-mode") read_option(mode_option, arguments);
        else arguments = arguments.subspan(1);
    }

    if (game_option.without_value) {
        std::fprintf(stderr, "No argument was specified for the game. Possible options are:\n");
        print_games();
    }
    // Without a game there is nothing to choose, and a mode alone is ignored. This also ends the
    // case above, unless an earlier --game had a value.
    if (!game_option.value) {
        if (mode_option.without_value)
            std::fprintf(stderr,
                         "No argument was specified for the game mode. The game must be specified first to show "
                         "the options.\n");
        return std::nullopt;
    }

    const GameEntry* game = choose_game(game_option.value);
    if (!game) return std::nullopt;
    if (mode_option.value) {
        if (!is_mode_available(*game, mode_option.value, mods)) return std::nullopt;
        // The caller gets game_id, although the player typed mod_game_id.
        return GameChoice{game->game_id, mode_option.value};
    }
    if (mode_option.without_value) {
        std::fprintf(stderr, "No argument was specified for the game mode. Possible options are:\n");
        print_modes(*game, mods);
        return std::nullopt;
    }
    return GameChoice{game->game_id, ""};
}

} // namespace trelix
