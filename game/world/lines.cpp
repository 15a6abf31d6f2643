/*
 * Finds which floor lines a body crosses in a frame and puts them on a board. The nodes near the
 * body are narrowed down step by step: by who listens, by height, by the side the body comes from,
 * and last by whether its way meets the line between its ends.
 */
#include "game/world/lines.hpp"

#include "game/math/plan_geometry.hpp"
#include "game/system/keyed_list.hpp"

namespace game {

void node_link_update(Ptr<ObjectSlot> slot) {
    for (u32 i = 0; i < near_nodes.count && near_nodes[i] != -1; ++i) {
        const Ptr<Node> node = stage_nodes + near_nodes[i];
        if (node->listeners.has(Node::for_players)) node_link_test(slot, node);
    }
}

void node_link_test(Ptr<ObjectSlot> slot, Ptr<Node> node) {
    const float height = slot->record.as<Body>()->position->y;
    // Written as a refusal of everything outside the range, so a height that is not a number is
    // refused too.
    if (!(height >= node->height - line_reach && height <= node->height + line_reach)) return;
    const Local<PlanLine> line;
    plan_line_of_node(*line, *node);
    if (object_crosses_edge(slot, line)) keyed_list_add(crossed_lines, 0, s16(node->value), slot.address);
}

bool object_crosses_edge(Ptr<ObjectSlot> slot, Ptr<PlanLine> line) {
    const Body& body = *slot->record.as<Body>();
    const Point at = *body.position, motion = *body.motion;
    // With x at 10 and a motion of 3, the way runs from 7 to 16.
    const Local<Vector> before, ahead, crossing;
    *before = {at.x - motion.x, 0, at.z - motion.z};
    *ahead = {at.x + 2 * motion.x, 0, at.z + 2 * motion.z};

    const double start = side_of_line(*before, *line->from, *line->to);
    // A start of 0 goes straight on to the crossing test, whatever lies ahead.
    if (start < 0 || (start > 0 && side_of_line(*ahead, *line->from, *line->to) > 0)) return false;
    return segments_intersect_xz(crossing, before, ahead, line->from, line->to);
}

bool segments_intersect_xz(Ptr<Vector> crossing, Ptr<Vector> a, Ptr<Vector> b, Ptr<Vector> from, Ptr<Vector> to) {
    const std::optional<Point> place = lines_meet(*a, *b, *from, *to);
    if (!place || !between(place->x, from->x, to->x) || !between(place->z, from->z, to->z)) return false;
    crossing->x = place->x;
    crossing->z = place->z;
    return true;
}

extern const std::span<const RoutineEntry> line_routines{
    routines<node_link_update, node_link_test, object_crosses_edge, segments_intersect_xz>};

} // namespace game
