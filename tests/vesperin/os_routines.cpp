/*
 * Calls routines by their guest address, as translated code does, and checks what they leave in
 * registers and guest memory. The fixture first maps the address in each entry of os_routines to
 * its function and sets empty callbacks; console.call then passes the arguments and runs what is
 * mapped. Results are read from v0 and v1, or from records at fixed guest addresses that a test
 * fills beforehand.
 */
#include "vesperin/os_routines.hpp"
#include "tests/vesperin/console.hpp"
#include "vesperin/callbacks.hpp"

#include <gtest/gtest.h>

using namespace game;

struct OsRoutines : testing::Test {
    Console console;
    OsRoutines() {
        for (const RoutineEntry& routine : os_routines) trelix::add_function_to_map(routine.address, routine.function);
        vesperin::set_callbacks({});
    }
    // These refer into the console's registers, so a test can plant a value before a call and read
    // the result after it. They must stay below console, which has to be constructed first.
    u64& v0 = console.registers.r[2];
    u64& v1 = console.registers.r[3];
};

TEST_F(OsRoutines, ResultsAsTranslatedCodeFindsThem) {
    // Planted in v0 before each call. A routine without a result must leave it whole, and one with
    // a 32-bit result must replace the upper half too.
    constexpr u64 before = 0x123456789ABCDEF0;
    const struct {
        const char* name;
        u32 address;
        std::initializer_list<u32> arguments;
        u64 result;
    } cases[]{
        {"set interrupt mask", 0x800EEDC0, {1}, before},
        {"stub that returns nothing", 0x800F3560, {}, before},
        {"stub that returns 0", 0x800EF8C0, {}, 0},
        {"other stub that returns 0", 0x800FC600, {}, 0},
        {"physical address", 0x800F3B20, {0xA0001234}, 0x00001234},
        {"physical address is not signed", 0x800F3B20, {0xFFFF0000}, 0x00000000FFFF0000},
        {"frequency is signed", 0x800EF8D0, {0x80000000}, 0xFFFFFFFF80000000},
        {"next frame buffer", 0x800F7500, {}, 0},
        {"yielded", 0x800F5FA0, {0x80200000}, 0},
        {"read of an empty queue", 0x800F5A20, {0x80100000, 0, 0}, 0xFFFFFFFFFFFFFFFF},
        {"rumble without a controller", 0x800F7FF4, {0x80100000, 0x80200000, 0}, 4},
        {"motor that is no motor", 0x800F7EB0, {0x80200000, 1}, 5},
    };
    for (const auto& c : cases) {
        v0 = before;
        console.call(c.address, c.arguments);
        EXPECT_EQ(v0, c.result) << c.name;
    }
}

TEST_F(OsRoutines, Time) {
    vesperin::set_time(0xFFFFFFFF'00000000); // so that both halves count
    console.call(0x800F6FD0, {});
    // The 64-bit time comes back as two halves, each sign-extended: 0xFFFFFFFF turns into sixteen
    // Fs in v0. The lower half started at 0 and may have grown by up to a second of ticks.
    EXPECT_EQ(v0, 0xFFFFFFFFFFFFFFFF);
    EXPECT_LT(v1, 46'875'000u);

    const u64 ticks = vesperin::get_count_ticks();
    console.call(0x800F5D30, {});
    EXPECT_GE(v0, ticks);
    EXPECT_LT(v0, ticks + 46'875'000);
}

TEST_F(OsRoutines, TimerTakesItsArgumentsFromTheStack) {
    const Ptr<vesperin::TimerRecord> timer(0x80200000);
    const u64 before = vesperin::get_count_ticks();
    // The 64-bit countdown skips a1; the rest lies on the stack.
    console.call(0x800F7060, {timer.address, 0xBAD, 0x1, 0x0, 0x2, 0x3, console.queue.address, 99});
    EXPECT_EQ(v0, 0u);
    // Pairs of words hold the high half first: 2 and 3 make 0x2'00000003, just as 1 and 0 make the
    // countdown 0x1'00000000.
    EXPECT_EQ(timer->interval, 0x2'00000003u);
    EXPECT_GE(timer->expiry, before + 0x1'00000000);
    EXPECT_LT(timer->expiry, before + 0x1'00000000 + 46'875'000);
    EXPECT_TRUE(timer->queue == console.queue);
    EXPECT_EQ(timer->message, 99u);
}

TEST_F(OsRoutines, Controllers) {
    const Ptr<u8> pattern(0x80200000);
    *pattern = 0xEE;
    console.call(0x800F3810, {console.queue.address, pattern.address, 0x80200010});
    EXPECT_EQ(*pattern, 0);
    EXPECT_EQ(Ptr<vesperin::ControllerStatus>(0x80200010)->error, 8);
}

TEST_F(OsRoutines, BlackIsTheLowByte) {
    const Ptr<vesperin::VideoMode> mode(0x80200000);
    mode->horizontal_start = 7;
    console.call(0x800F78E0, {mode.address});
    // 0x100 has a low byte of 0, so the mode's 7 stays; 0xFF blanks the picture, which makes it 0.
    const struct { u32 argument, horizontal_start; } cases[]{{1, 0}, {0x100, 7}, {0xFF, 0}, {0, 7}};
    for (const auto& c : cases) {
        console.call(0x800F7E50, {c.argument});
        vesperin::ViRegisters registers;
        vesperin::update_vi(registers);
        EXPECT_EQ(registers.horizontal_start, c.horizontal_start) << c.argument;
    }
}
