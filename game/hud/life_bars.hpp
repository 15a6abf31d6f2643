/// Bars that show how much life somebody has. They show a loss at once, and what is lost for a while longer: it stays
/// half visible and shrinks.
#pragma once

#include "game/two_d/rectangles.hpp"

namespace game {

/// By player, in tenths. A featured opponent has the second place.
inline constexpr GlobalArray<0x801B1168, s16, 4> shown_life;

void hud_draw_life(s32 player, s32 x, s32 y);
GUEST_ROUTINE(0x800CF6A8, hud_draw_life);
void hud_draw_second_life(); // the opponent's
GUEST_ROUTINE(0x800CF76C, hud_draw_second_life);
void hud_draw_bar(s32 x, s32 y, s16 life, s32 full_life, s16 shown, Ptr<Colour> colour, s32 is_opponent);
GUEST_ROUTINE(0x800CF3C8, hud_draw_bar);

inline constexpr Global<0x8011B710, Colour> player_life_colour; // as long as he has much
inline constexpr Global<0x8011B714, Colour> opponent_life_colour;
inline constexpr Global<0x801106B8, Sprite2D> player_life_sign;
inline constexpr Global<0x80110500, Sprite2D> opponent_life_sign;

} // namespace game
