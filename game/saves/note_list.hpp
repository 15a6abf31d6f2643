/// The list of all files on a controller pak, where players can delete some. It opens for who holds START while the
/// program starts.
#pragma once

#include "game/saves/save_file.hpp"
#include "game/two_d/text.hpp"

namespace game {

/// False when no pak can be listed.
bool note_manager_open();
/// Once a frame. The front end goes on by itself when the player leaves.
void note_manager_step();

inline constexpr s32 notes_on_pak = 16;
inline constexpr Global<0x8010DCF4, s32> shown_notes; // the pak whose files are listed

/// Writes a line for each file. False when the pak doesn't answer.
bool pak_list_notes(s32 pak, Ptr<TextRecord> list, Ptr<s32> free_bytes);
GUEST_ROUTINE(0x80092804, pak_list_notes);
void pak_list_highlight_line(s32 line);
GUEST_ROUTINE(0x8008EE50, pak_list_highlight_line);
bool pak_note_exists(s32 pak, s32 note);
GUEST_ROUTINE(0x80092D5C, pak_note_exists);
bool pak_delete_note(s32 pak, s32 note);
GUEST_ROUTINE(0x80092DE4, pak_delete_note);

/// Texts of whatever screen is open: the pause screen's pages have them, too.
inline constexpr GlobalArray<0x80178FC0, TextRecord, 7> screen_texts;

inline constexpr GlobalText<0x80118D14, 32> notes_title;
inline constexpr GlobalText<0x80118D34, 36> notes_other_paks;
inline constexpr GlobalText<0x80118D58, 28> notes_prompt;
inline constexpr GlobalText<0x80118D74, 36> notes_how_to_choose;
inline constexpr GlobalText<0x80118D98, 16> notes_free_pages;
inline constexpr GlobalText<0x80118DA8, 32> notes_sure;
inline constexpr GlobalText<0x80119058, 16> empty_note;
inline constexpr GlobalText<0x80119068, 36> empty_note_size; // with an extension and a number, as files have them
inline constexpr GlobalText<0x8011908C, 8> note_number;
inline constexpr GlobalText<0x80119094, 4> note_pages;
inline constexpr GlobalText<0x80119098, 16> notes_leave;

} // namespace game
