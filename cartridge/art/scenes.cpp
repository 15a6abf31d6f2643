/*
 * Composes the title picture and two logos. Bird, castle, hills and trees are built as shapes, the
 * first two about an origin of their own, then moved into place, turned into masks and painted.
 * Painting goes from the back to the front, since each fill covers what is there: the order of the
 * calls is the depth of the scene. Places are in pixels, so `scale` changes how fine a picture is
 * and not its composition. Noise gets fixed seeds, so the same scale gives the same picture each
 * time.
 */
#include "cartridge/art/scenes.hpp"

#include "cartridge/art/lettering.hpp"

#include <algorithm>
#include <cmath>

namespace cartridge::art {

/// Goes on from the last point over curves of three points each.
static void curve(Polygon& polygon, std::initializer_list<Point> points) {
    constexpr int steps = 12;
    // The polygon must have a point already, and the number of points must be a multiple of three,
    // or the loop runs past the end.
    for (const Point* p = points.begin(); p != points.end(); p += 3) {
        // A copy, since push_back may move the points elsewhere. It is in the polygon already, so
        // the steps begin at 1.
        const Point from = polygon.back();
        for (int i = 1; i <= steps; ++i) {
            const float t = float(i) / steps, u = 1 - t;
            polygon.push_back(from * (u * u * u) + p[0] * (3 * u * u * t) + p[1] * (3 * u * t * t) +
                              p[2] * (t * t * t));
        }
    }
}

/// A right half, and the same mirrored.
static Shape both_sides(const Polygon& half) {
    // The half has to begin and end at x = 0 for the two to meet without a gap. They go round in
    // opposite ways, which mask() evens out for each polygon.
    Polygon other = half;
    for (Point& p : other) p.x = -p.x;
    return {half, other};
}

// The tip of the wing is at x = 1, so the scale in moved() is half the span: 30 makes a bird 60
// pixels wide. The origin lies between the wings.
Shape kestrel() {
    Polygon half{{0, -0.19f}};
    curve(half, {{0.04f, -0.19f},
                 {0.065f, -0.15f},
                 {0.06f, -0.09f}, // the head
                 {0.14f, -0.1f},
                 {0.26f, -0.26f},
                 {0.42f, -0.29f}, // to the wrist
                 {0.6f, -0.31f},
                 {0.84f, -0.2f},
                 {1, 0.03f}}); // along the longest feather
    // Goes to and fro along the back of the wing, which leaves notches between the feathers. The
    // next curve sets out from the last of these points.
    for (const auto [x, y] : {Point{0.9f, -0.05f}, {0.92f, 0.02f}, {0.82f, -0.06f}, {0.83f, 0}, {0.73f, -0.07f}})
        half.push_back({x, y});
    curve(half, {{0.6f, -0.08f},
                 {0.44f, 0.02f},
                 {0.09f, 0.08f}, // the inner wing
                 {0.09f, 0.18f},
                 {0.06f, 0.24f},
                 {0.055f, 0.3f}, // the body
                 {0.07f, 0.42f},
                 {0.1f, 0.54f},
                 {0.15f, 0.68f}, // the tail, spread
                 {0.1f, 0.73f},
                 {0.05f, 0.75f},
                 {0, 0.75f}});
    Shape bird = both_sides(half);
    // On the left only, so it is added after mirroring.
    bird.push_back({{-0.03f, -0.18f}, {-0.1f, -0.14f}, {-0.085f, -0.11f}, {-0.03f, -0.1f}}); // looks aside
    return bird;
}

// The origin is at the foot of the great tower. Heights are given upwards and negated here; a
// negative foot lies below the ground, for walls that go down a slope.
Shape keep() {
    Shape shape;
    // `lean` widens the foot on each side: the great tower goes from -13 to 12 at its top and from
    // -15 to 14 at its foot.
    const auto wall = [&](float left, float right, float foot, float top, float lean = 0) {
        shape.push_back({{left - lean, -foot}, {left, -top}, {right, -top}, {right + lean, -foot}});
    };
    // An overhanging crown with merlons.
    const auto crown = [&](float left, float right, float top, int merlons) {
        wall(left - 1.2f, right + 1.2f, top, top + 3.5f);
        // Merlons and the gaps between them are equally wide: six merlons and five gaps over 27.4
        // make steps of 2.49. They rise 2.5 above the solid part, which is 3.5 high.
        const float step = (right - left + 2.4f) / (float(merlons) * 2 - 1);
        for (int i = 0; i < merlons; ++i) {
            const float x = left - 1.2f + float(2 * i) * step;
            wall(x, x + step, top, top + 6);
        }
    };
    const auto roof = [&](float left, float right, float foot, float top) {
        const float middle = (left + right) / 2;
        // The whole outline in spite of its name: down the right side, back along the foot and up
        // the left side. The inner points pull both sides inwards.
        Polygon half{{middle, -top}};
        curve(half, {{middle + 0.5f, -top * 0.7f - foot * 0.3f}, {right - 0.5f, -foot - 3}, {right + 1.5f, -foot}});
        // All its points are at the height of the foot, so the curve is a straight line.
        curve(half, {{middle, -foot}, {middle, -foot}, {left - 1.5f, -foot}});
        curve(half, {{left + 0.5f, -foot - 3}, {middle - 0.5f, -top * 0.7f - foot * 0.3f}, {middle, -top}});
        shape.push_back(half);
    };
    wall(-13, 12, 0, 44, 2), crown(-13, 12, 44, 6);                   // the great tower
    wall(-21.5f, -12.5f, -4, 58, 0.6f), roof(-21.5f, -12.5f, 58, 82); // the watch tower
    shape.push_back({{-17.3f, -80}, {-17.3f, -88}, {-10, -85.5f}, {-17, -83.5f}});
    wall(-34, -20, -10, 18), crown(-34, -20, 18, 4);
    wall(12, 24, -6, 26, 1), crown(12, 24, 26, 4);
    wall(24, 40, -12, 12), crown(26, 40, 12, 5);
    wall(38, 45, -16, 22, 0.6f), roof(38, 45, 22, 36);
    return shape;
}

/// Letters cut into something that shines, lit from the upper left.
static void carve(Picture& picture, const Shape& shape, float depth, const std::vector<Stop>& metal) {
    const Mask mask = picture.mask(shape), form = blurred(carved(mask, depth), 0.3f);
    // Wider than the letters and painted before them, so that only a dark rim is left around them.
    const Mask shadow = blurred(mask, 2.5f);
    picture.fill(
        shadow, [](Point) { return rgb(0x07060d); }, 0.85f);
    picture.fill(mask, [&](Point p) {
        // Back from the place to its texel, as `form` is read by texels.
        const int x = int(p.x * picture.scale), y = int(p.y * picture.scale);
        // Depth on the next texel less that on the one before; at the border the texel itself
        // stands in for the missing one.
        const float across = form.at(std::min(x + 1, form.width - 1), y) - form.at(std::max(x - 1, 0), y);
        const float down = form.at(x, std::min(y + 1, form.height - 1)) - form.at(x, std::max(y - 1, 0));
        // The differences span two texels, so scale / 2 makes them slopes for each pixel, whatever
        // the scale. Where depth grows by 1 a pixel downwards, light is 0.85 and the metal is
        // multiplied by 1.14; on the opposite slope it is 0.66, and on level ground 0.9.
        const float light = (across * 0.55f + down * 0.85f) * picture.scale / 2;
        return gradient(metal, p.y) * (0.9f + 0.28f * light);
    });
}

static void write_name(Picture& picture) {
    constexpr float foot = 152;
    const Lettering large{42}, small{29};
    const float middle = width_of("RELMAR", small), gap = 4;
    // Both large letters, the small ones between them and two gaps. Half of it left of 160 centres
    // the name in the 320 pixels.
    const float width = width_of("G", large) + middle + width_of("K", large) + 2 * gap;
    float x = 160 - width / 2;
    Shape name = moved(letters("G", large), {x, foot});
    x += width_of("G", large) + gap;
    add(name, moved(letters("RELMAR", small), {x, foot}));
    // Thin strokes are kept at 0.6 of a stem: 0.6 * 0.19 * 8 is 0.9 pixels, where the usual values
    // would leave 0.57.
    const Lettering series{8, 0.19f, 0.75f, 0.6f};
    // Above the small letters and between the large ones: it stands 33 above the foot and is 8
    // high, while the small ones reach 29 and the large ones 42.
    add(name, letters("KESTRUN", series, {x + middle / 2, foot - 33}));
    add(name, moved(letters("K", large), {x + middle + gap, foot}));
    carve(picture, name, 3, {{106, rgb(0xfff3d6)}, {128, rgb(0xf2d3a0)}, {150, rgb(0xc98a5a)}});
}

// --- the title -------------------------------------------------------------------------------------------------------

/// A ridge against the sky: its form above the foot, made rough by noise.
static Shape ridge(float foot, float relief, float rough, unsigned seed, std::function<float(float)> form) {
    // Begins and ends below the picture and beyond its sides, so that nothing but the ridge itself
    // shows.
    Polygon line{{-10, 260}};
    // Noise goes from 0 to 1, so the form is moved by at most half the relief: 13 pixels up or
    // down for 26.
    for (float x = -10; x <= 330; x += 0.5f)
        line.push_back({x, foot - form(x) - relief * (noise({x / rough, 0.5f}, 6, seed) - 0.5f)});
    line.push_back({330, 260});
    return {line};
}

/// Firs in a row, higher towards the sides of the picture.
static Shape forest(float foot, float height, unsigned seed) {
    Shape trees;
    for (float x = -6; x < 326;) {
        const float chance = noise({x * 0.7f, 0}, 1, seed), aside = std::abs(x - 160) / 160;
        // A height of 16 gives trees of 4 to 7 pixels in the middle, and 11 to 21 at the sides.
        const float top = foot - height * (0.35f + 0.65f * aside * aside) * (0.7f + 0.6f * chance),
                    wide = 3 + 3 * chance;
        Polygon tree{{x, top}};
        constexpr int branches = 6;
        // Down the right side and back up the left one, with tip and fork exchanged, so that the
        // outline goes round the tree.
        for (const float side : {1.0f, -1.0f})
            for (int i = 0; i < branches; ++i) {
                const int row = side > 0 ? i + 1 : branches - i;
                // The lowest branches are 8 pixels below the foot, where the ground added at the
                // end takes over.
                const float y = top + (foot + 8 - top) * float(row) / branches, reach = wide * float(row) / branches;
                const Point tip{x + side * reach, y}, fork{x + side * reach * 0.55f, y - 0.4f};
                tree.insert(tree.end(), {side > 0 ? tip : fork, side > 0 ? fork : tip});
            }
        trees.push_back(tree);
        // Steps of 2.2 to 4.7 pixels; always above zero, so the loop ends.
        x += 2.2f + 2.5f * noise({x * 1.3f, 9}, 1, seed);
    }
    trees.push_back({{0, foot}, {0, 241}, {320, 241}, {320, foot}});
    return trees;
}

Picture castle_at_dusk(float scale) {
    Picture picture(320, 240, scale);
    constexpr Point sun{178, 64};
    constexpr float radius = 43;

    const std::vector<Stop> sky{{0, rgb(0x0c1024)},   {42, rgb(0x241b3d)},  {78, rgb(0x5b2a48)},
                                {104, rgb(0xa5443f)}, {122, rgb(0xe08a4a)}, {140, rgb(0xf3bd74)}};
    picture.fill([&](Point p) {
        // Places are divided by 70 across and by 9 down, which draws the clouds out into level
        // streaks.
        const float clouds = noise({p.x / 70, p.y / 9}, 5, 7);
        // Full over the sun itself, then fading: 30 pixels outside its edge 0.37 is left, and the
        // share mixed in is 0.2.
        const float glow = std::exp(-std::max(0.0f, std::hypot(p.x - sun.x, p.y - sun.y) - radius) / 30);
        return mix(gradient(sky, p.y + 26 * (clouds - 0.5f)), rgb(0xf08a55), 0.55f * glow);
    });
    picture.fill(picture.mask({circle(sun, radius)}), [&](Point p) {
        // `low` goes from 0 at the top of the sun to 1 at its foot, so the veil thickens downwards
        // and is missing at the top.
        const float veil = noise({p.x / 60, p.y / 6}, 5, 21), low = (p.y - sun.y + radius) / (2 * radius);
        return mix(gradient({{0, rgb(0xffeec4)}, {0.5f, rgb(0xfcc77c)}, {1, rgb(0xe8743f)}}, low), rgb(0xa5443f),
                   std::clamp((veil - 0.56f) * 4, 0.0f, 0.8f) * low);
    });

    const auto peak = [](float at, float height, float width) {
        // Captures by value, as the function is called after peak() has returned.
        return [=](float x) { return height * std::exp(-std::abs(x - at) / width); };
    };
    const auto land = [&](const Shape& shape, float top, Colour near_top, float foot, Colour near_foot) {
        picture.fill(picture.mask(shape), [=](Point p) { return gradient({{top, near_top}, {foot, near_foot}}, p.y); });
    };
    // The farther ridge comes first and is the lighter of the two.
    land(ridge(116, 26, 60, 3, peak(40, 22, 60)), 88, rgb(0x7a3547), 130, rgb(0xb45a4a));
    land(ridge(126, 26, 44, 5, peak(290, 24, 50)), 95, rgb(0x3f2038), 140, rgb(0x6b3344));

    // In the middle the rock reaches up to between 77 and 91, so the castle's foot at 102 stands
    // inside it. Both are one shape and share one gradient, and no seam shows.
    Shape rock = ridge(134, 14, 26, 11, peak(160, 50, 50));
    add(rock, moved(keep(), {160, 102}, 0.78f));
    land(rock, 100, rgb(0x150e1f), 185, rgb(0x251a33));
    Shape windows;
    for (const Point at :
         {Point{152, 76}, {158, 82}, {165, 76}, {145.5f, 62}, {145.5f, 70}, {172, 92}, {137, 95}, {186, 97}})
        windows.push_back({at, at + Point{1.1f, 0}, at + Point{1.1f, 2}, at + Point{0, 2}});
    const Mask lit = picture.mask(windows);
    // The glow has to come after the rock, which would cover it, and before the windows, which
    // stay sharp on top of it.
    picture.add_light(blurred(lit, 1.6f), rgb(0xff9040));
    picture.fill(lit, [](Point) { return rgb(0xffc070); });
    // Dialogs darken 200 lines: what is below is dark by itself.
    land(forest(196, 16, 31), 180, rgb(0x171122), 202, rgb(0x020203));
    land(forest(218, 44, 47), 180, rgb(0x0a0810), 202, rgb(0x020203));
    // Last, in front of everything, and turned by about nine degrees against the clock.
    picture.fill(picture.mask(moved(kestrel(), {208, 42}, 30, -0.16f)), [](Point) { return rgb(0x140d1a); });
    return picture;
}

Picture title_picture(float scale) {
    Picture picture = castle_at_dusk(scale);
    write_name(picture);
    return picture;
}

// --- logos -----------------------------------------------------------------------------------------------------------

/// The game's bird before the sun, as a print in two inks.
Picture first_logo(float scale) {
    Picture picture(208, 116, scale);
    const auto ink = [&](const Shape& shape, Colour colour) {
        picture.fill(picture.mask(shape), [=](Point) { return colour; });
    };
    constexpr Colour black = rgb(0x191929), red = rgb(0xde5a31); // exactly what texels can have
    picture.fill([](Point) { return rgb(0xffffff); });
    // The sun goes before the bird, whose black has to cover it.
    ink({circle({104, 40}, 34)}, red);
    ink(moved(kestrel(), {104, 38}, 58, -0.1f), black);
    ink(letters("KESTRUN", {20, 0.15f, 0.5f}, {104, 112}), black);
    return picture;
}

/// The keep as a drawing of lines.
Picture second_logo(float scale) {
    // Never filled as a whole: the texels begin at zero, which is the black ground of the drawing.
    Picture picture(256, 160, scale);
    const auto draw = [&](const Shape& shape, Colour colour, float strength) {
        picture.fill(
            picture.mask(shape), [=](Point) { return colour; }, strength);
    };
    const auto wires = [](const Shape& shape, float width) {
        Shape lines;
        for (const Polygon& polygon : shape)
            for (size_t i = 0; i < polygon.size(); ++i) {
                // The last corner is joined to the first, so every polygon closes.
                const Point a = polygon[i], b = polygon[(i + 1) % polygon.size()], third = (b - a) * (1 / 3.0f);
                // An edge shorter than 0.003 pixels is left out: it has hardly any direction, and
                // outline() divides by its length.
                if (std::hypot(third.x, third.y) > 0.001f)
                    lines.push_back(outline({{a, a + third, b - third, b}, {width, width, width}}));
            }
        return lines;
    };
    constexpr Colour gold = rgb(0xf2d3a0), copper = rgb(0xc9713f);
    constexpr Point foot{128, 108};
    for (const float radius : {30.0f, 50.0f, 70.0f})
        draw(wires({circle(foot + Point{0, -36}, radius)}, 0.4f), copper, 0.45f);
    Shape axes;
    for (const float x : {-62.0f, -18.0f, 0.0f, 45.0f})
        axes.push_back(outline({{{128 + x, 4}, {128 + x, 40}, {128 + x, 80}, {128 + x, 122}}, {0.4f, 0.4f, 0.4f}}));
    axes.push_back(outline({{{16, 108}, {90, 108}, {160, 108}, {240, 108}}, {0.6f, 0.6f, 0.6f}}));
    draw(axes, copper, 0.45f);
    draw(wires(moved(keep(), foot, 1.05f), 0.9f), gold, 1);
    // Hides what reaches below the ground: the circles, the axes and the deep feet of the walls.
    // It begins 0.4 below the level line, which is 0.6 wide and so stays whole. The lettering has
    // to come after it.
    draw({{{0, foot.y + 0.4f}, {256, foot.y + 0.4f}, {256, 160}, {0, 160}}}, rgb(0), 1);
    draw(letters("SAMPLE CARTRIDGE", {10, 0.2f, 0.6f, 0.5f, 1}, {128, 134}), gold, 1);
    // Both limits at 1 and a weight of 0.1 at height 10 make every stroke one pixel wide.
    draw(letters("DRAWN AND SCORED BY CODE", {10, 0.1f, 0.2f, 1, 1}, {128, 154}), copper, 1);
    return picture;
}

} // namespace cartridge::art
