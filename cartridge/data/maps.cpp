#include "cartridge/image.hpp"

#include "game/enemies/saved_enemies.hpp"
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

    // Kinds 3 and 6 are the watchman and his captain.
    for (u32 kind = 0; kind < enemy_healths.count; ++kind) enemy_healths[kind] = u8(5);
    enemy_healths[3] = u8(12);
    enemy_healths[6] = u8(24);
    u32 weapon = 0;
    for (const u8 style : {0, 1, 2, 2, 0, 1, 0, 1, 2, 2, 1, 1, 1}) enemy_styles[weapon++] = style;

    using enum LeavingOrders;
    constexpr LeavingOrders by_state[]{
        keeps, wakes, wakes, wakes, wakes, wakes,         keeps, keeps, wakes, keeps, wakes, wakes,
        wakes, wakes, keeps, wakes, keeps, goes_to_route, wakes, wakes, wakes, wakes, keeps, keeps,
        wakes, wakes, wakes, wakes, wakes, goes_to_route, wakes, wakes, wakes, wakes, wakes, keeps,
        keeps, wakes, keeps, wakes, keeps, wakes,         keeps, keeps, keeps, keeps, keeps};
    static_assert(std::size(by_state) == leaving_orders.count);
    for (u32 state = 0; state < leaving_orders.count; ++state) leaving_orders[state] = by_state[state];
}

} // namespace cartridge
