#include "game/saves/pak_dialogs.hpp"

#include "game/menus/dialog.hpp"
#include "game/system/rumble.hpp"

#include <bit>

namespace game {
namespace {

constexpr u16 tells = asks_menu_1 | holds_world, asks = asks_menu_2 | holds_world,
              passes = closes_by_itself | holds_world;

void open_about(u32 pak, s32 y, PakPage page, u16 flags, s16 menu_y) {
    shown_pak = u8(pak + 1);
    open_pak_dialog(y, page, flags, menu_y);
}
/// Who has a pak that fails, as on a full disk, can play without: looking again would find the same.
void tell_result(u32 pak, bool worked, PakPage page) {
    if (worked) open_about(pak, 102, page, passes, 0);
    else open_pak_dialog(72, no_pak_there, asks, 156);
}

bool report(u32 pak) {
    switch (pak_statuses[pak]) {
    case pak_is_broken: open_about(pak, 72, pak_is_damaged, asks, 156); return true;
    case pak_doesnt_answer: open_about(pak, 72, pak_failed, tells, 156); return true;
    case pak_is_other_device:
        if (rumble_init_port(s32(pak)) == 0) return false;
        open_about(pak, 52, other_device_there, tells, 176);
        return true;
    default: return false;
    }
}

/// Calls `use` when there is one, and else has the player choose.
template <class Use> void use_or_choose(u32 paks, PakPage question, DialogFlag menu, Use use) {
    if (std::has_single_bit(paks)) return use(u32(std::countr_zero(paks)));
    shown_paks = u8(paks);
    open_pak_dialog(72, question, menu | holds_world, 136);
}

/// With options that are damaged, though its games may be fine. -1 is none.
s32 find_pak_with_file() {
    for (u32 pak = 0; pak < pak_count; ++pak)
        if (pak_is_usable(pak) && pak_open_save_file(pak)) return s32(pak);
    return -1;
}

} // namespace

void open_pak_dialog(s32 y, PakPage page, u16 flags, s16 menu_y) {
    constexpr u8 texts_about_paks = 41;
    spawn_dialog(0, y, texts_about_paks, page, flags, menu_y);
}

bool pak_report_next_problem() {
    if (!pak_probe_all())
        for (; problem_pak < s32(pak_count); ++problem_pak)
            if (report(u32(problem_pak.value()))) return true;
    problem_pak = 0;
    return false;
}

void pak_startup_check() {
    if (!pak_any_usable()) return open_pak_dialog(72, no_pak_there, asks, 156);
    if (const u32 saved = pak_scan_saved_games())
        return use_or_choose(saved, choose_pak_to_load, asks_menu_30,
                             [](u32 pak) { tell_result(pak, pak_load_options_block(pak), game_was_loaded); });
    if (const s32 pak = find_pak_with_file(); pak >= 0) {
        ensure_save_file(u32(pak));
        save_pak = u8(pak); // its games are there, even where no options can be written
        return tell_result(u32(pak), true, game_was_loaded);
    }
    if (const u32 room = paks_with_room())
        return use_or_choose(room, choose_pak_for_file, asks_menu_31,
                             [](u32 pak) { tell_result(pak, pak_create_save_file(pak), file_was_made); });
    open_pak_dialog(42, no_room_on_pak, asks, 166);
}

extern const std::span<const RoutineEntry> pak_dialog_routines{routines<pak_report_next_problem, pak_startup_check>};

} // namespace game
