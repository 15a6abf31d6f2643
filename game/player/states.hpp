/// What a player does in each of his states, by number: see PlayerState in game/world/character_states.hpp. Standing,
/// moving and death have headers of their own.
#pragma once

#include "game/world/character.hpp"

namespace game {

inline constexpr GlobalArray<0x80105BF8, Callback<void(Ptr<Character>)>, 27> player_states;

// Until these are built, whoever gets into one stands again.
void aim_raise_state_handler(Ptr<Character> player);
GUEST_ROUTINE(0x8005D814, aim_raise_state_handler);
void aiming_state_handler(Ptr<Character> player);
GUEST_ROUTINE(0x8005DC88, aiming_state_handler);
void hit_reaction_state_handler(Ptr<Character> player);
GUEST_ROUTINE(0x8005F21C, hit_reaction_state_handler);
void recovery_state_handler(Ptr<Character> player);
GUEST_ROUTINE(0x8005F88C, recovery_state_handler);
void passage_state_handler(Ptr<Character> player);
GUEST_ROUTINE(0x8005FE94, passage_state_handler);
void character_state_idle_noop(Ptr<Character> player);
GUEST_ROUTINE(0x80060458, character_state_idle_noop);
void character_state_approach_flag(Ptr<Character> player);
GUEST_ROUTINE(0x80060460, character_state_approach_flag);
void character_state_wall_slide(Ptr<Character> player);
GUEST_ROUTINE(0x8006055C, character_state_wall_slide);
void character_state_zone_object_use(Ptr<Character> player);
GUEST_ROUTINE(0x80060840, character_state_zone_object_use);
void player_aim_track_target(Ptr<Character> player);
GUEST_ROUTINE(0x80060AE0, player_aim_track_target);
void character_state_wall_turn_end(Ptr<Character> player);
GUEST_ROUTINE(0x8006115C, character_state_wall_turn_end);
void character_state_approach_exit(Ptr<Character> player);
GUEST_ROUTINE(0x800613C0, character_state_approach_exit);
void character_state_turn_about(Ptr<Character> player);
GUEST_ROUTINE(0x8006151C, character_state_turn_about);
void character_state_track2_cut(Ptr<Character> player);
GUEST_ROUTINE(0x800615BC, character_state_track2_cut);
void character_state_heal(Ptr<Character> player);
GUEST_ROUTINE(0x80061620, character_state_heal);
void character_state_melee_strike(Ptr<Character> player);
GUEST_ROUTINE(0x8006182C, character_state_melee_strike);
void character_state_hit_reaction(Ptr<Character> player);
GUEST_ROUTINE(0x80061B40, character_state_hit_reaction);
void character_state_throw(Ptr<Character> player);
GUEST_ROUTINE(0x80061D48, character_state_throw);
void character_state_drop_down(Ptr<Character> player);
GUEST_ROUTINE(0x80061E68, character_state_drop_down);
void character_state_approach_passage(Ptr<Character> player);
GUEST_ROUTINE(0x800626E0, character_state_approach_passage);
void character_state_partner_action(Ptr<Character> player);
GUEST_ROUTINE(0x800628BC, character_state_partner_action);
void character_state_hidden(Ptr<Character> player);
GUEST_ROUTINE(0x800631DC, character_state_hidden);
void character_light_toggle(Ptr<Character> player);
GUEST_ROUTINE(0x800631B4, character_light_toggle);

} // namespace game
