/// The pages of the menus.
#pragma once

#include "product/ui/menu_screen.hpp"

#include <functional>

namespace kestrun {

/// What a page is given, and what it asks for.
struct MenuTurn {
    using Page = void (*)(MenuScreen& screen, MenuTurn& turn);

    MenuPress press;
    MenuScreen::Place& place;

    Page next = nullptr;             // opens over this one
    bool close = false;              // the whole menu
    std::function<void()> then = {}; // once the picture is built, which holds up the renderer
};

void first_page(MenuScreen& screen, MenuTurn& turn);

} // namespace kestrun
