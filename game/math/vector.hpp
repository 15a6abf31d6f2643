#pragma once

#include "guest/memory.hpp"

namespace game {
using namespace guest;

/// Three numbers to reckon with.
struct Point {
    float x, y, z;
};

/// A point or a direction in guest memory. It is read and written as a whole, too: `*shot->position = {0, 0, 40};`.
union Vector {
    u8 bytes[12];
    Field<0, float> x;
    Field<4, float> y;
    Field<8, float> z;

    Vector() = default; // or a list in braces could be a Vector as well as a Point
    operator Point() const { return {x, y, z}; }
    void operator=(Point p) const { x = p.x, y = p.y, z = p.z; }
};
static_assert(fits(&Vector::x, &Vector::y, &Vector::z));

} // namespace game
