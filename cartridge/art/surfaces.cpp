/*
 * Paints each surface as a function from a texel to a brightness of roughly 0 to 1, then packs the
 * results two to a byte. The painters keep no state: their randomness comes from hashing
 * coordinates with a seed, so a build gives the same textures every time. Most combine a pattern
 * of cells, such as stones or boards, with smooth noise for grain. Cell numbers are wrapped before
 * they are hashed, which lets patterns carry on across the edges.
 */
#include "cartridge/art/surfaces.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace cartridge::art {
namespace {

constexpr int width = Texture::width, height = Texture::height;

/// Chance that is the same each time.
float chance(int x, int y, unsigned seed) {
    // Unsigned arithmetic wraps around, so overflow is harmless here.
    unsigned value = unsigned(x) * 0x9E3779B1u ^ unsigned(y) * 0x85EBCA77u ^ seed * 0xC2B2AE3Du;
    value = (value ^ value >> 15) * 0x2C1B3C6Du;
    value = (value ^ value >> 12) * 0x297A2D39u;
    // Sixteen bits fit a float exactly. Both 0 and 1 can come out, so callers that scale the
    // result must cope with the upper end.
    return float((value ^ value >> 15) & 0xFFFF) / 0xFFFF;
}
// The remainder of a negative number is negative in C++: -3 % 32 is -3, and adding 32 gives 29.
int around(int value, int size) { return (value % size + size) % size; }

/// Clouds between 0 and 1 that repeat with the texture. The cells of the coarsest ones have these sizes.
float clouds(float x, float y, int cell_width, int cell_height, unsigned seed) {
    float sum = 0, weight = 0.5f, total = 0;
    // Each round halves the cells and their weight and takes another seed, until a side would fall
    // below 2. Cells of 64 x 4 thus give two layers, 64 x 4 and 32 x 2. Both sides must start at 2
    // or more, or the total stays 0, and they must divide the texture's size for the pattern to
    // repeat.
    for (; cell_width >= 2 && cell_height >= 2; cell_width /= 2, cell_height /= 2, weight /= 2, ++seed) {
        const int columns = width / cell_width, rows = height / cell_height;
        const float i = x / float(cell_width), j = y / float(cell_height);
        const int left = int(std::floor(i)), top = int(std::floor(j));
        // Level at 0 and 1, so no creases show along the borders of the cells.
        const auto smooth = [](float t) { return t * t * (3 - 2 * t); };
        const float u = smooth(i - float(left)), v = smooth(j - float(top));
        const auto at = [&](int a, int b) { return chance(around(left + a, columns), around(top + b, rows), seed); };
        sum += weight * std::lerp(std::lerp(at(0, 0), at(1, 0), u), std::lerp(at(0, 1), at(1, 1), u), v);
        total += weight;
    }
    return sum / total;
}

/// A block with rounded edges: how much light falls on a place so far from its left, top, right and bottom edge.
float block(float left, float top, float right, float bottom, float joint) {
    // The nearest edge decides: up to the joint's width it is dark, and 1.5 texels further in it
    // is fully lit. Light comes from above, so the two texels below the top joint are brighter and
    // those above the bottom one darker.
    const float edge = std::min({left, top, right, bottom});
    const float inside = std::clamp((edge - joint) / 1.5f, 0.0f, 1.0f);
    const float lit_edge = top < joint + 2 ? 0.16f : bottom < joint + 2 ? -0.12f : 0.0f;
    return inside * (1 + lit_edge);
}

// Finds the course and the stone that hold the texel, then shades it as a block. The last course
// ends at 64, the texture's height, which stops the search for y up to 63.
float masonry(int x, int y) {
    constexpr std::array courses{0, 14, 25, 40, 51, 64};
    int course = 0;
    while (y >= courses[size_t(course) + 1]) ++course;
    // Stones of all widths, and joints that aren't quite straight.
    const int stones = 6 + course % 2;
    const auto joint_at = [&](int stone) {
        // Joints move by up to 0.3 of a stone either way, so they can't overtake each other. The
        // part that grows with the course keeps them from lining up above one another.
        const float shift = 0.6f * (chance(around(stone, stones), course, 3) - 0.5f) + float(course) * 0.43f;
        return (float(stone) + shift) * width / float(stones);
    };
    const float bend = 1.6f * (clouds(float(x), float(y), 16, 16, 21) - 0.5f);
    // Far enough left for every course: the largest shift is 4 * 0.43 + 0.3 = 2.02 stones, so the
    // joint of stone -4 lies before x = 0.
    int stone = -4;
    while (float(x) >= joint_at(stone + 1)) ++stone;
    const float shape =
        block(float(x) - joint_at(stone) + bend, float(y - courses[size_t(course)]) + bend,
              joint_at(stone + 1) - float(x) - bend, float(courses[size_t(course) + 1] - 1 - y) - bend, 0);
    const float tone = 0.42f + 0.34f * chance(around(stone, stones), course, 5);
    const float grain = clouds(float(x), float(y), 16, 16, 7) - 0.5f;
    // The first value is the mortar, which shows wherever the stone is darker.
    return std::max(0.16f + 0.2f * grain, shape * (tone + 0.6f * grain));
}

// Scatters one centre in each cell and gives the texel to the nearest. Where the second nearest is
// as close, two stones meet and the dome falls to 0.
float cobbles(int x, int y) {
    constexpr int cell = 8, columns = width / cell, rows = height / cell;
    float nearest = 1e9f, second = 1e9f, tone = 0, above = 0;
    for (int j = -2; j <= 2; ++j) {
        for (int i = -2; i <= 2; ++i) {
            // Chance gets the wrapped cell but the distance uses the unwrapped one, so a stone cut
            // by the edge continues on the other side. Shifting odd rows by half a cell fits too,
            // since there are 8 rows.
            const int a = x / cell + i, b = y / cell + j, column = around(a, columns), row = around(b, rows);
            const float dx =
                            (float(a) + 0.5f * float(row % 2) + 0.2f + 0.5f * chance(column, row, 1)) * cell - float(x),
                        dy = (float(b) + 0.25f + 0.5f * chance(column, row, 2)) * cell - float(y);
            const float distance = std::hypot(dx, dy);
            if (distance < nearest) {
                second = nearest, nearest = distance;
                tone = chance(column, row, 3), above = dy;
            } else {
                second = std::min(second, distance);
            }
        }
    }
    const float dome = std::clamp((second - nearest) / 3.5f, 0.0f, 1.0f);
    // `above` is positive over the stone's centre, which makes its upper side brighter.
    return dome * (0.5f + 0.28f * tone + 0.035f * above) + 0.18f * clouds(float(x), float(y), 8, 8, 4);
}

float planks(int x, int y) {
    constexpr int board = 16;
    // Each board has one joint at a column of its own. It can come out as 128, which wraps to 0
    // below.
    const int row = y / board, across = y % board, end = int(chance(row, 0, 1) * width);
    // Cells much wider than high stretch the noise along the board, and the seed differs from row
    // to row so that the grain stops at the gaps.
    const float grain = clouds(float(x), float(y), 64, 4, unsigned(20 + row));
    const float fibre = clouds(float(x), float(y), 32, 2, 31);
    const bool gap = across == 0 || around(x - end, width) == 0;
    const float nail = around(x - end, width) == 3 && (across == 4 || across == 12) ? 0.4f : 1.0f;
    const float tone = 0.45f + 0.2f * chance(row, 1, 2);
    return gap ? 0.05f : nail * (tone + 0.45f * (grain - 0.5f) + 0.3f * (fibre - 0.5f) + (across == 1 ? 0.12f : 0));
}

float thatch(int x, int y) {
    // Bundles hang over each other in layers.
    constexpr int layer = 32;
    const float ragged = 5 * clouds(float(x), 0, 4, 64, 2);
    const float below = float(around(y + int(ragged), layer)) / layer;
    // The raggedness can carry y past the bottom: 63 + 5 = 68 falls in layer 2, which wraps to
    // layer 0, the one at the top.
    const float straw = chance(x, (y + int(ragged)) / layer % 2, 6), strand = clouds(float(x), float(y), 2, 16, 8);
    return 0.2f + 0.4f * below + 0.25f * straw + 0.3f * (strand - 0.5f);
}

float tiles(int x, int y) {
    constexpr int tile = 16, rows = 16;
    // Odd rows are shifted by half a tile, 8 texels. `rows` is the height of a tile, so there are
    // four rows and the shift fits when the texture repeats.
    const int row = y / rows, shifted = around(x + row % 2 * tile / 2, width);
    const float across = (float(shifted % tile) + 0.5f) / tile * 2 - 1, down = float(y % rows) / rows;
    // Rounded at the lower end, where the one below shows in the shade.
    const float end = 0.72f + 0.28f * std::sqrt(std::max(0.0f, 1 - across * across));
    if (down > end) return 0.1f;
    const float gap = std::abs(across) > 0.9f ? 0.5f : 1.0f;
    const float tone = 0.42f + 0.25f * chance(shifted / tile, row, 4);
    return gap * (tone + 0.3f * down) + 0.3f * (clouds(float(x), float(y), 8, 8, 5) - 0.5f);
}

float earth(int x, int y) {
    // Here and there a pebble, with its shade below.
    constexpr int cell = 8;
    const int column = x / cell, row = y / cell;
    // The centre lies 3 to 5 texels into the cell and the radius is at most 2.4, so a pebble never
    // leaves its cell and neighbours needn't be searched.
    const float size = 1 + 1.4f * chance(column, row, 8), dx = float(x % cell) - 3 - 2 * chance(column, row, 9),
                dy = float(y % cell) - 3 - 2 * chance(column, row, 10);
    const bool is_there = chance(column, row, 11) > 0.6f;
    const float pebble = !is_there                       ? 0
                         : std::hypot(dx, dy) < size     ? 0.16f - 0.04f * dy
                         : std::hypot(dx, dy - 1) < size ? -0.12f
                                                         : 0;
    return 0.1f + 0.55f * clouds(float(x), float(y), 32, 32, 3) + 0.25f * clouds(float(x), float(y), 4, 4, 13) + pebble;
}

/// Dark, with glints on short waves.
float water(int x, int y) {
    const float swell = clouds(float(x), float(y), 64, 16, 1), waves = clouds(float(x), float(y), 32, 4, 6);
    // Only crests above 0.6 glint, and steeply: a wave of 0.8 adds 0.52.
    return 0.12f + 0.35f * swell + 2.6f * std::max(0.0f, waves - 0.6f);
}

/// Panes in lead, and the light of a fire behind them: brightest low down.
float window(int x, int y) {
    // Height runs along x and width along y, because the window lies on its side.
    const float up = (float(x) + 0.5f) / width, across = std::abs((float(y) + 0.5f) / height * 2 - 1);
    const bool frame = across > 0.88f || up < 0.04f, mullion = across < 0.07f || std::abs(up - 0.62f) < 0.02f;
    if (frame || mullion) return 0;
    const bool lead = (x + 2 * y) % 32 < 2 || around(x - 2 * y, 32) < 2;
    // The two diagonals number the panes, each with its own brightness. Wrapping before dividing
    // keeps negative values apart from positive ones: -1 becomes 511 and lands in strip 15, not 0.
    const float pane = 0.12f * chance((x + 2 * y) / 32, around(x - 2 * y, 512) / 32, 1);
    return (lead ? 0.45f : 1.0f) * (1.02f - 0.45f * up - 0.15f * across + pane - 0.06f);
}

float cloth(int x, int y) {
    const float weave = 0.06f * float((x + y) % 2);
    const float border = y < 5 || y >= height - 5 ? 0.75f : 0;
    // Lozenges with a dot in each.
    const int u = std::abs(around(x, 32) - 16), v = std::abs(y - 32);
    // Around the centre at x = 16, y = 32 the outline passes where 1.5 * u + v is about 24: 16
    // texels to the side, where it touches the next lozenge, and 24 up or down.
    const bool line = std::abs(u * 3 / 2 + v - 24) < 2, dot = u * u + v * v < 14;
    return std::max(
               {border, line ? 0.7f : 0.0f, dot ? 0.9f : 0.0f, 0.12f + 0.15f * clouds(float(x), float(y), 16, 16, 2)}) +
           weave;
}

float moon(int x, int y) {
    const float u = (float(x) + 0.5f) / width * 2 - 1, v = (float(y) + 0.5f) / height * 2 - 1;
    const float seas = clouds(float(x), float(y), 64, 32, 12), rim = u * u + v * v;
    // Seas begin where the clouds pass 0.44 and are darkest from 0.69. The fourth power of the
    // distance from the centre dims little but the rim.
    return 1.0f - 0.75f * std::clamp((seas - 0.44f) * 4, 0.0f, 1.0f) - 0.15f * rim * rim;
}

float stars(int x, int y) {
    // Of 8192 texels, about 12 become bright stars and 25 faint ones.
    const float star = chance(x, y, 77);
    return star > 0.9985f ? 1.0f : star > 0.9955f ? 0.4f : 0;
}

// Indexed by Texture::Name, so the order must be the same as there. The assertion below checks
// only the number of entries.
constexpr float (*painters[])(int, int){masonry, cobbles, planks, thatch, tiles, earth,
                                        water,   window,  cloth,  moon,   stars};
static_assert(std::size(painters) == Texture::count);

} // namespace

// Rows run from the top, with the left texel of each pair in the high four bits, 4096 bytes in
// all. The name must be that of a surface, not `count`.
Bytes texture(Texture::Name name) {
    Bytes texels;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; x += 2) {
            const auto level = [&](int column) {
                // A little grain hides the steps between sixteen greys.
                const float grain = name == Texture::stars ? 0.5f : 0.25f + 0.5f * chance(column, y, 99);
                // A brightness of 0.42 gives 6.3; with grain from 0.25 to 0.75 it becomes 6 in
                // most places and 7 in about a tenth. Stars are rounded plainly, which keeps the
                // sky between them even. The clamp holds painters that go beyond 0 or 1 within
                // four bits.
                return u8(std::clamp(painters[name](column, y) * 15 + grain, 0.0f, 15.0f));
            };
            texels.push_back(u8(level(x) << 4 | level(x + 1)));
        }
    }
    return texels;
}

} // namespace cartridge::art
