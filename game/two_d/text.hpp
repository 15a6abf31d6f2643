/// Texts. A text is drawn into an image of its own, glyph by glyph, and the image is a sprite. Either it is drawn and
/// forgotten within the frame:
///
///     text_set_color(255, 255, 255, 255);
///     text_draw_immediate(main_gfx_pointer, 120, 100, 80, 8, image, 0, TextRecord::small, format,
///     PackedArguments<9>(7));
///
/// or a text record keeps it. Listed records are stepped and drawn once a frame; they can be typed letter by letter,
/// fade, scroll, and leave the list by themselves.
///
/// Texts are ASCII, mostly capitals, with two-byte characters in Shift-JIS. While a text is typed, "%M3" puts escape
/// sprite 3 in its line, and "%A7" marks a place for other readers.
#pragma once

#include "game/two_d/sprites.hpp"

namespace game {

union TextRecord {
    /// The font, and how large its letters are.
    enum Kind : s16 {
        tiny_digits = 6,     // 6 x 5
        small = 8,           // 8 x 8; small letters only in the front end
        tall_digits = 10,    // 10 x 16, and a colon
        medium_digits = 11,  // 11 x 12
        wide = 12,           // 12 x 12, two-byte characters
        large_digits = 16,   // 16 x 24
        proportional = 0x80, // 12 high, capitals
    };
    enum Style : u16 {
        fades_in = 0x1,
        typed = 0x2, // letter by letter; the string must stay where it is
        outlined = 0x4,
        timed = 0x8,     // fades out and goes when its time is over
        notifies = 0x10, // events wait for it to go
        fades_out = 0x20,
        goes_when_faded = 0x40,
        cleared = 0x80, // first
        delayed = 0x100,
        scrolls = 0x200,
    };

