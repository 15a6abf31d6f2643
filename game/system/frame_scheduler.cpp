/*
 * Runs three threads around one shared record, frame_scheduler. The retrace thread turns video and
 * reset events into notices for the linked clients and blanks the display some time after a reset.
 * The other two take TaskRequests from their queues, run them on the signal processor and answer
 * on the reply queue. They coordinate through three fields: running_graphics tells the rsp thread
 * what to interrupt, running_other holds a new graphics task back, and waiting_graphics asks for a
 * message on wake_up. scheduler_create has to come first, as it makes the queues.
 */
#include "game/system/frame_scheduler.hpp"

#include "game/system/console_services.hpp"

namespace game {

constexpr u32 retrace_stack = 0x80124380, rsp_stack = 0x80126380, graphics_stack = 0x80128380; // their tops

void scheduler_create(s32 video_mode, u32 retraces_per_message) {
    FrameScheduler& s = *frame_scheduler;
    s.running_graphics = s.running_other = s.waiting_graphics = null;
    s.clients = null;
    s.retrace->type = Notice::retrace;
    s.reset->type = Notice::reset;
    s.retraces_per_message = retraces_per_message;
    s.frame_buffer_count = 2;
    // Only PAL gets 50; MPAL counts as 60, like NTSC.
    s.display_rate = television_type == pal ? 50 : 60;
    reset_state = 0;

    // The queues must exist before the events below are directed to them and before the threads
    // start to receive.
    s.events->create();
    s.rsp_done->create();
    s.rdp_done->create();
    s.graphics_tasks->create();
    s.rsp_tasks->create();
    s.wake_up->create();

    os_stub_800F7540(254);
    osViSetMode_trelix(video_modes + video_mode);
    osViBlack_trelix(true);
    // One message stands for retraces_per_message retraces, and retrace_count counts messages:
    // with 2 at 60 retraces a second, it goes up by 30 a second.
    osViSetEvent_trelix(*s.events, on_retrace, retraces_per_message);
    osSetEventMesg_trelix(vesperin::event_sp, *s.rsp_done, on_rsp_done);
    osSetEventMesg_trelix(vesperin::event_dp, *s.rdp_done, on_rdp_done);
    osSetEventMesg_trelix(event_reset, *s.events, on_reset);

    constexpr u32 argument = frame_scheduler.address;
    launch_thread(s.retrace_thread, 19, address_of<scheduler_retrace_thread>, argument, retrace_stack, 120);
    launch_thread(s.rsp_thread, 18, address_of<scheduler_rsp_thread>, argument, rsp_stack, 110);
    launch_thread(s.graphics_thread, 17, address_of<scheduler_gfx_thread>, argument, graphics_stack, 100);
}

Ptr<GuestMessageQueue> scheduler_rsp_task_queue() { return *frame_scheduler->rsp_tasks; }
Ptr<GuestMessageQueue> scheduler_gfx_task_queue() { return *frame_scheduler->graphics_tasks; }

// --- clients ---------------------------------------------------------------------------------------------------------

static void notify(Ptr<SchedulerClient> client, Ptr<Notice> notice) {
    // Doesn't wait for room: scheduler_add_client calls this with interrupts masked, and in a
    // broadcast one full queue would hold up all the clients after it.
    osSendMesg_trelix(client->queue, notice.address, vesperin::dont_block);
}

void scheduler_add_client(Ptr<SchedulerClient> client, Ptr<GuestMessageQueue> queue, u16 wanted) {
    const MaskedInterrupts masked;
    client->queue = queue;
    client->wanted = wanted;
    // The caller's record itself is linked in, so it must stay in place until
    // scheduler_remove_client takes it out.
    client->next = frame_scheduler->clients;
    frame_scheduler->clients = client;
    // The reset notice is broadcast when the button is pressed, so a later client would otherwise
    // miss it.
    if (client->wanted.has(Notice::reset) && reset_state != 0) notify(client, frame_scheduler->reset);
}

void scheduler_set_client_mask(Ptr<SchedulerClient> client, u16 wanted) {
    const MaskedInterrupts masked;
    client->wanted = wanted;
}

void scheduler_remove_client(Ptr<SchedulerClient> client) {
    const MaskedInterrupts masked;
    unlink(frame_scheduler->clients, client);
}

void scheduler_broadcast(Ptr<Notice> notice) {
    for (Ptr<SchedulerClient> client = frame_scheduler->clients; client; client = client->next)
        if (client->wanted.has(notice->type)) notify(client, notice);
}

void scheduler_retrace_thread(u32) {
    const FrameScheduler& s = *frame_scheduler;
    s32 retraces_left = 0; // between the reset button and the end of the picture
    retrace_count = 0;
    for (;;) {
        const u32 event = receive(*s.events);
        if (event == on_retrace) {
            ++retrace_count;
            scheduler_broadcast(s.retrace);
            if (reset_state == 0) continue;
            if (retraces_left > 0) {
                --retraces_left;
                continue;
            }
            // Each later retrace comes here again, since retraces_left stays used up.
            reset_state |= display_shut_down;
            call_stub_800FC660();
            os_stub_800F7AA0(1.0f);
            osViBlack_trelix(true);
        } else if (event == on_reset) {
            // Set before the broadcast, so that a client who joins in between is told by
            // scheduler_add_client.
            reset_state = reset_pressed;
            scheduler_broadcast(s.reset);
            if (reset_routine) reset_routine();
            // About half a second, counted in messages: 60 / 2 / 1 - 3 = 27, or 12 with two
            // retraces per message. Being signed, a result below 0 just means no delay.
            retraces_left = s32(s.display_rate / 2 / s.retraces_per_message) - 3;
        }
    }
}

// --- tasks -----------------------------------------------------------------------------------------------------------

static void run(const TaskRequest& request) {
    osSpTaskLoad_trelix(request.task);
    osSpTaskStartGo_trelix(request.task);
}

void scheduler_rsp_thread(u32) {
    const FrameScheduler& s = *frame_scheduler;
    for (;;) {
        const Ptr<TaskRequest> request(receive(*s.rsp_tasks));
        // Once the display is shut down, tasks are no longer run, but the reply is still sent, or
        // the sender would wait forever.
        if (!reset_state.has(display_shut_down)) {
            os_stub_800F3560();
            const Ptr<TaskRequest> interrupted = s.running_graphics;
            bool yielded = false;
            if (interrupted) {
                osSpTaskYield_trelix();
                // The yield is only a request. This message comes when the task has either yielded
                // or ended, and osSpTaskYielded tells which.
                receive(*s.rsp_done);
                yielded = osSpTaskYielded_trelix(interrupted->task) != 0;
            }

            s.running_other = request;
            run(*request);
            receive(*s.rsp_done);
            s.running_other = null;
            // running_other has to be null by now, because the graphics thread tests it again when
            // it wakes.
            if (s.waiting_graphics) send(*s.wake_up, 0);

            // A task that didn't yield had come to its end, and its own thread still waits to hear of it.
            if (yielded) run(*interrupted);
            else if (interrupted) send(*s.rsp_done, on_rsp_done);
        }
        send(request->reply_queue, request->reply_message);
    }
}

void scheduler_gfx_thread(u32) {
    const FrameScheduler& s = *frame_scheduler;
    for (;;) {
        const Ptr<TaskRequest> request(receive(*s.graphics_tasks));
        if (!reset_state.has(display_shut_down)) {
            scheduler_wait_frame_buffer(request);
            // The queue may still hold retraces that nobody waits for any more, hence the loop.
            while (s.running_other) {
                // Set before the wait, since the rsp thread sends to wake_up only if it finds a
                // request here.
                s.waiting_graphics = request;
                receive(*s.wake_up);
                s.waiting_graphics = null;
            }

            s.running_graphics = request;
            run(*request);
            receive(*s.rsp_done);
            // Cleared before the wait for the drawing: the signal processor is free from here on,
            // and the rsp thread has nothing to interrupt.
            s.running_graphics = null;
            if (!request->flags.has(rdp_not_awaited)) receive(*s.rdp_done);
        }
        send(request->reply_queue, request.address);
    }
}

void scheduler_wait_frame_buffer(Ptr<TaskRequest> request) {
    // A single buffer is always the one shown, so the loop below would never end.
    if (frame_scheduler->frame_buffer_count == 1) return;
    const u32 frame_buffer = request->frame_buffer;
    while (frame_buffer == osViGetCurrentFramebuffer_trelix() || frame_buffer == osViGetNextFramebuffer_trelix()) {
        // The record lasts for one turn of the loop and so must be unlinked at the end of it.
        // Whatever message arrives on wake_up, the buffers are looked at again.
        const Local<SchedulerClient> client;
        scheduler_add_client(client, *frame_scheduler->wake_up, Notice::retrace);
        receive(*frame_scheduler->wake_up);
        scheduler_remove_client(client);
    }
}

extern const std::span<const RoutineEntry> frame_scheduler_routines{
    routines<scheduler_create, scheduler_rsp_task_queue, scheduler_gfx_task_queue, scheduler_add_client,
             scheduler_set_client_mask, scheduler_remove_client, scheduler_broadcast, scheduler_retrace_thread,
             scheduler_rsp_thread, scheduler_gfx_thread, scheduler_wait_frame_buffer>};

} // namespace game
