/*
 * Steps the front end frame by frame through its states and checks where it goes, what it starts
 * and what it unlocks; game flags, file helpers and dialogs are tested beside it. FrontEndMachine
 * replaces routines for the cartridge, sound, paks and screen transitions with fakes. A typical
 * test builds a fresh machine, sets front_end and the state around it, calls step with the buttons
 * pressed and compares the state, the transition under way and its target. The fakes work with
 * static members, which the constructor resets.
 */
#include "game/front_end/front_end.hpp"

#include "game/boot/boot.hpp"
#include "game/events/game_flags.hpp"
#include "game/front_end/main_menu.hpp"
#include "game/front_end/title_codes.hpp"
#include "game/graphics/frame.hpp"
#include "game/menus/dialog.hpp"
#include "game/menus/menu_controls.hpp"
#include "game/menus/menus.hpp"
#include "game/saves/pak_dialogs.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/options.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/system/archives.hpp"
#include "game/system/cartridge_reads.hpp"
#include "game/system/pad_input.hpp"
#include "game/two_d/fade.hpp"
#include "game/upward_calls.hpp"
#include "game/versus/match.hpp"
#include "game/versus/match_settings.hpp"
#include "tests/support/fake_paks.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

using namespace game;
using State = FrontEndState;

/// The front end without the rest of the game. Controller paks are as each test wants them.
struct FrontEndMachine : GameMachine {
    // A fixed place in guest memory, so that the prepare functions of the tables can reach the
    // slots without having the machine.
    static constexpr Ptr<SaveSlot> slots{0x80710000};
    FakePaks paks; // all are missing
    // Static because the fakes are plain functions and have no machine to ask.
    static inline bool slots_are_readable, options_are_readable;
    static inline std::vector<u32> loaded_art, sounds;

    FrontEndMachine() {
        FakePaks::paks[0].status = trelix::pak_missing;
        slots_are_readable = options_are_readable = true;
        loaded_art.clear();
        sounds.clear();
        // r4 to r7 carry the first four arguments and r2 the result. This fake notes the third
        // argument, that of sound_play the second, and those for the paks answer through r2.
        fake<rom_archive_read_entry>([](u8*, trelix_context* c) { loaded_art.push_back(u32(c->r[6])); });
        fake<rom_read_chunked>([](u8*, trelix_context*) {});
        fake<sound_play>([](u8*, trelix_context* c) { sounds.push_back(u32(c->r[5])); });
        fake<pak_probe_channel>([](u8*, trelix_context* c) { c->r[2] = false; });
        fake<pak_repair_channel>([](u8*, trelix_context* c) { c->r[2] = false; });
        fake<pak_report_next_problem>([](u8*, trelix_context* c) { c->r[2] = false; });
        // The check finds nothing to ask and goes straight on, so State::pak_check leads to the
        // main menu within one step.
        fake<pak_startup_check>([](u8*, trelix_context*) { front_end_enter_state(State::main_menu); });
        fake<start_screen_transition>([](u8*, trelix_context*) {});
        fake<pak_read_slots>([](u8*, trelix_context* c) { c->r[2] = slots_are_readable; });
        fake<pak_verify_options_block>([](u8*, trelix_context* c) { c->r[2] = options_are_readable; });
        object_pool_init();
        game_state_init();
        save_slots = slots;
        // With nothing unlocked the menu ends at training, entry 3, which is where up from entry 0
        // leads.
        last_main_menu_entry = training_entry;
        kept_match->players = 2; // whose match may be over
    }

    // One frame with these buttons on the first pad. Held and pressed are written directly, so a
    // button given in two steps running counts as a new press both times; the test of the codes
    // works out its presses itself.
    static void step(u16 pressed = 0) {
        pad_input[0].held = pressed;
        input_pressed[0] = pressed;
        front_end_update(null);
    }

private:
    template <auto Routine> static void fake(TranslatedFunction* function) {
        replace_routine(routines<Routine>[0], function);
    }
};

