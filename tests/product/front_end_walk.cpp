/// From power-on to the main menu, as a player gets there, in the game's own time.
#include "game/boot/boot.hpp"
#include "game/events/text_pages.hpp"
#include "game/front_end/front_end.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/hooks.hpp"
#include "game/menus/menu_screens.hpp"
#include "game/menus/menus.hpp"
#include "game/saves/save_file.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/stage/stages.hpp"
#include "game/two_d/fade.hpp"
#include "game/world/character.hpp"
#include "libtrelix/cartridge.hpp"
#include "product/levels.hpp"
#include "product/scripted_presses.hpp"
#include "tests/game/game_threads.hpp"
#include "tests/support/game_screen.hpp"
#include "tests/support/holdings.hpp"
#include "tests/support/picture_sheet.hpp"
#include "tests/support/sample_cartridge.hpp"
#include "tests/support/steering.hpp"
#include "vesperin/callbacks.hpp"

using namespace game;
using State = FrontEndState;

namespace {

// Turns the count of game steps into the seconds that scripts use: a press at 7.5 falls on step
// 450.
constexpr double steps_per_second = 60;

// Runs the game on its own threads while the test's thread sends retraces. Before each step the
// game calls the mode hook, which hands the time to the test's function, and its pad gets the
// scripted presses for that same time. Time is counted in steps, not by the clock, so a slow
// machine sees the same presses at the same steps.
class FrontEndWalk : public testing::Test {
protected:
    FrontEndWalk() {
        vesperin::Callbacks callbacks;
        callbacks.input.get_connected_device_info = [](u32 pad) {
            return vesperin::ConnectedDevice{pad == 0 ? vesperin::Device::controller : vesperin::Device::none};
        };
        // The stick is the sum of the script's and of push_stick's, so a stop can walk to a goal
        // and press buttons too. Only the first pad answers that it is there.
        callbacks.input.get_input = [](u32 pad, u16& buttons, float& x, float& y) {
            kestrun::PadState state;
            kestrun::play_scripted_presses(presses, double(steps) / steps_per_second, state);
            buttons = state.buttons, x = state.stick_x + stick_x, y = state.stick_y + stick_y;
            return pad == 0;
        };
        vesperin::set_callbacks(callbacks);
        // "looking" is set for as long as the test's function runs, since comparing pictures may
        // take long. The step is counted only after that, so play doesn't send the next retrace
        // while the function still works.
        hooks.levels_on_mode_update = [](bool gameplay) {
            looking = true;
            in_stage = gameplay;
            if (jumps) kestrun::levels_on_mode_update(gameplay);
            if (on_step) on_step(double(steps) / steps_per_second);
            looking = false;
            ++steps;
        };
        trelix::release_rom_image(sample_cartridge());
        switch_on();
    }
    ~FrontEndWalk() override {
        // The game's threads call the hooks and on_step, so they must be gone before these are
        // cleared.
        threads.reset(); // which use what follows
        on_step = nullptr;
        hooks = {};
    }

    /// As a new program begins, with the files that the last one has left.
    void switch_on() {
        // Both are destroyed before new ones are made, so nothing in them carries over from the
        // last program. Steps start at 0 again, and with them the times in scripts.
        screen.reset();
        threads.reset();
        threads.emplace();
        screen.emplace();
        GameThreads::tasks_end_at_once = true;
        steps = 0;
        is_over = false;
    }

