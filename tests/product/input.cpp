/*
 * Checks what the game is told about its pads when keys and controllers are used, without any real
 * device. Virtual controllers queue SDL events, and keys are written straight into SDL's own
 * array. read() then hands the events to the product, polls once and fetches one pad, so new input
 * shows up with the next read(). Many checks depend on what earlier steps of the same test have
 * left behind, such as a button still held or a menu just closed, so their order is part of the
 * test. The menu and keyboard flags are globals that the tests set themselves.
 */
#include "product/input.hpp"

#include "game/stage/options.hpp"
#include "libtrelix/runtime.hpp"
#include "product/controls.hpp"
#include "product/program.hpp"
#include "product/render_context.hpp"
#include "product/ui/menus.hpp"
#include "product/window.hpp"
#include "tests/product/virtual_controller.hpp"
#include "tests/support/guest_machine.hpp"

#include <SDL.h>
#include <atomic>
#include <cstdlib>
#include <gtest/gtest.h>
#include <optional>
#include <thread>
#include <vector>

using namespace kestrun;

// What one pad gives the game: a mask of buttons and a stick from -1 to 1, with right and up
// positive. Equality is exact, so axes that come out of a division are compared with EXPECT_NEAR
// instead.
struct Pad {
    u16 buttons;
    float x, y;
    friend bool operator==(const Pad&, const Pad&) = default;
    friend std::ostream& operator<<(std::ostream& out, const Pad& pad) {
        // std::hex stays set on a stream, so it is taken back before anything else is printed.
        // Hexadecimal lets a failure be compared with the masks in the tables.
        return out << std::hex << pad.buttons << std::dec << ' ' << pad.x << ' ' << pad.y;
    }
};

class Input : public testing::Test {
protected:
    Input() {
        trelix::set_app_folder(std::filesystem::current_path());
        // SDL looks for the driver's name while it starts, so this has to come before SDL_Init.
        // The dummy driver needs no display, and starting the video part also brings up the event
        // queue that pump_events empties.
        setenv("SDL_VIDEODRIVER", "dummy", 1);
        if (SDL_Init(SDL_INIT_VIDEO | SDL_INIT_GAMECONTROLLER) != 0) throw std::runtime_error(SDL_GetError());
    }

    // Works on the calling thread and doesn't poll. ControllersMayGoWhileTheGamePolls needs that
    // separation, because there another thread does the polling.
    static void pump_events() {
        SDL_Event event;
        while (SDL_PollEvent(&event)) handle_controller_event(event);
    }

    // Events go first, since they tell which controllers exist and what moved; the poll then makes
    // pad states of them, and get_input fetches one. Every call is a whole poll whichever pad is
    // asked for, so rules that depend on the previous poll, like the release after a menu, advance
    // with each read().
    static Pad read(u32 pad = 0) {
        pump_events();
        poll_input();
        Pad result{};
        EXPECT_TRUE(get_input(pad, result.buttons, result.x, result.y));
        return result;
    }

    // SDL keeps the keys in an array that it hands out for reading; only real key presses change it.
    static void hold(std::initializer_list<SDL_Scancode> keys) {
        u8* const pressed = const_cast<u8*>(SDL_GetKeyboardState(nullptr));
        // Clearing the whole array makes the list the complete set of held keys, so hold({}) lets
        // go of everything. No key event is sent, so the change is noticed when the product next
        // looks at the array.
        std::fill_n(pressed, SDL_NUM_SCANCODES, 0);
        for (const SDL_Scancode key : keys) pressed[key] = 1;
    }
};