static int number(State state) { return int(state); } // so that tests can print it

// What a step should leave behind. Without a transition the target has to be power_on still, so
// one that was set needlessly is noticed too.
struct Expected {
    State state;
    u8 transition = FrontEnd::none;
    State target = State::power_on;
    s32 cursor = 0;
};
static Expected at_once(State state, s32 cursor = 0) { return {state, FrontEnd::none, State::power_on, cursor}; }
// The state stays for now; the step has just begun the fade to target.
static Expected fading(State state, State target, s32 cursor = 0) { return {state, FrontEnd::plain, target, cursor}; }
// As fading, but with the transition that ends by entering a stage.
static Expected by_stage(State state, State target, s32 cursor = 0) {
    return {state, FrontEnd::reloading, target, cursor};
}

TEST(FrontEnd, APressWhileTheTitleGoesKeepsIt) {
    const FrontEndMachine machine;
    front_end_enter_state(State::title);
    // The title gives up by itself after a while and begins to fade. The limit ends the test if it
    // doesn't.
    for (u32 steps = 0; front_end->transition == FrontEnd::none; ++steps) {
        ASSERT_LT(steps, 1000u);
        machine.step();
    }
    machine.step();
    // The fade is already under way. START has to change the state and turn the screen's fade
    // round, or the picture would still go dark.
    machine.step(pad_start);
    EXPECT_EQ(number(front_end->state), number(State::pak_check));
    EXPECT_EQ(screen_fade->direction, fade_to_picture);
}

TEST(FrontEnd, TheTitleHasItsTune) {
    const FrontEndMachine machine;
    music_fade_out(); // as whoever leaves a stage does
    front_end->state = State::title_begins;
    machine.step();
    EXPECT_EQ(int(pending_track), title_track);
}

