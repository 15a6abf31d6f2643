/*
 * Breaks child processes on purpose and compares what the debug handlers print with patterns, then
 * reads the report that a running program prints every second. The crash cases need the handlers
 * installed in the child before it breaks. The periodic report goes through a pipe, since a thread
 * of its own prints it while the test waits. A last test asks for sound and graphics microcode and
 * checks the answers and messages.
 */
#include "product/debug.hpp"

#include "product/game_entry.hpp"
#include "tests/support/guest_machine.hpp"

#include <csignal>
#include <functional>
#include <stdexcept>
#include <thread>
#include <unistd.h>

using namespace kestrun;

// Both the pointer and its target are volatile, so the compiler must carry out each access. The 8
// comes back as the address in the reports.
static volatile int* volatile nowhere = reinterpret_cast<int*>(8);
static volatile bool goes_on = true;

// Each call takes over 10,000 bytes of stack. The volatile flag hides that this never ends, and
// the addition after the call keeps it from becoming a loop.
static int call_itself() {
    volatile char room[10'000] = "";
    return goes_on ? call_itself() + room[0] : 0;
}
// Runs on a thread of its own, which it first notes as a game thread, so the report is tested for
// a stack that isn't the main thread's.
static void fill_stack_of_game_thread() {
    debug_note_game_thread(guest::Ptr<vesperin::OSThread>(0x80001000));
    call_itself();
}

class Debug : public testing::Test {
protected:
    Debug() { setenv("KESTRUN_DEBUG", "", 1); }
};

TEST_F(Debug, ReportsHowTheProgramBroke) {
    // In this style the child starts the program anew instead of going on from a fork, which
    // matters once other threads run.
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    const struct {
        const char* report; // its first line
        void (*break_program)();
        std::function<bool(int status)> ended;
    } cases[]{
        {"\\[crash\\] exception 0000000B at [0-9A-F]{16} \\(write 0000000000000008\\)\n", [] { *nowhere = 1; },
         testing::KilledBySignal(SIGSEGV)},
        {"\\[crash\\] exception 0000000B at [0-9A-F]{16} \\(read 0000000000000008\\)\n",
         [] { static_cast<void>(*nowhere); }, testing::KilledBySignal(SIGSEGV)},
        {"\\[crash\\] exception 0000000B at [0-9A-F]{16}\n", [] { raise(SIGSEGV); }, testing::KilledBySignal(SIGSEGV)},
        {"\\[crash\\] exception 0000000B at [0-9A-F]{16} \\(write [0-9A-F]{16}\\)\n",
         [] { std::thread(fill_stack_of_game_thread).join(); }, testing::KilledBySignal(SIGSEGV)},
        {"\\[crash\\] abort\n", [] { std::abort(); }, testing::ExitedWithCode(3)},
        {"\\[crash\\] std::terminate\n", [] { std::thread([] { throw std::runtime_error(""); }).join(); },
         testing::ExitedWithCode(3)},
    };
    for (const auto& [report, break_program, ended] : cases) {
        // Only the child's standard error is matched, so its standard output is sent there as
        // well. After the first line the pattern wants a later line that names product_tests
        // before a bracket.
        EXPECT_EXIT(
            {
                install_debug_handlers();
                dup2(STDERR_FILENO, STDOUT_FILENO);
                break_program();
            },
            ended, report + std::string("(.*\n)*.*product_tests.*\\["));
    }
}

TEST_F(Debug, PrintsWhatGoesOnEverySecond) {
    // Commas, blanks and semicolons all separate addresses, lower case is accepted, and 80000300,
    // given twice, is printed once.
    setenv("KESTRUN_WATCH", "80000300, 8000030c,80000301,9FFFFFFE,F0000000;80000300", 1);
    static const auto* const machine = new GuestMachine; // stays, as the thread that prints does
    ASSERT_TRUE(machine);
    const guest::Ptr<vesperin::OSThread> first(0x80001000), second(0x80002000);
    // State 3 is printed as "blocked" and the second thread's state 4 as "?", while its fields
    // that aren't set here come out as zeros.
    first->id = 7, first->priority = -1, first->state = 3;
    first->list = guest::Ptr<guest::Ptr<vesperin::OSThread>>(0x80003000);
    second->state = 4;
    // The two words lie in memory as AB CD EF 01 23 45 67 89, so the odd address 80000301 reads
    // CDEF0123, across both.
    guest::store<u32>(guest::host(0x80000300), 0xABCDEF01);
    guest::store<u32>(guest::host(0x80000304), 0x23456789);
    debug_note_game_thread(first);
    debug_note_game_thread(second);

    counters.display_lists = 5;
    counters.screen_updates = 60;
    counters.threads = 2;
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    // A copy of the real output is kept, as the test's own results must go there again after the
    // pipe.
    const int own_output = dup(STDOUT_FILENO);
    dup2(ends[1], STDOUT_FILENO);
    install_debug_handlers();
    std::string printed;
    // Reads byte by byte until the line with "watch" is complete, which takes the five seconds of
    // the report. The search comes first, so back() isn't called on an empty string.
    for (char byte; printed.find("watch") == std::string::npos || printed.back() != '\n'; printed += byte)
        ASSERT_EQ(read(ends[0], &byte, 1), 1);
    dup2(own_output, STDOUT_FILENO);

    // The counts of the first second are gone from the second line on, but the number of threads
    // stays.
    EXPECT_EQ(printed, "[stats   1s] gfx 5  audio 0  vi 60  threads 2\n"
                       "[stats   2s] gfx 0  audio 0  vi 0  threads 2\n"
                       "[stats   3s] gfx 0  audio 0  vi 0  threads 2\n"
                       "[stats   4s] gfx 0  audio 0  vi 0  threads 2\n"
                       "[stats   5s] gfx 0  audio 0  vi 0  threads 2\n"
                       "  OSThread 80001000 id 7 pri -1 blocked queue 80003000\n"
                       "  OSThread 80002000 id 0 pri 0 ? queue 00000000\n"
                       "  watch: 80000300=ABCDEF01 8000030C=00000000 80000301=CDEF0123 9FFFFFFE=unreadable "
                       "F0000000=unreadable\n");
}

TEST(GameEntry, HasMicrocodeForSoundOnly) {
    vesperin::OSTask task;
    task.words[0] = vesperin::OSTask::graphics;
    testing::internal::CaptureStderr();
    EXPECT_EQ(get_rsp_microcode(task), nullptr);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "[kestrun] unknown RSP task type 1\n");

    // Words 4 to 7 hold the microcode and its data with their sizes, words 12 and 13 the data
    // pointer and its size. The message prints them in hexadecimal.
    task.words = {
        vesperin::OSTask::audio, 0, 0, 0, 0x80001000, 0x1000, 0x80002000, 0x800, 0, 0, 0, 0, 0x80003000, 0x28};
    testing::internal::CaptureStdout();
    EXPECT_NE(get_rsp_microcode(task), nullptr);
    // The second call gives microcode again but prints nothing more, as the message is for the
    // first audio task alone.
    EXPECT_NE(get_rsp_microcode(task), nullptr);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "[kestrun] first audio task: ucode 80001000 size 1000, data 80002000 size 800, data_ptr 80003000 size "
              "28\n");
}
