/// Sets a stage up that was loaded: places the players, and makes everything that stands and moves there.
#pragma once

#include "game/world/zones.hpp"

namespace game {

void stage_setup();
GUEST_ROUTINE(0x8004BD7C, stage_setup);

/// Chooses where the players begin: at the entrance by which they came from another map, else at a checkpoint or where
/// the map begins. Has the map remember what happened there, or forget it.
void spawn_place_choose();
GUEST_ROUTINE(0x8004C108, spawn_place_choose, spawn_place);
/// Whether the map forgets it whenever it is entered where it begins.
bool map_in_reset_list();
GUEST_ROUTINE(0x8004DB30, map_in_reset_list);

/// Gives zones their boxes on the floor plan, and lists those of the doors.
void stage_records_prepare();
GUEST_ROUTINE(0x8004DBA0, stage_records_prepare);
void stage_record_bounds(Ptr<Zone> zone);
GUEST_ROUTINE(0x8004DC68, stage_record_bounds);

/// Chooses a marker of the map for a player's start. False when there is none with this id.
bool start_at_marker(u32 player, s16 marker, double turn);

// Are added to a marker's heading, in radians.
inline constexpr Global<0x80116A60, double> start_turn;
inline constexpr Global<0x80116A68, double> entrance_turn;

} // namespace game
