#include "product/ui/menu_input.hpp"

#include <cstdlib>
#include <utility>

namespace kestrun {

static constexpr u64 first_repeat = 400'000'000, further_repeats = 120'000'000; // nanoseconds

static MenuPress meaning_of(const SDL_Keysym& key) {
    switch (key.scancode) {
    case SDL_SCANCODE_UP: return {.down = -1};
    case SDL_SCANCODE_DOWN: return {.down = 1};
    case SDL_SCANCODE_LEFT: return {.right = -1};
    case SDL_SCANCODE_RIGHT: return {.right = 1};
    case SDL_SCANCODE_RETURN:
        if (key.mod & KMOD_ALT) return {}; // full screen
        [[fallthrough]];
    case SDL_SCANCODE_KP_ENTER:
    case SDL_SCANCODE_SPACE: return {.choose = true};
    case SDL_SCANCODE_ESCAPE:
    case SDL_SCANCODE_BACKSPACE: return {.back = true};
    default: return {};
    }
}

static MenuPress meaning_of(const SDL_ControllerButtonEvent& button) {
    switch (button.button) {
    case SDL_CONTROLLER_BUTTON_DPAD_UP: return {.down = -1};
    case SDL_CONTROLLER_BUTTON_DPAD_DOWN: return {.down = 1};
    case SDL_CONTROLLER_BUTTON_DPAD_LEFT: return {.right = -1};
    case SDL_CONTROLLER_BUTTON_DPAD_RIGHT: return {.right = 1};
    case SDL_CONTROLLER_BUTTON_A: return {.choose = true};
    case SDL_CONTROLLER_BUTTON_B: return {.back = true};
    case SDL_CONTROLLER_BUTTON_BACK:
    case SDL_CONTROLLER_BUTTON_START: return {.close = true};
    default: return {};
    }
}

void MenuInput::add(MenuPress press) {
    press.device = device;
    waiting.push_back(press);
}

void MenuInput::hold(const MenuPress& direction, u64 now) {
    add(direction);
    held = direction;
    next_repeat = now + first_repeat;
}

/// A key or a button.
bool MenuInput::handle_switch(MenuDevice used, const MenuPress& meaning, bool pressed, u64 now) {
    if (meaning == MenuPress()) return false;
    device = used;
    if (!pressed && held == meaning) held = {};
    else if (pressed && (meaning.down || meaning.right)) hold(meaning, now);
    else if (pressed) add(meaning);
    return true;
}

void MenuInput::move_stick(const SDL_ControllerAxisEvent& axis, u64 now) {
    // It comes back further than it went, or a stick that trembles there would step on and on.
    constexpr s32 out = 16384;
    s32 MenuPress::*const along = axis.axis == SDL_CONTROLLER_AXIS_LEFTY ? &MenuPress::down : &MenuPress::right;
    const s32 sign = axis.value < 0 ? -1 : 1;
    MenuPress now_at;
    if (std::abs(axis.value) > (stick.*along == sign ? stick_let_go : out)) now_at.*along = sign;
    else if (stick.*along == 0) return; // the other axis goes on

    const MenuPress before = std::exchange(stick, now_at);
    if (before == now_at) return;
    if (held == before) held = {};
    if (now_at == MenuPress()) return;
    device = MenuDevice::controller;
    hold(now_at, now);
}

bool MenuInput::handle(const SDL_Event& event, u64 now) {
    switch (event.type) {
    case SDL_KEYDOWN:
    case SDL_KEYUP: {
        const MenuPress meaning = meaning_of(event.key.keysym);
        if (event.key.repeat) return meaning != MenuPress(); // repeats are the menu's own
        return handle_switch(MenuDevice::keyboard, meaning, event.type == SDL_KEYDOWN, now);
    }
    case SDL_CONTROLLERBUTTONDOWN:
    case SDL_CONTROLLERBUTTONUP:
        return handle_switch(MenuDevice::controller, meaning_of(event.cbutton), event.type == SDL_CONTROLLERBUTTONDOWN,
                             now);
    case SDL_CONTROLLERAXISMOTION:
        if (event.caxis.axis != SDL_CONTROLLER_AXIS_LEFTX && event.caxis.axis != SDL_CONTROLLER_AXIS_LEFTY)
            return false;
        move_stick(event.caxis, now);
        return true;
    case SDL_MOUSEMOTION: {
        if (event.motion.xrel == 0 && event.motion.yrel == 0) return true; // the window has moved, not the mouse
        device = MenuDevice::mouse;
        const MenuPress move{.moved_to = MenuPress::Point{float(event.motion.x), float(event.motion.y)}};
        const bool goes_on =
            !waiting.empty() && waiting.back() == MenuPress{.moved_to = waiting.back().moved_to, .device = device};
        if (goes_on) waiting.pop_back(); // only where it comes to rest counts
        add(move);
        return true;
    }
    case SDL_MOUSEBUTTONDOWN:
        device = MenuDevice::mouse;
        add({.choose = event.button.button == SDL_BUTTON_LEFT,
             .back = event.button.button == SDL_BUTTON_RIGHT,
             .moved_to = MenuPress::Point{float(event.button.x), float(event.button.y)}});
        return true;
    case SDL_MOUSEWHEEL:
        device = MenuDevice::mouse;
        add({.right = event.wheel.y});
        return true;
    default: return false;
    }
}

MenuPress MenuInput::take(u64 now) {
    if (held != MenuPress() && now >= next_repeat) {
        add(held);
        next_repeat = now + further_repeats;
    }
    if (waiting.empty()) return {.device = device};
    const MenuPress first = waiting.front();
    waiting.pop_front();
    return first;
}

} // namespace kestrun
