/*
 * Moves props along the points of a map route, a step in each update, together with the zone that
 * is their floor, the characters standing on it and a linked object. A lift goes level towards the
 * target in `home`, then up or down to its height; prop_route_step then picks the next target and
 * the motion towards it. `frames` holds the number of the target point. For a lift that has
 * already arrived, lift_place_at_end must come before lift_floor_follows, which measures from
 * `home` to the present place, and both before a route step overwrites `home`.
 */
#include "game/props/lifts.hpp"

#include "game/math/bearings.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/stage/stages.hpp"
#include "game/upward_calls.hpp"
#include "game/weapons/missiles.hpp"
#include "game/world/body_boxes.hpp"
#include "game/world/character.hpp"
#include "game/world/zones.hpp"

#include <cmath>

namespace game {
namespace {

enum Step : s16 { starts = 0, goes_along = 1, goes_up_or_down = 2, ends = 3, held = 4 };
enum Repeats : u8 { from_start = 0x01, from_second_point = 0x10 }; // among a lift's flags

// `opacity` holds the index into stage_routes here, and points are numbered from the `first` of
// their route: number 2 of a route whose first is 12 is route_points[14].
const Route& route_of(const Prop& lift) { return stage_routes[u32(s16(lift.opacity))]; }
const RoutePoint& point_of(const Prop& lift, s32 number) { return route_points[u32(route_of(lift).first + number)]; }
Point place_of(const RoutePoint& point) { return {float(point.x), float(point.y), float(point.z)}; }

// --- who stands on it ------------------------------------------------------------------------------------------------

float top_of(const Prop& lift) { return lift.position->y + lift.size->y; }

/// Not the zone below, where it may crush somebody.
Ptr<Zone> floor_of(Ptr<ObjectSlot> lift) {
    for (s16 i = 0; i < zone_count; ++i) {
        const Zone& zone = stage_zones[u32(i)];
        if (zone.flags.has(Zone::holds_object) && zone.object == lift && !crushes(zone)) return pointer_to(zone);
    }
    return null;
}

// Looks at x and z alone, edges included; the height is compared separately with is_level.
bool is_over(const Zone& floor, Point place) {
    const Vector &low = *floor.box->low, &high = *floor.box->high;
    return place.x >= low.x && place.x <= high.x && place.z >= low.z && place.z <= high.z;
}
// With feet at 100, a top at 130 is still level and one at 131 is not.
bool is_level(float a, float b) {
    constexpr float step = 30;
    return std::abs(a - b) <= step;
}

void shift(const Zone& floor, float x, float z) {
    for (const Vector* corner : {&*floor.box->low, &*floor.box->high}) *corner = moved(*corner, {x, 0, z});
}

/// The lift's zone and all who stand there go with it.
void carry(Ptr<ObjectSlot> slot, Point by) {
    const Prop& lift = *slot->record.as<Prop>();
    const Ptr<Zone> floor = floor_of(slot);
    if (!floor) return;
    for (u32 i = 0; i < characters.count; ++i) {
        const Character& character = characters[i];
        const Point foot = *character.position;
        if (character.role != Character::free && is_over(*floor, foot) && is_level(foot.y, top_of(lift)))
            *character.position = moved(foot, by);
    }
    // The box goes sideways only; prop_lift_update sets the height of the floor.
    shift(*floor, by.x, by.z);
}

// --- its way ---------------------------------------------------------------------------------------------------------

/// What is linked to a lift goes with it.
void move_both(Ptr<ObjectSlot> slot, Point by) {
    const Prop& lift = *slot->record.as<Prop>();
    // Comes before the lift's own move, because carry compares the feet with the top where it
    // still is. Afterwards a fast lift could leave its riders behind.
    carry(slot, by);
    *lift.position = moved(*lift.position, by);
    if (!slot->owner || !(slot->owner->role & target_role)) return; // it may have been destroyed
    const Body& linked = *slot->owner->record.as<Body>();
    *linked.position = moved(*linked.position, by);
    object_bounds_update(slot->owner);
    prop_place_footprint(linked);
    if (slot->owner->update == callback<prop_update>) // all others build theirs in each frame
        object_matrix_build(slot->owner->record.as<ModelRecord>());
}

// Ends an up or down piece. A point that wrecks the lift takes its hit points and leaves out the
// sound.
void arrive(const Prop& lift) {
    const RoutePoint& point = point_of(lift, lift.frames);
    if (point.flags.has(RoutePoint::wrecks)) {
        lift.hit_points = 0;
        return;
    }
    constexpr u16 rope = 105, chain = 176, in_water = 177;
    // The low 12 bits are the index of a zone. It is compared with the count before use, so a
    // number beyond the zones counts as dry.
    const u32 zone = u32(lift.zone_word & 0xFFF);
    const bool is_wet = zone < stage_zones.count && stage_zones[zone].floor.has(Zone::shallow_water);
    play_at(*lift.position, 8, lift.options >> 12 ? rope : is_wet ? in_water : chain, 127);
}

// Holds back level travel on that map while the first player has no record or no health; an up or
// down piece goes on regardless.
bool may_move() {
    constexpr s16 map_that_waits = 52;
    return current_map != map_that_waits || (player_records[0] && player_records[0]->health > 0);
}

} // namespace

s16 route_index(u8 id) {
    for (u32 i = 0; i < stage_routes.count && stage_routes[i].id != Route::none; ++i)
        if (stage_routes[i].id == id) return s16(i);
    return 0;
}

std::optional<bool> lift_edge_stops(const Character& character, Ptr<ObjectSlot> lift) {
    const Ptr<Zone> floor = floor_of(lift);
    if (!floor) return {};
    const Point foot = *character.position, way = *character.motion;
    const bool lift_is_level = is_level(foot.y, top_of(*lift->record.as<Prop>())), is_there = is_over(*floor, foot);

    // Stepping on needs a level lift, or feet that are over it already. Whoever is beside it, or
    // over it at another height, may leave its area freely; from the lift itself there must be a
    // zone beyond with a floor level with his feet.
    const auto may_stand = [&](float x, float z) {
        const Local<Vector> place;
        *place = {x, foot.y, z};
        if (is_over(*floor, *place)) return lift_is_level || is_there;
        if (!is_there || !lift_is_level) return true;
        const Local<s16> beyond;
        return group_records_collect(place, character.area, beyond, true) &&
               is_level(foot.y, zone_floor(*beyond, place));
    };
    const auto may_go = [&](float x, float z) { // with a bit of floor before his feet
        constexpr float room = 15;
        // A step of 4 is tested at 19 and one of -4 at -19; 0 stays 0, so an axis without motion
        // is not stretched.
        const auto further = [](float step) { return step == 0 ? 0 : step + std::copysign(room, step); };
        const float next_x = foot.x + x, next_z = foot.z + z, far_x = foot.x + further(x), far_z = foot.z + further(z);
        return may_stand(far_x, next_z) && may_stand(next_x, far_z) && may_stand(far_x, far_z);
    };
    // When the whole step is barred he can still slide along the edge: x alone is tried first,
    // then z, and he stops if both fail.
    if (may_go(way.x, way.z)) return false;
    if (may_go(way.x, 0)) character.motion->z = 0.0f;
    else if (may_go(0, way.z)) character.motion->x = 0.0f;
    else character.motion->x = character.motion->z = 0.0f;
    return true;
}

void lift_place_at_end(const Prop& lift) {
    const Route& route = route_of(lift);
    if (route.id == Route::none || route.count == 0) return;
    *lift.position = place_of(point_of(lift, route.count - 1));
    lift.step = ends;
}

void lift_floor_follows(Ptr<ObjectSlot> slot) {
    const Prop& lift = *slot->record.as<Prop>();
    const Vector &now = *lift.position, &first = *lift.home;
    if (const Ptr<Zone> floor = floor_of(slot)) shift(*floor, now.x - first.x, now.z - first.z);
}

// `ends` and `held` have no case: such a lift stays where it is, and only its bounds, matrix and
// footprint are refreshed.
static void go_on(Ptr<ObjectSlot> slot) {
    const Ptr<Prop> pointer = slot->record.as<Prop>();
    const Prop& lift = *pointer;
    const Vector& way = *lift.motion;
    const Point target = *lift.home;
    switch (lift.step) {
    case starts:
        lift.frames = 0;
        lift.speed = lift_speeds[lift.options >> 8 & 0xF].value();
        prop_route_step(slot, goes_along);
        // With a route of one point the route step may have set `ends` already, which has to stay.
        if (lift.step == starts) lift.step = goes_along;
        break;
    case goes_along: {
        if (!may_move()) break;
        const float left = plan_distance(*lift.position, target);
        if (left > lift.speed) {
            move_both(slot, {way.x, 0, way.z});
            break;
        }
        // What is left is no more than one step, so the lift lands exactly on the target instead
        // of running past it.
        move_both(slot, {target.x - lift.position->x, 0, target.z - lift.position->z});
        // The last point takes the up or down step even when it is level, because arrive is called
        // only from there.
        const bool is_last = lift.frames + 1 >= route_of(lift).count;
        if (is_last || target.y != lift.position->y) lift.step = goes_up_or_down;
        else prop_route_step(slot, goes_along);
        break;
    }
    case goes_up_or_down: {
        const float left = target.y - lift.position->y;
        if (std::abs(left) > lift.speed) {
            move_both(slot, {0, way.y, 0});
            break;
        }
        move_both(slot, {0, left, 0});
        arrive(lift);
        // Set before the route step, which may replace it with `ends`.
        lift.step = goes_along;
        prop_route_step(slot, goes_along);
        break;
    }
    }
    object_bounds_update(slot);
    object_matrix_build(pointer.as<ModelRecord>());
    footprint_place(*lift.body);
}

void prop_lift_update(Ptr<ObjectSlot> slot) {
    const Prop& lift = *slot->record.as<Prop>();
    if (prop_memory(lift.memory) & PropMemory::runs && route_of(lift).id != Route::none) go_on(slot);
    // Follows the move, so that the floor has the height of the new top, rounded: 99.6 becomes
    // 100.
    if (const Ptr<Zone> floor = floor_of(slot)) floor->height = s16(std::lround(top_of(lift)));
}

void prop_route_step(Ptr<ObjectSlot> slot, s32 state_at_restart) {
    const Prop& lift = *slot->record.as<Prop>();
    const RoutePoint& reached = point_of(lift, lift.frames);
    // `frames` is still the point just reached. Waiting only clears `runs`; the next target is
    // chosen all the same, and the lift heads there once it runs again.
    if (reached.flags.has(RoutePoint::waits)) prop_forget(lift.memory, PropMemory::runs);
    // The number has the item in the high byte and the point in the low one: item 3 at point 2
    // gives 0x302.
    if (reached.flags.has(RoutePoint::triggers))
        event_trigger(EventTrigger::lift_arrived, s16(lift.item << 8 | lift.frames));
    if (reached.flags.has(RoutePoint::links))
        if (const Ptr<ObjectSlot> linked = prop_find_by_number(lift.told_state); linked != slot) slot->owner = linked;

    if (++lift.frames >= route_of(lift).count) {
        if (lift.flags & from_start) {
            // From the last point the lift travels straight to point 0.
            lift.frames = 0;
        } else if (lift.flags & from_second_point && route_of(lift).count > 1) {
            lift.frames = 1;
            lift.step = s16(state_at_restart);
        } else {
            // Back to the last valid number, since the increment has gone one past the end of the
            // route.
            lift.frames = s16(route_of(lift).count - 1);
            lift.step = ends;
            prop_remember(lift.memory, PropMemory::runs | PropMemory::arrived);
            return;
        }
    }
    const Point target = place_of(point_of(lift, lift.frames)), place = *lift.position;
    *lift.home = target;
    // With 60 to go in x, 80 in z and a speed of 4, the distance is 100 and the share 0.04, so
    // each step is 2.4 and 3.2. For a target straight above or below, the share of 0 avoids a
    // division by zero.
    const float distance = plan_distance(place, target), share = distance > 0 ? lift.speed / distance : 0;
    *lift.motion = {(target.x - place.x) * share, target.y < place.y ? -lift.speed : float(lift.speed),
                    (target.z - place.z) * share};
}

extern const std::span<const RoutineEntry> lift_routines{routines<prop_lift_update, prop_route_step>};

} // namespace game
