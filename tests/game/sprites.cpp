/*
 * Runs the drawing routines for sprites, rectangles, menu panels, fades and overlays on a
 * GameMachine and compares the display commands they write with expected words. The fixture keeps
 * one sprite in guest memory; a test changes it, has drawn() run a routine on a list begun anew,
 * and picks commands from the result by their top byte. Routines that write through
 * main_gfx_pointer need that pointer set to the start of the list first, and its final value
 * copied to list wherever list marks the end of reading. The fade tests share the fixture but
 * replace one routine, to record what events are told.
 */
#include "game/graphics/frame.hpp"
#include "game/menus/menu_drawing.hpp"
#include "game/two_d/fade.hpp"
#include "game/two_d/overlay.hpp"
#include "game/two_d/rectangles.hpp"
#include "game/upward_calls.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <optional>
#include <set>

using namespace game;

using Commands = std::vector<DisplayCommand>;

namespace game {
// GoogleTest finds this by argument-dependent lookup, so it has to stand in the namespace of
// DisplayCommand. The text takes 17 characters and its terminator, which fit the 20.
static void PrintTo(const DisplayCommand& command, std::ostream* out) {
    char text[20];
    std::snprintf(text, sizeof text, "%08X %08X", command.w0, command.w1);
    *out << text;
}
} // namespace game

class Sprites : public testing::Test {
protected:
    // Declared before the sprite, so that the machine is constructed before the constructor's body
    // writes to guest memory.
    GameMachine machine;
    // The pointer itself lives in guest memory, 16 bytes before the first command. The texels
    // begin at 0x80720000, so a list can hold 8190 commands before it runs into them.
    static constexpr Global<0x80710000, Ptr<DisplayCommand>> list{};
    static constexpr Ptr<DisplayCommand> list_start{0x80710010};
    const Ptr<Sprite2D> sprite = GameMachine::scratch<Sprite2D>();

    Sprites() {
        sprite->format = gfx::grey_alpha;
        sprite->texel_size = gfx::bits_8;
        sprite->width = 32;
        sprite->height = 16;
        sprite->texels = Ptr<u8>(0x80720000);
        sprite->flags = Sprite2D::visible;
        sprite_set_scale(sprite, 1, 1);
        sprite_set_rgba(sprite, 255, 128, 64, 255);
    }

    // The commands are those between the start and wherever the routine leaves list. A routine
    // that doesn't move list seems to have drawn nothing, whatever it wrote.
    static Commands drawn(const std::function<void()>& draw) {
        list = list_start;
        draw();
        Commands commands;
        for (Ptr<DisplayCommand> command = list_start; command < list.value(); ++command) commands.push_back(*command);
        return commands;
    }
    Commands drawn() const {
        return drawn([&] { sprite_draw(list, sprite); });
    }
    /// The commands that begin with this byte.
    static Commands only(u32 code, const Commands& commands) {
        Commands found;
        for (const DisplayCommand command : commands)
            if (command.w0 >> 24 == code) found.push_back(command);
        return found;
    }
    // A rectangle packs its lower right corner into w0 and its upper left into w1, as x << 12 | y
    // in quarter pixels. The start that follows holds s << 16 | t in 32nds of a texel, and the
    // step holds the texels per pixel in 1024ths.
    enum : u32 { rectangle = 0xE4, start = 0xE1, step = 0xF1, colour = 0xFA, tile = 0xF5, load = 0xF4 };
};

