/// What shots, rockets and seeking shots hit, and what that does to it: marks, flashes, sounds, damage.
///
/// How carefully a shot looks depends on who fired. A player's flies to where his aim line ended, and only characters
/// who have stepped in between are looked for. Enemies' shots pass furniture on most maps, and other enemies always.
#pragma once

#include "game/objects/object_pool.hpp"

namespace game {

/// Looks at the way that it will fly in this frame. True when it hit something and is spent; the caller moves or frees
/// it.
bool projectile_step(Ptr<ObjectSlot> missile);
GUEST_ROUTINE(0x8002A570, projectile_step);

/// By weapon. Enemies lose two to four times as much, players twice, less or more with the difficulty.
inline constexpr GlobalArray<0x80103B60, u8, 24> shot_damages;

union HitConstants {
    u8 bytes[64];
    Field<0x00, double> wall_turn; // from a wall's heading, backwards, to where it faces
    Field<0x08, double> radians_per_degree;
    Field<0x10, double> box_turn;        // its second factor
    Field<0x38, double> opponents_share; // of the damage that some of them take
};
static_assert(fits(&HitConstants::wall_turn, &HitConstants::radians_per_degree, &HitConstants::box_turn,
                   &HitConstants::opponents_share));
inline constexpr Global<0x801159E8, HitConstants> hit_constants;

inline constexpr Global<0x80110380, float> water_height; // on maps with water

} // namespace game