TEST_F(Input, KeyboardIsTheFirstPad) {
    const struct {
        std::initializer_list<SDL_Scancode> keys;
        Pad pad;
    } cases[] = {
        {{SDL_SCANCODE_F}, {0x8000, 0, 0}},
        {{SDL_SCANCODE_R}, {0x4000, 0, 0}},
        {{SDL_SCANCODE_SPACE}, {0x2000, 0, 0}},
        {{SDL_SCANCODE_RETURN}, {0x1000, 0, 0}},
        {{SDL_SCANCODE_UP}, {0x0800, 0, 0}},
        {{SDL_SCANCODE_DOWN}, {0x0400, 0, 0}},
        {{SDL_SCANCODE_LEFT}, {0x0200, 0, 0}},
        {{SDL_SCANCODE_RIGHT}, {0x0100, 0, 0}},
        {{SDL_SCANCODE_Q}, {0x0020, 0, 0}},
        {{SDL_SCANCODE_E}, {0x0010, 0, 0}},
        {{SDL_SCANCODE_Y}, {0x0008, 0, 0}},
        {{SDL_SCANCODE_G}, {0x0004, 0, 0}},
        {{SDL_SCANCODE_T}, {0x0002, 0, 0}},
        {{SDL_SCANCODE_H}, {0x0001, 0, 0}},
        {{SDL_SCANCODE_A, SDL_SCANCODE_W}, {0, -1, 1}},
        {{SDL_SCANCODE_D, SDL_SCANCODE_S}, {0, 1, -1}},
        {{SDL_SCANCODE_A, SDL_SCANCODE_D, SDL_SCANCODE_W, SDL_SCANCODE_S}, {0, 0, 0}},
    };
    // Each row replaces the keys of the row before. The stick rows show that keys add up per axis:
    // A and W give (-1, 1), while all four cancel out to (0, 0).
    for (const auto& [keys, pad] : cases) {
        hold(keys);
        EXPECT_EQ(read(), pad) << SDL_GetScancodeName(*keys.begin());
        // Relies on the poll in the line above. Keys are reported as direct_buttons, and keys that
        // stand for the stick leave that mask at 0.
        EXPECT_EQ(read_pad_state(0).direct_buttons, pad.buttons);
        EXPECT_EQ(read(1), Pad{});
    }
}

