/*
 * Turns life into a bar of 78 by 5 pixels. hud_draw_life looks up a player and picks a colour by
 * how much he has left, hud_draw_second_life takes the opponent's life and the full life of his
 * kind, and both leave the drawing to hud_draw_bar. Life counts in whole points but shown_life in
 * tenths, so the two are compared and scaled by ten.
 */
#include "game/hud/life_bars.hpp"

#include "game/enemies/opponent.hpp"
#include "game/graphics/frame.hpp"

#include <algorithm>

namespace game {

static constexpr auto& list = main_gfx_pointer;

void hud_draw_bar(s32 x, s32 y, s16 life, s32 full_life, s16 shown, Ptr<Colour> colour, s32 is_opponent) {
    constexpr s32 width = 78;
    constexpr s16 height = 5;
    if (full_life <= 0) return;
    rect_set_color(96, 96, 96, 128);
    rect_draw_wh(list, x, y, width + 2, height + 2);
    const Ptr<Sprite2D> sign = is_opponent ? Ptr<Sprite2D>(opponent_life_sign) : player_life_sign;
    sprite_set_rgba(sign, 255, 255, 255, 128);
    sprite_draw_at(list, sign, x - sign->width, y);
    rect_set_color(0, 0, 0, 64);
    rect_draw_wh(list, x + 1, y + 1, width, height);

    // A loss cuts the solid bar at once, but a gain only lets it grow as far as shown has come:
    // life 40 gives 40 with shown at 700, and 25 with shown at 250.
    const s32 left = std::max<s32>(life, 0), bar = shown < left * 10 ? shown / 10 : left;
    const s32 filled = bar * width / full_life;
    rect_set_color(colour->red, colour->green, colour->blue, colour->alpha);
    rect_draw_wh(list, x + 1, y + 1, filled, height);
    if (bar * 10 >= shown || shown <= 0 || shown > full_life * 10) return;
    rect_set_color(colour->red, colour->green, colour->blue, colour->alpha / 2);
    // With life 40 of 100 and shown at 700, the solid part is 31 pixels wide and the lost part 300
    // * 78 / 1000 = 23.
    rect_draw_wh(list, x + 1 + filled, y + 1, (shown - bar * 10) * width / (full_life * 10), height);
}

void hud_draw_life(s32 player, s32 x, s32 y) {
    const Ptr<Character> record = player_records[u32(player)];
    if (!record) return;
    const Local<Colour> colour;
    copy(*colour, player_life_colour);
    const s32 life = record->health;
    if (life > 50) {
        colour->red = 69;
        colour->blue = 120;
    } else {
        if (life < 26) colour->green = 69;
        colour->blue = 69;
    }
    hud_draw_bar(x, y, s16(life), 100, shown_life[u32(player)], colour, false);
}

void hud_draw_second_life() {
    const u32 kind = opponent_mind->kind;
    if (kind >= opponent_kinds.count) return;
    hud_draw_bar(40, 22, opponent_mind->health, opponent_kinds[kind].health, shown_life[1], opponent_life_colour, true);
}

extern const std::span<const RoutineEntry> life_bar_routines{
    routines<hud_draw_bar, hud_draw_life, hud_draw_second_life>};

} // namespace game
