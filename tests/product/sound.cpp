/// The whole way of the title tune: from the sample cartridge through the real program to a sound device.
#include "guest/types.hpp"
#include "tests/product/own_program.hpp"
#include "tests/support/screen.hpp"

#include <gtest/gtest.h>

#include <atomic>
#include <cstring>
#include <optional>
#include <regex>
#include <vector>

namespace {

struct Frame {
    s16 left, right;
};

/// Where the device had nothing to play, after the first tone: second and length. The tune itself never pauses.
std::optional<std::pair<double, size_t>> find_gap(const std::vector<Frame>& frames, size_t from) {
    constexpr size_t shortest = 32;
    size_t silent = 0;
    for (size_t i = from; i < frames.size(); ++i) {
        if (frames[i].left == 0 && frames[i].right == 0) {
            ++silent;
            continue;
        }
        if (silent >= shortest) return std::pair(double(i) / 22050, silent);
        silent = 0;
    }
    return {};
}

} // namespace

TEST(TitleTune, PlaysWithoutGapsWhileTheMachineIsBusy) {
    if (!std::getenv("KESTRUN_LONG_TESTS")) GTEST_SKIP() << "other tests would take the time that sound needs";
    constexpr u32 seconds = 600;
    prepare_own_program();
    std::filesystem::copy_file(KESTRUN_SAMPLE_CARTRIDGE, "program/sample.z64");
    const Screen screen;
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", "sound", 1);
    setenv("KESTRUN_DEBUG", "1", 1);

    std::atomic<bool> done = false;
    std::vector<std::jthread> others;
    for (u32 i = 0; i < std::thread::hardware_concurrency(); ++i)
        others.emplace_back([&] {
            while (!done) {
            }
        });
    const pid_t program = start("exec program/kestrun >output 2>errors");
    std::this_thread::sleep_for(std::chrono::seconds(seconds));
    kill(program, SIGTERM);
    waitpid(program, nullptr, 0);
    done = true;

    const std::string bytes = read_text_file("sound");
    std::vector<Frame> frames(bytes.size() / sizeof(Frame));
    std::memcpy(frames.data(), bytes.data(), frames.size() * sizeof(Frame));
    size_t first = 0, loud = 0;
    while (first < frames.size() && frames[first].left == 0) ++first;
    for (const Frame& frame : frames) loud += std::abs(frame.left) > 500;
    EXPECT_GT(frames.size(), size_t(seconds - 10) * 22050);
    EXPECT_LT(first, 5 * 22050u);
    EXPECT_GT(loud, frames.size() / 4);
    const auto gap = find_gap(frames, std::max<size_t>(first, 22050)); // while the program starts, it may come late
    EXPECT_FALSE(gap) << gap->second << " frames at second " << gap->first;

    const std::string errors = read_text_file("errors");
    const std::regex latency("queued [0-9]+ frames \\(([0-9]+) ms\\)");
    int reports = 0;
    for (std::sregex_iterator report(errors.begin(), errors.end(), latency), end; report != end; ++report, ++reports)
        EXPECT_LE(std::stoi((*report)[1]), 110);
    EXPECT_GT(reports, 4);
}
