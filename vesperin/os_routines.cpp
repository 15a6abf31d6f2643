/*
 * Hands the game's OS calls on to the OS layer and adapts the types where the two differ: integers
 * become bools, enum results become s32, and where the layer reports nothing the game gets a fixed
 * result. Work that the game asks for in several steps may happen in just one of them, as with
 * signal processor tasks, where loading does nothing and starting submits. Calls without a
 * counterpart have empty bodies, so that the game can still make them. The table at the end lists
 * the routines, so a new one needs an entry there besides its definition here and its declaration
 * in the header.
 */
#include "vesperin/os_routines.hpp"

#include "vesperin/events.hpp"

namespace game {
using namespace vesperin;

// --- threads ---------------------------------------------------------------------------------------------------------

void osCreateThread_trelix(Ptr<OSThread> thread, s32 id, u32 entry, u32 argument, u32 stack, s32 priority) {
    create_thread(thread, id, entry, argument, stack, priority);
}
void osStartThread_trelix(Ptr<OSThread> thread) { start_thread(thread); }
// A null thread is passed on as it is; the OS layer takes it for the caller.
void osStopThread_trelix(Ptr<OSThread> thread) { stop_thread(thread); }
void destroy_thread_trelix(Ptr<OSThread> thread) { destroy_thread(thread); }
s32 get_thread_priority_trelix(Ptr<OSThread> thread) { return get_thread_priority(thread); }
void osSetThreadPri_trelix(Ptr<OSThread> thread, s32 priority) { set_thread_priority(thread, priority); }
void osSetIntMask_trelix(u32) {}

// --- messages --------------------------------------------------------------------------------------------------------

void osCreateMesgQueue_trelix(Ptr<GuestMessageQueue> queue, Ptr<u32> messages, s32 capacity) {
    create_queue(queue, messages, capacity);
}
s32 osSendMesg_trelix(Ptr<GuestMessageQueue> queue, u32 message, s32 flags) {
    // Only a flags value of exactly 1 lets the caller wait; send_message treats other values like
    // 0.
    return send_message(queue, message, flags);
}
s32 jam_message_trelix(Ptr<GuestMessageQueue> queue, u32 message, s32 flags) {
    return jam_message(queue, message, flags);
}
s32 osRecvMesg_trelix(Ptr<GuestMessageQueue> queue, Ptr<u32> message, s32 flags) {
    return recv_message(queue, message, flags);
}
void osSetEventMesg_trelix(u32 event, Ptr<GuestMessageQueue> queue, u32 message) {
    set_event_message(event, queue, message);
}

// --- time ------------------------------------------------------------------------------------------------------------

ZeroExtended osGetCount_trelix() { return {u32(get_count_ticks())}; }
u64 osGetTime_trelix() { return get_time(); }
s32 set_timer_trelix(Ptr<TimerRecord> timer, u64 countdown, u64 interval, Ptr<GuestMessageQueue> queue, u32 message) {
    return set_timer(timer, countdown, interval, queue, message);
}
ZeroExtended osVirtualToPhysical_trelix(u32 address) { return {virtual_to_physical(address)}; }

// --- signal processor ------------------------------------------------------------------------------------------------

void osSpTaskLoad_trelix(Ptr<OSTask>) {}
// The whole start happens here, from the task given to this call, so it doesn't depend on
// osSpTaskLoad_trelix having seen the same one.
void osSpTaskStartGo_trelix(Ptr<OSTask> task) { submit_rsp_task(task); }
void osSpTaskYield_trelix() {}
// A constant, because a yield request has no effect: the game is never told that a task stopped
// halfway and has to be resumed.
s32 osSpTaskYielded_trelix(Ptr<OSTask>) { return 0; }

// --- video interface -------------------------------------------------------------------------------------------------

void osViSetMode_trelix(Ptr<VideoMode> mode) { set_vi_mode(mode); }
void osViSetSpecialFeatures_trelix(u32 features) { set_vi_special_features(features); }
void osViSetEvent_trelix(Ptr<GuestMessageQueue> queue, u32 message, u32 retrace_count) {
    set_vi_event(queue, message, retrace_count);
}
void osViSwapBuffer_trelix(u32 framebuffer) {
    // Tasks submitted up to this point make up the frame that belongs to the framebuffer; later
    // ones count towards the next.
    end_graphics_frame(); // first, since the next tick may show it
    set_next_framebuffer(framebuffer);
}
// Any value but 0 turns the black screen on, not just 1.
void osViBlack_trelix(u8 on) { set_vi_black(on != 0); }
u32 osViGetCurrentFramebuffer_trelix() { return get_current_framebuffer(); }
u32 osViGetNextFramebuffer_trelix() { return get_next_framebuffer(); }

// --- audio interface -------------------------------------------------------------------------------------------------

u32 osAiGetLength_trelix() { return get_remaining_audio_bytes(); }
u32 osAiSetFrequency_trelix(u32 rate) {
    set_audio_frequency(rate);
    // The game gets back the rate it asked for, so what it works out from the result agrees with
    // its request.
    return rate;
}
s32 osAiSetNextBuffer_trelix(Ptr<s16> samples, u32 bytes) {
    queue_audio_buffer(samples, bytes);
    // Always 0, so the game never sees a refusal and has no cause to offer the same buffer again.
    return 0;
}

// --- controllers and rumble paks -------------------------------------------------------------------------------------

s32 osContInit_trelix(Ptr<GuestMessageQueue>, Ptr<u8> pattern, Ptr<ControllerStatus> statuses) {
    *pattern = init_controllers(statuses);
    // The queue parameter goes unused. The pattern is written before the return, so the caller can
    // read it without waiting for a message.
    return 0;
}
s32 osContStartQuery_trelix() {
    start_query();
    return 0;
}
void osContGetQuery_trelix(Ptr<ControllerStatus> statuses) { get_query(statuses); }
s32 osContStartReadData_trelix() {
    start_read_data();
    return 0;
}
void osContGetReadData_trelix(Ptr<ControllerPad> pads) { get_read_data(pads); }
s32 osMotorInit_trelix(Ptr<GuestMessageQueue> queue, Ptr<PakHandle> pak, u32 controller) {
    // The cast keeps the value of the PakResult, so the game can go on testing for 0 as success.
    return s32(motor_init(queue, pak, controller));
}
s32 osMotorAccess_trelix(Ptr<PakHandle> pak, s32 on) { return s32(motor_set(pak, on != 0)); }

// --- without an effect -----------------------------------------------------------------------------------------------

void os_stub_800EEE60(s32, Ptr<GuestMessageQueue>, Ptr<u32>, s32) {}
// Returns a value where the void stubs don't: a caller that tests the result finds 0, not whatever
// the register held before.
s32 os_stub_800EF8C0() { return 0; }
void os_stub_800F34B0() {}
void os_stub_800F3560() {}
void os_stub_800F7540(u32) {}
void os_stub_800F7AA0(float) {}
void os_stub_800FA700(u32) {}
void os_stub_800FB350() {}
void os_stub_800FB3C0() {}
void os_stub_800FB860() {}
void os_stub_800FB8E0() {}
void os_stub_800FC530(u32, u64) {}
s32 os_stub_800FC600() { return 0; }
void os_stub_800FC660(u32) {}

// constinit makes the compiler refuse a table that needs code at startup, so it is complete before
// any dynamic initialiser runs, whatever their order. The routines stand in ascending order of
// their guest addresses, from 0x800EEDC0 to 0x800FC8B0; put a new one where its address belongs.
constinit const std::span<const RoutineEntry> os_routines =
    routines<osSetIntMask_trelix, os_stub_800EEE60, osAiGetLength_trelix, os_stub_800EF8C0, osAiSetFrequency_trelix,
             osAiSetNextBuffer_trelix, os_stub_800F34B0, os_stub_800F3560, osContStartQuery_trelix,
             osContGetQuery_trelix, osContStartReadData_trelix, osContGetReadData_trelix, osContInit_trelix,
             osVirtualToPhysical_trelix, osCreateMesgQueue_trelix, jam_message_trelix, osRecvMesg_trelix,
             osSendMesg_trelix, osSetEventMesg_trelix, osGetCount_trelix, osSpTaskLoad_trelix, osSpTaskStartGo_trelix,
             osSpTaskYield_trelix, osSpTaskYielded_trelix, osCreateThread_trelix, get_thread_priority_trelix,
             osSetThreadPri_trelix, osStartThread_trelix, osStopThread_trelix, osGetTime_trelix, set_timer_trelix,
             osViGetCurrentFramebuffer_trelix, osViGetNextFramebuffer_trelix, os_stub_800F7540, osViSetEvent_trelix,
             osViSetMode_trelix, osViSetSpecialFeatures_trelix, os_stub_800F7AA0, osViSwapBuffer_trelix,
             osViBlack_trelix, osMotorAccess_trelix, osMotorInit_trelix, os_stub_800FA700, os_stub_800FB350,
             os_stub_800FB3C0, os_stub_800FB860, os_stub_800FB8E0, os_stub_800FC530, os_stub_800FC600, os_stub_800FC660,
             destroy_thread_trelix>;

} // namespace game
