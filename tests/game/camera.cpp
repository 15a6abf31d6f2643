/*
 * Runs the camera frame by frame and checks where its eye stands, where it looks and which mode it
 * is in. Tests of single rules use FollowedFigure on small drawn maps: its step sets the figure's
 * state by hand, moves him and then updates the camera. Tests of whole situations play real stages
 * through StagePlay or EnemyPlay with stick and buttons. Both read the outcome from globals such
 * as cameras, player_eye and player_target, and feed the camera through others such as input_held,
 * options and hooks. Most tests first let some frames pass, so that the camera has settled before
 * they measure.
 */
#include "game/camera/camera.hpp"
#include "game/camera/heights.hpp"

#include "game/camera/following.hpp"
#include "game/characters/damage.hpp"
#include "game/graphics/frame.hpp"
#include "game/hooks.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/stage/options.hpp"
#include "game/stage/stages.hpp"
#include "game/system/pad_input.hpp"
#include "game/world/character_states.hpp"
#include "game/world/player_controls.hpp"
#include "game/world/sight.hpp"
#include "game/world/walls.hpp"
#include "tests/support/bodies.hpp"
#include "tests/support/enemy_play.hpp"
#include "tests/support/steering.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

using namespace game;

constexpr float pi = std::numbers::pi_v<float>;

namespace {

// '#' is wall, '.' is floor, and the figure starts at 'a'. The blocks inside give the eye
// something to go round; the lock-on test hides an enemy behind one of them.
const TextMap yard{"##################", //
                   "#................#", //
                   "#................#", //
                   "#................#", //
                   "#....##..........#", //
                   "#....##......#...#", //
                   "#................#", //
                   "#.......a........#", //
                   "#................#", //
                   "#..#........##...#", //
                   "#...........##...#", //
                   "#.......#........#", //
                   "#................#", //
                   "#................#", //
                   "##################"};
// Many passages here are one cell wide, so the eye often can't keep its usual distance. That is
// why the walking test asks for a much smaller share of good frames than in the yard.
const TextMap narrow_house{"####################", //
                           "#......#...........#", //
                           "#......#.######.##.#", //
                           "#........#....#..#.#", //
                           "#......###....##.#.#", //
                           "#......#.........#.#", //
                           "####.###.#....##.#.#", //
                           "#..............#...#", //
                           "#.######.#####.#####", //
                           "#.#....#.#...#.....#", //
                           "#.#....#.#.a.#####.#", //
                           "#......#.#.........#", //
                           "####################"};

/// Somebody who stands, walks and runs on a small map as the test says, and the camera that follows him.
class FollowedFigure : public PeopledMachine {
public:
    FollowedFigure(const TextMap& map, float heading = 0) {
        map.load();
        player_view_angle = 50.0f;
        slot = character(player_role, map.at('a'));
        player_records[0] = slot->record.as<Character>();
        figure().area = 0;
        figure().heading = heading;
        // Nothing animates this figure, so his joints and his zone are filled in by hand before
        // the camera is spawned.
        hold_joints();
        const Point foot = *figure().position;
        // The eye starts 300 behind him. Headings count from +z towards +x, so with a heading of
        // pi / 2 it stands at foot.x - 300 and at his own z.
        start_eyes[0] = Point{foot.x - 300 * std::sin(heading), 0, foot.z - 300 * std::cos(heading)};
        spawn_camera_object(slot);
    }

    const Character& figure() const { return *slot->record.as<Character>(); }
    const Camera& camera() const { return *cameras[0].value(); }
    Point eye() const { return player_eye[0]; }
    float distance() const { return plan_distance(eye(), *figure().position); }

    /// A frame in which he does this, and goes that fast where he looks.
    void step(s16 state = PlayerState::stands, float speed = 0) {
        const Character& him = figure();
        him.state = state;
        // The tests walk at about 3 and run at 11, on either side of this limit.
        him.runs = speed > 6;
        // A step doesn't change his height itself; a test that lifts him does so between steps, so
        // the old height here is already the new one.
        him.old_height = him.position->y.value();
        *him.motion = {speed * std::sin(him.heading), 0, speed * std::cos(him.heading)};
        // The nodes are collected and tracked at the old place, before the motion is added.
        // Joints, zone and grid cell then follow to the new place, and the camera comes last, so
        // that it sees the figure as he is in this frame.
        character_touched_nodes_collect(slot, every_node_for_it);
        character_node_track(slot);
        him.position->x += him.motion->x.value();
        him.position->z += him.motion->z.value();
        hold_joints();
        object_grid_cell_update(slot);
        camera_update(cameras[0]->slot);
    }
    // The speed stays 0, so he keeps his place whatever the state, and only the camera moves on.
    void steps(int count, s16 state = PlayerState::stands) {
        while (count-- > 0) step(state);
    }

