/// Blows that a player takes and gives. Shots and strikes have him stagger or fall; three in a row, or one from behind,
/// throw him down, and then nothing hits him for a moment.
#pragma once

#include "game/characters/hit_reactions.hpp"
#include "game/world/character.hpp"

namespace game {

// --- being hit -------------------------------------------------------------------------------------------------------

void player_is_shot(Ptr<Character> player); // the frame in which a shot hits him
GUEST_ROUTINE(0x8005F21C, player_is_shot, hit_reaction_state_handler);
void recovery_state_handler(Ptr<Character> player); // he staggers, or lies
GUEST_ROUTINE(0x8005F88C, recovery_state_handler);
void player_is_struck(Ptr<Character> player); // somebody struck him, or something pushed him
GUEST_ROUTINE(0x80061B40, player_is_struck, character_state_hit_reaction);
void player_ends_reaction(Ptr<Character> player); // until most of the last animation is over
GUEST_ROUTINE(0x800615BC, player_ends_reaction, character_state_track2_cut);

void character_state_turn_about(Ptr<Character> player); // he lies the other way round, and gets up
GUEST_ROUTINE(0x8006151C, character_state_turn_about);
inline constexpr Global<0x80117640, double> half_turn_on_floor;

// --- striking --------------------------------------------------------------------------------------------------------

/// Begins a strike at his target: from behind it is another one.
void player_strike_start(Ptr<Character> player);
GUEST_ROUTINE(0x800AB94C, player_strike_start, character_start_aim);
void character_state_melee_strike(Ptr<Character> player);
GUEST_ROUTINE(0x8006182C, character_state_melee_strike);
void player_strikes_from_behind(Ptr<Character> player);
GUEST_ROUTINE(0x800628BC, player_strikes_from_behind, character_state_partner_action);

// --- animations ------------------------------------------------------------------------------------------------------

/// How he staggers, by the part that was hit: head and anything else, chest, waist, left arm, right arm, left leg,
/// right leg.
union StaggerAnimations {
    u8 bytes[16];
    Array<0, s16, 8> by_part;
};
// Standing and crouched: with one hand at the weapon, with both, and with a launcher.
inline constexpr GlobalArray<0x801056B8, StaggerAnimations, 6> staggering;

// --- data ------------------------------------------------------------------------------------------------------------

union ShotReactionConstants {
    u8 bytes[56];
    Field<0x00, double> aim_return; // steps
    // A flight within these angles came from behind.
    Field<0x08, double> behind_left;
    Field<0x10, double> behind_right;
    // Otherwise he turns by (direction -/+ these) * share in each of five frames.
    Field<0x18, double> left;
    Field<0x20, double> right;
    Field<0x28, double> share;
    Field<0x30, double> safe_frame; // of the animation, after which nothing hits him
};
static_assert(fits(&ShotReactionConstants::aim_return, &ShotReactionConstants::behind_left,
                   &ShotReactionConstants::behind_right, &ShotReactionConstants::left, &ShotReactionConstants::right,
                   &ShotReactionConstants::share, &ShotReactionConstants::safe_frame));
inline constexpr Global<0x80117478, ShotReactionConstants> shot_reaction_constants;

/// Shares of an animation that are waited for.
union ReactionShares {
    u8 bytes[16];
    Field<0, double> alone;
    Field<8, double> in_match;
};
static_assert(fits(&ReactionShares::alone, &ReactionShares::in_match));
inline constexpr Global<0x80117648, ReactionShares> reaction_shares;

union StrikingConstants {
    u8 bytes[80];
    // A strike hits between these frames.
    Field<0x00, double> after;
    Field<0x08, double> before;
    Field<0x10, double> reach; // from the joint of the foot
    Field<0x18, double> aim_return;
    // A blow from beyond these bearings makes him turn to face away, in three frames; one from ahead to face it.
    Field<0x20, double> side_left;
    Field<0x28, double> side_right;
    Field<0x30, double> share_ahead;
    Field<0x38, double> left;
    Field<0x40, double> right;
    Field<0x48, double> share;
};
static_assert(fits(&StrikingConstants::after, &StrikingConstants::before, &StrikingConstants::reach,
                   &StrikingConstants::aim_return, &StrikingConstants::side_left, &StrikingConstants::side_right,
                   &StrikingConstants::share_ahead, &StrikingConstants::left, &StrikingConstants::right,
                   &StrikingConstants::share));
inline constexpr Global<0x80117660, StrikingConstants> striking_constants;

union StrikeStartConstants {
    u8 bytes[24];
    // Added to the hip's turn when a step is broken off.
    Field<0x00, double> crouched_turn;
    Field<0x08, double> standing_turn;
    Field<0x10, double> frames; // in which he turns to his target
};
static_assert(fits(&StrikeStartConstants::crouched_turn, &StrikeStartConstants::standing_turn,
                   &StrikeStartConstants::frames));
inline constexpr Global<0x80119E98, StrikeStartConstants> strike_start_constants;

/// Frames of a strike from behind. The sound's is exact.
union HoldConstants {
    u8 bytes[32];
    Field<0x00, double> begins;
    Field<0x08, double> strikes;
    Field<0x10, double> sound;
    Field<0x18, double> ends;
};
static_assert(fits(&HoldConstants::begins, &HoldConstants::strikes, &HoldConstants::sound, &HoldConstants::ends));
inline constexpr Global<0x80117700, HoldConstants> hold_constants;

} // namespace game
