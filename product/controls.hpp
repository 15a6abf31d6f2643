/// What each button of a game controller does in the game.
#pragma once

#include "guest/types.hpp"

#include <array>

namespace kestrun {

enum class GameAction : u8 {
    None,
    A,
    B,
    Z,
    R,
    L,
    Start,
    CUp,
    CDown,
    CLeft,
    CRight,
    DUp,
    DDown,
    DLeft,
    DRight,
    CameraReset, // turns the camera to face the way the player faces
    LookLeft,    // the C button that turns the view left under the game's camera option
    LookRight,
};

enum class RightStick : s32 { Camera, CButtons, None };

enum class GameMenus : s32 {
    AB,     // outside play `a` and `b` are always A and B, and nothing else is
    AsPlay, // the layout holds everywhere
};

enum class ControlsPreset : s32 { PS2, N64, Custom };

/// The controller's buttons that can be bound, in the order of a layout's actions.
enum class BindableButton : u8 { a, b, x, y, lb, rb, lt, rt, start, l3, r3, dpad_up, dpad_down, dpad_left, dpad_right };
inline constexpr u32 bindable_buttons = 15;

struct ButtonLayout {
    std::array<GameAction, bindable_buttons> actions{};
    RightStick right_stick = RightStick::Camera;
    GameMenus game_menus = GameMenus::AB;

    friend bool operator==(const ButtonLayout&, const ButtonLayout&) = default;
};

/// The built-in layout of a preset; Custom has none and gives the PS2 one.
ButtonLayout make_preset_controls(ControlsPreset preset);

struct ControlsSettings {
    ControlsPreset preset = ControlsPreset::PS2;
    ButtonLayout custom = make_preset_controls(ControlsPreset::PS2); // kept while another preset is in force

    friend bool operator==(const ControlsSettings&, const ControlsSettings&) = default;
};

/// The layout in force.
ButtonLayout resolve_controls_layout(const ControlsSettings& settings);

ControlsSettings get_controls_settings();                     // any thread
void set_controls_settings(const ControlsSettings& controls); // main thread; writes them to the file

} // namespace kestrun
