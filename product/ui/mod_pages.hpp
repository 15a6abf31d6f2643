/// The menu's pages about mods: all of them in their order, and what can be set for each.
#pragma once

#include "product/ui/menu_pages.hpp"

namespace kestrun {

void mods_page(MenuScreen& screen, MenuTurn& turn);

} // namespace kestrun
