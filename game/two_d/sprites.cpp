/*
 * Turns sprites into commands for the graphics chip, and changes their fields and images.
 * sprite_draw steps a sprite's fade, loads its colour, blending and palette unless a batch has
 * done so, and cuts the image into tiles, which draw_tile loads and draws one by one as textured
 * rectangles. Position, scale, colour and flags are kept in the sprite, so they have to be set
 * before it is drawn. The `step` field has two uses: a fade changes alpha by it, while
 * sprite_set_tex_offset and sprite_draw_at_fine pack two offsets into it.
 */
#include "game/two_d/sprites.hpp"

#include "game/graphics/frame.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/math/bounded_values.hpp"
#include "game/two_d/fade.hpp"
#include "game/two_d/texels.hpp"

#include <algorithm>
#include <bit>

namespace game {
namespace {

// How a sprite's texels are blended with the picture.
enum RenderMode : u32 {
    cut_out = 0x0F0A7008,
    translucent = 0x00504240,
    translucent_smooth = 0x005041C8,
    translucent_in_depth = 0x00504A50,
    translucent_smooth_in_depth = 0x005049D8,
};

u32 render_mode(const Sprite2D& sprite) {
    const bool smooth = sprite.flags.has(Sprite2D::smooth_edges);
    // Depth decides first, even for an opaque sprite.
    if (sprite.flags.has(Sprite2D::in_depth)) return smooth ? translucent_smooth_in_depth : translucent_in_depth;
    // A pulsing sprite needs blending even at alpha 255, because sprite_blink_alpha lowers what is
    // drawn.
    if (sprite.alpha != 255 || sprite.flags.has(Sprite2D::pulsing)) return smooth ? translucent_smooth : translucent;
    return sprite.format == gfx::grey_alpha && !smooth ? translucent : cut_out;
}

void fade(const Sprite2D& sprite) {
    const s32 alpha = sprite.alpha, step = sprite.step;
    if (sprite.flags.has(Sprite2D::fading_in)) {
        // The sum is compared before it is cut to a byte. 250 + 10 gives 255 and ends the fade,
        // where a byte would have wrapped to 4.
        const u32 risen = u32(alpha + step);
        sprite.alpha = u8(risen < 255 ? risen : 255);
        if (risen >= 255) sprite.flags.clear(Sprite2D::fading_in);
    } else if (sprite.flags.has(Sprite2D::fading_out)) {
        sprite.alpha = u8(step < alpha ? alpha - step : 0);
        // At the end the sprite is hidden as well, so sprite_draw leaves it out from this very
        // call on.
        if (step >= alpha) sprite.flags.clear(Sprite2D::fading_out | Sprite2D::visible);
    }
}

void set_depth(Ptr<Ptr<DisplayCommand>> list, const Sprite2D& sprite) {
    const Local<float, 4> point;
    const Ptr<float> x = point;
    mtx_transform_point(view_matrices[frame_parity].projections, sprite.x, sprite.y, sprite.z, 1, x, x + 1, x + 2,
                        x + 3);
    constexpr float half_depth_range = 16352;
    // Dividing by w gives -1 to 1 within the view, which becomes 0 to 32704; 0.5 gives 24528. The
    // whole sprite has this one depth.
    const u32 depth = to_u32(point[2] / point[3] * half_depth_range + half_depth_range);
    append(list, {gfx::depth_from_primitive(true), gfx::primitive_depth(u16(depth))});
}

struct Span { // along one axis
    s32 start, end;
};

/// Texture memory holds a tile of this size, whatever the format.
constexpr s32 largest_tile = 32;

/// The two commands that load a tile of the sprite's image, and the two that say how it is read.
struct TileLoad {
    DisplayCommand image, loaded, load, drawn;
};
TileLoad tile_load(const Sprite2D& sprite, Span columns, Span rows) {
    using namespace gfx;
    const auto format = Format(sprite.format & 7);
    const auto size = TexelSize(sprite.texel_size.value());
    const bool mirrored = sprite.flags.has(Sprite2D::mirrored);
    const auto axis = [&](u32 length) -> TileAxis {
        // The mask is a number of address bits, so it can only describe a power of two: a length
        // of 32 gives 5. Other lengths get none.
        const bool masked = mirrored && size == bits_8 && std::has_single_bit(length);
        return {.wrapping = mirrored ? gfx::mirrored : clamped, .mask = masked ? u32(std::countr_zero(length)) : 0};
    };
    const TileAxis s = axis(sprite.width), t = axis(sprite.height);

    // Half bytes are loaded as bytes.
    const bool halves = size == bits_4;
    const TexelSize loaded_as = halves ? bits_8 : size;
    const u32 width = u32(columns.end - columns.start), bytes = halves ? width / 2 : size == bits_8 ? width : width * 2;
    // A row is counted in words of eight bytes, rounded up: 20 half-byte texels are 10 bytes and
    // take 2 words. Load coordinates are in quarters of a texel, but with two texels to a loaded
    // byte the column shifts by one less: column 32 is byte 16, and 16 * 4 is 32 << 1.
    const u32 row = (bytes + 7) / 8, column_shift = halves ? 1 : 2;
    return {
        texture_image(format, loaded_as, halves ? sprite.width / 2 : sprite.width, sprite.texels.value().address),
        set_tile(loading_tile, {.format = format, .size = loaded_as, .row = row, .s = s, .t = t}),
        load_tile(u32(columns.start) << column_shift, u32(rows.start) << 2, u32(columns.end - 1) << column_shift,
                  u32(rows.end - 1) << 2),
        set_tile(0, {.format = format, .size = size, .row = row, .s = s, .t = t}),
    };
}

/// Where the texture begins when a part of the rectangle lies before the screen's edge.
s16 first_coordinate(s32 start, s16 edge, s16 step) {
    if (edge >= 0) return s16(start);
    // The edge is in quarter pixels, the step in 1024ths of a texel per pixel, and the result in
    // 32nds of a texel, hence the shift by 7. With 8 pixels hidden at scale 1, -32 * 1024 >> 7 is
    // -256, so the texture begins 8 texels later.
    const s32 hidden = (edge * step) >> 7;
    return s16(start - (step >= 0 ? std::min(hidden, 0) : std::max(hidden, 0)));
}

void draw_tile(Ptr<Ptr<DisplayCommand>> list, const Sprite2D& sprite, Span columns, Span rows) {
    using namespace gfx;
    const float scale_x = sprite.scale_x, scale_y = sprite.scale_y;
    // Both edges are worked out from the sprite's origin, not from a tile's width. One tile's end
    // is thus rounded just as the next one's start, and no gap opens between them.
    const s32 left = sprite.x + to_s32(float(columns.start) * scale_x);
    const s32 right = sprite.x + to_s32(float(columns.end) * scale_x);
    const s32 top = sprite.y + to_s32(float(rows.start) * scale_y);
    const s32 bottom = sprite.y + to_s32(float(rows.end) * scale_y);
    if (right < 0 || left >= s32(screen_width) || bottom < 0 || top >= s32(screen_height)) return;

    if (sprite.texel_size <= bits_16) {
        const TileLoad tile = tile_load(sprite, columns, rows);
        // The syncs keep their places: the chip must have finished with the texture memory before
        // it is loaded anew, and with the load before tile 0 is described.
        append(list, {tile.image, tile.loaded, load_sync(), tile.load, pipe_sync(), tile.drawn,
                      tile_size(0, u32(columns.start) << 2, u32(rows.start) << 2, u32(columns.end - 1) << 2,
                                u32(rows.end - 1) << 2)});
    }

    const bool moved = sprite.flags.has(Sprite2D::texture_moved);
    const float texel = sprite.flags.has(Sprite2D::mirrored) ? 0.5f : 1.0f;
    // 1024 moves one texel per pixel, so a scale of 2 gives 512. A mirrored sprite steps twice as
    // fast, so that the image and its reflection share the rectangle.
    const s16 step_s = to_s16(1024 / (scale_x * texel)), step_t = to_s16(1024 / (scale_y * texel));
    const auto quarters = [](s32 pixels) { return s16(pixels * 4); };
    // The rectangle's coordinates can't be negative. What is cut off here, first_coordinate skips
    // in the texture.
    const auto on_screen = [](s16 edge) { return u32(std::max<s16>(edge, 0)); };
    const s16 x = quarters(left), y = quarters(top);
    append(list,
           {load_sync(),
            texture_rectangle(0, on_screen(x), on_screen(y), on_screen(quarters(right)), on_screen(quarters(bottom))),
            texture_start(first_coordinate(columns.start * 32 + (moved ? sprite.texture_s.value() : 0), x, step_s),
                          first_coordinate(rows.start * 32 + (moved ? sprite.texture_t.value() : 0), y, step_t)),
            texture_step(step_s, step_t), pipe_sync()});
}

} // namespace

void gfx_begin_2d(Ptr<Ptr<DisplayCommand>> list) { append(list, {gfx::call(begin_2d_list)}); }
void gfx_end_2d(Ptr<Ptr<DisplayCommand>> list) {
    append(list, {gfx::call(end_2d_list)});
    if (screen_is_divided()) append(list, {view_scissor()}); // that list opens the whole picture
}

void sprite_draw(Ptr<Ptr<DisplayCommand>> list, Ptr<Sprite2D> sprite) {
    // This comes before the test for visibility, and it runs on each call: a sprite drawn twice in
    // a frame fades twice as fast.
    fade(*sprite);
    if (!sprite->flags.has(Sprite2D::visible) || sprite->alpha == 0) return;
    // draw_tile divides by the scales. Written this way round, the test also turns away a scale
    // that isn't a number.
    if (!(sprite->scale_x > 0 && sprite->scale_y > 0)) return;

    if (!sprite->flags.has(Sprite2D::colour_loaded)) sprite_load_state(list, sprite);
    if (sprite->flags.has(Sprite2D::in_depth)) set_depth(list, *sprite);

    const s32 width = sprite->width, height = sprite->height;
    // An image 70 texels wide is drawn in columns 0 to 32, 32 to 64 and 64 to 70.
    for (s32 row = 0; row < height; row += largest_tile)
        for (s32 column = 0; column < width; column += largest_tile)
            draw_tile(list, *sprite, {column, std::min(column + largest_tile, width)},
                      {row, std::min(row + largest_tile, height)});
}

void sprite_draw_at(Ptr<Ptr<DisplayCommand>> list, Ptr<Sprite2D> sprite, s32 x, s32 y) {
    sprite_set_position(sprite, x, y);
    sprite_draw(list, sprite);
}

void sprite_draw_at_fine(Ptr<Ptr<DisplayCommand>> list, Ptr<Sprite2D> sprite, float x, float y) {
    const s32 whole_x = to_s32(x), whole_y = to_s32(y);
    sprite_set_position(sprite, whole_x, whole_y);
    const u32 s = to_u32((x - float(whole_x)) * 100), t = to_u32((y - float(whole_y)) * 100);
    // The fractions are kept in hundredths: 10.25 across and 20.5 down give 25 in the low half and
    // 50 in the high half. This overwrites a fade's step, so the sprite shouldn't be fading.
    sprite->step = s32(t << 16 | s);
    sprite_draw(list, sprite);
}

void sprite_load_state(Ptr<Ptr<DisplayCommand>> list, Ptr<Sprite2D> sprite) {
    using namespace gfx;
    const u32 colour = u32(sprite->red << 24 | sprite->green << 16 | sprite->blue << 8);
    // The alpha comes from sprite_blink_alpha, so a pulse changes what is drawn but not the
    // sprite's own alpha.
    append(list, {primitive_colour(colour | u32(sprite_blink_alpha(sprite))),
                  texture_filter(sprite->flags.has(Sprite2D::unfiltered) ? nearest : bilinear),
                  gfx::render_mode(render_mode(*sprite))});

    if (!sprite->palette) return append(list, {texture_lookup(no_lookup)});
    append(list, {texture_lookup(rgba_lookup)});
    // Half bytes can choose among 16 colours and bytes among 256, so no more are loaded. They go
    // into the upper half of texture memory, behind the tile.
    if (sprite->texel_size <= bits_8)
        append(list, {texture_image(rgba, bits_16, 1, sprite->palette.value().address), tile_sync(),
                      set_tile(loading_tile, {.format = rgba, .size = bits_4, .row = 0, .place = 256}), load_sync(),
                      gfx::load_palette(sprite->texel_size == bits_4 ? 16 : 256), pipe_sync()});
    append(list, {load_sync()});
}

s32 sprite_blink_alpha(Ptr<Sprite2D> sprite) {
    const s32 alpha = sprite->alpha;
    if (!sprite->flags.has(Sprite2D::pulsing)) return alpha;
    constexpr s32 depth = 64, speed = 3;
    // The frame counter is common to all sprites, so they pulse together. From alpha 255, frame 10
    // has phase 30 and gives 225 on the way down; frame 30 has phase 90 and gives 255 + 26 - 64 =
    // 217 on the way up.
    const s32 phase = s32(screen_fade->frames * speed);
    const bool rising = (phase / depth) & 1;
    return min_s32(255, max_s32(0, rising ? alpha + phase % depth - depth : alpha - phase % depth));
}

void sprite_set_position(Ptr<Sprite2D> sprite, s32 x, s32 y) {
    sprite->x = s16(x);
    sprite->y = s16(y);
}
void sprite_set_position_s16(Ptr<Sprite2D> sprite, s16 x, s16 y) { sprite_set_position(sprite, x, y); }
void sprite_set_scale(Ptr<Sprite2D> sprite, float x, float y) {
    sprite->scale_x = x;
    sprite->scale_y = y;
}
void sprite_set_rgba(Ptr<Sprite2D> sprite, u8 red, u8 green, u8 blue, u8 alpha) {
    sprite->red = red;
    sprite->green = green;
    sprite->blue = blue;
    sprite->alpha = alpha;
}
void sprite_set_rgba_bytes(Ptr<Sprite2D> sprite, u8 red, u8 green, u8 blue, u8 alpha) {
    sprite_set_rgba(sprite, red, green, blue, alpha);
}
void sprite_set_alpha(Ptr<Sprite2D> sprite, u8 alpha) { sprite->alpha = alpha; }

static u16 switch_flag(Ptr<Sprite2D> sprite, u16 flag, bool on) {
    if (on) sprite->flags |= flag;
    else sprite->flags.clear(flag);
    return sprite->flags;
}
u16 sprite_set_blinking(Ptr<Sprite2D> sprite, bool on) { return switch_flag(sprite, Sprite2D::pulsing, on); }
u16 sprite_set_depth(Ptr<Sprite2D> sprite, s16 z) {
    sprite->z = z;
    // A z of 0 takes the sprite out of the depth test again.
    return switch_flag(sprite, Sprite2D::in_depth, z != 0);
}

void sprite_set_tex_offset(Ptr<Sprite2D> sprite, s16 s, s32 t) { sprite->step = t << 16 | s; }

void sprite_set_fade(Ptr<Sprite2D> sprite, s32 fade, s32 value) {
    // The flags are assigned, not added to, in each case. Smooth edges, mirroring, pulsing or
    // depth are lost and have to be set after this call.
    if (fade & fade_in) {
        sprite->flags = Sprite2D::visible | Sprite2D::fading_in;
        sprite->step = value;
        sprite->alpha = 0;
    } else if (fade & fade_out) {
        sprite->flags = Sprite2D::visible | Sprite2D::fading_out;
        // Alpha isn't touched, so the sprite fades from wherever it stands.
        sprite->step = value;
    } else if (u8(fade) == show_sprite) {
        sprite->flags = Sprite2D::visible;
        sprite->alpha = 255;
    } else if (u8(fade) == show_with_alpha) {
        sprite->flags = Sprite2D::visible;
        sprite->step = value;
        sprite->alpha = u8(value);
    } else {
        sprite->flags = u16(fade & 0xF9);
    }
}

void sprite_clear_image(Ptr<Sprite2D> sprite) {
    // Tasks already handed over may still read the image.
    wait_for_graphics_tasks();
    sprite_fill_texture(sprite, 0);
}

void sprite_fill_texture(Ptr<Sprite2D> sprite, s32 value) {
    s32 bytes = sprite->width * sprite->height;
    if (sprite->texel_size == gfx::bits_4) bytes /= 2;
    const Ptr<u8> texels = sprite->texels;
    for (s32 i = 0; i < bytes / 8; ++i) texels.as<s64>()[i] = s64(value);
    // Takes up where the blocks of eight end: of 100 bytes, numbers 96 to 99.
    for (s32 i = bytes & ~7; i < bytes; ++i) texels[i] = u8(value);
}

void sprite_fill_texel_rect(Ptr<Sprite2D> sprite, s32 x, s32 y, s32 width, s32 height, u8 value) {
    const u8 flags = u8(sprite->flags);
    sprite->flags = 0; // nobody draws a half-written image
    const Image image(*sprite);
    // Wider texels are left alone, since the value is a single byte.
    if (image.texel_size <= gfx::bits_8)
        for (s32 row = y; row < y + height; ++row)
            for (s32 column = x; column < x + width; ++column) image.put(column, row, value);
    sprite->flags = flags;
}
void sprite_fill_texels(Ptr<Sprite2D> sprite, u8 value) {
    sprite_fill_texel_rect(sprite, 0, 0, sprite->width, sprite->height, value);
}

void mtx_transform_point(Ptr<FixedMatrix> matrix, float x, float y, float z, float, Ptr<float> screen_x,
                         Ptr<float> screen_y, Ptr<float> screen_z, Ptr<float> screen_w) {
    const Local<FloatMatrix> m;
    fixed_to_float_matrix(m, matrix);
    const auto along = [&](u32 column) {
        // The point is a row vector with a fourth component of 1, whatever the caller passes for
        // it. The results aren't divided by w; set_depth does that itself.
        return x * (*m)(0, column) + y * (*m)(1, column) + z * (*m)(2, column) + (*m)(3, column);
    };
    *screen_x = along(0);
    *screen_y = along(1);
    *screen_z = along(2);
    *screen_w = along(3);
}

extern const std::span<const RoutineEntry> sprite_routines{
    routines<gfx_begin_2d, gfx_end_2d, sprite_draw, sprite_draw_at, sprite_draw_at_fine, sprite_load_state,
             sprite_blink_alpha, sprite_set_position, sprite_set_position_s16, sprite_set_scale, sprite_set_rgba,
             sprite_set_rgba_bytes, sprite_set_alpha, sprite_set_blinking, sprite_set_depth, sprite_set_tex_offset,
             sprite_set_fade, sprite_clear_image, sprite_fill_texture, sprite_fill_texel_rect, sprite_fill_texels,
             mtx_transform_point>};

} // namespace game
