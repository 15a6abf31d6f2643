/*
 * Runs the menu on the main thread as a stack of open pages. Events come in through
 * handle_event(), which offers them to a text being typed, then to the menu's input, and opens the
 * menu if none is open. After the events of a pass, poll_menu() lets the last page on the stack
 * build a picture from the presses gathered, then carries out what it asked for: a change, a
 * further page, a step back or closing. open_menu() and close_menu() are a pair: what one pauses,
 * the other sets going again.
 */
#include "product/ui/menus.hpp"

#include "libtrelix/disk.hpp"
#include "libtrelix/mods.hpp"
#include "platform/clock.hpp"
#include "product/audio.hpp"
#include "product/input.hpp"
#include "product/levels.hpp"
#include "product/program.hpp"
#include "product/ui/menu_pages.hpp"
#include "product/ui/menu_picture.hpp"
#include "product/ui/typing.hpp"
#include "vesperin/events.hpp"

#include <SDL_vulkan.h>

#include <algorithm>
#include <cstdlib>
#include <sstream>
#include <string>
#include <vector>

namespace kestrun {

// All of it belongs to the main thread.

struct OpenPage {
    MenuTurn::Page page;
    MenuScreen::Place place;
};
static std::vector<OpenPage> pages; // the last one is seen; none while the menu is closed
static MenuInput input;

static void open_menu() {
    // Before the game begins there is nothing to go back to; but a mod may be what keeps it from beginning.
    if (game_seconds() == 0 && !trelix::are_mods_starting()) return;
    pages = {{first_page, {}}};
    menu_open = true;
    hold_back_input();
    vesperin::set_game_paused(true);
    set_sound_paused(true);
}

// build_picture() comes here at its very end, when nothing there uses the page any more: clearing
// the stack destroys it. A text still being typed is dropped, not kept.
static void close_menu() {
    stop_typing();
    pages.clear();
    hide_menu_picture();
    want_pointer(false);
    trelix::finish_writing(); // what was set stays set, whatever happens next
    set_sound_paused(false);
    vesperin::set_game_paused(false);
    menu_open = false;
}

static bool handle_event(const SDL_Event& event) {
    // With the menu closed, or while typing swallows the event, input.handle() won't get to see
    // it, so watch() is shown it first.
    if (pages.empty() || get_typed_text()) input.watch(event);
    if (handle_typing(event)) return true;
    if (!pages.empty()) return input.handle(event, platform::nanoseconds());
    // Repeats don't count: an Escape that has just closed the menu and is still held would open it
    // again.
    if (event.type == SDL_KEYDOWN && event.key.keysym.scancode == SDL_SCANCODE_ESCAPE && !event.key.repeat) open_menu();
    else if (event.type == SDL_CONTROLLERBUTTONDOWN && event.cbutton.button == SDL_CONTROLLER_BUTTON_BACK) open_menu();
    else return false;
    // The event is used up even when open_menu() found that it is too early.
    return true;
}

// --- scripted presses ------------------------------------------------------------------------------------------------

struct ScriptedMenuPress {
    SDL_GameControllerButton button;
    double time; // seconds from the game's first step
};

static std::vector<ScriptedMenuPress> read_scripted_presses() {
    static constexpr std::pair<const char*, SDL_GameControllerButton> names[] = {
        {"menu", SDL_CONTROLLER_BUTTON_BACK},
        {"up", SDL_CONTROLLER_BUTTON_DPAD_UP},
        {"down", SDL_CONTROLLER_BUTTON_DPAD_DOWN},
        {"left", SDL_CONTROLLER_BUTTON_DPAD_LEFT},
        {"right", SDL_CONTROLLER_BUTTON_DPAD_RIGHT},
        {"ok", SDL_CONTROLLER_BUTTON_A},
        {"back", SDL_CONTROLLER_BUTTON_B}};
    const char* const text = std::getenv("KESTRUN_MENUPRESS");
    std::istringstream list(text ? text : "");
    std::vector<ScriptedMenuPress> presses;
    for (std::string item; std::getline(list, item, ',');) {
        const size_t at = item.find('@');
        if (at == item.npos) continue;
        for (const auto& [name, button] : names)
            if (item.compare(0, at, name) == 0) presses.push_back({button, std::atof(&item[at + 1])});
    }
    // Stable, so that of "down@2,ok@2" the first one written is still pressed first.
    std::ranges::stable_sort(presses, {}, &ScriptedMenuPress::time);
    return presses;
}

/// One in each pass, in their order. By the host's clock: the game's stands still in a menu.
static void play_scripted_presses() {
    static std::vector<ScriptedMenuPress> presses = read_scripted_presses();
    if (presses.empty() || game_seconds() == 0) return;
    // Set in the first pass in which the game has taken a step, not when the program starts.
    static const u64 start = platform::nanoseconds();
    const double seconds = double(platform::nanoseconds() - start) / 1e9;
    if (presses.front().time > seconds) return;
    // Pressed and let go within one pass, so a scripted button is never held.
    for (const Uint32 type : {SDL_CONTROLLERBUTTONDOWN, SDL_CONTROLLERBUTTONUP}) {
        handle_event({.cbutton = {.type = type, .button = u8(presses.front().button)}});
    }
    presses.erase(presses.begin()); // the next one comes with the next picture at the earliest
}

// --- each pass -------------------------------------------------------------------------------------------------------

static void build_picture() {
    int width, height, pixels_across, pixels_down;
    SDL_GetWindowSize(main_window, &width, &height);
    SDL_Vulkan_GetDrawableSize(main_window, &pixels_across, &pixels_down);
    if (width <= 0 || pixels_across <= 0 || pixels_down <= 0) return;

    OpenPage& page = pages.back();
    MenuTurn turn{.press = input.take(platform::nanoseconds()), .place = page.place};
    if (turn.press.moved_to) {
        // The mouse is told in window units, the picture is built in pixels: in a window 1280 wide
        // with 2560 pixels across, 300 becomes 600. One factor serves both directions.
        turn.press.moved_to->x *= float(pixels_across) / float(width);
        turn.press.moved_to->y *= float(pixels_across) / float(width);
    }
    want_pointer(turn.press.device == MenuDevice::mouse);
    build_menu_picture({float(pixels_across), float(pixels_down)},
                       [&](MenuScreen& screen) { page.page(screen, turn); });

    // The change comes before the next page, which may build on it. Afterwards `page` must not be
    // used, as both pop_back() and push_back() can invalidate it. Going back wins over going on,
    // and going back from the only page closes the menu.
    if (turn.then) turn.then();
    if (turn.press.back) pages.pop_back();
    else if (turn.next) pages.push_back({turn.next, {}});
    if (turn.close || turn.press.close || pages.empty()) close_menu();
}

static void poll_menu() {
    play_scripted_presses();
    if (!pages.empty()) build_picture();
}

void install_menus() {
    install_menu_picture();
    menu_handle_key_event = handle_event;
    menu_poll_input = poll_menu;
}

} // namespace kestrun
