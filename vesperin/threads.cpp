#include "vesperin/threads.hpp"

#include "platform/thread.hpp"
#include "vesperin/callbacks.hpp"
#include "vesperin/messages.hpp"
#include "vesperin/runtime.hpp"

#include <blockingconcurrentqueue.h> // its semaphore's own header doesn't stand alone
#include <condition_variable>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <thread>
#include <vector>

namespace vesperin {

struct UltraThreadContext {
    std::thread host;
    moodycamel::LightweightSemaphore initialised;
    moodycamel::LightweightSemaphore turn{0, 0}; // to run guest code; spinning would only delay the other thread
    bool destroyed = false;                      // by another guest thread, which then gave the turn
    bool ended = false;
};

namespace {

thread_local constinit struct {
    Ptr<OSThread> thread;
    UltraThreadContext* context = nullptr;
    bool is_game_thread = false;
} self;

Ptr<OSThread> or_self(Ptr<OSThread> thread) { return thread ? thread : self.thread; }

// --- thread lists, only touched by the guest thread whose turn it is -------------------------------------------------

constexpr ThreadList run_queue(0xFFFFFFFF);
Ptr<OSThread> first_ready;

Ptr<OSThread> thread_queue_peek(ThreadList list) { return list == run_queue ? first_ready : Ptr<OSThread>(*list); }

/// Lets the one before it on the list, or the list itself, name the thread as the next one.
void link(ThreadList list, Ptr<OSThread> previous, Ptr<OSThread> thread) {
    if (previous) previous->next = thread;
    else if (list == run_queue) first_ready = thread;
    else *list = thread;
}

/// A thread gets in front of others of its priority.
void thread_queue_insert(ThreadList list, Ptr<OSThread> thread) {
    Ptr<OSThread> previous, next = thread_queue_peek(list);
    while (next && next->priority > thread->priority) previous = std::exchange(next, next->next);
    thread->next = next;
    thread->list = list;
    link(list, previous, thread);
}

void thread_queue_remove(Ptr<OSThread> thread) {
    const ThreadList list = thread->list;
    if (!list) return;
    Ptr<OSThread> previous, next = thread_queue_peek(list);
    while (next && next != thread) previous = std::exchange(next, next->next);
    if (next) link(list, previous, thread->next);
    thread->list = null;
}

/// Takes the first one off, if there is one.
Ptr<OSThread> thread_queue_pop(ThreadList list) {
    const Ptr<OSThread> thread = thread_queue_peek(list);
    if (thread) thread_queue_remove(thread);
    return thread;
}

void schedule_thread(Ptr<OSThread> thread) {
    thread->state = 1;
    thread_queue_insert(run_queue, thread);
}

// --- taking turns ----------------------------------------------------------------------------------------------------

/// The caller must touch nothing of the guest's afterwards, until its own turn comes.
void give_turn(Ptr<OSThread> thread) { thread->context.value()->turn.signal(); }

void run_next_thread() {
    const Ptr<OSThread> next = thread_queue_pop(run_queue);
    if (!next) throw std::runtime_error("No threads left to run!\n");
    give_turn(next);
}

void wait_for_resumed() {
    self.context->turn.wait();
    if (self.context->destroyed || quitting()) throw thread_terminated();
}

void swap_to_thread(Ptr<OSThread> next) {
    schedule_thread(self.thread);
    give_turn(next);
    wait_for_resumed();
}

// --- host threads ----------------------------------------------------------------------------------------------------

struct Contexts {
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<std::unique_ptr<UltraThreadContext>> all;
    std::thread cleaner;
    bool closing = false;
};
Contexts& contexts = *new Contexts; // never destroyed: guest threads may still be parked when the process ends

std::string name_of(Ptr<OSThread> thread) {
    if (const auto get_name = callbacks().threads.get_game_thread_name) return get_name(thread);
    return "Game Thread " + std::to_string(thread->id);
}

void thread_entry(Ptr<OSThread> thread, u32 entry, u32 argument, UltraThreadContext* context) {
    self = {thread, context, true};
    platform::set_thread_name(name_of(thread));
    set_native_thread_priority(2);
    static const int shared_core = platform::current_core(); // they take turns anyway
    platform::stay_on_core(shared_core);
    context->initialised.signal();
    try {
        wait_for_resumed();
        runtime().run_thread_function(entry, thread->stack, argument);
    } catch (const thread_terminated&) {
    }
    if (!context->destroyed && !quitting()) {
        thread->context = nullptr;
        run_next_thread();
    }
    {
        const std::lock_guard lock(contexts.mutex);
        context->ended = true;
    }
    contexts.changed.notify_one();
}

void clean_up_threads() {
    std::unique_lock lock(contexts.mutex);
    while (!contexts.closing) {
        std::erase_if(contexts.all, [](const auto& context) {
            if (context->ended) context->host.join();
            return context->ended;
        });
        contexts.changed.wait(lock);
    }
}

} // namespace

// --- the console's thread operations ---------------------------------------------------------------------------------

void create_thread(Ptr<OSThread> thread, s32 id, u32 entry, u32 argument, u32 stack, s32 priority) {
    thread->next = null;
    thread->list = null;
    thread->priority = priority;
    thread->id = id;
    thread->state = 0;
    thread->stack = stack - 16;

    auto owner = std::make_unique<UltraThreadContext>();
    UltraThreadContext* const context = owner.get();
    {
        const std::lock_guard lock(contexts.mutex);
        if (contexts.closing) throw thread_terminated();
        context->host = std::thread(thread_entry, thread, entry, argument, context);
        contexts.all.push_back(std::move(owner));
    }
    context->initialised.wait();
    thread->context = context;
}

void start_thread(Ptr<OSThread> thread) {
    if (!thread->context || thread->list || thread == self.thread) return; // ended, ready, blocked or running
    if (self.thread) {
        schedule_thread(thread);
        check_running_queue();
    } else {
        thread->state = 1;
        give_turn(thread);
    }
}

void stop_thread(Ptr<OSThread> thread) {
    if (or_self(thread) != self.thread) return;
    run_next_thread();
    wait_for_resumed();
}

void destroy_thread(Ptr<OSThread> thread) {
    if (or_self(thread) == self.thread) throw thread_terminated();
    thread_queue_remove(thread);
    if (UltraThreadContext* const context = thread->context) {
        thread->context = nullptr;
        context->destroyed = true;
        context->turn.signal();
    }
}

void set_thread_priority(Ptr<OSThread> thread, s32 priority) {
    thread = or_self(thread);
    if (thread->priority == priority) return;
    thread->priority = priority;
    if (const ThreadList list = thread->list) {
        thread_queue_remove(thread);
        thread_queue_insert(list, thread);
    }
    check_running_queue();
}

s32 get_thread_priority(Ptr<OSThread> thread) { return or_self(thread)->priority; }
s32 get_thread_id(Ptr<OSThread> thread) { return or_self(thread)->id; }
Ptr<OSThread> get_current_guest_thread() { return self.thread; }

void pause_self() {
    for (;;) {
        wait_for_external_message();
        check_running_queue();
    }
}

void yield_self() {
    constexpr u32 longer_than_a_video_frame = 20; // so that only messages wake a game that runs
    wait_for_external_message_timed(longer_than_a_video_frame);
    check_running_queue();
}

// --- for the OS itself -----------------------------------------------------------------------------------------------

void check_running_queue() {
    if (!self.thread || !first_ready || first_ready->priority <= self.thread->priority) return;
    swap_to_thread(thread_queue_pop(run_queue));
}

void block_on(ThreadList list) {
    thread_queue_insert(list, self.thread);
    run_next_thread();
    wait_for_resumed();
}

void wake_first(ThreadList list) {
    if (const Ptr<OSThread> thread = thread_queue_pop(list)) schedule_thread(thread);
}

bool is_game_thread() { return self.is_game_thread; }
void set_is_game_thread(bool is_game_thread) { self.is_game_thread = is_game_thread; }

void set_native_thread_priority(int level) {
    if (level < 0 || level > 4) throw std::runtime_error("Invalid thread priority!");
    constexpr int steps[]{0, 1, 10, 15, 20}; // where a thread's turn comes late, sound has a gap
    platform::raise_thread_priority(steps[level]);
}

void start_thread_cleaner() { contexts.cleaner = std::thread(clean_up_threads); }

void join_thread_cleaner() {
    {
        const std::lock_guard lock(contexts.mutex);
        contexts.closing = true;
    }
    contexts.changed.notify_one();
    contexts.cleaner.join();

    // The guest thread that runs may still hand over to one that has ended meanwhile, so all are kept until the last
    // has.
    for (const auto& context : contexts.all) context->turn.signal();
    enqueue_external_message(null, 0, false, false); // wakes one that idles
    for (const auto& context : contexts.all) context->host.join();
    contexts.all.clear();
    contexts.closing = false;
    first_ready = null;
}

} // namespace vesperin
