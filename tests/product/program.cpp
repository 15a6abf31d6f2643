#include "product/program.hpp"

#include "platform/files.hpp"
#include "tests/product/own_program.hpp"
#include "tests/support/checkout.hpp"
#include "tests/support/screen.hpp"

#include <sstream>

namespace fs = std::filesystem;

// Lays out files in the current folder, so a test has to be in the right one before it calls these
// helpers.
class Program : public testing::Test {
protected:
    /// Makes a cartridge with the given name, or a folder when it ends in a slash. Only names with "wrong" in them hold
    /// something else than the game's cartridge.
    static void make(const fs::path& name) {
        if (name.has_parent_path()) fs::create_directories(name.parent_path());
        // A name such as "program/folder.z64/" has no last part, and its folders have just been
        // made.
        if (!name.has_filename()) return;
        fs::copy_file(sample_cartridge_path(), name);
        // The change is at the end, so the file still begins like the real cartridge.
        if (name.string().find("wrong") != std::string::npos) std::ofstream(name, std::ios::app) << "changed";
    }

    /// Puts a program for dialogs in front of the system's. Its answers, one a line, are the files that the player
    /// picks each time; then the player cancels. Message boxes may come to it too.
    static void make_dialog(const std::string& answers) {
        write_text_file("answers", answers);
        // Each file dialog leaves an empty line in "opened", to be counted later, and uses up one
        // answer. Without an answer the last test fails, so the script prints nothing and ends
        // with 1, as after a cancel. Calls for anything else end at once and aren't counted.
        write_text_file("dialogs/zenity", "#!/bin/sh\n"
                                          "[ \"$1\" = --file-selection ] || exit 0\n"
                                          "echo >>opened\n"
                                          "answer=$(head -n 1 answers); sed -i 1d answers\n"
                                          "[ -n \"$answer\" ] && echo \"$answer\"\n");
        fs::permissions("dialogs/zenity", fs::perms::owner_all);
        // The folder is relative, so the script is found only by a program started from here.
        setenv("PATH", "dialogs:/usr/bin:/bin", 1);
    }
};

// The codes are 0 when a cartridge is ready for the launcher, 1 when one was found but the game
// can't draw, and 2 when there is none to use or, with --prepare, its copy can't be stored. Each
// case gets a fresh folder, because a copy stored by one would be found by the next.
TEST_F(Program, EndsWithTheCodeThatTellsWhy) {
    constexpr const char* checking = "progress 0.1 Checking your ROM\n";
    constexpr const char* ready = "progress 1 Your ROM is ready\n";
    constexpr const char* started = "The game needs Vulkan to draw."; // which no machine has without a screen
    constexpr const char* not_found = "Kestrun - Grelmark (USA) ROM not found.\n\nPlace your big-endian .z64 ROM next "
                                      "to the executable, or run with --rom <path>.\n";
    constexpr const char* wrong_file = "That file isn't a Kestrun - Grelmark (USA) ROM.";
    constexpr const char* unusable = "[kestrun] no usable ROM\n";
    // Files are separated by spaces and handed to make() one by one, so their names can't hold
    // spaces. An empty error means that standard error has to stay empty.
    const struct {
        const char* files;
        const char* command;
        int exit_code;
        std::string output;
        const char* error; // how standard error begins
        const char* answers = "";
        int dialogs = 0;
    } cases[]{
        // The launcher's check.
        {"", "program/kestrun --prepare", 2, checking, unusable},
        {"program/a.z64", "program/kestrun --prepare", 0,
         checking + std::string("[kestrun] using ROM ./program/a.z64\n") + ready, ""},
        {"program/a.z64", "program/kestrun --prepare >first; rm program/a.z64; program/kestrun --prepare", 0,
         checking + std::string(ready), ""},
        {"program/a.z64 wrong.bin", "program/kestrun --prepare --rom wrong.bin", 2, checking, unusable},
        {"", "TRELIXLAUNCHER_MODE=bigpicture program/kestrun", 2, "", unusable},

        // Where cartridges are looked for.
        {"program/folder.z64/ program/wrong.z64 a.Z64", "program/kestrun", 1, "[kestrun] using ROM ./a.Z64\n", started},
        {"rom/a.z64", "program/kestrun", 1, "[kestrun] using ROM ./rom/a.z64\n", started},
        {"a.bin b.bin", "program/kestrun --rom a.bin --rom b.bin", 1, "[kestrun] using ROM b.bin\n", started},
        {"wrong.bin rom/a.z64", "program/kestrun --rom wrong.bin", 1, "[kestrun] using ROM ./rom/a.z64\n", started},
        {"Zoë's-$(touch-x)", "program/kestrun --rom \"Zoë's-\\$(touch-x)\"", 1,
         "[kestrun] using ROM Zoë's-$(touch-x)\n", started},

        // A folder lies where the copy belongs. The game can do without one, a launcher's next start may not.
        {"program/kestrun.us.z64/ a.z64", "program/kestrun", 1, "", "Couldn't store the cartridge as "},
        {"program/kestrun.us.z64/ a.z64", "program/kestrun --prepare", 2, checking, "Couldn't store the cartridge as "},

        // The player is asked.
        {"", "program/kestrun --rom", 2, "", not_found, "", 1},
        {"", "TRELIXLAUNCHER_MODE=BigPicture program/kestrun", 2, "", not_found, "", 1},
        {"a.bin wrong.bin", "program/kestrun", 1, "[kestrun] using ROM a.bin\n", wrong_file, "wrong.bin\na.bin\n", 2},
        {"", "PATH=/none program/kestrun", 2, "", not_found},

        // Whoever reads what it prints ends first.
        {"a.z64", "{ sleep 0.3; program/kestrun; echo $? >code; } | true; exit $(cat code)", 1, "", started},

        // Options that change nothing here are no mistake.
        {"a.z64", "program/kestrun --fullscreen --developer --console", 1, "[kestrun] using ROM ./a.z64\n", started},
    };
    const fs::path home = fs::current_path();
    for (const auto& [files, command, exit_code, output, error, answers, dialogs] : cases) {
        SCOPED_TRACE(command);
        // The case before ended inside "case", which has to be left before it is removed by its
        // relative name.
        fs::current_path(home);
        fs::remove_all("case");
        fs::create_directories("case/dialogs");
        fs::current_path("case");
        prepare_own_program();
        std::istringstream names(files);
        for (std::string name; names >> name;) make(name);
        make_dialog(answers);

        // The redirection holds for the whole command line, so the output has standard output
        // alone.
        const platform::Finished finished = run_command("exec 2>errors; " + std::string(command));
        EXPECT_EQ(finished.exit_code, exit_code);
        EXPECT_EQ(finished.output, output);
        const std::string errors = read_text_file("errors");
        EXPECT_EQ(errors.substr(0, std::string(error).size()), error);
        EXPECT_EQ(errors.empty(), *error == '\0') << errors;
        // One line for each dialog. Without a dialog there is no such file, and that has to read
        // as empty.
        EXPECT_EQ(read_text_file("opened"), std::string(std::size_t(dialogs), '\n'));
    }
}

