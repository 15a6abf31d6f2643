/// Short forms for what the game's system threads keep doing with the console's OS.
#pragma once

#include "vesperin/os_routines.hpp"

namespace game {
using vesperin::GuestMessageQueue, vesperin::OSThread;

/// The messages by which a scheduler hears of the console's devices.
enum DeviceMessage : u32 { on_retrace = 666, on_rsp_done, on_rdp_done, on_reset };
inline constexpr u32 event_reset = 14; // the OS's number for the reset button

/// A message queue together with its room.
union EventQueue {
    static constexpr s32 capacity = 8;
    u8 bytes[0x38];
    Inner<0x00, GuestMessageQueue> queue;
    Array<0x18, u32, capacity> messages;

    operator Ptr<GuestMessageQueue>() const { return queue; }
    void create() const { osCreateMesgQueue_trelix(queue, messages, capacity); }
};

/// A queue on the guest stack, for as long as the caller waits.
template <s32 Capacity> struct LocalQueue {
    LocalQueue() { osCreateMesgQueue_trelix(queue, messages, Capacity); }
    operator Ptr<GuestMessageQueue>() const { return queue; }

private:
    Local<GuestMessageQueue> queue;
    Local<u32, Capacity> messages;
};

/// Waits for the next message.
inline u32 receive(Ptr<GuestMessageQueue> queue) {
    const Local<u32> message;
    osRecvMesg_trelix(queue, message, vesperin::block);
    return *message;
}
inline void send(Ptr<GuestMessageQueue> queue, u32 message) { osSendMesg_trelix(queue, message, vesperin::block); }

inline void launch_thread(Ptr<OSThread> thread, s32 id, u32 entry, u32 argument, u32 stack, s32 priority) {
    osCreateThread_trelix(thread, id, entry, argument, stack, priority);
    osStartThread_trelix(thread);
}

/// Takes a record out of a list that is linked through its members' `next`.
template <class T> void unlink(const auto& head, Ptr<T> record) {
    Ptr<T> previous, member = head;
    while (member && member != record) previous = std::exchange(member, member->next);
    if (!member) return;
    if (previous) previous->next = record->next;
    else head = record->next;
}

/// Marks what no other thread may come between. Guest threads only take turns when they call the OS, so the console's
/// interrupt mask has nothing left to do.
struct MaskedInterrupts {
    MaskedInterrupts() { osSetIntMask_trelix(none); }
    MaskedInterrupts(const MaskedInterrupts&) = delete;
    ~MaskedInterrupts() { osSetIntMask_trelix(all); }

private:
    static constexpr u32 none = 1, all = 0x003FFF01;
};

} // namespace game