TEST_F(Input, LayoutsBindTheController) {
    ButtonLayout custom = make_preset_controls(ControlsPreset::PS2);
    // Differs from the PS2 preset in three buttons and the right stick, so the third column shows
    // that the rest is kept: b gives 0x0004 instead of 0x0008 in play, while lb stays 0x2000.
    custom.actions[u32(BindableButton::x)] = GameAction::B;
    custom.actions[u32(BindableButton::b)] = GameAction::CDown;
    custom.actions[u32(BindableButton::start)] = GameAction::L;
    custom.right_stick = RightStick::None;
    ButtonLayout as_play = custom;
    // With this the menus get the same buttons as play, which is why the last columns of in_play
    // and in_menus agree in every row.
    as_play.game_menus = GameMenus::AsPlay;
    // As in the columns below.
    const ControlsSettings layouts[] = {{ControlsPreset::PS2, {}},
                                        {ControlsPreset::N64, {}},
                                        {ControlsPreset::Custom, custom},
                                        {ControlsPreset::Custom, as_play}};

    using namespace controller;
    const struct {
        const char* name;
        u32 buttons;
        float right_x, right_y;
        std::array<u16, 4> in_play, in_menus;
    } cases[] = {
        {"a", a, 0, 0, {0x4000, 0x8000, 0x4000, 0x4000}, {0x8000, 0x8000, 0x8000, 0x4000}},
        {"b", b, 0, 0, {0x0008, 0x0004, 0x0004, 0x0004}, {0x4000, 0x0004, 0x4000, 0x0004}},
        {"x", x, 0, 0, {0x8000, 0x4000, 0x4000, 0x4000}, {0x0000, 0x4000, 0x0000, 0x4000}},
        {"y", y, 0, 0, {0x0004, 0x0002, 0x0004, 0x0004}, {0x0004, 0x0002, 0x0004, 0x0004}},
        {"lb", left_shoulder, 0, 0, {0x2000, 0x0020, 0x2000, 0x2000}, {0x2000, 0x0020, 0x2000, 0x2000}},
        {"rb", right_shoulder, 0, 0, {0x0010, 0x0010, 0x0010, 0x0010}, {0x0010, 0x0010, 0x0010, 0x0010}},
        {"lt", left_trigger, 0, 0, {0x0002, 0x2000, 0x0002, 0x0002}, {0x0002, 0x2000, 0x0002, 0x0002}},
        {"rt", right_trigger, 0, 0, {0x0001, 0x0010, 0x0001, 0x0001}, {0x0001, 0x0010, 0x0001, 0x0001}},
        {"start", start, 0, 0, {0x1000, 0x1000, 0x0020, 0x0020}, {0x1000, 0x1000, 0x0020, 0x0020}},
        {"l3, r3", left_stick | right_stick, 0, 0, {}, {}},
        {"up, right", dpad_up | dpad_right, 0, 0, {0x0900, 0x0900, 0x0900, 0x0900}, {0x0900, 0x0900, 0x0900, 0x0900}},
        {"down, left", dpad_down | dpad_left, 0, 0, {0x0600, 0x0600, 0x0600, 0x0600}, {0x0600, 0x0600, 0x0600, 0x0600}},
        {"stick right, down", 0, 0.8f, -0.8f, {0x0001, 0x0005, 0, 0}, {0x0001, 0x0005, 0, 0}},
        {"stick left, up", 0, -0.8f, 0.8f, {0x0002, 0x000A, 0, 0}, {0x0002, 0x000A, 0, 0}},
        {"stick a little", 0, 0.5f, -0.5f, {}, {}},
    };
    VirtualController pad;
    for (u32 layout = 0; layout < 4; ++layout) {
        set_controls_settings(layouts[layout]);
        for (const auto& c : cases) {
            SCOPED_TRACE(testing::Message() << c.name << ", layout " << layout);
            for (const bool plays : {false, true}) {
                // The layout picks the column and the play state picks the table: b under the
                // first layout is 0x0008 in play and 0x4000 in menus.
                const u16 expected = (plays ? c.in_play : c.in_menus)[layout];
                set_in_play(plays);
                pad.press(c.buttons);
                pad.push_sticks(0, 0, c.right_x, c.right_y);
                EXPECT_EQ(read().buttons, expected);
                // The raw buttons are those of the controller itself, so neither the layout nor
                // the play state may change them.
                EXPECT_EQ(read_pad_state(0).raw_buttons, c.buttons);
                set_in_play(!plays);
                // A held button keeps the meaning it had when it was pressed, or a press that
                // leaves a menu would act in the game as well. One that meant nothing gets its
                // meaning on the switch: x under PS2 is 0 in menus and becomes 0x8000 when play
                // begins.
                EXPECT_EQ(read().buttons, expected ? expected : c.in_play[layout]) << "until it is let go";
                // Everything has to be let go before the next round, because a button that stays
                // held would carry its old meaning over.
                pad.release();
                EXPECT_EQ(read(), Pad{});
            }
        }
    }
}

/// It may have lost its power while somebody held the button, and come back with the same one.
TEST_F(Input, AButtonOfAnotherControllerIsAnotherPress) {
    set_controls_settings({});
    set_in_play(true);
    // An optional, so that the controller can be destroyed and another one made in the middle of
    // the test.
    std::optional<VirtualController> pad(std::in_place);
    pad->press(controller::a);
    EXPECT_EQ(read().buttons, pad::b);
    pad.reset();
    // This poll has to see the controller go. It comes before the play state changes, so that the
    // second press has no held button to inherit its meaning from.
    read();
    set_in_play(false);
    pad.emplace();
    pad->press(controller::a);
    EXPECT_EQ(read().buttons, pad::a);
}