    Ptr<ObjectSlot> slot;

private:
    // Puts the hip 96 and the head 152 above the foot, and a point 100 ahead of him at height 150,
    // then looks up the zone under him. It has to run again after each change of position or
    // heading.
    void hold_joints() {
        const Character& him = figure();
        const Point foot = *him.position;
        *him.hip = {foot.x, foot.y + 96, foot.z};
        him.joints[Bone::head] = Point{foot.x, foot.y + 152, foot.z};
        him.pose_points[5] =
            Point{foot.x + 100 * std::sin(him.heading), foot.y + 150, foot.z + 100 * std::cos(him.heading)};
        const Local<s16> zone;
        // When nothing is found he keeps the zone he had.
        if (group_records_collect(him.position, 0, zone, true)) him.zone = *zone;
    }
};

/// A zone with a camera of its own lies right of the middle of an empty room.
struct RoomWithCamera {
    static constexpr Point camera{4150, 250, 4150};
    TextMap map{"############", "#..........#", "#..........#", "#..........#", "#....a.....#",
                "#..........#", "#..........#", "#..........#", "############"};
    explicit RoomWithCamera(u16 flags) {
        // The floor covers x from 4700 to 5100: go_there puts him at 4900, inside it, and go_back
        // at 4500, outside. With no further flag the camera glides to the marker; the fixed and
        // rail flags choose the other two ways.
        const int floor = map.plan.floor({.name = "a place with a camera",
                                          .plot = {4700, 4100, 5100, 4800},
                                          .drawn = false,
                                          .flags = u16(Zone::area_camera | flags),
                                          .id = 40});
        // The marker bears the same number, 40, as the floor's id. Its heading is in degrees: 90
        // looks along +x, as the test of the fixed camera checks.
        map.plan.marker(spawn_view_marker, 40, floor, {int(camera.x), int(camera.y), int(camera.z)}, 0, 90);
    }
    // Only the position changes here. The zone follows in the next step, where hold_joints looks
    // it up before the camera is updated.
    static void go_there(FollowedFigure& figure) { *figure.figure().position = {4900, 0, 4500}; }
    static void go_back(FollowedFigure& figure) { *figure.figure().position = {4500, 0, 4500}; }
};

} // namespace

// --- following -------------------------------------------------------------------------------------------------------

TEST(Cameras, StayInsideTheWallsAndOutsideOfWhomTheyFollow) {
    struct {
        const char* name;
        const TextMap& map;
        double least_share; // of frames in which he is seen from 200 to 420
    } const cases[]{{"the yard", yard, 0.8}, {"the narrow house", narrow_house, 0.3}};
    for (const auto& [name, map, least_share] : cases) {
        int frames = 0, well_seen = 0;
        for (unsigned walk = 0; walk < 500; ++walk) {
            // The walk's number is the seed, so a failure can be repeated from the walk and frame
            // in its message.
            std::mt19937 random(walk);
            FollowedFigure f(map, float(random() % 628) / 100);
            f.step();
            float speed = 0, stick = 0;
            for (int frame = 0; frame < 250; ++frame) {
                // He changes his mind about once in 40 frames. Of the four speeds 11 is there
                // twice, so he runs about half of the time.
                if (random() % 40 == 0) {
                    speed = std::array{0.0f, 3.13f, 11.0f, 11.0f}[random() % 4];
                    stick = float(random() % 8) * pi / 4;
                    sticks[0].y = speed > 0 ? 60 * std::cos(stick) : 0.0f;
                }
                if (speed > 0) { // the stick means directions in the picture
                    const float turn = wrapped_angle(f.camera().yaw + stick - f.figure().heading);
                    // He turns by at most 0.25 in a frame, so turning right round takes 13 frames.
                    // As the camera's yaw is part of the goal, the two keep influencing each
                    // other.
                    f.figure().heading = wrapped_angle(f.figure().heading + std::clamp(turn, -0.25f, 0.25f));
                }
                const Point old = f.eye();
                f.step(speed > 0 ? PlayerState::moves : PlayerState::stands, speed);
                const Point eye = f.eye(), foot = *f.figure().position;
                const float distance = f.distance();
                const auto where = [&] {
                    return testing::Message() << name << ", walk " << walk << ", frame " << frame << ": eye at "
                                              << eye.x << ' ' << eye.z << ", figure at " << foot.x << ' ' << foot.z;
                };

                const auto is_floor = [&](float x, float z) { return map.is_floor({eye.x + x, 0, eye.z + z}); };
                // Floor has to lie 9 to each of the four sides, so the eye may neither enter a
                // wall nor come close to its face.
                ASSERT_TRUE(is_floor(9, 0) && is_floor(-9, 0) && is_floor(0, 9) && is_floor(0, -9)) << where();
                // The eye may be right over him only if it is higher than 178 above his foot,
                // which is 26 above the joint of his head.
                ASSERT_TRUE(distance > 25 || eye.y > foot.y + 178) << where();
                // Only what comes between makes it leap, and then towards him.
                if (plan_distance(old, eye) > 60) {
                    // A move of more than 60 in one frame counts as a leap. It must end nearer to
                    // him than the eye was before, measured to the place where he is now.
                    ASSERT_LT(distance, plan_distance(old, foot)) << where();
                }
                ++frames;
                well_seen += distance > 200 && distance < 420;
            }
        }
        // Each map gives 500 * 250 = 125000 frames, so he must be well seen in more than 100000 of
        // them in the yard and in more than 37500 in the house.
        EXPECT_GT(well_seen, least_share * frames) << name;
    }
}