TEST_F(Sprites, AreDrawnInTiles) {
    sprite->format = gfx::colour_index;
    sprite->texel_size = gfx::bits_4;
    sprite->width = 64;
    sprite->height = 40;
    sprite->palette = Ptr<u16>(0x80730000);
    sprite->x = 10;
    sprite->y = 20;
    const Commands commands = drawn();
    // Eleven commands set the state and load the palette. The 64 by 40 image then takes two
    // columns and two rows of tiles up to 32 by 32, with twelve commands for each of the four.
    ASSERT_EQ(commands.size(), 11 + 4 * 12u);
    const Commands first{
        {0xFA000000, 0xFF8040FF},
        {0xE3001201, 0x00002000},
        {0xE200001C, 0x0F0A7008},
        {0xE3001001, 0x00008000},
        {0xFD100000, 0x80730000},
        {0xE8000000, 0},
        {0xF5000100, 0x07000000},
        {0xE6000000, 0},
        {0xF0000000, 0x0703C000},
        {0xE7000000, 0},
        {0xE6000000, 0},
        // the first tile
        {0xFD48001F, 0x80720000},
        {0xF5480400, 0x07080200},
        {0xE6000000, 0},
        {0xF4000000, 0x0703E07C},
        {0xE7000000, 0},
        {0xF5400400, 0x00080200},
        {0xF2000000, 0x0007C07C},
        {0xE6000000, 0},
        {0xE40A80D0, 0x00028050},
        {0xE1000000, 0},
        {0xF1000000, 0x04000400},
        {0xE7000000, 0},
    };
    EXPECT_EQ(Commands(commands.begin(), commands.begin() + first.size()), first);

    // The last tile: 32 columns of eight rows.
    EXPECT_EQ(only(load, commands)[3], (DisplayCommand{0xF4040080, 0x0707E09C}));
    // From (42, 52) to (74, 60), which is the sprite's place (10, 20) plus 32 and plus its full
    // size: 0x128 / 4 = 74 and 0x0F0 / 4 = 60.
    EXPECT_EQ(only(rectangle, commands)[3], (DisplayCommand{0xE41280F0, 0x000A80D0}));
    // The texture begins at texel (32, 32), since 32 * 32 = 0x400: coordinates count from the
    // corner of the image, not of the tile.
    EXPECT_EQ(only(start, commands)[3], (DisplayCommand{0xE1000000, 0x04000400}));
}

TEST_F(Sprites, LoadTheirFormat) {
    // The first tile command describes the tile for loading, the second for drawing. Their row
    // length is in units of eight bytes from bit 9 on: 32 bytes give 4 << 9 = 0x800, and 32
    // halfwords twice that. The mirrored case names the size as powers of two, 5 for 32 columns
    // and 4 for 16 rows, and steps two texels per pixel.
    const struct {
        const char* name;
        gfx::TexelSize size;
        u16 flags;
        u32 image, loaded, drawn, wrapping, step;
    } cases[]{
        {"bytes", gfx::bits_8, 0, 0xFD68001F, 0xF5680800, 0xF5680800, 0x00080200, 0x04000400},
        {"mirrored bytes", gfx::bits_8, Sprite2D::mirrored, 0xFD68001F, 0xF5680800, 0xF5680800, 0x00050150, 0x08000800},
        {"halfwords", gfx::bits_16, 0, 0xFD70001F, 0xF5701000, 0xF5701000, 0x00080200, 0x04000400},
    };
    for (const auto& c : cases) {
        sprite->texel_size = u8(c.size);
        sprite->flags = u16(Sprite2D::visible | c.flags);
        const Commands commands = drawn(), tiles = only(tile, commands);
        EXPECT_EQ(only(0xFD, commands)[0].w0, c.image) << c.name;
        EXPECT_EQ(tiles[0].w0, c.loaded) << c.name;
        EXPECT_EQ(tiles[1].w0, c.drawn) << c.name;
        EXPECT_EQ(tiles[1].w1, c.wrapping) << c.name;
        EXPECT_EQ(only(step, commands)[0].w1, c.step) << c.name;
    }
    sprite->texel_size = u8(gfx::bits_32);
    // The four commands of state remain, and five for the sprite's single tile, where a tile that
    // is loaded takes twelve in the first test.
    EXPECT_EQ(drawn().size(), 4 + 5u) << "nothing to load";
}

