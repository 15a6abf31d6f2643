/*
 * Fills one block with the textures that a figure and the strips over its joints wear. It starts
 * from a brightness worked out for each texel, which is packed as a grey of 4 bits, used as a
 * number in a row of colours, or mixed into a colour at once. The pieces follow each other without
 * gaps, in the order of the offsets in FigureTextures. A face, if there is one, comes last and is
 * painted in layers from the skin up.
 */
#include "cartridge/art/textures.hpp"
#include "cartridge/figures/figure_model.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace cartridge {

using art::Colour;
using art::mix;
using art::rgb;

namespace {

constexpr float pi = std::numbers::pi_v<float>;

/// A sine that repeats so many times with the pattern.
float wave(float place, int times, float phase = 0) {
    // The number of times has to be whole: then 32 more texels add only whole turns, and opposite
    // edges of the pattern fit. The phase is multiplied too, so 0.2 with three times is a shift of
    // 0.6 turns.
    return std::sin(2 * pi * float(times) * (place / float(FigureTextures::pattern_width) + phase));
}

/// How bright a pattern is, from 0 to 1.
float shade_of(Pattern pattern, int column, int row) {
    const float x = float(column), y = float(row);
    const float grain = art::noise({x * 1.7f, y * 1.7f}, 2, 7) - 0.5f;
    switch (pattern) {
    case Pattern::cloth: // soft folds that run down, and the weave
        // The inner wave pushes the folds up to 1.6 texels aside on their way down, and is back
        // after 32 rows. Nothing here keeps the sum between 0 and 1, so whoever calls this clamps
        // it.
        return 0.62f + 0.2f * wave(x + 1.6f * wave(y, 1), 2) + 0.1f * wave(x, 3, 0.2f) +
               0.05f * float((column + row) % 2) + 0.16f * grain;
    case Pattern::leather: return 0.62f + 0.1f * wave(x, 1) + 0.08f * wave(y, 2, 0.3f) + 0.5f * grain;
    case Pattern::hair:
        return 0.5f + 0.24f * wave(x + 1.2f * wave(y, 1), 5) + 0.16f * wave(x, 3, 0.4f) + 0.12f * wave(y, 1, 0.6f) +
               0.2f * grain;
    case Pattern::metal: { // plates with a bright edge and rivets
        const int across = column % 16, down = row % 16;
        const bool is_rivet = across >= 2 && across <= 3 && down >= 3 && down <= 4;
        return is_rivet ? 1.0f : down == 0 ? 0.2f : down == 1 ? 0.95f : 0.6f + 0.14f * wave(x, 1) + 0.2f * grain;
    }
    default: { // feathers lie over each other like tiles
        const int line = row / 8;
        // Every other line is shifted by half a feather. In columns 3 and 4 of eight, across is
        // 0.125, below 0.15, which makes the bright quill. Column 3 in row 0 gives about 0.99; at
        // column 0 in row 7 the tip is 1.3, the clamp makes it 0, and 0.08 is left.
        const float across = std::abs(float((column + (line % 2) * 4) % 8) - 3.5f) / 4, down = float(row % 8) / 8;
        const float tip = down + 0.55f * across * across;
        return std::clamp(1 - tip, 0.0f, 1.0f) * 0.75f + (across < 0.15f ? 0.25f : 0.08f);
    }
    }
}

void add_grey(Block& block, Pattern pattern) {
    for (int y = 0; y < int(FigureTextures::pattern_height); ++y) {
        for (int x = 0; x < int(FigureTextures::pattern_width); x += 2) {
            const auto level = [&](int column) {
                return u8(std::lround(std::clamp(shade_of(pattern, column, y), 0.0f, 1.0f) * 15));
            };
            block.put(u8(level(x) << 4 | level(x + 1)));
        }
    }
}

/// A curve that bends towards its second point.
art::Polygon stroke(art::Point from, art::Point towards, art::Point to, std::array<float, 3> widths) {
    // Two thirds of the way from either end to the second point are the controls with which a
    // cubic curve equals the quadratic one. It doesn't reach that point: from (4, 27) by (11, 24)
    // to (20, 28), its middle is (11.5, 25.75).
    const auto control = [towards](art::Point end) { return end + (towards - end) * (2 / 3.0f); };
    return art::outline({{from, control(from), control(to), to}, {widths[0], widths[1], widths[2]}});
}

/// Half a face, from its middle to its left ear. Lengths are texels.
art::Picture half_face(const FaceLook& look) {
    using T = FigureTextures;
    using art::Point;
    art::Picture face(T::face_width, T::face_height);
    const Colour skin = rgb(look.skin), shade = rgb(look.shade), hair = rgb(look.hair);
    face.fill([&](Point p) {
        const float cheek = std::exp(-((p.x - 15) * (p.x - 15) / 40 + (p.y - 40) * (p.y - 40) / 36));
        const float side = std::clamp((p.x - 17) / 15, 0.0f, 1.0f), jaw = std::clamp((p.y - 50) / 16, 0.0f, 1.0f);
        return mix(mix(skin, shade, 0.75f * side * side + 0.45f * jaw), rgb(0xD8705C), 0.22f * cheek);
    });
    const auto paint = [&](const art::Polygon& shape, Colour colour, float strength = 1, float soft = 0) {
        const art::Mask mask = face.mask({shape});
        face.fill(
            soft > 0 ? art::blurred(mask, soft) : mask, [colour](Point) { return colour; }, strength);
    };
    // The eye lies deep under its brow.
    paint(stroke({4, 27}, {11, 24}, {20, 28}, {3, 7, 3}), shade, 0.55f, 1.6f);
    // From here on the order counts, as each layer covers the one before: white, iris, pupil,
    // glint, and the lashes over their upper edge.
    paint({{5.5f, 31.5f}, {8.5f, 28.2f}, {13, 27.4f}, {17.5f, 29.6f}, {19, 31.6f}, {15, 34}, {9, 34}}, rgb(0xF2EEE8));
    paint(art::circle({12.2f, 30.9f}, 3.5f), rgb(look.iris));
    paint(art::circle({12.2f, 30.9f}, 1.8f), rgb(0x100C10));
    paint(art::circle({13.4f, 29.5f}, 0.9f), rgb(0xFFFFFF));
    paint(stroke({4.8f, 31.6f}, {11.5f, 24.6f}, {20.6f, 30.8f}, {0.8f, 2.4f, 1.2f}), rgb(0x241418)); // lashes
    paint(stroke({8, 34.4f}, {13, 35.6f}, {18, 33.2f}, {0.3f, 0.9f, 0.3f}), shade, 0.8f);
    // Rows count downwards, so a larger frown lowers the brow's inner end only.
    paint(stroke({4.2f, 23.4f + look.brows}, {11, 19.4f}, {21, 23.6f}, {1.6f, 2.8f, 0.8f}), hair, 0.95f);
    // Nose and mouth.
    paint(stroke({3.4f, 30}, {2.6f, 38}, {4.6f, 42}, {0.6f, 1.2f, 1.8f}), shade, 0.55f, 0.7f);
    paint(art::circle({2.4f, 43.2f}, 1), rgb(0x7C3C34), 0.75f);
    paint({{0, 49.6f}, {2, 48.8f}, {5, 50}, {8.4f, 51.2f}, {5, 53.8f}, {0, 54.6f}}, rgb(look.lips), 0.9f, 0.4f);
    paint(stroke({-1, 51.4f}, {4, 50.9f}, {9, 51}, {0.9f, 0.9f, 0.5f}), rgb(0x582830), 0.9f);
    paint(stroke({-1, 57}, {2, 57.4f}, {5, 56.4f}, {1.2f, 1.4f, 0.6f}), shade, 0.5f, 0.8f);
    if (look.stubble) paint({{0, 46}, {8, 46}, {20, 40}, {32, 36}, {32, 64}, {0, 64}}, hair, 0.34f, 2);
    return face;
}

/// So many colours between two.
void add_colours(Block& block, const std::array<u32, 2>& from_to, int count) {
    for (int i = 0; i < count; ++i) {
        // Both ends are among the colours, hence count - 1; so there must be at least two.
        const u16 texel = art::to_texel(mix(rgb(from_to[0]), rgb(from_to[1]), float(i) / float(count - 1)));
        block.put(texel);
    }
}

} // namespace