/// Where the sample's stages leave little room for an eye.
TEST(Cameras, SeeHerOnStairsAndBelowLedges) {
    constexpr u8 hall = 16, tower = 52;
    StagePlay play;
    play.leave_out_stories();
    const Local<Vector> eye;

    play.start(tower);
    int hidden = 0;
    for (const auto& [x, z] : {std::pair(4700.0f, 5500.0f), {4500.0f, 5480.0f}, {4500.0f, 4720.0f}}) {
        // She gets up to 200 steps for each part of the way. The check after the loop tells an
        // arrival from a loop that ran out.
        for (int step = 0; step < 200 && !stands_at(x, z); ++step) {
            play.step(1, push_toward(x, z));
            *eye = player_eye[0];
            // This counts the frames in which something stands between the eye and her head. Two
            // are allowed for the whole way, not for each part.
            hidden +=
                line_of_sight_test(play.player().slot, eye, pointer_to(play.player().joints[Bone::head])) != sight_free;
        }
        EXPECT_TRUE(stands_at(x, z));
    }
    EXPECT_LE(hidden, 2);

    play.start(hall);
    *play.player().position = {4060, 160, 4600}; // on the gallery
    play.step(10);
    play.step(30, {.stick_x = 0, .stick_y = 80});
    for (int step = 0; step < 30; ++step) play.step(1, push_toward(4500, 4600));
    play.step(40, {.held = pad_r}); // the view turns behind her
    play.step(40, {.stick_y = 80});
    play.step(2, {.held = pad_a, .stick_y = 80});
    play.step(110);
    // She began at a height of 160. Without this check the distance below could be measured while
    // she still stands on the gallery, and would say nothing about ledges.
    EXPECT_EQ(play.player().position->y, 0) << "she has dropped";
    EXPECT_GT(plan_distance(player_eye[0], *play.player().position), 150);
}

/// A low wall is between them, and the eye sinks with her.
TEST(Cameras, SeeHerStruckBehindAWall) {
    constexpr u8 tower = 52;
    StagePlay play;
    play.leave_out_stories();
    play.start(tower);
    *play.player().position = {5100, 0, 5470};
    play.step(10);
    // The eye is put 320 from her on the far side of the wall, and the blow below comes from that
    // side too.
    cameras[0]->position->x = 5100, cameras[0]->position->z = 5150;
    play.step(20);
    character_hit_from_point(player_records[0], 5100, 4600);
    const Local<Vector> eye;
    for (int step = 0; step < 30; ++step) {
        play.step(1);
        *eye = player_eye[0];
        // The eye has to stay on its own side. A free line of sight must come from looking over
        // the wall, not from jumping across it to her.
        ASSERT_LT(eye->z, 5200);
        ASSERT_EQ(line_of_sight_test(play.player().slot, eye, pointer_to(play.player().joints[Bone::head])), sight_free)
            << "in step " << step;
    }
}

/// She turns her back to a suit of armour that sleeps, near by and farther off. The eye is before him, or beside him.
TEST(Cameras, KeepSleepersOutOfThePicture) {
    constexpr u8 hall = 16;
    constexpr u16 armours = 2;
    constexpr float near_plane = 10;
    EnemyPlay play;
    play.begin(hall);
    const Character& sleeper = play.bring(armours, Orders::sleeps);
    const Point him = *sleeper.position;
    for (const float distance : {180.0f, 250.0f, 300.0f, 380.0f})
        for (const float aside : {-45.0f, 0.0f, 20.0f}) {
            SCOPED_TRACE(testing::Message() << distance << " off, " << aside << " aside");
            *play.player().position = {him.x + aside, 0, him.z - distance};
            // He stands at the greater z, and a heading of pi looks along -z, so her back is
            // towards him.
            play.player().heading = pi;
            play.step(1);
            cameras[0]->position->x = him.x + aside;
            // The eye starts 340 behind her. With a distance of 180 that is 160 beyond him, so
            // that he stands between them; with 380 it is 40 before him.
            cameras[0]->position->z = him.z - distance + 340;
            play.step(30);
            // Either is enough: the eye is before him by more than his size and the near plane, or
            // as far to one side of him, left or right.
            EXPECT_TRUE(player_eye.z[0] < him.z - sleeper.size->z - near_plane ||
                        std::abs(player_eye.x[0] - him.x) > sleeper.size->x + near_plane)
                << player_eye.x[0] - him.x << ' ' << player_eye.z[0] - him.z;
        }
    // Had he woken, he might have left the place that was noted at the start, and the distances
    // above would mean nothing.
    EXPECT_TRUE(sleeper.orders->options.has(Orders::sleeps));
}

