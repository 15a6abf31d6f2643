/*
 * Checks the functions that build display commands by the bare words they give, and then how
 * append and append_closing treat a buffer that runs out. The first test compares two 32-bit words
 * per command with fixed figures and creates no machine. The second creates one, moves
 * main_gfx_pointer close to the end of a frame's buffer and follows it from there. Its later
 * checks build on where the earlier appends left the pointer, so their order matters.
 */
#include "game/graphics/display_list.hpp"

#include "game/graphics/frame.hpp"
#include "tests/support/guest_machine.hpp"

#include <gtest/gtest.h>

using namespace game;

TEST(DisplayList, CommandsAreTheMicrocodesWords) {
    using namespace gfx;
    // Only the addresses matter here: they turn up unchanged as the second word of the commands.
    const Ptr<FixedMatrix> matrix(0x80104528);
    const Ptr<Light> light_record(0x80103798);
    const struct {
        const char* name;
        // Some arguments are scaled on their way into the words. Segment 10 gives 0x28, which is
        // 10 * 4, three lights give 0x48, which is 3 * 24, and the corners 4, 5, 6 of a triangle
        // are doubled to 08, 0A, 0C.
        DisplayCommand command;
        // Some counts are stored less one: a colour image 320 wide has 0x13F in w0. fill_rectangle
        // takes whole pixels and multiplies by 4, so 305 becomes 0x4C4, while scissor gets
        // quarters of a pixel already: 1224 is 0x4C8.
        u32 w0, w1;
    } cases[]{
        {"segment", segment(10, 0x229A00), 0xDB060028, 0x00229A00},
        {"load_matrix", load_matrix(matrix), 0xDA380003, 0x80104528},
        {"light_count", light_count(3), 0xDB020000, 0x00000048},
        {"light", light(2, light_record), 0xDC08090A, 0x80103798},
        {"look_at", look_at(1, light_record), 0xDC08030A, 0x80103798},
        {"fog", fog(0x7D00, -0x7BC0), 0xDB080000, 0x7D008440},

        {"load_vertices", load_vertices(Ptr<Vertex>(0x02001000), 8, 32), 0x01008050, 0x02001000},
        {"triangle", triangle(4, 5, 6), 0x05080A0C, 0},
        {"triangles", triangles(0, 1, 2, 0, 2, 3), 0x06000204, 0x00000406},
        {"line", line(2, 4, 1), 0x08040801, 0},
        {"geometry off", geometry(cull_back, 0), 0xD9FFFBFF, 0},
        {"geometry on", geometry(0, depth_buffered | shaded | cull_back | fogged | lit | smooth), 0xD9FFFFFF,
         0x00230405},

        {"primitive_colour", primitive_colour(0x281400A0, 0xFF), 0xFA0000FF, 0x281400A0},
        {"combine: lit texture", combine({texel, zero, shade, zero}, {zero, zero, zero, texel}, unchanged, unchanged),
         0xFC127FFF, 0xFFFFF238},
        {"combine: lit colour",
         combine({primitive, zero, shade, zero}, {primitive, zero, shade, zero}, unchanged, unchanged), 0xFC3239FF,
         0xFFFFFE38},
        {"combine: in both cycles",
         combine({texel, zero, primitive, zero}, {zero, zero, zero, texel}, {combined, zero, shade, zero}, unchanged),
         0xFC11FE04, 0xFFFFF3F8},
        {"combine: flat", combine({zero, zero, zero, primitive}, {zero, zero, zero, primitive}), 0xFCFFFFFF,
         0xFFFDF6FB},

        {"cycle_type", cycle_type(fill_cycle), 0xE3000A01, 0x00300000},
        {"texture_lookup", texture_lookup(rgba_lookup), 0xE3001001, 0x00008000},
        {"texture_filter", texture_filter(bilinear), 0xE3001201, 0x00002000},
        {"colour_dither", colour_dither(bayer), 0xE3001801, 0x00000040},
        {"render_mode", render_mode(0xC8112078), 0xE200001C, 0xC8112078},
        {"depth_from_primitive", depth_from_primitive(true), 0xE2001D00, 0x00000004},

        {"colour_image", colour_image(320, 0x400), 0xFF10013F, 0x00000400},
        {"fill_rectangle", fill_rectangle(14, 14, 305, 229), 0xF64C4394, 0x00038038},
        {"scissor", scissor(56, 56, 1224, 920), 0xED038038, 0x004C8398},

        {"texture", texture(0x8000, 0x8000), 0xD7000002, 0x80008000},
        {"texture_image", texture_image(grey, bits_8, 8, 0x802B69B8), 0xFD880007, 0x802B69B8},
        {"set_tile",
         set_tile(loading_tile,
                  {.format = grey_alpha, .size = bits_16, .row = 0, .s = {.wrapping = mirrored, .mask = 5}}),
         0xF5700000, 0x07000150},
        {"set_tile for a palette", set_tile(loading_tile, {.format = rgba, .size = bits_4, .row = 0, .place = 256}),
         0xF5000100, 0x07000000},
        {"set_tile for drawing",
         set_tile(0, {.format = grey, .size = bits_4, .row = 2, .s = {.mask = 5}, .t = {.mask = 5}}), 0xF5800400,
         0x00014050},
        {"tile_size", tile_size(1, 0, 0, 124, 124), 0xF2000000, 0x0107C07C},
        {"load_tile", load_tile(0, 0, 62, 124), 0xF4000000, 0x0703E07C},
        {"load_block", load_block(256, 0x400), 0xF3000000, 0x070FF400},
        {"texture_rectangle", texture_rectangle(1, 40, 80, 168, 208), 0xE40A80D0, 0x01028050},
        {"texture_start", texture_start(32, -32), 0xE1000000, 0x0020FFE0},
        {"texture_step", texture_step(1024, 512), 0xF1000000, 0x04000200},
        {"load_palette", load_palette(256), 0xF0000000, 0x073FC000},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.command.w0, c.w0) << c.name;
        EXPECT_EQ(c.command.w1, c.w1) << c.name;
    }
}