TEST_F(Sprites, EndAtTheScreensEdges) {
    // The screen is 320 by 240, and parts beyond it are cut off. At x = -40 the first tile of 32
    // columns is wholly outside; the second is cut to begin at 0, with texel 40, as 40 * 32 =
    // 0x500. At double size, ten pixels above the screen are five texels, 5 * 32 = 0xA0, and the
    // second tile begins at pixel 64.
    const struct {
        const char* name;
        s32 x, y;
        float scale;
        std::vector<std::pair<u32, u32>> edges_and_start; // of each rectangle: w1 and where the texture begins
    } cases[]{
        {"left", -40, 0, 1, {{0, 0x05000000}}},
        {"just left", -65, 0, 1, {}},
        {"right", 319, 239, 1, {{0x004FC3BC, 0}}},
        {"beyond the right", 320, 0, 1, {}},
        {"below", 0, 240, 1, {}},
        {"twice as large, from above", 0, -10, 2, {{0, 0x000000A0}, {0x00100000, 0x040000A0}}},
    };
    sprite->width = 64;
    for (const auto& c : cases) {
        sprite_set_scale(sprite, c.scale, c.scale);
        const Commands commands = drawn([&] { sprite_draw_at(list, sprite, c.x, c.y); });
        const Commands rectangles = only(rectangle, commands), starts = only(start, commands);
        ASSERT_EQ(rectangles.size(), c.edges_and_start.size()) << c.name;
        for (size_t i = 0; i < rectangles.size(); ++i) {
            EXPECT_EQ(rectangles[i].w1, c.edges_and_start[i].first) << c.name;
            EXPECT_EQ(starts[i].w1, c.edges_and_start[i].second) << c.name;
        }
    }
}

TEST_F(Sprites, BlendAsTheirFlagsTell) {
    // Plain grey at full alpha gets the first mode. An alpha of 254, a pulsing sprite or a format
    // with alpha each call for the second, even while the alpha still reads 255. Smooth edges at
    // full alpha go back to the first, unless the sprite stands in the depth of the picture.
    const struct {
        u16 flags;
        gfx::Format format;
        u8 alpha;
        u32 mode;
    } cases[]{
        {0, gfx::grey, 255, 0x0F0A7008},
        {0, gfx::grey_alpha, 255, 0x00504240},
        {0, gfx::grey, 254, 0x00504240},
        {Sprite2D::pulsing, gfx::grey, 255, 0x00504240},
        {Sprite2D::smooth_edges, gfx::grey_alpha, 255, 0x0F0A7008},
        {Sprite2D::smooth_edges, gfx::grey, 100, 0x005041C8},
        {Sprite2D::in_depth, gfx::grey, 255, 0x00504A50},
        {Sprite2D::in_depth | Sprite2D::smooth_edges, gfx::grey, 255, 0x005049D8},
    };
    for (const auto& c : cases) {
        // Without filtering, the second command carries 0, where the filtered sprite of the first
        // test has 0x2000.
        sprite->flags = u16(Sprite2D::visible | Sprite2D::unfiltered | c.flags);
        sprite->format = u8(c.format);
        sprite->alpha = c.alpha;
        const Commands commands = drawn([&] { sprite_load_state(list, sprite); });
        EXPECT_EQ(commands[1], (DisplayCommand{0xE3001201, 0}));
        EXPECT_EQ(commands[2], (DisplayCommand{0xE200001C, c.mode})) << c.flags;
    }
}

