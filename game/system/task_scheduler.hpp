/// The task scheduler of the console's own library. The game has one that suits it better (frame_scheduler.hpp) and
/// leaves this one alone.
#pragma once

#include "game/system/os_shorthand.hpp"

namespace game {

union TaskClient {
    u8 bytes[8];
    Field<0, Ptr<TaskClient>> next;
    Field<4, Ptr<GuestMessageQueue>> queue;
};

union ScheduledTask {
    enum State : u32 { needs_rdp = 0x01, needs_rsp = 0x02, yield_requested = 0x10, yielded = 0x20 };
    enum Flags : u32 {
        kind_bits = 0x07,
        before_audio = 0x10,
        last_of_frame = 0x60, // both bits: its frame buffer is to be shown
    };
    /// What a task needs, and when: the signal processor first and then the rasteriser, unless it needs both at once.
    enum Kind : u32 { one_after_the_other = 2, both_at_once = 3, one_after_the_other_2 = 6, one_after_the_other_3 = 7 };

    u8 bytes[0x58];
    Field<0x00, Ptr<ScheduledTask>> next;
    Field<0x04, u32> state;
    Field<0x08, u32> flags;
    Field<0x0C, u32> frame_buffer;
    Inner<0x10, vesperin::OSTask> task;
    Field<0x50, Ptr<GuestMessageQueue>> done_queue;
    Field<0x54, u32> done_message;
};
static_assert(fits(&ScheduledTask::next, &ScheduledTask::state, &ScheduledTask::flags, &ScheduledTask::frame_buffer,
                   &ScheduledTask::task, &ScheduledTask::done_queue, &ScheduledTask::done_message));

union TaskList {
    u8 bytes[12];
    Field<0, Ptr<ScheduledTask>> first;
    Field<8, Ptr<ScheduledTask>> last;
};

/// Clients hear of retraces and of the reset button by a message that leads to a halfword with the kind of event.
union TaskScheduler {
    enum Event : u16 { retrace = 1, reset = 4 };
    enum Processor : s32 { rdp = 1, rsp = 2 };

    u8 bytes[0x284];
    Field<0x000, u16> retrace_event;
    Array<0x020, u16, 1> reset_event;
    Inner<0x040, EventQueue> interrupts;
    Inner<0x078, EventQueue> commands; // new tasks, by their addresses
    Inner<0x0B0, OSThread> thread;
    Field<0x260, Ptr<TaskClient>> clients;
    Inner<0x264, TaskList> audio; // the two lists lie interleaved
    Inner<0x268, TaskList> graphics;
    Field<0x274, Ptr<ScheduledTask>> on_rsp;
    Field<0x278, Ptr<ScheduledTask>> on_rdp;
    Field<0x27C, u32> retraces;
    Field<0x280, u32> audio_pending;
};

void task_scheduler_create(Ptr<TaskScheduler> scheduler, u32 stack, s32 priority, s32 video_mode, u8 retraces);
GUEST_ROUTINE(0x800F5FF0, task_scheduler_create);
void task_scheduler_add_client(Ptr<TaskScheduler> scheduler, Ptr<TaskClient> client, Ptr<GuestMessageQueue> queue);
GUEST_ROUTINE(0x800F6138, task_scheduler_add_client);
void task_scheduler_remove_client(Ptr<TaskScheduler> scheduler, Ptr<TaskClient> client);
GUEST_ROUTINE(0x800F6190, task_scheduler_remove_client);
/// Where tasks are sent.
Ptr<GuestMessageQueue> task_scheduler_command_queue(Ptr<TaskScheduler> scheduler);
GUEST_ROUTINE(0x800F6220, task_scheduler_command_queue);

/// The task, if there is one and no frame waits to be shown; else null.
Ptr<ScheduledTask> task_scheduler_task_ready(Ptr<ScheduledTask> task);
GUEST_ROUTINE(0x800F65AC, task_scheduler_task_ready);

// The scheduler's thread and its steps.

void task_scheduler_thread(Ptr<TaskScheduler> scheduler);
GUEST_ROUTINE(0x800F6228, task_scheduler_thread);
void task_scheduler_thread_epilogue();
GUEST_ROUTINE(0x800F6308, task_scheduler_thread_epilogue);
void task_scheduler_on_retrace(Ptr<TaskScheduler> scheduler);
GUEST_ROUTINE(0x800F632C, task_scheduler_on_retrace);
void task_scheduler_on_rsp_done(Ptr<TaskScheduler> scheduler);
GUEST_ROUTINE(0x800F642C, task_scheduler_on_rsp_done);
void task_scheduler_on_rdp_done(Ptr<TaskScheduler> scheduler);
GUEST_ROUTINE(0x800F651C, task_scheduler_on_rdp_done);
void task_scheduler_task_done(Ptr<TaskScheduler> scheduler, Ptr<ScheduledTask> task);
GUEST_ROUTINE(0x800F6600, task_scheduler_task_done);
void task_scheduler_enqueue(Ptr<TaskScheduler> scheduler, Ptr<ScheduledTask> task);
GUEST_ROUTINE(0x800F668C, task_scheduler_enqueue);
void task_scheduler_run(Ptr<TaskScheduler> scheduler, Ptr<ScheduledTask> on_rsp, Ptr<ScheduledTask> on_rdp);
GUEST_ROUTINE(0x800F66E4, task_scheduler_run);
void task_scheduler_yield_graphics(Ptr<TaskScheduler> scheduler);
GUEST_ROUTINE(0x800F67B4, task_scheduler_yield_graphics);
/// Picks what can start on the free processors, bits of Processor, and returns those that stay free.
s32 task_scheduler_choose(Ptr<TaskScheduler> scheduler, Ptr<Ptr<ScheduledTask>> on_rsp, Ptr<Ptr<ScheduledTask>> on_rdp,
                          s32 free);
GUEST_ROUTINE(0x800F67EC, task_scheduler_choose);

} // namespace game
