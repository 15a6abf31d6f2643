/// What the opponent sees: himself in the picture, the player, and what stands between them.
#pragma once

#include "game/enemies/enemy_update.hpp"
#include "game/enemies/opponent.hpp"

namespace game {

void ai_view_and_steer(Ptr<Character> opponent);
GUEST_ROUTINE(0x800AE884, ai_view_and_steer);
/// Finds the bearings of the player and of his own goal. In every sixth frame he looks along his line of fire.
void ai_track_target(Ptr<Character> opponent);
GUEST_ROUTINE(0x800AEBB8, ai_track_target);
void ai_line_of_fire_check(Ptr<Character> opponent, Ptr<Vector> from, Ptr<Vector> to);
GUEST_ROUTINE(0x800B3244, ai_line_of_fire_check);

/// Whether he may attack now, or why not.
enum class AttackChance : s32 { no = 0, yes = 1, line_is_blocked = 2, is_too_near = 3, is_aside = 4 };
s32 ai_attack_permitted(Ptr<Character> opponent);
GUEST_ROUTINE(0x800AE7A0, ai_attack_permitted);

/// One step of a turn by this angle; beyond a quarter turn he makes two at once.
void ai_turn_toward(Ptr<Character> opponent, float angle, u32 fast);
GUEST_ROUTINE(0x800AE630, ai_turn_toward);
void ai_wrap_heading(Ptr<Character> opponent);
GUEST_ROUTINE(0x800AE57C, ai_wrap_heading);

inline constexpr Global<0x8011A1A8, ViewScale> view_of_opponents;

/// His steps are these times his speed: to the left, to the right, and double ones beyond a bearing.
union OpponentTurns {
    u8 bytes[72];
    Field<0x00, double> left;
    Field<0x08, double> far_left;
    Field<0x18, double> double_left;
    Field<0x20, double> far_right;   // negative
    Field<0x28, double> least_right; // the same: a smaller turn is made at once
    Field<0x30, double> right;
    Field<0x40, double> double_right;
};
static_assert(fits(&OpponentTurns::left, &OpponentTurns::far_left, &OpponentTurns::double_left,
                   &OpponentTurns::far_right, &OpponentTurns::least_right, &OpponentTurns::right,
                   &OpponentTurns::double_right));
inline constexpr Global<0x8011A148, OpponentTurns> opponent_turns;

/// Bearings between which something is the case.
union Arc {
    u8 bytes[16];
    Field<0, double> right;
    Field<8, double> left;
    bool has(float bearing) const { return bearing >= right && bearing <= left; }
};
inline constexpr Global<0x8011A190, double> least_shooting_distance; // times the kind's factor
inline constexpr Global<0x8011A198, Arc> firing_arc;

} // namespace game