/// As the game's texts have them.
TEST_F(Input, ButtonsAreCalledAsTheDeviceInUseHasThem) {
    const GuestMachine machine;
    VirtualController pad;
    hold({SDL_SCANCODE_W});
    read();
    // In the keyboard's table H gives 0x0001 and T gives 0x0002. With the look inverted the two
    // names change places, and after the options are set to their defaults '<' is T again. A
    // letter that stands for no button, such as '?', comes back as it is.
    EXPECT_EQ(name_of_button('<'), "H") << "the look is inverted";
    game::control_options_default(0);
    for (const auto& [letter, name] :
         {std::pair('A', "F"), {'Z', "Space"}, {'U', "Y"}, {'D', "G"}, {'<', "T"}, {'?', "?"}})
        EXPECT_EQ(name_of_button(letter), name);
    hold({});
    // Names follow the device that was used last, so the keys are let go and a controller button
    // is pressed before the names are asked for again.
    pad.press(controller::start);
    read();
    for (const auto& [letter, name] : {std::pair('A', "x"), {'R', "rb"}, {'L', "L"}}) // that layout has no L
        EXPECT_EQ(name_of_button(letter), name);
    set_controls_settings({ControlsPreset::N64});
    for (const auto& [letter, name] : {std::pair('D', "b"), {'U', "RS up"}, {'<', "RS left"}})
        EXPECT_EQ(name_of_button(letter), name) << "its right stick is the C buttons";
    ButtonLayout triggers_fire = make_preset_controls(ControlsPreset::PS2);
    // Takes both triggers away from C-left and C-right, which then have no button left in this
    // layout. The names fall back to the right stick, while C-up is still b.
    triggers_fire.actions[u32(BindableButton::lt)] = triggers_fire.actions[u32(BindableButton::rt)] = GameAction::A;
    set_controls_settings({ControlsPreset::Custom, triggers_fire});
    for (const auto& [letter, name] : {std::pair('U', "b"), {'<', "RS left"}, {'>', "RS right"}})
        EXPECT_EQ(name_of_button(letter), name) << "its right stick turns the view";
    hold({SDL_SCANCODE_E});
    pad.press(0);
    read();
    EXPECT_EQ(name_of_button('R'), "E");
    // The key array belongs to SDL and isn't cleared by the fixture, so keys are let go by hand.
    hold({});
}

TEST_F(Input, SticksAreMeasuredAndMerged) {
    const struct {
        s16 raw;
        // The values fit a dead zone of 15 percent on each axis, with the rest stretched to the
        // full range: 16384 / 32767 is 0.5, and (0.5 - 0.15) / 0.85 is 0.4118. 4800 and -4900 lie
        // within the zone, and -32768 must not come out below -1.
        float value;
    } axes[] = {{0, 0}, {4800, 0}, {-4900, 0}, {32767, 1}, {-32768, -1}, {16384, 0.41178f}, {-16384, -0.41178f}};
    VirtualController pad;
    for (const auto& [raw, value] : axes) {
        pad.push(SDL_CONTROLLER_AXIS_LEFTX, raw);
        // Both axes get the same raw value, but SDL counts downwards as positive, so the expected
        // y has the opposite sign.
        pad.push(SDL_CONTROLLER_AXIS_LEFTY, raw);
        const Pad state = read();
        EXPECT_NEAR(state.x, value, 1e-5) << raw;
        EXPECT_NEAR(state.y, -value, 1e-5) << raw;
    }

    hold({SDL_SCANCODE_A, SDL_SCANCODE_F});
    pad.push_sticks(0.3f, 0.4f);
    pad.press(controller::start);
    // Buttons of both devices are joined, 0x8000 | 0x1000, but the stick is taken whole from one
    // of them. The key's length of 1 beats the controller's 0.5, so y is 0 and not 0.4. Below,
    // (-0.8, 0.7) has a length of about 1.06 and wins.
    EXPECT_EQ(read(), (Pad{0x9000, -1, 0}));
    pad.push_sticks(-0.8f, 0.7f);
    EXPECT_GT(read().y, 0.5f) << "the stick that is pushed further moves both ways";
}

