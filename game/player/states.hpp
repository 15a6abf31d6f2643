/// What a player does in each of his states, by number: see PlayerState in game/world/character_states.hpp. Most of
/// them have a module of their own: standing, moving, aiming, reloading, blows, walls, approaches, action_button.
///
/// Nobody but mods puts a player into four of them: he reloads while he stands, moves or aims, gets up without turning
/// about, and has his lamp switched by the pause screen.
#pragma once

#include "game/world/character.hpp"

namespace game {

inline constexpr GlobalArray<0x80105BF8, Callback<void(Ptr<Character>)>, 27> player_states;

void character_state_idle_noop(Ptr<Character> player); // he waits for somebody to give him another state
GUEST_ROUTINE(0x80060458, character_state_idle_noop);
void character_light_toggle(Ptr<Character> player);
GUEST_ROUTINE(0x800631B4, character_light_toggle);

} // namespace game
