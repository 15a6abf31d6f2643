/// The OS layer's renderer, made of the renderer application.
#pragma once

#include "renderer/app/application.hpp"
#include "vesperin/renderer_context.hpp"

#include <atomic>
#include <memory>

namespace kestrun {

/// How the finished picture is put into the window, as bits of `present_options`. Raise `present_options_changed` after
/// a change: the next screen update takes it over.
enum PresentOption : u32 { option_crop_overscan = 1, option_integer_scale = 2 };
inline std::atomic<u32> present_options = 0;
inline std::atomic<bool> present_options_changed = false;

/// Set while nobody can see the window. The game goes on without being drawn then.
inline std::atomic<bool> out_of_sight = false;
/// Set with each frame that wasn't drawn: what only the first frames of a stage draw may be missing.
inline std::atomic<bool> frames_are_missing = false;

/// Set while a developer types into the renderer's debug windows. The keys aren't the game's then.
inline std::atomic<bool> keyboard_is_taken = false;

std::unique_ptr<vesperin::renderer::RendererContext> create_render_context(vesperin::renderer::WindowHandle window,
                                                                           bool developer_mode);

void apply_graphics_config(Ulvo::Application& application, const vesperin::renderer::GraphicsConfig& config);

} // namespace kestrun
