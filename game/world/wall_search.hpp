/// Which walls a straight way crosses: a shot, a look, the line from the camera to whom it follows. Walls count from
/// either side.
///
/// A way is given by both ends and its pitch, in radians and positive upwards; heights follow from the pitch. One
/// without a horizontal part crosses nothing.
#pragma once

#include "game/world/nodes.hpp"
#include "guest/routine.hpp"

namespace game {

/// The first wall between both places. Without one, the distance is that of the whole way.
bool node_find_nearest(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> crossing, Ptr<s16> node, Ptr<float> distance,
                       float pitch, u16 node_flags);
GUEST_ROUTINE(0x80044160, node_find_nearest);

// --- its steps -------------------------------------------------------------------------------------------------------

constexpr s32 most_candidates = 80;

/// Adds the nodes with any of these flags that lie in cells on the way. The list is one of `most_candidates`.
void node_cells_collect(Ptr<Vector> from, Ptr<Vector> to, Ptr<s16> candidates, s16 node_flags);
GUEST_ROUTINE(0x80041540, node_cells_collect);
void cell_nodes_collect(s32 cell, Ptr<s16> candidates, s16 node_flags);
GUEST_ROUTINE(0x8004177C, cell_nodes_collect);
/// Whether the endless line through both places touches the cell with this corner.
bool cell_line_cross_test(float low_z, float low_x, Ptr<Vector> from, Ptr<Vector> to);
GUEST_ROUTINE(0x80041FE4, cell_line_cross_test);

/// Says whether any of the candidates is crossed. Those that aren't are struck from the list; for the others the
/// crossings follow each other, up to one whose x is `after_last_crossing`.
bool node_walls_cross(Ptr<Vector> from, Ptr<Vector> to, Ptr<s16> candidates, Ptr<Vector> crossings, float pitch,
                      u16 options, u16 mode);
GUEST_ROUTINE(0x8004184C, node_walls_cross);
constexpr s16 struck_candidate = -2;
constexpr float after_last_crossing = -999;
enum WallCrossOption : u16 { any_height_along_z = 2 }; // ways that run exactly along z cross walls at any height
enum WallCrossMode : u16 { all_crossings = 1, first_crossing = 2 }; // first in the list, that is

/// Whether a way crosses the line between two places, and where.
bool segments_cross_xz(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> line_from, Ptr<Vector> line_to,
                       Ptr<Vector> crossing, float pitch);
GUEST_ROUTINE(0x80044424, segments_cross_xz);

} // namespace game
