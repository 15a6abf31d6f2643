#include "cartridge/display_list.hpp"
#include "cartridge/fonts.hpp"
#include "cartridge/sprites.hpp"
#include "game/two_d/fade.hpp"
#include "game/two_d/fonts.hpp"
#include "game/two_d/message_window.hpp"
#include "game/two_d/rectangles.hpp"

#include <algorithm>

namespace cartridge {

using namespace game;

static void put_brackets() {
    using namespace gfx;
    constexpr Mix tinted{texel, zero, primitive, zero};
    put(begin_2d_list, {
                           // All of the screen: views leave out its border.
                           scissor(0, 0, screen_width * 4, screen_height * 4),
                           pipe_sync(),
                           high_mode(19, 3, one_cycle << 1), // without perspective
                           low_mode(0, 2, 0),                // no texel is left out for its alpha
                           combine(tinted, tinted),
                       });
    put(end_2d_list, {
                         // Back to what a view covers: effects may be drawn behind the display.
                         scissor(14 * 4, 14 * 4, 306 * 4, 230 * 4),
                         pipe_sync(),
                         high_mode(19, 3, two_cycles << 1 | 1), // with perspective
                         texture_lookup(no_lookup),
                         texture_filter(bilinear),
                         depth_from_primitive(false),
                         lit_texture,
                         render_mode(surface_in_fog),
                     });
}

/// A white texel, stretched over whatever is to be filled.
template <u32 Address>
static void put_filled(const Sprite2D& sprite, guest::GlobalArray<Address, u8, 8> texels, float width = 1,
                       float height = 1) {
    for (u32 i = 0; i < texels.count; ++i) texels[i] = 255;
    put(sprite, {.format = gfx::grey_alpha, // or a batch that begins opaque would go on so
                 .texel_size = gfx::bits_8,
                 .width = 1,
                 .height = 1,
                 .texels = Address,
                 .scale_x = width,
                 .scale_y = height});
}

/// The first panel is a breath of colour on the night behind menus, clear at both ends, for the middle of the screen
/// stays free between two of them. The second fades downwards.
static void put_panels() {
    constexpr GlobalArray<0x8010B0A0, u8, 16> shades;
    for (u32 i = 0; i < shades.count; ++i) shades[i] = u8(255 - 8 * i);
    constexpr GlobalArray<0x8010B130, u8, 16> ends;
    for (u32 i = 0; i < ends.count; ++i) ends[i] = u8(0xF0 | std::min({3u, i, 15 - i})); // white, hardly there
    SpriteSettings panel{
        .format = gfx::grey_alpha, .texel_size = gfx::bits_8, .width = shades.count, .height = 1, .texels = ends.address};
    put(*panel_sprite_a, panel);
    panel.format = gfx::grey;
    panel.texels = shades.address;
    std::swap(panel.width, panel.height);
    put(*panel_sprite_b, panel);
}

template <class Font> static void put_font(Font, const Bytes& texels) { guest::write_bytes(Font::address, texels); }

void two_d_data() {
    put_brackets();
    put_filled(*fade_sprite, GlobalArray<0x8010AF20, u8, 8>(), screen_width, screen_height);
    put_filled(*rect_sprite, GlobalArray<0x8010B068, u8, 8>());
    put_panels();
    fade_sprite->red = fade_sprite->green = fade_sprite->blue = 0;
    screen_fade->level = 255; // the first picture comes out of black
    screen_fade->step = 17;   // half a second at 30 frames

    put(*text_template, {.format = gfx::colour_index,
                         .texel_size = gfx::bits_4,
                         .width = 0,
                         .height = 0,
                         .texels = 0,
                         .palette = large_digits_palette.address});
    put_font(small_font, small_font_image());
    put_font(tiny_digits_font, tiny_digits_image());
    put_font(tall_digits_font, tall_digits_image());
    put_letter_measures();
    put_font_signs();
    put_escape_sprites();
    put(wide_minus, "\x81\x7C");
    put(wide_plus, "\x81\x7B");
    message_window_cell = TextRecord::small;
}

} // namespace cartridge
