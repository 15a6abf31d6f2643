/// Several lines of text at once. A message window has a text record for each of its lines; a text list is simpler,
/// with centred lines only.
#pragma once

#include "game/two_d/text.hpp"

namespace game {

enum WindowLayout : u8 {
    centred = 0x1, // between the margins
    flush_right = 0x2,
    in_proportional_font = 0x10,
    with_outlines = 0x20, // the proportional font has them anyway
    scrolling = 0x40,
};

/// The area is for the records, one a line, and for the lines' images behind them.
void message_window_init(Ptr<TextRecord> area, u8 lines, s32 columns, u8 layout);
GUEST_ROUTINE(0x8007985C, message_window_init);
void message_window_free();
GUEST_ROUTINE(0x80079DB0, message_window_free);
/// Does so when its lines begin between these addresses, where something else is about to be loaded.
void message_window_free_within(u32 start, u32 end);

/// Gives the window another layout. The margins are for centred lines.
void message_window_reset(u8 layout, s16 left, s16 right);
GUEST_ROUTINE(0x80079D74, message_window_reset);

/// PackedArguments<4>(…)
void message_window_put_text(u8 line, s16 x, s16 y, Ptr<char> format, VariableArguments arguments);
GUEST_ROUTINE(0x80079AA0, message_window_put_text);
void message_window_put_lines(s32 x, s32 y, s32 line_step, Ptr<Ptr<char>> strings, s16 count);
GUEST_ROUTINE(0x80079E20, message_window_put_lines);

void message_window_set_color(u8 line, u8 red, u8 green, u8 blue, u8 alpha);
GUEST_ROUTINE(0x80079D2C, message_window_set_color);
/// One colour for the selected line, and one for all others.
void message_window_highlight(s32 selected, u8 red, u8 green, u8 blue, u8 other_red, u8 other_green, u8 other_blue);
GUEST_ROUTINE(0x80079EB8, message_window_highlight);

Ptr<TextRecord> message_window_record(u8 line);
GUEST_ROUTINE(0x80079D90, message_window_record);

union MessageWindow {
    u8 bytes[14];
    Field<0x0, Ptr<TextRecord>> records; // null: there is no window
    Field<0x4, Ptr<u8>> images;
    Field<0x8, u8> lines;
    Field<0xA, s16> left_margin;
    Field<0xC, s16> right_margin;
};
static_assert(fits(&MessageWindow::records, &MessageWindow::images, &MessageWindow::lines, &MessageWindow::left_margin,
                   &MessageWindow::right_margin));
inline constexpr Global<0x8011D530, MessageWindow> message_window;
inline constexpr Global<0x80109910, u8> message_window_layout;
inline constexpr Global<0x80109911, u8> message_window_cell; // size of a letter, and its font

/// Lists a record for each string, in the proportional font and centred on the screen. Their images lie in a row.
void text_list_create(Ptr<TextRecord> records, Ptr<u8> images, Ptr<Ptr<char>> strings, u8 count, s32 y, s32 line_step);
GUEST_ROUTINE(0x800795C0, text_list_create);
void text_list_color(Ptr<TextRecord> records, u8 count, s32 selected, u8 red, u8 green, u8 blue, u8 other_red,
                     u8 other_green, u8 other_blue);
GUEST_ROUTINE(0x80079710, text_list_color);

} // namespace game