TEST(FrontEnd, GoesFromStateToState) {
    constexpr u32 minute = 3600;
    const auto nothing = [] {};
    const auto with_pak = [] { save_pak = 2; };
    // Frames other than 0 make a slot count as a saved game. One such slot, here the tenth, is
    // enough to bring up the continue menu.
    const auto with_saved_game = [] {
        save_pak = 2;
        FrontEndMachine::slots[9].frames = 5;
    };
    // Limits are tested from both sides: the first logo stays with a counter of 178 and goes with
    // 179, the title with 298 and 299, the main menu with 3599 and 3600. The cursor wraps from 3
    // to 0 and back, and an unlocked game adds entry 4. Numbers that are no state lead to the main
    // menu. Rows with fading or by_stage keep their state, as one step just begins the transition.
    const struct {
        const char* name;
        State state;
        u32 counter; // before the step
        s32 cursor;
        u16 pressed;
        Expected expected;
        // Runs after the fields above are set, so it can change them. It is a plain function
        // pointer, so it works on globals and statics.
        void (*prepare)();
    } cases[]{
        {"power-on", State::power_on, 0, 3, 0, at_once(State::attract), nothing},
        {"power-on with START", State::power_on, 0, 3, pad_start, at_once(State::notes_begin), nothing},
        {"no files to list", State::notes_begin, 0, 0, 0, at_once(State::attract), nothing},

        {"first logo", State::first_logo, 178, 0, 0, at_once(State::first_logo), nothing},
        {"first logo over", State::first_logo, 179, 0, 0, at_once(State::second_logo), nothing},
        {"logos skipped", State::first_logo, 5, 0, pad_start, fading(State::first_logo, State::title_begins), nothing},
        {"logos to be seen", State::first_logo, 5, 0, pad_start, at_once(State::first_logo),
         [] { attraction->logos_must_be_seen = true; }},
        {"second logo over", State::second_logo, 149, 0, 0, fading(State::second_logo, State::first_title_scene),
         nothing},

        {"logos again", State::attract, 0, 0, 0, at_once(State::first_logo), nothing},
        {"second scene", State::attract, 0, 0, 0, at_once(State::second_title_scene),
         [] { front_end->title_scene = State::first_title_scene; }},
        {"demonstration", State::attract, 0, 0, 0, by_stage(State::attract, State::title_begins),
         [] { attraction->phase = 2; }},
        {"title scene", State::first_title_scene, 0, 0, 0, by_stage(State::first_title_scene, State::title_begins),
         nothing},

        {"title", State::title, 298, 0, pad_b, at_once(State::title), nothing},
        {"nobody at the title", State::title, 299, 0, 0, fading(State::title, State::attract), nothing},
        {"START at the title", State::title, 5, 0, pad_start, at_once(State::pak_check), nothing},
        {"with a pak", State::title, 5, 0, pad_a | pad_b, at_once(State::main_menu), with_pak},
        {"pak check", State::pak_check, 0, 0, 0, at_once(State::main_menu), nothing},

        {"down", State::main_menu, 5, 3, pad_down, at_once(State::main_menu, 0), nothing},
        {"up", State::main_menu, 5, 0, pad_up, at_once(State::main_menu, 3), nothing},
        {"two buttons", State::main_menu, 5, 1, pad_up | pad_a, at_once(State::main_menu, 1), nothing},
        {"nobody at the menu", State::main_menu, minute - 1, 1, 0, at_once(State::main_menu, 1), nothing},
        {"for too long", State::main_menu, minute, 1, 0, at_once(State::title_begins, 1), nothing},
        {"back", State::main_menu, 5, 2, pad_b, at_once(State::title_begins), nothing},
        {"new game", State::main_menu, 5, new_game_entry, pad_a, at_once(State::new_game), nothing},
        {"matches", State::main_menu, 5, match_entry, pad_start, at_once(State::match_menu), nothing},
        {"options", State::main_menu, 5, options_entry, pad_a, at_once(State::options_closed, 2), nothing},
        {"back from the options", State::options_closed, 5, 0, 0, at_once(State::main_menu, 2), nothing},
        {"training", State::main_menu, 5, training_entry, pad_a, at_once(State::training, 3), nothing},
        {"unlocked", State::main_menu, 5, 4, pad_a, at_once(State::arsenal_game, 4),
         [] { game_flag_set(arsenal_unlocked, true); }},
        {"no such entry", State::main_menu, 5, 7, pad_a, at_once(State::main_menu, 7), nothing},

        {"first game", State::new_game, 0, 1, 0, by_stage(State::new_game, State::title_begins), nothing},
        {"first on a pak", State::new_game, 0, 1, 0, by_stage(State::new_game, State::title_begins), with_pak},
        {"another one", State::new_game, 0, 1, 0, at_once(State::continue_menu), with_saved_game},
        {"of another kind", State::one_hit_game, 0, 1, 0, by_stage(State::one_hit_game, State::title_begins),
         with_saved_game},
        {"unreadable", State::new_game, 0, 1, 0, at_once(State::continue_menu),
         [] { save_pak = 2, FrontEndMachine::slots_are_readable = false; }},
        {"continue", State::continue_menu, 0, 0, pad_a, fading(State::continue_menu, State::continue_game),
         with_saved_game},
        {"begin anew", State::continue_menu, 0, 1, pad_a, by_stage(State::continue_menu, State::title_begins, 1),
         with_saved_game},
        {"rather not", State::continue_menu, 0, 1, pad_b, at_once(State::main_menu), nothing},

        {"three players", State::match_menu, 0, 1, pad_a, at_once(State::match_prepared, 1), nothing},
        {"no match", State::match_menu, 0, 2, pad_b, at_once(State::main_menu, match_entry), nothing},
        {"match prepared", State::matches, 0, 0, 0, at_once(State::match_begins), [] { menu_result = 57; }},
        {"back from the matches", State::matches, 0, 0, 0, at_once(State::match_menu, 1), [] { set_play_mode(3); }},
        {"next round", State::match_over, 0, 0, 0, at_once(State::match_begins),
         [] { match_outcome = MatchOutcome::next_round; }},
        {"match over", State::match_over, 0, 0, 0, at_once(State::title_begins), nothing},
        {"gauntlet", State::gauntlet_chosen, 0, 0, 0, by_stage(State::gauntlet_chosen, State::gauntlet),
         [] { menu_result = 95; }},
        {"no gauntlet", State::gauntlet_chosen, 0, 0, 0, at_once(State::main_menu, 4), nothing},
        {"from the checkpoint", State::last_checkpoint, 0, 0, 0, by_stage(State::last_checkpoint, State::gauntlet),
         [] { saved_stage_progress->player_mode = gauntlet_mode; }},

        {"no such state", State(25), 0, 1, 0, at_once(State::main_menu, 1), nothing},
        {"far beyond", State(200), 0, 1, 0, at_once(State::main_menu, 1), nothing},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // A new one for each case, as flags or paks left from the case before would change the way
        // taken.
        FrontEndMachine machine;
        front_end->state = c.state;
        front_end->counter = c.counter;
        front_end_menu->cursor = c.cursor;
        c.prepare();
        machine.step(c.pressed);
        EXPECT_EQ(number(front_end->state), number(c.expected.state));
        EXPECT_EQ(front_end->transition, c.expected.transition);
        EXPECT_EQ(number(front_end->target), number(c.expected.target));
        EXPECT_EQ(front_end_menu->cursor, c.expected.cursor);
    }
}