TEST_F(Sprites, FadeWithEachDraw) {
    // Each draw moves the fade on by one step, so the number of draws matters, not time. The alpha
    // is read from the lowest byte of the colour command; -1 stands for a draw that wrote no
    // colour.
    const auto alphas = [&](s32 fade, s32 step, int draws) {
        std::vector<int> seen;
        sprite_set_fade(sprite, fade, step);
        for (int i = 0; i < draws; ++i) {
            const Commands colours = only(colour, drawn());
            seen.push_back(colours.empty() ? -1 : int(colours[0].w1 & 255));
        }
        return seen;
    };
    // The first draw already shows one step, 40, and 240 + 40 is held at 255. Once full, the
    // sprite keeps no fade flag.
    EXPECT_EQ(alphas(fade_in, 40, 8), (std::vector{40, 80, 120, 160, 200, 240, 255, 255}));
    EXPECT_EQ(sprite->flags, Sprite2D::visible);
    // After 5 the next step would be -45: the sprite isn't drawn any more and loses its visible
    // flag too.
    EXPECT_EQ(alphas(fade_out, 50, 7), (std::vector{205, 155, 105, 55, 5, -1, -1}));
    EXPECT_EQ(sprite->flags, 0);
    // For this kind the last argument is the alpha itself and not a step.
    EXPECT_EQ(alphas(show_with_alpha, 77, 1), (std::vector{77}));
    EXPECT_EQ(alphas(show_sprite, 0, 1), (std::vector{255}));
    EXPECT_EQ(alphas(hide_sprite, 0, 1), (std::vector{-1}));

    sprite_set_fade(sprite, show_sprite, 0);
    // A scale of 0 in one direction is enough to leave the list empty, although the sprite is
    // visible.
    sprite_set_scale(sprite, 0, 1);
    EXPECT_TRUE(drawn().empty());
}

TEST_F(Sprites, Pulse) {
    EXPECT_EQ(sprite_set_blinking(sprite, true), Sprite2D::visible | Sprite2D::pulsing);
    sprite->alpha = 200;
    // The dip below the sprite's alpha grows by 3 a frame, turns at 64 and repeats after 128.
    // Frame 21 gives 63, so 137; frame 22 gives 128 - 66 = 62, so 138; frame 43 gives 129 - 128 =
    // 1, so 199.
    const std::pair<u32, s32> cases[]{{0, 200}, {1, 197}, {21, 137}, {22, 138}, {42, 198}, {43, 199}};
    for (const auto& [frame, alpha] : cases) {
        screen_fade->frames = frame;
        EXPECT_EQ(sprite_blink_alpha(sprite), alpha) << frame;
    }
    sprite->alpha = 30;
    screen_fade->frames = 20;
    // 30 - 3 * 20 would be -30, which is held at 0.
    EXPECT_EQ(sprite_blink_alpha(sprite), 0);
}

TEST_F(Sprites, StandInTheDepthOfThePicture) {
    // The parity picks which of the view matrices is read, so it has to agree with the index in
    // the next line.
    frame_parity = 1;
    const FixedMatrix& projection = view_matrices[1].projections[0];
    for (u32 i = 0; i < 4; ++i) projection.whole[5 * i] = 1;
    // A matrix element is a whole part and a fraction in 65536ths, so 0x0040 is 1/1024. With the
    // whole part cleared, z = -512 becomes -0.5, and the expected depth is half of 16352, in the
    // upper half of the word.
    projection.fraction[10] = 0x0040; // and a thousandth of z
    projection.whole[10] = 0;
    const s16 z = -512;
    EXPECT_EQ(sprite_set_depth(sprite, z), Sprite2D::visible | Sprite2D::in_depth);
    const Commands commands = drawn();
    EXPECT_EQ(commands[4], (DisplayCommand{0xE2001D00, 4}));
    EXPECT_EQ(commands[5], (DisplayCommand{0xEE000000, (16352u / 2) << 16}));
    // A depth of 0 takes the sprite out of the depth again, instead of placing it there.
    EXPECT_EQ(sprite_set_depth(sprite, 0), Sprite2D::visible);
    EXPECT_EQ(sprite->z, 0);
}

TEST_F(Sprites, FractionsMoveTheTexture) {
    sprite->flags |= Sprite2D::texture_moved;
    const Commands commands = drawn([&] { sprite_draw_at_fine(list, sprite, 10.25f, 20.5f); });
    // The rectangle stays at the whole pixel (10, 20), and the fractions go to the texture in
    // hundredths: 0.25 gives 25 = 0x19 and 0.5 gives 50 = 0x32.
    EXPECT_EQ(only(rectangle, commands)[0].w1, 0x00028050u);
    EXPECT_EQ(only(start, commands)[0].w1, 0x00190032u);
    sprite_set_tex_offset(sprite, -3, 5);
    EXPECT_EQ(sprite->step, -3) << "a negative s covers t";
}

