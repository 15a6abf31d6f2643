/// A text over the screen, and after half a second a menu below it. There is one at a time.
#pragma once

#include "game/objects/object_pool.hpp"

namespace game {

enum DialogFlag : u16 {
    asks_menu_1 = 0x01,
    closes_by_itself = 0x02, // after a second and a half
    holds_world = 0x04,      // nothing else moves meanwhile
    asks_menu_2 = 0x08,
    asks_menu_31 = 0x10,
    asks_menu_30 = 0x20,
    close_lines = 0x40,
};

/// Shows a page of an entry of the text archive. False when there is no room for it.
bool spawn_dialog(u32 unused, s32 y, u8 text_entry, u8 page, u16 flags, s16 menu_y);
GUEST_ROUTINE(0x80093538, spawn_dialog);
void dialog_update(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x800933AC, dialog_update);
void dialog_close();
GUEST_ROUTINE(0x800934E4, dialog_close);

inline constexpr Global<0x80165E6A, u8> dialog_page; // tells which dialog it is
inline constexpr Global<0x801CB06C, s32> dialog_choice;

// What texts and menus of dialogs show.
inline constexpr Global<0x8015875C, u8> shown_pak;  // from 1 on
inline constexpr Global<0x8015875D, u8> shown_paks; // a bit for each

} // namespace game
