/*
 * Tests timers, sleeps and the naming and priorities of threads against the real clock and the
 * host's own scheduler data. Times are in nanoseconds for timestamps and in milliseconds for
 * timers.
 */
#include "renderer/common/timing.hpp"
#include "renderer/common/threads.hpp"

#include "platform/thread.hpp"

#include <algorithm>
#include <sys/resource.h>
#include <thread>

using namespace Ulvo;

TEST(Timing, TimersAddUpWhatTheyMeasure) {
    ProfilingTimer timer(3);
    timer.measure(); // starts it
    EXPECT_LT(timer.historyData()[0], 5);
    sleepMilliseconds(20);
    timer.measure();
    EXPECT_GE(timer.historyData()[1], 20);
    EXPECT_EQ(timer.historyIndex(), 2u);

    // Clears the sum but not the history, so the next entry lands at index 2 and the index wraps
    // round to 0.
    timer.reset();
    timer.start();
    sleepMilliseconds(5);
    timer.end();
    timer.start();
    sleepMilliseconds(5);
    EXPECT_GE(timer.end(), 10);
    timer.pushHistory();
    EXPECT_EQ(timer.historyIndex(), 0u);
    timer.reset();
    timer.pushHistory();
    EXPECT_EQ(timer.historyData()[0], 0);
    // The entries are now 0, at least 20 and at least 10, which makes an average of at least 10.
    EXPECT_GE(timer.historyAverage(), 10);
}

TEST(Timing, SleepsEndOnTime) {
    int64_t leastLate = INT64_MAX; // the others may be the fault of a busy machine
    const auto processorTime = [] {
        timespec time;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return time.tv_sec * 1'000'000'000 + time.tv_nsec;
    };
    const int64_t before = processorTime();
    for (int i = 0; i < 50; ++i) {
        const Timestamp deadline = now() + 4'000'000;
        // Fifty sleeps of 4 ms take 200 ms. Spinning all the way would be punctual but use all of
        // that as processor time, of which half is allowed below.
        preciseSleepUntil(deadline);
        const int64_t late = now() - deadline;
        ASSERT_GE(late, 0);
        leastLate = std::min(leastLate, late);
    }
    EXPECT_LT(leastLate, 5'000);
    EXPECT_LT(processorTime() - before, 100'000'000) << "it was busy for half the time";

    const Timestamp past = now() - 1'000'000;
    preciseSleepUntil(past);
    EXPECT_LT(now() - past, 3'000'000);
}

TEST(Threads, TellTheHostWhatTheyAre) {
    const std::pair<uint32_t, int> cases[] = {{3, 0}, {9, 0}, {2, 1}, {1, 2}, {0, 15}};
    for (const auto& [level, nice] : cases) {
        // Each level gets a new thread, because raising a nice value is free but lowering it again
        // can need privileges.
        std::thread([&] {
            setCurrentThreadName("Ulvo Present");
            EXPECT_EQ(platform::thread_name(), "Ulvo Present");
            setCurrentThreadPriority(level);
            EXPECT_EQ(getpriority(PRIO_PROCESS, 0), nice) << level;
        }).join();
    }
}

TEST(Threads, PatientOnesDoTheWorkWhileTheirCallersWait) {
    const int own = getpriority(PRIO_PROCESS, 0); // tests may be run patiently, too
    PatientThread thread("Ulvo Test");
    int done = 0;
    for (int i = 1; i <= 100; ++i) {
        thread.run([&] {
            EXPECT_EQ(platform::thread_name(), "Ulvo Test");
            EXPECT_EQ(getpriority(PRIO_PROCESS, 0), 15);
            ++done;
        });
        // run() returns after the work is done, so the plain counter needs no lock.
        ASSERT_EQ(done, i);
    }
    EXPECT_EQ(getpriority(PRIO_PROCESS, 0), own);
}
