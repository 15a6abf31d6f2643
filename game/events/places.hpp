/// Places that scripts name: markers, and zones by their ids.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

/// Puts a player where a marker is, on the map where he is. Without such a marker he stays.
void event_place_player_at_marker(s16 marker, s32 player);
GUEST_ROUTINE(0x80098F20, event_place_player_at_marker);
inline constexpr Global<0x80119498, double> marker_turn; // from how a marker faces to his heading

/// The first zone with this id, as an index; -1: there is none.
s16 group_record_find(s16 id);
GUEST_ROUTINE(0x80099070, group_record_find);

} // namespace game
