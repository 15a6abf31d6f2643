/// The player as he is played: through the pad, on the sample's maps, with camera and all.
#include "cartridge/maps/maps.hpp"
#include "game/camera/camera.hpp"
#include "game/characters/hit_reactions.hpp"
#include "game/characters/model_data.hpp"
#include "game/characters/stances.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/math/random.hpp"
#include "game/player/blows.hpp"
#include "game/player/gait.hpp"
#include "game/player/player_update.hpp"
#include "game/player/states.hpp"
#include "game/stage/options.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/sweeps.hpp"
#include "game/world/zones.hpp"
#include "tests/support/near_view.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

using namespace game;

namespace {

constexpr float pi = std::numbers::pi_v<float>;
constexpr u8 yard = 0, hall = 16;

/// Nothing but maps, and her.
struct Play : StagePlay {
    Play() { leave_out_stories(); }
};

/// A stretch of a walk.
struct Leg {
    u32 steps;
    HeldPad pad;
};
constexpr HeldPad nothing, walk{.stick_y = 28}, run{.stick_y = 80};

// The const doesn't protect the record: tests assign to its fields through this reference and
// thereby change the game's own player.
const Character& her() { return StagePlay::player(); }

/// Whether a place lies over a map's floors, or in a doorway, and not in what stands on them. No floor here has a room
/// below it.
bool is_within_walls(const cartridge::MapPlan& plan, const std::vector<cartridge::MapPlan::Ground>& grounds,
                     Point place) {
    // A positive margin widens the plot and a negative one narrows it. For a plot from 0 to 100, a
    // margin of 1 accepts 100.5, while -1 refuses 99.5.
    const auto holds = [&](const cartridge::Plot& plot, float margin) {
        return place.x > float(plot.left) - margin && place.x < float(plot.right) + margin &&
               place.z > float(plot.top) - margin && place.z < float(plot.bottom) + margin;
    };
    // The floor's height is asked for at the place itself, so a slope is judged where the place is
    // and not by one height for the whole plot.
    const auto lies_under = [&](const auto& ground) {
        return holds(ground.plot, -1) && place.y < float(plan.height_at(ground.floor, int(place.x), int(place.z)));
    };
    // Grounds are widened, so that a place right on the seam of two plots isn't lost between them.
    // Blocks and the test for lying under a floor are narrowed, so that merely touching a side
    // doesn't count as being inside.
    return std::ranges::any_of(grounds, [&](const auto& ground) { return holds(ground.plot, 1); }) &&
           std::ranges::none_of(grounds, lies_under) &&
           std::ranges::none_of(plan.blocks, [&](const cartridge::MapPlan::Block& block) {
               // A block's height is counted from the floor it stands on, so one of 50 on a floor
               // at 100 reaches up to 150.
               return holds(block.plot, -1) && place.y < float(plan.floors[size_t(block.floor)].height + block.height);
           });
}

/// What makes up a place in a walk, to the last bit.
std::vector<u32> whereabouts() {
    // Four points and the heading make 13 words. Comparing bits rather than floats is stricter: 0
    // and -0 differ, while a NaN equals itself.
    std::vector<u32> words;
    const auto add = [&](const Point point) {
        for (const float value : {point.x, point.y, point.z}) words.push_back(std::bit_cast<u32>(value));
    };
    add(*her().position);
    add(her().joints[Bone::right_hand]);
    add(*cameras[0]->position);
    add(*cameras[0]->target);
    words.push_back(std::bit_cast<u32>(float(her().heading)));
    return words;
}

} // namespace

// --- walking ---------------------------------------------------------------------------------------------------------

