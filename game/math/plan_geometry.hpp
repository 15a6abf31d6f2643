/// Straight lines on a floor plan. All of it is reckoned in doubles: in floats one could look through a joint between
/// two walls, or through a slanting wall when looking almost along an axis.
#pragma once

#include "game/math/vector.hpp"

#include <optional>

namespace game {

/// Whether a value lies between two bounds, which count as well and may come in either order.
inline bool between(float value, float a, float b) { return (a <= value && value <= b) || (b <= value && value <= a); }

/// On which side of the line from a to b a point lies: negative is on the left of one who goes there, positive on his
/// right.
inline double side_of_line(Point point, Point a, Point b) {
    return (double(point.z) - a.z) * (double(b.x) - a.x) - (double(point.x) - a.x) * (double(b.z) - a.z);
}

/// Where the endless lines through a and b and through c and d meet, without a height; nothing when they are parallel.
inline std::optional<Point> lines_meet(Point a, Point b, Point c, Point d) {
    const double x1 = double(b.x) - a.x, z1 = double(b.z) - a.z, x2 = double(d.x) - c.x, z2 = double(d.z) - c.z;
    const double area = x1 * z2 - z1 * x2;
    if (area == 0) return {};
    const double share = ((double(c.x) - a.x) * z2 - (double(c.z) - a.z) * x2) / area;
    return Point{float(a.x + share * x1), 0, float(a.z + share * z1)};
}

} // namespace game
