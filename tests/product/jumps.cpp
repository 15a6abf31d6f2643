/// Somebody chooses stages wherever the game lets him: over menus and the pause screen, in scenes, demonstrations and
/// matches, or while he falls. Whatever was there before must leave nothing behind.
#include "game/hooks.hpp"
#include "game/math/random.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/menus/menus.hpp"
#include "game/objects/object_pool.hpp"
#include "game/sound/driver/driver.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/options.hpp"
#include "game/two_d/fade.hpp"
#include "game/upward_calls.hpp"
#include "game/world/character_states.hpp"
#include "libtrelix/disk.hpp"
#include "libtrelix/runtime.hpp"
#include "product/levels.hpp"
#include "tests/support/fake_paks.hpp"
#include "tests/support/match_play.hpp"
#include "tests/support/sanitizers.hpp"

#include <random>
#include <sstream>

using namespace game;

namespace {

// Runs the game with the product's level hooks in place, jumps from wherever it happens to be and
// compares the state after the jump with a reference. beginning_of() makes that state into text,
// so that a difference can be read in the failure.
class Jumps : public testing::Test {
protected:
    static constexpr s32 stages = 4; // of the sample cartridge
    // Compared with the whole mode word, so a mode with one more bit set counts as neither of
    // them.
    static constexpr u16 in_play = mode_play | play_is_updated, paused = mode_screen | screen_is_updated;

    MatchPlay play;
    FakePaks paks;
    // A fixed seed, so the same sequence of places and buttons is drawn in each run and a failing
    // jump can be repeated.
    std::mt19937 dice{1};
    // Static because the spawn hook is a lambda without a capture and can't reach the fixture's
    // members.
    static inline bool stage_has_begun;

    Jumps() {
        trelix::set_app_folder(std::filesystem::current_path());
        hooks.levels_on_mode_update = kestrun::levels_on_mode_update;
        hooks.levels_apply_pending_checkpoint = kestrun::levels_apply_pending_checkpoint;
        hooks.levels_on_spawn = [] {
            kestrun::levels_on_spawn();
            stage_has_begun = true;
        };
        hooks.levels_mark_checkpoint_reached = kestrun::levels_mark_checkpoint_reached;
        // What the product prints is kept back and shown by the destructor if the test has failed.
        testing::internal::CaptureStdout();
        go_to_title();
    }
    ~Jumps() override {
        trelix::finish_writing();
        const std::string output = testing::internal::GetCapturedStdout();
        if (HasFailure()) std::cout << output;
        // The hooks are global and outlive the fixture, so they are cleared for whatever runs
        // next.
        hooks = {};
    }

    // True once in n draws on average. n must not be 0, as it is the divisor.
    bool one_in(u32 n) { return dice() % n == 0; }

    void go_to_title() {
        // The request and the front end's state go together, and the retrace lets the game act on
        // them before the caller goes on.
        game_mode_request = enter_title;
        front_end->state = FrontEndState::title_begins;
        play.retrace();
    }

