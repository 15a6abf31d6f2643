/// Brings a character to its new place, with the floor under its feet, and puts the pose points into the world: the
/// skeleton then bends to them. The upper body turns to where it aims.
#pragma once

#include "game/world/character.hpp"

namespace game {

/// Leaves the body's own frame, which begins at the hip, in the current matrix.
void character_pose_compute(Ptr<Character> character);
GUEST_ROUTINE(0x80054178, character_pose_compute);

union FloorLimits {
    u8 bytes[264];
    Field<0x000, double> followed;     // how far away a floor may be to draw the figure to it
    Field<0x038, double> step;         // and for a single foot
    Field<0x0F8, double> ankle_height; // over a slope
    Field<0x100, double> hip_height;
};
static_assert(fits(&FloorLimits::followed, &FloorLimits::step, &FloorLimits::ankle_height, &FloorLimits::hip_height));
inline constexpr Global<0x80116E88, FloorLimits> floor_limits;

// --- aiming ----------------------------------------------------------------------------------------------------------

/// Turns chest, look and hands by the aim's yaw and pitch.
void character_limb_aim(Ptr<Character> character);
GUEST_ROUTINE(0x80055F6C, character_limb_aim);

/// Lets the stick turn the aim of a player who has his weapon up, and the body follow it.
void character_aim_control(Ptr<Character> character);
GUEST_ROUTINE(0x80052600, character_aim_control);
/// Brings the aim back to straight ahead, by the steps that it was given.
void character_aim_ease(Ptr<Character> character);
GUEST_ROUTINE(0x800524D0, character_aim_ease);
/// Aims at the head of whom the player has locked on to.
void character_aim_at_point(Ptr<Character> character);
GUEST_ROUTINE(0x80052B24, character_aim_at_point);

} // namespace game
