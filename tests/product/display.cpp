/*
 * Follows display settings from settings.json or the menus to where they take effect: the
 * renderer's configuration, the options for presenting, the SDL window and the game's view. The
 * window test goes through a table of starts, each followed by menu choices or presses of the
 * full-screen key, and compares window, cursor and file after each step. Settings are global and
 * outlive a test, so the tests set what they depend on first.
 */
#include "product/display.hpp"

#include "libtrelix/disk.hpp"
#include "libtrelix/runtime.hpp"
#include "platform/json.hpp"
#include "product/render_context.hpp"
#include "product/settings.hpp"
#include "tests/product/files.hpp"
#include "vesperin/events.hpp"

#include <SDL.h>
#include <gtest/gtest.h>
#include <optional>
#include <vector>

using namespace kestrun;
using nlohmann::json;

class Display : public testing::Test {
protected:
    // The program then keeps settings.json in the working directory, where the tests read and
    // write it by its bare name.
    Display() { trelix::set_app_folder(std::filesystem::current_path()); }
};

TEST_F(Display, HandsThePictureToTheRenderer) {
    // Settings that the file doesn't name take their defaults, which is where the expected
    // antialiasing of 1 comes from.
    write_text_file("settings.json", R"({"resolution": "Original2x", "integer_scale": true})");
    load_settings();
    start_display(true, false);
    vesperin::renderer::GraphicsConfig expected;
    expected.developer_mode = true;
    expected.resolution = 1;
    expected.spare_option = 1;
    expected.graphics_api = vesperin::renderer::GraphicsApi::vulkan;
    expected.antialiasing = 1;
    expected.refresh_rate_target = 60;
    expected.downsample_factor = 1;
    EXPECT_EQ(vesperin::get_graphics_config(), expected);
    // Reading the flag also clears it, so the later check shows that the new settings have raised
    // it again.
    EXPECT_TRUE(present_options_changed.exchange(false));
    EXPECT_EQ(present_options, option_integer_scale);
    EXPECT_FALSE(is_widescreen());

    // These settings replace the former ones as a whole: integer_scale isn't named, so its bit is
    // gone from present_options and only the one for overscan remains.
    set_display_settings({.resolution = Resolution::Auto,
                          .antialiasing = Antialiasing::MSAA8X,
                          .widescreen = true,
                          .crop_overscan = true});
    expected.resolution = 2;
    expected.antialiasing = 3;
    expected.aspect_ratio = 2;
    EXPECT_EQ(vesperin::get_graphics_config(), expected);
    EXPECT_TRUE(present_options_changed);
    EXPECT_EQ(present_options, option_crop_overscan);
    EXPECT_TRUE(is_widescreen());
}

static json stored_mode() {
    // Settings are written in the background, so without this wait the file could still hold the
    // mode before.
    trelix::finish_writing();
    return json::parse(read_text_file("settings.json"))["window_mode"];
}

