/// What flies, and what it leaves where it hits.
#include "cartridge/display_list.hpp"
#include "cartridge/models/fire.hpp"
#include "cartridge/models/model_block.hpp"

#include "game/effects/images.hpp"
#include "game/weapons/aim_line.hpp"
#include "game/weapons/blasts.hpp"
#include "game/weapons/bombs.hpp"
#include "game/weapons/charges.hpp"
#include "game/weapons/hit_marks.hpp"
#include "game/weapons/impact_flash.hpp"
#include "game/weapons/rockets.hpp"
#include "game/weapons/seeking_shots.hpp"
#include "game/weapons/shots.hpp"

#include <algorithm>
#include <numbers>

namespace cartridge {

using namespace game;
using namespace game::gfx;

namespace {

constexpr u32 translucent = 0xC81049D8;
// The combiner reckons (a - b) * c + d, so three zeros leave the primitive alone: its colour for
// colour, and its alpha where the mix is used for alpha.
constexpr Mix shaped{zero, zero, zero, primitive};

// Fog comes through the shade's alpha, so it has to stay on.
const DisplayCommand flat_and_unlit = geometry(cull_back | lit, 0), solid_and_lit = geometry(0, cull_back | lit);

// --- flash and marks -------------------------------------------------------------------------------------------------

constexpr int mark_side = 16;

/// A star that is bright in the middle. Where there is nothing, nothing is drawn.
Bytes flash_image(float size) {
    // Texels have four bits, two to a byte with the left one in the upper half, which makes 32 *
    // 32 / 2 = 512 bytes. The second image is put 512 behind the first and relies on this size.
    constexpr int side = 32;
    Bytes bytes;
    const auto texel = [&](int x, int y) {
        const float u = (float(x) + 0.5f) / side * 2 - 1, v = (float(y) + 0.5f) / side * 2 - 1;
        // The absolute cosine of three times the angle has six peaks in a turn, hence six rays.
        // Between them the star reaches 0.55 of its size. The size shifts the angle too, so the
        // two images are turned against each other.
        const float rays = 0.55f + 0.45f * std::pow(std::abs(std::cos(arc_tangent(v, u) * 3 + size * 4)), 3.0f);
        const float light = 1 - std::hypot(u, v) / (rays * size);
        return std::clamp(int(light * 20), 0, 15);
    };
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; x += 2) bytes.push_back(u8(texel(x, y) << 4 | texel(x + 1, y)));
    return bytes;
}

/// A hole in the middle, and around it what has chipped off.
Bytes mark_image(float hole, float chips, float chip_light) {
    return light_and_cover_image(mark_side, [=](float u, float v) {
        // Whole multiples of the angle let the edge close where the angle jumps from pi to -pi.
        // The factor stays between 0.64 and 1.36.
        const float angle = arc_tangent(v, u),
                    ragged = 1 + 0.22f * std::sin(angle * 5 + 1) + 0.14f * std::sin(angle * 9);
        const float distance = std::hypot(u, v);
        const float inside = std::clamp((hole - distance) * 6 + 0.5f, 0.0f, 1.0f);
        const float around = std::clamp((chips * ragged - distance) * 5, 0.0f, 1.0f);
        // The hole has full cover and no light, so it is black, while chips cover at most 0.85 and
        // let some of the wall through.
        return LightAndCover{(1 - inside) * chip_light, std::max(inside, around * 0.85f)};
    });
}

struct MarkLook {
    Ptr<DisplayCommand> list;
    u32 room;
    float half, hole, chips, chip_light;
};
constexpr MarkLook marks[]{
    {dark_mark, 88, 8, 0.9f, 0, 1}, // the colour comes from without
    {wide_mark, 88, 4, 0.25f, 0.8f, 0.6f},
    {stone_mark, 144, 10, 0.3f, 0.75f, 0.45f},
    {plain_mark, 144, 8, 0.4f, 0.6f, 0.3f},
};

void flash_and_marks(ModelBlock& block) {
    constexpr u32 flash_images = 0x01000200;
    block.put_bytes(flash_images, flash_image(0.98f));
    block.put_bytes(flash_images + 512, flash_image(0.7f));
    Commands flash{flat_and_unlit, render_mode(translucent)};
    block.draw(flash, upright_square(14, 32));
    // The pipeline has to finish the flash before its modes change. Then the list undoes the unlit
    // geometry and the translucent mode, so that they don't reach what is drawn next.
    flash += {pipe_sync(), render_mode(surface_in_fog), solid_and_lit};
    block.put(impact_flash_model, 144, flash);

    // Texel times primitive, for colour and alpha alike, so the primitive tints and fades a mark.
    // That is why marks_end sets it back to white.
    constexpr Mix tinted{texel, zero, primitive, zero};
    block.put(marks_begin, 32, {pipe_sync(), flat_and_unlit, combine(tinted, tinted, unchanged, unchanged)});
    block.put(marks_end, 48,
              {pipe_sync(), solid_and_lit, render_mode(surface_in_fog), primitive_colour(0xFFFFFFFF), lit_texture});
    for (const MarkLook& mark : marks) {
        Bytes texels = mark_image(mark.hole, mark.chips, mark.chip_light);
        // Light is in a texel's upper four bits and cover in the lower four: 0x0C becomes 0xFC,
        // and the shape stays.
        if (mark.list == dark_mark) // white, since its colour comes from without
            for (u8& texel : texels) texel |= 0xF0;
        const u32 image = block.add(texels);
        constexpr TileAxis once{clamped, 4};
        // The 8-bit texels are loaded as half as many of 16 bits, 128. A row is 16 bytes or two
        // 64-bit words, so the step per word is 2048 / 2 = 0x400, and tile 0 has rows of 2. Tile
        // sizes count quarters of a texel: the last one is 15 * 4 = 60.
        Commands commands{texture_image(grey_alpha, bits_16, 1, image),
                          set_tile(loading_tile, {grey_alpha, bits_16, 0}),
                          load_sync(),
                          load_block(mark_side * mark_side / 2, 0x400),
                          pipe_sync(),
                          set_tile(0, {grey_alpha, bits_8, 2, 0, 0, once, once}),
                          tile_size(0, 0, 0, (mark_side - 1) * 4, (mark_side - 1) * 4)};
        std::vector<ModelTriangle> square = upright_square(mark.half, mark_side);
        if (mark.list == wide_mark) // the game draws it over its surface, not into it
            for (ModelTriangle& triangle : square)
                for (ModelCorner& corner : triangle) corner.place.z = 1;
        block.draw(commands, square);
        block.put(mark.list, mark.room, commands);
    }
}

// --- aiming ----------------------------------------------------------------------------------------------------------

/// Lines are drawn last in a view, by a microcode that draws nothing else.
void lines_and_aim_mark(ModelBlock& block) {
    // Tracers take colour and alpha from their corners, the aim line has the primitive's for its
    // whole length. Neither setup puts the state back, unlike the aim mark below.
    constexpr Mix shade_only{zero, zero, zero, shade};
    const DisplayCommand plain = geometry(cull_back | lit | fogged, 0),
                         smooth_lines = geometry(0, depth_buffered | shaded | smooth);
    block.put(aim_line_setup, 56,
              {pipe_sync(), plain, smooth_lines, combine(shaped, shaped), render_mode(translucent_lines)});
    block.put(tracer_setup, 56,
              {pipe_sync(), plain, smooth_lines, combine(shade_only, shade_only), render_mode(translucent_lines)});

    constexpr u32 red = 0xFF3018C8;
    Commands mark{pipe_sync(), flat_and_unlit, combine(shaped, shaped, unchanged, unchanged), primitive_colour(red),
                  render_mode(translucent)};
    block.draw(mark, disc(6, 8));
    mark += {pipe_sync(), solid_and_lit, render_mode(surface_in_fog), primitive_colour(0xFFFFFFFF), lit_texture};
    block.put(aim_mark_model, 120, mark);
}

// --- what flies ------------------------------------------------------------------------------------------------------

constexpr Solid::Paint iron = 0x50566A, brass = 0xC89848, dark = 0x241C20, red_lead = 0xA83424, rope = 0xB09468;

/// It lies, is as dense as its colour in the middle, and gone at its edge.
std::vector<ModelTriangle> soft_disc(float radius) {
    constexpr int sides = 16;
    std::vector<ModelTriangle> triangles;
    // The remainder makes corner 16 the very same as corner 0. Reckoned from a full turn it would
    // differ by rounding and could leave a gap.
    const auto corner = [&](int side, float share, u8 alpha) {
        const float angle = float(side % sides) * 2 * std::numbers::pi_v<float> / sides;
        return ModelCorner{
            {radius * share * std::cos(angle), 0, -radius * share * std::sin(angle)}, {}, {255, 255, 255, alpha}};
    };
    for (int side = 0; side < sides; ++side) {
        // A side is one triangle of the inner disc and two of the ring around it. Alpha falls from
        // 255 in the middle to 190 at 0.6 of the radius and to 0 at the rim.
        const ModelCorner middle = corner(0, 0, 255), a = corner(side, 0.6f, 190), b = corner(side + 1, 0.6f, 190),
                          c = corner(side + 1, 1, 0), d = corner(side, 1, 0);
        for (const ModelTriangle& triangle : {ModelTriangle{middle, a, b}, {a, d, c}, {a, c, b}})
            triangles.push_back(triangle);
    }
    return triangles;
}

void missiles(ModelBlock& block) {
    Solid rocket;
    rocket.turned(dark, {{0, -26}, {4, -26}, {5, -20}}, 8);
    rocket.turned(iron, {{5, -20}, {5, 14}}, 8);
    rocket.turned(red_lead, {{6, 14}, {4, 24}, {0, 32}}, 8);
    for (const Point fin : {Point{1, 0, 0}, Point{-1, 0, 0}, Point{0, 1, 0}, Point{0, -1, 0}}) {
        // The roots at 4 lie inside the body, whose radius is 5, so no gap shows between them.
        const Point root = fin * 4, tip = fin * 13, along{0, 0, 1};
        const std::vector<Point> front{root + along * -8, root + along * -24, tip + along * -28, tip + along * -20};
        rocket.face(brass, front);
        // The same corners backwards, since a fin has no thickness and has to be seen from both
        // sides.
        rocket.face(brass, {front.rbegin(), front.rend()});
    }
    block.put(rocket_model, 248, rocket);

    Solid bomb;
    constexpr float radius = 11, height = 11;
    std::vector<std::array<float, 2>> ball;
    for (int i = 0; i <= 6; ++i) {
        const float angle = float(i) * std::numbers::pi_v<float> / 6;
        // The sine of a rounded pi isn't quite 0, so the radius at both poles is set to 0 to close
        // the ball.
        ball.push_back({i % 6 == 0 ? 0 : radius * std::sin(angle), -radius * std::cos(angle)});
    }
    bomb.turned(dark, ball, 8, {0, height, 0});
    bomb.turned(brass, {{0, 8}, {4, 8}, {4, 14}, {0, 14}}, 6, {0, height, 0});
    bomb.turned(rope, {{1, 14}, {1, 20}, {0, 20}}, 4, {0, height, 0});
    block.put(bomb_model, 0x6D78 - 0x6780, bomb);

    // Three sticks tied together, and the box that hears the button.
    Solid charge;
    for (const Point stick : {Point{-5, 4, 0}, Point{5, 4, 0}, Point{0, 9, 0}})
        charge.turned(red_lead, {{0, -18}, {4, -18}, {4, 18}, {0, 18}}, 6, stick);
    charge.box(rope, {-10, 0, -9}, {10, 2, -6});
    charge.box(rope, {-10, 0, 6}, {10, 2, 9});
    charge.box(iron, {-5, 12, -6}, {5, 16, 6});
    charge.box(brass, {-1, 16, -2}, {1, 18, 0});
    block.put(charge_model, 456, charge);

    // Light on the ground, and rings on water. Fog would need the corners' alpha, so it leaves them alone.
    Commands light{pipe_sync(), geometry(cull_back | lit | fogged, 0),
                   combine(shaped, {shade, zero, primitive, zero}, unchanged, unchanged),
                   render_mode(translucent_surface)};
    // By the mix above, alpha is the corner's times the primitive's: 190 with a primitive of 128
    // gives about 95. The primitive thus sets colour and strength, and the disc its own fading.
    block.draw(light, soft_disc(50));
    light += {pipe_sync(), geometry(0, cull_back | lit | fogged)};
    block.put(disc_model, 312, light);
}

} // namespace

