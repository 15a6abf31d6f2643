/*
 * Writes glyphs texel by texel into the image of a text record's sprite. Most of the drawing
 * routines find a glyph's column in a font and hand it to draw, together with a function that
 * decides how the font's texel and the one already there are combined; kanji are written from bit
 * patterns instead. The routines for the proportional font also tell how far to move on, so a
 * caller passes the next character too. A character that a digit font or the proportional font
 * lacks leaves the image as it was.
 */
#include "game/two_d/fonts.hpp"

#include "game/system/controller_paks.hpp"
#include "game/text/decimal_text.hpp"
#include "game/text/strings.hpp"
#include "game/two_d/texels.hpp"

#include <algorithm>

namespace game {
namespace {

template <class F> Image image_of(F) { return {Ptr<u8>(F::address), s32(F::width), s32(F::height), F::texel_size}; }

struct Glyph {
    s32 column, width, height;
    s32 row = 0;
};

/// Draws a glyph; `mix` makes the new texel from what is there and the font's.
void draw(Ptr<TextRecord> record, s32 x, s32 y, const Image& font, const Glyph& glyph, auto mix) {
    const Image image(*record->sprite);
    for (s32 row = 0; row < glyph.height; ++row)
        for (s32 column = 0; column < glyph.width; ++column)
            image.put(x + column, y + row,
                      mix(image.get(x + column, y + row), font.get(glyph.column + column, glyph.row + row)));
}

constexpr auto replace = [](u8, u8 texel) { return texel; };

void draw_digit(Ptr<TextRecord> record, s32 x, s32 y, auto font, s32 width, u8 character, auto mix) {
    // Other characters draw nothing. Since all digits of a font are equally wide, '7' in a font of
    // ten texels a digit begins at column 70.
    if (!is_digit(char(character))) return;
    draw(record, x, y, image_of(font), {(character - '0') * width, width, s32(font.height)}, mix);
}

/// The character's place in a list of signs, or -1.
s32 sign_index(u8 character, Ptr<char> signs) {
    // Zero ends the list and isn't one of its signs, so it is never looked up.
    const Ptr<char> sign = character == 0 ? Ptr<char>() : find_char(signs, char(character));
    return sign ? sign - signs : -1;
}

/// Letters first, then digits, then the signs; -1 for others.
s32 glyph_index(u8 character, Ptr<char> signs) {
    // 'C' gives 2, '7' gives 26 + 7 = 33, and the third sign of the list gives 38.
    if (character >= 'A' && character <= 'Z') return character - 'A';
    if (is_digit(char(character))) return 26 + character - '0';
    const s32 sign = sign_index(character, signs);
    return sign < 0 ? -1 : 36 + sign;
}

void draw_small(Ptr<TextRecord> record, s32 x, s32 y, const Image& font, s32 column, s32 row, u8 colour) {
    constexpr u8 alpha = 0x0F;
    // The low half of a texel is its alpha. In the outline colour the grey half is masked away, so
    // 0xFF becomes 0x0F, a black texel. Since the result is or'ed into the image, a letter drawn
    // over its shadow still comes out bright: 0x0F | 0xFF is 0xFF.
    const u8 mask = colour == record->outline ? alpha : 0xFF;
    draw(record, x, y, font, {column * 8, 8, 8, row * 8}, [=](u8 old, u8 texel) { return u8(old | (texel & mask)); });
}

} // namespace

void glyph_draw_8x8(Ptr<TextRecord> record, s32 x, s32 y, u8 character, u8 colour) {
    const s32 glyph = glyph_index(character, small_font_signs);
    if (glyph < 0) glyph_draw_8x8_alt(record, x, y, character, colour);
    else draw_small(record, x, y, image_of(small_font), glyph, 0, colour);
}

void glyph_draw_8x8_alt(Ptr<TextRecord> record, s32 x, s32 y, u8 character, u8 colour) {
    constexpr u8 first_sign = 4, signs_to_kana = 0x6F;
    const s32 sign = sign_index(character, alternate_small_font_signs);
    // The sum wraps within a byte: character 0xB1 gives 0x120, thus glyph 0x20, which is row 2,
    // column 0. A small 'a', 0x61, gives 0xD0, row 13.
    const u8 glyph = u8(sign < 0 ? character + signs_to_kana : first_sign + sign);
    draw_small(record, x, y, image_of(alternate_small_font), glyph % 16, glyph / 16, colour);
}

s32 glyph_draw_name_char(Ptr<TextRecord> record, s32 x, s32 y, u8 code, u8 colour) {
    const Local<u8> codes;
    const Local<char, 2> text; // a kana may have a mark
    *codes = code;
    convert_name_chars(codes, text, 1);
    glyph_draw_8x8(record, x, y, u8(text[0]), colour);
    // Without a mark the second character is zero. A mark is drawn from x + 6, over the last two
    // columns of the letter's cell, which does no harm because small glyphs are or'ed into the
    // image.
    if (text[1] == 0) return 8;
    glyph_draw_8x8(record, x + 6, y, u8(text[1]), colour);
    return 10;
}

void glyph_draw_digit6(Ptr<TextRecord> record, s32 x, s32 y, u8 character) {
    draw_digit(record, x, y, tiny_digits_font, 6, character, replace);
}
void glyph_draw_digit10(Ptr<TextRecord> record, s32 x, s32 y, u8 character) {
    // The colon stands behind the ten digits, at column 10 * 10.
    if (character == ':') draw(record, x, y, image_of(tall_digits_font), {100, 10, 16}, replace);
    else draw_digit(record, x, y, tall_digits_font, 10, character, replace);
}
void glyph_draw_digit11(Ptr<TextRecord> record, s32 x, s32 y, u8 character) {
    // Texts of wide characters have these digits too, but only half a byte for each texel.
    if (record->sprite->texel_size == gfx::bits_8) draw_digit(record, x, y, medium_digits_font, 11, character, replace);
    else
        draw_digit(record, x, y, medium_digits_font, 11, character,
                   [colour = record->colour.value()](u8, u8 texel) { return texel & 8 ? colour : u8(0); });
}
void glyph_draw_16(Ptr<TextRecord> record, s32 x, s32 y, u8 character) {
    draw_digit(record, x, y, large_digits_font, 16, character, replace);
}

s32 glyph_draw_proportional(Ptr<TextRecord> record, s32 x, s32 y, u8 character, u8 next, s32 level) {
    const s32 glyph = proportional_glyph_index(character);
    if (glyph < 0) return 0;
    s32 column = 0;
    // Glyphs differ in width, so a glyph's column is the sum of all widths before it: for 'C'
    // those of 'A' and 'B'.
    for (s32 i = 0; i < glyph; ++i) column += proportional_font_measures[u32(i)].width;

    constexpr s32 brightest = 15, darkest = 3; // so that an outline can be seen
    draw(record, x, y, image_of(proportional_font),
         {column, proportional_font_measures[u32(glyph)].width, s32(proportional_font.height)},
         [=](u8 old, u8 texel) -> u8 {
             // An empty texel keeps what is there, and the brighter of old and new wins, so
             // neighbours may overlap. At level 5 a texel of 15 becomes 5, while one of 4 would
             // become 1 and is raised to 3.
             if (texel == 0) return old;
             return u8(std::max<s32>(old, std::max(texel * level / brightest, darkest)));
         });
    return proportional_glyph_width(glyph, next);
}

void glyph_draw_kanji(Ptr<TextRecord> record, s32 x, s32 y, s32 glyph, u8 colour) {
    constexpr s32 size = 12;
    constexpr u8 white = 0xFF, shadow = 0x0F;
    const Image image(*record->sprite);
    // Images of half bytes take the colour as it is; in others the colour only chooses between
    // shadow and white.
    const u8 texel = image.texel_size == gfx::bits_4 ? colour : colour == record->outline ? shadow : white;
    const Ptr<u8> bits = wide_glyphs[u32(glyph)].bits;
    // The highest bit comes first. Bit 13 is 0x04 of byte 1 and belongs to column 1 of row 1.
    // Clear bits leave the image alone.
    for (s32 i = 0; i < size * size; ++i)
        if (bits[i / 8] & 0x80 >> i % 8) image.put(x + i % size, y + i / size, texel);
}

u16 sjis_glyph_index(Ptr<u8> character) {
    const u16 code = u16(character[0] << 8 | character[1]);
    for (u32 i = 0; i < wide_glyph_codes.count; ++i)
        if (wide_glyph_codes[i] == code) return u16(i);
    // glyph_draw_kanji doesn't check its index, so this value has to be sorted out before it gets
    // there.
    return no_glyph;
}

s32 proportional_glyph_index(u8 character) { return glyph_index(character, proportional_font_signs); }

s32 proportional_glyph_width(s32 glyph, u8 next) {
    if (glyph < 0) return 0;
    const GlyphMeasures& measures = proportional_font_measures[u32(glyph)];
    // These letters leave room at their lower left, so they have a tightening of their own.
    const bool leans = next == 'T' || next == 'V' || next == 'W' || next == 'Y';
    return measures.width - (leans ? measures.tightening_before_t : measures.tightening);
}

s32 char_width(u8 character, u8 next) {
    // The space is answered before the font is asked, so it is four texels wide whatever follows.
    return character == ' ' ? 4 : proportional_glyph_width(proportional_glyph_index(character), next);
}

extern const std::span<const RoutineEntry> font_routines{
    routines<glyph_draw_8x8, glyph_draw_8x8_alt, glyph_draw_name_char, glyph_draw_digit6, glyph_draw_digit10,
             glyph_draw_digit11, glyph_draw_16, glyph_draw_proportional, glyph_draw_kanji, sjis_glyph_index,
             proportional_glyph_index, proportional_glyph_width, char_width>};

} // namespace game
