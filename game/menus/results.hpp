/// What stages and games were worth: the results after a stage, the summary of a whole game, and the best games. New
/// kinds of games and fighters are unlocked here.
#pragma once

#include "game/menus/menu_screens.hpp"

namespace game {

// Each writes a screen's texts, and returns where the next ones can lie.

/// A stage that was just finished (`is_new`) also counts for the running game and the best scores.
Ptr<u8> stage_results_setup(Ptr<u8> room, bool is_new);
GUEST_ROUTINE(0x800DE3F8, stage_results_setup);
/// Of the game that `game_record` has.
Ptr<u8> game_summary_setup(Ptr<u8> room);
GUEST_ROUTINE(0x800DF0AC, game_summary_setup);
Ptr<u8> record_slot_summary_setup(Ptr<u8> room, s32 difficulty, s32 y);
GUEST_ROUTINE(0x800DF750, record_slot_summary_setup);

void results_screen_draw();
GUEST_ROUTINE(0x800DF998, results_screen_draw);
void records_screen_draw();
GUEST_ROUTINE(0x800DFA4C, records_screen_draw);

inline constexpr Global<0x80112A98, Sprite2D> results_picture;
inline constexpr Global<0x80112AC0, Sprite2D> star_sprite;
inline constexpr GlobalArray<0x80112AE8, s32, 3> starred_items; // -1 is none

// --- steps -----------------------------------------------------------------------------------------------------------

/// At x = -1 it is centred. Returns the place behind its image.
Ptr<u8> menu_add_text_item(s32 item, Ptr<u8> image, s32 x, s32 y, Ptr<char> text, s32 letter_width, s32 height,
                           s16 font);
GUEST_ROUTINE(0x800DE1D0, menu_add_text_item);

s32 difficulty_bonus_value(); // for the ending
GUEST_ROUTINE(0x800DE194, difficulty_bonus_value);

// Fighters for matches: those for the sum of all stages' best scores, and those for the end of a game.
bool score_unlock_flags_test(s32 score);
GUEST_ROUTINE(0x800DE310, score_unlock_flags_test);
void score_unlock_flags_set(s32 score);
GUEST_ROUTINE(0x800DE38C, score_unlock_flags_set);
bool difficulty_unlock_flags_test(s32 difficulty);
GUEST_ROUTINE(0x800DEFCC, difficulty_unlock_flags_test);
void difficulty_unlock_flags_set(s32 difficulty);
GUEST_ROUTINE(0x800DF044, difficulty_unlock_flags_set);
inline constexpr GlobalArray<0x80112AF4, s32, 3> difficulty_unlock_ends;

// --- texts -----------------------------------------------------------------------------------------------------------

inline constexpr GlobalText<0x8011C76C, 24> stage_heading;
inline constexpr GlobalText<0x8011C784, 16> clock_text;
inline constexpr GlobalText<0x8011C794, 8> points_heading;
inline constexpr GlobalText<0x8011C79C, 20> life_lost_text;
inline constexpr GlobalText<0x8011C7B0, 20> enemies_down_text;
inline constexpr GlobalText<0x8011C7C4, 20> clean_hits_text;
inline constexpr GlobalText<0x8011C7D8, 4> row_points_text;
inline constexpr GlobalText<0x8011C7DC, 16> unhurt_text;
inline constexpr GlobalText<0x8011C7EC, 20> hand_gun_only_text;
inline constexpr GlobalText<0x8011C800, 24> no_remedies_text;
inline constexpr GlobalText<0x8011C818, 16> this_stage_text;
inline constexpr GlobalText<0x8011C828, 4> stage_points_text;
inline constexpr GlobalText<0x8011C82C, 20> best_of_all_text;
inline constexpr GlobalText<0x8011C840, 16> so_far_text;
inline constexpr GlobalText<0x8011C850, 4> score_text;
inline constexpr GlobalText<0x8011C854, 36> new_fighter_text;
inline constexpr GlobalText<0x8011C878, 24> game_heading;
inline constexpr GlobalText<0x8011C890, 12> score_heading;
inline constexpr GlobalText<0x8011C89C, 4> large_score_text;
inline constexpr GlobalText<0x8011C8A0, 20> stages_text;
inline constexpr GlobalText<0x8011C8B4, 12> ending_text;
inline constexpr GlobalText<0x8011C8C0, 12> time_text;
inline constexpr GlobalText<0x8011C8CC, 28> gauntlet_opens_text;
inline constexpr GlobalText<0x8011C8E8, 36> new_fighters_text;
inline constexpr GlobalText<0x8011C90C, 32> arsenal_opens_text;
inline constexpr GlobalText<0x8011C92C, 32> one_hit_opens_text;

} // namespace game
