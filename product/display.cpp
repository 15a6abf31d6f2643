/*
 * Carries the player's display settings to the window, the renderer's configuration and the
 * present options. start_display must come before attach_display_window, because it sets the shape
 * and the forced full screen that the window then takes. Later changes pass through
 * set_display_settings, which compares them with the old settings and touches the window only
 * where its mode or shape differs.
 */
#include "product/display.hpp"

#include "product/render_context.hpp"
#include "product/settings.hpp"
#include "vesperin/events.hpp"

#include <SDL_video.h>
#include <algorithm>
#include <atomic>
#include <cmath>
#include <utility>

namespace kestrun {

using vesperin::renderer::GraphicsConfig;

// Atomic because the game's threads read it through is_widescreen and widescreen_adjust.
static std::atomic<bool> widescreen = false;

// The rest belongs to the main thread.
static SDL_Window* window = nullptr;
static bool pointer_wanted = false;
static bool force_borderless = false; // asked for at start, though the settings want a window
// Where toggle_fullscreen goes from a window; never Windowed itself.
static WindowMode last_fullscreen_mode = WindowMode::Borderless;

static void show_pointer(WindowMode mode) {
    // Nothing in the game takes a mouse, but the menus do, and the renderer's debug windows.
    const bool shown = mode == WindowMode::Windowed || pointer_wanted || vesperin::get_graphics_config().developer_mode;
    if ((SDL_ShowCursor(SDL_QUERY) == SDL_ENABLE) != shown) SDL_ShowCursor(shown);
}

void want_pointer(bool wanted) {
    if (std::exchange(pointer_wanted, wanted) == wanted) return;
    // A forced full screen isn't in the settings, so it has to be asked about first.
    show_pointer(force_borderless ? WindowMode::Borderless : get_display_settings().window_mode);
}

static void apply_window_mode(WindowMode mode) {
    // Before there is a window nothing is lost: attach_display_window applies the mode then.
    if (!window) return;
    show_pointer(mode);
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

// 1280 gives 720 or 960. follow_shape compares heights exactly, so it must round the same way as
// reshape.
static int window_height(int width, bool wide) { return wide ? width * 9 / 16 : width * 3 / 4; }

/// Gives the window a shape, as large as it is or as the screen has room for. Its middle stays.
static void reshape(bool wide) {
    int old_width, old_height, top = 0, left = 0, bottom = 0, right = 0;
    SDL_GetWindowSize(window, &old_width, &old_height);
    SDL_Rect room;
    // Unknown bounds count as a very large screen, so the window keeps its width.
    if (SDL_GetDisplayUsableBounds(SDL_GetWindowDisplayIndex(window), &room) != 0) room = {0, 0, 1 << 14, 1 << 14};
    SDL_GetWindowBordersSize(window, &top, &left, &bottom, &right); // they stay 0 without a frame
    // What is left for the picture inside the frame, as SDL's window sizes and positions leave the
    // frame out.
    room = {room.x + left, room.y + top, room.w - left - right, room.h - top - bottom};

    // Never wider than before. With room for 1920x1040, a wide window of 1920 becomes 1848x1039,
    // as 1040 * 16 / 9 is 1848.
    const int width = std::min({old_width, room.w, room.h * (wide ? 16 : 4) / (wide ? 9 : 3)});
    const int height = window_height(width, wide);
    if (width == old_width && height == old_height) return;
    int x, y;
    SDL_GetWindowPosition(window, &x, &y);
    SDL_SetWindowSize(window, width, height);
    // Half of the lost width goes to each side: from 1920 to 1848 the left edge moves by 36. The
    // size fits the room, so the clamp's limits are in order.
    SDL_SetWindowPosition(window, std::clamp(x + (old_width - width) / 2, room.x, room.x + room.w - width),
                          std::clamp(y + (old_height - height) / 2, room.y, room.y + room.h - height));
}

/// The window follows the picture's shape, unless the player has given it one of his own.
static void follow_shape(bool was_wide, bool wide) {
    // This flag's bit is also part of SDL_WINDOW_FULLSCREEN_DESKTOP, so both kinds of full screen
    // are left alone.
    if (!window || SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN) return;
    int width, height;
    SDL_GetWindowSize(window, &width, &height);
    // Only an exact height counts as ours: a wide window of 1280x720 is reshaped, one of 1280x700
    // stays.
    if (height == window_height(width, was_wide)) reshape(wide);
}
// With the same shape twice, this can only shrink or move the window.
void fit_window() { follow_shape(widescreen, widescreen); }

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

void start_display(bool developer_mode, bool fullscreen_requested) {
    const DisplaySettings settings = get_display_settings();
    // If the settings already ask for full screen, their own mode is used instead.
    force_borderless = fullscreen_requested && settings.window_mode == WindowMode::Windowed;
    if (settings.window_mode != WindowMode::Windowed) last_fullscreen_mode = settings.window_mode;

    GraphicsConfig config;
    config.developer_mode = developer_mode;
    config.spare_option = 1;
    config.graphics_api = vesperin::renderer::GraphicsApi::vulkan;
    config.refresh_rate_target = 60;
    config.downsample_factor = 1;
    apply_graphics_settings(settings, config);
}

void attach_display_window(SDL_Window* program_window) {
    window = program_window;
    // Comes before the mode, since follow_shape does nothing in full screen; the window to return
    // to then fits already.
    fit_window();
    apply_window_mode(force_borderless ? WindowMode::Borderless : get_display_settings().window_mode);
}

DisplaySettings get_display_settings() { return get_settings().display; }

void set_display_settings(const DisplaySettings& settings) {
    Settings all = get_settings();
    const DisplaySettings before = std::exchange(all.display, settings);
    if (settings.window_mode != WindowMode::Windowed) last_fullscreen_mode = settings.window_mode;
    // Other changes leave a forced full screen in force.
    if (settings.window_mode != before.window_mode) {
        force_borderless = false;
        apply_window_mode(settings.window_mode);
    }
    // After the mode, so that a window just back from full screen can be reshaped, too.
    if (settings.widescreen != before.widescreen) follow_shape(before.widescreen, settings.widescreen);
    // Starting from the configuration in use keeps what the player can't set, such as the
    // developer mode.
    apply_graphics_settings(settings, vesperin::get_graphics_config());
    store_settings(all);
}

void toggle_fullscreen() {
    // The settings say Windowed all this time, so there is nothing to store.
    if (std::exchange(force_borderless, false)) return apply_window_mode(WindowMode::Windowed); // as it is set
    DisplaySettings settings = get_display_settings();
    settings.window_mode = settings.window_mode == WindowMode::Windowed ? last_fullscreen_mode : WindowMode::Windowed;
    set_display_settings(settings);
}

bool is_widescreen() { return widescreen; }

float widescreen_adjust(float value, double angle, s32 enable) {
    if (!widescreen || enable == 0) return value;
    // The angle is in radians and mustn't be 0, which would divide 0 by 0. At 30 degrees t is
    // 0.77, and the result grows by 45.75 / 37.59, about 1.22. Values above 1.9 get twice the
    // factor and so grow less, here by about 1.12.
    const double t = std::tan(angle) * (value > 1.9 ? 8.0 / 3.0 : 4.0 / 3.0);
    return float(value * std::atan(4.0 / 3.0 * t) / std::atan(t));
}

} // namespace kestrun
