/// The screens around matches, for two, three and four players, each with his own controller.
#include "game/events/game_flags.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/menus/versus_selection.hpp"
#include "game/menus/versus_settings.hpp"
#include "game/stage/stage_data.hpp"
#include "game/upward_calls.hpp"
#include "tests/support/display_list_check.hpp"
#include "tests/support/menu_walk.hpp"

using namespace game;

namespace {

// The helpers form a round trip: open_settings goes from the match menu to the settings,
// open_selection checks the fighters' screen, expect_settings_again waits for the way back, and
// leave_settings ends at the match menu. A test can therefore chain several rounds. An ASSERT in a
// helper leaves only that helper.
class VersusScreens : public MenuWalk {
protected:
    // Refers to the game's own settings, not to a copy, so it shows what the screens have stored,
    // and tests also set fields through it.
    const MatchSettings& settings = *match_settings;

    /// At the title, where a dialog has drawn its texts over what the last stage has left.
    void SetUp() override {
        MenuWalk::SetUp();
        play.start(63);
        game_mode_request = enter_title;
        front_end_enter_state(FrontEndState::main_menu);
        title_setup();
        wait(60);
        // Stands in for a stage's leftovers. It is written before the first button, so the menus
        // opened afterwards have to cope with it.
        write_bytes(effect_images_start, std::vector<u8>(0x4000, 0xFF));
        press({pad_down, pad_a});
        ASSERT_EQ(front_end->state, FrontEndState::match_menu);
    }
    void open_settings(u32 players) {
        front_end_menu->cursor = 0;
        for (; players > 2; --players) press({pad_down});
        press({pad_a});
        wait(100);
        ASSERT_EQ(current_screen, MenuScreen::match);
    }
    void leave_settings() {
        press({pad_b});
        wait(100);
        EXPECT_EQ(screen_depth, 0);
        EXPECT_EQ(front_end->state, FrontEndState::match_menu);
    }
    void open_selection() {
        wait(60);
        ASSERT_EQ(current_screen, MenuScreen::match_fighters);
        EXPECT_EQ(DisplayListCheck().check(StagePlay::frame), "");
    }
    // The pads press one after another, from 0 up, so an earlier player's choice already stands
    // when the next one presses.
    void all_press(u16 button) {
        for (u32 pad = 0; pad < player_count; ++pad) press({button}, pad);
    }
    // No button is pressed here: the selection has to close by itself once the last choice is
    // made.
    void expect_settings_again() {
        wait(200);
        EXPECT_EQ(current_screen, MenuScreen::match);
    }
};

} // namespace

TEST_F(VersusScreens, AreReachedAndLeft) {
    open_settings(2);
    look();
    press({pad_down, pad_a});
    EXPECT_EQ(current_screen, MenuScreen::match_rules);
    look();
    press({pad_up, pad_a}); // the last one: three figures each
    EXPECT_EQ(settings.rules_for_two, MatchSettings::teams_of_three);
    EXPECT_EQ(settings.roster_sizes[1], 3);
    press({pad_down, pad_a, pad_down});
    EXPECT_EQ(current_screen, MenuScreen::match_maps);
    look();
    press({pad_a, pad_down, pad_a, pad_down});
    look();
    press({pad_a});
    EXPECT_EQ(settings.map_for_two, 1);
    EXPECT_EQ(settings.minutes, 5);
    press({pad_down, pad_a});
    open_selection();
    press({pad_a, pad_right, pad_a, pad_right});
    press({pad_left}, 1);
    look();
    press({pad_b, pad_b});
    EXPECT_EQ(versus_chosen_counts[0], 0);
    press({pad_b}); // nothing is left to take back
    expect_settings_again();
    look();
    leave_settings();

    open_settings(4);
    press({pad_down, pad_a, pad_up, pad_a}); // two teams, by score
    EXPECT_EQ(match_flags, by_score | in_teams);
    press({pad_down, pad_down, pad_a, pad_down, pad_a});
    EXPECT_EQ(settings.thousands, 50);
    look();
    press({pad_down, pad_a});
    open_selection();
    // With teams each player chooses twice, first a figure and then a side. A count of 1 therefore
    // means that the side is still open, which is how the refusal of the second player shows
    // below.
    all_press(pad_a);
    press({pad_right}, 1); // to the others
    for (const u32 pad : {0, 2, 3}) press({pad_a}, pad);
    press({pad_a}, 1);
    EXPECT_EQ(versus_chosen_counts[1], 1) << "their team has its two";
    look();
    press({pad_left, pad_a}, 1);
    expect_settings_again();
    // One bit for each player: 0b1100 puts pads 2 and 3 on one side, and pads 0 and 1, with clear
    // bits, on the other.
    EXPECT_EQ(settings.teams, 0b1100);
    leave_settings();
    expect_reference_picture(sheet.sheet(), "versus_screens.png");
}

TEST_F(VersusScreens, NobodyTakesTheFigureOfAnother) {
    open_settings(2);
    press({pad_up, pad_up, pad_up, pad_a});
    open_selection();
    press({pad_right, pad_a}); // Odo
    // Ends on figure 1, which the first player has just taken, so the last button has no effect
    // and the count stays 0. One step left is figure 0, which is free.
    press({pad_right, pad_right, pad_a}, 1);
    EXPECT_EQ(versus_cursors[1], 1) << "round the end of the row";
    EXPECT_EQ(versus_chosen_counts[1], 0);
    press({pad_left, pad_a}, 1);
    expect_settings_again();
    EXPECT_EQ(settings.first_picks[0], 1);
    EXPECT_EQ(settings.second_picks[0], 0);
    EXPECT_EQ(settings.first_picks[1], 9) << "other lists stay without doubles";

    press({pad_a});
    open_selection();
    press({pad_left, pad_down, pad_a}); // by chance
    press({pad_up, pad_a}, 1);
    expect_settings_again();
    EXPECT_EQ(settings.first_picks[0], 20);
    // The figure 20 stands for chance and is the one choice here that two players hold at once.
    EXPECT_EQ(settings.second_picks[0], 20) << "chance has room for both";
    leave_settings();
}

