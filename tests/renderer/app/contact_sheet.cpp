/// One picture of everything that the console's drawing hardware can do, a cell for each.
#include "game/graphics/display_list.hpp"
#include "game/math/fixed_matrix.hpp"
#include "tests/support/guest_machine.hpp"
#include "tests/support/reference_pictures.hpp"

#include <cmath>

using namespace game;
using namespace game::gfx;

namespace {

// At two bytes a pixel, 320 by 240 pixels take 0x25800 bytes, so the picture ends before the depth
// image begins 0x40000 bytes later.
constexpr u32 picture = 0x00500000, depth = 0x00540000;
// Commands are written from here on. The word at `list_end` holds the address where the next one
// goes, so it has to be set before the first `add`.
constexpr Ptr<DisplayCommand> list_start{0x80580000};
constexpr Ptr<Ptr<DisplayCommand>> list_end{0x80100000};

// Render modes.
constexpr u32 opaque = 0x0F0A4000, translucent = 0x00504240, cut_out = 0x0F0A7008;
constexpr u32 fogged_then_opaque = 0xC8102048, tests_depth = 0x10, writes_depth = 0x20, decal = 0xC00;
constexpr u32 compares_alpha = 1, dissolves = 3;

// A mix computes (first - second) * third + fourth. With three zeros in front, the fourth input
// passes unchanged.
constexpr Mix only_texel{zero, zero, zero, texel}, only_primitive{zero, zero, zero, primitive},
    only_shade{zero, zero, zero, shade}, only_one{zero, zero, zero, one};

// Writes one long display list into the guest's memory and lets the tests run it. The `show_`
// methods append commands with `add`, put what these point to into memory from `data`, and take
// cells from left to right. Drawing state such as mixes and render modes carries over from one
// method to the next, so their order counts.
class RendererSheet : public testing::Test {
protected:
    // Sixteen cells of 20 pixels fill the 320 pixels of a line, and twelve rows would fit into the
    // 240 lines.
    static constexpr u32 cell = 20, columns = 16;

    GuestMachine machine;
    u32 next_cell = 0;
    u32 noisy_cell = 0; // another one in every frame
    // Textures, vertices, matrices and lights go here, 0x80000 bytes above the start of the list.
    // Nothing is given back, because the list refers to all of it by address until it has run.
    u32 next_data = 0x80600000;

    void add(std::initializer_list<DisplayCommand> commands) {
        Ptr<DisplayCommand> end = *list_end;
        for (const DisplayCommand command : commands) *end++ = command;
        *list_end = end;
    }

    // Hands out memory in steps of 64 bytes: 100 bytes move `next_data` on by 128. The contents
    // are not set here.
    template <class T> Ptr<T> data(u32 bytes) {
        const u32 place = next_data;
        next_data += (bytes + 63) & ~63u;
        return Ptr<T>(place);
    }

    struct Place {
        u32 x, y;
    };
    // Cell 17 is the second one of the second row: x = 17 % 16 * 20 = 20, y = 17 / 16 * 20 = 20.
    Place take_cell() {
        const Place place = {next_cell % columns * cell, next_cell / columns * cell};
        ++next_cell;
        return place;
    }
    // Rounds up to a multiple of 16: 11 becomes 16, while 16 stays, so a row that is exactly full
    // leaves no empty one behind it.
    void next_row() { next_cell = (next_cell + columns - 1) / columns * columns; }

    // --- textures ----------------------------------------------------------------------------------------------------

    static constexpr u32 side = 16;

    /// Colours that tell left from right and top from bottom, and a hole in one corner.
    static u32 pattern(u32 x, u32 y) {
        // The strokes form an F, which looks different after every turn or mirroring.
        const bool letter = (x >= 4 && x < 6 && y >= 3 && y < 13) || (y >= 3 && y < 5 && x >= 4 && x < 12) ||
                            (y >= 7 && y < 9 && x >= 4 && x < 10);
        if (letter) return 0xFFFFFFFF;
        // Red grows to the right, green grows downwards and blue falls to the right. The largest
        // product is 15 * 16 = 240, so no channel spills into the next. The four by four texels at
        // the bottom right have no alpha.
        return (x * 16) << 24 | (y * 16) << 16 | (255 - x * 16) << 8 | (x > 11 && y > 11 ? 0 : 255);
    }
    static u32 red(u32 c) { return c >> 24; }
    static u32 grey_of(u32 c) { return ((c >> 24) + (c >> 16 & 255) + (c >> 8 & 255)) / 3; }
    // Keeps the upper five bits of each colour and the top bit of alpha: 0xFF8040FF becomes 31,
    // 16, 8 and 1, which is 0xFC11.
    static u16 to_16_bits(u32 c) {
        return u16((c >> 27) << 11 | (c >> 19 & 31) << 6 | (c >> 11 & 31) << 1 | (c >> 7 & 1));
    }

