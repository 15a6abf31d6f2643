/// What hurts a character.
#pragma once

#include "game/world/character.hpp"

namespace game {

constexpr s32 nobody = -1; // in place of the player who did it

/// Takes health off; what else is in the way of that depends on the kind of game.
void character_apply_damage(s32 amount, Ptr<Character> character, s32 attacker);
GUEST_ROUTINE(0x80057BB4, character_apply_damage);

/// Has a character stagger from a blow that came from this place on the floor.
void character_hit_from_point(Ptr<Character> character, float x, float z);
GUEST_ROUTINE(0x80063310, character_hit_from_point);

/// Kills whoever is under something that comes down.
void character_area_kill_check(Ptr<Character> character);
GUEST_ROUTINE(0x80057EBC, character_area_kill_check);

} // namespace game
