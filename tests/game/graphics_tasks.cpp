/*
 * Tests the way of a graphics task from its submission to the frame on screen, and the game code
 * that has to wait for tasks. The fixture brings up the scheduler and graphics, then runs each
 * test's code as a low-priority game thread. Started tasks are recorded instead of run, and they
 * end when a test posts their events, so the count of tasks in flight can be checked at every
 * stage. One test puts the real start routine back and uses a renderer that holds up its first
 * frame.
 */
#include "game/graphics/graphics_tasks.hpp"

#include "game/characters/strips.hpp"
#include "game/graphics/frame.hpp"
#include "game/objects/object_pool.hpp"
#include "game/system/cartridge_reads.hpp"
#include "game/two_d/text.hpp"
#include "platform/clock.hpp"
#include "tests/game/game_threads.hpp"
#include "vesperin/callbacks.hpp"
#include "vesperin/events.hpp"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

using namespace game;
using vesperin::OSTask;

namespace {

struct GraphicsTasks : testing::Test {
    GameThreads threads;
    static inline std::vector<u32> frames; // what the frame routine was called with

    static constexpr Callback<void(u32)> routine{0x80700000};
    GraphicsTasks() {
        frames.clear();
        // Register 4 carries the first argument of a guest call. Binding the address anew for each
        // test also replaces a lambda that an earlier test left there.
        trelix::add_function_to_map(routine.address, [](u8*, trelix_context* c) { frames.push_back(u32(c->r[4])); });
    }

