/// Notes when a core stands still: not even threads that come before all others get it then. Virtual machines have such
/// moments, and nothing that is measured meanwhile tells anything about the program.
#pragma once

#include "platform/thread.hpp"

#include <algorithm>
#include <chrono>
#include <mutex>
#include <thread>
#include <vector>

class StandstillWatch {
public:
    using Clock = std::chrono::steady_clock;

    explicit StandstillWatch(Clock::duration shortest) {
        for (unsigned core = 0; core < std::thread::hardware_concurrency(); ++core)
            threads.emplace_back([=, this](const std::stop_token& stop) { watch(int(core), shortest, stop); });
    }

    bool saw_one_between(Clock::time_point first, Clock::time_point last) {
        const std::lock_guard lock(mutex);
        return std::ranges::any_of(seen, [&](const Standstill& one) { return one.begin <= last && one.end >= first; });
    }

private:
    struct Standstill {
        Clock::time_point begin, end;
    };

    void watch(int core, Clock::duration shortest, const std::stop_token& stop) {
        platform::stay_on_core(core);
        platform::make_thread_realtime();
        while (!stop.stop_requested()) {
            const auto before = Clock::now();
            std::this_thread::sleep_for(shortest / 5);
            const auto after = Clock::now();
            if (after - before < shortest) continue;
            const std::lock_guard lock(mutex);
            seen.push_back({before, after});
        }
    }

    std::mutex mutex;
    std::vector<Standstill> seen;
    std::vector<std::jthread> threads;
};