/// With a wall at her back, the eye has no room but above her.
TEST(Cameras, LookOverHerHairFromAWall) {
    constexpr u8 outdoors = 0, training = 81;
    // The half view of 25 degrees belongs to a view angle of 50.
    constexpr float half_view = 25 * pi / 180, crown = 25; // above the head's joint
    const struct {
        const char* name;
        u8 map;
        Point place;
        float heading;
        u16 held;
    } cases[]{{"standing", outdoors, {3445, 0, 4500}, pi / 2, 0},
              {"aslant", outdoors, {3460, 0, 4500}, 1, 0},
              {"crouched", outdoors, {3445, 0, 4500}, pi / 2, pad_z},
              {"on a platform", training, {5755, 160, 4950}, -pi / 2, 0}};
    StagePlay play;
    play.leave_out_stories();
    for (const auto& c : cases) {
        play.start(c.map);
        *play.player().position = c.place;
        play.step(20);
        play.player().heading = c.heading;
        // The eye starts only 30 behind her, close to the wall at her back.
        cameras[0]->position->x = c.place.x - 30 * std::sin(c.heading);
        cameras[0]->position->z = c.place.z - 30 * std::cos(c.heading);
        // First she aims, then she lets go of the button. The stage isn't started anew in between,
        // so the second round also checks the way back from aiming.
        for (const u16 aims : {pad_r, PadButton{}}) {
            SCOPED_TRACE(testing::Message() << c.name << (aims ? ", aiming" : ", afterwards"));
            play.step(60, {.held = u16(c.held | aims)});
            const Point eye = player_eye[0], target = player_target[0], head = play.player().joints[Bone::head];
            const float view = std::atan2(target.y - eye.y, plan_distance(eye, target));
            // Both angles are taken at the eye and are negative for what lies below it. Their
            // difference tells how far the top of her hair is beneath the middle of the picture:
            // between 12.5 and 25 degrees puts it into the lowest quarter.
            const float hair = std::atan2(head.y + crown - eye.y, plan_distance(eye, head));
            // Unless the eye is this near, the wall hasn't taken its room, and the angles wouldn't
            // test what they are meant to.
            ASSERT_LT(plan_distance(eye, *play.player().position), 80);
            EXPECT_GT(view - hair, half_view / 2) << "it doesn't fill the picture";
            EXPECT_LT(view - hair, half_view) << "its top is seen";
        }
    }
}

/// The eye has little room behind her, and more where it wouldn't see what she aims at.
TEST(Cameras, RestWhileSheAimsByAWall) {
    constexpr u8 hall = 16;
    constexpr Point place{4235, 0, 5360};
    constexpr float heading = -0.97f;
    StagePlay play;
    play.leave_out_stories();
    play.start(hall);
    *play.player().position = place;
    play.player().heading = heading;
    play.step(40);
    cameras[0]->position->x = place.x - 40 * std::sin(heading);
    cameras[0]->position->z = place.z - 40 * std::cos(heading);
    play.step(60, {.held = pad_r});
    // After 60 frames of aiming the yaw is compared with that of the very next frame, which shows
    // an eye that jumps to and fro between two places.
    const float yaw = cameras[0]->yaw;
    play.step(1, {.held = pad_r});
    EXPECT_NEAR(cameras[0]->yaw, yaw, 0.01);
}

/// She runs towards the eye, beside a wall with doors.
TEST(Cameras, LetHerPassAndFollow) {
    constexpr u8 hall = 16;
    StagePlay play;
    play.leave_out_stories();
    play.start(hall);
    *play.player().position = {5300, 0, 5765};
    play.step(20);
    // The eye is 400 ahead of her on her way and 32 to the side of it, so she has to run past it.
    cameras[0]->position->x = 4900, cameras[0]->position->z = 5733;
    int frames_near = 0;
    for (int i = 0; i < 90; ++i) {
        play.step(1, push_toward(3000, 5765));
        frames_near += plan_distance(player_eye[0], *play.player().position) < 75;
    }
    // Up to 14 of the 90 frames may be this near. The distance afterwards shows that the eye has
    // not stayed close to her but found its place again.
    EXPECT_LT(frames_near, 15) << "when it sees little of her";
    EXPECT_GT(plan_distance(player_eye[0], *play.player().position), 200);
}

/// She runs along a wall with doors, and the eye beside it.
TEST(Cameras, StayOutOfDoors) {
    constexpr u8 hall = 16;
    constexpr float doors = 5710, half_a_leaf = 5, near_plane = 10;
    StagePlay play;
    play.leave_out_stories();
    play.start(hall);
    play.go_to(hall, 1);
    play.step(150);
    play.step(15, {.stick_y = -80});
    for (int step = 0; step < 360; ++step) {
        play.step(1, {.stick_x = 80});
        // The doors lie in the plane z = 5710. On either side of it the eye keeps half a leaf and
        // the near plane away, 5 + 10, less 0.1 for rounding.
        ASSERT_GT(std::abs(player_eye.z[0] - doors), half_a_leaf + near_plane - 0.1f) << "step " << step;
    }
}

