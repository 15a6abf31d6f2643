/*
 * Paints small grey images from formulas. Both public functions hand add_image a function of
 * light, which it samples over a square and appends to the bytes. The order of those calls is thus
 * the order of the images.
 */
#include "cartridge/models/muzzle_flash.hpp"

#include "cartridge/points.hpp"

#include <algorithm>
#include <cmath>
#include <functional>

namespace cartridge {
namespace {

/// Asks for each texel's light, with both coordinates from -1 to 1.
void add_image(Bytes& bytes, const std::function<float(float u, float v)>& light) {
    constexpr int side = 32;
    const auto texel = [&](int x, int y) {
        const float u = (float(x) + 0.5f) / side * 2 - 1, v = (float(y) + 0.5f) / side * 2 - 1;
        return u32(std::lround(std::clamp(light(u, v), 0.0f, 1.0f) * 15));
    };
    // Two texels share a byte, the left one in the high bits, so an image takes 32 * 32 / 2 = 512
    // bytes.
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; x += 2) bytes.push_back(u8(texel(x, y) << 4 | texel(x + 1, y)));
}

float star(float u, float v, float spread) {
    const float angle = arc_tangent(v, u), distance = std::hypot(u, v);
    // A full turn of the angle adds 5 pi and 7 pi, so five and seven rays close without a seam.
    const float rays = 0.5f + 0.28f * std::pow(std::abs(std::cos(angle * 2.5f + spread)), 4.0f) +
                       0.2f * std::pow(std::abs(std::cos(angle * 3.5f - spread * 2)), 6.0f);
    return (1 - distance / rays) * 2.2f;
}

float jet(float u, float v, float spread) {
    const float way = (v + 1) / 2; // from the muzzle
    // The wave takes at most 0.06 from 0.25, so the width can't reach zero.
    const float width = 0.25f + 0.6f * std::sin(std::min(way * 1.6f, 1.0f) * 1.57f) * (1 - way) +
                        0.06f * std::sin(way * 14 + spread * 3);
    return (1 - std::abs(u) / width) * (1 - way) * 2.6f;
}

} // namespace

Bytes muzzle_flash_bytes() {
    Bytes bytes;
    // The order must match muzzle_flash_image: both stars, then both jets.
    for (const auto shape : {star, jet})
        for (const float spread : {0.4f, 1.9f}) add_image(bytes, [&](float u, float v) { return shape(u, v, spread); });
    return bytes;
}

/// A soft ring around a bright middle.
Bytes hit_glow_bytes() {
    Bytes bytes;
    add_image(bytes, [](float u, float v) {
        const float distance = std::hypot(u, v);
        // At distance 0.75 this gives 1.1 - 1.2 + 0.5 = 0.4, or 6 of 15.
        return 1.1f - distance * 1.6f + 0.5f * std::exp(-std::pow((distance - 0.75f) * 9, 2.0f));
    });
    return bytes;
}

} // namespace cartridge
