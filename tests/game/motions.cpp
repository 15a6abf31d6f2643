/// The sample's animations, played by the game.
#include "tests/support/figures.hpp"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <numbers>
#include <optional>

using namespace game;
using cartridge::Motion;
using cartridge::Pose;
using cartridge::Score;

/// Whoever stands on a foot doesn't slide on it, from when it comes down until its heel leaves the ground.
TEST(Motions, StandingFeetStay) {
    const struct {
        const char* name;
        std::vector<Motion::Number> played;
    } cases[]{{"walk", {Motion::walk_right_first, Motion::walk_left_first}},
              {"run", {Motion::run_right_first, Motion::run_left_first}},
              {"crouched walk", {Motion::crouched_walk_right_first, Motion::crouched_walk_left_first}},
              {"first step", {Motion::first_step_walking, Motion::walk_right_first, Motion::walk_left_first}},
              {"stairs", {Motion::stairs_right_first, Motion::stairs_left_first}},
              {"stand", {Motion::stand}},
              {"crouch", {Motion::crouch}},
              {"aim", {Motion::hold_weapon, Motion::fire}},
              {"reload", {Motion::reload}},
              {"reach out", {Motion::reach_out}},
              {"look about", {Motion::look_about}}};
    FigureMachine machine;
    TextMap map{"######", "#....#", "#.a..#", "#....#", "#....#", "#....#", "#....#",
                "#....#", "#....#", "#....#", "#....#", "#....#", "######"};
    map.load();
    for (const auto& [name, played] : cases) {
        const Character& figure = machine.figure(enemy_role, map.at('a'));
        // Where the left and the right foot came down. Empty means that the foot is in the air or
        // that measuring hasn't begun.
        std::array<std::optional<Point>, 2> down;
        float farthest = 0;
        int frames = 0;
        // The first pass only leads from standing into the motions: is_begun is false, so no place
        // is kept and nothing is measured. The second pass plays the same motions again and
        // measures.
        for (const bool is_begun : {false, true}) { // the first time they lead there from standing
            for (const s16 motion : played) {
                request_animation(figure, motion);
                do {
                    FigureMachine::frame(figure);
                    for (const size_t side : {0, 1}) {
                        const Point foot = figure.joints[side == 0 ? Bone::left_foot : Bone::right_foot];
                        // Above 8.2 a foot counts as lifted and its place is forgotten. The next
                        // frame below that sets a new place, from which the later frames of this
                        // step are measured, so slow sliding adds up instead of being lost between
                        // frames.
                        if (!is_begun || foot.y > 8.2f) down[side].reset();
                        else if (!down[side]) down[side] = foot;
                        else
                            farthest = std::max(farthest, std::hypot(foot.x - down[side]->x, foot.z - down[side]->z)),
                            ++frames;
                    }
                } while (!figure.flags.has(Character::ended));
            }
        }
        EXPECT_LT(farthest, 1) << name;
        // Each foot adds to the count by itself, so two feet on the ground in one frame give 2.
        // Without this check a figure whose feet never came down would pass with farthest still 0.
        EXPECT_GT(frames, 3) << name;
        figure.role = s16(Character::free);
    }
}

/// Whatever follows whatever: no hand, foot or head turns the long way round on the way from one pose to the next.
TEST(Motions, FollowEachOtherSmoothly) {
    FigureMachine machine;
    TextMap map{"######", "#....#", "#....#", "#....#", "#.a..#", "#....#", "#....#",
                "#....#", "#....#", "#....#", "#....#", "#....#", "######"};
    map.load();
    constexpr float farthest = 75 * std::numbers::pi_v<float> / 180; // in a frame; blows are fast
    // The largest angle between matching axes of the two orientations, in radians. Rounding can
    // bring the product of two unit axes slightly above 1, where acos gives NaN, hence the clamp.
    const auto turn_between = [](const std::array<Point, 3>& a, const std::array<Point, 3>& b) {
        float angle = 0;
        for (size_t i = 0; i < 3; ++i)
            angle = std::max(angle, std::acos(std::clamp(cartridge::dot(a[i], b[i]), -1.0f, 1.0f)));
        return angle;
    };
    for (int first = 1; first <= Motion::count; ++first) {
        for (int second = 1; second <= Motion::count; ++second) {
            if (first == Motion::climb_over_edge || first == Motion::drop) continue; // only a fall follows
            if (first == Motion::turn_left || first == Motion::turn_right)
                continue; // whoever has it played turns the figure, too
            if (second >= Motion::hand_gun_shot && first != Motion::hold_weapon) continue;
            const Character& figure = machine.figure(enemy_role, map.at('a'));
            // Still zero in the first frame: the products are then 0 and acos gives 90 degrees,
            // more than the 75 allowed. So that frame must not be judged.
            std::array<std::array<Point, 3>, 16> old{};
            int spins = 0;
            for (const int motion : {first, second}) {
                request_animation(figure, s16(motion));
                do {
                    FigureMachine::frame(figure);
                    for (u32 bone = 0; bone < old.size(); ++bone) {
                        const auto& axes = figure.bones[s32(bone)].axes;
                        const std::array<Point, 3> now{axes[0], axes[1], axes[2]};
                        // Only the second motion is judged. If both are the same, motion == second
                        // already holds in the first round, and the test of the frame keeps the
                        // comparison with the zeroed axes out.
                        if (motion == second && (figure.frame > 2 || first != second))
                            spins += turn_between(old[bone], now) > farthest;
                        // Also kept while the first motion plays, so that the second one's first
                        // frame is compared with the pose the first one ended in.
                        old[bone] = now;
                    }
                } while (!figure.flags.has(Character::ended));
            }
            EXPECT_EQ(spins, 0) << "from " << first << " to " << second;
            object_free(figure.slot);
        }
    }
}

TEST(Motions, RefuseWhatTheGameCouldNotPlay) {
    const Pose pose, elsewhere{.hip = {0, 94, 10}};
    EXPECT_NO_THROW(Score(17).at(1, pose).at(17, pose).file());
    EXPECT_THROW(Score(17).at(1, pose).at(4, pose).at(17, pose).file(), std::invalid_argument) << "no time to blend";
    EXPECT_THROW(Score(17).at(1, pose).at(9, pose).file(), std::invalid_argument) << "no last pose";
    EXPECT_THROW(Score(17).at(1, elsewhere).at(17, pose).file(), std::invalid_argument) << "begins elsewhere";
    Score crowded(401);
    // Frames 1, 9, 17 and so on to 401 make 51 poses, with the last frame among them. Eight more
    // frames change each of the remainders by 3, 5 and 7, so no pose equals the one before.
    for (int frame = 1; frame <= 401; frame += 8)
        crowded.at(frame, {.chest = {.forward = float(frame % 3)},
                           .left_arm = {.forward = float(frame % 5)},
                           .right_arm = {.out = float(frame % 7)}});
    EXPECT_THROW(crowded.file(), std::invalid_argument) << "too many poses";
    EXPECT_THROW(Score(17).step(1).step(2).step(3).step(4).info(), std::invalid_argument) << "too many steps";
}
