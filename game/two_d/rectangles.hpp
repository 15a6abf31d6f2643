/// Filled rectangles, lines and panels. All rectangles have one colour, which stays until it is set anew:
///
///     rect_set_color(20, 40, 60, 255);
///     rect_draw_wh(main_gfx_pointer, 40, 80, 240, 60);
#pragma once

#include "game/two_d/sprites.hpp"

namespace game {

void rect_set_color(u8 red, u8 green, u8 blue, u8 alpha);
GUEST_ROUTINE(0x8007CBC8, rect_set_color);

void rect_draw_wh(Ptr<Ptr<DisplayCommand>> list, s32 x, s32 y, s32 width, s16 height);
GUEST_ROUTINE(0x8007CD50, rect_draw_wh);
/// From corner to corner, both included. A side of a single pixel becomes as wide as `thickness`, so that this draws
/// lines too; a single point isn't drawn.
void rect_draw(Ptr<Ptr<DisplayCommand>> list, s32 x0, s32 y0, s32 x1, s32 y1, s16 thickness);
GUEST_ROUTINE(0x8007CBEC, rect_draw);

/// Between these, rectangles don't set the pipeline up anew; only rect_batch_color changes their colour.
void rect_batch_begin(Ptr<Ptr<DisplayCommand>> list);
GUEST_ROUTINE(0x8007CA88, rect_batch_begin);
u16 rect_batch_end();
GUEST_ROUTINE(0x8007CB04, rect_batch_end);
void rect_batch_color(Ptr<Ptr<DisplayCommand>> list, u8 red, u8 green, u8 blue, u8 alpha);
GUEST_ROUTINE(0x8007CB1C, rect_batch_color);

/// A panel that is one texel high, in the frame's own list.
void panel_draw_column(s32 x, s32 y, s32 width, s32 height, u8 red, u8 green, u8 blue, u8 alpha);
GUEST_ROUTINE(0x8007CE34, panel_draw_column, panel_draw_stretched_a);
void panel_draw_band(s32 x, s32 y, s32 width, s32 height, u8 red, u8 green, u8 blue, u8 alpha);
GUEST_ROUTINE(0x8007CF00, panel_draw_band, panel_draw_stretched_b);

union Colour {
    u8 bytes[4];
    Field<0, u8> red;
    Field<1, u8> green;
    Field<2, u8> blue;
    Field<3, u8> alpha;
    Field<0, u32> whole;
};
inline constexpr Global<0x8010B034, Colour> rect_color;
inline constexpr Global<0x8010B03C, Sprite2D> rect_sprite; // a single white texel
inline constexpr Global<0x8010B074, Sprite2D> panel_sprite_a;
inline constexpr Global<0x8010B0B8, Sprite2D> panel_sprite_b;

} // namespace game
