/// How late the video interface ticks, in an idle program and with every core busy, and what the idle program costs.
#include "platform/clock.hpp"
#include "tests/vesperin/console.hpp"
#include "vesperin/callbacks.hpp"
#include "vesperin/events.hpp"
#include "vesperin/time.hpp"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>

using namespace vesperin;

// Each method here returns at once, so no time spent on drawing enters the figures.
struct NoRenderer : renderer::RendererContext {
    bool is_valid() override { return true; }
    bool update_config(const renderer::GraphicsConfig&, const renderer::GraphicsConfig&) override { return true; }
    void set_present_mode() override {}
    void send_display_list(const OSTask&) override {}
    void end_frame() override {}
    void send_dummy_workload(u32) override {}
    void update_screen() override {}
    void shutdown() override {}
    u32 get_display_refresh_rate() const override { return 60; }
    float get_resolution_scale() const override { return 1; }
};

// Has no lock: measure() touches it only while `measuring` is false, and reads it after a pause
// that lets the last push end.
static std::vector<double> lateness; // of each tick, in microseconds
static std::atomic<bool> measuring = false;

static void note_tick() {
    constexpr double period = 1e6 / 60;
    const u64 now = platform::nanoseconds();
    // The lateness is the period less what is left until the next tick: with 16,600 us left of
    // 16,667, the tick came 67 us late.
    if (measuring) lateness.push_back(period - double(next_vi_tick(get_start_time(), now) - now) / 1000);
}

static void measure(const char* name, int seconds) {
    lateness.clear();
    // Processor time of all threads together on POSIX systems, not time that passes: 0.05 s of it
    // within 5 s are 1% of a core.
    const std::clock_t before = std::clock();
    measuring = true;
    std::this_thread::sleep_for(std::chrono::seconds(seconds));
    measuring = false;
    const double cores = double(std::clock() - before) / CLOCKS_PER_SEC / seconds;
    std::this_thread::sleep_for(std::chrono::milliseconds(50)); // for a tick that is being noted

    std::ranges::sort(lateness);
    // Expects at least one tick. Of 300 sorted ones, 0.5 takes index 149, 0.99 takes index 296 and
    // 1 takes the last, 299.
    const auto at = [](double part) { return lateness[size_t(part * double(lateness.size() - 1))]; };
    std::printf(
        "%s: %.1f ticks a second, late by %.0f us (median), %.0f us (99 of 100), %.0f us (most); %.2f%% of a core\n",
        name, double(lateness.size()) / seconds, at(0.5), at(0.99), at(1), 100 * cores);
}

int main(int argc, char** argv) {
    // For text that is no number atoi gives 0, which becomes one second.
    const int seconds = argc > 1 ? std::max(1, std::atoi(argv[1])) : 5;
    Console console;
    Console::game_started = true;
    Callbacks callbacks;
    callbacks.renderer.create_render_context = [](renderer::WindowHandle, bool) {
        return std::unique_ptr<renderer::RendererContext>(new NoRenderer);
    };
    callbacks.events.vi_callback = note_tick;
    set_callbacks(callbacks);
    init_events({});
    measure("idle", seconds);

    std::atomic<bool> done = false;
    std::vector<std::jthread> load;
    for (u32 i = 0; i < std::thread::hardware_concurrency(); ++i)
        load.emplace_back([&] {
            while (!done) {
            }
        });
    measure("all cores busy", seconds);
    // Has to be set before `load` goes out of scope: each jthread joins there, and spins until it
    // sees the flag.
    done = true;

    console.quit = true;
    console.renderer_may_shut_down.signal();
    join_event_threads();
}
