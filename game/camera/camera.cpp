/*
 * Sets up the camera of a view and runs it once a frame. Whom it follows hangs on the slot's
 * owner, so a change of owner turns the same camera to another character. camera_update first
 * settles that owner and the lock, then calls the current mode's routine through a table, lets the
 * character's state change the mode, corrects target, turns, heights and walls, and hands the
 * result to the drawing. The steps pass their results on through the mode and flags in the
 * camera's record, so their order counts.
 */
#include "game/camera/camera.hpp"

#include "game/camera/area_cameras.hpp"
#include "game/camera/chase.hpp"
#include "game/camera/following.hpp"
#include "game/camera/gun_seat.hpp"
#include "game/camera/heights.hpp"
#include "game/camera/leaning.hpp"
#include "game/camera/lock_on.hpp"
#include "game/camera/obstacles.hpp"
#include "game/camera/player_look.hpp"
#include "game/camera/swings.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "game/stage/stages.hpp"
#include "game/system/pad_input.hpp"
#include "game/versus/match_settings.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"
#include "game/world/player_controls.hpp"

namespace game {

// Half of a 60 degree view is 30 degrees, about 0.52 radians; with a width factor of 1.8 it
// becomes 54 degrees.
float ShareOfView::angle() const {
    return float(radians_per_degree * share * player_view_angle.value() * view_width_factor.value());
}

// Only the yaw goes in, so this matrix stays upright whatever pitch and roll say. It is built in
// current_matrix, whose former content is lost.
static void place_matrix(const Camera& camera) {
    matrix_start();
    matrix_move(*camera.position);
    matrix_rotate_y(camera.yaw);
    matrix_copy(camera.matrix, current_matrix);
}

bool spawn_camera_object(Ptr<ObjectSlot> character) {
    const Ptr<ObjectSlot> slot = object_alloc(11, 4, not_drawn);
    if (!slot) return false;
    // followed_by reads through the owner, so this has to come before its first use below.
    slot->owner = character;
    slot->update = callback<camera_update>;
    slot->role = dialog_role;
    slot->drawable = 1;

    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    // What isn't set below starts at zero: the mode is then follows, and nobody is locked.
    fill_memory(pointer_to(camera).address, 0, sizeof(Camera));
    camera.slot = slot;
    camera.role = 2;
    // A fourth view takes place 3 whatever the number of the character it is given.
    camera.view = makes_fourth_view != 0 ? s16(3) : him.number.value();
    cameras[u32(camera.view)] = pointer_to(camera);
    fourth_view_player = 0;
    view_width_factor = player_mode_bits.has(two_players) ? 1.8f : 1.0f;

    const CameraStart& start = *camera_start;
    const Point foot = *him.position, eye = start_eyes[u32(him.number)];
    const double height = player_mode_bits.has(one_player) ? start.eye_height : start.eye_height_in_matches;
    *camera.position = {eye.x, float(foot.y + height), eye.z};
    camera.start_height = camera.position->y - foot.y;
    // Angles count from +z towards +x: a character straight along +z from the eye gives 0.
    camera.yaw = camera.saved_yaw = atan2_f32(foot.x - eye.x, foot.z - eye.z);

    const Point seen = him.pose_points[5];
    const Point target =
        place_ahead({foot.x, 0, foot.z}, atan2_f32(seen.x - foot.x, seen.z - foot.z), float(start.look_ahead));
    *camera.target = {target.x, float(camera.position->y - start.look_down), target.z};
    // A target 10 below the eye and 100 away gives about -0.1, a look downwards.
    camera.pitch = atan2_f32(camera.target->y - camera.position->y, plan_distance(*camera.position, target));
    place_matrix(camera);

    camera.look_ahead = 30.0f;
    camera.distance = plan_distance(*camera.position, foot);
    camera.flags = Camera::keeps_side;
    for (u32 view = 0; view < frames_past_him.count; ++view) frames_past_him[view] = 0;
    return true;
}

void camera_follow_leader(Ptr<ObjectSlot> slot) {
    if (!player_mode_bits.has(three_players) || camera_of(slot).view != 3) return;
    const bool by_points = match_is_by_score();
    const auto score = [&](u32 player) {
        return by_points ? player_scores[player].value() : s32(player_records[player]->health);
    };
    u32 leader = 0;
    // A tie stays with the lower number: 5, 7, 7 makes player 1 the leader.
    for (const u32 player : {1u, 2u})
        if (score(player) > score(leader)) leader = player;
    slot->owner = player_records[leader]->slot;
    fourth_view_player = s16(leader);
}

// A mode that already runs returns early, or its swing would start anew in each frame. The flag at
// the end is therefore set only on entry.
void camera_mode_by_player_state(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    const s16 mode = camera.mode;
    switch (him.state) {
    case PlayerState::uses_thing:
        if (mode == Camera::swings_to_thing) return;
        camera_enter_swing_to_thing(slot);
        break;
    case PlayerState::turns_back_to_wall:
        if (mode == Camera::looks_along_wall || mode == Camera::looks_past_wall) return;
        camera_enter_along_wall(slot);
        break;
    case PlayerState::goes_through_door:
        if (mode == Camera::swings_to_door || !him.flags.has(Character::turns_camera)) return;
        camera_enter_swing_to_door(slot);
        break;
    default: return;
    }
    camera.flags |= Camera::keeps_side;
}

/// One press does one thing.
static void take_lock_presses(Ptr<ObjectSlot> slot) {
    const u32 view = u32(camera_of(slot).view);
    const u16 pressed = input_pressed[view];
    if (pressed & button_assignments[view].third) camera_lock_on_toggle(slot);
    else if (pressed & pad_c_left) camera_lock_on_cycle(slot, true);
    else if (pressed & pad_c_right) camera_lock_on_cycle(slot, false);
}

/// Hands the eye, what it looks at, and its direction to whoever draws.
static void show(const Camera& camera, const Character& him) {
    const Point eye = *camera.position, target = *camera.target;
    player_eye_set(eye.x, height_of_eye(camera, him), eye.z, camera.view);
    // The sums go to the drawn target alone. Written back to the camera, they would add up from
    // frame to frame. With an offset of -20 and a share of 0.5 the target sinks by 10.
    player_target_set(target.x, float(ducking_of_target * camera.height_offset + target.y + camera.near_height),
                      target.z, camera.view);
    place_matrix(camera);
    light_turn(camera.yaw, him.number);
}

void camera_update(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    // While an event has the camera this one stands still, except that it must leave the gun's
    // mode once he no longer mans the gun.
    if (event_camera_on) {
        if (camera.mode == Camera::at_gun && followed_by(slot)->state != PlayerState::mans_gun) camera_leave_gun(slot);
        return;
    }
    // This may change the owner, so it comes before whatever asks whom the camera follows.
    camera_follow_leader(slot);
    camera_frame_begin(slot);
    camera_lock_on_scan(slot);
    take_lock_presses(slot);
    camera_enter_gun_seat(slot);

    // The mode is the index into the table, so the enum and the table must keep the same order.
    camera_modes[u32(camera.mode)](slot);
    if (camera.mode == Camera::at_gun) return;

    camera_mode_by_player_state(slot);
    camera_relative_yaw(slot);
    // Read only now, since both the mode's routine and his state may have changed it.
    const s16 mode = camera.mode;
    const bool orbits = mode <= Camera::looks_past_wall;
    if ((orbits && mode != Camera::looks_past_wall) || mode == Camera::glides) camera_target_update(slot);
    if (orbits) {
        camera_lock_on_yaw_correction(slot);
        camera_orbit_update(slot);
    }
    camera_timers_update(slot);
    camera_near_height(slot);
    camera_headroom_offset(slot);
    camera_level_height_offset(slot);
    // A turn left over from before would otherwise still be there when the flag is cleared again.
    if (camera.flags.has(Camera::keeps_side)) {
        camera.behind_turn = 0.0f;
        camera.flags.clear(Camera::holds_behind_turn);
    }
    // Taken a second time, because the steps since the first may have moved the eye.
    camera_relative_yaw(slot);
    camera_stage_collision(slot);
    // The mode's routine has already run, so an area's mode that is chosen here first moves the
    // eye in the next frame.
    camera_area_mode_select(slot);
    show(camera, *followed_by(slot));
}

extern const std::span<const RoutineEntry> camera_routines{
    routines<spawn_camera_object, camera_update, camera_follow_leader, camera_mode_by_player_state>};

} // namespace game
