/// What hurts a character, but for shots on players: see player/blows. Health stops at 0. In matches a blow also counts
/// for whoever gave it.
#pragma once

#include "game/world/character.hpp"

namespace game {

constexpr s32 nobody = -1; // in place of the player who did it
constexpr u16 thud = 53;   // the sound of a blow

/// Takes health off, and for a moment nothing hits him again. An enemy only remembers the blow: his state deals with
/// it.
void character_apply_damage(s32 amount, Ptr<Character> character, s32 attacker);
GUEST_ROUTINE(0x80057BB4, character_apply_damage);
/// The same, but he can be hit again at once.
void character_apply_damage_without_pause(s32 amount, Ptr<Character> character);
GUEST_ROUTINE(0x80057E74, character_apply_damage_without_pause, apply_damage_to_character);

/// Kills whoever is under something that comes down.
void character_area_kill_check(Ptr<Character> character);
GUEST_ROUTINE(0x80057EBC, character_area_kill_check);

// --- staggering ------------------------------------------------------------------------------------------------------

/// Has a player stagger from a strike, unless something is between the two, or he is in a state that nothing
/// interrupts.
void character_receive_hit(Ptr<Character> attacker, Ptr<Character> victim, s32 damage);
GUEST_ROUTINE(0x80062D00, character_receive_hit);
/// Has a character stagger from a blow that came from this place on the floor.
void character_hit_from_point(Ptr<Character> character, float x, float z);
GUEST_ROUTINE(0x80063310, character_hit_from_point);
/// What is left for his state to do: phases of PlayerState::is_struck.
enum struck_phase : u8 { struck_by_opponent = 0, staggers = 1, struck_by_somebody = 3, struck_from_point = 14 };

union StrikeConstants {
    u8 bytes[24];
    Field<0x00, double> reach_of_enemies; // from the joint of the hand, and the next one from that of the foot
    Field<0x08, double> reach;
    Field<0x10, double> aim_return; // steps
};
static_assert(fits(&StrikeConstants::reach_of_enemies, &StrikeConstants::reach, &StrikeConstants::aim_return));
inline constexpr Global<0x80117778, StrikeConstants> strike_constants;

// --- health and points -----------------------------------------------------------------------------------------------

void take_health(const Character& character, s32 amount);
bool match_is_fought(); // for points
/// Whether one is a player who fights the other: neither himself nor of his team.
bool is_opponent_of(s32 attacker, const Character& victim);
void give_points(s32 attacker, s32 points);
/// Counts a victim without health for both. Each further one since the attacker's own death brings more points.
void count_death(const Character& victim, s32 attacker);
inline constexpr GlobalArray<0x801B04B8, s32, 4> player_deaths;
inline constexpr GlobalArray<0x80159B58, s32, 4> kill_runs; // of each player since his own last death

} // namespace game
