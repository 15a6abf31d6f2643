/*
 * Draws the screen on which players choose their figures, appending to the main display list from
 * back to front: pictures, a panel of icons, team boxes, name boxes, text and finally the players'
 * marks. The number of players decides the layout: below three it is a grid with up to three
 * figures each, otherwise a row with one figure each and boxes for the teams. Choices, cursors and
 * readiness come from the global arrays and are only read here, so input must have been handled
 * before. The two cell position routines give icons and marks the same places.
 */
#include "game/menus/versus_selection.hpp"

#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/menus/menu_drawing.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/menus/versus_settings.hpp"
#include "game/text/strings.hpp"
#include "game/versus/match_settings.hpp"

#include <array>

namespace game {
namespace {

constexpr auto& list = main_gfx_pointer;
// Smaller than the grid's steps of 26 and 28, which leaves two pixels between neighbours.
constexpr s32 cell_width = 24, cell_height = 26;

bool for_two() { return player_count < 3; }

struct Place {
    s32 x, y;
};
// The position routines write through guest pointers, so the two numbers need a place in guest
// memory first; x + 1 is the word for y.
Place cell_of(s32 choice) {
    const Local<s32, 2> place;
    const Ptr<s32> x = place;
    for_two() ? versus_grid_cell_pos(choice, x, x + 1) : versus_row_cell_pos(choice, x, x + 1);
    return {x[0], x[1]};
}

void draw_in_grey(Ptr<Sprite2D> sprite, u8 light, s32 x, s32 y) {
    sprite_set_rgba(sprite, light, light, light, 255);
    sprite_draw_at(list, sprite, x, y);
}
// Centres the sprite in a strip that begins at x, and within the top 140 lines. A sprite 100 wide
// in the strip from 160 with width 140 starts at 160 + 20 = 180.
void draw_behind_figures(Ptr<Sprite2D> sprite, s32 x, s32 width) {
    constexpr s16 far_away = -10000;
    constexpr s32 height = 140;
    sprite_set_depth(sprite, far_away);
    sprite_draw_at(list, sprite, x + (width - sprite->width) / 2, (height - sprite->height) / 2);
}

// Three entries are kept per player in either layout, so player 2 begins at entry 6. With more
// than two players only the first of them counts.
bool has_chosen(s32 player, s32 choice) {
    const s32 places = for_two() ? 3 : 1;
    for (s32 place = 0; place < places; ++place)
        if (versus_chosen[u32(3 * player + place)] == choice) return true;
    return false;
}

/// Icons light up under a cursor and turn red when they are taken.
void draw_choice(s32 choice, Ptr<Sprite2D> icon) {
    const auto [x, y] = cell_of(choice);
    menu_draw_inset_frame(x, y, cell_width, cell_height);
    // With 0 players nobody's picks are considered, so this asks only whether the figure is
    // unlocked. A locked one gets a dark cell without its icon.
    if (!versus_choice_available(choice, 0)) {
        rect_set_color(0, 0, 0, 64);
        return rect_draw_wh(list, x, y, cell_width, cell_height);
    }
    u8 red = 128, others = 128;
    // Taken wins over pointed at. If player 0's cursor has set both values to 255 and player 1 has
    // chosen this figure, others must go back to 128, or the icon would be white instead of red.
    for (s32 player = 0; player < player_count; ++player) {
        if (has_chosen(player, choice)) {
            red = 255;
            others = 128;
            break;
        }
        if (versus_cursors[u32(player)] == choice) red = others = 255;
    }
    sprite_set_rgba(icon, red, others, others, 255);
    sprite_draw_at(list, icon, x, y);
}

} // namespace

void versus_grid_cell_pos(s32 choice, Ptr<s32> x, Ptr<s32> y) {
    *x = 26 * (choice % 10) + 31;
    *y = 28 * (choice / 10) + 142;
}
void versus_row_cell_pos(s32 choice, Ptr<s32> x, Ptr<s32> y) {
    *x = 30 * choice + 73;
    *y = 150;
}

void versus_portraits_draw() {
    // More than two players share the first picture, centred on the whole screen.
    if (!for_two()) return draw_behind_figures(portrait_sprites[0], 0, screen_width);
    // The strips run from 20 to 160 and from 160 to 300. The sprite is picked by the portrait's
    // number, not by the player, so no_portrait must be skipped before it is used as an index.
    for (const u32 player : {0, 1})
        if (const s32 portrait = shown_portraits[player]; portrait != no_portrait)
            draw_behind_figures(portrait_sprites[u32(portrait)], s32(20 + 140 * player), 140);
}

static constexpr s32 grid_y = 138;

void versus_grid_draw() {
    menu_draw_lower_panel(grid_y);
    for (u32 choice = 0; choice < icons_for_two.count; ++choice) draw_choice(s32(choice), icons_for_two[choice]);
}
void versus_row_draw() {
    menu_draw_lower_panel(grid_y);
    for (u32 choice = 0; choice < icons_for_more.count; ++choice) draw_choice(s32(choice), icons_for_more[choice]);
}

void versus_teams_draw() {
    constexpr s32 width = 52, height = 28;
    constexpr std::array<s32, 2> boxes{90, 178};
    const s32 y = team_boxes_y;
    for (const s32 x : boxes) menu_draw_inset_frame(x, y, width, height);
    // Without teams the two frames stay, but empty.
    if (!match_is_in_teams()) return;

    for (const u32 team : {0, 1}) {
        const Colour& colour = team_colours[team];
        rect_set_color(colour.red, colour.green, colour.blue, colour.alpha / 6);
        rect_draw_wh(list, boxes[team], y, width, height);
    }
    draw_in_grey(versus_emblem, 255, (s32(screen_width) - versus_emblem->width) / 2,
                 y + (height - versus_emblem->height) / 2);

    // Counts the labels placed so far in each team, two to a line: a team's third player has place
    // 2 and starts the second line. Players without a team are skipped, as -1 is no index.
    std::array<s32, 2> labels{};
    for (u32 player = 0; player < u32(player_count); ++player) {
        const s32 team = versus_teams[player];
        if (team < 0) continue;
        const s32 place = labels[size_t(team)]++;
        // A count of 2 means that figure and team are both settled; the label is then dimmed.
        draw_in_grey(player_labels[player], versus_chosen_counts[player] == 2 ? 128 : 255,
                     team_labels_x[u32(team)] + place % 2 * team_label_distance_x,
                     y + place / 2 * team_label_distance_y + 4);
    }
}

void versus_markers_draw(s32 players) {
    std::array<s32, versus_player_limit> aside{};
    // Holds aside by reference, so the marks of chosen figures are drawn unshifted and those of
    // cursors with the shifts set further down.
    const auto draw = [&](s32 player, s32 choice, u8 light) {
        const u32 p = u32(player);
        const auto [x, y] = cell_of(choice);
        draw_in_grey(player_marks[p], light, x - 1 + places_of_marks_x[p] + aside[p], y - 1 + places_of_marks_y[p]);
    };
    for (s32 player = 0; player < players; ++player)
        for (s32 place = 0; place < (for_two() ? 3 : 1); ++place)
            if (const s32 choice = versus_chosen[u32(3 * player + place)]; choice != -1) draw(player, choice, 128);

    constexpr s32 distance = 3;
    // Only players 0 and 1, and 2 and 3, are compared; each moves 3 pixels, one left and one
    // right. With three players the last has no partner, and the condition ends the loop before
    // reading past him.
    for (u32 player = 0; s32(player) + 1 < players; player += 2)
        if (versus_cursors[player] == versus_cursors[player + 1].value()) {
            aside[player] = -distance;
            aside[player + 1] = distance;
        }
    // A ready player has no cursor any more, only the dimmed marks on what he chose.
    for (s32 player = 0; player < players; ++player)
        if (!versus_ready[u32(player)]) draw(player, versus_cursors[u32(player)], 255);
}

void versus_select_draw() {
    constexpr s32 letter = 8, whole_width = 280, names_y = 120;
    versus_portraits_draw();
    if (for_two()) {
        versus_grid_draw();
    } else {
        versus_row_draw();
        versus_teams_draw();
    }
    // The names share 280 pixels: 140 for each of two players, 70 for each of four. There must be
    // at least one player, or this divides by zero.
    const s32 width = whole_width / player_count;
    for (s32 player = 0; player < player_count; ++player) {
        const u32 choice = u32(versus_cursors[u32(player)].value());
        const Ptr<char> name = for_two() ? names_of_choices_for_two[choice] : names_of_choices_for_more[choice];
        // One letter's width is left free on both sides: a name of six letters gets a box of 64,
        // which starts at 20 + (140 - 64) / 2 = 58 for the first of two players.
        const s32 box_width = letter * s32(string_length(name)) + 2 * letter;
        menu_draw_framed_box(20 + player * width + (width - box_width) / 2, names_y, box_width, 10, 0);
    }
    menu_draw_sprite_item(list, (screen_items + 1)->sprite, embossed, 1);
    // Comes after the icons, so that the marks lie on top of them.
    versus_markers_draw(player_count);
    menu_screen_draw_frame();
}

// A const object would otherwise be visible in this source file only; extern lets the table be
// reached from elsewhere.
extern const std::span<const RoutineEntry> versus_selection_drawing_routines{
    routines<versus_select_draw, versus_portraits_draw, versus_grid_draw, versus_row_draw, versus_teams_draw,
             versus_markers_draw, versus_grid_cell_pos, versus_row_cell_pos>};

} // namespace game
