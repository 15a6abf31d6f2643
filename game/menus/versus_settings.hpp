/// Where players agree upon a match: its menu, what is set so far, and who will fight.
#pragma once

#include "game/two_d/sprites.hpp"

namespace game {

/// Applies the rules that were chosen last, and gives a fourth player a figure that nobody else has.
void versus_settings_begin();

/// Gives the screen its three lines, from the second item on. Returns the room behind them.
Ptr<u8> versus_settings_items_setup(Ptr<u8> room);
GUEST_ROUTINE(0x800DFFF4, versus_settings_items_setup);
void versus_settings_draw();
GUEST_ROUTINE(0x800E00D4, versus_settings_draw);

// The menus' lines for the limits.
void versus_time_limit_set(u8 minutes);
GUEST_ROUTINE(0x800DFFAC, versus_time_limit_set);
void versus_score_limit_set(u8 thousands);
GUEST_ROUTINE(0x800DFFD0, versus_score_limit_set);

// --- steps -----------------------------------------------------------------------------------------------------------

enum VersusLine : s32 { rules_line, map_line, limit_line, versus_line_count };
void versus_settings_text_update(s32 line);
GUEST_ROUTINE(0x800DFD50, versus_settings_text_update);

/// The box with a player's figures.
void versus_player_panel_rect(s32 player, Ptr<s32> x, Ptr<s32> y, Ptr<s32> width, Ptr<s32> height);
GUEST_ROUTINE(0x800DFBA8, versus_player_panel_rect);
void versus_emblem_draw();
GUEST_ROUTINE(0x800DFC8C, versus_emblem_draw);
void versus_icon_draw_duel(s32 choice, s32 x, s32 y);
GUEST_ROUTINE(0x800DD9A4, versus_icon_draw_duel);
void versus_icon_draw_group(s32 choice, s32 x, s32 y);
GUEST_ROUTINE(0x800DDA38, versus_icon_draw_group);

// --- texts -----------------------------------------------------------------------------------------------------------

// By number, from 1 on; with more players some have a place for the number of opponents.
inline constexpr GlobalArray<0x80112B00, Ptr<char>, 5> names_of_rules_for_two;
inline constexpr GlobalArray<0x80112B14, Ptr<char>, 4> names_of_rules_for_more;
inline constexpr GlobalText<0x8011C9C0, 12> no_limit_text;
inline constexpr GlobalText<0x8011C9CC, 12> score_limit_text;
inline constexpr GlobalText<0x8011C9D8, 8> time_limit_text;
inline constexpr GlobalArray<0x8011C9E0, s32, versus_line_count> letters_of_lines;
inline constexpr GlobalArray<0x8011C9EC, s32, versus_line_count> places_of_lines;

// --- pictures --------------------------------------------------------------------------------------------------------

inline constexpr Global<0x80112814, Sprite2D> versus_emblem;
inline constexpr GlobalArray<0x80112868, Ptr<Sprite2D>, 30> icons_for_two;
inline constexpr GlobalArray<0x801128E0, Ptr<Sprite2D>, 6> icons_for_more;
inline constexpr GlobalArray<0x80112B24, Ptr<Sprite2D>, 4> player_labels;

} // namespace game