TEST_F(Program, PrintsWhereSomebodyReadsOrIntoTheLog) {
    // Output to a pipe or a file has a reader; /dev/null and closed streams don't. TRELIXLAUNCHER
    // sends it into the log even when set to nothing, unless --console, --prepare or
    // KESTRUN_DEBUG, again even empty, is there too.
    const struct {
        const char* command;
        bool into_log;
    } cases[]{
        {"program/kestrun", false},
        {"program/kestrun >output; cat output", false},
        {"program/kestrun >/dev/null", true},
        {"program/kestrun >&- 2>&- <&-", true},
        {"program/kestrun >/dev/null --console", false},
        {"TRELIXLAUNCHER= program/kestrun", true},
        {"TRELIXLAUNCHER=1 program/kestrun --console", false},
        {"TRELIXLAUNCHER=1 KESTRUN_DEBUG= program/kestrun", false},
        {"TRELIXLAUNCHER=1 program/kestrun --prepare", false},
    };
    prepare_own_program();
    make("a.z64");
    for (const auto& [command, into_log] : cases) {
        SCOPED_TRACE(command);
        fs::remove_all("program/logs");
        // With a stored copy the program wouldn't print which ROM it uses, and the check below
        // looks for that line.
        fs::remove("program/kestrun.us.z64");
        run_command("exec 2>errors; " + std::string(command));
        const std::string log = read_text_file("program/logs/kestrun.log");
        EXPECT_EQ(log.starts_with("[kestrun] using ROM "), into_log) << log;
        EXPECT_EQ(log.find("The game needs Vulkan") != std::string::npos, into_log) << log;
    }

    run_command("TRELIXLAUNCHER=1 program/kestrun");
    const std::string last = read_text_file("program/logs/kestrun.log");
    // The copy is removed so that this run logs the ROM line, which the run before didn't.
    // Otherwise the two logs could be equal and the last check would prove nothing.
    run_command("rm program/kestrun.us.z64; TRELIXLAUNCHER=1 program/kestrun");
    EXPECT_EQ(read_text_file("program/logs/kestrun.previous.log"), last);
    EXPECT_NE(read_text_file("program/logs/kestrun.log"), last);
}

