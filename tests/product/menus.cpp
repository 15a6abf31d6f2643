#include "product/ui/menus.hpp"

#include "libtrelix/runtime.hpp"
#include "product/settings.hpp"
#include "product/ui/menu_pages.hpp"
#include "product/ui/menu_picture.hpp"
#include "tests/support/guest_machine.hpp"
#include "tests/support/reference_pictures.hpp"

using namespace kestrun;

static constexpr u64 ms = 1'000'000;

static SDL_Event key(SDL_Scancode scancode, Uint32 type = SDL_KEYDOWN) {
    SDL_Event event{.type = type};
    event.key.keysym.scancode = scancode;
    return event;
}
static SDL_Event button(SDL_GameControllerButton which) {
    SDL_Event event{.type = SDL_CONTROLLERBUTTONDOWN};
    event.cbutton.button = which;
    return event;
}
static SDL_Event stick(SDL_GameControllerAxis axis, s16 value) {
    SDL_Event event{.type = SDL_CONTROLLERAXISMOTION};
    event.caxis.axis = axis;
    event.caxis.value = value;
    return event;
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
        for (u64 now = 0; now < 1000 * ms; now += 10 * ms) {
            const MenuPress seen = input.take(now);
            if (seen.down == 0 && seen.right == 0) continue;
            EXPECT_EQ(seen.down, down);
            EXPECT_EQ(seen.right, right);
            ++steps;
        }
        EXPECT_EQ(steps, 6u) << "at once, after 0.4 s, then every 0.12 s";
        input.handle(release, 1000 * ms);
        EXPECT_EQ(input.take(9000 * ms).down, 0);
        EXPECT_EQ(input.take(9000 * ms).right, 0);
    }
}

TEST(MenuInput, TakesOnlyWhatMenusUse) {
    MenuInput input;
    SDL_Event full_screen = key(SDL_SCANCODE_RETURN);
    full_screen.key.keysym.mod = KMOD_LALT;
    for (const SDL_Event& event : {full_screen, key(SDL_SCANCODE_F11), SDL_Event{.type = SDL_QUIT},
                                   SDL_Event{.type = SDL_CONTROLLERDEVICEADDED}})
        EXPECT_FALSE(input.handle(event, 0));
    EXPECT_TRUE(input.handle(button(SDL_CONTROLLER_BUTTON_A), 0));
    EXPECT_TRUE(input.handle(key(SDL_SCANCODE_ESCAPE), 0));
    const MenuPress press = input.take(0);
    EXPECT_TRUE(press.choose && press.back && !press.close);
    EXPECT_EQ(press.device, MenuDevice::keyboard);
    EXPECT_FALSE(input.take(0).choose) << "a press counts once";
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
        MenuTurn turn{.press = press, .place = place};
        build_menu_picture(size, [&](MenuScreen& screen) { page(screen, turn); });
        if (turn.then) turn.then();
        return turn.next;
    }
    /// The page behind a row of the first one.
    MenuTurn::Page open(s32 row) {
        place = {.focus = row};
        const MenuTurn::Page page = turn(first_page, {.choose = true});
        place = {};
        return page;
    }

    GuestMachine machine;
    ImVec2 size{1280, 960};
    MenuScreen::Place place;
};

TEST_F(MenuPages, LookAsTheyShould) {
    load_settings();
    const struct {
        const char* name;
        MenuTurn::Page page;
    } pages[]{{"menu_first", first_page}, {"menu_display", open(1)}, {"menu_controls", open(2)}};
    for (const ImVec2 picture_size : {ImVec2{640, 480}, ImVec2{1920, 1080}}) {
        size = picture_size;
        OffscreenScreen screen(guest::memory, u32(size.x), u32(size.y));
        screen.start();
        for (const auto& [name, page] : pages) {
            place = {};
            turn(page);
            const std::string file = std::string(name) + '_' + std::to_string(int(size.y)) + ".png";
            SCOPED_TRACE(file);
            ++screen.vi.burst; // or the picture would count as shown already
            expect_reference_picture(screen.show(0x200000), file, "product");
        }
    }
}

TEST_F(MenuPages, ChangeSettingsByEachDevice) {
    load_settings();
    const MenuTurn::Page display = open(1);
    turn(display);
    const auto wide = [] { return get_settings().display.widescreen; };

    for (int i = 0; i < 3; ++i) turn(display, {.down = 1});
    turn(display, {.right = 1});
    EXPECT_TRUE(wide());
    turn(display, {.right = 1});
    EXPECT_TRUE(wide()) << "there is nothing further to the right";
    turn(display, {.choose = true});
    EXPECT_FALSE(wide()) << "choosing goes round";

    // The same row by mouse; a click beside the rows does nothing.
    const float unit = size.y / 45;
    place = {.focus = 0, .rows = place.rows};
    turn(display, {.choose = true, .moved_to = MenuPress::Point{10 * unit, 19 * unit}, .device = MenuDevice::mouse});
    EXPECT_TRUE(wide());
    turn(display, {.choose = true, .moved_to = MenuPress::Point{55 * unit, 19 * unit}, .device = MenuDevice::mouse});
    EXPECT_TRUE(wide());
}

TEST_F(MenuPages, OnlyTheCustomLayoutCanBeChanged) {
    load_settings();
    const MenuTurn::Page controls = open(2);
    place = {.focus = 1};
    turn(controls, {.right = 1});
    EXPECT_EQ(get_settings(), Settings());

    set_controls_settings({.preset = ControlsPreset::Custom});
    turn(controls, {.right = 1});
    EXPECT_EQ(get_settings().controls.custom.actions[0], GameAction::Z) << "one after B";
}
