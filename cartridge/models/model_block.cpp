/*
 * Turns simple shapes into display lists and lays them, with their vertices, into a block of bytes
 * meant for a fixed address. Solid gathers triangles by paint; commands_of and draw make commands
 * of them, and draw takes free room for vertices as it goes. put writes a list at the place the
 * caller names, or moves it to free room and leaves a call there. Both ways end in put_bytes,
 * which marks what is taken, so named places and free ranges must not overlap.
 */
#include "cartridge/models/model_block.hpp"

#include "cartridge/display_list.hpp"

#include <algorithm>
#include <numbers>

namespace cartridge {

using namespace game;

// What a list may count on when it begins. commands_of changes the primitive colour and the way
// colours are mixed, and at its end puts back the values given here.
const Commands view_state{gfx::pipe_sync(),
                          gfx::texture(0x8000, 0x8000),
                          gfx::geometry(gfx::all_geometry, gfx::depth_buffered | gfx::shaded | gfx::smooth | gfx::lit |
                                                               gfx::fogged | gfx::cull_back),
                          gfx::render_mode(surface_in_fog),
                          gfx::primitive_colour(0xFFFFFFFF),
                          gfx::environment_colour(0xFFFFFFFF),
                          lit_texture};

void operator+=(Commands& commands, const Commands& more) { commands.insert(commands.end(), more.begin(), more.end()); }

// --- shapes ----------------------------------------------------------------------------------------------------------

static std::array<u8, 4> normal_bytes(Point normal) {
    const auto byte = [](float axis) { return u8(s8(std::lround(axis * 127))); };
    return {byte(normal.x), byte(normal.y), byte(normal.z), 255};
}

// The reference holds only until another paint adds a part, as the parts may move then; callers
// push to it at once.
std::vector<ModelTriangle>& Solid::part(Paint paint) {
    const auto found = std::ranges::find(parts, paint, &Part::paint);
    return found != parts.end() ? found->triangles : parts.emplace_back(Part{paint, {}}).triangles;
}

// Corners go anticlockwise as seen from outside. The first three give the normal, so they must not
// lie in one line. The fan from the first corner needs a flat, convex face, and makes two
// triangles of four corners.
void Solid::face(Paint paint, const std::vector<Point>& corners) {
    const auto normal = normal_bytes(unit(cross(corners[1] - corners[0], corners[2] - corners[0])));
    for (size_t i = 2; i < corners.size(); ++i)
        part(paint).push_back({{{corners[0], {}, normal}, {corners[i - 1], {}, normal}, {corners[i], {}, normal}}});
}

void Solid::box(Paint paint, Point low, Point high) {
    const auto at = [&](int x, int y, int z) {
        return Point{x ? high.x : low.x, y ? high.y : low.y, z ? high.z : low.z};
    };
    face(paint, {at(0, 0, 1), at(1, 0, 1), at(1, 1, 1), at(0, 1, 1)});
    face(paint, {at(1, 0, 0), at(0, 0, 0), at(0, 1, 0), at(1, 1, 0)});
    face(paint, {at(1, 0, 1), at(1, 0, 0), at(1, 1, 0), at(1, 1, 1)});
    face(paint, {at(0, 0, 0), at(0, 0, 1), at(0, 1, 1), at(0, 1, 0)});
    face(paint, {at(0, 1, 1), at(1, 1, 1), at(1, 1, 0), at(0, 1, 0)});
    face(paint, {at(0, 0, 0), at(1, 0, 0), at(1, 0, 1), at(0, 0, 1)});
}

// Turns a profile of radius and z about an axis along z through middle. The way the profile runs
// decides which side shows: ahead in z shows the outside, back shows the inside; at one z a
// shrinking radius faces ahead, a growing one backwards. Thus {3, -1}, {6, -1}, {6, 1}, {3, 1},
// {3, -1} makes a closed ring.
void Solid::turned(Paint paint, const std::vector<std::array<float, 2>>& profile, int sides, Point middle) {
    const auto around = [&](int side) {
        const float angle = float(side) * 2 * std::numbers::pi_v<float> / float(sides);
        return Point{std::cos(angle), std::sin(angle), 0};
    };
    for (size_t i = 1; i < profile.size(); ++i) {
        const auto [radius, z] = profile[i - 1];
        const auto [next_radius, next_z] = profile[i];
        const float slope = radius - next_radius, rise = next_z - z;
        const auto corner = [&](int side, bool next) {
            const Point out = around(side);
            const Point place = middle + out * (next ? next_radius : radius) + Point{0, 0, next ? next_z : z};
            return ModelCorner{place, {}, normal_bytes(unit(out * rise + Point{0, 0, slope}))};
        };
        for (int side = 0; side < sides; ++side) {
            const ModelCorner a = corner(side, false), b = corner(side + 1, false), c = corner(side + 1, true),
                              d = corner(side, true);
            // At radius 0 two of the four corners fall together, so a tip gets one triangle for a
            // side.
            if (radius > 0) part(paint).push_back({a, b, c});
            if (next_radius > 0) part(paint).push_back({a, c, d});
            else if (radius == 0) part(paint).push_back({a, b, d});
        }
    }
}

// outline holds z and y of a convex shape, going round from ahead towards up; the other way round,
// faces would look inwards. The plate reaches half_width to either side in x, and edge, which has
// to be smaller, is cut off along its borders. Two equal corners in a row would leave a side
// without direction.
void Solid::plate(Paint paint, const std::vector<std::array<float, 2>>& outline, float half_width, float edge) {
    const size_t count = outline.size();
    const auto corner = [&](size_t i) { return Point{0, outline[i % count][1], outline[i % count][0]}; };
    const auto outwards = [&](size_t i) { // of the side that begins at a corner
        const Point along = corner(i + 1) - corner(i);
        return unit({0, -along.z, along.y});
    };
    const auto add = [&](const ModelCorner& a, const ModelCorner& b, const ModelCorner& c, const ModelCorner& d) {
        part(paint).push_back({a, b, c});
        part(paint).push_back({a, c, d});
    };
    for (const float side : {-1.0f, 1.0f}) {
        const auto flat = [&](size_t i) {
            const Point inwards = outwards(i) + outwards(i + count - 1);
            // Moves the corner so that both its sides shift inwards by edge: at a right angle the
            // product is 0, and a lower rear corner at 0, 0 goes to edge, edge. The outline must
            // not double straight back, where the divisor becomes 0.
            const Point place = corner(i) - inwards * (edge / (1 + dot(outwards(i), outwards(i + count - 1))));
            return ModelCorner{place + Point{side * half_width, 0, 0}, {}, normal_bytes({side, 0, 0})};
        };
        const auto rim = [&](size_t of, size_t at, float to) { // round where it turns by less than 50 degrees
            const Point before = outwards(at + count - 1), after = outwards(at);
            // 0.64 is about the cosine of 50 degrees. At a sharper corner each side keeps its own
            // normal, which is why the side, of, is given apart from the corner, at.
            const Point normal = dot(before, after) > 0.64f ? unit(before + after) : outwards(of);
            return ModelCorner{corner(at) + Point{to * (half_width - edge), 0, 0}, {}, normal_bytes(normal)};
        };
        for (size_t i = 2; i < count; ++i)
            side < 0 ? part(paint).push_back({flat(0), flat(i - 1), flat(i)})
                     : part(paint).push_back({flat(0), flat(i), flat(i - 1)});
        for (size_t i = 0; i < count; ++i) {
            if (side < 0) add(flat(i), rim(i, i, side), rim(i, i + 1, side), flat(i + 1));
            else add(flat(i + 1), rim(i, i + 1, side), rim(i, i, side), flat(i));
            // This band reaches across the rim from one side to the other, so it is made in just
            // one of the two rounds.
            if (side < 0) add(rim(i, i, -1), rim(i, i, 1), rim(i, i + 1, 1), rim(i, i + 1, -1));
        }
    }
}

// The square faces along z, and its texels count from the upper left corner downwards.
std::vector<ModelTriangle> upright_square(float half, float texels, std::array<u8, 4> colour) {
    const ModelCorner a{{-half, -half, 0}, {0, texels}, colour}, b{{half, -half, 0}, {texels, texels}, colour},
        c{{half, half, 0}, {texels, 0}, colour}, d{{-half, half, 0}, {0, 0}, colour};
    return {{a, b, c}, {a, c, d}};
}

std::vector<ModelTriangle> disc(float radius, int sides) {
    std::vector<ModelTriangle> triangles;
    const auto corner = [&](int side) {
        const float angle = float(side) * 2 * std::numbers::pi_v<float> / float(sides);
        return ModelCorner{{radius * std::cos(angle), radius * std::sin(angle), 0}};
    };
    // A fan from corner 0: eight sides give six triangles, and fewer than three sides give none.
    for (int side = 2; side < sides; ++side) triangles.push_back({corner(0), corner(side - 1), corner(side)});
    return triangles;
}

// --- the block -------------------------------------------------------------------------------------------------------

static void put_word(Bytes& bytes, size_t at, u32 word) {
    for (int i = 0; i < 4; ++i) bytes[at + size_t(i)] = u8(word >> (24 - 8 * i));
}

/// Lists end wherever there is nothing yet, or a model that isn't built would run on into the next one.
ModelBlock::ModelBlock(Range r, std::vector<Range> free_ranges)
    : range(r), free(std::move(free_ranges)), content(r.end - r.start), taken(r.end - r.start) {
    for (size_t i = 0; i + 8 <= content.size(); i += 8) put_word(content, i, gfx::end().w0);
}

void ModelBlock::put_bytes(u32 address, const Bytes& bytes) {
    const size_t start = address - range.start;
    if (address < range.start || start + bytes.size() > content.size())
        throw std::out_of_range("a model lies outside of its block");
    for (size_t i = 0; i < bytes.size(); ++i) {
        if (taken[start + i]) throw std::runtime_error("two models at one place");
        taken[start + i] = true;
        content[start + i] = bytes[i];
    }
}

u32 ModelBlock::take_room(u32 size) {
    // The first range with enough room is used, and its start moves up behind what was taken.
    // Starts are rounded up to 8, the size of a command.
    for (Range& room : free) {
        const u32 start = (room.start + 7) & ~7u;
        if (start + size > room.end) continue;
        room.start = start + size;
        return start;
    }
    throw std::length_error("the block of models is full");
}

u32 ModelBlock::add(const Bytes& bytes) {
    const u32 start = take_room(u32(bytes.size()));
    put_bytes(start, bytes);
    return start;
}

void ModelBlock::put(Ptr<DisplayCommand> place, u32 room, const Commands& commands) {
    Bytes bytes((commands.size() + 1) * sizeof(DisplayCommand));
    for (size_t i = 0; i <= commands.size(); ++i) {
        const DisplayCommand command = i < commands.size() ? commands[i] : gfx::end();
        put_word(bytes, i * 8, command.w0);
        put_word(bytes, i * 8 + 4, command.w1);
    }
    // room has to be 16 or more: the list put in the second round is one call and its end, 16
    // bytes, and has to fit. With a room of 16, one command stays in place, while two, at 24 bytes
    // with their end, move.
    if (bytes.size() <= room) return put_bytes(place.address, bytes);
    put(place, room, {gfx::call(Ptr<DisplayCommand>(add(bytes)))});
}

Commands ModelBlock::commands_of(const Solid& solid) {
    using namespace gfx;
    constexpr Mix painted{primitive, zero, shade, zero}, full{zero, zero, zero, one};
    Commands commands{pipe_sync(), combine(painted, full, unchanged, unchanged)};
    for (const Solid::Part& part : solid.parts) {
        // The sync lets what is being drawn finish before its colour changes.
        commands.push_back(pipe_sync());
        commands.push_back(primitive_colour(part.paint << 8 | 0xFF));
        draw(commands, part.triangles);
    }
    commands += {pipe_sync(), primitive_colour(0xFFFFFFFF), lit_texture};
    return commands;
}

void ModelBlock::put(Ptr<DisplayCommand> place, u32 room, const Solid& solid) { put(place, room, commands_of(solid)); }

/// The vertices count in sixteenths, and the model begins by shrinking itself.
void ModelBlock::put_fine(Ptr<DisplayCommand> place, u32 room, Solid solid) {
    constexpr int fineness = 16;
    // One matrix serves the whole block and is added with the first fine model. matrix[31] makes
    // the last element 1; on the rest of the diagonal the fraction's high byte is 16, and 0x1000 /
    // 0x10000 is a sixteenth.
    if (fine_matrix == 0) {
        Bytes matrix(64); // whole parts, then fractions
        matrix[31] = 1;
        for (const size_t diagonal : {0, 5, 10}) matrix[32 + 2 * diagonal] = 256 / fineness;
        fine_matrix = add(matrix);
    }
    // Vertices hold whole numbers, so 0.35 becomes 5.6 and then 6 sixteenths, where it would have
    // been rounded to 0. Beyond about 2047 the clamp in draw sets in.
    for (Solid::Part& part : solid.parts)
        for (ModelTriangle& triangle : part.triangles)
            for (ModelCorner& corner : triangle) corner.place = corner.place * fineness;
    Commands commands{multiply_matrix(fine_matrix)};
    commands += commands_of(solid);
    put(place, room, commands);
}

/// The signal processor holds 32 vertices at a time.
void ModelBlock::draw(Commands& commands, const std::vector<ModelTriangle>& triangles) {
    constexpr size_t most = 32;
    std::vector<std::array<u8, 16>> held;
    std::vector<std::array<u32, 3>> waiting;
    const auto vertex = [](const ModelCorner& corner) {
        std::array<u8, 16> bytes{};
        const auto half = [&](size_t at, float value) {
            const s32 whole = s32(std::lround(std::clamp(value, -32768.0f, 32767.0f)));
            bytes[at] = u8(whole >> 8), bytes[at + 1] = u8(whole);
        };
        half(0, corner.place.x), half(2, corner.place.y), half(4, corner.place.z);
        // view_state halves texture coordinates with 0x8000, so 64 leaves the 32 that stand for
        // one texel.
        half(8, corner.texel[0] * 64), half(10, corner.texel[1] * 64);
        std::ranges::copy(corner.colour, bytes.begin() + 12);
        return bytes;
    };
    const auto flush = [&] {
        if (waiting.empty()) return;
        Bytes bytes;
        for (const auto& corner : held) bytes.insert(bytes.end(), corner.begin(), corner.end());
        commands.push_back(gfx::load_vertices(Ptr<Vertex>(add(bytes)), u32(held.size())));
        for (size_t i = 0; i < waiting.size(); i += 2) {
            const auto& a = waiting[i];
            if (i + 1 == waiting.size()) commands.push_back(gfx::triangle(a[0], a[1], a[2]));
            else
                commands.push_back(
                    gfx::triangles(a[0], a[1], a[2], waiting[i + 1][0], waiting[i + 1][1], waiting[i + 1][2]));
        }
        held.clear(), waiting.clear();
    };
    for (const ModelTriangle& triangle : triangles) {
        // Three corners are counted even if some are held already: with 29 held a triangle still
        // fits, with 30 it starts a new load. This has to come before the search, as the numbers
        // found there count within the present load.
        if (held.size() + 3 > most) flush();
        std::array<u32, 3> corners{};
        for (size_t i = 0; i < 3; ++i) {
            const auto bytes = vertex(triangle[i]);
            auto found = std::ranges::find(held, bytes);
            // Corners are shared if all 16 bytes agree, normal included: a box takes four for a
            // face and 24 in all, not 36.
            if (found == held.end()) found = held.insert(held.end(), bytes);
            corners[i] = u32(found - held.begin());
        }
        waiting.push_back(corners);
    }
    flush();
}

} // namespace cartridge
