/// The keyboard and up to four game controllers as the game's four pads.
///
/// The game asks for a poll and then reads the pads, both on guest threads; controllers come and go on the main thread.
#pragma once

#include "vesperin/callbacks.hpp"

#include <string>

union SDL_Event;

namespace kestrun {

inline constexpr u32 pad_count = 4;

/// Buttons of a console pad.
namespace pad {
inline constexpr u16 a = 0x8000, b = 0x4000, z = 0x2000, start = 0x1000;
inline constexpr u16 d_up = 0x0800, d_down = 0x0400, d_left = 0x0200, d_right = 0x0100;
inline constexpr u16 l = 0x0020, r = 0x0010;
inline constexpr u16 c_up = 0x0008, c_down = 0x0004, c_left = 0x0002, c_right = 0x0001;
} // namespace pad

/// Buttons of a game controller: SDL's numbers as bits, and the triggers past half.
namespace controller {
inline constexpr u32 a = 1 << 0, b = 1 << 1, x = 1 << 2, y = 1 << 3;
inline constexpr u32 start = 1 << 6, left_stick = 1 << 7, right_stick = 1 << 8;
inline constexpr u32 left_shoulder = 1 << 9, right_shoulder = 1 << 10;
inline constexpr u32 dpad_up = 1 << 11, dpad_down = 1 << 12, dpad_left = 1 << 13, dpad_right = 1 << 14;
inline constexpr u32 left_trigger = 1u << 30, right_trigger = 1u << 31;
} // namespace controller

/// One console pad as of the last poll. Sticks run from -1 to 1, right and up being positive.
struct PadState {
    u16 buttons = 0;
    float stick_x = 0, stick_y = 0;
    float look_x = 0, look_y = 0; // the right stick while it moves the camera
    u16 look_buttons = 0;         // C buttons that the right stick stands for while it moves the camera
    float right_x = 0, right_y = 0;
    u32 raw_buttons = 0;    // of the controller, whatever they are bound to
    u16 direct_buttons = 0; // those of `buttons` that came from the keyboard and from scripted presses

    friend bool operator==(const PadState&, const PadState&) = default;
};

/// What mods read.
struct PadReport {
    u32 raw_buttons, direct_buttons;
    float stick_x, stick_y, right_x, right_y;
};

/// Main thread: takes every event that nobody else wanted.
void handle_controller_event(const SDL_Event& event);

/// Before the process ends, from any thread: some controllers keep their motors running when nobody stops them.
void close_controllers();

/// The game gets nothing until the menu is closed and everything was let go. Motors stop.
void hold_back_input();

void poll_input();
bool get_input(u32 number, u16& buttons, float& x, float& y);
void set_rumble(u32 number, bool on);
vesperin::ConnectedDevice get_connected_device_info(u32 number);

/// How far the right stick turns the view. The game's camera option says which C button turns which way.
float get_look_axis(u32 number, bool camera_option);

/// True once for each press of the camera-reset button during play, as long as it is held.
bool take_camera_reset_press(u32 number);

/// Whether the game is in play, not in one of its menus; any thread.
void set_in_play(bool in_play);

PadReport read_pad_state(u32 number);

/// The key for a console pad's button, as the player's keyboard has it.
std::string key_name(u16 button);
/// The C button that turns the first player's view this way: the game's own options may have the two change places.
u16 look_button(bool right);
/// The keys for the stick: up, left, down, right.
std::string stick_key_names();
/// What the first player presses for the button A, B, Z, R or L, for the upper or lower C button (U, D), or to look
/// left or right (<, >), on the device that he used last. Any thread.
std::string name_of_button(char letter);

/// From now on the game gets these values from the pad during play.
void set_pad_override(u32 number, u16 buttons, float x, float y);

} // namespace kestrun
