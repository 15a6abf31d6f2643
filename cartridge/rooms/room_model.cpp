/*
 * Collects the surfaces of a room, works out the light on them and writes them as a display list
 * with its vertices. face and shape only store faces, which are lit later; glowing, picture, haze
 * and sky make finished triangles at once, kept in unlit by pass and surface. write asks
 * all_triangles for both kinds, and there the light of each vertex is tested against the stored
 * faces. So all faces and lamps must be in place before write, or shadows and lamplight would miss
 * them. Triangles of one pass and surface share one set-up and one loading of the texture.
 */
#include "cartridge/rooms/room_model.hpp"

#include "cartridge/display_list.hpp"
#include "cartridge/stage_blocks.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace cartridge {

using namespace game;
using art::Texture;

// --- surfaces --------------------------------------------------------------------------------------------------------

namespace {

// One grey texture serves several surfaces, told apart by their two colours and by how much wall
// it is stretched over.
struct Look {
    Texture::Name texture;
    u32 dark, light;     // RGB: what the texture's black and white are
    float width, height; // of the piece of wall that the texture covers
};

// Indexed by the value of Surface, so the lines must stand in the order of that enumeration.
constexpr Look looks[]{
    {Texture::masonry, 0x1E2030, 0xA6B0D0, 400, 200}, // masonry
    {Texture::masonry, 0x16182A, 0x6C7498, 800, 400}, // dark_masonry
    {Texture::masonry, 0x2C2422, 0xCDB8A0, 400, 200}, // warm_masonry
    {Texture::cobbles, 0x12141F, 0x8E9CC4, 320, 160}, // cobbles
    {Texture::masonry, 0x201C22, 0xBCA896, 480, 240}, // flagstones
    {Texture::masonry, 0x1C1E2C, 0xA4AAC6, 360, 180}, // paving
    {Texture::planks, 0x1A100C, 0xC08A5C, 256, 128},  // planks
    {Texture::planks, 0x120C0A, 0x8A6244, 256, 128},  // beams
    {Texture::thatch, 0x2A2018, 0xD0AE74, 240, 160},  // thatch
    {Texture::tiles, 0x140E18, 0x9A5A58, 320, 160},   // tiles
    {Texture::earth, 0x1C1C24, 0x7C7A80, 400, 200},   // earth
    {Texture::earth, 0x10161A, 0x4C5C50, 800, 400},   // grass
    {Texture::earth, 0x0C1C16, 0x86AC78, 150, 75},    // leaves
    {Texture::water, 0x0A1028, 0x7C92CC, 560, 280},   // water
    {Texture::earth, 0x1C1C22, 0x5C5C68, 100, 50},    // iron
    {Texture::cloth, 0x5A1218, 0xE0A850, 200, 100},   // carpet
    {Texture::cloth, 0x28184C, 0xE8B860, 200, 100},   // banner
    {Texture::window, 0x1A0C08, 0xFFC468, 100, 100},  // warm_window
    {Texture::window, 0x0C0C18, 0x93A8E0, 100, 100},  // moonlit_window
    {Texture::earth, 0xFF9A30, 0xFFF4C0, 100, 50},    // flame
    {Texture::moon, 0xD08A4C, 0xFFE6AC, 100, 100},    // moon
    {Texture::stars, 0x000000, 0xD8D4F0, 1100, 550},  // sky
};
// This compares only the number of lines. Two that changed places would still compile and swap
// their looks.
static_assert(std::size(looks) == size_t(Surface::count));
const Look& look_of(Surface surface) { return looks[size_t(surface)]; }

/// Where a place on a face lies in the texture: upright on walls, and along the plan on floors.
std::array<float, 2> texels(const Look& look, Point place, Point normal) {
    // Coordinates come from the place in the room and not from the face's corners, so the pattern
    // runs on across neighbouring faces in one plane. A normal within about 26 degrees of upright
    // counts as a floor or ceiling and uses x and z. Otherwise along is level and down is turned
    // to point downwards, which keeps stones upright on any wall.
    Point along{1, 0, 0};
    if (std::abs(normal.y) < 0.9f) along = unit({normal.z, 0, -normal.x});
    Point down = cross(normal, along);
    if (down.y > 0) down = down * -1;
    if (std::abs(normal.y) >= 0.9f) down = {0, 0, 1};
    return {dot(place, along) * Texture::width / look.width, dot(place, down) * Texture::height / look.height};
}

/// Textures repeat, and a vertex can't be farther than 1023 texels from their start.
template <class Corners> void come_nearer(Corners& corners) {
    // All corners move by the same whole number of textures, so the pattern stays where it was. If
    // their average lies 2.6 textures along, 3 are taken off and it ends at -0.4. This has to be
    // done for a whole face at once; a face that is too large for its texture can still reach
    // beyond the limit.
    float s = 0, t = 0;
    for (const auto& corner : corners) s += corner.s / float(corners.size()), t += corner.t / float(corners.size());
    s = std::round(s / Texture::width) * Texture::width, t = std::round(t / Texture::height) * Texture::height;
    for (auto& corner : corners) corner.s -= s, corner.t -= t;
}

// Adds full alpha: 0xA6B0D0 becomes 0xA6B0D0FF.
constexpr u32 rgba_of(u32 rgb) { return rgb << 8 | 0xFF; }

/// Stones are blue by moonlight. Under a lamp they show less of their colour.
constexpr u32 under_lamp(u32 rgb) {
    const u32 red = rgb >> 16 & 0xFF, green = rgb >> 8 & 0xFF, blue = rgb & 0xFF, grey = (red + green + blue) / 3;
    // Two parts of grey to one of colour, and a quarter brighter. 0xA6B0D0 is 166, 176, 208 with a
    // grey of 183, and becomes 221, 225, 239. White would reach 318, hence the limit.
    const auto mixed = [&](u32 colour) { return std::min((colour + 2 * grey) * 5 / 12, 255u); };
    return mixed(red) << 16 | mixed(green) << 8 | mixed(blue);
}

} // namespace

