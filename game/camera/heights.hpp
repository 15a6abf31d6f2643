/// What raises or lowers the eye.
#pragma once

#include "game/camera/camera.hpp"

namespace game {

/// Close to the character it looks over him.
void camera_near_height(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x800358F4, camera_near_height);
/// It ducks with him.
void camera_headroom_offset(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x800379E4, camera_headroom_offset);
/// It rises when he stands on something.
void camera_level_height_offset(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x800374FC, camera_level_height_offset);

/// How high the eye is in the picture: all of these, but never in the ground.
float height_of_eye(const Camera& camera, const Character& character);

union NearHeight {
    u8 bytes[24];
    Field<0x00, double> reach;
    Field<0x08, double> share; // of the distance, taken off
    Field<0x10, double> highest;
};
static_assert(fits(&NearHeight::reach, &NearHeight::share, &NearHeight::highest));
inline constexpr Global<0x80116160, NearHeight> near_height;

union PlatformHeight {
    u8 bytes[24];
    Field<0x00, double> least; // above the area's floor
    Field<0x08, double> step;
    Field<0x10, double> step_down; // negative
};
static_assert(fits(&PlatformHeight::least, &PlatformHeight::step, &PlatformHeight::step_down));
inline constexpr Global<0x80116378, PlatformHeight> platform_height;

/// By its steps the eye goes down until it is below `last`, and then to the height that it keeps.
union DuckingStep {
    u8 bytes[16];
    Field<0, double> last;
    Field<8, double> step;
};
static_assert(fits(&DuckingStep::last, &DuckingStep::step));
union Ducking {
    u8 bytes[64];
    Inner<0x00, DuckingStep> crouching;
    Field<0x10, double> rise;
    Field<0x18, double> low_share; // of his height: with the hip below it he lies
    Inner<0x20, DuckingStep> lying;
    Inner<0x30, DuckingStep> stooping;
};
static_assert(fits(&Ducking::crouching, &Ducking::rise, &Ducking::low_share, &Ducking::lying, &Ducking::stooping));
inline constexpr Global<0x80116410, Ducking> ducking;

} // namespace game