TEST_F(Program, SharesItsFolderWithNobody) {
    prepare_own_program();
    make("a.z64");
    ASSERT_TRUE(platform::lock_file("program/.lock")); // as another one does
    fs::create_directory("program/logs");
    write_text_file("program/logs/kestrun.log", "its log\n");
    // The second program must leave the first one's files alone: the list shows no stored copy and
    // no previous log, and the log keeps its text. Its message goes to the output although
    // TRELIXLAUNCHER is set, and PATH=/none keeps dialogs away from this one command.
    const platform::Finished finished = run_command("TRELIXLAUNCHER= PATH=/none program/kestrun 2>&1; echo $?; "
                                                    "ls program program/logs; cat program/logs/kestrun.log");
    EXPECT_EQ(finished.output, "Kestrun is already running from this folder:\n./program\n\n"
                               "Please close it first. Two at once would lose each other's saves.\n1\n"
                               "program:\nkestrun\nlogs\n\nprogram/logs:\nkestrun.log\nits log\n");
}

/// Stands before the system's Vulkan. Its devices are lost with the first work that they get.
static void make_vulkan_that_loses_devices() {
    fs::create_directory("losing");
    // Passes every function on but vkQueueSubmit, which answers -4, Vulkan's code for a lost
    // device. It is built as libvulkan.so.1 and itself opens libvulkan.so, a name that the
    // "losing" folder doesn't have, so the search goes on to the system's library.
    write_text_file("losing/vulkan.c", R"(
        #include <dlfcn.h>
        #include <string.h>
        typedef void (*Function)(void);
        static int refuse(void) { return -4; }
        Function vkGetInstanceProcAddr(void* instance, const char* name) {
            void* const vulkan = dlopen("libvulkan.so", RTLD_NOW);
            Function (*get)(void*, const char*) = dlsym(vulkan, "vkGetInstanceProcAddr");
            return strcmp(name, "vkQueueSubmit") ? get(instance, name) : (Function)refuse;
        })");
    EXPECT_EQ(run_command("cc -shared -fPIC losing/vulkan.c -o losing/libvulkan.so.1").exit_code, 0);
}

TEST_F(Program, EndsWithItsErrorBox) {
    prepare_own_program();
    make("a.z64");
    make_vulkan_that_loses_devices();
    // Comes after prepare_own_program(), which removes DISPLAY from the environment.
    const Screen screen;
    const struct {
        const char* fault;
        // Windows with the program's title: the game's and the box, or the box alone.
        int windows;
    } cases[]{
        {"KESTRUN_GFX_API=d3d12", 2},           // while the main thread looks after the window
        {"SDL_VULKAN_LIBRARY=/none/at/all", 1}, // before there is one
        {"LD_LIBRARY_PATH=losing:$LD_LIBRARY_PATH", 2},
    };
    for (const auto& [fault, windows] : cases) {
        SCOPED_TRACE(fault);
        // A box that stayed would keep the output open, and this would wait for it.
        const std::string shown = "xwininfo -root -tree | grep -c '\"Kestrun Trelixed\"'";
        // The program runs in the background while the loop looks every tenth of a second for
        // enough windows. The box waits for a player, so the program is killed at the end, whether
        // or not the box was seen.
        const platform::Finished finished =
            run_command(std::string(fault) + " program/kestrun 2>&1 & for i in $(seq " + std::to_string(most_tries) +
                        "); do [ $(" + shown + ") -ge " + std::to_string(windows) +
                        " ] && echo shown && break; sleep 0.1; done; kill $!; wait $!");
        EXPECT_NE(finished.output.find("shown\n"), std::string::npos) << finished.output;
    }
}

TEST_F(Program, StartsAfreshInPlace) {
    testing::GTEST_FLAG(death_test_style) = "threadsafe"; // the process starts this very test again
    // This block runs twice. The first time it notes its process number, sets a variable and
    // restarts; the second time it finds the note. The number has to be the same, since the
    // program is replaced and not started beside itself, and the variable has to be gone. Then it
    // ends with 42, otherwise with 43.
    EXPECT_EXIT(
        {
            if (fs::exists("process")) {
                const bool same = read_text_file("process") == std::to_string(getpid());
                std::_Exit(same && !std::getenv("KESTRUN_MENUPRESS") ? 42 : 43);
            }
            write_text_file("process", std::to_string(getpid()));
            setenv("KESTRUN_MENUPRESS", "a@1", 1);
            kestrun::restart_program(true);
        },
        testing::ExitedWithCode(42), "");
}

TEST_F(Program, OnlyErrorsOfModsAskForARestart) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    unsetenv("DISPLAY");
    setenv("PATH", "/none", 1); // nothing can show a box, so nobody has to close it
    // The ordinary error comes first, while no earlier box can have left a request behind.
    kestrun::show_error_box("Failed to allocate memory!");
    EXPECT_FALSE(kestrun::take_restart_request());
    kestrun::show_error_box("Error loading mods:\n\na: broken\n");
    EXPECT_TRUE(kestrun::take_restart_request());
}
