/// What the players' sticks and buttons mean to their characters and cameras. What is pressed stands in
/// game/system/pad_input.hpp.
#pragma once

#include "guest/memory.hpp"

namespace game {
using namespace guest;

union Stick {
    u8 bytes[24];
    Field<0x00, float> x; // 0 near the middle
    Field<0x04, float> y;
    Field<0x08, float> length;
    Field<0x0C, float> old_length; // in the frame before
    Field<0x10, s32> frames_at_rest;
    Field<0x14, s32> frames_without_buttons;
};
static_assert(fits(&Stick::x, &Stick::y, &Stick::length, &Stick::old_length, &Stick::frames_at_rest,
                   &Stick::frames_without_buttons));
inline constexpr GlobalArray<0x801659C0, Stick, 4> sticks;

/// Which buttons a player has for what. The action button also fires.
union ButtonAssignment {
    u8 bytes[8];
    Field<0, u16> action;
    Field<2, u16> reload;
    Field<4, u16> third;
};
static_assert(fits(&ButtonAssignment::action, &ButtonAssignment::reload, &ButtonAssignment::third));
inline constexpr GlobalArray<0x80187FC0, ButtonAssignment, 4> button_assignments;

} // namespace game
