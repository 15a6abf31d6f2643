/// Triangles as the RDP itself takes them, beside a plain reference picture.
#include "tests/renderer/app/drawn_lists.hpp"

#include <cmath>
#include <numeric>

namespace {

struct Corner {
    float x, y;
    std::array<float, 4> color{};            // 0 to 255
    float s = 0, t = 0, distance = 1, z = 0; // texels; 1 and more; 0 to 1
};
using Corners = std::array<Corner, 3>;

// The bits go into the command's number as they are: 8 | WithShade | WithDepth makes 13.
enum Parts { WithDepth = 1, WithTexture = 2, WithShade = 4 };

/// What the game's own microcode does: the commands that describe the triangle.
Commands rawTriangle(Corners c, int parts, bool inPerspective = true) {
    // The commands describe a triangle from its top corner down. This sorts a copy, so the
    // caller's corners keep their order.
    std::ranges::sort(c, {}, &Corner::y);
    const auto& [top, middle, bottom] = c;
    // An edge without height would divide by zero; a flat top or bottom takes 0 instead.
    const auto slope = [](const Corner& a, const Corner& b) { return a.y == b.y ? 0 : (b.x - a.x) / (b.y - a.y); };
    const auto fixed = [](double value) { return uint32_t(int32_t(std::lround(value * 65536))); };
    // Starting values belong to the beginning of the top corner's line, not to the corner: for a
    // top at 20.25 inFirst is -0.25, and whatever is multiplied by it goes back a quarter of its
    // step for a line.
    const float major = slope(top, bottom), firstLine = std::floor(top.y), inFirst = firstLine - top.y;
    // Heights count quarter lines, so 20.25 is 81. The mask keeps a negative height from running
    // into the field beside it: -50 becomes 0xFF38.
    const auto quarters = [](float y) { return uint32_t(std::lround(y * 4)) & 0xFFFF; };
    const uint32_t first = uint32_t(8 | parts) << 24;
    // The heights go from the bottom up. After them come the edge below the middle corner, the
    // long edge from top to bottom and the edge above the middle corner.
    Commands result{{first | quarters(bottom.y), quarters(middle.y) << 16 | quarters(top.y)},
                    {fixed(middle.x), fixed(slope(middle, bottom))},
                    {fixed(top.x + major * inFirst), fixed(major)},
                    {fixed(top.x + slope(top, middle) * inFirst), fixed(slope(top, middle))}};

    struct Steps {
        double start, perPixel, perLine;
    };
    // Finds how a value that is linear on the screen changes per pixel and per line, the latter
    // along the long edge and not straight down. What the middle corner has beyond that edge is
    // divided by its distance from it: in the flat texture below s is 960 there and the edge is
    // 280 - 52 = 228 pixels away, so it is 960 / 228 = 4.2 per pixel. Corners on one line would
    // divide by zero.
    const auto stepsOf = [&](auto value) -> Steps {
        const double a = value(top), b = value(middle), d = value(bottom);
        const double alongMajor = (d - a) / (bottom.y - top.y);
        const double across = middle.x - (top.x + major * (middle.y - top.y));
        return {a + alongMajor * inFirst, (b - a - alongMajor * (middle.y - top.y)) / across, alongMajor};
    };
    // The upper halves of four values share a command and their lower halves come two commands
    // later, so 1.5 travels as 1 and 0x8000.
    const auto append = [&](const std::array<Steps, 4>& values) {
        const auto integers = [&](auto member) {
            const auto half = [&](int i) { return fixed(values[i].*member) >> 16; };
            return DisplayListCommand{half(0) << 16 | half(1), half(2) << 16 | half(3)};
        };
        const auto fractions = [&](auto member) {
            const auto half = [&](int i) { return fixed(values[i].*member) & 0xFFFF; };
            return DisplayListCommand{half(0) << 16 | half(1), half(2) << 16 | half(3)};
        };
        // These are not zeros, so the picture would suffer if the renderer took them for steps.
        const DisplayListCommand unused{0x12345678, 0x9ABCDEF0};
        result.insert(result.end(), {integers(&Steps::start), integers(&Steps::perPixel), fractions(&Steps::start),
                                     fractions(&Steps::perPixel), integers(&Steps::perLine), unused,
                                     fractions(&Steps::perLine), unused});
    };
    if (parts & WithShade) {
        std::array<Steps, 4> colors;
        for (int i = 0; i < 4; ++i) colors[i] = stepsOf([i](const Corner& corner) { return corner.color[i]; });
        append(colors);
    }
    if (parts & WithTexture) {
        // Divided by the distance, s, t and 1 itself are linear on the screen and can be stepped.
        // With s = 30 at a distance of 4 the commands hold 240 and 8191.75, and 240 / 8191.75 *
        // 32767 gives back 960, which is 30 texels of 32 steps.
        const auto divided = [=](float value, const Corner& corner) {
            return inPerspective ? value / corner.distance : value;
        };
        append({stepsOf([=](const Corner& corner) { return divided(corner.s * 32, corner); }),
                stepsOf([=](const Corner& corner) { return divided(corner.t * 32, corner); }),
                stepsOf([=](const Corner& corner) { return divided(32767, corner); }), Steps{}});
    }
    // Depth comes after colours and texture and has its own layout: whole 32-bit values that
    // aren't split.
    if (parts & WithDepth) {
        const Steps z = stepsOf([](const Corner& corner) { return corner.z * 32767; });
        result.insert(result.end(), {{fixed(z.start), fixed(z.perPixel)}, {fixed(z.perLine), 0}});
    }
    return result;
}

/// The corners' parts in a pixel, or nothing near and outside the edges.
std::optional<std::array<float, 3>> weightsAt(const Corners& c, float x, float y) {
    const auto area = [](float ax, float ay, float bx, float by) { return ax * by - ay * bx; };
    const float whole = area(c[1].x - c[0].x, c[1].y - c[0].y, c[2].x - c[0].x, c[2].y - c[0].y);
    std::array<float, 3> weights;
    for (int i = 0; i < 3; ++i) {
        const Corner &a = c[(i + 1) % 3], &b = c[(i + 2) % 3];
        const float part = area(b.x - a.x, b.y - a.y, x - a.x, y - a.y);
        // An area over the edge's length is the pixel's distance from that edge. The sign of the
        // whole makes it positive inside, whichever way round the corners go, and less than one
        // pixel counts as too near to compare.
        if (part / std::copysign(std::hypot(b.x - a.x, b.y - a.y), whole) < 1) return std::nullopt;
        weights[i] = part / whole;
    }
    return weights;
}

const Commands rawBegin{{0x3F10013F, image}, {0x3E000000, depthImage}, {0x2D000000, 0x005003C0}};
Commands rawFill(uint32_t color) { return {{0x2F300000, 0}, {0x37000000, color}, {0x364FC3BC, 0}, {0x27000000, 0}}; }

class RawTriangles : public DrawnLists {
protected:
    void drawRaw(const Commands& commands) {
        // Every pixel starts as 1, which expectPicture takes for undrawn.
        const Commands all = rawBegin + rawFill(0x00010001) + commands + Commands{{0x29000000, 0}};
        std::memcpy(memory + list, all.data(), all.size() * sizeof all[0]);
        screen.application.processDisplayLists(memory, list, list + uint32_t(all.size() * sizeof all[0]), false);
    }

