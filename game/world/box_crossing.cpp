/*
 * Finds the face through which a way enters a box. segment_box_test first drops ways that can't
 * meet the box, then tries at most one z side, one x side and one level face, chosen by direction.
 * The sides go through box_face_point_check to box_face_hit_record, sharing a nearest distance
 * that starts at the range and shrinks with each hit, so a later face replaces an earlier one only
 * when it is nearer.
 */
#include "game/world/box_crossing.hpp"

#include "game/math/bearings.hpp"
#include "game/math/plan_geometry.hpp"
#include "game/math/trigonometry.hpp"

#include <algorithm>

namespace game {

u8 segment_box_test(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> crossing, float low_x, float low_y, float low_z,
                    float high_x, float high_y, float high_z, float range, float pitch) {
    const Point start = *from, end = *to;
    const float x = end.x - start.x, z = end.z - start.z;
    if (x == 0 && z == 0) return no_face;
    const auto apart = [](float a, float b, float low, float high) {
        // Touching isn't apart: a way from 10 to 50 and a box from 50 to 80 go on to the exact
        // tests.
        return high < std::min(a, b) || low > std::max(a, b);
    };
    if (apart(start.x, end.x, low_x, high_x) || apart(start.z, end.z, low_z, high_z) ||
        apart(start.y, end.y, low_y, high_y))
        return no_face;

    u8 face = no_face;
    const Local<float> nearest;
    const Local<Vector> place;
    *nearest = range;
    const auto try_face = [&](u8 candidate, Point at) {
        *place = at;
        if (box_face_point_check(from, to, place, nearest, crossing, pitch, low_x, low_y, low_z, high_x, high_y,
                                 high_z))
            face = candidate;
    };
    if (z != 0) {
        // A way towards +z can only come in at the low z side. If it starts past that side, the
        // crossing lies behind the start and box_face_point_check refuses it.
        const float side = z > 0 ? low_z : high_z;
        // With z going from 0 to 100, x from 0 to 50 and the side at 40, x there is 50 * 40 / 100
        // = 20. The y is filled in from the pitch later.
        try_face(z > 0 ? low_z_face : high_z_face, {start.x + x * (side - start.z) / z, 0, side});
    }
    if (x != 0) {
        const float side = x > 0 ? low_x : high_x;
        try_face(x > 0 ? low_x_face : high_x_face, {side, 0, start.z + (side - start.x) * z / x});
    }
    // Comes last since it gets the nearest distance by value and doesn't lower it; a hit here is
    // nearer than any side's.
    const u8 level = box_y_faces_test(from, to, crossing, low_x, low_y, low_z, high_x, high_y, high_z, *nearest);
    return level ? level : face;
}

bool box_face_hit_record(Ptr<Vector> from, Ptr<Vector> place, Ptr<float> nearest, Ptr<Vector> crossing, float pitch,
                         float, float low_y, float, float, float high_y, float) {
    // Sine over cosine is the slope, so the height depends on the pitch and not on the y of `to`.
    // A pitch of 0 keeps the start's height.
    place->y = from->y + distance_xz(from, place) * sin_f32(pitch) / cos_f32(pitch);
    if (!between(place->y, low_y, high_y)) return false;
    const float distance = distance_3d(from, place);
    // An equal distance doesn't count, so at an edge shared by two sides the one tried first
    // stays.
    if (!(distance < *nearest)) return false;
    *nearest = distance;
    copy(crossing, place);
    return true;
}

bool box_face_point_check(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> place, Ptr<float> nearest, Ptr<Vector> crossing,
                          float pitch, float low_x, float low_y, float low_z, float high_x, float high_y,
                          float high_z) {
    return between(place->x, from->x, to->x) && between(place->z, from->z, to->z) && between(place->x, low_x, high_x) &&
           between(place->z, low_z, high_z) &&
           box_face_hit_record(from, place, nearest, crossing, pitch, low_x, low_y, low_z, high_x, high_y, high_z);
}

u8 box_y_faces_test(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> crossing, float low_x, float low_y, float low_z,
                    float high_x, float high_y, float high_z, float range) {
    const Point start = *from, end = *to;
    const float y = end.y - start.y;
    if (y == 0) return no_face;
    const float side = y > 0 ? low_y : high_y;
    // Rising from 0 to 100 with the bottom at 25, the way has gone a quarter: an x from 0 to 40 is
    // then 10.
    const Point place{start.x + (side - start.y) * (end.x - start.x) / y, side,
                      start.z + (side - start.y) * (end.z - start.z) / y};
    if (!between(place.x, start.x, end.x) || !between(place.z, start.z, end.z) || !between(place.x, low_x, high_x) ||
        !between(place.z, low_z, high_z) || !(distance_between(start, place) < range))
        return no_face;
    *crossing = place;
    return y > 0 ? bottom_face : top_face;
}

extern const std::span<const RoutineEntry> box_crossing_routines{
    routines<segment_box_test, box_face_hit_record, box_face_point_check, box_y_faces_test>};

} // namespace game
