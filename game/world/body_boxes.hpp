/// How much room a body takes: its box, and the cell of the map's grid that it stands in. Whoever asks what it touches
/// has the box placed first.
#pragma once

#include "game/objects/object_pool.hpp"

namespace game {

/// Places the box where the body will be after this frame's motion.
void object_bounds_update_moved(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80040E8C, object_bounds_update_moved);

/// The box as seen from the position.
void object_bounds_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80040F1C, object_bounds_update);

/// The same, turned with the body. Leaves the current matrix turned.
void object_bounds_update_rotated(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80040F90, object_bounds_update_rotated);

/// False when the body is outside of the grid; it then gets the first or the last cell.
bool object_grid_cell_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x800411DC, object_grid_cell_update);

} // namespace game
