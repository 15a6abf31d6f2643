/// How evenly frames come to the screen when the game makes 20 a second and the display shows 60.
#include "renderer/gpu/offscreen_swap_chain.hpp"
#include "renderer/gpu/vulkan/vulkan_interface.hpp"
#include "tests/renderer/frame/queues.hpp"

#include <algorithm>
#include <cstdio>

using namespace Ulvo;

// Plays the game's part by drawing and showing a picture every 50 ms, while the queues present to
// an offscreen window at a fixed rate of 60. The intervals between presents are collected from the
// timer's history, turned into distances from the ideal 16.67 ms and sorted. The exit status is 1
// when the 95th percentile is off by more than 2 ms.
static constexpr int64_t second = 1'000'000'000;
static constexpr uint32_t gameRate = 20, displayRate = 60;

int main(int argc, char** argv) {
    const int seconds = argc > 1 ? std::max(2, std::atoi(argv[1])) : 20;
    const auto interface = CreateVulkanInterface();
    const auto device = interface ? interface->createDevice() : nullptr;
    if (!device) return 1;
    OffscreenSwapChain window(device.get(), 640, 480, 2, RenderFormat::B8G8R8A8_UNORM);
    Queues queues(*interface, *device, window);
    queues.shared.userConfig.refreshRate = RefreshRateMode::Manual;
    queues.shared.userConfig.refreshRateTarget = displayRate;

    std::vector<double> intervals; // milliseconds
    const ProfilingTimer& timer = queues.presents->presentTimer;
    constexpr uint32_t framesAGo = 40; // make as many pictures as the timer remembers
    Timestamp next = now();
    for (uint32_t frame = 1; frame <= uint32_t(seconds) * gameRate; ++frame) {
        // Two images take turns, so the one shown last isn't drawn into next.
        const uint32_t image = frame % 2 ? 0x100000 : 0x140000;
        queues.draw(image, {{0x00010001}, {0xF801F801, {0, 0, int32_t(frame % 320) * 4, 960}}}, gameRate);
        queues.show(image);
        // Adding to the planned time instead of the current one keeps a late wake-up from delaying
        // all later frames.
        preciseSleepUntil(next += second / gameRate);
        if (frame % framesAGo || frame == framesAGo) continue; // it begins unevenly
        intervals.insert(intervals.end(), timer.historyData(), timer.historyData() + timer.historySize());
    }

    // Early and late count alike: 15.67 ms and 17.67 ms are both off by 1 ms.
    for (double& interval : intervals) interval = std::abs(interval - 1000.0 / displayRate);
    std::ranges::sort(intervals);
    const auto off = [&](double part) { return intervals[size_t(part * double(intervals.size() - 1))]; };
    std::printf("%zu pictures, off by %.2f ms (median), %.2f ms (95 of 100), %.2f ms (most); 2 ms allowed for 95\n",
                intervals.size(), off(0.5), off(0.95), off(1));
    return off(0.95) > 2;
}
