/// Lifts: props that go along a route of the map, in level pieces and up or down at their ends. They run while the
/// stage remembers them as running; a point of the route may have one wait for the message `start`, call a script,
/// wreck it or take another prop along.
///
/// A lift with a zone of the map carries whoever stands in it: the zone goes with the lift. One steps on and off where
/// the floors on both sides are level, and nowhere else.
#pragma once

#include "game/props/props.hpp"

#include <optional>

namespace game {

union Character;

void prop_lift_update(Ptr<ObjectSlot> lift);
GUEST_ROUTINE(0x80088290, prop_lift_update);
/// Leaves the point that it has reached for the next one.
void prop_route_step(Ptr<ObjectSlot> lift, s32 state_at_restart);
GUEST_ROUTINE(0x800888FC, prop_route_step);

/// Ends a character's motion before the edge of a lift that he can't cross now. Says whether it did; nothing when the
/// lift has no zone.
std::optional<bool> lift_edge_stops(const Character& character, Ptr<ObjectSlot> lift);

/// The route with this id, as an index; 0 when there is none.
s16 route_index(u8 id);
/// Puts a lift that has arrived where its route ends.
void lift_place_at_end(const Prop& lift);
/// Puts a new lift's zone there, too: the map has it where the lift is at first.
void lift_floor_follows(Ptr<ObjectSlot> lift);

inline constexpr GlobalArray<0x8010D228, float, 16> lift_speeds;

} // namespace game
