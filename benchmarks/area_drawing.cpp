/// What the areas and the scenery of a map cost the game's thread in each frame, as a share of the 0.3 ms that they may
/// have.
#include "game/world/area_drawing.hpp"
#include "cartridge/maps/maps.hpp"
#include "game/camera/camera.hpp"
#include "game/graphics/frame.hpp"
#include "game/stage/stages.hpp"
#include "game/world/character.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/scenery.hpp"
#include "tests/support/game_machine.hpp"

#include <chrono>
#include <cstdio>

using namespace game;

// Fills the tables of maps 0 and 16 in turn from their blocks, sets modes, area, camera and player
// by hand, and then times nothing but the walks over the world layers. The tables are filled
// before the area count and the player's start are read, and the object pool is set up before the
// areas and the scenery are spawned. The results are only printed; the exit status doesn't depend
// on them.
int main() {
    const GameMachine machine;
    for (const int map : {0, 16}) {
        const cartridge::MapPlan plan = cartridge::map_plan(map);
        const cartridge::Bytes block = plan.block();
        guest::write_bytes(unpacked_map.address, block);
        map_tables_fill(unpacked_map, u32(block.size()));
        object_pool_init();
        game_mode_bits = mode_play;
        player_mode_bits = one_player;
        stage_data_index = 22;
        current_areas[0].first = 0;
        current_areas[0].second = area_count > 1 ? 1 : -1;
        cameras[0] = GameMachine::scratch<Camera>();
        copy(cameras[0]->position, player_starts[0]);
        player_records[0] = characters;
        characters[0].flags = Character::lamp_on;
        spawn_area_draw_object(object_alloc(0, not_updated, not_drawn));
        scenery_pieces_spawn();

        constexpr int frames = 20000;
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < frames; ++i) {
            // Going back to the start of the list keeps 20,000 walks from running past its end,
            // and leaves the pointer after the loop at the length of a single frame.
            main_gfx_pointer = frame_lists[0].commands;
            object_draw_walk(world_layers);
        }
        const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
        std::printf("%-16s %3d commands in %6.4f ms, %4.1f %% of 0.3 ms\n", plan.name.c_str(),
                    int(main_gfx_pointer - Ptr<DisplayCommand>(frame_lists[0].commands)), time.count() / frames,
                    time.count() / frames / 0.3 * 100);
    }
}