    // Packs one texel into the low bits of the result. The grey formats with alpha split their
    // bits: eight and eight, four and four, or three and one.
    static u32 texel_value(Format format, TexelSize size, u32 x, u32 y) {
        const u32 c = pattern(x, y), alpha = c & 255, i = grey_of(c);
        // With the colours from `load_colours`, indices of eight bits give the whole pattern back.
        // Four bits hold just the column, so every line repeats the pattern's top line.
        if (format == colour_index) return size == bits_4 ? x : y * 16 + x;
        if (size == bits_32) return c;
        if (size == bits_16) return format == rgba ? to_16_bits(c) : i << 8 | alpha;
        if (size == bits_8) return format == grey_alpha ? (i >> 4) << 4 | alpha >> 4 : i;
        return format == grey_alpha ? (i >> 5) << 1 | alpha >> 7 : i >> 4;
    }

    u32 make_texture(Format format, TexelSize size) {
        // Shifting by the size and halving gives bytes: 16 texels take 8 bytes at four bits and 32
        // bytes at sixteen.
        const u32 row = side << size >> 1, address = data<u8>(row * side).address;
        for (u32 y = 0; y < side; ++y)
            for (u32 x = 0; x < side; ++x) {
                // At four bits two neighbours share a byte. The even texel overwrites it with its
                // value in the upper half and the odd one then adds the lower half, so x has to
                // run upwards.
                const u32 value = texel_value(format, size, x, y), place = address + y * row + (x << size >> 1);
                if (size == bits_32) *Ptr<u32>(place) = value;
                else if (size == bits_16) *Ptr<u16>(place) = u16(value);
                else if (size == bits_8) *Ptr<u8>(place) = u8(value);
                else *Ptr<u8>(place) = x & 1 ? u8(*Ptr<u8>(place) | value) : u8(value << 4);
            }
        return address;
    }

    // Makes the texture, loads it through the loading tile and then describes the same bytes as
    // tile 0, in the format that is to be seen. The default axes clamp and have a mask of four
    // bits, for 16 texels.
    void load_texture(Format format, TexelSize size, TileAxis s = {clamped, 4}, TileAxis t = {clamped, 4}) {
        const u32 address = make_texture(format, size);
        // Rows are counted in units of eight bytes. Texels of 32 bits are split between the two
        // halves of texture memory, so a row takes 4 units in each rather than 8.
        const u32 row = size == bits_32 ? side / 4 : std::max((side << size >> 1) / 8, 1u);
        const TexelSize loaded = size == bits_4 ? bits_8 : size; // texels of four bits are loaded in pairs
        const u32 width = size == bits_4 ? side / 2 : side;
        // Tile bounds are in quarter texels and include the last texel: 16 texels end at 15 * 4 =
        // 60. For four bits the load covers 8 pairs and ends at 28, while tile 0 still ends at 60.
        add({texture_image(format, loaded, width, address), set_tile(loading_tile, {format, loaded, row}), load_sync(),
             load_tile(0, 0, (width - 1) * 4, (side - 1) * 4), pipe_sync(),
             set_tile(0, {.format = format, .size = size, .row = row, .s = s, .t = t}),
             tile_size(0, 0, 0, (side - 1) * 4, (side - 1) * 4)});
    }

    void load_colours(TextureLookup kind) {
        const Ptr<u16> colours = data<u16>(512);
        for (u32 i = 0; i < 256; ++i) {
            // Colour y * 16 + x is the pattern at x, y, which matches the indices that
            // `texel_value` makes for eight bits.
            const u32 c = pattern(i % 16, i / 16);
            colours[i] = kind == rgba_lookup ? to_16_bits(c) : u16(grey_of(c) << 8 | (c & 255));
        }
        // The colours go into the upper half of texture memory, from unit 256 on. The indexed
        // textures are loaded into the lower half afterwards and leave them alone.
        add({texture_lookup(kind), texture_image(rgba, bits_16, 1, colours.address),
             set_tile(loading_tile, {.format = rgba, .size = bits_4, .row = 0, .place = 256}), load_sync(),
             gfx::load_palette(256), pipe_sync()});
    }

