/// How long the game stands still while it unpacks a map and fills its tables, as a share of the tenth of a second that
/// nobody notices.
#include "cartridge/compress.hpp"
#include "cartridge/maps/maps.hpp"
#include "game/system/cartridge_reads.hpp"
#include "game/system/decompressor.hpp"
#include "game/world/map_tables.hpp"
#include "tests/support/game_machine.hpp"

#include <chrono>
#include <cstdio>

int main() {
    const GameMachine machine;
    for (const int map : {0, 16, 52}) {
        const cartridge::MapPlan plan = cartridge::map_plan(map);
        const cartridge::Bytes packed = cartridge::compress(plan.block());
        guest::write_bytes(game::packed_block.address, packed);
        constexpr int rounds = 50;
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < rounds; ++i) {
            const u32 size = game::decompress_block(game::packed_block, u32(packed.size()), game::unpacked_map);
            game::map_tables_fill(game::unpacked_map, size);
            game::stage_nodes_init();
        }
        const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
        std::printf("%-16s %5.2f ms, %4.1f %% of a tenth of a second\n", plan.name.c_str(), time.count() / rounds,
                    time.count() / rounds);
    }
}
