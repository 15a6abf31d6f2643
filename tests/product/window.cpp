/*
 * Tests the window on two levels. The first group stays inside the test's process: it uses SDL's
 * dummy drivers, pushes events into the queue and lets update_gfx handle them. The second starts
 * the real program on a screen of its own, works it with keys and mouse through xdotool, and
 * judges it by screenshots, its output, the files it writes and its exit status. There the
 * program's folder and the screen have to be ready before the start, and the commands that follow
 * find the window through an environment variable.
 */
#include "product/window.hpp"

#include "game/function_table.hpp"
#include "libtrelix/mods.hpp"
#include "libtrelix/runtime.hpp"
#include "product/display.hpp"
#include "product/render_context.hpp"
#include "product/ui/menus.hpp"
#include "product/ui/typing.hpp"
#include "tests/product/own_program.hpp"
#include "tests/support/checkout.hpp"
#include "tests/support/native_mod.hpp"
#include "tests/support/screen.hpp"
#include "tests/support/zip_file.hpp"

#include <SDL.h>

#include <optional>

using namespace kestrun;

// --- events, without a screen ----------------------------------------------------------------------------------------

class EventPump : public testing::Test {
protected:
    // SDL reads these variables when it starts its video and sound, so they come before
    // create_gfx. The app folder is the current directory, where the tests look for written files.
    EventPump() {
        setenv("SDL_VIDEODRIVER", "dummy", 1);
        setenv("SDL_AUDIODRIVER", "dummy", 1);
        trelix::set_app_folder(std::filesystem::current_path());
        create_gfx();
    }
    ~EventPump() override { SDL_Quit(); }
};

TEST_F(EventPump, TwoKeysSwitchFullScreen) {
    const struct {
        const char* name;
        SDL_Scancode key;
        int held;
        // A repeated event comes from a key that is held down and must not switch back and forth.
        // An event that the menu has used must not switch either.
        bool repeated, taken_by_menu, switches;
    } cases[]{
        {"F11", SDL_SCANCODE_F11, KMOD_NONE, false, false, true},
        {"F11 kept down", SDL_SCANCODE_F11, KMOD_NONE, true, false, false},
        {"F11 in a menu", SDL_SCANCODE_F11, KMOD_NONE, false, true, false},
        {"left Alt and Return", SDL_SCANCODE_RETURN, KMOD_LALT, false, false, true},
        {"right Alt, Num Lock and Return", SDL_SCANCODE_RETURN, KMOD_RALT | KMOD_NUM, false, false, true},
        {"Return", SDL_SCANCODE_RETURN, KMOD_NUM, false, false, false},
        {"Alt and F4", SDL_SCANCODE_F4, KMOD_LALT, false, false, false},
    };
    for (const auto& [name, key, held, repeated, taken_by_menu, switches] : cases) {
        // The handler is global and outlives the round, so each case sets it, also those without a
        // menu.
        if (taken_by_menu) menu_handle_key_event = [](const SDL_Event& event) { return event.type == SDL_KEYDOWN; };
        else menu_handle_key_event = [](const SDL_Event&) { return false; };
        // The mode carries over from one case to the next, so each compares with the mode just
        // before its key and not with a fixed one.
        const WindowMode before = get_display_settings().window_mode;
        SDL_Event event{};
        event.type = SDL_KEYDOWN;
        event.key.repeat = repeated;
        event.key.keysym.scancode = key;
        event.key.keysym.mod = Uint16(held);
        SDL_PushEvent(&event);
        // One pass takes the event from the queue and acts on it.
        update_gfx(0);
        EXPECT_EQ(get_display_settings().window_mode != before, switches) << name;
    }
}

TEST_F(EventPump, InputMethodsGetLettersOnlyWhileSomebodyTypes) {
    // Runs a pass before it asks, because that is when text input is switched on or off.
    const auto is_active = [] {
        update_gfx(0);
        return SDL_IsTextInputActive() == SDL_TRUE;
    };
    EXPECT_FALSE(is_active()) << "though SDL begins with it";
    // Typing begins in the middle of a pass here. The same pass must already switch text input on.
    menu_poll_input = [] { start_typing("", 10, [](const std::string&) {}); };
    EXPECT_TRUE(is_active()) << "from the very pass on that it begins in";
    // Left in place, the hook would start typing anew in each pass and undo the stop_typing below.
    menu_poll_input = [] {};
    EXPECT_TRUE(is_active());
    stop_typing();
    EXPECT_FALSE(is_active());
    keyboard_is_taken = true; // by the developers' windows
    EXPECT_TRUE(is_active());
    keyboard_is_taken = false;
    EXPECT_FALSE(is_active());
}

