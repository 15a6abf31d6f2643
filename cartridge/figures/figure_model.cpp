#include "cartridge/figures/figure_model.hpp"

#include "game/weapons/hand/attachments.hpp"

#include <algorithm>
#include <numbers>

namespace cartridge {

using namespace game;

namespace {

constexpr float degree = std::numbers::pi_v<float> / 180;

/// Where a bone is while the figure stands upright, and how its axes lie: see the skeleton.
struct BonePlacement {
    Point place, x, y, z;

    Point direction(Point p) const { return {dot(p, x), dot(p, y), dot(p, z)}; }
    Point inside(Point p) const { return direction(p - place); }
};
BonePlacement placement(Bone::Number bone) {
    constexpr Point left{1, 0, 0}, right{-1, 0, 0}, up{0, 1, 0}, down{0, -1, 0}, forward{0, 0, 1}, back{0, 0, -1};
    constexpr float hip = 94, knee = 50, ankle = 8, leg = 9, shoulder = 142, elbow = 116, wrist = 92, arm = 17;
    const bool is_right = (bone >= Bone::right_thigh && bone <= Bone::right_foot) || bone >= Bone::right_upper_arm;
    const float side = is_right ? -1.0f : 1.0f;
    switch (bone) {
    case Bone::left_thigh:
    case Bone::right_thigh: return {{side * leg, hip, 0}, down, forward, right};
    case Bone::left_shin:
    case Bone::right_shin: return {{side * leg, knee, 0}, down, forward, right};
    case Bone::left_foot:
    case Bone::right_foot: return {{side * leg, ankle, 0}, up, back, right};
    case Bone::head: return {{0, 150, 0}, forward, up, right};
    case Bone::left_upper_arm:
    case Bone::right_upper_arm: return {{side * arm, shoulder, 0}, down, back, left};
    case Bone::left_forearm:
    case Bone::right_forearm: return {{side * arm, elbow, 0}, down, back, left};
    case Bone::left_hand:
    case Bone::right_hand: return {{side * arm, wrist, 0}, down, forward, right};
    default: return {{0, hip, 0}, up, forward, left};
    }
}

/// The shape's corners, ring by ring, as the game wants them. A ring that is hardly wider than a point is one corner.
struct Skin {
    struct Corner {
        Point place, normal;
        float s, t;
    };
    struct Row {
        u32 start, count; // the last corner closes the ring
    };
    std::vector<Corner> corners;
    std::vector<Row> rows;
    bool turns_inside_out = false;
};

/// Where a ring's skin is in this direction. Corners push ellipses out to boxes.
Point around(const Ring& ring, float angle, float corners) {
    const float s = std::sin(angle * degree), c = std::cos(angle * degree);
    const float out = 1 + corners * (1 / std::max(std::abs(s), std::abs(c)) - 1);
    return ring.middle + ring.left * (s * out) + ring.front * (c * out);
}

/// From afar a figure has fewer rings, with fewer corners.
std::vector<Ring> rings_of(const Shape& shape, int detail) {
    std::vector<Ring> rings = shape.rings;
    for (; detail > 1 && rings.size() > 3; --detail) {
        std::vector<Ring> fewer;
        for (size_t i = 0; i < rings.size(); ++i)
            if (i == 0 || i + 1 == rings.size() || i % 2 == 1) fewer.push_back(rings[i]);
        rings = fewer;
    }
    return rings;
}

Skin skin_of(const Shape& shape, int detail, float fineness) {
    const std::vector<Ring> rings = rings_of(shape, detail);
    const bool is_open = shape.to - shape.from < 360;
    constexpr float shares[]{1, 0.52f, 0.38f};
    const int sides = std::max(is_open       ? std::min(shape.sides, 2)
                               : detail == 3 ? 3
                                             : 4,
                               int(std::lround(float(shape.sides) * fineness * shares[detail - 1])));
    const auto is_tip = [&](size_t ring) {
        constexpr float tip = 2.05f;
        return !is_open && length(rings[ring].left) < tip && length(rings[ring].front) < tip &&
               (ring == 0 || ring + 1 == rings.size());
    };

    Skin skin;
    const auto at = [&](size_t ring, int side) {
        return around(rings[ring], std::lerp(shape.from, shape.to, float(side) / float(sides)), shape.corners);
    };
    // The pattern lies on the skin with the size that it has on cloth, a whole number of times round.
    constexpr float pattern_size = 16;
    float widest = 0, way = 0;
    for (const Ring& ring : rings) widest = std::max(widest, length(ring.left) + length(ring.front));
    const float times = std::max(1.0f, std::round(widest * (shape.to - shape.from) * degree / 2 / pattern_size));
    const auto put = [&](Point place, Point normal, float share) {
        using T = FigureTextures;
        Skin::Corner corner{place, normal, share * times * T::pattern_width, way / pattern_size * T::pattern_height};
        if (shape.material.is_face) {
            corner.s = place.x / T::face_half * T::face_width;
            corner.t =
                std::clamp((T::face_top - place.y) / (T::face_top - T::face_bottom), 0.0f, 0.98f) * T::face_height;
        }
        skin.corners.push_back(corner);
    };
    float outwards = 0;
    for (size_t ring = 0; ring < rings.size(); ++ring) {
        const size_t above = ring > 0 ? ring - 1 : 0, below = std::min(ring + 1, rings.size() - 1);
        if (ring > 0) way += length(rings[ring].middle - rings[ring - 1].middle);
        skin.rows.push_back({u32(skin.corners.size()), is_tip(ring) ? 1 : u32(sides) + 1});
        if (is_tip(ring)) {
            const Point out = rings[ring].middle - rings[ring == 0 ? below : above].middle;
            put(rings[ring].middle, length(out) > 0.01f ? unit(out) : Point{0, 1, 0}, 0.5f);
            continue;
        }
        for (int side = 0; side <= sides; ++side) {
            // Along the neighbours on the same ring, and on those before and behind.
            const int before = side > 0  ? side - 1
                               : is_open ? 0
                                         : sides - 1,
                      after = side < sides ? side + 1
                              : is_open    ? sides
                                           : 1;
            Point normal = cross(at(ring, after) - at(ring, before), at(below, side) - at(above, side));
            normal = length(normal) > 1e-4f ? unit(normal) : Point{0, 1, 0};
            outwards += dot(normal, at(ring, side) - rings[ring].middle);
            put(at(ring, side), normal, float(side) / float(sides));
        }
    }
    skin.turns_inside_out = outwards < 0;
    if (skin.turns_inside_out)
        for (const Skin::Row& row : skin.rows)
            if (row.count > 1)
                for (u32 i = 0; i < row.count; ++i)
                    skin.corners[row.start + i].normal = skin.corners[row.start + i].normal * -1;
    return skin;
}

/// What is small isn't seen from afar.
int farthest(const Shape& shape) {
    float size = length(shape.rings.back().middle - shape.rings.front().middle) / 2;
    for (const Ring& ring : shape.rings) size = std::max({size, length(ring.left), length(ring.front)});
    return std::min(shape.farthest, size < 3.2f ? 1 : size < 9.4f ? 2 : 3);
}

using Commands = std::vector<DisplayCommand>;

constexpr u32 rgba_of(u32 rgb) { return rgb << 8 | 0xFF; }

/// What has to be said before anything of this material is drawn.
Commands wear(const Material& material) {
    using namespace gfx;
    using T = FigureTextures;
    constexpr Mix two_colours{primitive, environment, texel, environment}, picture{texel, zero, shade, zero},
        in_light{combined, zero, shade, zero}, full{zero, zero, zero, one};
    constexpr u32 segment_9 = 0x09000000;
    Commands commands{pipe_sync()};
    if (material.is_face) {
        constexpr u32 row = T::face_width * 2 / 8;
        commands.insert(commands.end(), {combine(picture, full, unchanged, unchanged),
                                         texture_image(rgba, bits_16, 1, segment_9 + T::face),
                                         set_tile(loading_tile, {rgba, bits_16, 0}), load_sync(),
                                         load_block(T::face_width * T::face_height, 2048 / row), pipe_sync(),
                                         set_tile(0, {rgba, bits_16, row, 0, 0, {gfx::mirrored, 5}, {clamped, 6}}),
                                         tile_size(0, 0, 0, (T::face_width - 1) * 4, (T::face_height - 1) * 4)});
        return commands;
    }
    // Loaded as if it were of 16 bits, which the console does faster.
    constexpr u32 row = T::pattern_width / 2 / 8;
    commands.insert(
        commands.end(),
        {combine(two_colours, full, material.glows ? unchanged : in_light, unchanged),
         primitive_colour(rgba_of(material.light)), environment_colour(rgba_of(material.dark)),
         texture_image(rgba, bits_16, 1, segment_9 + T::patterns + u32(material.pattern) * T::pattern_bytes),
         set_tile(loading_tile, {rgba, bits_16, 0}), load_sync(), load_block(T::pattern_bytes / 2, 2048 / row),
         pipe_sync(), set_tile(0, {grey, bits_4, row, 0, 0, {wrapped, 5}, {wrapped, 5}}),
         tile_size(0, 0, 0, (T::pattern_width - 1) * 4, (T::pattern_height - 1) * 4)});
    return commands;
}

s16 to_half(float value) { return s16(std::lround(std::clamp(value, -32768.0f, 32767.0f))); }

/// Segment 7, piece by piece.
struct Models {
    Block& block;
    bool has_fuel;

