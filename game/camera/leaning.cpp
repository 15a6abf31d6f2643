/*
 * Leads the camera through a character's stay at a wall. camera_enter_along_wall begins it, and
 * camera_mode_along_wall swings the eye while he turns his back to the wall, then goes on to
 * looking past the wall or back to following. camera_mode_side_offset moves eye and target
 * sideways together, until he no longer leans or aims while leaning far. The shift is kept in
 * `aside`, which trails `aside_goal`. Both modes set the yaw last, after target and eye have
 * moved.
 */
#include "game/camera/leaning.hpp"

#include "game/camera/following.hpp"
#include "game/camera/player_look.hpp"
#include "game/camera/swings.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"
#include "game/world/sight.hpp"

#include <algorithm>
#include <cmath>

namespace game {

void camera_enter_along_wall(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    camera.mode = Camera::looks_along_wall;
    camera.swing_frame = 0;
    // The sideways shift has to start from him, not from what an earlier one left.
    camera.aside = camera.aside_goal = 0.0f;
}

void camera_mode_along_wall(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    if (him.state == PlayerState::turns_back_to_wall) {
        camera.swing_distance -= camera.distance_step.value();
        camera.look_ahead -= camera.look_ahead_step.value();
        ++camera.swing_frame;

        const AlongWallConstants& constants = *along_wall_constants;
        const Point eye = *camera.position, foot = *him.position;
        // The goal is a bearing from him to the eye, beside the heading in which he slides, on a
        // side chosen by his direction.
        const float goal = him.flags.has(Character::to_the_left) ? float(him.slide_heading - constants.from_left)
                                                                 : float(him.slide_heading + constants.from_right);
        // A share of what is left, wrapped to go the short way round. camera_orbit_update adds it
        // to the eye's bearing.
        camera.wall_turn = float(constants.share * wrapped_angle(goal - atan2_f32(eye.x - foot.x, eye.z - foot.z)));
    } else if (him.flags.has(Character::at_wall)) {
        camera.mode = Camera::looks_past_wall;
        // camera_side_offset_step moves the eye by as much as the target moves. A target still
        // ahead of him would make the eye jump by that lead in the first step.
        camera.target->x = him.position->x.value();
        camera.target->z = him.position->z.value();
        camera.flags.clear(Camera::player_looks | Camera::tolerates_walls);
        // A turn left over from the player's look would otherwise go on in the new mode.
        camera.look_turn = 0.0f;
    } else {
        camera.mode = Camera::follows;
    }
    camera_turn_to_target(camera);
}

void camera_mode_side_offset(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    const s16 state = him.state;
    const bool leans = him.flags.has(Character::at_wall | Character::leans_out) || state == PlayerState::leans_out ||
                       state == PlayerState::leans_back;
    if (!leans || (him.flags.has(Character::leans_far) && state == PlayerState::aims)) {
        camera.mode = Camera::follows;
        camera.curve = 0;
        look_ahead_again(camera, *after_leaning);
    } else {
        // While he aims the shift rests, but the player can still look about.
        if (state != PlayerState::aims) camera_side_offset_step(slot);
        camera_look_input(slot);
    }
    camera_turn_to_target(camera);
}

/// How far to the side one has to look from where he is; the current matrix is his. Positive is to his left.
static float way_past_wall(const Camera& camera, const Character& him) {
    const PastWallConstants& constants = *past_wall_constants;
    const auto distance_to = [&](const FloorPoint& end) { return plan_distance(*him.position, {end.x, 0, end.z}); };
    const float left = distance_to(him.wall_ends[0]), right = distance_to(him.wall_ends[1]);
    // The nearer end wins: 40 to the left and 300 to the right give 50 to his left. Equal
    // distances count as right.
    const bool left_is_near = right > left;
    const float way = left_is_near ? 50.0f : -50.0f;
    if (camera.flags.has(Camera::kept_by_walls)) return 0;
    // Away from a wall neither a near end nor a free sight is asked for.
    if (!him.flags.has(Character::at_wall)) return way;
    if (!(std::min(left, right) < constants.near_end)) return 0;

    // Round the corner there must be something to see, and the eye where it can see it.
    const Local<Vector> corner;
    *corner = matrix_point(left_is_near ? 110.0f : -50.0f, 0.0f, 0.0f);
    const float turn = camera.relative_yaw;
    const bool can_see = std::abs(turn) > (turn >= 0 ? constants.seen_from_left : constants.seen_from_right);
    return can_see && line_of_sight_test(him.slot, him.position, corner) == sight_free ? way : 0;
}

void camera_side_offset_step(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    const PastWallConstants& constants = *past_wall_constants;
    // Here his heading is the wrong way round for the sides, so the matrix takes it turned.
    const bool faces_wall = him.state == PlayerState::leans_back ||
                            (him.flags.has(Character::leans_out) && him.state != PlayerState::leans_out);
    matrix_start();
    matrix_move(*him.position);
    matrix_rotate_y(faces_wall ? float(him.heading + constants.turned_round) : him.heading.value());
    {
        // The scope ends before matrix_point below, which needs his matrix again.
        const MatrixScope his_place;
        camera.aside_goal = way_past_wall(camera, him);
    }
    // With a share of 0.1 and a goal of 50, the shift goes from 0 to 5 and then to 9.5.
    camera.aside += constants.share * (camera.aside_goal - camera.aside);

    const Point old = *camera.target, next = matrix_point(camera.aside.value(), 0.0f, 0.0f);
    *camera.target = {next.x, float(him.position->y + constants.target_height), next.z};
    // Eye and target shift alike in plan, so distance and direction between them stay; the eye's
    // height is left alone.
    camera.position->x += next.x - old.x;
    camera.position->z += next.z - old.z;
}

extern const std::span<const RoutineEntry> leaning_routines{
    routines<camera_enter_along_wall, camera_mode_along_wall, camera_mode_side_offset, camera_side_offset_step>};

} // namespace game
