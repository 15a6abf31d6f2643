/// How enemies leave play and come back to it: through what their map remembers of them.
#pragma once

#include "game/world/character.hpp"
#include "game/world/saved_characters.hpp"

namespace game {

/// Remembers an enemy who leaves play. The number is that of his SavedCharacter in `stage_progress`.
void enemy_store(Ptr<Character> character, s32 saved);
GUEST_ROUTINE(0x8005196C, enemy_store);
/// Makes an enemy of what is remembered, or of his placement when he comes for the first time.
void enemy_restore(Ptr<Character> character, s32 saved);
GUEST_ROUTINE(0x80051B94, enemy_restore);
/// He is awake from now on, and has nothing to do.
void enemy_forget_orders(Ptr<Character> character);
GUEST_ROUTINE(0x80051954, enemy_forget_orders);

/// With which an enemy of this kind begins; there is none for opponents and those above them.
u8 enemy_health(u8 kind);

// Health by kind and, right behind it, style by weapon. Kinds from 24 on read on into the styles.
inline constexpr GlobalArray<0x80103BB0, u8, 24> enemy_healths;
inline constexpr GlobalArray<0x80103BC8, u8, 20> enemy_styles;

} // namespace game
