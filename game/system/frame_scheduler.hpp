/// The frame scheduler: tells the game's threads of each retrace, and lets graphics and audio tasks share the one
/// signal processor. An audio task doesn't wait for the end of a graphics task: that one makes room for it.
#pragma once

#include "game/system/os_shorthand.hpp"

namespace game {

/// What a message leads to: a record that begins with what the message is about.
union Notice {
    enum Type : u16 { retrace = 1, reset = 2, frame_done = 4, task_done = 8 };
    u8 bytes[2];
    Field<0, u16> type;
};

/// Somebody who wants to hear of retraces or of the reset button.
union SchedulerClient {
    u8 bytes[12];
    Field<0, Ptr<SchedulerClient>> next;
    Field<4, Ptr<GuestMessageQueue>> queue; // gets the address of a Notice
    Field<8, u16> wanted;                   // a bit for each Notice::Type
};
static_assert(fits(&SchedulerClient::next, &SchedulerClient::queue, &SchedulerClient::wanted));

/// What gfx_submit is told of a graphics task.
enum TaskFlags : u32 {
    ends_frame = 1,        // the next task draws into the next frame buffer
    rdp_not_awaited = 2,   // the next task may start while this one is still being drawn
    next_task_flagged = 4, // the next task gets the signal processor's flag 2
};

/// A task for the signal processor. Its sender waits on the reply queue: for the reply message, or, after a graphics
/// task, for the address of the request.
union TaskRequest {
    u8 bytes[88];
    Field<0x00, Ptr<TaskRequest>> next;
    Field<0x08, u32> flags;        // TaskFlags
    Field<0x0C, u32> frame_buffer; // that a graphics task draws into
    Inner<0x10, vesperin::OSTask> task;
    Field<0x50, Ptr<GuestMessageQueue>> reply_queue;
    Field<0x54, u32> reply_message;
    Field<0x54, Ptr<Notice>> reply; // of a graphics task
};
static_assert(fits(&TaskRequest::next, &TaskRequest::flags, &TaskRequest::frame_buffer, &TaskRequest::task,
                   &TaskRequest::reply_queue, &TaskRequest::reply_message));

union FrameScheduler {
    u8 bytes[0x680];
    Inner<0x000, Notice> retrace;
    Inner<0x002, Notice> reset;
    Inner<0x004, EventQueue> rsp_tasks;
    Inner<0x03C, EventQueue> graphics_tasks;
    Inner<0x074, EventQueue> events;
    Inner<0x0AC, EventQueue> rsp_done;
    Inner<0x0E4, EventQueue> rdp_done;
    Inner<0x11C, EventQueue> wake_up; // of the graphics thread
    Inner<0x158, OSThread> retrace_thread;
    Inner<0x308, OSThread> rsp_thread;
    Inner<0x4B8, OSThread> graphics_thread;
    Field<0x668, Ptr<SchedulerClient>> clients;
    Field<0x66C, Ptr<TaskRequest>> running_graphics;
    Field<0x670, Ptr<TaskRequest>> running_other;
    Field<0x674, Ptr<TaskRequest>> waiting_graphics;
    Field<0x678, u32> retraces_per_message;
    Field<0x67C, u8> display_rate;
    Field<0x67D, u8> frame_buffer_count; // with one, tasks never wait until it isn't shown
};
static_assert(fits(&FrameScheduler::retrace, &FrameScheduler::reset, &FrameScheduler::rsp_tasks,
                   &FrameScheduler::graphics_tasks, &FrameScheduler::events, &FrameScheduler::rsp_done,
                   &FrameScheduler::rdp_done, &FrameScheduler::wake_up, &FrameScheduler::retrace_thread,
                   &FrameScheduler::rsp_thread, &FrameScheduler::graphics_thread, &FrameScheduler::clients,
                   &FrameScheduler::running_graphics, &FrameScheduler::running_other, &FrameScheduler::waiting_graphics,
                   &FrameScheduler::retraces_per_message, &FrameScheduler::display_rate,
                   &FrameScheduler::frame_buffer_count));
inline constexpr Global<0x801CBFA0, FrameScheduler> frame_scheduler;

enum ResetState : u8 { reset_pressed = 1, display_shut_down = 2 }; // bits
inline constexpr Global<0x80134714, u8> reset_state;
inline constexpr Global<0x80113150, Callback<void()>> reset_routine; // called when the reset button is pressed
inline constexpr Global<0x80113164, u32> retrace_count;

using vesperin::television_type, vesperin::TelevisionType, vesperin::pal, vesperin::ntsc, vesperin::mpal;

enum VideoModeIndex : s32 { ntsc_mode = 2, mpal_mode = 30 }; // those that the game uses
inline constexpr GlobalArray<0x80113750, vesperin::VideoMode, 42> video_modes;

/// Starts the scheduler's threads, with the screen still black.
void scheduler_create(s32 video_mode, u32 retraces_per_message);
GUEST_ROUTINE(0x800EBE60, scheduler_create);

// Where task requests go, as the addresses of TaskRequests.
Ptr<GuestMessageQueue> scheduler_rsp_task_queue();
GUEST_ROUTINE(0x800EC0AC, scheduler_rsp_task_queue);
Ptr<GuestMessageQueue> scheduler_gfx_task_queue();
GUEST_ROUTINE(0x800EC0B8, scheduler_gfx_task_queue);

/// Who comes after the reset button was pressed hears of it at once.
void scheduler_add_client(Ptr<SchedulerClient> client, Ptr<GuestMessageQueue> queue, u16 wanted);
GUEST_ROUTINE(0x800EC210, scheduler_add_client);
void scheduler_set_client_mask(Ptr<SchedulerClient> client, u16 wanted);
GUEST_ROUTINE(0x800EC2A0, scheduler_set_client_mask);
void scheduler_remove_client(Ptr<SchedulerClient> client);
GUEST_ROUTINE(0x800EC2E0, scheduler_remove_client);

/// Sends the notice to all who want it. Whoever has no room for it misses it.
void scheduler_broadcast(Ptr<Notice> notice);
GUEST_ROUTINE(0x800EC35C, scheduler_broadcast);

/// Returns when the request's frame buffer is neither shown nor about to be.
void scheduler_wait_frame_buffer(Ptr<TaskRequest> request);
GUEST_ROUTINE(0x800EC65C, scheduler_wait_frame_buffer);

// The threads.
void scheduler_retrace_thread(u32 argument);
GUEST_ROUTINE(0x800EC0C4, scheduler_retrace_thread);
void scheduler_rsp_thread(u32 argument);
GUEST_ROUTINE(0x800EC3BC, scheduler_rsp_thread);
void scheduler_gfx_thread(u32 argument);
GUEST_ROUTINE(0x800EC518, scheduler_gfx_thread);

} // namespace game