    /// No piece covers the list of the fuel, which draws nothing.
    void make_room(size_t size) const {
        constexpr u32 fuel = flame_tank_model.address & 0xFFFFFF;
        if (!has_fuel || block.size() > fuel || block.size() + size <= fuel) return;
        block.bytes.resize(fuel);
        block.put(gfx::end().w0), block.put(gfx::end().w1);
    }
};

/// Its corners go into the block once, ring by ring: as many rings as there is room for are loaded at a time.
void draw(Commands& commands, const Models& models, const Skin& skin, const BonePlacement& bone) {
    constexpr u32 most = 32, segment_7 = 0x07000000;
    models.make_room(skin.corners.size() * sizeof(Vertex));
    Block& block = models.block;
    const u32 start = segment_7 + block.size();
    for (const Skin::Corner& corner : skin.corners) {
        const Point place = bone.inside(corner.place), normal = bone.direction(corner.normal);
        for (const float axis : {place.x, place.y, place.z, 0.0f}) block.put(to_half(axis));
        for (const float texel : {corner.s, corner.t}) block.put(to_half(texel * 64));
        for (const float axis : {normal.x, normal.y, normal.z}) block.put(s8(std::lround(axis * 127)));
        block.put(u8(255));
    }

    for (size_t first = 0; first + 1 < skin.rows.size();) {
        const u32 from = skin.rows[first].start;
        size_t last = first;
        while (last + 1 < skin.rows.size() && skin.rows[last + 1].start + skin.rows[last + 1].count - from <= most)
            ++last;
        if (last == first) throw std::invalid_argument("a figure's shape has too many sides");
        commands.push_back(gfx::load_vertices(Ptr<Vertex>(start + from * u32(sizeof(Vertex))),
                                              skin.rows[last].start + skin.rows[last].count - from));
        std::vector<std::array<u32, 3>> triangles;
        for (; first < last; ++first) {
            const Skin::Row &above = skin.rows[first], &below = skin.rows[first + 1];
            const auto corner = [&](const Skin::Row& row, u32 side) {
                return row.start - from + (row.count > 1 ? side : 0);
            };
            for (u32 side = 0; side + 1 < std::max(above.count, below.count); ++side) {
                const u32 a = corner(above, side), b = corner(above, side + 1), c = corner(below, side),
                          d = corner(below, side + 1);
                const auto put = [&](u32 i, u32 j, u32 k) {
                    if (skin.turns_inside_out) std::swap(j, k);
                    triangles.push_back({i, j, k});
                };
                if (a != b) put(a, b, c);
                if (c != d) put(b, d, c);
            }
        }
        for (size_t i = 0; i < triangles.size(); i += 2) {
            const auto &a = triangles[i], &b = triangles[std::min(i + 1, triangles.size() - 1)];
            commands.push_back(i + 1 < triangles.size() ? gfx::triangles(a[0], a[1], a[2], b[0], b[1], b[2])
                                                        : gfx::triangle(a[0], a[1], a[2]));
        }
    }
}

u32 put_list(const Models& models, Commands commands) {
    commands.push_back(gfx::end());
    models.make_room(commands.size() * sizeof(DisplayCommand));
    Block& block = models.block;
    const u32 list = 0x07000000 + block.size();
    for (const DisplayCommand command : commands) block.put(command.w0), block.put(command.w1);
    return list;
}

Shape mirrored(Shape shape) {
    constexpr int to_the_right = 3; // bones
    const bool is_leg = shape.bone >= Bone::left_thigh && shape.bone <= Bone::left_foot;
    const bool is_arm = shape.bone >= Bone::left_upper_arm && shape.bone <= Bone::left_hand;
    if (is_leg || is_arm) shape.bone = Bone::Number(shape.bone + to_the_right);
    for (Ring& ring : shape.rings) ring.middle.x = -ring.middle.x;
    shape.part(360 - shape.to, 360 - shape.from);
    return shape;
}

} // namespace

std::vector<Shape> FigureModel::whole() const {
    std::vector<Shape> all;
    for (const Shape& shape : shapes) {
        all.push_back(shape);
        if (shape.is_mirrored_too) all.push_back(mirrored(shape));
    }
    return all;
}

FigureModel::Lists FigureModel::write(Block& block) const {
    using namespace gfx;
    const std::vector<Shape> all = whole();
    block.align(8);
    const Models models{block, bears_flames};
    std::vector<std::pair<Material, DisplayCommand>> wardrobe;
    const auto put_on = [&](const Material& material) {
        auto found = std::ranges::find(wardrobe, material, &std::pair<Material, DisplayCommand>::first);
        if (found == wardrobe.end())
            found = wardrobe.insert(found, {material, call(Ptr<DisplayCommand>(put_list(models, wear(material))))});
        return found->second;
    };
    for (const Shape& shape : all) put_on(shape.material);
    // The view's own state again: see the set-up of views.
    const DisplayCommand leave = call(Ptr<DisplayCommand>(put_list(
        models, {pipe_sync(), geometry(0, cull_back), primitive_colour(0xFFFFFFFF), environment_colour(0xFFFFFFFF),
                 combine({texel, zero, shade, zero}, {zero, zero, zero, texel}, unchanged, unchanged)})));

    Lists lists;
    for (int detail = 1; detail <= 3; ++detail) {
        if (stays_fine && detail == 2) {
            lists[1] = lists[0];
            continue;
        }
        for (u32 model = 0; model < bone_model_count; ++model) {
            Commands commands;
            const Material* worn = nullptr;
            bool sees_both_sides = false;
            for (const Shape& shape : all) {
                if (shape.bone != Bone::Number(model + 1) || farthest(shape) < detail) continue;
                if (!worn || *worn != shape.material) commands.push_back(put_on(shape.material));
                worn = &shape.material;
                const bool is_open = shape.to - shape.from < 360;
                if (is_open != sees_both_sides)
                    commands.push_back(is_open ? geometry(cull_back, 0) : geometry(0, cull_back));
                sees_both_sides = is_open;
                draw(commands, models, skin_of(shape, detail, fineness), placement(shape.bone));
            }
            commands.push_back(leave);
            lists[size_t(detail) - 1][model] = worn ? put_list(models, commands) : nothing;
        }
    }
    return lists;
}

} // namespace cartridge
