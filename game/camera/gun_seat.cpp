/*
 * Puts the eye on a gun and lets the player turn both together. camera_enter_gun_seat saves the
 * eye's position, pitch and yaw before it takes the seat, and camera_leave_gun brings them back.
 * In between, camera_mode_gun_seat zooms first, because the zoom decides how fast the turn is, and
 * then hands eye and target straight to the view. It leaves the seat by itself when his state
 * changes or no gun is found in his zone.
 */
#include "game/camera/gun_seat.hpp"

#include "game/camera/following.hpp"
#include "game/graphics/frame.hpp"
#include "game/system/pad_input.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"
#include "game/world/player_controls.hpp"
#include "game/world/things.hpp"
#include "game/world/zones.hpp"

#include <algorithm>

namespace game {

enum GunState : s16 { gun_rests = 0, gun_fires_at_will = 2 };

/// Null when there is none where he is.
static Ptr<Prop> gun_of(const Character& him) {
    const Zone& zone = stage_zones[u32(him.zone)];
    // The zone's flag and its object must both be there; one without the other gives null.
    return zone.flags.has(Zone::holds_object) && zone.object ? zone.object->record.as<Prop>() : Ptr<Prop>();
}

void camera_enter_gun_seat(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    // Entering twice would save the gun's view over the one to return to, so nothing happens once
    // the mode is set.
    if (him.state != PlayerState::mans_gun || camera.mode == Camera::at_gun) return;
    const Ptr<Prop> gun = gun_of(him);
    if (!gun) return;

    copy(camera.saved_position, camera.position);
    camera.saved_pitch = camera.pitch.value();
    camera.saved_yaw = camera.yaw.value();
    const Point seat = *gun->position, angles = *gun->angles;
    *camera.position = {seat.x, float(seat.y + gun_seat_constants->eye_height), seat.z};
    camera.pitch = angles.x;
    camera.yaw = float(angles.y + gun_seat_constants->yaw);
    camera.roll = angles.z;
    camera.mode = Camera::at_gun;
}

void camera_leave_gun(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    camera.mode = Camera::follows;
    copy(camera.position, camera.saved_position);
    camera.pitch = camera.saved_pitch.value();
    camera.yaw = camera.saved_yaw.value();
    camera.flags.clear(Camera::keeps_side);
    player_view_angle = 50.0f;
    if (const Ptr<Prop> gun = gun_of(*followed_by(slot))) gun->state = gun_rests;
}

/// True while the view zooms; only then does the gun fire.
static bool zoom(const Prop& gun, s16 player) {
    const u16 held = input_held[u32(player)];
    const bool zooms = held & pad_r;
    // Firing takes both buttons: the action button without R leaves the gun at rest.
    gun.state = zooms && held & button_assignments[u32(player)].action ? gun_fires_at_will : gun_rests;
    // Five frames take it from 0 to 20 and five take it back, so the view doesn't jump when R is
    // released.
    gun_zoom = std::clamp(gun_zoom + (zooms ? 4 : -4), 0, 20);
    return zooms;
}

static void turn(const Camera& camera, const Prop& gun, float angle) {
    const GunSeatConstants& constants = *gun_seat_constants;
    camera.yaw += angle;
    gun.heading += angle;
    // The way falls as the heading grows. From a first heading of 90, a heading of 130 gives -40;
    // if that is below least_way_left, the gun goes back to the first heading plus farthest_left.
    const float way = gun.first_heading - gun.heading;
    if (way < constants.least_way_left) {
        gun.heading = float(gun.first_heading + constants.farthest_left);
        // At a limit the yaw is set afresh from the gun's heading, since the angle already added
        // to it went too far.
        camera.yaw = float(constants.yaw_left + gun.heading);
    } else if (way > constants.farthest_right) {
        gun.heading = float(gun.first_heading - constants.farthest_right);
        camera.yaw = float(constants.yaw_right + gun.heading);
    }
}

void camera_mode_gun_seat(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    const Ptr<Prop> gun = gun_of(him);
    if (him.state != PlayerState::mans_gun || !gun) return camera_leave_gun(slot);

    const GunSeatConstants& constants = *gun_seat_constants;
    const double share = zoom(*gun, him.number) ? constants.slow_turn : constants.turn;
    // A positive stick value lowers the heading and the yaw alike.
    turn(camera, *gun, float(share * -sticks[u32(him.number)].x));
    player_view_angle = float(constants.view_angle - gun_zoom);

    // The target is level with the eye, as place_ahead turns about the upright axis alone;
    // camera.pitch has no part in it.
    const Point eye = *camera.position, target = place_ahead(eye, camera.yaw, float(constants.look_ahead));
    player_eye_set(eye.x, eye.y, eye.z, camera.view);
    player_target_set(target.x, target.y, target.z, camera.view);
    light_turn(camera.yaw, him.number);
}

extern const std::span<const RoutineEntry> gun_seat_routines{routines<camera_enter_gun_seat, camera_mode_gun_seat>};

} // namespace game
