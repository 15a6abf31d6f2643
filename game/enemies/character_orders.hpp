/// How the stages' scripts command characters that act on their own.
#pragma once

#include "game/world/character.hpp"

namespace game {

/// Gives a living character new options and orders: of six values, those whose bits are set in the mask.
void character_orders_set(Ptr<Character> character, u32 mask, Ptr<u32> values);

} // namespace game
