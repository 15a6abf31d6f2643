/// What enemies do while they don't fight: they stand, look about, walk, and obey their scripts. Each routine is a
/// state of enemy_states.hpp.
#pragma once

#include "game/world/character.hpp"

namespace game {

// --- standing --------------------------------------------------------------------------------------------------------

void enemy_stands(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002D584, enemy_stands, turn_toward_link_handler);
void rest_handler(Ptr<Character> enemy); // at ease: stretches once and is awake
GUEST_ROUTINE(0x8002E528, rest_handler);
void enemy_looks_about(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002E760, enemy_looks_about, character_state_advance);
struct LookPhase { // whoever looks may keep his pose
    enum Number : u8 { starts = 0, looks = 1, turns = 4, turns_next = 5 };
};
void character_state_hold_standing(Ptr<Character> enemy); // on guard
GUEST_ROUTINE(0x800331F0, character_state_hold_standing);

// --- walking ---------------------------------------------------------------------------------------------------------

void patrol_route_handler(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002CD48, patrol_route_handler);
void approach_target_handler(Ptr<Character> enemy); // to his goal
GUEST_ROUTINE(0x8002DFD8, approach_target_handler);
void pursue_player_handler(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002D3AC, pursue_player_handler);
void follow_links_handler(Ptr<Character> enemy); // the same along walls
GUEST_ROUTINE(0x8002D45C, follow_links_handler);
void enemy_is_stuck(Ptr<Character> enemy); // stuck between two walls
GUEST_ROUTINE(0x8002D89C, enemy_is_stuck, hop_handler);
void enemy_is_hindered(Ptr<Character> enemy); // somebody is in the way
GUEST_ROUTINE(0x8002E6E8, enemy_is_hindered, character_state_wait_event_to_5);
void enemy_turns_to_goal(Ptr<Character> enemy); // turns to his last goal
GUEST_ROUTINE(0x80033720, enemy_turns_to_goal, character_state_step);
void enemy_ends_turn(Ptr<Character> enemy);
GUEST_ROUTINE(0x80032CB0, enemy_ends_turn, character_state_move_to_18);
void enemy_leaves_wall(Ptr<Character> enemy);
GUEST_ROUTINE(0x80033660, enemy_leaves_wall, character_state_two_step_to_0);

// --- orders of scripts -----------------------------------------------------------------------------------------------

void enemy_plays_script(Ptr<Character> enemy); // plays an animation
GUEST_ROUTINE(0x800325B8, enemy_plays_script, character_state_signal);
void enemy_waits_for_scripts(Ptr<Character> enemy); // plays one again and again
GUEST_ROUTINE(0x80033638, enemy_waits_for_scripts, character_state_restore_animation);
void enemy_uses_tool(Ptr<Character> enemy);
GUEST_ROUTINE(0x80032D18, enemy_uses_tool, character_state_anim_effect_to_0);
void enemy_reloads(Ptr<Character> enemy);
GUEST_ROUTINE(0x80032DD8, enemy_reloads, character_state_anim_to_0);
void enemy_throws_charge(Ptr<Character> enemy);
GUEST_ROUTINE(0x800334B0, enemy_throws_charge, character_state_stance_on);
void enemy_gets_up(Ptr<Character> enemy);
GUEST_ROUTINE(0x80033440, enemy_gets_up, character_state_stance_off);
void enemy_mans_gun(Ptr<Character> enemy); // mans the gun of his zone
GUEST_ROUTINE(0x800330C4, enemy_mans_gun, character_state_keyed_request);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr GlobalArray<0x80115B60, double, 4> stuck_below; // moves in a frame: along x and -x, z and -z
inline constexpr Global<0x80115C40, double> look_turn;           // from one look to the next
inline constexpr Global<0x80115C48, double> look_distance;
inline constexpr Global<0x80116058, double> enemy_tool_frame; // on which it is in his hand

} // namespace game
