/*
 * Draws in software, with soft edges. Strokes and circles become polygons, Picture::mask() works
 * out how much of each texel they cover, and fill() or add_light() lays colour on the picture by
 * that share. Masks can be blurred or turned into depths in between. Shapes stay in pixels until
 * mask() multiplies them by the scale, and place() leads back from texels to pixels for the
 * paints. A mask has to be as large as the picture that it is used on, since both are read with
 * the same indices.
 */
#include "cartridge/art/drawing.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace cartridge::art {

// Level at both ends, so that pieces joined there show no kink: 0.25 gives 0.156, 0.5 gives 0.5.
// Meant for 0 to 1.
static float smooth(float t) { return t * t * (3 - 2 * t); }
static float between(float from, float to, float share) { return from + (to - from) * share; }
Colour mix(Colour from, Colour to, float share) { return from * (1 - share) + to * share; }

// --- shapes ----------------------------------------------------------------------------------------------------------

Polygon outline(const Stroke& stroke) {
    constexpr int steps = 24;
    const auto& [a, b, c, d] = stroke.points;
    Polygon left, right;
    for (int i = 0; i <= steps; ++i) {
        const float t = float(i) / steps, u = 1 - t;
        const Point centre = a * (u * u * u) + b * (3 * u * u * t) + c * (3 * u * t * t) + d * (t * t * t);
        // The derivative of the curve without its factor 3, as only the direction counts.
        Point along = (b - a) * (u * u) + (c - b) * (2 * u * t) + (d - c) * (t * t);
        // Divides by the length, so the direction must not vanish. It is b - a at the beginning
        // and d - c at the end: neither pair may coincide.
        along = along * (1 / std::hypot(along.x, along.y));
        // Each half of the curve eases from one width to the next. With 1.3, 0.95 and 1.3, a
        // quarter of the way along is 1.125 wide.
        const float width = t < 0.5f ? between(stroke.widths[0], stroke.widths[1], smooth(2 * t))
                                     : between(stroke.widths[1], stroke.widths[2], smooth(2 * t - 1));
        const Point aside = Point{along.y, -along.x} * (width / 2);
        left.push_back(centre + aside);
        right.push_back(centre - aside);
    }
    // The right side is added backwards, so that the outline goes round instead of crossing
    // itself.
    left.insert(left.end(), right.rbegin(), right.rend());
    return left;
}

Polygon circle(Point centre, float radius) {
    // At a radius of 43, the straight sides stay within 0.03 pixels of the true circle.
    constexpr int corners = 96;
    Polygon polygon;
    for (int i = 0; i < corners; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * float(i) / corners;
        polygon.push_back(centre + Point{std::cos(angle), std::sin(angle)} * radius);
    }
    return polygon;
}

// As y grows downwards, a positive turn goes clockwise on the picture: a quarter turn takes (1, 0)
// to (0, 1).
Shape moved(Shape shape, Point by, float scale, float turn) {
    const float cosine = std::cos(turn) * scale, sine = std::sin(turn) * scale;
    for (Polygon& polygon : shape)
        for (Point& p : polygon) p = Point{p.x * cosine - p.y * sine, p.x * sine + p.y * cosine} + by;
    return shape;
}

void add(Shape& shape, Shape more) { std::move(more.begin(), more.end(), std::back_inserter(shape)); }

// --- pictures --------------------------------------------------------------------------------------------------------

Picture::Picture(float w, float h, float s)
    : width(int(w * s)), height(int(h * s)), scale(s), texels(size_t(width) * size_t(height)) {}

