/// What it costs to hand over from one guest thread to another, measured against two host threads that wake each other
/// through a futex. All are measured in turns within one run, since the host's own speed varies.
#include "tests/support/guest_threads.hpp"

#include "platform/clock.hpp"

#include <algorithm>
#include <cstdio>
#include <linux/futex.h>
#include <sys/syscall.h>
#include <unistd.h>

using namespace guest;
using namespace vesperin;

namespace {

constexpr int rounds = 200, hand_overs = 1000; // in each round; two of them are one way there and back

class Futex {
public:
    void signal() {
        word.store(1, std::memory_order_release);
        syscall(SYS_futex, &word, FUTEX_WAKE_PRIVATE, 1, nullptr, nullptr, 0);
    }
    void wait() {
        while (word.exchange(0, std::memory_order_acquire) == 0)
            syscall(SYS_futex, &word, FUTEX_WAIT_PRIVATE, 0, nullptr, nullptr, 0);
    }

private:
    std::atomic<int> word = 0;
};

struct Measurement {
    std::vector<double> microseconds; // for one hand-over, by round

    void measure(const std::function<void()>& there_and_back) {
        const u64 start = platform::nanoseconds();
        for (int i = 0; i < hand_overs / 2; ++i) there_and_back();
        microseconds.push_back(double(platform::nanoseconds() - start) / hand_overs / 1000);
    }
    double median() {
        std::ranges::nth_element(microseconds, microseconds.begin() + rounds / 2);
        return microseconds[rounds / 2];
    }
};

} // namespace

int main() {
    Futex ping, pong;
    std::thread host([&] {
        for (int i = 0; i < rounds * hand_overs / 2; ++i) ping.wait(), pong.signal();
    });

    Measurement futex, guests, messages;
    GuestThreads game;
    game.run([&] {
        const auto stopped = game.start(11, [] {
            for (;;) stop_thread(null);
        });
        const auto queue = game.queue(1);
        game.start(11, [queue] {
            while (recv_message(queue, null, block) == 0) {
            }
        });
        for (int i = 0; i < rounds; ++i) {
            futex.measure([&] { ping.signal(), pong.wait(); });
            guests.measure([&] { start_thread(stopped); });
            messages.measure([&] { send_message(queue, 0, block); });
        }
    });
    host.join();

    std::printf("hand-over between host threads, by futex: %6.2f us\n", futex.median());
    std::printf("hand-over between guest threads:          %6.2f us, %.2f times as much\n", guests.median(),
                guests.median() / futex.median());
    std::printf("hand-over by message:                     %6.2f us, %.2f times as much\n", messages.median(),
                messages.median() / futex.median());
}