    /// The game's graphics are up; from now on tasks end when the test has them end.
    void play(const std::function<void()>& code) {
        threads.play([&] {
            // Setting up the graphics submits a task of its own, and no test code is there yet to
            // end it, so it ends by itself. Clearing the record afterwards makes started[0] the
            // test's own first task.
            GameThreads::tasks_end_at_once = true;
            scheduler_create(ntsc_mode, 1);
            graphics_system_init();
            GameThreads::tasks_end_at_once = false;
            GameThreads::started.clear();
            code();
        });
    }
    static constexpr Ptr<DisplayCommand> list{0x80300000};
};

TEST_F(GraphicsTasks, FirstTaskSetsThePipelineUp) {
    // This calls the threads' play directly, since the fixture's own would clear the very task
    // that is examined here.
    threads.play([] {
        GameThreads::tasks_end_at_once = true;
        scheduler_create(ntsc_mode, 1);
        graphics_system_init();
        EXPECT_EQ(graphics_tasks_in_flight, 0u);
        ASSERT_EQ(GameThreads::started.size(), 1u);

        const OSTask& task = GameThreads::started[0];
        EXPECT_EQ(task.type, OSTask::graphics);
        EXPECT_EQ(task.microcode, graphics_microcodes[triangle_microcode].code);
        EXPECT_EQ(task.microcode_data, graphics_microcodes[triangle_microcode].data);
        EXPECT_EQ(task.data_size, 24u);
        const Ptr<u32> words(task.data);
        // The 24 bytes are three commands of two words each. Words 3 and 5, the second halves of
        // the last two, are not compared.
        const std::vector<u32> commands{words[0], words[1], words[2], words[4]};
        EXPECT_EQ(commands,
                  (std::vector<u32>{0xDE000000, first_display_list.address & 0x1FFFFFFF, 0xE9000000, 0xDF000000}));
    });
}

TEST_F(GraphicsTasks, FrameIsShownWhenItsLastTaskIsDone) {
    play([] {
        screen_on_next_frame();
        // The target has to be read before the submission that ends the frame, because that one
        // already moves it to the next buffer.
        const u32 first = target_frame_buffer;
        gfx_submit(list, 80, triangle_microcode, 0x50000);
        // A display command has 8 bytes, so list + 10 is where the 80 bytes of the first task end.
        gfx_submit(list + 10, 16, line_microcode, ends_frame);
        EXPECT_EQ(graphics_tasks_in_flight, 2u);
        const u32 second = target_frame_buffer;
        EXPECT_NE(second, first);

        GameThreads::end_task(true);
        EXPECT_EQ(graphics_tasks_in_flight, 1u);
        GameThreads::retrace();
        EXPECT_NE(osViGetNextFramebuffer_trelix(), first) << "half a frame";
        EXPECT_EQ(GameThreads::vi.horizontal_start, 0u) << "the screen is still black";

        // The last task's end makes the buffer the next one to show at once, but the video
        // registers only change with the retrace that follows.
        GameThreads::end_task(true);
        EXPECT_EQ(graphics_tasks_in_flight, 0u);
        EXPECT_EQ(osViGetNextFramebuffer_trelix(), first);
        GameThreads::retrace();
        EXPECT_NE(GameThreads::vi.horizontal_start, 0u);

        // The upper half of the submitted flags arrives as the task's flags: 0x50000 becomes 5.
        const OSTask &whole = GameThreads::started[0], &lines = GameThreads::started[1];
        EXPECT_EQ(whole.data, list.address);
        EXPECT_EQ(whole.data_size, 80u);
        EXPECT_EQ(whole.flags, 5u);
        EXPECT_EQ(lines.data, list.address + 80);
        EXPECT_EQ(lines.microcode, graphics_microcodes[line_microcode].code);

        gfx_submit(list, 8, triangle_microcode, ends_frame);
        EXPECT_EQ(target_frame_buffer, first) << "the buffers take turns";
        GameThreads::end_task(true);
        EXPECT_EQ(osViGetNextFramebuffer_trelix(), second);

        screen_off();
        GameThreads::retrace();
        EXPECT_EQ(GameThreads::vi.horizontal_start, 0u);
    });
}

TEST_F(GraphicsTasks, TaskMayFlagTheNextOne) {
    play([] {
        GameThreads::tasks_end_at_once = true;
        // The first task's own flags stay 0, but the second gets 2 on top of its 1 from 0x10000,
        // which makes 3. The third is back at 0, so the mark lasts for one task only.
        for (const u32 flags : {u32(next_task_flagged), 0x10000u, 0u}) gfx_submit(list, 8, 0, flags);
        wait_for_graphics_tasks();
        EXPECT_EQ(GameThreads::started[0].flags, 0u);
        EXPECT_EQ(GameThreads::started[1].flags, 3u);
        EXPECT_EQ(GameThreads::started[2].flags, 0u);
    });
}

TEST_F(GraphicsTasks, FrameRoutineRunsOnEachRetrace) {
    play([] {
        // These two retraces come before a routine is set and must leave no entry. The three
        // expected ones are two with nothing in flight and one with the submitted task.
        GameThreads::retrace(2);
        set_frame_routine(routine);
        GameThreads::retrace(2);
        gfx_submit(list, 8, 0, 0);
        GameThreads::retrace();
        EXPECT_EQ(frames, (std::vector<u32>{0, 0, 1})) << "the tasks in flight";
        GameThreads::end_task(true);
        set_frame_routine(null);
        GameThreads::retrace();
        EXPECT_EQ(frames.size(), 3u);
    });
}

TEST_F(GraphicsTasks, RoutinesNeverShareAFrame) {
    play([] {
        gfx_submit(list, 8, 0, ends_frame);
        // Posting alone doesn't let the scheduler's threads run, so the count is still 1
        // afterwards. Setting the routine has to take the waiting events in first, which brings it
        // to 0.
        vesperin::post_sp_event(); // nobody has heard of it yet
        vesperin::post_dp_event();
        EXPECT_EQ(graphics_tasks_in_flight, 1u);
        set_frame_routine(routine);
        EXPECT_EQ(graphics_tasks_in_flight, 0u);
        EXPECT_EQ(frame_routine, routine);
    });
}

TEST_F(GraphicsTasks, AFrameIsBuiltWhenTheLastOneIsRead) {
    play([] {
        object_pool_init();
        // This replaces the fixture's lambda at the same address: what counts here is the number
        // of tasks in flight at the moment the object is drawn.
        trelix::add_function_to_map(routine.address,
                                    [](u8*, trelix_context*) { frames.push_back(graphics_tasks_in_flight); });
        const Ptr<ObjectSlot> thing = object_alloc(1, not_updated, 2);
        thing->draw = Callback<void(Ptr<ObjectSlot>)>(routine.address);
        // The object's bits match the game mode set below; together with the drawable mark they
        // get its draw routine called.
        thing->enable_bits = mode_title;
        thing->drawable = 1;
        game_mode_bits = mode_title;
        player_mode_bits = one_player;

        gfx_submit(list, 8, 0, ends_frame);
        vesperin::post_sp_event(); // nobody has heard of it yet
        vesperin::post_dp_event();
        render_frame_task();
        EXPECT_EQ(frames, std::vector<u32>{0}) << "the tasks in flight";
    });
}

TEST_F(GraphicsTasks, TextsAreTypedWhenTheLastFrameIsRead) {
    play([] {
        constexpr Ptr<TextRecord> record(0x80310000);
        const Ptr<char> text(0x80320000);
        *text = ' ';
        record->rest = text;

        gfx_submit(list, 8, 0, ends_frame);
        vesperin::post_sp_event();
        vesperin::post_dp_event();
        // Nothing in the test lets other threads run after the events were posted, so the step
        // itself must have waited for the count to fall from 1 to 0.
        EXPECT_TRUE(text_record_step(record));
        EXPECT_EQ(graphics_tasks_in_flight, 0u);
    });
}

TEST_F(GraphicsTasks, StripsAreLoadedWhenTheLastFrameIsRead) {
    play([] {
        constexpr Ptr<Character> who(0x80310000);
        who->kind = first_kind_with_strips;
        // The cartridge read is replaced by a note of the tasks in flight, taken just when the
        // strips would overwrite memory. The character's kind is one for which the load gets as
        // far as this read.
        guest::replace_routine(routines<rom_read_dma>[0],
                               [](u8*, trelix_context*) { frames.push_back(graphics_tasks_in_flight); });
        gfx_submit(list, 8, 0, ends_frame);
        vesperin::post_sp_event();
        vesperin::post_dp_event();
        tex3d_slot_load(who);
        EXPECT_EQ(frames, std::vector<u32>{0}) << "the tasks in flight: their numbers lie where strips are loaded";
    });
}

/// Reads lists at once; frames are drawn when the test lets it.
struct SlowRenderer : vesperin::renderer::RendererContext {
    bool is_valid() override { return true; }
    bool update_config(const vesperin::renderer::GraphicsConfig&, const vesperin::renderer::GraphicsConfig&) override {
        return true;
    }
    void set_present_mode() override {}
    void send_display_list(const OSTask&) override { ++lists; }
    void end_frame() override {
        // Looks every millisecond whether it may draw and gives up after 1000 rounds, about a
        // second, so a test that fails early can't hold the renderer forever.
        for (int ms = 0; ms < 1000 && !may_draw; ++ms) platform::sleep_until(platform::nanoseconds() + 1'000'000);
    }
    void send_dummy_workload(u32) override {}
    void update_screen() override {}
    void shutdown() override {}
    u32 get_display_refresh_rate() const override { return 60; }
    float get_resolution_scale() const override { return 1; }

