/// What it costs to ask which wall a straight way meets, and whether one place is seen from another, on a map with a
/// thousand walls.
#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/world/sight.hpp"
#include "game/world/wall_search.hpp"
#include "tests/support/bodies.hpp"

#include <chrono>
#include <cstdio>
#include <random>

using namespace game;

// The mean over all rounds, with the loop's own cost in it. `work` gets the number of the round,
// to choose its input by; `rounds` must not be zero.
template <class Work> static double microseconds_a_call(int rounds, Work work) {
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < rounds; ++i) work(i);
    const std::chrono::duration<double, std::micro> time = std::chrono::steady_clock::now() - start;
    return time.count() / rounds;
}

int main() {
    PeopledMachine machine;
    cartridge::MapPlan plan("a thousand walls");
    plan.area({.name = "outside", .ceiling = 1000});
    plan.room({.name = "yard", .plot = {3000, 3000, 7000, 7000}});
    // The seed is fixed and mt19937 gives the same numbers everywhere, so that runs can be
    // compared.
    std::mt19937 random(1);
    // From 3010 to 6989, inside the yard, which goes from 3000 to 7000.
    const auto coordinate = [&] { return 3010 + int(random() % 3980); };
    for (int i = 0; i < 249; ++i) { // pillars, with four walls each
        // Rounded down to hundreds: 3456 becomes 3400, and the pillar goes from 3430 to 3470.
        // Pillars in neighbouring squares stay 60 apart; two that draw the same square coincide.
        const int x = coordinate() / 100 * 100, z = coordinate() / 100 * 100;
        plan.block(0, {x + 30, z + 30, x + 70, z + 70}, 300);
    }
    TextMap::load(plan);
    for (int i = 0; i < 20; ++i)
        machine.thing({float(coordinate()), 0, float(coordinate())}, {20, 100, 20}, float(random() % 6));

    constexpr int ways = 1000, rounds = 200'000;
    const Local<Vector, ways> from, to;
    for (int i = 0; i < ways; ++i) {
        from[i] = Point{float(coordinate()), 150, float(coordinate())};
        to[i] = Point{float(coordinate()), 150, float(coordinate())};
    }
    const Local<Vector> crossing, near;
    const Local<s16> node;
    const Local<float> distance;
    // Counts the free ways of both series of looks; as it is printed, their results stay in use.
    int seen = 0;
    const Ptr<Vector> starts = from, ends = to;

    const double long_way = microseconds_a_call(rounds, [&](int i) {
        node_find_nearest(starts + i % ways, ends + i % ways, crossing, node, distance, 0, Node::seen);
    });
    // A step of 250 by 200, about 320 long, from the same starts as the long ways.
    const double shots_step = microseconds_a_call(rounds, [&](int i) {
        *near = {starts[i % ways].x + 250, 150, starts[i % ways].z + 200};
        node_find_nearest(starts + i % ways, near, crossing, node, distance, 0, Node::seen);
    });
    const double look = microseconds_a_call(
        rounds, [&](int i) { seen += line_of_sight_test(null, starts + i % ways, ends + i % ways) == sight_free; });
    // `starts` and `ends` refer to `from` and `to`, so the ways themselves are raised: it has to
    // come after the measurements at height 150.
    for (int i = 0; i < ways; ++i) starts[i].y = ends[i].y = 310; // above all walls: nothing ends the search early
    const double free_look = microseconds_a_call(
        rounds, [&](int i) { seen += line_of_sight_test(null, starts + i % ways, ends + i % ways) == sight_free; });
    std::printf("%d walls; nearest wall on a shot's step %.2f us, on a way through the map %.2f us (%.1f times)\n",
                int(node_count), shots_step, long_way, long_way / shots_step);
    std::printf("sight %.2f us, without anything in the way %.2f us (%.1f times); %d of %d free\n", look, free_look,
                free_look / look, seen, 2 * rounds);
}
