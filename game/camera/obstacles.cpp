#include "game/camera/obstacles.hpp"

#include "game/camera/following.hpp"
#include "game/camera/heights.hpp"
#include "game/camera/player_look.hpp"
#include "game/math/bearings.hpp"
#include "game/math/plan_geometry.hpp"
#include "game/world/box_crossing.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"
#include "game/world/nodes.hpp"
#include "game/world/sweeps.hpp"
#include "game/world/wall_search.hpp"
#include "game/world/zones.hpp"

#include <cmath>
#include <numbers>
#include <optional>

namespace game {

/// Where the eye is in the picture: see heights.hpp.
static Point seen_from(const Camera& camera) {
    const Point eye = *camera.position;
    return {eye.x, eye.y + camera.platform_height + camera.height_offset, eye.z};
}

struct WallEnds {
    Point from, to;
};
static WallEnds ends_of(s16 node) {
    const auto corner = [](s16 index) {
        const MapPoint& point = map_points[u32(index)];
        return Point{float(point.x), 0, float(point.z)};
    };
    return {corner(stage_nodes[u32(node)].from), corner(stage_nodes[u32(node)].to)};
}

/// An enemy who sleeps stays where he is, as things do. Others are soon out of the way.
static bool sleeps(const ObjectSlot& slot) {
    if (slot.role != enemy_role) return false;
    const Character& enemy = *slot.record.as<Character>();
    return enemy.orders->options.has(Orders::sleeps) && !enemy.presence.has(Body::unhittable);
}

/// Takes a sleeper who is nearer than what was found so far. He would also fill half of the picture from beside the
/// way.
static bool meets_sleeper(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> place, Ptr<float> distance) {
    constexpr float beside = 25;
    bool found = false;
    for (Ptr<ObjectSlot> slot = tracked_head; slot; slot = slot->tracked->next) {
        if (!sleeps(*slot)) continue;
        const Body& body = *slot->record.as<Body>();
        const Point foot = *body.position;
        const float x = body.size->x + beside, z = body.size->z + beside;
        if (!segment_box_test(from, to, place, foot.x - x, foot.y, foot.z - z, foot.x + x, foot.y + body.size->y,
                              foot.z + z, *distance, 0))
            continue;
        *distance = distance_3d(from, place);
        found = true;
    }
    return found;
}

/// The first thing between a character's head and the eye. He can look over low walls.
static std::optional<Point> find_obstacle(Ptr<ObjectSlot> slot) {
    const Character& him = *followed_by(slot);
    const Local<Vector> from, to, at_wall, at_thing;
    const Local<float> wall_distance, thing_distance;
    const Local<s16> wall;
    const Local<Ptr<ObjectSlot>> thing;
    *from = {him.position->x, him.joints[Bone::head].y, him.position->z};
    *to = seen_from(camera_of(slot));

    const bool has_wall = node_find_nearest(from, to, at_wall, wall, wall_distance, 0, Node::seen);
    constexpr float range = 350;
    bool has_thing =
        sweep_test_objects(slot, thing, from, to, at_thing, range, thing_distance, 0, swept_things, nearest_hit);
    if (!has_thing) *thing_distance = range;
    has_thing |= meets_sleeper(from, to, at_thing, thing_distance);
    if (has_wall && !(has_thing && *thing_distance < *wall_distance)) {
        const Node& node = stage_nodes[u32(*wall)];
        if (from->y <= float(node.height + stage_zones[u32(node.outer_zone)].height)) return *at_wall;
    }
    if (has_thing) return *at_thing;
    return {};
}

/// The chase puts up with walls between, but an eye that is inside of one comes out on his side.
static void leave_wall(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Local<Vector> from, to, crossing;
    const Local<float> distance;
    const Local<s16> wall;
    *from = seen_from(camera);
    *to = {followed_by(slot)->position->x, from->y, followed_by(slot)->position->z};
    if (!node_find_nearest(from, to, crossing, wall, distance, 0, Node::seen)) return;
    const auto [start, end] = ends_of(*wall);
    if (side_of_line(*from, start, end) <= 0) return; // it sees the wall's front
    camera.position->x = crossing->x.value();
    camera.position->z = crossing->z.value();
}

/// Keeps the eye this far before a side of something. Behind one that he stands before it is inside, and comes out.
static void keep_off(const Camera& camera, Point foot, const WallEnds& side, float distance) {
    constexpr float thickness = 40; // most walls have more
    const float length = plan_distance(side.from, side.to);
    const float x = (side.to.x - side.from.x) / length, z = (side.to.z - side.from.z) / length;
    const Point eye = *camera.position;
    const float along = (eye.x - side.from.x) * x + (eye.z - side.from.z) * z;
    const float way = distance + float(side_of_line(eye, side.from, side.to)) / length;
    const float depth = side_of_line(foot, side.from, side.to) < 0 ? thickness : 0;
    if (!between(along, 0, length) || !between(way, -0.5f, distance + depth)) return;
    camera.position->x += z * way;
    camera.position->z -= x * way;
    if (camera.mode != Camera::chases) camera.flags |= Camera::moved_aside; // or it would go to and fro there
}

/// The picture begins a little before the eye, and would cut open what is nearer.
static void keep_off_things_and_walls(Ptr<ObjectSlot> slot) {
    constexpr float near_plane = 10, handle = 6; // doors reach out of their boxes
    const Camera& camera = camera_of(slot);
    const float height = seen_from(camera).y;
    const Point foot = *followed_by(slot)->position;
    for (Ptr<ObjectSlot> thing = tracked_head; thing; thing = thing->tracked->next) {
        const Body& body = *thing->record.as<Body>();
        const Point place = *body.position, size = *body.size;
        const bool is_sleeper = sleeps(*thing);
        if (!(thing->role == target_role || is_sleeper) || body.presence.has(Body::unhittable) ||
            !between(height, place.y, place.y + size.y))
            continue;
        const auto corner = [&](s32 i) -> Point {
            if (!is_sleeper) return body.corners[i % 4]; // characters have none
            const bool high_x = i % 4 == 1 || i % 4 == 2, high_z = i % 4 >= 2;
            return {place.x + (high_x ? size.x : -size.x), 0, place.z + (high_z ? size.z : -size.z)};
        };
        for (s32 i = 0; i < 4; ++i) keep_off(camera, foot, {corner(i), corner(i + 1)}, near_plane + handle);
    }
    for (s16 i = 0; i < node_count; ++i) {
        const Node& node = stage_nodes[u32(i)];
        if (!node.flags.has(Node::seen) || u32(node.outer_zone) >= stage_zones.count) continue; // of no zone
        const float bottom = float(stage_zones[u32(node.outer_zone)].height);
        if (between(height, bottom, bottom + float(node.height))) keep_off(camera, foot, ends_of(i), near_plane);
    }
}

static void heed_obstacles(Ptr<ObjectSlot> slot) {
    constexpr float half_turn = std::numbers::pi_v<float>;
    const Camera& camera = camera_of(slot);
    const bool chases = camera.mode == Camera::chases && !camera.flags.has(Camera::looks_elsewhere);
    const float angle = std::abs(camera.relative_yaw);
    if (chases && angle < half_turn / (camera.flags.has(Camera::tolerates_walls) ? 2 : 5)) return;

    const Point old = *camera.position;
    Point before_wall = old;
    if (const std::optional<Point> obstacle = find_obstacle(slot)) {
        const ObstacleConstants& constants = *obstacle_constants;
        const float distance = plan_distance(*camera.target, *obstacle);
        if (chases && angle < constants.behind && distance < constants.tolerated_share * camera.distance) {
            if (!camera.flags.has(Camera::tolerates_walls)) frames_past_wall[u32(camera.view)] = 0;
            camera.flags |= Camera::tolerates_walls;
            return;
        }
        if (camera.flags.has(Camera::tolerates_walls) && distance < constants.still_tolerated_share * camera.distance)
            return;
        camera.flags |= Camera::obstructed | Camera::obstructed_nearby;
        before_wall = {obstacle->x, old.y, obstacle->z};
        *camera.position = place_ahead(before_wall, camera.yaw, 1);
    } else {
        camera.flags.clear(Camera::obstructed);
    }

    camera.flags.clear(Camera::moved_aside);
    const Ptr<Camera> record = pointer_to(camera);
    const Ptr<Character> him = followed_by(slot);
    if (!camera_side_probe(record, him, 10) && !camera_side_probe(record, him, -10) &&
        camera.flags.has(Camera::obstructed))
        *camera.position = before_wall;
}

void camera_stage_collision(Ptr<ObjectSlot> slot) {
    const s16 mode = camera_of(slot).mode;
    if (mode == Camera::swings_to_door || mode == Camera::glides || mode == Camera::fixed) return;
    if (followed_by(slot)->state == PlayerState::crawls_through) return; // he is in a wall himself
    heed_obstacles(slot);
    leave_wall(slot);
    keep_off_things_and_walls(slot);
    // Brought close to him, the eye has to be above his head in this very frame.
    camera_of(slot).distance = plan_distance(*followed_by(slot)->position, *camera_of(slot).position);
    camera_near_height(slot);
}

bool camera_side_probe(Ptr<Camera> camera, Ptr<Character> character, float offset) {
    const Point eye = *camera->position, foot = *character->position;
    const Local<Vector> from, to, crossing, meeting;
    const Local<float> distance;
    const Local<s16> wall;
    *from = seen_from(*camera);
    matrix_start();
    matrix_move(*from);
    matrix_rotate_y(camera->yaw);
    *to = matrix_point(offset, 0.0f, 0.0f);
    if (!node_find_nearest(from, to, crossing, wall, distance, 0, Node::seen) ||
        !camera_edge_intersection(*wall, camera, meeting))
        return false;

    // Straight towards him until there is enough room beside the eye.
    const float to_meeting = plan_distance(eye, *meeting);
    const float way = float(room_beside_eye * to_meeting / *distance - to_meeting);
    if (camera->distance < way) return false;
    const Point place = matrix_point(0.0f, 0.0f, way);
    const bool is_between = (place.x - eye.x) * (place.x - foot.x) + (place.z - eye.z) * (place.z - foot.z) <= 0;
    if (!is_between && !camera->flags.has(Camera::keeps_elevation)) return false;
    camera->position->x = place.x;
    camera->position->z = place.z;
    camera->flags |= Camera::obstructed | Camera::moved_aside | Camera::obstructed_nearby;
    return true;
}

bool camera_edge_intersection(s16 node, Ptr<Camera> camera, Ptr<Vector> place) {
    const Character& him = *followed_by(camera->slot);
    const auto [from, to] = ends_of(node);

    // While it looks past the end of a wall, only that wall counts.
    const FloorPoint &left = him.wall_ends[0], &right = him.wall_ends[1];
    if (camera->mode == Camera::looks_past_wall && camera->aside != 0 && from.x != left.x && from.z != left.z &&
        to.x != right.x && to.z != right.z)
        return false;

    const std::optional<Point> meeting = lines_meet(from, to, *camera->position, *him.position);
    if (!meeting || !between(meeting->x, from.x, to.x) || !between(meeting->z, from.z, to.z)) return false;
    place->x = meeting->x;
    place->z = meeting->z;
    return true;
}

extern const std::span<const RoutineEntry> camera_obstacle_routines{
    routines<camera_stage_collision, camera_side_probe, camera_edge_intersection>};

} // namespace game
