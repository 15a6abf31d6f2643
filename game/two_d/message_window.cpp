/*
 * Lays out several text records and their images in one area of memory, then formats, places and
 * colours texts line by line. message_window_init has to come first, because it sets the records
 * and the number of lines that the other routines go by. The layout is shared state: it decides
 * the size of the images at the start, and later the position and style of each text. Text lists
 * keep no state here; their caller holds the records.
 */
#include "game/two_d/message_window.hpp"

#include "game/text/strings.hpp"

namespace game {
namespace {

constexpr s32 proportional_height = 12;

// A freed window has no lines, so this also turns away texts and colours that come after
// message_window_free.
bool has_line(u8 line) { return line < message_window->lines; }

// Outlines need two more texels each way: a cell of 8 becomes 10.
s32 cell_width() { return message_window_cell + (message_window_layout.has(with_outlines) ? 2 : 0); }

} // namespace

void message_window_init(Ptr<TextRecord> area, u8 lines, s32 columns, u8 layout) {
    message_window->records = area;
    message_window->images = (area + lines).as<u8>();
    message_window->lines = lines;
    // This must be set before the loop, since cell_width reads it.
    message_window_layout = layout;

    Ptr<u8> image = message_window->images;
    for (s32 i = 0; i < lines; ++i) {
        if (layout & in_proportional_font) {
            const s32 width = 12 * columns;
            text_record_create(area + i, image, 0, 0, width, proportional_height, TextRecord::proportional);
            // Two texels share a byte. 20 columns make 240 by 12 texels, which take 1440 bytes.
            image += width * proportional_height / 2;
        } else {
            const s32 cell = cell_width();
            text_record_create(area + i, image, 0, 0, columns * cell, cell, message_window_cell);
            // Here a texel takes a whole byte: 20 columns of outlined 8-texel letters are 200 by
            // 10 texels, or 2000 bytes.
            image += columns * cell * cell;
        }
    }
}
void message_window_free() {
    if (message_window->records) text_record_close(message_window->records, message_window->lines);
    message_window->lines = 0;
    message_window->records = null;
}
void message_window_free_within(u32 start, u32 end) {
    const u32 place = message_window->records.value().address;
    // Only the address of the first record counts, and `end` itself lies outside.
    if (place >= start && place < end) message_window_free();
}

void message_window_reset(u8 layout, s16 left, s16 right) {
    // The images keep the size that message_window_init gave them, so the new layout has to fit
    // into it.
    message_window_layout = layout;
    message_window->left_margin = left;
    message_window->right_margin = right;
}

void message_window_put_text(u8 line, s16 x, s16 y, Ptr<char> format, VariableArguments arguments) {
    if (!has_line(line)) return;
    const Local<char, formatted_text_room> text;
    text_format(text, format, Ptr<u32>(arguments.address));

    const u8 layout = message_window_layout;
    const s32 length = s32(string_length(text));
    // The given x is ignored here. With margins of 20 and 300, a text 100 wide begins at 20 + 180
    // / 2 = 110. This layout wins when flush_right is set too.
    if (layout & centred) {
        const s32 width = layout & in_proportional_font ? text_measure_width(text, 0) : length * cell_width();
        const s32 left = message_window->left_margin, right = message_window->right_margin;
        x = s16(left + (right - width - left) / 2);
    } else if (layout & flush_right) {
        // x is the right edge: five letters of 8 that end at 200 begin at 160.
        x = s16(x - length * message_window_cell);
    }

    s32 style = TextRecord::cleared;
    if (layout & (in_proportional_font | with_outlines)) style |= TextRecord::outlined;
    if (layout & in_proportional_font && layout & scrolling) style |= TextRecord::scrolls;
    const Ptr<TextRecord> record = message_window_record(line);
    // The sprite carries the position on the screen; within its image the text begins at 0, 0.
    sprite_set_position_s16(record->sprite, x, y);
    text_record_put_string(record, s16(style), 0, 0, text);
}
void message_window_put_lines(s32 x, s32 y, s32 line_step, Ptr<Ptr<char>> strings, s16 count) {
    for (s32 i = 0; i < count; ++i)
        message_window_put_text(u8(i), s16(x), s16(y + i * line_step), strings[i], PackedArguments<4>());
}

void message_window_set_color(u8 line, u8 red, u8 green, u8 blue, u8 alpha) {
    if (has_line(line)) sprite_set_rgba_bytes(message_window_record(line)->sprite, red, green, blue, alpha);
}
void message_window_highlight(s32 selected, u8 red, u8 green, u8 blue, u8 other_red, u8 other_green, u8 other_blue) {
    text_list_color(message_window->records, message_window->lines, selected, red, green, blue, other_red, other_green,
                    other_blue);
}

// Doesn't check the line, so callers in this window ask has_line first.
Ptr<TextRecord> message_window_record(u8 line) { return message_window->records + line; }

void text_list_create(Ptr<TextRecord> records, Ptr<u8> images, Ptr<Ptr<char>> strings, u8 count, s32 y, s32 line_step) {
    for (s32 i = 0; i < count; ++i, y += line_step) {
        constexpr s32 outline = 2;
        // The outline widens the image but doesn't count for centring. A text 100 wide gets an
        // image of 102 by 12 texels, so the next image begins 612 bytes on.
        const s32 text_width = text_measure_width(strings[i], 0), width = text_width + outline;
        text_record_create(records + i, images, (s32(screen_width) - text_width) / 2, y, width, proportional_height,
                           TextRecord::proportional);
        text_record_put_string(records + i, TextRecord::cleared | TextRecord::outlined, 0, 0, strings[i]);
        images += width * proportional_height / 2;
    }
}
void text_list_color(Ptr<TextRecord> records, u8 count, s32 selected, u8 red, u8 green, u8 blue, u8 other_red,
                     u8 other_green, u8 other_blue) {
    for (s32 i = 0; i < count; ++i) {
        // A selection outside the list, such as -1, gives all lines the other colour. Alpha
        // becomes 255 in either case.
        if (i == selected) sprite_set_rgba_bytes(records[i].sprite, red, green, blue, 255);
        else sprite_set_rgba_bytes(records[i].sprite, other_red, other_green, other_blue, 255);
    }
}

extern const std::span<const RoutineEntry> message_window_routines{
    routines<message_window_init, message_window_free, message_window_reset, message_window_put_text,
             message_window_put_lines, message_window_set_color, message_window_highlight, message_window_record,
             text_list_create, text_list_color>};

} // namespace game
