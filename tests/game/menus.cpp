/// A walk through the menus and screens of one player, by presses alone.
#include "game/menus/menus.hpp"
#include "game/events/game_flags.hpp"
#include "game/front_end/front_end.hpp"
#include "game/menus/countdown.hpp"
#include "game/menus/dialog.hpp"
#include "game/menus/figures_on_screens.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/menus/pause_pages.hpp"
#include "game/menus/pause_screen.hpp"
#include "game/menus/results.hpp"
#include "game/saves/game_records.hpp"
#include "game/saves/pak_dialogs.hpp"
#include "game/sound/driver/driver.hpp"
#include "game/two_d/fade.hpp"
#include "game/upward_calls.hpp"
#include "tests/support/menu_walk.hpp"

using namespace game;

TEST_F(MenuWalk, PauseScreen) {
    play.start(0);
    play.step(60);
    // The pages for weapons and things show what the player owns, so some items are handed out
    // first.
    for (const u8 item : {0, 1, 3, 4, 5, 6, 7, 8, 11}) stage_progress->items[item] = 4;
    stage_progress->items[13] = 8;

    // The pictures taken by look() are gathered on one sheet, which is compared as a whole at the
    // end. Adding, dropping or moving a call changes what the reference has to show.
    look();
    press({pad_start});
    ASSERT_EQ(page_with_input, PausePage::top);
    look();
    for (const PausePage page : {PausePage::places, PausePage::weapons, PausePage::things, PausePage::figures}) {
        press({pad_a});
        EXPECT_EQ(page_with_input, page);
        look();
        wait(120); // the gauge of the player's life fills first
        // B returns to the top page with the cursor where it was, and the step down selects the
        // next entry. After four rounds it therefore stands on the fifth, which opens the system
        // screen.
        press({pad_b, pad_down});
        EXPECT_EQ(page_with_input, PausePage::top);
    }
    press({pad_a});
    EXPECT_EQ(current_screen, MenuScreen::system);
    look();
    press({pad_a});
    EXPECT_EQ(current_screen, MenuScreen::controls);
    look();
    press({pad_down, pad_down, pad_down, pad_down, pad_a, pad_down, pad_a}); // the second set of buttons
    // The set of buttons is kept in the upper two bits of the byte, and the second set has the
    // number 1.
    EXPECT_EQ(options->control_options[0] >> 6, 1);
    press({pad_b, pad_down, pad_a});
    EXPECT_EQ(current_screen, MenuScreen::sound);
    look();
    press({pad_a});
    // The level moves for as long as the stick is held, so the stick is set directly and kept for
    // several frames instead of being pressed once.
    StagePlay::pads[0] = {.stick_x = 80};
    wait(4);
    press({pad_a});
    EXPECT_GT(options->music_level, 96);
    // One B leaves the sound screen and the other the system screen. Only the next one closes the
    // pause screen.
    press({pad_b, pad_b});
    EXPECT_EQ(page_with_input, PausePage::top);
    press({pad_b});
    EXPECT_EQ(game_mode_bits, mode_play | play_is_updated) << "play goes on";
    look();
    expect_reference_picture(sheet.sheet(), "pause_screen.png");

    press({pad_start, pad_down, pad_down, pad_down, pad_a});
    ASSERT_EQ(page_with_input, PausePage::figures);
    // This is a reference, so the frame read after the wait is the current one. The figure must be
    // past frame 20 first, or a value below 10 wouldn't prove that the movement began again.
    const Character& shown = *cast_characters[0];
    ASSERT_GT(shown.upper_frame, 20);
    StagePlay::pads[0] = {.held = pad_a};
    wait(3);
    EXPECT_LT(shown.upper_frame, 10) << "he shows himself once more";
}

/// A level is heard while it is chosen. START leaves the pause screen without a choice.
TEST_F(MenuWalk, LevelsThatWereOnlyTried) {
    play.start(0);
    play.step(60);
    // The level is a reference to the driver's own value, while chosen is a copy from before the
    // pause. The test compares the two.
    const auto& level = sound_driver->effect_master_volume;
    const u16 chosen = level;
    // This leads through the system and sound screens to the second level there, the one for
    // effects.
    press({pad_start, pad_down, pad_down, pad_down, pad_down, pad_a, pad_down, pad_a, pad_down, pad_a});
    StagePlay::pads[0] = {.stick_x = -80};
    wait(8);
    // The stick is let go before START, so the level can't be lowered any further while the screen
    // closes.
    StagePlay::pads[0] = {};
    EXPECT_LT(level, chosen);
    press({pad_start});
    ASSERT_EQ(game_mode_bits, mode_play | play_is_updated);
    EXPECT_EQ(level, chosen) << "as the options have it";
}

