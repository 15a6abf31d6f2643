/// How a character brings his aim to somebody: in equal steps over a few frames, not at once. What the upper body can't
/// turn any more, the whole figure does.
#pragma once

#include "game/math/angle_bounds.hpp"
#include "game/world/character.hpp"

namespace game {

// --- towards a target ------------------------------------------------------------------------------------------------

/// One frame of it. Without a locked target the last steps go on.
void character_turn_step(Ptr<Character> character);
GUEST_ROUTINE(0x800D3AB8, character_turn_step);
/// Finds the steps that lead the aim into a direction.
void character_turn_toward(Ptr<Character> character, float x, float y, float z);
GUEST_ROUTINE(0x800D4840, character_turn_toward);
/// The way from where his aim begins to the target.
void character_aim_vector(Ptr<Character> character, Ptr<Character> target, Ptr<float> x, Ptr<float> y, Ptr<float> z);
GUEST_ROUTINE(0x800D3770, character_aim_vector);

/// Limits of the upper body's turn, and of headings.
union TurnLimits {
    u8 bytes[32];
    Field<0x00, double> farthest_left;
    Field<0x08, double> farthest_right;
    Field<0x10, double> whole_turn;
    Field<0x18, double> least_heading;

    /// Hands the figure what its upper body can't turn. True when there was something.
    bool hand_over(const Character& character) const;
    void wrap_heading(const Character& character) const;
};
static_assert(fits(&TurnLimits::farthest_left, &TurnLimits::farthest_right, &TurnLimits::whole_turn,
                   &TurnLimits::least_heading));

union AimTurnConstants {
    u8 bytes[64];
    Array<0x00, double, 3> heights; // of the aim's beginning over the hip, by limb layout
    Field<0x18, double> target_height;
    Inner<0x20, TurnLimits> limits;
};
static_assert(fits(&AimTurnConstants::heights, &AimTurnConstants::target_height, &AimTurnConstants::limits));
inline constexpr Global<0x8011B810, AimTurnConstants> aim_turn_constants;
inline constexpr Global<0x8011B8E0, AngleBounds> aim_turn_bounds;

// --- a locked aim ----------------------------------------------------------------------------------------------------

/// Keeps a player's aim at whom he has locked on to. The stick moves it away from his middle when the camera holds on
/// to him as well, and else ends it.
void character_track_target(Ptr<Character> character);
GUEST_ROUTINE(0x800D4414, character_track_target);
void character_lock_on_aim(Ptr<Character> character, Ptr<Character> target);
GUEST_ROUTINE(0x800D3C2C, character_lock_on_aim);

union LockedAimConstants {
    u8 bytes[144];
    Field<0x00, double> height;
    Field<0x08, double> target_height;
    Field<0x10, double> least_barrel; // from hand to aim point, for the weapon's own direction to count
    Inner<0x18, AngleBounds> bounds;
    Field<0x38, double> near; // targets there are aimed at in three frames
    Inner<0x40, TurnLimits> limits;
    // How the stick moves the aim: to the sides, and up to head and feet.
    Field<0x60, double> yaw_push;
    Field<0x68, double> push_up;
    Field<0x70, double> push_down;
    Field<0x78, double> frames;
    Field<0x80, double> fastest_up;
    Field<0x88, double> fastest_down;
};
static_assert(fits(&LockedAimConstants::height, &LockedAimConstants::target_height, &LockedAimConstants::least_barrel,
                   &LockedAimConstants::bounds, &LockedAimConstants::near, &LockedAimConstants::limits,
                   &LockedAimConstants::yaw_push, &LockedAimConstants::push_up, &LockedAimConstants::push_down,
                   &LockedAimConstants::frames, &LockedAimConstants::fastest_up, &LockedAimConstants::fastest_down));
inline constexpr Global<0x8011B850, LockedAimConstants> locked_aim_constants;

} // namespace game
