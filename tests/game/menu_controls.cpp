/*
 * Tests the small helpers that menus are built from: bounded steps, wrapped angles, the level for
 * play time, repeating sticks, sounds and the way out to the front end. The helpers change guest
 * memory through pointers or act on the game's global state, so each test writes that state first
 * and reads it back after the call. In the stick test the calls build on one another, because the
 * repeat counters live on between them.
 */
#include "game/menus/menu_controls.hpp"
#include "game/front_end/front_end.hpp"
#include "game/game_state.hpp"
#include "game/math/bounded_values.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/progress.hpp"
#include "game/system/clock.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

using namespace game;

struct MenuControls : testing::Test {
    GameMachine machine;
    const Ptr<s32> value = GameMachine::scratch<s32>();
};

TEST_F(MenuControls, StepsStayInBounds) {
    const struct {
        const char* name;
        // The returned flag says whether the value changed, not whether the limit was reached. A
        // value beyond the limit is pulled back to it, so 12 with a maximum of 10 becomes 10 and
        // counts as a change.
        bool (*step)(Ptr<s32>, s32, s32);
        s32 value, size, limit, result;
        bool changed;
    } cases[]{
        {"up", step_toward_max, 5, 3, 10, 8, true},
        {"up to the limit", step_toward_max, 5, 30, 10, 10, true},
        {"at the limit", step_toward_max, 10, 3, 10, 10, false},
        {"back to the limit", step_toward_max, 12, 3, 10, 10, true},
        {"down", step_toward_min, 5, 3, 0, 2, true},
        {"down to the limit", step_toward_min, 5, 7, 0, 0, true},
        {"at the lower limit", step_toward_min, 0, 7, 0, 0, false},
    };
    for (const auto& c : cases) {
        *value = c.value;
        EXPECT_EQ(c.step(value, c.size, c.limit), c.changed) << c.name;
        EXPECT_EQ(*value, c.result) << c.name;
    }
}

TEST_F(MenuControls, AnglesAndLevels) {
    const Ptr<float> angle = value.as<float>();
    const struct {
        float angle, increment, result;
    } cases[]{{0, -10, 350}, {100, 90, -170}, {100, 80, 180}, {-170, 175, 5}};
    for (const auto& c : cases) {
        *angle = c.angle;
        // At most one turn is added or taken. 100 + 90 = 190 is above 180 and becomes -170, while
        // a sum below zero gains 360, so -10 becomes 350. Exactly 180 stays.
        angle_add_wrap_180(angle, c.increment);
        EXPECT_EQ(*angle, c.result) << c.angle << " and " << c.increment;
    }
    angle_wrap->added_below_zero = 100;
    angle_wrap->highest = 50;
    angle_wrap->taken_above = 70;
    // The threshold and the amount taken are separate: 51 is above 50 and loses 70, giving -19. A
    // sum of -1 gains 100 and stays at 99, although that is above the highest.
    for (const auto& [sum, result] : {std::pair(-1.0f, 99.0f), {50.0f, 50.0f}, {51.0f, -19.0f}}) {
        *angle = 0.0f;
        angle_add_wrap_by_constants(angle, sum);
        EXPECT_EQ(*angle, result) << sum;
    }

    // The level moves in steps of 1800 frames, and 120 steps make 255. After 215999 frames 119
    // steps are complete: 119 * 255 / 120 is cut to 252.
    for (const auto& [frames, level] :
         {std::pair(0u, 0), {1799u, 0}, {1800u, 2}, {215999u, 252}, {216000u, 255}, {~0u, 255}}) {
        frame_counter = frames;
        EXPECT_EQ(play_time_level(), level) << frames;
    }
}

