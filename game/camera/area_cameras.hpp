/// The three modes of places that have a camera of their own: some zones name a marker, to which the eye glides, at
/// which it is fixed, or which says from where it looks at the character.
#pragma once

#include "game/camera/camera.hpp"

namespace game {

/// Goes over to the camera of the zone where he stands, if it has one.
void camera_area_mode_select(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80038CB8, camera_area_mode_select);

void camera_mode_area_glide(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x800381E0, camera_mode_area_glide);
void camera_mode_area_fixed(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80038324, camera_mode_area_fixed);
void camera_mode_area_rail(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x800385FC, camera_mode_area_rail);

union FixedCameraConstants {
    u8 bytes[16];
    Field<0, double> look_ahead;
    Field<8, double> yaw; // is added to the marker's
};
static_assert(fits(&FixedCameraConstants::look_ahead, &FixedCameraConstants::yaw));
inline constexpr Global<0x801164C8, FixedCameraConstants> fixed_camera_constants;

union RailConstants {
    u8 bytes[56];
    // Of what is left on the way to the marker, in each frame.
    Field<0x00, double> distance_share;
    Field<0x28, double> share;
    Field<0x30, double> target_height; // above his feet
};
static_assert(fits(&RailConstants::distance_share, &RailConstants::share, &RailConstants::target_height));
inline constexpr Global<0x801164D8, RailConstants> rail_constants;

} // namespace game
