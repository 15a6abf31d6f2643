/*
 * Draws the game's fonts and encodes them as the texels each sheet needs. Characters become
 * shapes, in_cells() or a running width places them, drawn() turns them into a mask as large as
 * the font's sheet, and the last step packs the cover as white with or without a shadow, grey,
 * palette entries or single bits. Measures, signs and two-byte codes are written by separate
 * functions, which must go through the characters in the same order as the images.
 */
#include "cartridge/fonts.hpp"

#include "cartridge/art/screen_letters.hpp"
#include "cartridge/art/textures.hpp"
#include "game/two_d/fonts.hpp"

#include <algorithm>
#include <cmath>

namespace cartridge {
namespace {

using art::Mask, art::ScreenLetters, art::grey, art::halves;

// The order gives each glyph its number in the small and proportional sheets: A is 0, the digit 0
// is 26 and the first sign is 36.
constexpr std::string_view letters_and_digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789", digits = "0123456789";
constexpr std::string_view signs = ".,!?':-+/()&%*\"=#;", alternate_signs = "<>[]_";

// --- sheets of glyphs ------------------------------------------------------------------------------------------------

struct Cell {
    int width, height;
    int top = 0; // of the capitals
};

/// Each character in the middle of its cell.
art::Shape in_cells(std::string_view text, const Cell& cell, const ScreenLetters& font, int first_cell = 0,
                    int columns = 1000) {
    art::Shape all;
    for (const char c : text) {
        // Cells are counted along the rows: with 16 columns, cell 21 lies in row 1, column 5.
        // Halving in whole numbers leaves an odd spare texel on the right.
        const int left = first_cell % columns * cell.width + (cell.width - width_of(c, font)) / 2;
        const int top = first_cell / columns * cell.height + cell.top;
        add(all, moved(letter(c, font), {float(left), float(top)}));
        ++first_cell;
    }
    return all;
}

template <class Font> Mask drawn(const Font&, const art::Shape& shape) {
    return art::Picture(Font::width, Font::height).mask(shape);
}

constexpr ScreenLetters small_letters{.height = 7, .width = 7, .stem = 1.7f, .bar = 1, .round = 1.8f, .widest = 7};

int level(float cover) { return int(std::lround(cover * 15)); }

/// A byte for each texel: white, and as opaque as it is covered.
Bytes white(const Mask& mask) {
    Bytes texels;
    // An uncovered texel becomes 0 rather than 0xF0. Half cover gives level 8 and the byte 0xF8.
    for (const float cover : mask.cover) texels.push_back(level(cover) == 0 ? u8(0) : u8(0xF0 | level(cover)));
    return texels;
}

/// The same with a shadow below each letter on the right, so that it can be read on any ground.
Bytes white_with_shadow(const Mask& mask) {
    constexpr float depth = 0.6f;
    Bytes texels;
    for (int y = 0; y < mask.height; ++y)
        for (int x = 0; x < mask.width; ++x) {
            const size_t i = size_t(y * mask.width + x);
            const float letter = mask.cover[i];
            // The shadow is the cover of the texel above on the left. The first row and column
            // have none, as the index would fall outside the mask or into another row.
            const float shadow = x == 0 || y == 0 ? 0 : depth * mask.cover[i - size_t(mask.width) - 1];
            const float opaque = letter + (1 - letter) * shadow;
            // The letter lies over its shadow. A letter of 0.5 beside a full neighbour has shadow
            // 0.6, opacity 0.8 and light 0.625, so the byte is 0x9C. Testing for level 0 first
            // avoids dividing 0 by 0.
            texels.push_back(level(opaque) == 0 ? u8(0) : u8(level(letter / opaque) << 4 | level(opaque)));
        }
    return texels;
}

// --- the proportional font -------------------------------------------------------------------------------------------

constexpr ScreenLetters proportional_letters{.height = 8, .width = 6, .stem = 1.6f, .bar = 1, .round = 1.8f};
constexpr int proportional_top = 1, gap = 1;

// --- the large digits ------------------------------------------------------------------------------------------------

/// From dark to bright. Two-byte characters are written in colour 2 and outlined in colour 6; 0 is transparent.
constexpr int shades[]{6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 1, 3, 4, 5, 2};
constexpr int brightest = int(std::size(shades)) - 1;

// --- two-byte characters ---------------------------------------------------------------------------------------------

struct WideLetters {
    // The characters of a text have consecutive codes from this one on: the digit 3 is 0x824F + 3
    // = 0x8252.
    u16 first_code;
    std::string_view text;
};
// Images and codes are written in two walks over this table, so the n-th image belongs to the n-th
// code.
constexpr WideLetters wide[]{
    {0x824F, digits},
    {0x8260, letters_and_digits.substr(0, 26)},
    {0x8281, "abcdefghijklmnopqrstuvwxyz"},
    {0x8143, ","},
    {0x8144, "."},
    {0x8146, ":;?!"},
    {0x815E, "/"},
    {0x8166, "'"},
    {0x8169, "("},
    {0x816A, ")"},
    {0x817B, "+-"},
    {0x8181, "="},
    {0x8193, "%#&*"},
};

void put_halfword(Bytes& bytes, u16 value) {
    bytes.push_back(u8(value >> 8));
    bytes.push_back(u8(value));
}

} // namespace

Bytes small_font_image() {
    return white_with_shadow(
        drawn(game::small_font, in_cells(std::string(letters_and_digits) + std::string(signs), {8, 8}, small_letters)));
}

Bytes alternate_small_font_image() {
    constexpr Cell cell{8, 8}, low_cell{8, 8, 2};
    constexpr int columns = 16, first_sign = 4;
    // The sum wraps at 256: 'a' goes to cell 97 + 111 = 208, while 0xA6 gives 277 and goes to cell
    // 21.
    constexpr auto place_of = [](int code) { return u8(code + 0x6F); };
    constexpr ScreenLetters low_kana{.height = 5, .width = 5, .stem = 1.4f, .bar = 1, .round = 1};

    art::Shape all = in_cells(alternate_signs, cell, small_letters, first_sign, columns);
    add(all, in_cells("abcdefghijklmnopqrstuvwxyz", cell, small_letters, place_of('a'), columns));
    // Kana, as names of files on controller paks may have them. Nine of them also exist in small.
    add(all, in_cells("\xA6", cell, small_letters, place_of(0xA6), columns));
    // These nine fill cells 22 to 30, right before 0xB0 in cell 31. Set 2 lower, a letter 5 high
    // ends on the same line as one 7 high.
    add(all, in_cells("\xB1\xB2\xB3\xB4\xB5\xD4\xD5\xD6\xC2", low_cell, low_kana, place_of(0xA7), columns));
    std::string kana;
    for (int code = 0xB0; code <= 0xDF; ++code) kana += char(code);
    add(all, in_cells(kana, cell, small_letters, place_of(0xB0), columns));
    return white_with_shadow(drawn(game::alternate_small_font, all));
}

Bytes tiny_digits_image() {
    constexpr ScreenLetters font{.height = 5, .width = 5, .stem = 1.4f, .bar = 1, .round = 1, .widest = 5};
    return grey(drawn(game::tiny_digits_font, in_cells(digits, {6, 5}, font)));
}
Bytes tall_digits_image() {
    constexpr ScreenLetters font{.height = 14, .width = 8, .stem = 2.2f, .bar = 1.8f, .round = 2.6f};
    return white(drawn(game::tall_digits_font, in_cells("0123456789:", {10, 16, 1}, font)));
}
Bytes medium_digits_image() {
    constexpr ScreenLetters font{.height = 11, .width = 9, .stem = 2.2f, .bar = 1.8f, .round = 2.6f};
    return white(drawn(game::medium_digits_font, in_cells(digits, {11, 12}, font)));
}

Bytes proportional_font_image() {
    art::Shape all;
    int left = 0;
    for (const char c : std::string(letters_and_digits) + std::string(signs)) {
        // Letters stand side by side without a gap, so a glyph's place in the sheet is the sum of
        // the widths before it.
        add(all, moved(letter(c, proportional_letters), {float(left), proportional_top}));
        left += width_of(c, proportional_letters);
    }
    // A wider row would lose its last signs at the edge of the sheet.
    if (left > int(game::proportional_font.width)) throw std::length_error("the proportional font is too wide");
    return grey(drawn(game::proportional_font, all));
}
void put_letter_measures() {
    u32 glyph = 0;
    // Same characters, order and widths as in proportional_font_image(); otherwise the measures
    // would not match the sheet.
    for (const char c : std::string(letters_and_digits) + std::string(signs)) {
        const game::GlyphMeasures& measures = game::proportional_font_measures[glyph++];
        const bool is_open = c == 'L' || c == '.' || c == ',' || c == '-'; // something may hang over it
        measures.width = u8(width_of(c, proportional_letters));
        measures.tightening = s8(-gap);
        measures.tightening_before_t = s8(is_open ? 0 : -gap);
    }
}
void put_font_signs() {
    put(game::small_font_signs, signs);
    put(game::proportional_font_signs, signs);
    put(game::alternate_small_font_signs, alternate_signs);
}

Bytes large_digits_image() {
    constexpr ScreenLetters font{.height = 22, .width = 13, .stem = 3.6f, .bar = 3.2f, .round = 4.2f};
    const Mask letters = drawn(game::large_digits_font, in_cells(digits, {16, 24, 1}, font));
    std::vector<int> texels;
    for (int y = 0; y < letters.height; ++y) {
        for (int x = 0; x < letters.width; ++x) {
            float rim = 0; // the most covered neighbour
            for (int j = std::max(y - 1, 0); j <= std::min(y + 1, letters.height - 1); ++j)
                for (int i = std::max(x - 1, 0); i <= std::min(x + 1, letters.width - 1); ++i)
                    rim = std::max(rim, letters.at(i, j));
            const float light = 1 - 0.35f * float(y) / float(letters.height);
            // Where the rim is covered but the letter is not, shades[0] gives the dark outline.
            // Inside, light falls towards the foot: full cover halfway down gives 0.825 * 14 =
            // 11.55, rounded to 12, which is colour 4.
            texels.push_back(rim < 0.5f ? 0 : shades[std::lround(letters.at(x, y) * light * brightest)]);
        }
    }
    return halves(texels);
}
Bytes large_digits_colours() {
    // Entry 0 stays zero, the transparent one. The loop runs in order of brightness, so entry 6
    // gets the darkest mix and entry 2 pure white.
    std::array<u16, 16> palette{};
    for (int i = 0; i <= brightest; ++i) {
        const float light = float(i) / brightest;
        palette[size_t(shades[i])] = art::to_texel(art::mix(art::rgb(0x0C1018), art::rgb(0xFFFFFF), light));
    }
    Bytes bytes;
    for (const u16 colour : palette) put_halfword(bytes, colour);
    return bytes;
}

Bytes wide_letter_images() {
    constexpr ScreenLetters font{.height = 10, .width = 9, .stem = 2, .bar = 2, .round = 2.5f, .widest = 11};
    Bytes bits;
    for (const WideLetters& row : wide) {
        for (const char c : row.text) {
            const Mask glyph = art::Picture(12, 12).mask(in_cells({&c, 1}, {12, 12, 1}, font));
            // A glyph has 12 * 12 = 144 texels, so 18 whole bytes. Rows are not padded: every
            // second one begins in the middle of a byte. The leftmost texel is the highest bit.
            for (size_t i = 0; i < glyph.cover.size(); i += 8) {
                bits.push_back(0);
                for (size_t bit = 0; bit < 8; ++bit) bits.back() |= u8((glyph.cover[i + bit] > 0.4f) << (7 - bit));
            }
        }
    }
    return bits;
}
Bytes wide_letter_codes() {
    Bytes codes;
    for (const WideLetters& row : wide)
        for (u16 i = 0; i < row.text.size(); ++i) put_halfword(codes, u16(row.first_code + i));
    return codes;
}

} // namespace cartridge
