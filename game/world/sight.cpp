/*
 * Tells whether the way from one point to another is free, or ends at a wall or a thing. Walls are
 * looked for piece by piece from the start; only when none ends the sight are objects tested, in
 * one sweep over the whole way. A wall therefore wins even over a nearer thing. The thing found
 * stays in `sight_obstacle` until the next test clears it.
 */
#include "game/world/sight.hpp"

#include "game/math/bearings.hpp"
#include "game/math/trigonometry.hpp"
#include "game/world/sweeps.hpp"
#include "game/world/wall_search.hpp"

namespace game {

/// The first wall found on a piece of the way.
static bool meets_wall(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> crossing, float pitch) {
    const Local<s16, most_candidates> candidates;
    const Local<Vector, most_candidates + 1> crossings;
    // A node list ends with its first -1, so it must be filled with them before nodes are
    // collected into it.
    for (s32 i = 0; i < most_candidates; ++i) candidates[i] = -1;
    node_cells_collect(from, to, candidates, Node::seen);
    if (!node_walls_cross(from, to, candidates, crossings, pitch, Node::seen, first_crossing)) return false;
    copy(crossing, Ptr<Vector>(crossings));
    return true;
}

s32 line_of_sight_test(Ptr<ObjectSlot> looker, Ptr<Vector> from, Ptr<Vector> to) {
    const Point start = *from, end = *to;
    const float reach = plan_distance(start, end), pitch = atan2_f32(end.y - start.y, reach);
    sight_obstacle = null;

    s32 steps = 1;
    Point step{end.x - start.x, end.y - start.y, end.z - start.z};
    if (!(reach < sight_step)) {
        // `reach` is at least one `sight_step` here, so the quotient is 1 or more. The length in
        // space is shared out evenly and then split by pitch and heading, so that the last step
        // arrives at `to`.
        steps = to_s32(reach / sight_step + added_sight_steps);
        const float heading = atan2_f32(step.x, step.z), length = distance_between(start, end) / float(steps);
        step = {length * cos_f32(pitch) * sin_f32(heading), length * sin_f32(pitch),
                length * cos_f32(pitch) * cos_f32(heading)};
    }
    const Local<Vector> here, next, crossing;
    *here = start;
    for (s32 i = 0; i < steps; ++i) {
        *next = {here->x + step.x, here->y + step.y, here->z + step.z};
        // With `sight_may_end_at_wall` set, a wall at the target itself doesn't count. Distances
        // are compared in whole units: a crossing at 249.6 blocks a reach of 250.1, but not one of
        // 249.9. Both are measured from the start, not from this piece.
        if (meets_wall(here, next, crossing, pitch) &&
            (sight_may_end_at_wall == 0 || to_s32(plan_distance(start, *crossing)) < to_s32(reach)))
            return sight_ends_at_wall;
        *here = Point(*next);
    }

    const Local<Ptr<ObjectSlot>> thing;
    const Local<float> distance;
    if (!sweep_test_objects(looker, thing, from, to, crossing, reach, distance, pitch, swept_things, first_hit))
        return sight_free;
    sight_obstacle = *thing;
    return sight_ends_at_thing;
}

s32 line_of_sight_test_object(Ptr<ObjectSlot> looker, Ptr<Vector> from, Ptr<Vector> to, Ptr<Ptr<ObjectSlot>> thing) {
    // `sight_obstacle` is read straight after the test that set it; for any other outcome `thing`
    // becomes null.
    const s32 sight = line_of_sight_test(looker, from, to);
    *thing = sight == sight_ends_at_thing ? sight_obstacle.value() : Ptr<ObjectSlot>();
    return sight;
}

extern const std::span<const RoutineEntry> sight_routines{routines<line_of_sight_test, line_of_sight_test_object>};

} // namespace game