TEST(Cameras, BeginBehindTheirCharacter) {
    FollowedFigure f(yard, pi / 2);
    const Point foot = *f.figure().position, eye = *f.camera().position, target = *f.camera().target;
    EXPECT_NEAR(eye.x, foot.x - 300, 0.01);
    EXPECT_NEAR(eye.y, foot.y + 130, 0.01);
    EXPECT_NEAR(target.x, foot.x + 100, 0.01);
    EXPECT_NEAR(f.camera().yaw, pi / 2, 0.0001);
    EXPECT_EQ(f.camera().view, 0);

    // With a third player a fourth view follows whoever leads.
    makes_fourth_view = true;
    // The same call that made the first camera now makes the fourth.
    ASSERT_TRUE(spawn_camera_object(f.slot));
    EXPECT_EQ(cameras[3]->view, 3);
    player_mode_bits = 4;
    std::array<Ptr<ObjectSlot>, 3> players{f.slot, FollowedFigure::character(player_role, foot),
                                           FollowedFigure::character(player_role, foot)};
    // The most health leads, and among equals the first: {50, 60, 60} gives 1 and {70, 60, 70}
    // gives 0. The order of the cases makes the lead change hands, so a leader left over from the
    // case before would be noticed.
    const struct {
        std::array<s8, 3> health;
        s16 leader;
    } cases[]{{{100, 100, 100}, 0}, {{50, 60, 60}, 1}, {{50, 60, 70}, 2}, {{70, 60, 70}, 0}, {{0, 0, 1}, 2}};
    for (const auto& c : cases) {
        for (u32 i = 0; i < 3; ++i) {
            player_records[i] = players[i]->record.as<Character>();
            player_records[i]->health = c.health[i];
        }
        camera_follow_leader(cameras[3]->slot);
        EXPECT_EQ(fourth_view_player, c.leader);
        EXPECT_EQ(cameras[3]->slot->owner, players[size_t(c.leader)]);
    }

    const Ptr<Camera> last = cameras[3];
    // Takes objects until there are none left. The camera can't be spawned then, and the fourth
    // one must stay as it was.
    while (object_alloc(11, 4, not_drawn)) {
    }
    EXPECT_FALSE(spawn_camera_object(f.slot));
    EXPECT_EQ(cameras[3], last);
}

// --- what the player wishes ------------------------------------------------------------------------------------------

TEST(Cameras, TurnAsThePlayerWishes) {
    constexpr u8 swapped = 2, turns_himself = 4;
    const struct {
        u16 held;
        u8 option;
        float sign; // positive turns the view to the left
    } cases[]{{pad_c_left, swapped, 1}, {pad_c_right, swapped, -1}, {pad_c_left, 0, -1}, {pad_c_right, 0, 1}};
    for (const auto& c : cases) {
        FollowedFigure f(yard);
        // The options have to be set before the first steps. The bit turns_himself is on in all
        // four cases, so only the swapping differs.
        options->control_options[0] = c.option | turns_himself;
        f.steps(30);
        const float yaw = f.camera().yaw;
        input_held[0] = c.held;
        f.steps(15);
        input_held[0] = 0;
        // The sign makes a turn to the expected side positive, so one comparison serves left and
        // right.
        EXPECT_GT(wrapped_angle(f.camera().yaw - yaw) * c.sign, 0.5f) << c.held << ' ' << int(c.option);
        f.steps(90);
        const float rest = f.camera().yaw;
        f.steps(30);
        EXPECT_NEAR(f.camera().yaw, rest, 0.001) << "it comes to rest";
    }
}

TEST(Cameras, AskTheRightStickFirst) {
    // The hook's lambda captures nothing, so the value it hands out must be static.
    static float wanted;
    const Hooks old = hooks;
    hooks.apply_right_stick_look = [](Ptr<Camera> camera, bool option, float) {
        // 23 has the bit for swapping, 2, among its bits. The turn expected below has the sign of
        // wanted, so the option must arrive here as true.
        camera->look_turn = option ? wanted : -wanted;
        return true;
    };
    FollowedFigure f(yard);
    options->control_options[0] = 23; // as they are at first
    f.steps(30);
    for (const float turn : {0.05f, -0.05f}) {
        wanted = turn;
        input_held[0] = u16(pad_c_left); // isn't looked at
        // The first step takes up the new turn. The yaw is measured over the second, which has the
        // full turn in it.
        f.step();
        const float yaw = f.camera().yaw;
        f.step();
        EXPECT_NEAR(wrapped_angle(f.camera().yaw - yaw), turn, 0.005);
    }
    // The hooks are global and would otherwise stay changed for the tests that follow.
    hooks = old;
}

TEST(Cameras, GoBehindOnRequest) {
    static bool requested;
    const Hooks old = hooks;
    // Answers true once for each request and clears it, like a press that is used up.
    hooks.take_camera_reset_press = [](u32) { return std::exchange(requested, false); };
    for (const bool by_hook : {true, false}) {
        FollowedFigure f(yard);
        options->control_options[0] = 23;
        f.steps(20);
        f.figure().heading = 2;
        f.steps(60);
        // He has turned round, and the camera must still be more than 1 away from his back.
        // Otherwise it could end up behind him without any request.
        ASSERT_GT(std::abs(f.camera().relative_yaw), 1) << "it doesn't turn by itself";
        if (by_hook) {
            requested = true;
        } else {
            // Without the hook the wish is a double press: pressed, released for a frame, and
            // pressed again.
            for (const u16 pressed : {pad_c_left, PadButton{}, pad_c_left}) {
                input_pressed[0] = pressed;
                f.step();
            }
            input_pressed[0] = 0;
        }
        f.steps(90);
        EXPECT_LT(std::abs(f.camera().relative_yaw), 0.05) << by_hook;
        EXPECT_FALSE(f.camera().flags.has(Camera::goes_behind));
    }
    hooks = old;
}

