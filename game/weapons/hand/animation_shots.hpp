/// Shots that animations fire by themselves. They do so in scenes; while the game is played, a character's state fires.
#pragma once

#include "game/objects/object_pool.hpp"

namespace game {

/// What an animation asks for.
struct AnimationShot {
    enum Type : s32 { first_glow = 1, last_glow = 6, shot = 10, bomb = 11 };
};
/// Fires from the character's weapon, or lets a part of his body glow. False while the game is played.
bool character_shot_fire(Ptr<ObjectSlot> character, s32 type);
GUEST_ROUTINE(0x800813A0, character_shot_fire);

} // namespace game
