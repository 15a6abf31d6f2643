/*
 * Drives the frame scheduler with retraces, ends of tasks and the reset event, and checks what
 * clients and task senders hear and which tasks are started. threads.play runs a test's body as a
 * game thread beside the scheduler. The body creates the scheduler before it adds clients or
 * submits tasks, and then plays the hardware itself through GameThreads. Notices and replies wait
 * in message queues until heard or replied empties them, so each look shows what has come since
 * the last.
 */
#include "game/system/frame_scheduler.hpp"
#include "tests/game/game_threads.hpp"

#include <gtest/gtest.h>

using namespace game;
using vesperin::OSTask;

namespace {

struct FrameScheduler : testing::Test {
    GameThreads threads;

    // To be called from play().
    struct Client {
        // The scheduler is given both members, so they have to exist as long as the client is
        // registered; the destructor takes it out before they go.
        const LocalQueue<8> queue;
        const Local<SchedulerClient> record;
        explicit Client(u16 wanted) { scheduler_add_client(record, queue, wanted); }
        ~Client() { scheduler_remove_client(record); }

        /// What it has heard of since the last call.
        std::vector<u16> heard() const {
            // osRecvMesg returns 0 for a message and -1 for an empty queue, so this empties the
            // queue without waiting. Each message is the address of a notice.
            std::vector<u16> types;
            const Local<u32> notice;
            while (osRecvMesg_trelix(queue, notice, vesperin::dont_block) == 0)
                types.push_back(Ptr<Notice>(*notice)->type);
            return types;
        }
    };

    struct Task {
        const LocalQueue<4> replies;
        const Local<TaskRequest> request;
        explicit Task(u32 type, u32 frame_buffer = 0x80300000) {
            request->task->type = type;
            request->frame_buffer = frame_buffer;
            request->reply_queue = replies;
            // The sender of an audio task gets this number back, that of a graphics task the
            // address of its request.
            request->reply_message = 77;
        }
        void submit() const {
            const bool graphics = request->task->type == OSTask::graphics;
            send(graphics ? scheduler_gfx_task_queue() : scheduler_rsp_task_queue(), address());
        }
        u32 address() const { return Ptr<TaskRequest>(request).address; }
        std::vector<u32> replied() const {
            // The scheduler needs a turn to answer before the queue is looked into.
            GameThreads::let_others_run();
            std::vector<u32> messages;
            const Local<u32> message;
            while (osRecvMesg_trelix(replies, message, vesperin::dont_block) == 0) messages.push_back(*message);
            return messages;
        }
    };
    using Messages = std::vector<u32>;

