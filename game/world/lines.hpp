/// Lines on the floor that tell the events above when a body crosses them from their right to their left. Each puts its
/// value on the board `crossed_lines`, with the slot of who crossed it.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/world/walls.hpp"

namespace game {

/// Once a frame, for a body whose `near_nodes` are up to date.
void node_link_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80045510, node_link_update);
void node_link_test(Ptr<ObjectSlot> slot, Ptr<Node> line);
GUEST_ROUTINE(0x800455A8, node_link_test);

/// From the last frame's place to where it will be in two frames.
bool object_crosses_edge(Ptr<ObjectSlot> slot, Ptr<PlanLine> line);
GUEST_ROUTINE(0x800456D4, object_crosses_edge);

/// Whether the endless line through the first two places meets the way between the other two, and where.
bool segments_intersect_xz(Ptr<Vector> crossing, Ptr<Vector> a, Ptr<Vector> b, Ptr<Vector> from, Ptr<Vector> to);
GUEST_ROUTINE(0x800465E4, segments_intersect_xz);

inline constexpr Global<0x80116870, double> line_reach; // how far above or below a line one still crosses it

} // namespace game
