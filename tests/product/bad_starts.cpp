/// The real program where nothing can be written, and with mods that keep it from starting. The player gets to play.
#include "tests/product/own_program.hpp"
#include "tests/support/native_mod.hpp"
#include "tests/support/screen.hpp"

#include <gtest/gtest.h>

#include <optional>

namespace fs = std::filesystem;

// Each test runs a prepared copy of the program on a screen of its own. It adds a mod, starts the
// program with its messages going to the files output and errors, drives it by key presses until a
// stage begins, ends it by a signal and counts what it complained about.
class BadStarts : public testing::Test {
protected:
    void SetUp() override {
        if (has_address_sanitizer) GTEST_SKIP() << "messages come from a forked process, where its allocator may hang";
        prepare_own_program();
        fs::copy_file(sample_cartridge_path(), "program/sample.z64");
        setenv("KESTRUN_LEVELLOG", "", 1);
        setenv("HOME", "/none", 1); // other users may not enter it
        // Created here and not with the fixture, so that a skipped test opens no screen.
        screen.emplace();
    }

    /// A mod that is turned on.
    static void add_mod(const std::string& native, const std::string& code) {
        // The text in native is put inside the "native" object right after the library, so unless
        // it is empty it has to begin with a comma.
        make_native_mod("program/mods/culprit", "kestrun", R"("native": {"library": "code")" + native + "}", code);
        write_text_file("program/mods.json", R"({"enabled_mods": ["culprit"]})");
    }

    // The redirection empties both files, so they hold only the messages of the latest start.
    // Commands begin with exec so that the process returned is the program itself and gets the
    // signal sent by end().
    static pid_t start_program(const std::string& command) { return start("exec >output 2>errors; " + command); }

    /// Closes all messages and goes through the title and the menus, by the same key.
    static void expect_to_reach_a_stage() {
        // Return is pressed only while grep finds nothing, so the keys stop once the stage is
        // logged. The dot after "levels" stands for the closing bracket.
        constexpr const char* command = "grep -m 1 'levels. gameplay 1' output || xdotool key Return";
        if (ask_until(something, command).empty()) ask_until(something, command); // a busy machine's second chance
        EXPECT_NE(read_text_file("output").find("[levels] gameplay 1"), std::string::npos) << read_text_file("errors");
    }

    // A result of 0 means that the program caught SIGTERM and left in an orderly way; killed by
    // it, it would give 128 + 15 = 143.
    static int end(pid_t program) {
        kill(program, SIGTERM);
        int status;
        waitpid(program, &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
    }

    static size_t count_errors(const std::string& text) {
        const std::string errors = read_text_file("errors");
        size_t count = 0;
        for (size_t at = 0; (at = errors.find(text, at)) != errors.npos; ++at) ++count;
        return count;
    }

    static constexpr const char* nothing_is_kept = "so neither saves nor settings will be kept";
    std::optional<Screen> screen;
};

TEST_F(BadStarts, InAReadOnlyFolder) {
    // File permissions don't hold root back, so a test run by root starts the program as another
    // user. For an ordinary user the prefix is empty.
    const std::string as_user = // who may not read a graphics driver that is root's own
        geteuid() == 0 ? "env -u VK_ICD_FILENAMES -u VK_LAYER_PATH -u LD_LIBRARY_PATH "
                         "setpriv --reuid=65534 --regid=65534 --clear-groups "
                       : "";
    if (run_command(as_user + "true 2>&1").exit_code != 0) GTEST_SKIP() << "root can't become an ordinary user here";
    add_mod("", "int nothing;");
    // The other user has to pass through the test's own folder to reach the program.
    fs::permissions(".", fs::perms::others_read | fs::perms::others_exec, fs::perm_options::add);
    ASSERT_EQ(run_command("chmod -R a+rX,a-w program").exit_code, 0);

    const pid_t program = start_program("exec " + as_user + "program/kestrun");
    expect_to_reach_a_stage();
    EXPECT_EQ(end(program), 0);
    EXPECT_EQ(count_errors(nothing_is_kept), 1u);
    EXPECT_EQ(count_errors("The game starts without mods"), 1u) << "should one fail, nobody would remember";
    run_command("chmod -R u+w program"); // so that it can be removed
}

TEST_F(BadStarts, OnAFullDisk) {
    // unshare gives the command its own mounts and lets it act as root there, so the small disk is
    // out of sight for the rest of the system and goes away with the program.
    if (run_command("unshare -rm true 2>&1").exit_code != 0) GTEST_SKIP() << "nobody can mount a small disk here";
    // The library builds but lacks the function it promises, so the mod fails while loading.
    add_mod(R"(, "exports": ["missing"])", "int nothing;");
    // The disk has 1000 KiB more than the program needs, and cat fills them up. cat ends with an
    // error when the disk is full, so a semicolon and not && has to lead on to the program. The
    // single quotes leave the size to be worked out by the inner shell.
    const pid_t program = start_program("exec unshare -rm sh -c '"
                                        "size=$(du -sk program | cut -f 1) && mkdir disk && "
                                        "mount -t tmpfs -o size=$((size + 1000))k none disk && cp -r program/. disk && "
                                        "cat /dev/zero >disk/rest; exec disk/kestrun'");
    expect_to_reach_a_stage();
    EXPECT_EQ(end(program), 0);
    EXPECT_EQ(count_errors(nothing_is_kept), 1u);
    EXPECT_EQ(count_errors("The culprit: Its library lacks a function (missing)"), 1u) << "and not at each new start";
}

TEST_F(BadStarts, WithAModThatHangs) {
    add_mod(R"(, "hooks": [{"at": "0x80073600", "function": "hang"}])",
            "void hang(uint8_t* m, trelix_context* c) { for (;;) {} }");
    pid_t program = start_program("exec program/kestrun");
    // Waits until the game is running, so that the signal meets the hanging mod and not a program
    // that is still starting.
    ASSERT_NE(ask_until(something, "grep 'first audio task' output"), "");
    std::this_thread::sleep_for(std::chrono::seconds(5)); // as long as a player may wait before he closes the window
    EXPECT_EQ(end(program), 0);

    // The second start must remember that the first never got going. It begins a new errors file,
    // so the count below is of this start alone.
    program = start_program("exec program/kestrun");
    expect_to_reach_a_stage();
    EXPECT_EQ(end(program), 0);
    EXPECT_EQ(count_errors("This time it starts without them"), 1u);
}

TEST_F(BadStarts, TheMenuOpensWhateverTheGameDoes) {
    // The game's routine at this address is replaced by one that returns at once, so the game
    // lacks its work while the program itself runs on.
    add_mod(R"(, "replacements": {"0x80073600": "nothing"})", "void nothing(uint8_t* m, trelix_context* c) {}");
    const pid_t program = start_program("exec program/kestrun");
    ASSERT_NE(ask_until(something, "grep 'first audio task' output"), "");
    // The pause between keys gives the menu time to follow each one.
    ask("xdotool key --delay 300 Escape Down Down Down Down Return Return Left Escape Up Return"); // off, and restart
    expect_to_reach_a_stage();
    // The restart has to keep the process number, because the signal goes to the one from the
    // first start.
    EXPECT_EQ(end(program), 0);
    // Turning the mod off must have been written to the file, or the restarted program would load
    // it again.
    EXPECT_EQ(read_text_file("program/mods.json").find("culprit"), std::string::npos);
    EXPECT_EQ(read_text_file("errors"), "");
}