TEST_F(Sprites, ImagesAreFilledAndNothingBesideThem) {
    const Ptr<u8> texels = sprite->texels;
    const auto bytes = [&](u32 count) {
        std::vector<u8> result(count);
        read_bytes(result, texels.address);
        return result;
    };
    sprite->width = 6;
    sprite->height = 3;
    // Fills more than the 18 bytes of the image, so that the 19th shows whether a fill runs over
    // its end.
    fill_memory(texels.address, 0x77, 32);
    sprite_fill_texture(sprite, -2);
    // The value goes in as eight-byte words, so -2 leaves seven 0xFF and one 0xFE, twice. The two
    // bytes left over get just the lowest byte, 0xFE.
    EXPECT_EQ(bytes(19), (std::vector<u8>{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFE, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF,
                                          0xFF, 0xFF, 0xFE, 0xFE, 0xFE, 0x77}));
    sprite_clear_image(sprite);
    sprite_fill_texel_rect(sprite, 1, 1, 2, 2, 9);
    sprite_fill_texel_rect(sprite, 5, 2, 2, 2, 8);
    sprite_fill_texel_rect(sprite, -1, -1, 2, 2, 7);
    // In rows of six, the first rectangle covers bytes 7, 8, 13 and 14. The other two lie partly
    // outside and are cut: one leaves its single texel at 17, the other at 0.
    EXPECT_EQ(bytes(19), (std::vector<u8>{7, 0, 0, 0, 0, 0, 0, 9, 9, 0, 0, 0, 0, 9, 9, 0, 0, 8, 0x77}));

    sprite->texel_size = u8(gfx::bits_4);
    sprite->flags = u16(Sprite2D::visible | Sprite2D::smooth_edges);
    sprite_fill_texels(sprite, 0xA5);
    sprite_fill_texel_rect(sprite, 1, 0, 2, 1, 1);
    // Of 0xA5 the low four bits count, twice in each byte. Texels 1 and 2 are the second half of
    // byte 0 and the first half of byte 1, hence 0x51 and 0x15. The 18 texels end after nine
    // bytes, and the tenth keeps its 0.
    EXPECT_EQ(bytes(10), (std::vector<u8>{0x51, 0x15, 0x55, 0x55, 0x55, 0x55, 0x55, 0x55, 0x55, 0}));
    EXPECT_EQ(sprite->flags, Sprite2D::visible);
}

// --- rectangles and panels -------------------------------------------------------------------------------------------

TEST_F(Sprites, Rectangles) {
    rect_set_color(10, 20, 30, 40);
    // The corners given to rect_draw are both included, so (19, 24) ends at (20, 25), 20 * 4 =
    // 0x050 and 25 * 4 = 0x064. If the corners share a column or a row, the last argument is the
    // thickness: column 10 ends at 13. If they share both, nothing is drawn, while a size of one
    // by one does draw a pixel.
    const struct {
        const char* name;
        std::function<void()> draw;
        u32 from, to; // 0: nothing is drawn
    } cases[]{
        {"corners", [] { rect_draw(list, 10, 20, 19, 24, 3); }, 0x00028050, 0xE4050064},
        {"point", [] { rect_draw(list, 10, 20, 10, 20, 3); }, 0, 0},
        {"column", [] { rect_draw(list, 10, 20, 10, 24, 3); }, 0x00028050, 0xE4034064},
        {"row", [] { rect_draw(list, 10, 20, 19, 20, 2); }, 0x00028050, 0xE4050058},
        {"size", [] { rect_draw_wh(list, 10, 20, 1, 1); }, 0x00028050, 0xE402C054},
    };
    for (const auto& c : cases) {
        const Commands commands = drawn(c.draw), rectangles = only(rectangle, commands);
        ASSERT_EQ(rectangles.size(), c.to != 0) << c.name;
        if (c.to == 0) continue;
        EXPECT_EQ(commands[0], (DisplayCommand{0xFA000000, 0x0A141E28})) << c.name;
        EXPECT_EQ(rectangles[0], (DisplayCommand{c.to, c.from})) << c.name;
    }
}

