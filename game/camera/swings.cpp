/*
 * Swings the camera round a character who goes through a door or uses a thing, in step with his
 * animation. Entering a mode measures where the eye is and divides the way to its goal into equal
 * steps; the mode then takes one step a frame until they are used up, and waits there. When the
 * character leaves his state, the camera follows again and its look-ahead is built up anew.
 */
#include "game/camera/swings.hpp"

#include "game/camera/following.hpp"
#include "game/characters/motions.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"
#include "game/world/zones.hpp"

#include <algorithm>

namespace game {

void look_ahead_again(const Camera& camera, const LookAheadAgain& way) {
    camera.look_ahead_frames = 16;
    // With 0 now, 160 wanted and 16 frames, the step is 10. Positive means growth here, whereas a
    // swing subtracts the same field.
    camera.look_ahead_step = float((way.distance - camera.look_ahead) / way.frames);
}

// --- the plan --------------------------------------------------------------------------------------------------------

static void plan_swing(const Camera& camera, const Character& him, double frames, const SwingGoal& goal) {
    frames = std::max(frames, 1.0); // a short animation leaves no time for it
    const Point eye = *camera.position, foot = *him.position;
    const float heading = float(him.heading + goal.turn_share * him.aim_yaw_step + goal.behind);
    const float distance = plan_distance(eye, foot);
    // Wrapped before it is divided, so that the eye takes the shorter way round: from 3.0 to -3.0
    // in 10 frames is about 0.028 a frame, not -0.6.
    camera.wall_turn = float(wrapped_angle(heading - atan2_f32(eye.x - foot.x, eye.z - foot.z)) / frames);
    // Positive when the eye comes closer, as the step is subtracted: from 500 to 300 in 20 frames
    // gives 10.
    camera.distance_step = float((distance - goal.distance) / frames);
    camera.look_ahead_step = float(camera.look_ahead / frames);
    camera.swing_distance = distance;
    // Kept in eight bits, so a swing has to be shorter than 256 frames.
    camera.swing_frames = u8(to_u32(frames));
    camera.swing_frame = 0;
}

void camera_enter_swing_to_door(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    const SwingConstants& constants = *swing_constants;
    // The door animation has to be set before this is called, as both its length and its kind are
    // read. An exit goes before the kind of animation.
    double frames = him.last_frame;
    if (stage_zones[u32(him.zone)].flags.has(Zone::exit)) frames -= constants.less_at_exit;
    else if (him.animation == motions::pulls_door) frames += constants.more_on_first_side;
    else if (him.animation == motions::pushes_door) frames += constants.more_on_second_side;
    camera.mode = Camera::swings_to_door;
    plan_swing(camera, him, frames, *constants.to_door);
}

void camera_enter_swing_to_thing(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    camera.mode = Camera::swings_to_thing;
    plan_swing(camera, him, him.last_frame - swing_constants->less_to_thing, *swing_constants->to_thing);
}

// --- the swing -------------------------------------------------------------------------------------------------------

void camera_swing_step(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    const Point foot = *him.position, middle{foot.x, 0, foot.z}, seen = him.pose_points[5], eye = *camera.position;

    camera.look_ahead -= camera.look_ahead_step.value();
    const Point target = place_ahead(middle, atan2_f32(seen.x - foot.x, seen.z - foot.z), camera.look_ahead);
    camera.target->x = target.x;
    camera.target->z = target.z;

    camera.swing_distance -= camera.distance_step.value();
    // The bearing is measured afresh from where the eye is now, but the distance is the planned
    // one. An eye that was pushed nearer or farther thus returns to the plan. Height isn't
    // touched.
    const Point next =
        place_ahead(middle, atan2_f32(eye.x - foot.x, eye.z - foot.z) + camera.wall_turn, camera.swing_distance);
    camera.position->x = next.x;
    camera.position->z = next.z;
    ++camera.swing_frame;
}

static void swing(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    // The step itself has no such check; without this one the eye would go on past its goal.
    if (camera.swing_frame < camera.swing_frames) camera_swing_step(slot);
}

static void end_swing(const Camera& camera, const LookAheadAgain& way) {
    camera.mode = Camera::follows;
    look_ahead_again(camera, way);
    camera.flags.clear(Camera::keeps_side);
}

void camera_mode_swing_to_door(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    // Leaves before any step or turn, unlike the swing to a thing, which still turns to its target
    // in its last frame.
    if (followed_by(slot)->state != PlayerState::goes_through_door) return end_swing(camera, *after_door);
    swing(slot);
    camera_turn_to_target(camera);
}

void camera_mode_swing_to_thing(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    swing(slot);
    // Has to come after the swing: the other way round, a step still due would subtract the new
    // growth from the look-ahead.
    if (followed_by(slot)->state != PlayerState::uses_thing) end_swing(camera, *after_thing);
    camera_turn_to_target(camera);
}

extern const std::span<const RoutineEntry> camera_swing_routines{
    routines<camera_enter_swing_to_door, camera_mode_swing_to_door, camera_enter_swing_to_thing,
             camera_mode_swing_to_thing, camera_swing_step>};

} // namespace game
