#pragma once

#include "cartridge/image.hpp"
#include "game/graphics/display_list.hpp"

namespace cartridge {

/// Writes a list of the game's data and ends it; throws when it doesn't fit its room.
template <u32 Address, u32 Room>
void put(guest::GlobalArray<Address, game::DisplayCommand, Room> place,
         std::initializer_list<game::DisplayCommand> commands) {
    if (commands.size() >= Room) throw std::length_error("no room for a display list");
    u32 i = 0;
    for (const game::DisplayCommand command : commands) place[i++] = command;
    place[i] = game::gfx::end();
}

} // namespace cartridge
