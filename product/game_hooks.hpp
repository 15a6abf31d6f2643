#pragma once

namespace kestrun {

/// Lets the game call the product. Before the game starts.
void install_game_hooks();

} // namespace kestrun
