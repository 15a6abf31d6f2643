/// How menus look: boxes with grooved edges, texts with a shadow. All of it fades with `menu_alpha`, and goes to the
/// frame's own list.
#pragma once

#include "game/menus/menus.hpp"
#include "game/two_d/rectangles.hpp"

namespace game {

/// Draws the host, then all open menus over it.
void menu_stack_draw(Ptr<ObjectSlot> host);
GUEST_ROUTINE(0x800DB230, menu_stack_draw);
void menu_record_draw(Ptr<MenuRecord> menu);
GUEST_ROUTINE(0x800D909C, menu_record_draw);

// --- for screens, too ------------------------------------------------------------------------------------------------

enum SpriteLook : s32 { with_fading_shadow, with_shadow, embossed };
/// The distance is that of the shadow.
void menu_draw_sprite_item(Ptr<Ptr<DisplayCommand>> list, Ptr<Sprite2D> sprite, s32 look, s32 distance);
GUEST_ROUTINE(0x800D6718, menu_draw_sprite_item);
void sprite_prim_color_if_changed(Ptr<Ptr<DisplayCommand>> list, Ptr<Sprite2D> sprite, u8 red, u8 green, u8 blue,
                                  u8 alpha);
GUEST_ROUTINE(0x800D6670, sprite_prim_color_if_changed);

void menu_draw_framed_box(s32 x, s32 y, s32 width, s32 height, s32 style);
GUEST_ROUTINE(0x800DD474, menu_draw_framed_box);
/// A pit in a panel, for a picture.
void menu_draw_inset_frame(s32 x, s32 y, s32 width, s32 height);
GUEST_ROUTINE(0x800E1504, menu_draw_inset_frame);
void menu_draw_lower_panel(s32 y); // down to the end of the screen
GUEST_ROUTINE(0x800DD710, menu_draw_lower_panel);
union BoxStyle {
    u8 bytes[12];
    Array<0, Colour, 2> edges;
    Inner<8, Colour> fill;
};
static_assert(fits(&BoxStyle::edges, &BoxStyle::fill));
inline constexpr GlobalArray<0x80112128, BoxStyle, 1> box_styles;

// --- edges: a bright line, and in the second pass a dark one beside it -----------------------------------------------

void menu_frame_row_line(s32 x, s32 y, s32 columns, Ptr<s32> widths, s32 pass); // above a row
GUEST_ROUTINE(0x800D77D4, menu_frame_row_line);
void menu_frame_left_line(s32 x, s32 y, s32 height, s32 pass);
GUEST_ROUTINE(0x800D790C, menu_frame_left_line);
void menu_frame_bottom_line(s32 x, s32 y, s32 width, s32 pass);
GUEST_ROUTINE(0x800D7990, menu_frame_bottom_line);
void menu_frame_right_line(s32 x, s32 y, s32 height, s32 pass);
GUEST_ROUTINE(0x800D7A18, menu_frame_right_line);

// --- steps of a menu -------------------------------------------------------------------------------------------------

void menu_item_draw_frame(Ptr<MenuRecord> menu, s32 item, s32 x, s32 pass);
GUEST_ROUTINE(0x800D7AA8, menu_item_draw_frame);
void menu_row_fill_begin(Ptr<MenuRecord> menu);
GUEST_ROUTINE(0x800D8E7C, menu_row_fill_begin);
void menu_item_draw_row_fill(Ptr<MenuRecord> menu, s32 item, s32 x);
GUEST_ROUTINE(0x800D8034, menu_item_draw_row_fill);
void menu_row_fill_end();
GUEST_ROUTINE(0x800D906C, menu_row_fill_end);
void menu_column_fill_begin(Ptr<MenuRecord> menu);
GUEST_ROUTINE(0x800D8F74, menu_column_fill_begin);
void menu_item_draw_column_fill(Ptr<MenuRecord> menu, s32 item, s32 x);
GUEST_ROUTINE(0x800D8144, menu_item_draw_column_fill);
void menu_column_fill_end();
GUEST_ROUTINE(0x800D9084, menu_column_fill_end);
void menu_item_draw_contents(Ptr<MenuRecord> menu, s32 item, s32 x);
GUEST_ROUTINE(0x800D82A4, menu_item_draw_contents);

// --- pictures --------------------------------------------------------------------------------------------------------

// White ones, which are stretched and tinted. Those of rows and columns have the same size.
inline constexpr Global<0x80111E10, Sprite2D> row_fill;
inline constexpr Global<0x80111E38, Sprite2D> selected_fill;
inline constexpr Global<0x80111E60, Sprite2D> column_fill;
inline constexpr Global<0x801121AC, Sprite2D> gauge_sprite;
inline constexpr Global<0x8011215C, Sprite2D> controller_sprite;

inline constexpr GlobalArray<0x8011C9F8, Colour, 2> team_colours;

} // namespace game
