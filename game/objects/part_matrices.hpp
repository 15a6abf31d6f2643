/// Places the parts of a thing that consists of several: each has an offset and angles of its own within the whole.
#pragma once

#include "game/math/matrix.hpp"

namespace game {

union PartedThing {
    u8 bytes[0xF10];
    Inner<0x000, Vector> position;
    Inner<0x060, Vector> angles;
    Array<0x134, Vector, 22> part_offsets;
    Array<0x23C, Vector, 22> part_angles;
    Array<0x554, Matrix, 22> part_matrices;
    Field<0xF0F, u8> part_count;
};
static_assert(fits(&PartedThing::position, &PartedThing::angles, &PartedThing::part_offsets, &PartedThing::part_angles,
                   &PartedThing::part_matrices, &PartedThing::part_count));

/// Leaves the whole thing's own matrix in the current matrix.
void object_part_matrices_build(Ptr<PartedThing> thing);
GUEST_ROUTINE(0x80065880, object_part_matrices_build);

} // namespace game
