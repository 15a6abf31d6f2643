/*
 * Turns a character into polygons by reading its strokes from a table laid out in eighths of a
 * letter. The width in texels is settled first, since the pen needs it to place the points of the
 * strokes. Points gather until a path ends; then the path gets the radii of its corners and is
 * drawn as rectangles, slants and bends that are added to one shape. The lookup is shared by both
 * public functions, so they throw for the same characters.
 */
#include "cartridge/art/screen_letters.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

namespace cartridge::art {
namespace {

/// Strokes go from point to point, each a column and a row from 0 to 8; row 9 lies below the line. "~" rounds the
/// corner at the point behind it, "," lifts the pen, "o" closes a path.
struct Letter {
    char name;
    int width; // in eighths of a usual letter's; 0 is a single stem
    std::string_view strokes;
};

// The strokes of '7', "00 80 38", run along the top from left to right and then slant down to
// column 3 on the line. A point on its own, as in '.', becomes a dot. A space has no entry, so
// asking for one throws.
constexpr Letter letters[]{
    {'A', 8, "08 ~00 ~80 88, 05 85"},
    {'B', 8, "08 00 ~70 ~74 04, 74 ~84 ~88 08"},
    {'C', 8, "80 ~00 ~08 88"},
    {'D', 8, "00 ~80 ~88 08 o"},
    {'E', 7, "80 00 08 88, 04 74"},
    {'F', 7, "80 00 08, 04 74"},
    {'G', 8, "80 ~00 ~08 ~88 84 54"},
    {'H', 8, "00 08, 80 88, 04 84"},
    {'I', 0, "00 08"},
    {'J', 7, "80 ~88 08"},
    {'K', 8, "00 08, 80 04 88"},
    {'L', 7, "00 08 88"},
    {'M', 11, "08 00 45 80 88"},
    {'N', 8, "08 00 88 80"},
    {'O', 8, "~00 ~80 ~88 ~08 o"},
    {'P', 8, "08 00 ~80 ~85 05"},
    {'Q', 8, "~00 ~80 ~88 ~08 o, 56 89"},
    {'R', 8, "08 00 ~80 ~84 04, 44 88"},
    {'S', 8, "80 ~00 ~04 ~84 ~88 08"},
    {'T', 8, "00 80, 40 48"},
    {'U', 8, "00 ~08 ~88 80"},
    {'V', 8, "00 48 80"},
    {'W', 11, "00 28 41 68 80"},
    {'X', 8, "00 88, 80 08"},
    {'Y', 8, "00 44 80, 44 48"},
    {'Z', 8, "00 80 08 88"},
    {'0', 8, "~00 ~80 ~88 ~08 o"},
    {'1', 4, "02 80 88"},
    {'2', 8, "00 ~80 ~84 ~04 08 88"},
    {'3', 8, "00 ~80 ~84 34, 84 ~88 08"},
    {'4', 8, "50 06 86, 64 68"},
    {'5', 8, "80 00 04 ~84 ~88 08"},
    {'6', 8, "80 ~00 ~08 ~88 ~84 04"},
    {'7', 8, "00 80 38"},
    {'8', 8, "~00 ~80 ~84 ~04 o, ~04 ~84 ~88 ~08 o"},
    {'9', 8, "84 ~04 ~00 ~80 ~88 08"},
    {'.', 0, "08"},
    {',', 0, "08 09"},
    {'!', 0, "00 05, 08"},
    {'?', 7, "00 ~80 ~84 44 45, 48"},
    {'\'', 0, "00 02"},
    {'"', 6, "00 02, 80 82"},
    {':', 0, "02, 07"},
    {';', 0, "02, 07 08"},
    {'-', 5, "04 84"},
    {'+', 7, "04 84, 42 46"},
    {'=', 7, "02 82, 06 86"},
    {'/', 6, "80 08"},
    {'(', 5, "80 02 06 88"},
    {')', 5, "00 82 86 08"},
    {'&', 9, "62 ~60 ~10 ~14 84, 14 ~04 ~08 ~68 64"},
    {'%', 9, "80 08, 00, 88"},
    {'*', 7, "12 76, 72 16"},
    {'#', 8, "20 28, 60 68, 03 83, 05 85"},
    {'<', 6, "81 04 87"},
    {'>', 6, "01 84 07"},
    {'[', 3, "80 00 08 88"},
    {']', 3, "00 80 88 08"},
    {'_', 8, "08 88"},
    {'a', 7, "03 ~83 88 ~08 ~05 85"},
    {'b', 7, "00 08 ~88 ~83 03"},
    {'c', 7, "83 ~03 ~08 88"},
    {'d', 7, "80 88 ~08 ~03 83"},
    {'e', 7, "88 ~08 ~03 ~83 85 05"},
    {'f', 5, "80 ~20 28, 03 83"},
    {'g', 7, "87 ~07 ~03 83 ~89 19"},
    {'h', 7, "00 08, 03 ~83 88"},
    {'i', 0, "00, 03 08"},
    {'j', 4, "80, 83 ~89 09"},
    {'k', 7, "00 08, 83 05 88"},
    {'l', 0, "00 08"},
    {'m', 10, "08 03 ~83 88, 43 48"},
    {'n', 7, "08 03 ~83 88"},
    {'o', 7, "~03 ~83 ~88 ~08 o"},
    {'p', 7, "09 03 ~83 ~87 07"},
    {'q', 7, "89 83 ~03 ~07 87"},
    {'r', 5, "08 03 83"},
    {'s', 7, "83 03 05 85 88 08"},
    {'t', 5, "20 ~28 88, 03 83"},
    {'u', 7, "03 ~08 88 83"},
    {'v', 7, "03 48 83"},
    {'w', 10, "03 28 44 68 83"},
    {'x', 7, "03 88, 83 08"},
    {'y', 7, "03 ~07 87, 83 ~89 19"},
    {'z', 7, "03 83 08 88"},
    {'\xB0', 8, "04 84"},
    {'\xB1', 8, "01 81 54, 42 18"},
    {'\xB2', 8, "70 04, 42 48"},
    {'\xB3', 8, "40 42, 04 02 82 38"},
    {'\xB4', 8, "01 81, 41 47, 07 87"},
    {'\xB5', 8, "02 82, 60 68, 52 07"},
    {'\xB6', 8, "02 82 78 58, 40 42 08"},
    {'\xB7', 8, "02 82, 05 85, 30 58"},
    {'\xB8', 8, "20 04, 21 81 38"},
    {'\xB9', 8, "20 04, 22 82, 62 38"},
    {'\xBA', 8, "01 81 87, 07 87"},
    {'\xBB', 8, "02 82, 20 25, 60 64 38"},
    {'\xBC', 8, "01 22, 04 25, 08 48 82"},
    {'\xBD', 8, "01 71 08, 45 88"},
    {'\xBE', 8, "03 83 65, 20 27 87"},
    {'\xBF', 8, "01 23, 80 83 28"},
    {'\xC0', 8, "20 04, 21 81 38, 24 65"},
    {'\xC1', 8, "80 21, 04 84, 41 44 18"},
    {'\xC2', 8, "01 13, 40 52, 81 84 28"},
    {'\xC3', 8, "10 70, 03 83, 43 18"},
    {'\xC4', 6, "00 08, 03 85"},
    {'\xC5', 8, "03 83, 40 44 18"},
    {'\xC6', 8, "11 71, 07 87"},
    {'\xC7', 8, "01 71 08, 23 87"},
    {'\xC8', 8, "40 42, 02 82 06, 44 48, 65 86"},
    {'\xC9', 7, "80 08"},
    {'\xCA', 8, "21 08, 51 88"},
    {'\xCB', 8, "00 08 88, 04 83"},
    {'\xCC', 8, "01 81 38"},
    {'\xCD', 8, "05 31 87"},
    {'\xCE', 8, "02 82, 40 48, 14 07, 74 87"},
    {'\xCF', 8, "01 81 45, 24 57"},
    {'\xD0', 8, "10 71, 13 74, 06 88"},
    {'\xD1', 8, "40 07 87, 64 88"},
    {'\xD2', 8, "80 08, 22 77"},
    {'\xD3', 8, "10 70, 04 84, 30 38 88"},
    {'\xD4', 8, "03 83 65, 20 48"},
    {'\xD5', 8, "12 62 67, 07 87"},
    {'\xD6', 8, "01 81 88 08, 04 84"},
    {'\xD7', 8, "10 70, 03 83 38"},
    {'\xD8', 7, "00 05, 80 84 38"},
    {'\xD9', 8, "20 24 08, 50 58 85"},
    {'\xDA', 7, "00 08 84"},
    {'\xDB', 8, "01 81 88 08 o"},
    {'\xDC', 8, "04 01 81 38"},
    {'\xDD', 8, "01 22, 08 38 82"},
    {'\xDE', 5, "00 02, 80 82"},
    {'\xDF', 4, "00 80 83 03 o"},
    {'\xA6', 8, "01 81 38, 04 84"},
};

const Letter& find(char name) {
    const auto letter = std::ranges::find(letters, name, &Letter::name);
    if (letter == std::end(letters)) throw std::out_of_range("no letter for the screen: " + std::string(1, name));
    return *letter;
}

// Being a Point, it can be used directly in the arithmetic of the strokes. The radius stays 0
// until `path` has seen both neighbours.
struct Corner : Point {
    bool is_round;
    float radius = 0;
};

float sign(float value) { return float((value > 0) - (value < 0)); }

// Collects the pieces of one letter. It keeps a reference to the font, which must outlive it.
struct Pen {
    const ScreenLetters& font;
    float width;
    Shape shape;

