/*
 * Shows the sixteen notes of one pak as text drawn into images, and lets the player move over
 * them, change paks and delete. The list is drawn once in a dim colour; the selected line is a
 * bright copy of its pixels laid over it. Deleting takes two buttons, A to ask and B to confirm,
 * and moving to another line takes the question back. After a deletion or a change of pak
 * everything is read from the pak again.
 */
#include "game/saves/note_list.hpp"

#include "game/front_end/front_end.hpp"
#include "game/graphics/frame.hpp"
#include "game/menus/menu_controls.hpp"
#include "game/text/formatted_text.hpp"
#include "game/text/strings.hpp"
#include "game/two_d/fonts.hpp"

namespace game {
namespace {

constexpr s32 list_top = 68, line_height = 8, page_size = 256;
constexpr Global<0x8011D778, u32> delete_is_armed;

// From the top of the screen down, but for the list and the bright copy of its selected line.
constexpr auto& records = screen_texts;
// Indexes both `places` and `records`, so its order has to match the table below.
enum Record : u32 { list, prompt, how_to_choose, free_pages, selected_line, title, other_paks };
struct Place {
    u32 image;
    s16 y, height;
    u8 colour[3];
};
// The list is 136 high for 17 lines of 8: sixteen notes and the one for leaving. The images lie
// close together, 0xA00 bytes apart for single lines and 0xAA00, seventeen times that, for the
// list, so a greater height needs other addresses, too.
constexpr Place places[records.count]{
    {0x80207800, list_top, 136, {120, 147, 165}}, {0x80212200, 48, 8, {255, 255, 255}},
    {0x80212C00, 60, 8, {255, 128, 255}},         {0x80213600, 208, 8, {255, 255, 255}},
    {0x80214000, list_top, 8, {255, 255, 255}},   {0x80214A00, 28, 8, {255, 255, 128}},
    {0x80215400, 36, 8, {255, 255, 128}},
};

// Shares the first word of the front end's menu. 0 to 15 are notes, 16 is the line for leaving.
const Ptr<s32> cursor(front_end_menu.address);

// Centres the text, counting 8 pixels for a character: on a screen 320 wide, 20 characters begin
// at 80. The text with its end has to fit into 64 bytes.
template <class... Args> void write(Record record, Ptr<char> format, Args... arguments) {
    const Local<char, 64> text;
    format_string(text, format, PackedArguments<2>(arguments...));
    const s32 x = (s32(screen_width) - 8 * s32(string_length(text))) / 2;
    text_record_put_string(records + s32(record), TextRecord::cleared, x, 0, text);
}

// Runs whenever the selection or the list changes, so a confirmation can't carry over to a note it
// wasn't given for.
void ask_what_to_do() {
    write(prompt, notes_prompt);
    pak_list_highlight_line(*cursor);
    delete_is_armed = false;
}

/// Lists the pak again, or else the next one in this direction that can be listed.
bool show_pak(s32 step) {
    const Local<s32> free_bytes;
    for (u32 tries = 0; tries < pak_count; ++tries) {
        if (pak_list_notes(shown_notes, records + s32(list), free_bytes)) {
            write(title, notes_title, shown_notes + 1);
            write(other_paks, notes_other_paks, shown_notes + 1);
            write(how_to_choose, notes_how_to_choose);
            write(free_pages, notes_free_pages, *free_bytes / page_size);
            // Comes after the list is drawn, since the highlight copies its pixels.
            ask_what_to_do();
            return true;
        }
        // The mask wraps round in both directions, which needs a power of two: with four paks, -1
        // becomes 3. With a step of 0 the same pak is tried again.
        shown_notes = (shown_notes + step) & s32(pak_count - 1);
    }
    return false;
}

void leave() { front_end_enter_state(FrontEndState::attract); }
void show_other_pak(s32 step) {
    // Keeps half-written texts off the screen while the pak is read.
    drawing_pause();
    shown_notes = (shown_notes + step) & s32(pak_count - 1);
    const bool shown = show_pak(step);
    drawing_resume();
    if (!shown) leave();
}

/// Its file state, or the reason why there is none.
s32 look_at_note(Ptr<GamePak> pak, s32 note, Ptr<PakFileState> state) {
    pak->file = note;
    pak_describe_file(pak, state);
    return pak->result;
}

bool prepare(Ptr<GamePak> pak, s32 channel) {
    // A first call that finds the pak new is followed by a second one, whose answer then counts.
    return pak_init_channel(pak, channel) && (pak->result != pak_is_new || pak_init_channel(pak, channel));
}

} // namespace

bool note_manager_open() {
    shown_notes = 0;
    for (u32 i = 0; i < records.count; ++i) {
        const Place& place = places[i];
        const Ptr<TextRecord> record = records + s32(i);
        text_record_create(record, Ptr<u8>(place.image), 0, place.y, s32(screen_width), place.height,
                           TextRecord::small);
        sprite_set_rgba_bytes(record->sprite, place.colour[0], place.colour[1], place.colour[2], 255);
    }
    // The records have to exist by now, as listing draws into them. If no pak can be listed, they
    // are taken down again.
    if (show_pak(1)) return true;
    text_records_clear();
    shown_notes = 0;
    return false;
}

void note_manager_step() {
    switch (menu_pad_input(0, pad_up | pad_down)) {
    case pad_up:
        if (step_value_down_with_sound(cursor, 0)) ask_what_to_do();
        return;
    case pad_down:
        // One past the last note, to reach the line for leaving.
        if (step_value_up_with_sound(cursor, notes_on_pak)) ask_what_to_do();
        return;
    case pad_a:
        if (*cursor == notes_on_pak) return leave();
        // An empty note has nothing to delete, so the question isn't asked.
        if (!pak_note_exists(shown_notes, *cursor)) return;
        write(prompt, notes_sure);
        delete_is_armed = true;
        return;
    case pad_b:
        if (!delete_is_armed) return;
        pak_delete_note(shown_notes, *cursor);
        // The result of deleting isn't looked at; the fresh list shows what is on the pak now.
        return show_other_pak(0);
    case pad_start: return leave();
    case pad_l: return show_other_pak(-1);
    case pad_r: return show_other_pak(1);
    }
}

bool pak_list_notes(s32 pak, Ptr<TextRecord> to, Ptr<s32> free_bytes) {
    sprite_clear_image(to->sprite);
    const Ptr<GamePak> record = game_paks + pak;
    if (!prepare(record, pak)) return false;
    *free_bytes = pak_count_free_bytes(record);

    const Local<PakFileState> state;
    for (s32 note = 0; note < notes_on_pak; ++note) {
        const s32 y = line_height * note, status = look_at_note(record, note, state);
        if (status == trelix::pak_no_such_file) {
            text_record_put_formatted(to, 0, 32, y, empty_note, PackedArguments<5>(note + 1));
            text_record_put_formatted(to, 0, 240, y, empty_note_size,
                                      PackedArguments<5>(Ptr<char>(save_file_extension), 0));
            continue;
        }
        // Any other failure ends the whole listing, and the caller goes on to another pak.
        if (status != trelix::pak_done) return false;
        text_record_put_formatted(to, 0, 32, y, note_number, PackedArguments<5>(note + 1));
        s32 x = 56;
        // Names have up to 16 characters and end early at a 0. Glyphs differ in width, so each
        // says how far to move on.
        for (s32 i = 0; i < 16 && state->name[i] != 0; ++i) x += glyph_draw_name_char(to, x, y, state->name[i], 255);
        if (state->extension[0] != 0) glyph_draw_name_char(to, 240, y, state->extension[0], 255);
        // Sizes are in bytes: 2048 are shown as 8 pages.
        text_record_put_formatted(to, 0, 256, y, note_pages, PackedArguments<5>(s32(state->size) / page_size));
    }
    text_record_put_string(to, 0, 64, line_height * notes_on_pak, notes_leave);
    return true;
}

void pak_list_highlight_line(s32 line) {
    constexpr u32 bytes = screen_width * line_height;
    const Sprite2D &from = *records[list].sprite, &to = *records[selected_line].sprite;
    copy_memory(to.texels.value().address, from.texels.value().address + u32(line) * bytes, bytes);
    to.y = s16(list_top + line_height * line);
}

// False only when a usable pak says that the note is empty; other failures count as a note that
// exists.
bool pak_note_exists(s32 pak, s32 note) {
    const Local<PakFileState> state;
    return !pak_is_usable(u32(pak)) || look_at_note(game_paks + pak, note, state) != trelix::pak_no_such_file;
}

bool pak_delete_note(s32 pak, s32 note) {
    const Ptr<GamePak> record = game_paks + pak;
    if (!pak_init_channel(record, pak)) return true;
    const Local<PakFileState> state;
    // Deleting goes by name, extension and owner, all of which come from this look.
    if (look_at_note(record, note, state) != trelix::pak_done) return false;
    const Local<u16> company;
    const Local<u32> game;
    *company = state->company_code.value(); // the next look at the pak brings our own back
    *game = state->game_code.value();
    // Files belong to the game that made them, so one of another game can be deleted only under
    // that game's codes.
    pak_set_file_owner(company, game);
    pak_delete(record, state->name, state->extension);
    return pak_status_ok(record);
}

extern const std::span<const RoutineEntry> note_list_routines{
    routines<pak_list_notes, pak_list_highlight_line, pak_note_exists, pak_delete_note>};

} // namespace game
