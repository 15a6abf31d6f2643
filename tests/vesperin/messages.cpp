#include "vesperin/messages.hpp"

#include "tests/support/guest_threads.hpp"

#include <algorithm>
#include <ctime>
#include <gtest/gtest.h>
#include <thread>

using namespace guest;
using namespace vesperin;

namespace {

/// Sends (s), jams (j) and receives (r) without blocking. Tells the messages received, a dot for each one sent, and an
/// x for what failed.
std::string play(Ptr<GuestMessageQueue> queue, const char* steps) {
    std::string results;
    const Ptr<u32> message(0x80150000);
    for (; *steps; ++steps) {
        if (*steps == 'r') {
            results += recv_message(queue, message, dont_block) == 0 ? char(*message) : 'x';
        } else {
            const auto send = *steps == 'j' ? jam_message : send_message;
            results += send(queue, u32(*++steps), dont_block) == 0 ? '.' : 'x';
        }
    }
    return results;
}

TEST(Messages, queues_keep_order) {
    struct {
        s32 capacity;
        const char *steps, *results;
        s32 first, count;
    } const cases[]{
        {4, "rs1r", "x.1", 1, 0},
        {4, "j1", ".", 3, 1}, // wraps around
        {4, "s1s2j3rrrr", "...312x", 2, 0},
        {4, "s1s2s3s4s5j6rrrr", "....xx1234", 0, 0},
        {3, "s1s2rs3s4rs5rrr", "..1..2.345", 2, 0},
        {1, "j1s2rj3", ".x1.", 0, 1},
        {0, "s1j2r", "xxx", 0, 0},
    };
    for (const auto& [capacity, steps, results, first, count] : cases) {
        GuestThreads game;
        game.run([&] {
            const auto queue = game.queue(capacity);
            EXPECT_EQ(play(queue, steps), results) << steps;
            EXPECT_EQ(queue->first, first) << steps;
            EXPECT_EQ(queue->count, count) << steps;
        });
    }
}

TEST(Messages, can_be_dropped_by_the_receiver) {
    GuestThreads game;
    game.run([&] {
        const auto queue = game.queue(2);
        EXPECT_EQ(play(queue, "s1s2"), "..");
        EXPECT_EQ(recv_message(queue, null, block), 0);
        EXPECT_EQ(play(queue, "rr"), "2x");
    });
}

TEST(Messages, host_threads_never_wait) {
    GuestThreads game;
    game.run([&] {
        const auto queue = game.queue(1);
        std::thread([=] {
            for (const u32 message : {'1', '2'}) EXPECT_EQ(send_message(queue, message, block), 0);
            EXPECT_EQ(jam_message(queue, '3', block), 0);
        }).join();
        EXPECT_EQ(queue->count, 0); // until the game does something
        EXPECT_EQ(play(queue, "rr"), "1x");
    });
}

/// What a device sends while its queue is full is lost or comes later.
TEST(Messages, from_devices_may_stay_pending) {
    const std::array requeue{true, true, true, false, false, false, true};
    set_message_queue_control(requeue);
    for (u8 source = 0; source < requeue.size(); ++source) {
        GuestThreads game;
        game.run([&] {
            const auto queue = game.queue(1), other = game.queue(2);
            EXPECT_EQ(play(queue, "s1"), ".");
            enqueue_external_message_src(queue, '2', false, MessageSource(source));
            enqueue_external_message_src(queue, '3', false, MessageSource(source));
            enqueue_external_message_src(other, '4', false, MessageSource(source));
            EXPECT_EQ(play(other, "r"), "4");
            EXPECT_EQ(play(queue, "rrrr"), requeue[source] ? "123x" : "1xxx") << int(source);
        });
    }
}

TEST(Messages, tell_of_registered_events) {
    struct {
        u32 event;
        void (*post)();
    } const events[]{
        {event_sp, post_sp_event}, {event_si, post_si_event}, {event_ai, post_ai_event}, {event_dp, post_dp_event}};
    GuestThreads game;
    game.run([&] {
        const auto queue = game.queue(4);
        for (const auto& [event, post] : events) post();
        EXPECT_EQ(play(queue, "r"), "x");
        for (u32 event = 0; event < 16; ++event) set_event_message(event, queue, 'a' + event);
        for (const auto& [event, post] : events) post();
        EXPECT_EQ(play(queue, "rrrrr"), "efgjx");
    });
}

/// A queue that is made anew has room, although nobody received what was in it.
TEST(Messages, stay_pending_until_their_queue_is_made_anew) {
    GuestThreads game;
    game.run([&] {
        const auto queue = game.queue(1);
        EXPECT_EQ(play(queue, "s1"), ".");
        enqueue_external_message(queue, '2', false, true);
        EXPECT_EQ(play(queue, "s3"), "x");
        create_queue(queue, queue->messages, 1);
        EXPECT_EQ(play(queue, "rr"), "2x");
    });
}

/// While all threads are blocked, only the idle thread can hear of the host.
TEST(Messages, wake_threads_of_an_idle_game) {
    GuestThreads game;
    std::string told;
    std::promise<void> finished;
    Ptr<GuestMessageQueue> one, two;
    game.run([&] {
        one = game.queue(1), two = game.queue(1);
        for (const auto queue : {one, two})
            game.start(20, [&, queue] {
                for (const Local<u32> message;;) {
                    recv_message(queue, message, block);
                    told += char(*message);
                    if (told.size() == 3) finished.set_value();
                }
            });
    });
    enqueue_external_message(two, 'a', false, false);
    enqueue_external_message(null, 'b', false, true); // somebody registered no queue
    enqueue_external_message(one, 'c', false, false);
    enqueue_external_message(two, 'd', false, true);
    finished.get_future().wait();
    std::ranges::sort(told); // which thread hears of its message first is up to the host's timing
    EXPECT_EQ(told, "acd");
}

/// A message that nobody makes room for must not keep the host busy, and still arrive once there is room.
TEST(Messages, stay_pending_at_no_cost) {
    GuestThreads game;
    std::promise<std::string> received;
    Ptr<GuestMessageQueue> full, go;
    game.run([&] {
        full = game.queue(1), go = game.queue(1);
        EXPECT_EQ(play(full, "s1"), ".");
        game.start(20, [&] {
            recv_message(go, null, block);
            const std::string first = play(full, "r");
            received.set_value(first + play(full, "r"));
        });
    });

    enqueue_external_message(full, '2', false, true);
    const std::clock_t start = std::clock();
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, 0.05);

    enqueue_external_message(go, 0, false, false);
    EXPECT_EQ(received.get_future().get(), "12");
}

} // namespace
