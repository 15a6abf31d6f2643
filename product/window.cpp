#include "product/window.hpp"

#include "guest/errors.hpp"
#include "libtrelix/mods.hpp"
#include "libtrelix/runtime.hpp"
#include "platform/clock.hpp"
#include "product/audio.hpp"
#include "product/display.hpp"
#include "product/game_entry.hpp"
#include "product/input.hpp"
#include "product/levels.hpp"
#include "product/program.hpp"
#include "product/render_context.hpp"
#include "product/ui/menus.hpp"
#include "product/ui/typing.hpp"

#include <SDL.h>
#include <SDL_vulkan.h>

#include <cstdlib>
#include <string>
#include <unistd.h>
#include <utility>

namespace kestrun {

[[noreturn]] static void exit_with_sdl_error(const std::string& explanation = "") {
    vesperin::show_error_message(explanation + SDL_GetError());
    vesperin::exit_with_error();
}

u64 create_gfx() {
    // With this extension SDL 3 tells of a click twice that is over before the window manager has seen it. Some
    // touchpads tap that fast.
    SDL_SetHint("SDL_VIDEO_X11_XINPUT2", "0");
    if (SDL_Init(SDL_INIT_VIDEO | SDL_INIT_GAMECONTROLLER) != 0) exit_with_sdl_error();
    std::at_quick_exit(close_controllers);
    init_audio();
    return 0;
}

vesperin::renderer::WindowHandle create_window(u64) {
    if (SDL_Vulkan_LoadLibrary(nullptr) != 0) exit_with_sdl_error("The game needs Vulkan to draw.\n\n");
    main_window = SDL_CreateWindow("Kestrun Trelixed", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, 1280,
                                   is_widescreen() ? 720 : 960,
                                   SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI | SDL_WINDOW_VULKAN);
    if (!main_window) exit_with_sdl_error();
    attach_display_window(main_window);
    return {main_window, u32(gettid())};
}

static bool is_fullscreen_key(const SDL_KeyboardEvent& key) {
    if (key.repeat) return false; // a key held down counts once
    return key.keysym.scancode == SDL_SCANCODE_F11 ||
           (key.keysym.scancode == SDL_SCANCODE_RETURN && key.keysym.mod & KMOD_ALT);
}

static u64 last_sign_of_life = 0; // of a game that has just been started with mods

static void watch_the_game() {
    static double last_step = 0;
    const double step = game_seconds();
    if (std::exchange(last_step, step) != step || menu_is_open() || !trelix::are_mods_starting())
        last_sign_of_life = platform::nanoseconds();
}

/// For longer than a slow machine takes to load a stage.
static bool game_stands_still() {
    constexpr u64 patience = 3'000'000'000; // nanoseconds
    return platform::nanoseconds() - last_sign_of_life > patience;
}

static void handle_event(const SDL_Event& event) {
    handle_audio_event(event);
    if (menu_handle_key_event(event)) return;
    switch (event.type) {
    case SDL_KEYDOWN:
        if (is_fullscreen_key(event.key)) toggle_fullscreen();
        break;
    case SDL_WINDOWEVENT:
        out_of_sight = SDL_GetWindowFlags(main_window) & (SDL_WINDOW_MINIMIZED | SDL_WINDOW_HIDDEN);
        break;
    case SDL_QUIT:
        if (game_stands_still()) trelix::mods_have_hung();
        restart_program(false);
    default: handle_controller_event(event);
    }
}

/// An input method takes letters for itself, so it may only have them while somebody types. SDL begins with it.
static void follow_typing() {
    const bool is_typing = get_typed_text() || keyboard_is_taken;
    if ((SDL_IsTextInputActive() == SDL_TRUE) == is_typing) return;
    if (is_typing) SDL_StartTextInput();
    else SDL_StopTextInput();
}

void update_gfx(u64) {
    static bool started = false;
    const bool is_first = !std::exchange(started, true);
    if (is_first && !trelix::is_game_started()) trelix::start_game(game_id, "");

    if (take_restart_request()) {
        if (trelix::disable_failed_mods()) restart_program(true);
        trelix::start_game(game_id, trelix::get_latest_game_mode()); // for a fresh program they would be on again
    }
    watch_the_game();
    replace_lost_device();

    constexpr double long_enough = 10; // seconds: to reach the menu, should a mod end the program later
    if (game_seconds() > long_enough) trelix::mods_have_started();

    // Waiting for the next event, an idle game costs next to nothing. Menus and restarts can't wait for ever.
    constexpr int longest_wait = 10; // milliseconds
    SDL_Event event;
    for (int found = SDL_WaitEventTimeout(&event, longest_wait); found; found = SDL_PollEvent(&event))
        handle_event(event);
    if (is_first) fit_window(); // by now the desktop has put its frame around it
    menu_poll_input();
    follow_typing();
}

} // namespace kestrun
