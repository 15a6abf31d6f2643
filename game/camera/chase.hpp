/// The two modes of a character who goes where he likes: the camera follows a walking one, and chases a running one
/// along curves.
#pragma once

#include "game/camera/camera.hpp"

namespace game {

void camera_mode_follow(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80037BA8, camera_mode_follow);
void camera_mode_run_curve(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80037C30, camera_mode_run_curve);

// --- their steps -----------------------------------------------------------------------------------------------------

/// Goes over to the chase, or past the end of a wall.
void camera_follow_mode_switch(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80035180, camera_follow_mode_switch);
/// Slowly turns behind him, unless the player wants to do all turns himself.
void camera_follow_flags_step(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8003B0F8, camera_follow_flags_step);
/// Curve after curve, each from the middle of the one before to where he is.
void camera_run_curve_step(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80035E44, camera_run_curve_step);

/// By view: frames since a character who ran towards the camera has passed it.
inline constexpr GlobalArray<0x801CB064, s16, 4> frames_past_him;

inline constexpr Global<0x80116138, double> chase_speed; // from which on he is chased

union ChaseConstants {
    u8 bytes[96];
    Field<0x00, double> halves;
    // Steps along a curve are shares of his speed.
    Field<0x08, double> first_step;
    Field<0x10, double> lowest_speed;
    Field<0x20, double> end;
    Field<0x28, double> early;
    Field<0x30, double> early_step;
    Field<0x38, double> later;
    Field<0x40, double> later_step;
    Field<0x48, double> step_on_stairs;
    Field<0x50, double> step;
    Field<0x58, double> next_first_step;
};
static_assert(fits(&ChaseConstants::halves, &ChaseConstants::first_step, &ChaseConstants::lowest_speed,
                   &ChaseConstants::end, &ChaseConstants::early, &ChaseConstants::early_step, &ChaseConstants::later,
                   &ChaseConstants::later_step, &ChaseConstants::step_on_stairs, &ChaseConstants::step,
                   &ChaseConstants::next_first_step));
inline constexpr Global<0x801161C8, ChaseConstants> chase_constants;

union PassingConstants {
    u8 bytes[16];
    Field<0, double> nearby; // he runs towards a camera this near, which can't back away
    Field<8, double> frames; // for which it still turns after he has passed
};
static_assert(fits(&PassingConstants::nearby, &PassingConstants::frames));
inline constexpr Global<0x80116450, PassingConstants> passing_constants;

union BehindConstants {
    u8 bytes[40];
    Field<0x00, double> angle; // from behind him
    Field<0x08, double> fastest;
    Field<0x10, double> step_left;
    Field<0x18, double> step_right; // negative
    Field<0x20, double> slowest;
};
static_assert(fits(&BehindConstants::angle, &BehindConstants::fastest, &BehindConstants::step_left,
                   &BehindConstants::step_right, &BehindConstants::slowest));
inline constexpr Global<0x801166B8, BehindConstants> behind_constants;

} // namespace game
