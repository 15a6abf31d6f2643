/// What drawing a stage costs, in milliseconds of processor time a frame and as a share of the 33 that a frame lasts:
/// this program's own threads, and the driver's, which are the GPU here.
#include "benchmarks/thread_times.hpp"
#include "tests/support/game_screen.hpp"
#include "tests/support/match_play.hpp"

static constexpr int frames = 150;
static constexpr double frame_time = 1000.0 / 30;

static std::string group(const std::string& name, bool is_first) {
    if (is_first) return "display lists";
    if (name.starts_with("llvmpipe")) return "driver: pixels";
    return name.starts_with("Ulvo") ? name : "driver: the rest"; // in a thread that has its creator's name
}

static void measure(const char* what, u32 times, StagePlay& play) {
    GameScreen screen(times);
    screen.start();
    const auto draw = [&] {
        play.step(1, {.stick_x = 20});
        screen.draw(play.frame);
    };
    for (int i = 0; i < 30; ++i) draw();
    screen.renderer().waitForShaders();

    const auto before = thread_times(group);
    for (int i = 0; i < frames; ++i) draw();
    std::printf("%s at %u x %u\n", what, 320 * times, 240 * times);
    for (const auto& [name, time] : thread_times(group)) {
        const auto earlier = before.find(name);
        const double each = (time - (earlier == before.end() ? 0 : earlier->second)) / frames;
        if (each > 0.05) std::printf("  %-16s %6.2f ms, %5.1f %%\n", name.c_str(), each, each / frame_time * 100);
    }
}

int main() {
    setenv("KESTRUN_GPU_VALIDATION", "0", true);
    for (const u32 times : {1u, 4u}) {
        {
            StagePlay play;
            play.start(0);
            play.step(60);
            measure("The yard", times, play);
        }
        MatchPlay play;
        play.begin(4, game::last_one_standing);
        measure("Four views", times, play);
    }
}
