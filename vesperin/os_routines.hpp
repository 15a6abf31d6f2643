/// The console's OS as the game calls it. The OS layer stands behind these routines; those without an effect are there
/// because the game calls them.
#pragma once

#include "guest/routine.hpp"
#include "vesperin/devices.hpp"
#include "vesperin/messages.hpp"
#include "vesperin/rsp.hpp"
#include "vesperin/threads.hpp"
#include "vesperin/time.hpp"
#include "vesperin/video.hpp"

#include <span>

namespace game {
using namespace guest;

// The extern is needed: a const at namespace scope is otherwise local to its source file, and the
// definition takes its linkage from this declaration.
extern const std::span<const RoutineEntry> os_routines;

// --- threads ---------------------------------------------------------------------------------------------------------

void osCreateThread_trelix(Ptr<vesperin::OSThread> thread, s32 id, u32 entry, u32 argument, u32 stack, s32 priority);
// Pairs the routine with its address in the game; the stubs below carry the same number in their
// names. It names the routine, so it has to follow the declaration.
GUEST_ROUTINE(0x800F6BA0, osCreateThread_trelix);
// A thread made by osCreateThread_trelix doesn't run before it is started here.
void osStartThread_trelix(Ptr<vesperin::OSThread> thread);
GUEST_ROUTINE(0x800F6D60, osStartThread_trelix);

// For these, null is the caller.
void osStopThread_trelix(Ptr<vesperin::OSThread> thread);
GUEST_ROUTINE(0x800F6E80, osStopThread_trelix);
void destroy_thread_trelix(Ptr<vesperin::OSThread> thread);
GUEST_ROUTINE(0x800FC8B0, destroy_thread_trelix);
s32 get_thread_priority_trelix(Ptr<vesperin::OSThread> thread);
GUEST_ROUTINE(0x800F6C70, get_thread_priority_trelix);
void osSetThreadPri_trelix(Ptr<vesperin::OSThread> thread, s32 priority);
GUEST_ROUTINE(0x800F6C90, osSetThreadPri_trelix);

/// Guest threads never run at the same time, so there is nothing to mask. Returns nothing: a caller that keeps the old
/// mask keeps whatever v0 held.
void osSetIntMask_trelix(u32 mask);
GUEST_ROUTINE(0x800EEDC0, osSetIntMask_trelix);

// --- messages: 0 when it was done, -1 when it would have had to wait -------------------------------------------------

void osCreateMesgQueue_trelix(Ptr<vesperin::GuestMessageQueue> queue, Ptr<u32> messages, s32 capacity);
GUEST_ROUTINE(0x800F58B0, osCreateMesgQueue_trelix);
// Pending host messages are delivered first and may take the last room. With capacity 1, an empty
// queue and one host message waiting for it, a send that doesn't block returns -1.
s32 osSendMesg_trelix(Ptr<vesperin::GuestMessageQueue> queue, u32 message, s32 flags);
GUEST_ROUTINE(0x800F5B50, osSendMesg_trelix);
// The jammed message is the next to be received, so of two jammed one after the other the later
// comes out first. A full queue refuses it or makes the caller wait, just as with an ordinary
// send.
s32 jam_message_trelix(Ptr<vesperin::GuestMessageQueue> queue, u32 message, s32 flags);
GUEST_ROUTINE(0x800F58E0, jam_message_trelix);
// On -1 the place for the message is left as it was, so its content means something only after a
// 0.
s32 osRecvMesg_trelix(Ptr<vesperin::GuestMessageQueue> queue, Ptr<u32> message, s32 flags);
GUEST_ROUTINE(0x800F5A20, osRecvMesg_trelix);
// An event has one queue: a second call replaces the first, and a null queue silences the event.
// An event that happens while no queue is set is not remembered, so set the queue before starting
// the work that reports to it.
void osSetEventMesg_trelix(u32 event, Ptr<vesperin::GuestMessageQueue> queue, u32 message);
GUEST_ROUTINE(0x800F5C80, osSetEventMesg_trelix);

// --- time ------------------------------------------------------------------------------------------------------------

ZeroExtended osGetCount_trelix();
// Holds 32 bits and wraps. A difference taken in u32 stays right across one wrap: 0x00000010 -
// 0xFFFFFFF0 = 0x20 ticks.
GUEST_ROUTINE(0x800F5D30, osGetCount_trelix);
u64 osGetTime_trelix();
GUEST_ROUTINE(0x800F6FD0, osGetTime_trelix);
s32 set_timer_trelix(Ptr<vesperin::TimerRecord> timer, u64 countdown, u64 interval,
                     Ptr<vesperin::GuestMessageQueue> queue, u32 message);
GUEST_ROUTINE(0x800F7060, set_timer_trelix);
ZeroExtended osVirtualToPhysical_trelix(u32 address);
GUEST_ROUTINE(0x800F3B20, osVirtualToPhysical_trelix);

// --- signal processor ------------------------------------------------------------------------------------------------

void osSpTaskLoad_trelix(Ptr<vesperin::OSTask> task);
GUEST_ROUTINE(0x800F5D40, osSpTaskLoad_trelix);
// Returns before the task is done. Memory that a graphics task refers to may be reused only after
// the DP event, which reaches the game only if osSetEventMesg_trelix has given event 9 a queue.
void osSpTaskStartGo_trelix(Ptr<vesperin::OSTask> task);
GUEST_ROUTINE(0x800F5F4C, osSpTaskStartGo_trelix);
void osSpTaskYield_trelix();
GUEST_ROUTINE(0x800F5F80, osSpTaskYield_trelix);
s32 osSpTaskYielded_trelix(Ptr<vesperin::OSTask> task); // tasks run to their end
GUEST_ROUTINE(0x800F5FA0, osSpTaskYielded_trelix);

// --- video interface -------------------------------------------------------------------------------------------------

void osViSetMode_trelix(Ptr<vesperin::VideoMode> mode);
GUEST_ROUTINE(0x800F78E0, osViSetMode_trelix);
void osViSetSpecialFeatures_trelix(u32 features);
GUEST_ROUTINE(0x800F7930, osViSetSpecialFeatures_trelix);
// While the player has paused the game, no retrace is reported, so a thread that waits on this
// queue stays blocked until the game goes on.
void osViSetEvent_trelix(Ptr<vesperin::GuestMessageQueue> queue, u32 message, u32 retrace_count);
GUEST_ROUTINE(0x800F7880, osViSetEvent_trelix);
// Call it once for a frame, after the frame's last graphics task: besides choosing the
// framebuffer, it tells the renderer to draw what was submitted so far.
void osViSwapBuffer_trelix(u32 framebuffer);
GUEST_ROUTINE(0x800F7AF0, osViSwapBuffer_trelix);
void osViBlack_trelix(u8 on);
GUEST_ROUTINE(0x800F7E50, osViBlack_trelix);
u32 osViGetCurrentFramebuffer_trelix();
GUEST_ROUTINE(0x800F74C0, osViGetCurrentFramebuffer_trelix);
// Differs from osViGetCurrentFramebuffer_trelix between a swap and the tick that shows the new
// framebuffer. Until then the old one is still on the screen and shouldn't be drawn into.
u32 osViGetNextFramebuffer_trelix();
GUEST_ROUTINE(0x800F7500, osViGetNextFramebuffer_trelix);

// --- audio interface -------------------------------------------------------------------------------------------------

u32 osAiGetLength_trelix();
GUEST_ROUTINE(0x800EF8B0, osAiGetLength_trelix);
u32 osAiSetFrequency_trelix(u32 rate);
GUEST_ROUTINE(0x800EF8D0, osAiSetFrequency_trelix);
// The length is in bytes, two for each s16: 1024 bytes hold 512 values.
s32 osAiSetNextBuffer_trelix(Ptr<s16> samples, u32 bytes);
GUEST_ROUTINE(0x800EF9F0, osAiSetNextBuffer_trelix);

// --- controllers and rumble paks -------------------------------------------------------------------------------------

s32 osContInit_trelix(Ptr<vesperin::GuestMessageQueue> queue, Ptr<u8> pattern,
                      Ptr<vesperin::ControllerStatus> statuses);
GUEST_ROUTINE(0x800F3810, osContInit_trelix);
s32 osContStartQuery_trelix();
GUEST_ROUTINE(0x800F3590, osContStartQuery_trelix);
// Hands out the results of the query that osContStartQuery_trelix began, so that call comes first.
void osContGetQuery_trelix(Ptr<vesperin::ControllerStatus> statuses);
GUEST_ROUTINE(0x800F3610, osContGetQuery_trelix);
s32 osContStartReadData_trelix();
GUEST_ROUTINE(0x800F3630, osContStartReadData_trelix);
// Goes with osContStartReadData_trelix in the same way: start the read, then fetch the pads.
void osContGetReadData_trelix(Ptr<vesperin::ControllerPad> pads);
GUEST_ROUTINE(0x800F36B8, osContGetReadData_trelix);

// These return a vesperin::PakResult; 0 is success.
s32 osMotorInit_trelix(Ptr<vesperin::GuestMessageQueue> queue, Ptr<vesperin::PakHandle> pak, u32 controller);
GUEST_ROUTINE(0x800F7FF4, osMotorInit_trelix);
// Needs a pak that osMotorInit_trelix has set up with success. Any value of on but 0 starts the
// motor.
s32 osMotorAccess_trelix(Ptr<vesperin::PakHandle> pak, s32 on);
GUEST_ROUTINE(0x800F7EB0, osMotorAccess_trelix);

// --- without an effect -----------------------------------------------------------------------------------------------

void os_stub_800EEE60(s32 priority, Ptr<vesperin::GuestMessageQueue> queue, Ptr<u32> messages, s32 capacity);
// The parameters only mirror what the game passes. The queue is not set up and nothing is ever
// sent to it from here, so a thread that waited on it would get no message from this routine.
GUEST_ROUTINE(0x800EEE60, os_stub_800EEE60);
s32 os_stub_800EF8C0();
GUEST_ROUTINE(0x800EF8C0, os_stub_800EF8C0);
void os_stub_800F34B0();
GUEST_ROUTINE(0x800F34B0, os_stub_800F34B0);
void os_stub_800F3560();
GUEST_ROUTINE(0x800F3560, os_stub_800F3560);
void os_stub_800F7540(u32 value);
GUEST_ROUTINE(0x800F7540, os_stub_800F7540);
void os_stub_800F7AA0(float scale);
GUEST_ROUTINE(0x800F7AA0, os_stub_800F7AA0);
void os_stub_800FA700(u32 value);
GUEST_ROUTINE(0x800FA700, os_stub_800FA700);
void os_stub_800FB350();
GUEST_ROUTINE(0x800FB350, os_stub_800FB350);
void os_stub_800FB3C0();
GUEST_ROUTINE(0x800FB3C0, os_stub_800FB3C0);
void os_stub_800FB860();
GUEST_ROUTINE(0x800FB860, os_stub_800FB860);
void os_stub_800FB8E0();
GUEST_ROUTINE(0x800FB8E0, os_stub_800FB8E0);
// The buffer is neither read nor written, so the caller finds in it what was there before.
void os_stub_800FC530(u32 buffer, u64 size);
GUEST_ROUTINE(0x800FC530, os_stub_800FC530);
s32 os_stub_800FC600();
GUEST_ROUTINE(0x800FC600, os_stub_800FC600);
// The value is dropped, not stored, so no other routine can depend on it.
void os_stub_800FC660(u32 value);
GUEST_ROUTINE(0x800FC660, os_stub_800FC660);

} // namespace game
