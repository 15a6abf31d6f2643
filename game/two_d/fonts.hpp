/// The fonts, and how their glyphs get into a text's image. What would lie beyond the image isn't drawn.
#pragma once

#include "game/two_d/text.hpp"

namespace game {

// --- glyphs ----------------------------------------------------------------------------------------------------------

/// In the record's outline colour, only the letter's shadow.
void glyph_draw_8x8(Ptr<TextRecord> record, s32 x, s32 y, u8 character, u8 colour);
GUEST_ROUTINE(0x8007BD28, glyph_draw_8x8);
/// For characters that the small font hasn't: kana and small letters.
void glyph_draw_8x8_alt(Ptr<TextRecord> record, s32 x, s32 y, u8 character, u8 colour);
GUEST_ROUTINE(0x8007BC20, glyph_draw_8x8_alt);
/// A character of a controller pak's file name. Returns its width.
s32 glyph_draw_name_char(Ptr<TextRecord> record, s32 x, s32 y, u8 code, u8 colour);
GUEST_ROUTINE(0x8007BE64, glyph_draw_name_char);

void glyph_draw_digit6(Ptr<TextRecord> record, s32 x, s32 y, u8 character);
GUEST_ROUTINE(0x8007BF88, glyph_draw_digit6);
void glyph_draw_digit10(Ptr<TextRecord> record, s32 x, s32 y, u8 character); // and the colon
GUEST_ROUTINE(0x8007C02C, glyph_draw_digit10);
void glyph_draw_digit11(Ptr<TextRecord> record, s32 x, s32 y, u8 character);
GUEST_ROUTINE(0x8007C62C, glyph_draw_digit11);
void glyph_draw_16(Ptr<TextRecord> record, s32 x, s32 y, u8 character);
GUEST_ROUTINE(0x8007C580, glyph_draw_16);

/// Returns how far the next glyph stands from this one. 15 is the brightest level.
s32 glyph_draw_proportional(Ptr<TextRecord> record, s32 x, s32 y, u8 character, u8 next, s32 level);
GUEST_ROUTINE(0x8007C2F8, glyph_draw_proportional, glyph_draw_prop);

void glyph_draw_kanji(Ptr<TextRecord> record, s32 x, s32 y, s32 glyph, u8 colour);
GUEST_ROUTINE(0x8007BAD8, glyph_draw_kanji);
enum : u16 { no_glyph = 0xFFFF };
u16 sjis_glyph_index(Ptr<u8> character); // of two bytes
GUEST_ROUTINE(0x8007C6D0, sjis_glyph_index);

// --- the proportional font's measures --------------------------------------------------------------------------------

/// -1 when the font hasn't the character.
s32 proportional_glyph_index(u8 character);
GUEST_ROUTINE(0x8007C0E0, proportional_glyph_index, prop_glyph_index);
s32 proportional_glyph_width(s32 glyph, u8 next);
GUEST_ROUTINE(0x8007C170, proportional_glyph_width, prop_glyph_width);
s32 char_width(u8 character, u8 next);
GUEST_ROUTINE(0x8007C1F4, char_width);

// --- the fonts' images -----------------------------------------------------------------------------------------------

/// Glyphs side by side.
template <u32 Address, u32 Width, u32 Height, gfx::TexelSize Size> struct Font {
    static constexpr u32 address = Address, width = Width, height = Height;
    static constexpr gfx::TexelSize texel_size = Size;
    static constexpr u32 bytes = Width * Height / (Size == gfx::bits_4 ? 2 : 1);
};

// Letters, digits, and then the characters of a list. Their texels are grey and alpha, half a byte each.
inline constexpr Font<0x8010A0B0, 54 * 8, 8, gfx::bits_8> small_font;
inline constexpr GlobalText<0x8010B008, 20> small_font_signs;
/// 16 rows of 16 glyphs. The list's first character is the fifth glyph; kana begin behind the list.
inline constexpr Font<0x802DC7B0, 16 * 8, 16 * 8, gfx::bits_8> alternate_small_font;
inline constexpr GlobalText<0x8010AFE8, 32> alternate_small_font_signs;

// Letters, digits, and then the characters of a list, each as wide as its measures tell.
inline constexpr Font<0x80238D78, 296, 12, gfx::bits_4> proportional_font;
inline constexpr GlobalText<0x8010B01C, 24> proportional_font_signs;
union GlyphMeasures {
    u8 bytes[4];
    Field<0, u8> width;
    Field<2, s8> tightening;
    Field<3, s8> tightening_before_t; // and before V, W and Y
};
inline constexpr GlobalArray<0x8010AE30, GlyphMeasures, 57> proportional_font_measures;

// Digits only.
inline constexpr Font<0x8010A010, 10 * 6, 5, gfx::bits_4> tiny_digits_font;
inline constexpr Font<0x80109928, 11 * 10, 16, gfx::bits_8> tall_digits_font; // and a colon
inline constexpr Font<0x80239D98, 10 * 11, 12, gfx::bits_8> medium_digits_font;
inline constexpr Font<0x802395E8, 10 * 16, 24, gfx::bits_4> large_digits_font;
inline constexpr GlobalArray<0x80239D70, u16, 16> large_digits_palette;

/// A bit for each texel, row after row without gaps.
union WideGlyph {
    u8 bytes[18];
    Array<0, u8, 18> bits;
};
inline constexpr GlobalArray<0x8022D0F0, WideGlyph, 869> wide_glyphs;
inline constexpr GlobalArray<0x80230E0C, u16, 870> wide_glyph_codes;

} // namespace game