void shot_models(ModelBlock& block) {
    flash_and_marks(block);
    lines_and_aim_mark(block);
    missiles(block);
    for (u32 i = 0; i < fire_image_count; ++i) block.put_bytes(fire_images + i * fire_image_bytes, fire_image(i));
}

Bytes seeking_shot_block() {
    // The list has the first 0x100 bytes to itself, and the other 0xF00 are left for what the
    // block adds.
    constexpr u32 start = seeking_shot_model.address, room = 0x100, size = 0x1000;
    ModelBlock block({start, start + size}, {{start + room, start + size}});
    Solid shot;
    std::vector<std::array<float, 2>> core;
    for (int i = 0; i <= 6; ++i) {
        const float angle = float(i) * std::numbers::pi_v<float> / 6;
        // Odd rings are stretched to 14 and even ones to 10. The outline so goes from (0, -10) to
        // (4.5, -12.1) and then (7.8, -5), which leaves a dent at either end.
        core.push_back({i % 6 == 0 ? 0 : 9 * std::sin(angle), i % 2 ? -14 * std::cos(angle) : -10 * std::cos(angle)});
    }
    shot.turned(0x9CE0FF, core, 6);
    block.put(seeking_shot_model, room, shot);
    return block.bytes();
}

} // namespace cartridge
