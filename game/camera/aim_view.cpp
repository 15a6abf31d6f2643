/*
 * Turns a camera towards what the character it follows is aiming at. `camera_partner_turn` decides
 * from his state and his aim line whether there is anything to follow; if so, `turn_aside` works
 * out the sideways turn and `nod` the elevation. The results stay in the camera's record as angles
 * in radians, with flags that tell which of them hold, so each way out has to set or clear the
 * flags that it answers for.
 */
#include "game/camera/aim_view.hpp"

#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/weapons/aim_line.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"
#include "game/world/player_controls.hpp"

#include <algorithm>
#include <cmath>

namespace game {
namespace {

constexpr u16 both_turns = Camera::holds_aim_turn | Camera::holds_aside_turn;

// While this is false, `turn_aside` drops its turns, but `nod` keeps the elevation as it is.
bool may_turn(const Character& him) { return him.countdown == 0 && !him.intents.has(Character::holds_aim_line); }

void turn_aside(const Camera& camera, const Character& him, const AimLine& line) {
    constexpr float fastest = 0.174533f, stick_at_rest = 20;
    const AimViewConstants& constants = *aim_view_constants;
    // An animation's last frame is over, so the weapon is up.
    if (camera.flags.has(Camera::looks_elsewhere) || !may_turn(him) || !him.flags.has(Character::upper_ended))
        return camera.flags.clear(both_turns);

    const Point eye = *camera.position, aim = *line.end, foot = *him.position;
    // The angle at the eye from his feet to the aimed point, seen from above. Wrapping matters
    // where atan2 jumps: 3.0 and -3.0 differ by 6.0, but the short way is about -0.28.
    const float aside =
        wrapped_angle(atan2_f32(aim.x - eye.x, aim.z - eye.z) - atan2_f32(foot.x - eye.x, foot.z - eye.z));
    const float angle = std::abs(aside), limit = constants.width->angle();
    // He hides the aimed point when it lies within a narrow angle of him, which differs by side.
    // The camera steps aside for that only while the stick rests.
    const bool stands_before_it = angle < (aside < 0 ? constants.hidden_right : constants.hidden_left) &&
                                  !him.flags.has(Character::crouches | Character::may_not_aim) &&
                                  std::abs(sticks[u32(camera.view)].x) <= stick_at_rest;
    if (angle > limit) {
        // Only what exceeds the limit is turned, at most 10 degrees: with a limit of 0.3, an
        // `aside` of -0.4 gives -0.1.
        camera.aim_turn = std::clamp(aside > 0 ? aside - limit : aside + limit, -fastest, fastest);
        camera.flags |= Camera::holds_aim_turn | Camera::keeps_side;
    } else if (stands_before_it) {
        const AsideTurn& turn = aside < 0 ? *constants.to_the_left : *constants.to_the_right;
        // The closer the aimed point is to him, the larger the turn, and its sign is opposite to
        // that of `aside`. With a share of 0.5 and an angle of 0.3, an `aside` of -0.1 gives +0.1.
        const float size = float(turn.share * (turn.angle - angle));
        camera.aside_turn = aside < 0 ? size : -size;
        camera.flags |= Camera::holds_aside_turn | Camera::keeps_side;
    } else {
        camera.flags.clear(both_turns);
    }
}

void nod(const Camera& camera, const Character& him, const AimLine& line) {
    constexpr float step = 0.034907f;
    const AimViewConstants& constants = *aim_view_constants;
    // After the kick frame and until the animation's last, the elevation is kept, so the view
    // doesn't follow the recoil.
    const bool weapon_kicks = him.flags.has(Character::wants_to_aim) && him.upper_frame > constants.kick_frame &&
                              him.upper_frame < him.upper_last_frame;
    if (!may_turn(him) || weapon_kicks) {
        camera.flags |= Camera::keeps_elevation;
        return;
    }
    camera.flags.clear(Camera::keeps_elevation);

    if (camera.near_height != 0) {
        // Goes a share of the remaining way at each call: with a share of 0.25 and a pitch of 0.4,
        // an elevation of 0 becomes 0.1, then 0.175.
        if (std::abs(line.pitch) > constants.least_pitch)
            camera.elevation += constants.pitch_share * (line.pitch - camera.elevation);
        else camera.flags.clear(Camera::holds_elevation);
        return;
    }
    const Point eye = *camera.position, aim = *line.end, target = *camera.target;
    const float height = eye.y + camera.height_offset;
    const float aim_pitch = atan2_f32(aim.y - height, plan_distance(aim, eye));
    const float view_pitch = atan2_f32(float(target.y + constants.ducking_share * camera.height_offset - height),
                                       plan_distance(target, eye));
    const float above = aim_pitch - view_pitch, limit = constants.height->angle();
    // Negated so that a NaN also counts as within the limit.
    if (!(std::abs(above) > limit)) return camera.flags.clear(Camera::holds_elevation);

    camera.flags |= Camera::holds_elevation;
    // Moves just far enough to bring the point to the limit's edge: view 0.1, aim 0.5 and limit
    // 0.2 give 0.3. A larger excess replaces this with a step of 2 degrees from the present view.
    float elevation = above > 0 ? view_pitch + (above - limit) : view_pitch + (above + limit);
    if (above - limit > constants.fast_up) elevation = view_pitch + step;
    else if (above + limit < constants.fast_down) elevation = view_pitch - step;
    camera.elevation = std::clamp(elevation, float(constants.lowest), float(constants.highest));
}

} // namespace

void camera_partner_turn(Ptr<ObjectSlot> slot) {
    const Camera& camera = camera_of(slot);
    const Character& him = *followed_by(slot);
    const AimViewConstants& constants = *aim_view_constants;
    const Ptr<ObjectSlot> line = aim_lines[u32(him.number)];
    if (!line || him.intents.has(Character::holds_aim)) return camera.flags.clear(both_turns);

    if (him.state == PlayerState::raises_weapon && !camera.locked) {
        if (!(std::abs(camera.relative_yaw) > constants.far_from_behind)) return camera.flags.clear(both_turns);
        // While the weapon comes up, the camera swings back behind him by a share of its yaw,
        // hence the minus.
        camera.aim_turn = float(constants.share_behind * -camera.relative_yaw);
        camera.flags |= Camera::holds_aim_turn | Camera::keeps_side;
        return;
    }
    // A line that rests still ends where he aimed last.
    const AimLine& aim = *line->record.as<AimLine>();
    const bool weapon_is_up = him.upper_frame > constants.raised_frame || him.flags.has(Character::fires);
    if (aim.state == AimLine::idle || (him.state == PlayerState::aims && !weapon_is_up))
        return camera.flags.clear(both_turns | Camera::holds_elevation | Camera::keeps_elevation);

    turn_aside(camera, him, aim);
    nod(camera, him, aim);
}

extern const std::span<const RoutineEntry> aim_view_routines{routines<camera_partner_turn>};

} // namespace game
