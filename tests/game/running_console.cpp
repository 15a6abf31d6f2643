/*
 * Runs the game's scheduler and graphics with all console devices on their own threads and checks
 * that pictures and sound both keep going. A frame routine writes its number and target frame
 * buffer into a display list, and the fake renderer reads them back and records them, while
 * another thread sends audio tasks one by one. The records are plain vectors without a lock, so
 * the checks wait until the console's scope has closed and its destructor has joined the event
 * threads.
 */
#include "game/graphics/graphics_tasks.hpp"
#include "tests/support/game_machine.hpp"
#include "tests/support/guest_threads.hpp"
#include "vesperin/callbacks.hpp"
#include "vesperin/events.hpp"

#include <gtest/gtest.h>

using namespace game;

namespace {

struct Frame {
    u32 number, frame_buffer;
    bool operator==(const Frame&) const = default;
};

// Written by one thread, read when all have ended.
std::vector<Frame> drawn;
// An address is added only when it differs from the last one, so the length counts changes of
// picture, not calls.
std::vector<u32> shown; // frame buffers
// Atomic because the microcode raises it while make_sounds reads it on another thread.
std::atomic<u32> sounds = 0;

struct FakeRenderer : vesperin::renderer::RendererContext {
    bool is_valid() override { return true; }
    bool update_config(const vesperin::renderer::GraphicsConfig&, const vesperin::renderer::GraphicsConfig&) override {
        return true;
    }
    void set_present_mode() override {}
    void send_display_list(const vesperin::OSTask& task) override {
        const Ptr<u32> list(task.data);
        const Frame frame{list[0], list[1]};
        // A buffer may be drawn into only while it is neither on the screen nor queued to come
        // next.
        EXPECT_NE(osViGetCurrentFramebuffer_trelix(), frame.frame_buffer) << "drawn where it can be seen";
        EXPECT_NE(osViGetNextFramebuffer_trelix(), frame.frame_buffer);
        drawn.push_back(frame);
    }
    void end_frame() override {}
    void send_dummy_workload(u32) override {}
    void update_screen() override {
        const u32 origin = vesperin::get_vi_regs().origin;
        if (shown.empty() || shown.back() != origin) shown.push_back(origin);
    }
    void shutdown() override {}
    u32 get_display_refresh_rate() const override { return 60; }
    float get_resolution_scale() const override { return 1; }
};

/// All of the console's devices run, in their own time.
struct RunningConsole : ThreadedMachine<GameMachine> {
    RunningConsole() {
        vesperin::Callbacks callbacks;
        callbacks.rsp.run_rsp_microcode = vesperin::run_rsp_microcode;
        callbacks.renderer.create_render_context = [](vesperin::renderer::WindowHandle, bool) {
            return std::unique_ptr<vesperin::renderer::RendererContext>(new FakeRenderer);
        };
        vesperin::set_callbacks(callbacks);
        vesperin::set_message_queue_control({true, true, true, false, false, false, true});
        vesperin::set_rsp_microcode_chooser([](const vesperin::OSTask&) -> vesperin::RspMicrocode* {
            // No sound is computed: each run is counted, and the comma operator then yields the
            // exit reason.
            return [](u8*, u32) { return ++sounds, vesperin::rsp_exit_broke; };
        });
        vesperin::init_events({});
    }
    ~RunningConsole() {
        // The flag goes up before the signal, so whoever wakes finds it set. After the join
        // nothing is added to the records.
        quit = true;
        renderer_may_shut_down.signal();
        vesperin::join_event_threads();
    }
};

// As the game does it: two tasks a frame, and sound all the while.
void build_frame(u8*, trelix_context* c) {
    static u32 frame = 0;
    static constexpr GlobalArray<0x80300000, u32, 64> lists;
    // Register 4 carries the callback's argument. From 2 up no list is built, and the frame number
    // stays as it is.
    if (u32(c->r[4]) >= 2) return;
    // Frame 1 uses words 32 and 33, frame 2 words 0 and 1, so a new frame leaves the previous
    // one's list alone.
    const s32 list = s32(++frame % 2 * 32);
    lists[u32(list)] = frame;
    lists[u32(list) + 1] = target_frame_buffer;
    for (const u32 flags : {0u, u32(ends_frame)}) gfx_submit((lists + list).as<DisplayCommand>(), 8, 0, flags);
}

void make_sounds() {
    const LocalQueue<2> retraces, replies;
    const Local<SchedulerClient> client;
    scheduler_add_client(client, retraces, Notice::retrace);
    for (u32 number = 1;; ++number) {
        // The request lives until the end of the round, past the reply, so its address holds while
        // the scheduler works on it.
        const Local<TaskRequest> request;
        request->task->type = vesperin::OSTask::audio;
        request->task->microcode_data = 0x80400000;
        request->reply_queue = replies;
        request->reply_message = number;
        send(scheduler_rsp_task_queue(), Ptr<TaskRequest>(request).address);
        EXPECT_EQ(receive(replies), number);
        EXPECT_GE(sounds, number) << "the reply came too early";
        receive(retraces);
    }
}

TEST(GameOnARunningConsole, ShowsFramesAndKeepsSounding) {
    constexpr u32 frames = 60;
    {
        RunningConsole console;
        television_type = ntsc;
        trelix::add_function_to_map(0x80700000, build_frame);
        std::promise<void> enough;
        console.run([&] {
            scheduler_create(ntsc_mode, 1);
            console.start(9, [&] { // the game's main thread
                graphics_system_init();
                console.start(70, make_sounds);
                set_frame_routine(Callback<void(u32)>(0x80700000));
                screen_on_next_frame();
                wait_retraces(frames);
                enough.set_value();
            });
        });
        enough.get_future().wait();
    }

    ASSERT_GE(drawn.size(), frames / 2);
    // Frames start at index 1 and take two entries: index 3 gives 3 / 2 + 1 = 2. The bound drops a
    // last frame with one task.
    for (size_t i = 1; i + 1 < drawn.size(); i += 2) { // the first task only sets the pipeline up
        EXPECT_EQ(drawn[i], drawn[i + 1]) << "both tasks of a frame";
        EXPECT_EQ(drawn[i].number, u32(i / 2 + 1));
        EXPECT_NE(drawn[i].frame_buffer, drawn[i - 1].frame_buffer);
    }
    // With 61 tasks there are 30 frames, and 29 must have been shown: the last may still be
    // waiting.
    EXPECT_GE(shown.size(), drawn.size() / 2 - 1) << "each frame is seen";
    EXPECT_GE(sounds, frames / 2);
}

} // namespace
