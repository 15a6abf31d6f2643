/// Guest threads whose code is a lambda of the test, or a routine at a guest address.
#pragma once

#include "tests/support/guest_machine.hpp"
#include "vesperin/messages.hpp"
#include "vesperin/runtime.hpp"

#include <blockingconcurrentqueue.h> // its semaphore's own header doesn't stand alone
#include <deque>
#include <functional>
#include <future>

template <class Machine> class ThreadedMachine : public Machine {
public:
    ThreadedMachine() {
        const auto run_code = [](u32 entry, u32 stack, u32 argument) {
            trelix_context registers;
            guest::reset_context(registers, stack, argument);
            guest::context = &registers;
            if (entry >= guest::memory_start) trelix::get_function(entry)(guest::memory, &registers);
            else codes[entry]();
        };
        quit = false;
        vesperin::set_runtime({run_code, &quit, [] { return true; }, &renderer_may_shut_down});
        vesperin::start_thread_cleaner();
    }
    ~ThreadedMachine() {
        quit = true;
        vesperin::join_thread_cleaner();
        quit = false; // for tests without threads, which may follow in this program
        codes.clear();
    }

    guest::Ptr<vesperin::OSThread> create(s32 priority, std::function<void()> code) {
        const u32 number = u32(codes.size());
        const auto thread = guest::Ptr<vesperin::OSThread>(0x81000000) + s32(number);
        codes.push_back(std::move(code));
        vesperin::create_thread(thread, s32(number), number, 0, first_stack + 0x1000 * number, priority);
        return thread;
    }
    guest::Ptr<vesperin::OSThread> start(s32 priority, std::function<void()> code) {
        const auto thread = create(priority, std::move(code));
        vesperin::start_thread(thread);
        return thread;
    }

    /// Runs the code as games run their first thread: with priority 10, and then as the idle thread. Returns when no
    /// other thread has anything left to do.
    void run(const std::function<void()>& code) {
        std::promise<void> idle;
        start(10, [&] {
            code();
            vesperin::set_thread_priority(guest::null, 0);
            idle.set_value();
            vesperin::pause_self();
        });
        idle.get_future().wait();
    }

    guest::Ptr<vesperin::GuestMessageQueue> queue(s32 capacity) {
        const s32 number = queues++;
        const auto queue = guest::Ptr<vesperin::GuestMessageQueue>(0x80100000) + number;
        vesperin::create_queue(queue, guest::Ptr<u32>(0x80110000) + 64 * number, capacity);
        return queue;
    }

    static constexpr u32 first_stack = 0x90001000;

protected:
    static inline std::atomic<bool> quit;
    moodycamel::LightweightSemaphore renderer_may_shut_down;

private:
    static inline std::deque<std::function<void()>> codes;
    s32 queues = 0;
};

using GuestThreads = ThreadedMachine<GuestMachine>;
