/// How long the game stands still when the player comes to another map: everything is read, unpacked and set up. As a
/// share of the tenth of a second that nobody notices. And what a step of play costs, as a share of its time.
#include "tests/support/stage_play.hpp"

#include <chrono>
#include <cstdio>

int main() {
    using Milliseconds = std::chrono::duration<double, std::milli>;
    const auto now = std::chrono::steady_clock::now;
    StagePlay play;
    play.start(0);
    for (const u8 map : {0, 16, 17, 52, 62}) {
        constexpr int rounds = 20, steps = 300;
        auto start = now();
        for (int i = 0; i < rounds; ++i) play.go_to(map);
        const double entering = Milliseconds(now() - start).count() / rounds;
        start = now();
        play.step(steps);
        const double step = Milliseconds(now() - start).count() / steps;
        std::printf("map %2d: %5.1f ms, %4.1f %% of a tenth of a second; a step %5.3f ms, %4.2f %% of its time\n", map,
                    entering, entering, step, step * 3);
    }
}