    /// The texture's part from `start` on, `texels` of it on each axis, fills the next cell.
    void show_texture(s32 start = 0, u32 texels = side) {
        const auto [x, y] = take_cell();
        // Two pixels stay free at the right and the bottom, so that the backdrop separates the
        // cells.
        const u32 shown = cell - 2;
        // Rectangles are in quarter pixels, the start is in 32nds of a texel and the step in
        // 1024ths. For 16 texels on 18 pixels the step is 16384 / 18 = 910.
        add({texture_rectangle(0, x * 4, y * 4, (x + shown) * 4, (y + shown) * 4),
             texture_start(s16(start * 32), s16(start * 32)),
             texture_step(s16(texels * 1024 / shown), s16(texels * 1024 / shown)), pipe_sync()});
    }

    // --- triangles ---------------------------------------------------------------------------------------------------

    struct Corner {
        u32 colour;
        s16 z = 0;
    };
    /// Two triangles fill the next cell. Texture coordinates cover the texture.
    void show_square(std::array<Corner, 4> corners, std::optional<Place> where = {}, u32 inset = 0) {
        // A given place does not use up a cell, which lets several squares share one.
        const auto [x, y] = where ? *where : take_cell();
        const Ptr<Vertex> vertices = data<Vertex>(4 * sizeof(Vertex));
        for (u32 i = 0; i < 4; ++i) {
            // The corners come in the order top left, top right, bottom left, bottom right.
            const u32 right = i & 1, bottom = i / 2;
            const u32 px = x + (right ? cell - 2 - inset : inset), py = y + (bottom ? cell - 2 - inset : inset);
            // Undoes the view set in `begin`, where one unit is one pixel, the origin is the
            // middle of the picture and y points up.
            vertices[i].position[0] = s16(s32(px) - 160);
            vertices[i].position[1] = s16(120 - s32(py));
            vertices[i].position[2] = corners[i].z;
            // Texture coordinates are in 32nds of a texel, so the far edge is at 16 * 32 = 512.
            vertices[i].texture[0] = s16(right * side * 32);
            vertices[i].texture[1] = s16(bottom * side * 32);
            for (u32 c = 0; c < 4; ++c) vertices[i].colour[c] = u8(corners[i].colour >> (24 - 8 * c));
        }
        // Both triangles run the same way round, so culling keeps or drops the square as a whole.
        add({load_vertices(vertices, 4), triangles(0, 2, 1, 1, 2, 3), pipe_sync()});
    }
    void show_square(u32 colour, s16 z = 0) { show_square({{{colour, z}, {colour, z}, {colour, z}, {colour, z}}}); }

    Ptr<FixedMatrix> matrix(float scale, float w) {
        const Ptr<FixedMatrix> m = data<FixedMatrix>(sizeof(FixedMatrix));
        for (u32 i = 0; i < 4; ++i) {
            // Sixteen bits before the point and sixteen behind it: 1 / 128 becomes 512, with a
            // whole part of 0 and a fraction of 512.
            const s32 value = s32((i == 3 ? w : scale) * 65536);
            // Steps of five walk down the diagonal of a four by four matrix.
            m->whole[i * 5] = s16(value >> 16);
            m->fraction[i * 5] = u16(value);
        }
        return m;
    }

    Ptr<Light> make_light(u32 colour, s8 x, s8 y, s8 z) {
        const Ptr<Light> light = data<Light>(sizeof(Light));
        // A light holds its colour twice, at bytes 0 and 4, and its direction from byte 8 on. The
        // lowest byte of `colour` is not used.
        for (const u32 copy : {0, 4})
            for (u32 c = 0; c < 3; ++c) *Ptr<u8>(light.address + copy + c) = u8(colour >> (24 - 8 * c));
        const s8 direction[] = {x, y, z};
        for (u32 i = 0; i < 3; ++i) *Ptr<u8>(light.address + 8 + i) = u8(direction[i]);
        return light;
    }

