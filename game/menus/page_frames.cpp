/*
 * Puts the shared decoration of the pause pages straight onto the main graphics list: bars behind
 * rows, frames of lines, and a prompt with two answers. Each routine sets a colour first and then
 * draws with it, so the setting has to come before its lines or sprite. One global fade value
 * couples the frames: the bevelled and red ones take it as their opacity, the teal one takes what
 * is left of 255.
 */
#include "game/menus/page_frames.hpp"

#include "game/graphics/frame.hpp"
#include "game/menus/pause_pages.hpp"
#include "game/two_d/text.hpp"

#include <initializer_list>

namespace game {
namespace {

constexpr auto& list = main_gfx_pointer;

struct Line {
    s16 x0, y0, x1, y1, thickness = 1;
};
void draw_lines(std::initializer_list<Line> lines) {
    for (const Line& line : lines) rect_draw(list, line.x0, line.y0, line.x1, line.y1, line.thickness);
}

} // namespace

void menu_bar_draw(s32 x, s32 y, s32 width, s32 height, s32 selected) {
    // The height is divided by the sprite's own, so it comes out in pixels. The width is used as
    // the scale itself, which gives pixels only while the sprite is one pixel wide.
    sprite_set_scale(bar_sprite, float(width), float(height) / float(bar_sprite->height));
    if (selected) sprite_set_rgba(bar_sprite, 141, 232, 232, 255);
    else sprite_set_rgba(bar_sprite, 10, 90, 90, 200);
    sprite_draw_at(list, bar_sprite, x, y);
}

void frame_draw_bevel() {
    rect_set_color(202, 171, 145, frame_alpha);
    draw_lines({{25, 24, 297, 24}, {25, 24, 25, 217}});
    rect_set_color(67, 71, 71, frame_alpha);
    draw_lines({{297, 24, 297, 217}, {25, 217, 297, 217}});
}

void frame_draw_red() {
    sprite_set_rgba(red_corner, 255, 0, 0, frame_alpha);
    sprite_draw_at(list, red_corner, 90, 35);
    rect_set_color(140, 0, 0, frame_alpha);
    draw_lines({{134, 35, 295, 35, 3},
                {90, 78, 90, 216, 3},
                {27, 26, 295, 26},
                {27, 68, 82, 68},
                {82, 216, 295, 216},
                {27, 26, 27, 68},
                {295, 26, 295, 216},
                {82, 68, 82, 216}});
}

void frame_draw_teal() {
    // The counterpart of the red frame: at a `frame_alpha` of 200 that one has 200 and this one
    // 55.
    rect_set_color(45, 130, 116, u8(255 - frame_alpha));
    draw_lines(
        {{20, 22, 299, 22, 2}, {20, 216, 299, 216, 2}, {24, 24, 24, 215}, {25, 27, 299, 27}, {25, 212, 299, 212}});
}

void frame_draw_thin_red() {
    rect_set_color(255, 0, 0, 255);
    draw_lines({{27, 26, 295, 26},
                {27, 26, 27, 68},
                {27, 68, 116, 68},
                {116, 68, 116, 215},
                {116, 215, 295, 215},
                {295, 26, 295, 215}});
    sprite_draw_at(list, status_title, 31, 34);
}

void prompt_draw(Ptr<u8> images, s32 x, s32 y, s32 selected, s32 question) {
    constexpr s32 lines = 3, first_answer = 2;
    for (s32 line = 0; line < lines; ++line) {
        if (line == 0) text_set_color(210, 22, 22, 255);
        else if (line - 1 == selected) text_set_color(226, 195, 110, 255);
        else text_set_color(110, 110, 110, 255);
        const u32 place = u32(2 * (lines * question + line));
        text_draw_immediate(list, x + prompt_places[place], y + prompt_places[place + 1], 48, 8,
                            images + (0x110 + 0x180 * line), 0, TextRecord::small,
                            prompt_texts[u32(line == 0 ? question : first_answer + line - 1)], PackedArguments<9>());
    }
}

extern const std::span<const RoutineEntry> page_frame_routines{
    routines<menu_bar_draw, frame_draw_bevel, frame_draw_red, frame_draw_teal, prompt_draw, frame_draw_thin_red>};

} // namespace game