    u8 bytes[68];
    Inner<0x00, Sprite2D> sprite;
    Field<0x28, s16> kind;
    Field<0x2A, u16> style;
    Field<0x2C, u8> colour; // as a texel
    Field<0x2D, u8> outline;
    Field<0x30, Ptr<char>> rest; // still to be typed
    Field<0x34, s16> cursor_x;
    Field<0x36, s16> cursor_y;
    Field<0x38, u16> counter; // frames that a timed text stays, or how far a scrolling one is between two pixels
    Field<0x3A, u16> delay;   // frames before the first letter
    Field<0x3C, u8> notify_value;
    Field<0x40, Ptr<TextRecord>> next;
};
static_assert(fits(&TextRecord::sprite, &TextRecord::kind, &TextRecord::style, &TextRecord::colour,
                   &TextRecord::outline, &TextRecord::rest, &TextRecord::cursor_x, &TextRecord::cursor_y,
                   &TextRecord::counter, &TextRecord::delay, &TextRecord::notify_value, &TextRecord::next));

// --- texts for one frame ---------------------------------------------------------------------------------------------

void text_set_color(u8 red, u8 green, u8 blue, u8 alpha);
GUEST_ROUTINE(0x800786E0, text_set_color);
/// As in sprite_set_depth.
void text_set_depth(s32 z);
GUEST_ROUTINE(0x800786D4, text_set_depth);

/// The image, with room for a byte for each pixel, must stay until the frame has been drawn. See text_format for the
/// format.
void text_draw_immediate(Ptr<Ptr<DisplayCommand>> list, s32 x, s32 y, s32 width, s32 height, Ptr<u8> image, s32 style,
                         s32 kind, Ptr<char> format, VariableArguments arguments);
GUEST_ROUTINE(0x80078704, text_draw_immediate);

// --- text records ----------------------------------------------------------------------------------------------------

/// Lists the record with an empty image. One that is listed already keeps its style, colours and what is still typed.
void text_record_create(Ptr<TextRecord> record, Ptr<u8> image, s32 x, s32 y, s32 width, s32 height, s16 kind);
GUEST_ROUTINE(0x80078624, text_record_create);

// For records that their owner draws: first this, then the defaults.
void text_record_init_from_template(Ptr<TextRecord> record, Ptr<u8> image, s32 x, s32 y, s32 width, s32 height,
                                    s16 kind);
GUEST_ROUTINE(0x80078500, text_record_init_from_template);
void text_record_init_defaults(Ptr<TextRecord> record, s16 kind);
GUEST_ROUTINE(0x800784AC, text_record_init_defaults);

/// Writes a string at a place of the record's image, or has it typed from there on.
void text_record_put_string(Ptr<TextRecord> record, s16 style, s32 x, s32 y, Ptr<char> string);
GUEST_ROUTINE(0x80078924, text_record_put_string);
/// With a format, as PackedArguments<5>(…). The result is written, not typed.
void text_record_put_formatted(Ptr<TextRecord> record, s16 style, s32 x, s32 y, Ptr<char> format,
                               VariableArguments arguments);
GUEST_ROUTINE(0x80078F00, text_record_put_formatted);

/// `value` is the step of a fade, the time that a timed text stays, or a delay.
void text_record_apply_style(Ptr<TextRecord> record, s32 style, s32 value);
GUEST_ROUTINE(0x8007888C, text_record_apply_style);
void text_record_set_colors(Ptr<TextRecord> record, u8 colour, u8 outline);
GUEST_ROUTINE(0x80079568, text_record_set_colors);
void text_record_set_notify(Ptr<TextRecord> record, u8 value);
GUEST_ROUTINE(0x800795A0, text_record_set_notify);

// --- the list --------------------------------------------------------------------------------------------------------

/// False when the record was listed before.
bool text_record_link(Ptr<TextRecord> record);
GUEST_ROUTINE(0x80078838, text_record_link);
void text_record_unlink(Ptr<TextRecord> record);
GUEST_ROUTINE(0x80078F74, text_record_unlink);
/// Unlinks several that lie in a row.
void text_record_close(Ptr<TextRecord> first, u8 count);
GUEST_ROUTINE(0x800797DC, text_record_close);
void text_records_clear();
GUEST_ROUTINE(0x80079020, text_records_clear);

void text_records_update_all();
GUEST_ROUTINE(0x80078328, text_records_update_all);
void text_records_draw_all(Ptr<Ptr<DisplayCommand>> list);
GUEST_ROUTINE(0x800782DC, text_records_draw_all);

/// Types one character. False when there is no more to type in this frame.
bool text_record_step(Ptr<TextRecord> record);
GUEST_ROUTINE(0x80079064, text_record_step);

inline constexpr Global<0x80109680, Ptr<TextRecord>> first_text_record;
inline constexpr Global<0x80105202, u8> typing_held;
inline constexpr Global<0x801096A4, Sprite2D> text_template;
inline constexpr GlobalArray<0x801098DC, Ptr<Sprite2D>, 13> escape_sprites;

// --- strings ---------------------------------------------------------------------------------------------------------

/// What text_format fills at most, with the zero at the end.
enum : u32 { formatted_text_room = 256 };
/// %s, %d, %u, and %w for full-width digits, with "0", "+", "-" and a width.
void text_format(Ptr<char> text, Ptr<char> format, Ptr<u32> arguments);
GUEST_ROUTINE(0x80078AC8, text_format);

// In front of full-width numbers.
inline constexpr GlobalText<0x80118020, 4> wide_minus;
inline constexpr GlobalText<0x80118024, 4> wide_plus;

/// In pixels, in the proportional font, up to the stop character or the end of the line.
s32 text_measure_width(Ptr<char> string, char stop);
GUEST_ROUTINE(0x8007C240, text_measure_width);

void text_render_string(Ptr<TextRecord> record, s32 x, s32 y, Ptr<char> string, s32 kind, s32 advance, s32 line_height,
                        u8 colour);
GUEST_ROUTINE(0x8007C754, text_render_string);

/// Reads the escape sprites' pictures.
void escape_sprites_load();
GUEST_ROUTINE(0x800782B0, escape_sprites_load);
inline constexpr Ptr<u8> text_page_pictures(0x8029DA00);

void text_debug_stub(u32 unused, u32 unused_too, VariableArguments arguments); // without effect
GUEST_ROUTINE(0x800795B4, text_debug_stub);

} // namespace game