TEST(Cameras, LockOnToWhomTheySee) {
    FollowedFigure f(yard);
    const Point foot = *f.figure().position;
    const auto enemy = [&](float aside, float ahead) {
        const auto slot = FollowedFigure::character(enemy_role, {foot.x + aside, 0, foot.z + ahead});
        const Character& him = *slot->record.as<Character>();
        him.joints[Bone::head] = Point{foot.x + aside, 152, foot.z + ahead};
        return pointer_to(him);
    };
    // Positive x is to the left in the picture when he looks along +z, so the second stands to the
    // left of the first and the third to the right.
    const std::array<Ptr<Character>, 3> enemies{enemy(0, 300), enemy(150, 400), enemy(-120, 500)};
    const auto watch = [&](int frames) { // as the characters' own updates do
        while (frames-- > 0) {
            const Point eye = *f.camera().position;
            // The distances and bearings are worked out before the step, so that the camera finds
            // those of this frame.
            for (const Ptr<Character> other : enemies) {
                other->view_distances[0] = plan_distance(eye, *other->position);
                other->view_bearings[0] =
                    wrapped_angle(atan2_f32(other->position->x - eye.x, other->position->z - eye.z) - f.camera().yaw);
            }
            f.step();
        }
    };
    // The button counts as pressed for a single frame; left on, it would be pressed anew in each
    // frame that is watched.
    const auto press = [&](u16 button) {
        input_pressed[0] = button;
        watch(1);
        input_pressed[0] = 0;
    };
    constexpr u16 lock_button = 4;
    button_assignments[0].third = lock_button;
    watch(10);
    // The C buttons do nothing before a lock. The lock takes the first enemy, straight ahead; left
    // goes on to the second, and left again stays there because nobody is farther out. Twice right
    // leads back over the first to the third. The lock button then lets go, and the next press
    // begins with the first again.
    const struct {
        u16 button;
        int target; // -1 is nobody
    } presses[]{{pad_c_left, -1}, {lock_button, 0}, {pad_c_left, 1},   {pad_c_left, 1},
                {pad_c_right, 0}, {pad_c_right, 2}, {lock_button, -1}, {lock_button, 0}};
    for (int number = 0; const auto& [button, target] : presses) {
        press(button);
        EXPECT_EQ(f.camera().locked, target < 0 ? Ptr<Character>() : enemies[size_t(target)]) << "press " << number++;
    }

    // He runs to the side: the view follows, and lets go when a wall has hidden him eight times.
    enemies[0]->position->x += 350;
    enemies[0]->position->z -= 100;
    watch(60);
    ASSERT_EQ(f.camera().locked, enemies[0]);
    EXPECT_LT(std::abs(enemies[0]->view_bearings[0]), 0.4);
    *enemies[0]->position = {4450, 0, 4350}; // behind a pillar
    enemies[0]->joints[Bone::head] = Point{4450, 152, 4350};
    // A look in every eighth frame makes exactly seven looks in 56 frames, wherever the count
    // began, one too few to let go. The 16 frames below bring them to nine.
    watch(7 * 8);
    EXPECT_EQ(f.camera().locked, enemies[0]);
    watch(2 * 8);
    EXPECT_FALSE(f.camera().locked);

    // Of one who dies the next one takes the place.
    for (int i = 0; i < 3; ++i) {
        // They stand side by side at bearings of -0.1, 0 and 0.1, all 450 from the eye, so each
        // one is in the picture when the target dies.
        const Point place = place_ahead(*f.camera().position, f.camera().yaw + 0.1f * float(i - 1), 450);
        *enemies[size_t(i)]->position = place;
        enemies[size_t(i)]->joints[Bone::head] = Point{place.x, 152, place.z};
    }
    // Two looks fit into 16 frames, so the new places have been noticed before the lock.
    watch(16);
    press(lock_button);
    const Ptr<Character> target = f.camera().locked;
    ASSERT_TRUE(target);
    target->health = 0;
    watch(1);
    const Ptr<Character> next = f.camera().locked;
    EXPECT_TRUE(next);
    EXPECT_NE(next, target);

    // Who has gone isn't found any more, as near as he was. The view looks at him in every eighth frame only.
    press(lock_button);
    // At 350 and straight ahead he is nearer than the others at 450, and would be the first choice
    // if his role didn't say that he is gone.
    const Point near = place_ahead(*f.camera().position, f.camera().yaw, 350);
    *next->position = near;
    next->joints[Bone::head] = Point{near.x, 152, near.z};
    const s16 role = next->role;
    // A round takes 15 + 1 + 1 = 17 frames, one more than two spans of eight. So he goes one frame
    // later after a look each time, and eight rounds cover every distance from the last look.
    for (int frame = 0; frame < 8; ++frame) {
        next->role = role;
        watch(15);
        next->role = s16(Character::free);
        press(lock_button);
        EXPECT_TRUE(f.camera().locked);
        EXPECT_NE(f.camera().locked, next);
        // Lets go again for the next round.
        press(lock_button);
    }
}

// --- places with a camera of their own -------------------------------------------------------------------------------

