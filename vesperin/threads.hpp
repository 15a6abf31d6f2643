/// Guest threads. Each runs on a host thread of its own, but only one at a time: whoever runs hands over to the next.
/// The thread of highest priority that is ready runs until it blocks, or until it makes a more important one ready.
#pragma once

#include "guest/memory.hpp"

#include <exception>

namespace vesperin {
using guest::null, guest::Ptr;

struct UltraThreadContext; // the host's side of a guest thread

union OSThread {
    u8 bytes[0x1B0];
    guest::Field<0x00, Ptr<OSThread>> next; // in the list that the thread is on
    guest::Field<0x04, s32> priority;
    guest::Field<0x08, Ptr<Ptr<OSThread>>> list; // null when on none
    guest::Field<0x10, u16> state;               // 1 once started
    guest::Field<0x14, s32> id;
    guest::Field<0x20, UltraThreadContext*> context; // null once the thread has ended
    guest::Field<0x28, u32> stack;
};
static_assert(guest::fits(&OSThread::next, &OSThread::priority, &OSThread::list, &OSThread::state, &OSThread::id,
                          &OSThread::context, &OSThread::stack));

/// Thrown through a guest thread's code to end the thread.
struct thread_terminated : std::exception {
    const char* what() const noexcept override { return "guest thread terminated"; }
};

// --- the console's thread operations; a null thread is the caller ----------------------------------------------------

/// The new thread runs nothing before it is started.
void create_thread(Ptr<OSThread> thread, s32 id, u32 entry, u32 argument, u32 stack, s32 priority);
/// Outside the guest threads, only the game's boot code starts one, the first: it runs at once.
void start_thread(Ptr<OSThread> thread);
/// Parks the caller until somebody starts it again. Other threads can't be stopped.
void stop_thread(Ptr<OSThread> thread);
void destroy_thread(Ptr<OSThread> thread);

void set_thread_priority(Ptr<OSThread> thread, s32 priority);
s32 get_thread_priority(Ptr<OSThread> thread);
s32 get_thread_id(Ptr<OSThread> thread);
Ptr<OSThread> get_current_guest_thread(); // null on host threads

/// The idle loop: delivers what host threads send and lets others run. Never returns.
[[noreturn]] void pause_self();
/// For loops that wait for another thread: lets time pass until a host thread sends something, but not for long.
void yield_self();

// --- for the OS itself -----------------------------------------------------------------------------------------------

/// A list of threads in order of priority, named by the place that holds the first one's address.
using ThreadList = Ptr<Ptr<OSThread>>;

/// Hands over if a thread of higher priority than the caller's is ready.
void check_running_queue();
/// Puts the caller on the list and hands over; returns when it was woken and its turn has come.
void block_on(ThreadList list);
/// Makes the list's first thread ready to run, if there is one.
void wake_first(ThreadList list);

/// Whether messages sent by this host thread go straight into the queues, as those of guest threads do.
bool is_game_thread();
void set_is_game_thread(bool is_game_thread);

/// How much a host thread's punctuality matters, from 0 to 4. Only where the host lets us say so.
void set_native_thread_priority(int level);

/// The cleaner frees what ended guest threads leave behind.
void start_thread_cleaner();
/// After a quit: ends all guest threads, and then the cleaner. Guest memory can be released afterwards.
void join_thread_cleaner();

} // namespace vesperin
