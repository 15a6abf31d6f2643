/*
 * Runs the real event threads against a fake renderer that writes down each request in a journal.
 * A test registers the fakes, starts the threads, submits tasks or changes settings, and then
 * compares journal entries and the messages in the console's queue. A mutex that the fake takes
 * before it draws, ends a frame or updates the screen lets a test hold the renderer up at a known
 * point. The journal is never emptied, and several tests compare it from its first entry on, so
 * these need a process in which no other test has filled it.
 */
#include "vesperin/events.hpp"
#include "platform/clock.hpp"
#include "platform/thread.hpp"
#include "tests/vesperin/console.hpp"
#include "vesperin/callbacks.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <condition_variable>
#include <mutex>

using namespace vesperin;
using renderer::GraphicsApi;
using renderer::GraphicsConfig;
using renderer::SetupResult;

/// What the renderer and the callbacks were asked to do, in order.
static struct Journal {
    // An entry made anywhere but on the graphics thread gets a suffix, so that a call from the
    // wrong thread shows in the text.
    void add(std::string entry) {
        const std::scoped_lock lock(mutex);
        entries.push_back(platform::thread_name() == "Gfx Thread" ? entry : entry + " on another thread");
        changed.notify_all();
    }
    /// The entries that begin so; waits until there are that many.
    std::vector<std::string> wait_for(std::string_view start, size_t count) {
        std::unique_lock lock(mutex);
        std::vector<std::string> found;
        // Collects anew at each wake-up. After ten seconds it returns what there is, so the
        // comparison fails and the test doesn't hang. A count of 0 returns at once with the
        // entries so far.
        changed.wait_for(lock, std::chrono::seconds(10), [&] {
            found.clear();
            std::ranges::copy_if(entries, std::back_inserter(found), [&](auto& e) { return e.starts_with(start); });
            return found.size() >= count;
        });
        return found;
    }
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<std::string> entries;
} journal;

// The fake renderer reads this and the API when it is created, so a test has to set them before it
// starts the threads.
static SetupResult setup_result = SetupResult::success;
static GraphicsApi api = GraphicsApi::vulkan;
static std::mutex renderer_busy; // held by a test to keep the renderer from going on

struct FakeRenderer : renderer::RendererContext {
    explicit FakeRenderer(bool developer_mode) {
        // The inherited member hides the static variable of the same name, hence both qualifiers.
        RendererContext::setup_result = ::setup_result;
        graphics_api = api;
        journal.add(developer_mode ? "create for a developer" : "create");
    }
    ~FakeRenderer() override { journal.add("destroy"); }
    bool is_valid() override { return RendererContext::setup_result == SetupResult::success; }
    bool update_config(const GraphicsConfig& from, const GraphicsConfig& to) override {
        journal.add("config " + std::to_string(from.spare_option) + " " + std::to_string(to.spare_option));
        // Takes odd options and refuses even ones, so a test can choose which it gets.
        return to.spare_option % 2 != 0;
    }
    void set_present_mode() override {}
    void send_display_list(const OSTask& task) override {
        // Locked before the entry is made: as long as a test holds the mutex, the journal can't
        // gain a drawing.
        const std::scoped_lock lock(renderer_busy);
        journal.add("draw " + std::to_string(task.data));
    }
    void end_frame() override {
        const std::scoped_lock lock(renderer_busy);
        journal.add("frame");
    }
    void send_dummy_workload(u32 framebuffer) override {
        journal.add(framebuffer == 0x80700000 ? "dummy A" : framebuffer == 0x80725800 ? "dummy B" : "dummy ?");
    }
    void update_screen() override {
        const std::scoped_lock lock(renderer_busy);
        journal.add("screen " + std::to_string(get_vi_regs().origin));
    }
    void shutdown() override { journal.add("shutdown"); }
    u32 get_display_refresh_rate() const override { return 144; }
    float get_resolution_scale() const override { return 2.5f; }
};

static Callbacks fakes() {
    Callbacks callbacks;
    callbacks.rsp = {[] { journal.add("rsp constants"); }, run_rsp_microcode};
    callbacks.renderer.create_render_context = [](renderer::WindowHandle, bool developer_mode) {
        return std::unique_ptr<renderer::RendererContext>(new FakeRenderer(developer_mode));
    };
    callbacks.events.gfx_init_callback = [] { journal.add("gfx init"); };
    return callbacks;
}

