/// The RDP's own triangles. They come as what its rasteriser counts with: where the edges run, and the values at the
/// top with their steps from line to line and from pixel to pixel. Here they get their corners back.
#include "renderer/common/other_mode.hpp"
#include "renderer/hle/gbi_commands.hpp"
#include "renderer/hle/state.hpp"

#include <algorithm>
#include <array>
#include <cmath>

namespace Ulvo {
namespace {

constexpr float fraction16 = 1.0f / 0x10000, fraction31 = 1.0f / 0x80000000u;

/// A value at the start of the major edge, the long one, and how it changes.
struct Gradient {
    float start = 0, perPixel = 0, perLine = 0;
};

struct Edges {
    float top, middle, bottom; // y of the corners
    float majorStart, majorSlope, middleX;

    explicit Edges(Cursor c)
        : top(float(int16_t(c[0].w1)) / 4),
          middle(float(int16_t(c[0].w1 >> 16)) / 4),
          bottom(float(int16_t(c[0].w0)) / 4),
          majorStart(float(int32_t(c[2].w0)) * fraction16),
          majorSlope(float(int32_t(c[2].w1)) * fraction16),
          middleX(float(int32_t(c[1].w0)) * fraction16) {}

    float fromFirstLine(float y) const { return y - std::floor(top); }
    float majorX(float y) const { return majorStart + majorSlope * fromFirstLine(y); }

    /// At the top, the bottom and the middle corner.
    std::array<float, 3> atCorners(const Gradient& g) const {
        return {g.start + g.perLine * fromFirstLine(top), g.start + g.perLine * fromFirstLine(bottom),
                g.start + g.perPixel * (middleX - majorX(middle)) + g.perLine * fromFirstLine(middle)};
    }
};

/// One of the four values of a block of shades or texture coordinates, whose integers and fractions lie apart.
Gradient gradient(Cursor block, int index) {
    const auto read = [&](int integers) {
        const auto half = [&](const DisplayListCommand& words) {
            return (index < 2 ? words.w0 : words.w1) >> (index % 2 == 0 ? 16 : 0) & 0xFFFF;
        };
        return float(int32_t(half(block[integers]) << 16 | half(block[integers + 2]))) * fraction16;
    };
    return {read(0), read(1), read(4)};
}

} // namespace

void Commands::rawTriangle(State& state, Cursor& c) {
    const bool hasShade = bits(c->w0, 26, 26), hasTexture = bits(c->w0, 25, 25), hasDepth = bits(c->w0, 24, 24);
    const Edges edges(c);
    std::array<float4, 3> positions{{{edges.majorX(edges.top), edges.top, 0, 1},
                                     {edges.majorX(edges.bottom), edges.bottom, 0, 1},
                                     {edges.middleX, edges.middle, 0, 1}}};
    std::array<float4, 3> colors{};
    std::array<float2, 3> texCoords{};

    Cursor block = c + 4;
    if (hasShade) {
        for (int channel = 0; channel < 4; ++channel) {
            const std::array<float, 3> values = edges.atCorners(gradient(block, channel));
            for (int i = 0; i < 3; ++i) colors[i][channel] = std::clamp(values[i] / 255, 0.0f, 1.0f);
        }
        block += 8;
    }
    if (hasTexture) {
        const bool isInPerspective = state.rdp.otherMode >> 32 & OtherModeH::Perspective;
        constexpr float unitsPerTexel = 32;
        constexpr float wOfOne = 0x8000, distanceOfOne = 2000; // about what transformed vertices have
        const std::array<float, 3> s = edges.atCorners(gradient(block, 0)), t = edges.atCorners(gradient(block, 1)),
                                   w = edges.atCorners(gradient(block, 2));
        for (int i = 0; i < 3; ++i) {
            const float inverse = isInPerspective ? w[i] / wOfOne : 1;
            if (inverse == 0) return; // a corner infinitely far away
            positions[i].w = isInPerspective ? distanceOfOne / inverse : 1;
            texCoords[i] = {s[i] / inverse / unitsPerTexel, t[i] / inverse / unitsPerTexel};
        }
        block += 8;
    }
    if (hasDepth) {
        const auto value = [](uint32_t word) { return float(int32_t(word)) * fraction31; };
        const std::array<float, 3> depths =
            edges.atCorners({value(block[0].w0), value(block[0].w1), value(block[1].w0)});
        for (int i = 0; i < 3; ++i) positions[i].z = depths[i];
    }
    state.rdp.drawTriangles(1, positions.data(), texCoords.data(), colors.data(), uint8_t(bits(c->w0, 16, 18)),
                            uint8_t(bits(c->w0, 19, 21)));
}

} // namespace Ulvo
