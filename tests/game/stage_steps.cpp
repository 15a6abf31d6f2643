/*
 * Checks what the steps of a stage and of the title do in a retrace, and how a recorded
 * demonstration takes over the first pad. The heavy routines are replaced by small ones that count
 * calls or supply prepared input, so the tests see the decisions and not the work. The settings
 * live in guest memory and are written before a step runs; the outcome is read from the counters,
 * the requested game mode and the input fields. Both fixtures put the game's own routines back
 * when a test ends.
 */
#include "game/stage/stage_steps.hpp"

#include "game/boot/boot.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/objects/object_pool.hpp"
#include "game/stage/pad_reading.hpp"
#include "game/stage/stages.hpp"
#include "game/system/archives.hpp"
#include "game/system/controllers.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

using namespace game;

/// Counts what the steps call, in place of doing it.
struct StageSteps : testing::Test {
    GameMachine machine;
    // Static, as the replacement routines capture nothing and can't reach the fixture.
    static inline u32 frames, updates;

    StageSteps() {
        replace_routine(routines<render_frame_task>[0], [](u8*, trelix_context*) { ++frames; });
        replace_routine(routines<object_run_updates>[0], [](u8*, trelix_context*) { ++updates; });
        replace_routine(routines<controller_step>[0], [](u8*, trelix_context*) {});
    }
    ~StageSteps() override {
        for (const RoutineEntry& routine : routines<render_frame_task, object_run_updates, controller_step>)
            restore_routine(routine);
    }

    /// Two retraces, of which a stage uses one.
    static std::string two_steps(void (*step)(u32), u32 tasks) {
        frames = updates = 0;
        for (int i = 0; i < 2; ++i) step(tasks);
        // Counts and not order: the frames are written first, whichever call came first.
        return std::string(frames, 'f') + std::string(updates, 'u');
    }
};