    // Atomic because the renderer is called on another thread than the game code that reads and
    // sets these.
    static inline std::atomic<u32> lists;
    static inline std::atomic<bool> may_draw;
};

TEST_F(GraphicsTasks, StepsDoNotWaitForASlowRenderer) {
    vesperin::Callbacks callbacks;
    callbacks.renderer.create_render_context = [](vesperin::renderer::WindowHandle, bool) {
        return std::unique_ptr<vesperin::renderer::RendererContext>(new SlowRenderer);
    };
    vesperin::set_callbacks(callbacks);
    vesperin::set_game_paused(true); // the test has the retraces come
    vesperin::init_events({});
    trelix::add_function_to_map(routine.address, [](u8*, trelix_context*) {
        render_frame_task();
        wait_for_graphics_tasks(); // as steps do that change what was shown
        frames.push_back(SlowRenderer::lists);
    });
    play([] {
        // This must come after the fixture's set-up, which relies on the replacement routine to
        // end its task at once. From here on tasks reach the renderer.
        restore_routine(routines<osSpTaskStartGo_trelix>[0]);
        object_pool_init();
        game_mode_bits = mode_title;
        player_mode_bits = one_player;
        const auto step = [](size_t count) {
            // Adding the current size turns the number of further runs into a total. Retraces go
            // on until the routine has run that often, however many that takes.
            for (count += frames.size(); frames.size() < count;) GameThreads::retrace();
        };
        SlowRenderer::lists = 0;
        SlowRenderer::may_draw = false;
        set_frame_routine(routine);
        step(5);
        // One frame sends two lists. The count stays at 2 for five runs while the first frame is
        // being drawn, and reaches 4 once a second frame may be sent.
        EXPECT_EQ(frames, std::vector<u32>(5, 2)) << "a second frame's lists would have had to wait";
        SlowRenderer::may_draw = true;
        while (vesperin::is_drawing_frame()) std::this_thread::yield();
        step(1);
        EXPECT_EQ(frames.back(), 4u);
        set_frame_routine(null);
    });
    // The event threads are joined before the callbacks they use are taken away.
    threads.end_events();
    vesperin::set_game_paused(false);
    vesperin::set_callbacks({});
}

TEST_F(GraphicsTasks, DrawingStartsInABufferThatIsNotShown) {
    play([] {
        const Local<u32, 3> buffers;
        // Copies the addresses into guest memory, where the set-up reads them, and returns the
        // buffer it chose to draw in.
        const auto set_up = [&](std::array<u32, 3> table) {
            for (s32 i = 0; i < 3; ++i) buffers[i] = table[u32(i)];
            frame_buffers_setup(buffers, 3);
            return target_frame_buffer.value();
        };
        // With 0x80100000 on screen, the first table's first entry is passed over for its second,
        // while the second table's first entry can be used as it is.
        osViSwapBuffer_trelix(0x80100000);
        EXPECT_EQ(set_up({0x80100000, 0x80200000, 0x80300000}), 0x80200000u);
        EXPECT_EQ(set_up({0x80200000, 0x80100000, 0x80300000}), 0x80200000u);
        EXPECT_EQ(frame_scheduler->frame_buffer_count, 3);
        EXPECT_EQ(set_up({0x80100000, 0x80100000, 0x80100000}), 0x80100000u);
        EXPECT_EQ(frame_scheduler->frame_buffer_count, 1) << "they are one and the same";
        // With a single buffer there is no other to change to, so a task that waited for it to
        // leave the screen would never start.
        gfx_submit(list, 8, 0, 0);
        EXPECT_EQ(GameThreads::started.size(), 1u) << "although the buffer is shown";
    });
}

TEST_F(GraphicsTasks, DrawOverImagesOnly) {
    play([] {
        constexpr u32 image_size = 320 * 240 * 2;
        const u32 first = frame_buffers[0] & 0x1FFFFFFF, second = frame_buffers[1] & 0x1FFFFFFF;
        // The expected number is what is left of the image from the address on: 640 bytes before
        // the end, one row of 320 two-byte pixels, gives 640, and the end itself gives 0.
        // Addresses are physical, hence the masks above.
        const struct {
            const char* what;
            u32 address, bytes;
        } cases[]{{"a frame buffer", first, image_size}, {"the end of the other one", second + image_size - 640, 640},
                  {"behind it", second + image_size, 0}, {"the depth buffer", 0x400, image_size},
                  {"the game's variables", 0x100000, 0}, {"mods' memory", 0x1000000, 0x1F000000},
                  {"no memory", 0x7FFFFFFF, 0}};
        for (const auto& c : cases) EXPECT_EQ(drawable_bytes(c.address), c.bytes) << c.what;
    });
}

TEST_F(GraphicsTasks, WaitsForSoManyRetraces) {
    play([] {
        const u32 before = retrace_count;
        wait_retraces(0);
        EXPECT_EQ(retrace_count, before);
        // While the test waits, the least important thread makes the retraces, so the wait ends by
        // itself and after exactly seven.
        wait_retraces(7);
        EXPECT_EQ(retrace_count, before + 7);
        EXPECT_EQ(get_display_rate(), 60);
    });
}

} // namespace
