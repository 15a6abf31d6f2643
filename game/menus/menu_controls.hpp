/// What menus and screens share: pad input with repeating directions, the sounds of the user interface, values that are
/// stepped with a sound, and the way back to the front end.
#pragma once

#include "game/system/pad_input.hpp"
#include "guest/routine.hpp"

namespace game {
using namespace guest;

inline constexpr Global<0x80111E8C, s32> menu_result; // of the screen or menu that was open last

inline constexpr GlobalArray<0x8010D574, u8, 4> stick_repeat_countdown;
inline constexpr GlobalArray<0x8010D578, s32, 4> stick_repeat_count;

/// The buttons newly pressed, and the stick as one of the wanted directions. A held stick repeats its direction, slowly
/// first, until it is back at the centre.
u16 menu_pad_input(s32 pad, u16 directions);
GUEST_ROUTINE(0x8008E4F4, menu_pad_input);
u16 menu_pads_input(u16 directions); // of all pads together
GUEST_ROUTINE(0x8008E6C0, menu_pads_input);

bool play_cursor_sound();
GUEST_ROUTINE(0x8008E928, play_cursor_sound);
void play_back_sound();
GUEST_ROUTINE(0x8008E9EC, play_back_sound);
void play_choice_sound();
GUEST_ROUTINE(0x8008E9BC, play_choice_sound);

// These return whether the value changed.
bool step_value_up_with_sound(Ptr<s32> value, s32 limit);
GUEST_ROUTINE(0x8008E95C, step_value_up_with_sound);
bool step_value_down_with_sound(Ptr<s32> value, s32 limit);
GUEST_ROUTINE(0x8008E98C, step_value_down_with_sound);

/// Leaves a screen for the front end: on to a stage, from the first one unless `keep_stage`, or back to its menu. Whole
/// words count: the game hands over several bytes at once.
void leave_screen(u32 keep_stage, u32 start);
GUEST_ROUTINE(0x8008F3E0, leave_screen);

} // namespace game
