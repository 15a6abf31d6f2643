/*
 * Checks in which order guest threads run when they are started, stopped, destroyed, given other
 * priorities or blocked on queues. Scenarios run as the game's first function with priority 10,
 * and their threads append to one string, whose final text shows the order. Further tests cover
 * what a thread knows of itself, how the process ends while threads are parked, and a loaded mix
 * of guest threads, host threads and a timer. The shared strings and counters have no locks: they
 * rely on guest threads never running at the same time.
 */
#include "vesperin/threads.hpp"

#include "platform/thread.hpp"
#include "tests/support/guest_threads.hpp"
#include "vesperin/time.hpp"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <gtest/gtest.h>

using namespace guest;
using namespace vesperin;

namespace {

// A game whose threads write down their turns. The functions it hands out keep a pointer to it, so
// it must outlive the threads that run them.
struct Game : GuestThreads {
    std::string told;

    auto tells(std::string text) {
        return [=, this] { told += text; };
    }
    /// Tells each message that it receives.
    auto tells_messages(std::string name, Ptr<GuestMessageQueue> from) {
        // Has no end of its own: the thread blocks whenever the queue is empty, until it is
        // destroyed or the game is over. Message 1 received by A is told as "A1 ".
        return [=, this] {
            for (const Local<u32> message;;) {
                recv_message(from, message, block);
                told += name + std::to_string(*message) + " ";
            }
        };
    }
};

// The text is compared after Game::run returns, so it also includes threads of lower priority that
// get their turn only once the scenario's own function has ended.
struct Scenario {
    const char* name;
    const char* expected;
    void (*run)(Game&); // with priority 10
};

const Scenario scenarios[]{
    {"of_equals_the_last_started_runs_first", "BA",
     [](Game& g) {
         g.start(5, g.tells("A"));
         g.start(5, g.tells("B"));
     }},
    {"a_more_important_thread_runs_at_once", "1A2",
     [](Game& g) {
         g.told += "1";
         g.start(11, g.tells("A"));
         g.told += "2";
     }},
    {"an_equal_one_waits", "2A",
     [](Game& g) {
         g.start(10, g.tells("A"));
         g.told += "2";
     }},
    {"raised_above_the_caller", "A2",
     [](Game& g) {
         // Going from 5 to 11 passes the caller's 10, so A runs within this call, before "2" is
         // told.
         set_thread_priority(g.start(5, g.tells("A")), 11);
         g.told += "2";
     }},
    {"raised_to_the_caller", "2A",
     [](Game& g) {
         set_thread_priority(g.start(5, g.tells("A")), 10);
         g.told += "2";
     }},
    {"raised_among_ready_threads", "ACB",
     [](Game& g) {
         // The ready threads stand as C (6), B (5), A (3). Raising A to 7 must move it to the
         // front; with a changed number alone the result would be "CBA".
         const auto a = g.start(3, g.tells("A"));
         g.start(5, g.tells("B"));
         g.start(6, g.tells("C"));
         set_thread_priority(a, 7);
     }},
    {"raised_while_blocked", "A1 ",
     [](Game& g) {
         // Both threads wait for a message, B (12) ahead of A (11). Raising A to 13 must reorder
         // the waiting threads too, because the single message goes to the first of them.
         const auto queue = g.queue(4);
         const auto a = g.start(11, g.tells_messages("A", queue));
         g.start(12, g.tells_messages("B", queue));
         set_thread_priority(a, 13);
         send_message(queue, 1, dont_block);
     }},
    {"lowered_below_a_ready_thread", "A2",
     [](Game& g) {
         // Dropping from 10 to 4 leaves the caller below A's 5, so A runs before this call
         // returns. In the next scenario the caller drops to 5, and being equal isn't enough to
         // take its place.
         g.start(5, g.tells("A"));
         set_thread_priority(null, 4);
         g.told += "2";
     }},
    {"lowered_to_a_ready_thread", "2A",
     [](Game& g) {
         g.start(5, g.tells("A"));
         set_thread_priority(null, 5);
         g.told += "2";
     }},
    {"preempted_among_equals", "1B2A", // the preempted thread gets in front of its equals
     [](Game& g) {
         g.start(10, g.tells("A"));
         g.told += "1";
         g.start(11, g.tells("B"));
         g.told += "2";
     }},
    {"stopped_and_started_again", "1 2 3 ",
     [](Game& g) {
         // Starting a stopped thread goes on behind stop_thread. If it began again from the top,
         // "1 " would be told twice.
         const auto a = g.start(11, [&] {
             g.told += "1 ";
             stop_thread(null);
             g.told += "3 ";
         });
         g.told += "2 ";
         start_thread(a);
     }},
    {"others_cant_be_stopped", "A", [](Game& g) { stop_thread(g.start(5, g.tells("A"))); }},
    {"started_twice_while_ready", "BA",
     [](Game& g) {
         // The second start must neither queue A twice nor move it in front of B, which would give
         // "BAA" or "AB".
         const auto a = g.start(5, g.tells("A"));
         g.start(5, g.tells("B"));
         start_thread(a);
     }},
    {"started_while_blocked", "A1 A2 ",
     [](Game& g) {
         // A is already waiting for a message when it is started again. That must not disturb its
         // wait: it still tells each message once.
         const auto queue = g.queue(1);
         start_thread(g.start(11, g.tells_messages("A", queue)));
         send_message(queue, 1, dont_block);
         send_message(queue, 2, dont_block);
     }},
    {"started_after_its_end", "A2",
     [](Game& g) {
         // A outranks the caller, so it has run to its end before start returns. Starting it again
         // does nothing, or A would be told twice.
         const auto a = g.start(11, g.tells("A"));
         start_thread(a);
         g.told += "2";
     }},
    {"destroyed_before_its_start", "2",
     [](Game& g) {
         const auto a = g.create(11, g.tells("A"));
         destroy_thread(a);
         start_thread(a);
         g.told += "2";
     }},
    {"destroyed_while_ready", "CB",
     [](Game& g) {
         // A stands between C (6) and B (4) among the ready threads, so taking it out must leave
         // its neighbours in line.
         const auto a = g.start(5, g.tells("A"));
         g.start(4, g.tells("B"));
         g.start(6, g.tells("C"));
         destroy_thread(a);
     }},
    {"destroyed_while_blocked", "A1 B2 ",
     [](Game& g) {
         // A (12) outranks B (11) and gets the first message, then waits again. Once it is
         // destroyed it must no longer be among the waiting threads, or the second message would
         // not reach B.
         const auto queue = g.queue(2);
         const auto a = g.start(12, g.tells_messages("A", queue));
         g.start(11, g.tells_messages("B", queue));
         send_message(queue, 1, dont_block);
         destroy_thread(a);
         send_message(queue, 2, dont_block);
     }},
    {"destroyed_by_itself", "A~2B",
     [](Game& g) {
         g.start(11, [&] {
             // A shared_ptr calls its deleter even for a null pointer, so "~" shows that the
             // locals of a thread that destroys itself are still cleaned up, while the code behind
             // destroy_thread isn't reached.
             const std::shared_ptr<void> local(nullptr, [&](void*) { g.told += "~"; });
             g.told += "A";
             destroy_thread(null);
             g.told += "never";
         });
         g.told += "2";
         g.start(5, g.tells("B"));
     }},
    {"created_anew_in_the_same_record", "A2C",
     [](Game& g) {
         const auto a = g.start(11, g.tells("A"));
         g.create(11, g.tells("never"));
         // Functions are numbered in the order they are handed to the game: A is 1, "never" is 2
         // and C is 3. create_thread takes that number as the entry point and reuses the record of
         // A, which has ended.
         const u32 tells_c = 3;
         g.create(1, g.tells("C"));
         create_thread(a, 99, tells_c, 0, 0, 11);
         g.told += "2";
         start_thread(a);
     }},
    {"woken_too_late_for_the_message", "got 1 A2 ",
     [](Game& g) {
         // The first message makes A ready, but A (5) can't run while the caller has 10, and the
         // caller takes the message itself. When A runs at last it must check the queue again and
         // go on waiting, not tell a message that is gone.
         const auto queue = g.queue(1);
         g.start(5, g.tells_messages("A", queue));
         set_thread_priority(null, 4); // A blocks
         set_thread_priority(null, 10);
         const Local<u32> message;
         send_message(queue, 1, dont_block);
         if (recv_message(queue, message, dont_block) == 0) g.told += "got " + std::to_string(*message) + " ";
         set_thread_priority(null, 4); // A finds nothing and blocks again
         send_message(queue, 2, dont_block);
     }},
    {"full_queue_blocks_senders", "1 2 3 r1 r3 r2 ", // of equal senders the last blocked is woken first
     [](Game& g) {
         // Sender 1 fills the queue; 2 and 3 tell their number and block. Receiving 1 wakes sender
         // 3, which outranks the caller and refills the queue at once, so the loop finds 3 next,
         // then 2, and ends on the empty queue.
         const auto queue = g.queue(1);
         const auto sends = [&](u32 message) {
             return [&g, queue, message] {
                 g.told += std::to_string(message) + " ";
                 send_message(queue, message, block);
             };
         };
         for (const u32 message : {1, 2, 3}) g.start(11, sends(message));
         for (const Local<u32> message; recv_message(queue, message, dont_block) == 0;)
             g.told += "r" + std::to_string(*message) + " ";
     }},
};

// GoogleTest finds this by argument type and prints the name of a failed scenario, not its raw
// bytes.
void PrintTo(const Scenario& scenario, std::ostream* out) { *out << scenario.name; }

class Scheduling : public testing::TestWithParam<Scenario> {};

TEST_P(Scheduling, runs_threads_in_order) {
    Game game;
    game.run([&] { GetParam().run(game); });
    EXPECT_EQ(game.told, GetParam().expected);
}
// The names become part of the test names, so they must be unique and consist of letters, digits
// and underscores.
INSTANTIATE_TEST_SUITE_P(, Scheduling, testing::ValuesIn(scenarios),
                         [](const auto& scenario) { return scenario.param.name; });

TEST(Threads, answer_for_themselves) {
    Game game;
    game.run([&] {
        const auto thread = game.start(11, [&] {
            EXPECT_EQ(get_thread_id(null), 1);
            EXPECT_EQ(get_thread_priority(null), 11);
            // Register 29 is the stack pointer. It starts 16 bytes below the top of a stack of
            // 0x1000 bytes.
            EXPECT_EQ(u32(context->r[29]), GuestThreads::first_stack + 0x1000 - 16);
            EXPECT_EQ(platform::thread_name(), "Game Thread 1");
            stop_thread(null);
        });
        // The thread has stopped itself rather than ended, so its record can still be asked from
        // outside.
        EXPECT_EQ(get_thread_id(thread), 1);
        EXPECT_EQ(get_thread_priority(thread), 11);
        EXPECT_NE(get_current_guest_thread(), thread);
    });
    EXPECT_EQ(get_current_guest_thread(), null);
}

/// The last guest thread blocks: nothing could ever run again.
TEST(ThreadsDeathTest, somebody_must_be_left_to_run) {
    // In this style the child process runs the test program afresh instead of going on from a
    // fork, which matters where threads may exist already.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_DEATH(
        {
            Game game;
            game.start(10, [] { stop_thread(null); });
            std::promise<void>().get_future().wait();
        },
        "No threads left to run!");
}

