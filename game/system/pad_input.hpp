/// What the players press.
#pragma once

#include "guest/memory.hpp"

namespace game {
using namespace guest;

union PadInput {
    u8 bytes[8];
    Field<0, u16> held;
    Field<2, s8> stick_x;
    Field<3, s8> stick_y;
    Field<4, u8> error;
    Field<6, u16> pressed;
};
static_assert(fits(&PadInput::held, &PadInput::stick_x, &PadInput::stick_y, &PadInput::error, &PadInput::pressed));

inline constexpr GlobalArray<0x80134718, PadInput, 4> pad_input;

// What the game reads in play: a demonstration presses these.
inline constexpr GlobalArray<0x801B2774, u16, 4> input_held;
inline constexpr GlobalArray<0x80187FB0, u16, 4> input_pressed; // the buttons newly pressed in this frame
inline constexpr GlobalArray<0x801791E8, s8, 4> input_stick_x;
inline constexpr GlobalArray<0x801B0D1C, s8, 4> input_stick_y;

enum PadButton : u16 {
    pad_c_right = 0x0001,
    pad_c_left = 0x0002,
    pad_c_down = 0x0004,
    pad_c_up = 0x0008,
    pad_r = 0x0010,
    pad_l = 0x0020,
    pad_right = 0x0100,
    pad_left = 0x0200,
    pad_down = 0x0400,
    pad_up = 0x0800,
    pad_start = 0x1000,
    pad_z = 0x2000,
    pad_b = 0x4000,
    pad_a = 0x8000
};

} // namespace game