struct Events : testing::Test {
    Console console;

    void start(const Callbacks& callbacks = fakes()) {
        set_callbacks(callbacks);
        init_events({});
    }
    void stop() {
        // The threads have to hear of the end before they are joined. After the join, nothing of
        // theirs adds to the journal any more, so it may be read without its mutex.
        console.quit = true;
        console.renderer_may_shut_down.signal();
        join_event_threads();
    }
    static Ptr<OSTask> make_task(u32 type, u32 data) {
        // The same guest memory each time: a new task overwrites the one before, even if that has
        // not run yet.
        const Ptr<OSTask> task(0x80200000);
        task->type = type;
        task->data = data;
        return task;
    }
};

TEST_F(Events, RendererLivesOnItsThread) {
    GraphicsConfig config;
    // Makes the configuration differ from the default while the spare option stays 0, which is why
    // "config 0 0" is expected below. Without such a change no comparison is recorded at the
    // start.
    config.developer_mode = true;
    set_graphics_config(config);
    start();
    EXPECT_EQ(get_graphics_api(), GraphicsApi::vulkan);
    // By the second screen update the renderer is up and has taken its configuration.
    journal.wait_for("screen", 2);
    stop();
    // Both answers outlast the renderer, which is destroyed by now.
    EXPECT_EQ(get_display_refresh_rate(), 144u);
    EXPECT_EQ(get_resolution_scale(), 2.5f);

    std::vector<std::string>& entries = journal.entries;
    EXPECT_TRUE(std::ranges::none_of(entries, [](auto& e) { return e.ends_with("on another thread"); }));
    ASSERT_GT(entries.size(), 8u);
    EXPECT_EQ(std::vector(entries.begin(), entries.begin() + 4),
              (std::vector<std::string>{"create for a developer", "gfx init", "rsp constants", "config 0 0"}));
    EXPECT_EQ(std::vector(entries.end() - 2, entries.end()), (std::vector<std::string>{"shutdown", "destroy"}));
}

TEST_F(Events, PreinitMakesTheCallerAGameThread) {
    static u32 rate = 0;
    Callbacks callbacks = fakes();
    callbacks.audio.set_frequency = [](u32 r) { rate = r; };
    set_callbacks(callbacks);
    // A new thread, because the console has already made the test's own one a game thread.
    std::thread([&] {
        preinit({});
        EXPECT_EQ(send_message(console.queue, 1, dont_block), 0);
        EXPECT_EQ(console.queue->count, 1) << "delivered at once";
    }).join();
    // Nobody here asked for a frequency: preinit sets this one by itself.
    EXPECT_EQ(rate, 48000u);
    stop();
    join_thread_cleaner();
}

TEST_F(Events, ConfigurationIsComparedWithTheOneLastTaken) {
    start();
    size_t changes = 0;
    // The refused 2 doesn't become the one to compare with, so 3 is compared with 1 again.
    for (const s32 option : {1, 2, 3}) { // the fake refuses 2
        GraphicsConfig config;
        config.spare_option = option;
        set_graphics_config(config);
        EXPECT_EQ(get_graphics_config(), config);
        // Waits for each comparison before the next change, or the renderer might see only the
        // later of two configurations.
        journal.wait_for("config", ++changes);
    }
    stop();
    EXPECT_EQ(journal.wait_for("config", 3), (std::vector<std::string>{"config 0 1", "config 1 2", "config 1 3"}));
}

TEST_F(Events, SignalProcessorIsFreeWhileTheRendererDraws) {
    set_event_message(event_sp, console.queue, 667);
    set_event_message(event_dp, console.queue, 668);
    start();
    for (u32 i = 0; i < 200; ++i) {
        {
            // While the drawing is held up, the signal processor's message 667 has to come and the
            // display processor's 668 must not.
            const std::scoped_lock lock(renderer_busy);
            submit_rsp_task(make_task(OSTask::graphics, i));
            ASSERT_EQ(console.wait_for_message(), 667u);
            ASSERT_EQ(console.received(), std::vector<u32>{});
        }
        ASSERT_EQ(console.wait_for_message(), 668u);
        const std::scoped_lock lock(journal.mutex);
        // No waiting here: the drawing has to be in the journal before 668 is sent.
        ASSERT_NE(std::ranges::find(journal.entries, "draw " + std::to_string(i)), journal.entries.end());
    }
    stop();
}

