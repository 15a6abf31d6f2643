/*
 * Checks the lookup tables for reciprocals and inverse square roots, and how a task's microcode is
 * chosen, given its data and judged by its exit reason. The tables are compared with
 * floating-point results and a few exact entries. The task tests register a chooser and then run a
 * task, with a small function in place of real microcode.
 */
#include "vesperin/rsp.hpp"
#include "tests/support/guest_machine.hpp"

#include <gtest/gtest.h>

#include <cmath>

using namespace vesperin;

TEST(Rsp, TablesHoldTheBitsBehindTheLeadingOne) {
    init_rsp_constants();
    // Puts the leading one back in front of the 16 bits, which gives a value from 0.5 to just
    // below 1. 0xFF00 becomes 0x1FF00 / 0x20000 = 0.99805, close to 512 / 513.
    const auto value = [](u16 bits) { return (0x10000 + bits) / 131072.0; };
    constexpr double last_bit = 1 / 131072.0;
    for (u32 i = 0; i < 512; ++i) {
        const double mantissa = 1 + i / 512.0;
        EXPECT_NEAR(value(rsp_reciprocals[i]), 1 / mantissa, 1.01 * last_bit) << i;
        // The lowest index bit picks the range: even entries stand for numbers from 2 up to 4, odd
        // ones for 1 up to 2. Entry 0 is 1 / sqrt(2) = 0.7071, entry 1 is 1 / sqrt(1).
        const double number = (1 + (i & ~1u) / 512.0) * (i & 1 ? 1 : 2);
        EXPECT_NEAR(value(rsp_inverse_square_roots[i]), 1 / std::sqrt(number), 1.01 * last_bit) << i;
    }
    EXPECT_EQ(rsp_reciprocals[0], 0xFFFF) << "one itself doesn't fit";
    EXPECT_EQ(rsp_reciprocals[1], 0xFF00);
    EXPECT_EQ(rsp_reciprocals[2], 0xFE01);
    EXPECT_EQ(rsp_inverse_square_roots[0], 0x6A09);
    EXPECT_EQ(rsp_inverse_square_roots[1], 0xFFFF);
    EXPECT_EQ(rsp_inverse_square_roots[2], 0x6955);
}

// Microcode is a plain function pointer, so its lambda can't capture anything and reports through
// these.
static u32 seen_address;
static std::string seen_data;

TEST(Rsp, MicrocodeFindsItsTaskAndData) {
    GuestMachine machine;
    guest::write_text(guest::Ptr<char>(0x80012340), "data", 8);
    *guest::Ptr<u8>(0x80012340 + 0xF7F) = 77;
    *guest::Ptr<u8>(0x80012340 + 0xF80) = 78;
    OSTask task;
    task.type = OSTask::audio;
    task.microcode = 0x80055000;
    task.microcode_data = 0x80012344; // data lies on eight bytes

    set_rsp_microcode_chooser([](const OSTask&) -> RspMicrocode* {
        return [](u8* memory, u32 address) -> u32 {
            EXPECT_EQ(memory, guest::memory);
            seen_address = address;
            // Words lie in host byte order, so a byte's address is flipped within its word.
            const auto byte = [](u32 at) { return char(rsp_data_memory[at ^ 3]); };
            seen_data = {byte(0), byte(1), byte(2), byte(3), byte(0xF7F), byte(0xF80), byte(0xFC3)};
            return rsp_exit_broke;
        };
    });
    EXPECT_TRUE(run_rsp_microcode(task));
    EXPECT_EQ(seen_address, 0x80055000);
    // The address was rounded down to 0x80012340, so the text starts at byte 0. 77 is the last
    // byte copied; 78, at 0xF80, is not. The final 2 is the low byte of the task's type.
    EXPECT_EQ(seen_data, std::string({'d', 'a', 't', 'a', 77, 0, 2}));
}

TEST(Rsp, SaysWhyATaskFailed) {
    GuestMachine machine;
    OSTask task;
    task.type = 7;
    // Runs the task with the given chooser, expects failure and returns what was written to stderr
    // meanwhile.
    const auto said = [&](RspMicrocode* (*chooser)(const OSTask&)) {
        set_rsp_microcode_chooser(chooser);
        testing::internal::CaptureStderr();
        EXPECT_FALSE(run_rsp_microcode(task));
        return testing::internal::GetCapturedStderr();
    };
    EXPECT_EQ(said([](const OSTask&) -> RspMicrocode* { return nullptr; }),
              "No registered RSP ucode for 7 (returned `nullptr`)\n");
    EXPECT_EQ(said([](const OSTask&) -> RspMicrocode* { return [](u8*, u32) { return u32(3); }; }),
              "RSP ucode 7 exited unexpectedly. exit_reason: 3\n");
}
