/// Models of effects that all stages have: light, haze and water.
#include "cartridge/models/effects.hpp"
#include "cartridge/display_list.hpp"
#include "cartridge/models/model_block.hpp"

#include "game/effects/carried_models.hpp"
#include "game/effects/images.hpp"
#include "game/effects/lamps.hpp"
#include "game/effects/sheets.hpp"
#include "game/effects/water.hpp"

#include <numbers>

namespace cartridge {

using namespace game;
using namespace game::gfx;

namespace {

using Rgba = std::array<u8, 4>;
// The alpha of 0 is not used as it stands: halo() and cone() replace it with each corner's density
// through with_alpha().
constexpr Rgba lamp_light{255, 244, 214, 0};
constexpr Rgba with_alpha(Rgba colour, u8 alpha) { return {colour[0], colour[1], colour[2], alpha}; }

/// Light in the air: each corner has its own density, and fog leaves it alone.
Commands glowing(std::vector<ModelTriangle> triangles, ModelBlock& block, Mix alpha = {zero, zero, zero, shade}) {
    // The combiner computes (a - b) * c + d, so this passes the corner's colour through unchanged,
    // without any texture.
    constexpr Mix plain{zero, zero, zero, shade};
    // With lighting on, the corners' colour bytes would be read as normals, and fog would write
    // its own value over the shade alpha, which holds the density here. Culling is off so that the
    // shapes can be seen from both sides.
    Commands commands{pipe_sync(), geometry(cull_back | lit | fogged, 0), combine(plain, alpha, unchanged, unchanged),
                      render_mode(translucent_surface)};
    block.draw(commands, triangles);
    // Whatever is drawn next counts on this state, so each list here that changes it ends by
    // putting it back.
    commands += {pipe_sync(), geometry(0, cull_back | lit | fogged), render_mode(surface_in_fog),
                 primitive_colour(0xFFFFFFFF), lit_texture};
    return commands;
}

// Side number sides is a full turn and meets side 0 again, so callers can ask for side + 1 without
// wrapping it.
Point around(int side, int sides, float radius) {
    const float angle = float(side) * 2 * std::numbers::pi_v<float> / float(sides);
    return {radius * std::cos(angle), radius * std::sin(angle), 0};
}

/// Bright in the middle, and nothing at its edge.
std::vector<ModelTriangle> halo(float radius, u8 density, bool lies) {
    constexpr int sides = 12;
    std::vector<ModelTriangle> triangles;
    // Swapping y and z lays the disc flat but also reverses its winding, which does not matter
    // while glowing() has culling off.
    const auto corner = [&](int side, float share, u8 alpha) {
        const Point place = around(side, sides, radius * share);
        return ModelCorner{lies ? Point{place.x, 0, place.y} : place, {}, with_alpha(lamp_light, alpha)};
    };
    // Density falls quickly to a quarter at 0.4 of the radius, then slowly to zero. For 230 that
    // is 57 at the inner ring.
    const u8 dim = u8(density / 4);
    for (int side = 0; side < sides; ++side) {
        // A share of 0 puts the middle at the origin whatever its side.
        const ModelCorner middle = corner(0, 0, density), a = corner(side, 0.4f, dim), b = corner(side + 1, 0.4f, dim),
                          c = corner(side + 1, 1, 0), d = corner(side, 1, 0);
        triangles.push_back({middle, a, b});
        triangles.push_back({a, d, c});
        triangles.push_back({a, c, b});
    }
    return triangles;
}

/// A wide beam around a narrow one.
std::vector<ModelTriangle> cone(float length) {
    constexpr int sides = 10;
    std::vector<ModelTriangle> triangles;
    // The beams overlap, so the core looks denser. Towards the far end 80 fades to 13 and 110 to
    // 18. Neither beam has a cap.
    for (const auto& [radius, density] : {std::pair(22.0f, u8(80)), {10.0f, u8(110)}}) {
        const auto corner = [&](int side, bool far) {
            Point place = around(side, sides, far ? radius : 1.5f);
            place.z = far ? length : 0;
            return ModelCorner{place, {}, with_alpha(lamp_light, far ? u8(density / 6) : density)};
        };
        for (int side = 0; side < sides; ++side) {
            triangles.push_back({corner(side, false), corner(side + 1, false), corner(side + 1, true)});
            triangles.push_back({corner(side, false), corner(side + 1, true), corner(side, true)});
        }
    }
    return triangles;
}

/// The spot gets its colour from without, so it has an image.
Commands spot(ModelBlock& block) {
    constexpr int side = 32;
    Bytes image;
    const auto texel = [](int x, int y) {
        const float distance = std::hypot(float(x) - 15.5f, float(y) - 15.5f) / 15;
        // Faint rings within 0.55 of the radius, then a slope to zero. In the image's corners the
        // slope is negative, so it must be clamped before it becomes a u8.
        const float light = distance < 0.55f ? 0.85f + 0.15f * std::cos(distance * 12) : (1 - distance) * 1.9f;
        return u8(std::clamp(light, 0.0f, 1.0f) * 15);
    };
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; x += 2) image.push_back(u8(texel(x, y) << 4 | texel(x + 1, y)));
    // The 4-bit image is loaded as 16-bit texels, four to one: 1024 / 4 = 256. A row of 32 texels
    // is 16 bytes, or two 64-bit words, hence the 2 in tile 0 and the step of 0x400, which is 2048
    // / 2.
    Commands commands{texture_image(grey, bits_16, 1, block.add(image)),
                      set_tile(loading_tile, {grey, bits_16, 0}),
                      load_sync(),
                      load_block(side * side / 4, 0x400),
                      pipe_sync(),
                      set_tile(0, {grey, bits_4, 2}),
                      tile_size(0, 0, 0, (side - 1) * 4, (side - 1) * 4),
                      geometry(cull_back | lit, 0)};
    block.draw(commands, upright_square(45, 31));
    commands += {pipe_sync(), geometry(0, cull_back | lit), render_mode(surface_in_fog), primitive_colour(0xFFFFFFFF),
                 lit_texture};
    return commands;
}

/// Haze: its image repeats three times. It is seen from below.
Commands sheet(ModelBlock& block) {
    constexpr float half = 600, texels = 192;
    std::vector<ModelTriangle> triangles = upright_square(half, texels);
    // This turns the upright square into a level one. The winding is reversed, so culling has to
    // stay off below.
    for (ModelTriangle& triangle : triangles)
        for (ModelCorner& corner : triangle) corner.place = {corner.place.x, 0, corner.place.y};
    Commands commands{pipe_sync(), geometry(cull_back | lit, 0), render_mode(translucent_in_fog)};
    block.draw(commands, triangles);
    commands += {pipe_sync(), geometry(0, cull_back | lit), render_mode(surface_in_fog), primitive_colour(0xFFFFFFFF),
                 lit_texture};
    return commands;
}

// The corners come from water_mesh() in pairs, one on either side, so i and i + 1 face i + 2 and i
// + 3. Sixteen pairs give 15 strips of two triangles, and the last one ends at corner 31. The list
// refers to the mesh by address, so that has to be in memory when this is drawn.
Commands water_tile() {
    Commands commands{pipe_sync(), render_mode(translucent_in_fog), load_vertices(wave_mesh, 2 * wave_steps)};
    for (u32 i = 0; i + 2 < 2 * wave_steps; i += 2) commands.push_back(triangles(i, i + 1, i + 3, i, i + 3, i + 2));
    commands += {pipe_sync(), render_mode(surface_in_fog), primitive_colour(0xFFFFFFFF), lit_texture};
    return commands;
}

} // namespace