// Creating the window alone starts no game. The checks on both sides of the pass show that it is
// the pass that does.
TEST_F(EventPump, TheFirstPassStartsTheGame) {
    EXPECT_FALSE(trelix::is_game_started());
    update_gfx(0);
    EXPECT_TRUE(trelix::is_game_started());
    EXPECT_EQ(trelix::get_current_game_id(), "kestrun.us");
}

TEST_F(EventPump, ClosingTheWindowWritesWhatIsPending) {
    // In this style googletest runs the test again in a fresh process for the statement below.
    // Just forking would carry over the state of a process that may have several threads, but none
    // of those threads except one.
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    // The process must end by itself with code 0 in the second pass and print nothing to stderr,
    // which is what "^$" asks for. The change of mode comes right before the quit event, so it is
    // still to be written when the window closes.
    EXPECT_EXIT(
        {
            update_gfx(0);
            trelix::set_game_mode("arena");
            SDL_Event event{};
            event.type = SDL_QUIT;
            SDL_PushEvent(&event);
            update_gfx(0);
        },
        testing::ExitedWithCode(0), "^$");
    // Read by the parent. The child had the same folder, and only its file is left to tell what it
    // did.
    EXPECT_NE(read_text_file("mods.json").find("arena"), std::string::npos);
}

// --- the real program on a screen ------------------------------------------------------------------------------------

