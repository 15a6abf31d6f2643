/// What an enemy does from one frame to the next: one of 47 states, each with a routine that runs once a frame while
/// the enemy is in it. The numbers are EnemyState's.
///
/// A routine begins with phase 0, mostly by requesting an animation, and goes on to other phases when that has ended.
/// In a phase that it doesn't know it mostly does nothing, so mods can have phases of their own.
/// Nobody writes `character->state` himself: what the table says of a state decides who may enter it, and what he
/// keeps.
#pragma once

#include "game/world/character.hpp"
#include "game/world/character_states.hpp"

namespace game {

/// What becomes of an enemy's orders when he leaves play in one of his states.
enum class LeavingOrders : u16 { forgets = 0, wakes = 1, wakes_too = 2, goes_to_route = 3, keeps = 4 };

union EnemyStateRules {
    enum Flag : u16 {
        looks_out = 0x0002,    // for the player, and does something about him
        may_kneel = 0x0004,    // all others get up first
        leaves_place = 0x0008, // who has to stay doesn't enter it
        keeps_target = 0x0010, // that his route gave him
        keeps_route = 0x0020,  // and goes back to it
        for_the_dead = 0x0040, // too
    };
    u8 bytes[8];
    Field<0, Callback<void(Ptr<Character>)>> routine;
    Field<4, u16> flags;
    Field<6, LeavingOrders> leaving_orders;
};
static_assert(fits(&EnemyStateRules::routine, &EnemyStateRules::flags, &EnemyStateRules::leaving_orders));
inline constexpr GlobalArray<0x80103BF4, EnemyStateRules, 47> enemy_states;

/// Has him do something else, if the table lets him.
void character_set_action_state(Ptr<Character> enemy, s32 state);
GUEST_ROUTINE(0x8002C53C, character_set_action_state);

/// A frame of what he does.
void enemy_state_step(Ptr<Character> enemy);

// --- what state routines ask and do ----------------------------------------------------------------------------------

/// Both halves' animations, or either, are on their last frame.
inline bool any_half_ended(const Character& enemy) {
    return enemy.flags.has(Character::ended | Character::upper_ended);
}
inline void enter(const Character& enemy, EnemyState::Number state) {
    character_set_action_state(pointer_to(enemy), state);
}
/// Whom all enemies fight.
inline const Character& player_of_enemies() { return *player_records[0]; }

} // namespace game
