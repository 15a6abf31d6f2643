/// The host threads that stand in for the console's video interface, graphics pipeline and signal processor.
#pragma once

#include "vesperin/renderer_context.hpp"
#include "vesperin/rsp.hpp"
#include "vesperin/video.hpp"

namespace vesperin {

/// Starts the threads and returns once the renderer is up. When it doesn't come up, tells the player and ends the
/// process.
void init_events(renderer::WindowHandle window);

/// For the end of the program, when the runtime's quit flag is set and the renderer may shut down.
void join_event_threads();

/// Starts a task for the calling guest thread and returns at once. A graphics task's display list, and all that it
/// refers to, must stay as it is until the DP event tells that it was read.
void submit_rsp_task(guest::Ptr<OSTask> task);

/// Tells the renderer that the graphics tasks so far make up a frame, which it draws now.
void end_graphics_frame();
/// Whether it is still at it: new tasks would have to wait for that.
bool is_drawing_frame();

/// A paused game hears of no retrace, and so stands still. The screen goes on being updated. Any host thread.
void set_game_paused(bool paused);

renderer::GraphicsConfig get_graphics_config();
void set_graphics_config(const renderer::GraphicsConfig& config); // the graphics thread applies it

/// The video interface's registers as the renderer is to show them. They change on the graphics thread only.
ViRegisters& get_vi_regs();

// What the renderer last said about itself.
renderer::GraphicsApi get_graphics_api();
u32 get_display_refresh_rate();
float get_resolution_scale();

/// Frames a second that the player wants to see of a game that makes this many.
u32 get_target_frame_rate(u32 game_rate);

} // namespace vesperin
