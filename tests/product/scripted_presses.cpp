/*
 * Checks the script that stands in for a player's hands: its text becomes a list of presses, the
 * presses become a pad's state at a given second, and that state reaches the game through the
 * button layout.
 */
#include "product/scripted_presses.hpp"

#include "product/controls.hpp"
#include "product/levels.hpp"
#include "tests/support/guest_machine.hpp"

#include <cstdlib>
#include <gtest/gtest.h>

using namespace kestrun;

TEST(ScriptedPresses, AreReadFromText) {
    // An entry is name@start+duration, with 0.15 seconds when no duration is given. A number that
    // can't be read counts as 0 and letters after one are ignored. Empty entries, unknown names
    // and those without @ are dropped.
    const struct {
        const char* text;
        std::vector<ScriptedPress> presses;
    } cases[] = {
        {"", {}},
        {"start@2", {{.buttons = 0x1000, .start = 2, .duration = 0.15}}},
        {"a@1+0.5,su@1.5+2",
         {{.buttons = 0x8000, .start = 1, .duration = 0.5}, {.stick = StickPush::up, .start = 1.5, .duration = 2}}},
        {",pad_rt@3s,,cu@,", {{.start = 3, .raw_buttons = 0x80000000}, {.buttons = 0x0008, .start = 0}}},
        {"A@1,x@1,pad_du@1,a,@1,a b@1,a+2", {}},
        {"b@later+", {{.buttons = 0x4000, .start = 0, .duration = 0}}},
    };
    for (const auto& [text, presses] : cases) EXPECT_EQ(parse_scripted_presses(text), presses) << text;
}

TEST(ScriptedPresses, ArePlayedInTheirTime) {
    const auto presses = parse_scripted_presses("a@1+0.5,su@1+2,rl@1.25+0.25,pad_x@1.25+1,sd@2+0.5");
    // A press includes its start but not its end: "a@1+0.5" is down at 1 and up at 1.5. At 2.5 the
    // later stick entry is over, and the earlier one, which lasts until 3, shows again.
    const struct {
        double seconds;
        PadState pad;
        u32 raw_buttons;
    } cases[] = {
        {0.999, {}, 0},
        {1, {.buttons = 0x8000, .stick_y = 1}, 0},
        {1.25, {.buttons = 0x8000, .stick_y = 1, .look_x = -1, .right_x = -1}, controller::x},
        {1.5, {.stick_y = 1}, controller::x},
        {2, {.stick_y = -1}, controller::x}, // the later entry goes before
        {2.5, {.stick_y = 1}, 0},
        {3, {}, 0},
    };
    for (const auto& [seconds, expected, raw_buttons] : cases) {
        PadState pad;
        EXPECT_EQ(play_scripted_presses(presses, seconds, pad), raw_buttons) << seconds;
        EXPECT_EQ(pad, expected) << seconds;
    }
}

TEST(ScriptedPresses, ReachTheGameThroughTheLayout) {
    // Each update adds a sixtieth of a second. After one, at 0.017, the first press is over; after
    // two, at 0.033, the second has begun. The pad's button goes through the layout, while z is
    // the game's own and stays the same.
    setenv("KESTRUN_AUTOPRESS", "pad_a@0+0.01,pad_a@0.03+1000,z@0+1000", 1);
    const GuestMachine machine;
    const auto pressed = [](u32 number) {
        poll_input();
        u16 buttons;
        float x, y;
        get_input(number, buttons, x, y);
        return buttons;
    };
    EXPECT_EQ(pressed(0), pad::z | pad::a) << "outside play";
    levels_on_mode_update(false); // a sixtieth of a second
    EXPECT_EQ(pressed(0), pad::z);
    levels_on_mode_update(false);
    set_in_play(true);
    EXPECT_EQ(pressed(0), pad::z | pad::b) << "bound by the first layout";
    EXPECT_EQ(pressed(1), 0);
}
