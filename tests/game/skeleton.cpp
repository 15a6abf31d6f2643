/*
 * Checks where the joints and bones of a figure end up for given poses, headings, aims and limb
 * lengths. The fixture puts one enemy on a small flat map; a test then sets what it wants to vary
 * and calls pose, which fills the tracks and pose points and has the skeleton built from them.
 * Results are read back from the figure through joint and direction. Several tests call a single
 * later step again after pose, so they go on from the state which pose has left in the figure.
 */
#include "game/characters/skeleton.hpp"
#include "cartridge/figures/pose.hpp"
#include "game/characters/animation_data.hpp"
#include "game/characters/body_pose.hpp"
#include "game/characters/limb_layouts.hpp"
#include "game/math/bearings.hpp"
#include "tests/support/bodies.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

using namespace game;

constexpr float pi = std::numbers::pi_v<float>;

/// A figure on an endless floor.
struct Skeleton : testing::Test {
    PeopledMachine machine;
    Ptr<ObjectSlot> slot;
    Ptr<Character> figure;

    Skeleton() {
        const TextMap map{"########", "#......#", "#..a...#", "#......#", "#......#", "########"};
        map.load();
        slot = PeopledMachine::character(enemy_role, map.at('a'));
        figure = slot->record.as<Character>();
        figure->zone = figure->area = 0;
        figure->weapon = 1;
        figure->chest_scale = 1.0f;
        figure->breath_slowness = 2.5f;
    }

    /// Brings the figure into a pose of its animations.
    void pose(const cartridge::Pose& pose) const {
        const std::array<float, 60> values = cartridge::track_values(pose);
        // Old and present values are made equal, so a blend of the two gives this very pose
        // whatever its weight.
        for (s32 i = 0; i < 60; ++i) figure->track_values[i] = figure->old_track_values[i] = values[size_t(i)];
        // Values 3 to 5 are the hip's place, and pose points are counted from there. With the hip
        // at a height of 94 and the left foot at 8, point 2 gets a y of -86.
        const auto from_hip = [&](s32 track) {
            return Point{values[size_t(track)] - values[3], values[size_t(track) + 1] - values[4],
                         values[size_t(track) + 2] - values[5]};
        };
        // The index is the number of the pose point: 2 and 3 are the feet, 6 and 7 the hands.
        // Entry 0 just keeps the numbering, as the loop starts at 1.
        constexpr s32 tracks[]{0, 9, 18, 27, 33, 39, 48, 57};
        for (const Ptr<Vector> points : {Ptr<Vector>(figure->pose_points), Ptr<Vector>(figure->old_pose_points)}) {
            points[0] = Point{0, 0, 0}; // it stands still
            for (s32 i = 1; i < 8; ++i) points[i] = from_hip(tracks[i]);
        }
        character_pose_compute(figure);
        skeleton_pose_prepare(figure);
    }

    Point joint(Bone::Number bone) const { return figure->joints[bone]; }
    /// Where a bone's x axis points: its heading and how far up.
    std::pair<float, float> direction(Bone::Number bone) const {
        // With x as atan2's first argument, heading 0 looks along z and pi / 2 along x. The asin
        // needs an axis of length 1.
        const Vector& x = figure->bones[bone].axes[0];
        return {std::atan2(x.x, x.z), std::asin(x.y)};
    }
};

static void expect_near(Point is, Point should, float tolerance, const char* what) {
    EXPECT_LT(distance_between(is, should), tolerance)
        << what << ": " << is.x << ' ' << is.y << ' ' << is.z << " instead of " << should.x << ' ' << should.y << ' '
        << should.z;
}

TEST_F(Skeleton, HandsAndFeetReachTheirPoints) {
    const LimbLayout& layout = *limb_layout_0;
    for (const float heading : {0.0f, 1.0f, 4.0f}) {
        figure->heading = heading;
        pose({});
        const struct {
            const char* name;
            Bone::Number first;
            s32 track, point;
        } limbs[]{{"left leg", Bone::left_thigh, Track::left_leg, 2},
                  {"right leg", Bone::right_thigh, Track::right_leg, 3},
                  {"left arm", Bone::left_upper_arm, Track::left_arm, 6},
                  {"right arm", Bone::right_upper_arm, Track::right_arm, 7}};
        for (const auto& limb : limbs) {
            // This relies on the order of the bone numbers: legs come before the chest and hang
            // from the waist, the rest from the chest.
            const Bone::Number parent = limb.first < Bone::chest ? Bone::waist : Bone::chest;
            const float first = layout[limb.first + 1].along, second = layout[limb.first + 2].along;
            // The offsets from the limb's root to its goal include one close by, about 12.5 away,
            // and one about 510 away, which tests a limb that is too short.
            for (const Point way : {Point{0, -40, 0}, {10, -30, 15}, {-20, -5, 25}, {3, 2, -12}, {0, -500, 100}}) {
                matrix_copy(current_matrix, pointer_to(figure->bones[parent]));
                matrix_move(layout[limb.first].along.value(), 0.0f, layout[limb.first].aside.value());
                const Point root = *current_matrix->translation;
                figure->pose_points[limb.point] = Point{root.x + way.x, root.y + way.y, root.z + way.z};
                // Finding the root has moved the current matrix, but the limb is built from its
                // parent's, so that has to be restored first.
                matrix_copy(current_matrix, pointer_to(figure->bones[parent]));
                limb_two_bone_matrices(figure, limb.first, limb.track, limb.point);

                // A goal out of reach is approached along the straight line to it. If both bones
                // were 80 long together and the goal 510 away, the end would lie at 80 / 510 of
                // the way.
                const float distance = std::hypot(way.x, way.y, way.z), reach = std::min(distance, first + second);
                const float share = reach / distance;
                const Point middle = figure->joints[limb.first + 1], end = figure->joints[limb.first + 2];
                expect_near(end, {root.x + way.x * share, root.y + way.y * share, root.z + way.z * share}, 0.05f,
                            limb.name);
                EXPECT_NEAR(distance_between(root, middle), first, 0.01f) << limb.name;
                EXPECT_NEAR(distance_between(middle, end), second, 0.01f) << limb.name;
            }
        }
    }
}

