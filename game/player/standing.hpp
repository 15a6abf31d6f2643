/// What a player does who stands: he crouches and rises, ends a turn, and fidgets when nobody touches the pad for a
/// minute.
#pragma once

#include "game/world/character.hpp"

namespace game {

void standing_state_handler(Ptr<Character> player);
GUEST_ROUTINE(0x8005B584, standing_state_handler);

/// For a few frames after a step he doesn't aim.
void step_counter_step(const Character& player);

} // namespace game
