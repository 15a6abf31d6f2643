/*
 * Boots the game, once only as far as its idle thread and then as a whole on a sample cartridge.
 * For the whole runs, play configures the runtime with a renderer that only looks on, a sound
 * output that keeps the peak and a callback that may quit. The first mode update starts a guest
 * thread, which drives the game through title, stage and reset while a hook and a test object
 * count steps, updates and draws. That thread raises progress after each measured second, and in
 * the long run the callback gives up when progress stops.
 */
#include "game/boot/boot.hpp"

#include "game/front_end/front_end.hpp"
#include "game/function_table.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/hooks.hpp"
#include "game/objects/object_pool.hpp"
#include "game/stage/stage_steps.hpp"
#include "libtrelix/games.hpp"
#include "rsp/audio.hpp"
#include "tests/libtrelix/files.hpp"
#include "tests/support/game_machine.hpp"
#include "tests/support/sample_cartridge.hpp"
#include "vesperin/events.hpp"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <map>

using namespace game;

TEST(Boot, ClearsTheVariablesAndNothingElse) {
    const GameMachine machine;
    const struct {
        u32 address;
        bool cleared;
    } cases[]{{0x8011D3AC, false}, {0x8011D3B0, true}, {0x801DB6FC, true}, {0x801DB700, false}};
    // The first and last addresses lie one word outside the cleared range, the middle two are its
    // first and last words. Setting them all to 1 shows both a word left out and a word too many.
    for (const auto& c : cases) *Ptr<u32>(c.address) = 1;
    // Static because the lambda must convert to a plain function pointer and so can't capture.
    // Register 29 is the stack pointer.
    static u32 stack;
    replace_routine(routines<game_boot_start_idle>[0], [](u8*, trelix_context* c) { stack = u32(c->r[29]); });
    game_boot_entry();
    restore_routine(routines<game_boot_start_idle>[0]);
    for (const auto& c : cases) EXPECT_EQ(*Ptr<u32>(c.address), c.cleared ? 0u : 1u) << std::hex << c.address;
    EXPECT_NEAR(stack, 0x80187FB0, 16) << "the call itself takes some";
}

// --- the whole game on the sample cartridge --------------------------------------------------------------------------

// A guest thread of the test's own watches the game and tells it what to do.

static struct {
    u32 title_steps, stage_steps, updates, draws;
} counts; // only guest threads touch them, and those take turns
static std::atomic<u32> shown_frames, black_screens, progress;
static std::atomic<s32> loudest_sample;

namespace game {

void count_update(Ptr<ObjectSlot>);
GUEST_ROUTINE(0x80030040, count_update);
void count_update(Ptr<ObjectSlot>) { ++counts.updates; }

void count_draw(Ptr<ObjectSlot>);
GUEST_ROUTINE(0x80030050, count_draw);
void count_draw(Ptr<ObjectSlot>) { ++counts.draws; }

void direct_game(u32);
GUEST_ROUTINE(0x80030060, direct_game);

} // namespace game

/// Draws nothing, but sees whether frames are whole and shown in order.
struct Onlooker : vesperin::renderer::RendererContext {
    bool is_valid() override { return true; }
    bool update_config(const vesperin::renderer::GraphicsConfig&, const vesperin::renderer::GraphicsConfig&) override {
        return true;
    }
    void set_present_mode() override {}
    void end_frame() override {}
    void send_dummy_workload(u32) override {}
    void shutdown() override {}
    u32 get_display_refresh_rate() const override { return 60; }
    float get_resolution_scale() const override { return 1; }

