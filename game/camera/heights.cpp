/*
 * Works out several separate heights for the eye, which height_of_eye adds to the camera's
 * position. The three routines keep theirs in near_height, height_offset and platform_height, and
 * the last two change by steps so that the view glides. height_to_lose is just read here. Nothing
 * in this code writes the position itself, so the result of one frame doesn't pile up in the next.
 */
#include "game/camera/heights.hpp"

#include "game/world/areas.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"
#include "game/world/zones.hpp"

#include <algorithm>

namespace game {

void camera_near_height(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    if (camera.mode == Camera::glides) return;
    const NearHeight& constants = *near_height;
    const float distance = camera.distance;
    // Falls evenly with distance: with a highest of 60 and a share of 0.25, a distance of 100
    // gives 35.
    camera.near_height = distance <= constants.reach ? float(constants.highest - distance * constants.share) : 0.0f;
    if (camera.mode > Camera::glides) return; // its place is given

    // Over his hair, but the top of it stays in the picture.
    constexpr float hair = 28, slope = 0.33f;
    // At a distance of 100 the limit lies 28 + 33 = 61 above the head joint.
    const float over_hair = followed_by(slot)->joints[Bone::head].y + hair + slope * distance;
    // Target height and offset count already, so they come off. A negative room becomes 0: the
    // limit may cancel the lift but not lower the eye.
    const float room = over_hair - camera.target->y - camera.height_offset;
    camera.near_height = std::min(camera.near_height.value(), std::max(room, 0.0f));
}

float height_of_eye(const Camera& camera, const Character& him) {
    constexpr float storey = 180, room = 20; // nobody stands below a lower one
    // Either lifts it over him. Both would have it look down on him from nearby, as it may from a place that is given.
    const float platform = camera.platform_height, near = camera.near_height;
    // With 30 for the platform and 20 for nearness the eye rises by 30, or by 50 where its place
    // is given.
    const float raised = camera.mode > Camera::glides ? platform + near : std::max(platform, near);
    const float height = camera.position->y + camera.height_offset + raised + camera.height_to_lose;
    const Local<Vector> eye;
    *eye = {camera.position->x, height, camera.position->z};
    const Local<s16> zone;
    if (!group_records_collect(eye, him.area, zone, true)) return height;
    // Below a gallery there is room. Stairs and banks are solid.
    const float ground = zone_floor(*zone, eye);
    // Ground 200 above his feet is a gallery, and the height stands. Ground 100 above them is
    // solid, and the eye stays at least 120 above his feet.
    const bool is_gallery = !stage_zones[u32(*zone)].flags.has(Zone::stairs) && ground - him.position->y > storey;
    return is_gallery ? height : std::max(height, ground + room);
}

static void duck(const Camera& camera, const DuckingStep& way, float lowest) {
    // An offset that is not above `last` is set to the lowest at once, even if that is upwards.
    if (camera.height_offset > way.last) camera.height_offset -= way.step.value();
    else camera.height_offset = lowest;
}

void camera_headroom_offset(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    const Ducking& constants = *ducking;
    if (him.flags.has(Character::crouches | Character::may_not_aim)) return duck(camera, *constants.crouching, -40);

    // His hip tells how he holds himself.
    const float upright = him.limb_layout == 1 ? 75.0f : him.limb_layout == 0 ? 90.0f : 110.0f;
    const float least = him.position->y + upright, hip = him.hip->y;
    if (least < hip) {
        // The last step may end a little above 0; the next frame then sets it to 0.
        camera.height_offset = camera.height_offset < 0 ? float(camera.height_offset + constants.rise) : 0.0f;
    } else if (him.state != PlayerState::leans_out) {
        if (constants.low_share * least > hip) duck(camera, *constants.lying, -60);
        else duck(camera, *constants.stooping, -40);
    }
}

void camera_level_height_offset(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    const PlatformHeight& constants = *platform_height;
    const float goal = constants.least + stage_areas[u32(him.area)].floor < him.position->y ? 30.0f : 0.0f;
    const float way = goal - camera.platform_height;
    // Closer than a step it takes the goal itself, or it would swing about it. With a step of 4 it
    // climbs to 28 and then to 30.
    if (way > constants.step) camera.platform_height += constants.step.value();
    else if (way < constants.step_down) camera.platform_height -= constants.step.value();
    else camera.platform_height = goal;
}

extern const std::span<const RoutineEntry> camera_height_routines{
    routines<camera_near_height, camera_headroom_offset, camera_level_height_offset>};

} // namespace game
