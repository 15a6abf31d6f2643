/// Scenes: who acts, what is shown, and what is left when they are over.
#include "game/camera/camera.hpp"
#include "game/events/places.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/props/cradle.hpp"
#include "game/scenes/acting.hpp"
#include "game/scenes/player_orders.hpp"
#include "game/scenes/scene_camera.hpp"
#include "game/scenes/sequences.hpp"
#include "game/scenes/special_actions.hpp"
#include "game/scenes/views.hpp"
#include "game/two_d/fade.hpp"
#include "game/world/areas.hpp"
#include "tests/support/story_play.hpp"

#include <gtest/gtest.h>

#include <map>
#include <numbers>
#include <random>

using namespace game;

namespace {

// The first is the kind of figure, the second the id by which a scene finds him.
constexpr u8 odo = 35, odo_there = 1;

/// A scene in the yard, in which nothing happens but what the test does.
struct Scene : testing::Test {
    StoryPlay play;
    // The stories are left out before the map starts, or the yard's own script would run into the
    // tests.
    Scene() {
        play.leave_out_stories();
        play.start(0);
        play.step(5);
    }
    void begin() {
        event_sequence_control(SequenceControl::begins);
        play.step(3);
        ASSERT_EQ(game_mode_bits, mode_event | event_is_updated);
    }
    void end() {
        event_sequence_control(SequenceControl::ends);
        play.step(5);
    }
    // Returns the live character, not a copy, so a test can follow him through later steps. The
    // two steps let the game take him in before he is looked at.
    const Character& place(u8 id, float x, float z, float heading = 0) {
        EXPECT_TRUE(event_character_place(id, odo, x, 0, z, heading, Weapon::none, -1));
        play.step(2);
        return *find_actor(id);
    }
};

/// What a scene may have changed, by name. Who stands still sways a little, and the camera with him; the title fades by
/// itself.
struct GameState {
    // Values must be equal after a skip, places may differ a little, so each kind has its own map.
    std::map<std::string, s64> values;
    std::map<std::string, float> places;
};
GameState state_of_game() {
    GameState state;
    state.values = {{"map", current_map},
                    {"mode", game_mode_bits},
                    {"fade", game_mode_bits.has(mode_title) ? 0 : screen_fade->level},
                    {"player acts", event_camera_on},
                    {"is drawn", drawing_enabled},
                    {"scene's camera", scene_camera.value().address},
                    {"scene's zone", scene_zone}};
    // The progress is compared word by word, so a change that skipping forgets is found without
    // knowing its name. The number in the label is the byte offset.
    for (u32 i = 0; i < sizeof(EventProgress); i += 4)
        state.values["progress " + std::to_string(i)] = *Ptr<u32>(event_progress.address + i);
    const auto put_point = [&](const std::string& name, Point point) {
        state.places[name + " x"] = point.x, state.places[name + " y"] = point.y;
        state.places[name + " z"] = point.z;
    };
    for (u32 i = 0; i < characters.count; ++i) {
        const Character& character = characters[i];
        // Free slots get no entries. A figure too many or too few thus changes the number of
        // values, which the test compares before it looks them up.
        if (character.role == Character::free) continue;
        const std::string name = "character " + std::to_string(i);
        state.values[name + " id"] = character.scene_id, state.values[name + " kind"] = character.kind;
        state.values[name + " weapon"] = character.weapon, state.values[name + " health"] = character.health;
        state.values[name + " zone"] = character.zone, state.values[name + " presence"] = character.presence;
        // Scaled by 100, so that the tolerance of 4 used for places allows 0.04 radians here.
        state.places[name + " looks to"] = wrapped_angle(character.heading) * 100;
        put_point(name, *character.position);
    }
    for (u32 i = 0; i < scene_views.count; ++i)
        state.values["view " + std::to_string(i)] = scene_views[i].value().address;
    // Without a camera the eye and target are left out.
    if (cameras[0]) {
        put_point("eye", player_eye[0]);
        put_point("target", player_target[0]);
    }
    return state;
}

} // namespace

// --- skipping --------------------------------------------------------------------------------------------------------