TEST_F(Display, PutsTheWindowIntoItsMode) {
    using enum WindowMode;
    const char* const names[] = {"Windowed", "Borderless", "Fullscreen"};
    struct Step {
        std::optional<WindowMode> chosen; // in the menus; without one the full-screen key is pressed
        WindowMode shown;                 // and written to the file
    };
    // "stored" is what the file says at the start, and "fullscreen_requested" is the second
    // argument of start_display. A request turns Windowed into Borderless, but leaves a stored
    // Fullscreen as it is.
    const struct {
        const char* name;
        WindowMode stored;
        bool fullscreen_requested;
        WindowMode shown;
        std::vector<Step> steps;
    } cases[] = {
        {"key", Windowed, false, Windowed, {{{}, Borderless}, {{}, Windowed}}},
        {"choice, then key", Windowed, false, Windowed, {{Fullscreen, Fullscreen}, {{}, Windowed}, {{}, Fullscreen}}},
        {"stored", Fullscreen, false, Fullscreen, {{{}, Windowed}, {{}, Fullscreen}}},
        {"requested", Windowed, true, Borderless, {{{}, Windowed}, {{}, Borderless}}},
        {"requested, then choice", Windowed, true, Borderless, {{Fullscreen, Fullscreen}}},
        {"requested and stored", Fullscreen, true, Fullscreen, {{{}, Windowed}}},
    };

    // The dummy driver needs no real screen, so the test also runs on machines without one.
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    ASSERT_EQ(SDL_Init(SDL_INIT_VIDEO), 0) << SDL_GetError();
    SDL_Window* const window = SDL_CreateWindow("", 0, 0, 640, 480, 0);
    // The flag for the desktop's way contains the bit of the plain one, so the masked flags are
    // compared as a whole; a test for the plain bit alone would take Borderless for Fullscreen.
    const auto shown_mode = [&] {
        const u32 flags = SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN_DESKTOP;
        if (flags == SDL_WINDOW_FULLSCREEN_DESKTOP) return Borderless;
        return flags == SDL_WINDOW_FULLSCREEN ? Fullscreen : Windowed;
    };
    // With SDL 3 this screen has only the desktop's way to be filled.
    SDL_SetWindowFullscreen(window, SDL_WINDOW_FULLSCREEN);
    // Fullscreen is tried once to learn what the window reports for it here; as_shown then expects
    // that mode wherever a row says Fullscreen.
    const WindowMode filled = shown_mode();
    ASSERT_NE(filled, Windowed);
    const auto as_shown = [&](WindowMode mode) { return mode == Fullscreen ? filled : mode; };
    for (const auto& [name, stored, requested, shown, steps] : cases) {
        SCOPED_TRACE(name);
        // Without this a row would depend on its predecessor. In "choice, then key" the key goes
        // from Windowed back to Fullscreen, as that was chosen last, while in "key" it leads to
        // Borderless.
        set_display_settings({.window_mode = Borderless}); // what the key remembers from the rows before
        trelix::finish_writing();
        write_text_file("settings.json", json({{"window_mode", names[u32(stored)]}}).dump());
        load_settings();
        start_display(false, requested);
        attach_display_window(window);
        EXPECT_EQ(shown_mode(), as_shown(shown));
        // SDL answers 1 for a visible cursor and 0 for a hidden one, and it is to be visible in a
        // window only.
        EXPECT_EQ(SDL_ShowCursor(SDL_QUERY), shown == Windowed);
        // A request holds for this run and isn't saved: in "requested" the window is Borderless
        // while the file still says Windowed.
        EXPECT_EQ(stored_mode(), names[u32(stored)]);
        for (const Step& step : steps) {
            // The index of the step, from its distance to the first, so that a failure names it.
            SCOPED_TRACE(&step - steps.data());
            if (step.chosen) set_display_settings({.window_mode = *step.chosen});
            else toggle_fullscreen();
            EXPECT_EQ(shown_mode(), as_shown(step.shown));
            EXPECT_EQ(SDL_ShowCursor(SDL_QUERY), step.shown == Windowed);
            // The key's result is saved like a choice from the menus, even after a start by
            // request.
            EXPECT_EQ(stored_mode(), names[u32(step.shown)]);
        }
    }

    // Other choices leave the window alone, whatever the command line wanted or the desktop did to it.
    set_display_settings({});
    start_display(false, true);
    attach_display_window(window);
    // The window mode in these settings is the same as before, so the window stays Borderless as
    // requested.
    set_display_settings({.crop_overscan = true});
    EXPECT_EQ(shown_mode(), Borderless);
    toggle_fullscreen();
    EXPECT_EQ(shown_mode(), Windowed);
    // Changes the window behind the program's back, as a desktop may do; the next settings mustn't
    // undo it.
    SDL_SetWindowFullscreen(window, SDL_WINDOW_FULLSCREEN_DESKTOP);
    set_display_settings({.widescreen = true});
    EXPECT_EQ(shown_mode(), Borderless);
}

TEST_F(Display, WidensWhatTheGamePlacesInView) {
    set_display_settings({});
    // Without widescreen the value must come back bit for bit, hence the exact comparison; the
    // same holds below for a last argument of 0.
    EXPECT_EQ(widescreen_adjust(1.5f, 0.6, 1), 1.5f);
    set_display_settings({.widescreen = true});
    EXPECT_EQ(widescreen_adjust(1.5f, 0.6, 0), 1.5f);
    // 1.5 grows by about 0.29 but 2.0 by only about 0.21, so the result is neither a fixed factor
    // nor a fixed addition.
    EXPECT_FLOAT_EQ(widescreen_adjust(1.5f, 0.6, 1), 1.7903776f);
    EXPECT_FLOAT_EQ(widescreen_adjust(2.0f, 0.6, 1), 2.2082892f);
}
