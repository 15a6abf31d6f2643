/*
 * Tests the menu on three levels. The first feeds made-up SDL events to a MenuInput and compares
 * the MenuPress values that take gives back. The second calls pages directly through MenuPages:
 * turn shows a page with one press and returns the page that follows, while place carries focus,
 * scroll and row count over to the next turn. The third, Menus, sends events through SDL's queue
 * and a virtual controller, and looks at the settings, their file and what the game gets to see.
 * Mods, saves and settings lie below the current folder, which both fixtures make the app folder.
 */
#include "product/ui/menus.hpp"

#include "game/stage/options.hpp"
#include "libtrelix/cartridge.hpp"
#include "libtrelix/disk.hpp"
#include "libtrelix/mods.hpp"
#include "libtrelix/runtime.hpp"
#include "product/input.hpp"
#include "product/levels.hpp"
#include "product/program.hpp"
#include "product/settings.hpp"
#include "product/ui/menu_pages.hpp"
#include "product/ui/menu_picture.hpp"
#include "product/ui/typing.hpp"
#include "tests/product/files.hpp"
#include "tests/product/made_up_stages.hpp"
#include "tests/product/virtual_controller.hpp"
#include "tests/support/checkout.hpp"
#include "tests/support/guest_machine.hpp"
#include "tests/support/reference_pictures.hpp"
#include "tests/support/sample_cartridge.hpp"
#include "tests/support/sanitizers.hpp"

using namespace kestrun;

static constexpr u64 ms = 1'000'000;

// Fields not named here are zero, so the key has no modifier and is no repeat; a test that needs
// either sets it afterwards.
static SDL_Event key(SDL_Scancode scancode, Uint32 type = SDL_KEYDOWN) {
    return {.key = {.type = type, .keysym = {.scancode = scancode}}};
}
static SDL_Event button(SDL_GameControllerButton which) {
    return {.cbutton = {.type = SDL_CONTROLLERBUTTONDOWN, .button = u8(which)}};
}
// Comes from controller 0 at time 0 unless the caller fills in which and timestamp.
static SDL_Event stick(SDL_GameControllerAxis axis, s16 value) {
    return {.caxis = {.type = SDL_CONTROLLERAXISMOTION, .axis = u8(axis), .value = value}};
}

TEST(MenuInput, HeldDirectionsComeAgain) {
    const struct {
        const char* name;
        SDL_Event press, release;
        s32 down, right;
    } cases[]{
        {"arrow", key(SDL_SCANCODE_DOWN), key(SDL_SCANCODE_DOWN, SDL_KEYUP), 1, 0},
        {"stick", stick(SDL_CONTROLLER_AXIS_LEFTX, -30000), stick(SDL_CONTROLLER_AXIS_LEFTX, 1000), 0, -1},
    };
    for (const auto& [name, press, release, down, right] : cases) {
        SCOPED_TRACE(name);
        MenuInput input;
        EXPECT_TRUE(input.handle(press, 0));
        u32 steps = 0;
        // The clock runs from 0 to 990 ms, so the steps fall at 0, 400, 520, 640, 760 and 880 ms;
        // the next would be due at 1000.
        for (u64 now = 0; now < 1000 * ms; now += 10 * ms) {
            const MenuPress seen = input.take(now);
            if (seen.down == 0 && seen.right == 0) continue;
            EXPECT_EQ(seen.down, down);
            EXPECT_EQ(seen.right, right);
            ++steps;
        }
        EXPECT_EQ(steps, 6u) << "at once, after 0.4 s, then every 0.12 s";
        // The stick comes back to 1000 and not quite to 0, which has to count as let go. By 9 s a
        // direction still held would long be due again.
        input.handle(release, 1000 * ms);
        EXPECT_EQ(input.take(9000 * ms).down, 0);
        EXPECT_EQ(input.take(9000 * ms).right, 0);
    }
}

