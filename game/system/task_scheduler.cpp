/*
 * Shares the RSP and the RDP between audio and graphics tasks. Tasks arrive in the commands queue
 * and are sorted into two lists on a retrace; the interrupts queue then drives everything, as each
 * finished chip frees its place and lets start_what_can choose again. A task's state holds the
 * chips it still needs, and when none is left its owner is told and a finished frame is shown. The
 * scheduling state is changed by the one thread that receives these messages, so its handlers need
 * no lock.
 */
#include "game/system/task_scheduler.hpp"

#include "game/system/frame_scheduler.hpp"
#include "guest/errors.hpp"

namespace game {
namespace {

constexpr Global<0x801136EC, u32> screen_is_black; // until the first frame is shown
constexpr Global<0x801136E4, u32> rdp_started;
constexpr Global<0x801136E8, u32> rdp_finished;

// The two differ from osViSwapBuffer until a retrace puts the new buffer on screen. Graphics are
// held back for that long, so as not to draw into a buffer still being shown.
bool swap_is_pending() { return osViGetCurrentFramebuffer_trelix() != osViGetNextFramebuffer_trelix(); }

// Doesn't block: a client with a full queue misses the message, rather than holding up the
// scheduler.
void tell_clients(const TaskScheduler& s, u32 message) {
    for (Ptr<TaskClient> client = s.clients; client; client = client->next)
        osSendMesg_trelix(client->queue, message, vesperin::dont_block);
}

void append(const TaskList& list, Ptr<ScheduledTask> task) {
    if (list.first) list.last->next = task;
    else list.first = task;
    list.last = task;
}

// The list must not be empty.
Ptr<ScheduledTask> take_first(const TaskList& list) {
    const Ptr<ScheduledTask> task = list.first;
    list.first = task->next;
    if (!list.first) list.last = null;
    return task;
}

void start_what_can(Ptr<TaskScheduler> scheduler) {
    const TaskScheduler& s = *scheduler;
    const Local<Ptr<ScheduledTask>> on_rsp, on_rdp;
    // Has a bit for each idle chip. When choosing leaves it unchanged, nothing was picked and
    // there is nothing to run.
    const s32 free = (s.on_rsp ? 0 : TaskScheduler::rsp) | (s.on_rdp ? 0 : TaskScheduler::rdp);
    if (task_scheduler_choose(scheduler, on_rsp, on_rdp, free) != free) task_scheduler_run(scheduler, *on_rsp, *on_rdp);
}

} // namespace

void task_scheduler_create(Ptr<TaskScheduler> scheduler, u32 stack, s32 priority, s32 video_mode, u8 retraces) {
    const TaskScheduler& s = *scheduler;
    s.retrace_event = TaskScheduler::retrace;
    s.reset_event[0] = TaskScheduler::reset;
    s.clients = null;
    s.audio->first = s.audio->last = null;
    s.graphics->first = s.graphics->last = null;
    s.on_rsp = s.on_rdp = null;
    s.retraces = 0;
    s.audio_pending = 0;
    s.interrupts->create();
    s.commands->create();

    os_stub_800F7540(254);
    osViSetMode_trelix(video_modes + video_mode);
    osViBlack_trelix(true);
    osSetEventMesg_trelix(vesperin::event_sp, *s.interrupts, on_rsp_done);
    osSetEventMesg_trelix(vesperin::event_dp, *s.interrupts, on_rdp_done);
    osSetEventMesg_trelix(event_reset, *s.interrupts, on_reset);
    osViSetEvent_trelix(*s.interrupts, on_retrace, retraces);
    // Comes last, since the thread uses the queues and lists at once.
    launch_thread(s.thread, 4, address_of<task_scheduler_thread>, scheduler.address, stack, priority);
}

// The client is linked, not copied, so it must stay in place until it is removed.
void task_scheduler_add_client(Ptr<TaskScheduler> scheduler, Ptr<TaskClient> client, Ptr<GuestMessageQueue> queue) {
    const MaskedInterrupts masked;
    client->queue = queue;
    client->next = scheduler->clients;
    scheduler->clients = client;
}
void task_scheduler_remove_client(Ptr<TaskScheduler> scheduler, Ptr<TaskClient> client) {
    const MaskedInterrupts masked;
    unlink(scheduler->clients, client);
}

// Tasks sent here wait until the next retrace message before they are looked at.
Ptr<GuestMessageQueue> task_scheduler_command_queue(Ptr<TaskScheduler> scheduler) { return *scheduler->commands; }

Ptr<ScheduledTask> task_scheduler_task_ready(Ptr<ScheduledTask> task) {
    return swap_is_pending() ? Ptr<ScheduledTask>() : task;
}

void task_scheduler_thread(Ptr<TaskScheduler> scheduler) {
    for (;;) {
        switch (receive(*scheduler->interrupts)) {
        case on_retrace: task_scheduler_on_retrace(scheduler); break;
        case on_rsp_done: task_scheduler_on_rsp_done(scheduler); break;
        case on_rdp_done: task_scheduler_on_rdp_done(scheduler); break;
        case on_reset: tell_clients(*scheduler, Ptr<u16>(scheduler->reset_event).address); break;
        }
    }
}
void task_scheduler_thread_epilogue() { do_break(address_of<task_scheduler_thread_epilogue>); }

void task_scheduler_on_retrace(Ptr<TaskScheduler> scheduler) {
    const TaskScheduler& s = *scheduler;
    ++s.retraces;
    const Local<Ptr<ScheduledTask>> task;
    // Emptied before anything is chosen, so that new tasks can start on this very retrace.
    while (osRecvMesg_trelix(*s.commands, Ptr<Ptr<ScheduledTask>>(task).as<u32>(), vesperin::dont_block) == 0)
        task_scheduler_enqueue(scheduler, *task);
    // Audio can't wait for a long graphics task. The yield takes effect later: the RSP's done
    // message arrives, and only then is the audio started.
    if (s.audio_pending && s.on_rsp) task_scheduler_yield_graphics(scheduler);
    else start_what_can(scheduler);
    tell_clients(s, scheduler.address);
}

void task_scheduler_on_rsp_done(Ptr<TaskScheduler> scheduler) {
    const TaskScheduler& s = *scheduler;
    const Ptr<ScheduledTask> task = s.on_rsp;
    s.on_rsp = null;
    // Both tests are needed, because a task may finish before it notices the request to yield. It
    // then counts as done.
    if (task->state.has(ScheduledTask::yield_requested) && osSpTaskYielded_trelix(task->task) != 0) {
        task->state |= ScheduledTask::yielded;
        // This kind was taken off the list when it started, so it goes back to the front to be
        // resumed first. The other kinds are still at the head while the RSP works on them.
        if ((task->flags & ScheduledTask::kind_bits) == ScheduledTask::both_at_once) {
            task->next = s.graphics->first;
            if (!s.graphics->first) s.graphics->last = task;
            s.graphics->first = task;
        }
    } else {
        // A yielded task keeps this bit, as its work on the RSP isn't over.
        task->state.clear(ScheduledTask::needs_rsp);
        task_scheduler_task_done(scheduler, task);
    }
    start_what_can(scheduler);
}

void task_scheduler_on_rdp_done(Ptr<TaskScheduler> scheduler) {
    const Ptr<ScheduledTask> task = scheduler->on_rdp;
    scheduler->on_rdp = null;
    task->state.clear(ScheduledTask::needs_rdp);
    task_scheduler_task_done(scheduler, task);
    start_what_can(scheduler);
}

// Called as each chip finishes. A task that needs both passes the first test only on the second
// call, whichever chip was first.
void task_scheduler_task_done(Ptr<TaskScheduler>, Ptr<ScheduledTask> task) {
    if (task->state.has(ScheduledTask::needs_rdp | ScheduledTask::needs_rsp)) return;
    // Waits for room, unlike tell_clients, so the owner can't miss it; a full queue there stops
    // the scheduler.
    send(task->done_queue, task->done_message);
    // Compared with the whole mask, so a task with only some of its bits isn't taken for the end
    // of a frame.
    const bool shown = (task->flags & ScheduledTask::last_of_frame) == ScheduledTask::last_of_frame;
    if (task->task->type != vesperin::OSTask::graphics || !shown) return;
    if (screen_is_black) {
        osViBlack_trelix(false);
        screen_is_black = 0;
    }
    osViSwapBuffer_trelix(task->frame_buffer);
}

void task_scheduler_enqueue(Ptr<TaskScheduler> scheduler, Ptr<ScheduledTask> task) {
    const bool is_audio = task->task->type == vesperin::OSTask::audio;
    if (is_audio) scheduler->audio_pending = 1;
    append(is_audio ? *scheduler->audio : *scheduler->graphics, task);
    // The append has written only to the task before this one, so the end of the list is still to
    // be marked.
    task->next = null;
    // Starts the state afresh, which also drops yield bits from an earlier run of the same task.
    task->state = task->flags & (ScheduledTask::needs_rdp | ScheduledTask::needs_rsp);
}

void task_scheduler_run(Ptr<TaskScheduler> scheduler, Ptr<ScheduledTask> on_rsp, Ptr<ScheduledTask> on_rdp) {
    if (on_rsp) {
        if (on_rsp->task->type == vesperin::OSTask::audio) os_stub_800F3560();
        // Left set, the old request could make the next done message look like another yield.
        on_rsp->state.clear(ScheduledTask::yield_requested | ScheduledTask::yielded);
        osSpTaskLoad_trelix(on_rsp->task);
        osSpTaskStartGo_trelix(on_rsp->task);
        // Setting this after the start is no race: the done message waits in the queue until this
        // same thread receives it.
        scheduler->on_rsp = on_rsp;
        // The RSP feeds the RDP by itself here, so the RDP is only marked as busy.
        if (on_rsp == on_rdp) scheduler->on_rdp = on_rdp;
    }
    if (on_rdp && on_rdp != on_rsp) {
        const vesperin::OSTask& task = *on_rdp->task;
        // The RSP has left its output in memory, with the end of it stored at output_end.
        os_stub_800FC530(task.output, *Ptr<u64>(task.output_end));
        rdp_started = 1;
        rdp_finished = 0;
        scheduler->on_rdp = on_rdp;
    }
}

// Needs a task on the RSP. Audio is left to finish, since it is what the yield would make way for.
void task_scheduler_yield_graphics(Ptr<TaskScheduler> scheduler) {
    const Ptr<ScheduledTask> task = scheduler->on_rsp;
    if (task->task->type != vesperin::OSTask::graphics) return;
    task->state |= ScheduledTask::yield_requested;
    osSpTaskYield_trelix();
}

// Picks tasks for the idle chips and returns those still idle. It repeats until a round changes
// nothing, because one choice can leave room for another. With both free and audio pending, the
// first round may give the RSP to audio, the second the RDP to a graphics task whose RSP half is
// done, and the third ends with 0.
s32 task_scheduler_choose(Ptr<TaskScheduler> scheduler, Ptr<Ptr<ScheduledTask>> on_rsp, Ptr<Ptr<ScheduledTask>> on_rdp,
                          s32 free) {
    enum : s32 { rdp = TaskScheduler::rdp, rsp = TaskScheduler::rsp, both = rdp | rsp };
    const TaskScheduler& s = *scheduler;
    for (;;) {
        const s32 before = free;
        const Ptr<ScheduledTask> first = s.graphics->first;
        if (s.audio_pending && (free & rsp)) {
            // A graphics task so marked goes first, and audio stays pending for the next time the
            // RSP is free.
            if (first && first->flags.has(ScheduledTask::before_audio)) {
                *on_rsp = first;
            } else {
                *on_rsp = take_first(*s.audio);
                s.audio_pending = 0;
            }
            free &= ~rsp;
        } else if (first && !swap_is_pending()) {
            switch (first->flags & ScheduledTask::kind_bits) {
            case ScheduledTask::one_after_the_other:
            case ScheduledTask::one_after_the_other_2:
            case ScheduledTask::one_after_the_other_3:
                if (first->state.has(ScheduledTask::needs_rsp)) {
                    // Stays at the head, where its RDP half will be looked for later; it is taken
                    // off only when that starts.
                    if (free & rsp) *on_rsp = first;
                    free &= ~rsp;
                } else if (first->state.has(ScheduledTask::needs_rdp) && (free & rdp)) {
                    *on_rdp = take_first(*s.graphics);
                    free &= ~rdp;
                }
                break;
            case ScheduledTask::both_at_once:
                if (first->state.has(ScheduledTask::yielded)) {
                    if (!(free & rsp)) break;
                    *on_rsp = first;
                    free &= ~rsp;
                    // The RDP may have finished its share before the yield; then only the RSP is
                    // claimed.
                    if (first->state.has(ScheduledTask::needs_rdp)) {
                        *on_rdp = first;
                        free &= ~rdp;
                    }
                    take_first(*s.graphics);
                } else if (free == both) {
                    *on_rsp = *on_rdp = take_first(*s.graphics);
                    free = 0;
                }
                break;
            }
        }
        if (free == before) return free;
    }
}

extern const std::span<const RoutineEntry> task_scheduler_routines{
    routines<task_scheduler_create, task_scheduler_add_client, task_scheduler_remove_client,
             task_scheduler_command_queue, task_scheduler_task_ready, task_scheduler_thread,
             task_scheduler_thread_epilogue, task_scheduler_on_retrace, task_scheduler_on_rsp_done,
             task_scheduler_on_rdp_done, task_scheduler_task_done, task_scheduler_enqueue, task_scheduler_run,
             task_scheduler_yield_graphics, task_scheduler_choose>};

} // namespace game
