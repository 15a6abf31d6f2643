/// Pictures drawn by code: shapes with clean edges, filled with whatever colour a place is to have. Shapes and places
/// are in the game's pixels; a picture may have several texels for each of them.
#pragma once

#include <functional>
#include <vector>

namespace cartridge::art {

struct Point {
    float x, y;
    constexpr Point operator+(Point p) const { return {x + p.x, y + p.y}; }
    constexpr Point operator-(Point p) const { return {x - p.x, y - p.y}; }
    constexpr Point operator*(float f) const { return {x * f, y * f}; }
};

struct Colour {
    float red, green, blue;
    constexpr Colour operator+(Colour c) const { return {red + c.red, green + c.green, blue + c.blue}; }
    constexpr Colour operator*(float f) const { return {red * f, green * f, blue * f}; }
};
constexpr Colour rgb(unsigned hex) {
    return {float(hex >> 16 & 255) / 255, float(hex >> 8 & 255) / 255, float(hex & 255) / 255};
}
Colour mix(Colour from, Colour to, float share);

// --- shapes ----------------------------------------------------------------------------------------------------------

using Polygon = std::vector<Point>;
using Shape = std::vector<Polygon>; // all of them together

/// A curve with its own width at the beginning, in the middle and at the end, as a broad pen draws it.
struct Stroke {
    Point points[4]; // where it begins, what it bends towards, where it ends
    float widths[3];
};
Polygon outline(const Stroke& stroke);
Polygon circle(Point centre, float radius);

Shape moved(Shape shape, Point by, float scale = 1, float turn = 0); // scaled and turned first
void add(Shape& shape, Shape more);

// --- pictures --------------------------------------------------------------------------------------------------------

/// How much of each texel is covered, from 0 to 1.
struct Mask {
    int width, height;
    float scale; // texels to a pixel
    std::vector<float> cover;

    float& at(int x, int y) { return cover[size_t(y * width + x)]; }
    float at(int x, int y) const { return cover[size_t(y * width + x)]; }
};

using Paint = std::function<Colour(Point)>;

struct Picture {
    Picture(float width, float height, float scale = 1);

    Mask mask(const Shape& shape) const;
    void fill(const Paint& paint);
    void fill(const Mask& mask, const Paint& paint, float strength = 1);
    void add_light(const Mask& mask, Colour light);

    Point place(int x, int y) const { return {(float(x) + 0.5f) / scale, (float(y) + 0.5f) / scale}; }
    Colour& at(int x, int y) { return texels[size_t(y * width + x)]; }
    const Colour& at(int x, int y) const { return texels[size_t(y * width + x)]; }

    int width, height;
    float scale;
    std::vector<Colour> texels;
};

Mask blurred(const Mask& mask, float radius);
/// How deep it is where something has been cut out with slanting sides, in pixels.
Mask carved(const Mask& mask, float depth);
/// With so many times fewer texels across and down.
Picture reduced(const Picture& picture, int times);
/// For pictures that are drawn smaller without taking all texels into account.
Picture softened(const Picture& picture);

// --- paints ----------------------------------------------------------------------------------------------------------

struct Stop {
    float place;
    Colour colour;
};
Colour gradient(const std::vector<Stop>& stops, float place);

/// Clouds, bark, rock: between 0 and 1, with `octaves` times finer detail.
float noise(Point place, int octaves, unsigned seed);

} // namespace cartridge::art
