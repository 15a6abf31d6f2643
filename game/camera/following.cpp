/*
 * Moves the eye and the point it looks at round the followed character. camera_target_update
 * slides the target towards him with some lead, and camera_orbit_update goes round that target by
 * the sum of the turns kept in the Camera. Such turns come from elsewhere, as wall_turn does from
 * leaning.cpp; here the unheld ones are worn down before they are summed. camera_relative_yaw
 * supplies the angle that brings the eye behind him, so an old value there would turn it by an old
 * error. Distances are taken in plan, and height is worked out apart.
 */
#include "game/camera/following.hpp"

#include "game/camera/player_look.hpp"
#include "game/game_state.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/player/gait.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"
#include "game/world/nodes.hpp"
#include "game/world/wall_search.hpp"
#include "game/world/zones.hpp"

#include <algorithm>
#include <cmath>
#include <optional>

namespace game {

// Leaves the current matrix at `from`, turned by the heading. camera_orbit_update goes on from
// there with a second rotation, so another matrix call in between would put its eye at a wrong
// height.
Point place_ahead(Point from, float heading, float distance) {
    matrix_start();
    matrix_move(from);
    matrix_rotate_y(heading);
    return matrix_point(0.0f, 0.0f, distance);
}

// Angles run from the z axis, hence x before z: a target straight along z gives a yaw of 0, the
// same way in which place_ahead goes for a heading of 0.
void camera_turn_to_target(const Camera& camera) {
    camera.yaw = atan2_f32(camera.target->x - camera.position->x, camera.target->z - camera.position->z);
}

void camera_frame_begin(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    camera.distance = plan_distance(*followed_by(slot)->position, *camera.position);
    // Within `nearby` the flag stays as it was; it takes distance to lose it.
    if (camera.distance > follow_constants->nearby) camera.flags.clear(Camera::obstructed_nearby);
    if (camera.mode != Camera::chases) camera.flags.clear(Camera::heads_aside);
    // One character further per call, and back to 0 after the last: with a count of 10, 9 is
    // followed by 0.
    camera.scanned = (camera.scanned + 1) % characters.count;
    keep_presses(camera);
}

// At 0 the eye is right behind him and looks where he faces. The difference is wrapped so that
// turn_of_frame goes the short way round.
void camera_relative_yaw(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const float bearing = atan2_f32(camera.target->x - camera.position->x, camera.target->z - camera.position->z);
    camera.relative_yaw = wrapped_angle(bearing - followed_by(slot)->heading);
}

/// Whether the point to look at stays on him.
static bool is_held(const Camera& camera, const Character& him) {
    constexpr u16 busy = Camera::looks_elsewhere | Camera::kept_by_walls | Camera::holds_aim_turn |
                         Camera::holds_elevation | Camera::holds_aside_turn;
    const s16 state = him.state;
    return camera.flags.has(busy) || camera.mode == Camera::looks_along_wall || state == PlayerState::lies ||
           state == PlayerState::ends_reaction || state == PlayerState::is_struck ||
           him.intents.has(Character::holds_aim | Character::turns_first);
}

// In plan the target covers a share of what is left to its goal, so it trails a moving character
// and settles by itself. Its height follows him at once.
void camera_target_update(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    const FollowConstants& constants = *follow_constants;
    Point goal = *him.position;
    if (is_held(camera, him)) {
        // The lead goes at once, but the target still slides back to him by shares, so the view
        // doesn't jump.
        camera.lead = 0.0f;
    } else {
        // The test comes before the step, so the lead may end up to one step beyond the longest.
        if (camera.lead < constants.longest_lead) camera.lead += constants.lead_step.value();
        const bool looks_ahead =
            him.intents.has(Character::holds_aim | Character::may_fidget) || him.flags.has(Character::may_not_aim);
        const Point seen = him.pose_points[5];
        // Without a reason to look along his heading, the lead goes towards where pose point 5
        // lies from his position.
        const float heading = looks_ahead ? him.heading.value() : atan2_f32(seen.x - goal.x, seen.z - goal.z);
        goal = place_ahead(goal, heading, camera.lead);
    }
    // While he turns, the target follows at half the pace: with the goal 50 away it moves 5
    // instead of 10.
    const float share = him.phase == MovePhase::turns ? 0.1f : 0.2f;
    camera.target->x += (goal.x - camera.target->x) * share;
    camera.target->z += (goal.z - camera.target->z) * share;
    camera.target->y = float(him.position->y + constants.target_height);
}

// A share alone would creep towards 0 without getting there soon, so a value below `end` is
// dropped. With an end of 1 and a share of 0.5, 3 becomes 1.5, then 0.75, then 0.
static void die_away(const auto& value, const Decay& decay) {
    if (value == 0) return;
    value = std::abs(value) < decay.end ? 0.0f : float(value * decay.share);
}

static void let_turns_die_away(const Camera& camera) {
    const TurnDecays& decays = *turn_decays;
    const u16 flags = camera.flags;
    if (flags & Camera::goes_behind) {
        // aside_turn and behind_turn are left untouched here. turn_of_frame ignores them
        // meanwhile, and they count again with the same values once the eye is behind him.
        camera.aim_turn = camera.lock_turn = 0.0f;
    } else {
        if (!(flags & Camera::holds_aim_turn)) die_away(camera.aim_turn, *decays.aim_turn);
        if (!(flags & Camera::turns_to_lock)) die_away(camera.lock_turn, *decays.lock_turn);
        if (!(flags & Camera::holds_aside_turn)) die_away(camera.aside_turn, *decays.aside_turn);
        if (!(flags & Camera::holds_behind_turn)) die_away(camera.behind_turn, *decays.behind_turn);
    }
    if (!(flags & (Camera::keeps_elevation | Camera::holds_elevation))) die_away(camera.elevation, *decays.elevation);
    if (!(flags & Camera::holds_lock_elevation)) die_away(camera.lock_elevation, *decays.lock_elevation);
    die_away(camera.height_to_lose, *decays.height_to_lose);
    // This turn doesn't fade: camera_mode_along_wall sets it, and any other mode drops it at once.
    if (camera.mode != Camera::looks_along_wall) camera.wall_turn = 0.0f;
}

/// How far from its target the eye goes in this frame. Walls that keep it have the last word.
static float next_distance(const Camera& camera, const Character& him, float now) {
    const OrbitConstants& constants = *orbit_constants;
    const Zone& zone = stage_zones[u32(him.zone)];
    const bool free = !camera.flags.has(Camera::kept_by_walls);
    // Set in advance for the returns below that change the distance; falling through to the end
    // takes it back.
    camera.corrects_distance = 1;
    if (camera.mode == Camera::looks_along_wall || camera.mode == Camera::looks_past_wall) {
        const bool comes_close = player_mode_bits.has(one_player) && zone.floor.has(Zone::shallow_water);
        // With the right distance at 350 and the eye at 450, the error is 100 and wall_share of it
        // goes in this frame. Inside the tolerance the distance is left alone.
        const float error = now - (comes_close ? 200.0f : 350.0f);
        if (free && std::abs(error) > constants.wall_tolerance) return float(now - constants.wall_share * error);
    } else {
        // Backing away is barred while he goes through a door, and in a zone with a door unless
        // the camera heads left.
        const bool has_room = him.state != PlayerState::goes_through_door &&
                              (camera.flags.has(Camera::heads_left) || !zone.flags.has(Zone::door));
        if (now < constants.nearest && free && has_room)
            return float(now + constants.nearest_share * (constants.nearest - now));
        // A distance beyond the farthest is drawn in here when the camera follows or looks
        // elsewhere. Otherwise, as in a plain chase, it stays.
        if (now > constants.farthest && (camera.mode == Camera::follows || camera.flags.has(Camera::looks_elsewhere)))
            return float(now - constants.farthest_share * (now - constants.farthest));
    }
    camera.corrects_distance = 0;
    return now;
}

/// From where the eye is. While it goes behind him, the other turns wait.
static float turn_of_frame(const Camera& camera) {
    if (!camera.flags.has(Camera::goes_behind))
        return camera.look_turn + camera.wall_turn + camera.aim_turn + camera.lock_turn + camera.aside_turn +
               camera.behind_turn;
    const OrbitConstants& constants = *orbit_constants;
    const float error = camera.relative_yaw;
    // The eye's bearing has to change against the error to bring relative_yaw to 0, hence the
    // minus.
    if (std::abs(error) > constants.far_from_behind) return float(-constants.far_share * error);
    if (std::abs(error) > constants.near_behind) return float(-constants.near_share * error);
    // The small rest goes in one step, so that the approach ends. Without the flag the other turns
    // count again from the next frame.
    camera.flags.clear(Camera::goes_behind);
    return -error;
}

/// Where the eye would come through a wall on its way to this place.
static std::optional<Point> find_wall(Point eye, Point place) {
    // The line runs level at the eye's height, whatever the height of the place, so a wall is
    // tested where the eye is now.
    const Local<Vector> from, to, crossing;
    const Local<float> distance;
    const Local<s16> wall;
    *from = eye;
    *to = {place.x, eye.y, place.z};
    if (!node_find_nearest(from, to, crossing, wall, distance, 0, Node::seen)) return {};
    return *crossing;
}

void camera_orbit_update(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    let_turns_die_away(camera);

    // Copies, since the position is written below while the old distance and bearing are still
    // needed.
    const Point eye = *camera.position, target = *camera.target;
    const float now = plan_distance(eye, target);
    float next = next_distance(camera, *followed_by(slot), now);
    // This bearing goes from the target to the eye, opposite to the camera's yaw.
    const float bearing = atan2_f32(eye.x - target.x, eye.z - target.z) + turn_of_frame(camera);
    // Up to a wall. While the eye turns along one, going back into it in every other frame would make the view tremble.
    constexpr float before_walls = 12; // a little more than the eye keeps from them
    // Walls limit just the way outwards, and don't pull the eye in. From 200 to 230 the search
    // reaches 242: a wall at 215 gives 203, but one at 205 would give 193, so the eye stays at
    // 200.
    if (next > now)
        if (const std::optional<Point> wall = find_wall(eye, place_ahead(target, bearing, next + before_walls)))
            next = std::max(now, float(plan_distance(target, *wall) - before_walls));
    const Point middle{target.x, float(target.y + orbit_constants->ducking_share * camera.height_offset), target.z};
    const Point place = place_ahead(middle, bearing, next);
    // The matrix is still the one from place_ahead. Tilting it now affects the height alone, as x
    // and z were taken before, so elevation doesn't shorten the distance in plan. height_offset is
    // taken off because height_of_eye adds it again.
    matrix_rotate_x(camera.elevation);
    *camera.position = {place.x, matrix_point(0.0f, 0.0f, now).y - camera.height_offset, place.z};

    // Takes back the mark that next_distance may have set; the eye has already gone to its new
    // distance.
    if (!camera.flags.has(Camera::looks_elsewhere) && camera.mode == Camera::chases &&
        (std::abs(camera.relative_yaw) < orbit_constants->straight_chase || camera.flags.has(Camera::kept_by_walls)))
        camera.corrects_distance = 0;
}

void camera_timers_update(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    if (camera.look_ahead_frames > 0) {
        camera.look_ahead += camera.look_ahead_step.value();
        --camera.look_ahead_frames;
    }
    if (camera.aside_frames > 0) {
        // Dividing by the frames left makes equal steps that end at 0: 12 over 3 frames goes to 8,
        // 4 and 0. The count must drop after the division, or the last frame would divide by 0.
        camera.aside -= camera.aside / double(camera.aside_frames);
        --camera.aside_frames;
    }
    // While the camera looks past a wall, camera_side_offset_step sets this goal, so it must not
    // fade then.
    if (camera.mode != Camera::looks_past_wall && camera.aside_goal != 0) {
        camera.aside_goal *= follow_constants->aside_share.value();
        if (std::abs(camera.aside_goal) < follow_constants->aside_end) camera.aside_goal = 0.0f;
    }
}

extern const std::span<const RoutineEntry> camera_following_routines{
    routines<camera_frame_begin, camera_relative_yaw, camera_target_update, camera_orbit_update, camera_timers_update>};

} // namespace game
