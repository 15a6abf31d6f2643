/*
 * Draws the screen of the front end's current state and leaves that state alone. front_end_draw
 * picks the picture from front_end and the menu row from front_end_menu, and the two menu
 * functions put rows of sprites into the same display list. The one thing that moves here is
 * carousel_scroll: each moving carousel drawn brings it up to 2 pixels nearer to 0, so the speed
 * of the scroll hangs on how often it is drawn.
 */
#include "game/front_end/main_menu.hpp"
#include "game/game_state.hpp"
#include "game/menus/dialog.hpp"
#include "game/two_d/rectangles.hpp"

#include <algorithm>

namespace game {
namespace {

using State = FrontEndState;
constexpr s32 width = s32(screen_width), height = s32(screen_height);

void draw_centred(Ptr<Ptr<DisplayCommand>> list, Ptr<Sprite2D> sprite, s32 y) {
    sprite_draw_at(list, sprite, (width - sprite->width) / 2, y);
}
void draw_entry(Ptr<Ptr<DisplayCommand>> list, Ptr<Sprite2D> sprite, s32 y, u8 alpha) {
    sprite_set_rgba(sprite, 255, 255, 255, alpha);
    draw_centred(list, sprite, y);
}

// Half open: bottom is the first line below. Rows 158 to 160 and 160 to 174 touch without
// overlapping.
struct Rows {
    s32 top, bottom;
    bool overlap(Rows other) const { return top < other.bottom && other.top < bottom; }
};
// Scissor edges are in quarter pixels, hence the factor 4. The limit stays in the display list
// until the next one.
void show_only(Ptr<Ptr<DisplayCommand>> list, Rows rows) {
    append(list, {gfx::scissor(0, u32(rows.top) * 4, width * 4, u32(rows.bottom) * 4)});
}

/// The upper and the lower row of the carousel fade outwards, in bands.
constexpr s32 bands = 7;
// With seven bands this runs from 3 at the outer edge to 221 next to the middle row.
constexpr u8 upper_alpha(s32 band) { return u8(255 * band / bands + 3); }
// The mirror image, from 219 next to the middle row to 0 in the last band.
constexpr u8 lower_alpha(s32 band) { return u8(255 - 255 * (band + 1) / bands); }

} // namespace

void front_end_draw(Ptr<ObjectSlot>) {
    const State state = front_end->state;
    // States 29 to 35 are left out, so matches and the steps around them get no background.
    const bool has_background = (state >= State::title_begins && u8(state) <= 28) || state >= State::dialog;
    const s32 cursor = front_end_menu->cursor;
    const auto dim = [] {
        rect_set_color(0, 0, 0, 200);
        rect_draw_wh(main_gfx_pointer, 0, 0, width, 200);
    };

    gfx_begin_2d(main_gfx_pointer);
    if (has_background) {
        const Ptr<Sprite2D> background = front_end_sprites + background_sprite;
        sprite_set_rgba(background, 255, 255, 255, 255);
        sprite_set_depth(background, -10000);
        sprite_draw_at(main_gfx_pointer, background, 0, 0);
    }
    switch (state) {
    case State::first_logo: draw_centred(main_gfx_pointer, front_end_sprites + first_logo_sprite, 62); break;
    case State::second_logo: {
        const Ptr<Sprite2D> logo = front_end_sprites + second_logo_sprite;
        draw_centred(main_gfx_pointer, logo, (height - logo->height) / 2);
        break;
    }
    case State::title:
        sprite_set_blinking(front_end_sprites + prompt_sprite, true);
        draw_centred(main_gfx_pointer, front_end_sprites + prompt_sprite, 168);
        break;
    case State::main_menu:
        draw_menu_carousel(main_gfx_pointer, main_menu_entries, last_main_menu_entry + 1, cursor, 158, 14);
        break;
    case State::continue_menu:
        draw_menu_column(main_gfx_pointer, continue_menu_entries, continue_menu_entries.count, cursor, 165, 14);
        // Comes after the menu so that the black lies over its entries too.
        if (game_mode_bits.has(dialog_is_updated)) dim();
        break;
    case State::match_menu:
        draw_menu_column(main_gfx_pointer, match_menu_entries, match_menu_entries.count, cursor, 158, 14);
        break;
    case State::dialog: dim(); break;
    default: break;
    }
    gfx_end_2d(main_gfx_pointer);
}

void draw_menu_column(Ptr<Ptr<DisplayCommand>> list, Ptr<Ptr<Sprite2D>> entries, s32 count, s32 selected, s32 top,
                      s32 row_height) {
    for (s32 i = 0; i < count; ++i) {
        sprite_set_blinking(entries[i], i == selected);
        draw_entry(list, entries[i], top + i * row_height, i == selected ? 255 : 85);
    }
}

void draw_menu_carousel(Ptr<Ptr<DisplayCommand>> list, Ptr<Ptr<Sprite2D>> entries, s32 count, s32 selected, s32 top,
                        s32 row_height) {
    const auto scroll = carousel_scroll.value();
    const bool rests = scroll == 0;
    const auto band = [&](s32 row, s32 i) {
        const s32 row_top = top + row * row_height;
        return Rows{row_top + i * row_height / bands, row_top + (i + 1) * row_height / bands};
    };

    // Slots are the entries in sight, from above the upper row on. While they move, there is one more.
    const s32 first = rests || scroll < 0 ? -1 : -2;
    // The selected entry always stands at the middle row plus scroll. With top 158, rows of 14 and
    // scroll 6, start is 150 and the selected entry is slot 2, at 178, which is 172 + 6.
    const s32 start = top + scroll - (scroll > 0 ? row_height : 0);
    // Adding count keeps the index from going negative: with 4 entries, selected 0 and first -2,
    // slot 0 is entry 2.
    const auto entry = [&](s32 slot) -> Ptr<Sprite2D> { return entries[(selected + count + first + slot) % count]; };
    enum Look { as_it_is, plain };
    const auto draw = [&](s32 slot, Rows shown, u8 alpha, Look look) {
        const Ptr<Sprite2D> sprite = entry(slot);
        const s32 y = start + slot * row_height + (row_height - sprite->height) / 2;
        // A moving slot straddles two rows at most, so row r is filled by slots r and r + 1.
        // Whatever misses the band is not drawn at all.
        if (!rests && !shown.overlap({y, y + sprite->height})) return;
        if (look == plain) sprite_set_blinking(sprite, false);
        draw_entry(list, sprite, y, alpha);
    };

    for (s32 i = 0; i < bands; ++i) {
        for (const s32 row : {0, 2}) {
            const Rows shown = band(row, i);
            show_only(list, shown);
            const u8 alpha = row == 0 ? upper_alpha(i) : lower_alpha(i);
            draw(row, shown, alpha, plain);
            if (!rests) draw(row + 1, shown, alpha, plain);
        }
    }
    if (rests) {
        show_only(list, {0, height});
        // Must follow the bands, which switch blinking off for the entries they draw.
        sprite_set_blinking(entry(1), true);
        draw(1, {0, height}, 255, as_it_is);
    } else {
        const Rows middle{top + row_height, top + 2 * row_height};
        show_only(list, middle);
        for (const s32 slot : {1, 2}) draw(slot, middle, 255, as_it_is);
        // Without this, later drawing would stay cut to the middle row.
        show_only(list, {0, height});
        // The clamp at 0 lets an odd distance come to rest as well. From 14 it takes seven draws.
        carousel_scroll = scroll > 0 ? std::max(0, scroll - 2) : std::min(0, scroll + 2);
    }
}

extern const std::span<const RoutineEntry> front_end_drawing_routines{
    routines<front_end_draw, draw_menu_carousel, draw_menu_column>};

} // namespace game