    static std::vector<u32> started() {
        std::vector<u32> types;
        for (const OSTask& task : GameThreads::started) types.push_back(task.type);
        return types;
    }
};
using Notices = std::vector<u16>;

TEST_F(FrameScheduler, TellsClientsOfRetraces) {
    threads.play([] {
        scheduler_create(ntsc_mode, 1);
        const Client first(Notice::retrace), second(Notice::retrace | Notice::reset), deaf(Notice::reset);
        GameThreads::retrace(3);
        EXPECT_EQ(first.heard(), Notices(3, Notice::retrace));
        // A mask of 0 keeps the client registered but silent. deaf is removed here and again by
        // its destructor, so the scheduler has to cope with a client that is no longer in its
        // list.
        scheduler_set_client_mask(first.record, 0);
        scheduler_remove_client(deaf.record);
        GameThreads::retrace();
        EXPECT_EQ(first.heard(), Notices());
        EXPECT_EQ(second.heard(), Notices(4, Notice::retrace));
        EXPECT_EQ(deaf.heard(), Notices());
        // The queue holds 8, so 12 of the 20 notices are dropped, while the count goes on: 3 + 1 +
        // 20 = 24.
        GameThreads::retrace(20);
        EXPECT_EQ(second.heard().size(), 8u) << "who doesn't listen misses some, and holds up nobody";
        EXPECT_EQ(retrace_count, 24u);
    });
}

TEST_F(FrameScheduler, TellsOnlyEveryFewRetraces) {
    threads.play([] {
        scheduler_create(ntsc_mode, 3);
        const Client client(Notice::retrace);
        GameThreads::retrace(9);
        EXPECT_EQ(client.heard().size(), 3u);
    });
}

// The parameter is the television type and a number of retraces after the button at which the
// picture is still on: 27 at 60 a second and 22 at 50 are both roughly 0.45 seconds.
struct ResetButton : FrameScheduler, testing::WithParamInterface<std::pair<TelevisionType, int>> {
    static inline int calls = 0;
};

TEST_P(ResetButton, EndsThePictureAndAllTasks) {
    constexpr u32 routine = 0x80700000;
    calls = 0;
    trelix::add_function_to_map(routine, [](u8*, trelix_context*) { ++calls; });
    threads.play([] {
        const auto [type, retraces] = GetParam();
        television_type = type;
        reset_routine = Callback<void()>(routine);
        scheduler_create(ntsc_mode, 1);
        // The picture has to be on first, or the black at the end would prove nothing.
        osViBlack_trelix(false);
        GameThreads::retrace(2);
        EXPECT_NE(GameThreads::vi.horizontal_start, 0u);

        const Client client(Notice::reset);
        send(*frame_scheduler->events, on_reset);
        EXPECT_EQ(client.heard(), Notices{Notice::reset});
        EXPECT_EQ(calls, 1);
        EXPECT_EQ(Client(Notice::reset).heard(), Notices{Notice::reset}) << "late, and told at once";
        EXPECT_EQ(Client(Notice::retrace).heard(), Notices{});

        const Task last(OSTask::audio);
        last.submit();
        GameThreads::end_task(false);
        EXPECT_EQ(last.replied(), Messages{77});

        GameThreads::retrace(retraces);
        EXPECT_EQ(reset_state, reset_pressed);
        GameThreads::retrace(2);
        EXPECT_EQ(reset_state, reset_pressed | display_shut_down);
        EXPECT_EQ(GameThreads::vi.horizontal_start, 0u) << "black";

        // After the shutdown tasks aren't started any more, but their senders still get replies,
        // or they would wait for ever.
        const Task audio(OSTask::audio), graphics(OSTask::graphics);
        audio.submit();
        graphics.submit();
        EXPECT_EQ(audio.replied(), Messages{77});
        EXPECT_EQ(graphics.replied(), Messages{graphics.address()});
        EXPECT_EQ(started().size(), 1u) << "nothing but the one before";
    });
}
INSTANTIATE_TEST_SUITE_P(, ResetButton, testing::Values(std::pair(ntsc, 27), std::pair(pal, 22)),
                         [](const auto& info) { return info.param.first == pal ? "Pal" : "Ntsc"; });

TEST_F(FrameScheduler, GraphicsTaskIsDoneWhenItIsDrawn) {
    threads.play([] {
        scheduler_create(ntsc_mode, 1);
        const Task task(OSTask::graphics);
        task.submit();
        EXPECT_EQ(started(), Messages{OSTask::graphics});
        // The argument tells whether the rasteriser has finished as well. With false the reply
        // waits for post_dp_event, unless the request has rdp_not_awaited.
        GameThreads::end_task(false);
        EXPECT_EQ(task.replied(), Messages{}) << "the rasteriser is still at work";
        vesperin::post_dp_event();
        EXPECT_EQ(task.replied(), Messages{task.address()});

        task.request->flags = rdp_not_awaited;
        task.submit();
        GameThreads::end_task(false);
        EXPECT_EQ(task.replied(), Messages{task.address()});
    });
}

TEST_F(FrameScheduler, GraphicsTaskWaitsWhileItsFrameBufferIsShown) {
    threads.play([] {
        constexpr u32 shown = 0x803B5000, other = 0x803DA800;
        scheduler_create(ntsc_mode, 1);
        osViSwapBuffer_trelix(shown);
        GameThreads::retrace();
        const Task task(OSTask::graphics, shown);
        task.submit();
        GameThreads::retrace(3);
        // A swap takes effect with the next retrace, so the old buffer is still on the screen here
        // and the task may not draw into it.
        osViSwapBuffer_trelix(other);
        EXPECT_EQ(started().size(), 0u) << "until the next retrace";
        GameThreads::retrace(2);
        EXPECT_EQ(started().size(), 1u);
        GameThreads::end_task(true);

        const Task next(OSTask::graphics, other);
        // With a single buffer the task would otherwise wait for ever for another one to be shown.
        frame_scheduler->frame_buffer_count = 1;
        next.submit();
        EXPECT_EQ(started().size(), 2u) << "there is no other buffer to wait for";
    });
}

TEST_F(FrameScheduler, AudioDoesNotWaitForGraphics) {
    threads.play([] {
        scheduler_create(ntsc_mode, 1);
        const Task audio(OSTask::audio), graphics(OSTask::graphics);
        audio.submit();
        EXPECT_EQ(started(), Messages{OSTask::audio}) << "at once";
        EXPECT_EQ(audio.replied(), Messages{});
        GameThreads::end_task(false);
        EXPECT_EQ(audio.replied(), Messages{77});

        graphics.submit();
        audio.submit();
        EXPECT_EQ(started().size(), 2u) << "the graphics task has to get out of the way first";
        // The graphics task ends, rasteriser included, just as it was to make way. Audio starts
        // next, and the graphics reply comes once audio has ended.
        GameThreads::end_task(true);
        EXPECT_EQ(started(), (Messages{OSTask::audio, OSTask::graphics, OSTask::audio}));
        EXPECT_EQ(graphics.replied(), Messages{});
        GameThreads::end_task(false);
        EXPECT_EQ(audio.replied(), Messages{77});
        EXPECT_EQ(graphics.replied(), Messages{graphics.address()}) << "its end isn't lost";
    });
}

TEST_F(FrameScheduler, GraphicsWaitsForAudio) {
    threads.play([] {
        scheduler_create(ntsc_mode, 1);
        // Such leftover messages must not be taken for the end of the audio task, or graphics
        // would start beside it.
        for (int i = 0; i < 3; ++i) send(*frame_scheduler->wake_up, 0); // as retraces that came too late
        const Task audio(OSTask::audio), graphics(OSTask::graphics);
        audio.submit();
        graphics.submit();
        EXPECT_EQ(started(), Messages{OSTask::audio});
        GameThreads::end_task(false);
        EXPECT_EQ(started(), (Messages{OSTask::audio, OSTask::graphics}));
        EXPECT_EQ(audio.replied(), Messages{77});
        GameThreads::end_task(true);
        EXPECT_EQ(graphics.replied(), Messages{graphics.address()});
    });
}

} // namespace
