#pragma once

#include "guest/memory.hpp"

namespace game {
using namespace guest;

/// How the cartridge keeps an angle near 0: one beyond a bound becomes another one, mostly a whole turn away.
union AngleBounds {
    u8 bytes[32];
    Field<0x00, double> highest;
    Field<0x08, double> taken_off;
    Field<0x10, double> lowest;
    Field<0x18, double> added;

    float within(float angle) const {
        if (angle > highest) return float(angle - taken_off);
        return angle < lowest ? float(angle + added) : angle;
    }
};
static_assert(fits(&AngleBounds::highest, &AngleBounds::taken_off, &AngleBounds::lowest, &AngleBounds::added));

} // namespace game
