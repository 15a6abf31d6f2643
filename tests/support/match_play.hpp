/// Plays matches, from the front end and back:
///
///     MatchPlay play;
///     play.begin(2, carry_the_token);
///     play.player(1).health = 0;
///     play.until_decided();
///     EXPECT_EQ(result_of(0), won);
#pragma once

#include "game/game_state.hpp"
#include "game/versus/match.hpp"
#include "tests/support/stage_play.hpp"

class MatchPlay : public StagePlay {
public:
    u8 place = 1; // the menus' line

    /// Minutes and thousands of points are the limits.
    void begin(u32 players, s32 rules, u8 minutes = game::MatchSettings::no_limit, u8 thousands = 10) {
        using namespace game;
        const MatchSettings& settings = *match_settings;
        match_phase = 0;
        match_outcome = MatchOutcome::over; // or the front end opens the settings of the match before
        game_mode_request = enter_title;
        retrace();
        set_play_mode(players);
        settings.rules_for_two = settings.rules_for_more = u8(rules);
        settings.map_for_two = settings.map_for_more = place;
        match_rules_apply(rules, s32(players));
        settings.minutes = minutes;
        settings.thousands = thousands;
        flow_reset_counters();
        front_end->state = FrontEndState::match_begins;
        ASSERT_TRUE(within(600, [] { return match_phase == bout_runs; })) << "the bout begins";
    }

    /// Frames until this holds; false when it doesn't come to it.
    bool within(u32 frames, const std::function<bool()>& holds) {
        for (; frames > 0; --frames) {
            if (holds()) return true;
            step(1, pads[0]);
        }
        return holds();
    }
    bool until_decided(u32 frames = 30) {
        return within(frames, [] { return game::match_phase.has(game::bout_is_decided); });
    }

    /// Somebody presses his way through the results, if there are any, and back to the title.
    bool until_left(u32 frames = 900) {
        for (; frames > 0 && game::match_phase != 0; --frames) {
            const u16 button = frames % 20 == 0 ? game::pad_a : game::pad_up; // title is the last line
            pads[0].held = frames % 10 == 0 ? button : u16(0);
            step(1, pads[0]);
        }
        pads[0].held = 0;
        return game::match_phase == 0;
    }

    /// One button, pressed for a moment.
    void press(u32 pad, u16 button) {
        pads[pad].held = button;
        step(1, pads[0]);
        pads[pad].held = 0;
        step(1, pads[0]);
    }
};