    Point half() const { return {font.stem / 2, font.bar / 2}; }

    /// Strokes begin on whole texels, so that their edges are sharp.
    Corner corner(char column, char row, bool is_round) const {
        // Scaling by the size less one stroke keeps rows and columns 0 to 8 inside the letter.
        // With a height of 16 and bars of 2, row 4 begins at 0.5 * 14 = 7 and row 8 at 14, so its
        // bar ends at 16; row 9 begins at 15.75, rounded to 16, just below the line. Adding half a
        // stroke then gives the centre line.
        const float x = float(column - '0') / 8, y = float(row - '0') / 8;
        const Point begin{std::round(x * (width - font.stem)), std::round(y * (float(font.height) - font.bar))};
        return {begin + half(), is_round};
    }

    // Takes opposite corners in either order. A stroke drawn leftwards or upwards swaps both
    // coordinates, which leaves the direction around the rectangle the same.
    void rectangle(Point a, Point b) { shape.push_back({a, {b.x, a.y}, b, {a.x, b.y}}); }

    /// Slanted strokes are cut level, where they are as wide as stems.
    void slant(Point from, Point to) {
        if (from.y > to.y) std::swap(from, to);
        // The points are centres of strokes, so the line is carried on by half a bar at both ends
        // to reach the same rows as the level strokes. The division needs different rows, which
        // `straight` ensures by sending only slanted pairs here.
        const float beyond = (to.x - from.x) / (to.y - from.y) * half().y;
        // Carrying on the line could push it out of the letter's sides, so its centre stays half a
        // stem away from them. The clamp needs a letter at least as wide as its stem.
        const auto inside = [&](float x) { return std::clamp(x, half().x, width - half().x); };
        const Point top{inside(from.x - beyond), from.y - half().y}, foot{inside(to.x + beyond), to.y + half().y};
        const Point aside{half().x, 0};
        shape.push_back({top - aside, top + aside, foot + aside, foot - aside});
    }