/// The game's places in the block of models only call what lies elsewhere.
static constexpr Ptr<DisplayCommand> called_models[]{light_cone_model,  light_glow_model, light_spot_model,
                                                     light_glare_model, haze_model,       view_card_model};
// Entries are 16 bytes apart, in the order of called_models.
static constexpr Ptr<DisplayCommand> model_behind_images(u32 number) {
    return Ptr<DisplayCommand>(light_models_start + number * 16);
}

Bytes light_models() {
    constexpr u32 end = light_models_start + light_models_size;
    // Six entries take 0x60 bytes, so they stay below the range that starts at 0x100.
    ModelBlock block({light_models_start, end}, {{light_models_start + 0x100, end}});
    const Commands models[]{glowing(cone(100), block), glowing(halo(12, 230, false), block), spot(block),
                            // How bright it is comes from without.
                            glowing(halo(60, 255, true), block, {shade, zero, primitive, zero}), sheet(block),
                            glowing(halo(30, 128, false), block)};
    // This checks only the number: the order of both arrays must be kept alike by hand, or a place
    // would call the wrong model.
    static_assert(std::size(models) == std::size(called_models));
    for (u32 i = 0; i < std::size(models); ++i) block.put(model_behind_images(i), 16, models[i]);
    return block.bytes();
}

// These calls work only while the block from light_models() lies at light_models_start.
void effect_models(ModelBlock& block) {
    for (u32 i = 0; i < std::size(called_models); ++i) block.put(called_models[i], 16, {call(model_behind_images(i))});
    block.put(water_tile_model, 192, water_tile());
}

} // namespace cartridge
