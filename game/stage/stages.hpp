/// The stages: each is a row of maps. And what is known of the map that the player is on.
#pragma once

#include "guest/memory.hpp"

namespace game {
using namespace guest;

inline constexpr u32 stage_count = 31, last_stage_end = 64; // the last stage's maps end before that one

inline constexpr GlobalArray<0x8010D5F4, u8, stage_count> first_maps; // of the stages
inline constexpr GlobalArray<0x8010D5A0, u8, 84> stage_data_indices;  // of the maps: what they look like
inline constexpr GlobalArray<0x80111EF0, Ptr<char>, 4> stage_names;   // several stages share one

inline constexpr Global<0x8016A390, s16> stage_data_index;
inline constexpr Global<0x8016A4EA, s16> current_map;

// The way to another map, or to the same one anew.
inline constexpr Global<0x8016A418, s16> map_change_pending;
inline constexpr Global<0x8016A41A, s16> next_map;
inline constexpr Global<0x8016A41E, s16> entrance; // id of the marker where the player comes in

/// A place on the map that the game looks up by kind and id.
union StageMarker {
    u8 bytes[28];
    Field<0x18, u8> kind;
    Field<0x19, u8> id;
};
static_assert(fits(&StageMarker::kind, &StageMarker::id));
enum MarkerKind : u8 { spawn_marker, spawn_view_marker };

inline constexpr GlobalArray<0x80144700, StageMarker, 67> stage_markers;
inline constexpr Global<0x8016A398, s16> marker_count;

} // namespace game
