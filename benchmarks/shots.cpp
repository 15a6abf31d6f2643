/// What a frame of a shot costs the game's thread with all its hit tests, as a share of the 20 microseconds that it may
/// take: in each of the larger maps, between eight people and twenty things.
#include "game/weapons/shots.hpp"
#include "cartridge/maps/maps.hpp"
#include "game/stage/stages.hpp"
#include "game/weapons/hits.hpp"
#include "tests/support/bodies.hpp"

#include <chrono>
#include <cstdio>

using namespace game;

int main() {
    PeopledMachine machine;
    game_mode_bits = mode_play | play_is_updated;
    for (const int map : {0, 16, 17, 52, 81}) {
        const cartridge::MapPlan plan = cartridge::map_plan(map);
        TextMap::load(plan);
        object_pool_init();
        stage_data_index = 16; // on whose maps nothing is left out
        current_map = 16;
        current_areas[0].first = 0;
        current_areas[0].second = area_count > 1 ? 1 : -1;
        const auto place = [&](int i) {
            return Point{4300 + 190 * float(i % 8), plan.floors[0].height + 0.0f, 4300 + 230 * float(i / 8)};
        };
        const auto shooter = machine.character(enemy_role, place(0));
        for (int i = 1; i < 8; ++i) machine.character(i < 4 ? player_role : enemy_role, place(i));
        for (int i = 8; i < 28; ++i) machine.thing(place(i), {30, 100, 30});

        spawn_projectile(shooter, 0, 0, 0, 30, 5, single_shot);
        Ptr<ObjectSlot> shot = update_head;
        while (shot->update != callback<projectile_update>) shot = shot->updates->next;
        const Missile& missile = *shot->record.as<Missile>();

        constexpr int steps = 200'000;
        int hits = 0;
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < steps; ++i) {
            *missile.position = {4200 + float(i * 37 % 1600), place(0).y + 60 + float(i % 90),
                                 4200 + float(i * 91 % 1600)};
            missile_fly(missile, {0, float(i)}, 160);
            missile.state = Shot::not_aimed;
            hits += projectile_step(shot);
        }
        const std::chrono::duration<double, std::micro> time = std::chrono::steady_clock::now() - start;
        std::printf("%-16s %4d walls, %4.1f %% hit: %5.2f us, %4.1f %% of 20 us\n", plan.name.c_str(), int(node_count),
                    100.0 * hits / steps, time.count() / steps, time.count() / steps / 20 * 100);
    }
}
