/// The box with the weapon in hand and what is left for it, and the detector's lamp, which gives the alarm when there
/// is something to find near the player.
#pragma once

#include "game/two_d/sprites.hpp"

namespace game {

void hud_draw_weapon();
GUEST_ROUTINE(0x800CF7E8, hud_draw_weapon);
void hud_draw_alert();
GUEST_ROUTINE(0x800CFA9C, hud_draw_alert);

inline constexpr GlobalArray<0x801109B0, Ptr<Sprite2D>, 5> weapon_signs; // by their rows on the page of weapons
inline constexpr Global<0x801106E0, Sprite2D> unlimited_rounds_sign;
inline constexpr GlobalText<0x8011B718, 4> magazine_size_text;
inline constexpr GlobalText<0x8011B71C, 4> times_text;
inline constexpr GlobalText<0x8011B720, 8> rounds_left_text;

inline constexpr Global<0x80110668, Sprite2D> lamp_frame;
inline constexpr GlobalArray<0x801109CC, Ptr<Sprite2D>, 6> lamp_pictures; // three at rest, three for the alarm
inline constexpr GlobalArray<0x801109C4, u8, 6> weapon_lamp_colours;      // red, green and blue of each
inline constexpr Global<0x801109E4, u8> alarm_countdown;
inline constexpr u8 alarm_frames = 15;

} // namespace game
