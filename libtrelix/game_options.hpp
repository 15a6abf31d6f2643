/// The runtime's part of the command line: --game and --game-mode.
#pragma once

#include "libtrelix/mods.hpp"

#include <optional>
#include <span>
#include <string>

namespace trelix {

struct GameChoice {
    std::string game_id;
    std::string game_mode; // empty for the plain game
};

/// The game that the arguments ask for, if they do. Says on standard error why they can't have it. `arguments` are
/// those after the program's name.
std::optional<GameChoice> parse_game_args(std::span<const char* const> arguments, std::span<const ModDetails> mods);

} // namespace trelix
