/// Message queues, the way guest threads meet each other and the host. Host threads never touch guest memory: what they
/// send waits outside until a guest thread sends, receives or idles, and is delivered then.
#pragma once

#include "vesperin/threads.hpp"

#include <array>

namespace vesperin {

union GuestMessageQueue {
    u8 bytes[0x18];
    guest::Array<0x00, Ptr<OSThread>, 1> receivers; // list of threads that wait for a message
    guest::Array<0x04, Ptr<OSThread>, 1> senders;   // list of threads that wait for room
    guest::Field<0x08, s32> count;
    guest::Field<0x0C, s32> first;
    guest::Field<0x10, s32> capacity;
    guest::Field<0x14, Ptr<u32>> messages;
};
static_assert(guest::fits(&GuestMessageQueue::receivers, &GuestMessageQueue::senders, &GuestMessageQueue::count,
                          &GuestMessageQueue::first, &GuestMessageQueue::capacity, &GuestMessageQueue::messages));

enum : s32 { dont_block = 0, block = 1 }; // the flags of the operations below

void create_queue(Ptr<GuestMessageQueue> queue, Ptr<u32> messages, s32 capacity);

// These return 0, or -1 where the caller doesn't want to block but would have to.
s32 send_message(Ptr<GuestMessageQueue> queue, u32 message, s32 flags);
s32 jam_message(Ptr<GuestMessageQueue> queue, u32 message, s32 flags);       // to the front
s32 recv_message(Ptr<GuestMessageQueue> queue, Ptr<u32> message, s32 flags); // a null place drops the message

// --- from host threads -----------------------------------------------------------------------------------------------

enum class MessageSource : u8 { timer, sp, si, ai, vi, pi, dp };

/// For each source: whether a message that finds its queue full stays pending, or is dropped.
void set_message_queue_control(const std::array<bool, 7>& requeue);

void enqueue_external_message(Ptr<GuestMessageQueue> queue, u32 message, bool jam, bool requeue);
void enqueue_external_message_src(Ptr<GuestMessageQueue> queue, u32 message, bool jam, MessageSource source);

// --- events: where the console's devices report to -------------------------------------------------------------------

enum : u32 { event_sp = 4, event_si = 5, event_ai = 6, event_dp = 9 };

void set_event_message(u32 event, Ptr<GuestMessageQueue> queue, u32 message); // other events are ignored
void post_sp_event();
void post_si_event();
void post_ai_event();
void post_dp_event();

// --- for idle guest threads ------------------------------------------------------------------------------------------

void wait_for_external_message();
void wait_for_external_message_timed(u32 milliseconds);

} // namespace vesperin
