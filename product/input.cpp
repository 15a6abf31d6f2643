/*
 * Turns the keyboard, scripted presses and SDL controllers into the states of four pads. Device
 * events fill and empty the slots; poll_input reads the devices, merges the results, holds them
 * back around the menu and publishes all pads at once. Readers answer from that snapshot, so a
 * press shows no sooner than the next poll, while an override takes its place in get_input during
 * play. ControllersLock covers the slots and input_lock the exchange with readers; poll_input lets
 * go of the first before it takes the second.
 */
#include "product/input.hpp"

#include "game/front_end/front_end.hpp"
#include "product/controls.hpp"
#include "product/render_context.hpp"
#include "product/scripted_presses.hpp"
#include "product/settings.hpp"
#include "product/ui/menu_input.hpp"
#include "product/ui/menus.hpp"

#include <SDL.h>
#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <mutex>
#include <utility>

namespace kestrun {

// SDL reads and closes controllers under this lock of its own. It covers the slots too, so that none is closed in use.
struct ControllersLock {
    ControllersLock() { SDL_LockJoysticks(); }
    // A copy would unlock a second time when it is destroyed.
    ControllersLock(const ControllersLock&) = delete;
    ~ControllersLock() { SDL_UnlockJoysticks(); }
};
static std::array<SDL_GameController*, pad_count> slots{}; // each feeds the pad of its number

struct PadOverride {
    bool active = false;
    u16 buttons = 0;
    float x = 0, y = 0;
};
static std::mutex input_lock; // guards the next two
static std::array<PadState, pad_count> published;
static std::array<PadOverride, pad_count> overrides;

static std::array<std::atomic<bool>, pad_count> look_swap; // C-left turns the view right
static std::array<std::atomic<bool>, pad_count> camera_reset;
static std::atomic<bool> in_play = false;
static std::atomic<bool> blocked = false; // from when the menu opens until it is closed and everything was let go

// --- controllers come and go -----------------------------------------------------------------------------------------

static void add_controller(int device) {
    // Some are known already, with a pad or without one; and devices may have moved since the event was sent.
    if (SDL_GameControllerFromInstanceID(SDL_JoystickGetDeviceInstanceID(device))) return;
    // A failed open gives null, which leaves the free slot free. With all slots full the
    // controller stays open without a pad, and the check above then skips it on later scans.
    SDL_GameController* const controller = SDL_GameControllerOpen(device);
    if (const auto free = std::find(slots.begin(), slots.end(), nullptr); free != slots.end()) *free = controller;
}

static void remove_controller(SDL_JoystickID id) {
    SDL_GameController* const controller = SDL_GameControllerFromInstanceID(id);
    // The slot is emptied before the close, so that no slot keeps a dangling pointer. The other
    // controllers stay where they are and keep their pad numbers. For an id that was never opened
    // the pointer is null, and both calls change nothing.
    std::ranges::replace(slots, controller, nullptr);
    SDL_GameControllerClose(controller);
}

void close_controllers() {
    const ControllersLock lock;
    for (SDL_GameController*& controller : slots) {
        SDL_GameControllerRumble(controller, 0, 0, 0); // closing does it only when nobody else has it open
        SDL_GameControllerClose(std::exchange(controller, nullptr));
    }
}

void handle_controller_event(const SDL_Event& event) {
    const ControllersLock lock;
    // SDL puts different things in `which`: a device index when one is added, an instance id when
    // one is removed.
    if (event.type == SDL_CONTROLLERDEVICEADDED) add_controller(event.cdevice.which);
    else if (event.type == SDL_CONTROLLERDEVICEREMOVED) remove_controller(event.cdevice.which);
    else return;

    // SDL forgets to tell of one that comes in the moment in which another one goes.
    if (SDL_HasEvents(SDL_CONTROLLERDEVICEADDED, SDL_CONTROLLERDEVICEREMOVED)) return; // they come to their pads first
    // Scanning every device is harmless, as add_controller returns at once for those that are
    // open.
    for (int device = 0; device < SDL_NumJoysticks(); ++device) add_controller(device);
}

// --- the keyboard ----------------------------------------------------------------------------------------------------

static constexpr struct {
    SDL_Scancode key;
    u16 button;
} keyboard_buttons[] = {
    {SDL_SCANCODE_F, pad::a},          {SDL_SCANCODE_R, pad::b},           {SDL_SCANCODE_SPACE, pad::z},
    {SDL_SCANCODE_RETURN, pad::start}, {SDL_SCANCODE_Q, pad::l},           {SDL_SCANCODE_E, pad::r},
    {SDL_SCANCODE_Y, pad::c_up},       {SDL_SCANCODE_G, pad::c_down},      {SDL_SCANCODE_T, pad::c_left},
    {SDL_SCANCODE_H, pad::c_right},    {SDL_SCANCODE_UP, pad::d_up},       {SDL_SCANCODE_DOWN, pad::d_down},
    {SDL_SCANCODE_LEFT, pad::d_left},  {SDL_SCANCODE_RIGHT, pad::d_right},
};

// The order is up, left, down, right; read_keyboard unpacks it by position and stick_key_names
// lists it so.
static constexpr SDL_Scancode stick_keys[]{SDL_SCANCODE_W, SDL_SCANCODE_A, SDL_SCANCODE_S, SDL_SCANCODE_D};

/// Keys that were pressed elsewhere count again when all are let go.
static PadState read_keyboard() {
    static bool elsewhere = false;
    const u8* const pressed = SDL_GetKeyboardState(nullptr);
    PadState state;
    for (const auto& [key, button] : keyboard_buttons)
        if (pressed[key]) state.buttons |= button;
    const auto [up, left, down, right] = stick_keys;
    // SDL holds 1 for a pressed key and 0 otherwise, so opposite keys cancel out: D alone gives 1,
    // A alone -1, both 0.
    state.stick_x = float(pressed[right] - pressed[left]);
    state.stick_y = float(pressed[up] - pressed[down]);
    static bool switches_window = false; // Alt+Return does, and Alt may be let go first
    switches_window =
        pressed[SDL_SCANCODE_RETURN] && (switches_window || pressed[SDL_SCANCODE_LALT] || pressed[SDL_SCANCODE_RALT]);
    if (switches_window) state.buttons &= u16(~pad::start);
    // Once the keyboard was taken, this stays true until a read finds no mapped key down. A key
    // still held from typing is thus not passed on as a press. Start has been removed above by
    // then, so a held Alt+Return doesn't prolong it.
    elsewhere = keyboard_is_taken || (elsewhere && state != PadState{});
    return elsewhere ? PadState{} : state;
}

// A scancode is a place on the keyboard; going through the keycode gives the name that the
// player's own layout has at that place.
static std::string name_of(SDL_Scancode key) { return SDL_GetKeyName(SDL_GetKeyFromScancode(key)); }

std::string key_name(u16 wanted) {
    for (const auto& [key, button] : keyboard_buttons)
        if (button == wanted) return name_of(key);
    return "";
}
u16 look_button(bool right) {
    constexpr u8 as_named = 2;
    // With the option bit set, right gives C-right and left gives C-left; with it clear, the two
    // change places.
    return right == ((game::first_players_controls() & as_named) != 0) ? pad::c_right : pad::c_left;
}
std::string stick_key_names() {
    std::string names;
    for (const SDL_Scancode key : stick_keys) names += (names.empty() ? "" : " ") + name_of(key);
    return names;
}

// --- controllers -----------------------------------------------------------------------------------------------------

// By BindableButton.
static constexpr std::array<u32, bindable_buttons> button_bits = {
    controller::a,
    controller::b,
    controller::x,
    controller::y,
    controller::left_shoulder,
    controller::right_shoulder,
    controller::left_trigger,
    controller::right_trigger,
    controller::start,
    controller::left_stick,
    controller::right_stick,
    controller::dpad_up,
    controller::dpad_down,
    controller::dpad_left,
    controller::dpad_right,
};
// By GameAction, up to those that aren't buttons.
static constexpr u16 action_bits[] = {0,           pad::a,      pad::b,      pad::z,      pad::r,       pad::l,
                                      pad::start,  pad::c_up,   pad::c_down, pad::c_left, pad::c_right, pad::d_up,
                                      pad::d_down, pad::d_left, pad::d_right};

/// How far it is pushed beyond the dead zone.
static float stick_push(s32 axis) {
    constexpr float dead_zone = 0.15f;
    const float value = float(axis) / 32767;
    if (std::abs(value) < dead_zone) return 0;
    // Subtracting the dead zone lets the result start at 0 at its edge instead of jumping to 0.15:
    // half way gives (0.5 - 0.15) / 0.85, about 0.41. The clamp is for -32768, which would come
    // out slightly below -1.
    return std::clamp((value - std::copysign(dead_zone, value)) / (1 - dead_zone), -1.0f, 1.0f);
}

static float read_stick_axis(SDL_GameController* controller, SDL_GameControllerAxis axis) {
    return stick_push(SDL_GameControllerGetAxis(controller, axis));
}

static u32 read_buttons(SDL_GameController* controller) {
    u32 buttons = 0;
    for (int button = 0; button < SDL_CONTROLLER_BUTTON_MAX; ++button)
        buttons |= u32(SDL_GameControllerGetButton(controller, SDL_GameControllerButton(button))) << button;
    // The dead zone is already taken off here, so 0.5 is reached at 0.15 + 0.5 * 0.85 = 0.575 of
    // the trigger's travel.
    if (read_stick_axis(controller, SDL_CONTROLLER_AXIS_TRIGGERLEFT) > 0.5f) buttons |= controller::left_trigger;
    if (read_stick_axis(controller, SDL_CONTROLLER_AXIS_TRIGGERRIGHT) > 0.5f) buttons |= controller::right_trigger;
    return buttons;
}

// Outside play, unless the layout wants its menus as play, the controller's own A and B mean A and
// B whatever they are bound to, and other buttons bound to these do nothing. If X is bound to A
// and is held from a menu into play, for_play is still false, but in_play lets it through as A.
static GameAction bound_action(const ButtonLayout& layout, u32 button, bool for_play) {
    const GameAction action = layout.actions[button];
    if (for_play || layout.game_menus == GameMenus::AsPlay) return action;
    if (button == u32(BindableButton::a)) return GameAction::A;
    if (button == u32(BindableButton::b)) return GameAction::B;
    const bool only_in_play = action == GameAction::A || action == GameAction::B;
    return only_in_play && !in_play ? GameAction::None : action; // who already holds fire as play begins fires
}

/// Those that were pressed in play. A button keeps its meaning until it is let go, or the press that closes a menu
/// would reload the gun behind it.
static u32 pressed_in_play(u32 number, u32 buttons) {
    static std::array<u32, pad_count> for_play{};
    const u32 pressed = buttons & ~published[number].raw_buttons; // only polls write there
    // Only a button's first poll sets or clears its bit, so one held across the change between
    // menu and play keeps its old bit. Bits of released buttons may be stale, which doesn't matter
    // because the caller asks only about held ones. This must run before the poll publishes, or
    // nothing would look newly pressed.
    if (in_play) for_play[number] |= pressed;
    else for_play[number] &= ~pressed;
    return for_play[number];
}

static u16 look_bit(u32 number, bool right) { return right != look_swap[number] ? pad::c_right : pad::c_left; }

// The camera reset travels beside the pad because no console button stands for it; poll_input
// makes single presses of it.
struct Reading {
    PadState pad;
    bool camera_reset = false;
};

// SDL reads a missing controller as one at rest.
static Reading read_controller_pad(u32 number, const ButtonLayout& layout, u32 scripted_buttons) {
    SDL_GameController* const controller = slots[number];
    Reading reading;
    PadState& state = reading.pad;
    state.raw_buttons = read_buttons(controller) | scripted_buttons;
    const u32 for_play = pressed_in_play(number, state.raw_buttons);
    for (u32 button = 0; button < bindable_buttons; ++button) {
        if (!(state.raw_buttons & button_bits[button])) continue;
        switch (const GameAction action = bound_action(layout, button, for_play & button_bits[button])) {
        case GameAction::CameraReset: reading.camera_reset = true; break;
        case GameAction::LookLeft: state.buttons |= look_bit(number, false); break;
        case GameAction::LookRight: state.buttons |= look_bit(number, true); break;
        // action_bits has no entries for actions that aren't console buttons, so each of those
        // needs a case of its own above.
        default: state.buttons |= action_bits[u32(action)];
        }
    }

    state.stick_x = read_stick_axis(controller, SDL_CONTROLLER_AXIS_LEFTX);
    // SDL counts downwards as positive, the pad upwards.
    state.stick_y = -read_stick_axis(controller, SDL_CONTROLLER_AXIS_LEFTY);
    state.right_x = read_stick_axis(controller, SDL_CONTROLLER_AXIS_RIGHTX);
    state.right_y = -read_stick_axis(controller, SDL_CONTROLLER_AXIS_RIGHTY);
    switch (layout.right_stick) {
    case RightStick::Camera:
        state.look_x = state.right_x;
        state.look_y = state.right_y;
        // These go into look_buttons, not into buttons, so that get_look_axis can tell the stick
        // from a real C button. The side is chosen through look_swap, so pushing right looks right
        // under either camera option.
        if (std::abs(state.right_x) > 0.5f) state.look_buttons = look_bit(number, state.right_x > 0);
        break;
    case RightStick::CButtons:
        // Here the stick is plain C buttons, without look_swap. A diagonal push can press two at
        // once.
        if (std::abs(state.right_x) > 0.5f) state.buttons |= state.right_x > 0 ? pad::c_right : pad::c_left;
        if (std::abs(state.right_y) > 0.5f) state.buttons |= state.right_y > 0 ? pad::c_up : pad::c_down;
        break;
    case RightStick::None: break;
    }
    return reading;
}

static void merge(PadState& pad, const PadState& other) {
    pad.buttons |= other.buttons;
    pad.look_buttons |= other.look_buttons;
    pad.raw_buttons |= other.raw_buttons;
    for (float PadState::*const axis : {&PadState::look_x, &PadState::look_y, &PadState::right_x, &PadState::right_y})
        if (std::abs(other.*axis) > std::abs(pad.*axis)) pad.*axis = other.*axis;
    // The left stick is taken over as a pair, since mixing axes would give a direction that
    // neither device points in. Keys at (1, 0) lose both axes to a stick at (0.3, 0.9), as 1.2 is
    // more than 1; on a tie the first stays.
    if (std::abs(other.stick_x) + std::abs(other.stick_y) > std::abs(pad.stick_x) + std::abs(pad.stick_y)) {
        pad.stick_x = other.stick_x;
        pad.stick_y = other.stick_y;
    }
}

/// Whether a button is pressed or a stick pushed.
static bool is_in_use(const PadState& pad) {
    // The threshold goes through the same dead zone and scaling as the axes that it is compared
    // with.
    static const float let_go = stick_push(stick_let_go);
    const auto is_pushed = [](float axis) { return std::abs(axis) > let_go; };
    return pad.buttons || pad.look_buttons || pad.raw_buttons || is_pushed(pad.stick_x) || is_pushed(pad.stick_y) ||
           is_pushed(pad.right_x) || is_pushed(pad.right_y);
}

// --- the game's calls ------------------------------------------------------------------------------------------------

static std::atomic<bool> plays_by_keyboard = true;

std::string name_of_button(char letter) {
    struct Button {
        char letter;
        u16 bit;
        GameAction action;
    };
    static constexpr Button buttons[]{{'A', pad::a, GameAction::A},
                                      {'B', pad::b, GameAction::B},
                                      {'Z', pad::z, GameAction::Z},
                                      {'R', pad::r, GameAction::R},
                                      {'L', pad::l, GameAction::L},
                                      {'U', pad::c_up, GameAction::CUp},
                                      {'D', pad::c_down, GameAction::CDown},
                                      {'<', pad::c_left, GameAction::LookLeft},
                                      {'>', pad::c_right, GameAction::LookRight}};
    const auto button = std::ranges::find(buttons, letter, &Button::letter);
    if (button == std::end(buttons)) return {letter};
    // Which C button looks left depends on the game's option, so the table's bit won't do for
    // these two letters.
    const u16 bit = letter == '<' || letter == '>' ? look_button(letter == '>') : button->bit;
    if (plays_by_keyboard) return key_name(bit);
    const ButtonLayout layout = resolve_controls_layout(get_controls_settings());
    const auto bound = std::ranges::find(layout.actions, button->action);
    if (bound != layout.actions.end()) {
        // As the file has it, since "RB" is shorter than "Right shoulder". The layout's own row comes first.
        const std::string name = controls_table()[size_t(1 + (bound - layout.actions.begin()))].name;
        // Keeps what follows the last slash. Without one, npos + 1 wraps to 0 and the whole name
        // remains.
        return name.substr(name.rfind('/') + 1);
    }
    if (layout.right_stick == RightStick::Camera) {
        if (letter == '<') return "RS left";
        if (letter == '>') return "RS right";
    } else if (layout.right_stick == RightStick::CButtons) {
        // In this mode the stick gives fixed C buttons, so the name follows the bit: when the
        // option swaps them, '<' is C-right and the answer is "RS right".
        switch (bit) {
        case pad::c_up: return "RS up";
        case pad::c_down: return "RS down";
        case pad::c_left: return "RS left";
        case pad::c_right: return "RS right";
        }
    }
    return {letter};
}

void hold_back_input() {
    blocked = true; // a game that stands still doesn't poll, and would never see that the menu was open
    for (u32 number = 0; number < pad_count; ++number) set_rumble(number, false);
}

void poll_input() {
    static std::array<bool, pad_count> reset_was_held{};

    const ButtonLayout layout = resolve_controls_layout(get_controls_settings());
    std::array<PadState, pad_count> pads;
    pads[0] = read_keyboard();
    // This comes before the scripted presses are added, so that a script doesn't count as the
    // player using the keyboard.
    if (pads[0] != PadState{}) plays_by_keyboard = true;
    const ScriptedController scripted = apply_scripted_presses(pads[0]);
    // Must stand after the scripted presses and before the merge below, which adds the
    // controller's buttons to the same field.
    pads[0].direct_buttons = pads[0].buttons;

    std::array<bool, pad_count> reset_held{};
    {
        const ControllersLock lock;
        for (u32 number = 0; number < pad_count; ++number) {
            // A script can act as the first controller even when none is connected.
            if (!slots[number] && !(number == 0 && scripted.in_use)) continue;
            const Reading reading = read_controller_pad(number, layout, scripted.raw_buttons);
            if (number == 0 && is_in_use(reading.pad)) plays_by_keyboard = false;
            merge(pads[number], reading.pad);
            reset_held[number] = reading.camera_reset;
        }
    }

    if (blocked || menu_is_open()) { // the menu may open at any moment; once it holds input back, it is open
        // The pads are judged before they are cleared. One button or stick still in use on any pad
        // holds back all four.
        blocked = menu_is_open() || std::ranges::any_of(pads, is_in_use);
        pads = {};
    }
    for (u32 number = 0; number < pad_count; ++number) {
        if (!reset_held[number]) camera_reset[number] = false; // a view that couldn't turn doesn't do so later
        else if (!reset_was_held[number] && in_play && !blocked) camera_reset[number] = true;
    }
    // This is kept up even while input is blocked, so a button held since the menu is no new press
    // later.
    reset_was_held = reset_held;

    const std::lock_guard lock(input_lock);
    published = pads;
}

bool get_input(u32 number, u16& buttons, float& x, float& y) {
    if (number >= pad_count) return false;
    const std::lock_guard lock(input_lock);
    const PadState& state = published[number];
    const PadOverride& other = overrides[number];
    if (other.active && in_play) {
        buttons = other.buttons;
        x = other.x;
        y = other.y;
    } else {
        // The game sees the stick's C buttons and the real ones as one; only the snapshot keeps
        // them apart.
        buttons = state.buttons | state.look_buttons;
        x = state.stick_x;
        y = state.stick_y;
    }
    return true;
}

void set_rumble(u32 number, bool on) {
    const ControllersLock lock;
    if (number >= pad_count || !slots[number]) return;
    const bool runs = on && !menu_is_open(); // the game may ask while it comes to a stand
    const u16 strength = runs ? 0xC000 : 0;
    // The motors stop by themselves after 1000 ms unless the game asks again.
    SDL_GameControllerRumble(slots[number], strength, strength, runs ? 1000 : 0);
}

vesperin::ConnectedDevice get_connected_device_info(u32 number) {
    const ControllersLock lock;
    if (number >= pad_count || (number != 0 && !slots[number])) return {};
    return {vesperin::Device::controller, vesperin::Pak::rumble}; // the first pad is the keyboard's as well
}

float get_look_axis(u32 number, bool camera_option) {
    if (number >= pad_count) return 0;
    // read_controller_pad uses this from the next poll on.
    look_swap[number] = !camera_option;
    const std::lock_guard lock(input_lock);
    const PadState& state = published[number];
    // A pressed C button already turns the view, so the stick then gives nothing.
    return state.buttons & (pad::c_left | pad::c_right) ? 0 : state.look_x;
}

bool take_camera_reset_press(u32 number) {
    if (number >= pad_count) return false;
    // The press is used up even when an override makes the answer false, so it can't take effect
    // later.
    const bool pressed = camera_reset[number].exchange(false);
    const std::lock_guard lock(input_lock);
    return pressed && !overrides[number].active;
}

void set_in_play(bool now) { in_play = now; }

PadReport read_pad_state(u32 number) {
    if (number >= pad_count) return {};
    const std::lock_guard lock(input_lock);
    const PadState& state = published[number];
    // This is the polled state, not the override, so whoever overrides a pad still sees what the
    // player does.
    return {state.raw_buttons, state.direct_buttons, state.stick_x, state.stick_y, state.right_x, state.right_y};
}

void set_pad_override(u32 number, u16 buttons, float x, float y) {
    if (number >= pad_count) return;
    const std::lock_guard lock(input_lock);
    overrides[number] = {true, buttons, x, y};
}

} // namespace kestrun