    /// Everything that a stage consists of, once it has run for a moment.
    std::string beginning_of(s32 stage) {
        trelix::finish_writing();
        // A jump out of a running game keeps that game's difficulty, while one from the title
        // takes the option. Both are set, so that the way here makes no difference.
        stage_progress->difficulty = options->difficulty = 1;
        kestrun::request_stage_select(stage, -1);
        stage_has_begun = false;
        const bool begins = play.within(60, [] {
            // The seed is set again whenever the condition is asked, until the stage has begun.
            // What is random from then on starts from the same number, however long the way was.
            random_seed = 1;
            return stage_has_begun;
        });
        EXPECT_TRUE(begins) << "stage " << stage;
        play.step(10);
        std::ostringstream text;
        text << "map " << current_map << " mode " << game_mode_bits << " players " << int(player_count) << " of mode "
             << int(player_mode_bits) << " match " << int(match_phase) << " front end " << int(front_end->state.value())
             << " menus " << menu_depth << ' ' << screen_depth << " drawing " << int(drawing_enabled.value())
             << " track " << int(pending_track.value()) << '\n';
        // Goes along the game's own update list, so the text covers the number of objects and
        // their order, and one object left over from before shows up.
        for (Ptr<ObjectSlot> slot = update_head; slot; slot = slot->updates->next) {
            text << "object " << int(slot->kind) << " of role " << int(slot->role);
            if (slot->role & (player_role | enemy_role | target_role)) {
                const Vector& at = *slot->record.as<Body>()->position;
                // Rounded to tens: 123.4 becomes 10 * 12 = 120. Small movements mostly vanish,
                // while a wrong place stays visible.
                for (const float place : {at.x.value(), at.y.value(), at.z.value()}) // she breathes
                    text << ' ' << 10 * std::lround(place / 10);
            }
            text << '\n';
        }
        std::vector<u8> models(stage_common_data_size); // many screens have theirs in the same place
        read_bytes(models, segment_1);
        // The hash is compared with others from the same process, so it needn't be the same from
        // one run to the next.
        text << "models "
             << std::hash<std::string_view>()({reinterpret_cast<const char*>(models.data()), models.size()}) << '\n';
        // Comes last because trying it plays on, which would change everything described above.
        if (game_mode_bits == in_play) text << (can_pause() ? "can" : "can't") << " pause";
        return text.str();
    }

    // Start is pressed only after this, because the fade has to be over and the player has to
    // stand before the game is taken to be ready.
    bool plays_soon() {
        return play.within(100, [] {
            return game_mode_bits == in_play && screen_fade->level == 0 &&
                   StagePlay::player().state == PlayerState::stands;
        });
    }
    bool pause() {
        if (!plays_soon()) return false;
        play.press(0, pad_start);
        return play.within(100, [] { return game_mode_bits == paused && screen_fade->level == 0; });
    }
    // Leaves the game playing again: the pause screen is closed with B, and success means that
    // play has really come back.
    bool can_pause() {
        if (!pause()) return false;
        play.press(0, pad_b);
        return plays_soon();
    }

    /// Gets somewhere by the game's own ways.
    void go_anywhere() {
        // Six values for five cases: with 5 nothing is done, and the random play goes on where the
        // last jump ended.
        switch (dice() % 6) {
        case 0: return play.begin(2 + dice() % 3, s32(1 + dice() % 4));
        case 1: return go_to_title();
        case 2:
            go_to_title();
            start_demo_map(one_in(2) ? 16 : 52);
            return play.step(dice() % 60);
        case 3: kestrun::request_stage_select(s32(dice() % stages), s32(dice() % 3)); return play.step(dice() % 60);
        case 4: {
            constexpr MenuScreen screens[]{MenuScreen::options, MenuScreen::match, MenuScreen::match_maps};
            go_to_title();
            play.step(dice() % 60);
            open_menu_screen(screens[dice() % std::size(screens)]);
            return play.step(dice() % 60);
        }
        }
    }

    /// Presses buttons at random, and meets with accidents.
    void play_on() {
        // Repeated entries are more likely: A is drawn three times in ten and down twice, which
        // gets further through menus.
        constexpr u16 buttons[]{pad_a, pad_a, pad_a, pad_b, pad_up, pad_down, pad_down, pad_start, pad_r, pad_z};
        HeldPad pad;
        for (u32 steps = dice() % 300; steps > 0; --steps) {
            if (one_in(5)) pad = {};
            if (one_in(5)) pad.held = buttons[dice() % std::size(buttons)];
            // The subtraction wraps around in unsigned numbers, and the cast brings it back: 0 -
            // 80 becomes -80. The range is -80 to 79.
            if (one_in(20)) pad.stick_x = s8(dice() % 160 - 80), pad.stick_y = s8(dice() % 160 - 80);
            // There may be no player at the moment, as in menus, so the record is checked before
            // the health is taken away.
            if (one_in(1000) && player_records[0]) player_records[0]->health = 0;
            if (one_in(1000)) stage_run_flags = u16(stage_is_left);
            play.step(1, pad);
        }
    }
};

} // namespace