// --- faces -----------------------------------------------------------------------------------------------------------

void RoomModel::face(Surface surface, Point corner, Point right, Point up, float grain) {
    // This order makes right × up the front of the face. Culling, light and shadow tests rely on
    // it, and add_lit takes corners 1 and 3 as the ends of the two sides.
    faces.push_back({surface, {corner, corner + right, corner + right + up, corner + up}, grain});
}

void RoomModel::shape(Surface surface, std::vector<Point> corners) {
    // A grain of 0 means that the shape isn't divided but drawn as a fan from its first corner. It
    // has to be convex, with at least three corners, which hidden() relies on too.
    faces.push_back({surface, std::move(corners), 0});
}

void RoomModel::glowing(Surface surface, std::vector<Point> corners, Tint tint) {
    // The normal serves only to place the texture, since this pass is drawn from both sides. The
    // first three corners must not lie in one line.
    const Point normal = unit(cross(corners[1] - corners[0], corners[2] - corners[0]));
    std::vector<Corner> made;
    for (const Point place : corners) {
        const auto [s, t] = texels(look_of(surface), place, normal);
        made.push_back({place, s, t, tint});
    }
    come_nearer(made);
    for (size_t i = 2; i < made.size(); ++i) unlit[{Pass::glowing, surface}].push_back({made[0], made[i - 1], made[i]});
}

// Points are shares of a picture's right and up sides. Each outline is convex, because picture
// draws it as a fan from the first point.
const RoomModel::Outline RoomModel::rectangle{{0, 0}, {1, 0}, {1, 1}, {0, 1}},
    RoomModel::pointed_arch{{0, 0}, {1, 0}, {1, 0.62f}, {0.82f, 0.85f}, {0.5f, 1}, {0.18f, 0.85f}, {0, 0.62f}},
    RoomModel::disc = [] {
        Outline points;
        for (int i = 0; i < 20; ++i) {
            const float angle = float(i) * std::numbers::pi_v<float> / 10;
            points.push_back({0.5f + std::cos(angle) / 2, 0.5f + std::sin(angle) / 2});
        }
        return points;
    }();