/// Each edge adds what it covers of the texels that it crosses, and everything to the right of them.
static void add_edge(Mask& area, Point from, Point to, float sign) {
    // Edges are taken downwards. The sign remembers which way they went, so that the two sides of
    // a polygon cancel to the right of it.
    if (from.y > to.y) std::swap(from, to), sign = -sign;
    // A level edge divides by zero here, but it has no height in any row and is skipped before the
    // slope is used.
    const float slope = (to.x - from.x) / (to.y - from.y);
    const int last = std::min(area.height - 1, int(std::floor(to.y)));
    for (int y = std::max(0, int(std::floor(from.y))); y <= last; ++y) {
        const float top = std::max(float(y), from.y), bottom = std::min(float(y + 1), to.y);
        if (top >= bottom) continue;
        const auto x_at = [&](float row) {
            // An edge beyond the left border counts as lying on it and still covers the row; one
            // beyond the right border adds nothing.
            return std::clamp(from.x + (row - from.y) * slope, 0.0f, float(area.width));
        };
        // The braces matter: minmax of a list returns copies, while that of two arguments would
        // return references to temporaries.
        const auto [left, right] = std::minmax({x_at(top), x_at(bottom)});
        const float height = sign * (bottom - top);
        float covered = 0;
        for (int x = int(left); x <= std::min(int(right), area.width - 1); ++x) {
            // The share of the edge that lies left of the texel's right side, and how far from it on average.
            const float in = std::max(left, float(x)), out = std::min(right, float(x + 1));
            const float share = right > left ? (out - in) / (right - left) : 1;
            const float now =
                (right > left ? (in - left) / (right - left) : 0) + share * (float(x + 1) - (in + out) / 2);
            // Only the change from the texel before is stored, as mask() sums along the row. An
            // upright edge at 2.25 gives texel 2 its 0.75 and texel 3 the other 0.25.
            area.at(x, y) += height * (now - covered);
            covered = now;
        }
        if (int(right) + 1 < area.width) area.at(int(right) + 1, y) += height * (1 - covered);
    }
}

Mask Picture::mask(const Shape& shape) const {
    Mask area{width, height, scale, std::vector<float>(texels.size())};
    for (const Polygon& polygon : shape) {
        float turn = 0; // twice the polygon's area: they must all go round the same way
        for (size_t i = 0; i < polygon.size(); ++i) {
            const Point a = polygon[i], b = polygon[(i + 1) % polygon.size()];
            turn += a.x * b.y - b.x * a.y;
        }
        // The sign follows the way round, so that either direction gives positive cover. Both
        // halves of a mirrored shape therefore fill.
        for (size_t i = 0; i < polygon.size(); ++i)
            add_edge(area, polygon[i] * scale, polygon[(i + 1) % polygon.size()] * scale, turn > 0 ? -1.0f : 1.0f);
    }
    for (int y = 0; y < height; ++y) {
        float sum = 0;
        for (int x = 0; x < width; ++x) {
            // The sum itself is not clamped: where polygons overlap it may reach 2, and their
            // right edges have to take all of that away again.
            sum += area.at(x, y);
            area.at(x, y) = std::clamp(sum, 0.0f, 1.0f);
        }
    }
    return area;
}

void Picture::fill(const Paint& paint) {
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) at(x, y) = paint(place(x, y));
}
// The paint is not asked where nothing is covered, which spares costly paints most of their work
// on small shapes.
void Picture::fill(const Mask& mask, const Paint& paint, float strength) {
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (mask.at(x, y) > 0) at(x, y) = mix(at(x, y), paint(place(x, y)), mask.at(x, y) * strength);
}
// Adds without a limit: a channel may go beyond 1.
void Picture::add_light(const Mask& mask, Colour light) {
    for (size_t i = 0; i < texels.size(); ++i) texels[i] = texels[i] + light * mask.cover[i];
}

/// Three times the mean of the neighbours, rows and columns apart: nearly a bell curve.
Mask blurred(const Mask& mask, float radius) {
    // In texels, and at least one: a radius of 2.5 at scale 1 gives 3, thus a mean of 7 texels.
    const int reach = std::max(1, int(std::lround(radius * mask.scale)));
    Mask result = mask;
    const auto pass = [&](int lines, int length, size_t next_line, size_t next) {
        std::vector<float> line(size_t(length), 0);
        for (int l = 0; l < lines; ++l) {
            float* const start = &result.cover[size_t(l) * next_line];
            // A copy of the line, since the means overwrite texels that later sums still need.
            for (int i = 0; i < length; ++i) line[size_t(i)] = start[size_t(i) * next];
            float sum = 0;
            // Begins before the line so that the sum is filled when i reaches 0. Then one texel
            // enters and one leaves at each step. What lies beyond the ends counts as 0, so cover
            // fades towards the borders.
            for (int i = -reach; i < length; ++i) {
                if (i + reach < length) sum += line[size_t(i + reach)];
                if (i - reach > 0) sum -= line[size_t(i - reach - 1)];
                if (i >= 0) start[size_t(i) * next] = sum / float(2 * reach + 1);
            }
        }
    };
    for (int i = 0; i < 3; ++i) {
        pass(mask.height, mask.width, size_t(mask.width), 1);
        pass(mask.width, mask.height, 1, size_t(mask.width));
    }
    return result;
}