/// Each has a portrait before the page's ground, and below it what is told about him.
TEST_F(MenuWalk, People) {
    play.start(0);
    play.step(60);
    constexpr u32 captain = 3;
    // The field is set before the page is opened, so the page is built with the captain already
    // beaten.
    game_field_set(captain, 2); // beaten
    press({pad_start, pad_down, pad_down, pad_down, pad_a});
    for (s32 row = 0; row < listed_figures; ++row) {
        // The cursor is checked before each picture. A press that got lost would otherwise show
        // the same person twice and shift the rest of the sheet.
        EXPECT_EQ(page_cursor, row);
        look();
        press({pad_down});
    }
    expect_reference_picture(sheet.sheet(), "people.png");
}

/// Whoever forces a way out comes to a page that isn't there.
TEST_F(MenuWalk, MissingPagesCanBeLeft) {
    play.start(0);
    play.step(60);
    // Each button gets its own visit. The second round also needs play to have resumed after the
    // first.
    for (const u16 button : {pad_start, pad_b}) {
        start_screen_transition(PausePage::of_way_out, 0);
        wait(80);
        // The transition must have arrived at the screen mode, or the button would be pressed
        // during play and prove nothing.
        ASSERT_EQ(game_mode_bits, mode_screen | screen_is_updated);
        press({button});
        wait(80);
        EXPECT_EQ(game_mode_bits, mode_play | play_is_updated) << "play goes on";
    }
}

/// What a stage's script opens in the end, and the way back to the saved game.
TEST_F(MenuWalk, ResultsAndSavedGames) {
    play.start(0);
    play.step(30);
    // The paks are probed before the file is made, so the game knows that there is one in the
    // first port.
    pak_probe_all();
    ASSERT_EQ(ensure_save_file(0), SaveFile::was_made);
    stage_progress->stage = 1;
    stage_progress->kills = stage_progress->clean_hits = 3; // worth a star
    open_menu_screen(MenuScreen::stage_results);
    wait(80);
    look();
    press({pad_a}); // it waits until somebody has read it
    press({pad_a}); // yes
    EXPECT_EQ(current_screen, MenuScreen::save);
    const Picture slots = look();
    // Four bytes make a pixel, so this is the first byte of the pixel in row 2, column 9.
    EXPECT_LT(slots.pixels[4 * (2 * screen_width + 9)], 100) << "the star stays in the corner";
    press({pad_down, pad_a}); // the second slot
    wait(120);
    EXPECT_EQ(game_mode_bits, mode_play | play_is_updated);
    // Slots count from zero, so the second one is game 1.
    EXPECT_FALSE(FakePaks::paks[0].game(1).empty());

    open_menu_screen(MenuScreen::load);
    // The slots are read while the screen is still opening, and the wait that follows covers both.
    pak_read_slots(0);
    wait(80);
    look();
    press({pad_b});
    wait(80);
    open_menu_screen(MenuScreen::options);
    wait(80);
    look();
    press({pad_a});
    look();
    press({pad_a});
    look();
    // Two B presses undo the two A presses before them. The three steps down then lead from the
    // first entry of the options to the records.
    press({pad_b, pad_b, pad_down, pad_down, pad_down, pad_a});
    EXPECT_EQ(current_screen, MenuScreen::records);
    look();
    press({pad_a});
    EXPECT_EQ(current_screen, MenuScreen::game_summary);
    look();
    expect_reference_picture(sheet.sheet(), "menu_screens.png");
}