    void send_display_list(const vesperin::OSTask& task) override {
        const Ptr<DisplayCommand> list(task.data);
        const s32 count = s32(task.data_size / sizeof(DisplayCommand));
        // A list must hold at least these two commands, the full sync and then the end.
        EXPECT_TRUE(list[count - 2].value() == gfx::full_sync());
        EXPECT_TRUE(list[count - 1].value() == gfx::end());
        for (s32 i = 0; i < count; ++i) {
            const DisplayCommand command = list[i];
            // The depth buffer is also set as a colour image, with the same first word, so its
            // address has to be ruled out or it would count as a picture.
            const bool is_picture = command.w0 == gfx::colour_image(320, 0).w0 && command.w1 != depth_buffer_place;
            if (is_picture) drawn[command.w1] = ++frames;
        }
    }
    void update_screen() override {
        const vesperin::ViRegisters& registers = vesperin::get_vi_regs();
        // The display starts one line of 320 two-byte pixels into the buffer, so 640 is taken off
        // to get the address the list drew to. A buffer never drawn to gives 0, which fails once a
        // picture has been shown.
        const u32 frame = drawn[registers.origin - first_line];
        EXPECT_GE(frame, shown) << "an older picture comes again";
        // Counts changes of picture, not retraces: a frame that stays on for two retraces counts
        // once.
        shown_frames += std::exchange(shown, frame) != frame;
        black_screens += registers.horizontal_start == 0;
    }

private:
    static constexpr u32 depth_buffer_place = 0x400, first_line = 320 * 2;
    std::map<u32, u32> drawn; // the last frame in each frame buffer
    u32 frames = 0, shown = 0;
};

static void put_test_object() {
    const Ptr<ObjectSlot> slot = object_alloc(5, 4, 2);
    slot->update = callback<count_update>;
    slot->draw = callback<count_draw>;
    slot->enable_bits = 0xFFFF;
    slot->drawable = 1;
}

static void change_mode(GameMode mode, Callback<void(u32)> routine, GameMode result) {
    set_frame_routine(null); // as the game does: no step may see a mode that is only half there
    game_mode_request = mode;
    // Waits for both the mode and its routine, but at most 300 retraces, so a change that never
    // happens fails the checks below and doesn't hang the test.
    for (int i = 0; i < 300 && (game_mode_request != result || frame_routine != routine); ++i) wait_retraces(1);
    EXPECT_EQ(game_mode_request, result);
    EXPECT_TRUE(frame_routine == routine);
    wait_retraces(5);
}

/// Watches the game for a second. A busy machine misses retraces, and draws fewer frames.
static void expect_rhythm(const char* mode, const u32& steps, u32 steps_per_frame) {
    const u32 shown_before = shown_frames, black_before = black_screens, retraces_before = retrace_count;
    counts = {};
    wait_retraces(60);
    ++progress;
    const u32 retraces = retrace_count - retraces_before, frames = steps / steps_per_frame;
    EXPECT_LE(steps, retraces + 1) << mode;
    EXPECT_GE(steps, retraces * 3 / 4) << mode;
    // Steps of the other mode would make the sum larger than steps.
    EXPECT_EQ(counts.title_steps + counts.stage_steps, steps) << mode;
    EXPECT_NEAR(counts.updates, frames, 1) << mode;
    EXPECT_LE(counts.draws, counts.updates + 1) << mode;
    EXPECT_GE(counts.draws, frames / 2) << mode;
    EXPECT_GE(shown_frames - shown_before, frames / 2) << mode;
    EXPECT_EQ(black_screens, black_before) << mode;
}
// After a reset nothing may step, update or draw, and the screen must be black, not frozen on the
// last picture.
static void expect_standstill() {
    const u32 shown_before = shown_frames, black_before = black_screens;
    counts = {};
    wait_retraces(60);
    ++progress;
    EXPECT_EQ(counts.title_steps + counts.stage_steps + counts.updates + counts.draws, 0u);
    EXPECT_EQ(shown_frames, shown_before);
    EXPECT_GT(black_screens, black_before);
}

void game::direct_game(u32) {
    const int rounds = std::getenv("KESTRUN_LONG_TESTS") ? 100 : 2;
    wait_retraces(5);
    for (int round = 0; round < rounds; ++round) {
        // Each round starts and ends in the title, and is measured there, in a stage and after a
        // reset, which raises progress by three.
        front_end->state = FrontEndState::main_menu; // where it waits for the player
        front_end->counter = 0;
        put_test_object();
        expect_rhythm("title", counts.title_steps, 1);
        change_mode(enter_stage, callback<stage_frame_step>, mode_entered);
        put_test_object(); // stages begin with none
        expect_rhythm("stage", counts.stage_steps, 2);
        change_mode(reset_game, null, game_is_reset);
        expect_standstill();
        change_mode(enter_title, callback<title_frame_step>, mode_entered);
    }

    constexpr u32 reset_button = 669;
    // Sends the button's message to the scheduler's own queue, so the game handles it as an event.
    // Both reset flags must be set after 40 retraces.
    osSendMesg_trelix(frame_scheduler->events->queue, reset_button, vesperin::block);
    wait_retraces(40);
    EXPECT_EQ(game_mode_request, game_is_reset);
    EXPECT_EQ(reset_state, reset_pressed | display_shut_down);
    // The request for a stage must turn back into game_is_reset, with no frame routine set.
    change_mode(enter_stage, null, game_is_reset); // as long as the button counts as pressed

    trelix::quit();
    // The routine doesn't return; it goes on waiting after asking the runtime to quit.
    for (;;) wait_retraces(1);
}

