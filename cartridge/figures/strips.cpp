/// Rings of cloth inside the joints. Whatever gap opens when a limb bends, one sees them and not through the figure.
#include "cartridge/figures/figures.hpp"

#include <array>

namespace cartridge {

using namespace game;

Bytes strip_vertices() {
    constexpr s16 width = 64, height = 8, texel = 64;
    Block one;
    for (int quad = 0; quad < 4; ++quad) {
        for (int corner = 0; corner < 4; ++corner) {
            one.put(u64(0)); // its place comes from the pose
            one.put(s16((quad + (corner == 1 || corner == 2)) * width / 4 * texel));
            one.put(s16(corner < 2 ? (height - 1) * texel : 0));
            one.put(u32(255)); // alpha
        }
    }
    Block all;
    for (u32 strip = 0; strip < Strip::count * kinds_with_strips; ++strip) all.put(one.bytes);
    return all.bytes;
}

namespace {

/// A square around a joint, in the frame of a bone: so far along it, and with these half sizes.
struct Side {
    s8 along, before, aside;
    int y = 1, z = 1; // 1 where these axes lead forward, and to the left
    s8 joint = 0;     // how far the joint itself lies to the left
};

// In the order of the tables. The trunk's bones have y forward and z to the left; legs have z to the right, and arms y
// to the back.
constexpr s8 leg = 9;
constexpr Side sides[2 * Strip::count]{
    {-2, 4, 4, 1, 1, -leg},
    {8, 4, 4, 1, -1}, // hips
    {-2, 4, 4, 1, 1, leg},
    {8, 4, 4, 1, -1}, //
    {41, 3, 3, 1, -1},
    {3, 3, 3, 1, -1}, // knees
    {41, 3, 3, 1, -1},
    {3, 3, 3, 1, -1}, //
    {12, 4, 6},
    {19, 4, 6}, // belly
    {23, 2, 2, -1, 1},
    {3, 2, 2, -1, 1}, // elbows
    {23, 2, 2, -1, 1},
    {3, 2, 2, -1, 1},
};
constexpr size_t upper_belly = 9;
static_assert(posed_strips[0] == Strip::right_hip && posed_strips[upper_belly / 2] == Strip::belly);

} // namespace

Bytes strip_corners() {
    Block block;
    for (size_t i = 0; i < std::size(sides); ++i) {
        const Side& side = sides[i];
        // Front left, back left, back right, front right.
        std::array<std::array<int, 2>, 4> around{{{1, 1}, {-1, 1}, {-1, -1}, {1, -1}}};
        if (i == upper_belly) std::swap(around[0], around[1]);
        for (const auto& [forward, left] : around) {
            block.put(side.along);
            block.put(s8(forward * side.y * side.before));
            block.put(s8(left * side.z * side.aside + side.joint));
            block.put(u8(0));
        }
    }
    if (block.size() > strip_corner_room_end - strip_corner_room)
        throw std::length_error("no room for the strips' corners");
    block.bytes.resize(strip_corner_room_end - strip_corner_room);

    constexpr u32 corners = 0x02000000 + strip_corner_room - common_models, bytes_of_side = 4 * sizeof(StripCorner);
    for (u32 side = 0; side < std::size(sides); ++side)
        for (u32 kind = 0; kind < kinds_with_strips; ++kind) block.put(corners + side * bytes_of_side);
    const auto command = [&](DisplayCommand c) { block.put(c.w0), block.put(c.w1); };
    for (u32 first = 0; first < 16; first += 4)
        command(gfx::triangles(first, first + 1, first + 2, first, first + 2, first + 3));
    command(gfx::end());
    return block.bytes;
}

} // namespace cartridge
