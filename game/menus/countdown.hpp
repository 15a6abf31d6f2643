/// Twenty seconds for who has died: whoever presses START goes on from the last checkpoint.
#pragma once

#include "game/menus/menus.hpp"
#include "game/two_d/sprites.hpp"

namespace game {

/// 0 is the countdown, other numbers are menus (MenuId), on an object of their own. Scripts wait for the end. False
/// when there is no room for another object.
bool spawn_menu_host(s32 menu);
GUEST_ROUTINE(0x800DD388, spawn_menu_host);
void countdown_screen_update(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x800DD270, countdown_screen_update);
void countdown_screen_draw(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x800DD178, countdown_screen_draw);

inline constexpr Global<0x80112124, s32> countdown_frames;
inline constexpr Global<0x80111DB0, Sprite2D> countdown_picture;
inline constexpr Ptr<u8> countdown_art(0x80207800);
inline constexpr GlobalText<0x8011C4F4, 4> countdown_text;

} // namespace game
