/// Rockets: what launchers fire. They turn towards whom the player has locked on to, or an enemy's towards the player,
/// and go off where they hit.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/weapons/missiles.hpp"

namespace game {

/// Fires one from the muzzle's place, towards the end of the aim line with this number. In scenes the place is the
/// target, or an x of 0 the way that the barrel points.
bool rocket_launch(Ptr<ObjectSlot> shooter, float x, float y, float z, u32 unused, s16 aim_line);
GUEST_ROUTINE(0x80094B40, rocket_launch);
void rocket_update(Ptr<ObjectSlot> rocket);
GUEST_ROUTINE(0x800947B0, rocket_update);
void rocket_steer(Ptr<ObjectSlot> rocket);
GUEST_ROUTINE(0x80095BB8, rocket_steer);
void rocket_draw(Ptr<ObjectSlot> rocket);
GUEST_ROUTINE(0x80094B24, rocket_draw);

inline constexpr Ptr<DisplayCommand> rocket_model(0x010015A0); // its nose is at +z

union RocketConstants {
    u8 bytes[168];
    Field<0x00, double> world_edge;
    Field<0x08, double> world_top;
    Field<0x10, double> reach_in_scenes;  // to a point ahead of the muzzle
    Field<0x18, double> start_of_players; // along the barrel, in a game for one
    Field<0x20, double> reach_of_players;
    Field<0x28, double> reach_of_enemies;
    Field<0x30, double> smoke_height; // that the smoke's own start adds
    Field<0x38, double> backwards;    // a turn
    Field<0x40, double> target_height;
    Field<0x68, double> widest_left; // it only steers for what it sees
    Field<0x70, double> widest_right;
    Field<0x78, double> heading_share; // of what is missing, in a frame
    Field<0xA0, double> pitch_share;
};
static_assert(fits(&RocketConstants::world_edge, &RocketConstants::world_top, &RocketConstants::reach_in_scenes,
                   &RocketConstants::start_of_players, &RocketConstants::reach_of_players,
                   &RocketConstants::reach_of_enemies, &RocketConstants::smoke_height, &RocketConstants::backwards,
                   &RocketConstants::target_height, &RocketConstants::widest_left, &RocketConstants::widest_right,
                   &RocketConstants::heading_share, &RocketConstants::pitch_share));
inline constexpr Global<0x80119170, RocketConstants> rocket_constants;

} // namespace game