static int wait_for_end(pid_t process) {
    int status;
    waitpid(process, &status, 0);
    // The way shells count: death by SIGKILL, signal 9, gives 137. A program that didn't handle
    // SIGTERM would give 143, so the 0 that tests expect after this signal means an orderly end.
    return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

class Window : public testing::Test {
protected:
    Window() {
        prepare_own_program();
        std::filesystem::copy_file(sample_cartridge_path(), "program/sample.z64");
        screen.emplace();
    }

    /// Starts the program and waits until its window has the keyboard. It is $WINDOW in commands from then on.
    static pid_t start_program(const char* command) {
        const pid_t program = start(command);
        // Commands started later inherit the environment and can use $WINDOW. The pattern asks for
        // the whole title, so no other window with a similar name is taken.
        setenv("WINDOW", ask_until(something, "xdotool search --onlyvisible --name '^Kestrun Trelixed$'").c_str(), 1);
        // Keys sent by xdotool without a window go to the one with the focus. Sent earlier they
        // would miss the program.
        ask_until(something, "xdotool getwindowfocus | grep -x $WINDOW");
        return program;
    }

    /// The window has this size, and the game fills it as far as its shape allows.
    static void expect_picture(int width, int height) {
        struct {
            int width = 0, height = 0, picture_width = 0, picture_height = 0; // without a border of one colour
        } seen;
        // The answer looks like "1280x960 1168x864+56+56": the size of the window, then the box
        // that remains when a border of one colour is cut off. The scan stops after the second
        // size and leaves out the place.
        const auto is_good = [&](const std::string& answer) {
            std::sscanf(answer.c_str(), "%dx%d %dx%d", &seen.width, &seen.height, &seen.picture_width,
                        &seen.picture_height);
            // The window's size must be exact. The picture only has to be larger than four fifths
            // of it, as the game leaves a border: over 1024 x 768 in a window of 1280 x 960.
            return seen.width == width && seen.height == height && seen.picture_width > width * 4 / 5 &&
                   seen.picture_height > height * 4 / 5;
        };
        // Resizing and drawing take a while after a key or command, so the screenshot is repeated
        // until it fits. The check below judges the last answer, as it may not have fitted in
        // time.
        const std::string answer = ask_until(is_good, "import -silent -window $WINDOW -format '%wx%h %@' info:-");
        EXPECT_TRUE(is_good(answer)) << answer << " in place of " << width << 'x' << height;
    }

    // Optional, so that a test can replace it. The old screen is gone before emplace makes the new
    // one.
    std::optional<Screen> screen;
};

/// In a stage that begins without a scene: scenes and the title's demonstrations have black bars.
TEST_F(Window, FollowsThePlayer) {
    // The scripted presses walk through the menu to stage 2, so the test needs no real keys up to
    // there.
    const pid_t program = start_program("KESTRUN_MENUPRESS=menu@1,down@1,down@1,down@1,ok@1,down@1,down@1,ok@1,ok@1 "
                                        "exec program/kestrun >output 2>errors");
    ask_until(something, "grep 'starting stage 2' output");
    expect_picture(1280, 960);
    // The screen has 1600 x 1200. One shortcut goes to full screen and the other comes back, which
    // shows that both work the same switch and that the old size is remembered.
    ask("xdotool key F11");
    expect_picture(1600, 1200);
    ask("xdotool key alt+Return");
    expect_picture(1280, 960);
    // Wider than the game's 4:3, so bars remain at the sides: 500 lines leave room for a picture
    // about 667 wide.
    ask("xdotool windowsize $WINDOW 700 500");
    expect_picture(700, 500);
    // The window must come back with its size and a freshly drawn picture.
    ask("xdotool windowminimize $WINDOW; sleep 1; xdotool windowmap $WINDOW");
    expect_picture(700, 500);

    ask("xdotool key alt+F4");
    // No signal was sent, so the program has ended by itself after the key.
    EXPECT_EQ(wait_for_end(program), 0);
    EXPECT_EQ(read_text_file("errors"), "");
}

/// The title reaches into the border of the picture, which only the first frames of a stage clear.
TEST_F(Window, MayBeOutOfSightWhileAStageBegins) {
    // Compares the box as "width x height + left + top" exactly. Anything left over outside the
    // stage's picture makes it larger.
    const auto expect_edges = [](const std::string& wanted) { // of what isn't black
        const auto is_wanted = [&](const std::string& edges) { return edges == wanted; };
        EXPECT_EQ(ask_until(is_wanted, "import -silent -window $WINDOW -format %@ info:-"), wanted);
    };
    const pid_t program = start_program("KESTRUN_AUTOPRESS=start@3,start@7 KESTRUN_JUMP=2@14 "
                                        "exec program/kestrun >output 2>errors");
    expect_edges("1280x960+0+0");
    // Must come before the jump to the stage, so that its first frames fall into the time out of
    // sight.
    ask("xdotool windowminimize $WINDOW");
    ask_until(something, "grep 'starting stage 2' output");
    // Gives those first frames time to pass before the window returns.
    std::this_thread::sleep_for(std::chrono::seconds(2));
    ask("xdotool windowmap $WINDOW");
    // The stage leaves 56 black columns on the left and on the right, 56 rows above and 960 - 56 -
    // 864 = 40 below. Remains of the title in the border would bring back 1280x960+0+0.
    expect_edges("1168x864+56+56");
    kill(program, SIGTERM);
    EXPECT_EQ(wait_for_end(program), 0);
}

TEST_F(Window, FitsIntoASmallScreen) {
    // Takes the place of the fixture's large screen before the program starts. The usual 960 lines
    // don't fit into 768.
    screen.emplace("1366x768");
    const pid_t program = start_program("exec program/kestrun >output 2>errors");
    const auto fits = [](const std::string& edges) { // of the whole window, with its frame
        // These values don't pass, so an empty or unreadable answer counts as a window that
        // doesn't fit.
        int top = -1, bottom = 1000;
        std::sscanf(edges.c_str(), "%d %d", &top, &bottom);
        // Nothing may stick out above or below, but the window shall also use the height: fewer
        // than 28 of the 768 lines may stay free beneath it.
        return top >= 0 && bottom > 740 && bottom <= 768;
    };
    // With -frame the numbers are those of the window manager's frame, title bar included. The awk
    // script prints its top and its bottom, which is top plus height.
    const std::string edges = ask_until(fits, "xwininfo -frame -id $WINDOW | awk '/Absolute.*Y:/ {top = $NF} "
                                              "/Height:/ {print top, top + $NF}'");
    EXPECT_TRUE(fits(edges)) << edges;
    kill(program, SIGTERM);
    EXPECT_EQ(wait_for_end(program), 0);
}

/// With the keyboard and the mouse of the screen.
TEST_F(Window, TheGameStandsStillBehindItsMenu) {
    const pid_t program = start_program("KESTRUN_DEBUG= KESTRUN_AUTOPRESS=l@0.1 exec program/kestrun >output 2>errors");
    ask_until(something, "grep 'all scripted presses are played' output"); // before its first step a game has no menu
    const auto is_drawn = [](bool wanted) {                                // by the display lists of the last second
        // An empty answer means that there is no statistics line yet, which proves neither drawing
        // nor standing still.
        const auto good = [&](const std::string& lists) { return !lists.empty() && (lists != "0") == wanted; };
        // Takes the number after "gfx" from the latest statistics line. The outer call tests the
        // last answer once more, in case it never became the wanted one.
        return good(ask_until(good, "sed -n 's/^.stats.* gfx \\([0-9]*\\) .*/\\1/p' output | tail -n 1"));
    };
    EXPECT_TRUE(is_drawn(true));
    ask("xdotool key Escape");
    EXPECT_TRUE(is_drawn(false));

    // A row of the first page and one behind it. The place is that of a window of 1280 x 960. Once it is wide, another
    // row is there.
    ask("xdotool mousemove --window $WINDOW 200 280 click 1; sleep 0.5");
    // This click switches the widescreen setting on, and the menu is laid out anew for it.
    ask("xdotool mousemove --window $WINDOW 200 400 click 1");
    // Waits for the file rather than for the picture, because the program is killed next.
    ask_until(something, "grep 'widescreen.*true' program/settings.json");
    // Time for a second, unwanted change to reach the file if the click had an effect on the new
    // row as well.
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    // SIGKILL leaves the program no chance to write anything at its end. What the file holds was
    // written while it ran.
    kill(program, SIGKILL);
    EXPECT_EQ(wait_for_end(program), 128 + SIGKILL);
    const std::string settings = read_text_file("program/settings.json");
    EXPECT_NE(settings.find("\"widescreen\": true"), std::string::npos);
    EXPECT_NE(settings.find("\"integer_scale\": false"), std::string::npos) << "the click counts twice";
}

TEST_F(Window, MenusLeadToStagesAndOut) {
    const pid_t program = start_program("KESTRUN_MENUPRESS=menu@1,down@1,down@1,down@1,ok@1,ok@1,ok@1 " // Stages
                                        "exec program/kestrun >output 2>errors");
    EXPECT_NE(ask_until(something, "grep 'starting stage 0' output"), "");
    // These keys go to the focused window: Escape opens the menu, and the rest leads to its entry
    // for quitting. The exit status below then comes without any signal.
    ask("xdotool key Escape Up Return Return"); // Quit
    EXPECT_EQ(wait_for_end(program), 0);
}

/// The examples of docs/mods as their readers build them, first in a folder and then in a zip file. The one for the
/// console's processor needs a compiler of its own, so only the long run has it.
TEST_F(Window, PlaysWithMods) {
    namespace fs = std::filesystem;
    const fs::path examples = source_path("docs/mods"), folder = "program/mods/mod";
    const struct {
        const char *id, *says;
        // Fills the empty folder with a finished mod, by copying and compiling or by the example's
        // own build script.
        std::function<void()> build;
    } mods[]{
        {"tinted_pictures", "pictures in 100 frames",
         [&] {
             fs::copy_file(examples / "tinted_pictures/mod.json", folder / "mod.json");
             compile_mod(examples / "tinted_pictures/code.cpp", folder / "code.so");
         }},
        {"swaying_pictures", "begin to sway",
         [&] {
             const std::string make = examples / "console_code/make";
             ASSERT_EQ(run_command(make + ' ' + folder.string()).exit_code, 0);
         }},
    };
    for (const auto& [id, says, build] : mods) {
        // The id is a plain character pointer, so one side is made a std::string to compare the
        // text.
        const bool is_console_code = id == std::string("swaying_pictures");
        if (is_console_code && !std::getenv("KESTRUN_LONG_TESTS")) continue;
        // Clears away the mod of the round before, which would otherwise be found next to this
        // one.
        fs::remove_all("program/mods");
        fs::create_directories(folder);
        build();
        write_text_file("program/mods.json", std::string(R"({"enabled_mods": [")") + id + "\"]}");
        // The folder has to come first: the second round packs its files and then deletes it, so
        // that only the zip file can be what the program loads.
        for (const bool is_zip : {false, true}) {
            SCOPED_TRACE(id + std::string(is_zip ? ".zip" : ""));
            if (is_zip) {
                ZipFile zip;
                // Stores files under their bare names, so mod.json lies at the top of the zip file
                // as it did in the folder.
                for (const auto& file : fs::directory_iterator(folder))
                    zip.add(file.path().filename(), read_text_file(file.path()));
                const std::vector<u8> bytes = zip.bytes();
                write_text_file("program/mods/mod.zip", {bytes.begin(), bytes.end()});
                fs::remove_all(folder);
            }
            const pid_t program = start_program("exec program/kestrun >output 2>errors");
            const std::string line = ask_until(something, ("grep '" + std::string(says) + "' output").c_str());
            // The line has to begin with the mod's own id, so it can't come from anything else
            // that prints the same words.
            EXPECT_EQ(line.find("[mods] " + std::string(id)), 0u) << line;
            // The space in front matters: " 0 pictures" is refused, while "10 pictures" is fine.
            EXPECT_EQ(line.find(" 0 pictures"), line.npos) << line;
            kill(program, SIGTERM);
            EXPECT_EQ(wait_for_end(program), 0);
            EXPECT_FALSE(fs::exists("program/mods.starting")) << "the player has ended it, not the mod";
            EXPECT_EQ(read_text_file("errors"), "");
        }
    }
}

TEST_F(Window, StartsAfreshWithTheModThatWasTurnedOn) {
    // The code only has to load, so a single variable is enough. No mods.json turns the mod on,
    // which is left to the presses in the menu.
    make_native_mod("program/mods/greeter", "kestrun", R"("native": {"library": "code"})", "int nothing;");
    const pid_t program = start_program("KESTRUN_MENUPRESS=menu@1,down@1,down@1,down@1,down@1,ok@1,ok@1," // the mod
                                        "right@1,back@1,up@1,ok@1,ok@1 exec program/kestrun >output 2>errors");
    // The dot matches any character and stands for the bracket in "[mods] loading greeter".
    EXPECT_NE(ask_until(something, "grep 'mods. loading greeter' output"), "");
    kill(program, SIGTERM);
    EXPECT_EQ(wait_for_end(program), 0);
    EXPECT_EQ(read_text_file("errors"), "");
}

/// On both sides of each routine runs a function that spoils the registers it gets. The game must not notice.
TEST_F(Window, PlaysWithAHookAtEveryRoutine) {
    // Becomes the list of hooks for the mod's manifest, with two for each function of the game:
    // one before it and one after.
    std::string hooks;
    for (const trelix::SectionEntry& section : game::sections())
        for (const trelix::FunctionEntry& function : std::span(section.functions, section.function_count)) {
            // A pair takes 101 characters with its separator, so it fits. Longer names in the form
            // would need more room.
            char two[160];
            constexpr const char* form =
                R"(%s{"at": "0x%08X", "function": "spoil"}, {"at": "0x%08X", "function": "spoil", "after": true})";
            const u32 address = section.ram + function.offset;
            // The comma stands in front of all pairs but the first, as JSON allows none after the
            // last.
            std::snprintf(two, sizeof two, form, hooks.empty() ? "" : ",\n", address, address);
            hooks += two;
        }
    // Spoils all but two general registers: number 0, which is always zero on a MIPS processor,
    // and 29, the stack pointer. All the floating-point registers are overwritten too.
    make_native_mod("program/mods/spoiler", "kestrun", R"("native": {"library": "code", "hooks": [)" + hooks + "]}",
                    R"(void spoil(uint8_t* m, trelix_context* c) {
                           for (int i = 1; i < 32; ++i) if (i != 29) c->r[i] = 12345;
                           for (int i = 0; i < 32; ++i) c->f[i].d = -1;
                       })");
    write_text_file("program/mods.json", R"({"enabled_mods": ["spoiler"]})");
    const pid_t program = start_program("KESTRUN_JUMP=0@1 KESTRUN_AUTOPRESS=l@3 exec program/kestrun >output 2>errors");
    // The press is due after the jump to stage 0, so reaching it shows that the game went on
    // running with the hooks in place.
    EXPECT_NE(ask_until(something, "grep 'all scripted presses are played' output"), "");
    // Proves that the mod was really there and the stage began. Otherwise a run without any hooks
    // would pass as well.
    EXPECT_NE(read_text_file("output").find("[mods] loading spoiler"), std::string::npos);
    EXPECT_NE(read_text_file("output").find("[levels] starting stage 0"), std::string::npos);
    kill(program, SIGTERM);
    EXPECT_EQ(wait_for_end(program), 0);
    EXPECT_EQ(read_text_file("errors"), "");
}