Bytes figure_textures(const std::optional<FaceLook>& face, const StripLook& strips) {
    using T = FigureTextures;
    Block block;
    add_grey(block, Pattern::cloth); // 64 x 16 texels of 4 bits; so large, its folds don't need to fit
    add_colours(block, strips.hips, 16);
    // 64 x 8 texels of a byte each, which choose among the 256 colours that follow.
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 64; ++x)
            block.put(u8(std::lround(std::clamp(shade_of(Pattern::cloth, x, y), 0.0f, 1.0f) * 255)));
    add_colours(block, strips.knees, 256);
    for (int y = 0; y < 8; ++y) {
        for (int x = 0; x < 32; ++x) {
            const float share = std::clamp(shade_of(Pattern::cloth, x, y), 0.0f, 1.0f);
            const u16 texel = art::to_texel(mix(rgb(strips.elbows[0]), rgb(strips.elbows[1]), share));
            block.put(texel);
        }
    }
    for (int pattern = 0; pattern < int(Pattern::count); ++pattern) add_grey(block, Pattern(pattern));
    // The models use fixed offsets. Any piece above that grows or changes places has to be changed
    // in FigureTextures too; this catches a wrong sum, but not two pieces of equal size in the
    // wrong order.
    if (block.size() != T::face) throw std::logic_error("a figure's textures aren't where its models look for them");
    if (face) block.put(art::full_colour(half_face(*face)));
    return block.bytes;
}

} // namespace cartridge