TEST_F(MenuWalk, StagesAreWorthTheirPoints) {
    // Losing a single point of life costs 101 points, one for itself and 100 for the flawless
    // stage: 1000 becomes 899. At 300 nothing is left of that share, and larger losses don't go
    // below zero. Doing without weapons is worth 100 alone, as the row with 900 shows. Two rows
    // have enemies_met at 0, which must not upset the shares of enemies.
    const struct {
        u16 life_lost, enemies_met, enemies_down, clean_hits, remedies;
        bool weapons;
        s32 points;
    } cases[]{
        {0, 10, 10, 10, 0, false, 1000}, {1, 10, 10, 10, 0, false, 899}, {299, 0, 0, 0, 1, true, 1},
        {300, 0, 0, 0, 1, true, 0},      {900, 0, 0, 0, 1, false, 100},  {0, 10, 6, 3, 1, true, 742},
        {0, 10, 5, 1, 1, true, 613},
    };
    play.start(0);
    const StageProgress& stage = *stage_progress;
    // best_of counts stages from zero, so 3 belongs to stage 4 below. The difficulty is 1 in both
    // places.
    const s32 best = best_of(1, 3);
    text_template->green = 77; // plain texts are as the cartridge has them
    for (const auto& c : cases) {
        SCOPED_TRACE(c.points);
        stage.difficulty = 1;
        stage.stage = 4;
        stage.life_restored = c.life_lost;
        stage.kills = c.enemies_down;
        stage.clean_hits = c.clean_hits;
        stage.remedies_used = c.remedies;
        stage.weapons_used = u8(c.weapons);
        stage.character_shares[0].count = s16(c.enemies_met);
        // Score and best are set anew for each row, so the points of one row can't hide in the
        // next.
        game_record->score = 5000;
        best_scores[best] = 0;

        const Ptr<u8> room = menu_screen_items_alloc(Ptr<u8>(0x802788E8), 20);
        // The second setup runs on the state that the first one left. The score must still be 5000
        // plus the points, not plus twice the points.
        for (const bool is_new : {true, false}) { // who comes back to the screen gets nothing more
            stage_results_setup(room, is_new);
            EXPECT_EQ(game_record->score, 5000 + c.points);
            EXPECT_EQ(best_scores[best], c.points);
            // A star needs 1000 points, which only the first row reaches.
            EXPECT_EQ(starred_items[0] >= 0, c.points >= 1000);
            EXPECT_EQ(screen_items->sprite->green, 77);
        }
    }
}

/// The game's summary follows the last stage's results, whether or not it was saved in between.
TEST_F(MenuWalk, OnlyQuickGamesOpenOneHit) {
    // At 30 frames a second an hour has 108000 frames, so five hours are 540000.
    constexpr u32 hour = 30 * 60 * 60;
    // The slow game comes first. If the quick one did, a flag left over from it could spoil the
    // check that slow games don't unlock one hit.
    for (const bool quick : {false, true}) {
        play.start(0);
        play.step(30);
        stage_progress->stage = u8(stage_count);
        stage_progress->difficulty = 2;
        // The quick game starts 300 frames under the limit, which leaves room for the 80 frames of
        // waiting before its time is compared.
        frame_counter = quick ? 5 * hour - 300 : 5 * hour;
        open_menu_screen(MenuScreen::stage_results);
        wait(80);
        const u32 frames = frame_counter;
        // The record stands under difficulty 2. It equals the counter read after the wait, so play
        // time doesn't run on while the results are shown.
        EXPECT_EQ(best_games[2].frames, frames);
        press({pad_a, pad_b}); // read, and not saved
        wait(80);
        ASSERT_EQ(game_mode_bits, mode_play | play_is_updated);
        open_menu_screen(MenuScreen::game_summary);
        wait(80);
        ASSERT_EQ(current_screen, MenuScreen::game_summary);
        // The gauntlet opens for either game, and only one hit depends on the time.
        EXPECT_TRUE(game_flag_test(gauntlet_unlocked));
        EXPECT_EQ(game_flag_test(one_hit_unlocked), quick);
        press({pad_a});
    }
}

