/*
 * Writes texts into the images of sprites, either whole or bit by bit from frame to frame, and
 * keeps a linked list of the text records on the screen. A record is linked and given its sprite
 * and defaults first, then receives a string, which is rendered at once or, when typed, only
 * remembered. Each update pass scrolls, delays, types and times the listed records and unlinks at
 * most one that has faded out; the draw pass hands their sprites to the display list and so moves
 * their fades on. Texts for a single frame use a temporary record outside the list, with a colour
 * and depth set beforehand. Formatting is done by a small printf of its own that cuts its result
 * to a fixed room.
 */
#include "game/two_d/text.hpp"

#include "game/graphics/graphics_tasks.hpp"
#include "game/system/archives.hpp"
#include "game/text/decimal_text.hpp"
#include "game/two_d/fonts.hpp"
#include "game/two_d/overlay.hpp"
#include "game/two_d/rectangles.hpp"
#include "game/upward_calls.hpp"

#include <algorithm>

namespace game {
namespace {

// Colour and depth for text_draw_immediate alone; they stay set from one call to the next. Linked
// records take theirs from the template.
constexpr Global<0x801096CC, Colour> text_color;
constexpr Global<0x801096D0, s32> text_depth;

// --- characters ------------------------------------------------------------------------------------------------------

bool is_lead_byte(u8 c) { return (c >= 0x80 && c < 0xA0) || (c >= 0xE0 && c < 0xF0); }
// A lead byte right before the terminator doesn't count as wide. Otherwise the loops that step by
// two bytes would jump over the end of the string.
bool is_wide(Ptr<char> text) { return is_lead_byte(u8(text[0])) && text[1] != 0; }
bool is_escape(Ptr<char> text) { return text[0] == '%' && (text[1] == 'M' || text[1] == 'A'); }

/// The height of a font's lines, and the width of a wide character among its letters.
s32 cell_of(s32 kind) { return kind & TextRecord::proportional ? s32(TextRecord::wide) : kind; }

/// Calls draw(x, y, colour) for the eight places around a letter, then for the letter itself.
s32 draw_outlined(const TextRecord& record, s32 x, s32 y, auto draw) {
    // The places run from x to x + 2 and y to y + 2, so the letter itself lands at x + 1, y + 1.
    // It comes last because an outline drawn later would cover it.
    for (s32 i = 0; i < 3; ++i)
        for (s32 j = 0; j < 3; ++j)
            if (i != 1 || j != 1) draw(x + i, y + j, record.outline);
    // Only the letter's own draw decides how far the cursor moves; what the eight outline draws
    // return is dropped.
    return draw(x + 1, y + 1, record.colour);
}

/// Draws a character of a single byte and returns how far the next one stands from it.
s32 draw_character(Ptr<TextRecord> record, s32 x, s32 y, Ptr<char> text, s32 kind, s32 advance, u8 colour) {
    const u8 character = u8(text[0]);
    // Kinds compared as a whole come before those tested by a bit, so the first match decides. A
    // kind that matches nothing draws nothing and returns 0.
    if (kind == TextRecord::small) {
        const bool is_mark = character == 0xDE || character == 0xDF; // belongs to the kana before it
        // A voicing mark moves 2 pixels left, closer to its kana, and returns 0, so that the next
        // character starts where the mark would have stood.
        glyph_draw_8x8(record, is_mark ? x - 2 : x, y, character, colour);
        return is_mark ? 0 : advance;
    }
    if (kind == TextRecord::tiny_digits) {
        glyph_draw_digit6(record, x, y, character);
        return advance;
    }
    if (kind == TextRecord::tall_digits) {
        glyph_draw_digit10(record, x, y, character);
        return advance;
    }
    if (kind & TextRecord::large_digits) {
        glyph_draw_16(record, x, y, character);
        return 16;
    }
    if (kind & TextRecord::medium_digits) { // wide texts have them too
        glyph_draw_digit11(record, x, y, character);
        return 11;
    }
    return kind & TextRecord::proportional ? glyph_draw_proportional(record, x, y, character, u8(text[1]), colour) : 0;
}

s32 draw_wide(Ptr<TextRecord> record, s32 x, s32 y, Ptr<char> text, s32 advance, u8 colour) {
    // A character without a glyph still takes its full advance and leaves a gap.
    const u16 glyph = sjis_glyph_index(text.as<u8>());
    if (glyph != no_glyph) glyph_draw_kanji(record, x, y, glyph, colour);
    return advance;
}

// --- formats ---------------------------------------------------------------------------------------------------------

constexpr u32 most_characters = formatted_text_room - 1;

std::string signed_number(s32 number, bool with_plus, std::string minus, std::string plus, auto digits) {
    // Zero gets no sign, even when a plus is asked for: 5 becomes "+5", 0 stays "0".
    const std::string sign = number < 0 ? minus : number > 0 && with_plus ? plus : "";
    return sign + digits(u32(number < 0 ? -number : number));
}
std::string wide_digits(u32 number) {
    const Local<char, 24> digits;
    format_number(digits, number);
    return read_text(digits);
}

/// Converts the next argument. `at` stands behind the percent sign, and then behind the whole conversion.
std::string convert(const std::string& format, size_t& at, VariableArguments& arguments) {
    const auto next_is = [&](char c) { return at < format.size() && format[at] == c; };
    // "%%" yields one percent sign and takes no argument. This is also how an escape gets through
    // formatting: "%%M3" comes out as "%M3", while "%M3" would lose its "%M" as an unknown
    // conversion.
    if (next_is('%')) return ++at, "%";

    // Zeros are used for padding only if the 0 stands directly behind the percent sign; behind a
    // plus or minus it is read as a digit of the width.
    const char padding = next_is('0') ? '0' : ' ';
    at += padding == '0';
    bool with_plus = false, left = false;
    for (; next_is('+') || next_is('-'); ++at) (format[at] == '+' ? with_plus : left) = true;
    size_t width = 0;
    // Capped after every digit, so a long row of digits can neither overflow the number nor ask
    // for a field larger than the text's room.
    for (; at < format.size() && is_digit(format[at]); ++at)
        width = std::min<size_t>(width * 10 + size_t(format[at] - '0'), most_characters);
    // The format ended before the conversion's letter: nothing is written and no argument is used
    // up.
    if (at == format.size()) return "";

    std::string field;
    switch (format[at++]) {
    // The width is compared with the field's size in bytes, so a two-byte character counts as two.
    case 's': field = read_text(arguments.next<Ptr<char>>(), most_characters); break;
    case 'u': field = std::to_string(arguments.next<u32>()); break;
    case 'd':
        field = signed_number(arguments.next<s32>(), with_plus, "-", "+", [](u32 n) { return std::to_string(n); });
        break;
    case 'w':
        field = signed_number(arguments.next<s32>(), with_plus, wide_minus.value(), wide_plus.value(), wide_digits);
        break;
    default: return "";
    }
    // A width of 5 turns 42 into "   42", with zero padding into "00042", and with a minus into
    // "42   ". A longer field isn't shortened.
    if (field.size() < width)
        field.insert(left ? field.size() : 0, width - field.size(), left ? ' ' : padding); // zeros behind would count
    return field;
}

/// How much of a text there is room for, without half of a wide character.
size_t fitting(const std::string& text) {
    // A wide character that would begin in the last free byte is left out as a whole. If the text
    // ends in a lone lead byte, the length can be one more than its size; substr in text_format
    // cuts that back.
    size_t length = 0;
    while (length < text.size()) {
        const size_t next = length + (is_lead_byte(u8(text[length])) ? 2 : 1);
        if (next > most_characters) break;
        length = next;
    }
    return length;
}

// --- the typewriter --------------------------------------------------------------------------------------------------

void put_escape_sprite(Ptr<TextRecord> record, u32 number) {
    // The number arrives unsigned, so a negative one becomes huge and fails the range check too.
    // In either case the cursor stays where it is.
    if (number >= escape_sprites.count || !escape_sprites[number]) return;
    const Ptr<Sprite2D> sprite = escape_sprites[number];
    const bool is_large = number == 6;
    // The sprite isn't written into the text's image but laid over it, so its place is worked out
    // on the screen: the text's corner plus the cursor.
    sprite_set_position(sprite, record->sprite->x + record->cursor_x,
                        record->sprite->y + record->cursor_y - (is_large ? 2 : 1));
    // At 11/14 of its size, a picture 14 pixels wide fills just the 11 pixels the cursor moves on.
    // Number 6 keeps its size and takes 28.
    if (!is_large) sprite_set_scale(sprite, 11 / 14.0f, 11 / 14.0f);
    record->cursor_x += is_large ? 28 : 11;
    overlay_sprite_add(sprite);
}

/// False when the escape ends this frame's typing.
bool type_escape(Ptr<TextRecord> record) {
    const Ptr<char> text = record->rest;
    if (!is_escape(text)) return ++record->rest, true; // a lone percent sign isn't typed
    const Local<s32> number;
    // Typing goes on behind the number. %A is read just like %M, but its number has no effect; it
    // only ends the typing for this frame.
    record->rest = string_to_int(text + 2, number);
    if (text[1] == 'M') put_escape_sprite(record, u32(*number));
    return false;
}

/// Begins a new line when the next word doesn't fit into this one.
bool wrap_word(const TextRecord& record) {
    const char previous = record.rest[-1];
    if (!(record.kind & TextRecord::proportional) || (previous != ' ' && previous != '\n')) return false;
    // The word is measured up to the next space. With the cursor at 100, a word of 40 and a sprite
    // 140 wide, 100 + 40 + 4 is 144, so the word moves to the next line.
    if (record.cursor_x + text_measure_width(record.rest, ' ') + 4 <= record.sprite->width) return false;
    record.cursor_x = 1;
    record.cursor_y += 10;
    return true;
}

// For null it finds the record whose next is null, which is the last. It returns null for the
// first record, for one that isn't in the list and for an empty list.
Ptr<TextRecord> record_before(Ptr<TextRecord> record) { // or the last one, before null
    for (Ptr<TextRecord> r = first_text_record; r; r = r->next)
        if (r->next == record) return r;
    return null;
}

} // namespace

// --- texts for one frame ---------------------------------------------------------------------------------------------

void text_set_color(u8 red, u8 green, u8 blue, u8 alpha) {
    text_color->red = red;
    text_color->green = green;
    text_color->blue = blue;
    text_color->alpha = alpha;
}
void text_set_depth(s32 z) { text_depth = z; }

void text_draw_immediate(Ptr<Ptr<DisplayCommand>> list, s32 x, s32 y, s32 width, s32 height, Ptr<u8> image, s32 style,
                         s32 kind, Ptr<char> format, VariableArguments arguments) {
    const Local<char, formatted_text_room> text;
    const Local<TextRecord> record;
    text_format(text, format, Ptr<u32>(arguments.address));
    // The order matters: the template overwrites the whole sprite, the defaults set the kind and
    // colours that put_string reads, and only then can colour and depth be changed without being
    // lost.
    text_record_init_from_template(record, image, x, y, width, height, s16(kind));
    text_record_init_defaults(record, s16(kind));
    text_record_put_string(record, s16(style | TextRecord::cleared), 0, 0, text);
    sprite_set_rgba_bytes(record->sprite, text_color->red, text_color->green, text_color->blue, text_color->alpha);
    // A depth of 0 leaves the sprite's depth and flags as the template has them.
    if (text_depth != 0) sprite_set_depth(record->sprite, s16(text_depth));
    sprite_draw(list, record->sprite);
}

// --- text records ----------------------------------------------------------------------------------------------------

void text_record_create(Ptr<TextRecord> record, Ptr<u8> image, s32 x, s32 y, s32 width, s32 height, s16 kind) {
    const bool is_new = text_record_link(record);
    text_record_init_from_template(record, image, x, y, width, height, kind);
    sprite_clear_image(record->sprite);
    // A record that was already linked keeps its kind, style and colours. Its next must stay as
    // well: the defaults set it to null, which would cut off the records behind it. A new record
    // is the last one, so null is right there.
    if (is_new) text_record_init_defaults(record, kind);
}

void text_record_init_from_template(Ptr<TextRecord> record, Ptr<u8> image, s32 x, s32 y, s32 width, s32 height,
                                    s16 kind) {
    const Sprite2D& sprite = *record->sprite;
    // Replaces the whole sprite, with flags, scale, colour and any running fade. What follows
    // fills in only the parts that differ from text to text.
    copy(record->sprite, text_template);
    const auto set_texels = [&](gfx::Format format, gfx::TexelSize size, Ptr<u16> palette) {
        sprite.format = u8(format);
        sprite.texel_size = u8(size);
        sprite.palette = palette;
    };
    // Kinds without a case here, such as wide, keep the template's texel format and palette.
    switch (kind) {
    case TextRecord::small:
    case TextRecord::tall_digits:
    case TextRecord::medium_digits: set_texels(gfx::grey_alpha, gfx::bits_8, null); break;
    case TextRecord::tiny_digits:
    case TextRecord::proportional: set_texels(gfx::grey, gfx::bits_4, null); break;
    case TextRecord::large_digits: set_texels(gfx::colour_index, gfx::bits_4, large_digits_palette); break;
    }
    sprite.x = s16(x);
    sprite.y = s16(y);
    sprite.width = u16(width);
    sprite.height = u16(height);
    sprite.texels = image;
}

void text_record_init_defaults(Ptr<TextRecord> record, s16 kind) {
    const bool is_proportional = kind == TextRecord::proportional;
    record->kind = kind;
    record->style = 0;
    // Colours here are values written into texels, not RGB. In the 4-bit grey image of
    // proportional texts, 15 is the brightest value.
    record->colour = is_proportional ? 15 : 2;
    record->outline = is_proportional ? 1 : 6;
    record->rest = null;
    record->cursor_x = record->cursor_y = 0;
    record->next = null;
    record->notify_value = 255;
}

void text_record_put_string(Ptr<TextRecord> record, s16 style, s32 x, s32 y, Ptr<char> string) {
    // The 40 serves whichever style asks for it: as the step of a fade, as the delay, or as the
    // time, which becomes 34.
    text_record_apply_style(record, style, 40);
    // Without this style the new string is added to what the image already shows, so several
    // strings can share one image.
    if (style & TextRecord::cleared) sprite_clear_image(record->sprite);
    const s32 kind = record->kind, cell = cell_of(kind);
    if (style & TextRecord::typed) {
        // Only the pointer is kept. The string must stay in place and unchanged until
        // text_record_step has reached its end.
        record->rest = string;
        record->cursor_x = s16(x);
        record->cursor_y = s16(y);
    } else if (style & TextRecord::outlined) {
        // The whole string is rendered nine times, outlines first. Cells are 2 larger each way, to
        // leave room for the outline on both sides.
        draw_outlined(*record, x, y, [&](s32 left, s32 top, u8 colour) {
            text_render_string(record, left, top, string, kind, cell + 2, cell + 2, colour);
            return 0;
        });
    } else {
        text_render_string(record, x, y, string, kind, cell, cell, record->colour);
    }
    // Replaces the style instead of adding to it. Bits set earlier are lost, so
    // text_record_set_notify has to come after this call.
    record->style = u16(style);
}

void text_record_put_formatted(Ptr<TextRecord> record, s16 style, s32 x, s32 y, Ptr<char> format,
                               VariableArguments arguments) {
    const Local<char, formatted_text_room> text;
    text_format(text, format, Ptr<u32>(arguments.address));
    // Typing would go on in later frames, when this local buffer is gone; a formatted text is
    // therefore always rendered at once.
    text_record_put_string(record, s16(style & ~TextRecord::typed), x, y, text);
}

void text_record_apply_style(Ptr<TextRecord> record, s32 style, s32 value) {
    if (style & TextRecord::fades_in) {
        // A fade in has to start from nothing, whereas a fade out goes on from the present alpha.
        // With both styles given, the fade in wins.
        record->sprite->alpha = 0;
        sprite_set_fade(record->sprite, fade_in, value);
    } else if (style & TextRecord::fades_out) {
        sprite_set_fade(record->sprite, fade_out, value);
    }
    // One value serves fade, time and delay alike. A timed text takes no delay, even if the style
    // asks for both.
    if (style & TextRecord::timed) record->counter = u16(value - 6);
    else if (style & TextRecord::delayed) record->delay = u16(value);
    record->style |= style;
}
void text_record_set_colors(Ptr<TextRecord> record, u8 colour, u8 outline) {
    record->colour = colour;
    record->outline = outline;
}
void text_record_set_notify(Ptr<TextRecord> record, u8 value) {
    // The value is handed to the waiting event when the record is unlinked.
    record->notify_value = value;
    record->style |= TextRecord::notifies;
}

// --- the list --------------------------------------------------------------------------------------------------------

bool text_record_link(Ptr<TextRecord> record) {
    // Linking a record twice would close the list into a ring, so one that is already in it is
    // left alone and false is returned.
    if (first_text_record == record || record_before(record)) return false;
    const Ptr<TextRecord> last = record_before(null);
    record->next = null;
    if (last) last->next = record;
    else first_text_record = record;
    return true;
}

void text_record_unlink(Ptr<TextRecord> record) {
    const Ptr<TextRecord> before = record_before(record);
    // A record that isn't in the list returns here, before the event is completed, so unlinking it
    // a second time notifies nobody.
    if (first_text_record == record) first_text_record = record->next;
    else if (before) before->next = record->next;
    else return;
    wait_for_graphics_tasks(); // lists that are being drawn may show its image
    if (!record->style.has(TextRecord::notifies)) return;
    overlay_sprites_clear();
    event_wait_complete(EventWait::text_gone, record->notify_value);
}
void text_record_close(Ptr<TextRecord> first, u8 count) {
    // The records must lie side by side in memory; the order of the list plays no part.
    for (s32 i = 0; i < count; ++i) text_record_unlink(first + i);
}
void text_records_clear() {
    wait_for_graphics_tasks();
    // Drops the records without completing their events, unlike text_record_unlink. Their own next
    // pointers stay as they were.
    first_text_record = null;
    overlay_sprites_clear();
}

static void scroll(const TextRecord& record) {
    constexpr s32 step = 30, steps_to_pixel = 30;
    // With 30 added each frame and 30 to a pixel, the text rises one whole pixel per frame and the
    // counter returns to 0. A smaller step would leave a remainder, which moves the texture: 15
    // would give 15 * 32 / 30 = 16, half a texel. Timed texts count in the same field.
    record.counter += step;
    if (record.counter >= steps_to_pixel) {
        record.sprite->y -= 1;
        record.counter = 0;
    }
    if (record.sprite->flags.has(Sprite2D::fading_in | Sprite2D::fading_out)) return; // the step has the same place
    record.sprite->flags |= Sprite2D::texture_moved;
    sprite_set_tex_offset(record.sprite, 0, record.counter * 32 / steps_to_pixel);
}

void text_records_update_all() {
    // Unlinked only after the loop, which still needs the list intact. If several texts have
    // faded, the last one found goes now and the others in later frames, as their condition still
    // holds.
    Ptr<TextRecord> gone;
    for (Ptr<TextRecord> record = first_text_record; record; record = record->next) {
        if (record->style.has(TextRecord::scrolls)) scroll(*record);

        if (record->style.has(TextRecord::delayed) && record->delay != 0) {
            // A delay of 40 holds the text back for 40 frames; typing begins in the 41st.
            if (--record->delay == 0) record->style.clear(TextRecord::delayed);
        } else {
            // Types everything up to the next escape, the end of the string or a hold within one
            // frame. An escape therefore acts as a pause of one frame.
            while (text_record_step(record)) {
            }
            if (record->style.has(TextRecord::timed) && record->counter == 0)
                text_record_apply_style(record, TextRecord::fades_out | TextRecord::goes_when_faded, 50);
        }
        // Counts while the text is still being typed, too. The frame that reaches 0 only ends the
        // count; the fade out is set in the next one.
        if (record->style.has(TextRecord::timed) && record->counter != 0) --record->counter;
        if (record->style.has(TextRecord::goes_when_faded) && record->sprite->alpha == 0) gone = record;
    }
    if (gone) text_record_unlink(gone);
}
void text_records_draw_all(Ptr<Ptr<DisplayCommand>> list) {
    // Drawing also takes each fade a step further. Without it the alpha wouldn't change, and faded
    // texts would not be removed by text_records_update_all.
    for (Ptr<TextRecord> record = first_text_record; record; record = record->next) sprite_draw(list, record->sprite);
}

bool text_record_step(Ptr<TextRecord> place) {
    const TextRecord& record = *place;
    // While typing is held nothing moves, so it later resumes at the same character. Rest is null
    // for texts that were rendered at once.
    if (typing_held || !record.rest || *record.rest == 0) return false;
    wait_for_graphics_tasks(); // the frame that was just handed over shows the image as it was

    // Must come before the cursor is read below, since it may move it to a new line.
    const bool wrapped = wrap_word(record);
    const Ptr<char> text = record.rest;
    const s32 kind = record.kind, cell = cell_of(kind), x = record.cursor_x, y = record.cursor_y;
    // The escape moves rest on by itself, so this has to come before the general step forward.
    if (*text == '%') return type_escape(place);

    record.rest = text + (is_wide(text) ? 2 : 1);
    if (is_wide(text)) {
        record.cursor_x += draw_outlined(record, x, y, [&](s32 left, s32 top, u8 colour) {
            return draw_wide(place, left, top, text, cell + 2, colour);
        });
    } else if (*text == '\n') {
        record.cursor_x = 0;
        // Other kinds are named by their height, so the line is the kind plus 2 pixels.
        record.cursor_y += kind & TextRecord::proportional ? 12 : kind & TextRecord::large_digits ? 26 : kind + 2;
    } else if (*text == ' ') {
        // A space that has just caused a new line is swallowed, so that the line doesn't begin
        // with it.
        if (!wrapped) record.cursor_x += kind == TextRecord::small || kind == TextRecord::proportional ? 4 : kind / 2;
    } else if (kind & TextRecord::proportional) {
        record.cursor_x += draw_outlined(record, x, y, [&](s32 left, s32 top, u8 colour) {
            return draw_character(place, left, top, text, kind, cell, colour);
        });
    } else if (kind == TextRecord::small) { // kana's marks are typed as characters of their own
        glyph_draw_8x8(place, x, y, u8(*text), record.colour);
        record.cursor_x += cell;
    } else if (kind != TextRecord::wide) {
        // In wide texts, single-byte characters other than space and line break are skipped
        // without moving the cursor.
        record.cursor_x += draw_character(place, x, y, text, kind, cell, record.colour);
    }
    return true;
}

// --- strings ---------------------------------------------------------------------------------------------------------

void text_format(Ptr<char> text, Ptr<char> format, Ptr<u32> first_argument) {
    VariableArguments arguments{first_argument.address};
    const std::string source = read_text(format);
    std::string result;
    // The last conversion may push the result past the room; the cut to whole characters follows
    // when it is written.
    for (size_t at = 0; at < source.size() && result.size() < formatted_text_room;) {
        const char c = source[at++];
        if (c == '%') result += convert(source, at, arguments);
        else result += c;
    }
    write_text(text, std::string_view(result).substr(0, fitting(result)), formatted_text_room);
}

s32 text_measure_width(Ptr<char> string, char stop) {
    // Measures a single line at most: a line break ends it just as the stop character and the
    // terminator do.
    s32 width = 0;
    for (; *string != 0 && *string != stop && *string != '\n'; ++string) {
        if (is_escape(string)) {
            const Local<s32> number;
            // One back, because the loop steps forward again. The escape's picture adds nothing to
            // the width.
            string = string_to_int(string + 2, number) - 1;
        } else if (is_wide(string)) {
            width += cell_of(TextRecord::proportional) + 2;
            ++string;
        } else {
            width += char_width(u8(string[0]), u8(string[1]));
        }
    }
    // Rounded down to an even number: 37 becomes 36.
    return width & ~1;
}

void text_render_string(Ptr<TextRecord> record, s32 left, s32 y, Ptr<char> string, s32 kind, s32 advance,
                        s32 line_height, u8 colour) {
    const u8 flags = u8(record->sprite->flags);
    record->sprite->flags = 0; // nobody draws a half-written image
    // Escapes have no meaning here: a percent sign goes to draw_character like any other
    // character.
    for (s32 x = left; *string != 0; string += is_wide(string) ? 2 : 1) {
        if (is_wide(string)) {
            x += draw_wide(record, x, y, string, advance, colour);
        } else if (*string == '\n') {
            x = left;
            y += line_height & TextRecord::large_digits ? 10 : line_height;
        } else if (*string == ' ') {
            // Proportional spaces stay 4 wide even when outlined; the other kinds follow the
            // advance they are given.
            x += kind == TextRecord::wide ? advance / 2 : kind == TextRecord::proportional ? 4 : advance;
        } else {
            x += draw_character(record, x, y, string, kind, advance, colour);
        }
    }
    record->sprite->flags = flags;
}

void escape_sprites_load() {
    constexpr u32 entry = 15;
    rom_archive_read_entry(text_page_pictures, two_d_art, entry);
}

// Does nothing, but stays in the table below so that calls to it find a routine.
void text_debug_stub(u32, u32, VariableArguments) {}

// A const object at namespace scope is private to its source file unless declared extern, and this
// table is meant to be reached from outside.
extern const std::span<const RoutineEntry> text_routines{
    routines<text_set_color, text_set_depth, text_draw_immediate, text_record_create, text_record_init_from_template,
             text_record_init_defaults, text_record_put_string, text_record_put_formatted, text_record_apply_style,
             text_record_set_colors, text_record_set_notify, text_record_link, text_record_unlink, text_record_close,
             text_records_clear, text_records_update_all, text_records_draw_all, text_record_step, text_format,
             text_measure_width, text_render_string, escape_sprites_load, text_debug_stub>};

} // namespace game
