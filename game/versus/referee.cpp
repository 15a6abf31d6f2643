/*
 * Runs a match from one object whose update is a small state machine over match_phase.
 * match_flow_update counts the frames, then hands over to begin, show_results or deal_with_pause
 * as the phase demands; only a running bout gets as far as judge_bout. That call sets the bits of
 * a decided bout, which lead to show_results in the next frame. The bout ends through leave, which
 * sets the phase to 0 and so stops the update. With rosters, change_characters comes in between
 * and keeps phase and health for the next bout.
 */
#include "game/versus/referee.hpp"

#include "game/game_state.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/hud/life_bars.hpp"
#include "game/menus/dialog.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/menus/menus.hpp"
#include "game/menus/pause_screen.hpp"
#include "game/objects/screen_record.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/system/pad_input.hpp"
#include "game/system/rumble.hpp"
#include "game/two_d/fade.hpp"
#include "game/upward_calls.hpp"
#include "game/versus/match_display.hpp"
#include "game/versus/rules.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"

#include <algorithm>
#include <array>
#include <optional>

namespace game {
namespace {

constexpr Global<0x8010F84C, u32> pausing_pad;
constexpr Ptr<MenuRecord> pause_menu(0x8029C600);

// --- the beginning ---------------------------------------------------------------------------------------------------

/// Who has won the bout before goes on as he was, but for what a rest gives him.
void carry_health_over() {
    // Does nothing while both places are 0, since no bout of this match has been lost yet. The
    // kept phase can hold other bits, hence the mask, and after a draw both winner bits are set,
    // which equals neither player's bit. A winner left with 50 starts with 80, one left with 85
    // with 100. His shown life starts from the old health, 500 for 50.
    constexpr s32 full = 100, rest = 30;
    if (match_settings->roster_places[0] == 0 && match_settings->roster_places[1] == 0) return;
    for (const u32 player : {0u, 1u}) {
        if ((kept_match->phase & (first_has_won | second_has_won)) != 1 << player) continue;
        const s32 health = kept_match->health[s32(player)];
        shown_life[player] = s16(health * 10);
        player_records[player]->health = s8(std::min(full, health + rest));
    }
}

// phase_frames has already been counted up when this runs, so 1 is the first frame. The bout waits
// for a fade that is still active, then starts its own. players_in must be set here, because
// take_out_fallen counts down from it.
void begin() {
    if (phase_frames == 1) carry_health_over();
    if (screen_fade_active()) return;
    screen_fade_start(fade_to_picture);
    match_phase = bout_runs;
    players_in = player_count;
}

// --- the end ---------------------------------------------------------------------------------------------------------

void leave(MatchOutcome outcome) {
    match_outcome = outcome;
    match_phase = 0;
    menu_result = -1;
    stage_run_flags = u16(stage_is_left);
    wait_for_graphics_tasks();
}

/// What the line that was chosen leads to, if it ends the stage.
std::optional<MatchOutcome> chosen_outcome() {
    switch (MenuLabel(menu_result.value())) {
    case MenuLabel::again: return MatchOutcome::next_round;
    case MenuLabel::settings: return MatchOutcome::to_settings;
    case MenuLabel::to_title: return MatchOutcome::over;
    default: return std::nullopt;
    }
}
void leave_as_chosen(MatchOutcome outcome) {
    // change_characters calls leave directly, so going on to the next character does not pass
    // through this reset.
    if (outcome == MatchOutcome::next_round && match_flags.has(rosters)) flow_reset_counters();
    leave(outcome);
}

/// Who has lost goes on with his next character; after a draw both do.
void change_characters() {
    const MatchSettings& settings = *match_settings;
    // The phase is kept before it is overwritten below, as carry_health_over needs to know who won
    // this bout, not the whole match.
    kept_match->phase = match_phase;
    std::array<bool, 2> has_nobody{};
    for (const s32 player : {0, 1}) {
        // Health can be below 0 and would wrap in a u8: -5 would be kept as 251.
        kept_match->health[player] = u8(std::max<s32>(player_records[u32(player)]->health, 0));
        // A place goes up when the other player's bit is set. A draw sets both bits, so both
        // places go up. With a roster of 3, the places 0 to 2 are characters and the third loss
        // leaves nobody.
        if (match_phase.has(player == 0 ? second_has_won : first_has_won)) ++settings.roster_places[player];
        has_nobody[size_t(player)] = settings.roster_places[player] >= settings.roster_sizes[player];
    }
    flow_settings_save();
    if (!has_nobody[0] && !has_nobody[1]) return leave(MatchOutcome::next_round);

    // From here the phase tells the result of the whole match. If both have run out, both bits are
    // set and it is a draw, with place 0 for each. The winner bits also keep match_flow_update
    // coming back to show_results.
    match_phase = result_is_shown | (has_nobody[1] ? first_has_won : 0) | (has_nobody[0] ? second_has_won : 0);
    match_result_nibbles();
    for (const u32 player : {0u, 1u}) player_places[player] = has_nobody[player] && !has_nobody[player ^ 1];
}

// A timeline in phase_frames, which starts again at 0 on the first call. Time_is_up goes after
// frame 89, characters change at 150, Start or A can skip ahead from 151, and the results open at
// 240. The steps at 150 and 240 compare for equality, so the count must not jump over them.
void show_results() {
    constexpr u32 time_is_up_for = 89, next_character = 150, results_open = 240, results_failed = 300;
    if (!match_phase.has(result_is_shown)) {
        match_phase |= result_is_shown;
        phase_frames = 0;
    }
    if (phase_frames > time_is_up_for) match_phase.clear(time_is_up);
    if (phase_frames == next_character && match_flags.has(rosters)) return change_characters();
    if (phase_frames > next_character && phase_frames < results_open) {
        const u16 pressed = menu_pads_input(pad_up | pad_down);
        // The check for results_open below sees this value in the same frame, so the screen opens
        // at once.
        if (pressed == pad_start || pressed == pad_a) phase_frames = results_open;
    }
    if (phase_frames == results_open) {
        // Cleared first, so that a choice from an earlier menu is not taken for an answer to this
        // screen.
        menu_result = -1;
        wait_for_graphics_tasks();
        open_menu_screen(MenuScreen::match_results);
    } else if (phase_frames > results_open && !game_mode_bits.has(screen_is_updated | dialog_is_updated)) {
        if (const auto outcome = chosen_outcome()) leave_as_chosen(*outcome);
        else if (menu_result == nothing_was_chosen || phase_frames > results_failed) leave(MatchOutcome::over);
    }
}

// --- pauses ----------------------------------------------------------------------------------------------------------

void toggle_play() { game_mode_bits ^= play_is_updated | dialog_is_updated; }

void open_pause_menu(Ptr<ObjectSlot> referee) {
    rumble_switch(false); // until the menu closes
    menu_open(MenuId::match_pause, referee, pause_menu, -1, -1, s32(pausing_pad));
}

/// Anybody with a controller may, also somebody who only watches.
bool pause_if_wanted(Ptr<ObjectSlot> referee) {
    // If several press Start in one frame, the lowest pad gets the menu. Its number is kept so
    // that close_help can open the menu again for the same pad.
    for (u32 pad = 0; pad < pad_input.count; ++pad) {
        if (!pad_input[pad].pressed.has(pad_start)) continue;
        wait_for_graphics_tasks();
        toggle_play();
        match_phase = match_is_paused;
        pausing_pad = pad;
        open_pause_menu(referee);
        return true;
    }
    return false;
}

void show_help() {
    constexpr u8 help_texts = 39, of_rosters = 4, of_many_players = 5;
    // Rosters are played as last_one_standing, which alone would give page 0, so the flag is asked
    // before the type. The four types give pages 0 to 3.
    const u8 page = match_has_many_players()   ? of_many_players
                    : match_flags.has(rosters) ? of_rosters
                                               : u8(match_settings->type - 1);
    spawn_dialog(0, 36, help_texts, page, 0, 0);
    match_help_is_open = true;
}
void close_help(Ptr<ObjectSlot> referee) {
    match_help_is_open = false;
    dialog_close();
    play_back_sound();
    load_match_art(); // the text lay over it
    open_pause_menu(referee);
}

/// While the menu is open, it has the referee's routines. So here it has closed.
void deal_with_pause(Ptr<ObjectSlot> referee) {
    if (match_help_is_open) {
        const u16 pressed = menu_pads_input(0);
        if (pressed == pad_a || pressed == pad_b || pressed == pad_start) close_help(referee);
        return;
    }
    // Help keeps the match paused, so this returns before toggle_play. Any other result ends the
    // pause: play is switched back once, then the stage is left or the bout runs on.
    if (menu_result == s32(MenuLabel::help)) return show_help();
    toggle_play();
    if (const auto outcome = chosen_outcome()) return leave_as_chosen(*outcome);
    wait_for_graphics_tasks();
    menu_result = -1;
    match_phase = bout_runs;
}

// --- the fight -------------------------------------------------------------------------------------------------------

void notice_falls() {
    constexpr s16 falls[]{PlayerState::is_shot, PlayerState::lies, PlayerState::turns_about, PlayerState::is_struck};
    for (const s32 player : {0, 1}) {
        const auto& down = match_counts->downs[player];
        // downs goes from 0 to 1 only, so one fall is noticed once, however long the state lasts.
        // The rules for tokens take it from 1 to 2 and count it back to 0.
        if (down == 0 && std::ranges::find(falls, player_records[u32(player)]->state.value()) != std::end(falls))
            down = 1;
    }
}

/// Shown scores follow the true ones.
void count_scores_up() {
    constexpr s32 step = 100, highest = 9'999'999;
    for (s32 player = 0; player < player_count; ++player) {
        const auto& shown = match_counts->shown_scores[player];
        const s32 score = std::min(score_of(player), highest);
        // A shown 250 with a true 420 becomes 350, then 420. A score that drops below the shown
        // one does not pull it down.
        if (shown < score) shown = std::min(shown + step, score);
    }
}

} // namespace

void spawn_flow_object() {
    if (player_mode_bits.has(one_player)) return;
    const Ptr<ObjectSlot> slot = object_alloc(3, 4, 256);
    if (!slot) return;
    slot->role = keeper_role;
    slot->record.as<ScreenRecord>()->in_use = 16;
    // Pausing turns play_is_updated off and dialog_is_updated on, so the referee needs this bit to
    // be updated during a pause.
    slot->enable_bits |= dialog_is_updated;
    slot->update = callback<match_flow_update>;
    slot->draw = callback<match_flow_draw>;
    slot->drawable = 1;
    match_help_is_open = false;
    if (player_count == 3) write_empty_view_text();
}

void match_flow_update(Ptr<ObjectSlot> referee) {
    if (match_phase == 0) return;
    constexpr u32 not_counted = ~0u;
    // Both frame counters stop at the highest value, not wrapping to 0, which would start the
    // timeline or the time limit again.
    if (phase_frames != not_counted) ++phase_frames;
    match_blink_frame = (match_blink_frame + 1) % 30;
    if (match_is_by_score()) count_scores_up();
    if (match_phase == bout_begins) return begin();
    notice_falls();
    if (match_phase.has(bout_is_decided)) return show_results();
    if (match_phase == match_is_paused) return deal_with_pause(referee);
    // Asked before played_frames is counted, so the frame of the pause does not count towards the
    // time limit, nor is it judged.
    if (pause_if_wanted(referee)) return;
    if (played_frames != not_counted) ++played_frames;
    judge_bout();
}

extern const std::span<const RoutineEntry> referee_routines{routines<spawn_flow_object, match_flow_update>};

} // namespace game
