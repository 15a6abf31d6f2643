/// Pictures of the pause screen, of menus and of results. All but the one behind results have half a byte for each
/// texel.
#pragma once

#include "cartridge/art/drawing.hpp"
#include "cartridge/image.hpp"

namespace cartridge {

/// Entries of the archive of 2D art.
struct MenuArt {
    u32 entry;
    Bytes bytes;
};
std::vector<MenuArt> menu_art();
Bytes versus_art();

/// The weapon in a row of the pause screen, about (0, 0): 38 wide, 20 high.
art::Shape weapon_shape(u32 row);

} // namespace cartridge
