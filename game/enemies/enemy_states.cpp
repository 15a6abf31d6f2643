/*
 * Moves enemies between states and runs the routine of the state they are in. A change is first
 * tested against the table's rules for the new state; after that the phase, the motion and the
 * notices which that state doesn't keep are reset. A routine may change the state while it runs,
 * so the step reads it again afterwards.
 */
#include "game/enemies/enemy_states.hpp"

#include "game/characters/pose_update.hpp"

namespace game {

static bool goes_down_ledge(s32 state) {
    return state == EnemyState::starts_down_ledge || state == EnemyState::starts_down_ledge_too ||
           state == EnemyState::comes_down_ledge;
}

void character_set_action_state(Ptr<Character> at, s32 state) {
    const Character& enemy = *at;
    const u16 rules = enemy_states[u32(state)].flags;
    if (rules & EnemyStateRules::leaves_place && enemy.orders->options.has(Orders::stays)) return;
    if (enemy.health <= 0 && !(rules & EnemyStateRules::for_the_dead)) return;
    if (enemy.state == EnemyState::aims && state == EnemyState::turns_to_target) return;

    if (enemy.flags.has(Character::in_the_air) && goes_down_ledge(enemy.state) && !goes_down_ledge(state))
        end_drop(enemy);
    // Entering the same state again goes on in its phase, except for patrols, which starts over.
    if (state != enemy.state || state == EnemyState::patrols) enemy.phase = 0;
    enemy.old_state = enemy.state.value();
    enemy.state = s16(state);

    const bool ends_patrol = state == EnemyState::stands && enemy.old_state == EnemyState::patrols;
    if (ends_patrol && enemy.flags.has(Character::touches_wall)) enemy.notices |= Character::may_fall;
    enemy.flags.clear(Character::fires | Character::keeps_motion);
    if (state == EnemyState::pursues || state == EnemyState::patrols) enemy.flags |= Character::keeps_motion;
    enemy.motion->x = 0.0f;
    enemy.motion->z = 0.0f;

    // The notice goes first, or the nested call would come back here. Afterwards old_state holds
    // the refused state, not the one he came from.
    if (enemy.notices.has(Character::kneels) && !(rules & EnemyStateRules::may_kneel)) {
        enemy.notices.clear(Character::kneels);
        character_set_action_state(at, EnemyState::gets_up);
    }
    // Read from the record, not from the argument: getting up may have replaced it.
    const u16 kept = enemy_states[u32(enemy.state)].flags;
    if (!(kept & EnemyStateRules::keeps_target)) enemy.notices.clear(Character::aims_at_route);
    if (!(kept & EnemyStateRules::keeps_route)) enemy.notices.clear(Character::on_route);
    if (enemy.state != EnemyState::plays_script) enemy.notices.clear(Character::has_request);
}

void enemy_state_step(Ptr<Character> enemy) {
    const Callback<void(Ptr<Character>)> routine = enemy_states[u32(enemy->state)].routine;
    if (routine) routine(enemy);
    // His routine has left him standing with a route still to follow, so he takes it up again.
    if (enemy->notices.has(Character::on_route) && enemy->state == EnemyState::stands) {
        enemy->notices.clear(Character::on_route);
        character_set_action_state(enemy, EnemyState::patrols);
    }
}

extern const std::span<const RoutineEntry> enemy_state_routines{routines<character_set_action_state>};

} // namespace game
