/*
 * Brings a character's aim onto a target a share at a time. Each frame the way from the aim's
 * origin to the target is found anew, compared with the present heading plus aim yaw, and one
 * share of the error is covered, so a moving target is followed. character_turn_step turns the
 * whole figure, while character_lock_on_aim moves the upper body; character_track_target reads the
 * stick and decides whether the latter runs or the lock ends. Both count their progress in
 * aim_frame and aim_frames, and both wrap the heading last, because handing over a turn changes
 * it.
 */
#include "game/characters/aim_turns.hpp"

#include "game/camera/camera.hpp"
#include "game/characters/stances.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/math/matrix.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"
#include "game/world/player_controls.hpp"

#include <algorithm>
#include <cmath>

namespace game {

// Heading plus aim yaw stays the same, so the aim doesn't jump: with a left limit of 1.0, a yaw of
// 1.2 adds 0.2 to the heading and becomes 1.0. A yaw exactly on a limit also counts and gives
// true.
bool TurnLimits::hand_over(const Character& character) const {
    const float yaw = character.aim_yaw;
    if (!(yaw >= farthest_left) && !(yaw <= farthest_right)) return false;
    // The right limit only decides whether there is something to hand over; the yaw is then set to
    // the left limit's mirror image.
    const double limit = yaw >= farthest_left ? farthest_left.value() : -farthest_left.value();
    character.heading += yaw - limit;
    character.aim_yaw = float(limit);
    return true;
}

// Adds or takes one turn at most, so it has to run after every change of the heading that could
// leave the range.
void TurnLimits::wrap_heading(const Character& character) const {
    if (character.heading > whole_turn) character.heading -= whole_turn.value();
    else if (character.heading < least_heading) character.heading += whole_turn.value();
}

/// A place in the frame of his upper body.
static Point aim_origin(const Character& character, double x, double height_over_hip) {
    // The matrix already stands at his position, so the hip's height is given relative to it. This
    // replaces the current matrix.
    matrix_start();
    matrix_move(*character.position);
    matrix_rotate_y(character.heading + character.aim_yaw);
    return matrix_point(x, character.hip->y + height_over_hip - character.position->y, 0.0);
}

static float ground_length(Point way) { return std::sqrt(way.x * way.x + way.z * way.z); }
/// As aims have it: positive is down.
static float pitch_of(Point way) { return -atan2_f32(way.y, ground_length(way)); }
// One more than the frames that remain, so it is 1 and not 0 when aim_frame has reached
// aim_frames, and can be divided by.
static float steps_left(const Character& character) { return float(character.aim_frames - character.aim_frame + 1); }

// --- towards a target ------------------------------------------------------------------------------------------------

static Point way_to_target(const Character& character, const Character& target) {
    const AimTurnConstants& constants = *aim_turn_constants;
    // A layout without an entry in the table uses the height of layout 0.
    const s32 layout = character.limb_layout < constants.heights.count ? character.limb_layout : 0;
    const Point from = aim_origin(character, layout == 1 ? -25 : 0, constants.heights[layout]);
    const Point to = *target.hip, shift = *character.aim_target;
    return {to.x + shift.x - from.x, float(to.y + shift.y + constants.target_height - from.y), to.z + shift.z - from.z};
}

void character_aim_vector(Ptr<Character> character, Ptr<Character> target, Ptr<float> x, Ptr<float> y, Ptr<float> z) {
    const Point way = way_to_target(*character, *target);
    *x = way.x, *y = way.y, *z = way.z;
}

void character_turn_toward(Ptr<Character> at, float x, float y, float z) {
    const Character& character = *at;
    // The error is measured from heading and aim yaw together, so it doesn't matter which of the
    // two the caller then turns.
    const float error = aim_turn_bounds->within(atan2_f32(x, z) - (character.heading + character.aim_yaw));
    character.aim_yaw_step = error / steps_left(character);
    character.aim_pitch_step = (pitch_of({x, y, z}) - character.aim_pitch) / steps_left(character);
}

void character_turn_step(Ptr<Character> at) {
    const Character& character = *at;
    // As a u16 a negative number becomes large, -1 for instance 65535, and so fails the test
    // against the count and means no target.
    const u32 number = u16(character.number);
    if (const Ptr<Character> target = number < locked_targets.count ? locked_targets[number].value() : null) {
        const Point way = way_to_target(character, *target);
        character_turn_toward(at, way.x, way.y, way.z);
    }
    // Stops one short of aim_frames, so the divisor ends at 2. With aim_frames 3 the shares are
    // 1/4, 1/3, and then half of what is left each frame.
    if (character.aim_frame < character.aim_frames - 1) ++character.aim_frame;
    // The yaw step goes to the heading, not to the aim yaw: here the figure turns as a whole.
    character.heading += character.aim_yaw_step.value();
    character.aim_pitch += character.aim_pitch_step.value();
    const TurnLimits& limits = *aim_turn_constants->limits;
    if (!character.intents.has(Character::holds_aim)) limits.hand_over(character);
    limits.wrap_heading(character);
}

// --- a locked aim ----------------------------------------------------------------------------------------------------

/// Moves the aim up to the target's head or down to his feet, and a little to the sides.
static void push_aim(const Character& character, const Character& target, const Stick& stick) {
    const LockedAimConstants& constants = *locked_aim_constants;
    character.aim_yaw -= constants.yaw_push * stick.x / 7200.0;

    const float distance = distance_between(*character.position, *target.position);
    // The middle from which both angles are measured is the chest joint. The angles are never
    // negative, so the stick's sign alone decides the direction, and a negative push raises the
    // aim.
    const float hip = target.joints[Bone::chest].y, head = target.joints[Bone::head].y;
    const float to_head = atan2_f32(std::abs(head - hip), distance);
    const float to_feet = atan2_f32(std::abs(hip - target.position->y), distance);
    const double push = (stick.y < 0 ? to_head / constants.push_up : to_feet / constants.push_down) * stick.y;
    const double step = push / constants.frames;
    character.aim_pitch += step < constants.fastest_up ? -0.22 : step > constants.fastest_down ? 0.46 : step;
}

void character_track_target(Ptr<Character> at) {
    const Character& character = *at;
    // Used as an index without a test, so the character's number must be one that has a lock, a
    // stick and a camera.
    const auto number = u32(character.number);
    const Ptr<Character> target = locked_targets[number];
    const Stick& stick = sticks[number];
    if (!target) {
        if (stick.length != 0) character.intents.clear(Character::has_aimed);
    } else if (stick.x == 0 && stick.y == 0) {
        if (target->state != EnemyState::dies && target->state != EnemyState::falls_over_edge)
            character_lock_on_aim(at, target);
    } else if (!cameras[number]->locked) {
        // With the stick moved and the camera free, the lock ends here, and the aim isn't
        // corrected in this frame.
        character.intents.clear(Character::has_aimed);
        locked_targets[number] = null;
        character.lock_timer = 30;
    } else {
        character_lock_on_aim(at, target);
        // The push comes after the correction, which takes back part of it in the next frame, so
        // the aim stays near the target however long the stick is held. It waits until the target
        // is also the old one.
        if (target == old_targets[number]) push_aim(character, *target, stick);
    }
}

/// The weapon follows the body a little late. To a target behind him it may see the shorter way on the other side, and
/// he would turn to and fro for ever.
static float same_way_round(float error, float error_of_body) {
    constexpr float half_turn = std::numbers::pi_v<float>;
    // A weapon error of -3.0 with a body error of 3.0 differs by 6.0, more than half a turn, so it
    // becomes about 3.28 and leads the same way as the body.
    if (std::abs(error - error_of_body) <= half_turn) return error;
    return error + std::copysign(2 * half_turn, error_of_body);
}

void character_lock_on_aim(Ptr<Character> at, Ptr<Character> target) {
    const Character& character = *at;
    // Nothing moves before he has aimed, nor while his line of aim is held.
    if (!target || !character.intents.has(Character::has_aimed) || character.intents.has(Character::holds_aim_line))
        return;
    const LockedAimConstants& constants = *locked_aim_constants;
    const Point from = aim_origin(character, 0, constants.height), to = *target->hip;
    const Point way{to.x - from.x, float(to.y + constants.target_height - from.y), to.z - from.z};
    const Point hand = character.joints[Bone::right_hand], end = *character.aim_point;
    const Point barrel{end.x - hand.x, end.y - hand.y, end.z - hand.z};

    // Once it has settled, the weapon's own direction counts: it differs a little from the body's.
    const bool is_steady = distance_between(hand, end) > constants.least_barrel &&
                           (!character.flags.has(Character::fires) || weapon_class_of(character) == Weapon::long_gun) &&
                           !character.intents.has(Character::holds_aim);
    // The flag keeps last frame's answer. The weapon's direction counts only when it was steady in
    // two frames running; until then the body's is used.
    const bool was_steady = character.intents.has(Character::changes_target);
    if (is_steady) character.intents |= Character::changes_target;
    else character.intents.clear(Character::changes_target);
    const bool by_weapon = is_steady && was_steady;
    const float body_yaw = character.heading + character.aim_yaw;
    const float yaw = by_weapon ? atan2_f32(barrel.x, barrel.z) : body_yaw;
    const float pitch = by_weapon ? pitch_of(barrel) : character.aim_pitch;

    const float distance = ground_length(way), bearing = atan2_f32(way.x, way.z);
    float yaw_error = bearing - yaw;
    // Against these two he aims 25 units to the side at any distance: about 0.1 radians at 250
    // units, and more when closer.
    if (character.kind == CharacterKind::burning_opponent || character.kind == CharacterKind::humming_opponent)
        yaw_error += atan2_f32(25.0f, distance);
    yaw_error = constants.bounds->within(yaw_error);
    if (by_weapon) yaw_error = same_way_round(yaw_error, wrapped_angle(bearing - body_yaw));
    const float pitch_error = pitch_of(way) - pitch;

    // The number of frames is chosen only while aim_frame is 0. Farther targets get more frames
    // for a larger error: yaw 0.6 and pitch 0.8 make 1.0, so 6 frames.
    if (character.aim_frame == 0)
        character.aim_frames = distance < constants.near ? u8(3) : to_u8(std::hypot(yaw_error, pitch_error) * 5 + 1);
    // Once the counted frames are over, half of the remaining error is covered each frame. Before
    // that, 6 frames give 1/7, 1/6 and so on to 1/2, which are equal steps if the target stands
    // still.
    float share = 0.5f;
    if (character.aim_frame < character.aim_frames) {
        share = 1 / steps_left(character);
        ++character.aim_frame;
    }
    character.aim_yaw_step = yaw_error * share;
    character.aim_pitch_step = pitch_error * share;
    character.aim_yaw += character.aim_yaw_step.value();
    character.aim_pitch += character.aim_pitch_step.value();
    if (constants.limits->hand_over(character)) character.flags.clear(Character::ends_lean);
    constants.limits->wrap_heading(character);
}

extern const std::span<const RoutineEntry> aim_turn_routines{
    routines<character_turn_step, character_turn_toward, character_aim_vector, character_track_target,
             character_lock_on_aim>};

} // namespace game
