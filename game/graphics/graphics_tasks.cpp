/*
 * Hands display lists to the scheduler as tasks, using a ring of ten linked requests. A request
 * comes back to done_thread with one of two notices, which decides whether a frame is shown or
 * merely a task counted off. The frame thread runs beside this and calls the frame routine on
 * retraces with the number of tasks in flight. That number is shared between threads and therefore
 * changes only with interrupts masked. The ring has to be linked and the microcode table set
 * before a first list is handed over.
 */
#include "game/graphics/graphics_tasks.hpp"

namespace game {
namespace {

// Nothing waits for a free entry, so with more than ten tasks in flight a request would be
// refilled while it is still in use.
constexpr GlobalArray<0x801C12C8, TaskRequest, 10> requests; // a ring
constexpr Global<0x80128380, Ptr<TaskRequest>> next_request;
constexpr Global<0x8011317C, u16> previous_flags; // of the last task handed over
constexpr Global<0x80179294, Ptr<Microcode>> microcodes;

constexpr Global<0x80128384, Notice> task_done;
constexpr Global<0x80128386, Notice> frame_done;
constexpr Global<0x80113174, Callback<void(Ptr<TaskRequest>)>> frame_shown_routine;
constexpr Global<0x80113178, Callback<void(Ptr<TaskRequest>)>> task_done_routine;
constexpr Global<0x80113344, Callback<void()>> frame_reset_routine; // called when the reset button is pressed

constexpr Global<0x80159B50, u32> frame_buffer_index; // of the target

enum ScreenState : u32 { off = 0, on = 1, on_with_next_frame = 128 };
constexpr Global<0x8015D6D0, u32> screen_state;

constexpr Global<0x80128388, OSThread> done_thread_record;
constexpr Global<0x80159B70, OSThread> frame_thread_record;
constexpr u32 done_stack = 0x8012A540, frame_stack = 0x8012C660; // their tops

constexpr Global<0x801D2C88, GuestMessageQueue> replies;
constexpr GlobalArray<0x8012A540, u32, 8> reply_messages;
constexpr Global<0x80178848, GuestMessageQueue> notices;
constexpr GlobalArray<0x8012A640, u32, 8> notice_messages;

// What the console's signal processor needs besides its program; nothing of it is read here.
constexpr u32 boot_code = 0x800FEA60, boot_code_size = 0xD0;
constexpr u32 rsp_stack = 0x801CB0B0, rsp_stack_size = 0x400;
constexpr u32 output = 0x80188C60, output_end = 0x801A8C60;
constexpr u32 yield_buffer = 0x80188020, yield_buffer_size = 0xC10;

// Fills in what is the same for all tasks, once; gfx_submit sets the rest each time. The remainder
// closes the ring: entry 9 is followed by entry 0.
void link_requests() {
    for (u32 i = 0; i < requests.count; ++i) {
        TaskRequest& request = requests[i];
        request.next = requests + s32((i + 1) % requests.count);
        request.reply_queue = replies;
        vesperin::OSTask& task = *request.task;
        task.type = vesperin::OSTask::graphics;
        task.flags = 0;
        task.boot_code = boot_code;
        task.boot_code_size = boot_code_size;
        task.microcode_size = 0x1000;
        task.microcode_data_size = 0x800;
        task.stack = rsp_stack;
        task.stack_size = rsp_stack_size;
        task.output = output;
        task.output_end = output_end;
        task.yield_buffer = yield_buffer;
        task.yield_buffer_size = yield_buffer_size;
    }
    next_request = requests;
}

// Index and address change together, as gfx_submit steps the index but hands over the address.
void aim_at(u32 index) {
    frame_buffer_index = index;
    target_frame_buffer = frame_buffer_table[s32(index)];
}

// The decrement reads, changes and writes a number that gfx_submit raises from another thread.
// Without the mask one of the two changes could be lost, and wait_for_graphics_tasks would wait
// forever or return too early.
void count_as_done() {
    const MaskedInterrupts masked;
    --graphics_tasks_in_flight;
}

} // namespace

void graphics_system_init() {
    constexpr u32 console_depth_buffer = 0x80000400;
    frame_thread_start();
    frame_buffers_setup(frame_buffers, frame_buffers.count);
    depth_buffer = console_depth_buffer;
    set_frame_shown_routine(callback<swap_to_request_buffer>);
    microcodes = graphics_microcodes;
    gfx_ring_init();

    // The list is local to this routine, so the routine must not return before it has been read;
    // hence the wait at the end. The flags are 0, so this task ends no frame and the target buffer
    // stays the same.
    const Local<DisplayCommand, 3> list;
    list[0] = gfx::call(Ptr<DisplayCommand>(osVirtualToPhysical_trelix(first_display_list.address)));
    list[1] = gfx::full_sync();
    list[2] = gfx::end();
    gfx_submit(list, 3 * sizeof(DisplayCommand), triangle_microcode, 0);
    wait_for_graphics_tasks();
}

void frame_thread_start() { launch_thread(frame_thread_record, 4, address_of<frame_thread>, 0, frame_stack, 50); }

void gfx_ring_init() {
    task_done->type = Notice::task_done;
    frame_done->type = Notice::frame_done;
    graphics_tasks_in_flight = 0;
    screen_off();
    launch_thread(done_thread_record, 5, address_of<done_thread>, 0, done_stack, 60);
    link_requests();
}

// --- tasks -----------------------------------------------------------------------------------------------------------

void gfx_submit(Ptr<DisplayCommand> list, u32 bytes, s32 microcode, u32 flags) {
    const Ptr<TaskRequest> request = next_request;
    vesperin::OSTask& task = *request->task;
    task.data = list.address;
    task.data_size = bytes;
    // The flags are split here: 0x00010002 would put 1 into the task and 2 into the request.
    task.flags = flags >> 16;
    task.microcode = microcodes[microcode].code;
    task.microcode_data = microcodes[microcode].data;
    // This looks at the task before this one, so it has to come before previous_flags is replaced.
    // Only the lower half of the flags is kept there.
    if (previous_flags.has(next_task_flagged)) task.flags |= 2;
    request->flags = flags & 0xFFFF;
    previous_flags = u16(flags);

    // The request takes its buffer before aim_at moves on, so that the frame just finished is
    // shown and not the next one. With two buffers, index 1 is followed by (1 + 1) % 2 = 0.
    request->frame_buffer = target_frame_buffer;
    request->reply = task_done;
    if (flags & ends_frame) {
        request->reply = frame_done;
        aim_at((frame_buffer_index + 1) % frame_buffer_count);
    }

    {
        // Counted before it is sent. Otherwise done_thread could count the task off first and take
        // the unsigned number below zero.
        const MaskedInterrupts masked;
        ++graphics_tasks_in_flight;
    }
    os_stub_800F3560();
    send(scheduler_gfx_task_queue(), request.address);
    next_request = request->next;
}

void done_thread(u32) {
    osCreateMesgQueue_trelix(replies, reply_messages, reply_messages.count);
    for (;;) {
        const Ptr<TaskRequest> request(receive(replies));
        switch (request->reply->type) {
        case Notice::frame_done:
            // The frame is shown before it is counted as done, so whoever waits for the count to
            // reach zero finds the swap already requested. The screen is turned on only after
            // that, and so doesn't light up with an older picture.
            if (frame_shown_routine) frame_shown_routine(request);
            if (screen_state.has(on_with_next_frame)) {
                osViBlack_trelix(false);
                screen_state = on;
            }
            count_as_done();
            break;
        case Notice::task_done:
            if (task_done_routine) task_done_routine(request);
            count_as_done();
            break;
        }
    }
}

void set_frame_shown_routine(Callback<void(Ptr<TaskRequest>)> routine) {
    const MaskedInterrupts masked;
    frame_shown_routine = routine;
}

void swap_to_request_buffer(Ptr<TaskRequest> request) { osViSwapBuffer_trelix(request->frame_buffer); }

// --- frames ----------------------------------------------------------------------------------------------------------

void frame_thread(u32) {
    osCreateMesgQueue_trelix(notices, notice_messages, notice_messages.count);
    const Local<SchedulerClient> client;
    scheduler_add_client(client, notices, Notice::retrace | Notice::reset);
    for (;;) {
        const Ptr<Notice> notice(receive(notices));
        // The routine gets the number of tasks in flight and can tell from it whether earlier
        // lists are still being worked on.
        if (notice->type == Notice::retrace && frame_routine) frame_routine(graphics_tasks_in_flight);
        if (notice->type == Notice::reset && frame_reset_routine) frame_reset_routine();
    }
}

void set_frame_routine(Callback<void(u32)> routine) {
    // The wait must come before the masking, since done_thread has to run, and masks interrupts
    // itself, to bring the count down to zero.
    wait_for_graphics_tasks();
    const MaskedInterrupts masked;
    frame_routine = routine;
}

void frame_buffers_setup(Ptr<u32> buffers, u32 count) {
    frame_buffer_table = buffers;
    frame_buffer_count = count;
    // Buffer 0 remains the target when there is just one buffer or when all entries are the same.
    aim_at(0);
    wait_retraces(1);
    set_frame_buffer_mode(u8(count));
    if (count <= 1) return;

    bool distinct = false;
    // Two entries with the same address count as a single buffer, and the scheduler is told so.
    for (u32 i = 1; i < count; ++i) distinct |= buffers[s32(i)] != buffers[0];
    if (!distinct) return set_frame_buffer_mode(1);

    const u32 shown = osViGetCurrentFramebuffer_trelix(); // once, as it may change at any time
    // Picks the first buffer that isn't on the screen: with A and B and A shown, index 1. The
    // search ends within the table because at least two entries differ.
    u32 index = 0;
    while (buffers[s32(index)] == shown) ++index;
    aim_at(index);
}

u32 drawable_bytes(u32 address) {
    if (address >= guest::console_memory_size)
        return guest::usable_memory_size - std::min(address, guest::usable_memory_size);
    constexpr u32 image_size = screen_width * screen_height * sizeof(u16);
    u32 bytes = 0;
    // The subtraction is unsigned, so an address below the image wraps to a huge number and fails
    // the same comparison as one behind its end. An address 0x100 bytes into an image leaves
    // image_size - 0x100. Where images overlap, the longest remainder counts; outside of all of
    // them the result is 0.
    const auto find_in = [&](u32 image) {
        const u32 passed = address - vesperin::virtual_to_physical(image);
        if (passed < image_size) bytes = std::max(bytes, image_size - passed);
    };
    find_in(depth_buffer);
    for (u32 i = 0; i < frame_buffer_count; ++i) find_in(frame_buffer_table[s32(i)]);
    return bytes;
}

void set_frame_buffer_mode(u8 count) { frame_scheduler->frame_buffer_count = count; }

void wait_for_graphics_tasks() {
    while (graphics_tasks_in_flight != 0) vesperin::yield_self();
}

void wait_retraces(u32 count) {
    const LocalQueue<1> queue;
    const Local<SchedulerClient> client;
    scheduler_add_client(client, queue, Notice::retrace);
    for (; count != 0; --count) receive(queue);
    // Client and queue are local, so the scheduler must forget them before this returns.
    scheduler_remove_client(client);
}

u8 get_display_rate() { return frame_scheduler->display_rate; }

void screen_off() {
    screen_state = off;
    osViBlack_trelix(true);
}
// Only leaves a mark; done_thread turns the screen on once the next frame has been shown.
void screen_on_next_frame() { screen_state = on_with_next_frame; }

extern const std::span<const RoutineEntry> graphics_task_routines{
    routines<graphics_system_init, frame_thread_start, gfx_ring_init, gfx_submit, done_thread, set_frame_shown_routine,
             swap_to_request_buffer, frame_thread, set_frame_routine, frame_buffers_setup, set_frame_buffer_mode,
             wait_retraces, get_display_rate, screen_off, screen_on_next_frame>};

} // namespace game
