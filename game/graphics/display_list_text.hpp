/// Commands of display lists in words, for people.
#pragma once

#include "game/graphics/display_list.hpp"

#include <string>

namespace game {

/// Decodes by itself, so that a wrong word doesn't look right because the game's own functions made it.
std::string meaning(DisplayCommand command);

} // namespace game