    /// Calls with the time before each of the game's steps; what the last one drew lies in memory then.
    void play(const char* script, double seconds, std::function<void(double)> look) {
        // Presses and function are in place before the game's thread starts, as its hook and pad
        // use them from the first step on.
        presses = kestrun::parse_scripted_presses(script);
        on_step = std::move(look);
        threads->start(10, game_boot_entry);
        const u32 last_step = u32(seconds * steps_per_second);
        for (u32 retraces = 0; !is_over && steps < last_step; ++retraces) {
            // There are more retraces than steps, as some pass without one. For 2 seconds, or 120
            // steps, up to 1240 are allowed before the game counts as stuck; without this limit
            // the loop would never end.
            ASSERT_LT(retraces, 2 * last_step + 1000) << "the game stands still";
            // After each retrace the loop below waits until this count changes, but gives up after
            // 1000 short sleeps, at least 50 milliseconds, unless the test's function is still at
            // work.
            const u32 before = steps;
            vesperin::update_vi(GameThreads::vi);
            vesperin::post_vi_message();
            // No step follows while the game changes between title and stages.
            for (int i = 0; steps == before && (looking || i < 1000); ++i)
                std::this_thread::sleep_for(std::chrono::microseconds(50));
        }
    }

    static std::string state() {
        // Gives "map16" in a stage, but the bare number of the state, such as "10", in the front
        // end.
        return in_stage ? "map" + std::to_string(current_map) : std::to_string(int(front_end->state.value()));
    }
    /// The numbers of the front end's states, and the maps of the stages in between.
    std::string states(const char* script, double seconds) {
        std::string all, last;
        play(script, seconds, [&](double) {
            // Only changes are noted, so a state that lasts for many steps appears once, and again
            // when it comes back later.
            const std::string now = state();
            if (now != last) all += (all.empty() ? "" : " ") + now;
            last = now;
        });
        return all;
    }

    /// The frame that was built last, as the renderer shows it.
    Picture last_frame() {
        // A frame is made of two graphics tasks, and sound tasks may lie between them, so these
        // are removed first. At least two graphics tasks must have been started. The list is
        // copied, so the original stays whole.
        std::vector<vesperin::OSTask> tasks = GameThreads::started;
        std::erase_if(tasks, [](const vesperin::OSTask& task) { return task.type != vesperin::OSTask::graphics; });
        return screen->show(std::span(tasks).last(2));
    }

    /// A place on the way: once it is reached, its presses take the place of the last ones.
    struct Stop {
        const char* name;
        // Asked once a step until it says true, and then no more for this stop. Some stops rely on
        // this and change the game here, for example by requesting a stage.
        std::function<bool()> reached;
        const char* presses;
        // A shown stop is left only after its picture is taken, on the 30th step from when it was
        // reached, so its presses start later too.
        bool is_shown = false;
        std::optional<std::pair<float, float>> goal = {}; // on the floor plan, to which the player walks then
    };
    /// Goes from stop to stop, and returns the pictures of those that are shown.
    PictureSheet walk(const std::vector<Stop>& stops, double longest) {
        constexpr u32 long_enough = 30; // steps to look, until all has faded in
        PictureSheet sheet(4);
        size_t next = 0;
        u32 looked = 0;
        screen->start();
        play("", longest, [&](double seconds) {
            // The game may take another step after the last stop, when "next" already lies past
            // the end of the list.
            if (is_over) return;
            // The goal of the stop before stays in force until this one is left, also while its
            // picture is awaited.
            push_stick(next > 0 ? stops[next - 1].goal : std::nullopt);
            const Stop& stop = stops[next];
            // Once looking has begun, the condition isn't asked again, so it may turn false
            // without stopping the count.
            if (looked == 0 && !stop.reached()) return;
            if (stop.is_shown) {
                // Reset five steps before the picture, so that just the clears of the last frames
                // count for it.
                if (looked == long_enough - 5) whole_clears = 0; // nobody has seen the frames before
                if (++looked < long_enough) return;
                sheet.add(last_frame());
                looked = 0;
            }
            // The new list replaces the old one, so presses of the last stop that haven't come yet
            // are dropped.
            presses = kestrun::parse_scripted_presses(stop.presses);
            for (kestrun::ScriptedPress& press : presses) press.start += seconds;
            is_over = ++next == stops.size();
        });
        // If time runs out, "next" is the stop that wasn't reached. The smaller index keeps the
        // name valid when all were reached, as the message's operand may not read past the end.
        EXPECT_TRUE(is_over) << "it doesn't come to: " << stops[std::min(next, stops.size() - 1)].name;
        return sheet;
    }

