/// The head-up display of a player who plays alone. One object keeps it up to date and draws it in this order: life
/// (life_bars.hpp), rounds (ammunition.hpp), weapon and alarm (weapon_box.hpp), the opponent's life, marks over targets
/// (target_marks.hpp), and the frame of a gun sight. Matches draw the same elements for each view.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/upward_calls.hpp"

namespace game {

/// By these numbers the program is told of an element before it is drawn.
enum class DisplayElement : s32 { life, rounds, weapon, alarm, opponent_life, first_mark };

/// False when there is no room for it.
bool spawn_hud_object();
GUEST_ROUTINE(0x800D23AC, spawn_hud_object);
void hud_object_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x800D1E24, hud_object_update);
void hud_object_draw(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x800D20CC, hud_object_draw);

/// Loads the pictures, also after a screen that lay over them.
void hud_load_graphics();
GUEST_ROUTINE(0x800CEBF0, hud_load_graphics);
inline constexpr Ptr<u8> display_art(0x8020D800);
inline constexpr u32 display_art_entry = 7, display_art_room = 0xBE0; // texts are drawn into images behind them

} // namespace game