TEST(DisplayList, FullBuffersTakeNothingMore) {
    const GuestMachine machine;
    const auto& commands = frame_lists[0].commands;
    // One past the last command, so negative indices count back from it.
    const Ptr<DisplayCommand> end = Ptr<DisplayCommand>(commands) + s32(commands.count);
    const DisplayCommand two[]{{1, 2}, {3, 4}};

    // There is room for one more, besides those that close the lists.
    frame_parity = 1; // and the frame's own buffer is full already
    // One place is free before the reserve for closing. The pair doesn't fit but uses up that
    // place, so the single command after it is refused as well.
    main_gfx_pointer = end - s32(closing_commands) - 1;
    append(main_gfx_pointer, {two[0], two[1]});
    append(main_gfx_pointer, {two[0]});
    EXPECT_TRUE(main_gfx_pointer == end - s32(closing_commands));
    // This is the place the pair was refused, and it must not hold the first half. The index fits
    // a reserve of 5 commands; if closing_commands changes, it has to change too.
    EXPECT_TRUE(end[-6].value() == gfx::nothing()) << "a part of them alone would draw something else";

    // append_closing may use the reserve that append leaves alone, up to the very end.
    for (u32 i = 0; i < closing_commands; ++i) append_closing(main_gfx_pointer, {two[1]});
    EXPECT_TRUE(main_gfx_pointer == end);
    EXPECT_TRUE(end[-1].value() == two[1]);

    // A list outside the frames' buffers. The pointer itself lies at 0x80700000 and its commands
    // start 16 bytes later; two commands of 8 bytes move it to 0x80700020.
    const Global<0x80700000, Ptr<DisplayCommand>> own_list;
    own_list = Ptr<DisplayCommand>(0x80700010);
    append(own_list, {two[0], two[1]});
    EXPECT_TRUE(own_list == Ptr<DisplayCommand>(0x80700020));
    EXPECT_TRUE(own_list[-1].value() == two[1]);
}
