/*
 * Runs real programs such as printf, sh and cat and checks their exit codes, their output and,
 * where something can't start, errno. The helper looks a program up on the path and runs it to its
 * end. Descriptors are planted in this process to see whether a new program inherits them. The
 * restart test forks first, so that only the child is replaced.
 */
#include "platform/process.hpp"

#include "platform/folders.hpp"
#include "tests/platform/variable.hpp"

#include <cerrno>
#include <fcntl.h>
#include <fstream>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

/// A descriptor that a new program would inherit.
constexpr int left_open = 77;

// Both value() calls throw on an empty result, so a missing tool ends the test as a failure and
// isn't taken for a program's answer.
static platform::Finished run(const char* program, const std::vector<std::string>& arguments) {
    return platform::run(platform::find_program(program).value(), arguments).value();
}

TEST(Process, ArgumentsArriveAsTheyAre) {
    const std::vector<std::string> arguments{"",        "two words", "'\"`", "$HOME $(id) ; *", "line\nline\n",
                                             "\\n\xFF", "--help"};
    // printf uses its format again while arguments are left, so each one comes out followed by a
    // bar, and even the empty one shows.
    std::vector<std::string> all{"%s|"};
    all.insert(all.end(), arguments.begin(), arguments.end());
    std::string expected;
    for (const std::string& argument : arguments) expected += argument + '|';

    const platform::Finished finished = run("printf", all);
    EXPECT_EQ(finished.exit_code, 0);
    EXPECT_EQ(finished.output, expected);
}

TEST(Process, TellsHowAProgramEnded) {
    EXPECT_EQ(run("sh", {"-c", "exit 42"}).exit_code, 42);
    // A death by signal is told as a shell does it: 128 + 9 gives 137 for SIGKILL.
    EXPECT_EQ(run("sh", {"-c", "kill -KILL $$"}).exit_code, 128 + SIGKILL);
    EXPECT_EQ(platform::run("/missing", {}), std::nullopt);
    EXPECT_EQ(errno, ENOENT);
}

TEST(Process, AProgramGetsNothingButItsArguments) {
    dup2(STDERR_FILENO, left_open);
    // dup2 leaves the copy without close-on-exec, so a plain fork and exec would pass it on; test
    // exits with 1 because the descriptor isn't there.
    EXPECT_EQ(run("test", {"-e", "/proc/self/fd/" + std::to_string(left_open)}).exit_code, 1);
    close(left_open);

    const int own_input = dup(STDIN_FILENO);
    // Standard input now has something to read, which cat would print if it inherited it.
    dup2(open("/proc/self/cmdline", O_RDONLY), STDIN_FILENO);
    EXPECT_EQ(run("cat", {}).output, "");
    dup2(own_input, STDIN_FILENO);
}

TEST(Process, TakesMoreOutputThanAPipeHolds) {
    // If the output were read only after the exit, head would block on the full pipe and neither
    // side would go on.
    EXPECT_EQ(run("head", {"-c", "1000000", "/dev/zero"}).output, std::string(1'000'000, '\0'));
}

TEST(Process, FindsOnlyProgramsOnThePath) {
    fs::create_directories("a/game");
    fs::create_directory("b");
    fs::create_directory("c");
    std::ofstream("b/game") << "not executable";
    std::ofstream("c/game") << "#!/bin/sh\n";
    fs::permissions("c/game", fs::perms::owner_all);
    // The candidates fail in turn: no such folder, a folder named game, a file that can't be
    // executed. Only c/game is left.
    const Variable path("PATH", "missing:a:b:c");
    EXPECT_EQ(platform::find_program("game"), "c/game");
    EXPECT_EQ(platform::find_program("gam"), std::nullopt);
    EXPECT_EQ(platform::find_program(""), std::nullopt);
}

/// Runs twice: the restarted program comes here again, with a variable set.
TEST(Process, RestartsItselfWithTheArgumentsGiven) {
    const std::vector<std::string> arguments{"any name", "--gtest_filter=Process.RestartsItselfWithTheArgumentsGiven",
                                             "", "two\nlines"};
    if (std::getenv("RESTARTED")) {
        EXPECT_EQ(platform::command_line(), arguments);
        EXPECT_EQ(fcntl(left_open, F_GETFD), -1);
        // Without this return the restarted program would fork and restart again without end.
        return;
    }
    const pid_t child = fork();
    if (child == 0) {
        dup2(STDERR_FILENO, left_open);
        setenv("RESTARTED", "1", 1);
        platform::replace_process(arguments);
        // Reached only when the replacement fails; 99 then breaks the parent's check for 0, and
        // _exit keeps the child from running the rest of the tests.
        _exit(99);
    }
    int status;
    ASSERT_EQ(waitpid(child, &status, 0), child);
    EXPECT_TRUE(WIFEXITED(status));
    EXPECT_EQ(WEXITSTATUS(status), 0);
}

TEST(Process, AFailedRestartLosesNothing) {
    dup2(STDERR_FILENO, left_open);
    EXPECT_FALSE(platform::replace_process({"name", std::string(10'000'000, 'x')})); // longer than the kernel takes
    EXPECT_EQ(errno, E2BIG);
    // A descriptor closed ahead of the failed exec would be missing here.
    EXPECT_NE(fcntl(left_open, F_GETFD), -1);
    close(left_open);
}