TEST(MenuInput, OnePushOfAStickIsOneStep) {
    struct Motion {
        s16 x, y;
        SDL_JoystickID controller = 0;
    };
    const struct {
        const char* name;
        std::vector<Motion> before, motions; // before the menu opens, and in it
        // In the order in which take has to give them back; one more behind them fails the test.
        std::vector<MenuPress> steps;
    } cases[]{
        {"another one trembles at rest",
         {},
         {{0, 20000}, {0, 300, 1}, {0, 32767}, {0, -300, 1}, {0, 32700}},
         {{.down = 1}}},
        {"slantwise", {}, {{9000, 14000}, {20000, 26000}, {22000, 21000}, {13000, 16000}, {0, 0}}, {{.down = 1}}},
        {"and at once", {}, {{21000, -25000}, {0, 0}}, {{.down = -1}}},
        {"it rolls on", {}, {{0, 32767}, {20000, 25000}, {32767, 0}, {0, 0}}, {{.down = 1}, {.right = 1}}},
        {"to the other side", {}, {{0, 32767}, {0, -32768}}, {{.down = 1}, {.down = -1}}},
        {"it is let go", {{20000, -30000}}, {{18000, -25000}, {12000, -18000}, {7000, -10000}, {0, 0}}, {}},
    };
    for (const auto& [name, before, motions, steps] : cases) {
        SCOPED_TRACE(name);
        MenuInput input;
        Uint32 time = 0;
        // Tells of a motion in two events, x and then y, with the same timestamp. In "and at once"
        // x = 21000 comes before y = -25000, yet the one step wanted is upwards, so the first half
        // alone must not count as a push to the right.
        const auto move = [&](const Motion& motion, const auto& tell) {
            ++time;
            for (const auto& [axis, value] :
                 {std::pair(SDL_CONTROLLER_AXIS_LEFTX, motion.x), {SDL_CONTROLLER_AXIS_LEFTY, motion.y}}) {
                SDL_Event event = stick(axis, value);
                event.caxis.which = motion.controller;
                event.caxis.timestamp = time;
                tell(event);
            }
        };
        // watch is for events from before the menu opened. In "it is let go" the stick was at
        // (20000, -30000) by then, and its way back to the middle must give no step.
        for (const Motion& motion : before) move(motion, [&](const SDL_Event& event) { input.watch(event); });
        for (const Motion& motion : motions) move(motion, [&](const SDL_Event& event) { input.handle(event, 0); });
        // The clock stays at 0, so no step here can come from holding a direction.
        for (const MenuPress& step : steps) EXPECT_EQ(input.take(0), step);
        EXPECT_EQ(input.take(0), MenuPress());
    }
}

/// A window that grows comes to the mouse, and the system tells of a motion.
TEST(MenuInput, TheMouseCountsOnceItMoves) {
    MenuInput input;
    input.watch(key(SDL_SCANCODE_ESCAPE));
    // xrel and yrel are 0, so the pointer has a place but the mouse has not moved. The event is
    // taken, yet the keyboard, which watch saw last, stays the device.
    SDL_Event motion{.motion = {.type = SDL_MOUSEMOTION, .x = 700}};
    EXPECT_TRUE(input.handle(motion, 0));
    EXPECT_EQ(input.take(0), MenuPress{.device = MenuDevice::keyboard});
    motion.motion.xrel = 1;
    input.handle(motion, 0);
    EXPECT_EQ(input.take(0), (MenuPress{.moved_to = MenuPress::Point{700, 0}, .device = MenuDevice::mouse}));
}

TEST(MenuInput, TakesOnlyWhatMenusUse) {
    MenuInput input;
    SDL_Event full_screen = key(SDL_SCANCODE_RETURN);
    full_screen.key.keysym.mod = KMOD_LALT;
    // For these handle says false, so its caller can tell that the menu has no use for them and
    // pass them on.
    for (const SDL_Event& event : {full_screen, key(SDL_SCANCODE_F11), SDL_Event{.type = SDL_QUIT},
                                   SDL_Event{.type = SDL_CONTROLLERDEVICEADDED}})
        EXPECT_FALSE(input.handle(event, 0));
    EXPECT_TRUE(input.handle(button(SDL_CONTROLLER_BUTTON_A), 0));
    EXPECT_TRUE(input.handle(key(SDL_SCANCODE_ESCAPE), 0));
    EXPECT_EQ(input.take(0), MenuPress{.choose = true}) << "each by itself, or a slow machine would mix up the rows";
    EXPECT_EQ(input.take(0), (MenuPress{.back = true, .device = MenuDevice::keyboard}));
    EXPECT_EQ(input.take(0), MenuPress{.device = MenuDevice::keyboard}) << "a press counts once";
}

