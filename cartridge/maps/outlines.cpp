#include "cartridge/maps/maps.hpp"
#include "game/hud/area_map.hpp"

#include <algorithm>
#include <map>

namespace cartridge {
namespace {

void put(Bytes& bytes, int value) {
    bytes.push_back(u8(value >> 8));
    bytes.push_back(u8(value));
}

/// The walls of a plan, but for what one could look over, and its stairs. Both faces of a wall are one line here.
Bytes outline(const MapPlan& plan) {
    constexpr int step = 50; // a pixel of the map shows more than this
    constexpr int lowest = 150;
    using Corner = std::pair<int, int>;
    const auto corner = [&](int x, int z) {
        return Corner{(x + step / 2) / step * step, (z + step / 2) / step * step};
    };

    std::map<std::pair<Corner, Corner>, u8> lines; // and their heights
    for (const MapPlan::Wall& wall : plan.walls) {
        const Corner first = corner(wall.x1, wall.z1), second = corner(wall.x2, wall.z2);
        if (wall.bottom > 0 || wall.height < lowest || first == second) continue;
        const int floor = plan.height_at(wall.floor, wall.x1, wall.z1);
        lines[std::minmax(first, second)] = game::map_depth_to_byte(float(floor));
    }
    for (const MapPlan::Step& edge : plan.steps) {
        const Corner first = corner(edge.x1, edge.z1), second = corner(edge.x2, edge.z2);
        const int height = plan.height_at(edge.upper, edge.x1, edge.z1);
        if (first != second) lines.try_emplace(std::minmax(first, second), game::map_depth_to_byte(float(height)));
    }
    std::map<Corner, int> numbers;
    for (const auto& [ends, height] : lines) numbers[ends.first] = numbers[ends.second] = 0;

    Bytes bytes;
    put(bytes, int(numbers.size()));
    put(bytes, int(lines.size()));
    int count = 0;
    for (auto& [place, number] : numbers) {
        number = count++;
        put(bytes, place.first);
        put(bytes, place.second);
    }
    for (const auto& [ends, height] : lines) {
        put(bytes, numbers[ends.first]);
        put(bytes, numbers[ends.second]);
        put(bytes, height << 8);
    }
    return bytes;
}

} // namespace

/// One for each set of stage data that has a place on the map.
Bytes outline_archive() {
    constexpr size_t sets = 40;
    std::vector<Bytes> outlines(sets);
    struct Place {
        int set, map;
    };
    for (const auto& [set, map] : {Place{22, 0}, {27, 16}, {16, 17}, {35, 52}, {36, 62}, {37, 64}, {39, 80}})
        outlines[size_t(set)] = outline(map_plan(map));
    return pack_archive(outlines);
}

} // namespace cartridge
