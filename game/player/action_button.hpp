/// What the action button does while a player stands or walks. In this order: it opens the door where he stands, uses
/// the thing there, takes what lies before him, strikes who is in reach, leaves a wall or turns the back to one, or
/// rolls.
#pragma once

#include "game/math/angle_bounds.hpp"
#include "game/world/character.hpp"

namespace game {

/// Once a frame, after his state.
void character_update_main(Ptr<ObjectSlot> player);
GUEST_ROUTINE(0x800A8ED0, character_update_main);

/// What the button would use now, for the display; null is nothing.
inline constexpr GlobalArray<0x801CC6F8, Ptr<Body>, 4> usable_things;

/// Counts an item that he has in his hand now: who is hit while he reaches for it takes nothing.
void put_into_bag(const Character& player, s32 item);

/// Has the next map begin when he stands on an exit. Always true.
bool character_map_exit_trigger(Ptr<Character> player);
GUEST_ROUTINE(0x800A8C24, character_map_exit_trigger);

/// Has him walk to a place beside a door, and look along it.
void character_align_to_object(Ptr<Character> player, Ptr<Body> door, float x, float z, float turn);
GUEST_ROUTINE(0x800A8CB4, character_align_to_object);

// --- throwing --------------------------------------------------------------------------------------------------------

/// Throws a charge, if the button for it is pressed and he has one.
void player_throw_start(Ptr<Character> player);
GUEST_ROUTINE(0x800AC434, player_throw_start, character_start_item4_use);
void character_state_throw(Ptr<Character> player);
GUEST_ROUTINE(0x80061D48, character_state_throw);

// --- data ------------------------------------------------------------------------------------------------------------

union ApproachWalk {
    u8 bytes[48];
    Field<0x00, double> way_share; // that he walks in a frame
    Inner<0x08, AngleBounds> bounds;
    Field<0x28, double> turn_share;
};
static_assert(fits(&ApproachWalk::way_share, &ApproachWalk::bounds, &ApproachWalk::turn_share));
inline constexpr Global<0x80119C80, ApproachWalk> door_walk;

union ViewCone {
    u8 bytes[16];
    Field<0, double> left;
    Field<8, double> right;
    bool has(double bearing) const { return bearing >= 0 ? bearing < left : -bearing < right; }
};
static_assert(fits(&ViewCone::left, &ViewCone::right));
inline constexpr Global<0x80119CB0, ViewCone> shown_things;
inline constexpr Global<0x80119CC0, double> rising_door_middle; // along its z
inline constexpr Global<0x80119CC8, double> door_middle;
inline constexpr Global<0x80119CD0, ViewCone> doors_in_view;
inline constexpr Global<0x80119CE0, ViewCone> things_in_view;

/// Where he stands before a thing, in its frame: along z where nothing else is said.
union StandPoints {
    u8 bytes[48];
    Field<0x00, double> at_switch;
    Field<0x08, double> at_way_out;
    Field<0x10, double> at_hole_x;
    Field<0x18, double> at_hole;
    Field<0x28, double> at_gun;
};
static_assert(fits(&StandPoints::at_switch, &StandPoints::at_way_out, &StandPoints::at_hole_x, &StandPoints::at_hole,
                   &StandPoints::at_gun));
inline constexpr Global<0x80119D08, StandPoints> stand_points;

inline constexpr Global<0x80119D38, double> thing_way_share;
union HoleTurn { // half a turn, and how that is wrapped
    u8 bytes[32];
    Field<0x00, double> half_turn;
    Inner<0x00, AngleBounds> bounds;
};
inline constexpr Global<0x80119D40, HoleTurn> hole_turn;
inline constexpr Global<0x80119D60, AngleBounds> thing_turn_bounds;
inline constexpr Global<0x80119D80, double> thing_turn_share;

union TakingConstants {
    u8 bytes[32];
    Field<0x00, double> high; // over his feet: he takes it standing
    Field<0x08, double> distance;
    Field<0x10, double> way_share;
    Field<0x18, double> turn_share;
};
static_assert(fits(&TakingConstants::high, &TakingConstants::distance, &TakingConstants::way_share,
                   &TakingConstants::turn_share));
inline constexpr Global<0x80119DC0, TakingConstants> taking_constants;

inline constexpr Global<0x80119DE0, double> rolling_push; // of the stick
inline constexpr Global<0x801059FC, s16> rolling;
inline constexpr Global<0x80105A04, s16> rolling_with_launcher;

} // namespace game
