/*
 * Moves a figure on by one frame and turns its pose points from offsets to the hip into places in
 * the world. Hip, waist and feet (points 0 to 3) come first, then the floor corrects them, and the
 * upper body (points 4 to 7) is turned by the aim. Both halves work through the current matrix,
 * which has to stand on the present hip when the upper body's turn comes. The points are
 * overwritten in place, so a second pass without fresh offsets would move them again. The aim
 * itself comes from the stick, from a locked target, or from easing back to zero.
 */
#include "game/characters/body_pose.hpp"

#include "game/characters/animation_data.hpp"
#include "game/characters/skeleton.hpp"
#include "game/math/bearings.hpp"
#include "game/world/character_states.hpp"
#include "game/world/player_controls.hpp"
#include "game/world/things.hpp"
#include "game/world/zones.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace game {
namespace {

constexpr s32 hip_height_track = Track::hip + 1;

/// Puts the current matrix on a figure's hip.
void start_on_hip(const Character& character, float height) {
    const Point foot = *character.position;
    // Moving before turning makes the figure turn about its hip. The other way round, the way to
    // the hip would be turned too.
    matrix_start();
    matrix_move(foot.x, foot.y + height, foot.z);
    matrix_turn_zyx(*character.angles);
}

/// What carries the figure along in this frame: the animation, or what is left of its way where something is in it.
void go(const Character& character) {
    Point way = *character.motion;
    if (character.flags.has(Character::touches_wall | Character::keeps_motion)) {
        if (character.flags.has(Character::at_wall) && character.state == PlayerState::turns_back_to_wall) return;
    } else {
        // The hip's offset is turned by the figure's angles, and the matrix's own place is taken
        // off again, so only the way remains. An offset of 10 along z, with a quarter turn about
        // y, becomes 10 along the x axis. Height is left out, as it is already in the matrix.
        const Point hip = *current_matrix->translation, from = character.pose_points[0];
        const Point to = matrix_point(from.x, 0.0f, from.z);
        way = {to.x - hip.x, 0, to.z - hip.z};
    }
    character.position->x += way.x;
    character.position->z += way.z;
}

/// Puts hip, waist and feet into the world.
void place_lower_points(const Character& character, Ptr<Vector> points, float height) {
    start_on_hip(character, height);
    // The hip's own offset isn't added here: go has already put it into the position, and it would
    // count twice.
    points[0] = Point(*current_matrix->translation);
    for (s32 i = 1; i < 4; ++i) points[i] = matrix_point(Point(points[i]));
}

/// The floor under a point, as one who stands where the figure does sees it. Without a zone there it is the figure's
/// own height.
float floor_under(const Character& character, Point point) {
    // The search starts from the figure's height and not the point's, so a lifted foot looks for
    // its floor from the same level as the other one.
    const Local<Vector> place;
    *place = {point.x, character.position->y, point.z};
    const Local<s16> zone;
    *zone = character.zone.value();
    return group_records_collect(place, character.area, zone, true) ? zone_floor(*zone, place)
                                                                    : character.position->y.value();
}

void follow_floor(const Character& character) {
    constexpr float fastest = 8;
    const FloorLimits& limits = *floor_limits;
    const float way = floor_under(character, character.pose_points[0]) - character.position->y;
    if (way != 0 && std::abs(way) <= limits.followed) {
        // A difference in height is spread over frames: a floor 20 higher is reached by steps of
        // 8, 8 and 4, as long as 20 is within the limit. A floor beyond the limit isn't followed
        // at all.
        const float step = std::clamp(way, -fastest, fastest);
        character.position->y += step;
        current_matrix->translation->y += step;
        // Position, matrix, present and old points all shift by the same step. Leaving one out
        // would pull the pose apart or start the upper body from the wrong hip.
        for (s32 i = 0; i < 4; ++i) {
            character.pose_points[i].y += step;
            character.old_pose_points[i].y += step;
        }
    }

    const auto stand = [&](const Vector& foot) {
        // Measured after the step above, so a foot makes up what the body still lacks: with the
        // floor 20 higher and 8 climbed, it rises by 12. The rise is added to the foot's height,
        // which keeps the lift that the animation gives it.
        const float floor = floor_under(character, foot), rise = floor - character.position->y;
        if (std::abs(rise) <= limits.step) foot.y += rise;
        return floor;
    };
    // The floor is noted even when it is too far off for the foot to be moved to it.
    character.left_floor = stand(character.pose_points[2]);
    character.right_floor = stand(character.pose_points[3]);
}

void keep_above_slope(const Character& character) {
    // This is only a lower bound: a point that is already higher keeps its height.
    const auto keep = [&](const Vector& point, double height) {
        point.y = std::max(point.y.value(), float(character.position->y + height));
    };
    keep(character.pose_points[2], floor_limits->ankle_height);
    keep(character.pose_points[3], floor_limits->ankle_height);
    keep(character.pose_points[0], floor_limits->hip_height);
}

} // namespace

