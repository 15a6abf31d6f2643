/*
 * Checks the guest clock and timers against the host's clock. The count runs at 46.875 ticks per
 * microsecond whatever set_time does. The Timers tests run their bodies as game code in
 * GuestThreads::run: they arm timers with a queue and a letter as message ('a' for timer 0, 'd'
 * for timer 3), then compare arrival times or the order of letters. One timer thread serves the
 * whole suite, so a test with repeating timers stops them before it ends.
 */
#include "vesperin/time.hpp"

#include "platform/clock.hpp"
#include "tests/support/guest_threads.hpp"

#include <gtest/gtest.h>
#include <optional>
#include <set>
#include <thread>

using namespace guest;
using namespace vesperin;

namespace {

// In ticks: 1,000,000 ns at 0.046875 ticks each.
constexpr u64 millisecond = 46875;

TEST(Time, runs_at_the_console_s_pace) {
    for (int i = 0; i < 3; ++i) {
        // The two host readings enclose the count, so a slow host widens the range instead of
        // failing the test.
        const u64 before = platform::nanoseconds() - get_start_time();
        const u64 ticks = get_count_ticks();
        const u64 after = platform::nanoseconds() - get_start_time();
        EXPECT_GE(double(ticks), double(before) * 0.046875 - 1);
        EXPECT_LE(double(ticks), double(after) * 0.046875 + 1);
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
}

TEST(Time, moves_on_between_two_reads) {
    // The game draws lots from the count, several in a row: a shot's seven sparks mustn't all fly the same way.
    std::set<u64> counts;
    for (int i = 0; i < 100; ++i) counts.insert(get_count_ticks());
    EXPECT_GT(counts.size(), 20u);
}

TEST(Time, can_be_set) {
    const u64 count = get_count_ticks();
    for (const u64 time : {u64(0), u64(1) << 40, u64(5)}) {
        set_time(time);
        EXPECT_GE(get_time(), time);
        EXPECT_LT(get_time(), time + 1000 * millisecond);
    }
    // The count must not follow set_time: a jump by 2^40 would far exceed the 46,875,000 ticks
    // allowed, and a step back would wrap to a huge unsigned number.
    EXPECT_LT(get_count_ticks() - count, 1000 * millisecond);
    // Brings time back in line with the count for whatever test follows.
    set_time(get_count_ticks());
}

TEST(Time, devices_see_other_addresses) {
    // 0x80000000 to 0xBFFFFFFF lose their top three bits; addresses below and above that range
    // stay as they are.
    const u32 addresses[][2]{{0x80000400, 0x400},      {0xA0000400, 0x400},      {0xBFFFFFFF, 0x1FFFFFFF},
                             {0xC0000000, 0xC0000000}, {0x00000400, 0x00000400}, {0x7FFFFFFF, 0x7FFFFFFF}};
    for (const auto [address, physical] : addresses) EXPECT_EQ(virtual_to_physical(address), physical);
}

class Timers : public testing::Test {
protected:
    static void SetUpTestSuite() { start_timer_thread(); }

    /// What arrives until the time has come, with how long it took since the start.
    static std::vector<std::pair<char, double>> messages_within(Ptr<GuestMessageQueue> queue, u64 milliseconds,
                                                                u64 start = get_count_ticks()) {
        std::vector<std::pair<char, double>> messages;
        const auto passed = [&] { return double(get_count_ticks() - start) / millisecond; };
        while (passed() < double(milliseconds)) {
            wait_for_external_message_timed(1);
            for (const Local<u32> message; recv_message(queue, message, dont_block) == 0;)
                messages.emplace_back(char(*message), passed());
        }
        return messages;
    }
    static std::string names_within(Ptr<GuestMessageQueue> queue, u64 milliseconds) {
        std::string names;
        for (const auto& [name, time] : messages_within(queue, milliseconds)) names += name;
        return names;
    }

    static Ptr<TimerRecord> timer(s32 number) { return Ptr<TimerRecord>(0x80150000) + number; }
    static void set(s32 number, u64 countdown, u64 interval, Ptr<GuestMessageQueue> queue) {
        EXPECT_EQ(set_timer(timer(number), countdown * millisecond, interval * millisecond, queue, 'a' + number), 0);
    }
};

TEST_F(Timers, fire_after_countdown_and_interval) {
    struct {
        u64 countdown, interval;
        std::vector<double> expected; // within 100 ms
    } const cases[]{{30, 0, {30}}, {0, 40, {40, 80}}, {10, 60, {10, 70}}, {0, 0, {0}}};
    // With countdown 0 and interval 40 the first message takes a whole interval: 40, 80, and 120
    // is too late to count. With both 0 there is one message, at once.
    for (const auto& [countdown, interval, expected] : cases) {
        GuestThreads game;
        game.run([&] {
            const auto queue = game.queue(4);
            const u64 start = get_count_ticks();
            set(0, countdown, interval, queue);
            const auto messages = messages_within(queue, 100, start);
            stop_timer(timer(0));
            ASSERT_EQ(messages.size(), expected.size()) << countdown << " " << interval;
            for (size_t i = 0; i < expected.size(); ++i) {
                EXPECT_GT(messages[i].second, expected[i] - 1);
                EXPECT_LT(messages[i].second, expected[i] + 25); // hosts can be busy
            }
        });
    }
}

TEST_F(Timers, fire_in_order_and_can_be_set_anew) {
    GuestThreads game;
    game.run([&] {
        const auto queue = game.queue(8);
        for (const s32 number : {0, 1, 2, 3}) set(number, 80 - 20 * u64(number), 0, queue);
        EXPECT_EQ(names_within(queue, 100), "dcba");

        // Each is running when it is set anew: earlier, later, and with another interval.
        for (const s32 number : {0, 1, 2, 3}) set(number, 50 + 10 * u64(number), 0, queue);
        set(2, 20, 0, queue);
        set(0, 90, 0, queue);
        set(3, 40, 500, queue);
        // c comes at 20, d at 40, b at its untouched 60 and a at 90. The old times of a (50) and c
        // (70) must not show up, and d's next turn is only at 540.
        EXPECT_EQ(names_within(queue, 120), "cdba");
        stop_timer(timer(3));
    });
}

TEST_F(Timers, send_nothing_once_stopped) {
    GuestThreads game;
    game.run([&] {
        const auto queue = game.queue(8);
        EXPECT_EQ(stop_timer(timer(0)), 0); // wasn't running
        set(0, 20, 20, queue);
        set(1, 30, 0, queue);
        EXPECT_EQ(stop_timer(timer(0)), 0);
        EXPECT_EQ(names_within(queue, 60), "b");

        // Stopped at the very moment when it expires.
        for (u64 i = 0; i < 300; ++i) {
            // The countdown grows by 20 ticks a round, from 1 to 5981 (about 0.13 ms), and the
            // stop comes about as long after the start, so it falls just before, on or after the
            // expiry.
            set_timer(timer(0), 1 + i * 20, 5 * millisecond, queue, 'a');
            const u64 end = get_count_ticks() + i * 20;
            while (get_count_ticks() < end) {
            }
            stop_timer(timer(0));
            // A message sent before the stop is legitimate and taken out; only one that arrives
            // afterwards is a failure.
            while (recv_message(queue, null, dont_block) == 0) {
            }
            wait_for_external_message_timed(1);
            ASSERT_EQ(queue->count, 0) << i;
        }
        EXPECT_EQ(names_within(queue, 20), "");
    });
}

} // namespace
