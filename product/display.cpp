#include "product/display.hpp"

#include "product/render_context.hpp"
#include "product/settings.hpp"
#include "vesperin/events.hpp"

#include <SDL_video.h>
#include <atomic>
#include <cmath>
#include <cstdio>
#include <mutex>
#include <nlohmann/json.hpp>
#include <utility>

namespace kestrun {

using nlohmann::json;
using vesperin::renderer::GraphicsConfig;

// A name that isn't listed reads as the first.
NLOHMANN_JSON_SERIALIZE_ENUM(WindowMode, {{WindowMode::Windowed, "Windowed"},
                                          {WindowMode::Borderless, "Borderless"},
                                          {WindowMode::Fullscreen, "Fullscreen"}})
NLOHMANN_JSON_SERIALIZE_ENUM(Resolution, {{Resolution::Original, "Original"},
                                          {Resolution::Original2x, "Original2x"},
                                          {Resolution::Auto, "Auto"}})
NLOHMANN_JSON_SERIALIZE_ENUM(Antialiasing, {{Antialiasing::None, "None"},
                                            {Antialiasing::MSAA2X, "MSAA2X"},
                                            {Antialiasing::MSAA4X, "MSAA4X"},
                                            {Antialiasing::MSAA8X, "MSAA8X"}})

static std::mutex display_lock; // held to copy the two below, no longer
static DisplaySettings current;
static WindowMode last_fullscreen_mode = WindowMode::Borderless;

static std::atomic<bool> widescreen = false;

static SDL_Window* window = nullptr;
static bool force_borderless = false; // asked for at start, though the settings want a window

/// Returns the window mode so far.
static WindowMode store_settings(const DisplaySettings& settings) {
    const std::lock_guard lock(display_lock);
    if (settings.window_mode != WindowMode::Windowed) last_fullscreen_mode = settings.window_mode;
    return std::exchange(current, settings).window_mode;
}

static void apply_window_mode(WindowMode mode) {
    if (!window) return;
    switch (mode) {
    case WindowMode::Windowed: SDL_SetWindowFullscreen(window, 0); break;
    case WindowMode::Borderless: SDL_SetWindowFullscreen(window, SDL_WINDOW_FULLSCREEN_DESKTOP); break;
    case WindowMode::Fullscreen:
        SDL_SetWindowFullscreen(window, 0); // the mode can only be chosen outside full screen
        SDL_DisplayMode desktop;
        if (SDL_GetDesktopDisplayMode(SDL_GetWindowDisplayIndex(window), &desktop) == 0)
            SDL_SetWindowDisplayMode(window, &desktop);
        SDL_SetWindowFullscreen(window, SDL_WINDOW_FULLSCREEN);
        break;
    }
}

static void apply_graphics_settings(const DisplaySettings& settings, GraphicsConfig config) {
    config.resolution = s32(settings.resolution);
    config.aspect_ratio = settings.widescreen ? 2 : 0;
    config.antialiasing = s32(settings.antialiasing);
    vesperin::set_graphics_config(config);

    present_options =
        (settings.crop_overscan ? option_crop_overscan : 0u) | (settings.integer_scale ? option_integer_scale : 0u);
    present_options_changed = true;
    widescreen = settings.widescreen;
}

static void write_display_settings(const DisplaySettings& settings) {
    write_settings_section({{"window_mode", settings.window_mode},
                            {"resolution", settings.resolution},
                            {"antialiasing", settings.antialiasing},
                            {"widescreen", settings.widescreen},
                            {"crop_overscan", settings.crop_overscan},
                            {"integer_scale", settings.integer_scale}});
}

void load_display_settings(bool developer_mode, bool fullscreen_requested) {
    DisplaySettings loaded;
    const json file = read_settings_json();
    const auto read = [&](const char* key, auto& value) { value = file.value(key, value); };
    try {
        read("window_mode", loaded.window_mode);
        read("resolution", loaded.resolution);
        read("antialiasing", loaded.antialiasing);
        read("widescreen", loaded.widescreen);
        read("crop_overscan", loaded.crop_overscan);
        read("integer_scale", loaded.integer_scale);
    } catch (const json::exception& error) {
        std::fprintf(stderr, "[display] ignoring settings.json: %s\n", error.what());
    }
    force_borderless = fullscreen_requested && loaded.window_mode == WindowMode::Windowed;
    store_settings(loaded);

    GraphicsConfig config;
    config.developer_mode = developer_mode;
    config.spare_option = 1;
    config.graphics_api = vesperin::renderer::GraphicsApi::vulkan;
    config.refresh_rate_target = 60;
    config.downsample_factor = 1;
    apply_graphics_settings(loaded, config);
}

void attach_display_window(SDL_Window* program_window) {
    window = program_window;
    apply_window_mode(force_borderless ? WindowMode::Borderless : get_display_settings().window_mode);
}

DisplaySettings get_display_settings() {
    const std::lock_guard lock(display_lock);
    return current;
}

void set_display_settings(const DisplaySettings& settings) {
    const WindowMode old_mode = store_settings(settings);
    if (settings.window_mode != old_mode || force_borderless) {
        force_borderless = false;
        apply_window_mode(settings.window_mode);
    }
    apply_graphics_settings(settings, vesperin::get_graphics_config());
    write_display_settings(settings);
}

void toggle_fullscreen() {
    DisplaySettings settings = get_display_settings();
    if (settings.window_mode == WindowMode::Windowed && !force_borderless) {
        const std::lock_guard lock(display_lock);
        settings.window_mode = last_fullscreen_mode;
    } else {
        settings.window_mode = WindowMode::Windowed;
    }
    set_display_settings(settings);
}

bool is_widescreen() { return widescreen; }

float widescreen_adjust(float value, double angle, s32 enable) {
    if (!widescreen || enable == 0) return value;
    const double t = std::tan(angle) * (value > 1.9 ? 8.0 / 3.0 : 4.0 / 3.0);
    return float(value * std::atan(4.0 / 3.0 * t) / std::atan(t));
}

} // namespace kestrun
