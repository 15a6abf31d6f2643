/// The menus' picture: the main thread builds it, the renderer draws it over the game's.
#pragma once

#include "product/ui/menu_screen.hpp"

#include <functional>
#include <vector>

namespace kestrun {

/// Before the renderer starts.
void install_menu_picture();

/// Builds the next picture for a window of this size, in pixels. The page draws itself onto the screen.
void build_menu_picture(ImVec2 size, const std::function<void(MenuScreen&)>& page);

/// An image file for MenuScreen::image(). Not while a picture is built.
void set_menu_image(std::vector<u8> file);

/// Nothing lies over the game until the next picture is built.
void hide_menu_picture();

} // namespace kestrun