TEST(FrontEnd, FadesToTheNextState) {
    FrontEndMachine machine;
    front_end->state = State::match_menu;
    front_end_menu->cursor = 2;
    front_end_request_state(State::attract, false);
    // These are steps 1 to 14, which leave the state alone; the 15th, after the checks, changes
    // it.
    for (int frame = 1; frame < 15; ++frame) machine.step(pad_start);
    EXPECT_EQ(front_end->state, State::match_menu) << "presses are lost meanwhile";
    EXPECT_EQ(front_end_menu->cursor, 2);
    machine.step();
    EXPECT_EQ(front_end->state, State::attract);
    EXPECT_EQ(front_end->transition, FrontEnd::none);

    front_end->state = State::title;
    // Takes 15 steps as well, but ends with a request to enter a stage. The front end's next state
    // is set by then too.
    front_end_request_reload_state(State::main_menu);
    for (int frame = 0; frame < 15; ++frame) machine.step();
    EXPECT_EQ(game_mode_request, enter_stage);
    EXPECT_EQ(game_mode_bits, mode_play | play_is_updated);
    EXPECT_EQ(front_end->state, State::main_menu) << "for when the stage is left";

    // The counter stops at its highest value; wrapping to 0 would let a timed state begin its wait
    // again.
    front_end->counter = FrontEnd::highest_count;
    machine.step();
    EXPECT_EQ(front_end->counter, FrontEnd::highest_count) << "it doesn't begin anew";
}

