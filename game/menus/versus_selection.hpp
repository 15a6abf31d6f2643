/// Where all players choose their figures at the same time, each with his own controller. Two players choose from a
/// grid, one figure or three; more players from a row, and then their teams. The figures turn above.
#pragma once

#include "game/two_d/text.hpp"

namespace game {

/// Has everybody begin anew. Returns the room behind the screen's texts.
Ptr<u8> versus_select_setup(Ptr<u8> room);
GUEST_ROUTINE(0x800E2320, versus_select_setup);
void versus_select_update();
GUEST_ROUTINE(0x800E0B68, versus_select_update);
void versus_select_draw();
GUEST_ROUTINE(0x800E2188, versus_select_draw);

/// Whether a figure may be chosen: it must be unlocked, and none of so many players may have it.
bool versus_choice_available(s32 choice, s32 players);
GUEST_ROUTINE(0x800E04E0, versus_choice_available);

// --- what has been chosen --------------------------------------------------------------------------------------------

inline constexpr u32 versus_player_limit = 4;
inline constexpr GlobalArray<0x8011FCD8, s32, versus_player_limit> versus_cursors; // choices
inline constexpr GlobalArray<0x8011FCE8, s32, versus_player_limit> versus_ready;
inline constexpr GlobalArray<0x8011FCF8, s32, versus_player_limit> versus_columns;
inline constexpr GlobalArray<0x8011FD08, s32, versus_player_limit> versus_rows;
inline constexpr GlobalArray<0x8011FD18, s32, versus_player_limit> versus_chosen_counts; // the team is one more
inline constexpr GlobalArray<0x8011FD28, s32, 3 * versus_player_limit> versus_chosen;    // -1 is none
inline constexpr GlobalArray<0x8011FD58, s8, versus_player_limit> versus_teams;          // -1 is none
inline constexpr GlobalArray<0x8011FD5C, u8, 2> versus_team_sizes;
inline constexpr GlobalArray<0x8011FD5E, u8, 2> versus_team_sizes_confirmed;
inline constexpr s32 versus_team_limit = 2;

/// Frames since everybody is ready; the last steps lead back to the settings.
inline constexpr Global<0x80112B44, s32> versus_leave_counter;

// --- steps -----------------------------------------------------------------------------------------------------------

bool versus_team_phase(s32 player); // he has his figure and chooses a team
GUEST_ROUTINE(0x800E0490, versus_team_phase);
// These return whether something moved.
bool versus_cursor_move(u16 pressed, s32 player);
GUEST_ROUTINE(0x800E0610, versus_cursor_move);
bool versus_team_input(u16 pressed, s32 player);
GUEST_ROUTINE(0x800E0984, versus_team_input);
void versus_team_assign(s32 player, s32 team);
GUEST_ROUTINE(0x800E090C, versus_team_assign);
void versus_slot_pose_confirm(s32 player, s32 choice);
GUEST_ROUTINE(0x800E0890, versus_slot_pose_confirm);
// Where choices and entries of the stored lists differed once.
s32 versus_choice_identity_a(s32 choice);
GUEST_ROUTINE(0x800E08FC, versus_choice_identity_a);
s32 versus_choice_identity_b(s32 choice);
GUEST_ROUTINE(0x800E0904, versus_choice_identity_b);
void versus_names_line_update();
GUEST_ROUTINE(0x800E0A0C, versus_names_line_update);

void versus_portraits_draw(); // behind the figures, of results too
GUEST_ROUTINE(0x800E2030, versus_portraits_draw);
void versus_grid_draw();
GUEST_ROUTINE(0x800E168C, versus_grid_draw);
void versus_row_draw();
GUEST_ROUTINE(0x800E1874, versus_row_draw);
void versus_teams_draw();
GUEST_ROUTINE(0x800E1D44, versus_teams_draw);
void versus_markers_draw(s32 players);
GUEST_ROUTINE(0x800E1A0C, versus_markers_draw);
void versus_grid_cell_pos(s32 choice, Ptr<s32> x, Ptr<s32> y);
GUEST_ROUTINE(0x800E1484, versus_grid_cell_pos);
void versus_row_cell_pos(s32 choice, Ptr<s32> x, Ptr<s32> y);
GUEST_ROUTINE(0x800E14E4, versus_row_cell_pos);

// --- what there is to choose from ------------------------------------------------------------------------------------

// Which kinds of characters they are stands in game/versus/match_settings.hpp.
inline constexpr GlobalArray<0x801129E4, Ptr<char>, 31> names_of_choices_for_two;
inline constexpr GlobalArray<0x80112A80, Ptr<char>, 6> names_of_choices_for_more;

// Animations of figures that are chosen, of winners, and of others. -1 leaves them as they are.
inline constexpr GlobalArray<0x80112988, s16, 30> waiting_poses_for_two;
inline constexpr GlobalArray<0x801129C4, s16, 6> waiting_poses_for_more;
inline constexpr GlobalArray<0x801128F8, s16, 30> winning_poses_for_two;
inline constexpr GlobalArray<0x80112934, s16, 6> winning_poses_for_more;
inline constexpr GlobalArray<0x80112940, s16, 30> losing_poses_for_two;
inline constexpr GlobalArray<0x8011297C, s16, 6> losing_poses_for_more;

// Pictures behind the figures, by number.
enum : s32 { no_portrait = 255 };
inline constexpr GlobalArray<0x80112A60, u8, 30> portraits_of_choices;
inline constexpr GlobalArray<0x80112B34, Ptr<Sprite2D>, 2> portrait_sprites;
inline constexpr GlobalArray<0x80112B3C, s32, 2> shown_portraits;

// Marks of the players beside what they point at.
inline constexpr GlobalArray<0x80112B48, Ptr<Sprite2D>, versus_player_limit> player_marks;
inline constexpr GlobalArray<0x8011CA08, s32, versus_player_limit> places_of_marks_x;
inline constexpr GlobalArray<0x8011CA18, s32, versus_player_limit> places_of_marks_y;

// Players in the boxes of the teams.
inline constexpr Global<0x80112B58, s32> team_label_distance_x;
inline constexpr Global<0x80112B5C, s32> team_label_distance_y;
inline constexpr GlobalArray<0x80112B60, s32, 2> team_labels_x;
inline constexpr Global<0x80112B68, s32> team_boxes_y;

} // namespace game
