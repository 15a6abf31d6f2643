/// What the player's display settings ask of the renderer.
#pragma once

#include "guest/types.hpp"

namespace vesperin::renderer {

enum class GraphicsApi : s32 { automatic, d3d12, vulkan, metal };

/// The values come from settings, so fields may hold others than those named here; their readers have a default for
/// them.
struct GraphicsConfig {
    bool developer_mode = false;
    s32 resolution = 0;      // 0 the console's, 1 twice that, 2 follows the window
    s32 fullscreen_mode = 0; // 1: the renderer makes its own window full screen
    s32 spare_option = 0;
    GraphicsApi graphics_api = GraphicsApi::automatic;
    s32 aspect_ratio = 0;        // 0 the console's 4:3, 1 the window's shape, 2 always 16:9
    s32 antialiasing = 0;        // 0 none; 1, 2, 3: 2, 4, 8 samples
    s32 refresh_rate_mode = 0;   // 0 the game's own frame rate, 1 the display's, 2 refresh_rate_target
    s32 color_format = 0;        // 0 the renderer's choice, 1 high precision, else standard
    s32 refresh_rate_target = 0; // frames per second
    s32 downsample_factor = 0;   // supersampling, for a resolution that doesn't follow the window; below 2: none

    virtual ~GraphicsConfig() = default;
    bool operator==(const GraphicsConfig&) const = default;
};

} // namespace vesperin::renderer
