/*
 * Shows how a match ended and leads the way out of the screen. The beginning sets up a figure for
 * each player and adds to the table of results, so it must run once per match or the result counts
 * twice. From then on each update takes one step: a button opens a menu, a choice in it closes the
 * menus, the figures are dismissed, and when they are idle the screen is popped. Drawing reads the
 * players' places and marks those in front.
 */
#include "game/menus/versus_results.hpp"

#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/menus/figures_on_screens.hpp"
#include "game/menus/menu_drawing.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/menus/versus_selection.hpp"
#include "game/versus/match_display.hpp"
#include "game/versus/match_settings.hpp"

#include <algorithm>

namespace game {
namespace {

constexpr Global<0x80112B6C, u32> menu_is_open;
enum class Leaving : u32 { no, menus_close, figures_leave };
constexpr Global<0x80112B70, Leaving> leaving;

bool for_two() { return player_count < 3; }
// Several players can share place 0; when all do, the match is drawn.
bool has_won(u32 player) { return player_places[player] == 0; }

// Four counters lie in each row, one per player. Matches for two take the row from the rules,
// counted from 1; larger ones take it from the player's place.
void count_result(s32 row, u32 player) { match_results[4 * u32(row) + player] += 1; }

/// The choice that brings this kind, the first one last; none when a stage has put another figure in its place.
s32 choice_of(u8 kind) {
    for (s32 choice = 1; choice < s32(match_kinds_for_two.count); ++choice)
        if (match_kinds_for_two[u32(choice)] == kind) return choice;
    return match_kinds_for_two[0] == kind ? 0 : -1;
}

void show_figure(u32 player, u8 kind, float z, s16 pose) {
    const float heading = has_won(player) ? 0.22f : 0;
    // The figures stand 80 apart around the middle: two at -40 and 40, four at -120, -40, 40 and
    // 120.
    cast_slot_set(u8(player), kind, 0, float(40 + 80 * s32(player) - 40 * player_count), -89, z, 0, heading, u16(pose));
}

void show_one_of_two(u32 player) {
    const MatchSettings& settings = *match_settings;
    const s32 place = std::min<s32>(settings.roster_places[s32(player)], 2);
    const u8 kind = settings.rosters_loaded[s32(3 * player) + place];
    const s32 found = choice_of(kind);
    // A figure that no choice brings borrows the poses of choice 0, but gets no portrait.
    const u32 choice = u32(std::max(found, 0));
    const s16 pose = has_won(player) ? winning_poses_for_two[choice] : losing_poses_for_two[choice];
    show_figure(player, kind, -61, pose);
    cast_slot_set_animation(u8(player), u16(pose));
    shown_portraits[player] = found < 0 ? s32(no_portrait) : s32(portraits_of_choices[choice]);
    if (has_won(player)) count_result(settings.rules_for_two - 1, player);
}

void show_one_of_more(u32 player) {
    const MatchSettings& settings = *match_settings;
    const u32 choice = settings.characters[s32(player)];
    const u8 kind = settings.rosters_loaded[s32(3 * player) + settings.roster_places[s32(player)]];
    show_figure(player, kind, -100, has_won(player) ? winning_poses_for_more[choice] : losing_poses_for_more[choice]);
    // Here losers count too, each in the row of his place; a negative place is left out, as it has
    // no row.
    if (player_places[player] >= 0) count_result(player_places[player], player);
}

} // namespace

void versus_results_begin() {
    menu_is_open = false;
    leaving = Leaving::no;
    spawn_cast_characters(player_count);
    for (u32 player = 0; player < u32(player_count); ++player)
        for_two() ? show_one_of_two(player) : show_one_of_more(player);
}

void versus_results_update() {
    switch (leaving) {
    case Leaving::menus_close: // it is dark now
        cast_slots_dismiss_all();
        leaving = Leaving::figures_leave;
        return;
    case Leaving::figures_leave:
        if (!cast_slots_all_idle()) return;
        leaving = Leaving::no;
        return menu_screen_pop();
    default: break;
    }

    if (menu_is_open) { // and has closed
        menu_is_open = false;
        // Closing the menu without a choice stays on this screen, and a button can open it again.
        if (menu_result == nothing_was_chosen) return;
        menu_close_all();
        leaving = Leaving::menus_close;
        return;
    }
    const u16 pressed = menu_pads_input(0);
    if (pressed != pad_start && pressed != pad_a && pressed != pad_b) return;
    menu_open(MenuId::match_end, screen_host, free_screen_room.value().as<MenuRecord>(), -1, -1, 0);
    menu_is_open = true;
}

void versus_results_draw() {
    constexpr s32 panel_y = 138, crown_y = 100;
    versus_portraits_draw();
    menu_draw_lower_panel(panel_y);
    bool is_drawn = true;
    for (u32 player = 0; player < u32(player_count); ++player) is_drawn &= has_won(player);
    const Ptr<Sprite2D> sign = is_drawn ? Ptr<Sprite2D>(drawn_sign) : Ptr<Sprite2D>(won_sign);
    sprite_set_blinking(sign, true);
    // Signs are centred 72 pixels apart around x = 160: at 124 and 196 for two players, at 52,
    // 124, 196 and 268 for four.
    for (s32 player = 0; player < player_count; ++player)
        if (has_won(u32(player)))
            sprite_draw_at(main_gfx_pointer, sign, 160 + 36 * (2 * player - player_count + 1) - sign->width / 2,
                           crown_y);
    menu_screen_draw_frame();
}

extern const std::span<const RoutineEntry> versus_result_routines{routines<versus_results_update, versus_results_draw>};

} // namespace game
