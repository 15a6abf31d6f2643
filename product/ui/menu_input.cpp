#include "product/ui/menu_input.hpp"

#include <cstdlib>
#include <utility>

namespace kestrun {

static constexpr u64 first_repeat = 400'000'000, further_repeats = 120'000'000; // nanoseconds

void MenuInput::step(Direction direction) {
    press.down += direction.down;
    press.right += direction.right;
}

void MenuInput::hold(Direction direction, u64 now) {
    step(direction);
    held = direction;
    next_repeat = now + first_repeat;
}

void MenuInput::let_go(Direction direction) {
    if (held == direction) held = {};
}

bool MenuInput::handle_key(const SDL_KeyboardEvent& key, u64 now) {
    const bool pressed = key.type == SDL_KEYDOWN && !key.repeat;
    Direction direction;
    switch (key.keysym.scancode) {
    case SDL_SCANCODE_UP: direction = {.down = -1}; break;
    case SDL_SCANCODE_DOWN: direction = {.down = 1}; break;
    case SDL_SCANCODE_LEFT: direction = {.right = -1}; break;
    case SDL_SCANCODE_RIGHT: direction = {.right = 1}; break;
    case SDL_SCANCODE_RETURN:
        if (key.keysym.mod & KMOD_ALT) return false; // full screen
        [[fallthrough]];
    case SDL_SCANCODE_KP_ENTER:
    case SDL_SCANCODE_SPACE: press.choose |= pressed; break;
    case SDL_SCANCODE_ESCAPE:
    case SDL_SCANCODE_BACKSPACE: press.back |= pressed; break;
    default: return false;
    }
    if (direction != Direction()) {
        if (pressed) hold(direction, now);
        if (key.type == SDL_KEYUP) let_go(direction);
    }
    press.device = MenuDevice::keyboard;
    return true;
}

bool MenuInput::handle_button(const SDL_ControllerButtonEvent& button, u64 now) {
    const bool pressed = button.type == SDL_CONTROLLERBUTTONDOWN;
    Direction direction;
    switch (button.button) {
    case SDL_CONTROLLER_BUTTON_DPAD_UP: direction = {.down = -1}; break;
    case SDL_CONTROLLER_BUTTON_DPAD_DOWN: direction = {.down = 1}; break;
    case SDL_CONTROLLER_BUTTON_DPAD_LEFT: direction = {.right = -1}; break;
    case SDL_CONTROLLER_BUTTON_DPAD_RIGHT: direction = {.right = 1}; break;
    case SDL_CONTROLLER_BUTTON_A: press.choose |= pressed; break;
    case SDL_CONTROLLER_BUTTON_B: press.back |= pressed; break;
    case SDL_CONTROLLER_BUTTON_BACK:
    case SDL_CONTROLLER_BUTTON_START: press.close |= pressed; break;
    default: return false;
    }
    if (direction != Direction()) {
        if (pressed) hold(direction, now);
        else let_go(direction);
    }
    press.device = MenuDevice::controller;
    return true;
}

void MenuInput::move_stick(const SDL_ControllerAxisEvent& axis, u64 now) {
    // It comes back further than it went, or a stick that trembles there would step on and on.
    constexpr s32 out = 16384, back = 12288;
    s32 Direction::*const along = axis.axis == SDL_CONTROLLER_AXIS_LEFTY ? &Direction::down : &Direction::right;
    const s32 sign = axis.value < 0 ? -1 : 1;
    Direction now_at;
    if (std::abs(axis.value) > (stick.*along == sign ? back : out)) now_at.*along = sign;
    else if (stick.*along == 0) return; // the other axis goes on

    const Direction before = std::exchange(stick, now_at);
    if (before == now_at) return;
    let_go(before);
    if (now_at == Direction()) return;
    hold(now_at, now);
    press.device = MenuDevice::controller;
}

bool MenuInput::handle(const SDL_Event& event, u64 now) {
    switch (event.type) {
    case SDL_KEYDOWN:
    case SDL_KEYUP: return handle_key(event.key, now);
    case SDL_CONTROLLERBUTTONDOWN:
    case SDL_CONTROLLERBUTTONUP: return handle_button(event.cbutton, now);
    case SDL_CONTROLLERAXISMOTION:
        if (event.caxis.axis != SDL_CONTROLLER_AXIS_LEFTX && event.caxis.axis != SDL_CONTROLLER_AXIS_LEFTY)
            return false;
        move_stick(event.caxis, now);
        return true;
    case SDL_MOUSEMOTION: press.moved_to = {float(event.motion.x), float(event.motion.y)}; break;
    case SDL_MOUSEBUTTONDOWN:
        press.moved_to = {float(event.button.x), float(event.button.y)};
        press.choose |= event.button.button == SDL_BUTTON_LEFT;
        press.back |= event.button.button == SDL_BUTTON_RIGHT;
        break;
    case SDL_MOUSEWHEEL: press.right += event.wheel.y; break;
    default: return false;
    }
    press.device = MenuDevice::mouse;
    return true;
}

MenuPress MenuInput::take(u64 now) {
    if (held != Direction() && now >= next_repeat) {
        step(held);
        next_repeat = now + further_repeats;
    }
    return std::exchange(press, {.device = press.device});
}

} // namespace kestrun
