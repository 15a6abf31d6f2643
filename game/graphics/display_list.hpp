/// Display lists: the commands of the console's graphics microcode and rasteriser, and how they get into the frame's
/// list.
///
///     append(main_gfx_pointer, {gfx::load_matrix(record->fixed_matrix), gfx::call(record->model)});
///
/// Lists that the game has as data are made of the same commands.
#pragma once

#include "guest/memory.hpp"

#include <initializer_list>

namespace game {
using namespace guest;

union FixedMatrix;
union Light;

inline constexpr u32 screen_width = 320, screen_height = 240; // in the game's pixels

struct DisplayCommand {
    u32 w1, w0; // so that both are one 64-bit value, with w0 first in guest memory

    constexpr DisplayCommand(u32 first, u32 second) : w1(second), w0(first) {}
    friend constexpr bool operator==(DisplayCommand, DisplayCommand) = default;
};

union Vertex {
    u8 bytes[16];
    Array<0x0, s16, 3> position;
    Array<0x8, s16, 2> texture; // in 32nds of a texel
    Array<0xC, u8, 4> colour;   // or the normal, with lights, and alpha
};
static_assert(fits(&Vertex::position, &Vertex::texture, &Vertex::colour));

/// Where on the screen a view lies, in quarters of a pixel.
union Viewport {
    u8 bytes[16];
    Array<0, s16, 4> scale; // half its size
    Array<8, s16, 4> centre;
};
static_assert(fits(&Viewport::scale, &Viewport::centre));

// --- the frame's lists -----------------------------------------------------------------------------------------------

/// Frames are built in two buffers in turn: the signal processor may still read the one before.
union FrameLists {
    u8 bytes[0xBC00];
    Array<0, DisplayCommand, 0xBC00 / 8> commands;
};
inline constexpr GlobalArray<0x801F0000, FrameLists, 2> frame_lists;

/// Where the next command of the frame goes.
inline constexpr Global<0x801D2C80, Ptr<DisplayCommand>> main_gfx_pointer;

/// Adds commands where the list ends. A frame's list goes on in the other frame's buffer when its own is full: that one
/// has been read by then. Commands stay together: when there is no room for all of them, neither they nor any later
/// ones are drawn.
void append(Ptr<Ptr<DisplayCommand>> end, std::initializer_list<DisplayCommand> commands);

/// For what closes a frame's lists: a buffer always has room for these five commands.
inline constexpr u32 closing_commands = 5;
void append_closing(Ptr<Ptr<DisplayCommand>> end, std::initializer_list<DisplayCommand> commands);

// --- the commands ----------------------------------------------------------------------------------------------------

namespace gfx {

// Lists and memory. Addresses may be segmented: their top byte then names a segment.

constexpr DisplayCommand nothing() { return {0xE0000000, 0}; }
constexpr DisplayCommand call(Ptr<DisplayCommand> list) { return {0xDE000000, list.address}; }
constexpr DisplayCommand go_on(Ptr<DisplayCommand> list) { return {0xDE010000, list.address}; } // and don't come back
constexpr DisplayCommand end() { return {0xDF000000, 0}; }
constexpr DisplayCommand segment(u32 number, u32 physical_address) {
    return {0xDB060000 | number * 4, physical_address};
}

// Placement. Matrices replace the one before, unless they are multiplied.

constexpr DisplayCommand load_matrix(Ptr<FixedMatrix> matrix) { return {0xDA380003, matrix.address}; }
constexpr DisplayCommand load_projection(Ptr<FixedMatrix> matrix) { return {0xDA380007, matrix.address}; }
constexpr DisplayCommand multiply_projection(Ptr<FixedMatrix> matrix) { return {0xDA380005, matrix.address}; }
constexpr DisplayCommand perspective_normalisation(u16 factor) { return {0xDB0E0000, factor}; }
constexpr DisplayCommand viewport(Ptr<Viewport> viewport) { return {0xDC080008, viewport.address}; }

// Light and fog. The ambient colour is the light after the last one.

constexpr DisplayCommand light_count(u32 count) { return {0xDB020000, count * 24}; }
constexpr DisplayCommand light(u32 number, Ptr<Light> light) { // from 1 on
    return {0xDC08000A | (number + 1) * 3 << 8, light.address};
}
/// The view's right (0) and up (1), along which reflections are mapped.
constexpr DisplayCommand look_at(u32 direction, Ptr<Light> light) {
    return {0xDC08000A | direction * 3 << 8, light.address};
}

constexpr DisplayCommand fog(s16 multiplier, s16 offset) { return {0xDB080000, u32(multiplier) << 16 | u16(offset)}; }

// Triangles and lines.

enum Geometry : u32 {
    depth_buffered = 0x1,
    shaded = 0x4,
    cull_front = 0x200,
    cull_back = 0x400,
    fogged = 0x10000,
    lit = 0x20000,
    texture_reflected = 0x40000,
    texture_reflected_linearly = 0x80000,
    smooth = 0x200000,
    all_geometry = 0xFFFFFF,
};
constexpr DisplayCommand geometry(u32 off, u32 on) { return {0xD9000000 | (~off & 0xFFFFFF), on}; }

constexpr DisplayCommand load_vertices(Ptr<Vertex> vertices, u32 count, u32 first = 0) {
    return {0x01000000 | count << 12 | (first + count) << 1, vertices.address};
}
constexpr DisplayCommand triangle(u32 a, u32 b, u32 c) { return {0x05000000 | a << 17 | b << 9 | c << 1, 0}; }
constexpr DisplayCommand triangles(u32 a, u32 b, u32 c, u32 d, u32 e, u32 f) {
    return {0x06000000 | a << 17 | b << 9 | c << 1, d << 17 | e << 9 | f << 1};
}

/// For the line microcode.
constexpr DisplayCommand line(u32 from, u32 to, u8 width) { return {0x08000000 | from << 17 | to << 9 | width, 0}; }

// Colour. Colours are RGBA, a byte each.

constexpr DisplayCommand primitive_colour(u32 colour, u8 detail = 0) { return {0xFA000000 | detail, colour}; }
constexpr DisplayCommand environment_colour(u32 colour) { return {0xFB000000, colour}; }
constexpr DisplayCommand fog_colour(u32 colour) { return {0xF8000000, colour}; }
constexpr DisplayCommand fill_colour(u32 two_pixels) { return {0xF7000000, two_pixels}; }

/// What colours are made of. `one` can't be a factor or be taken off a colour, `combined` can't be a factor of alpha.
enum Source : u32 { combined, texel, second_texel, primitive, shade, environment, one, zero = 31 };
struct Mix { // (a - b) * factor + added
    Source a, b, factor, added;
};
inline constexpr Mix unchanged{zero, zero, zero, combined};

/// With two cycles, the second mix may use the result of the first; with one, both have to be the same.
constexpr DisplayCommand combine(Mix colour, Mix alpha, Mix colour2, Mix alpha2) {
    constexpr auto three_bits = [](Source source) { return source & 7u; };
    constexpr auto four_bits = [](Source source) { return source & 15u; };
    return {0xFC000000 | four_bits(colour.a) << 20 | colour.factor << 15 | three_bits(alpha.a) << 12 |
                three_bits(alpha.factor) << 9 | four_bits(colour2.a) << 5 | colour2.factor,
            four_bits(colour.b) << 28 | four_bits(colour2.b) << 24 | three_bits(alpha2.a) << 21 |
                three_bits(alpha2.factor) << 18 | three_bits(colour.added) << 15 | three_bits(alpha.b) << 12 |
                three_bits(alpha.added) << 9 | three_bits(colour2.added) << 6 | three_bits(alpha2.b) << 3 |
                three_bits(alpha2.added)};
}
constexpr DisplayCommand combine(Mix colour, Mix alpha) { return combine(colour, alpha, colour, alpha); }

// The rasteriser's modes.

constexpr DisplayCommand high_mode(u32 first_bit, u32 width, u32 value) {
    return {0xE3000000 | (32 - width - first_bit) << 8 | (width - 1), value << first_bit};
}
constexpr DisplayCommand low_mode(u32 first_bit, u32 width, u32 value) {
    return {0xE2000000 | (32 - width - first_bit) << 8 | (width - 1), value << first_bit};
}

enum CycleType : u32 { one_cycle, two_cycles, copy_cycle, fill_cycle };
constexpr DisplayCommand cycle_type(CycleType type) { return high_mode(20, 2, type); }
constexpr DisplayCommand texture_perspective(bool on) { return high_mode(19, 1, on); }
enum TextureLookup : u32 { no_lookup = 0, rgba_lookup = 2, grey_alpha_lookup = 3 };
constexpr DisplayCommand texture_lookup(TextureLookup kind) { return high_mode(14, 2, kind); }
enum TextureFilter : u32 { nearest = 0, bilinear = 2 };
constexpr DisplayCommand texture_filter(TextureFilter filter) { return high_mode(12, 2, filter); }
enum ColourDither : u32 { magic_square, bayer, noise, no_dither };
constexpr DisplayCommand colour_dither(ColourDither pattern) { return high_mode(6, 2, pattern); }

/// How a pixel meets the one that is there. Each module names those that it uses.
constexpr DisplayCommand render_mode(u32 mode) { return {0xE200001C, mode}; }
inline constexpr u32 opaque_surface = 0x00552078; // with depth and smooth edges
/// The depth of what is drawn flat.
constexpr DisplayCommand primitive_depth(u16 depth) { return {0xEE000000, u32(depth) << 16}; }
constexpr DisplayCommand depth_from_primitive(bool on) { return low_mode(2, 1, on); }

// Waits for what would be disturbed by the next command.

constexpr DisplayCommand load_sync() { return {0xE6000000, 0}; }
constexpr DisplayCommand pipe_sync() { return {0xE7000000, 0}; }
constexpr DisplayCommand tile_sync() { return {0xE8000000, 0}; }
constexpr DisplayCommand full_sync() { return {0xE9000000, 0}; } // ends the frame for the rasteriser

// Images.

enum Format : u32 { rgba, yuv, colour_index, grey_alpha, grey };
enum TexelSize : u32 { bits_4, bits_8, bits_16, bits_32 };
constexpr u32 image(Format format, TexelSize size, u32 width) {
    return format << 21 | size << 19 | ((width - 1) & 0xFFF);
}

constexpr DisplayCommand colour_image(u32 width, u32 address) {
    return {0xFF000000 | image(rgba, bits_16, width), address};
}
constexpr DisplayCommand depth_image(u32 address) { return {0xFE000000, address}; }

// Rectangles. A filled one includes its last column and row; a scissor's corners are in quarters of a pixel.

constexpr DisplayCommand fill_rectangle(u32 left, u32 top, u32 right, u32 bottom) {
    return {0xF6000000 | right << 14 | bottom << 2, left << 14 | top << 2};
}
constexpr DisplayCommand scissor(u32 left, u32 top, u32 right, u32 bottom) {
    return {0xED000000 | (left & 0xFFF) << 12 | (top & 0xFFF), (right & 0xFFF) << 12 | (bottom & 0xFFF)};
}

// Textures. They are loaded through tile 7 into the texture memory, whose unit is 64 bits.

enum : u32 { loading_tile = 7 };
constexpr DisplayCommand texture(u16 scale_s, u16 scale_t, bool on = true) {
    return {0xD7000000 | on << 1, u32(scale_s) << 16 | scale_t};
}
constexpr DisplayCommand texture_image(Format format, TexelSize size, u32 width, u32 address) {
    return {0xFD000000 | image(format, size, width), address};
}

enum Wrapping : u32 { wrapped, mirrored, clamped };
struct TileAxis {
    Wrapping wrapping = wrapped;
    u32 mask = 0; // the size's logarithm; 0 leaves clamping only
    u32 shift = 0;
};
struct Tile {
    Format format;
    TexelSize size;
    u32 row; // length
    u32 place = 0;
    u32 palette = 0;
    TileAxis s{}, t{};
};
constexpr DisplayCommand set_tile(u32 number, const Tile& tile) {
    return {0xF5000000 | tile.format << 21 | tile.size << 19 | tile.row << 9 | tile.place,
            number << 24 | tile.palette << 20 | tile.t.wrapping << 18 | tile.t.mask << 14 | tile.t.shift << 10 |
                tile.s.wrapping << 8 | tile.s.mask << 4 | tile.s.shift};
}
/// The part of the texture that the tile shows, in quarters of a texel; it includes its last column and row.
constexpr DisplayCommand tile_size(u32 number, u32 left, u32 top, u32 right, u32 bottom) {
    return {0xF2000000 | (left & 0xFFF) << 12 | (top & 0xFFF), number << 24 | (right & 0xFFF) << 12 | (bottom & 0xFFF)};
}
constexpr DisplayCommand load_tile(u32 left, u32 top, u32 right, u32 bottom) {
    return {0xF4000000 | (left & 0xFFF) << 12 | (top & 0xFFF),
            loading_tile << 24 | (right & 0xFFF) << 12 | (bottom & 0xFFF)};
}
/// A texture in one piece. `row_step` is 2048 divided by the row's length.
constexpr DisplayCommand load_block(u32 texels, u32 row_step) {
    return {0xF3000000, loading_tile << 24 | (texels - 1) << 12 | row_step};
}
constexpr DisplayCommand load_palette(u32 colours) { return {0xF0000000, loading_tile << 24 | (colours - 1) << 14}; }

/// A textured rectangle takes three commands: this one, and the next two after it.
constexpr DisplayCommand texture_rectangle(u32 tile, u32 left, u32 top, u32 right, u32 bottom) { // quarters of a pixel
    return {0xE4000000 | (right & 0xFFF) << 12 | (bottom & 0xFFF), tile << 24 | (left & 0xFFF) << 12 | (top & 0xFFF)};
}
constexpr DisplayCommand texture_start(s16 s, s16 t) { return {0xE1000000, u32(s) << 16 | u16(t)}; } // 32nds of a texel
constexpr DisplayCommand texture_step(s16 s, s16 t) { return {0xF1000000, u32(s) << 16 | u16(t)}; }  // 1024ths a pixel

} // namespace gfx
} // namespace game