TEST(Player, WalksWhereTheStickPoints) {
    Play play;
    const struct {
        const char* name;
        HeldPad pad;
        float heading;     // the camera looks along +z
        float least, most; // way in a second
    } cases[]{
        {"ahead, slowly", walk, 0, 80, 110},
        {"ahead, at a run", run, 0, 300, 340},
        {"to the left", {.stick_x = -80}, pi / 2, 230, 340},
        {"to the right", {.stick_x = 80}, -pi / 2, 230, 340},
        {"crouched", {.held = pad_z, .stick_y = 80}, 0, 80, 110},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        play.start(yard);
        // A second at rest, since 30 steps make one, lets her settle before anything is measured.
        play.step(30);
        const Point before = *her().position;
        play.step(25, c.pad);
        const Point after = *her().position;
        // The x difference goes first because a heading of 0 is +z and a quarter turn is +x, which
        // is to the left here. Wrapping keeps a small deviation small, even where the two angles
        // lie a whole turn apart.
        const float way = wrapped_angle(std::atan2(after.x - before.x, after.z - before.z) - c.heading);
        EXPECT_LT(std::abs(way), 0.35f) << "and a bit more, since the camera follows";
        // These ten steps are left out of the distance, which is taken over the 30 after them and
        // so is the way of one second.
        play.step(10, c.pad);
        const Point start = *her().position;
        play.step(30, c.pad);
        const float distance = plan_distance(start, *her().position);
        EXPECT_GE(distance, c.least);
        EXPECT_LE(distance, c.most);
        // Only the last case holds pad_z, so this also asks that the others leave her upright.
        EXPECT_EQ(her().flags.has(Character::crouches), c.pad.held == pad_z);
        EXPECT_EQ(her().detail, 1) << "or her figure would change before the eye";
        // Nothing is held now, so she has a second to come to rest and, in the last case, to get
        // up.
        play.step(30);
        EXPECT_EQ(her().state, PlayerState::stands);
    }
}

TEST(Player, GoesDownAndUpTheSlopesOfTheMoat) {
    Play play;
    play.start(yard);
    // Starts at 0, the height of the yard, so only what lies deeper changes it. The depth has to
    // be noted in every step, because she is up on the far side again when the run ends.
    float lowest = 0;
    for (int i = 0; i < 180; ++i) {
        play.step(1, run);
        lowest = std::min(lowest, float(her().position->y));
    }
    EXPECT_EQ(lowest, -100);
    EXPECT_EQ(her().position->y, 0);
    EXPECT_GT(her().position->z, 5850);
}

TEST(Player, IsStoppedByWalls) {
    Play play;
    for (const HeldPad pad : {walk, run}) {
        play.start(yard);
        // The same strength is pushed sideways first, for 25 seconds in two parts, and then ahead
        // for 20, so she has long met the walls when the last second is measured.
        play.step(5 * 30, {.stick_x = pad.stick_y}); // far to the right, and then on
        play.step(20 * 30, {.stick_x = pad.stick_y});
        play.step(20 * 30, pad);
        const Point stopped = *her().position;
        play.step(30, pad);
        EXPECT_LT(plan_distance(stopped, *her().position), 400);
        const Local<s16> zone;
        // It has to find a zone at her place and area, otherwise she would have got out of the
        // map's floors.
        EXPECT_TRUE(group_records_collect(her().position, her().area, zone, true));
    }
}

/// From a press to the first figure that stands otherwise than without it. The picture of it is drawn with the next
/// step.
TEST(Player, AnswersAsFastAsTheGameDoes) {
    // Plays the same eight steps twice, first without the pad and then with it, and counts up to
    // the first step whose whereabouts differ. If the first two agree and the third doesn't,
    // mismatch stops at index 2 and the answer is 3. Eight equal steps would give 9.
    const auto steps_to_answer = [](HeldPad pad) {
        std::vector<std::vector<u32>> frames[2];
        for (int presses = 0; presses < 2; ++presses) {
            // Each pass gets a Play of its own, so that both begin alike and the pad is the only
            // difference between them.
            Play play;
            play.start(yard);
            play.step(40);
            for (int i = 0; i < 8; ++i) {
                play.step(1, presses ? pad : nothing);
                frames[presses].push_back(whereabouts());
            }
        }
        return std::ranges::mismatch(frames[0], frames[1]).in1 - frames[0].begin() + 1;
    };
    EXPECT_EQ(steps_to_answer(run), 3) << "the stick counts from its third frame on";
    EXPECT_EQ(steps_to_answer({.held = pad_z}), 1);
}

