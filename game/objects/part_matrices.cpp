/*
 * Builds a matrix for each part from the matrix of the whole, turning about z, then y, then x at
 * both levels.
 */
#include "game/objects/part_matrices.hpp"

namespace game {

static void turn(Point angles) {
    matrix_rotate_z(angles.z);
    matrix_rotate_y(angles.y);
    matrix_rotate_x(angles.x);
}

void object_part_matrices_build(Ptr<PartedThing> thing) {
    // Without parts the current matrix isn't touched and stays the caller's.
    if (thing->part_count == 0) return;
    matrix_start();
    matrix_move(Point(*thing->position));
    turn(*thing->angles);
    for (s32 i = 0; i < thing->part_count; ++i) {
        // Each part starts from the whole's matrix, not from the part before it.
        const MatrixScope whole;
        matrix_move(Point(thing->part_offsets[i]));
        turn(thing->part_angles[i]);
        matrix_copy(pointer_to(thing->part_matrices[i]), current_matrix);
    }
}

extern const std::span<const RoutineEntry> part_matrix_routines{routines<object_part_matrices_build>};

} // namespace game
