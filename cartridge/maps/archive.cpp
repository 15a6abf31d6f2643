/*
 * Picks a plan for each map number and packs the compressed plans into one archive, where an
 * entry's index is its map number. Numbers without a plan get the small room.
 */
#include "cartridge/compress.hpp"
#include "cartridge/maps/maps.hpp"

#include <algorithm>

namespace cartridge {

MapPlan map_plan(int map) {
    switch (map) {
    case 0: return yard(false);
    case 16: return great_hall();
    case 17: return cellar();
    case 52: return tower();
    case 62: return roof();
    case 63: return yard(true);
    case 80: return eyrie();
    case 81: return training_yard();
    }
    const auto place = std::ranges::find(match_places, map, &MatchPlace::map);
    return place != match_places.end() ? place->plan() : small_room();
}

Bytes map_archive() {
    const Bytes other = compress(small_room().block());
    std::vector<Bytes> maps;
    for (int map = 0; map < map_count; ++map) {
        const MapPlan plan = map_plan(map);
        // Plans are told apart by name alone, so another plan must not share the small room's.
        maps.push_back(plan.name == small_room().name ? other : compress(plan.block()));
    }
    return pack_archive(maps);
}

} // namespace cartridge
