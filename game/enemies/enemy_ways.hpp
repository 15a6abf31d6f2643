/// The curves along which enemies walk: on the routes of their map, and after the player. A curve lies along three
/// points, from halfway between the first two to halfway between the last two; the next one begins where it ends.
#pragma once

#include "game/enemies/enemy_walls.hpp"

namespace game {

/// Finds his route in the map's. False, and a length of 0, when it isn't there.
bool route_lookup(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002CCDC, route_lookup);

/// How long a curve is on the floor plan.
float route_piece_length(float x0, float x1, float x2, float z0, float z1, float z2);
GUEST_ROUTINE(0x800CA3B8, route_piece_length);

/// A frame of the way along his route.
void route_curve_step(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002F0D8, route_curve_step);
void route_next_curve(Ptr<Character> enemy); // begins it and moves
GUEST_ROUTINE(0x8002F628, route_next_curve);
void route_move(Ptr<Character> enemy);
GUEST_ROUTINE(0x8002F638, route_move);

/// A frame of the way to the player, wherever he goes.
void pursuit_curve_step(Ptr<Character> enemy);
GUEST_ROUTINE(0x80030914, pursuit_curve_step);

/// The phases of who patrols.
struct PatrolPhase {
    enum Number : u8 { starts = 0, walks = 1, gives_alarm = 2, turns_back = 4 };
};

// --- data ------------------------------------------------------------------------------------------------------------

union RouteConstants {
    u8 bytes[40];
    Field<0x00, double> first_share; // of the first curve, that the frames of its length bring
    Field<0x08, double> slow_until;  // he starts slowly
    Field<0x10, double> slow_speed;
    Field<0x18, double> end;
    Field<0x20, double> share;
};
static_assert(fits(&RouteConstants::first_share, &RouteConstants::slow_until, &RouteConstants::slow_speed,
                   &RouteConstants::end, &RouteConstants::share));
inline constexpr Global<0x80115CD8, RouteConstants> route_constants;

union PursuitConstants {
    u8 bytes[72];
    Field<0x00, double> halfway; // to the player
    Field<0x08, double> first_share;
    Field<0x10, double> slow_until;
    Field<0x18, double> slow_speed;
    Field<0x20, double> fast_until; // at double speed
    Field<0x28, double> end;
    // On which side of a running player he goes.
    Field<0x30, double> beside_runner;
    Field<0x38, double> beside_other_runner;
    Field<0x40, double> share;
};
static_assert(fits(&PursuitConstants::halfway, &PursuitConstants::first_share, &PursuitConstants::slow_until,
                   &PursuitConstants::slow_speed, &PursuitConstants::fast_until, &PursuitConstants::end,
                   &PursuitConstants::beside_runner, &PursuitConstants::beside_other_runner, &PursuitConstants::share));
inline constexpr Global<0x80115E58, PursuitConstants> pursuit_constants;
inline constexpr GlobalArray<0x8011B340, double, 2> curve_ends; // shares of the way between its points

} // namespace game
