/// The whole way of the game's music: from the sample cartridge through the real program to a sound device.
#include "guest/types.hpp"
#include "tests/product/own_program.hpp"
#include "tests/support/checkout.hpp"
#include "tests/support/sanitizers.hpp"
#include "tests/support/screen.hpp"
#include "tests/support/standstills.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <ctime>
#include <mutex>
#include <regex>
#include <span>
#include <sys/socket.h>
#include <sys/un.h>
#include <thread>
#include <vector>

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

// Frames per second of the recorded sound, used to turn counts and positions into seconds.
constexpr double rate = 22050;

// Two samples of 16 bits without padding, so the raw bytes of the recording can be copied straight
// into an array of these.
struct Frame {
    s16 left, right;
    bool is_silent() const { return left == 0 && right == 0; }
};

std::vector<Frame> read_sound() {
    const std::string bytes = read_text_file("sound");
    // The program may still be writing, so the last frame can be incomplete. The division drops
    // it: 4003 bytes give 1000 frames.
    std::vector<Frame> frames(bytes.size() / sizeof(Frame));
    std::memcpy(frames.data(), bytes.data(), frames.size() * sizeof(Frame));
    return frames;
}

// The second is where the silence begins, counted from the start of the recording. The length is
// in frames.
struct Gap {
    double second;
    size_t length;
};

/// Where sound breaks off because the device had nothing to play. The game's own sounds die away.
std::vector<Gap> find_gaps(std::span<const Frame> frames) {
    // About 1.5 ms. Shorter runs of zeros count as part of the sound.
    constexpr size_t shortest = 32;
    constexpr int loud = 200;
    std::vector<Gap> gaps;
    size_t silent = 0;
    int level = 0; // lately
    for (size_t i = 0; i < frames.size(); ++i) {
        if (frames[i].is_silent()) {
            ++silent;
            continue;
        }
        const bool paused = silent >= shortest;
        // Judged when sound comes back, so silence at the very end is no gap. With 100 silent
        // frames before frame 22150 the gap begins at frame 22050, which is second 1.
        if (paused && level > loud) gaps.push_back({double(i - silent) / rate, silent});
        // Follows the left channel's peaks and loses an eighth per frame: 1600, 1400, 1225, and
        // after 16 quiet frames 186, which is below the limit. A sound that fades out thus leaves
        // a low level behind, one that is cut off a high one. After a pause the old level no
        // longer counts.
        level = std::max(std::abs(frames[i].left), paused ? 0 : level * 7 / 8);
        silent = 0;
    }
    return gaps;
}

} // namespace

TEST(Music, PlaysWithoutGapsWhileTheMachineIsBusy) {
    if (has_sanitizer) GTEST_SKIP() << "sanitizers take the time that sound needs";
    const int seconds = std::getenv("KESTRUN_LONG_TESTS") ? 600 : 20;
    prepare_own_program();
    std::filesystem::copy_file(sample_cartridge_path(), "program/sample.z64");
    const Screen screen;
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", "sound", 1);
    setenv("KESTRUN_DEBUG", "1", 1);
    setenv("KESTRUN_AUTOPRESS", "start@16,down@18,up@19,b@20", 1); // another song, and effects that join in

    // Notes when the machine itself stood still, which excuses a gap at that time further down.
    StandstillWatch standstills(50ms);
    // One thread per core that never rests, so the program has to compete for its time. They stop
    // when this vector is destroyed, also after a skip.
    std::vector<std::jthread> others;
    for (u32 i = 0; i < std::thread::hardware_concurrency(); ++i)
        others.emplace_back([](const std::stop_token& stop) {
            while (!stop.stop_requested()) {
            }
        });
    const auto start_of_load = Clock::now();
    const pid_t program = start("exec program/kestrun >output 2>errors");
    // Waits at most 25 seconds for the first sound. An empty recording counts as silent too.
    for (int waited = 0; waited < 25 && std::ranges::all_of(read_sound(), &Frame::is_silent); ++waited)
        std::this_thread::sleep_for(std::chrono::seconds(1));
    std::this_thread::sleep_for(std::chrono::seconds(seconds));
    const auto end_of_sound = Clock::now();
    // This counts the processor time of the test's own process. The program is another process and
    // doesn't add to it.
    const double used = double(std::clock()) / CLOCKS_PER_SEC; // by the threads above, which want all cores
    // With 8 threads over 30 seconds this is 240 seconds. If they got less than 60, something else
    // was using the machine and the result would mean little.
    const std::chrono::duration<double> could_use = (end_of_sound - start_of_load) * others.size();
    kill(program, SIGTERM);
    waitpid(program, nullptr, 0);
    if (used < could_use.count() / 4) GTEST_SKIP() << "others take most of this machine";

    const std::vector<Frame> frames = read_sound();
    const auto loud = std::ranges::count_if(frames, [](Frame frame) { return std::abs(frame.left) > 500; });
    // In the short run at least 5 of the 20 seconds must be loud, or a silent recording would pass
    // for one without gaps.
    EXPECT_GT(double(loud) / rate, seconds / 4.0);
    for (const Gap& gap : find_gaps(frames)) {
        // The recording carries no times, so its end is matched with the end of the test and gaps
        // are counted back from there: second 12 of 30 was 18 seconds before the end. The two
        // seconds on either side allow for this rough match.
        const std::chrono::duration<double> before_end(double(frames.size()) / rate - gap.second);
        const auto moment = end_of_sound - std::chrono::duration_cast<Clock::duration>(before_end);
        EXPECT_TRUE(standstills.saw_one_between(moment - 2s, moment + 2s))
            << gap.length << " frames at second " << gap.second;
    }

    const std::string errors = read_text_file("errors");
    const std::regex latency("queued [0-9]+ frames \\(([0-9]+) ms\\)");
    int reports = 0;
    for (std::sregex_iterator report(errors.begin(), errors.end(), latency), end; report != end; ++report, ++reports)
        EXPECT_LE(std::stoi((*report)[1]), 110);
    // Without enough reports the loop above would have checked little or nothing.
    EXPECT_GT(reports, seconds / 4);
}

TEST(Music, IsNotWaitedForWhenTheSoundServerNeverAnswers) {
    prepare_own_program();
    std::filesystem::copy_file(sample_cartridge_path(), "program/sample.z64");
    const Screen screen;
    // Nothing accepts connections while the program runs. The system still lets it connect, thanks
    // to listen, but no answer ever comes. Being non-blocking, the socket makes accept fail at
    // once below if nobody has connected, where it would otherwise hang.
    const int server = socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0);
    const sockaddr_un address{AF_UNIX, "server"};
    ASSERT_EQ(bind(server, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
    ASSERT_EQ(listen(server, 1), 0);
    setenv("SDL_AUDIODRIVER", "pulseaudio", 1);
    setenv("PULSE_SERVER", ("unix:" + std::filesystem::current_path().string() + "/server").c_str(), 1);

    const pid_t program = start("KESTRUN_AUTOPRESS=l@0.1 exec program/kestrun >output 2>errors");
    // The presses are played by the running game, so this line in the output shows that it got
    // past opening the sound.
    EXPECT_NE(ask_until(something, "grep 'all scripted presses are played' output"), "");
    EXPECT_NE(accept(server, nullptr, nullptr), -1) << "or nobody has waited for an answer";
    kill(program, SIGTERM);
    int status;
    waitpid(program, &status, 0);
    // The raw status is 0 only for a normal exit with code 0. Death by SIGTERM would leave the
    // signal's number here.
    EXPECT_EQ(status, 0);
}
