/// The player's choices for the window and the picture.
///
/// The window follows them from here; the picture follows through the OS layer's graphics configuration and the present
/// options. All functions belong to the main thread unless they say otherwise.
#pragma once

#include "guest/types.hpp"

#include <atomic>

struct SDL_Window;

namespace kestrun {

enum class WindowMode : s32 {
    Windowed,
    Borderless, // full screen as a window without borders
    Fullscreen, // exclusive, at the desktop's mode
};
enum class Resolution : s32 {
    Original,   // the console's
    Original2x, // twice that
    Auto,       // follows the window
};
enum class Antialiasing : s32 { None, MSAA2X, MSAA4X, MSAA8X };
/// Which of them the graphics card has, as bits. All until it is known.
inline std::atomic<u32> supported_antialiasing = ~0u;

struct DisplaySettings {
    WindowMode window_mode = WindowMode::Windowed;
    Resolution resolution = Resolution::Auto;
    Antialiasing antialiasing = Antialiasing::MSAA2X;
    bool widescreen = false;
    bool crop_overscan = false;
    bool integer_scale = false; // the picture grows by whole multiples only

    friend bool operator==(const DisplaySettings&, const DisplaySettings&) = default;
};

/// Once the settings are loaded, before the runtime starts. A request for full screen counts for this run only and
/// leaves the settings as they are.
void start_display(bool developer_mode, bool fullscreen_requested);

/// Takes the program's window and puts it into its mode.
void attach_display_window(SDL_Window* window);
/// Makes the window as small as the screen asks for. Its frame counts, too, once the desktop has drawn one.
void fit_window();

DisplaySettings get_display_settings(); // any thread
void set_display_settings(const DisplaySettings& settings);

/// Between a window and the full-screen mode used last.
void toggle_fullscreen();

/// Full screen has no mouse pointer unless the menus want one.
void want_pointer(bool wanted);

bool is_widescreen(); // any thread

/// Widens a limit for what the game places in view, as a 16:9 picture shows more to the sides. Any thread.
float widescreen_adjust(float value, double angle, s32 enable);

} // namespace kestrun