TEST_F(Jumps, DemonstrationsGiveTheControlsBack) {
    const u8 controls = options->control_options[0];
    for (const bool jumps : {false, true}) {
        go_to_title();
        start_demo_map(16);
        ASSERT_TRUE(play.within(60, [] { return game_mode_bits == in_play; }));
        // Makes sure that the demonstration has put its own controls in place; otherwise the last
        // check would prove nothing.
        EXPECT_NE(options->control_options[0], controls);
        if (jumps) kestrun::request_stage_select(0, -1);
        else stage_run_flags = u16(stage_is_left);
        play.step(2);
        EXPECT_EQ(options->control_options[0], controls) << jumps;
    }
}

/// Otherwise the pause screen does that when it closes.
TEST_F(Jumps, SaveWhatThePauseScreenHasChangedAndForgetWhatWasOnlyTried) {
    // The options are saved to this file, so without it there would be nothing to load at the end.
    ASSERT_EQ(ensure_save_file(0), SaveFile::was_made);
    beginning_of(1);
    ASSERT_TRUE(pause());
    options->music_level = 33;
    const u16 chosen = sound_driver->effect_master_volume;
    sound_set_effect_master_volume(0); // as the slider does
    kestrun::request_stage_select(2, -1);
    play.step(2);
    EXPECT_EQ(sound_driver->effect_master_volume, chosen);
    // Overwrites the value in memory, so that the 33 below can come from nowhere but the saved
    // file.
    options->music_level = 96;
    ASSERT_TRUE(pak_load_options_block(0));
    EXPECT_EQ(options->music_level, 33);
}

TEST_F(Jumps, LeaveEasyGamesTheirLargeMagazine) {
    // The second pass starts out of the stage that the first has begun. The loop's variable hides
    // the fixture's constant of the same name here, but not inside plays_soon().
    for (const bool in_play : {false, true}) { // from the title first
        options->difficulty = 0;
        kestrun::request_stage_select(1, -1);
        play.step(2);
        ASSERT_TRUE(plays_soon());
        EXPECT_EQ(play.player().hand_gun_rounds, 14) << in_play;
        EXPECT_EQ(stage_progress->items[StageProgress::large_magazine], 1) << in_play;
    }
}

TEST_F(Jumps, LeadToTheDifficultyThatWasSet) {
    options->difficulty = 2;
    for (const FrontEndState before : {FrontEndState::match_begins, FrontEndState::training,
                                       FrontEndState::first_title_scene, FrontEndState::second_title_scene}) {
        go_to_title();
        // Set after go_to_title(), which has already spent its retrace on the title. Each of these
        // states leads into something other than a normal game, and the difficulty used there must
        // not stick.
        front_end->state = before;
        ASSERT_TRUE(play.within(60, [] { return !game_mode_bits.has(mode_title); }));
        play.step(2);
        kestrun::request_stage_select(1, -1);
        play.step(2);
        EXPECT_EQ(stage_progress->difficulty, 2) << int(before);
    }
}

TEST_F(Jumps, StagesBeginAsFromTheTitle) {
    std::array<std::string, stages> beginnings;
    for (s32 stage = 0; stage < stages; ++stage) {
        beginnings[size_t(stage)] = beginning_of(stage);
        // Each reference is taken from the title, so no stage is described with another one before
        // it.
        go_to_title();
    }
    const u32 jumps = std::getenv("KESTRUN_LONG_TESTS") ? 3000 : has_sanitizer ? 25 : 100;
    for (u32 jump = 0; jump < jumps; ++jump) {
        go_anywhere();
        play_on();
        // Noted before the jump, since afterwards the state that led to a failure is gone.
        std::ostringstream place;
        place << "Jump " << jump << " from map " << current_map << " in mode " << game_mode_bits << ", front end "
              << int(front_end->state.value()) << ", match " << int(match_phase) << ", demo " << demo_counter
              << ", menus " << menu_depth << ' ' << screen_depth;
        SCOPED_TRACE(place.str());
        const s32 stage = s32(dice() % stages);
        // Ends the test at the first difference, because what is left over would also spoil the
        // jumps after it.
        ASSERT_EQ(beginning_of(stage), beginnings[size_t(stage)]);
    }
}