void RoomModel::picture(Surface surface, Point corner, Point right, Point up, const Outline& outline, Tint tint) {
    std::vector<Corner> corners;
    // Upwards runs along s and across along t. The half texel and the size less one go from the
    // centre of the first texel to that of the last, so that a repeating texture doesn't let its
    // opposite edge show.
    for (const auto& [across, upwards] : outline) // its texture lies on its side
        corners.push_back({corner + right * across + up * upwards, 0.5f + upwards * (Texture::width - 1),
                           0.5f + across * (Texture::height - 1), tint});
    for (size_t i = 2; i < corners.size(); ++i)
        unlit[{Pass::glowing, surface}].push_back({corners[0], corners[i - 1], corners[i]});
}

void RoomModel::haze(Point middle, Point right, Point up, Tint tint, int sides) {
    const Tint rim{tint[0], tint[1], tint[2], 0};
    // Two fifths of the alpha at 0.4 of the way out, where an even fade would still have three
    // fifths. So the glow is dense in the middle and thin outside: 200 falls to 80 and then to 0.
    const Tint between{tint[0], tint[1], tint[2], u8(tint[3] * 2 / 5)};
    const auto at = [&](int i, float size) {
        const float angle = float(i) * 2 * std::numbers::pi_v<float> / float(sides);
        return middle + right * (std::cos(angle) * size) + up * (std::sin(angle) * size);
    };
    // The flame is only a key here. This pass draws the colours of the corners alone, so the
    // texture coordinates can stay 0.
    auto& list = unlit[{Pass::haze, Surface::flame}];
    constexpr int few = 8; // a small one fades evenly
    for (int i = 0; i < sides; ++i) {
        if (sides <= few) {
            list.push_back({Corner{middle, 0, 0, tint}, Corner{at(i, 1), 0, 0, rim}, Corner{at(i + 1, 1), 0, 0, rim}});
            continue;
        }
        const Corner centre{middle, 0, 0, tint}, a{at(i, 0.4f), 0, 0, between}, b{at(i + 1, 0.4f), 0, 0, between},
            c{at(i, 1), 0, 0, rim}, d{at(i + 1, 1), 0, 0, rim};
        list.push_back({centre, a, b});
        list.push_back({a, c, d});
        list.push_back({a, d, b});
    }
}

void RoomModel::sky(const std::array<Coloured, 3>& corners) {
    Triangle made;
    for (size_t i = 0; i < 3; ++i) {
        const auto& [place, tint, bearing] = corners[i];
        // Bearings are in radians. Within one triangle they must run on without a jump from π to
        // -π, or the stars would be squeezed across it.
        constexpr float texels = 16 * Texture::width / (2 * std::numbers::pi_v<float>); // a radian; 16 times round
        made[i] = {place, bearing[0] * texels, bearing[1] * texels, tint};
    }
    come_nearer(made);
    unlit[{Pass::sky, Surface::sky}].push_back(made);
}

// --- light -----------------------------------------------------------------------------------------------------------

bool RoomModel::hidden(Point from, Point to, float smallest) const {
    // Cuts the stretch between the two points with the plane of each face, then checks that the
    // cut lies within the face. Both sides of a face block the view. Only stored faces count, so
    // glowing things, haze and sky throw no shadow.
    const Point way = to - from;
    return std::ranges::any_of(faces, [&](const Face& face) {
        // The size is the distance between corners 0 and 2, the diagonal of a rectangle.
        if (length(face.corners[2] - face.corners[0]) < smallest) return false;
        const Point normal = cross(face.corners[1] - face.corners[0], face.corners[2] - face.corners[0]);
        const float slope = dot(normal, way), distance = dot(normal, face.corners[0] - from);
        // The quotient is the share of the way at which the plane is met: 100 in front of a wall
        // on a way of 400 straight through it gives 0.25. Ends don't count, and a parallel way is
        // sorted out before the division.
        if (slope == 0 || distance / slope <= 0 || distance / slope >= 1) return false;
        const Point hit = from + way * (distance / slope);
        for (size_t i = 0; i < face.corners.size(); ++i) {
            const Point a = face.corners[i], b = face.corners[(i + 1) % face.corners.size()];
            // The hit must lie on the inner side of each edge, which holds only for convex faces.
            // A hit on the edge itself counts, so light doesn't slip through where two faces meet.
            if (dot(cross(b - a, hit - a), normal) < 0) return false;
        }
        return true;
    });
}

