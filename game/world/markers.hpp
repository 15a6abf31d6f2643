/// Markers: places on the map that the game looks up by kind and id.
#pragma once

#include "game/math/vector.hpp"

namespace game {

enum MarkerKind : u8 {
    spawn_marker = 0,      // where a player comes in
    spawn_view_marker = 1, // where his camera then is; alone, an area's camera
    lamp_marker = 2,       // where light comes from
};

union Marker {
    u8 bytes[28];
    Inner<0x00, Vector> position;
    Inner<0x0C, Vector> angles; // where it faces: turned about x first, then about y
    Field<0x18, u8> kind;
    Field<0x19, u8> id;
    Field<0x1A, s16> zone;
};
static_assert(fits(&Marker::position, &Marker::angles, &Marker::kind, &Marker::id, &Marker::zone));

inline constexpr GlobalArray<0x80144700, Marker, 64> stage_markers;
inline constexpr Global<0x8016A398, s16> marker_count;

} // namespace game