TEST_F(Input, TheCameraFollowsTheRightStick) {
    set_controls_settings({}); // PS2
    VirtualController pad;
    pad.push_sticks(0, 0, 1, 0);
    EXPECT_EQ(read().buttons, 0x0001);
    EXPECT_EQ(get_look_axis(0, true), 1);
    // Asking has a lasting effect: the option passed here decides which C button the stick gives
    // at the next poll. That is why the same stick changes from 0x0001 to 0x0002.
    EXPECT_EQ(get_look_axis(0, false), 1);
    EXPECT_EQ(read().buttons, 0x0002) << "under the other camera option C-left looks right";
    // Under PS2 the left trigger is C-left, a look button. The stick is still pushed to the right,
    // so 0 shows that the button has silenced it.
    pad.press(controller::left_trigger);
    read();
    EXPECT_EQ(get_look_axis(0, true), 0) << "a look button goes before the stick";
    EXPECT_EQ(get_look_axis(4, true), 0);

    const auto presses = [&](u32 buttons) {
        pad.press(buttons);
        read();
        // Asks twice in one frame: a press must be handed out once, so the sum is 1 and not 2. The
        // given buttons replace those held before, and presses(0) lets go of everything.
        return take_camera_reset_press(0) + take_camera_reset_press(0);
    };
    const u32 reset = controller::right_stick;
    EXPECT_EQ(presses(reset), 0) << "not in play";
    set_in_play(true);
    EXPECT_EQ(presses(reset), 0) << "held since before play";
    EXPECT_EQ(presses(0), 0);
    EXPECT_EQ(presses(reset), 1);
    EXPECT_EQ(presses(reset), 0) << "still held";
    EXPECT_EQ(presses(0), 0);
    pad.press(reset);
    read();
    EXPECT_EQ(presses(0), 0) << "let go before the game asked, as it doesn't while the view is locked";
    menu_open = true;
    EXPECT_EQ(presses(reset), 0) << "meant for the menu";
    menu_open = false;
    EXPECT_EQ(presses(0), 0);
    set_pad_override(0, 0, 0, 0);
    EXPECT_EQ(presses(reset), 0) << "a mod holds the pad";
}

TEST_F(Input, AnOpenMenuKeepsInputFromTheGameUntilEverythingIsReleased) {
    set_controls_settings({});
    VirtualController first, second;
    hold({SDL_SCANCODE_F});
    EXPECT_EQ(read().buttons, 0x8000);
    menu_open = true;
    EXPECT_EQ(read(), Pad{});
    menu_open = false;
    EXPECT_EQ(read(), Pad{}) << "still held";
    // The stick is pushed before the key is let go, so no poll in between finds all pads at rest.
    // One pad that is still in use keeps the input of the others back too.
    second.push_sticks(0, 1);
    hold({});
    EXPECT_EQ(read(), Pad{}) << "another pad's stick is held";
    second.release();
    EXPECT_EQ(read(), Pad{}) << "the poll that sees the release";
    hold({SDL_SCANCODE_F});
    EXPECT_EQ(read().buttons, 0x8000);
}

/// As worn ones do: it never comes back to the dead zone.
TEST_F(Input, AStickThatDriftsKeepsNobodyFromTheGame) {
    set_controls_settings({});
    VirtualController controller;
    menu_open = true;
    controller.push_sticks(0.4f, 0);
    read();
    menu_open = false;
    for (int poll = 0; poll < 60; ++poll) EXPECT_EQ(read(), Pad{}) << "held as it moved the menu";
    // The stick is still well outside the dead zone, but it has moved back from where it was held,
    // and that counts as letting go. As in the test above, the poll that notices it still gives
    // nothing.
    controller.push_sticks(0.35f, 0);
    EXPECT_EQ(read(), Pad{});
    hold({SDL_SCANCODE_F});
    EXPECT_EQ(read().buttons, 0x8000);
    hold({});
}

TEST_F(Input, KeysThatAreTypedElsewhereArentTheGames) {
    VirtualController controller;
    keyboard_is_taken = true;
    hold({SDL_SCANCODE_W});
    EXPECT_EQ(read(), Pad{});
    controller.push_sticks(0, 1);
    EXPECT_NE(read(), Pad{}) << "the controller's are";
    controller.release();
    keyboard_is_taken = false;
    // The key was pressed for something else, so it stays withheld after the keyboard is given
    // back. It has to be seen released, which the read() after hold({}) does.
    EXPECT_EQ(read(), Pad{}) << "still held";
    hold({});
    read();
    hold({SDL_SCANCODE_F});
    EXPECT_EQ(read().buttons, 0x8000);
}