/// From 0 to 1. A place is as bright as it is on the average around it, so that shadows have soft edges.
float RoomModel::brightness(Point place, Point normal) const {
    // Starts 3 in front of the surface, so that the face doesn't hide its own light.
    const Point start = place + normal * 3;
    if (!daylight.from_lamps) {
        const float facing = dot(normal, daylight.towards);
        if (facing <= 0) return 0;
        int free = 0;
        constexpr float smallest = 330; // corners lie too far apart for the shadows of small things
        constexpr Point turns[]{{0, 0, 0}, {0.06f, 0, 0}, {-0.06f, 0, 0}, {0, 0, 0.06f}, {0, 0, -0.06f}};
        for (const Point turn : turns) free += !hidden(start, start + (daylight.towards + turn) * 6000, smallest);
        // With three of five ways free and a facing of 0.5 this gives 0.3.
        return facing * float(free) / float(std::size(turns));
    }
    constexpr float brightest = 0.82f; // with the light that is everywhere, more would only lose its colour
    float sum = 0.05f;
    for (const Lamp& lamp : lamps) {
        const Point way = lamp.place - place;
        const float distance = length(way), facing = dot(normal, way) / distance;
        // Past three times its reach a lamp could add no more than 1 / 27.8. Light from slightly
        // behind still counts, which softens the turn of round things. The shadow test goes
        // through the faces and therefore comes last.
        if (facing <= -0.2f || distance > 3 * lamp.reach || hidden(start, lamp.place)) continue;
        const float near = distance / lamp.reach;
        // A full lamp straight ahead at half its reach adds 1 / (0.8 + 0.75), about 0.65.
        sum += (0.3f + 0.7f * std::max(0.0f, facing)) * float(lamp.colour[3]) / 255 / (0.8f + 3 * near * near);
    }
    return std::min(sum, brightest);
}

/// A vertex has a normal in place of a colour. It is bent so that the game's light, which knows no shadows, makes the
/// vertex as bright as it should be; towards other lights it keeps its direction.
std::array<u8, 4> RoomModel::lit_corner(Point place, Point normal) const {
    // Light without a direction of its own skips brightness, and the normal below passes through
    // unbent.
    const bool follows_viewer = dot(daylight.towards, daylight.towards) == 0; // its shadows would have to, too
    const float wanted = follows_viewer ? 0 : brightness(place, normal);
    // Exchanges the part of the normal along the light for the wanted brightness. In full shadow
    // that part becomes 0 and only what lies across the light is left.
    Point bent = normal + daylight.towards * (wanted - dot(normal, daylight.towards));
    if (length(bent) > 1) {
        // What is too long loses of what is across the light.
        const Point along = daylight.towards * wanted, across = bent - along;
        // The part along the light must stay exact, so the rest gives way. A normal square to the
        // light with a wanted 0.82 would be 1.29 long, and its part across is cut from 1 to 0.57.
        const float room = std::sqrt(std::max(0.0f, 1 - wanted * wanted)), have = length(across);
        bent = have > room ? along + across * (room / have) : bent;
    }
    // Signed bytes from -127 to 127. The limits come before the rounding so that nothing can wrap
    // round to the opposite direction.
    const auto byte = [](float value) { return u8(s8(std::lround(std::clamp(value, -1.0f, 1.0f) * 127))); };
    return {byte(bent.x), byte(bent.y), byte(bent.z), 255};
}

