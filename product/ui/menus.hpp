/// Where the rest of the product meets its menus. The hooks do nothing until the menus put functions of theirs there.
#pragma once

#include <SDL_events.h>

#include <atomic>

namespace kestrun {

/// Puts the menus in their place, before the runtime starts.
void install_menus();

// --- called on the main thread ---------------------------------------------------------------------------------------

/// Sees every event first; true when the menus have used it up.
inline bool (*menu_handle_key_event)(const SDL_Event& event) = [](const SDL_Event&) { return false; };
/// Comes after the events of each pass.
inline void (*menu_poll_input)() = [] {};

// --- any thread ------------------------------------------------------------------------------------------------------

/// Set while a menu lies over the game, which gets no input then.
inline std::atomic<bool> menu_open = false;
inline bool menu_is_open() { return menu_open; }

} // namespace kestrun