    void begin() {
        *list_end = list_start;
        // The depth image is cleared by drawing into it as if it were the picture, with 0xFFFC,
        // the farthest depth, in each pixel. A fill colour holds two pixels of sixteen bits.
        add({segment(0, 0), colour_image(320, depth), cycle_type(fill_cycle), scissor(0, 0, 1280, 960),
             fill_colour(0xFFFCFFFC), fill_rectangle(0, 0, 319, 239), pipe_sync(), colour_image(320, picture),
             fill_colour(0x18C718C7), fill_rectangle(0, 0, 319, 239), fill_colour(0x39CF39CF)});
        // Lays a chequerboard of ten pixels a square, starting at x = 0 or x = 10 in turn. It
        // shows through wherever a cell is transparent.
        for (u32 y = 0; y < 240; y += 10)
            for (u32 x = y % 20; x < 320; x += 20) add({fill_rectangle(x, y, x + 9, y + 9)});

        const Ptr<Viewport> whole = data<Viewport>(sizeof(Viewport));
        // The viewport is in quarter pixels, with its centre at 640 / 4 = 160 and 480 / 4 = 120.
        // Together with the projection of 1 / 128, one unit becomes 512 / 128 = 4 quarters, which
        // is one pixel.
        const s16 scale[] = {512, 512, 511, 0}, centre[] = {640, 480, 511, 0};
        for (u32 i = 0; i < 4; ++i) {
            whole->scale[i] = scale[i];
            whole->centre[i] = centre[i];
        }
        add({pipe_sync(), depth_image(depth), load_projection(matrix(1.0f / 128, 1)), load_matrix(matrix(1, 1)),
             viewport(whole), geometry(all_geometry, shaded | smooth), high_mode(0, 20, 0x30), cycle_type(one_cycle),
             texture_filter(nearest), texture_perspective(true), texture(0xFFFF, 0xFFFF), render_mode(translucent)});
    }

    void show_formats() {
        // Alpha comes from the texel too, so with the translucent mode from `begin` the hole in
        // the pattern shows the backdrop.
        add({combine(only_texel, only_texel)});
        for (const auto& [format, size] : std::initializer_list<std::pair<Format, TexelSize>>{{rgba, bits_16},
                                                                                              {rgba, bits_32},
                                                                                              {grey_alpha, bits_16},
                                                                                              {grey_alpha, bits_8},
                                                                                              {grey_alpha, bits_4},
                                                                                              {grey, bits_8},
                                                                                              {grey, bits_4}}) {
            load_texture(format, size);
            show_texture();
        }
        for (const TextureLookup kind : {rgba_lookup, grey_alpha_lookup}) {
            load_colours(kind);
            for (const TexelSize size : {bits_8, bits_4}) {
                load_texture(colour_index, size);
                show_texture();
            }
        }
        // Later textures hold colours themselves and must not be looked up.
        add({texture_lookup(no_lookup)});
    }

    void show_filters() {
        for (const u32 filter : {0, 2, 3}) {
            add({high_mode(12, 2, filter)});
            load_texture(rgba, bits_16);
            // From 4 texels on 18 pixels, much enlarged, to 32, which is shrunk and runs past the
            // texture's edge.
            for (const u32 texels : {4, 8, 16, 32}) show_texture(4, texels);
        }
        add({texture_filter(nearest)});
        next_row();
        for (const Wrapping s : {wrapped, mirrored, clamped})
            for (const Wrapping t : {wrapped, mirrored, clamped}) {
                load_texture(rgba, bits_16, {s, 4}, {t, 4});
                // Shows texels -8 to 40, so half a texture or more is seen beyond each edge.
                show_texture(-8, 48);
            }
        // The masks are smaller than the texture: it repeats after 2^3 = 8 texels across and 2^2 =
        // 4 down.
        load_texture(rgba, bits_16, {wrapped, 3}, {wrapped, 2});
        show_texture(0, 16);
        load_texture(rgba, bits_16, {clamped, 0}, {clamped, 0});
        show_texture(-8, 48);
        // The third number shifts the coordinate: 1 halves it and 15 doubles it, so 8 texels are
        // seen across and 32 down.
        load_texture(rgba, bits_16, {wrapped, 4, 1}, {wrapped, 4, 15});
        show_texture(0, 16);
    }

