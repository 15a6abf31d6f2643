/*
 * Finds, among the map walls and object edges that a character touches, the one that he needs to
 * turn least to face. wall_beside turns each touched node or object into a line with a floor and a
 * top, and bearing_of measures the angle from his heading to the shortest way there. The routines
 * with plain numbers and addresses wrap the same calculations.
 */
#include "game/characters/wall_beside.hpp"

#include "game/math/bearings.hpp"
#include "game/world/nodes.hpp"
#include "game/world/zones.hpp"

#include <cmath>

namespace game {

Point way_to_line(Point place, Point a, Point b) {
    const float along_x = b.x - a.x, along_z = b.z - a.z, x = a.x - place.x, z = a.z - place.z;
    const float square = along_x * along_x + along_z * along_z;
    // The share is how much of the vector from place to a runs along the line; taking that off
    // leaves the perpendicular. From (0, 0) to the line through (3, -4) and (3, 4) it is -32 / 64
    // = -0.5, and the way is (3, 0). When a and b coincide, dividing by 1 gives share 0 and the
    // way to a itself.
    const float share = (along_x * x + along_z * z) / (square != 0 ? square : 1.0f);
    return {x - along_x * share, 0, z - along_z * share};
}

void point_line_foot_offset(float a_x, float a_z, float b_x, float b_z, float x, float z, Ptr<float> way_x,
                            Ptr<float> way_z) {
    const Point way = way_to_line({x, 0, z}, {a_x, 0, a_z}, {b_x, 0, b_z});
    *way_x = way.x;
    *way_z = way.z;
}

static float bearing_of(const Character& character, Point from, Point to) {
    const Point way = way_to_line(*character.position, from, to);
    // The difference can exceed half a turn: 3.0 less a heading of -3.0 is 6.0, though the wall is
    // only about 0.28 away on the other side. Hence the bounds.
    return wall_bearing_bounds->within(atan2_f32(way.x, way.z) - character.heading);
}
float segment_heading_angle(Ptr<Character> character, float from_x, float from_z, float to_x, float to_z) {
    return bearing_of(*character, {from_x, 0, from_z}, {to_x, 0, to_z});
}

WallBeside wall_beside(const Character& character) {
    WallBeside best;
    u32 count = 0;
    const auto consider = [&](WallBeside wall) {
        wall.bearing = bearing_of(character, wall.from, wall.to);
        // The first wall is taken unconditionally, since best starts with bearing 0, which nothing
        // could beat. On a tie the earlier one stays, so map walls win over things.
        if (count++ == 0 || std::abs(wall.bearing) < std::abs(best.bearing)) best = wall;
    };
    const auto corner = [](s16 point) {
        const MapPoint& at = map_points[u32(point)];
        return Point{float(at.x), 0, float(at.z)};
    };
    for (s32 i = 0; i < s32(character.touched_nodes.count) && character.touched_nodes[i] != -1; ++i) {
        const Node& node = stage_nodes[u32(character.touched_nodes[i])];
        const s16 floor = stage_zones[u32(node.outer_zone)].height;
        consider({WallBeside::of_map, corner(node.from), corner(node.to), floor, s16(floor + node.height)});
    }
    for (s32 i = 0; i < s32(character.touched_objects.count) && character.touched_objects[i]; ++i) {
        const Ptr<ObjectSlot> thing = character.touched_objects[i];
        const Body& body = *thing->record.as<Body>();
        // Each object has two successive entries in the edge arrays: object 2 has its ends at 4
        // and 5.
        const auto end = [&](s32 k) { return Point{character.touched_edge_xs[k], 0, character.touched_edge_zs[k]}; };
        const s16 floor = to_s16(body.position->y.value());
        consider({.kind = WallBeside::of_thing,
                  .from = end(2 * i),
                  .to = end(2 * i + 1),
                  .floor = floor,
                  .top = s16(floor + to_s32(body.size->y.value())),
                  .thing = thing});
    }
    // Set last, because each assignment to best overwrites its count.
    best.count = count;
    return best;
}

s32 character_node_link_update(Ptr<Character> character, Ptr<float> from_x, Ptr<float> from_z, Ptr<float> to_x,
                               Ptr<float> to_z, Ptr<s16> floor, Ptr<s16> top, Ptr<float> bearing, Ptr<u32> count,
                               Ptr<Ptr<ObjectSlot>> thing) {
    const WallBeside wall = wall_beside(*character);
    *from_x = wall.from.x, *from_z = wall.from.z;
    *to_x = wall.to.x, *to_z = wall.to.z;
    *floor = wall.floor;
    *top = wall.top;
    *bearing = wall.bearing;
    *count = wall.count;
    *thing = wall.thing;
    return wall.kind;
}

extern const std::span<const RoutineEntry> wall_beside_routines{
    routines<character_node_link_update, point_line_foot_offset, segment_heading_angle>};

} // namespace game
