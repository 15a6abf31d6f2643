/// Angles in radians.
#pragma once

#include <cmath>
#include <numbers>

namespace game {

/// The same direction within half a turn to either side. What is no number becomes 0, so that nobody stays lost.
inline float wrapped_angle(float angle) {
    constexpr double half_turn = std::numbers::pi, turn = 2 * half_turn;
    if (std::abs(angle) <= half_turn) return angle;
    if (!std::isfinite(angle)) return 0;
    if (std::abs(angle) <= 3 * half_turn) return float(angle > 0 ? angle - turn : angle + turn); // as the game does it
    return float(std::remainder(double(angle), turn));
}

} // namespace game
