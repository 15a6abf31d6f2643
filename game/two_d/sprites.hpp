/// The flat picture. Texts, menus, fades and the head-up display consist of sprites: images stretched over a screen of
/// 320 x 240 pixels. What is drawn stands between the two ends of a bracket:
///
///     gfx_begin_2d(main_gfx_pointer);
///     sprite_draw_at(main_gfx_pointer, logo, 40, 60);
///     gfx_end_2d(main_gfx_pointer);
///
/// `list` is always where the end of a display list is kept.
#pragma once

#include "game/graphics/display_list.hpp"
#include "guest/routine.hpp"

namespace game {

union Sprite2D {
    enum Flag : u16 {
        visible = 0x1,
        fading_in = 0x2,
        fading_out = 0x4,
        pulsing = 0x10,
        unfiltered = 0x20,     // its texels stay square
        in_depth = 0x40,       // hidden by what stands nearer to the viewer than z
        mirrored = 0x80,       // the image, then its mirror image; its size is a power of two
        texture_moved = 0x800, // by texture_s and texture_t
        smooth_edges = 0x1000,
        colour_loaded = 0x2000, // the list still has the colour and palette of the sprite before
    };

    u8 bytes[40];
    Field<0x00, u8> format;     // gfx::Format
    Field<0x01, u8> texel_size; // gfx::TexelSize, up to 16 bits
    Field<0x02, u16> width;
    Field<0x04, u16> height;
    Field<0x08, Ptr<u8>> texels;
    Field<0x0C, Ptr<u16>> palette; // null when the texels are colours
    Field<0x10, u16> flags;
    Field<0x12, s16> z;
    Field<0x14, s16> x; // of its left edge
    Field<0x16, s16> y; // of its upper edge
    Field<0x18, float> scale_x;
    Field<0x1C, float> scale_y;
    Field<0x20, u8> red;
    Field<0x21, u8> green;
    Field<0x22, u8> blue;
    Field<0x23, u8> alpha;
    Field<0x24, s32> step;      // of a fade, with each time it is drawn
    Field<0x24, s16> texture_t; // in 32nds of a texel, in place of the step
    Field<0x26, s16> texture_s;
};
static_assert(fits(&Sprite2D::format, &Sprite2D::texel_size, &Sprite2D::width, &Sprite2D::height, &Sprite2D::texels,
                   &Sprite2D::palette, &Sprite2D::flags, &Sprite2D::z, &Sprite2D::x, &Sprite2D::y, &Sprite2D::scale_x,
                   &Sprite2D::scale_y, &Sprite2D::red, &Sprite2D::green, &Sprite2D::blue, &Sprite2D::alpha,
                   &Sprite2D::step));

void gfx_begin_2d(Ptr<Ptr<DisplayCommand>> list);
GUEST_ROUTINE(0x8007A394, gfx_begin_2d);
void gfx_end_2d(Ptr<Ptr<DisplayCommand>> list);
GUEST_ROUTINE(0x8007A3BC, gfx_end_2d);
inline constexpr GlobalArray<0x8010AF58, DisplayCommand, 6> begin_2d_list;
inline constexpr GlobalArray<0x8010AF88, DisplayCommand, 9> end_2d_list;

/// Takes the sprite's fade a step further, then draws it if there is anything to see.
void sprite_draw(Ptr<Ptr<DisplayCommand>> list, Ptr<Sprite2D> sprite);
GUEST_ROUTINE(0x8007A754, sprite_draw);
void sprite_draw_at(Ptr<Ptr<DisplayCommand>> list, Ptr<Sprite2D> sprite, s32 x, s32 y);
GUEST_ROUTINE(0x8007B8F4, sprite_draw_at);
/// For sprites with a moved texture: fractions of a pixel move the texture.
void sprite_draw_at_fine(Ptr<Ptr<DisplayCommand>> list, Ptr<Sprite2D> sprite, float x, float y);
GUEST_ROUTINE(0x8007B954, sprite_draw_at_fine);

/// What comes before the texture: colour, filter, blending and palette.
void sprite_load_state(Ptr<Ptr<DisplayCommand>> list, Ptr<Sprite2D> sprite);
GUEST_ROUTINE(0x8007A470, sprite_load_state);
/// The alpha to draw with now: pulsing sprites swell and fade.
s32 sprite_blink_alpha(Ptr<Sprite2D> sprite);
GUEST_ROUTINE(0x8007A3E4, sprite_blink_alpha);

void sprite_set_position(Ptr<Sprite2D> sprite, s32 x, s32 y);
GUEST_ROUTINE(0x8007B8E8, sprite_set_position);
void sprite_set_position_s16(Ptr<Sprite2D> sprite, s16 x, s16 y);
GUEST_ROUTINE(0x80079834, sprite_set_position_s16);
void sprite_set_scale(Ptr<Sprite2D> sprite, float x, float y);
GUEST_ROUTINE(0x8007BACC, sprite_set_scale);
void sprite_set_rgba(Ptr<Sprite2D> sprite, u8 red, u8 green, u8 blue, u8 alpha);
GUEST_ROUTINE(0x8007BAAC, sprite_set_rgba);
void sprite_set_rgba_bytes(Ptr<Sprite2D> sprite, u8 red, u8 green, u8 blue, u8 alpha);
GUEST_ROUTINE(0x80079574, sprite_set_rgba_bytes);
void sprite_set_alpha(Ptr<Sprite2D> sprite, u8 alpha);
GUEST_ROUTINE(0x8007BAC4, sprite_set_alpha);
/// Pulsing or not. Returns the new flags.
u16 sprite_set_blinking(Ptr<Sprite2D> sprite, bool on);
GUEST_ROUTINE(0x8007CFE4, sprite_set_blinking);
/// Where the sprite stands in the depth of the picture; 0 lies over everything. Returns the new flags.
u16 sprite_set_depth(Ptr<Sprite2D> sprite, s16 z);
GUEST_ROUTINE(0x8007CA5C, sprite_set_depth);
/// In 32nds of a texel.
void sprite_set_tex_offset(Ptr<Sprite2D> sprite, s16 s, s32 t);
GUEST_ROUTINE(0x8007B93C, sprite_set_tex_offset);

/// Shows, hides or fades; all flags but these are lost. `value` is a fade's step, or the alpha to show with.
enum SpriteFade : s32 { hide_sprite = 0, show_sprite = 1, fade_in = 2, fade_out = 4, show_with_alpha = 8 };
void sprite_set_fade(Ptr<Sprite2D> sprite, s32 fade, s32 value);
GUEST_ROUTINE(0x8007C9D8, sprite_set_fade);

// --- writing into a sprite's own image -------------------------------------------------------------------------------

/// Clears the image, as soon as the last frame, which may show it, is drawn.
void sprite_clear_image(Ptr<Sprite2D> sprite);
GUEST_ROUTINE(0x80079048, sprite_clear_image);
/// Fills the image with words of this value.
void sprite_fill_texture(Ptr<Sprite2D> sprite, s32 value);
GUEST_ROUTINE(0x8007B850, sprite_fill_texture);
void sprite_fill_texel_rect(Ptr<Sprite2D> sprite, s32 x, s32 y, s32 width, s32 height, u8 value);
GUEST_ROUTINE(0x8007B6A8, sprite_fill_texel_rect);
void sprite_fill_texels(Ptr<Sprite2D> sprite, u8 value);
GUEST_ROUTINE(0x8007B820, sprite_fill_texels);

/// The point on the screen and its depth, still to be divided by w.
void mtx_transform_point(Ptr<FixedMatrix> matrix, float x, float y, float z, float unused, Ptr<float> screen_x,
                         Ptr<float> screen_y, Ptr<float> screen_z, Ptr<float> screen_w);
GUEST_ROUTINE(0x80079FA0, mtx_transform_point);

} // namespace game