TEST_F(StageSteps, DrawAndUpdate) {
    constexpr u16 play = mode_play | play_is_updated, screen = mode_screen | screen_is_updated,
                  event = mode_event | event_is_updated;
    const auto nothing = [] {};
    // Play and events do their work in one of two steps, screens and the title in both. The tasks
    // still in flight decide about drawing, with a limit for each: with one, play still draws but
    // screens and events don't; with two, play and the title stop as well. Updates go on
    // regardless.
    const struct {
        const char* name;
        void (*step)(u32);
        u16 mode;
        u32 tasks;
        const char* done; // f for each frame, u for each update
        void (*prepare)();
    } cases[]{
        {"play", stage_frame_step, play, 0, "fu", nothing},
        {"play on a busy machine", stage_frame_step, play, 1, "fu", nothing},
        {"too busy to draw", stage_frame_step, play, 2, "u", nothing},
        {"screens are quicker", stage_frame_step, screen, 0, "ffuu", nothing},
        {"but wait for what is drawn", stage_frame_step, screen, 1, "uu", nothing},
        {"an event", stage_frame_step, event, 0, "fu", nothing},
        {"an event on a busy machine", stage_frame_step, event, 1, "u", nothing},
        {"nothing moves", stage_frame_step, play | objects_stand_still, 0, "", nothing},
        {"drawing is off", stage_frame_step, play, 0, "u", [] { drawing_enabled = false; }},
        {"a frame is left out", stage_frame_step, screen, 0, "fuu", [] { leave_out_frame = true; }},
        {"the next one, and the one after", stage_frame_step, screen, 0, "uu",
         [] { frames_to_leave_out = leave_out_next; }},
        {"not while tasks are in flight", stage_frame_step, play, 1, "u",
         [] { frames_to_leave_out = leave_out_after_tasks; }},
        {"title", title_frame_step, mode_title, 1, "ffuu", nothing},
        {"title on a busy machine", title_frame_step, mode_title, 2, "uu", nothing},
        {"reset", title_frame_step, mode_title, 0, "", [] { reset_state |= reset_pressed; }},
        {"reset in play", stage_frame_step, play, 0, "", [] { reset_state |= reset_pressed; }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // A new machine for each case, so that what one case prepares, such as drawing switched
        // off, doesn't reach the next. It must come before the settings below, which are written
        // to its memory.
        const GameMachine fresh;
        game_mode_request = mode_entered;
        game_mode_bits = c.mode;
        stage_run_flags = stage_runs;
        drawing_enabled = true;
        // Runs after the common settings, because some cases undo one of them.
        c.prepare();
        EXPECT_EQ(two_steps(c.step, c.tasks), c.done);
        EXPECT_EQ(game_mode_request, reset_state.has(reset_pressed) ? reset_game : mode_entered);
    }
}

TEST_F(StageSteps, LeaveWhenNothingIsDrawnAnyMore) {
    game_mode_bits = mode_play | play_is_updated;
    game_mode_request = mode_entered;
    stage_run_flags = stage_runs;
    frame_routine = callback<stage_frame_step>;
    map_change_pending = true;
    next_map = 5;
    EXPECT_EQ(two_steps(stage_frame_step, 1), "") << "the old map is gone, but still drawn";
    EXPECT_EQ(game_mode_request, mode_entered);
    // With no tasks left the change goes through: the new map and its data index are set, and the
    // frame routine is cleared.
    two_steps(stage_frame_step, 0);
    EXPECT_EQ(game_mode_request, enter_stage);
    EXPECT_EQ(current_map, 5);
    EXPECT_EQ(stage_data_index, stage_data_indices[5]);
    EXPECT_FALSE(frame_routine.value());

    // Withdrawn first, so that the flag alone is what leads to the title.
    map_change_pending = false;
    stage_run_flags = stage_is_left;
    two_steps(stage_frame_step, 0);
    EXPECT_EQ(game_mode_request, enter_title);
}

// --- demonstrations --------------------------------------------------------------------------------------------------

struct Demonstrations : testing::Test {
    GameMachine machine;
    // What the replaced pad_read reports for each of the four pads; a test changes it between
    // steps.
    static inline u16 held[4];
    static inline bool archive_has_it;

    Demonstrations() {
        archive_has_it = true;
        std::ranges::fill(held, u16(0));
        replace_routine(routines<pad_read>[0], [](u8*, trelix_context* c) {
            // Register 4 holds the address to fill and register 5 the number of the pad. Held and
            // pressed get the same buttons, so a held button counts as newly pressed in every
            // step.
            const PadInput& pad = *Ptr<PadInput>(u32(c->r[4]));
            pad.held = pad.pressed = held[u32(c->r[5])];
        });
        // Writes three steps that can be told apart, with buttons 0x8000, 0x8001 and 0x8002 and
        // the stick at 0, -10 and -20, and then the end mark. Success is told by the result alone,
        // 0 meaning that there is no such entry.
        replace_routine(routines<rom_archive_read_entry>[0], [](u8*, trelix_context* c) {
            const Ptr<DemoStep> steps = demo_steps;
            for (const s32 i : {0, 1, 2}) {
                steps[i].held = u16(0x8000 + i);
                steps[i].stick_y = s8(-10 * i);
            }
            steps[3].held = DemoStep::end_mark;
            c->r[2] = archive_has_it ? 32 : 0;
        });
        demo_maps[0] = 4;
        demo_maps[1] = 9;
        demo_maps[2] = 0;
    }
    ~Demonstrations() override {
        for (const RoutineEntry& routine : routines<pad_read, rom_archive_read_entry>) restore_routine(routine);
    }
};

TEST_F(Demonstrations, TakeThePlaceOfTheFirstPad) {
    held[0] = held[1] = pad_a;
    controller_step();
    EXPECT_EQ(input_held[0], pad_a);

    // With the first pad released, buttons seen on it below can come from the demonstration alone.
    held[0] = 0;
    demo_counter = 1;
    // Map 9 is the second entry of demo_maps, so the search has to go past the first.
    current_map = 9;
    controller_step(); // loads it
    EXPECT_EQ(demo_state, DemoState::playing);
    for (const u32 step : {0u, 1u}) {
        controller_step();
        EXPECT_EQ(input_held[0], 0x8000 + step);
        EXPECT_EQ(input_stick_y[0], -10 * s32(step));
        EXPECT_EQ(input_held[1], pad_a) << "the others stay as they are";
    }
    // The third call after loading already ends it, so the step just before the end mark is never
    // seen in the input.
    controller_step();
    EXPECT_EQ(demo_state, DemoState::none);
    EXPECT_EQ(demo_counter, demo_is_over);
    // The pad is released but the input keeps the old button: once the demonstration is over, a
    // step no longer carries the pads over.
    held[1] = 0;
    controller_step();
    EXPECT_EQ(input_held[1], pad_a) << "nobody listens any more";
}

TEST_F(Demonstrations, EndEarly) {
    // START leaves the counter at demo_fades, so the picture can still fade, whereas a
    // demonstration that can't begin is over within the same step. In all of them the state is
    // back to none after one call.
    const struct {
        const char* name;
        void (*prepare)();
        u32 counter;
    } cases[]{
        {"by START", [] { held[0] = pad_start; }, demo_fades},
        {"none for the map", [] { demo_maps[2] = demo_maps[3] = demo_maps[4] = demo_maps[5] = 1; }, demo_is_over},
        {"none in the cartridge", [] { archive_has_it = false; }, demo_is_over},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        demo_counter = 1;
        current_map = 7;
        c.prepare();
        controller_step();
        EXPECT_EQ(demo_counter, c.counter);
        EXPECT_EQ(demo_state, DemoState::none);
        held[0] = 0;
    }
}