/// Who looks at a game that he has won, and then begins anew after all, has what such a game begins with.
TEST_F(MenuWalk, WonGamesLeaveTheNextOneWhole) {
    play.start(63);
    pak_probe_all();
    ASSERT_EQ(ensure_save_file(0), SaveFile::was_made);
    // A stage number equal to stage_count marks the saved game as won. That is why loading it
    // leads to the summary and not into play.
    stage_progress->stage = u8(stage_count);
    frame_counter = 100'000;
    player_mode_bits = u8(one_player | arsenal_mode);
    ASSERT_TRUE(pak_write_slot(0, 0));

    game_mode_request = enter_title;
    title_setup();
    front_end_enter_state(FrontEndState::arsenal_game);
    wait(60);
    ASSERT_EQ(front_end->state, FrontEndState::continue_menu);
    press({pad_a});
    wait(100);
    ASSERT_EQ(current_screen, MenuScreen::load);
    press({pad_a});
    wait(60);
    ASSERT_EQ(current_screen, MenuScreen::game_summary);
    // A closes the summary and returns to the list of saved games. B then leaves the list for the
    // front end.
    press({pad_a});
    wait(60);
    ASSERT_EQ(current_screen, MenuScreen::load);
    press({pad_b});
    wait(100);
    ASSERT_EQ(screen_depth, 0);
    ASSERT_EQ(front_end->state, FrontEndState::continue_menu);
    press({pad_down, pad_a});
    // The won game was loaded just for its summary, so its values were in memory. The new game
    // must still be in arsenal mode, with 20 shots and none of the 100000 frames.
    EXPECT_TRUE(player_mode_bits.has(arsenal_mode));
    EXPECT_EQ(stage_progress->items[StageProgress::shots_of_weapon_1], 20);
    EXPECT_EQ(frames_before_stage, 0u);
}

/// What only shows when something is wrong, or rarely: dialogs about paks, the list of their files, the countdown.
TEST_F(MenuWalk, ScreensThatAreSeldomSeen) {
    constexpr PakPage pages[]{pak_failed,          pak_is_damaged,     no_pak_there,       no_room_on_pak,
                              choose_pak_for_file, file_was_made,      choose_pak_to_load, file_was_not_made,
                              data_is_damaged,     other_device_there, game_was_saved,     pak_was_repaired,
                              save_options_again};
    game_mode_request = enter_title;
    front_end->state = FrontEndState::main_menu;
    wait(60);
    shown_pak = 2;
    shown_paks = 5;
    for (const PakPage page : pages) {
        const bool asks =
            page == pak_is_damaged || page == no_pak_there || page == no_room_on_pak || page == save_options_again;
        // The two pages that choose a pak have menus of their own, and the four that ask a
        // question share asks_menu_2. The remaining seven use asks_menu_1.
        const u16 menu = page == choose_pak_for_file  ? u16(asks_menu_31)
                         : page == choose_pak_to_load ? u16(asks_menu_30)
                         : asks                       ? u16(asks_menu_2)
                                                      : u16(asks_menu_1);
        open_pak_dialog(72, page, menu | holds_world, 156);
        wait(60);
        look();
        press({pad_a});
        wait(60);
        // A depth of zero shows that the answer closed the dialog. Otherwise the next one would
        // open on top of it.
        EXPECT_EQ(menu_depth, 0) << int(page);
        // An answer may send the front end elsewhere, so each dialog starts again from the main
        // menu.
        front_end->state = FrontEndState::main_menu;
    }
    // The front end moves on from notes_begin to notes by itself, without a press.
    front_end->state = FrontEndState::notes_begin;
    wait(60);
    EXPECT_EQ(front_end->state, FrontEndState::notes);
    look();
    press({pad_start});
    play.start(0);
    play.step(30);
    // The countdown belongs to play, so a stage is started before its host is spawned.
    EXPECT_TRUE(spawn_menu_host(0));
    play.step(45);
    look();
    expect_reference_picture(sheet.sheet(), "rare_screens.png");
}

/// Found things turn behind their page.
TEST_F(MenuWalk, FoundThings) {
    play.start(0);
    play.step(60);
    for (const u8 only : {8, 9, 10}) {
        for (const u8 item : {3, 5}) stage_progress->items[item] = 2;
        // Exactly one of the three items is owned in each round, since the comparison gives 1 for
        // it and 0 for the others.
        for (const u8 item : {8, 9, 10}) stage_progress->items[item] = item == only;
        press({pad_start, pad_down, pad_down, pad_a});
        wait(120);
        EXPECT_EQ(page_with_input, PausePage::things);
        // The first round takes all three rows and the others only the last, where the found thing
        // is. The sheet therefore holds 3 + 1 + 1 = 5 pictures.
        if (only == 8) {
            look();
            press({pad_down});
            look();
            press({pad_down});
        } else {
            press({pad_down, pad_down});
        }
        look();
        // The first B returns to the top page and the second to play, so the next round can begin
        // with START again.
        press({pad_b, pad_b});
        wait(60);
    }
    expect_reference_picture(sheet.sheet(), "found_things.png");
}
