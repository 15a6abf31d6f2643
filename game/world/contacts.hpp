/// Keeps characters out of things and of each other, and hurts those who touch a thing that does. What keeps them out
/// of walls is told in walls.hpp.
#pragma once

#include "game/objects/object_pool.hpp"

namespace game {

/// Once a frame, after a character's motion was chosen: it ends before whatever stands in the way. The character also
/// remembers the edges that it touches. Says whether there was one.
u32 character_object_contact_damage(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x8003FCE4, character_object_contact_damage);

/// The same for a single object, by the footprint that it has in the world.
u32 object_contact_test(Ptr<ObjectSlot> character, Ptr<ObjectSlot> other);
GUEST_ROUTINE(0x80040080, object_contact_test);

inline constexpr Global<0x8011D4D0, u32> touched_edge_count;

} // namespace game
