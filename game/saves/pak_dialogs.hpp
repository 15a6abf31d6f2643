/// What players are told and asked about controller paks.
#pragma once

#include "game/saves/save_file.hpp"

namespace game {

/// Pages of the texts about paks.
enum PakPage : u8 {
    pak_failed = 0,
    pak_is_damaged = 1,
    no_pak_there = 2,
    game_was_loaded = 4,
    game_was_saved = 5,
    no_room_on_pak = 6,
    file_was_made = 12,
    pak_was_repaired = 14,
    choose_pak_for_file = 16,
    file_was_not_made = 17,
    choose_pak_to_load = 18,
    save_options_again = 22,
    data_is_damaged = 23,
    other_device_there = 24,
};
void open_pak_dialog(s32 y, PakPage page, u16 flags, s16 menu_y);

/// Opens a dialog about the next pak that doesn't work, if there is one.
bool pak_report_next_problem();
GUEST_ROUTINE(0x80090394, pak_report_next_problem);
inline constexpr Global<0x8010D614, s32> problem_pak; // to be looked at next

/// Looks for the game's file or room for it, and says so in a dialog.
void pak_startup_check();
GUEST_ROUTINE(0x80090144, pak_startup_check);

} // namespace game