    // Optional, so that switch_on can end both and build them anew within one test.
    std::optional<GameThreads> threads;
    std::optional<GameScreen> screen;

private:
    using Goal = std::optional<std::pair<float, float>>;
    static void push_stick(const Goal& goal) {
        // Without a goal, or while there is no player or camera to reckon with, the stick rests at
        // zero.
        const HeldPad push =
            goal && player_records[0] && cameras[0] ? push_toward(goal->first, goal->second) : HeldPad();
        // The pad's units become the fractions that the input callback returns: 80 is 1.0.
        stick_x = float(push.stick_x) / 80;
        stick_y = float(push.stick_y) / 80;
    }

    // Static, as the callbacks and hooks capture nothing and can reach only static members. The
    // atomic ones are shared between the game's threads and the thread that runs play.
    static inline std::vector<kestrun::ScriptedPress> presses;
    static inline std::atomic<u32> steps = 0;
    static inline std::atomic<bool> looking = false, in_stage = false; // paused stages are stages too
    static inline std::function<void(double)> on_step;

protected:
    // Static, so it would last into the next test: those that set it clear it at their end.
    static inline bool jumps = false; // between stages, as the program's menus offer it

private:
    // Set by the walk's function on a game thread, and read by play to stop sending retraces.
    static inline std::atomic<bool> is_over = false;
    static inline std::atomic<float> stick_x = 0, stick_y = 0; // besides the presses
};

TEST_F(FrontEndWalk, ShowsLogosTitleAndMenu) {
    const auto at_once = [] { return true; };
    // The seconds are the earliest time for a picture; it is taken at the first step from then on
    // at which "ready" holds too. A moving menu would otherwise be caught a step early or late.
    const struct {
        const char* picture;
        double seconds;
        u8 track;
        bool (*ready)(); // when things move, a certain frame is waited for
    } stops[]{
        {"first_logo", 1.5, no_track, at_once},
        {"between_logos", 3, no_track, [] { return screen_fade->direction == 0 && screen_fade->level < 150; }},
        {"second_logo", 4.5, no_track, at_once},
        {"title", 8.6, title_track, at_once},
        {"main_menu", 10.8, no_track, at_once},
        {"menu_turning", 11.3, no_track, [] { return carousel_scroll == 6; }},
        {"next_entry", 11.7, no_track, at_once},
        {"two_entries_back", 12.8, no_track, at_once},
    };
    screen->start();
    const auto* stop = stops;
    play("start@7.5,start@9,dd@11.3,du@11.8,du@12.3", 12.9, [&](double seconds) {
        // Holds for steps 1 to 5, before the first picture is due; the results are dropped, as
        // only the drawing matters.
        if (seconds > 0 && seconds < 0.1) last_frame(); // these clear the border too, and nobody does so again
        // At most one stop is dealt with in a step, and none after the last, when the pointer
        // stands at the end of the table.
        if (stop == std::end(stops) || seconds < stop->seconds || !stop->ready()) return;
        SCOPED_TRACE(stop->picture);
        EXPECT_EQ(current_track, stop->track);
        expect_reference_picture(last_frame(), std::string(stop->picture) + ".png", "product");
        ++stop;
    });
    // Pictures that never became ready would otherwise be left out without a failure.
    EXPECT_EQ(stop, std::end(stops));
}

// Logos, then the title with its first scene and two demonstrations, then with its second scene, and so on. Memory and
// threads are as they were whenever the title comes; in a long run for an hour.
TEST_F(FrontEndWalk, GoesRoundWhileNobodyPlays) {
    constexpr double demonstration = 27, whole_round = 220, hour = 3600;
    std::string round, last;
    double since = 0;
    std::optional<Holdings> at_first_title;
    // Nobody draws here: news of whole frames would heap up.
    const guest::RoutineEntry& swap = routines<osViSwapBuffer_trelix>[0];
    guest::replace_routine(swap, [](u8*, trelix_context* c) { vesperin::set_next_framebuffer(u32(c->r[4])); });
    play("", std::getenv("KESTRUN_LONG_TESTS") ? hour : whole_round, [&](double seconds) {
        // The list of started tasks grows with each frame, and nobody reads it here; in an hour it
        // would distort what is held in memory.
        GameThreads::started.clear();
        const std::string now = state();
        if (now == last) return;
        // Runs when the state has just changed, so "last" is the demonstration that ended and
        // "since" the time at which it began.
        if (last == "map16" || last == "map52") {
            EXPECT_NEAR(seconds - since, demonstration, 1) << last;
        }
        // The first visit gives the measure and each later one is compared with it. What is set up
        // once at power-on is thus already part of the measure.
        if (now == "10") {
            const Holdings holdings;
            if (at_first_title) holdings.expect_as_much_as(*at_first_title);
            else at_first_title = holdings;
        }
        // Writing stops after one full round, however long the run. The first "6 4 " has no blank
        // before it and so doesn't match; the one that follows "10" does, and closes the round.
        if (!round.ends_with(" 6 4 ")) round += now + ' ';
        last = now;
        since = seconds;
    });
    guest::restore_routine(swap);
    EXPECT_EQ(round, "6 4 5 7 map63 10 6 map16 10 6 map52 10 6 8 map80 10 6 map16 10 6 map52 10 6 4 ");
}

/// Pauses a stage, and chooses "system", "quit" and "yes".
std::string quits(double seconds) {
    // The second number is the delay after the given time, so quits(7.4) presses start at 7.4 and
    // the last button at 12.0. A script that goes on must leave room for these 4.6 seconds.
    constexpr std::pair<const char*, double> presses[]{{"start", 0}, {"dd", 1.1}, {"dd", 1.4}, {"dd", 1.7},
                                                       {"dd", 2},    {"a", 2.3},  {"dd", 3.4}, {"dd", 3.7},
                                                       {"a", 4},     {"du", 4.3}, {"a", 4.6}};
    std::string list;
    // The inner brackets are needed: without them the character would be added to the pointer as a
    // number instead of being joined to the text. The comma at the end lets a script go on
    // directly.
    for (const auto& [button, after] : presses) list += button + ('@' + std::to_string(seconds + after)) + ',';
    return list;
}

// The button is held from 0 for one second; the states are then 1 and 3 instead of the logos' 6
// and 4.
TEST_F(FrontEndWalk, WhoHoldsStartFromTheBeginningSeesThePaksFiles) { EXPECT_EQ(states("start@0+1", 2), "1 3"); }

TEST_F(FrontEndWalk, ComesBackFromEachEntryOfTheMenu) {
    // The times are absolute and build on each other: the first quits ends at 12.0, before the
    // start at 13, and the last one at 27.9, before the run ends at 29. A delay in one part means
    // that the times after it must move too.
    const std::string script = "start@1,start@2,a@3.8,start@5," + quits(7.4) + // a new game, without its first scene
                               "start@13,dd@13.3,a@13.6,a@13.9,b@15.8,b@16.8," // players against each other
                               "dd@17.9,a@18.2,b@19.2,"                        // the options
                               "dd@20.7,a@21," +                               // training
                               quits(23.3);
    EXPECT_EQ(states(script.c_str(), 29), "6 4 9 10 11 36 12 13 map0 10 12 22 16 30 22 12 15 12 17 map81 10");
}

// --- saved games -----------------------------------------------------------------------------------------------------

bool is_at(State state, u32 frames = 30) { return front_end->state == state && front_end->counter >= frames; }
// True only in plain play: the mode bits must match exactly, so a pause or a scene doesn't count,
// and the fade must be over. As it also checks for the player, callers may use player_records[0]
// after it.
bool plays(u8 map) {
    return current_map == map && game_mode_bits == (mode_play | play_is_updated) && player_records[0] &&
           screen_fade->level == 0;
}
// The menu must be on top and done with fading, or presses could come too early for it.
bool shows(MenuId menu) { return top_menu_is(menu) && menu_fade == MenuFade::over; }

/// All that a saved game holds, but the time.
struct SavedGame {
    // Ends right before the time, which begins at byte 0x74 and would differ between the two
    // programs.
    std::array<u8, 0x74> progress;
    std::array<u8, 0x2BE> options;
    std::array<s32, 3> in_her_hands;
    u16 output = sound_get_output_mode();

