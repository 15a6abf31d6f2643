#include "cartridge/art/drawing.hpp"
#include "cartridge/compress.hpp"
#include "cartridge/models/effects.hpp"

#include "game/effects/glows.hpp"
#include "game/effects/water.hpp"
#include "game/stage/stage_data.hpp"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>

namespace cartridge {
namespace {

constexpr float pi = std::numbers::pi_v<float>;

/// Brightness from 0 to 1, with both coordinates from -1 to 1; v grows downwards.
using Light = std::function<float(float u, float v)>;
using Levels = std::vector<u8>; // four bits for each texel

Levels levels(const Light& light, int width = 32, int height = 32) {
    Levels result;
    const auto coordinate = [](int i, int size) { return (float(i) + 0.5f) / float(size) * 2 - 1; };
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            result.push_back(
                u8(std::lround(std::clamp(light(coordinate(x, width), coordinate(y, height)), 0.0f, 1.0f) * 15)));
    return result;
}
/// Half a byte for each texel.
void add_grey(Bytes& bytes, const Levels& texels) {
    for (size_t i = 0; i < texels.size(); i += 2) bytes.push_back(u8(texels[i] << 4 | texels[i + 1]));
}
/// A byte: light and alpha.
void add_glow(Bytes& bytes, const Levels& light, const Levels& cover) {
    for (size_t i = 0; i < light.size(); ++i) bytes.push_back(u8(light[i] << 4 | cover[i]));
}

/// From -1 to 1, and as rough as clouds are.
float clouds(float x, float y, float z, unsigned seed) {
    return art::noise({x + z * 0.8f, y - z * 0.6f}, 3, seed) * 2 - 1;
}
/// 1 in the middle of an edge, 0 at a distance from it.
float band(float distance, float width) { return std::max(0.0f, 1 - std::abs(distance) / width); }
float fade_out(float u, float v) { return std::clamp((1 - std::hypot(u, v)) * 5, 0.0f, 1.0f); } // before the border

// --- fire and smoke --------------------------------------------------------------------------------------------------

/// 0 in a fire's middle, and 1 at its border. Below it is flatter, since the floor cuts off the sprite's lowest
/// quarter.
float from_fire(float u, float v) {
    const float y = v + 0.06f;
    return std::hypot(u, y > 0 ? 1.45f * y : y);
}
/// A ball that opens, licks upwards, and falls apart into tongues.
float flame(float u, float v, int frame) {
    const float age = float(frame) / 7;
    const float size = 0.42f + 0.5f * std::sqrt(age);
    const float up = (1 - v) / 2;            // 0 below, 1 above
    const float narrow = 1 + 0.9f * up * up; // towards the top
    const float rough = clouds(u * 2.2f, v * 1.6f + age * 2.2f, age * 1.4f, 5) * (0.35f + 0.75f * age);
    const float body = 1 - from_fire(u * narrow, v) / size;
    return body * 1.9f + rough * 0.9f - age * age * 0.55f;
}
/// It has no edge anywhere: from near by it fills the picture.
float flame_cover(float u, float v, int frame) {
    const float rim = std::clamp((0.97f - from_fire(u, v)) / 0.4f, 0.0f, 1.0f);
    return std::clamp(flame(u, v, frame) * 1.6f, 0.0f, 1.0f) * rim * rim * (3 - 2 * rim);
}

float smoke(float u, float v, int frame) {
    const float age = float(frame) / 7;
    const float size = 0.55f + 0.4f * age;
    const float rough = clouds(u * 1.8f, v * 1.8f + age, age * 0.9f, 11) * (0.45f + 0.35f * age);
    const float body = 1 - std::hypot(u, v) / size;
    return (body * 1.15f + rough * 0.75f) * (1 - 0.55f * age) * fade_out(u, v);
}

float puff(float u, float v, int look) {
    constexpr float sizes[]{0.6f, 0.75f, 0.9f, 0.5f};
    const float rough = clouds(u * 2, v * 2, float(look), 23) * 0.5f;
    return (1 - std::hypot(u, v) / sizes[look] + rough) * 0.55f * fade_out(u, v);
}

/// Smoke along a way, which runs down the image; the last ones are almost gone.
float trail(float u, float v, int look) {
    const float thickness = 0.75f - 0.1f * float(look);
    const float rough = clouds(u * 2, v * 3 + float(look) * 3, 0, 31) * 0.5f;
    return (1 - std::abs(u) / thickness + rough) * (0.75f - 0.11f * float(look)) *
           std::clamp((1 - std::abs(u)) * 5, 0.0f, 1.0f);
}

// --- light -----------------------------------------------------------------------------------------------------------

/// A bolt from the top to the bottom, with a branch.
float lightning(float u, float v, int look) {
    const auto way = [look](float at, float seed) {
        const float ends = 1 - at * at; // it begins and ends in the middle
        return ends *
               (0.55f * clouds(at * 2.4f, seed, float(look) * 7, 3) + 0.18f * clouds(at * 9, seed, float(look), 4));
    };
    const float bolt = std::abs(u - way(v, 0));
    const float branch = v > -0.2f && v < 0.75f ? std::abs(u - way(v, 0) - (v + 0.2f) * (look ? 0.6f : -0.6f)) : 1;
    return band(bolt, 0.1f) * 1.4f + band(bolt, 0.5f) * 0.3f + band(branch, 0.08f) * 0.6f;
}

/// Rings that widen; the sprite is flattened when it is drawn, so that they seem to lie on the water.
float ripple(float u, float v, int frame) {
    const float distance = std::hypot(u, v), reach = 0.35f + 0.25f * float(frame);
    const float broken = 0.8f + 0.3f * clouds(u * 3, v * 3, float(frame), 41);
    return (band(distance - reach, 0.16f) + 0.55f * band(distance - reach * 0.55f, 0.12f)) * broken * fade_out(u, v);
}

float wave(float u, float v, int frame) {
    const float distance = std::hypot(u, v), phase = float(frame) / 16;
    const float rings = std::pow(0.5f + 0.5f * std::cos((distance * 2.5f - phase) * 2 * pi), 3.0f);
    return (rings * (1 - distance) + 0.35f * std::max(0.0f, 0.4f - distance)) * fade_out(u, v);
}

float star(float u, float v, float rays, float sharpness) {
    const float distance = std::hypot(u, v);
    const float cross = std::max(band(u, 0.12f) * (1 - std::abs(v)), band(v, 0.12f) * (1 - std::abs(u)));
    return std::exp(-distance * sharpness) * 1.2f + cross * rays - 0.04f;
}

float blast(float u, float v, int frame) {
    // The last frame leads to the first one, and the right edge to the left one.
    const float turn = float(frame) / 8 * 2 * pi, side = u * pi;
    return 0.5f +
           0.75f * clouds(std::cos(side) * 1.1f + std::cos(turn) * 0.3f + v * 1.2f,
                          std::sin(side) * 1.1f + std::sin(turn) * 0.3f - v, 0, 51) +
           0.2f * v;
}

Levels numbered(float (*light)(float, float, int), int frame, int width = 32, int height = 32) {
    return levels([=](float u, float v) { return light(u, v, frame); }, width, height);
}

} // namespace

Bytes sprite_images() {
    Bytes bytes;
    for (int i = 0; i < 8; ++i) {
        const auto cover = levels([i](float u, float v) { return flame_cover(u, v, i); });
        const auto light = levels([i](float u, float v) { // hot in the middle, and rough everywhere
            return flame(u, v, i) * 0.55f + clouds(u * 3.5f, v * 3 + float(i) * 0.5f, 0, 7) * 0.35f - 0.08f;
        });
        add_glow(bytes, light, cover);
    }
    for (int i = 0; i < 8; ++i) add_grey(bytes, numbered(smoke, i));
    for (int i = 0; i < 4; ++i) add_grey(bytes, numbered(puff, i));
    for (int i = 0; i < 5; ++i) add_grey(bytes, numbered(trail, i));
    for (int i = 0; i < 2; ++i) add_grey(bytes, numbered(lightning, i, 32, 64));
    for (int i = 0; i < 3; ++i) add_grey(bytes, numbered(ripple, i));
    for (int i = 0; i < 16; ++i) add_grey(bytes, numbered(wave, i));
    for (int i = 0; i < 8; ++i) add_grey(bytes, numbered(blast, i));
    for (int i = 0; i < 16; ++i) { // from soot over red and yellow to white
        const auto five_bits = [i](float from, float to) {
            return u32(std::lround(std::clamp((float(i) - from) / (to - from), 0.0f, 1.0f) * 31));
        };
        const u32 colour = five_bits(-2, 6) << 11 | five_bits(3, 12) << 6 | five_bits(9, 16) << 1 | 1;
        bytes.push_back(u8(colour >> 8));
        bytes.push_back(u8(colour));
    }
    return bytes;
}

/// Light as it falls through waves; seen from below, clouds.
Bytes drifting_image_bytes() {
    Bytes bytes;
    const auto light = [](float u, float v) {
        const float bend = clouds(u * 1.5f, v * 1.5f, 0, 61) * 0.8f;
        const float net = 1 - std::abs(clouds(u * 2.6f + bend, v * 2.6f - bend, 3, 62));
        return 0.3f + 0.75f * std::pow(net, 5.0f);
    };
    add_grey(bytes, levels(light, 64, 64));
    return bytes;
}

Bytes flight_spark_bytes() {
    Bytes bytes;
    add_grey(bytes, levels([](float u, float v) { return star(u, v, 0.8f, 4); }));
    return bytes;
}

Bytes light_images() {
    constexpr u32 start = 0x80322400, end = game::ring_image + grey_alpha_bytes;
    Bytes block(end - start);
    const auto put = [&](u32 address, const Bytes& bytes) {
        std::ranges::copy(bytes, block.begin() + long(address - start));
    };
    Bytes glow, flash, ring;
    add_grey(glow, levels([](float u, float v) { return std::pow(std::max(0.0f, 1 - std::hypot(u, v)), 1.6f); }));
    add_grey(flash, levels([](float u, float v) { return star(u, v, 1.1f, 3); }));
    const auto halo = levels([](float u, float v) {
        const float distance = std::hypot(u, v);
        return band(distance - 0.62f, 0.3f) * 0.55f + std::exp(-distance * distance * 9) * 1.1f;
    });
    add_glow(ring, halo, halo);
    put(game::glow_image, glow);
    put(game::flash_image, flash);
    put(game::ring_image, ring);
    return compress(block);
}

/// Sixteen pairs of corners, along which the wave runs. The image repeats twice.
Bytes water_mesh() {
    constexpr u32 start = 0x802C8400;
    constexpr int half = 300, texels = 128;
    Bytes block(game::wave_mesh.address - start);
    const auto half_word = [&](int value) {
        block.push_back(u8(value >> 8));
        block.push_back(u8(value));
    };
    for (int step = 0; step < int(game::wave_steps); ++step) {
        for (const int side : {0, 1}) {
            half_word(-half + 2 * half * step / (int(game::wave_steps) - 1));
            half_word(0);
            half_word(side ? half : -half);
            half_word(0);
            half_word(texels * 64 * step / (int(game::wave_steps) - 1));
            half_word(side * texels * 64);
            for (const int byte : {0, 127, 0, 255}) block.push_back(u8(byte)); // it faces up
        }
    }
    return compress(block);
}

} // namespace cartridge