/// Three mods: one with every kind of option, one that it needs, and one that can't be used. And a file that is none.
static void make_mods() {
    // more goes in as it is before the closing brace, so it has to be empty or begin with a comma
    // and further JSON members.
    const auto make = [](const std::string& id, const std::string& name, const std::string& more) {
        std::filesystem::create_directories("mods/" + id);
        write_text_file("mods/" + id + "/mod.json", R"({"game": "kestrun", "version": "1.2.0", "id": ")" + id +
                                                        R"(", "name": ")" + name + "\"" + more + "}");
    };
    make(
        "steps", "Softer steps",
        R"(, "author": "Ann", "description": "Guards hear you later. Boots have felt soles now, and whoever walks slowly over wood is heard by nobody who stands further away than a few steps. On iron nothing helps, on gravel little.\nThe last line tells whom to thank: the cobbler.",
        "dependencies": {"tools": ""}, "options": [
        {"id": "hearing", "name": "Guards hear", "type": "choice", "choices": ["Well", "Badly"], "default": "Badly"},
        {"id": "reach", "name": "Distance", "type": "number", "min": 1, "max": 10, "step": 0.1, "default": 4,
         "when": {"hearing": ["Badly"]}},
        {"id": "alarm", "name": "Alarm", "type": "switch"},
        {"id": "cry", "name": "What they cry", "type": "text", "default": "Halt!"}])");
    make("tools", "Sound tools with a name that is much too long for its row", "");
    // No mod called lions is made, so this dependency can't be met.
    make("zoo", "Zoo", R"(, "dependencies": {"lions": "2.0.0"})");
    write_text_file("mods/broken.zip", "?");
    std::filesystem::copy_file(source_path("tests/product/pictures/thumb.png"), "mods/steps/thumb.png");
    // The files have to be written before open_mods, and the id is the one that stands as the game
    // in the mod.json files above.
    trelix::register_mod_game_id("kestrun");
    trelix::open_mods();
}

/// Pages over an empty game.
class MenuPages : public testing::Test {
protected:
    MenuPages() {
        trelix::set_app_folder(std::filesystem::current_path());
        install_menu_picture();
    }
    ~MenuPages() override { Ulvo::setRenderHooks({}); }

    /// Shows the page once, as large as `size`, and does what it asks for.
    MenuTurn::Page turn(MenuTurn::Page page, const MenuPress& press = {}) {
        // The turn works on the fixture's own place, so what a page does to focus and rows is
        // still there after the call. What the page leaves in then runs after the picture is
        // built.
        MenuTurn turn{.press = press, .place = place};
        build_menu_picture(size, [&](MenuScreen& screen) { page(screen, turn); });
        if (turn.then) turn.then();
        return turn.next;
    }
    /// The page behind a row of the first one.
    MenuTurn::Page open(s32 row) {
        // place describes the first page here and is cleared afterwards, so that the page behind
        // the row starts at its own first row.
        place = {.focus = row};
        const MenuTurn::Page page = turn(first_page, {.choose = true});
        place = {};
        return page;
    }

    GuestMachine machine;
    ImVec2 size{1280, 960};
    // Carried from turn to turn. A test that goes on to another page has to reset it, or that page
    // starts with the focus of the last one.
    MenuScreen::Place place;
};

