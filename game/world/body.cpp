/*
 * Works out a body's reach and its four footprint corners; footprint_shape has to fill own_corners
 * before footprint_place can carry them through the current matrix.
 */
#include "game/world/body.hpp"

#include "game/math/matrix.hpp"

#include <algorithm>
#include <cmath>

namespace game {

float body_reach(const Body& body) {
    // Taken for each axis alone: a centre at x -10 with a half size of 30 reaches 40.
    return std::max(std::abs(body.centre->x) + body.size->x, std::abs(body.centre->z) + body.size->z);
}

void footprint_shape(const Body& body) {
    const Vector &centre = *body.centre, &size = *body.size;
    const float low_x = centre.x - size.x, high_x = centre.x + size.x;
    const float low_z = centre.z - size.z, high_z = centre.z + size.z;
    for (s32 i = 0; i < 4; ++i) {
        body.own_corners[i].x = i == 1 || i == 2 ? high_x : low_x;
        body.own_corners[i].z = i >= 2 ? high_z : low_z;
    }
}

void footprint_place(const Body& body) {
    for (s32 i = 0; i < 4; ++i) {
        const Point corner = body.own_corners[i];
        body.corners[i] = matrix_point(corner.x, 0.0f, corner.z);
    }
}

} // namespace game