struct SceneOfMap {
    const char* name;
    u8 map;
    u32 settles; // steps after it; soon the title shows something else
    void (*begin)(StoryPlay&) = [](StoryPlay&) {};
};
// Lets GoogleTest print the scene's name instead of the bytes of the struct.
void PrintTo(const SceneOfMap& scene, std::ostream* out) { *out << scene.name; }
class SkippedScene : public testing::TestWithParam<SceneOfMap> {};

// Plays the scene to its end once, noting the frames where it could be skipped. Then it plays it
// anew for each of these, pressing START in that frame, and expects the same state at the end.
TEST_P(SkippedScene, LeavesTheSame) {
    // The longest scene allowed is 1500 frames, so ~0u never matches a frame and stands for no
    // skip.
    constexpr u32 never = ~0u, longest = 50 * 30;
    // With the variable set, each frame that can be skipped is tried, not just those where the
    // script moved on.
    const bool at_each_frame = std::getenv("KESTRUN_LONG_TESTS");
    std::vector<u32> frames; // in which the script goes on
    const auto end_of_scene = [&](u32 skipped_at) {
        StoryPlay play;
        play.start(GetParam().map);
        GetParam().begin(play);
        Ptr<u8> command;
        u32 frame = 0;
        // No script may be running in the first frames, so an index of -1 ends the loop only from
        // frame 5 on.
        for (; frame < longest && (running_script_index != -1 || frame < 5); ++frame) {
            // Compared before the step: the script has gone on if the next command is another than
            // one frame ago. In the first frame it is compared with null.
            const bool goes_on = command != next_command.value();
            command = next_command;
            play.step(1, {.held = u16(frame == skipped_at ? pad_start : 0)});
            const bool can_be_skipped = game_mode_bits.has(event_is_updated); // else START pauses the game
            // Only the unskipped run collects frames, so the list does not change while the test
            // walks through it.
            if (skipped_at == never && (goes_on || at_each_frame) && can_be_skipped) frames.push_back(frame);
        }
        EXPECT_LT(frame, longest) << "skipped at " << skipped_at;
        play.step(GetParam().settles);
        return state_of_game();
    };
    // Has to run first, as it fills the list of frames.
    const auto watched = end_of_scene(never);
    EXPECT_GE(frames.size(), 5u);
    for (const u32 frame : frames) {
        const GameState skipped = end_of_scene(frame);
        // Checked first because at() throws for a name that the watched scene lacks.
        ASSERT_EQ(skipped.values.size(), watched.values.size()) << "skipped at " << frame;
        for (const auto& [what, value] : skipped.values)
            EXPECT_EQ(value, watched.values.at(what)) << what << ", skipped at " << frame;
        for (const auto& [what, value] : skipped.places)
            EXPECT_NEAR(value, watched.places.at(what), 4) << what << ", skipped at " << frame;
    }
}
INSTANTIATE_TEST_SUITE_P(Stories, SkippedScene,
                         testing::Values(SceneOfMap{"news", 0, 90}, SceneOfMap{"title", 63, 10},
                                         SceneOfMap{"eyrie", 80, 10},
                                         SceneOfMap{"credits", 62, 10,
                                                    [](StoryPlay& play) {
                                                        // The credits follow a victory, so the falconer is
                                                        // beaten and the results are left before the script
                                                        // is watched.
                                                        play.beat_the_falconer(true);
                                                        play.leave_results();
                                                    }}),
                         [](const auto& scene) { return scene.param.name; });

// --- figures ---------------------------------------------------------------------------------------------------------

TEST_F(Scene, FindsWhoRanOnBothFeet) {
    // He is in the middle of a run when the scene begins, so a foot may be in the air. Five steps
    // later both must be within 15 units of his position's height.
    play.step(34, {.stick_y = 80});
    begin();
    play.step(5);
    const Character& player = play.player();
    for (const Bone::Number foot : {Bone::left_foot, Bone::right_foot})
        EXPECT_LT(player.joints[foot].y - player.position->y, 15);
}

