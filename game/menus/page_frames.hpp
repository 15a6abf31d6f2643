/// What the pages of the pause screen share: frames that fade into each other, and a bar behind each row.
#pragma once

#include "game/two_d/rectangles.hpp"

namespace game {

inline constexpr Global<0x8010C2C8, u8> frame_alpha; // of the inner pages' frames; the first page's has the rest

void menu_bar_draw(s32 x, s32 y, s32 width, s32 height, s32 selected);
GUEST_ROUTINE(0x8007D180, menu_bar_draw);
inline constexpr Global<0x8010C2A0, Sprite2D> bar_sprite;

void frame_draw_bevel();
GUEST_ROUTINE(0x8007D264, frame_draw_bevel);
void frame_draw_red();
GUEST_ROUTINE(0x8007D344, frame_draw_red);
inline constexpr Global<0x8010B388, Sprite2D> red_corner;
void frame_draw_teal();
GUEST_ROUTINE(0x8007D4CC, frame_draw_teal);

// Nobody calls these.
void prompt_draw(Ptr<u8> images, s32 x, s32 y, s32 selected, s32 question);
GUEST_ROUTINE(0x8007D5C0, prompt_draw);
void frame_draw_thin_red();
GUEST_ROUTINE(0x8007E7A0, frame_draw_thin_red);
inline constexpr GlobalArray<0x8010C2CC, u8, 12> prompt_places;
inline constexpr GlobalArray<0x8010C2D8, Ptr<char>, 4> prompt_texts;

} // namespace game