/// However the process ends, threads that are parked neither keep it nor crash it.
TEST(ThreadsDeathTest, process_ends_with_threads_parked) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // exit runs static destructors and exit handlers, quick_exit skips both, so parked threads
    // meet two different ways of going down.
    for (const auto end : {std::exit, std::quick_exit}) {
        for (const bool from_guest : {false, true}) {
            // The game is never deleted, so no destructor winds up its threads first: one was
            // never started, the other is blocked on an empty queue. The end comes from the guest
            // thread or from the host thread after run.
            EXPECT_EXIT(
                {
                    auto& game = *new Game;
                    game.run([&] {
                        game.create(5, game.tells("never started"));
                        game.start(11, game.tells_messages("blocked", game.queue(1)));
                        if (from_guest) end(7);
                    });
                    end(7);
                },
                testing::ExitedWithCode(7), "")
                << from_guest;
        }
    }
}

/// Eight threads pass numbers on, a timer ticks and host threads send, while short-lived threads come and go. What
/// guest threads share is neither atomic nor locked: two that overlap lose counts, and the thread sanitizer sees them.
TEST(Threads, under_load) {
    constexpr u32 from_each_host = 1000;
    Game game;
    // A message carries its sender's number in the top byte, which is the index here, and a
    // running count in the lower 24 bits.
    std::array<std::vector<u32>, 4> received; // from two guest threads and two host threads
    std::array<u32, 2> sent{};
    std::vector<std::thread> hosts;
    u32 turns = 0, rallies = 0, ticks = 0, short_lived = 0;

    game.run([&] {
        const auto raw = game.queue(3), relayed = game.queue(5), from_hosts = game.queue(8), timer = game.queue(1);
        // 46'875'000 ticks make a second, so the senders keep going for one second, or for two
        // minutes if the variable is set.
        const u64 seconds = std::getenv("KESTRUN_LONG_TESTS") ? 120 : 1;
        const u64 end = get_count_ticks() + seconds * 46'875'000;

        // Locals of this function are captured by copy because threads may outlive it; the
        // counters belong to the test and are captured by reference.
        const auto sender = [&](u32 number) {
            return [&, raw, end, number] {
                for (; get_count_ticks() < end; ++turns)
                    send_message(raw, number << 24 | (sent[number]++ & 0xFFFFFF), block);
            };
        };
        const auto collector = [&](Ptr<GuestMessageQueue> from) {
            return [&, from] {
                for (const Local<u32> message;; ++turns) {
                    recv_message(from, message, block);
                    received[*message >> 24].push_back(*message & 0xFFFFFF);
                }
            };
        };
        std::vector<Ptr<OSThread>> workers; // take turns in being important
        workers.push_back(game.start(9, collector(relayed)));
        workers.push_back(game.start(13, collector(from_hosts)));
        // A single relay and a single collector behind it keep each guest sender's messages in
        // order, which the check at the end relies on.
        workers.push_back(game.start(12, [&, raw, relayed] {
            for (const Local<u32> message;; ++turns) {
                recv_message(raw, message, block);
                send_message(relayed, *message, block);
            }
        }));

        const auto ping = game.queue(1), pong = game.queue(1);
        workers.push_back(game.start(14, [&, ping, pong] {
            while (recv_message(ping, null, block) == 0) send_message(pong, 0, block);
        }));
        workers.push_back(game.start(6, [&, ping, pong, end] {
            for (; get_count_ticks() < end; ++rallies) send_message(ping, 0, block), recv_message(pong, null, block);
        }));
        for (const u32 number : {0, 1}) workers.push_back(game.start(7, sender(number)));

        start_timer_thread();
        const Ptr<TimerRecord> record(0x80150000);
        // The first tick is due at once, the next ones every 5 * 46875 ticks, which is 5 ms.
        set_timer(record, 0, 5 * 46875, timer, 0);
        // Priority 30 lies above the 5 to 24 handed out below, so no worker can hold up the ticks.
        game.start(30, [&, timer, workers, end, never = game.queue(1)] {
            // Four ways to be found by the next tick, which destroys the thread: ended, blocked
            // for good, stopped, or possibly still yielding.
            const std::function<void()> lives[]{[&] { ++short_lived; },
                                                [&, never] { ++short_lived, recv_message(never, null, block); },
                                                [&] { ++short_lived, stop_thread(null); },
                                                [&] { ++short_lived, yield_self(), yield_self(), yield_self(); }};
            for (Ptr<OSThread> latest; get_count_ticks() < end; ++ticks) {
                recv_message(timer, null, block);
                // There are 7 workers and 20 priorities, which share no factor, so within 140
                // ticks each worker has had each priority.
                set_thread_priority(workers[ticks % workers.size()], s32(5 + ticks % 20));
                if (latest) destroy_thread(latest);
                latest = game.start(s32(5 + ticks % 20), lives[ticks % 4]);
            }
        });

        for (const u32 number : {2, 3})
            hosts.emplace_back([=] {
                for (u32 i = 0; i < from_each_host; ++i) {
                    // Odd messages are jammed in front of the queue. The last argument keeps a
                    // message pending while the queue is full, so none is lost and the totals
                    // below can be exact.
                    enqueue_external_message(from_hosts, number << 24 | i, i % 2, true);
                    if (i % 10 == 0) std::this_thread::sleep_for(std::chrono::milliseconds(5));
                }
            });
        // Below the workers' lowest priority of 5, so the check runs only when they leave room for
        // it.
        set_thread_priority(null, 1);
        const auto all_received = [&] {
            return received[0].size() == sent[0] && received[1].size() == sent[1] &&
                   received[2].size() + received[3].size() == 2 * from_each_host;
        };
        while (!all_received()) yield_self();
        stop_timer(record);
    });
    for (std::thread& host : hosts) host.join();

    for (u32 number = 0; number < 4; ++number) {
        if (number >= 2) std::ranges::sort(received[number]); // some were jammed, or found their queue full
        // Each number must equal its position, so a lost, repeated or misplaced message shows up
        // at once. The mask matches the 24 bits that a sender puts into a message.
        for (u32 i = 0; i < received[number].size(); ++i) ASSERT_EQ(received[number][i], i & 0xFFFFFF) << number;
    }
    EXPECT_EQ(received[2].size(), from_each_host);
    // A guest message counts three turns, at sender, relay and collector; a host message counts
    // one, at its collector. With 500 guest messages that is 3 * 500 + 2 * 1000 = 3500. A lower
    // number means that two threads overlapped and lost a count.
    EXPECT_EQ(turns, 3 * (sent[0] + sent[1]) + 2 * from_each_host);
    // Guards against a run that passes because hardly anything happened.
    EXPECT_GT(std::min({sent[0] + sent[1], rallies, short_lived}), 10u);
}

} // namespace
