/*
 * Checks how the video state that a game sets turns into registers. Setters such as set_vi_mode
 * and set_next_framebuffer say what is wanted, update_vi carries it into the given ViRegisters at
 * the next tick, and post_vi_message sends the game's message when one is due. So the Video tests
 * call setters first, then tick, then look at the registers or at what the console received.
 * next_vi_tick is plain arithmetic on times and is tested without a console.
 */
#include "vesperin/video.hpp"
#include "tests/vesperin/console.hpp"

#include <gtest/gtest.h>

using namespace vesperin;

struct Video : testing::Test {
    Console console;
    ViRegisters registers;
    const Ptr<VideoMode> mode{0x80200000};

    Video() {
        for (s32 i = 0; i < 20; ++i) mode.as<u32>()[i] = 0x1000u + 4 * u32(i); // each word tells its offset
    }
};

TEST_F(Video, ModeAndFramebufferReachTheRegistersAtTheTick) {
    update_vi(registers);
    EXPECT_EQ(registers, ViRegisters{}) << "nothing to show before a mode is set";

    set_vi_mode(mode);
    set_next_framebuffer(0x80300000);
    EXPECT_EQ(get_next_framebuffer(), 0x80300000);
    EXPECT_EQ(get_current_framebuffer(), 0u);

    update_vi(registers);
    // A value less 0x1000 is the offset in the mode it comes from, so .leap is read at 0x18. The
    // origin is the framebuffer's physical address plus the mode's word at 0x28.
    const ViRegisters shown{.control = 0x1004,
                            .origin = 0x00300000 + 0x1028,
                            .width = 0x1008,
                            .vertical_interrupt = 0x1038,
                            .current_line = 0,
                            .burst = 0x100C,
                            .vertical_sync = 0x1010,
                            .horizontal_sync = 0x1014,
                            .leap = 0x1018,
                            .horizontal_start = 0x101C,
                            .vertical_start = 0x1030,
                            .vertical_burst = 0x1034,
                            .x_scale = 0x1020,
                            .y_scale = 0x102C};
    EXPECT_EQ(registers, shown);
    EXPECT_EQ(get_current_framebuffer(), 0x80300000);

    set_vi_black(true);
    update_vi(registers);
    ViRegisters black = shown;
    black.horizontal_start = 0;
    EXPECT_EQ(registers, black);

    set_vi_black(false);
    update_vi(registers);
    EXPECT_EQ(registers, shown) << "what the game has set holds until it sets something else";
}

TEST_F(Video, SpecialFeatures) {
    const struct {
        const char* name;
        u32 control, features, result;
    } cases[]{
        {"gamma on", 0x0, 0x01, 0x8},
        {"gamma off", 0xFFFFFFFF, 0x02, 0xFFFFFFF7},
        {"gamma dither on", 0x0, 0x04, 0x4},
        {"gamma dither off", 0xFFFFFFFF, 0x08, 0xFFFFFFFB},
        {"divot on", 0x0, 0x10, 0x10},
        {"divot off", 0xFFFFFFFF, 0x20, 0xFFFFFFEF},
        {"dither filter on, which replaces the antialiasing", 0x0000331E, 0x40, 0x0001301E},
        {"dither filter off, with the mode's antialiasing", 0x0001331E, 0x80, 0x0000331E},
        {"off wins", 0x0, 0x3F, 0x0},
        {"several at once", 0x0000311E, 0x42, 0x00013016},
        {"none", 0x12345678, 0x0, 0x12345678},
    };
    // With 0x42 on 0x311E, 0x40 clears the antialiasing bits 0x300 and sets 0x10000, and 0x02
    // clears 0x8, which gives 0x13016. The last case shows that none of this lingers: it would
    // turn 0x12345678 into 0x12355470.
    for (const auto& c : cases) {
        mode->control = c.control;
        set_vi_mode(mode);
        set_vi_special_features(c.features);
        update_vi(registers);
        EXPECT_EQ(registers.control, c.result) << c.name;
    }

    mode->control = 0x0000321E;
    set_vi_mode(mode);
    // Turning the filter on replaces the mode's 0x200, so turning it off has to take that bit from
    // the mode again.
    set_vi_special_features(0x40);
    set_vi_special_features(0x80);
    update_vi(registers);
    EXPECT_EQ(registers.control, 0x0000321Eu) << "on and off again";
}

TEST_F(Video, MessageComesEverySoManyTicks) {
    set_vi_mode(mode);
    const auto messages_in = [&](u32 ticks) {
        for (u32 i = 0; i < ticks; ++i) update_vi(registers), post_vi_message();
        return console.received();
    };
    EXPECT_EQ(messages_in(3), std::vector<u32>{}) << "nobody asked";
    set_vi_event(console.queue, 666, 2);
    // The first message comes at the first tick, the others at 3, 5 and 7.
    EXPECT_EQ(messages_in(7), std::vector<u32>(4, 666));
    set_vi_event(console.queue, 667, 1);
    EXPECT_EQ(messages_in(6), std::vector<u32>(5, 667)) << "the first one is still due after two";
}

TEST_F(Video, PlaceholderShowsTwoBuffersInTurn) {
    EXPECT_EQ(set_placeholder_vi_state(false), 0x80700000);
    update_vi(registers);
    // The origin lies 0x280 bytes into the buffer. The second buffer starts 0x25800 bytes after
    // the first, which is 240 times 0x280.
    EXPECT_EQ(registers.origin, 0x00700280u);
    EXPECT_EQ(registers.width, 320u);
    EXPECT_EQ(registers.control, 0x311Eu);
    EXPECT_EQ(set_placeholder_vi_state(true), 0x80725800);
    update_vi(registers);
    EXPECT_EQ(registers.origin, 0x00725A80u);
}

TEST(ViRhythm, SixtyTicksASecondWithoutDrift) {
    constexpr u64 second = 1'000'000'000, start = 12'345'678'901;
    u64 ticks = 0;
    for (u64 now = start; now < start + 600 * second; ++ticks) {
        const u64 next = next_vi_tick(start, now); // the thread woke up right in time
        ASSERT_GT(next, now);
        ASSERT_LE(next - now, 16'666'668u);
        now = next;
    }
    // Ticks have to be worked out from the start: adding a truncated 16,666,666 ns each time would
    // fall 24,000 ns short after 36,000 ticks and squeeze in one more.
    EXPECT_EQ(ticks, 600u * 60);

    // After a stall the missed ticks are gone: the next one is less than a tick away and in step with the others.
    const u64 late = start + 3 * second + 5'000'000;
    // Tick 180 lies at 3 s and tick 181 at 16,666,666.67 ns more, rounded up.
    EXPECT_EQ(next_vi_tick(start, late), start + 3 * second + 16'666'667);
}
