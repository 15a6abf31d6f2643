/// Tests that need a fresh process: to see what the next start of the program finds, and to kill one at work.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <csignal>
#include <cstdint>
#include <cstdio>
#include <functional>
#include <random>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

/// Runs the checks in a process of their own. What fails there is printed there, and fails the test here.
inline void in_fresh_process(const std::function<void()>& checks) {
    std::fflush(nullptr);
    const pid_t child = fork();
    if (child == 0) {
        checks();
        std::fflush(nullptr);
        _exit(testing::Test::HasFailure());
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == 0) << "in process " << child;
}

/// Starts a process that calls save(number) for one number after the other, kills it at a random moment, and returns
/// the last number whose call had returned.
inline std::uint32_t save_until_killed(std::uint32_t first, const std::function<void(std::uint32_t)>& save) {
    int finished[2];
    if (pipe(finished) != 0) throw std::runtime_error("no pipe");
    std::fflush(nullptr);
    const pid_t child = fork();
    if (child == 0) {
        close(finished[0]);
        for (std::uint32_t number = first;; ++number) {
            save(number);
            if (write(finished[1], &number, sizeof number) != sizeof number) _exit(1);
        }
    }
    close(finished[1]);

    std::uint32_t last = 0;
    const auto read_next = [&] { return read(finished[0], &last, sizeof last) == sizeof last; };
    EXPECT_TRUE(read_next()) << "the process ended by itself";
    static std::mt19937 random(std::random_device{}());
    std::this_thread::sleep_for(std::chrono::microseconds(random() % 20000));
    kill(child, SIGKILL);
    while (read_next()) {
    }
    close(finished[0]);
    waitpid(child, nullptr, 0);
    return last;
}

/// How often to kill: a few times, or as often as it takes to hit every moment.
inline int kill_count() { return std::getenv("KESTRUN_LONG_TESTS") ? 300 : 10; }