TEST_F(Events, OtherTasksRunAsTheyWereWhenStarted) {
    static std::atomic<bool> may_run = false;
    static std::vector<u32> ran;
    set_rsp_microcode_chooser([](const OSTask& task) -> RspMicrocode* {
        // Holds the first task until the test has submitted all three, then lets them through
        // without a stop.
        may_run.wait(false);
        ran.push_back(task.data);
        return [](u8*, u32) { return rsp_exit_broke; };
    });
    set_event_message(event_sp, console.queue, 667);
    start();
    // All three use the same guest memory, which holds 3 in the end. That 1, 2, 3 run proves that
    // each task was copied when it was submitted.
    for (const u32 data : {1, 2, 3}) submit_rsp_task(make_task(OSTask::audio, data));
    EXPECT_EQ(console.received(), std::vector<u32>{});
    may_run = true;
    may_run.notify_all();
    for (int i = 0; i < 3; ++i) EXPECT_EQ(console.wait_for_message(), 667u);
    stop();
    // May be read without a lock, since the threads have been joined.
    EXPECT_EQ(ran, (std::vector<u32>{1, 2, 3}));
}

TEST_F(Events, ScreenShowsWhatTheGameAskedForLast) {
    static std::atomic<u32> ticks = 0;
    Callbacks callbacks = fakes();
    callbacks.events.vi_callback = [] {
        // The third tick ends the time without a game, and the fourth asks for another
        // framebuffer.
        if (++ticks == 3) Console::game_started = true;
        if (ticks == 4) set_next_framebuffer(0x80100000);
    };
    start(callbacks);
    const std::vector<std::string> screens = journal.wait_for("screen", 6);
    stop();
    const auto origin = [](u32 framebuffer) { return "screen " + std::to_string(framebuffer + 0x280); };
    // Without a game the two dummy pictures take turns: A, B, A. Then the last one stays for an
    // update, until the framebuffer from the fourth tick shows from the fifth update on. Each
    // origin lies 0x280 bytes into its framebuffer.
    EXPECT_EQ(std::vector(screens.begin(), screens.begin() + 6),
              (std::vector<std::string>{origin(0x700000), origin(0x725800), origin(0x700000), origin(0x700000),
                                        origin(0x100000), origin(0x100000)}));
    EXPECT_EQ(journal.wait_for("dummy", 3), (std::vector<std::string>{"dummy A", "dummy B", "dummy A"}))
        << "only while no game runs";
}

TEST_F(Events, TicksSixtyTimesASecond) {
    static std::atomic<u32> ticks = 0;
    Console::game_started = true;
    set_event_message(event_ai, console.queue, 5);
    Callbacks callbacks = fakes();
    callbacks.events.vi_callback = [] { ++ticks; };
    start(callbacks);

    const auto wait_for_tick = [] {
        // Returns just after a tick, so the measured time begins and ends at one.
        for (const u32 before = ticks; ticks == before;) std::this_thread::yield();
        return platform::nanoseconds();
    };
    const u64 from = wait_for_tick();
    const u32 first = ticks;
    while (ticks < first + 59) wait_for_tick();
    const u64 to = wait_for_tick();
    const u32 counted = ticks - first;
    // The queue holds 16 messages, and far more ticks than that have passed.
    EXPECT_EQ(console.received().size(), 16u) << "the audio event comes with each, and fills the queue";
    stop();
    // At least 60 ticks are counted, and their number is divided by the time they really took, so
    // one that is seen late does little harm.
    const double rate = counted * 1e9 / double(to - from);
    EXPECT_GT(rate, 54.0) << "a busy machine may miss a few";
    EXPECT_LT(rate, 66.0);
}