/// Her first step may go anywhere: she turns in it as a whole, and no part of her goes round by itself.
/// KESTRUN_PICTURES=1 shows it.
TEST(Player, StaysWholeWhicheverWaySheTurns) {
    constexpr int directions = 8;
    Play play;
    play.start(yard);
    std::optional<GameScreen> screen;
    // Without the variable no screen is made, and the test checks the joints alone.
    if (std::getenv("KESTRUN_PICTURES")) screen.emplace().start();
    // Steps 20 to 43 of each turn are filmed, which makes 24 pictures.
    PictureSheet film(24);
    for (const u16 held : {u16(0), u16(pad_z)}) { // running, and crouched
        // Begins at 1, since 0 eighths would be no turn at all.
        for (int turn = 1; turn < directions; ++turn) {
            SCOPED_TRACE(testing::Message() << turn << " eighths to the right, holding " << held);
            *her().position = {5000, 0, 4400};
            her().flags |= Character::was_put_elsewhere;
            for (int step = 0; step < 44; ++step) {
                // She goes straight ahead for 20 steps and then the new way for 24. Sine goes to x
                // and cosine to y, so 0 pushes ahead, and two eighths give the stick 80 and 0,
                // which is right.
                const float way = step < 20 ? 0 : float(turn) * 2 * pi / directions;
                play.step(1, {held, s8(80 * std::sin(way)), s8(80 * std::cos(way))});
                ASSERT_LT(std::abs(hip_turn(her())), 0.15f) << "in step " << step;
                // Measured as height and not as length, so it shrinks when she bends over.
                // Crouched she may bend further, hence 20 instead of 45.
                const float back = her().joints[Bone::head].y - her().joints[Bone::waist].y;
                ASSERT_GT(back, held ? 20 : 45) << "in step " << step;
                if (screen && step >= 20) film.add(view_beside(*screen, her(), {-450, 60, 300}));
            }
        }
    }
    if (screen) save_picture(film.sheet(), "turns.png");
}

/// Whatever way he looks: a direction may be told as 0 or as a whole turn.
TEST(Player, MakesNoPirouetteAfterAShortStep) {
    // Eight ways of looking, eight of pushing and three lengths of push make 192 short walks, each
    // from a fresh start.
    constexpr int directions = 8;
    Play play;
    for (int looks = 0; looks < directions; ++looks)
        for (int way = 0; way < directions; ++way)
            for (const int frames : {3, 6, 12}) {
                SCOPED_TRACE(testing::Message() << looks << " eighths round, then " << way << " for " << frames);
                play.start(yard);
                play.step(30);
                const float start = float(looks) * 2 * pi / directions, push = float(way) * 2 * pi / directions;
                // Written straight into her record, so that she looks that way without having
                // turned there.
                her().heading = start;
                float turned = 0;
                for (int step = 0; step < 40; ++step) {
                    const float before = her().heading;
                    // Once the push is over the stick rests, and the remaining steps show whether
                    // she goes on turning.
                    const s8 strength = step < frames ? 80 : 0;
                    play.step(1, {.stick_x = s8(strength * std::sin(push)), .stick_y = s8(strength * std::cos(push))});
                    // Wrapped, so that passing the whole turn counts as the small step it is: from
                    // 6.2 to 0.1 is 0.18 and not 6.1.
                    turned += std::abs(wrapped_angle(her().heading - before));
                }
                // Compares all she turned with the shortest way between first and last heading. A
                // quarter turn may add up to 1.57 and 0.3 more; made the long way round it would
                // come to 4.71 and fail.
                EXPECT_LT(turned, std::abs(wrapped_angle(her().heading - start)) + 0.3f);
            }
}

/// Whoever aims before a sharp turn has begun doesn't make it afterwards.
TEST(Player, ForgetsASharpTurnWhenSheAims) {
    Play play;
    play.start(yard);
    // The turn is prepared by running ahead and then pulling the stick right back for two steps.
    // Aiming for a second follows, and only then is she pushed to the right and watched.
    play.step(40, run);
    play.step(2, {.stick_y = -80});
    play.step(30, {.held = pad_r});
    for (int step = 0; step < 40; ++step) {
        const float before = her().heading;
        play.step(1, {.stick_x = 80});
        // The limit is for a single step and in radians, so she may well turn further than that
        // over all 40.
        EXPECT_LT(std::abs(wrapped_angle(her().heading - before)), 1) << "in step " << step;
    }
}