TEST_F(Sprites, RectanglesInBatches) {
    const auto batch = drawn([] {
        rect_set_color(1, 2, 3, 4);
        rect_batch_begin(list);
        rect_draw_wh(list, 0, 0, 8, 8);
        rect_batch_color(list, 1, 2, 3, 4);
        rect_batch_color(list, 1, 2, 3, 5);
        rect_draw_wh(list, 8, 0, 8, 8);
        rect_batch_end();
    });
    // Beginning the batch sends the current colour, and the rectangles inside send none. The same
    // colour again adds nothing; a changed alpha does.
    EXPECT_EQ(only(colour, batch), (Commands{{0xFA000000, 0x01020304}, {0xFA000000, 0x01020305}}));
    EXPECT_EQ(only(rectangle, batch).size(), 2u);
    // After the end of a batch a rectangle brings its own colour again.
    EXPECT_EQ(only(colour, drawn([] { rect_draw_wh(list, 0, 0, 8, 8); })).size(), 1u);
}

TEST_F(Sprites, PanelsAreStretched) {
    for (const auto draw : {panel_draw_column, panel_draw_band}) {
        main_gfx_pointer = list_start;
        draw(20, 30, 200, 50, 1, 2, 3, 255);
        list = main_gfx_pointer.value();
        Commands commands;
        for (Ptr<DisplayCommand> c = list_start; c < list.value(); ++c) commands.push_back(*c);
        ASSERT_EQ(only(rectangle, commands).size(), 1u);
        // Both ways of stretching cover the same area, from (20, 30) to (220, 80), which is the
        // place plus the size.
        EXPECT_EQ(only(rectangle, commands)[0], (DisplayCommand{0xE4370140, 0x00050078}));
    }
}

/// Their lines are translucent, so that none may lie over another.
TEST_F(Sprites, FramesOfPitsAreClosed) {
    menu_alpha = 256;
    main_gfx_pointer = list_start;
    const auto commands = drawn([] {
        menu_draw_inset_frame(10, 20, 24, 26);
        list = main_gfx_pointer.value();
    });
    std::multiset<std::pair<u32, u32>> pixels;
    for (const auto& [from, to] : only(rectangle, commands))
        for (u32 x = from >> 14 & 0x3FF; x < (to >> 14 & 0x3FF); ++x)
            for (u32 y = from >> 2 & 0x3FF; y < (to >> 2 & 0x3FF); ++y) pixels.emplace(x, y);
    // The expected border lies one pixel outside the 24 by 26 given at (10, 20): x from 10 - 1 to
    // 10 + 24, y from 20 - 1 to 20 + 26, with each corner counted once.
    std::multiset<std::pair<u32, u32>> frame;
    for (u32 x = 9; x <= 34; ++x)
        for (u32 y = 19; y <= 46; ++y)
            if (x == 9 || x == 34 || y == 19 || y == 46) frame.emplace(x, y);
    EXPECT_EQ(pixels, frame);
}

// --- fade and overlay ------------------------------------------------------------------------------------------------

static std::vector<std::pair<u8, u8>> told_to_events;

class ScreenFades : public Sprites {
protected:
    ScreenFades() {
        told_to_events.clear();
        // The routine's first two arguments arrive in registers 4 and 5, and its result is left in
        // register 2.
        replace_routine(routines<event_wait_complete>[0], [](u8*, trelix_context* c) {
            told_to_events.emplace_back(u8(c->r[4]), u8(c->r[5]));
            c->r[2] = 1;
        });
        // A fifth of 255, so a full fade takes exactly five updates.
        screen_fade->step = 51;
    }
    // The replacement would otherwise stay in force for tests that need the game's own routine.
    ~ScreenFades() override { restore_routine(routines<event_wait_complete>[0]); }
};