    /// Compares what is well inside the triangle, and that nothing far outside is drawn.
    template <class Color> void expectPicture(const Corners& corners, const std::string& name, Color color) {
        int inside = 0, wrong = 0;
        for (uint32_t y = 0; y < 240; ++y)
            for (uint32_t x = 0; x < 320; ++x) {
                const auto weights = weightsAt(corners, float(x), float(y));
                if (!weights) continue;
                ++inside;
                const std::array<float, 3> expected = color(*weights);
                const uint16_t drawn = pixel(x, y);
                // A channel has five bits, at bits 11, 6 and 1, so 128 of 255 is expected as 15.6
                // of 31. Each wrong channel counts, but the first alone is reported.
                for (int i = 0; i < 3; ++i)
                    if (std::abs(float(drawn >> (11 - 5 * i) & 31) - expected[i] * 31 / 255) > 1.1f && wrong++ == 0)
                        ADD_FAILURE() << name << ": channel " << i << " at " << x << ", " << y << " is "
                                      << (drawn >> (11 - 5 * i) & 31) << " instead of " << expected[i] * 31 / 255;
            }
        EXPECT_GT(inside, 500) << name;
        EXPECT_EQ(wrong, 0) << name;
        int outside = 0;
        for (uint32_t y = 0; y < 240; ++y)
            for (uint32_t x = 0; x < 320; ++x) outside += pixel(x, y) != 1;
        // Here outside counts whatever was drawn, the inside included. The margin leaves room for
        // the rim that weightsAt leaves out.
        EXPECT_NEAR(outside, inside, inside / 4 + 300) << name;
    }
};

constexpr uint32_t modeHigh = 0x2F0800C0; // one cycle, no dither, textures in perspective
const Commands opaque{{modeHigh, 0x0F0A4000}}, shades{{0x3CFFFFFF, 0xFFFE793C}}, texels{{0x3CFFFFFF, 0xFFFCF279}},
    primitive{{0x3CFFFFFF, 0xFFFDF6FB}, {0x3A000000, 0xFF8000FF}};
constexpr std::array<float, 4> redCorner{255, 0, 0, 255}, greenCorner{0, 255, 0, 255}, blueCorner{0, 0, 255, 255};

} // namespace