Mask carved(const Mask& mask, float depth) {
    const int reach = int(std::ceil(depth * mask.scale));
    Mask result = mask;
    for (int y = 0; y < mask.height; ++y)
        for (int x = 0; x < mask.width; ++x) {
            // The distance to the nearest texel outside the shape, at most `reach`. The border of
            // the picture does not count as outside. The search takes up to (2 * reach + 1)
            // squared texels for each one.
            float nearest = mask.at(x, y) < 0.5f ? 0 : float(reach);
            for (int j = std::max(0, y - reach); nearest > 0 && j <= std::min(mask.height - 1, y + reach); ++j)
                for (int i = std::max(0, x - reach); i <= std::min(mask.width - 1, x + reach); ++i)
                    if (mask.at(i, j) < 0.5f) nearest = std::min(nearest, std::hypot(float(i - x), float(j - y)));
            result.at(x, y) = nearest / mask.scale;
        }
    return result;
}

Picture reduced(const Picture& picture, int times) {
    Picture result(float(picture.width / times) / (picture.scale / float(times)),
                   float(picture.height / times) / (picture.scale / float(times)), picture.scale / float(times));
    // Goes by the result's size: texels left over at the right and the bottom, when `times` does
    // not divide the size, are dropped.
    for (int y = 0; y < result.height * times; ++y)
        for (int x = 0; x < result.width * times; ++x)
            result.at(x / times, y / times) =
                result.at(x / times, y / times) + picture.at(x, y) * (1 / float(times * times));
    return result;
}

Picture softened(const Picture& picture) {
    Picture result = picture;
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) {
            const auto near = [&](int dx, int dy) {
                return picture.at(std::clamp(x + dx, 0, picture.width - 1), std::clamp(y + dy, 0, picture.height - 1));
            };
            const Colour sides = near(-1, 0) + near(1, 0) + near(0, -1) + near(0, 1);
            const Colour corners = near(-1, -1) + near(1, -1) + near(-1, 1) + near(1, 1);
            // The weights make 1/4 + 4/8 + 4/16 = 1, so brightness is kept.
            result.at(x, y) = near(0, 0) * (1.0f / 4) + sides * (1.0f / 8) + corners * (1.0f / 16);
        }
    return result;
}

// --- paints ----------------------------------------------------------------------------------------------------------

Colour gradient(const std::vector<Stop>& stops, float place) {
    // Needs at least two stops, in rising order and at different places. With stops at 0, 42 and
    // 78, place 50 lies 8/36 of the way from the second to the third; places outside get the
    // colour of the nearest end.
    size_t i = 1;
    while (i + 1 < stops.size() && stops[i].place < place) ++i;
    const Stop &from = stops[i - 1], &to = stops[i];
    return mix(from.colour, to.colour, std::clamp((place - from.place) / (to.place - from.place), 0.0f, 1.0f));
}

// Scrambles the place into a fixed value from 0 to 1. Unsigned numbers wrap round, so negative
// places work too.
static float grain(int x, int y, unsigned seed) {
    unsigned n = unsigned(x) * 374761393u + unsigned(y) * 668265263u + seed * 974634777u;
    n = (n ^ n >> 13) * 1274126177u;
    return float((n ^ n >> 16) & 0xFFFF) / 65535;
}

float noise(Point place, int octaves, unsigned seed) {
    float sum = 0, weight = 0.5f;
    for (; octaves > 0; --octaves, place = place * 2, weight /= 2) {
        const float left = std::floor(place.x), top = std::floor(place.y);
        const float x = smooth(place.x - left), y = smooth(place.y - top);
        const int i = int(left), j = int(top);
        // Another seed for each octave, so that the finer layers do not repeat the coarse one.
        ++seed;
        sum += weight * between(between(grain(i, j, seed), grain(i + 1, j, seed), x),
                                between(grain(i, j + 1, seed), grain(i + 1, j + 1, seed), x), y);
    }
    // Divides by the sum of the weights: after five octaves `weight` is 1/64, and 1 - 2/64 is 1/2
    // + 1/4 + ... + 1/32. There must be at least one octave.
    return sum / (1 - 2 * weight);
}

} // namespace cartridge::art