    void show_mixes() {
        load_texture(rgba, bits_16);
        add({primitive_colour(0xFF8000C0, 0x80), environment_colour(0x0040FF80)});
        const std::array<Corner, 4> corners = {{{0xFF0000FF}, {0x00FF00FF}, {0x0000FFFF}, {0xFFFFFF40}}};
        // The sixth mix, for example, fades from the environment colour at black texels to the
        // primitive colour at white ones. The last one turns the texel's colours round before it
        // tints them.
        const Mix mixes[] = {only_texel,
                             only_primitive,
                             only_shade,
                             {texel, zero, shade, zero},
                             {texel, zero, primitive, zero},
                             {primitive, environment, texel, environment},
                             {texel, shade, environment, shade},
                             {one, texel, primitive, zero}};
        for (const Mix& mix : mixes) {
            add({combine(mix, only_one)});
            show_square(corners);
        }
        // `combined` is the first cycle's result, so these mixes need two cycles.
        add({cycle_type(two_cycles), render_mode(0x0F0A4000 | 0x0C080000)});
        for (const Mix& last : {Mix{combined, zero, shade, zero}, Mix{combined, zero, primitive, environment},
                                Mix{shade, combined, environment, combined}}) {
            add({combine({texel, zero, primitive, zero}, only_one, last, only_one)});
            show_square(corners);
        }
        add({cycle_type(one_cycle), render_mode(opaque)});
    }

    void show_blending() {
        add({combine(only_shade, only_shade)});
        const std::array<Corner, 4> fading = {{{0xFF0000FF}, {0xFFFF0000}, {0xFF0000FF}, {0xFFFF0000}}};
        for (const u32 mode : {opaque, translucent, cut_out, translucent | compares_alpha, translucent | dissolves}) {
            // The raw command sets the blend colour. Its alpha of 0x80 is the threshold for the
            // modes that compare alpha.
            add({render_mode(mode), DisplayCommand(0xF9000000, 0x80)});
            // `dissolves` contains the bit of `compares_alpha`, so both bits have to be checked.
            // The cell must be noted before `show_square` takes it.
            if ((mode & dissolves) == dissolves) noisy_cell = next_cell;
            show_square(fading);
        }
        load_texture(rgba, bits_16);
        add({combine(only_texel, only_texel), render_mode(cut_out)});
        show_square(0xFFFFFFFF);
        add({cycle_type(copy_cycle), low_mode(0, 2, 1)});
        const auto [x, y] = take_cell();
        // Copying moves four pixels at a time, hence a step of 4096 for four texels. The right and
        // bottom edges are part of the rectangle here, hence `side - 1`.
        add({texture_rectangle(0, x * 4, y * 4, (x + side - 1) * 4, (y + side - 1) * 4), texture_start(0, 0),
             texture_step(4096, 1024), pipe_sync(), cycle_type(one_cycle), low_mode(0, 2, 0)});
    }

    /// A blue square cuts through a red one that leans; then one lies on it.
    void show_depths() {
        add({combine(only_shade, only_one), geometry(0, depth_buffered)});
        for (const u32 mode : {tests_depth | writes_depth, tests_depth, writes_depth, 0u, tests_depth | decal}) {
            const Place place = take_cell();
            add({render_mode(opaque | tests_depth | writes_depth)});
            // Red is drawn with depth test and depth writes in each round, so the mode under test
            // meets the same depths every time.
            show_square({{{0xFF0000FF, -60}, {0xFF0000FF, 60}, {0xFF0000FF, -60}, {0xFF0000FF, 60}}}, place);
            add({render_mode(opaque | mode)});
            // A decal leans with what it lies on.
            const auto lie = [&](u32 colour, u32 inset) {
                // Follows the red slope from -60 to 60 over 18 pixels. An inset of 4 gives 60 - 26
                // = 34, so the corners lie at -34 and 34.
                const s16 z = mode & decal ? s16(60 - 120 * s32(inset) / s32(cell - 2)) : s16(0);
                show_square({{{colour, s16(-z)}, {colour, z}, {colour, s16(-z)}, {colour, z}}}, place, inset);
            };
            lie(0x0060FFFF, 4);
            lie(0xFFFF00FF, 7);
        }
        add({geometry(depth_buffered, 0), render_mode(opaque)});
    }

