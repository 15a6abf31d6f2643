/// The tables of the map that is played: one block in the cartridge fills them all. They stand in nodes.hpp, zones.hpp,
/// areas.hpp, area_boxes.hpp, markers.hpp and placements.hpp.
#pragma once

#include "game/world/areas.hpp"
#include "game/world/markers.hpp"
#include "game/world/nodes.hpp"
#include "game/world/zones.hpp"

namespace game {

inline constexpr CartridgeOffset maps_archive{0x279D00}; // an entry for each map, packed
inline constexpr Ptr<u8> unpacked_map(0x802D8400);
inline constexpr u32 unpacked_map_room = 0x27000;

/// Loads the current map. False when the cartridge has no such map or a damaged one: the player has been told, the
/// tables are empty, and the stage has to end.
bool load_stage_tables();
GUEST_ROUTINE(0x80050750, load_stage_tables);
/// Its second half: fills the tables from an unpacked block. Throws std::runtime_error when the block is damaged.
void map_tables_fill(Ptr<u8> block, u32 size);

/// Gives the walls and lines their boxes, once the map is loaded.
void stage_nodes_init();
GUEST_ROUTINE(0x80046840, stage_nodes_init);

/// The area that a zone belongs to; -1 is none.
s16 area_of_zone(s16 zone);
GUEST_ROUTINE(0x8003CB80, area_of_zone);

// --- markers: copied whole; a marker that isn't there leaves its copy alone ------------------------------------------

/// Where a player comes in, and where his camera is then. True when both are there.
bool find_spawn_marker(s16 id, Ptr<Marker> spawn, Ptr<Marker> view);
GUEST_ROUTINE(0x800513FC, find_spawn_marker);
/// The same view marker; of several with one id this takes the last.
bool find_view_marker(u8 id, Ptr<Marker> marker);
GUEST_ROUTINE(0x800514F4, find_view_marker);
/// A lamp; of several with one id this takes the first.
bool find_lamp_marker(u8 id, Ptr<Marker> marker);
GUEST_ROUTINE(0x8005159C, find_lamp_marker);

// --- steps of the loader ---------------------------------------------------------------------------------------------

void stage_node_bounds(Ptr<Node> node);
GUEST_ROUTINE(0x800468A8, stage_node_bounds);
/// The box round all walls of a zone; a slope gets its plane as well.
void zone_bounds_build(Ptr<Zone> zone);
GUEST_ROUTINE(0x80051014, zone_bounds_build);
void area_bounds_build(Ptr<Area> area);
GUEST_ROUTINE(0x80051248, area_bounds_build);
void range_extend(float u, float v, Ptr<float> low, Ptr<float> high);
GUEST_ROUTINE(0x8005137C, range_extend);
/// Finds a slope's plane from the ends of one of its walls. False when a level wall says nothing about it.
bool zone_plane_build(Ptr<Zone> zone, Ptr<Vector> ends);
GUEST_ROUTINE(0x80051648, zone_plane_build);

// The x behind the last record, and angles from a slope to its normal.
inline constexpr Global<0x80116CE0, double> doors_end;
inline constexpr Global<0x80116CE8, double> markers_end;
inline constexpr Global<0x80116CF0, double> boxes_end;
inline constexpr Global<0x80116CF8, double> normal_along_x;
inline constexpr Global<0x80116D00, double> normal_along_z;
inline constexpr Global<0x801168B0, double> node_margin; // round a wall; at least a step

} // namespace game