TEST_F(Input, WhatSwitchesFullScreenDoesntPause) {
    const struct {
        std::initializer_list<SDL_Scancode> keys;
        Pad pad;
    } moments[]{
        {{SDL_SCANCODE_W, SDL_SCANCODE_LALT, SDL_SCANCODE_RETURN}, {0, 0, 1}},
        {{SDL_SCANCODE_W, SDL_SCANCODE_RETURN}, {0, 0, 1}}, // Alt was let go first
        {{SDL_SCANCODE_W}, {0, 0, 1}},
        {{SDL_SCANCODE_RETURN}, {0x1000, 0, 0}},
    };
    // The rows are moments of one sequence and can't be reordered. Return pressed together with
    // Alt stays ignored until it is let go, even without Alt, while W keeps moving the stick. The
    // last row is a new press and counts as start.
    for (const auto& [keys, pad] : moments) {
        hold(keys);
        EXPECT_EQ(read(), pad);
    }
    hold({});
    read();
}

TEST_F(Input, ControllersComeAndGo) {
    set_controls_settings({});
    const auto connected = [] {
        // One bit for each pad that counts as a controller. Numbers 4 and 5 are asked for as well,
        // to show that nothing is reported beyond the four pads.
        u32 pads = 0;
        for (u32 pad = 0; pad < 6; ++pad)
            pads |= u32(get_connected_device_info(pad).device == vesperin::Device::controller) << pad;
        return pads;
    };
    read();
    EXPECT_EQ(connected(), 0b0001u) << "the keyboard";

    VirtualController first, second, third;
    second.press(controller::start);
    EXPECT_EQ(read(1).buttons, 0x1000);
    EXPECT_EQ(connected(), 0b0111u);
    second.unplug();
    EXPECT_EQ(read(1), Pad{}) << "nothing stays pressed";
    EXPECT_EQ(connected(), 0b0101u);

    // The fourth gets pad 1, which the second has left, and the fifth gets pad 3. The sixth finds
    // no place. When the first goes, pad 0 reads empty although the sixth holds start.
    VirtualController fourth, fifth, sixth;
    fourth.press(controller::start);
    sixth.press(controller::start);
    EXPECT_EQ(read(1).buttons, 0x1000) << "the free place is taken first";
    EXPECT_EQ(connected(), 0b1111u);
    first.unplug();
    EXPECT_EQ(read(0), Pad{});
    EXPECT_EQ(read(1).buttons, 0x1000) << "the others keep their pads";

    VirtualController seventh;
    third.unplug();
    seventh.press(controller::start);
    EXPECT_EQ(read(0).buttons, 0x1000) << "it came in the moment in which another one went";
}

TEST_F(Input, ControllersThatComeBackAtOnceTakeThePadsThatWereLeft) {
    set_controls_settings({});
    VirtualController first, second;
    read();
    first.unplug();
    second.unplug();
    // Both departures and both arrivals wait in the queue and are handled by one read(). Both new
    // controllers hold start, so the test doesn't care which of them gets which pad.
    VirtualController third, fourth;
    third.press(controller::start);
    fourth.press(controller::start);
    for (const u32 pad : {0, 1}) EXPECT_EQ(read(pad).buttons, 0x1000) << pad;
}

TEST_F(Input, MotorsRunForASecondUnlessTheGameAsksAgain) {
    using Strength = std::pair<u16, u16>;
    constexpr Strength still{0, 0}, strong{0xC000, 0xC000};
    // Declared before the controllers, because their callbacks write here and locals are destroyed
    // in reverse order.
    Strength first_motors, second_motors;
    VirtualController first([&](u16 low, u16 high) { first_motors = {low, high}; });
    VirtualController second([&](u16 low, u16 high) { second_motors = {low, high}; });
    read();
    // Pad 2 has no controller and pad 7 doesn't exist; both requests have to pass without effect
    // on the others.
    for (const u32 pad : {0, 1, 2, 7}) set_rumble(pad, true);
    EXPECT_EQ(first_motors, strong);
    set_rumble(0, false);
    EXPECT_EQ(first_motors, still);
    EXPECT_EQ(second_motors, strong);

    const u32 start = SDL_GetTicks();
    while (second_motors != still && SDL_GetTicks() < start + 5000) read();
    EXPECT_EQ(second_motors, still);
    // The clock was read after the motors had started, so a little less than a full second may be
    // measured. The limit of 5000 in the loop ends the test if they don't stop.
    EXPECT_GT(SDL_GetTicks() - start, 900u);

    set_rumble(0, true);
    menu_open = true;
    hold_back_input();
    EXPECT_EQ(first_motors, still);
    set_rumble(0, true);
    EXPECT_EQ(first_motors, still) << "the game hasn't come to a stand yet";
}