    /// Covers the points at its ends, but leaves round corners to `bend`.
    void straight(const Corner& from, const Corner& to) {
        if (from.x != to.x && from.y != to.y) return slant(from, to);
        // One step along the stroke and half its thickness across it: going right gives (1, 0) and
        // (0, half a bar), going down gives (0, 1) and (half a stem, 0).
        const Point way{sign(to.x - from.x), sign(to.y - from.y)}, aside{half().x * way.y, half().y * way.x};
        const float thickness = way.x != 0 ? half().x : half().y;
        // A sharp end reaches half a stroke further, so that two strokes fill the square where
        // they meet. A round one stops short by its radius, exactly where the bend takes over.
        const auto end = [&](const Corner& corner) { return corner.is_round ? -corner.radius : thickness; };
        rectangle(from - way * end(from) - aside, to + way * end(to) + aside);
    }

    void bend(const Corner& before, const Corner& at, const Corner& after) {
        // Points diagonally into the turn, such as (1, 1) for a top left corner. This holds only
        // for a level and an upright neighbour, so strokes beside a "~" must not slant.
        const Point inwards{sign(before.x - at.x) + sign(after.x - at.x), sign(before.y - at.y) + sign(after.y - at.y)};
        const Point centre = at + inwards * at.radius;
        Polygon outer, inner;
        constexpr int steps = 12;
        for (int i = 0; i <= steps; ++i) {
            const float angle = std::numbers::pi_v<float> / 2 * float(i) / steps;
            // Separate radii for x and y let the band leave the stem with the stem's thickness and
            // arrive at the bar with the bar's. A corner tighter than half a stroke would get a
            // negative inner radius; at 0 its inner side shrinks to a point instead.
            const auto on_curve = [&](float radius_x, float radius_y) {
                return centre - Point{inwards.x * std::cos(angle) * std::max(radius_x, 0.0f),
                                      inwards.y * std::sin(angle) * std::max(radius_y, 0.0f)};
            };
            outer.push_back(on_curve(at.radius + half().x, at.radius + half().y));
            inner.push_back(on_curve(at.radius - half().x, at.radius - half().y));
        }
        // Going back along the inner curve closes the quarter ring into a single outline.
        outer.insert(outer.end(), inner.rbegin(), inner.rend());
        shape.push_back(outer);
    }