TEST_F(Scene, FiguresComeActAndGo) {
    begin();
    const Character& actor = place(odo_there, 5000, 4600, 1);
    EXPECT_EQ(actor.scene_action, SceneAction::none);
    EXPECT_TRUE(actor.models) << "he is seen";
    EXPECT_EQ(event_character_slot_get(odo_there), s32(actor.index));

    // Placing an id that is already there moves the same figure instead of making a second one.
    event_character_place(odo_there, odo, 5100, 0, 4700, -1, 254, -1);
    play.step(3);
    EXPECT_NEAR(actor.position->x, 5100, 1);
    // The heading is kept within a full turn: -1 becomes 2 * pi - 1, about 5.28.
    EXPECT_NEAR(actor.heading, 2 * std::numbers::pi - 1, 0.001);

    begin_wait(EventWait::character_gone, odo_there);
    // Removal takes time. After 20 frames the script is still held, and after 40 the figure is
    // gone and his id gives slot -1.
    EXPECT_TRUE(event_character_remove(odo_there, true));
    play.step(20);
    EXPECT_TRUE(script_is_held()) << "he blinks";
    play.step(20);
    EXPECT_FALSE(script_is_held());
    EXPECT_EQ(event_character_slot_get(odo_there), -1);
}

TEST_F(Scene, FiguresComeWhereTheyWalk) {
    begin();
    // The fixed seed gives the same ways on each run, so the number of a failing way can be tried
    // again.
    std::mt19937 random(7);
    std::uniform_real_distribution<float> x(4500, 5500), z(4000, 4900);
    const Character& actor = place(odo_there, 5000, 4500);
    for (int way = 0; way < 20; ++way) {
        // Each third way has -1 as the bend's x, which no random bend can have, and so goes
        // straight to its end.
        const Point bend{way % 3 == 0 ? -1.0f : x(random), 0, z(random)}, end{x(random), 0, z(random)};
        ASSERT_TRUE(event_character_path_start(odo_there, bend.x, bend.z, end.x, end.z, way % 2));
        u32 frames = 0;
        // Gives up after 1200 frames, so that a figure who never arrives fails the test instead of
        // hanging it.
        for (; frames < 1200 && actor.scene_action == SceneAction::walks; ++frames) play.step();
        EXPECT_LT(frames, 1200u) << way;
        EXPECT_LT(plan_distance(*actor.position, end), 20) << way;
    }
}

TEST_F(Scene, FiguresMakeTheirMotionsAfterTheWalk) {
    constexpr s16 motion = 14;
    begin();
    const Character& actor = place(odo_there, 5000, 4500);
    // Holds::nothing registers the wait without stopping the script, so waits for the walk and for
    // the motion can stand side by side.
    begin_wait(EventWait::path_walked, odo_there, Holds::nothing);
    ASSERT_TRUE(event_character_path_start(odo_there, -1, 0, 5000, 4700, 0));
    play.step(3);
    // The motion goes into the high byte and the id into the low one: 14 << 8 | 1 is 3585.
    begin_wait(EventWait::character_moved, motion << 8 | odo_there, Holds::nothing);
    // A direct request is refused during the walk. The motion starts afterwards because the wait
    // above has kept it.
    EXPECT_FALSE(character_move_request(odo_there, motion, 0)) << "he still walks";
    for (u32 frames = 0; frames < 300 && actor.scene_action == SceneAction::walks; ++frames) play.step();
    EXPECT_EQ(actor.scene_action, SceneAction::makes_motion);
    EXPECT_EQ(actor.requested_animation, motion);
    play.step(120);
    // Once the motion is over the wait must have removed itself.
    EXPECT_FALSE(event_wait_find(EventWait::character_moved, odo_there));
}

TEST_F(Scene, WaitsForTheLongestWay) {
    begin();
    const Character& actor = place(odo_there, 5000, 4500);
    begin_wait(EventWait::path_walked, odo_there, Holds::nothing);
    ASSERT_TRUE(event_character_path_start(odo_there, -1, 0, 5000, 4700, 0));
    hold_script(u8(EventWait::character_moved), odo_there);
    // However high the holder's count of frames, the check below must not release the script while
    // the figure is still walking.
    script_holder->frames = 5000u;
    play.step(20);
    event_wait_check_holder();
    EXPECT_EQ(actor.scene_action, SceneAction::walks);
    EXPECT_TRUE(script_is_held());
    play.step(300);
    EXPECT_FALSE(script_is_held());
}

