/*
 * Sets the map tables' ends to -1, both normals to a quarter of a turn, the node margin, and half
 * a turn in radians and degrees.
 */
#include "cartridge/image.hpp"

#include "game/world/map_memory.hpp"
#include "game/world/map_tables.hpp"

#include <numbers>

namespace cartridge {

using namespace game;

void maps_data() {
    doors_end = markers_end = boxes_end = -1;
    normal_along_x = normal_along_z = std::numbers::pi / 2;
    node_margin = 20;
    half_turn_in_radians = std::numbers::pi;
    half_turn_in_degrees = 180;
}

} // namespace cartridge