TEST_F(MenuControls, HeldSticksRepeat) {
    constexpr u16 all = pad_up | pad_down | pad_left | pad_right;
    const auto hold = [](s32 pad, s8 x, s8 y) {
        pad_input[pad].stick_x = x;
        pad_input[pad].stick_y = y;
    };
    hold(2, 0, 80);
    input_pressed[2] = 0x8000;
    std::vector<int> calls;
    // A held stick counts at once, again after 24 calls, and then every 8 calls. The button bit is
    // passed through on each call.
    for (int call = 0; call < 50; ++call) {
        const u16 pressed = menu_pad_input(2, all);
        EXPECT_TRUE(pressed & 0x8000);
        if (pressed & pad_up) calls.push_back(call);
    }
    EXPECT_EQ(calls, (std::vector{0, 24, 32, 40, 48}));

    hold(2, 16, -16); // neither a direction nor the centre
    EXPECT_EQ(menu_pad_input(2, all), 0x8000);
    // Between the centre and a direction the count stays at the five presses given so far. Only
    // the centre, at 15 or less, lets the next push count at once.
    EXPECT_EQ(stick_repeat_count[2], 5);
    hold(2, 15, -15);
    EXPECT_EQ(menu_pad_input(2, all), 0x8000);
    hold(2, -80, -80);
    EXPECT_EQ(menu_pad_input(2, pad_left | pad_right), 0x8000 | pad_left) << "the first wanted direction counts";

    hold(0, 80, 0);
    input_pressed[3] = 0x1000;
    // Bits of all pads are joined: 0x8000 from pad 2, 0x1000 from pad 3 and the direction from pad
    // 0. Pad 2 is still pushed to the lower left, but its repeat isn't due yet.
    EXPECT_EQ(menu_pads_input(all), 0x9000 | pad_right);
}

// --- what goes to sound and front end --------------------------------------------------------------------------------

static std::vector<std::array<u32, 5>> sounds;

TEST_F(MenuControls, StepsAreHeard) {
    // As a mod does it: the function table's entry is replaced, and direct calls arrive there too.
    sounds.clear();
    // The replacement captures nothing, so it writes to a list outside the test. That list
    // outlives the test and is cleared first.
    guest::replace_routine(routines<sound_play>[0], [](u8*, trelix_context* c) {
        std::array<u32, 5> words;
        for (u32 i = 0; i < 5; ++i) words[i] = guest::convention::argument_word(*c, i);
        sounds.push_back(words);
        c->r[2] = 1;
    });
    *value = 1;
    EXPECT_TRUE(step_value_up_with_sound(value, 2));
    // At the limit nothing changes and nothing is heard, so four steps leave only two sounds.
    EXPECT_FALSE(step_value_up_with_sound(value, 2));
    EXPECT_TRUE(step_value_down_with_sound(value, 1));
    EXPECT_FALSE(step_value_down_with_sound(value, 1));
    play_back_sound();
    play_choice_sound();
    using Sound = std::array<u32, 5>;
    EXPECT_EQ(sounds, (std::vector<Sound>{
                          {4, 49, 64, 64, 12}, {4, 49, 64, 64, 12}, {4, 49, 100, 64, 12}, {4, 124, 100, 64, 12}}));
    // The table is shared, so the real routine has to go back in.
    guest::restore_routine(routines<sound_play>[0]);
}

TEST_F(MenuControls, LeavingAScreenForTheFrontEnd) {
    front_end->counter = 5;
    front_end->delay = 6;
    stage_progress->stage = 7;
    leave_screen(false, false);
    EXPECT_EQ(front_end->state, FrontEndState::continue_menu);
    EXPECT_EQ(front_end->counter + front_end->delay, 0u);
    EXPECT_EQ(front_end->transition, FrontEnd::none);
    // The low byte of 0x1E00 is zero. The flag is true only if the whole register is tested.
    Callback<void(u32, u32)>(address_of<leave_screen>)(0x1E00, 0); // through its registers
    EXPECT_EQ(front_end->transition, FrontEnd::reloading);
    EXPECT_EQ(front_end->title_scene, FrontEndState::second_title_scene);
    EXPECT_EQ(stage_progress->stage, 7);
    // Only the second flag clears the stage. The calls before it left 7 in place.
    leave_screen(false, true);
    EXPECT_EQ(stage_progress->stage, 0);
}