    void show_light() {
        // With lighting on, the first three colour bytes are a normal with signed parts: 0x7F is
        // 127 and 0x81 is -127.
        constexpr u32 up = 0x007F00FF, right = 0x7F0000FF, left = 0x810000FF, ahead = 0x00007FFF;
        const std::array<Corner, 4> ball = {{{up}, {right}, {left}, {ahead}}};
        // The light after the counted ones is the ambient light, which needs no direction.
        add({light_count(1), light(1, make_light(0xFFC08000, 0, 127, 0)), light(2, make_light(0x20204000, 0, 0, 0)),
             geometry(0, lit)});
        show_square(ball);
        add({light_count(2), light(1, make_light(0xFF000000, 127, 0, 0)), light(2, make_light(0x0000FF00, 0, 90, 90)),
             light(3, make_light(0x10301000, 0, 0, 0))});
        show_square(ball);
        add({geometry(smooth, 0)});
        show_square(ball);
        load_texture(rgba, bits_16, {wrapped, 4}, {wrapped, 4});
        add({geometry(0, smooth | texture_reflected), look_at(0, make_light(0, 127, 0, 0)),
             look_at(1, make_light(0, 0, 127, 0)), texture(0x0400, 0x0400), combine(only_texel, only_one)});
        show_square(ball);
        add({geometry(0, texture_reflected_linearly)});
        show_square(ball);
        // Lighting and reflection go off and the texture scale returns to full, since the next
        // squares use plain vertex colours.
        add({geometry(lit | texture_reflected | texture_reflected_linearly, fogged), texture(0xFFFF, 0xFFFF),
             combine(only_shade, only_one), fog_colour(0xC0D0E0FF), fog(0x0100, 0x0080), cycle_type(two_cycles),
             render_mode(fogged_then_opaque)});
        show_square({{{0xFF0000FF, -127}, {0xFF0000FF, 127}, {0x00FF00FF, -127}, {0x00FF00FF, 127}}});
        add({geometry(fogged, 0), cycle_type(one_cycle), render_mode(opaque)});
        // The square has one winding, so one of these two cells stays empty.
        for (const u32 culling : {cull_back, cull_front}) {
            add({geometry(cull_back | cull_front, culling)});
            show_square(0x00FFFFFF);
        }
        add({geometry(cull_back | cull_front, 0)});
    }

    // `begin` has to come first, as it sets the end of the list and the state that the rest builds
    // on. The cells fill seven rows.
    void add_everything() {
        begin();
        show_formats();
        next_row();
        show_filters();
        next_row();
        show_mixes();
        next_row();
        show_blending();
        next_row();
        show_depths();
        next_row();
        show_light();
        add({full_sync(), end()});
    }
};

TEST_F(RendererSheet, ShowsEverything) {
    add_everything();
    OffscreenScreen screen(guest::memory, 1280, 960);
    screen.start();
    screen.run(list_start.address);
    const Picture first = screen.show(picture);
    expect_reference_picture(first, "renderer.png");

    // That was drawn by the shader for everything. The states' own shaders draw the same.
    screen.application.waitForShaders();
    // The list clears both images itself, so the second run owes nothing to the first.
    screen.run(list_start.address);
    const Picture second = screen.show(picture);
    for (u32 i = 0; i < first.pixels.size(); ++i) {
        // There are four bytes a pixel: byte 320 belongs to pixel 80 of the large picture, which
        // is x = 20 on the console and thus the second cell.
        const u32 x = i / 4 % first.width / 4, y = i / 4 / first.width / 4; // four pixels for one of the console's
        if (x / cell + y / cell * columns == noisy_cell) continue;
        ASSERT_NEAR(first.pixels[i], second.pixels[i], 1) << x << ", " << y;
    }
}

TEST_F(RendererSheet, NeedsNoDescriptorIndexing) {
    add_everything();
    OffscreenScreen screen(guest::memory, 1280, 960);
    bool has_indexing = false;
    // Has to be set before `screen.start()`, so that the device is made without the capability.
    // The old value is kept to tell whether anything was switched off.
    Ulvo::adjustVulkanDevice = [&](Ulvo::RenderDeviceCapabilities& can, Ulvo::RenderDeviceDescription&) {
        has_indexing = std::exchange(can.descriptorIndexing, false);
    };
    screen.start();
    // Without the capability, the other test has already drawn this way.
    if (!has_indexing) GTEST_SKIP() << "this device never has it";
    screen.run(list_start.address);
    expect_reference_picture(screen.show(picture), "renderer.png");
}

} // namespace
