/*
 * Prepares, words and draws the screen on which a match is agreed upon. The lines of text are
 * rendered into their sprites once and again after a change, so whoever changes a setting must
 * also have its line updated, as the two limit setters do. The players' boxes, numbers and figures
 * are instead worked out from the match settings at every drawing. One routine gives the rectangle
 * of a player's box, and his number and icons are placed relative to it.
 */
#include "game/menus/versus_settings.hpp"

#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/menus/menu_drawing.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/menus/versus_selection.hpp"
#include "game/text/formatted_text.hpp"
#include "game/versus/match_settings.hpp"

namespace game {
namespace {

constexpr auto& list = main_gfx_pointer;
constexpr s32 left = 144, icon_width = 24, icon_height = 26, icon_distance = 26;

bool for_two() { return player_count < 3; }
// Scales by the menu's own fading: 255 at a menu_alpha of 128 becomes 127. The product must stay
// below 256 * 256, or the narrowing to u8 wraps.
u8 faded(s32 alpha) { return u8(menu_alpha * alpha / 256); }

struct Panel {
    s32 x, y, width, height;
};
// The four numbers lie one after another in guest memory, because the routine writes through guest
// pointers.
Panel panel_of(s32 player) {
    const Local<s32, 4> rect;
    const Ptr<s32> x = rect;
    versus_player_panel_rect(player, x, x + 1, x + 2, x + 3);
    return {x[0], x[1], x[2], x[3]};
}

/// The player's number, in the colour of his team if there are any.
void draw_label(s32 player, const Panel& panel) {
    const Ptr<Sprite2D> label = player_labels[u32(player)];
    if (match_is_in_teams()) {
        // One bit per player, and the shift comes before the mask: a value of binary 1010 puts
        // players 1 and 3 in team 1.
        const Colour& team = team_colours[match_settings->teams >> player & 1];
        rect_set_color(team.red, team.green, team.blue, faded(team.alpha >> 2));
        rect_draw_wh(list, panel.x, panel.y, panel.width, s16(panel.height));
        sprite_set_rgba(label, team.red, team.green, team.blue, faded(team.alpha));
    } else {
        sprite_set_rgba(label, 255, 255, 255, faded(255));
    }
    // Even players have their number at the left, odd ones at the right. A box for three figures
    // is 84 wide, so the offsets are 8 and 60; a box for one is 32 wide and both are 8.
    sprite_draw_at(list, label, panel.x + 8 + (panel.width - 32) * (player % 2), panel.y - 5);
}

void draw_figures(s32 player, const Panel& panel) {
    const MatchSettings& settings = *match_settings;
    // Starts 4 pixels inside; with steps of 26 and icons of 24 the same 4 remain at the right,
    // which is why a box is 26 per figure and 6 more.
    s32 x = panel.x + 4;
    for (s32 place = 0; place < settings.roster_sizes[player]; ++place, x += icon_distance) {
        menu_draw_inset_frame(x, panel.y + 5, icon_width, icon_height);
        // With two players every place has its own pick; with more, the player's one character is
        // shown.
        if (for_two()) versus_icon_draw_duel(settings.picks_of(player)[place], x, panel.y + 5);
        else versus_icon_draw_group(settings.characters[player], x, panel.y + 5);
    }
}

void draw_icon(Ptr<Sprite2D> icon, s32 x, s32 y) {
    sprite_set_rgba(icon, 255, 255, 255, faded(255));
    sprite_draw_at(list, icon, x, y);
}

} // namespace

void versus_settings_begin() {
    const MatchSettings& settings = *match_settings;
    match_rules_apply(for_two() ? settings.rules_for_two : settings.rules_for_more, player_count);
    if (player_count != 4) return;
    // Stands for the stored entry itself: assigning to it changes the settings, and is_taken sees
    // the new value at once.
    const auto& last = settings.characters[3];
    // Locked figures count as taken too.
    const auto is_taken = [&] {
        for (s32 player = 0; player < 3; ++player)
            if (settings.characters[player] == last) return true;
        return !versus_choice_available(last, 0);
    };
    // Steps on until a figure is free, going from the last back to 0. With 0, 1 and 2 in use and a
    // stored 1 it passes 2 and stops at 3 if that is unlocked. The limit on tries ends the search
    // when nothing fits; after a full round the entry is back where it began.
    for (u32 tries = 0; tries < icons_for_more.count && is_taken(); ++tries)
        last = u8((last + 1) % icons_for_more.count);
}

Ptr<u8> versus_settings_items_setup(Ptr<u8> room) {
    constexpr s32 top = 62, letter = 8;
    for (s32 line = 0; line < versus_line_count; ++line) {
        // Eight pixels per letter and eight rows: a line of ten letters is 80 wide and takes 640
        // bytes of the room.
        const s32 width = letter * letters_of_lines[u32(line)];
        const Ptr<TextRecord> item = screen_items + (line + 1);
        text_record_init_from_template(item, room, left, places_of_lines[u32(line)] + top, width, letter,
                                       TextRecord::small);
        text_record_init_defaults(item, TextRecord::small);
        room += letter * width;
        // Must follow the setup of the record, since it clears the sprite and writes into it.
        versus_settings_text_update(line);
    }
    return room;
}

void versus_settings_text_update(s32 line) {
    const MatchSettings& settings = *match_settings;
    const Ptr<TextRecord> item = screen_items + (line + 1);
    // The new text may be shorter than the old, whose last letters would otherwise remain.
    sprite_clear_image(item->sprite);
    const auto write = [&](Ptr<char> format, s32 number) {
        text_record_put_formatted(item, 0, 0, 0, format, PackedArguments<5>(number));
    };
    switch (line) {
    case rules_line:
        // Rules count from 1 and the table from 0, so rule 1 is entry 0. A stored 0 would wrap to
        // a huge index. Maps count from 0 and need no such step.
        if (for_two()) return write(names_of_rules_for_two[settings.rules_for_two - 1u], 0);
        return write(names_of_rules_for_more[settings.rules_for_more - 1u], player_count - 2);
    case map_line:
        if (for_two()) return write(names_of_maps_for_two[settings.map_for_two], 0);
        return write(names_of_maps_for_more[settings.map_for_more], 0);
    default: {
        const bool is_score = match_is_by_score();
        const u8 limit = is_score ? settings.thousands : settings.minutes;
        // Has to be asked before formatting, because no_limit is a mark and not an amount to be
        // shown.
        if (limit == MatchSettings::no_limit) return write(no_limit_text, 0);
        return write(is_score ? Ptr<char>(score_limit_text) : Ptr<char>(time_limit_text), limit);
    }
    }
}

void versus_time_limit_set(u8 minutes) {
    match_settings->minutes = minutes;
    versus_settings_text_update(limit_line);
}
void versus_score_limit_set(u8 thousands) {
    match_settings->thousands = thousands;
    versus_settings_text_update(limit_line);
}

// --- drawing ---------------------------------------------------------------------------------------------------------

void versus_player_panel_rect(s32 player, Ptr<s32> x, Ptr<s32> y, Ptr<s32> width, Ptr<s32> height) {
    // With rosters the boxes go down like stairs, 42 to the right and 48 down per player.
    // Otherwise they stand in two columns: with one figure each, player 3 is at x = 144 + 32 + 16
    // = 192 and y = 115 + 48 = 163. The width is stored first because x is derived from it.
    constexpr s32 top = 115, row_distance = 48;
    const bool has_rosters = match_flags.has(rosters);
    *width = icon_distance * match_settings->roster_sizes[player] + 6;
    *height = 34;
    *x = left + (has_rosters ? 42 * player : (*width + 16) * (player % 2));
    *y = top + row_distance * (has_rosters ? player : player / 2);
}

void versus_emblem_draw() {
    const bool has_rosters = match_flags.has(rosters);
    sprite_set_rgba(versus_emblem, 255, 255, 255, 255);
    // The first number is the centre. Without rosters, boxes of 32 at 144 and 192 have their
    // middle at 184.
    sprite_draw_at(list, versus_emblem, (has_rosters ? 210 : 184) - versus_emblem->width / 2,
                   has_rosters || !for_two() ? 152 : 128);
}

void versus_icon_draw_duel(s32 choice, s32 x, s32 y) { draw_icon(icons_for_two[u32(choice)], x, y); }
void versus_icon_draw_group(s32 choice, s32 x, s32 y) { draw_icon(icons_for_more[u32(choice)], x, y); }

void versus_settings_draw() {
    panel_draw_column(0, 0, 200, screen_height, 8, 41, 41, 255);
    panel_draw_column(250, 0, 200, screen_height, 66, 7, 7, 255);
    for (s32 player = 0; player < player_count; ++player) {
        const Panel panel = panel_of(player);
        menu_draw_framed_box(panel.x, panel.y, panel.width, panel.height, 0);
        draw_label(player, panel);
    }
    if (for_two()) versus_emblem_draw();
    // A second pass, so that the figures are drawn over the emblem and not beneath it.
    for (s32 player = 0; player < player_count; ++player) draw_figures(player, panel_of(player));
    menu_screen_draw_frame();
}

// versus_settings_begin is not listed, as it has no guest address of its own.
extern const std::span<const RoutineEntry> versus_setting_routines{
    routines<versus_settings_items_setup, versus_settings_draw, versus_time_limit_set, versus_score_limit_set,
             versus_settings_text_update, versus_player_panel_rect, versus_emblem_draw, versus_icon_draw_duel,
             versus_icon_draw_group>};

} // namespace game
