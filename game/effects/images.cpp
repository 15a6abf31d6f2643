/*
 * Appends commands to the main display list that fill the texture memory and draw from it. Nothing
 * is loaded during the call itself: commands work in the order they were appended, so an image
 * serves the draws that follow it until the next load takes its place. Tiles and sizes are worked
 * out from an ImageShape.
 */
#include "game/effects/images.hpp"

#include <cmath>

namespace game {
namespace {

u32 bits_of(const ImageShape& shape) { return 4u << shape.size; }
/// In the texture memory's unit.
u32 row_of(const ImageShape& shape) { return shape.width * bits_of(shape) / 64; }

gfx::Tile tile_of(const ImageShape& shape, gfx::TexelSize size, u32 row, u32 place = 0) {
    return {.format = shape.format, .size = size, .row = row, .place = place, .s = shape.s, .t = shape.t};
}

} // namespace

void load_image(u32 image, const ImageShape& shape, float shift_s, float shift_t) {
    using namespace gfx;
    const auto corner = [](float shift, u32 texels) {
        // Whole images drop out, also for negative shifts: with 32 texels, both 0.75 and -0.25
        // give texel 24, so 96.
        return 4 * u32(float(texels) * (shift - std::floor(shift))); // quarters of a texel
    };
    const u32 left = corner(shift_s, shape.width), top = corner(shift_t, shape.height);
    // Loads in 16-bit units whatever the texel size: 32 x 32 texels of 4 bits are 256 units in
    // rows of 2 words, which makes the line step 2048 / 2 = 1024.
    append(main_gfx_pointer,
           {texture_image(shape.format, bits_16, 1, image), set_tile(loading_tile, tile_of(shape, bits_16, 0)),
            load_sync(), load_block(shape.width * shape.height * bits_of(shape) / 16, 2048 / row_of(shape)),
            pipe_sync(), set_tile(0, tile_of(shape, shape.size, row_of(shape))),
            tile_size(0, left, top, left + 4 * (shape.width - 1), top + 4 * (shape.height - 1))});
}

void load_images(u32 first, u32 second, const ImageShape& shape) {
    using namespace gfx;
    const u32 bits = bits_of(shape), row = row_of(shape);
    u32 number = 0;
    for (const u32 image : {first, second}) {
        const u32 place = number * row * shape.height;
        append(main_gfx_pointer, {texture_image(shape.format, bits_8, shape.width * bits / 8, image),
                                  set_tile(loading_tile, tile_of(shape, bits_8, row, place)), load_sync(),
                                  load_tile(0, 0, 4 * (shape.width - 1) * bits / 8, 4 * (shape.height - 1)),
                                  pipe_sync(), set_tile(number, tile_of(shape, shape.size, row, place)),
                                  tile_size(number, 0, 0, 4 * (shape.width - 1), 4 * (shape.height - 1))});
        ++number;
    }
}

void load_colours(u32 palette, u32 count) {
    using namespace gfx;
    // Colours go into the upper half of the texture memory, so an image drawn with them has to fit
    // into the lower 256 words.
    constexpr u32 palettes_place = 256;
    append(main_gfx_pointer,
           {texture_image(rgba, bits_16, 1, palette), tile_sync(),
            set_tile(loading_tile, {rgba, bits_4, 0, palettes_place}), load_sync(), load_palette(count), pipe_sync()});
}

void fire_layers_draw(Ptr<FixedMatrix> placement, FireLayer first, FireLayer second, u32 thin) {
    using namespace gfx;
    constexpr Mix glow{primitive, environment, texel, environment}, cover{texel, zero, environment, zero};
    append(main_gfx_pointer, {load_matrix(placement), combine(glow, cover, unchanged, unchanged),
                              primitive_colour(0xFFFFFFFF, 255), environment_colour(thin)});
    for (const FireLayer& layer : {first, second}) {
        // Both layers use tile 0, so each model is called before the next image is loaded over it.
        load_image(layer.image);
        append(main_gfx_pointer, {call(layer.model)});
    }
    constexpr Mix lit{texel, zero, shade, zero}, textured{zero, zero, zero, texel};
    append(main_gfx_pointer, {combine(lit, textured, unchanged, unchanged)});
}

} // namespace game
