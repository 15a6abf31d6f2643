/// A console without guest threads: the test itself takes the game's place.
#pragma once

#include "tests/support/guest_machine.hpp"
#include "vesperin/messages.hpp"
#include "vesperin/runtime.hpp"

#include <blockingconcurrentqueue.h>
#include <chrono>
#include <optional>
#include <thread>
#include <vector>

// Gives the runtime no guest entry to run, declares the test's thread a game thread, and makes a
// guest queue for 16 messages that tests attach to events. Messages are taken from it without
// blocking, either all that are there or the next one within a time limit. The runtime gets the
// addresses of this object's quit flag and semaphore, so the object has to outlive the threads
// that use them.
class Console : public GuestMachine {
public:
    Console() {
        // Static, so it would otherwise keep what an earlier test left.
        game_started = false;
        vesperin::set_runtime({nullptr, &quit, [] { return game_started.load(); }, &renderer_may_shut_down});
        vesperin::set_is_game_thread(true);
        vesperin::create_queue(queue, guest::Ptr<u32>(0x80100100), 16);
    }

    /// The messages that have arrived.
    std::vector<u32> received() {
        std::vector<u32> messages;
        while (const std::optional<u32> message = receive()) messages.push_back(*message);
        return messages;
    }
    /// The next one, even if it takes a while.
    std::optional<u32> wait_for_message() {
        // Gives up after 5000 tries a millisecond apart, at least five seconds, so a missing
        // message fails a test and doesn't hang it.
        for (int i = 0; i < 5000; ++i) {
            if (const std::optional<u32> message = receive()) return message;
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return {};
    }

    static inline std::atomic<bool> game_started;
    std::atomic<bool> quit = false;
    moodycamel::LightweightSemaphore renderer_may_shut_down;
    guest::Ptr<vesperin::GuestMessageQueue> queue{0x80100000};

private:
    std::optional<u32> receive() {
        const guest::Ptr<u32> message(0x80100200);
        if (vesperin::recv_message(queue, message, vesperin::dont_block) != 0) return {};
        return *message;
    }
};
