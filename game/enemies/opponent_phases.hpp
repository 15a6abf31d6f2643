/// How the fight against the opponent goes on: what scripts tell him, how his health changes his mind, the routes and
/// places that he goes to, and what hits do to him.
#pragma once

#include "game/enemies/opponent.hpp"

namespace game {

/// Once a frame. True when nothing else happens in it.
bool ai_phase_step(Ptr<Character> opponent);
GUEST_ROUTINE(0x800ADE7C, ai_phase_step);

// --- reactions: true when he does something else now -----------------------------------------------------------------

bool ai_close_range_reaction(Ptr<Character> opponent);
GUEST_ROUTINE(0x800AF1BC, ai_close_range_reaction);
bool ai_hit_reaction(Ptr<Character> opponent);
GUEST_ROUTINE(0x800AF368, ai_hit_reaction);

// --- routes ----------------------------------------------------------------------------------------------------------

/// Ids of his routes on a map.
struct OpponentRoute {
    enum Id : u8 {
        ways_round = 100, // obstacles: pairs of points, from one side to the other
        home = 102,       // or the places among which he chooses
        first_told = 103, // by scripts; one behind the other
    };
};
void ai_start_route(Ptr<Character> opponent, s32 number);
GUEST_ROUTINE(0x800B41B0, ai_start_route);
bool ai_route_step(Ptr<Character> opponent); // true at its end
GUEST_ROUTINE(0x800B4064, ai_route_step);
bool ai_return_walk_check(Ptr<Character> opponent); // true when he goes home
GUEST_ROUTINE(0x800B3F34, ai_return_walk_check);
bool ai_choose_position(Ptr<Character> opponent); // true when he goes to another place
GUEST_ROUTINE(0x800B343C, ai_choose_position);

/// Has him go to a point of his route.
void go_to_route_point(const Character& opponent, s32 point);

// --- data ------------------------------------------------------------------------------------------------------------

union OpponentPhaseConstants {
    u8 bytes[32];
    Field<0x00, double> aim_share;       // of the bombing one's pitch, in each frame
    Field<0x08, double> farthest_height; // the burning one doesn't attack a player so much higher or lower
    Field<0x18, double> longest_fight;   // of the routed one, in frames
};
static_assert(fits(&OpponentPhaseConstants::aim_share, &OpponentPhaseConstants::farthest_height,
                   &OpponentPhaseConstants::longest_fight));
inline constexpr Global<0x8011A108, OpponentPhaseConstants> opponent_phase_constants;

/// A player who comes too near: from behind the opponent turns round, from ahead he strikes.
union CloseRange {
    u8 bytes[64];
    Field<0x00, double> behind;
    Field<0x08, double> behind_right; // bearings beyond these
    Field<0x10, double> behind_left;
    Field<0x18, double> ahead;
    Field<0x20, double> ahead_right; // and between these
    Field<0x28, double> ahead_left;
    // He falls otherwise when he is blown up with the player between these.
    Field<0x30, double> fall_right;
    Field<0x38, double> fall_left;
};
static_assert(fits(&CloseRange::behind, &CloseRange::behind_right, &CloseRange::behind_left, &CloseRange::ahead,
                   &CloseRange::ahead_right, &CloseRange::ahead_left, &CloseRange::fall_right, &CloseRange::fall_left));
inline constexpr Global<0x8011A200, CloseRange> close_range;

inline constexpr GlobalArray<0x8010F6AC, u8, 3> opponent_toughness; // by difficulty: off his four parts of damage
inline constexpr Global<0x8011A810, double> far_from_home;
inline constexpr Global<0x8011A818, double> route_point_reached;

} // namespace game