TEST_F(Skeleton, StandsAsItsAnimationSays) {
    figure->heading = pi / 2; // it looks along x, its left is at low z
    pose({});
    const Point foot = *figure->position;
    const struct {
        Bone::Number bone;
        Point place; // forward, up, to the left
    } joints[]{{Bone::hip, {0, 94, 0}},
               {Bone::head, {0, 150, 0}},
               {Bone::left_foot, {0, 8, 11}},
               {Bone::right_foot, {0, 8, -11}},
               {Bone::left_upper_arm, {0, 142, 17}}};
    for (const auto& [bone, place] : joints)
        expect_near(joint(bone), {foot.x + place.x, foot.y + place.y, foot.z - place.z}, 0.2f,
                    std::to_string(bone).c_str());
    // Forwards is x here because of the heading set above, so comparing the joint's x with the
    // mean of the ends' is enough.
    const auto bend = [&](Bone::Number first) { // of the joint, forwards from the line between the limb's ends
        return joint(Bone::Number(first + 1)).x - (joint(first).x + joint(Bone::Number(first + 2)).x) / 2;
    };
    EXPECT_GT(bend(Bone::left_thigh), 0.5f) << "knees bend forwards";
    EXPECT_LT(bend(Bone::left_upper_arm), -0.5f) << "elbows bend backwards";
    EXPECT_NEAR(direction(Bone::head).first, figure->heading, 0.01f);
}

TEST_F(Skeleton, BarrelPointsWhereOneAims) {
    cartridge::Pose aiming;
    aiming.right_arm.hand = cartridge::Point{-10, 49, 38};
    for (const u8 weapon : {0, 1}) // in one hand, the arm does what the chest doesn't
        for (const float yaw : {-0.7f, 0.0f, 0.5f})
            for (const float pitch : {-0.6f, 0.0f, 0.4f}) {
                figure->weapon = weapon;
                figure->heading = 2.0f;
                figure->aim_yaw = yaw;
                figure->aim_pitch = pitch;
                pose(aiming);
                const auto [heading, up] = direction(Bone::right_hand);
                // The expected headings lie between 1.3 and 2.5, inside atan2's range, so no full
                // turn has to be taken off. A positive pitch aims downwards, hence the minus
                // below.
                EXPECT_NEAR(heading, 2 + yaw, 0.01f) << int(weapon) << ' ' << yaw << ' ' << pitch;
                EXPECT_NEAR(up, -pitch, 0.01f) << int(weapon) << ' ' << yaw << ' ' << pitch;
            }
}

TEST_F(Skeleton, HeadNodsNoFartherAndTurnsNoFasterThanItCan) {
    pose({});
    figure->flags |= Character::aims_at_focus;
    const Point head = joint(Bone::head);
    *figure->focus = Point{head.x, head.y + 300, head.z + 100};
    skeleton_pose_prepare(figure);
    // The focus is atan(3), about 1.25, above the horizon, but the head stops at 0.25.
    EXPECT_NEAR(direction(Bone::head).second, 0.25f, 0.01f);

    *figure->focus = Point{head.x + 100, head.y, head.z + 100}; // on its left
    // Each call turns the head by 0.05 at most. After 15 calls it has turned 0.75, and the 16th
    // ends at pi / 4, where the focus is.
    for (int frame = 1; frame <= 20; ++frame) {
        skeleton_pose_prepare(figure);
        EXPECT_NEAR(direction(Bone::head).first, std::min(0.05f * float(frame), pi / 4), 0.01f) << frame;
    }
}

TEST_F(Skeleton, LimbsOfAnotherLayoutReachAsFarAsTheyAreLong) {
    figure->limb_layout = 1;
    figure->upper_animation_mode = 0;
    pose({});
    // These are the heights of the left and right foot, the second values of tracks 18 and 27.
    const auto feet = [&] { return std::pair(figure->track_values[19].value(), figure->track_values[28].value()); };
    skeleton_fit_legs(figure);
    EXPECT_NEAR(feet().first, 8, 0.01f) << "with the same limbs nothing changes";
    leg_fits->left->other_layout->reach = leg_fits->right->other_layout->reach = 0.5;
    skeleton_fit_legs(figure);
    // From hip to foot it was 94 - 8 = 86. Half of that reach is 43, so the foot is drawn up to
    // 51.
    EXPECT_NEAR(feet().first, 94 - 43, 0.2f);
    EXPECT_NEAR(feet().second, 94 - 43, 0.2f);
    // Fitting must take back every matrix it pushes, or the stack would fill up frame by frame.
    EXPECT_EQ(matrix_stack_depth, 0);

    figure->upper_animation_mode = 1;
    // The height of 1 is neither the 8 of the pose nor the 51 of the fit, so a leg that is fitted
    // after all would show.
    figure->track_values[19] = 1.0f;
    skeleton_fit_legs(figure);
    EXPECT_EQ(figure->track_values[19], 1) << "the animation was made for this layout";
}
