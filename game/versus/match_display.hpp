/// What a match shows over the views: each player's gauges and marks in his own, then the lines between the views, the
/// last seconds, and who has won.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/two_d/rectangles.hpp"
#include "game/two_d/text.hpp"

namespace game {

/// Once for each view.
void match_flow_draw(Ptr<ObjectSlot> referee);
GUEST_ROUTINE(0x800B5400, match_flow_draw);
void match_view_hud_draw(s32 view);
GUEST_ROUTINE(0x800B4FD4, match_view_hud_draw);
void match_result_draw(s32 view);
GUEST_ROUTINE(0x800B4BD4, match_result_draw);
void score_text_draw(s32 x, s32 y, s32 player);
GUEST_ROUTINE(0x800B4E6C, score_text_draw);

inline constexpr Global<0x8010F828, u32> match_blink_frame; // up to 29
/// For who has nobody to show in his view.
void write_empty_view_text();

// --- pictures and texts ----------------------------------------------------------------------------------------------

inline constexpr Global<0x8010F6C0, Sprite2D> lost_sign;
inline constexpr Global<0x8010F6E8, Sprite2D> won_sign;
inline constexpr Global<0x8010F738, Sprite2D> drawn_sign;
inline constexpr Global<0x8010F788, Sprite2D> pause_sign;
inline constexpr Global<0x8010F7B0, Sprite2D> won_without_loss_sign;
inline constexpr Global<0x8010F7D8, Sprite2D> time_is_up_sign;

inline constexpr GlobalText<0x8011A820, 20> empty_view_line;
inline constexpr GlobalText<0x8011A834, 4> no_score_line;
inline constexpr GlobalText<0x8011A838, 28> score_line;
inline constexpr GlobalText<0x8011A854, 8> seconds_line;

} // namespace game