TEST_F(Events, RendererNeedsNotCatchUpAfterAHoldUp) {
    static std::atomic<u32> ticks = 0;
    Callbacks callbacks = fakes();
    callbacks.events.vi_callback = [] { ++ticks; };
    start(callbacks);
    {
        const std::scoped_lock busy(renderer_busy);
        while (ticks < 90) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    submit_rsp_task(make_task(OSTask::graphics, 1));
    // At least 90 ticks passed while the renderer was held up. Had each left an update to be made,
    // there would be more than 70 by now.
    EXPECT_LT(journal.wait_for("screen", 0).size(), 70u);
    stop();
}

TEST_F(Events, FramesAreDrawnWhenAllOfThemHasBeenRead) {
    end_graphics_frame();
    EXPECT_FALSE(is_drawing_frame()) << "there is no renderer yet";
    start();
    set_event_message(event_dp, console.queue, 5);
    submit_rsp_task(make_task(OSTask::graphics, 1));
    while (console.received().empty()) std::this_thread::yield();
    // The task has been drawn, but the frame has not been ended, so nothing counts as being drawn.
    EXPECT_FALSE(is_drawing_frame());
    {
        const std::scoped_lock busy(renderer_busy);
        // With the renderer held up the frame can't be finished, so the next check doesn't depend
        // on luck.
        end_graphics_frame();
        EXPECT_TRUE(is_drawing_frame());
    }
    while (is_drawing_frame()) std::this_thread::yield();
    EXPECT_EQ(journal.wait_for("frame", 1).size(), 1u);
    stop();
}

TEST_F(Events, TargetFrameRate) {
    const struct {
        s32 mode, target;
        u32 rate;
    } cases[]{{0, 90, 30}, {1, 90, 144}, {2, 90, 90}, {2, 0, 30}, {2, -5, 30}, {3, 90, 30}};
    start();
    // The display's rate comes from the renderer, which has to be up first.
    journal.wait_for("screen", 2);
    for (const auto& c : cases) {
        GraphicsConfig config;
        config.refresh_rate_mode = c.mode;
        config.refresh_rate_target = c.target;
        set_graphics_config(config);
        EXPECT_EQ(get_target_frame_rate(30), c.rate) << c.mode << ", " << c.target;
    }
    stop();
}

/// A game of two threads: one idles, the other draws and plays something at each video interrupt.
static std::array<std::atomic<u32>, 3>
    answers; // to the video interrupt, the signal processor and the display processor
// Entry 0 starts the second thread, with entry 1 and a higher priority, drops its own to 0 and
// pauses. Entry 1 serves the queue in a loop that has no exit of its own.
static void run_game_thread(u32 entry, u32 stack, u32) {
    trelix_context registers;
    guest::reset_context(registers, stack);
    guest::context = &registers;
    if (entry == 0) {
        const Ptr<OSThread> frames(0x80300200);
        create_thread(frames, 4, 1, 0, 0x80780000, 50);
        start_thread(frames);
        set_thread_priority(guest::null, 0);
        pause_self();
    }
    const Ptr<GuestMessageQueue> queue(0x80300400);
    create_queue(queue, Ptr<u32>(0x80300500), 8);
    // The message numbers are also the places in `answers`: 0 for the video interrupt, 1 and 2 for
    // the processors.
    set_event_message(event_sp, queue, 1);
    set_event_message(event_dp, queue, 2);
    set_vi_event(queue, 0, 1);
    for (const guest::Local<u32> message;;) {
        recv_message(queue, message, block);
        ++answers[*message];
        // Only an interrupt brings new tasks. If the other messages did too, each task would beget
        // more.
        if (*message != 0) continue;
        const Ptr<OSTask> task(0x80300600);
        // Both tasks are written to the same place, the second one right after the first is
        // submitted.
        for (const u32 type : {OSTask::audio, OSTask::graphics}) task->type = type, submit_rsp_task(task);
    }
}

TEST_F(Events, GameRunsInStepAndEnds) {
    // Takes the place of the console's runtime, which has no entry that a guest thread could run.
    set_runtime({run_game_thread, &console.quit, [] { return true; }, &console.renderer_may_shut_down});
    set_rsp_microcode_chooser([](const OSTask&) -> RspMicrocode* { return [](u8*, u32) { return rsp_exit_broke; }; });
    set_vi_mode(Ptr<VideoMode>(0x80300800));
    start();
    start_thread_cleaner();
    const Ptr<OSThread> boot(0x80300000);
    create_thread(boot, 1, 0, 0, 0x80770000, 10);
    start_thread(boot);
    journal.wait_for("draw", 30);
    stop();
    join_thread_cleaner();
    EXPECT_GE(answers[0], 30u);
    // Thirty interrupts make 60 messages from the signal processor and 30 from the display
    // processor. The margins are for tasks still under way when the game is stopped.
    EXPECT_NEAR(answers[1], 2.0 * answers[0], 3) << "both kinds of task end on the signal processor";
    EXPECT_NEAR(answers[2], answers[0], 2);
}

TEST_F(Events, EndsWhileTheGameWaitsForItsPicture) {
    constexpr std::chrono::milliseconds some_ticks(100);
    start();
    std::unique_lock busy(renderer_busy);
    std::this_thread::sleep_for(some_ticks); // now the renderer is held up by a screen update
    std::thread game([&] {
        try {
            // Submits until the call throws, which is how this thread learns of the end. Without
            // that the join below would wait for ever.
            for (;;) submit_rsp_task(make_task(OSTask::graphics, 1));
        } catch (const thread_terminated&) {
        }
    });
    std::this_thread::sleep_for(some_ticks);
    // Set before the renderer is let go, so that it finds the end announced and draws none of the
    // waiting tasks.
    console.quit = true;
    busy.unlock();
    stop();
    game.join();
    EXPECT_EQ(journal.wait_for("draw", 0).size(), 0u);
}

// --- start-up errors -------------------------------------------------------------------------------------------------

TEST_F(Events, PlayerHearsWhyTheRendererDidNotComeUp) {
    // Becomes part of a regular expression, as the messages below do, where a dot stands for any
    // character.
    const std::string advice = "\nPlease make sure your GPU drivers and your OS are up to date.";
    const struct {
        SetupResult result;
        GraphicsApi api;
        std::string message;
    } cases[]{
        {SetupResult(1), GraphicsApi(0),
         "Failed to load dynamic libraries. Make sure the DLLs are next to the trelix executable."},
        {SetupResult(2), GraphicsApi(1),
         "D3D12 is not supported on this platform. Please select a different graphics API."},
        {SetupResult(3), GraphicsApi(0), "Unable to initialize Auto." + advice},
        {SetupResult(3), GraphicsApi(2), "Unable to initialize Vulkan." + advice},
        {SetupResult(3), GraphicsApi(3), "Unable to initialize Metal." + advice},
        {SetupResult(3), GraphicsApi(9), "Unable to initialize .Unknown graphics API.." + advice},
        {SetupResult(4), GraphicsApi(2), "Unable to find compatible graphics device." + advice},
        {SetupResult(5), GraphicsApi(2), ""},
    };
    for (const auto& c : cases) {
        // Each start runs in a child process, which takes over the values set here. Its exit
        // leaves the test itself running.
        setup_result = c.result;
        api = c.api;
        // Result 5 has no message of its own, so only the two general lines are expected.
        const std::string shown =
            c.message.empty() ? "" : "An error has been encountered on startup: " + c.message + "\n";
        EXPECT_EXIT(
            start(), testing::ExitedWithCode(1),
            testing::MatchesRegex(shown + "Failed to initialize the renderer\nExiting with exit status '1'.*\n"));
    }
}

TEST_F(Events, ProductMayNameTheApis) {
    setup_result = SetupResult::unsupported_api;
    Callbacks callbacks = fakes();
    callbacks.renderer.get_graphics_api_name = [](GraphicsApi) { return std::string("Our API"); };
    // The text only has to occur somewhere in the output here, unlike the full match above.
    EXPECT_EXIT(start(callbacks), testing::ExitedWithCode(1), "startup: Our API is not supported");
}

TEST_F(Events, NeedsARenderer) {
    // Empty callbacks, not the fakes: there is nothing that could create a renderer.
    EXPECT_EXIT(start({}), testing::ExitedWithCode(1),
                "mandatory render callback `create_render_context` was not registered");
}

TEST_F(Events, FailedTaskEndsTheProgram) {
    const auto run = [&] {
        set_rsp_microcode_chooser([](const OSTask&) -> RspMicrocode* { return nullptr; });
        start();
        submit_rsp_task(make_task(OSTask::audio, 0));
        // The task fails on another thread, so this one has to stay alive until the whole process
        // exits.
        for (;;) std::this_thread::sleep_for(std::chrono::seconds(1));
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(1), "Failed to execute task type: 2");
}
