/// Keeps whoever moves out of the walls. In each frame, after a body's motion was chosen:
///
///     character_touched_nodes_collect(slot, every_node_for_it); // which walls and lines are near
///     character_node_track(slot);                              // the motion now ends before them
///
/// What walls do to shots and looks is told in wall_search.hpp.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/world/nodes.hpp"

namespace game {

/// A line on the floor plan, without heights: a wall, the edge of a thing, a line to cross.
union PlanLine {
    u8 bytes[24];
    Inner<0x00, Vector> from;
    Inner<0x0C, Vector> to;
};
static_assert(fits(&PlanLine::from, &PlanLine::to));

void plan_line_of_node(const PlanLine& line, const Node& node);

// --- what is near ----------------------------------------------------------------------------------------------------

enum NearNodes : s16 {
    every_node_for_it = 0,   // all walls, and the lines that are meant for it
    lines_for_enemies = 0x2, // those alone
};

/// Fills `near_nodes` with what the body's box may touch.
void character_touched_nodes_collect(Ptr<ObjectSlot> slot, s16 which);
GUEST_ROUTINE(0x8003FA50, character_touched_nodes_collect);
void near_nodes_add_cell(Ptr<ObjectSlot> slot, s32 cell, s16 which);
GUEST_ROUTINE(0x8003FB10, near_nodes_add_cell);
/// Whether two boxes overlap on the floor plan; those that only touch don't.
bool boxes_overlap_xz(Ptr<Vector> low, Ptr<Vector> high, Ptr<Vector> other_high, Ptr<Vector> other_low);
GUEST_ROUTINE(0x80040374, boxes_overlap_xz);

inline constexpr GlobalArray<0x801042C4, s16, 10> neighbour_cells; // from the body's own on

// --- contact ---------------------------------------------------------------------------------------------------------

/// Shortens or bends the motion so that it ends before the near walls. Says whether there was one; players and enemies
/// also remember which.
bool character_node_track(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x800403E4, character_node_track);

/// The same for a single wall. It stops bodies that stand on its left.
bool node_segment_contact(Ptr<ObjectSlot> slot, Ptr<PlanLine> wall);
GUEST_ROUTINE(0x80040624, node_segment_contact);

/// Leads the motion round the end of a wall, in a circle.
void push_out_from_point(Ptr<Vector> end, Ptr<Vector> position, float radius, Ptr<Vector> motion);
GUEST_ROUTINE(0x80040D90, push_out_from_point);

enum WallContact : u32 { touches_side = 1, touches_end = 2 };
inline constexpr Global<0x801D3730, u32> last_wall_contact;
inline constexpr Global<0x80116820, double> wall_overlap; // by which a body may be nearer than its own radius

} // namespace game