TEST_F(MenuPages, LookAsTheyShould) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    ASSERT_EQ(SDL_Init(SDL_INIT_VIDEO), 0); // it knows the keyboard
    load_settings();
    trelix::release_rom_image(made_up_cartridge(scripts_with_checkpoints));
    std::filesystem::create_directories("saves/checkpoints");
    // Stage 1 has maps 2 and 3, and map 3 is one of those with two checkpoints, so the file names
    // the second checkpoint of a map that the made-up cartridge has.
    write_text_file("saves/checkpoints/stage01_map03_cp002.bin", "reached once");
    const MenuTurn::Page stages = open(3);
    place = {.focus = 1};
    const MenuTurn::Page checkpoints = turn(stages, {.choose = true});
    place = {};
    // open leaves the focus on row 0, and choosing that row of the controls leads to the
    // keyboard's page.
    const MenuTurn::Page keyboard = turn(open(2), {.choose = true});
    game::options->control_options[0] = 2 | 2 << 6; // A and B have changed places in the game's own options
    make_mods();
    const MenuTurn::Page mods = open(4);
    place = {.focus = 1};
    const MenuTurn::Page mod = turn(mods, {.choose = true});
    // The last entry is the mod's page once more, with the focus on About, the last of its eight
    // rows.
    const struct {
        const char* name;
        MenuTurn::Page page;
        s32 focus = 0;
    } pages[]{{"menu_first", first_page}, {"menu_display", open(1)},         {"menu_controls", open(2)},
              {"menu_stages", stages},    {"menu_checkpoints", checkpoints}, {"menu_mods", mods},
              {"menu_mod", mod},          {"menu_keyboard", keyboard},       {"menu_about", mod, 7}};
    for (const ImVec2 picture_size : {ImVec2{640, 480}, ImVec2{1920, 1080}}) {
        size = picture_size;
        OffscreenScreen screen(guest::memory, u32(size.x), u32(size.y));
        screen.start();
        for (const auto& [name, page, focus] : pages) {
            // Row 7 gives a scroll of 6.5 and a light of 7; for row 0 max turns -0.5 into 0.
            // Setting them anew keeps a picture from depending on the page before it.
            place = {.focus = focus, .scroll = std::max(0.0f, float(focus) - 0.5f), .light = float(focus)};
            for (int i = 0; i < 2; ++i) turn(page); // a long help takes its room with the second
            const std::string file = std::string(name) + '_' + std::to_string(int(size.y)) + ".png";
            SCOPED_TRACE(file);
            ++screen.vi.burst; // or the picture would count as shown already
            expect_reference_picture(screen.show(0x200000), file, "product");
        }
    }
}

TEST_F(MenuPages, ModsAreTurnedOnAndMovedAndSet) {
    make_mods();
    const MenuTurn::Page mods = open(4);
    turn(mods);
    EXPECT_EQ(place.rows, 4) << "three mods and a file";
    place.focus = 1;
    const MenuTurn::Page steps = turn(mods, {.choose = true}); // behind the one that it needs
    place = {};
    turn(steps);
    // The focus is on the first row, On. Turning steps on brings in tools as well, since steps
    // depends on it.
    turn(steps, {.right = 1});
    EXPECT_TRUE(trelix::is_mod_enabled("steps"));
    EXPECT_TRUE(trelix::is_mod_auto_enabled("tools"));
    EXPECT_TRUE(trelix::is_restart_needed());

    const auto value = [](const char* option) { return trelix::get_mod_config_value_by_id("steps", option); };
    place.focus = 3; // On, Load earlier, Load later, Guards hear, Distance, Alarm, What they cry, About
    EXPECT_EQ(place.rows, 8);
    // Right acts on the row that has the focus before down moves it. The first turn goes from row
    // 3 to 4, the second raises Distance from 4 to 4.1 and goes to 5, the third turns Alarm on and
    // goes to 6.
    for (int i = 0; i < 3; ++i) turn(steps, {.down = 1, .right = i == 0 ? 0 : 1});
    turn(steps);
    EXPECT_EQ(place.rows, 8);
    EXPECT_TRUE(value("reach") == trelix::ConfigValue(4.1));
    EXPECT_TRUE(value("alarm") == trelix::ConfigValue(true));
    place.focus = 3;
    // Guards hear goes from Badly to Well, so the condition of Distance no longer holds. The turn
    // after it shows the page with the rows that are left.
    turn(steps, {.right = -1});
    turn(steps);
    EXPECT_EQ(place.rows, 7) << "the distance matters no more";

    // Without Distance the text has moved up from row 6 to row 5.
    place.focus = 5;
    turn(steps, {.choose = true});
    SDL_Event letters{.text = {.type = SDL_TEXTINPUT}};
    std::strcpy(letters.text.text, "\u00E9");
    // Stands for the Return that opened the field and is still down: its repeats must not end the
    // typing.
    SDL_Event held = key(SDL_SCANCODE_RETURN);
    held.key.repeat = 1;
    // Halt! loses its last character, gets the accented letter twice and loses one again. That
    // letter is two bytes in UTF-8, and Backspace has to take both, or half a letter would stay
    // behind.
    for (const SDL_Event& event : {held, key(SDL_SCANCODE_BACKSPACE), letters, letters, key(SDL_SCANCODE_BACKSPACE)})
        EXPECT_TRUE(handle_typing(event));
    turn(steps);
    EXPECT_TRUE(value("cry") == trelix::ConfigValue(std::string("Halt!"))) << "until he keeps it";
    handle_typing(key(SDL_SCANCODE_RETURN));
    EXPECT_TRUE(value("cry") == trelix::ConfigValue(std::string("Halt\u00E9")));
    // The typing has ended, so a further Return is not taken.
    EXPECT_FALSE(handle_typing(key(SDL_SCANCODE_RETURN)));

    // The 4 is the count from when the list was last shown. With the new row above them the mods
    // have moved down by one, and steps from 1 to 2.
    place = {.focus = 1, .rows = 4}; // back on the list, which has one row more now
    turn(mods);
    EXPECT_EQ(place.focus, 2) << "the light stays with the mod";
    place = {.focus = 2}; // Load later
    // Puts steps behind zoo, and so at the end of the order.
    turn(steps, {.choose = true});
    EXPECT_EQ(trelix::get_mod_details("kestrun").back().mod_id, "steps");

    place = {.focus = 1};
    const MenuTurn::Page tools = turn(mods, {.choose = true});
    place = {};
    // is_mod_enabled tells of mods turned on by hand, is_mod_auto_enabled of those that a
    // dependency brought in. Pressing right must not make the second kind into the first.
    turn(tools, {.right = 1});
    EXPECT_FALSE(trelix::is_mod_enabled("tools")) << "it is on already, since the other needs it";
}

