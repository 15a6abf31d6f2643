/// How the stages' scripts command characters that act on their own.
#pragma once

#include "game/pending.hpp"

namespace game {

/// Gives a living character new options and orders: of six values, those whose bits are set in the mask.
void patched_copy_object_fields(Ptr<CharacterRecord> character, u32 mask, Ptr<u32> values);

} // namespace game
