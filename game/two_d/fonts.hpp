/// The fonts, and how their glyphs get into a text's image. What would lie beyond the image isn't drawn.
#pragma once

#include "game/two_d/text.hpp"

namespace game {

// --- glyphs ----------------------------------------------------------------------------------------------------------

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
void glyph_draw_digit10(Ptr<TextRecord> record, s32 x, s32 y, u8 character);
GUEST_ROUTINE(0x8007C02C, glyph_draw_digit10);
void glyph_draw_digit11(Ptr<TextRecord> record, s32 x, s32 y, u8 character);
GUEST_ROUTINE(0x8007C62C, glyph_draw_digit11);
void glyph_draw_16(Ptr<TextRecord> record, s32 x, s32 y, u8 character);
GUEST_ROUTINE(0x8007C580, glyph_draw_16);

/// Returns how far the next glyph stands from this one. Levels go up to 15.
s32 glyph_draw_prop(Ptr<TextRecord> record, s32 x, s32 y, u8 character, u8 next, s32 level);
GUEST_ROUTINE(0x8007C2F8, glyph_draw_prop);

void glyph_draw_kanji(Ptr<TextRecord> record, s32 x, s32 y, s32 glyph, u8 colour);
GUEST_ROUTINE(0x8007BAD8, glyph_draw_kanji);
enum : u16 { no_glyph = 0xFFFF };
u16 sjis_glyph_index(Ptr<char> character); // of two bytes
GUEST_ROUTINE(0x8007C6D0, sjis_glyph_index);

// --- the proportional font's measures --------------------------------------------------------------------------------

/// -1 when the font hasn't the character.
s32 prop_glyph_index(u8 character);
GUEST_ROUTINE(0x8007C0E0, prop_glyph_index);
s32 prop_glyph_width(s32 glyph, u8 next);
GUEST_ROUTINE(0x8007C170, prop_glyph_width);
s32 char_width(u8 character, u8 next);
GUEST_ROUTINE(0x8007C1F4, char_width);

union GlyphMeasures {
    u8 bytes[4];
    Field<0, u8> width;
    Field<2, s8> tightening;
    Field<3, s8> tightening_before_t; // and before V, W and Y
};

} // namespace game
