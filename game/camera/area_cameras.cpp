/*
 * Moves the eye while the character stands in a zone that brings its own camera.
 * camera_area_mode_select picks a mode from the zone's flags and keeps the eye's height above his
 * feet; from then on that mode's routine places the eye by the zone's marker. The routines look at
 * the zone again first, and once its flag is gone they hand the camera back to the follow mode.
 * Glide and rail also leave the difference in height to be lost there.
 */
#include "game/camera/area_cameras.hpp"

#include "game/camera/following.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/world/character.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/zones.hpp"

#include <optional>

namespace game {

static const Zone& zone_of(const Character& him) { return stage_zones[u32(him.zone)]; }

struct View {
    Point place, angles;
};
/// Without a marker the eye stays where it is.
static std::optional<View> view_of(const Zone& zone) {
    const Local<Marker> marker;
    if (!find_view_marker(zone.id, marker)) return {};
    return View{*marker->position, *marker->angles};
}

void camera_area_mode_select(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    const Zone& zone = zone_of(him);
    if (!zone.flags.has(Zone::area_camera)) return;
    const Camera::Mode mode = zone.flags.has(Zone::fixed_camera)  ? Camera::fixed
                              : zone.flags.has(Zone::rail_camera) ? Camera::on_rail
                                                                  : Camera::glides;
    // From one such place to the next the height before the first one counts.
    const bool is_new = camera.mode != mode;
    // The modes below glides are those that move about him, so the height is taken only on the way
    // in from one of them. An eye at 260 over feet at 100 stores 160.
    if (camera.mode < Camera::glides) camera.own_height = camera.position->y - him.position->y;
    camera.mode = mode;
    // A rail needs no count, since it closes a share of the gap in each frame. A glide starts its
    // count again when he enters a zone, because the next marker is another goal.
    if (mode != Camera::on_rail && (is_new || (mode == Camera::glides && him.intents.has(Character::entered_zone))))
        camera.glide_frames = 40;
}

/// The picture loses the height of that camera by and by.
static void return_to_him(const Camera& camera, const Character& him) {
    // Without keeps_side the follow mode may turn behind him again. With the eye at 400, his feet
    // at 100 and an own height of 160, 140 is left to lose.
    camera.mode = Camera::follows;
    camera.flags.clear(Camera::keeps_side);
    camera.height_to_lose = camera.position->y - him.position->y - camera.own_height;
}

void camera_mode_area_glide(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    const Zone& zone = zone_of(him);
    if (!zone.flags.has(Zone::area_camera)) {
        return_to_him(camera, him);
        camera.glide_frames = 0;
    } else if (camera.glide_frames != 0) {
        // The count before the decrement divides what is left of the way: 80 units give 80/40,
        // then 78/39, so 2 a frame to a marker at rest, and the last frame, with 1, lands on it.
        const float frames = camera.glide_frames--;
        if (const auto view = view_of(zone)) {
            const Point eye = *camera.position, goal = view->place;
            *camera.position = {eye.x + (goal.x - eye.x) / frames, eye.y + (goal.y - eye.y) / frames,
                                eye.z + (goal.z - eye.z) / frames};
        }
    }
    camera_turn_to_target(camera);
}

void camera_mode_area_fixed(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Zone& zone = zone_of(*followed_by(slot));
    if (!zone.flags.has(Zone::fixed_camera)) {
        camera.mode = Camera::follows;
        camera.flags.clear(Camera::keeps_side);
        return;
    }
    const auto view = view_of(zone);
    if (!view) return;
    *camera.position = view->place;
    camera.pitch = view->angles.x;
    camera.yaw = view->angles.y;
    camera.roll = view->angles.z;
    // The target is a point straight ahead in the marker's own frame, so it follows from all three
    // angles. The constant below goes only into the stored yaw.
    matrix_start();
    matrix_move(view->place);
    matrix_turn_xyz(view->angles);
    *camera.target = matrix_point(0.0, 0.0, fixed_camera_constants->look_ahead);
    camera.yaw += fixed_camera_constants->yaw.value();
}

void camera_mode_area_rail(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    const Zone& zone = zone_of(him);
    if (!zone.flags.has(Zone::area_camera)) {
        return_to_him(camera, him);
        // Curve 0 has the next chase lay a new curve from where the eye is then.
        camera.curve = 0;
        camera.curve_share = 0.0f;
        return camera_turn_to_target(camera);
    }
    if (const auto view = view_of(zone)) {
        // The marker is the eye's place as seen from him, but for its height.
        const RailConstants& constants = *rail_constants;
        // The target is still the one from before this step; it moves to him further down.
        const Point eye = *camera.position, target = *camera.target, goal = view->place;
        const float now = plan_distance(eye, target), bearing = atan2_f32(eye.x - target.x, eye.z - target.z);
        const Point next =
            place_ahead(target, float(bearing + constants.share * wrapped_angle(atan2_f32(goal.x, goal.z) - bearing)),
                        float(now + constants.distance_share * (plan_distance({}, goal) - now)));
        *camera.position = {next.x, float(eye.y + (goal.y - eye.y) * constants.share), next.z};
    }
    const Point foot = *him.position;
    *camera.target = {foot.x, float(foot.y + rail_constants->target_height), foot.z};
    camera_turn_to_target(camera);
}

extern const std::span<const RoutineEntry> area_camera_routines{
    routines<camera_area_mode_select, camera_mode_area_glide, camera_mode_area_fixed, camera_mode_area_rail>};

} // namespace game