namespace {

// A corner of the light's shape and the alpha it has there.
struct Spot {
    Point place;
    float strength;
};

/// The part of a shape that lies on a face.
std::vector<Spot> cut(std::vector<Spot> spots, const std::vector<Point>& face, Point normal) {
    // Takes one edge of the face after another and keeps what lies inside it. This needs a convex
    // face whose corners go round as its normal says. What lies wholly outside ends as an empty
    // list, from which the caller makes no triangles.
    for (size_t i = 0; i < face.size(); ++i) {
        const Point inwards = unit(cross(normal, face[(i + 1) % face.size()] - face[i]));
        std::vector<Spot> left;
        for (size_t j = 0; j < spots.size(); ++j) {
            const Spot &from = spots[j], &to = spots[(j + 1) % spots.size()];
            const float start = dot(from.place - face[i], inwards), end = dot(to.place - face[i], inwards);
            if (start >= 0) left.push_back(from);
            if ((start < 0) == (end < 0)) continue;
            // The signs differ here, so the divisor isn't 0. From 30 inside to 10 outside the
            // share is 0.75, and the strength is taken at the same point, which keeps the fade
            // unchanged by the cut.
            const float share = start / (start - end);
            left.push_back(
                {from.place + (to.place - from.place) * share, std::lerp(from.strength, to.strength, share)});
        }
        spots = std::move(left);
    }
    return spots;
}

} // namespace

/// The light of a lamp on one face, as a second, warm coat of the same texture that fades outwards.
void RoomModel::light_up(Triangles& triangles, const Lamp& lamp, const Face& face) const {
    constexpr int sides = 8;
    constexpr float smallest = 55; // what is seen of the light on small things isn't worth the triangles
    const Point normal = face.normal();
    const float distance = dot(lamp.place - face.corners[0], normal);
    // Nothing for a lamp behind the face or too far in front. This also keeps the root below above
    // zero.
    if (distance <= 0 || distance >= lamp.reach * 0.8f) return;
    if (length(face.corners[1] - face.corners[0]) < smallest || length(face.corners[2] - face.corners[1]) < smallest)
        return;

    const Point middle = lamp.place - normal * distance;
    // Where the ball of the lamp's reach meets the plane. A reach of 500 at a distance of 300
    // gives a radius of 400, and the strength below falls to 1 / 2.08 of the lamp's alpha.
    const float radius = std::sqrt(lamp.reach * lamp.reach - distance * distance);
    const float strongest = float(lamp.colour[3]) / (1 + 3 * distance * distance / (lamp.reach * lamp.reach));
    const Point right = unit(std::abs(normal.y) > 0.9f ? Point{1, 0, 0} : cross({0, 1, 0}, normal)),
                up = cross(normal, right);
    const auto at = [&](int i, float size, float strength) {
        const float angle = float(i) * 2 * std::numbers::pi_v<float> / sides;
        return Spot{middle + (right * std::cos(angle) + up * std::sin(angle)) * (size * radius), strength * strongest};
    };
    const auto add = [&](std::vector<Spot> shape) {
        std::vector<Corner> corners;
        for (const auto& [place, strength] : cut(std::move(shape), face.corners, normal)) {
            const auto [s, t] = texels(look_of(face.surface), place, normal);
            const auto& [red, green, blue, alpha] = lamp.colour;
            // One unit in front of the face, so that the coat doesn't share its plane. Texture
            // coordinates come from the place on the face itself, so the stones of both coats
            // coincide.
            corners.push_back({place + normal, s, t, {red, green, blue, u8(strength)}});
        }
        come_nearer(corners);
        for (size_t i = 2; i < corners.size(); ++i)
            triangles[{Pass::lamplight, face.surface}].push_back({corners[0], corners[i - 1], corners[i]});
    };
    for (int i = 0; i < sides; ++i) {
        constexpr float inner = 0.45f, inner_strength = 0.42f;
        // The inner slice fades from 1 to 0.42 at 0.45 of the radius, and the next piece from
        // there to 0 at the rim. Two steps come nearer to the look of a lamp than one even slope.
        add({at(i, 0, 1), at(i, inner, inner_strength), at(i + 1, inner, inner_strength)});
        add({at(i, inner, inner_strength), at(i, 1, 0), at(i + 1, 1, 0), at(i + 1, inner, inner_strength)});
    }
}

