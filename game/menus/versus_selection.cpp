/*
 * Lets the players pick their figures, and their teams where the match has them, then stores the
 * picks in the match settings. Setup clears the shared state and puts each cursor on an earlier
 * pick. Each update turns a player's buttons into a change of that state, and redraws figures and
 * names to match. How many picks a player has made also tells which phase he is in. When all are
 * done, the choices are kept and a counter runs through the fade and the figures' departure before
 * the screen is popped; stepping back from an empty choice joins that count near its end and keeps
 * nothing.
 */
#include "game/menus/versus_selection.hpp"

#include "game/events/game_flags.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/menus/figures_on_screens.hpp"
#include "game/menus/menu_controls.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/text/strings.hpp"
#include "game/two_d/fade.hpp"
#include "game/versus/match_settings.hpp"

#include <algorithm>

namespace game {
namespace {

constexpr s32 roster_limit = 3;
// The two ends of the third row: columns 0 and 9 of row 2.
constexpr s32 first_chance = 20, last_chance = 29; // these leave the choice to chance
constexpr u8 no_kind = 255;

/// What there is to choose from, row by row.
struct Choices {
    s32 columns, rows;
};
constexpr Choices grid_of_two{10, 3}, row_of_more{6, 1};

bool for_two() { return player_count < 3; }
Choices choices() { return for_two() ? grid_of_two : row_of_more; }
bool is_chance(s32 choice) { return for_two() && (choice == first_chance || choice == last_chance); }
u8 kind_of(s32 choice) { return for_two() ? match_kinds_for_two[u32(choice)] : match_kinds_for_more[u32(choice)]; }
Ptr<char> name_of(s32 choice) {
    return for_two() ? names_of_choices_for_two[u32(choice)] : names_of_choices_for_more[u32(choice)];
}

// Gives a handle, so callers can assign through it. Each player has three places in a row, and -1
// marks an empty one.
auto chosen_by(s32 player, s32 place) { return versus_chosen[u32(roster_limit * player + place)]; }
s32 roster_size(s32 player) { return match_settings->roster_sizes[player]; }

// Index, column and row have to agree, so the cursor is set here in one go. In the grid for two,
// choice 17 is column 7 of row 1.
void put_cursor(s32 player, s32 choice) {
    const u32 p = u32(player);
    versus_cursors[p] = choice;
    versus_columns[p] = choice % choices().columns;
    versus_rows[p] = choice / choices().columns;
}

/// The figure under the player's cursor turns above it.
void show_choice(s32 player) {
    const u32 choice = u32(versus_cursors[u32(player)].value());
    constexpr float height = -89, heading = 0.22f;
    if (for_two()) {
        const u8 kind = kind_of(s32(choice));
        // Asking with 0 players leaves out who has picked what, so a figure that somebody took is
        // still shown. Chance, empty places and locked figures show none.
        const bool is_known = kind != no_kind && !is_chance(s32(choice)) && versus_choice_available(s32(choice), 0);
        shown_portraits[u32(player)] = s32(portraits_of_choices[choice]);
        cast_slot_set(u8(player), is_known ? kind : u8(cast_is_held), 0, float(80 * player - 40), height, -61, 0,
                      heading, u16(waiting_poses_for_two[choice]));
    } else {
        cast_slot_set(u8(player), kind_of(s32(choice)), 0, float(40 + 80 * player - 40 * player_count), height, -100, 0,
                      heading, u16(waiting_poses_for_more[choice]));
    }
}

// --- what buttons do -------------------------------------------------------------------------------------------------

enum class Change { none, cursor, figure_chosen, leaves };

/// One step back: out of the team, out of the choice of a team, to the figure before, and in the end to the settings.
Change take_back(s32 player) {
    const u32 p = u32(player);
    const auto& count = versus_chosen_counts[p];
    play_back_sound();
    // In team matches a count of 0 means choosing the figure, 1 choosing the team, and 2 that the
    // team is settled. Going from 2 to 1 frees the confirmed place, but the player still counts in
    // versus_team_sizes.
    if (match_is_in_teams() && count == 2) {
        versus_team_sizes_confirmed[u32(versus_teams[p].value())] -= 1;
        count = 1;
        return Change::none;
    }
    if (count == 0) return Change::leaves;
    // Has to be asked before the count goes down, since the phase is read from the count.
    if (versus_team_phase(player)) {
        versus_team_sizes[u32(versus_teams[p].value())] -= 1;
        versus_teams[p] = -1;
    }
    --count;
    // The cursor returns to the figure that is given back, so the entry is read before it is
    // cleared.
    put_cursor(player, chosen_by(player, count));
    chosen_by(player, count) = -1;
    versus_ready[p] = 0;
    return Change::cursor;
}

/// To begin with, the team he was in before, unless it is full.
s32 first_team_of(s32 player) {
    if (versus_team_sizes[0] == versus_team_limit) return 1;
    if (versus_team_sizes[1] == versus_team_limit) return 0;
    // One bit per player: with teams = 4, player 2 begins in team 1 and the others in team 0.
    return match_settings->teams >> player & 1;
}

Change confirm(s32 player) {
    const u32 p = u32(player);
    const auto& count = versus_chosen_counts[p];
    if (versus_team_phase(player)) {
        const auto size = versus_team_sizes_confirmed[u32(versus_teams[p].value())];
        // Players may point at a full team, but the confirmed sizes decide who gets in. `size` is
        // a handle, so the addition reaches the global.
        if (size >= versus_team_limit) return Change::none;
        size += 1;
        ++count;
        play_choice_sound();
        return Change::none;
    }
    const s32 choice = versus_cursors[p];
    // The first test ignores further presses once the roster is full. The second, with the real
    // number of players, refuses figures that anyone has already picked; chance can be picked
    // repeatedly.
    if (count >= roster_size(player) || !versus_choice_available(choice, player_count)) return Change::none;
    chosen_by(player, count) = choice;
    ++count;
    if (count == roster_size(player)) versus_ready[p] = 1;
    if (match_is_in_teams()) versus_team_assign(player, first_team_of(player));
    play_choice_sound();
    return Change::figure_chosen;
}

Change use_buttons(s32 player) {
    const u16 pressed =
        menu_pad_input(player, for_two() ? pad_up | pad_down | pad_left | pad_right : pad_left | pad_right);
    if (versus_team_phase(player) ? versus_team_input(pressed, player) : versus_cursor_move(pressed, player))
        return Change::cursor;
    if (pressed == pad_b) return take_back(player);
    if (pressed == pad_start || pressed == pad_a) return confirm(player);
    return Change::none;
}

bool is_done(s32 player) {
    // With one figure each in a team match, a count of 1 already fills the roster, but the team is
    // still open; 2 ends it.
    return versus_chosen_counts[u32(player)] >= roster_size(player) && !versus_team_phase(player);
}

// --- the end ---------------------------------------------------------------------------------------------------------

/// Whoever had one of these figures before gets another in its place: the lists for the next time stay without doubles.
void exchange_picks(s32 player, s32 place, u8 choice) {
    // If player 0 had 3, 5, 7 and player 1 had 4, 6, 8, and player 0 now takes 6 in place 0,
    // player 1 is left with 4, 3, 8. The new 6 itself is written by the caller.
    const MatchSettings& settings = *match_settings;
    const u8 before = settings.picks_of(player)[place];
    for (const s32 other : {0, 1})
        for (s32 i = 0; i < roster_limit; ++i)
            if (settings.picks_of(other)[i] == choice) settings.picks_of(other)[i] = before;
}

void keep_choices_of_two() {
    for (const s32 player : {0, 1}) {
        const s32 count = roster_size(player);
        // All exchanges for a player come before his new picks are written, because they need the
        // old pick of each place. A choice without a kind is exchanged with nobody, yet is still
        // stored below.
        for (s32 i = 0; i < count && !match_flags.has(rosters); ++i)
            if (const s32 choice = chosen_by(player, i); kind_of(choice) != no_kind)
                exchange_picks(player, i, u8(versus_choice_identity_b(choice)));
        for (s32 i = 0; i < count; ++i) match_settings->picks_of(player)[i] = u8(chosen_by(player, i));
    }
}
void keep_choices_of_more() {
    const MatchSettings& settings = *match_settings;
    const bool in_team = match_is_in_teams();
    // Cleared for team matches alone, so a match without teams leaves the last division in place
    // for first_team_of.
    if (in_team) settings.teams = 0;
    s32 second_team = 0;
    for (s32 player = 0; player < player_count; ++player) {
        settings.characters[player] = u8(chosen_by(player, 0));
        if (!in_team || versus_teams[u32(player)] != 1) continue;
        settings.teams |= u8(1 << player);
        ++second_team;
    }
    constexpr u8 fourth_player = 8;
    // If only player 1 is in the second team, teams goes from 2 to 10, which makes it two against
    // two.
    if (player_count == 3 && second_team == 1) settings.teams |= fourth_player; // who joins later helps the weaker team
}

// Values of versus_leave_counter. From 1 to 44 it merely counts, which leaves time to see the
// confirmed poses; stepping back starts at 45 and skips that wait.
enum LeaveStep : s32 { choosing = 0, fades = 45, figures_leave = 46, waits_for_figures = 47 };

void leave() {
    switch (versus_leave_counter) {
    case fades: screen_fade_start(fade_to_colour); break;
    case figures_leave: cast_slots_dismiss_all(); break;
    case waits_for_figures:
        // Returns without counting on, so this step repeats until the figures are idle.
        if (!cast_slots_all_idle()) return;
        versus_leave_counter = choosing;
        return menu_screen_pop();
    default: break;
    }
    ++versus_leave_counter;
}

} // namespace

// --- the screen ------------------------------------------------------------------------------------------------------

Ptr<u8> versus_select_setup(Ptr<u8> room) {
    constexpr s32 width = 280, letter = 8;
    const MatchSettings& settings = *match_settings;
    spawn_cast_characters(player_count);
    for (u32 i = 0; i < versus_chosen.count; ++i) versus_chosen[i] = -1;
    // The same record that versus_names_line_update writes to; its image takes 8 * 280 = 2240
    // bytes of the room, and the returned place lies behind them.
    const Ptr<TextRecord> names = screen_items + 1;
    text_record_init_from_template(names, room, 20, 121, width, letter, TextRecord::small);
    text_record_init_defaults(names, TextRecord::small);

    match_rules_apply(for_two() ? settings.rules_for_two : settings.rules_for_more, player_count);
    versus_leave_counter = choosing;
    for (s32 player = 0; player < player_count; ++player) {
        const u32 p = u32(player);
        versus_ready[p] = versus_chosen_counts[p] = 0;
        versus_teams[p] = -1;
        put_cursor(player, for_two() ? settings.picks_of(player)[0] : settings.characters[player]);
        show_choice(player);
    }
    for (const u32 team : {0, 1}) versus_team_sizes[team] = versus_team_sizes_confirmed[team] = 0;
    // Writes the names of all players at once, so each cursor must be set by now.
    versus_names_line_update();
    return room + letter * width;
}

void versus_select_update() {
    // This also holds up leaving: the step after the fade's start waits here until the fade is
    // over.
    if (screen_fade_active()) return;
    if (versus_leave_counter != choosing) return leave();
    bool all_done = true;
    for (s32 player = 0; player < player_count; ++player) {
        switch (use_buttons(player)) {
        case Change::none: break;
        case Change::cursor:
            // Choosing a team reports a moved cursor too, but the figure stays the same and need
            // not be set again.
            if (!versus_team_phase(player)) show_choice(player);
            versus_names_line_update();
            break;
        case Change::figure_chosen: versus_slot_pose_confirm(player, versus_cursors[u32(player)]); break;
        // Returns before anything is stored, so the match settings keep their earlier picks.
        case Change::leaves: versus_leave_counter = fades; return;
        }
        all_done &= is_done(player);
    }
    if (!all_done) return;
    for_two() ? keep_choices_of_two() : keep_choices_of_more();
    // Leaving zero also makes sure that the choices are kept once, as later updates go to leave().
    versus_leave_counter = 1;
}

// --- steps -----------------------------------------------------------------------------------------------------------

bool versus_choice_available(s32 choice, s32 players) {
    if (is_chance(choice)) return true;
    if (kind_of(choice) == no_kind) return false;
    for (s32 player = 0; player < players; ++player)
        for (s32 place = 0; place < roster_limit; ++place)
            if (chosen_by(player, place) == choice) return false;

    constexpr s32 first_row_end = 10, second_row_end = 20;
    constexpr u8 first_of_more = 83, last_of_more = 82;
    if (!for_two()) {
        // In the single row the first choice waits for flag 83 and the last for flag 82; the four
        // between are open from the start.
        if (choice == 0) return game_flag_test(first_of_more);
        return choice != row_of_more.columns - 1 || game_flag_test(last_of_more);
    }
    // Flags from 64 on belong to the second row, and those behind them to the third, whose first choice has none.
    if (choice < first_row_end) return true;
    // Choices 10 to 19 ask for flags 64 to 73, and 21 to 28 for 74 to 81. Choices 20 and 29 were
    // answered at the top.
    return game_flag_test(u8(choice < second_row_end ? choice + 54 : choice + 53));
}

bool versus_team_phase(s32 player) { return match_is_in_teams() && versus_chosen_counts[u32(player)] == 1; }

bool versus_cursor_move(u16 pressed, s32 player) {
    const u32 p = u32(player);
    const s32 right = pressed == pad_right ? 1 : pressed == pad_left ? -1 : 0;
    const s32 down = pressed == pad_down ? 1 : pressed == pad_up ? -1 : 0;
    // A player whose roster is full has to take a figure back before his cursor moves again.
    if (versus_ready[p] || (right == 0 && down == 0)) return false;
    const auto [columns, rows] = choices();
    const s32 first_column = versus_columns[p], first_row = versus_rows[p];
    s32 column = first_column, row = first_row;
    while (true) {
        // Adding the size first keeps a step to the left from going negative: from column 0 of
        // ten, (0 - 1 + 10) % 10 is 9. Locked places are skipped, and coming round to the start
        // means there is nowhere to go.
        column = (column + right + columns) % columns;
        row = (row + down + rows) % rows;
        if (column == first_column && row == first_row) return false;
        if (versus_choice_available(columns * row + column, 0)) break;
    }
    play_cursor_sound();
    put_cursor(player, columns * row + column);
    return true;
}

bool versus_team_input(u16 pressed, s32 player) {
    if (pressed != pad_up && pressed != pad_down && pressed != pad_left && pressed != pad_right) return false;
    play_cursor_sound();
    // Any direction swaps 0 and 1. This needs a team to be set already, which confirm does before
    // this phase begins.
    versus_team_assign(player, versus_teams[u32(player)] ^ 1);
    return true;
}

void versus_team_assign(s32 player, s32 team) {
    const auto now = versus_teams[u32(player)];
    if (now == team) return;
    versus_team_sizes[u32(team)] += 1;
    // A player who had no team yet, -1, is not taken out of the other one.
    if (now != -1) versus_team_sizes[u32(team ^ 1)] -= 1;
    now = s8(team);
}

void versus_slot_pose_confirm(s32 player, s32 choice) {
    const s16 pose = for_two() ? winning_poses_for_two[u32(choice)] : winning_poses_for_more[u32(choice)];
    // A pose of -1 means that the figure has none for this and goes on as it was.
    if (pose != -1) cast_slot_set_animation(u8(player), u16(pose));
}

s32 versus_choice_identity_a(s32 choice) { return choice; }
s32 versus_choice_identity_b(s32 choice) { return choice; }

void versus_names_line_update() {
    constexpr s32 letter = 8, whole_width = 280;
    const Ptr<TextRecord> names = screen_items + 1;
    const s32 width = whole_width / player_count;
    // Drawing is paused while the line is cleared and rewritten, so that no half-written names are
    // shown.
    drawing_pause();
    sprite_clear_image(names->sprite);
    for (s32 player = 0; player < player_count; ++player) {
        const Ptr<char> name = name_of(versus_cursors[u32(player)]);
        // Each name is centred in an equal share of the line. With two players a share is 140
        // wide, so six letters start at 46 for the first and at 186 for the second.
        text_record_put_string(names, 0, (width - letter * s32(string_length(name))) / 2 + player * width, 0, name);
    }
    drawing_resume();
}

extern const std::span<const RoutineEntry> versus_selection_routines{
    routines<versus_select_setup, versus_select_update, versus_choice_available, versus_team_phase, versus_cursor_move,
             versus_team_input, versus_team_assign, versus_slot_pose_confirm, versus_choice_identity_a,
             versus_choice_identity_b, versus_names_line_update>};

} // namespace game