TEST_F(Window, FillsTheScreenWhenAskedTo) {
    const pid_t program = start_program("exec program/kestrun --fullscreen --developer >output 2>errors");
    expect_picture(1600, 1200);
    // The option holds for this run alone. The file must keep the player's own choice, although
    // the window fills the screen.
    EXPECT_NE(read_text_file("program/settings.json").find("\"window_mode\": \"Windowed\""), std::string::npos);
    kill(program, SIGTERM);
    EXPECT_EQ(wait_for_end(program), 0);
    EXPECT_EQ(read_text_file("errors"), "");
}

/// Wayland tells nobody that a window is out of sight, as all are while the desktop sleeps. It just takes no pictures.
TEST_F(Window, GoesOnWhileWaylandSleeps) {
    if (ask("command -v weston").empty()) GTEST_SKIP() << "needs weston, which ./test --long installs";
    // Wayland programs look for the socket named by WAYLAND_DISPLAY in this folder. Here both are
    // the test's own, so they can't reach a desktop that is already running.
    setenv("XDG_RUNTIME_DIR", std::filesystem::current_path().c_str(), 1);
    setenv("WAYLAND_DISPLAY", "desktop", 1);
    // Weston itself runs as a window on the test's screen and falls asleep after 5 seconds without
    // input. With setpriv it gets SIGTERM should the test die first.
    const pid_t desktop =
        start("exec setpriv --pdeathsig TERM weston --no-config --backend=x11-backend.so --use-pixman "
              "--socket=desktop --idle-time=5 >weston 2>&1");
    // The socket appears in the current directory once weston is ready. A program started before
    // that would find no desktop.
    ask_until(something, "ls desktop");
    // Uses start and not start_program: xdotool looks for X11 windows and wouldn't find one inside
    // weston.
    const pid_t program = start("SDL_VIDEODRIVER=wayland KESTRUN_DEBUG= exec program/kestrun >output 2>errors");
    const auto is_drawn = [](const std::string& pictures) { return !pictures.empty() && pictures != "0"; };
    constexpr const char* pictures = "sed -n 's/^.stats.* vi \\([0-9]*\\) .*/\\1/p' output | tail -n 1"; // a second
    EXPECT_TRUE(is_drawn(ask_until(is_drawn, pictures)));

    // Another window, which draws whenever it is asked to and tells so, hears nothing any more.
    const pid_t other = start("WAYLAND_DEBUG=1 exec weston-simple-shm >other 2>&1");
    // The other program logs each message it exchanges. A log that doesn't grow for a second means
    // that the desktop has stopped asking for pictures.
    EXPECT_NE(ask_until(something, "size=$(stat -c %s other); sleep 1; [ $size = $(stat -c %s other) ] && echo asleep"),
              "");
    // Long enough for the latest statistics line to cover a second spent wholly asleep. It is then
    // read once, without waiting for a better one.
    std::this_thread::sleep_for(std::chrono::seconds(3));
    EXPECT_TRUE(is_drawn(ask(pictures)));

    // The program ends first, while its desktop still runs. The other way round it would lose its
    // connection and couldn't show an orderly exit.
    kill(program, SIGTERM);
    EXPECT_EQ(wait_for_end(program), 0);
    for (const pid_t process : {other, desktop}) {
        kill(process, SIGTERM);
        waitpid(process, nullptr, 0);
    }
}