/// One face by the game's own light, in pieces as large as its grain.
void RoomModel::add_lit(std::vector<Triangle>& list, const Face& face) const {
    const Point normal = face.normal();
    const Look& look = look_of(face.surface);
    const auto corner_at = [&](Point place) {
        const auto [s, t] = texels(look, place, normal);
        // Just beside its edge a face isn't hidden by its neighbours.
        Point middle{};
        for (const Point corner : face.corners) middle = middle + corner * (1 / float(face.corners.size()));
        const Point inwards = middle - place;
        const float far = length(inwards);
        // Only the light is taken 8 nearer the middle; the vertex and its texture stay in place.
        // Corners within 10 of the middle are left alone, as the step could carry them past it.
        return Corner{place, s, t, lit_corner(far > 10 ? place + inwards * (8 / far) : place, normal)};
    };
    std::vector<Corner> corners;
    if (face.grain == 0) {
        for (const Point place : face.corners) corners.push_back(corner_at(place));
        come_nearer(corners);
        for (size_t i = 2; i < corners.size(); ++i) list.push_back({corners[0], corners[i - 1], corners[i]});
        return;
    }
    // A divided face is built from corners 0, 1 and 3 alone, so it must be a parallelogram.
    const Point right = face.corners[1] - face.corners[0], up = face.corners[3] - face.corners[0];
    // Rounded up, so no piece is larger than the grain: 1000 at 330 makes four of 250. The minimum
    // of 1 keeps the divisions below valid.
    const int columns = std::max(1, int(std::ceil(length(right) / face.grain))),
              rows = std::max(1, int(std::ceil(length(up) / face.grain)));
    for (int j = 0; j <= rows; ++j)
        for (int i = 0; i <= columns; ++i)
            corners.push_back(
                corner_at(face.corners[0] + right * (float(i) / float(columns)) + up * (float(j) / float(rows))));
    // Done for the whole grid, because pieces moved one by one would no longer share their
    // vertices.
    come_nearer(corners);
    const auto at = [&](int i, int j) { return corners[size_t(j * (columns + 1) + i)]; };
    constexpr int together = 8; // columns whose vertices the signal processor holds while it goes up
    // Eight columns have nine vertices in a row, so three rows, 27, fit among the 32 held. Much
    // wider rows would push each other out, and shared vertices would be loaded again and again.
    for (int start = 0; start < columns; start += together) {
        for (int j = 0; j < rows; ++j) {
            for (int i = start; i < std::min(columns, start + together); ++i) {
                list.push_back({at(i, j), at(i + 1, j), at(i + 1, j + 1)});
                list.push_back({at(i, j), at(i + 1, j + 1), at(i, j + 1)});
            }
        }
    }
}

RoomModel::Triangles RoomModel::all_triangles() const {
    // Works on a copy, so the model stays as it is and can be asked again. The lamplight coat is
    // added only where daylight has a source of its own; otherwise brightness has already counted
    // the lamps, and they would shine twice.
    Triangles all = unlit;
    for (const Face& face : faces) add_lit(all[{Pass::lit, face.surface}], face);
    if (!daylight.from_lamps)
        for (const Lamp& lamp : lamps)
            for (const Face& face : faces)
                if (face.corners.size() == 4) light_up(all, lamp, face);
    return all;
}

bool RoomModel::has_ground(Point place, float tolerance) const {
    // Looks for a face crossed between tolerance above and tolerance below the place. Upright
    // walls are parallel to that way and never count as ground.
    return hidden(place + Point{0, tolerance, 0}, place - Point{0, tolerance, 0});
}