// --- whole walks -----------------------------------------------------------------------------------------------------

TEST(Player, WalksTheSameWayEveryTime) {
    // The legs add up to 1800 steps, a minute of play, and so do those through the hall.
    const std::vector<Leg> through_yard{{20, nothing},
                                        {120, run},
                                        {60, {.stick_x = 60, .stick_y = 50}},
                                        {90, walk},
                                        {200, run},
                                        {40, {.held = pad_z}},
                                        {90, {.stick_x = -70}},
                                        {300, run},
                                        {80, {.stick_y = -80}},
                                        {60, {.held = pad_c_left, .stick_y = 60}},
                                        {300, {.stick_x = 20, .stick_y = 70}},
                                        {440, walk}};
    const std::vector<Leg> through_hall{{200, run},
                                        {100, {.stick_x = -80}},
                                        {300, {.stick_x = -30, .stick_y = -70}},
                                        {60, {.held = pad_z, .stick_y = 50}},
                                        {240, {.stick_x = 80, .stick_y = 10}},
                                        {900, {.stick_x = -40, .stick_y = 60}}};
    Play play;
    // Notes the whereabouts at the end of each leg only. That is enough, as a difference within a
    // leg would have to vanish again to the last bit to stay unseen.
    const auto play_walk = [&](u8 map, const std::vector<Leg>& legs) {
        play.start(map);
        std::vector<std::vector<u32>> places;
        for (const Leg& leg : legs) {
            play.step(leg.steps, leg.pad);
            places.push_back(whereabouts());
        }
        return places;
    };
    const auto yard_once = play_walk(yard, through_yard), hall_once = play_walk(hall, through_hall);
    // The yard is walked again after the hall, and in the same Play, so anything one map leaves
    // behind for the next would show here as well.
    EXPECT_EQ(play_walk(yard, through_yard), yard_once);
    EXPECT_EQ(play_walk(hall, through_hall), hall_once);
    // Without this, a walk in which nothing moved would pass as the same every time.
    EXPECT_NE(yard_once.front(), yard_once.back());
}

/// Guards don't do the same each time, but she gets there.
TEST(Player, ClimbsInTheDemonstrations) {
    // The height is where she must stand after that many steps: at 160 after 440 of them in the
    // hall, and at 560 after 330 in map 52.
    const struct {
        u8 map;
        u32 steps;
        float height;
    } cases[]{{hall, 440, 160}, {52, 330, 560}};
    // A plain StagePlay, so the stories aren't left out as they are in the other tests.
    StagePlay play;
    for (const auto& c : cases)
        for (u32 seed = 1; seed <= 8; ++seed) {
            SCOPED_TRACE(testing::Message() << "map " << int(c.map) << ", seed " << seed);
            title_start();
            start_demo_map(c.map);
            // Eight seeds give the guards different chances, while the height she climbs to must
            // come out the same for each.
            random_seed = seed;
            game_mode_bits = mode_play | play_is_updated;
            game_mode_request = enter_stage;
            play.step(c.steps);
            EXPECT_EQ(demo_state, DemoState::playing);
            EXPECT_EQ(her().position->y, c.height);
            // Fills up to 800 steps in either case: 360 more in the hall, 470 in the other map.
            play.step(800 - c.steps);
            EXPECT_GT(her().health, 50);
        }
    // The demonstration is kept in globals of the game and not in play, so they are put back by
    // hand for whatever runs next.
    demo_controls_restore();
    demo_counter = 0;
    demo_state = DemoState::none;
}

