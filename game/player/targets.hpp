/// Whom a player locks on to: the nearest one he can shoot at, or the first one he can strike.
#pragma once

#include "game/world/character.hpp"

namespace game {

/// Keeps a target that he has. While he aims, or stands at a wall, he finds one; whom the camera holds on to comes
/// first.
void player_choose_lock_on_target(Ptr<Character> player);
GUEST_ROUTINE(0x80058438, player_choose_lock_on_target);
inline constexpr GlobalArray<0x801C6FF8, float, 4> target_distances;

/// Locks on to somebody within reach of a strike. False: there is nobody, or something is between them.
bool character_acquire_target(Ptr<Character> player);
GUEST_ROUTINE(0x800AB594, character_acquire_target);

/// Where others are, as a character sees them.
struct Sighting {
    float bearing; // from his heading
    float distance;
};
Sighting sighting_of(const Character& character, Point place);
/// Whether two players of a match fight on the same side.
bool are_mates(const Character& a, const Character& b);

inline constexpr GlobalArray<0x80117040, u32, 4> seen_by_player; // among a character's notices
union LockOnConstants {
    u8 bytes[32];
    Field<0x00, double> reach;
    Field<0x08, double> reach_of_opponents;
    Field<0x10, double> half_angle; // to either side
    Field<0x18, double> all_round;  // nearer ones count on all sides
};
static_assert(fits(&LockOnConstants::reach, &LockOnConstants::reach_of_opponents, &LockOnConstants::half_angle,
                   &LockOnConstants::all_round));
inline constexpr Global<0x80117050, LockOnConstants> lock_on_constants;

union StrikeReach {
    u8 bytes[24];
    Field<0x00, double> height; // up or down
    Field<0x08, double> half_angle;
    Field<0x10, double> distance;
};
static_assert(fits(&StrikeReach::height, &StrikeReach::half_angle, &StrikeReach::distance));
inline constexpr Global<0x80119E80, StrikeReach> strike_reach;

} // namespace game
