/*
 * Turns SDL events from keyboard, controller and mouse into presses that queue in waiting until
 * take() hands them out, one a call. A direction held on a key, a button or a stick goes through
 * the one held press and its timer, so the latest one pushed replaces the one before. handle()
 * serves events that may be the menu's, while watch() only keeps devices and sticks up to date and
 * drops the presses that come of it.
 */
#include "product/ui/menu_input.hpp"

#include <algorithm>
#include <cstdlib>

namespace kestrun {

// A direction pushed at 0 ms steps at once, repeats from 400 ms on, and then 120 ms after each
// repeat.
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

// Stamps the press with the device in use, so callers set device first.
void MenuInput::add(MenuPress press) {
    press.device = device;
    waiting.push_back(press);
}

void MenuInput::hold(const MenuPress& direction, u64 now) {
    add(direction);
    // Kept without add()'s stamp, so that it equals the bare meaning that handle_switch() compares
    // on release.
    held = direction;
    next_repeat = now + first_repeat;
}

/// A key or a button.
bool MenuInput::handle_switch(MenuDevice used, const MenuPress& meaning, bool pressed, u64 now) {
    if (meaning == MenuPress()) return false;
    device = used;
    // Letting go of another key changes nothing: with Up and then Down pressed, releasing Up
    // leaves Down repeating.
    if (!pressed && held == meaning) held = {};
    else if (pressed && (meaning.down || meaning.right)) hold(meaning, now);
    else if (pressed) add(meaning);
    return true;
}

void MenuInput::move_stick(const SDL_ControllerAxisEvent& axis, u64 now) {
    Stick& stick = sticks[axis.which];
    // Both axes of one motion carry the same timestamp. A newer one shows that the earlier pair is
    // complete, so it is judged before its values are overwritten; take() judges the last pair.
    if (axis.timestamp != stick.time) follow_stick(stick, now);
    stick.time = axis.timestamp;
    (axis.axis == SDL_CONTROLLER_AXIS_LEFTY ? stick.y : stick.x) = axis.value;
}

MenuPress MenuInput::Stick::direction() const {
    constexpr s32 out = 16384;
    // Ties go to the vertical: x 20000 with y -20000 is up. Exactly 16384 is not out yet.
    if (std::max(std::abs(x), std::abs(y)) <= out) return {};
    if (std::abs(y) >= std::abs(x)) return {.down = y < 0 ? -1 : 1};
    return {.right = x < 0 ? -1 : 1};
}

/// Both axes of a motion have come, and tell together where it goes.
void MenuInput::follow_stick(Stick& stick, u64 now) {
    // It comes back further than it went, or a stick that trembles there would step on and on.
    const MenuPress before = stick.pushed;
    // Measures how far the stick still leans the old way: pushed down, y 13000 gives 13000 and
    // stays, 12000 lets go. From rest the sum is 0, so it goes on.
    if (stick.y * before.down + stick.x * before.right > stick_let_go) return; // perhaps slantwise by now
    stick.pushed = stick.direction();
    if (stick.pushed == before) return;
    // Ends only the stick's own repeat; a different direction held on a key goes on.
    if (held == before) held = {};
    if (stick.pushed == MenuPress()) return;
    device = MenuDevice::controller;
    hold(stick.pushed, now);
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
        // True if the last press in the queue is nothing but a mouse move. A click or a turn of
        // the wheel has other fields set and is never replaced.
        const bool goes_on =
            !waiting.empty() && waiting.back() == MenuPress{.moved_to = waiting.back().moved_to, .device = device};
        if (goes_on) waiting.pop_back(); // only where it comes to rest counts
        add(move);
        return true;
    }
    case SDL_MOUSEBUTTONDOWN:
        device = MenuDevice::mouse;
        // The click carries its place, so that the row under it gets the focus before it is
        // chosen.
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

void MenuInput::watch(const SDL_Event& event) {
    handle(event, 0);
    // A stick already pushed counts as pushed before, so it makes no step here until it is let go
    // or changes direction.
    for (auto& [controller, stick] : sticks) stick.pushed = stick.direction();
    waiting.clear();
    held = {};
}

MenuPress MenuInput::take(u64 now) {
    for (auto& [controller, stick] : sticks) follow_stick(stick, now);
    if (held != MenuPress() && now >= next_repeat) {
        add(held);
        // Counted from now and not from the time that was due, so a long pause brings one repeat
        // and not a burst.
        next_repeat = now + further_repeats;
    }
    // Tells the device even when nothing waits, since the hints on the screen depend on it.
    if (waiting.empty()) return {.device = device};
    const MenuPress first = waiting.front();
    waiting.pop_front();
    return first;
}

} // namespace kestrun
