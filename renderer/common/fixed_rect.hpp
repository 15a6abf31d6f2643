/// A rectangle of a framebuffer in quarter pixels, as the console's commands give their coordinates.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "renderer/common/math.hpp"

namespace Ulvo {

struct FixedRect {
    // Null: merging anything into it gives that thing.
    int32_t left = INT32_MAX;
    int32_t top = INT32_MAX;
    int32_t right = INT32_MIN;
    int32_t bottom = INT32_MIN;

    constexpr void makeNull() { *this = {}; }
    constexpr bool isNull() const { return right < left || bottom < top; }
    constexpr bool isEmpty() const { return isNull() || right == left || bottom == top; }

    constexpr void merge(const FixedRect& other) {
        left = std::min(left, other.left);
        top = std::min(top, other.top);
        right = std::max(right, other.right);
        bottom = std::max(bottom, other.bottom);
    }

    /// Null when the two have nothing in common.
    constexpr FixedRect intersection(const FixedRect& other) const {
        const FixedRect common = {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
                                  std::min(bottom, other.bottom)};
        return isNull() || other.isNull() || common.isNull() ? FixedRect{} : common;
    }

    constexpr bool contains(const FixedRect& other) const {
        return other.left >= left && other.top >= top && right >= other.right && bottom >= other.bottom;
    }
    constexpr bool containsPoint(int32_t x, int32_t y) const {
        return !isNull() && x >= left && y >= top && right >= x && bottom >= y;
    }

    // Edges in whole pixels, rounded up or down.
    constexpr int32_t leftPixel(bool ceil) const { return toPixel(left, ceil); }
    constexpr int32_t topPixel(bool ceil) const { return toPixel(top, ceil); }
    constexpr int32_t rightPixel(bool ceil) const { return toPixel(right, ceil); }
    constexpr int32_t bottomPixel(bool ceil) const { return toPixel(bottom, ceil); }

    constexpr int32_t width(bool ceilLeft, bool ceilRight) const { return rightPixel(ceilRight) - leftPixel(ceilLeft); }
    constexpr int32_t height(bool ceilTop, bool ceilBottom) const {
        return bottomPixel(ceilBottom) - topPixel(ceilTop);
    }

    /// The whole pixels that the rectangle touches on an image this many times as large.
    FixedRect scaled(float x, float y) const {
        if (isNull()) return {};
        const auto quarters = [](float pixel) { return truncateToInt(pixel) * 4; };
        return {quarters(std::floor(float(leftPixel(false)) * x)), quarters(std::floor(float(topPixel(false)) * y)),
                quarters(std::ceil(float(rightPixel(true)) * x)), quarters(std::ceil(float(bottomPixel(true)) * y))};
    }

    constexpr bool operator==(const FixedRect&) const = default;

private:
    static constexpr int32_t toPixel(int32_t quarter, bool ceil) {
        return int32_t((int64_t(quarter) + (ceil ? 3 : 0)) >> 2);
    }
};

} // namespace Ulvo
