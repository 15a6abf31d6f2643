/*
 * Draws rectangles by stretching one shared sprite, and panels by stretching two others.
 * rect_set_color only stores the colour; each rectangle copies it into the sprite before it is
 * drawn. In a batch the sprite's state is loaded once, and a flag keeps sprite_draw from loading
 * it again until rect_batch_end clears it.
 */
#include "game/two_d/rectangles.hpp"

namespace game {

static void take_color() {
    sprite_set_rgba(rect_sprite, rect_color->red, rect_color->green, rect_color->blue, rect_color->alpha);
}

void rect_set_color(u8 red, u8 green, u8 blue, u8 alpha) {
    rect_color->red = red;
    rect_color->green = green;
    rect_color->blue = blue;
    rect_color->alpha = alpha;
}

void rect_batch_color(Ptr<Ptr<DisplayCommand>> list, u8 red, u8 green, u8 blue, u8 alpha) {
    const u32 old = rect_color->whole;
    rect_set_color(red, green, blue, alpha);
    // Within a batch sprite_draw sends no colour, so a change must go into the list here.
    if (rect_color->whole != old) append(list, {gfx::primitive_colour(rect_color->whole)});
}

void rect_batch_begin(Ptr<Ptr<DisplayCommand>> list) {
    take_color();
    // The state includes the colour, so take_color has to run before this.
    sprite_load_state(list, rect_sprite);
    rect_sprite->flags |= Sprite2D::colour_loaded;
}
u16 rect_batch_end() {
    rect_sprite->flags.clear(Sprite2D::colour_loaded);
    return rect_sprite->flags;
}

void rect_draw(Ptr<Ptr<DisplayCommand>> list, s32 x0, s32 y0, s32 x1, s32 y1, s16 thickness) {
    if (x0 == x1 && y0 == y1) return;
    // Corners at 10 and 19 make 10 pixels. The second corner mustn't lie before the first, as
    // sprite_draw refuses scales that aren't above zero.
    const auto size = [&](s32 pixels) { return float(pixels == 1 ? thickness : pixels); };
    take_color();
    sprite_set_scale(rect_sprite, size(x1 - x0 + 1), size(y1 - y0 + 1));
    sprite_draw_at(list, rect_sprite, x0, y0);
}

void rect_draw_wh(Ptr<Ptr<DisplayCommand>> list, s32 x, s32 y, s32 width, s16 height) {
    take_color();
    sprite_set_scale(rect_sprite, float(width), height);
    sprite_draw_at(list, rect_sprite, x, y);
}

void panel_draw_column(s32 x, s32 y, s32 width, s32 height, u8 red, u8 green, u8 blue, u8 alpha) {
    sprite_set_rgba(panel_sprite_a, red, green, blue, alpha);
    // Scales count from the image's size: 16 texels reach 200 pixels at 12.5.
    sprite_set_scale(panel_sprite_a, float(width) / panel_sprite_a->width, float(height));
    sprite_draw_at(main_gfx_pointer, panel_sprite_a, x, y);
}
void panel_draw_band(s32 x, s32 y, s32 width, s32 height, u8 red, u8 green, u8 blue, u8 alpha) {
    sprite_set_rgba(panel_sprite_b, red, green, blue, alpha);
    sprite_set_scale(panel_sprite_b, float(width) / panel_sprite_b->width, float(height) / panel_sprite_b->height);
    sprite_draw_at(main_gfx_pointer, panel_sprite_b, x, y);
}

extern const std::span<const RoutineEntry> rectangle_routines{
    routines<rect_set_color, rect_batch_color, rect_batch_begin, rect_batch_end, rect_draw, rect_draw_wh,
             panel_draw_column, panel_draw_band>};

} // namespace game
