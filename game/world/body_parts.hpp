/// The spheres that a figure consists of for whatever is shot at it.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/world/body.hpp"

namespace game {

union BodyPart {
    u8 bytes[20];
    Field<0x00, u32> bone;
    Inner<0x04, Vector> place; // in the bone's frame
    Field<0x10, float> radius;
};
static_assert(fits(&BodyPart::bone, &BodyPart::place, &BodyPart::radius));
inline constexpr GlobalArray<0x801075F8, BodyPart, 21> body_parts;

/// Finds the part nearest to `from` that the endless line through both places meets: its middle, radius and bone.
/// Returns 1 << bone, or 0 when the line misses them all.
u32 body_parts_test(Ptr<ObjectSlot> character, Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> middle, Ptr<float> radius,
                    Ptr<u8> bone);
GUEST_ROUTINE(0x800457E4, body_parts_test);

} // namespace game
