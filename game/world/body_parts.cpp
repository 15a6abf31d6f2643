/*
 * Tests a line against spheres that the character's bone matrices carry into the world, and keeps
 * the hit whose centre is nearest to the start. The outputs are written only on a hit; the current
 * matrix stays that of the last part's bone.
 */
#include "game/world/body_parts.hpp"

#include "game/math/bearings.hpp"
#include "game/math/matrix.hpp"
#include "game/world/character.hpp"

#include <limits>

namespace game {

u32 body_parts_test(Ptr<ObjectSlot> slot, Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> middle, Ptr<float> radius,
                    Ptr<u8> bone) {
    const Character& character = *slot->record.as<Character>();
    const Point start = *from, end = *to, way{end.x - start.x, end.y - start.y, end.z - start.z};
    const auto dot = [](Point a, Point b) { return a.x * b.x + a.y * b.y + a.z * b.z; };
    // When both places are equal, 1 avoids 0 / 0: share becomes 0 and the start itself is tested.
    const float length = dot(way, way), square = length == 0 ? 1 : length;

    u32 hit = 0;
    float nearest = std::numeric_limits<float>::infinity();
    for (u32 i = 0; i < body_parts.count; ++i) {
        const BodyPart& part = body_parts[i];
        matrix_copy(current_matrix, pointer_to(character.bones[s32(part.bone)]));
        const Point centre = matrix_point(*part.place);
        // Not limited to 0 to 1, so parts behind the start count too. For a way of 10 along x and
        // a centre 5 along and 3 aside, it is 50 / 100 and the gap is 3.
        const float share = dot({centre.x - start.x, centre.y - start.y, centre.z - start.z}, way) / square;
        const Point closest{start.x + share * way.x, start.y + share * way.y, start.z + share * way.z};
        const float distance = distance_between(start, centre);
        if (!(distance_between(centre, closest) <= part.radius) || !(distance < nearest)) continue;
        nearest = distance;
        *middle = centre;
        *radius = part.radius;
        *bone = u8(part.bone);
        hit = 1u << (part.bone & 31);
    }
    return hit;
}

extern const std::span<const RoutineEntry> body_part_routines{routines<body_parts_test>};

} // namespace game
