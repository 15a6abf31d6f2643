/*
 * Provides one state that changes nothing and one that flips a lone player's lamp at each call,
 * never in matches.
 */
#include "game/player/states.hpp"

#include "game/game_state.hpp"

namespace game {

void character_state_idle_noop(Ptr<Character>) {}

void character_light_toggle(Ptr<Character> player) {
    if (player_mode_bits.has(one_player)) player->flags ^= Character::lamp_on;
}

extern const std::span<const RoutineEntry> player_state_routines{
    routines<character_state_idle_noop, character_light_toggle>};

} // namespace game
