/*
 * Finds pages of text in the archive and puts them on the screen by the look in their first byte.
 * find_page keeps one entry in a fixed buffer and reads again only when another is wanted.
 * text_page_setup sends rolling lines to the message window and speech to two text records, title
 * and body; menus use the body record alone. All of them prepare their text in the one buffer
 * expanded_text, so each new text replaces the last one there.
 */
#include "game/events/text_pages.hpp"

#include "game/events/commands.hpp"
#include "game/events/waits.hpp"
#include "game/graphics/frame.hpp"
#include "game/hooks.hpp"
#include "game/menus/dialog.hpp"
#include "game/system/archives.hpp"
#include "game/system/cartridge_faults.hpp"
#include "game/system/pad_input.hpp"
#include "game/text/decimal_text.hpp"
#include "game/text/strings.hpp"
#include "game/two_d/message_window.hpp"
#include "game/world/player_controls.hpp"

namespace game {
namespace {

constexpr Ptr<u8> title_image(0x802C4A00), body_image(0x802C5F60), menu_page_image(0x8029C600);
constexpr s32 window_lines = 10;

/// The page's look, then its text. Null when the cartridge has no such page.
Ptr<u8> find_page(u8 entry, s32 page) {
    if (entry != loaded_text_entry) {
        const u32 size = rom_archive_read_entry(Ptr<u8>(text_entry.address), text_pages, entry);
        // After a failed read the buffer counts as holding nothing, so the next request reads
        // again.
        loaded_text_entry = size != 0 && size <= text_entry_room ? entry : u8(255);
    }
    if (loaded_text_entry == entry && page >= 0 && page < text_entry->page_count) {
        // The first u16 is the page count, so the place of page 0 is the second one. Places count
        // from the start of the entry.
        const u32 place = Ptr<u16>(text_entry.address)[page + 1];
        if (place < text_entry_room) return Ptr<u8>(text_entry.address + place);
    }
    report_cartridge_fault("page %d of the texts %u is missing and isn't shown", page, entry);
    return null;
}

/// Texts name buttons as the first assignment has them. The player may have chosen another.
char assigned_button(char letter) {
    const ButtonAssignment& buttons = button_assignments[0];
    const u16 button = letter == 'A'   ? buttons.action
                       : letter == 'B' ? buttons.reload
                       : letter == 'D' ? buttons.third
                                       : 0;
    // A letter without an assignment gives 0 and stays as it is, and so does one whose button is
    // none of these three. If reload lies on A, 'B' becomes 'A'.
    return button == pad_a ? 'A' : button == pad_b ? 'B' : button == pad_c_down ? 'D' : letter;
}

char upper(char c) { return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c; }
// The first byte of a letter that takes two. Its second byte may look like a small letter or a
// '%', so the pair has to be kept together.
bool starts_wide_letter(char c) { return (u8(c) >= 0x80 && u8(c) < 0xA0) || (u8(c) >= 0xE0 && u8(c) < 0xF0); }

void show_window_line(u8 look, Ptr<char> text) {
    const u8 line = u8(next_window_line);
    const bool is_centred = look == centred_line;
    text_string_upcase_copy(expanded_text, text);
    message_window_set_color(line, 200, 200, 200, 255);
    constexpr u8 rolling = in_proportional_font | scrolling;
    message_window_reset(is_centred ? rolling | centred : rolling, 0, is_centred ? s16(screen_width) : 0);
    message_window_put_text(line, look == shifted_line ? 130 : 80, 212, expanded_text, PackedArguments<4>());
    next_window_line = (line + 1) % window_lines;
    // Scripts don't wait for a rolling line; the next command may follow at once.
    event_wait_complete(EventWait::text_gone, 0);
}

void show_page(u8 look, Ptr<char> text, s32 time) {
    constexpr s32 left = 23, room = 274;
    // Filled in before it is measured, since a number or a button's name changes the width. On a
    // screen 320 wide, a narration of 200 starts at 60.
    text_expand_placeholders(expanded_text, text);
    const s32 x = look == narration ? (s32(screen_width) - text_measure_width(expanded_text, 0)) / 2 : left;
    text_record_create(text_page_title, title_image, left, 168, room, 12, TextRecord::proportional);
    sprite_set_rgba(text_page_title->sprite, 170, 170, 0, 255);
    text_record_create(text_page_body, body_image, x, 179, room, 32, TextRecord::proportional);
    sprite_set_rgba(text_page_body->sprite, 200, 200, 200, 255);

    constexpr s16 on_screen = TextRecord::outlined | TextRecord::typed;
    // The look is also the index of the name. Only looks up to 29 come here, which fits the 30
    // names.
    text_record_put_string(text_page_title, on_screen | TextRecord::notifies, 0, 0, speaker_names[look]);
    text_record_put_string(text_page_body, on_screen, 0, 0, expanded_text);
    for (const Ptr<TextRecord> record : {Ptr<TextRecord>(text_page_title), Ptr<TextRecord>(text_page_body)})
        text_record_apply_style(record, TextRecord::fades_in | TextRecord::timed, time & 0xFFFF);
    text_record_set_notify(text_page_body, 0);
}

} // namespace

void text_page_setup(u8 entry, s32 page, s32 time) {
    const Ptr<u8> place = find_page(entry, page);
    if (!place) { // nobody has to wait for it
        event_wait_complete(EventWait::text_gone, 0);
        return;
    }
    shown_text_page = u8(page);
    const u8 look = *place;
    const Ptr<char> text = (place + 1).as<char>();
    if (look >= left_line) show_window_line(look, text);
    else show_page(look, text, time);
}

// Goes by the list of records and not by text_page_is_open: the page is shown as long as its body
// is linked there.
bool text_page_is_shown() {
    for (Ptr<TextRecord> record = first_text_record; record; record = record->next)
        if (record == text_page_body) return true;
    return false;
}
void text_page_close() {
    text_record_unlink(text_page_title);
    text_record_unlink(text_page_body);
    text_page_is_open = false;
}

void text_page_show_centered(u32, s32 y, u8 entry, u8 page, s32 line_height) {
    constexpr s32 width = 268, most_lines = 12, menu_line_height = 14;
    const Ptr<u8> place = find_page(entry, page);
    if (!place) return;
    // The pause begins only once the page is found, so the early return can't leave drawing
    // paused.
    drawing_pause();
    text_record_create(text_page_body, menu_page_image, 26, 20, width, 220, TextRecord::proportional);
    shown_text_page = page;
    text_expand_placeholders(expanded_text, (place + 1).as<char>());

    Ptr<char> line = expanded_text;
    for (s32 i = 0; i < most_lines && line; ++i) {
        const Ptr<char> end = find_char(line, '\n');
        // The line break becomes the end of the string, so each line can be measured and put by
        // itself.
        if (end) *end = char(0);
        // At the menu's line height every line counts as 260 wide and starts at 4, so the lines
        // share a left edge. Otherwise each is centred: one of 100 starts at 84.
        const s32 line_width = line_height == menu_line_height ? 260 : text_measure_width(line, 0);
        // The record's top is at 20, so `y` counts from the top of the screen. With y 60 and a
        // line height of 14 the third line lies at 68 within the record.
        text_record_put_string(text_page_body, TextRecord::fades_in | TextRecord::outlined, (width - line_width) / 2,
                               y - 20 + i * line_height, line);
        line = end ? end + 1 : end;
    }
    drawing_resume();
}
void text_page_record_remove() { text_record_unlink(text_page_body); }

void text_expand_placeholders(Ptr<char> to, Ptr<char> text) {
    constexpr s32 longest_piece = 11; // a number, or what a button is called
    // A piece may still begin at place 580 of the 592. Its 11 characters end at 590, which leaves
    // the last place for the closing zero.
    const Ptr<char> last = to + s32(expanded_text_room) - longest_piece;
    const auto put_number = [&to](u32 number) {
        int_to_decimal(to, number);
        to += s32(string_length(to));
    };
    for (; *text != 0 && to < last; ++text) {
        if (starts_wide_letter(*text) && text[1] != 0) {
            *to++ = char(*text++);
            *to++ = char(*text);
        } else if (*text == '%' && text[1] == 'w') {
            put_number(shown_pak);
            ++text;
        } else if (*text == '%' && text[1] == 'N') {
            const Local<s32> counter;
            // One step back, because the loop itself steps on: after "%N12" it continues right
            // behind the 2.
            text = string_to_int(text + 2, counter) - 1;
            put_number(u32(event_counter_get(u8(*counter))));
        } else if (*text == '%' && text[1] == 'B' && text[2] != 0) {
            text += 2;
            // Cut to the longest piece, or a long name could run past the end of the buffer.
            for (const char letter : hooks.name_of_button(assigned_button(*text)).substr(0, longest_piece))
                *to++ = upper(letter);
        } else {
            *to++ = upper(*text);
        }
    }
    *to = char(0);
}

// Fills in no placeholders, so a "%N" in a rolling line stays as it is.
void text_string_upcase_copy(Ptr<char> to, Ptr<char> text) {
    const Ptr<char> last = to + s32(expanded_text_room) - 1;
    for (; *text != 0 && to < last; ++text) *to++ = upper(*text);
    *to = char(0);
}

// "%A5" and "%A12" in one text give 17. The digits needn't be skipped, since the loop passes over
// whatever isn't a '%'.
s32 text_sum_marked_numbers(Ptr<char> text) {
    s32 sum = 0;
    for (; *text != 0; ++text) {
        if (*text != '%' || text[1] != 'A') continue;
        const Local<s32> number;
        string_to_int(text + 2, number);
        sum += *number;
    }
    return sum;
}

extern const std::span<const RoutineEntry> text_page_routines{
    routines<text_page_setup, text_page_show_centered, text_page_record_remove, text_expand_placeholders,
             text_string_upcase_copy, text_sum_marked_numbers>};

} // namespace game
