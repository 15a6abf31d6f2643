/// Where a straight way enters a box whose sides lie along the axes. All sweeps come down to this; they are in
/// sweeps.hpp.
#pragma once

#include "game/math/vector.hpp"
#include "guest/routine.hpp"

namespace game {

/// The side through which the way comes in.
enum Face : u8 {
    no_face = 0,
    high_x_face = 1,
    low_x_face = 2,
    bottom_face = 4,
    top_face = 8,
    high_z_face = 16,
    low_z_face = 32,
};

/// Writes the crossing when there is one nearer than `range`. A way that begins inside doesn't come in, and one without
/// a horizontal part crosses nothing. Heights on the sides follow from the pitch.
u8 segment_box_test(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> crossing, float low_x, float low_y, float low_z,
                    float high_x, float high_y, float high_z, float range, float pitch);
GUEST_ROUTINE(0x800427FC, segment_box_test);

// Its steps. They lower `nearest` when they write a crossing.
bool box_face_hit_record(Ptr<Vector> from, Ptr<Vector> place, Ptr<float> nearest, Ptr<Vector> crossing, float pitch,
                         float low_x, float low_y, float low_z, float high_x, float high_y, float high_z);
GUEST_ROUTINE(0x80043170, box_face_hit_record);
bool box_face_point_check(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> place, Ptr<float> nearest, Ptr<Vector> crossing,
                          float pitch, float low_x, float low_y, float low_z, float high_x, float high_y, float high_z);
GUEST_ROUTINE(0x80043294, box_face_point_check);
u8 box_y_faces_test(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> crossing, float low_x, float low_y, float low_z,
                    float high_x, float high_y, float high_z, float range);
GUEST_ROUTINE(0x80043450, box_y_faces_test);

} // namespace game
