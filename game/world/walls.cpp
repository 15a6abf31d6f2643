/*
 * Finds the walls near a body and changes its motion so that it stops at them or slides along.
 * character_touched_nodes_collect fills the shared list near_nodes, which character_node_track
 * then goes through, so it has to come first and for the same slot. Walls at the body's height go
 * to node_segment_contact, which rewrites the motion and leaves the position alone.
 * last_wall_contact tells the kind of the latest contact and isn't reset when there is none.
 */
#include "game/world/walls.hpp"

#include "game/math/bearings.hpp"
#include "game/math/plan_geometry.hpp"
#include "game/math/trigonometry.hpp"
#include "game/world/body_boxes.hpp"
#include "game/world/character.hpp"
#include "game/world/zones.hpp"

namespace game {

// Writes only x and z; the y of both ends stays as it was.
void plan_line_of_node(const PlanLine& line, const Node& node) {
    const auto put = [](const Vector& end, s16 index) {
        const MapPoint& point = map_points[u32(index)];
        end.x = point.x;
        end.z = point.z;
    };
    put(*line.from, node.from);
    put(*line.to, node.to);
}

// --- what is near ----------------------------------------------------------------------------------------------------

static bool concerns(const Node& node, u8 role, s16 which) {
    const u32 listeners = node.listeners & Node::for_enemies;
    const bool line = node.flags.has(Node::not_solid);
    // Solid walls are left out here, and of the lines only those with the whole for_enemies mask
    // remain.
    if (which & lines_for_enemies) return line && listeners == Node::for_enemies;
    // Solid walls concern everybody. A line concerns players if its listeners are exactly
    // for_players, and enemies if another bit of the mask is set.
    return !line || (role & player_role && listeners == Node::for_players) ||
           (role & enemy_role && listeners & ~Node::for_players);
}

void character_touched_nodes_collect(Ptr<ObjectSlot> slot, s16 which) {
    object_bounds_update_moved(slot);
    // Readers stop at the first -1, so what another body left has to go.
    for (u32 i = 0; i < near_nodes.count; ++i) near_nodes[i] = -1;
    for (u32 i = 0; i < neighbour_cells.count; ++i) {
        const s32 cell = slot->record.as<Body>()->cell + neighbour_cells[i];
        // Neighbours can lie off the grid; cell 0 is left out too.
        if (cell >= 1 && cell < s32(grid_cells.count)) near_nodes_add_cell(slot, cell, which);
    }
}

void near_nodes_add_cell(Ptr<ObjectSlot> slot, s32 cell, s16 which) {
    const Box& box = *slot->record.as<Body>()->box;
    const GridCell& nodes = grid_cells[u32(cell)];
    for (s32 i = 0; i < nodes.count; ++i) {
        const s16 index = grid_nodes[u32(nodes.first + i)];
        const Node& node = stage_nodes[u32(index)];
        if (!concerns(node, slot->role, which)) continue;
        const s32 place = place_in_node_list(near_nodes, near_nodes.count, index);
        if (place == s32(near_nodes.count)) return;
        if (boxes_overlap_xz(box.low, box.high, node.box->high, node.box->low)) near_nodes[u32(place)] = index;
    }
}

bool boxes_overlap_xz(Ptr<Vector> low, Ptr<Vector> high, Ptr<Vector> other_high, Ptr<Vector> other_low) {
    // Boxes that only share an edge don't overlap: one that ends at 100 misses one that begins
    // there.
    return other_low->x < high->x && other_high->x > low->x && other_low->z < high->z && other_high->z > low->z;
}

// --- contact ---------------------------------------------------------------------------------------------------------

bool character_node_track(Ptr<ObjectSlot> slot) {
    object_bounds_update_moved(slot);
    const Body& body = *slot->record.as<Body>();
    const float foot = body.position->y, head = foot + body.size->y;

    const bool remembers = slot->role & (player_role | enemy_role);
    const Character& character = *slot->record.as<Character>();
    // touched_nodes needs one entry more, for the -1 at its end. Walls after the fifth still push
    // but aren't remembered.
    constexpr s32 most_remembered = 5;
    s32 remembered = 0;

    bool any = false;
    const Local<PlanLine> wall;
    for (u32 i = 0; i < near_nodes.count && near_nodes[i] != -1; ++i) {
        const Node& node = stage_nodes[u32(near_nodes[i])];
        if (node.flags.has(Node::not_solid)) continue;
        const s32 bottom = stage_zones[u32(node.outer_zone)].height, top = bottom + node.height;
        // A wall from 0 to 200 lets a body pass whose foot is at 200 or whose head is at 0.
        if (!(float(bottom) < head && float(top) > foot)) continue;
        plan_line_of_node(*wall, node);
        // A contact rewrites the motion, so the next wall is tested against the corrected one and
        // the order of near_nodes matters.
        if (!node_segment_contact(slot, wall)) continue;
        any = true;
        if (remembers && remembered < most_remembered) character.touched_nodes[remembered++] = near_nodes[i];
    }
    if (remembers) character.touched_nodes[remembered] = -1;
    return any;
}

bool node_segment_contact(Ptr<ObjectSlot> slot, Ptr<PlanLine> wall) {
    const Body& body = *slot->record.as<Body>();
    const Point position = *body.position, motion = *body.motion, from = *wall->from, to = *wall->to;
    if (side_of_line(position, from, to) > 0) return false; // it is behind the wall

    const Point next{position.x + motion.x, 0, position.z + motion.z};
    const float radius = body.size->x, x = to.x - from.x, z = to.z - from.z;
    Point nearest{x == 0 ? from.x : next.x, 0, z == 0 ? from.z : next.z}; // of the wall's line
    if (x != 0 && z != 0) {
        // For a wall from (0, 0) to (100, 100) and next at (100, 0) this is 10000 / 20000, so the
        // nearest point is (50, 50).
        const float share = ((next.x - from.x) * x + (next.z - from.z) * z) / (x * x + z * z);
        nearest = {from.x + share * x, 0, from.z + share * z};
    }
    const float distance = plan_distance(next, nearest);
    if (!(distance <= radius)) return false;

    if (between(nearest.x, from.x, to.x) && between(nearest.z, from.z, to.z)) {
        // At right angles to the wall: for one from (0, 0) to (100, 0) it points to negative z.
        // With a room of 30 and the body at (40, -50), a motion of 40 in z becomes 20 and ends at
        // z = -30.
        const float outwards = atan2_f32(z, -x);
        const double room = radius - wall_overlap;
        body.motion->x = float(room * sin_f32(outwards) + nearest.x - position.x);
        body.motion->z = float(room * cos_f32(outwards) + nearest.z - position.z);
        last_wall_contact = touches_side;
        return true;
    }
    // The nearest point lies beyond the wall, so only its ends can be touched. The first in reach
    // settles it, beginning with `from`.
    for (const Ptr<Vector> end : {Ptr<Vector>(wall->from), Ptr<Vector>(wall->to)}) {
        if (!(plan_distance(next, *end) <= radius)) continue;
        push_out_from_point(end, body.position, radius, body.motion);
        last_wall_contact = touches_end;
        return true;
    }
    return false;
}

// Leads the body round the end on a circle of the radius. With the end at (0, 0), radius 30,
// position (30, 0) and motion (0, 40), the new heading is that of (30, 40), the body goes to (18,
// 24), and the motion becomes (-12, 24).
void push_out_from_point(Ptr<Vector> end, Ptr<Vector> position, float radius, Ptr<Vector> motion) {
    const float x = position->x - end->x, z = position->z - end->z;
    const float now = atan2_f32(x, z);
    const float then = atan2_f32(motion->x + radius * sin_f32(now), motion->z + radius * cos_f32(now));
    motion->x = radius * sin_f32(then) - x;
    motion->z = radius * cos_f32(then) - z;
}

extern const std::span<const RoutineEntry> wall_routines{
    routines<character_touched_nodes_collect, near_nodes_add_cell, boxes_overlap_xz, character_node_track,
             node_segment_contact, push_out_from_point>};

} // namespace game
