/// Reckoning with places and directions, for all models of the sample cartridge.
#pragma once

#include "game/math/vector.hpp"

#include <cmath>

namespace cartridge {

using game::Point;
constexpr Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr Point operator*(Point a, float f) { return {a.x * f, a.y * f, a.z * f}; }
constexpr float dot(Point a, Point b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr Point cross(Point a, Point b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float length(Point p) { return std::sqrt(dot(p, p)); }
inline Point unit(Point p) { return p * (1 / length(p)); }

// The C library's own functions of floats are rounded differently from release to release. These go by way of doubles,
// so that figures move alike wherever the sample is built.
inline float sine(float angle) { return float(std::sin(double(angle))); }
inline float cosine(float angle) { return float(std::cos(double(angle))); }
inline float arc_sine(float sine) { return float(std::asin(double(sine))); }
inline float arc_tangent(float y, float x) { return float(std::atan2(double(y), double(x))); }

} // namespace cartridge
