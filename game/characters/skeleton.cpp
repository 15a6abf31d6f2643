/*
 * Turns a character's pose, given as turns from its animation tracks and as places of the world to
 * reach, into matrices and joint positions of its bones. Everything works on the one current
 * matrix, from the hip outwards: waist and legs are one branch, chest, head and arms another, and
 * scopes bring the matrix back where a branch ends. `skeleton_pose_prepare` runs the whole. It
 * also moves the breath on by a step and measures how far the hip went since the last call, so a
 * second call in one frame would breathe twice and lose the motion.
 */
#include "game/characters/skeleton.hpp"

#include "game/characters/animation_data.hpp"
#include "game/characters/stances.hpp"
#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/math/matrix.hpp"

#include <algorithm>
#include <cmath>

namespace game {

// --- pointing the current matrix's x axis at a place of the world ----------------------------------------------------

namespace {

/// Where something lies as seen from the current matrix.
struct Aim {
    // The place is seen from the matrix as it is at this moment, so an aim made before a turn
    // doesn't fit after it. For (3, 4, 12) `flat` is 5 and `distance` 13.
    explicit Aim(Point place) : at(matrix_local_point(place)) {
        flat = std::sqrt(at.x * at.x + at.y * at.y);
        distance = std::sqrt(flat * flat + at.z * at.z);
    }
    // Both are divisors below. A place straight along the z axis has a distance but no flat part,
    // and counts as no direction.
    bool has_direction() const { return flat != 0 && distance != 0; }
    float yaw() const { return atan2_f32(at.y, at.x); }

    Point at;
    float flat, distance;
};

void turn_to(const Aim& aim) {
    if (!aim.has_direction()) return;
    // The first turn brings the place into the plane of x and z, the second onto the x axis. For
    // (3, 4, 12) sine and cosine are 4/5 and 3/5, then -12/13 and 5/13, without working out an
    // angle.
    matrix_rotate_z_sincos(aim.at.y / aim.flat, aim.at.x / aim.flat);
    matrix_rotate_y_sincos(-aim.at.z / aim.distance, aim.flat / aim.distance);
}

} // namespace

void matrix_aim_at_point(float x, float y, float z) { turn_to(Aim({x, y, z})); }

void matrix_aim_at_point_limited(Ptr<Character> character, float x, float y, float z) {
    const Aim aim({x, y, z});
    // Nothing is turned or remembered then: the head's old turn stays for the next call.
    if (!aim.has_direction()) return;
    const HeadLimits& limits = *head_limits;
    // The frame is that of the neck: its x is up, and its z to the right.
    float nod = aim.yaw(), turn = atan2_f32(-aim.at.z, aim.flat);

    const float animated = Aim(character->pose_points[5]).yaw();
    // The nod is limited around what the animation does, not around a fixed rest. Upwards one
    // number is both limit and result: with 0.1 animated and 0.5 allowed, 0.9 becomes 0.6.
    // Downwards the limit and the value kept are two numbers.
    if (nod - animated < limits.farthest_down) nod = float(animated - limits.kept_down);
    else if (nod - animated > limits.farthest_up) nod = float(animated + limits.farthest_up);

    // Sideways it is the change since the last call that is limited; a character that wants to aim
    // turns its head at once.
    if (!character->flags.has(Character::wants_to_aim)) {
        const float old = character->head_pitch;
        if (turn - old < limits.fastest_right) turn = float(old - limits.step_right);
        else if (turn - old > limits.fastest_left) turn = float(old + limits.fastest_left);
    }
    // Despite its name this holds the sideways turn, about y. The next call measures its step from
    // it.
    character->head_pitch = turn;
    matrix_rotate_z(nod);
    matrix_rotate_y(turn);
}

void aim_sincos_at_point(float x, float y, float z, Ptr<float> sine_z, Ptr<float> cosine_z, Ptr<float> sine_y,
                         Ptr<float> cosine_y) {
    // The same two turns as in `turn_to`, handed out instead of applied. Without a direction they
    // are sines of 0 and cosines of 1, which turn nothing.
    const Aim aim({x, y, z});
    const bool can_turn = aim.has_direction();
    *sine_z = can_turn ? aim.at.y / aim.flat : 0;
    *cosine_z = can_turn ? aim.at.x / aim.flat : 1;
    *sine_y = can_turn ? -aim.at.z / aim.distance : 0;
    *cosine_y = can_turn ? aim.flat / aim.distance : 1;
}

// --- limbs -----------------------------------------------------------------------------------------------------------

static constexpr float one_hand_share = 2.5f;

// With a one-handed weapon the chest takes only a part: of a pitch of 0.5 it takes 0.2, and the
// arms add the other 0.3 in `limb_two_bone_matrices`.
float chest_pitch(const Character& character) {
    return weapon_class_of(character) == Weapon::one_hand ? character.aim_pitch / one_hand_share
                                                          : character.aim_pitch.value();
}

// Any number but 0 and 1 gets the last layout.
const LimbLayout& limb_layout_of(const Character& character) {
    return character.limb_layout == 0 ? *limb_layout_0 : character.limb_layout == 1 ? *limb_layout_1 : *limb_layout_2;
}

// The values lie in the order x, y, z but are applied z first. Turns in another order give another
// pose.
void matrix_turn_by_values(Ptr<float> turns) {
    matrix_rotate_z(turns[2]);
    matrix_rotate_y(turns[1]);
    matrix_rotate_x(turns[0]);
}

// The joint is the matrix's translation, so a bone is kept after the move to its joint and before
// the move along it.
static void keep_bone(const Character& character, s32 bone) {
    matrix_copy(pointer_to(character.bones[bone]), current_matrix);
    character.joints[bone] = Point(*current_matrix->translation);
}

namespace {

/// How two bones bend to reach over a distance: the angles at the first joint and between the bones.
struct Bend {
    Bend(float first, float second, float distance) {
        // At full reach or beyond, the defaults stand: a straight limb that points at the place.
        if (!(first + second > distance)) return; // stretched
        // The law of cosines: bones of 3 and 4 over a distance of 5 give (9 + 25 - 16) / 30 = 0.6
        // at the first joint and 0, a right angle, between them. The clamp serves places nearer
        // than the bones can fold to, where `sine_of` would take the root of a negative number.
        cosine =
            std::clamp((first * first + distance * distance - second * second) / (2 * first * distance), -1.0f, 1.0f);
        joint_cosine =
            std::clamp((second * second + first * first - distance * distance) / (2 * first * second), -1.0f, 1.0f);
    }
    static float sine_of(float cosine) { return std::sqrt(1 - cosine * cosine); }