TEST(Player, NeverLeavesTheFloorNorHisCameraTheRoom) {
    // It only matters that the variable is set. Even a value of 0 makes the test long.
    const bool is_long = std::getenv("KESTRUN_LONG_TESTS");
    Play play;
    // A fixed seed, and a generator whose numbers the standard lays down, so a failing walk can be
    // found again by its index. A draw added or left out changes all that follow.
    std::mt19937 random(7);
    int looks = 0, looks_through_walls = 0;
    std::string last_such_look;
    for (const u8 map : {yard, hall}) {
        const cartridge::MapPlan plan = cartridge::map_plan(map);
        const auto grounds = plan.grounds();
        play.start(map);
        // The map isn't started again between walks: each begins where the one before ended, which
        // takes her further from the entrance.
        for (int i = 0; i < (is_long ? 20'000 : 500); ++i) {
            // The remainder runs from 0 to 160, so the stick gets -80 to 80. The generator's
            // numbers are unsigned, and the cast to s8 brings back the sign of the difference. She
            // crouches in about one walk of four.
            const HeldPad pad{.held = u16(random() % 4 == 0 ? pad_z : 0),
                              .stick_x = s8(random() % 161 - 80),
                              .stick_y = s8(random() % 161 - 80)};
            for (int part = 0; part < 10; ++part) {
                // About one part in eight lets go of everything, so stops and new starts come in
                // the middle of walks. Ten parts of six steps make two seconds a walk.
                play.step(6, random() % 8 == 0 ? nothing : pad);
                const Point place = *her().position;
                const Local<s16> zone;
                // One infinite or undefined value spoils the whole sum, so a single test covers
                // all four.
                ASSERT_TRUE(std::isfinite(place.x + place.y + place.z + her().heading));
                ASSERT_TRUE(group_records_collect(her().position, her().area, zone, true))
                    << "lost in walk " << i << " of map " << int(map) << " at " << place.x << ' ' << place.y << ' '
                    << place.z;
                // Goes by the numbers of the states, so whoever renumbers them changes what passes
                // here.
                ASSERT_LE(her().state, PlayerState::moves);
                const Point eye = player_eye[0];
                const auto where = [&] {
                    return testing::Message()
                           << "walk " << i << " of map " << int(map) << ": eye at " << eye.x << ' ' << eye.y << ' '
                           << eye.z << ", she at " << place.x << ' ' << place.y << ' ' << place.z;
                };
                ++looks;
                // Only counted, not failed at once, because the sum at the end allows for a few.
                if (!is_within_walls(plan, grounds, eye)) {
                    ++looks_through_walls;
                    last_such_look = where().GetString();
                }
                // The eye must not sit in her: it keeps more than 25 away in plan, unless it is
                // more than 25 above her head.
                EXPECT_TRUE(plan_distance(eye, place) > 25 || eye.y > her().joints[Bone::head].y + 25) << where();
            }
        }
    }
    // The division drops the remainder. The short test takes 10,000 looks and so allows none, the
    // long one takes 400,000 and allows 4.
    EXPECT_LE(looks_through_walls, looks / 100'000) << last_such_look; // for a moment, round a parapet's end
}

// --- his record ------------------------------------------------------------------------------------------------------

TEST(Player, ReadsTheStickOutsideItsMiddle) {
    Play play;
    play.start(yard);
    // A deflection of 5 still counts as the middle and 6 is read in full, without taking the
    // middle off. The y axis comes out reversed, 30 as -30, and the inverted option undoes that
    // only while she aims.
    const struct {
        s8 x, y;
        bool inverted, aims;
        float read_x, read_y;
    } cases[]{
        {5, -5, false, false, 0, 0},  {6, -6, false, false, 6, 6}, {-80, 30, false, false, -80, -30},
        {0, 30, true, false, 0, -30}, {0, 30, true, true, 0, 30},
    };
    for (const auto& c : cases) {
        options->control_options[0] = u8(c.inverted);
        // The flag would otherwise last into the next case, since the map isn't started anew for
        // each.
        her().flags.clear(Character::wants_to_aim);
        if (c.aims) her().flags |= Character::wants_to_aim;
        pad_input[0].stick_x = c.x;
        pad_input[0].stick_y = c.y;
        stick_record_update(pointer_to(her()));
        EXPECT_EQ(sticks[0].x, c.read_x);
        EXPECT_EQ(sticks[0].y, c.read_y);
        EXPECT_FLOAT_EQ(sticks[0].length, std::hypot(c.read_x, c.read_y));
        // The count of frames at rest must be 0 exactly when something was read, on whichever
        // axis.
        EXPECT_EQ(sticks[0].frames_at_rest == 0, c.read_x != 0 || c.read_y != 0);
    }
}

TEST(Player, BeginsAWalkByHowFarHeTurns) {
    Play play;
    play.start(yard);
    // The sample's first steps serve for all turns. Others turn by themselves.
    const GaitConstants& gaits = *gait_constants;
    gaits.left_bound_0 = 0.4, gaits.left_bound_1 = 1, gaits.left_bound_2 = 1.6, gaits.left_bound_3 = 2.4;
    gaits.right_bound_0 = -0.4, gaits.right_bound_1 = -1, gaits.right_bound_2 = -1.6, gaits.right_bound_3 = -2.4;
    gaits.left_own_1 = 0.5, gaits.left_own_4 = 3, gaits.right_own_2 = 1.5;
    // The gait is the number of bounds reached, plus 5 for a turn to the right, and a bound itself
    // counts as reached. So 0.39 gives 0 and 0.4 gives 1, while -1.6 reaches three and gives 8.
    const struct {
        float turn;
        u8 gait;
        bool other_foot;
        float own_turn = 0;
    } cases[]{{0, 0, false},        {0.39f, 0, false},  {0.4f, 1, true, 0.5f}, {1, 2, true},
              {1.6f, 3, true},      {2.4f, 4, true, 3}, {-0.1f, 5, false},     {-0.4f, 6, true},
              {-1, 7, true, -1.5f}, {-1.6f, 8, true},   {-2.4f, 9, true},      {-3, 9, true}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.turn);
        her().turn = c.turn;
        player_gait_select(pointer_to(her()));
        EXPECT_EQ(her().gait, c.gait);
        // Set as soon as one bound is reached, so only gaits 0 and 5 go without it.
        EXPECT_EQ(her().flags.has(Character::other_foot), c.other_foot);
        EXPECT_EQ(her().flags.has(Character::to_the_left), c.turn >= 0);
        EXPECT_EQ(her().turn_frames, 7);
        // What the first step turns by itself is taken off, and the rest is spread over seven
        // frames: for 0.4 that is (0.4 - 0.5) / 7, a little backwards. The constants for the right
        // are given as positive and count as negative, so -1 leaves (-1 + 1.5) / 7.
        EXPECT_FLOAT_EQ(her().turn_step, (c.turn - c.own_turn) / 7);
        EXPECT_EQ(her().requested_animation, quick_starts[c.gait]->animations[1]);
    }
}

TEST(Player, DiesWithoutHealth) {
    Play play;
    // Without the mode only a health of 0 or less is death. With it 99 is enough, since that is no
    // longer the full 100, and so is damage of 0x80 at full health.
    const struct {
        s8 health;
        u8 damage;
        bool one_hit, dies;
    } cases[]{{1, 0, false, false}, {0, 0, false, true},   {-5, 0, false, true},
              {99, 0, true, true},  {100, 0, true, false}, {100, 0x80, true, true}};
    for (const auto& c : cases) {
        play.start(yard);
        // Set after the start and not cleared in this loop, so the cases without it stand first.
        if (c.one_hit) player_mode_bits |= one_hit_mode;
        her().health = c.health;
        her().damage = c.damage;
        play.step(1);
        EXPECT_EQ(her().state == PlayerState::is_dead, c.dies) << int(c.health);
        EXPECT_EQ(her().presence == Body::gone, c.dies);
    }
}

TEST(Player, BlinksAfterAHitUntilItCountsAgain) {
    Play play;
    play.start(yard);
    her().presence = u16(Body::hit);
    // The timer covers the 20 steps of the loop. She is hidden in half of them and still counts as
    // hit in the last; the step after that makes her normal and visible.
    her().hit_timer = 20;
    int hidden = 0;
    for (int i = 0; i < 20; ++i) {
        play.step(1);
        hidden += her().flags.has(Character::hidden);
        EXPECT_EQ(her().presence, Body::hit);
    }
    EXPECT_EQ(hidden, 10);
    play.step(1);
    EXPECT_EQ(her().presence, Body::normal);
    EXPECT_FALSE(her().flags.has(Character::hidden));
}

TEST(Player, LosesATargetThatIsFarOrGone) {
    Play play;
    // The limit is included: 150 holds the target and 151 loses it. The last two lie within reach
    // and are lost for their health or their role.
    const struct {
        const char* name;
        float distance;
        s8 health;
        s16 role;
        bool stays;
    } cases[]{{"near", 150, 100, Character::enemy, true},
              {"far", 151, 100, Character::enemy, false},
              {"dead", 100, 0, Character::enemy, false},
              {"gone", 100, 50, Character::free, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        play.start(yard);
        // Borrows a slot of the characters and sets it off along z alone, so the distance given is
        // the true one.
        const Character& target = characters[7];
        const Point place = *her().position;
        *target.position = {place.x, place.y, place.z + c.distance};
        target.health = c.health;
        target.role = c.role;
        locked_targets[0] = pointer_to(target);
        play.step(1);
        EXPECT_EQ(bool(locked_targets[0]), c.stays);
        // Gives the borrowed slot back, so it doesn't stand about as an enemy in the next case.
        target.role = s16(Character::free);
    }
}

TEST(Player, CarriesHealthWeaponAndRoundsToTheNextMap) {
    Play play;
    play.start(yard);
    EXPECT_EQ(her().hand_gun_rounds, 8);
    // Written to the progress and not to her record, because that is where the next map must take
    // them from.
    stage_progress->health = 31;
    stage_progress->weapon = Weapon::repeater;
    stage_progress->repeater_rounds = 12;
    play.go_to(hall, 0);
    EXPECT_EQ(her().health, 31);
    EXPECT_EQ(her().weapon, Weapon::repeater);
    EXPECT_EQ(her().repeater_rounds, 12);
    play.step(60);
    EXPECT_EQ(her().state, PlayerState::stands);
}

/// Who dies with one weapon may have had another one at the checkpoint.
TEST(Player, IsAsQuietAsTheWeaponSheComesBackWith) {
    Play play;
    play.start(yard);
    for (const u8 weapon : {Weapon::quiet_gun, Weapon::hand_gun}) {
        const bool is_quiet = weapon == Weapon::quiet_gun;
        stage_progress->weapon = weapon;
        // Set to the opposite of what is expected, so the test passes only if the new map works
        // the flag out from the weapon.
        if (is_quiet) her().intents.clear(Character::has_quiet_gun);
        else her().intents |= Character::has_quiet_gun;
        play.go_to(hall, 0);
        EXPECT_EQ(her().intents.has(Character::has_quiet_gun), is_quiet);
    }
}

TEST(Player, IsHitWhereSheIs) {
    Play play;
    play.start(yard);
    // Sends a level line through her along x at the given height, from 200 on one side to 200 on
    // the other, hence the length of 400.
    const auto is_hit = [](float height) {
        const Local<Vector> from, to, place;
        const Local<float> distance;
        const Point foot = *her().position;
        *from = {foot.x - 200, foot.y + height, foot.z};
        *to = {foot.x + 200, foot.y + height, foot.z};
        return sweep_test_character(player_records[0], from, to, place, 400, distance, 0);
    };
    // Taken once while she stands and kept as a height above her feet, so the later lines go where
    // her head was and not where it is.
    const float head = her().joints[Bone::head].y - her().position->y;
    EXPECT_TRUE(is_hit(head));
    play.step(30, {.held = pad_z});
    EXPECT_FALSE(is_hit(head)) << "she crouches";
    play.step(40);
    EXPECT_TRUE(is_hit(head)) << "she stands again";
}

// --- matches ---------------------------------------------------------------------------------------------------------

namespace {

// Puts down who plays before the map starts, since the start must find it. A player's entries lie
// three apart, so the third player's kind goes to index 6, and place 0 picks the first of the
// three.
void start_match(Play& play, std::initializer_list<u8> kinds) {
    s32 player = 0;
    for (const u8 kind : kinds) {
        match_settings->rosters_loaded[3 * player] = kind;
        match_settings->roster_places[player++] = 0;
    }
    play.start(yard, u32(kinds.size()));
}

} // namespace

TEST(Player, BringsToAMatchWhatHisKindHas) {
    Play play;
    match_flags = u8(in_teams);
    // One bit for each player, the lowest for the first: players 1 and 2 are in team 1, players 0
    // and 3 in team 0.
    match_settings->teams = u8(0b0110);
    start_match(play, {CharacterKind::brings_repeater, CharacterKind::brings_scatter_gun,
                       CharacterKind::cloaked_opponent, CharacterKind::player});
    const struct {
        u8 weapon;
        bool own_animations;
        u8 team;
    } players[]{{Weapon::repeater, false, 0},
                {Weapon::scatter_gun, false, 1},
                {Weapon::swept_gun, true, 1},
                {Weapon::hand_gun, false, 0}};
    for (u32 i = 0; i < 4; ++i) {
        const Character& player = play.player(i);
        EXPECT_EQ(player.weapon, players[i].weapon);
        EXPECT_EQ(player.flags.has(Character::has_own_animations), players[i].own_animations);
        EXPECT_EQ(player_teams[i], players[i].team);
        EXPECT_EQ(player.health, 100);
        EXPECT_TRUE(cameras[i]);
    }
}

/// A cartridge needn't say what follows each fall of those who have animations of their own.
TEST(Player, StandsAsHisKindAfterAFallThatNothingFollows) {
    Play play;
    start_match(play, {CharacterKind::player, CharacterKind::burning_opponent});
    const Character& burning = play.player(1);
    // Tables for opponents begin with the first of them, so the kind has to be counted from there.
    constexpr s32 kind = CharacterKind::burning_opponent - CharacterKind::first_opponent;
    constexpr s16 stands = 1, after_fall = 16;
    standing->by_kind[kind] = stands;
    opponents_after_blow[kind] = after_fall;
    burning.weapon = u8(Weapon::hand_gun);
    for (const bool is_followed : {true, false}) {
        // The first recovery is made to match the animation she is in, and then none at all. With
        // a match the table for after a blow decides, without one she takes the stance of her
        // kind.
        recoveries[0].ended = is_followed ? burning.upper_animation.value() : s16(-1);
        // The handler is called by itself here, without a step of the game, so the end of the
        // animation must be told to it in each pass.
        burning.flags |= Character::ended;
        recovery_state_handler(pointer_to(burning));
        EXPECT_EQ(burning.requested_animation, is_followed ? after_fall : stands);
    }
}

TEST(Player, ReturnsToAMatchThatGoesByPoints) {
    Play play;
    match_flags = u8(by_score);
    start_match(play, {CharacterKind::player, CharacterKind::player, CharacterKind::player});
    const Point start = *her().position;
    play.step(90, run);
    // She has to be well away from her start, or coming back to it would prove nothing.
    EXPECT_GT(plan_distance(*her().position, start), 500);
    her().health = -3;
    // Still dead after 89 steps and back after 4 more, so the return is pinned down to a few
    // frames. The stick is held meanwhile and mustn't move her; a health of -3 is brought up to 0.
    play.step(89, run);
    EXPECT_EQ(her().state, PlayerState::is_dead);
    EXPECT_EQ(her().health, 0);
    play.step(4);
    EXPECT_EQ(her().health, 100);
    EXPECT_EQ(her().state, PlayerState::stands);
    EXPECT_LT(plan_distance(*her().position, start), 5);
    EXPECT_EQ(her().presence, Body::hit) << "for a moment";
    // The return counts as a hit for a while, and these steps let it run out.
    play.step(80);
    EXPECT_EQ(her().presence, Body::normal);
}

TEST(Player, ReturnsWithWhatBelongsToHisFigure) {
    Play play;
    match_flags = u8(by_score);
    start_match(play, {CharacterKind::player, CharacterKind::burning_opponent, CharacterKind::player});
    const Character &common = play.player(0), &burning = play.player(1);
    // Kept from before the death, to see that she comes back with the same slot; -1 would mean
    // that she had none to lose.
    const s8 strips = burning.strip_slot;
    ASSERT_NE(strips, -1);
    // Not what this kind starts with, so the hand gun afterwards shows that the weapon was given
    // anew. The burning one must get back the flame thrower instead.
    common.weapon = u8(Weapon::repeater);
    common.health = burning.health = 0;
    play.step(2);
    ASSERT_EQ(burning.state, PlayerState::is_dead);
    play.step(92);
    ASSERT_EQ(burning.health, 100);
    EXPECT_EQ(common.weapon, Weapon::hand_gun);
    EXPECT_EQ(burning.weapon, Weapon::flame_thrower);
    EXPECT_TRUE(burning.flags.has(Character::has_own_animations));
    EXPECT_EQ(burning.strip_slot, strips) << "or his joints gape";
}