TEST(FrontEnd, BeginsEachKindOfGame) {
    const struct {
        const char* name;
        State state;
        // In the normal game the option becomes the difficulty, and 0 brings the large magazine. A
        // one-hit game gets difficulty 2 even with the option at 0, and no magazine. An arsenal
        // game begins with 20 shots.
        u8 difficulty_option, difficulty, mode, shots, large_magazine;
    } cases[]{
        {"normal", State::new_game, 1, 1, one_player, 0, 0},
        {"easy", State::new_game, 0, 0, one_player, 0, 1},
        {"one hit", State::one_hit_game, 0, 2, one_player | one_hit_mode, 0, 0},
        {"arsenal", State::arsenal_game, 1, 1, one_player | arsenal_mode, 20, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        FrontEndMachine machine;
        options->difficulty = c.difficulty_option;
        // Left over from an earlier game; a new one has to clear the slot and the health.
        options->last_slot = 3;
        stage_progress->health = 7;
        front_end->state = c.state;
        machine.step();
        EXPECT_EQ(stage_progress->difficulty, c.difficulty);
        EXPECT_EQ(stage_progress->health, 0);
        EXPECT_EQ(stage_progress->items[StageProgress::shots_of_weapon_1], c.shots);
        EXPECT_EQ(stage_progress->items[StageProgress::large_magazine], c.large_magazine);
        EXPECT_EQ(player_mode_bits, c.mode);
        EXPECT_EQ(options->last_slot, 0);
        EXPECT_EQ(current_map, first_maps[0]);
    }
}

// --- the title's codes -----------------------------------------------------------------------------------------------

TEST(FrontEnd, CodesUnlockWhatTheyPromise) {
    constexpr u16 l = 0x20, r = 0x10, up = pad_up, a = pad_a, start = pad_start; // R R up up A is the third code
    const struct {
        const char* name;
        std::vector<u16> held; // in each frame
        u8 unlocked;
    } cases[]{
        {"pressed and released", {r, 0, r, r, 0, up, 0, up, 0, a}, 1 << 2},
        {"the last one is another", {r, 0, r, 0, up, 0, up, 0, start}, 0},
        {"too few", {r, 0, up, 0, up, 0, a}, 0},
        {"not released", {r, 0, r, 0, up, up, a}, 0},
        {"with another button", {r, 0, r | l, 0, up, 0, up, 0, a}, 0},
        {"another button between", {r, 0, r, 0, l, 0, up, 0, up, 0, a}, 0},
        {"begun anew", {r, 0, l, 0, r, 0, r, 0, up, 0, up, 0, a}, 1 << 2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        FrontEndMachine machine;
        front_end->state = State::title;
        u16 before = 0;
        for (const u16 held : c.held) {
            pad_input[0].held = held;
            // Keeps the buttons that weren't held in the frame before, so r, r is one press, while
            // r | l after 0 is two at once. exchange hands out the old value and stores the new
            // one.
            input_pressed[0] = u16(held & ~std::exchange(before, held));
            front_end_update(null);
        }
        EXPECT_EQ(new_unlocks, c.unlocked);
        // Each sequence ends with A or START, which leaves the title whether or not the code was
        // right.
        EXPECT_EQ(front_end->state, State::pak_check);

        machine.sounds.clear();
        // Entering the menu takes in what was unlocked: it plays one sound, and the last entry
        // moves from training to the first unlocked one.
        front_end_enter_state(State::main_menu);
        EXPECT_EQ(machine.sounds.size(), c.unlocked ? 1u : 0u);
        EXPECT_EQ(last_main_menu_entry, c.unlocked ? first_unlocked_entry : training_entry);
        // The same bits once more: what is unlocked already must not sound again, so the count
        // stays at 1.
        new_unlocks = c.unlocked;
        front_end_enter_state(State::main_menu);
        EXPECT_EQ(machine.sounds.size(), c.unlocked ? 1u : 0u) << "there is nothing new";
    }
}

TEST(FrontEnd, UnlockedEntriesFollowEachOther) {
    const FrontEndMachine machine;
    // The flags are given in another order than the states. Entries follow the menu's own order,
    // gauntlet, arsenal, one hit, and close up where one is missing.
    const struct {
        std::vector<u8> flags;
        std::vector<State> states;
    } cases[]{
        {{}, {}},
        {{one_hit_unlocked}, {State::one_hit_game}},
        {{one_hit_unlocked, gauntlet_unlocked}, {State::gauntlet, State::one_hit_game}},
        {{arsenal_unlocked, one_hit_unlocked, gauntlet_unlocked},
         {State::gauntlet, State::arsenal_game, State::one_hit_game}},
    };
    for (const auto& c : cases) {
        for (const u8 flag : c.flags) game_flag_set(flag, true);
        // The result is the number of the last entry: 3 + 2 = 5 with two games unlocked.
        EXPECT_EQ(main_menu_build_list(), training_entry + s32(c.states.size()));
        // Looks at three places each time, so those behind the last unlocked game have to answer
        // with main_menu.
        for (s32 i = 0; i < 3; ++i)
            EXPECT_EQ(main_menu_extra_entry_id(i), i < s32(c.states.size()) ? c.states[size_t(i)] : State::main_menu);
        // The cases share one machine, so the flags have to be cleared for the next.
        for (const u8 flag : c.flags) game_flag_set(flag, false);
    }
}

TEST(GameFlags, HaveTheirPlaces) {
    const GameMachine machine;
    // The bit is the flag's number modulo 32: 70 is bit 6, 135 is bit 7 and 160 is bit 0 again.
    // Neighbours can be in words far apart, as 97 and 98 are. A value of 0 marks a flag that isn't
    // stored, here 136, which then reads as false.
    const struct {
        u8 flag;
        u32 word, value;
    } cases[]{
        {0, 0x80137A14, 1},       {40, 0x80137A18, 1 << 8},    {70, 0x8015D410, 1 << 6},  {97, 0x8015D414, 2},
        {98, 0x80137A20, 1 << 2}, {128, 0x80158760, 1},        {135, 0x80158760, 1 << 7}, {160, 0x80158760, 1},
        {136, 0x80158760, 0},     {127, 0x80137A20, 1u << 31},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(int(c.flag));
        const Ptr<u32> word(c.word);
        game_flag_set(c.flag, true);
        EXPECT_EQ(*word, c.value);
        EXPECT_EQ(game_flag_test(c.flag), c.value != 0);
        game_flag_set(c.flag, false);
        EXPECT_EQ(*word, 0u);
        EXPECT_FALSE(game_flag_test(c.flag));
    }
    // The index counts modulo 16, so 17 and 1 are the same field, as are 16 and 0. Both are read
    // after both were set, so one overwriting the other would show.
    game_field_set(17, 2);
    game_field_set(0, 3);
    EXPECT_EQ(game_field_get(1), 2u);
    EXPECT_EQ(game_field_get(16), 3u);
}

TEST(Options, FileHelpers) {
    const GameMachine machine;
    // Sizes are rounded up to a multiple of 32. The negative results are those of adding 31 and
    // dividing with the fraction cut off: -33 gives -2 and then 0, -64 gives -33, then -1 and so
    // -32.
    const struct { s32 size, aligned; } sizes[]{{0, 0}, {1, 32}, {32, 32}, {33, 64}, {-1, 0}, {-33, 0}, {-64, -32}};
    for (const auto& c : sizes) EXPECT_EQ(align_to_32(c.size), c.aligned) << c.size;
    // The first four letters decide: more may follow, but three aren't enough.
    EXPECT_TRUE(is_maker_tag(GameMachine::text("VUSHx")));
    EXPECT_FALSE(is_maker_tag(GameMachine::text("VUS")));
}

// --- dialogs ---------------------------------------------------------------------------------------------------------

TEST(FrontEnd, GoesOnAsDialogsAreAnswered) {
    constexpr s32 none = -1;
    // problem_pak starts at 1, so a next_pak of 2 means that the check goes on with the next pak.
    // On page 1 answer 4 does that, while 3 has the same pak checked again. Pages 16 and 18 lead
    // to another page: on 16 the answer 78 gives page 12, 103 gives 17, and 5, which is neither,
    // gives 0. Page 3 answered with 3 leaves everything as it was.
    const struct {
        u8 page;
        s32 choice;
        State state;
        u8 next_page;
        s32 next_pak;
    } cases[]{
        {0, none, State::pak_check, 0, 2},
        {24, none, State::pak_check, 24, 2},
        {1, 3, State::pak_check, 1, 1},
        {1, 4, State::pak_check, 1, 2},
        {2, 3, State::main_menu, 2, 1},
        {6, 4, State::title_begins, 6, 1},
        {4, none, State::main_menu, 4, 1},
        {12, none, State::main_menu, 12, 1},
        {17, none, State::title_begins, 17, 1},
        {23, none, State::title_begins, 23, 1},
        {16, 78, State::dialog, 12, 1},
        {16, 103, State::dialog, 17, 1},
        {16, 5, State::dialog, 0, 1},
        {18, 78, State::dialog, 4, 1},
        {18, 102, State::dialog, 23, 1},
        {18, 5, State::dialog, 0, 1},
        {3, 3, State::dialog, 3, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << int(c.page) << " answered with " << c.choice);
        FrontEndMachine machine;
        front_end->state = State::dialog;
        dialog_page = c.page;
        dialog_choice = c.choice;
        problem_pak = 1;
        machine.step();
        EXPECT_EQ(number(front_end->state), number(c.state));
        EXPECT_EQ(dialog_page, c.next_page);
        EXPECT_EQ(problem_pak, c.next_pak);
    }
}

TEST(Dialogs, AskAndClose) {
    FrontEndMachine machine;
    static std::vector<std::array<u32, 6>> menus;
    menus.clear();
    replace_routine(routines<menu_open>[0], [](u8*, trelix_context* c) {
        // There are six arguments, but the calling convention passes just four in registers, so
        // argument_word is used instead of reading r4 onwards.
        std::array<u32, 6> words;
        for (u32 i = 0; i < 6; ++i) words[i] = guest::convention::argument_word(*c, i);
        menus.push_back(words);
    });
    const u16 mode = mode_title | title_is_updated;
    const struct {
        const char* name;
        // holds_world swaps the updating of the title for that of the dialog until it closes.
        // Where two menus are asked for, 31 is opened and 1 is not.
        u16 flags;
        u32 frames; // until the menu opens, or until the dialog closes by itself
        // The paks shown are passed on to menus 30 and 31; menus 1 and 2 get 0.
        u32 menu, paks;
    } cases[]{
        {"message", closes_by_itself | holds_world, 90, 0, 0},
        {"question", asks_menu_1 | holds_world, 30, 1, 0},
        {"question over a world that goes on", asks_menu_2, 30, 2, 0},
        {"choice of a pak", asks_menu_30 | holds_world, 30, 30, 5},
        {"the first of two", asks_menu_31 | asks_menu_1, 30, 31, 5},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        game_mode_bits = mode;
        // Stands for the answer to an earlier menu, which the dialog has to put back after reading
        // its own.
        menu_result = 7;
        shown_paks = 5;
        ASSERT_TRUE(spawn_dialog(0, 72, 41, 9, c.flags, 156));
        EXPECT_EQ(game_mode_bits, c.flags & holds_world ? mode_title | dialog_is_updated : mode);
        // The new dialog is at the head of the update list. It is the one object there, so an
        // empty list at the end shows that it is gone.
        const Ptr<ObjectSlot> object = update_head;
        const size_t menus_before = menus.size();
        // Stops one frame short of the limit, when nothing may have happened yet. The update after
        // the checks opens the menu or closes the dialog.
        for (u32 frame = 1; frame < c.frames; ++frame) dialog_update(object);
        EXPECT_TRUE(update_head == object);
        EXPECT_EQ(menus.size(), menus_before);
        dialog_update(object);
        if (c.menu != 0) {
            ASSERT_EQ(menus.size(), menus_before + 1);
            const auto& menu = menus.back();
            EXPECT_EQ(menu[0], c.menu);
            EXPECT_EQ(menu[4], 156u);
            EXPECT_EQ(menu[5], c.paks);
            menu_result = 3; // what the player chooses
            // One update takes over the answer, restores menu_result and closes the dialog.
            dialog_update(object);
            EXPECT_EQ(dialog_choice, 3);
            EXPECT_EQ(menu_result, 7) << "the menu before is answered as it was";
        }
        EXPECT_FALSE(update_head.value());
        EXPECT_EQ(game_mode_bits, mode);
    }
    restore_routine(routines<menu_open>[0]);
}
