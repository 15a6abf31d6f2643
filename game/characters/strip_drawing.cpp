/// How each kind of figure has its strips drawn: with which textures, and how they are coloured.
#include "game/characters/figures_in_memory.hpp"
#include "game/characters/strips.hpp"
#include "game/graphics/display_list.hpp"

#include <algorithm>

namespace game {
namespace {

using namespace gfx;

/// An image or a palette: its offset stands in one of the tables of `strip_images`.
struct Image {
    // Even tables lead to texels, and the odd one after each to the palette that goes with them:
    // own(0) with own(1), own(14) with own(15).
    u8 table = 0;
    bool is_shared = false; // it is the first figure's in memory, as that table's first entry says
    u16 fixed = 0;          // an offset that no table has
};
constexpr Image own(u8 table) { return {table}; }
constexpr Image shared(u8 table) { return {table, true}; }
// An offset of 0 can't be given this way, since 0 means that the table decides.
constexpr Image at_offset(u16 offset) { return {0, false, offset}; }

struct Texture {
    Format format;
    TexelSize size;
    u32 width, height;
    TileAxis s{}, t{};
    // Zero has the image loaded in one block; anything else has it loaded row by row, for rows
    // that don't fill whole 64-bit words.
    u32 whole_width = 0; // of the image that it is a part of
};
// The mask is a power of two in texels: 6 repeats after 64 and 5 after 32, so it has to fit the
// texture's width.
constexpr TileAxis repeated(u32 mask) { return {wrapped, mask}; }
constexpr TileAxis reflected(u32 mask = 0) { return {mirrored, mask}; }

/// A step of the drawing, which takes one command or a few.
struct Step {
    // Tells which of the fields below count; the others keep their defaults and are ignored by
    // take.
    enum Kind : u8 { command, vertices, quads, texture, palette, other_steps };
    Kind kind;
    u8 number = 0; // the strip, or the quads as bits
    Image image{};
    Texture look{};
    DisplayCommand plain = nothing();
    // Only a view: the steps must outlive it, which the constant arrays below do.
    std::span<const Step> steps{};
};

constexpr Step plain(DisplayCommand command) { return {.kind = Step::command, .plain = command}; }
constexpr Step load(Strip::Number strip) { return {.kind = Step::vertices, .number = strip}; }
constexpr Step wear(Texture look, Image image) { return {.kind = Step::texture, .image = image, .look = look}; }
constexpr Step small_palette(Image image) { return {.kind = Step::palette, .number = 16, .image = image}; }
// 256 doesn't fit into the number's eight bits, so 0 stands for it until take turns it back.
constexpr Step large_palette(Image image) { return {.kind = Step::palette, .number = 0, .image = image}; }
template <u32 Count> constexpr Step all(const Step (&steps)[Count]) {
    return {.kind = Step::other_steps, .steps = steps};
}
// Quad 0 is the lowest bit: {1, 3} becomes 2 + 8 = 10. Only 0 to 3 have an effect, as take looks
// at four bits.
constexpr Step draw_quads(std::initializer_list<u8> quads) {
    u8 bits = 0;
    for (const u8 quad : quads) bits |= u8(1 << quad);
    return {.kind = Step::quads, .number = bits};
}

// The sync lets the chip finish what is being drawn before a texture, colour or mode changes;
// without it the change could reach triangles still under way.
constexpr Step draw = plain(call(strip_quads)), sync = plain(pipe_sync());
// The vertices are drawn where their strip was posed, so no bone's matrix may still be in force.
// Each legs or arms list begins with this, directly or through a list it includes.
constexpr Step in_place = plain(load_matrix(fixed_identity_matrix));
// The lookup must be on just while colour-index textures are drawn. It stays on until told
// otherwise, so the lists that turn it on also turn it off before they end.
constexpr Step palette_on = plain(texture_lookup(rgba_lookup)), palette_off = plain(texture_lookup(no_lookup));
// What the lists take for granted when they begin: those that change to dyed or untextured come
// back to this, or whatever is drawn next would be coloured wrongly.
constexpr Step textured = plain({0xFC127FFF, 0xFFFFF238}); // with light
constexpr Step dyed = plain({0xFC11FE04, 0xFFFFF3F8});     // the texture in one colour
constexpr Step untextured = plain({0xFC3239FF, 0xFFFFFE38});
// Stays in force until the next one, so a list needs it just once for hips and knees of the same
// colour.
constexpr Step colour(u32 rgba) { return plain(primitive_colour(rgba, 255)); }

constexpr Texture ci4(u32 width, u32 height, TileAxis s = {}, TileAxis t = {}) {
    return {colour_index, bits_4, width, height, s, t};
}
constexpr Texture ci8(u32 width, u32 height, TileAxis s = {}, TileAxis t = {}) {
    return {colour_index, bits_8, width, height, s, t};
}
constexpr Texture rgba16(u32 width, u32 height, TileAxis s = {}) { return {rgba, bits_16, width, height, s}; }
constexpr Texture i4(u32 width, u32 height, TileAxis s = {}) { return {grey, bits_4, width, height, s}; }
constexpr Texture i8(u32 width, u32 height, TileAxis s = {}) { return {grey, bits_8, width, height, s}; }
// Changes how the texture is loaded, not its size or format.
constexpr Texture part_of(u32 whole_width, Texture texture) {
    texture.whole_width = whole_width;
    return texture;
}

// --- legs ------------------------------------------------------------------------------------------------------------

constexpr Step both_hips[]{draw, load(Strip::left_hip), sync, draw, sync};
constexpr Step both_knees[]{draw, load(Strip::left_knee), sync, draw, sync};
constexpr Step right_hip[]{in_place, load(Strip::right_hip), sync};
// Needs no matrix of its own, as the one from the hips is still in force.
constexpr Step right_knee[]{load(Strip::right_knee), sync};

constexpr TileAxis round_hip = repeated(6);

// Both textures are the first figure's in memory, so kinds without legs of their own need no
// images for them. The lookup stays on from hips to knees, while the palette grows from 16 to 256
// colours.
constexpr Step ordinary_legs[]{
    all(right_hip),  palette_on,      wear(ci4(64, 16, round_hip), shared(0)), small_palette(shared(1)),
    all(both_hips),  all(right_knee), wear(ci8(64, 8, round_hip), shared(2)),  large_palette(shared(3)),
    all(both_knees), palette_off};
constexpr Step legs_38[]{all(right_hip),
                         wear(rgba16(64, 8), own(0)),
                         all(both_hips),
                         all(right_knee),
                         wear(rgba16(64, 8, round_hip), own(2)),
                         all(both_knees)};
// Leaves the lookup on. Whoever includes this must turn it off before knees in rgba16, as legs_44
// does, or after knees that have a palette too, as legs_51 does.
constexpr Step hips_in_256_colours[]{all(right_hip), palette_on, wear(ci8(64, 16, round_hip), own(0)),
                                     large_palette(own(1)), all(both_hips)};
constexpr Step legs_44[]{all(hips_in_256_colours), palette_off, all(right_knee), wear(rgba16(64, 8, round_hip), own(2)),
                         all(both_knees)};
// The texture holds brightness only, and the colour set here gives both hips and knees their tint.
constexpr Step legs_45[]{all(right_hip),
                         dyed,
                         colour(0xAA9171FF),
                         wear(i8(64, 8, round_hip), own(0)),
                         all(both_hips),
                         all(right_knee),
                         wear(i8(64, 8, round_hip), own(2)),
                         all(both_knees),
                         textured};
// Each hip wears an image of its own, so both_hips, which changes no texture between the sides,
// won't do. The left one's palette follows right behind its texels: 64 * 16 bytes are 0x400, and
// 0x53B0 + 0x400 = 0x57B0.
constexpr Step legs_47[]{all(right_hip),
                         palette_on,
                         wear(ci8(64, 16, round_hip), own(0)),
                         large_palette(own(1)),
                         draw,
                         load(Strip::left_hip),
                         sync,
                         wear(ci8(64, 16, round_hip), at_offset(0x53B0)),
                         large_palette(at_offset(0x57B0)),
                         draw,
                         sync,
                         palette_off,
                         all(right_knee),
                         wear(rgba16(32, 8), own(2)),
                         all(both_knees)};
constexpr Step legs_49[]{all(right_hip),
                         dyed,
                         colour(0xFFFFFFFF),
                         wear(i8(64, 16, round_hip), own(0)),
                         all(both_hips),
                         all(right_knee),
                         wear(i8(64, 8, round_hip), own(2)),
                         all(both_knees),
                         textured};
constexpr Step legs_50[]{
    all(right_hip), palette_on,      wear(ci4(64, 16, round_hip), own(0)), small_palette(own(1)), all(both_hips),
    palette_off,    all(right_knee), wear(rgba16(32, 8), own(2)),          all(both_knees)};
constexpr Step legs_51[]{all(hips_in_256_colours), all(right_knee), wear(ci8(64, 8, round_hip), own(2)),
                         large_palette(own(3)),    all(both_knees), palette_off};
constexpr Step legs_52[]{all(hips_in_256_colours), palette_off, all(right_knee), wear(rgba16(32, 8), own(2)),
                         all(both_knees)};
constexpr Step legs_53[]{all(right_hip),
                         palette_on,
                         wear(ci8(64, 16, reflected(), reflected()), own(0)),
                         large_palette(own(1)),
                         all(both_hips),
                         palette_off,
                         all(right_knee),
                         wear(rgba16(64, 8, round_hip), own(2)),
                         all(both_knees)};
// Hips with a palette and dyed knees in one list: the lookup goes off before the grey texture is
// worn, and the mode goes back to textured at the end.
constexpr Step legs_55[]{all(right_hip),
                         palette_on,
                         wear(ci8(64, 8, reflected(6)), own(0)),
                         large_palette(own(1)),
                         all(both_hips),
                         palette_off,
                         all(right_knee),
                         dyed,
                         colour(0x3F2C23FF),
                         wear(i8(32, 8, repeated(5)), own(2)),
                         all(both_knees),
                         textured};
// Both hips wear the same image, reflected on the right and repeated on the left. How an axis
// continues is set along with loading, so the image and its palette are loaded a second time.
constexpr Step legs_56[]{all(right_hip),
                         palette_on,
                         wear(ci8(64, 8, reflected(6)), own(0)),
                         large_palette(own(1)),
                         draw,
                         load(Strip::left_hip),
                         sync,
                         palette_on,
                         wear(ci8(64, 8, round_hip), own(0)),
                         large_palette(own(1)),
                         draw,
                         sync,
                         palette_off,
                         all(right_knee),
                         dyed,
                         colour(0x261E19FF),
                         wear(i8(32, 8, repeated(5)), own(2)),
                         all(both_knees),
                         textured};
constexpr Step legs_57[]{all(legs_52), palette_off};

// --- belly and arms --------------------------------------------------------------------------------------------------

constexpr Step every_quad = draw_quads({0, 1, 2, 3});
// Only loads the vertices. The including list sets colours or textures and draws the quads before
// it loads an elbow, which takes the same places.
constexpr Step belly[]{in_place, sync, load(Strip::belly)};
// The texture must be set beforehand and serves both arms; nothing but vertices changes between
// them, so no sync is needed.
constexpr Step both_arms[]{load(Strip::right_elbow), every_quad, load(Strip::left_elbow), every_quad};
// The colour has to be set between belly and this, as dark_belly does. Ends in textured mode,
// ready for the arms.
constexpr Step after_belly[]{untextured, draw, sync, textured, sync};
constexpr Step dark_belly[]{all(belly), colour(0x0E0D0EFF), all(after_belly)};
constexpr Step coloured_arms[]{wear(rgba16(32, 8, repeated(5)), own(4)), all(both_arms)};
// For lists whose belly wears a palette: the arms are in rgba16, so the last quads must be
// finished and the lookup off before their texture is used.
constexpr Step coloured_arms_last[]{sync, palette_off, sync, all(coloured_arms)};
// Takes the colour that was set last, so a list must give one after the belly's, or the arms would
// get that one.
constexpr Step dyed_arms[]{dyed, wear(i8(32, 8, repeated(5)), own(4)), all(both_arms), sync, textured, palette_off};

constexpr TileAxis reflected_belly = reflected(4);
// This and the next two only set the texture; the list says afterwards which quads wear it, and
// syncs before the next.
constexpr Step belly_right[]{wear(ci4(16, 4, reflected_belly), own(8)), small_palette(own(9))};
constexpr Step belly_front[]{wear(ci4(16, 4), own(10)), small_palette(own(11))};
constexpr Step belly_left[]{wear(ci4(16, 4, reflected_belly), own(14)), small_palette(own(15))};
/// The palette's texture that is loaded, reflected from now on.
constexpr Step reflect = plain(set_tile(0, {.format = colour_index, .size = bits_4, .row = 1, .s = reflected(4)}));

constexpr Step ordinary_arms[]{all(dark_belly), all(coloured_arms)};
// Differs from the ordinary arms only in taking the first figure's image instead of one by kind.
constexpr Step arms_34[]{all(dark_belly), wear(rgba16(32, 8, repeated(5)), shared(4)), all(both_arms)};
constexpr Step arms_51[]{all(belly), colour(0x161614FF), all(after_belly), all(coloured_arms)};
constexpr Step arms_58[]{all(belly), colour(0x4C4C4CFF), all(after_belly), all(coloured_arms)};
constexpr Step arms_38[]{all(dark_belly), colour(0xFFFFFFFF), all(dyed_arms)};
constexpr Step arms_39[]{all(dark_belly), colour(0x1F2C4CFF), all(dyed_arms)};
// Each arm has its own texture and palette, tables 4 and 5 for the right and 6 and 7 for the left,
// so the arms are drawn one at a time with a sync between them.
constexpr Step arms_43[]{all(dark_belly),
                         palette_on,
                         wear(ci4(32, 8), own(4)),
                         small_palette(own(5)),
                         load(Strip::right_elbow),
                         every_quad,
                         sync,
                         wear(ci4(32, 8), own(6)),
                         small_palette(own(7)),
                         load(Strip::left_elbow),
                         every_quad,
                         sync,
                         palette_off};
constexpr Step arms_in_16_colours[]{palette_on, wear(ci4(32, 8), own(4)), small_palette(own(5)), all(both_arms), sync,
                                    palette_off};
constexpr Step arms_53[]{all(dark_belly), all(arms_in_16_colours)};
// A row of 20 half-byte texels is 10 bytes and doesn't fill whole 64-bit words, hence part_of for
// the middle texture.
constexpr Step arms_44[]{all(belly),
                         palette_on,
                         all(belly_right),
                         draw_quads({0}),
                         sync,
                         wear(part_of(20, ci4(20, 4)), own(10)),
                         small_palette(own(11)),
                         draw_quads({1, 3}),
                         all(coloured_arms_last)};
// The second quad uses the texture already loaded: only the tile is set anew, without reflection.
// Its row stays 1, as 16 texels of 4 bits are one 64-bit word.
constexpr Step arms_45[]{all(belly),
                         dyed,
                         colour(0xAA9171FF),
                         wear(i4(16, 4, reflected_belly), own(8)),
                         draw_quads({0}),
                         sync,
                         plain(set_tile(0, {.format = grey, .size = bits_4, .row = 1})),
                         draw_quads({1}),
                         sync,
                         wear(part_of(22, i4(22, 8)), own(10)),
                         draw_quads({2, 3}),
                         sync,
                         textured,
                         sync,
                         all(coloured_arms)};
constexpr Step arms_46[]{all(belly),
                         palette_on,
                         wear(ci4(16, 8, reflected_belly), own(8)),
                         small_palette(own(9)),
                         draw_quads({0}),
                         sync,
                         wear(ci4(16, 8), own(10)),
                         small_palette(own(11)),
                         draw_quads({1, 2}),
                         sync,
                         wear(ci4(16, 8, reflected_belly), own(14)),
                         small_palette(own(15)),
                         draw_quads({3}),
                         all(coloured_arms_last)};
constexpr Step arms_47[]{all(belly),
                         wear(rgba16(32, 8), own(8)),
                         draw_quads({0}),
                         sync,
                         wear(rgba16(16, 8), own(10)),
                         draw_quads({3}),
                         sync,
                         wear(rgba16(32, 8), own(14)),
                         draw_quads({2}),
                         sync,
                         palette_on,
                         wear(ci4(8, 4), own(12)),
                         small_palette(own(13)),
                         draw_quads({1}),
                         palette_on,
                         all(belly_front),
                         draw_quads({0, 1}),
                         sync,
                         all(belly_right),
                         draw_quads({2}),
                         sync,
                         all(belly_left),
                         draw_quads({3}),
                         all(coloured_arms_last)};
// The belly's lookup is turned off and the arms turn it on again, since arms_in_16_colours is
// complete in itself and also serves arms_53.
constexpr Step arms_48[]{all(belly),
                         palette_on,
                         all(belly_front),
                         draw_quads({0, 1}),
                         sync,
                         all(belly_right),
                         draw_quads({2, 3}),
                         sync,
                         palette_off,
                         sync,
                         all(arms_in_16_colours)};
constexpr Step arms_49[]{all(belly),
                         dyed,
                         colour(0xFFFFFFFF),
                         wear(i4(16, 4, reflected_belly), own(8)),
                         draw_quads({0}),
                         sync,
                         wear(part_of(20, i4(20, 4)), own(10)),
                         draw_quads({1, 2}),
                         sync,
                         wear(i4(16, 4, reflected_belly), own(14)),
                         draw_quads({3}),
                         sync,
                         textured,
                         sync,
                         all(coloured_arms)};
// One image serves the whole belly: quads 0 and 1 show it plainly, and reflect then changes just
// the tile, so that 2 and 3 show it mirrored without another load.
constexpr Step arms_50[]{all(belly), palette_on, wear(ci4(16, 4), own(8)), small_palette(own(9)),  draw_quads({0, 1}),
                         sync,       reflect,    draw_quads({2, 3}),       all(coloured_arms_last)};
// A single texture covers all four quads of the belly, so the ready list draws them at once.
constexpr Step arms_52[]{
    all(belly),  palette_on, wear(ci4(16, 8, reflected_belly), own(8)), small_palette(own(9)), draw, sync,
    palette_off, sync,       wear(rgba16(32, 16, repeated(5)), own(4)), all(both_arms)};
constexpr Step arms_54[]{
    all(belly), palette_on,      all(belly_front), draw_quads({0, 1}),     sync, all(belly_right), draw_quads({2}),
    sync,       all(belly_left), draw_quads({3}),  all(coloured_arms_last)};
// Here reflect works on the texture of table 14, the last one loaded, and not on that of table 8;
// moving it before that load would undo its effect.
constexpr Step arms_57[]{all(belly),
                         palette_on,
                         wear(ci4(16, 8, reflected_belly), own(8)),
                         small_palette(own(9)),
                         draw_quads({0}),
                         sync,
                         wear(ci4(16, 4), own(14)),
                         small_palette(own(15)),
                         draw_quads({1, 2}),
                         sync,
                         reflect,
                         draw_quads({3}),
                         all(coloured_arms_last)};

// --- by kind ---------------------------------------------------------------------------------------------------------

struct Look {
    // The defaults matter: a kind that names only its arms keeps the ordinary legs.
    std::span<const Step> legs = ordinary_legs, arms = ordinary_arms;
};
// Legs and arms are chosen apart, so kinds can share one half: 44, 46 and 48 have the same legs,
// and 54, 55 and 56 the same arms. Kinds that aren't listed are ordinary in both.
Look look_of(u8 kind) {
    switch (kind) {
    case 34:
    case 37: return {.arms = arms_34};
    case 38: return {legs_38, arms_38};
    case 39: return {.arms = arms_39};
    case 43: return {.arms = arms_43};
    case 44: return {legs_44, arms_44};
    case 45: return {legs_45, arms_45};
    case 46: return {legs_44, arms_46};
    case 47: return {legs_47, arms_47};
    case 48: return {legs_44, arms_48};
    case 49: return {legs_49, arms_49};
    case 50: return {legs_50, arms_50};
    case 51: return {legs_51, arms_51};
    case 52: return {legs_52, arms_52};
    case 53: return {legs_53, arms_53};
    case 54: return {legs_38, arms_54};
    case 55: return {legs_55, arms_54};
    case 56: return {legs_56, arms_54};
    case 57: return {legs_57, arms_57};
    case 58: return {legs_51, arms_58};
    default: return {};
    }
}

// --- the commands ----------------------------------------------------------------------------------------------------

u32 address_of_image(const Character& owner, Image image) {
    // A fixed offset goes before any table, and like the tables' own offsets it counts from where
    // the owner's file lies in memory.
    if (image.fixed != 0) return owner.segment_9 + image.fixed;
    const StripImageTable& table = strip_images[image.table];
    // Entry 0 goes with the first resident figure's file, whoever the owner is; otherwise the
    // entry is the owner's kind, counted from the first kind with strips. A smaller kind would
    // give a place before the table.
    return image.is_shared ? resident_a_ptr[0] + table.offsets[0]
                           : owner.segment_9 + table.offsets[owner.kind - first_kind_with_strips];
}

void load_texture(const Texture& look, u32 image) {
    // Despite its name it counts units of the given bits in a row. The size is 0 for 4 bits, 1 for
    // 8 and 2 for 16, so 64 texels of 4 bits are 256 bits: 4 units of 64 or 16 units of 16.
    const auto texels_in_row = [&](u32 bits) { return look.width * (4u << look.size) / bits; };
    // Tile bounds are in quarters of a texel and include the last one: a width of 64 gives 63 * 4
    // = 252.
    const DisplayCommand shown = tile_size(0, 0, 0, (look.width - 1) * 4, (look.height - 1) * 4);
    if (look.whole_width != 0) { // half bytes are loaded as bytes
        // In 64-bit words of texture memory: 16 bytes, room for 32 half-byte texels. For a width
        // of 20 the image is 10 bytes wide, and the load runs to 19 * 2 = 38 quarters, which is
        // within byte 9, the last.
        constexpr u32 row = 2;
        append(main_gfx_pointer,
               {texture_image(look.format, bits_8, look.whole_width / 2, image),
                set_tile(loading_tile, {.format = look.format, .size = bits_8, .row = row}), load_sync(),
                load_tile(0, 0, (look.width - 1) * 2, (look.height - 1) * 4), pipe_sync(),
                set_tile(0, {.format = look.format, .size = look.size, .row = row}), shown});
        return;
    }
    // A row narrower than one word gives 0, as 8 texels of 4 bits do; the maximum with 1 below
    // then keeps the division from failing.
    const u32 row = texels_in_row(64);
    // The block is moved in units of 16 bits, whatever the texels are, and shown with their true
    // size afterwards. The step tells the chip when a row ends: it adds up to 2048 per row, so a
    // row of 4 words takes 2048 / 4 = 512 for each.
    append(main_gfx_pointer,
           {texture_image(look.format, bits_16, 1, image),
            set_tile(loading_tile, {.format = look.format, .size = bits_16, .row = 0, .s = look.s, .t = look.t}),
            load_sync(), load_block(texels_in_row(16) * look.height, 2048 / std::max(row, 1u)), pipe_sync(),
            set_tile(0, {.format = look.format, .size = look.size, .row = std::max(row, 1u), .s = look.s, .t = look.t}),
            shown});
}

void load_colours(u32 count, u32 image) {
    // The palette goes to word 256, the upper half of texture memory, where the chip looks for it.
    // The texels of a colour-index texture must therefore fit into the lower 2048 bytes; 64 by 16
    // at 8 bits takes 1024. Loading either leaves the other in place.
    append(main_gfx_pointer, {texture_image(rgba, bits_16, 1, image), tile_sync(),
                              set_tile(loading_tile, {.format = rgba, .size = bits_4, .row = 0, .place = 256}),
                              load_sync(), gfx::load_palette(count), pipe_sync()});
}

// Appends a step's commands to the main display list. Nothing is drawn yet, so the order of the
// steps is the order in which the chip will see them.
void take(const Character& owner, const StripSlot& slot, const Step& step) {
    switch (step.kind) {
    case Step::command: return append(main_gfx_pointer, {step.plain});
    // The command refers to the drawn copy, which has to stay as it is until the chip has read the
    // list. Each strip fills the same 16 places.
    case Step::vertices: return append(main_gfx_pointer, {load_vertices(slot.drawn[step.number].vertices, 16)});
    case Step::quads:
        for (u32 quad = 0; quad < 4; ++quad) {
            // Four vertices in a row make a quad, split from its first corner: quad 2 begins at 8
            // and gives the triangles 8, 9, 10 and 8, 10, 11.
            const u32 v = 4 * quad;
            if (step.number >> quad & 1) append(main_gfx_pointer, {triangles(v, v + 1, v + 2, v, v + 2, v + 3)});
        }
        return;
    case Step::texture: return load_texture(step.look, address_of_image(owner, step.image));
    case Step::palette: return load_colours(step.number ? step.number : 256, address_of_image(owner, step.image));
    case Step::other_steps:
        // Goes as deep as the lists are nested, for example from legs_57 by way of legs_52 and
        // hips_in_256_colours to right_hip. It comes to an end because an array can include only
        // those declared before it.
        for (const Step& one : step.steps) take(owner, slot, one);
    }
}

s32 draw_strips(const Character& owner, std::span<const Step> steps, std::initializer_list<Strip::Number> strips) {
    // Without a slot there are no vertices: nothing is copied or appended, and the caller gets -2
    // instead of 0.
    if (owner.strip_slot == -1) return -2;
    const StripSlot& slot = strip_slots[u32(owner.strip_slot)];
    // Only the strips of this half are copied. The list is read later, so posing the strips anew
    // afterwards doesn't change what it draws.
    for (const Strip::Number strip : strips)
        tex3d_copy_vertices(slot.posed[strip].vertices, slot.drawn[strip].vertices, 16);
    for (const Step& step : steps) take(owner, slot, step);
    return 0;
}

} // namespace

// Legs only; the upper half takes a call of its own, and each call copies just the strips that it
// draws.
s32 tex3d_build_display_list(Ptr<Character> owner) {
    return draw_strips(*owner, look_of(owner->kind).legs,
                       {Strip::right_hip, Strip::right_knee, Strip::left_hip, Strip::left_knee});
}
// Draws the belly and both arms, not the legs, whatever its name suggests. It sets its own matrix
// and doesn't depend on the legs having been drawn.
s32 tex3d_build_display_list_full(Ptr<Character> owner) {
    return draw_strips(*owner, look_of(owner->kind).arms, {Strip::belly, Strip::right_elbow, Strip::left_elbow});
}

extern const std::span<const RoutineEntry> strip_drawing_routines{
    routines<tex3d_build_display_list, tex3d_build_display_list_full>};

} // namespace game