TEST_F(ScreenFades, GoByTheirStep) {
    const struct {
        const char* name;
        u8 mode, from;
        std::vector<int> levels; // after each update
        // Covering reports its end one update after the level reaches 255, while uncovering
        // reports it in the update that reaches 0. From 10 the fifth step would be 265 and is held
        // at 255.
        size_t ends_with;        // the update that says so first
    } cases[]{
        {"to black", fade_to_colour, 0, {51, 102, 153, 204, 255, 255}, 6},
        {"to the picture", fade_to_picture, 255, {204, 153, 102, 51, 0, 0}, 5},
        {"odd remainder", fade_to_colour, 10, {61, 112, 163, 214, 255, 255}, 6},
        {"at once", cover_at_once, 0, {255}, 1},
        {"away at once", uncover_at_once, 255, {0}, 1},
    };
    for (const auto& c : cases) {
        screen_fade->level = c.from;
        screen_fade_start(c.mode);
        for (size_t i = 0; i < c.levels.size(); ++i) {
            EXPECT_EQ(screen_fade_update(), i + 1 >= c.ends_with) << c.name << i;
            EXPECT_EQ(screen_fade->level, c.levels[i]) << c.name << i;
        }
    }
}

TEST_F(ScreenFades, TellWhoWaits) {
    screen_fade->level = 204;
    screen_fade_start_black();
    screen_fade_notify();
    EXPECT_TRUE(drawing_enabled);
    EXPECT_TRUE(screen_fade_active());
    screen_fade_update();
    EXPECT_TRUE(told_to_events.empty());
    // Asking changes the answer: once the screen is black the first question still gets true and
    // the second false. The two lines can't be swapped or merged.
    EXPECT_TRUE(screen_fade_active()) << "once more when it is black";
    EXPECT_FALSE(screen_fade_active());
    screen_fade_update();
    screen_fade_update();
    // One update brought 204 to 255 and told nothing; both messages come from the two after it,
    // and drawing is switched off by then.
    EXPECT_EQ(told_to_events, (std::vector<std::pair<u8, u8>>{{0x16, 0}, {2, 255}}));
    EXPECT_FALSE(drawing_enabled);

    screen_fade_start(uncover_at_once);
    EXPECT_FALSE(screen_fade_active());
    screen_fade_update();
    EXPECT_EQ(told_to_events.size(), 2u);
}

TEST_F(ScreenFades, CoverTheScreen) {
    game_mode_bits = mode_screen; // play has its border spared
    main_gfx_pointer = list_start;
    screen_fade->level = 0;
    screen_fade_draw();
    EXPECT_TRUE(main_gfx_pointer == list_start);
    screen_fade->level = 99;
    screen_fade_set_color(1, 2, 3);
    screen_fade_draw();
    // The level 99 = 0x63 serves as the alpha, below the three colour bytes.
    EXPECT_EQ(list_start[0].value(), (DisplayCommand{0xFA000000, 0x01020363}));
    // From (0, 0) to 0x500 / 4 = 320 and 0x3C0 / 4 = 240, the whole screen.
    EXPECT_EQ(list_start[12].value(), (DisplayCommand{0xE45003C0, 0}));
}

TEST_F(Sprites, TheOverlayKeepsFour) {
    EXPECT_TRUE(drawn([] { overlay_sprite_draw(list); }).empty());
    const u32 behind = 0x8011D5E0;
    // A mark in memory that a fifth sprite mustn't overwrite.
    store<u32>(host(behind), 0x12345678);
    for (s32 i = 0; i < 5; ++i) {
        sprite_set_position(sprite, 10 * i, 0);
        overlay_sprite_add(sprite);
    }
    // Moved after it was added, so that the fourth rectangle at x = 30 shows that the overlay
    // keeps copies and not the sprite itself.
    sprite_set_position(sprite, 200, 0);
    const Commands rectangles = only(rectangle, drawn([] { overlay_sprite_draw(list); }));
    ASSERT_EQ(rectangles.size(), 4u);
    EXPECT_EQ(rectangles[3].w1, 30u * 4 << 12);
    EXPECT_EQ(guest::load<u32>(host(behind)), 0x12345678u);
    overlay_sprites_clear();
    EXPECT_EQ(overlay_sprite_count, 0);
}
