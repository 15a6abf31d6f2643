#pragma once

#include "guest/memory.hpp"

namespace game {
using namespace guest;

/// A point or a direction.
union Vector {
    u8 bytes[12];
    Field<0, float> x;
    Field<4, float> y;
    Field<8, float> z;
};
static_assert(fits(&Vector::x, &Vector::y, &Vector::z));

} // namespace game