TEST(Rumble, StopsWithTheProgram) {
    testing::GTEST_FLAG(death_test_style) = "threadsafe"; // and a fresh start runs this very test again
    const struct {
        const char* name;
        void (*end)();
        int exit_code;
    } ends[]{
        {"the window was closed", [] { restart_program(false); }, 0},
        {"a fresh start", [] { restart_program(true); }, 0},
        {"a fatal error", [] { vesperin::end_process(1); }, 1},
    };
    for (const auto& [name, end, exit_code] : ends) {
        SCOPED_TRACE(name);
        // The child's controller writes what its motor does to stderr, and the pattern demands
        // that the last word is "still". For the fresh start, RESTARTED makes the new process
        // leave at once, or it would run the test and restart again without end.
        EXPECT_EXIT(
            {
                if (std::getenv("RESTARTED")) std::_Exit(0);
                setenv("RESTARTED", "", 1);
                setenv("SDL_VIDEODRIVER", "dummy", 1);
                create_gfx();
                VirtualController pad([](u16 low, u16) { std::fputs(low ? "running " : "still ", stderr); });
                update_gfx(0);
                set_rumble(0, true);
                end();
            },
            testing::ExitedWithCode(exit_code), "running still $");
    }
}

TEST_F(Input, ModsReadAndOverridePads) {
    set_controls_settings({});
    VirtualController first, second;
    hold({SDL_SCANCODE_F});
    first.press(controller::y);
    first.push_sticks(1, 0, 0, 1);
    read();
    const PadReport report = read_pad_state(0);
    EXPECT_EQ(report.raw_buttons, controller::y);
    // The two sources stay apart: y of the controller is in raw_buttons, while the F key, already
    // turned into the game's 0x8000, is in direct_buttons.
    EXPECT_EQ(report.direct_buttons, 0x8000u);
    EXPECT_EQ((std::array{report.stick_x, report.stick_y, report.right_x, report.right_y}),
              (std::array{1.f, 0.f, 0.f, 1.f}));
    EXPECT_EQ(read_pad_state(4).raw_buttons, 0u);

    second.press(controller::start);
    set_pad_override(1, 0x8001, -1, 0.5f);
    // An override waits until play begins, so menus still get the real pad. In play it replaces
    // the pad instead of being merged with it: the start button that is held doesn't appear in
    // 0x8001.
    EXPECT_EQ(read(1), (Pad{0x1000, 0, 0}));
    set_in_play(true);
    EXPECT_EQ(read(1), (Pad{0x8001, -1, 0.5f}));
    set_in_play(false);
    EXPECT_EQ(read(1), (Pad{0x1000, 0, 0}));

    Pad untouched{0x1234, 2, 3};
    EXPECT_FALSE(get_input(4, untouched.buttons, untouched.x, untouched.y));
    // For a pad that doesn't exist get_input returns false and must leave the caller's values as
    // they were.
    EXPECT_EQ(untouched, (Pad{0x1234, 2, 3}));
}

TEST_F(Input, ControllersMayGoWhileTheGamePolls) {
    set_controls_settings({});
    std::atomic<bool> done = false;
    // Plays the part of the game's thread: it polls, reads and rumbles while this thread makes
    // controllers, pumps their events and destroys them.
    std::thread game([&] {
        while (!done) {
            poll_input();
            Pad pad;
            for (u32 number = 0; number < pad_count; ++number) {
                get_input(number, pad.buttons, pad.x, pad.y);
                set_rumble(number, pad.buttons != 0);
            }
        }
        SDL_TLSCleanup(); // what SDL keeps for threads that aren't its own
    });
    for (u32 round = 0; round < 200; ++round) {
        VirtualController first, second;
        second.press(controller::start);
        pump_events();
    }
    // Has to be set before the join, or the thread would go on polling. The read() afterwards
    // handles the departures of the last round, after which nothing may stay pressed.
    done = true;
    game.join();
    EXPECT_EQ(read(1), Pad{});
}