TEST(Cameras, GlideToAnAreasMarker) {
    const RoomWithCamera room(0);
    FollowedFigure f(room.map);
    f.steps(60);
    room.go_there(f);
    f.step();
    ASSERT_EQ(f.camera().mode, Camera::glides);
    // The start is noted after the frame that changed the mode, since the way is divided from
    // there.
    const Point from = *f.camera().position;
    f.step();
    EXPECT_NEAR(f.camera().position->x, from.x + (room.camera.x - from.x) / 40, 0.01);
    // With the step above these make 40, each a fortieth of the way. The eye then stands exactly
    // on the marker, so the comparisons need no tolerance.
    f.steps(39);
    const Point eye = *f.camera().position;
    EXPECT_EQ(eye.x, room.camera.x);
    EXPECT_EQ(eye.y, room.camera.y);
    EXPECT_EQ(eye.z, room.camera.z);

    // And back, without a leap in height.
    const float height = f.eye().y;
    room.go_back(f);
    f.step();
    EXPECT_EQ(f.camera().mode, Camera::follows);
    // The marker is at 250 and the usual height is 130. A leap would show as 120 at once; the eye
    // has to sink there over the next frames.
    EXPECT_NEAR(f.eye().y, height, 20);
    f.steps(90);
    EXPECT_NEAR(f.eye().y, 130, 1);

    // Nor does it leap when he has gone upstairs meanwhile.
    room.go_there(f);
    f.steps(2);
    // He is lifted while the camera is still gliding, so the height it had noted for him is out of
    // date when it follows again.
    f.figure().position->y = 90;
    f.steps(40);
    const float height_upstairs = f.eye().y;
    // Only x is set, because go_back would also put him down to a height of 0.
    f.figure().position->x = 4500;
    f.step();
    EXPECT_EQ(f.camera().mode, Camera::follows);
    EXPECT_NEAR(f.eye().y, height_upstairs, 20);
}

TEST(Cameras, StandAtAFixedMarker) {
    RoomWithCamera room(Zone::fixed_camera);
    // The straight line from the marker to him crosses x = 4500 at a z of about 4313, within the
    // wall. A camera that follows would give way to it; this one must stay.
    room.map.plan.wall({4500, 4100, 4500, 4400, 0, 320}); // between it and him
    FollowedFigure f(room.map);
    f.steps(60);
    room.go_there(f);
    f.steps(2);
    ASSERT_EQ(f.camera().mode, Camera::fixed);
    EXPECT_EQ(f.camera().position->x, room.camera.x);
    EXPECT_EQ(f.camera().position->y, room.camera.y);
    // A marker heading of 90 degrees looks along +x, so the target is 100 farther in x and has the
    // same z.
    EXPECT_NEAR(f.camera().target->x, room.camera.x + 100, 0.01);
    EXPECT_NEAR(f.camera().target->z, room.camera.z, 0.01);

    // Both are set to 0 first, so that the height taken here holds neither of them. Then 10 and 5
    // must add exactly 15.
    f.camera().platform_height = f.camera().near_height = 0.0f;
    const float height = height_of_eye(f.camera(), f.figure());
    f.camera().platform_height = 10.0f;
    f.camera().near_height = 5.0f;
    EXPECT_EQ(height_of_eye(f.camera(), f.figure()), height + 15) << "both raise it";
    room.go_back(f);
    f.step();
    EXPECT_EQ(f.camera().mode, Camera::follows);
}

TEST(Cameras, LookFromTheSameSideOnARail) {
    RoomWithCamera room(Zone::rail_camera);
    (*room.map.plan.markers.back().operator->()).position->x = -200; // seen from him
    room.map.plan.markers.back()->position->z = 150;
    // The figure's constructor loads the map, so the marker has to be changed before it.
    FollowedFigure f(room.map);
    room.go_there(f);
    f.steps(150);
    ASSERT_EQ(f.camera().mode, Camera::on_rail);
    const Point foot = *f.figure().position;
    // On a rail the marker's place is an offset from his foot. He stands at 4900, 4500, so the eye
    // comes to 4700, 4650, at the marker's height of 250.
    EXPECT_NEAR(f.camera().position->x, foot.x - 200, 1);
    EXPECT_NEAR(f.camera().position->y, 250, 1);
    EXPECT_NEAR(f.camera().position->z, foot.z + 150, 1);
}

// --- what he does ----------------------------------------------------------------------------------------------------

TEST(Cameras, HaveAModeForWhatHeDoes) {
    const struct {
        s16 state;
        u32 flags;
        float speed;
        Camera::Mode mode, afterwards;
    } cases[]{
        {PlayerState::stands, 0, 0, Camera::follows, Camera::follows},
        {PlayerState::moves, 0, 3, Camera::follows, Camera::follows},
        {PlayerState::moves, 0, 11, Camera::chases, Camera::follows},
        {PlayerState::moves, Character::at_wall, 11, Camera::looks_past_wall, Camera::looks_past_wall},
        {PlayerState::uses_thing, 0, 0, Camera::swings_to_thing, Camera::follows},
        {PlayerState::goes_through_door, 0, 0, Camera::follows, Camera::follows},
        {PlayerState::goes_through_door, Character::turns_camera, 0, Camera::swings_to_door, Camera::follows},
        {PlayerState::turns_back_to_wall, 0, 0, Camera::looks_along_wall, Camera::follows},
        {PlayerState::turns_back_to_wall, Character::at_wall, 0, Camera::looks_along_wall, Camera::looks_past_wall},
    };
    for (const auto& c : cases) {
        FollowedFigure f(yard);
        // The swings take their length from his last frame. With 30 they are still under way when
        // the mode is checked after three frames.
        f.figure().last_frame = 30;
        f.steps(10);
        // The flags stay set in the two standing frames at the end. That is why the cases with
        // at_wall end in looks_past_wall and the others in follows.
        f.figure().flags = c.flags;
        for (int i = 0; i < 3; ++i) f.step(c.state, c.speed);
        EXPECT_EQ(f.camera().mode, c.mode) << c.state << ' ' << c.flags;
        f.steps(2);
        EXPECT_EQ(f.camera().mode, c.afterwards) << c.state << ' ' << c.flags;
    }
}

