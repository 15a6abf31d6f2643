/// Pages of text: what somebody says, at the bottom of the screen under his name; lines of a rolling text; and texts of
/// menus. They stand in the text archive, an entry for each subject. `text_page_setup`, which shows one, is declared in
/// game/upward_calls.hpp.
#pragma once

#include "game/two_d/text.hpp"

namespace game {

union TextArchiveEntry {
    u8 bytes[2];
    Field<0, u16> page_count; // where each page begins follows, then the pages: a byte for its look, and the text
};
/// How a page looks. Below these it is the number of who speaks.
enum TextPageLook : u8 {
    narration = 29, // centred, without a name
    left_line = 30, // a line of the rolling text
    shifted_line = 31,
    centred_line = 32,
};

inline constexpr Global<0x802C7080, TextArchiveEntry> text_entry;
inline constexpr u32 text_entry_room = 4400;
inline constexpr Global<0x8010E104, u8> loaded_text_entry;
inline constexpr Global<0x8010E105, u8> shown_text_page;
inline constexpr GlobalArray<0x8010DFE8, Ptr<char>, 30> speaker_names;

inline constexpr Global<0x801C36A8, TextRecord> text_page_title;
inline constexpr Global<0x80165E20, TextRecord> text_page_body;

bool text_page_is_shown();
/// Takes the page away. A script that waits for its end goes on.
void text_page_close();

/// Several centred lines on a menu or over a picture.
void text_page_show_centered(u32 unused, s32 y, u8 entry, u8 page, s32 line_height);
GUEST_ROUTINE(0x8009A2FC, text_page_show_centered);
void text_page_record_remove();
GUEST_ROUTINE(0x8009A4E0, text_page_record_remove);

// --- steps -----------------------------------------------------------------------------------------------------------

/// Fills in numbers: "%N12" is the scripts' counter 12, "%w" the controller pak that a dialog is about. "%BR" becomes
/// what the player presses for R, "%BU" for the upper C button. Small letters become capitals.
void text_expand_placeholders(Ptr<char> to, Ptr<char> text);
GUEST_ROUTINE(0x8009A11C, text_expand_placeholders);
void text_string_upcase_copy(Ptr<char> to, Ptr<char> text);
GUEST_ROUTINE(0x8009A0DC, text_string_upcase_copy);
s32 text_sum_marked_numbers(Ptr<char> text); // of the numbers behind each "%A"
GUEST_ROUTINE(0x8009A280, text_sum_marked_numbers, text_sum_percent_a);

inline constexpr Ptr<char> expanded_text(0x802C81B0);
inline constexpr u32 expanded_text_room = 592;
inline constexpr Global<0x8010E14C, s32> next_window_line;

} // namespace game
