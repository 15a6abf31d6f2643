/// The mode of one who mans a gun: the eye sits on it and turns it. The gun fires, and the view zooms, by his buttons.
#pragma once

#include "game/camera/camera.hpp"

namespace game {

/// Takes the seat when he does.
void camera_enter_gun_seat(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80036730, camera_enter_gun_seat, camera_enter_fixed_mode);
void camera_mode_gun_seat(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80036830, camera_mode_gun_seat, camera_mode_aim);
/// Brings the eye back to where it was.
void camera_leave_gun(Ptr<ObjectSlot> slot);

inline constexpr Global<0x80103DA8, s32> gun_zoom; // in degrees, by which the view is narrower

union GunSeatConstants {
    u8 bytes[88];
    Field<0x00, double> eye_height;
    Field<0x08, double> yaw;       // the barrel points backwards: from the gun's heading to the eye's
    Field<0x10, double> slow_turn; // while the view zooms, by the stick
    Field<0x18, double> turn;
    // The gun turns so far from its first heading, and the eye with it.
    Field<0x20, double> least_way_left; // negative
    Field<0x28, double> farthest_left;
    Field<0x30, double> yaw_left;
    Field<0x38, double> farthest_right;
    Field<0x40, double> yaw_right;
    Field<0x48, double> view_angle;
    Field<0x50, double> look_ahead;
};
static_assert(fits(&GunSeatConstants::eye_height, &GunSeatConstants::yaw, &GunSeatConstants::slow_turn,
                   &GunSeatConstants::turn, &GunSeatConstants::least_way_left, &GunSeatConstants::farthest_left,
                   &GunSeatConstants::yaw_left, &GunSeatConstants::farthest_right, &GunSeatConstants::yaw_right,
                   &GunSeatConstants::view_angle, &GunSeatConstants::look_ahead));
inline constexpr Global<0x80116258, GunSeatConstants> gun_seat_constants;

} // namespace game