void character_pose_compute(Ptr<Character> at) {
    const Character& character = *at;
    const float height = character.track_values[hip_height_track];
    start_on_hip(character, height);
    // This has to come before the points are placed, because it reads the hip's offset, which
    // placing overwrites. It also changes the position, so the matrix is set up anew for each set
    // of points.
    go(character);
    // The old points get the new position and angles but their own hip height. They go first, so
    // that the matrix is left on the present hip.
    place_lower_points(character, character.old_pose_points, character.old_track_values[hip_height_track]);
    place_lower_points(character, character.pose_points, height);
    if (!character.flags.has(Character::in_the_air)) follow_floor(character);
    if (character.flags.has(Character::on_slope)) keep_above_slope(character);
    character_limb_aim(at);
}

// --- aiming ----------------------------------------------------------------------------------------------------------

void character_limb_aim(Ptr<Character> at) {
    const Character& character = *at;
    if (character.slot->role == player_role) character_aim_control(at);
    else character_aim_ease(at);

    // The old hip must be in the world by now. The old upper points are only shifted by it, and
    // neither the figure's angles nor the aim turn them here.
    const Point hip = character.old_pose_points[0];
    for (s32 i = 4; i < 8; ++i) {
        const Point point = character.old_pose_points[i];
        character.old_pose_points[i] = {hip.x + point.x, hip.y + point.y, hip.z + point.z};
    }

    const MatrixScope body;
    // The chest takes its part of the pitch and the arms the rest: with an aim of 0.5 and a chest
    // of 0.3, the arms turn by a further 0.2 and reach the full 0.5.
    const float pitch = chest_pitch(character), arm_pitch = character.aim_pitch - pitch;
    if (character.aim_yaw != 0) matrix_rotate_y(character.aim_yaw);
    if (pitch != 0) matrix_rotate_x(pitch);
    // Copied before the loop puts point 4 into the world, since the arms' pivot is needed in the
    // body's own frame.
    const Point chest = character.pose_points[4];
    for (s32 i = 4; i < 6; ++i) character.pose_points[i] = matrix_point(Point(character.pose_points[i]));
    if (arm_pitch != 0) { // the arms make up for what the chest doesn't bend
        // Moving there, turning and moving back turns the arms about the chest, which itself stays
        // where it is.
        matrix_move(chest);
        matrix_rotate_x(arm_pitch);
        matrix_move(-chest.x, -chest.y, -chest.z);
    }
    for (s32 i = 6; i < 8; ++i) character.pose_points[i] = matrix_point(Point(character.pose_points[i]));
}

void character_aim_control(Ptr<Character> at) {
    const Character& character = *at;
    character.aim_turn = 0.0f;
    constexpr u8 shot_is_over = 10;
    // The stick counts only while aiming, with no target locked and the last shot over. Otherwise
    // aim_turn stays zero.
    if (character.state != PlayerState::aims || locked_targets[u32(character.number)] ||
        character.shots_left != shot_is_over)
        return character_aim_ease(at);

    constexpr float yaw_speed = 0.0006f, pitch_speed = 0.0004f;
    constexpr float farthest_yaw = std::numbers::pi_v<float> / 4, farthest_pitch = 0.7f;
    const Stick& stick = sticks[u32(character.number)];
    character.aim_yaw -= yaw_speed * stick.x;
    character.aim_pitch = std::clamp(character.aim_pitch + pitch_speed * stick.y, -farthest_pitch, farthest_pitch);
    // Yaw isn't clamped as pitch is; what goes beyond an eighth of a turn is handed on as
    // aim_turn. A yaw of 0.9 gives about 0.115, one of 0.5 gives zero.
    character.aim_turn = character.aim_yaw - std::clamp(character.aim_yaw.value(), -farthest_yaw, farthest_yaw);
}

void character_aim_ease(Ptr<Character> at) {
    const Character& character = *at;
    if (character.state >= PlayerState::aims && character.state <= PlayerState::lies) return;
    const auto ease = [](const auto& angle, const auto& step) {
        if (step == 0) return;
        angle += step.value();
        // Having the step's sign means that the angle has passed zero, so both are cleared. From
        // 0.25 with a step of -0.1 it goes 0.15, 0.05, and then zero instead of -0.05. The step
        // must therefore point against the angle, or the first call ends the easing at once.
        if ((step > 0 && angle > 0) || (step < 0 && angle < 0)) angle = step = 0.0f;
    };
    ease(character.aim_yaw, character.aim_yaw_return);
    ease(character.aim_pitch, character.aim_pitch_return);
}

void character_aim_at_point(Ptr<Character> at) {
    const Character& character = *at;
    character.aim_turn = 0.0f;
    const Ptr<Character> target = locked_targets[u32(character.number)];
    // Without a target, yaw and pitch keep their values and only aim_turn is cleared.
    if (!target) return;
    const Point from = *character.hip, to = target->joints[Bone::head];
    const float x = to.x - from.x, z = to.z - from.z;
    character.aim_yaw = atan2_f32(x, z) - character.heading;
    // Positive pitch looks down: a head 100 above the hip and 100 away gives minus an eighth of a
    // turn.
    character.aim_pitch = atan2_f32(from.y - to.y, std::sqrt(x * x + z * z));
}

extern const std::span<const RoutineEntry> body_pose_routines{
    routines<character_pose_compute, character_limb_aim, character_aim_control, character_aim_ease,
             character_aim_at_point>};

} // namespace game