TEST_F(Scene, EndsWithActorsGoneAndThePlayerAsBefore) {
    const Character& player = play.player();
    // Given before the scene, so that its end has something to restore after the scene has taken
    // the weapon away.
    player.weapon = u8(Weapon::repeater);
    begin();
    place(odo_there, 5000, 4600);
    // The extra bit in the id keeps this figure when the scene ends, while the one placed without
    // it goes.
    const Character& friend_for_long = place(odo_there | stays_after_scene, 5200, 4600);
    event_character_weapon_set(scene_id_of_player, Weapon::none, false);
    special_action_run(SpecialAction::players_get_ids);
    // The end of the scene has to undo this too: his role and his height of 178 are checked
    // afterwards.
    special_action_run(SpecialAction::player_is_taken_out);
    end();
    EXPECT_EQ(game_mode_bits, mode_play | play_is_updated);
    EXPECT_EQ(player.weapon, Weapon::repeater);
    EXPECT_EQ(player.role, Character::player);
    EXPECT_EQ(player.size->y, 178);
    EXPECT_EQ(event_character_slot_get(odo_there), -1);
    EXPECT_NE(friend_for_long.role, Character::free);
}

/// On her own way she would notice where they begin and end.
TEST_F(Scene, PutsThePlayerOnAndOffStairsAndSlopes) {
    constexpr u8 yard = 0, tower = 52;
    for (const auto& [map, slanting] : {std::pair(tower, Point{4500, 140, 5130}), {yard, {5000, -50, 5100}}}) {
        SCOPED_TRACE(int(map));
        play.start(map);
        const Character& player = play.player();
        const Point start = *player.position;
        const auto put = [&](Point place) {
            // The height is given outright, 140 in the tower and -50 in the yard, because he is
            // set down there without walking.
            event_character_place(scene_id_of_player, player.kind, place.x, place.y, place.z, 0, 254, -1);
            play.step(5);
        };
        const auto notices = [&] { return player.flags.has(Character::on_stairs | Character::on_slope); };
        begin();
        put(slanting);
        EXPECT_TRUE(notices());
        put(start);
        EXPECT_FALSE(notices());
        // This time he leaves the slanting ground by the end of the scene and a marker, not by a
        // placement within it. The flags must be cleared on this way as well, and holding Z must
        // make him crouch.
        put(slanting);
        end();
        event_place_player_at_marker(0, 0);
        play.step(10, {.held = pad_z});
        EXPECT_FALSE(notices());
        EXPECT_TRUE(player.flags.has(Character::crouches));
    }
}

TEST_F(Scene, GivesPlayBackWithoutRoomForObjects) {
    begin();
    // Takes objects until none is left, so the end of the scene has to manage without a new one.
    while (object_alloc(5, 4, not_drawn)) {
    }
    end();
    EXPECT_EQ(game_mode_bits, mode_play | play_is_updated);
}

TEST_F(Scene, SpecialActionsDoWithoutWhatIsMissing) {
    begin();
    // Nobody but the player has been placed, yet each action from 0 to 65 must report success. 66
    // is the first number that is refused.
    for (s32 action = 0; action < 66; ++action) EXPECT_TRUE(special_action_run(action)) << action;
    EXPECT_FALSE(special_action_run(66));
    play.step(10);
    end();
    EXPECT_EQ(game_mode_bits, mode_play | play_is_updated);
}

