/// The game's file on a controller pak: the options, and ten saved games. No saved game is ever lost: a file that is
/// there is never made anew, and what is damaged hides nothing else.
#pragma once

#include "game/stage/options.hpp"
#include "game/system/controller_paks.hpp"

namespace game {

inline constexpr u32 pak_count = 4;
inline constexpr u8 no_pak = 255;
inline constexpr Global<0x8010DD31, u8> save_pak;                      // that has the game's file
inline constexpr GlobalArray<0x801BFBE0, u32, pak_count> pak_statuses; // as the last look found them

// Of a pak that can be used. New ones are there, but were changed since the last look.
enum UsableStatus : u32 { pak_is_known = 0, pak_is_new = 2 };
// Statuses that the paks of this program never have.
enum BrokenStatus : u32 { pak_doesnt_answer = 4, pak_is_broken = 10, pak_is_other_device = 11 };

/// A saved game: the first bytes of `stage_progress`.
union SaveSlot {
    u8 bytes[160];
    Field<0x00, u8> difficulty;
    Field<0x01, u8> stage; // with which it goes on; `stage_count` when the game was won
    Field<0x6E, u8> player_mode;
    Field<0x74, u32> frames; // of play; 0 in a free slot
    Field<0x9E, u16> sum;
};
static_assert(fits(&SaveSlot::difficulty, &SaveSlot::stage, &SaveSlot::player_mode, &SaveSlot::frames, &SaveSlot::sum));
inline constexpr s32 save_slot_count = 10;
inline constexpr Global<0x8010DD10, Ptr<SaveSlot>> save_slots; // as they were read last

inline constexpr s32 slots_place = sizeof(Options), save_file_size = 2304;

// --- making sure that there is a file --------------------------------------------------------------------------------

enum class SaveFile { is_there, was_made, has_no_room, failed };
/// Writes the options into the game's file, and makes one where there is none.
SaveFile ensure_save_file(u32 pak);

// --- paks ------------------------------------------------------------------------------------------------------------

/// Looks whether there is a pak that can be used.
bool pak_probe_channel(u32 pak);
GUEST_ROUTINE(0x80092140, pak_probe_channel);
/// Looks for all paks. False when one of them is broken or something else.
bool pak_probe_all();
GUEST_ROUTINE(0x800921AC, pak_probe_all);
// As the last look found them.
bool pak_is_usable(u32 pak);
bool pak_any_usable();
GUEST_ROUTINE(0x80093284, pak_any_usable);
/// Tries to mend a pak that is broken.
bool pak_repair_channel(u32 pak);
GUEST_ROUTINE(0x800932CC, pak_repair_channel);

/// 0 when there is no room for another file's name.
s32 pak_free_bytes(u32 pak);
GUEST_ROUTINE(0x80092ABC, pak_free_bytes);
void pak_measure_free_space(Ptr<u8> pages); // of all paks
GUEST_ROUTINE(0x80092B1C, pak_measure_free_space);
u32 paks_with_room(); // for the game's file: a bit for each

// Nobody in the game asks these two, mods can.
/// Free pages of all paks, and whether the game's file was found in three attempts, a bit for each.
void pak_survey_channels(Ptr<u8> pages, Ptr<u8> found);
GUEST_ROUTINE(0x80092BD8, pak_survey_channels);
/// Free pages of the better of the first two paks; 123 when one of them has the game's file.
s32 pak_best_free_pages();
GUEST_ROUTINE(0x80092D00, pak_best_free_pages);

// --- options ---------------------------------------------------------------------------------------------------------

/// Whether the pak has options that aren't damaged.
bool pak_verify_options_block(u32 pak);
GUEST_ROUTINE(0x80093098, pak_verify_options_block);
u32 pak_scan_saved_games(); // a bit for each pak that has
GUEST_ROUTINE(0x8009311C, pak_scan_saved_games);
/// Has the options count, and the pak be the one for saved games.
bool pak_load_options_block(u32 pak);
GUEST_ROUTINE(0x80092F9C, pak_load_options_block);
bool pak_save_options(u32 pak);
GUEST_ROUTINE(0x8009318C, pak_save_options);
bool options_block_changed(); // since they were loaded or saved
GUEST_ROUTINE(0x80092454, options_block_changed);

// --- saved games -----------------------------------------------------------------------------------------------------

/// Reads all slots; damaged ones come out free. False when the file can't be read.
bool pak_read_slots(u32 pak);
GUEST_ROUTINE(0x80092680, pak_read_slots);
/// Saves the game as it is now, and the options.
bool pak_write_slot(u32 pak, s32 slot);
GUEST_ROUTINE(0x80092590, pak_write_slot);
/// Writes down how the player is now.
void slot_fill_from_progress(Ptr<SaveSlot> slot);
GUEST_ROUTINE(0x800923F0, slot_fill_from_progress);
/// Has the player be as he was in a slot that was read.
void slot_restore_progress(s32 slot);
GUEST_ROUTINE(0x80092754, slot_restore_progress);

// --- steps -----------------------------------------------------------------------------------------------------------

inline constexpr GlobalArray<0x801B1128, GamePak, pak_count> game_paks;
inline constexpr GlobalText<0x8010DD14, 20> save_file_name;
inline constexpr GlobalText<0x80118F98, 4> save_file_extension;
inline constexpr Global<0x8010DD28, u16> save_file_company;
inline constexpr Global<0x8010DD2C, u32> save_file_game;
inline constexpr Global<0x8011D780, Options> saved_options; // as they are on the pak

bool pak_init_channel(Ptr<GamePak> pak, s32 channel);
GUEST_ROUTINE(0x800920A8, pak_init_channel);
bool pak_status_ok(Ptr<GamePak> pak); // of the last request
GUEST_ROUTINE(0x80092054, pak_status_ok);
bool pak_find_save_file(Ptr<GamePak> pak, Ptr<char> name, Ptr<char> extension, s32 create, s32 size);
GUEST_ROUTINE(0x80092260, pak_find_save_file);
bool pak_open_save_file(u32 pak);
GUEST_ROUTINE(0x800922F8, pak_open_save_file);
bool pak_read_file(Ptr<GamePak> pak, s32 offset, s32 size, Ptr<u8> buffer);
GUEST_ROUTINE(0x80092384, pak_read_file);
bool pak_write_file(Ptr<GamePak> pak, s32 offset, s32 size, Ptr<u8> buffer);
GUEST_ROUTINE(0x800923B8, pak_write_file);
bool pak_write_options_block(u32 pak); // into the open file
GUEST_ROUTINE(0x800924B4, pak_write_options_block);
/// Only where there is none.
bool pak_create_save_file(u32 pak);
GUEST_ROUTINE(0x800931C4, pak_create_save_file);
u16 slot_checksum(Ptr<u8> slot);
GUEST_ROUTINE(0x80092004, slot_checksum);
u16 options_block_checksum(Ptr<u8> block);
GUEST_ROUTINE(0x8009202C, options_block_checksum);

} // namespace game
