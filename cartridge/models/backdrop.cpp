/// The night behind menus, as one sees it from the gate.
#include "cartridge/art/scenes.hpp"
#include "cartridge/display_list.hpp"
#include "cartridge/models/model_block.hpp"
#include "cartridge/sound/blocks.hpp"
#include "game/graphics/frame.hpp"

#include <algorithm>

namespace cartridge {

using namespace game;

// Texture memory holds a band of the picture. The filter asks for the first row of the next one, too.
constexpr u32 width = 160, height = 120, bands = 5, rows = height / bands, loaded_rows = rows + 1;
static_assert(width * loaded_rows <= 4096);

/// Reaches so far beyond the screen that the line microcode, which draws outlines, leaves nothing in sight: a frame's
/// second list begins like the first.
static Bytes large_triangle() {
    constexpr int far = 6;
    Block vertices;
    for (const auto& [x, y] : {std::pair(-2, -2), {far, -2}, {-2, far}}) {
        for (const int place : {x, y, 1, 0}) vertices.put(u16(s16(place)));
        vertices.put(u16(s16(32 * int(width) * (x + 1) / 2)));
        vertices.put(u16(s16(32 * int(height) * (1 - y) / 2)));
        vertices.put(u32(0xFFFFFFFF));
    }
    return vertices.bytes;
}

/// What has no light of its own: a dark blue, but black where the frames of pages end. The one about people has a black
/// bar there, which is no different then.
static u32 darkest(u32 line) {
    constexpr u32 end = 216, way = 24;
    const u32 left = std::min(end - std::min(line, end), way);
    return (10 * left / way) << 24 | (8 * left / way) << 16 | (20 * left / way) << 8 | 0xFF;
}

void night_behind_menus(ModelBlock& block) {
    using namespace gfx;
    const art::Picture castle = art::castle_at_dusk(0.5f);
    const auto light = [&](u32 x, u32 y) {
        const art::Colour colour = castle.at(int(x), int(std::min(y, height - 1)));
        const float ground = std::clamp((108 - float(y)) / 24, 0.0f, 1.0f);
        return u8(255 * ground * std::clamp(0.4f * colour.red + 0.4f * colour.green + 0.2f * colour.blue, 0.0f, 1.0f));
    };
    constexpr Mix dusk{primitive, environment, texel, environment}, full{zero, zero, zero, one};
    constexpr u32 without_depth = 0x0F0A4000, row = width / 8;
    Commands commands{pipe_sync(),
                      geometry(all_geometry, 0),
                      texture(0xFFFF, 0xFFFF),
                      cycle_type(one_cycle),
                      texture_perspective(true),
                      texture_lookup(no_lookup),
                      texture_filter(bilinear),
                      render_mode(without_depth),
                      combine(dusk, full),
                      primitive_colour(0x84485CFF),
                      viewport(viewports + s32(whole_screen)),
                      load_projection(fixed_identity_matrix),
                      load_matrix(fixed_identity_matrix),
                      load_vertices(Ptr<Vertex>(block.add(large_triangle())), 3)};
    for (u32 band = 0; band < bands; ++band) {
        const u32 top = band * rows, lines = screen_height / bands;
        Bytes texels;
        for (u32 y = top; y < top + loaded_rows; ++y)
            for (u32 x = 0; x < width; ++x) texels.push_back(light(x, y));
        commands += {pipe_sync(),
                     texture_image(grey, bits_8, width, block.add(texels)),
                     set_tile(loading_tile, {grey, bits_8, row}),
                     load_sync(),
                     load_tile(0, 0, 4 * (width - 1), 4 * (loaded_rows - 1)),
                     pipe_sync(),
                     set_tile(0, {grey, bits_8, row, 0, 0, {clamped}, {clamped}}),
                     tile_size(0, 0, 4 * top, 4 * (width - 1), 4 * (top + loaded_rows - 1))};
        const u32 strip = band + 1 == bands ? 4 : lines; // the last one grows dark
        for (u32 line = band * lines; line < (band + 1) * lines; line += strip)
            commands += {pipe_sync(), environment_colour(darkest(line)),
                         scissor(0, 4 * line, 4 * screen_width, 4 * (line + strip)), triangle(0, 1, 2)};
    }
    commands += {pipe_sync(), primitive_colour(0xFFFFFFFF), environment_colour(0xFFFFFFFF)};
    block.put(behind_everything, 16, commands);
}

} // namespace cartridge