TEST(Cameras, RestOnceHeHasHisBackToAWall) {
    FollowedFigure f(yard);
    f.steps(40);
    f.figure().flags = Character::at_wall;
    f.steps(3, PlayerState::turns_back_to_wall);
    // The turn must have begun, or the rest found below would only show that the camera never
    // moved.
    ASSERT_GT(std::abs(f.camera().wall_turn), 0.05f) << "it was on its way round him";
    f.steps(60);
    ASSERT_EQ(f.camera().mode, Camera::looks_past_wall);
    const Point before = *f.camera().position;
    f.step();
    EXPECT_LT(plan_distance(before, *f.camera().position), 0.5f);
}

TEST(Cameras, SwingBehindHimInEqualSteps) {
    FollowedFigure f(yard);
    f.steps(40);
    f.figure().heading = -1; // no wall stands on this way round him
    f.figure().last_frame = 21;
    f.step(PlayerState::uses_thing);
    // A last frame of 21 gives a swing of 20 frames. The 20 steps below therefore bring it just to
    // its end.
    ASSERT_EQ(f.camera().swing_frames, 20);
    const float step = f.camera().wall_turn;
    f.steps(20, PlayerState::uses_thing);
    const Point eye = *f.camera().position, foot = *f.figure().position;
    // The bearing from the eye to him must equal his heading of -1, so adding 1 leaves nothing:
    // the eye is right behind him.
    EXPECT_NEAR(std::abs(wrapped_angle(atan2_f32(foot.x - eye.x, foot.z - eye.z) + 1)), 0, 0.01);
    EXPECT_NEAR(plan_distance(eye, foot), 250, 0.5);
    EXPECT_NEAR(f.camera().look_ahead, 0, 0.01);
    // The turn for each frame is fixed at the start and isn't worked out anew on the way, which
    // keeps the steps equal.
    EXPECT_EQ(f.camera().wall_turn, step);
}

TEST(Cameras, SitOnTheGunThatHeMans) {
    FollowedFigure f(yard);
    f.steps(30);
    // The place is noted before he takes the gun, because the eye must return to it when he lets
    // go.
    const Point before = *f.camera().position, foot = *f.figure().position;
    const auto gun_slot = FollowedFigure::thing({foot.x + 200, 0, foot.z}, {30, 100, 30});
    const Prop& gun = *gun_slot->record.as<Prop>();
    gun.first_heading = gun.heading = 0.5f;
    const Zone& zone = stage_zones[u32(f.figure().zone)];
    // The zone claims to hold an object before it has one. The camera must go on following him in
    // that case.
    zone.flags |= Zone::holds_object;
    f.step(PlayerState::mans_gun);
    EXPECT_EQ(f.camera().mode, Camera::follows) << "there is none yet";

    zone.object = gun_slot;
    button_assignments[0].action = u16(pad_a);
    sticks[0].x = -80;
    f.steps(20, PlayerState::mans_gun);
    ASSERT_EQ(f.camera().mode, Camera::at_gun);
    EXPECT_EQ(f.eye().x, foot.x + 200);
    EXPECT_GT(gun.heading, 0.5f);
    f.steps(200, PlayerState::mans_gun);
    // The gun turns at most pi / 4 from its first heading, here from 0.5 to about 1.285; 200
    // frames to the left are enough to reach that.
    EXPECT_NEAR(gun.heading, 0.5f + pi / 4, 0.001) << "no farther to the left";
    // The camera's yaw is half a turn away from the gun's heading.
    EXPECT_NEAR(wrapped_angle(f.camera().yaw - gun.heading - pi), 0, 0.001);

    input_held[0] = pad_r | pad_a;
    f.steps(10, PlayerState::mans_gun);
    // Holding R narrows the view from 50 to 30, and the action button, A here, fires in the same
    // frames.
    EXPECT_EQ(player_view_angle, 30);
    EXPECT_EQ(gun.state, 2) << "it fires";

    event_camera_on = 1; // a scene begins
    // In the frame in which the scene begins the mode is still the gun's. In the next one he
    // stands, and the camera gives back both the old place and the old view angle.
    f.step(PlayerState::mans_gun);
    EXPECT_EQ(f.camera().mode, Camera::at_gun);
    f.step();
    EXPECT_EQ(f.camera().mode, Camera::follows);
    EXPECT_EQ(f.camera().position->x, before.x);
    EXPECT_EQ(player_view_angle, 50);
}