TEST_F(MenuPages, CostLittle) {
    load_settings();
    const MenuTurn::Page controls = open(2); // the longest one
    for (const ImVec2 picture_size : {ImVec2{640, 480}, ImVec2{3840, 2160}}) {
        size = picture_size;
        turn(controls);                  // makes the letters
        const auto processor_time = [] { // whatever else the machine does
            timespec time;
            clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
            return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
        };
        constexpr int pictures = 200;
        const double start = processor_time();
        // The mean of 200 pictures evens out a slow one, and down keeps the focus moving
        // meanwhile.
        for (int i = 0; i < pictures; ++i) turn(controls, {.down = 1});
        const double milliseconds = (processor_time() - start) / pictures;
        // Sanitizers slow the code down, so the limit counts without them; the time is recorded
        // either way.
        if (!has_sanitizer) {
            EXPECT_LT(milliseconds, 0.2) << size.y;
        }
        RecordProperty("microseconds_at_" + std::to_string(int(size.y)), int(milliseconds * 1000));
    }
}

TEST_F(MenuPages, ChangeSettingsByEachDevice) {
    load_settings();
    const MenuTurn::Page display = open(1);
    turn(display);
    const auto wide = [] { return get_settings().display.widescreen; };

    for (int i = 0; i < 3; ++i) turn(display, {.down = 1});
    turn(display, {.right = 1});
    EXPECT_TRUE(wide()) << "Widescreen is the fourth row";
    turn(display, {.right = 1});
    EXPECT_TRUE(wide()) << "there is nothing further to the right";
    turn(display, {.choose = true});
    EXPECT_FALSE(wide()) << "choosing goes round";

    // The same row by mouse, also when it slides away meanwhile; a click beside the rows does nothing.
    const float unit = size.y / 45;
    // The height of 19 units is that of row 3 by the measure in Menus::click, 10.3 + 2.9 * 3. With
    // 960 pixels a unit is 21.33 of them, which puts the click at about y = 405.
    const auto click = [&](float x) {
        turn(display, {.choose = true, .moved_to = MenuPress::Point{x * unit, 19 * unit}, .device = MenuDevice::mouse});
    };
    // The focus goes back to row 0, so the click has to find row 3 by its place alone.
    place = {.focus = 0, .rows = place.rows};
    click(10);
    EXPECT_TRUE(wide());
    place.scroll += 1;
    click(10);
    EXPECT_FALSE(wide());
    click(55);
    EXPECT_FALSE(wide());
}

