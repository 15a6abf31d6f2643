/*
 * Runs the task scheduler among the game's threads and plays the part of the hardware. play()
 * builds a scheduler at a fixed address and runs the test's code; submit() hands a task over, and
 * end() posts that a processor is done and lets the scheduler react. GameThreads::started lists
 * the tasks set going, and a task's own queue tells when it is finished. All of it depends on the
 * other threads having run before a check.
 */
#include "game/system/task_scheduler.hpp"
#include "tests/game/game_threads.hpp"

#include <gtest/gtest.h>

using namespace game;
using vesperin::OSTask;

namespace {

struct TaskSchedulers : testing::Test {
    GameThreads threads;
    static constexpr Ptr<TaskScheduler> scheduler{0x80700000};
    static constexpr u32 frame_buffer = 0x80300000;

    struct Task {
        const LocalQueue<1> done;
        const Local<ScheduledTask> task;
        explicit Task(u32 type, u32 flags) {
            task->task->type = type;
            task->task->output_end = 0x80300000;
            task->flags = flags;
            task->frame_buffer = frame_buffer;
            task->done_queue = done;
        }
        void submit() const {
            send(task_scheduler_command_queue(scheduler), Ptr<ScheduledTask>(task).address);
            // The retrace gives the scheduler its turn, so the tests can look at the started tasks
            // right after submit().
            GameThreads::retrace();
        }
        // Takes the message out without waiting for one, so a finished task answers true just
        // once.
        bool is_done() const { return osRecvMesg_trelix(done, null, vesperin::dont_block) == 0; }
    };
    // Posting alone would only leave a message; the scheduler's thread has to run before its new
    // state can be checked.
    static void end(void (*event)()) {
        event();
        GameThreads::let_others_run();
    }

    void play(const std::function<void()>& code) {
        threads.play([&] {
            guest::fill_memory(scheduler.address, 0xFF, sizeof(TaskScheduler)); // whatever was there before
            task_scheduler_create(scheduler, 0x80780000 - 0x8000, 100, 2, 1);
            GameThreads::retrace();
            code();
        });
    }
};

TEST_F(TaskSchedulers, GraphicsNeedsOneProcessorAfterTheOther) {
    play([] {
        constexpr u32 flags = ScheduledTask::one_after_the_other_3 | u32(ScheduledTask::last_of_frame);
        const Task drawn(OSTask::graphics, flags);
        drawn.submit();
        EXPECT_EQ(GameThreads::started.size(), 1u);
        end(vesperin::post_sp_event);
        EXPECT_FALSE(drawn.is_done());
        // The end of the signal processor's part only moves the task on; it is finished when the
        // display processor is done as well.
        EXPECT_EQ(scheduler->on_rdp, drawn.task);
        end(vesperin::post_dp_event);
        EXPECT_TRUE(drawn.is_done());
        EXPECT_EQ(osViGetNextFramebuffer_trelix(), frame_buffer);

        EXPECT_EQ(task_scheduler_task_ready(drawn.task), null) << "a frame waits to be shown";
        GameThreads::retrace();
        EXPECT_EQ(task_scheduler_task_ready(drawn.task), drawn.task);
    });
}

TEST_F(TaskSchedulers, AudioComesNext) {
    play([] {
        const Task graphics(OSTask::graphics, 3), second(OSTask::graphics, 3), audio(OSTask::audio, 2);
        graphics.submit();
        second.submit();
        audio.submit();
        // The second graphics task waits for the first. Audio doesn't start at once either, but
        // asks the running task to yield.
        EXPECT_EQ(GameThreads::started.size(), 1u);
        EXPECT_TRUE(graphics.task->state.has(ScheduledTask::yield_requested));
        end(vesperin::post_sp_event);
        ASSERT_EQ(GameThreads::started.size(), 2u);
        EXPECT_EQ(GameThreads::started[1].type, OSTask::audio);
        // Audio is on the signal processor by now, while the display processor still finishes the
        // first graphics task. The two ends have to be credited to different tasks.
        end(vesperin::post_dp_event);
        EXPECT_TRUE(graphics.is_done());
        end(vesperin::post_sp_event);
        EXPECT_TRUE(audio.is_done());
        EXPECT_EQ(GameThreads::started.size(), 3u);
        end(vesperin::post_sp_event);
        end(vesperin::post_dp_event);
        EXPECT_TRUE(second.is_done());
    });
}

TEST_F(TaskSchedulers, YieldedGraphicsGoesOnFirst) {
    // Puts 1 into register 2, which holds a routine's result on MIPS: the next end of the signal
    // processor then counts as a yield, not as the task's end.
    guest::replace_routine(routines<osSpTaskYielded_trelix>[0], [](u8*, trelix_context* c) { c->r[2] = 1; });
    play([] {
        const Task graphics(OSTask::graphics, 3), second(OSTask::graphics, 3), audio(OSTask::audio, 2);
        graphics.submit();
        second.submit();
        audio.submit();
        end(vesperin::post_sp_event);
        // The yielded task goes back to the front, ahead of the second one, and runs on once audio
        // is done.
        EXPECT_EQ(scheduler->graphics->first, graphics.task);
        end(vesperin::post_sp_event);
        EXPECT_TRUE(audio.is_done());
        EXPECT_EQ(scheduler->on_rsp, graphics.task);
        EXPECT_EQ(scheduler->graphics->first, second.task);
    });
}

TEST_F(TaskSchedulers, TellsItsClients) {
    play([] {
        const LocalQueue<4> queue;
        const Local<TaskClient> client, other;
        task_scheduler_add_client(scheduler, client, queue);
        task_scheduler_add_client(scheduler, other, queue);
        GameThreads::retrace();
        EXPECT_EQ(*Ptr<u16>(receive(queue)), TaskScheduler::retrace);
        // Both clients share the queue, so one retrace gives two messages. The second is taken out
        // here, or it would be mistaken for the reset.
        receive(queue);
        task_scheduler_remove_client(scheduler, client);
        send(*scheduler->interrupts, on_reset);
        EXPECT_EQ(*Ptr<u16>(receive(queue)), TaskScheduler::reset);
        // With one client removed, the reset brought a single message.
        EXPECT_NE(osRecvMesg_trelix(queue, null, vesperin::dont_block), 0);
    });
}

} // namespace