/// They are unpacked from where motions lie.
TEST_F(Scene, EffectImagesLeaveFiguresTheirMotions) {
    constexpr s32 effect_images_load = 17;
    constexpr s16 motion = 14;
    begin();
    const Character& actor = place(odo_there, 5000, 4600);
    const auto make_motion = [&](bool loads) {
        EXPECT_TRUE(character_move_request(odo_there, motion, 0));
        // The motion is already under way when the images are loaded, so overwriting it would show
        // in the hands recorded next.
        play.step(10);
        if (loads) special_action_run(effect_images_load);
        std::vector<Point> hands;
        for (int frame = 0; frame < 60; ++frame) {
            play.step(1);
            hands.push_back(actor.joints[Bone::right_hand]);
        }
        // Lets the motion run out, so that the second recording starts from the same pose as the
        // first.
        play.step(120);
        return hands;
    };
    // Initialised from left to right: the undisturbed motion comes first and is the measure for
    // the other.
    const auto as_usual = make_motion(false), while_loading = make_motion(true);
    for (size_t frame = 0; frame < as_usual.size(); ++frame)
        ASSERT_LT(distance_between(as_usual[frame], while_loading[frame]), 5) << frame;
}

// --- views -----------------------------------------------------------------------------------------------------------

TEST_F(Scene, ShowsItsViews) {
    begin();
    ASSERT_TRUE(view_set_goals(1, 5000, 200, 4000, 5000, 100, 4500));
    ASSERT_TRUE(sequence_camera_begin(1));
    play.step(2);
    EXPECT_EQ(event_eye[0].z, 4000);

    // The eye goes from x 5000 to 4700 in 30 frames. After 15 it must still be on its way, after
    // 35 exactly there.
    ASSERT_TRUE(view_eye_move(1, 0, 0, 4700, 250, 4100, 30));
    EXPECT_FALSE(view_eye_move(1, 0, 0, 0, 0, 0, 30)) << "it has just begun";
    play.step(15);
    EXPECT_GT(event_eye[0].x, 4700);
    play.step(20);
    EXPECT_FLOAT_EQ(event_eye[0].x, 4700);

    const Point eye = event_eye[0], target = event_target[0];
    // A quarter turn around the target: the eye's distance from it stays, while the eye itself has
    // to move far.
    ASSERT_TRUE(view_orbit_start(1, 0, std::numbers::pi_v<float> / 2, 0, 30));
    play.step(35);
    EXPECT_NEAR(distance_between(event_eye[0], target), distance_between(eye, target), 1);
    EXPECT_GT(distance_between(event_eye[0], eye), 300);

    // None of these numbers names a view, and 300 would not even fit into a byte. Each call must
    // refuse them.
    for (const s32 missing : {-1, 0, 5, 10, 300}) {
        EXPECT_FALSE(sequence_camera_begin(missing));
        EXPECT_FALSE(view_mode_set(missing, 1));
        EXPECT_FALSE(view_orbit_start(missing, 1, 1, 1, 1));
    }
}

TEST_F(Scene, ViewsFollowFigures) {
    constexpr u8 with_target = SceneView::target_stays_with_goal | SceneView::target_follows;
    begin();
    const Character& actor = place(odo_there, 5000, 4600);
    view_set_goals(1, 4700, 200, 4200, 5000, 100, 4500);
    sequence_camera_begin(1);
    // With these flags the numbers are an offset from the figure, here 120 above him, which the
    // target reaches in 10 frames.
    ASSERT_TRUE(view_target_move(1, with_target, odo_there, 0, 120, 0, 10));
    play.step(15);
    event_character_path_start(odo_there, -1, 0, 5300, 4600, 0);
    play.step(60);
    EXPECT_NEAR(event_target[0].x, actor.position->x, 15);
    // Shows that the target went along with him from x 5000, and did not merely stay close to
    // where he began.
    EXPECT_GT(event_target[0].x, 5050);
    EXPECT_FALSE(view_eye_move(1, SceneView::eye_follows, 77, 0, 0, 0, 10)) << "nobody has this id";
    EXPECT_FALSE(view_mode_set(1, SceneView::near)) << "until it is opened anew";
    // Answers false here, yet after this call the view accepts the mode it refused one line
    // earlier.
    EXPECT_FALSE(view_open(1));
    EXPECT_TRUE(view_mode_set(1, SceneView::near));
}