// --- lists -----------------------------------------------------------------------------------------------------------

namespace {

constexpr u32 first_unchanged = 0x0C080000; // the blender's first cycle does nothing
constexpr u32 solid = first_unchanged | 0x00112078, seen_through = first_unchanged | 0x001049D8;

using Commands = std::vector<DisplayCommand>;

/// Vertices for the signal processor, which holds 32 at a time.
template <class Triangles>
void write_triangles(Commands& commands, Bytes& vertices, const Triangles& triangles, u32 base) {
    using Corner = typename Triangles::value_type::value_type;
    constexpr size_t most = 32;
    // held is the batch in the order of its slots, and waiting has the triangles as slot numbers.
    // They are emptied together, since the numbers mean nothing for another batch.
    std::vector<Corner> held;
    std::vector<std::array<u32, 3>> waiting;
    const auto flush = [&] {
        if (waiting.empty()) return;
        // The address is taken before the batch's bytes are added, so it points at its first
        // vertex. base must therefore be where the start of vertices will lie in memory.
        commands.push_back(gfx::load_vertices(Ptr<Vertex>(base + u32(vertices.size())), u32(held.size())));
        // High byte first. Places are cut to 16 bits without a check, so they have to lie between
        // -32768 and 32767.
        const auto half = [&](s32 value) { vertices.push_back(u8(value >> 8)), vertices.push_back(u8(value)); };
        for (const Corner& corner : held) {
            for (const float axis : {corner.place.x, corner.place.y, corner.place.z}) half(s32(std::lround(axis)));
            half(0);
            // Texels are written in steps of 1/32, which is where the limit of 1023 comes from:
            // 32767 / 32 is just below 1024.
            for (const float texel : {corner.s, corner.t})
                half(s32(std::lround(std::clamp(texel * 32, -32768.0f, 32767.0f))));
            vertices.insert(vertices.end(), corner.colour.begin(), corner.colour.end());
        }
        size_t i = 0;
        for (; i + 1 < waiting.size(); i += 2) {
            const auto &a = waiting[i], &b = waiting[i + 1];
            commands.push_back(gfx::triangles(a[0], a[1], a[2], b[0], b[1], b[2]));
        }
        // An odd triangle at the end gets a command of its own.
        if (i < waiting.size()) commands.push_back(gfx::triangle(waiting[i][0], waiting[i][1], waiting[i][2]));
        held.clear();
        waiting.clear();
    };
    for (const auto& triangle : triangles) {
        const auto missing =
            std::ranges::count_if(triangle, [&](const Corner& c) { return std::ranges::find(held, c) == held.end(); });
        // Decided before any corner is added, so a triangle is never split between two batches:
        // with 31 held and 2 missing, the batch is written first. The corners are then looked up
        // afresh, since held may be empty by now.
        if (held.size() + size_t(missing) > most) flush();
        std::array<u32, 3> corners{};
        for (size_t i = 0; i < 3; ++i) {
            auto found = std::ranges::find(held, triangle[i]);
            if (found == held.end()) found = held.insert(held.end(), triangle[i]);
            corners[i] = u32(found - held.begin());
        }
        waiting.push_back(corners);
    }
    // Writes the last, partly filled batch; with no triangles it does nothing.
    flush();
}

} // namespace

