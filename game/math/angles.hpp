/// Angles in radians.
#pragma once

#include "guest/memory.hpp"

#include <cmath>
#include <numbers>

namespace game {
using namespace guest;

/// The same direction within half a turn to either side. What is no number becomes 0, so that nobody stays lost.
inline float wrapped_angle(float angle) {
    constexpr double half_turn = std::numbers::pi, turn = 2 * half_turn;
    if (std::abs(angle) <= half_turn) return angle;
    if (!std::isfinite(angle)) return 0;
    if (std::abs(angle) <= 3 * half_turn) return float(angle > 0 ? angle - turn : angle + turn); // as the game does it
    return float(std::remainder(double(angle), turn));
}

/// Half a turn as maps count it, and as everybody else does.
union HalfTurn {
    u8 bytes[16];
    Field<0, double> in_map_units; // degrees
    Field<8, double> in_radians;

    float radians(s16 map_angle) const { return float(map_angle / in_map_units * in_radians); }
};
static_assert(fits(&HalfTurn::in_map_units, &HalfTurn::in_radians));

} // namespace game