TEST_F(Scene, ViewsStayWithFiguresUntilTheMachineHasCome) {
    constexpr u8 with_target = SceneView::target_stays_with_goal | SceneView::target_follows;
    begin();
    const Character& actor = place(odo_there, 5000, 4600);
    view_set_goals(1, 4700, 200, 4200, 5000, 100, 4500);
    sequence_camera_begin(1);
    play.step(2);
    ASSERT_TRUE(view_target_set(1, with_target, odo_there, 0, 120, 0));
    play.step(2);

    cradle = StagePlay::scratch<Machine>();
    *cradle->position = {5000, 500, 9000};
    // From now on the view waits for the machine, which is still far off at z 9000. Until it
    // comes, the target must go on following the figure.
    ASSERT_TRUE(view1_track_wait());
    event_character_path_start(odo_there, -1, 0, 5300, 4600, 0);
    play.step(60);
    EXPECT_GT(event_target[0].x, 5050);
    EXPECT_NEAR(event_target[0].x, actor.position->x, 15);
    // Brings the machine level with the target. The target then leaves the figure and looks 100
    // above the machine's height of 500.
    cradle->position->z = event_target[0].z;
    play.step(3);
    EXPECT_EQ(event_target[0].y, 600);
    // The global pointer must not keep pointing at the scratch machine after the test.
    cradle = null;
}

// --- the player by himself -------------------------------------------------------------------------------------------

TEST_F(Scene, PlayersGoWhereTheyAreTold) {
    play.step(90); // until he stands still
    // Hands him back to play within the scene: the mode is that of play, but he takes orders.
    event_sequence_control(SequenceControl::player_acts);
    play.step(2);
    ASSERT_EQ(game_mode_bits, mode_play | play_is_updated);
    const Character& player = play.player();
    const Point start = *player.position;
    player.heading = 0.4f;
    // The last number is how far from the goal he may stop, more for the faster gaits. The first
    // way ends where he already stands, and the last repeats the goal of the sprint, so both begin
    // at or near their end.
    const struct {
        u8 order;
        float x, z, nearest;
    } ways[]{{PlayerOrder::walks, start.x, start.z, 10},
             {PlayerOrder::walks, 4800, 4600, 10},
             {PlayerOrder::runs, 5400, 4600, 25},
             {PlayerOrder::sprints, 4700, 4200, 25},
             {PlayerOrder::walks, 4700, 4200, 25}};
    for (const auto& way : ways) {
        ASSERT_TRUE(player_event_action_set(way.x, way.z, 0, way.order, 0));
        play.step();
        // An order is refused while another is being carried out, so each way waits for
        // PlayerOrder::none before the next.
        EXPECT_FALSE(player_event_action_set(way.x, way.z, 0, way.order, 0)) << "he goes already";
        for (u32 frame = 0; frame < 400 && player.scene_action != PlayerOrder::none; ++frame) play.step();
        EXPECT_EQ(player.scene_action, PlayerOrder::none);
        EXPECT_LT(plan_distance(*player.position, {way.x, 0, way.z}), way.nearest) << way.x << ' ' << way.z;
    }

    end();
    play.step(1, {.held = pad_b}); // his arms are free before his legs
    event_sequence_control(SequenceControl::player_acts);
    play.step(2);
    ASSERT_TRUE(player_event_action_set(start.x, start.z, 0, PlayerOrder::walks, 0));
    play.step(300);
    EXPECT_LT(plan_distance(*player.position, start), 25);

    // The angle is given in degrees: 90 must end in a heading of pi / 2.
    ASSERT_TRUE(player_event_action_set(0, 0, 90, PlayerOrder::turns, 0));
    play.step(150);
    EXPECT_EQ(player.scene_action, PlayerOrder::none);
    EXPECT_NEAR(wrapped_angle(player.heading), std::numbers::pi / 2, 0.01);

    // An order that cannot be carried out has to end by itself, or he would refuse all later ones.
    ASSERT_TRUE(player_event_action_set(0, 0, 0, PlayerOrder::backs_to_wall, 0));
    play.step(200);
    EXPECT_EQ(player.scene_action, PlayerOrder::none) << "there is no wall";
    EXPECT_FALSE(player_event_action_set(0, 0, 0, PlayerOrder::makes_motion, 0));
    EXPECT_FALSE(player_event_action_set(0, 0, 0, 7, 0));
    end();
    EXPECT_FALSE(event_camera_on);
}
