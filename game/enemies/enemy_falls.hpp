/// What becomes of enemies who are hit: they stagger and recover, or fall, blink and are gone. And how they get down
/// from somewhere. Each routine is a state of enemy_states.hpp.
#pragma once

#include "game/world/character.hpp"

namespace game {

void hit_reaction_handler(Ptr<Character> enemy); // by a shot
GUEST_ROUTINE(0x8002E260, hit_reaction_handler);
void recover_handler(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002E2B4, recover_handler);
void character_state_hit_by_player(Ptr<Character> enemy); // struck
GUEST_ROUTINE(0x8003273C, character_state_hit_by_player);
/// The cry of one who is struck, which others hear.
void character_hit_cue(Ptr<Character> enemy);
GUEST_ROUTINE(0x80032634, character_hit_cue);

// --- deaths ----------------------------------------------------------------------------------------------------------

void character_state_die_with_cue(Ptr<Character> enemy); // by a blast
GUEST_ROUTINE(0x80032684, character_state_die_with_cue);
void character_state_die(Ptr<Character> enemy); // from behind
GUEST_ROUTINE(0x80033164, character_state_die);
void character_state_fall_dead(Ptr<Character> enemy); // over an edge
GUEST_ROUTINE(0x80032358, character_state_fall_dead);
void dying_handler(Ptr<Character> enemy); // drops what he carries, after one of these
GUEST_ROUTINE(0x8002E350, dying_handler);
void removal_handler(Ptr<Character> enemy); // leaves play
GUEST_ROUTINE(0x8002E4AC, removal_handler);

// --- down a ledge ----------------------------------------------------------------------------------------------------

void character_state_down_to_38(Ptr<Character> enemy);
GUEST_ROUTINE(0x80032E4C, character_state_down_to_38);
void character_state_down_to_38_b(Ptr<Character> enemy); // the same otherwise
GUEST_ROUTINE(0x80032EC8, character_state_down_to_38_b);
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
