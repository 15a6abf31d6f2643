/// Lifts: props that go along a route of the map, in level pieces and up or down at their ends. They run while the
/// stage remembers them as running; a point of the route may have one wait for the message `start`, call a script,
/// wreck it or take another prop along. They carry nobody: a figure's height comes from the floor's zones alone.
#pragma once

#include "game/props/props.hpp"

namespace game {

void prop_lift_update(Ptr<ObjectSlot> lift);
GUEST_ROUTINE(0x80088290, prop_lift_update);
/// Leaves the point that it has reached for the next one.
void prop_route_step(Ptr<ObjectSlot> lift, s32 state_at_restart);
GUEST_ROUTINE(0x800888FC, prop_route_step);

/// The route with this id, as an index; 0 when there is none.
s16 route_index(u8 id);
/// Puts a lift that has arrived where its route ends.
void lift_place_at_end(const Prop& lift);

inline constexpr GlobalArray<0x8010D228, float, 16> lift_speeds;

} // namespace game
