/// The referee of a match: an object that begins each bout, lets players pause, shows who has won, and leaves the stage
/// for the next bout or for the menus. Who wins is settled in rules.hpp; what is drawn over the views, in
/// match_display.hpp.
///
/// `match_phase`: bout_begins, until the picture has faded in; bout_runs, with match_is_paused in between; then who has
/// won, with result_is_shown; 0 when the stage is left.
#pragma once

#include "game/objects/object_pool.hpp"

namespace game {

/// Nobody referees who plays alone.
void spawn_flow_object();
GUEST_ROUTINE(0x800B57A8, spawn_flow_object);
void match_flow_update(Ptr<ObjectSlot> referee);
GUEST_ROUTINE(0x800B5944, match_flow_update);

inline constexpr Global<0x8010F841, u8> match_help_is_open; // over the pause

} // namespace game