// Runs the game until something calls quit, so callers can check the counters afterwards. They are
// cleared first because both runs share them.
static void play(TranslatedFunction* initialisation, void (*each_millisecond)(u64)) {
    counts = {};
    shown_frames = black_screens = progress = 0;
    loudest_sample = 0;
    const std::vector<u8> image = sample_cartridge();
    platform::write_file(fresh_app_folder() / "test.game.z64", image);
    trelix::set_section_tables(game::sections(), 1, game::overlays());
    trelix::register_game({.rom_hash = trelix::cartridge_digest(image),
                           .display_name = "Test",
                           .game_id = "test.game",
                           .mod_game_id = "test",
                           .boot_address = game::boot_address,
                           .boot_function = routines<game_boot_entry>[0].function,
                           .initialisation_callback = initialisation});
    // Runs on a guest thread, as the counters require. The first call adds the test's routines to
    // the function map before it launches the director, since the game reaches them by address.
    hooks.levels_on_mode_update = [](bool gameplay) {
        static constexpr Global<0x80180000, vesperin::OSThread> director;
        static bool first = true;
        if (std::exchange(first, false)) {
            for (const RoutineEntry& routine : routines<count_update, count_draw, direct_game>)
                trelix::add_function_to_map(routine.address, routine.function);
            launch_thread(director, 100, address_of<direct_game>, 0, 0x80700000, 20);
        }
        ++(gameplay ? counts.stage_steps : counts.title_steps);
    };

    const char* arguments[]{"program", "--game", "test"};
    trelix::Configuration configuration;
    configuration.argc = 3;
    configuration.argv = arguments;
    configuration.renderer.create_render_context = [](vesperin::renderer::WindowHandle, bool) {
        return std::unique_ptr<vesperin::renderer::RendererContext>(new Onlooker);
    };
    configuration.get_rsp_microcode = [](const vesperin::OSTask&) { return &rsp::aspMain; };
    configuration.audio.queue_samples = [](Ptr<s16> samples, u32 count) {
        // Keeps the highest positive sample; negative peaks don't count.
        for (u32 i = 0; i < count; ++i) loudest_sample = std::max<s32>(loudest_sample, samples[s32(i)]);
    };
    configuration.gfx.update_gfx = each_millisecond;
    trelix::start(configuration);
}

TEST(Boot, PlaysTitleAndStagesAndResets) {
    play(nullptr, [](u64) {
        using std::chrono::steady_clock;
        static u32 last_progress = 0;
        static auto since = steady_clock::now();
        // New progress restarts the clock. The 20 seconds leave room for a mode change that uses
        // up its 300 retraces, about five seconds, and for the measured second after it.
        if (std::exchange(last_progress, progress.load()) != progress) since = steady_clock::now();
        if (steady_clock::now() - since < std::chrono::seconds(20)) return;
        ADD_FAILURE() << "the game stands still";
        trelix::quit();
    });
    EXPECT_GE(progress, 3u);
    EXPECT_GT(loudest_sample, 1000) << "there is music";
}

TEST(Boot, ShowsNothingOnAPalConsole) {
    play([](u8*, trelix_context*) { television_type = pal; },
         [](u64) {
             // No mode update comes here, so the director never starts and this callback has to
             // end the run, after more than 60 black retraces.
             if (black_screens > 60) trelix::quit();
         });
    EXPECT_EQ(counts.title_steps, 0u);
    EXPECT_EQ(shown_frames, 0u);
}
