/*
 * Gives the player's actions bodies that begin nothing and lists them in a routine table. Those
 * that return a value answer false, so a caller carries on as though no action had started; only
 * reload_step changes the player.
 */
#include "game/player/actions.hpp"

#include "game/world/character_states.hpp"

namespace game {

void character_update_main(Ptr<ObjectSlot>) {}
bool aim_enter(Ptr<Character>) { return false; }
void player_choose_lock_on_target(Ptr<Character>) {}
void player_reload_start(Ptr<Character>) {}
// The state is reset only if it is still the reloading one; any other state stays.
void reload_step(Ptr<Character> player) {
    player->intents.clear(Character::reloads);
    if (player->state == PlayerState::reloads) player->state = s16(PlayerState::stands);
}
void player_weapon_cycle(Ptr<Character>) {}
void character_start_item4_use(Ptr<Character>) {}
bool character_node_follow_step(Ptr<Character>) { return false; }

extern const std::span<const RoutineEntry> player_action_routines{
    routines<character_update_main, aim_enter, player_choose_lock_on_target, player_reload_start, reload_step,
             player_weapon_cycle, character_start_item4_use, character_node_follow_step>};

} // namespace game
