/// Where the eye wants to be while it follows: it goes round a point near the character, at about the same distance,
/// and that point trails him and leads a little where he goes.
#pragma once

#include "game/camera/camera.hpp"

namespace game {

/// Measures the distance to him, and keeps what the player presses.
void camera_frame_begin(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80038A88, camera_frame_begin);
void camera_relative_yaw(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80039B54, camera_relative_yaw);
void camera_target_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80038D8C, camera_target_update);
/// Goes round that point by all turns of this frame, and nearer to it or away. Turns that nobody holds die away.
void camera_orbit_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x800390EC, camera_orbit_update);
void camera_timers_update(Ptr<ObjectSlot> slot);
GUEST_ROUTINE(0x80038BC0, camera_timers_update);

/// Looks at the target.
void camera_turn_to_target(const Camera& camera);

/// Where one comes from a place, going that far in a direction.
Point place_ahead(Point from, float heading, float distance);

// --- its data --------------------------------------------------------------------------------------------------------

union FollowConstants {
    u8 bytes[48];
    Field<0x00, double> nearby; // beyond it no obstacle counts as near
    Field<0x08, double> aside_share;
    Field<0x10, double> aside_end;
    Field<0x18, double> longest_lead;
    Field<0x20, double> lead_step;
    Field<0x28, double> target_height; // above his feet
};
static_assert(fits(&FollowConstants::nearby, &FollowConstants::aside_share, &FollowConstants::aside_end,
                   &FollowConstants::longest_lead, &FollowConstants::lead_step, &FollowConstants::target_height));
inline constexpr Global<0x80116510, FollowConstants> follow_constants;

/// What is left of a value in the next frame; nothing of one below `end`.
union Decay {
    u8 bytes[16];
    Field<0, double> end;
    Field<8, double> share;
};
static_assert(fits(&Decay::end, &Decay::share));
union TurnDecays {
    u8 bytes[112];
    Inner<0x00, Decay> aim_turn;
    Inner<0x10, Decay> lock_turn;
    Inner<0x20, Decay> aside_turn;
    Inner<0x30, Decay> behind_turn;
    Inner<0x40, Decay> elevation;
    Inner<0x50, Decay> lock_elevation;
    Inner<0x60, Decay> height_to_lose;
};
static_assert(fits(&TurnDecays::aim_turn, &TurnDecays::lock_turn, &TurnDecays::aside_turn, &TurnDecays::behind_turn,
                   &TurnDecays::elevation, &TurnDecays::lock_elevation, &TurnDecays::height_to_lose));
inline constexpr Global<0x80116540, TurnDecays> turn_decays;

union OrbitConstants {
    u8 bytes[96];
    // Along walls there is one right distance. Elsewhere it may be anywhere between the nearest and the farthest.
    Field<0x00, double> wall_tolerance;
    Field<0x08, double> wall_share; // of the error that goes in each frame
    Field<0x10, double> nearest;
    Field<0x18, double> nearest_share;
    Field<0x20, double> farthest;
    Field<0x28, double> farthest_share;
    Field<0x30, double> ducking_share;
    // On the way behind him it turns by a share of what is left.
    Field<0x38, double> far_from_behind;
    Field<0x40, double> far_share;
    Field<0x48, double> near_behind;
    Field<0x50, double> near_share;
    Field<0x58, double> straight_chase; // within this angle the chase leads
};
static_assert(fits(&OrbitConstants::wall_tolerance, &OrbitConstants::wall_share, &OrbitConstants::nearest,
                   &OrbitConstants::nearest_share, &OrbitConstants::farthest, &OrbitConstants::farthest_share,
                   &OrbitConstants::ducking_share, &OrbitConstants::far_from_behind, &OrbitConstants::far_share,
                   &OrbitConstants::near_behind, &OrbitConstants::near_share, &OrbitConstants::straight_chase));
inline constexpr Global<0x801165B0, OrbitConstants> orbit_constants;

} // namespace game
