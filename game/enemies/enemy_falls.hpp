/// What becomes of enemies who are hit: they stagger and recover, or fall, blink and are gone. And how they get down
/// from somewhere. Each routine is a state of enemy_states.hpp.
#pragma once

#include "game/world/character.hpp"

namespace game {

void enemy_is_hit(Ptr<Character> enemy); // by a shot
GUEST_ROUTINE(0x8002E260, enemy_is_hit, hit_reaction_handler);
void recover_handler(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002E2B4, recover_handler);
void character_state_hit_by_player(Ptr<Character> enemy); // struck
GUEST_ROUTINE(0x8003273C, character_state_hit_by_player);
/// The cry of one who is struck, which others hear.
void character_hit_cue(Ptr<Character> enemy);
GUEST_ROUTINE(0x80032634, character_hit_cue);

// --- deaths ----------------------------------------------------------------------------------------------------------

void enemy_is_killed_by_blast(Ptr<Character> enemy);
GUEST_ROUTINE(0x80032684, enemy_is_killed_by_blast, character_state_die_with_cue);
void enemy_is_killed_from_behind(Ptr<Character> enemy);
GUEST_ROUTINE(0x80033164, enemy_is_killed_from_behind, character_state_die);
void character_state_fall_dead(Ptr<Character> enemy); // over an edge
GUEST_ROUTINE(0x80032358, character_state_fall_dead);
void dying_handler(Ptr<Character> enemy); // drops what he carries, after one of these
GUEST_ROUTINE(0x8002E350, dying_handler);
void removal_handler(Ptr<Character> enemy); // leaves play
GUEST_ROUTINE(0x8002E4AC, removal_handler);

// --- down a ledge ----------------------------------------------------------------------------------------------------

void enemy_starts_down_ledge(Ptr<Character> enemy);
GUEST_ROUTINE(0x80032E4C, enemy_starts_down_ledge, character_state_down_to_38);
void enemy_starts_down_ledge_too(Ptr<Character> enemy); // the same otherwise
GUEST_ROUTINE(0x80032EC8, enemy_starts_down_ledge_too, character_state_down_to_38_b);
void character_state_drop_to_floor(Ptr<Character> enemy);
GUEST_ROUTINE(0x80032F44, character_state_drop_to_floor);

// --- data ------------------------------------------------------------------------------------------------------------

union FallConstants {
    u8 bytes[40];
    Field<0x00, double> below_hip; // where a fall over an edge begins
    Field<0x08, double> gravity;
    Field<0x10, double> farthest_turn; // of the body while it falls
    Field<0x18, double> turn_step;
    Field<0x20, double> players_foot; // beyond its joint
};
static_assert(fits(&FallConstants::below_hip, &FallConstants::gravity, &FallConstants::farthest_turn,
                   &FallConstants::turn_step, &FallConstants::players_foot));
inline constexpr Global<0x80115FD0, FallConstants> fall_constants;
inline constexpr Global<0x80116060, double> drop_ends_at; // above the ground
inline constexpr Global<0x80116068, double> drop_gravity;
inline constexpr Global<0x80115C18, double> dropped_item_height;

} // namespace game