/// As a software driver, which knows 4 samples alone.
TEST_F(MenuPages, OfferWhatTheGraphicsCardHas) {
    load_settings();
    // Bit 1, for two samples, is off although the loaded setting is MSAA2X. Choosing goes on to
    // MSAA4X and from there round to None, without stopping at what the card lacks.
    supported_antialiasing = 0b101;
    const MenuTurn::Page display = open(1);
    const auto smoothness = [] { return get_settings().display.antialiasing; };
    EXPECT_EQ(smoothness(), Antialiasing::MSAA2X);
    for (const Antialiasing next : {Antialiasing::MSAA4X, Antialiasing::None}) { // from what stands in for the 2
        place = {.focus = 2};
        turn(display, {.choose = true});
        EXPECT_EQ(smoothness(), next);
    }
    // The mask is global and outlives the fixture, so its bits are set again for the tests that
    // follow.
    supported_antialiasing = ~0u;
}

/// A cartridge may have fewer stages than the game has numbers for them.
TEST_F(MenuPages, ListEachStageOnce) {
    trelix::release_rom_image(sample_cartridge());
    turn(open(3));
    EXPECT_EQ(place.rows, 4);
}

TEST_F(MenuPages, OnlyTheCustomLayoutCanBeChanged) {
    load_settings();
    const MenuTurn::Page controls = open(2);
    // Row 2 is the one for actions[0]. Until the preset is Custom, pressing right there has to
    // leave the settings as they were.
    place = {.focus = 2};
    turn(controls, {.right = 1});
    EXPECT_EQ(get_settings(), Settings());

    set_controls_settings({.preset = ControlsPreset::Custom});
    turn(controls, {.right = 1});
    EXPECT_EQ(get_settings().controls.custom.actions[0], GameAction::Z) << "one after B";
}

/// The whole menu over a running game, by the events that SDL sends.
class Menus : public testing::Test {
protected:
    // The order matters: the driver and the hint are set before SDL starts, the app folder before
    // the settings are loaded, and the controller is added once SDL runs. The pass at the end
    // takes in the events of its arrival.
    Menus() {
        setenv("SDL_VIDEODRIVER", "dummy", 1);
        SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1"); // such a window never gets the focus
        trelix::set_app_folder(std::filesystem::current_path());
        if (SDL_Init(SDL_INIT_VIDEO | SDL_INIT_GAMECONTROLLER) != 0) throw std::runtime_error(SDL_GetError());
        main_window = SDL_CreateWindow("", 0, 0, 1280, 960, 0);
        load_settings();
        install_menus();
        levels_on_mode_update(false);
        pad.emplace();
        pass(); // it is known from then on
    }
    ~Menus() override {
        // The virtual controller lives inside SDL, so it has to go before SDL_Quit.
        pad.reset();
        SDL_Quit();
    }

    // Does one frame's input. Waiting events are offered to the menu first, and those it doesn't
    // take go to the controller code; then the menu acts on what it has gathered.
    static void pass() {
        SDL_Event event;
        while (SDL_PollEvent(&event))
            if (!menu_handle_key_event(event)) handle_controller_event(event);
        menu_poll_input();
    }
    // Pushes the buttons one after another and lets go of each. The pass after both states keeps a
    // press and its release in separate frames, so the same button twice in a row counts twice.
    void press(std::initializer_list<u32> buttons) {
        for (const u32 button : buttons)
            for (const u32 state : {button, 0u}) {
                pad->press(state);
                pass();
            }
    }
    static void type(std::initializer_list<SDL_Scancode> keys) {
        for (const SDL_Scancode pressed : keys)
            for (const Uint32 type : {SDL_KEYDOWN, SDL_KEYUP}) {
                SDL_Event event = key(pressed, type);
                SDL_PushEvent(&event);
                pass();
            }
    }
    // Clicks on a row of a page that is not scrolled. Row 1 lies 10.3 + 2.9 = 13.2 units down,
    // with 45 units to the window's 960 pixels, so y is 281.
    static void click(s32 row, u8 with = SDL_BUTTON_LEFT) {
        constexpr float unit = 960 / 45.0f;
        SDL_Event event{.button = {.type = SDL_MOUSEBUTTONDOWN,
                                   .button = with,
                                   .x = s32(10 * unit),
                                   .y = s32((10.3f + 2.9f * float(row)) * unit)}};
        SDL_PushEvent(&event);
        pass();
        pass(); // shows the page behind the row
    }
    // buttons starts at 0, which is also the answer if get_input leaves it untouched.
    static u16 seen_by_game() {
        poll_input();
        u16 buttons = 0;
        float x, y;
        get_input(0, buttons, x, y);
        return buttons;
    }