u32 RoomModel::write(Bytes& lists, Bytes& vertices, u32 vertices_address) const {
    using namespace gfx;
    constexpr u32 unlit_geometry = depth_buffered | shaded | smooth;
    // A texture between two colours, in the light that is on it.
    constexpr Mix two_colours{primitive, environment, texel, environment}, in_light{combined, zero, shade, zero},
        cover{zero, zero, zero, shade}, full{zero, zero, zero, one};

    // The texture scale differs from the view's, which is set again at the end of the list.
    Commands commands{pipe_sync(), texture(0xFFFF, 0xFFFF)};
    for (const auto& [how, triangles] : all_triangles()) {
        const auto& [pass, surface] = how;
        const Look& look = look_of(surface);
        // The set-up may change only when the triangles before it are done.
        commands.push_back(pipe_sync());
        // Each pass clears all geometry flags before it sets its own, so nothing carries over from
        // the pass before.
        switch (pass) {
        case Pass::sky: // stars on what the corners say
            commands.insert(commands.end(), {geometry(all_geometry, unlit_geometry), render_mode(solid),
                                             combine({texel, zero, primitive, shade}, full, unchanged, unchanged)});
            break;
        case Pass::lit:
            commands.insert(commands.end(),
                            {geometry(all_geometry, unlit_geometry | lit | fogged | cull_back),
                             render_mode(surface_in_fog), combine(two_colours, full, in_light, unchanged)});
            break;
        case Pass::glowing:
            commands.insert(commands.end(), {geometry(all_geometry, unlit_geometry), render_mode(solid),
                                             combine(two_colours, full, in_light, unchanged)});
            break;
        case Pass::lamplight:
            // The alpha comes from the corners, so the coat covers as much as light_up made it
            // strong there.
            commands.insert(commands.end(),
                            {geometry(all_geometry, unlit_geometry | cull_back), render_mode(seen_through),
                             combine(two_colours, cover, in_light, unchanged)});
            break;
        case Pass::haze:
            commands.insert(commands.end(), {geometry(all_geometry, unlit_geometry), render_mode(seen_through),
                                             combine({zero, zero, zero, shade}, cover, unchanged, unchanged)});
            break;
        }
        const auto colour = [&](u32 rgb) { return rgba_of(pass == Pass::lamplight ? under_lamp(rgb) : rgb); };
        // Loaded as if it were of 16 bits, which the console does faster.
        constexpr u32 row = Texture::width / 2 / 8;
        // The texture goes in as 16-bit texels, four of the real ones in each, and tile 0 then
        // describes the same memory as 4-bit grey. The masks 7 and 6 repeat it after 128 and 64
        // texels and must agree with the size in Texture.
        commands.insert(commands.end(),
                        {primitive_colour(colour(look.light)), environment_colour(colour(look.dark)),
                         texture_image(rgba, bits_16, 1, unpacked_textures + u32(look.texture) * Texture::bytes),
                         set_tile(loading_tile, {rgba, bits_16, 0}), load_sync(),
                         load_block(Texture::bytes / 2, 2048 / row), pipe_sync(),
                         set_tile(0, {grey, bits_4, row, 0, 0, {wrapped, 7}, {wrapped, 6}}),
                         tile_size(0, 0, 0, (Texture::width - 1) * 4, (Texture::height - 1) * 4)});
        write_triangles(commands, vertices, triangles, vertices_address);
    }
    // The view's own state again: see the set-up of views.
    commands.insert(commands.end(),
                    {pipe_sync(), texture(0x8000, 0x8000), primitive_colour(0xFFFFFFFF), environment_colour(0xFFFFFFFF),
                     geometry(all_geometry, unlit_geometry | lit | fogged | cull_back), render_mode(surface_in_fog),
                     combine({texel, zero, shade, zero}, {zero, zero, zero, texel}, unchanged, unchanged), end()});

    lists.insert(lists.end(), 8, 0); // no command: here the list begins
    // An offset into lists, taken after the eight zero bytes, so the caller has to add the address
    // at which lists will lie.
    const u32 start = u32(lists.size());
    for (const DisplayCommand command : commands)
        for (const u32 word : {command.w0, command.w1})
            for (const u32 shift : {24, 16, 8, 0}) lists.push_back(u8(word >> shift));
    return start;
}

void RoomModel::add_textures_used(std::set<Texture::Name>& textures) const {
    // The lamplight pass needs no look of its own, as it uses the surfaces of these faces. Haze
    // does bring in the flame's texture, which write loads for it as for any other surface.
    for (const Face& face : faces) textures.insert(look_of(face.surface).texture);
    for (const auto& [how, triangles] : unlit) textures.insert(look_of(how.second).texture);
}

} // namespace cartridge
