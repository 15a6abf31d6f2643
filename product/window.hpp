/// The program's window and its events. Everything here runs on the main thread.
#pragma once

#include "vesperin/renderer_context.hpp"

namespace kestrun {

/// Starts SDL. The result is handed back to the other two; there is nothing to keep.
u64 create_gfx();

vesperin::renderer::WindowHandle create_window(u64 gfx_data);

/// One pass of the event pump; the first one starts the game.
void update_gfx(u64 gfx_data);

} // namespace kestrun