TEST_F(VersusScreens, ThreePlayersAreTwoAgainstOne) {
    // Set before the settings open, as no button in this test chooses the rules.
    settings.rules_for_more = u8(MatchSettings::one_team_against_another);
    open_settings(3);
    press({pad_up, pad_up, pad_up, pad_a});
    open_selection();
    // Two rounds, for the figure and for the side.
    all_press(pad_a);
    all_press(pad_a);
    expect_settings_again();
    EXPECT_EQ(settings.teams, 0b1100) << "the third player's team has room for a fourth";
    leave_settings();
}

TEST_F(VersusScreens, AFourthPlayerBeginsWithAFigureOfHisOwn) {
    settings.characters[3] = 1; // which the first one has; 0 and 5 are locked
    // No button follows the opening before the check, so the way in itself must replace the
    // double.
    open_settings(4);
    EXPECT_EQ(settings.characters[3], 4);
    leave_settings();
}

/// Through all of it by buttons alone, but for the fight.
TEST_F(VersusScreens, LeadToAMatchAndBack) {
    // The first entry names std::pair in full so that the type of the list can be deduced; the
    // others follow it. The last one repeats two players as a draw.
    for (const auto& [players, is_drawn] : {std::pair(2u, false), {3u, false}, {4u, false}, {2u, true}}) {
        SCOPED_TRACE(players);
        open_settings(players);
        press({pad_start});
        // Looks once in 60 frames and gives up after 20 looks, so a match that never starts fails
        // at the check below instead of hanging.
        for (u32 i = 0; i < 20 && match_phase != bout_runs; ++i) wait(60);
        ASSERT_EQ(match_phase, bout_runs);
        ASSERT_EQ(player_count, players);
        // Ends the fight without fighting: everyone but the first player loses all health, or
        // everyone does for a draw.
        for (u32 player = is_drawn ? 0 : 1; player < players; ++player) player_records[player]->health = 0;
        for (u32 i = 0; i < 20 && current_screen != MenuScreen::match_results; ++i) wait(60);
        ASSERT_EQ(current_screen, MenuScreen::match_results);
        wait(60);
        look();
        if (!is_drawn) {
            EXPECT_EQ(match_results[0], 1) << "the first player has won";
            EXPECT_EQ(match_results[1], 0);
        }
        // Pressed on the second pad, so the menu must also obey a player other than the first.
        press({pad_a, pad_down, pad_a}, 1); // to the settings
        for (u32 i = 0; i < 20 && current_screen != MenuScreen::match; ++i) wait(60);
        ASSERT_EQ(current_screen, MenuScreen::match);
        wait(100);
        leave_settings();
    }
    expect_reference_picture(sheet.sheet(), "ends_of_matches.png");
}

/// A match ends on a stage; its places are what the match left.
TEST_F(VersusScreens, ResultsAreCounted) {
    constexpr std::array<u8, 4> kinds{34, 35, 28, 29};
    // Skips the fight: it writes the places that a match would leave and opens the results
    // directly. Place 0 is the best.
    const auto end_match = [&](u32 players, std::array<s32, 4> places) {
        play.start(64, players);
        wait(30);
        for (u32 player = 0; player < 4; ++player) {
            player_places[player] = places[player];
            // Each player has three roster entries, so the first ones lie at 0, 3, 6 and 9.
            settings.rosters_loaded[s32(3 * player)] = kinds[player];
        }
        open_menu_screen(MenuScreen::match_results);
        wait(100);
        ASSERT_EQ(current_screen, MenuScreen::match_results);
        EXPECT_EQ(DisplayListCheck().check(StagePlay::frame), "");
        look();
    };
    settings.rules_for_two = u8(seven_colours);
    end_match(2, {1, 0});
    // The counts lie in rows of four players, so index 9 is row 2, second player, who came first.
    EXPECT_EQ(match_results[4 * 2 + 1], 1);
    press({pad_b, pad_b}); // opens the menu and closes it
    EXPECT_EQ(current_screen, MenuScreen::match_results);
    press({pad_a, pad_down, pad_a}, 1);
    wait(200);
    EXPECT_EQ(screen_depth, 0);
    EXPECT_EQ(menu_result, s32(MenuLabel::settings));

    // Counts add up from match to match, so they are cleared before the next table is compared.
    for (u32 i = 0; i < match_results.count; ++i) match_results[i] = 0;
    end_match(4, {2, 0, 1, 0});
    // Here the index is 4 * place + player. Places {2, 0, 1, 0} give 8 for the first player, 1 for
    // the second, 6 for the third and 3 for the fourth; the rest stays 0.
    const std::array<u16, 12> expected{0, 1, 0, 1, 0, 0, 1, 0, 1, 0, 0, 0};
    for (u32 i = 0; i < expected.size(); ++i) EXPECT_EQ(match_results[i], expected[i]) << i;
    match_rules_apply(MatchSettings::one_team_against_another, 4); // teams tint the numbers of their players
    settings.teams = 0b1100;
    press({pad_start});
    look();
    expect_reference_picture(sheet.sheet(), "versus_results.png");
}