    // Copies the values out of the game's memory, as that is gone after the restart. There must be
    // a player: it is made only after plays has said so.
    SavedGame() {
        std::ranges::copy_n(stage_progress->bytes, progress.size(), progress.begin());
        std::ranges::copy_n(game::options->bytes, options.size(), options.begin());
        const Character& her = *player_records[0];
        in_her_hands = {her.weapon, her.health, stage_progress->difficulty};
    }
};

TEST_F(FrontEndWalk, ASavedGameGoesOnInANewProgram) {
    constexpr u8 yard = 0, hall = 16, cellar = 17;
    const auto menu = [](MenuId id) { return [id] { return shows(id); }; };
    // Once the player has gone far enough through the yard, sends her directly to the next map at
    // its entrance 1. The flag is set last, when map and entrance are in place. Until then it says
    // false and changes nothing.
    const auto come_into_the_chambers = [] {
        if (!plays(yard) || player_records[0]->position->z < 4400) return false;
        next_map = hall;
        entrance = 1;
        map_change_pending = true;
        return true;
    };
    std::optional<SavedGame> saved, loaded;
    // Makes a condition that also records the game in the same step in which it first holds. It
    // keeps a reference, so the variable given must outlive the walk.
    const auto look = [](std::optional<SavedGame>& game) {
        return [&game] {
            if (!plays(cellar)) return false;
            game.emplace();
            return true;
        };
    };

    // Each stop's presses must lead to the condition of the next one: at "the options" the press
    // opens the difficulties, which is the next stop. Whoever changes one entry must check the one
    // after it.
    const PictureSheet first = walk(
        {
            {"the first logo", [] { return is_at(State::first_logo); }, "start@0"},
            {"the title", [] { return is_at(State::title); }, "start@0"},
            {"the pak's file is made", [] { return is_at(State::dialog); }, ""},
            {"the main menu", [] { return is_at(State::main_menu); }, "dd@0,dd@0.4,a@0.8", true},
            {"the options", menu(MenuId::options), "a@0.2", true},
            {"difficulties", menu(MenuId::difficulties), "a@0.2", true},
            {"of a new game", menu(MenuId::difficulty_value), "dd@0.2,a@0.6,b@1.2", true},
            {"the options again", menu(MenuId::options), "dd@0.2,a@0.6"},
            {"sound", menu(MenuId::sound), "a@0.2,sl@0.6+0.3,a@1.2,dd@1.6,dd@2,a@2.4,dd@2.8,a@3.2,b@3.8,b@5", true},
            {"the main menu again", [] { return is_at(State::main_menu, 60); }, "du@0,du@0.4,a@0.8", true},
            {"the first scene", [] { return game_mode_bits.has(event_is_updated) && current_map == yard; }, "start@2"},
            {"the yard", [] { return plays(yard); }, "r@0+3,a@1,a@1.6,a@2.2,su@3.5+5", true},
            {"the way through the hall", come_into_the_chambers, ""},
            {"the chambers", [] { return plays(hall); }, "", true, {{5800, 6200}}},
            {"the switch", [] { return player_records[0]->position->x > 5750; }, "a@1.5", false, {{5920, 6200}}},
            {"the way down", [] { return text_page_is_shown(); }, "", false, {{5850, 6620}}},
            {"results", [] { return current_screen == MenuScreen::stage_results && screen_fade->level == 0; }, "a@2",
             true},
            {"the question", menu(MenuId::save_question), "a@0.5", true},
            {"the slots", menu(MenuId::slots_to_save), "dd@0.2,a@0.7", true},
            {"the next stage", look(saved), "start@0.5", true},
        },
        90);
    // Memory starts afresh and only the files remain. So the second walk can't find the values by
    // chance, and it has no stop for making the pak's file, which is there by now.
    switch_on();
    const PictureSheet second = walk(
        {
            {"the first logo", [] { return is_at(State::first_logo); }, "start@0"},
            {"the title", [] { return is_at(State::title); }, "start@0"},
            {"the main menu", [] { return is_at(State::main_menu); }, "a@0"},
            {"going on", [] { return is_at(State::continue_menu); }, "a@0", true},
            {"the slots", menu(MenuId::slots_to_load), "a@0.5", true},
            {"the stage again", look(loaded), "", true},
        },
        40);
    expect_reference_picture(first.sheet(), "game_is_saved.png", "product");
    expect_reference_picture(second.sheet(), "game_is_loaded.png", "product");
    // Both must exist before their contents are compared, as a walk that stops early leaves them
    // empty.
    ASSERT_TRUE(saved && loaded);
    EXPECT_EQ(saved->progress, loaded->progress);
    EXPECT_EQ(saved->options, loaded->options);
    EXPECT_EQ(saved->in_her_hands, loaded->in_her_hands);
    EXPECT_EQ(saved->output, loaded->output);
    // Two games with untouched options would be equal as well. These last checks show that the
    // presses in the menus took effect, so that the comparison above says something.
    EXPECT_NE(loaded->output, 0) << "as chosen in the menu";
    EXPECT_NE(options->music_level, 96);
    EXPECT_EQ(options->difficulty, 2);
}

/// The program keeps what the game saves at its checkpoints, and goes on from there after a restart.
TEST_F(FrontEndWalk, CheckpointsComeBackInANewProgram) {
    struct Place {
        s32 stage;
        // First the checkpoint's number, then its map: {1, 16} is number 1 on map 16.
        kestrun::Checkpoint checkpoint;
        std::pair<float, float> before, behind; // the zone where it lies
        // Filled on the first walk and compared on the second. The stops hold references to the
        // places, so the list mustn't grow or move once they are made.
        std::vector<u8> saved;
    };
    std::vector<Place> places{{0, {1, 16}, {5000, 6000}, {5000, 5860}, {}},
                              {1, {1, 17}, {5010, 4800}, {5010, 5200}, {}},
                              {2, {1, 52}, {4500, 5480}, {4500, 4720}, {}}};
    // Joins the saved progress of events and of the stage, and blanks what may differ between two
    // runs. Within each word of four bytes the order is reversed, so byte 0x9E is found at 0x9D,
    // and 0x12DC at 0x12DF.
    const auto all_that_is_saved = [] {
        std::vector<u8> bytes(saved_event_progress->bytes, std::end(saved_event_progress->bytes));
        bytes.insert(bytes.end(), saved_stage_progress->bytes, std::end(saved_stage_progress->bytes));
        // But the time with its sum, and how often she has begun there. The words' bytes lie the other way round.
        for (const u32 place : {0x74, 0x75, 0x76, 0x77, 0x9E, 0x9F, 0x12DC})
            bytes[sizeof(EventProgress) + (place ^ 3)] = 0;
        return bytes;
    };
    jumps = true;
    // The fixture sets only the hook for mode updates; recording checkpoints and returning to them
    // needs these three too. The destructor clears them all.
    hooks.levels_mark_checkpoint_reached = kestrun::levels_mark_checkpoint_reached;
    hooks.levels_apply_pending_checkpoint = kestrun::levels_apply_pending_checkpoint;
    hooks.levels_on_spawn = kestrun::levels_on_spawn;
    std::vector<Stop> way{{"the first logo", [] { return is_at(State::first_logo); }, "start@0"}};
    for (Place& place : places) {
        const u8 map = place.checkpoint.map;
        // The request is made in the condition itself, which then says true at once, so it is made
        // just once. With -1 the stage starts without one of its checkpoints.
        way.push_back({"another stage", [&place] { return kestrun::request_stage_select(place.stage, -1), true; }, ""});
        way.push_back({"its map",
                       [map] {
                           // Stage 0 starts in the yard, on map 0, while its checkpoint here lies
                           // on map 16. So the player is sent on, and the stop waits until that
                           // map is played.
                           if (plays(0) && map == 16) next_map = map, entrance = 1, map_change_pending = true;
                           return plays(map);
                       },
                       "start@0.2", false, place.before});
        // She first walks to the near side of the zone and only from there to the far side, so
        // that her way surely leads through it.
        way.push_back({"before it", [&place] { return stands_at(place.before.first, place.before.second); }, "", false,
                       place.behind});
        way.push_back({"the checkpoint",
                       [&] {
                           // The copy is taken in the very step in which the record appears,
                           // before the game can change its saved progress again.
                           if (!kestrun::is_checkpoint_recorded(place.stage, place.checkpoint)) return false;
                           place.saved = all_that_is_saved();
                           return true;
                       },
                       ""});
    }
    walk(way, 120);
    switch_on();

    // Only the first logo is kept; the other stops belong to the way there.
    way.resize(1);
    for (const Place& place : places) {
        // The index counts the stage's checkpoints from 0: in stage 0 the one on map 16 is the
        // second, so it gets 1, and the other stages get 0.
        const s32 number = place.stage == 0; // the yard has one, too
        way.push_back({"the title or a stage",
                       [&place, number] { return kestrun::request_stage_select(place.stage, number), true; }, ""});
        way.push_back({"the checkpoint again",
                       [&] {
                           // What the game holds as saved must equal the copy from before the
                           // restart, and the checkpoint in use must be the one that was asked
                           // for.
                           if (!plays(place.checkpoint.map)) return false;
                           EXPECT_TRUE(all_that_is_saved() == place.saved) << int(place.checkpoint.map);
                           EXPECT_EQ(event_progress->checkpoint, place.checkpoint.number);
                           return true;
                       },
                       ""});
    }
    walk(way, 60);
    jumps = false;
}

/// The pause screen's models lie over those that all stages need.
TEST_F(FrontEndWalk, AStageThatIsChosenWhilePausedIsWhole) {
    // Copies the part of memory where the models shared by the stages lie, as it is at the time of
    // the call.
    const auto models = [] {
        std::vector<u8> bytes(stage_common_data_size);
        read_bytes(bytes, segment_1);
        return bytes;
    };
    std::vector<u8> before;
    jumps = true;
    // The models are copied in the first stage, and the pause stop is passed only once they
    // differ. This proves that they really were overwritten before the other stage is requested
    // from the pause.
    walk({{"the first logo", [] { return is_at(State::first_logo); }, "start@0"},
          {"a stage", [] { return kestrun::request_stage_select(1, -1), true; }, ""},
          {"its map", [&] { return plays(17) && (before = models(), true); }, "start@1"},
          {"the pause screen", [&] { return game_mode_bits.has(screen_is_updated) && models() != before; }, ""},
          {"another stage", [] { return kestrun::request_stage_select(2, -1), true; }, ""},
          {"its map", [] { return plays(52); }, ""}},
         60);
    // Compared after the walk, when the second stage is being played: it must have loaded the
    // shared models again, though it was chosen while the pause screen's lay there.
    EXPECT_TRUE(models() == before);
    jumps = false;
}

} // namespace