    void path(std::vector<Corner> corners, bool is_closed) {
        const size_t count = corners.size();
        // Happens in regular use: the comma after an "o", or the end of the strokes after it,
        // finds the corners already drawn.
        if (count == 0) return;
        if (count == 1) return rectangle(corners[0] - half(), corners[0] + half());
        // Indices wrap, so the last corner of a closed path finds the first. Adding the count
        // before subtracting 1 keeps the unsigned index from going below 0.
        const auto at = [&](size_t i) -> Corner& { return corners[i % count]; };
        for (size_t i = 0; i < count; ++i) {
            const auto room = [&](const Corner& next) {
                // Two round neighbours share the stroke between them: 6 texels apart, neither gets
                // a radius above 3. A sharp neighbour leaves the whole length.
                return std::hypot(next.x - at(i).x, next.y - at(i).y) / (next.is_round ? 2 : 1);
            };
            at(i).radius = std::min({font.round, room(at(i + count - 1)), room(at(i + 1))});
        }
        // A second loop, because a straight piece needs the final radius at both of its ends. In
        // an open path only inner corners may be round, as the first and last would bend towards
        // each other.
        for (size_t i = 0; i < count; ++i) {
            if (i + 1 < count || is_closed) straight(at(i), at(i + 1));
            if (at(i).is_round) bend(at(i + count - 1), at(i), at(i + 1));
        }
    }
};

} // namespace

int width_of(char name, const ScreenLetters& font) {
    // With a usual width of 10, 'M' gets 13.75, rounded to 14. A single stem has width 0 in the
    // table and gets its thickness instead, rounded up to whole texels: 2 for a stem of 1.5.
    const float width = float(font.width * find(name).width) / 8;
    return std::min(int(std::lround(std::max(width, std::ceil(font.stem)))), font.widest);
}

Shape letter(char name, const ScreenLetters& font) {
    const std::string_view strokes = find(name).strokes;
    Pen pen{font, float(width_of(name, font)), {}};
    std::vector<Corner> corners;
    bool is_round = false;
    for (size_t i = 0; i < strokes.size(); ++i) {
        const char c = strokes[i];
        if (c == '~') {
            is_round = true;
        } else if (c == ',' || c == 'o') {
            // The exchange leaves an empty list for the next path.
            pen.path(std::exchange(corners, {}), c == 'o');
        } else if (c != ' ') {
            // A column is followed directly by its row, so two characters are used up here. The
            // mark for a round corner is cleared at once and counts for one point only.
            corners.push_back(pen.corner(c, strokes[++i], std::exchange(is_round, false)));
        }
    }
    // The last path has no comma behind it and is drawn here.
    pen.path(corners, false);
    return pen.shape;
}

} // namespace cartridge::art
