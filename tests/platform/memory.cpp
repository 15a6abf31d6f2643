/*
 * Checks reserving address space, opening parts of it and writing machine code, against the real
 * operating system. Accesses that must fault run as death tests, so a child process dies of them
 * and the test goes on. The code tests write a tiny routine into reserved memory, or over a
 * function of this program, and call it to see which number comes back.
 */
#include "platform/memory.hpp"

#include <thread>
#include <unistd.h>
#include <vector>

static const auto page = static_cast<std::size_t>(sysconf(_SC_PAGESIZE));

// The store is volatile so that the compiler can't drop it as unread; the death tests need the
// access to happen.
static void write_byte(std::uint8_t* address) { *const_cast<volatile std::uint8_t*>(address) = 1; }

TEST(Memory, OnlyTheOpenedPartOfAReservationIsAccessible) {
    constexpr std::size_t reserved = std::size_t(64) << 30; // more than the machine has
    std::uint8_t* start = platform::reserve(reserved);
    ASSERT_NE(start, nullptr);
    // Opens the second and third pages, so the bytes from page to 3 * page - 1 work and those on
    // either side fault.
    ASSERT_TRUE(platform::make_accessible(start + page, 2 * page));
    EXPECT_EQ(start[page], 0);
    write_byte(start + page);
    write_byte(start + 3 * page - 1);
    EXPECT_DEATH(write_byte(start + page - 1), "");
    EXPECT_DEATH(write_byte(start + 3 * page), "");

    EXPECT_TRUE(platform::release(start, reserved));
    EXPECT_DEATH(write_byte(start + page), "");
}

TEST(Memory, ReportsWhatTheHostRefuses) {
    EXPECT_EQ(platform::reserve(std::size_t(1) << 60), nullptr);
    EXPECT_FALSE(platform::make_accessible(nullptr, page));
}

using Routine = int (*)();

static std::array<std::uint8_t, 6> code_returning(std::uint8_t number) { return {0xB8, number, 0, 0, 0, 0xC3}; }

// Without noipa the compiler could inline the call or assume the result 1, and the second check
// would not run the patched bytes.
[[gnu::noipa]] int patched() { return 1; }

TEST(Code, ReplacesARoutineOfTheProgram) {
    ASSERT_EQ(patched(), 1);
    platform::write_code(reinterpret_cast<std::uint8_t*>(patched), code_returning(2));
    EXPECT_EQ(patched(), 2);
}

TEST(Code, ReachesAcrossPagesAndClosesThemAgain) {
    std::uint8_t* start = platform::reserve(2 * page);
    // The six bytes begin three before the boundary, so each page gets half of them.
    std::uint8_t* routine = start + page - 3;
    platform::write_code(routine, code_returning(3));
    EXPECT_EQ(reinterpret_cast<Routine>(routine)(), 3);
    EXPECT_DEATH(write_byte(start), "");
    EXPECT_DEATH(write_byte(start + page), "");
    platform::release(start, 2 * page);
}

TEST(Code, ThreadsPatchAndRunNeighbouringRoutines) {
    std::uint8_t* start = platform::reserve(page);
    std::vector<std::thread> threads;
    for (std::uint8_t slot = 0; slot < 4; ++slot) {
        threads.emplace_back([=] {
            // The slots lie 64 bytes apart on one page, so one thread writes to the page while
            // others run code from it.
            std::uint8_t* routine = start + 64 * slot;
            for (int i = 0; i < 1000; ++i) {
                const std::uint8_t number = slot + i % 100;
                platform::write_code(routine, code_returning(number));
                ASSERT_EQ(reinterpret_cast<Routine>(routine)(), number);
            }
        });
    }
    for (std::thread& thread : threads) thread.join();
    platform::release(start, page);
}