    float cosine = 1, joint_cosine = -1;
};

} // namespace

void limb_two_bone_matrices(Ptr<Character> at, s32 bone, s32 track, s32 pose_point) {
    const Character& character = *at;
    const LimbLayout& layout = limb_layout_of(character);
    const Ptr<float> turns = Ptr<float>(character.track_values) + track;
    const MatrixScope body;
    const auto bone_number = u32(bone);
    matrix_move(layout[bone_number].along.value(), 0.0f, layout[bone_number].aside.value());
    if (bone >= Bone::left_upper_arm && weapon_class_of(character) == Weapon::one_hand)
        matrix_rotate_z(character.aim_pitch - chest_pitch(character));
    matrix_turn_by_values(turns);
    const Local<Matrix> turned;
    matrix_copy(turned, current_matrix);

    // Aimed after the animation's turns: these don't change where the limb points, but they decide
    // its roll around that line, and so which way knee or elbow goes.
    const Aim aim(character.pose_points[pose_point]);
    turn_to(aim);
    // A bone's length is stored as the next bone's offset along it.
    const float first = layout[bone_number + 1].along, second = layout[bone_number + 2].along;
    const Bend bend(first, second, aim.distance);
    matrix_rotate_z_sincos(Bend::sine_of(bend.cosine), bend.cosine);
    keep_bone(character, bone);
    matrix_move(first, 0.0f, 0.0f);
    // Turns back by 180 degrees less the angle between the bones, hence both minus signs. With 3,
    // 4 and 5 the first bone rises by 53 degrees and the second turns back by 90, so that it ends
    // on the aimed line.
    matrix_rotate_z_sincos(-Bend::sine_of(bend.joint_cosine), -bend.joint_cosine);
    keep_bone(character, bone + 1);
    matrix_move(second, 0.0f, 0.0f);

    // Foot and hand keep the direction that the animation gives them, however the limb bends.
    const Point end = *current_matrix->translation;
    matrix_copy(current_matrix, turned);
    *current_matrix->translation = end;
    matrix_turn_by_values(turns + Track::end_turns);
    keep_bone(character, bone + 2);
}

// --- the whole figure ------------------------------------------------------------------------------------------------

static void breathe(const Character& character) {
    const BreathConstants& constants = *breath_constants;
    const bool in_play = game_mode_bits.has(play_is_updated);
    const BreathBounds& bounds = in_play ? *constants.in_play : *constants.otherwise;
    // The rate changes only beyond a bound and holds in between, so a new slowness is first felt
    // at the next bound.
    if (character.chest_scale > bounds.largest)
        character.breath_rate = float(bounds.step_in / character.breath_slowness);
    else if (character.chest_scale < bounds.smallest)
        character.breath_rate = float(bounds.step_out / character.breath_slowness);
    // Tested before adding, so the slowness can end above the limit: 3.9 with a limit of 4 and
    // steps of 0.3 goes to 4.2 and stays there.
    if (in_play && character.breath_slowness < constants.slowest) character.breath_slowness += constants.calming;
    character.chest_scale += character.breath_rate.value();
    character.arm_scale += character.breath_rate / 2;
}

static void aim_at(Point point) { matrix_aim_at_point(point.x, point.y, point.z); }

static void aim_head(const Character& character) {
    // Without a focus the head goes back to the animation's point by limited steps. While the mode
    // bit is set it goes there at once, and `head_pitch` stays as it was.
    const bool has_focus = character.flags.has(Character::aims_at_focus);
    const Point point = has_focus ? Point(*character.focus) : Point(character.pose_points[5]);
    if (has_focus || !game_mode_bits.has(event_is_updated))
        matrix_aim_at_point_limited(pointer_to(character), point.x, point.y, point.z);
    else aim_at(point);
}

void skeleton_pose_prepare(Ptr<Character> at) {
    const Character& character = *at;
    const Ptr<float> values = character.track_values;
    matrix_start();
    matrix_move(Point(character.pose_points[0]));
    matrix_turn_zyx(*character.angles);
    breathe(character);

    matrix_turn_by_values(values + Track::hip_turns);
    keep_bone(character, Bone::hip);
    // The old hip has to be read before it is overwritten below. The difference is in the world,
    // so it includes the way the whole character went.
    const Point hip = character.joints[Bone::hip], old = *character.hip;
    *character.hip_motion = {hip.x - old.x, hip.y - old.y, hip.z - old.z};
    *character.hip = hip;

    {
        const MatrixScope whole;
        // The waist follows a part of the aim: a yaw of 0.6 with a share of 3 turns it by 0.2. The
        // chest starts from the hip again and turns by the full 0.6, not by 0.8.
        matrix_rotate_y(float(character.aim_yaw / breath_constants->waist_share));
        matrix_turn_by_values(values + Track::waist_turns);
        aim_at(character.pose_points[1]);
        keep_bone(character, Bone::waist);
        limb_two_bone_matrices(at, Bone::left_thigh, Track::left_leg, 2);
        limb_two_bone_matrices(at, Bone::right_thigh, Track::right_leg, 3);
    }

    matrix_rotate_y(character.aim_yaw);
    matrix_rotate_x(chest_pitch(character));
    matrix_turn_by_values(values + Track::chest_turns);
    aim_at(character.pose_points[4]);
    keep_bone(character, Bone::chest);
    {
        // The head has a scope of its own, so that the arms after it start from the chest.
        const MatrixScope chest;
        matrix_move(limb_layout_of(character)[Bone::head].along.value(), 0.0f, 0.0f);
        matrix_turn_by_values(values + Track::head_turns);
        aim_head(character);
        keep_bone(character, Bone::head);
    }
    limb_two_bone_matrices(at, Bone::left_upper_arm, Track::left_arm, 6);
    limb_two_bone_matrices(at, Bone::right_upper_arm, Track::right_arm, 7);
}

extern const std::span<const RoutineEntry> skeleton_routines{
    routines<matrix_aim_at_point, matrix_aim_at_point_limited, aim_sincos_at_point, limb_two_bone_matrices,
             skeleton_pose_prepare>};

} // namespace game
