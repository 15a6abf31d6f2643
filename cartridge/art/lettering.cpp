/*
 * Turns text into shapes, from an alphabet of pen strokes. For each character letters() looks up
 * the strokes, limits their widths, has outline() make polygons of them, cuts the straight ones at
 * the top and the foot, and moves everything to its place in the line. advance() gives the step to
 * the next letter both there and in width_of(), so that measured and drawn text agree. The
 * alphabet has the capitals and the space; anything else throws std::invalid_argument.
 */
#include "cartridge/art/lettering.hpp"

#include <algorithm>
#include <cmath>
#include <stdexcept>

namespace cartridge::art {
namespace {

// Letters are one unit high, from y = 0 at the top to 1 at the foot. Widths are shares of a stem.

constexpr Stroke line(float x0, float y0, float x1, float y1, float start, float middle, float end) {
    // With the inner points at one and two thirds, the curve is straight and runs evenly, so the
    // middle width falls on the middle of the line.
    const Point from{x0, y0}, to{x1, y1}, third{(x1 - x0) / 3, (y1 - y0) / 3};
    return {{from, from + third, to - third, to}, {start, middle, end}};
}
// Waisted: 1.3 stems wide at both ends and 0.95 in the middle.
constexpr Stroke stem(float x) { return line(x, 0, x, 1, 1.3f, 0.95f, 1.3f); }
// Thin from its beginning, and broader where it ends.
constexpr Stroke bar(float x0, float y0, float x1, float y1) { return line(x0, y0, x1, y1, 0.5f, 0.5f, 0.95f); }
// Where two arcs of a letter meet, the first has to end with the point and the width that the next
// begins with, as the C does at (0.1, 0.5) with width 1; otherwise the joint shows.
constexpr Stroke arc(Point a, Point b, Point c, Point d, float start, float middle, float end) {
    return {{a, b, c, d}, {start, middle, end}};
}

struct Letter {
    char name;
    // Without the gap to the next letter, which advance() adds.
    float width;
    std::vector<Stroke> straight; // cut where the line of letters begins and ends
    // Not cut, so that bows may swell past the top and the foot. The tail of the Q stands here for
    // that reason, though it is straight: it ends at 1.14.
    std::vector<Stroke> round;
};

// Strokes of a letter may overlap, since each becomes a polygon of its own and a mask counts no
// texel as more than full. The U uses that: its stem goes down to 0.62 and its bow begins at 0.6.
const std::vector<Letter> alphabet{
    {' ', 0.3f, {}, {}},
    {'A',
     0.86f,
     {line(0.45f, 0.03f, 0.08f, 1, 0.5f, 0.5f, 1), line(0.41f, 0, 0.78f, 1, 0.9f, 1, 1.35f),
      line(0.2f, 0.68f, 0.64f, 0.68f, 0.45f, 0.45f, 0.45f)},
     {}},
    {'B',
     0.66f,
     {stem(0.1f)},
     {arc({0.1f, 0.04f}, {0.6f, 0.02f}, {0.6f, 0.46f}, {0.14f, 0.47f}, 0.5f, 1, 0.45f),
      arc({0.14f, 0.47f}, {0.74f, 0.44f}, {0.74f, 0.98f}, {0.1f, 0.96f}, 0.45f, 1.1f, 0.5f)}},
    {'C',
     0.82f,
     {},
     {arc({0.76f, 0.17f}, {0.55f, -0.1f}, {0.1f, 0}, {0.1f, 0.5f}, 0.95f, 0.6f, 1),
      arc({0.1f, 0.5f}, {0.1f, 1}, {0.55f, 1.1f}, {0.78f, 0.83f}, 1, 0.6f, 0.5f)}},
    {'D',
     0.84f,
     {stem(0.1f)},
     {arc({0.1f, 0.04f}, {0.5f, 0}, {0.76f, 0.16f}, {0.76f, 0.5f}, 0.5f, 0.65f, 1.05f),
      arc({0.76f, 0.5f}, {0.76f, 0.84f}, {0.5f, 1}, {0.1f, 0.96f}, 1.05f, 0.65f, 0.5f)}},
    {'E',
     0.6f,
     {stem(0.1f), bar(0.1f, 0.05f, 0.54f, 0.05f), bar(0.1f, 0.45f, 0.46f, 0.45f), bar(0.1f, 0.95f, 0.58f, 0.95f)},
     {}},
    {'F', 0.56f, {stem(0.1f), bar(0.1f, 0.05f, 0.54f, 0.05f), bar(0.1f, 0.5f, 0.46f, 0.5f)}, {}},
    {'G',
     0.9f,
     {line(0.8f, 0.5f, 0.8f, 0.94f, 1, 1, 1), line(0.52f, 0.55f, 0.84f, 0.55f, 0.95f, 0.5f, 0.5f)},
     {arc({0.76f, 0.17f}, {0.55f, -0.1f}, {0.1f, 0}, {0.1f, 0.5f}, 0.95f, 0.6f, 1),
      arc({0.1f, 0.5f}, {0.1f, 1}, {0.5f, 1.06f}, {0.8f, 0.92f}, 1, 0.6f, 0.6f)}},
    {'H', 0.8f, {stem(0.1f), stem(0.7f), line(0.1f, 0.45f, 0.7f, 0.45f, 0.5f, 0.45f, 0.5f)}, {}},
    {'I', 0.2f, {stem(0.1f)}, {}},
    {'J',
     0.34f,
     {line(0.24f, 0, 0.24f, 0.7f, 1.3f, 1, 1)},
     {arc({0.24f, 0.69f}, {0.24f, 1}, {0.1f, 1.1f}, {-0.06f, 1.12f}, 1, 0.8f, 0.4f)}},
    {'K',
     0.74f,
     {stem(0.1f), line(0.66f, 0.02f, 0.14f, 0.56f, 0.95f, 0.5f, 0.4f), line(0.3f, 0.42f, 0.7f, 1, 0.7f, 1, 1.35f)},
     {}},
    {'L', 0.56f, {stem(0.1f), bar(0.1f, 0.95f, 0.56f, 0.95f)}, {}},
    {'M',
     1.06f,
     {line(0.17f, 0, 0.08f, 1, 0.5f, 0.5f, 0.95f), line(0.19f, 0, 0.55f, 1, 1, 0.95f, 0.6f),
      line(0.89f, 0, 0.51f, 1, 0.5f, 0.5f, 0.5f), line(0.88f, 0, 0.96f, 1, 1, 0.95f, 1.3f)},
     {}},
    {'N',
     0.86f,
     {line(0.05f, 0, 0.05f, 1, 0.5f, 0.5f, 0.95f), line(0.1f, 0, 0.75f, 1, 1.1f, 1, 0.7f),
      line(0.75f, 0, 0.75f, 1, 0.95f, 0.5f, 0.5f)},
     {}},
    {'O',
     0.92f,
     {},
     {arc({0.46f, 0}, {0.2f, 0}, {0.1f, 0.22f}, {0.1f, 0.5f}, 0.5f, 0.75f, 1),
      arc({0.1f, 0.5f}, {0.1f, 0.78f}, {0.2f, 1}, {0.46f, 1}, 1, 0.75f, 0.5f),
      arc({0.46f, 1}, {0.72f, 1}, {0.82f, 0.78f}, {0.82f, 0.5f}, 0.5f, 0.75f, 1),
      arc({0.82f, 0.5f}, {0.82f, 0.22f}, {0.72f, 0}, {0.46f, 0}, 1, 0.75f, 0.5f)}},
    {'P', 0.64f, {stem(0.1f)}, {arc({0.1f, 0.04f}, {0.68f, 0}, {0.68f, 0.58f}, {0.12f, 0.55f}, 0.5f, 1.05f, 0.45f)}},
    {'Q',
     0.92f,
     {},
     {arc({0.46f, 0}, {0.2f, 0}, {0.1f, 0.22f}, {0.1f, 0.5f}, 0.5f, 0.75f, 1),
      arc({0.1f, 0.5f}, {0.1f, 0.78f}, {0.2f, 1}, {0.46f, 1}, 1, 0.75f, 0.5f),
      arc({0.46f, 1}, {0.72f, 1}, {0.82f, 0.78f}, {0.82f, 0.5f}, 0.5f, 0.75f, 1),
      arc({0.82f, 0.5f}, {0.82f, 0.22f}, {0.72f, 0}, {0.46f, 0}, 1, 0.75f, 0.5f),
      line(0.52f, 0.78f, 0.9f, 1.14f, 0.5f, 1, 0.6f)}},
    {'R',
     0.72f,
     {stem(0.1f), line(0.3f, 0.52f, 0.68f, 1, 0.7f, 1, 1.35f)},
     {arc({0.1f, 0.04f}, {0.66f, 0}, {0.66f, 0.54f}, {0.12f, 0.52f}, 0.5f, 1.05f, 0.45f)}},
    {'S',
     0.62f,
     {},
     {arc({0.54f, 0.15f}, {0.36f, -0.1f}, {0.06f, 0.02f}, {0.12f, 0.28f}, 0.9f, 0.5f, 0.85f),
      arc({0.12f, 0.28f}, {0.18f, 0.5f}, {0.52f, 0.46f}, {0.54f, 0.74f}, 0.85f, 1.15f, 0.85f),
      arc({0.54f, 0.74f}, {0.54f, 1.04f}, {0.2f, 1.08f}, {0.06f, 0.85f}, 0.85f, 0.5f, 0.9f)}},
    {'T', 0.8f, {stem(0.4f), line(0.05f, 0.05f, 0.4f, 0.05f, 0.95f, 0.5f, 0.5f), bar(0.4f, 0.05f, 0.75f, 0.05f)}, {}},
    {'U',
     0.84f,
     {line(0.1f, 0, 0.1f, 0.62f, 1.3f, 1, 1), line(0.75f, 0.62f, 0.75f, 0, 0.5f, 0.5f, 0.95f)},
     {arc({0.1f, 0.6f}, {0.1f, 1.1f}, {0.75f, 1.1f}, {0.75f, 0.6f}, 1, 0.6f, 0.5f)}},
    {'V', 0.82f, {line(0.08f, 0, 0.44f, 1, 1.35f, 1, 0.85f), line(0.76f, 0, 0.42f, 0.98f, 0.95f, 0.5f, 0.45f)}, {}},
    {'W',
     1.2f,
     {line(0.08f, 0, 0.38f, 1, 1.35f, 1, 0.8f), line(0.64f, 0, 0.36f, 1, 0.5f, 0.5f, 0.45f),
      line(0.6f, 0, 0.86f, 1, 1, 1, 0.8f), line(1.14f, 0, 0.84f, 1, 0.95f, 0.5f, 0.45f)},
     {}},
    {'X', 0.8f, {line(0.1f, 0, 0.7f, 1, 1.3f, 1, 1.3f), line(0.7f, 0, 0.08f, 1, 0.95f, 0.5f, 0.95f)}, {}},
    {'Y',
     0.78f,
     {line(0.08f, 0, 0.4f, 0.54f, 1.3f, 1, 0.9f), line(0.74f, 0, 0.4f, 0.54f, 0.95f, 0.5f, 0.5f),
      line(0.4f, 0.5f, 0.4f, 1, 1, 0.95f, 1.3f)},
     {}},
    {'Z',
     0.7f,
     {line(0.06f, 0.05f, 0.62f, 0.05f, 0.95f, 0.5f, 0.5f), line(0.62f, 0.04f, 0.08f, 0.96f, 0.8f, 1, 0.8f),
      bar(0.08f, 0.95f, 0.66f, 0.95f)},
     {}},
};

// The reference stays valid, as the alphabet lives as long as the program.
const Letter& letter(char name) {
    const auto found = std::ranges::find(alphabet, name, &Letter::name);
    if (found == alphabet.end()) throw std::invalid_argument(std::string("there is no letter ") + name);
    return *found;
}

/// Beyond the edges of the line that it touches, so that it can be cut there.
Stroke lengthened(Stroke stroke) {
    auto& [from, near, far, to] = stroke.points;
    // Taken before either end moves, so that both get the same. A stem from 0 to 1 then goes from
    // -0.12 to 1.12. Without it, a slanted stroke, which ends square to its own direction, would
    // miss a corner at the line.
    const Point more = (to - from) * 0.12f;
    // Comparing exactly is right here: 0 and 1 are written as such in the alphabet. An end at
    // 0.03, as in the A, stays where it is.
    const auto touches_edge = [](Point p) { return p.y == 0 || p.y == 1; };
    if (touches_edge(from)) from = from - more;
    if (touches_edge(to)) to = to + more;
    return stroke;
}

} // namespace

/// To the next letter. Letters begin at whole pixels.
static float advance(char name, const Lettering& lettering) {
    return std::round((letter(name).width + lettering.spacing) * lettering.height);
}

float width_of(std::string_view text, const Lettering& lettering) {
    // Begins with one gap less, because the advance of the last letter has a gap after it that is
    // not seen. Empty text therefore has a negative width.
    float width = -lettering.spacing * lettering.height;
    for (const char c : text) width += advance(c, lettering);
    return width;
}

Shape letters(std::string_view text, const Lettering& lettering) {
    Shape shape;
    float x = 0;
    for (const char c : text) {
        const auto add_stroke = [&](Stroke stroke, bool cut) {
            // The limits are shares of a stem, and the weight then makes them shares of the
            // height. A thin stroke of 0.45 stays as it is with the usual limits, but becomes 0.6
            // where `thinnest` is 0.6; with both limits at 1 all strokes are equally wide.
            for (float& width : stroke.widths)
                width = std::clamp(width, lettering.thinnest, lettering.widest) * lettering.weight;
            Polygon polygon = outline(stroke);
            for (Point& p : polygon) {
                // Cut while the letter is still one unit high, as the line goes from 0 to 1 only
                // before the next step.
                if (cut) p.y = std::clamp(p.y, 0.0f, 1.0f);
                // Puts the foot on y = 0 and the top above it: at height 10, y = 0 becomes -10 and
                // y = 1 becomes 0.
                p = Point{p.x, p.y - 1} * lettering.height + Point{x, 0};
            }
            shape.push_back(std::move(polygon));
        };
        // Lengthened first and cut afterwards, which leaves ends that are level with the line.
        for (const Stroke& stroke : letter(c).straight) add_stroke(lengthened(stroke), true);
        for (const Stroke& stroke : letter(c).round) add_stroke(stroke, false);
        x += advance(c, lettering);
    }
    return shape;
}

Shape letters(std::string_view text, const Lettering& lettering, Point foot) {
    // Half the width is rounded, so that letters still begin at whole pixels when `foot` does.
    return moved(letters(text, lettering), foot - Point{std::round(width_of(text, lettering) / 2), 0});
}

} // namespace cartridge::art
