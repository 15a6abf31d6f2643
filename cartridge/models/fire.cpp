#include "cartridge/models/fire.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace cartridge {

Bytes light_and_cover_image(int side, const std::function<LightAndCover(float u, float v)>& at) {
    const auto four_bits = [](float share) { return u32(std::lround(std::clamp(share, 0.0f, 1.0f) * 15)); };
    const auto coordinate = [side](int i) { return (float(i) + 0.5f) / float(side) * 2 - 1; };
    Bytes bytes;
    for (int y = 0; y < side; ++y) {
        for (int x = 0; x < side; ++x) {
            const auto [light, cover] = at(coordinate(x), coordinate(y));
            bytes.push_back(u8(four_bits(light) << 4 | four_bits(cover)));
        }
    }
    return bytes;
}

/// Waves that run through each other, within the outline of a ball or a jet.
Bytes fire_image(u32 number) {
    const float time = number % 2 ? std::numbers::pi_v<float> : 0;
    const bool is_jet = number >= first_jet;
    return light_and_cover_image(32, [=](float u, float v) {
        const float waves = std::sin(u * 5 + std::sin(v * 4 + time) * 1.5f) + std::sin(v * 6 - time + std::sin(u * 7)) +
                            0.5f * std::sin((u + v) * 11 + time);
        const float way = (v + 1) / 2; // along the jet, which is as wide as it is long
        const float inside =
            is_jet ? (1 - std::abs(u) / (way + 0.03f)) * std::min(1.0f, 2.5f * (1 - way)) : 1 - std::hypot(u, v);
        const float heat = inside * 1.6f + waves * 0.16f;
        return LightAndCover{heat * 0.9f + 0.1f, std::min(heat, inside * 2)};
    });
}

} // namespace cartridge
