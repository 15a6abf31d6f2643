/// Whether one place can be seen from another.
#pragma once

#include "game/math/vector.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

enum Sight : s32 { sight_free = 0, sight_ends_at_wall = 1, sight_ends_at_thing = 2 };

/// Walls and things stand in the way, characters don't. Neither does whoever looks.
s32 line_of_sight_test(Ptr<ObjectSlot> looker, Ptr<Vector> from, Ptr<Vector> to);
GUEST_ROUTINE(0x80044928, line_of_sight_test);
/// The same, and hands out the thing in the way, or null.
s32 line_of_sight_test_object(Ptr<ObjectSlot> looker, Ptr<Vector> from, Ptr<Vector> to, Ptr<Ptr<ObjectSlot>> thing);
GUEST_ROUTINE(0x80044D98, line_of_sight_test_object);

inline constexpr Global<0x8011D4D4, Ptr<ObjectSlot>> sight_obstacle; // of the last look

/// While it is 1, one can look at a wall itself: `const Restore sight(sight_may_end_at_wall, 1);`.
inline constexpr Global<0x801C7028, u32> sight_may_end_at_wall;

/// Long ways are searched for walls in steps of about this length.
inline constexpr Global<0x80116860, double> sight_step;
inline constexpr Global<0x80116868, double> added_sight_steps;

} // namespace game
