/*
 * Follows a character at rest and chases him along curves while he runs. The follow mode hands
 * over to the chase, or to the look past a wall, as soon as he is fast enough, and the chase hands
 * back when he slows down or leaves his running state. The chase keeps three points and a share in
 * the camera's record; curve 0 means that there is no curve yet, and whoever interrupts the chase
 * sets it. On its return it clears keeps_side, which lets the follow mode turn slowly behind him.
 */
#include "game/camera/chase.hpp"

#include "game/camera/aim_view.hpp"
#include "game/camera/following.hpp"
#include "game/camera/player_look.hpp"
#include "game/characters/animation_tracks.hpp"
#include "game/math/bearings.hpp"
#include "game/stage/options.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"
#include "game/world/player_controls.hpp"

#include <cmath>

namespace game {

// Height doesn't count: a motion of 3, 9, 4 has speed 5.
static float speed_of(const Character& him) { return plan_distance({}, *him.motion); }

void camera_mode_follow(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    camera_look_input(slot);
    camera_follow_flags_step(slot);
    camera_follow_mode_switch(slot);
    if (camera.aside_goal == 0) camera_partner_turn(slot);
    camera_turn_to_target(camera);
}

void camera_follow_mode_switch(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    if (!(speed_of(him) > chase_speed)) return;
    const s16 state = him.state;
    // The flag alone isn't enough; his state must also lie in this range, which relies on the
    // order of the states' numbers.
    const bool at_wall =
        him.flags.has(Character::at_wall) && state >= PlayerState::stands && state <= PlayerState::raises_weapon;
    if (at_wall || state == PlayerState::leans_out || state == PlayerState::leans_back) {
        camera.mode = Camera::looks_past_wall;
    } else if (state == PlayerState::moves) {
        camera.mode = Camera::chases;
        camera.curve = 0;
        camera.curve_share = 0.0f;
        camera.swing_frame = 0;
    } else {
        return;
    }
    // Reached only when the mode changes: the player's own turn ends here and isn't carried into
    // the new mode.
    camera.look_turn = 0.0f;
    camera.flags.clear(Camera::player_looks | Camera::tolerates_walls);
    camera.flags |= Camera::keeps_side;
}

void camera_follow_flags_step(Ptr<ObjectSlot> slot) {
    constexpr u8 turns_himself = 4;
    const Camera& camera = camera_of(slot);
    if (options->control_options[followed_by(slot)->number] & turns_himself || camera.locked)
        camera.flags |= Camera::keeps_side;
    if (camera.flags.has(Camera::keeps_side)) return;

    const BehindConstants& constants = *behind_constants;
    // The turn grows by a step a frame while he is seen from too far aside, until it is fastest.
    // The first step must not be below slowest, or the check at the end would stop the turn at
    // once.
    if (std::abs(camera.relative_yaw) > constants.angle && std::abs(camera.behind_turn) < constants.fastest) {
        camera.behind_turn += camera.relative_yaw > 0 ? constants.step_right.value() : constants.step_left.value();
        camera.flags |= Camera::holds_behind_turn;
    } else {
        camera.flags.clear(Camera::holds_behind_turn);
    }
    if (std::abs(camera.behind_turn) < constants.slowest) camera.flags |= Camera::keeps_side;
}

/// Has the view turn when he runs towards a near camera, until he has passed it.
static void look_after_him(const Camera& camera, const Character& him) {
    const PassingConstants& constants = *passing_constants;
    const bool comes_near = camera.distance <= constants.nearby && !camera.flags.has(Camera::looks_elsewhere) &&
                            him.state == PlayerState::moves && sticks[u32(camera.view)].y > 6;
    if (comes_near) {
        // The side is chosen once and kept, since the sign of the yaw may change while he runs
        // past.
        if (!camera.flags.has(Camera::heads_aside))
            camera.flags |= camera.relative_yaw < 0 ? Camera::heads_left : Camera::heads_right;
    } else if (camera.flags.has(Camera::heads_aside)) {
        // This refers to the element in the array, so the count lasts from call to call. With a
        // limit of 10 the flags outlast ten frames and go in the eleventh.
        const auto frames = frames_past_him[u32(camera.view)];
        if (++frames <= constants.frames) return;
        camera.flags.clear(Camera::heads_aside);
        frames = 0;
    }
}

void camera_mode_run_curve(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    look_after_him(camera, *followed_by(slot));
    camera_look_input(slot);
    if (camera.flags.has(Camera::looks_elsewhere)) {
        // The eye may be turned elsewhere meanwhile, so the chase has to begin again from where it
        // ends up.
        camera.curve = 0;
        camera.curve_share = 0.0f;
    } else {
        camera_run_curve_step(slot);
    }
    camera_turn_to_target(camera);
}

/// How fast the eye is on its curve. It starts gently.
static double curve_step(const Camera& camera, const Character& him) {
    const ChaseConstants& constants = *chase_constants;
    // Only the first curve starts gently, in two stages by its share. Stairs make a difference
    // from the second curve on.
    if (camera.curve != 1) return him.flags.has(Character::on_stairs) ? constants.step_on_stairs : constants.step;
    if (camera.curve_share < constants.early) return constants.early_step;
    return camera.curve_share < constants.later ? constants.later_step : constants.step;
}

void camera_run_curve_step(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    const ChaseConstants& constants = *chase_constants;
    const Point foot = *him.position, eye = *camera.position;
    const float speed = speed_of(him);
    const auto& xs = camera.curve_xs;
    const auto& zs = camera.curve_zs;

    const auto place_on_curve = [&] {
        return Point{anim_curve_eval(camera.curve_share, xs[0], xs[1], xs[2]), 0,
                     anim_curve_eval(camera.curve_share, zs[0], zs[1], zs[2])};
    };
    // From where a wall has put the eye, going on along the old curve would be a leap.
    constexpr float near_enough = 30;
    // Start and control point both lie at the eye, so the new curve leaves from there without a
    // leap, and it ends between him and the eye.
    if (camera.curve == 0 || camera.corrects_distance || plan_distance(place_on_curve(), eye) > near_enough) {
        xs[0] = xs[1] = eye.x;
        zs[0] = zs[1] = eye.z;
        xs[2] = float((foot.x + eye.x) / constants.halves);
        zs[2] = float((foot.z + eye.z) / constants.halves);
        camera.curve = 1;
        camera.curve_share = float(constants.first_step * speed);
    }
    // Taken before the share or the points change, so what is advanced below shows in the next
    // frame.
    const Point next = place_on_curve();

    // The mode changes for the next frame, but this one still finishes its step.
    if (speed <= constants.lowest_speed || him.state != PlayerState::moves) {
        camera.mode = Camera::follows;
        camera.flags.clear(Camera::keeps_side);
    }
    // With an obstacle close by the share stands still, and so does the place on the curve.
    if (!camera.flags.has(Camera::obstructed_nearby)) {
        if (camera.curve_share < constants.end) {
            camera.curve_share += curve_step(camera, him) * speed;
        } else {
            // The points move up by one and his feet become the new end: 0, 10, 20 with a foot at
            // 30 becomes 10, 20, 30. The order matters, as each point is read before it is
            // overwritten.
            xs[0] = xs[1].value(), xs[1] = xs[2].value(), xs[2] = foot.x;
            zs[0] = zs[1].value(), zs[1] = zs[2].value(), zs[2] = foot.z;
            camera.curve_share = float(constants.next_first_step * speed);
            ++camera.curve;
        }
    }
    // A share of 0 comes from a new curve at speed 0; the eye then stays where it is.
    if (camera.curve_share != 0) {
        camera.position->x = next.x;
        camera.position->z = next.z;
    }
    // The curve knows no height, so the eye rises and sinks with his feet: from 100 to 104 lifts
    // it by 4.
    camera.position->y += foot.y - him.old_height;
}

extern const std::span<const RoutineEntry> chase_routines{
    routines<camera_mode_follow, camera_mode_run_curve, camera_follow_mode_switch, camera_follow_flags_step,
             camera_run_curve_step>};

} // namespace game
