/// Locking on to another character: while it lasts, the view keeps him in sight. Each camera looks at one character a
/// frame, and marks those whom it sees: see `Character::seen_by_first_view`.
#pragma once

#include "game/camera/camera.hpp"

namespace game {

void camera_lock_on_scan(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80039CEC, camera_lock_on_scan);
/// Locks on to the nearest one in sight, or lets go.
void camera_lock_on_toggle(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8003A054, camera_lock_on_toggle);
/// Goes on to the next one on that side, if there is one.
void camera_lock_on_cycle(Ptr<ObjectSlot> slot, bool to_the_left);
GUEST_ROUTINE(0x8003A6EC, camera_lock_on_cycle);
void camera_lock_on_yaw_correction(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x8003A174, camera_lock_on_yaw_correction);

inline constexpr GlobalArray<0x80116630, u32, 4> sight_marks; // of the views

union LockConstants {
    u8 bytes[104];
    Inner<0x00, ShareOfView> sight; // who is farther aside isn't seen
    Field<0x10, double> enemy_range;
    Field<0x18, double> opponent_range;
    Inner<0x40, ShareOfView> place; // the target stays within it
    // How far aside the next one may be, as shares of the view.
    Field<0x50, double> farthest_left;
    Field<0x58, double> farthest_right; // negative
    Field<0x60, double> radians_per_degree;
};
static_assert(fits(&LockConstants::sight, &LockConstants::enemy_range, &LockConstants::opponent_range,
                   &LockConstants::place, &LockConstants::farthest_left, &LockConstants::farthest_right,
                   &LockConstants::radians_per_degree));
inline constexpr Global<0x80116640, LockConstants> lock_constants;

} // namespace game