    static constexpr u32 back = 1 << SDL_CONTROLLER_BUTTON_BACK;
    GuestMachine machine;
    std::optional<VirtualController> pad;
};

TEST_F(Menus, KeepWhatEachDeviceChanges) {
    using namespace controller;
    // Each change goes from the first page to Display, its second row, and there to Widescreen,
    // the fourth. Closing differs: Start leaves from the inner page at once, while the keys and
    // the right mouse button go back one page at a time.
    const struct {
        const char* name;
        std::function<void()> open, change, close;
    } devices[]{
        {"controller", [&] { press({back}); },
         [&] {
             press({dpad_down, a, dpad_down, dpad_down, dpad_down, dpad_right});
         },
         [&] { press({start}); }},
        {"keyboard", [] { type({SDL_SCANCODE_ESCAPE}); },
         [] {
             type({SDL_SCANCODE_DOWN, SDL_SCANCODE_RETURN, SDL_SCANCODE_DOWN, SDL_SCANCODE_DOWN, SDL_SCANCODE_DOWN,
                   SDL_SCANCODE_RIGHT});
         },
         [] {
             type({SDL_SCANCODE_ESCAPE, SDL_SCANCODE_BACKSPACE});
         }},
        {"mouse", [] { type({SDL_SCANCODE_ESCAPE}); },
         [] {
             for (const s32 row : {1, 3}) click(row);
         },
         [] {
             for (int page = 0; page < 2; ++page) click(0, SDL_BUTTON_RIGHT);
         }},
    };
    for (const auto& [name, open, change, close] : devices) {
        SCOPED_TRACE(name);
        set_display_settings({});
        trelix::finish_writing(); // or the last device's change would still be there
        EXPECT_FALSE(menu_is_open());
        open();
        EXPECT_TRUE(menu_is_open());
        change();
        EXPECT_TRUE(get_display_settings().widescreen);
        const auto is_kept = [] {
            return read_text_file("settings.json").find("\"widescreen\": true") != std::string::npos;
        };
        // The file is written in the background, so this waits for it, 1000 times 5 ms or 5 s at
        // the longest.
        for (int waited = 0; waited < 1000 && !is_kept(); ++waited)
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        EXPECT_TRUE(is_kept()) << "before the menu is closed";
        EXPECT_TRUE(menu_is_open());
        close();
        EXPECT_FALSE(menu_is_open());
    }
}

TEST_F(Menus, TheirPressesDontReachTheGame) {
    press({back});
    // This A closes the menu and is still down afterwards. The game may see the button after it
    // has been let go and pressed again.
    pad->press(controller::a); // Continue
    pass();
    EXPECT_FALSE(menu_is_open());
    EXPECT_EQ(seen_by_game(), 0);
    EXPECT_EQ(seen_by_game(), 0) << "still held";
    pad->press(0);
    pass();
    EXPECT_EQ(seen_by_game(), 0);
    pad->press(controller::a);
    pass();
    // Before :: C++ looks for namespaces and types alone, so this is the game's button bit and has
    // nothing to do with the fixture's member pad.
    EXPECT_EQ(seen_by_game(), pad::a);
}

/// Whoever runs and opens the menu lets go of the stick there. It takes a moment to come back.
TEST_F(Menus, AStickThatIsLetGoMovesNothing) {
    const auto push = [&](s16 value) {
        pad->push(SDL_CONTROLLER_AXIS_LEFTY, value);
        pass();
    };
    // Up is negative. The stick is pushed before the menu opens and comes back inside it by way of
    // -24000; the focus has to stay on Continue, or A would not close the menu.
    push(-32768);
    press({back});
    push(-24000);
    push(0);
    press({controller::a}); // Continue
    EXPECT_FALSE(menu_is_open());

    press({back});
    push(32767); // Display
    // The stick comes back while typing takes the input. If the menu missed that, the direction
    // would come again after 0.4 s and move the focus from row 1 to 2; up and A would then open
    // Display instead of choosing Continue.
    start_typing("", 1, [](const std::string&) {});
    push(0);
    stop_typing();
    std::this_thread::sleep_for(std::chrono::milliseconds(500)); // what is held would come again
    pass();
    press({controller::dpad_up, controller::a});
    EXPECT_FALSE(menu_is_open());
}