TEST_F(RawTriangles, CoverWhatTheirEdgesEnclose) {
    const std::pair<const char*, Corners> cases[]{
        {"middle corner to the right", {{{50.5f, 20.25f}, {200, 80.75f}, {70, 200}}}},
        {"middle corner to the left", {{{250, 20}, {30.25f, 120}, {200, 200.5f}}}},
        {"flat top", {{{50, 30}, {250, 30}, {120, 150}}}},
        {"flat bottom", {{{120, 30.5f}, {50, 150}, {250, 150}}}},
        {"partly outside", {{{-100, -50}, {400, 60}, {100, 300}}}},
    };
    for (const auto& [name, corners] : cases) {
        drawRaw(opaque + primitive + rawTriangle(corners, 0));
        expectPicture(corners, name, [](auto) { return std::array<float, 3>{255, 128, 0}; });
        Corners shaded = corners;
        // With one full channel in each corner, the weights of a pixel are its colour.
        shaded[0].color = redCorner, shaded[1].color = greenCorner, shaded[2].color = blueCorner;
        drawRaw(opaque + shades + rawTriangle(shaded, WithShade));
        expectPicture(corners, std::string(name) + ", shaded", [](auto w) {
            return std::array<float, 3>{w[0] * 255, w[1] * 255, w[2] * 255};
        });
    }
}

TEST_F(RawTriangles, WearTheirTexture) {
    // Red rises with s, green with t.
    for (uint32_t i = 0; i < 32 * 32; ++i) memory.write16(texture + 2 * i, uint16_t(i % 32 << 11 | i / 32 << 6 | 1));
    const Commands load{{0x3D10001F, texture},
                        {0x35101000, 0x07000000},
                        {0x34000000, 0x0707C07C},
                        {0x35101000, 0x00000000},
                        {0x32000000, 0x0007C07C}};
    const Corners corners{{{.x = 40, .y = 20, .s = 0, .t = 0, .distance = 1},
                           {.x = 280, .y = 60, .s = 30, .t = 0, .distance = 4},
                           {.x = 100, .y = 220, .s = 0, .t = 30, .distance = 2}}};
    for (const bool inPerspective : {false, true}) {
        drawRaw(Commands{{inPerspective ? modeHigh : modeHigh & ~0x80000u, 0x0F0A4000}} + texels + load +
                rawTriangle(corners, WithTexture, inPerspective));
        expectPicture(corners, inPerspective ? "in perspective" : "flat", [&](std::array<float, 3> w) {
            // Weights on the screen become weights on the surface: halfway between distances 1 and
            // 4 they are 0.5 and 0.125, so s is a fifth of 30 and not half of it.
            if (inPerspective)
                for (int i = 0; i < 3; ++i) w[i] /= corners[i].distance;
            const float sum = w[0] + w[1] + w[2];
            return std::array<float, 3>{w[1] / sum * 30 * 255 / 31, w[2] / sum * 30 * 255 / 31, 0};
        });
    }
}

TEST_F(RawTriangles, HideWhatLiesBehindThem) {
    constexpr uint32_t compareAndUpdate = 0x0F0A4030;
    // The depth image is filled as if it were the picture, which has to be set back before the
    // triangles come.
    const Commands clearDepth =
        Commands{{0x3F10013F, depthImage}} + rawFill(0xFFFCFFFC) + Commands{{0x3F10013F, image}};
    Corners near{{{40, 20}, {280, 20}, {160, 220}}}, far{{{40, 200}, {280, 200}, {160, 10}}};
    for (Corner& corner : near) corner.color = redCorner, corner.z = 0.25f;
    for (Corner& corner : far) corner.color = greenCorner, corner.z = 0.75f;
    for (const bool nearFirst : {false, true}) {
        const Commands a = rawTriangle(near, WithShade | WithDepth), b = rawTriangle(far, WithShade | WithDepth);
        drawRaw(clearDepth + Commands{{modeHigh, compareAndUpdate}} + shades + (nearFirst ? a + b : b + a));
        // Both triangles cover this pixel. The next one is beside the near triangle, whose sides
        // are 15 pixels from the middle at that height.
        EXPECT_EQ(pixel(160, 100), red);
        EXPECT_EQ(pixel(70, 195), green);
    }
}
