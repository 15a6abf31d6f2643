/*
 * Places a body's box in one of three ways and finds its grid cell. The routines reach the Body
 * through the slot's record and write their results back into it, so whoever reads the box gets
 * the frame of the bounds routine that ran last.
 */
#include "game/world/body_boxes.hpp"

#include "game/math/matrix.hpp"
#include "game/world/body.hpp"
#include "game/world/nodes.hpp"

#include <algorithm>

namespace game {

void object_bounds_update_moved(Ptr<ObjectSlot> slot) {
    const Body& body = *slot->record.as<Body>();
    const float x = body.centre->x + body.position->x + body.motion->x;
    const float z = body.centre->z + body.position->z + body.motion->z;
    const float y = body.position->y;
    const Point size = *body.size;
    body.middle->x = x;
    body.middle->z = z;
    *body.box->low = {x - size.x, y, z - size.z};
    *body.box->high = {x + size.x, y + size.y, z + size.z};
}

void object_bounds_update(Ptr<ObjectSlot> slot) {
    const Body& body = *slot->record.as<Body>();
    const Point centre = *body.centre, size = *body.size;
    // The middle takes in this frame's motion, while the box below is laid around the unmoved
    // centre.
    body.middle->x = body.motion->x + centre.x;
    body.middle->z = body.motion->z + centre.z;
    *body.box->low = {centre.x - size.x, 0, centre.z - size.z};
    *body.box->high = {centre.x + size.x, size.y, centre.z + size.z};
}

void object_bounds_update_rotated(Ptr<ObjectSlot> slot) {
    const Body& body = *slot->record.as<Body>();
    matrix_start();
    matrix_rotate_y(body.heading);
    const Point centre = matrix_point(Point{body.centre->x, 0, body.centre->z});
    const Point size = matrix_point(Point{body.size->x, 0, body.size->z});
    *body.box->low = {centre.x - size.x, body.position->y, centre.z - size.z};
    *body.box->high = {centre.x + size.x, body.size->y, centre.z + size.z};
}

bool object_grid_cell_update(Ptr<ObjectSlot> slot) {
    const Body& body = *slot->record.as<Body>();
    const auto line = [](float coordinate) { return to_s32(coordinate) / cell_size; };
    // Rows follow z: column 3 of row 2 is 2 * grid_width + 3. The product is s64 so that a far-off
    // row can't overflow before the clamp.
    const s64 cell = line(body.position->x) + s64(grid_width) * line(body.position->z);
    body.cell = s32(std::clamp<s64>(cell, 0, grid_cells.count - 1));
    // Compared with the unclamped index, so false means that the clamp had to change it.
    return body.cell == cell;
}

extern const std::span<const RoutineEntry> body_box_routines{
    routines<object_bounds_update_moved, object_bounds_update, object_bounds_update_rotated, object_grid_cell_update>};

} // namespace game
