/// What a player does besides walking: aims, fires, reloads, strikes, leans at walls, opens, takes and throws. All of
/// it by buttons, on the sample's maps.
#include "cartridge/points.hpp"
#include "game/camera/camera.hpp"
#include "game/characters/damage.hpp"
#include "game/effects/rings.hpp"
#include "game/events/places.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "game/math/plan_geometry.hpp"
#include "game/player/action_button.hpp"
#include "game/player/aiming.hpp"
#include "game/player/reloading.hpp"
#include "game/player/states.hpp"
#include "game/player/targets.hpp"
#include "game/props/pickups.hpp"
#include "game/scenes/actors.hpp"
#include "game/scenes/player_orders.hpp"
#include "game/stage/progress.hpp"
#include "game/two_d/fade.hpp"
#include "game/upward_calls.hpp"
#include "game/weapons/blasts.hpp"
#include "game/weapons/hand/casings.hpp"
#include "game/weapons/hand/muzzle_flash.hpp"
#include "game/weapons/rockets.hpp"
#include "game/weapons/shots.hpp"
#include "game/world/character_states.hpp"
#include "game/world/things.hpp"
#include "game/world/zones.hpp"
#include "tests/support/sanitizers.hpp"
#include "tests/support/stage_play.hpp"
#include "tests/support/steering.hpp"

#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <numbers>
#include <random>
#include <set>

using namespace game;

namespace {

constexpr float pi = std::numbers::pi_v<float>;
constexpr u8 training = 81;
// Button A alone acts, and together with R it fires. So fire holds pad_r too, and a test that goes
// from act to fire, or back, has to release A in between to make a new press.
constexpr HeldPad nothing, aim{.held = pad_r}, fire{.held = pad_r | pad_a}, act{.held = pad_a},
    change{.held = pad_c_up}, reload{.held = pad_b};

// The tests write her fields through this const reference, as start_at does with heading and
// flags. Const here protects the reference, not what the record holds.
const Character& her() { return StagePlay::player(); }

// Counts the objects that are updated by this function. Tests compare such counts before and after
// a step to see whether a shot, a flash or a casing was made.
size_t count(Callback<void(Ptr<ObjectSlot>)> update) { return all(update).size(); }

/// Somebody with her figure and weapon who stands still.
const Character& put_enemy(Point place) {
    // There is one such enemy at a time: a second call takes the same entry of characters and
    // overwrites it.
    const Character& enemy = characters[7];
    // The copy has to come first, as it overwrites the whole entry. What sets him apart from her,
    // such as place, role, health, slot and state, is written over it afterwards.
    copy(pointer_to(enemy), pointer_to(her()));
    *enemy.position = place;
    *enemy.hip = {place.x, place.y + 92, place.z};
    enemy.role = s16(Character::enemy);
    enemy.health = 20;
    enemy.index = 7;
    // His slot gets not_updated as its update, so nothing makes him walk, turn or shoot by
    // himself. Slot and record have to point at each other, and both carry a role that says enemy.
    enemy.slot = object_alloc(1, not_updated, 2);
    enemy.slot->record = pointer_to(enemy).as<ObjectRecord>();
    enemy.slot->role = enemy_role;
    enemy.state = s16(EnemyState::guards);
    return enemy;
}

// The base starts maps and steps frames. This adds the ways to put her somewhere and to wait for
// something, which nearly all tests below are made of.
struct Play : StagePlay {
    Play() { leave_out_stories(); }

    // Ten frames have passed when this returns. The first five let the map begin with her in it,
    // and the other five let her settle at the new place, so that her zone is known before a test
    // looks at it or presses a button.
    void start_at(u8 map, Point place, float heading) {
        start(map);
        step(5);
        *her().position = place;
        her().heading = heading;
        her().flags |= Character::was_put_elsewhere;
        // No zone is carried over from where the map had put her, which may be far from the new
        // place.
        her().old_zone = -1;
        step(5);
    }
    /// Steps until a condition holds. Returns how many it took, or -1.
    int until(auto condition, HeldPad pad = {}, int most = 150) {
        // The condition is asked before each step, so one that holds already gives 0 and takes no
        // frame. With most at 4 it is asked after 0, 1, 2, 3 and 4 steps. Callers compare with >=
        // 0, since 0 is a success.
        for (int i = 0; i <= most; ++i) {
            if (condition()) return i;
            step(1, pad);
        }
        return -1;
    }
    // True at once, without a step, when she is in that state already. Who waits for her to come
    // back to stands must first have seen her leave it, or the wait proves nothing.
    bool comes_to(s16 state, HeldPad pad = {}, int most = 150) {
        return until([&] { return her().state == state; }, pad, most) >= 0;
    }
    // It returns nothing because ASSERT_TRUE needs a void function. A failure leaves this function
    // but not the test that called it.
    void raise_weapon() {
        ASSERT_TRUE(comes_to(PlayerState::aims, aim));
        // A few more frames with the button held let the aim settle after the state has been
        // reached.
        step(4, aim);
    }
};

} // namespace

// --- his states ------------------------------------------------------------------------------------------------------

/// Crouched, running, and then the action button: as the training says.
TEST(PlayerActions, RollHeadOverHeels) {
    Play play;
    play.start_at(training, {5000, 0, 4600}, 0);
    play.step(15, {.held = pad_z});
    play.step(15, {.held = pad_z, .stick_y = 80});
    const float start = her().position->z;
    // A roll has no state of its own: she stays in moves, as the table of actions below says too.
    // It is the flag may_not_aim that tells when it lasts and when it is over.
    play.step(2, {.held = pad_z | pad_a, .stick_y = 80});
    float head_below_hip = 0;
    // The condition does two things: it measures in each frame how far the head is below the hip,
    // and keeps the greatest depth, and it ends the wait when the flag is gone. If no roll began,
    // the wait gives 0, and the check for more than 15 frames fails.
    const int lasts = play.until(
        [&] {
            head_below_hip = std::max(head_below_hip, her().hip->y - her().joints[Bone::head].y);
            return !her().flags.has(Character::may_not_aim);
        },
        {.held = pad_z, .stick_y = 80});
    EXPECT_GT(lasts, 15);
    EXPECT_GT(head_below_hip, 30);
    // Only the distance counts here, so the sign of the way along z is dropped.
    EXPECT_GT(std::abs(her().position->z - start), 150);
}

/// A second press at the edge ends the roll with a drop.
TEST(PlayerActions, AimBelowALedgeToWhichTheyRolled) {
    constexpr u8 hall = 16;
    Play play;
    play.start_at(hall, {4100, 160, 4600}, pi / 2);
    play.step(10, {.held = pad_z});
    // The stick is worked out anew for each step, because the direction toward the point changes
    // as she moves. Crouching is added to whatever buttons the caller wants.
    const auto runs = [](u16 buttons) {
        HeldPad pad = push_toward(4400, 4600);
        pad.held = u16(pad_z | buttons);
        return pad;
    };
    for (int i = 0; i < 8; ++i) play.step(1, runs(0));
    play.step(1, runs(pad_a));
    ASSERT_TRUE(her().flags.has(Character::may_not_aim));
    // The button is down in odd steps and up in even ones, so that each time it goes down it is a
    // new press. Some press then falls at the edge, wherever exactly the roll meets it. Sixty
    // steps are the limit if she never drops.
    for (int i = 0; i < 60 && her().state == PlayerState::moves; ++i) play.step(1, runs(i % 2 ? pad_a : 0));
    ASSERT_EQ(her().state, PlayerState::drops_from_ledge);
    EXPECT_TRUE(play.comes_to(PlayerState::stands));
    // The roll was cut off by the drop, so this shows that its ban on aiming doesn't outlast it.
    EXPECT_TRUE(play.comes_to(PlayerState::aims, aim));
}

namespace {

// One pad held without change for so many frames. Two entries with the same button follow each
// other as one long press, so a new press needs an entry without that button between them.
struct Press {
    HeldPad pad;
    u32 steps;
};
// One row for two tests: the first compares the states it passes through, the second uses only
// place and presses and breaks the action off in the middle. The presses end where her own motion
// may still go on, so the tests wait afterwards.
struct Action {
    const char* name;
    u8 map;
    Point place;
    float heading;
    std::vector<Press> presses;
    // Without stands, and a state that lasts for many frames is listed once.
    std::vector<s16> states; // in this order
};

/// Everything that he does on his own or with somebody, from a press to standing again.
std::vector<Action> all_actions() {
    constexpr u8 hall = 16, tower = 52;
    // The two rows at the wall differ only in x. Its ends are at 4900 and 5100, so from 5045 the
    // right one is nearer, 55 against 145, and from 4965 the left one, 65 against 135. At the gun
    // the last act makes her let go of it, as she would stay there otherwise, and the empty frame
    // before it releases the button that fired.
    return {
        {"walks", training, {4600, 0, 4600}, 0, {{{.stick_y = 80}, 20}}, {PlayerState::moves}},
        {"rolls",
         training,
         {4600, 0, 4600},
         0,
         {{{.held = pad_z, .stick_y = 80}, 30}, {{.held = pad_z | pad_a, .stick_y = 80}, 8}},
         {PlayerState::moves}},
        {"aims", training, {4600, 0, 4600}, 0, {{aim, 30}}, {PlayerState::raises_weapon, PlayerState::aims}},
        {"leans out past the right end of a wall",
         training,
         {5045, 0, 4955},
         0,
         {{act, 1}, {nothing, 30}, {aim, 60}},
         {PlayerState::turns_back_to_wall, PlayerState::leans_out, PlayerState::raises_weapon, PlayerState::aims,
          PlayerState::leans_back}},
        {"and past the left end",
         training,
         {4965, 0, 4955},
         0,
         {{act, 1}, {nothing, 30}, {aim, 60}},
         {PlayerState::turns_back_to_wall, PlayerState::leans_out, PlayerState::raises_weapon, PlayerState::aims,
          PlayerState::leans_back}},
        {"takes charges and throws one",
         training,
         {4400, 0, 5540},
         0,
         {{act, 1}, {nothing, 90}, {{.held = pad_down}, 1}},
         {PlayerState::picks_up, PlayerState::ends_reaction, PlayerState::throws}},
        {"goes through a door", hall, {4510, 0, 5630}, 0, {{act, 1}}, {PlayerState::goes_through_door}},
        {"goes to another map",
         hall,
         {5000, 0, 4380},
         pi,
         {{act, 1}, {nothing, 100}},
         {PlayerState::goes_through_door, PlayerState::comes_in}},
        {"uses a switch", hall, {5880, 0, 6200}, pi / 2, {{act, 1}}, {PlayerState::uses_thing}},
        {"and from beside it", hall, {5950, 0, 6100}, 0.3f, {{act, 1}}, {PlayerState::uses_thing}},
        {"fires a gun on its stand",
         hall,
         {5890, 0, 5000},
         -pi / 2,
         {{act, 1}, {nothing, 30}, {fire, 30}, {nothing, 1}, {act, 1}},
         {PlayerState::mans_gun}},
        {"drops from a ledge", hall, {4260, 160, 4600}, pi / 2, {{act, 1}}, {PlayerState::drops_from_ledge}},
        {"drops from the stand in the yard",
         training,
         {5540, 160, 5150},
         -pi / 2,
         {{act, 1}},
         {PlayerState::drops_from_ledge}},
        {"crawls through a hole", tower, {5100, 0, 5110}, 0, {{act, 1}}, {PlayerState::crawls_through}},
    };
}

} // namespace

// Besides the states, it looks at how far her chest turns from one frame to the next, which shows
// a jump between two animations that the states alone would hide.
TEST(PlayerActions, HaveEveryStateEnteredAndLeftByButtons) {
    Play play;
    for (const Action& c : all_actions()) {
        SCOPED_TRACE(c.name);
        play.start_at(c.map, c.place, c.heading);
        std::vector<s16> states;
        const auto chest = [] { return Point(her().bones[Bone::chest].axes[1]); }; // which way it looks
        float farthest_turn = 0;
        // Each frame is stepped alone, so that no state is missed and each turn is measured
        // between neighbours.
        const auto step = [&](HeldPad pad) {
            const Point before = chest();
            play.step(1, pad);
            // Rounding can bring the product of two unit vectors slightly above 1, where acos
            // gives no number. std::max would then keep its old value and the frame would go
            // unseen, so the product is clamped first.
            const float turn = std::acos(std::clamp(cartridge::dot(before, chest()), -1.0f, 1.0f));
            farthest_turn = std::max(farthest_turn, turn);
            const s16 state = her().state;
            // Standing is left out and repeats are merged: moves, moves, stands, moves gives a
            // single moves.
            if (state != PlayerState::stands && (states.empty() || states.back() != state)) states.push_back(state);
        };
        for (const Press& press : c.presses)
            for (u32 i = 0; i < press.steps; ++i) step(press.pad);
        // Time for the longest of the actions to end without a button.
        for (int i = 0; i < 200; ++i) step(nothing);
        EXPECT_EQ(states, c.states);
        EXPECT_LT(farthest_turn, pi / 4) << "he turns about in a frame";
        EXPECT_EQ(her().state, PlayerState::stands);
        const Point before = *her().position;
        // Standing isn't enough: she has to obey the stick again, here by walking toward the
        // player for 40 frames.
        play.step(40, {.stick_y = -80});
        EXPECT_GT(plan_distance(before, *her().position), 60) << "and walks on";
    }
}

/// In whatever frame it begins, and though a shot hits her just then. Or a script only puts her elsewhere.
TEST(PlayerActions, EndWithAScene) {
    // Stands for no scene at all. In that turn a script moves her to a marker instead.
    constexpr s32 none = -1;
    Play play;
    for (const Action& action : all_actions())
        for (const s32 scene : {s32(SequenceControl::begins), s32(SequenceControl::player_acts), none})
            for (u32 frame = 0; frame < 100; frame += 9) {
                SCOPED_TRACE(testing::Message() << action.name << ", frame " << frame << ", " << scene);
                play.start_at(action.map, action.place, action.heading);
                // Cuts the action off after so many frames. With 36 frames left, {act, 1},
                // {nothing, 30}, {aim, 60} gives 1, 30 and then 5 of the 60. What remains when the
                // presses are used up is stepped without buttons.
                u32 left = frame;
                for (const Press& press : action.presses) {
                    play.step(std::min(left, press.steps), press.pad);
                    left -= std::min(left, press.steps);
                }
                play.step(left);
                if (scene == none) event_place_player_at_marker(0, 0);
                else her().damage = 4, event_sequence_control(scene);
                play.step(20);
                // She is looked at while the scene still runs, since an action that was cut off on
                // a ledge or at a door could leave her without a floor.
                EXPECT_FALSE(her().flags.has(Character::in_the_air)) << "no wall would hold her";
                // Only a scene that was begun is ended. A move to a marker has nothing to end.
                if (scene != none) event_sequence_control(SequenceControl::ends);
                play.step(30);
                EXPECT_EQ(her().state, PlayerState::stands);
                EXPECT_EQ(her().health, 100);
                EXPECT_GT(her().size->x, 0);
                // Her height is compared with the floor of the zone she is said to be in, so a
                // zone left over from before the move would show here too.
                EXPECT_NEAR(her().position->y, zone_floor(her().zone, her().position), 1);
                for (const Bone::Number foot : {Bone::left_foot, Bone::right_foot})
                    EXPECT_LT(her().joints[foot].y - her().position->y, 15) << "she stands on both feet";
                EXPECT_TRUE(play.comes_to(PlayerState::aims, aim));
                // Taken after she has aimed, and compared after 40 frames without buttons. The
                // cosine makes full turns of no account, and 0.9 allows about 26 degrees.
                const float heading = her().heading;
                play.step(40);
                EXPECT_GT(std::cos(her().heading - heading), 0.9f) << "she turns back to no wall";
                EXPECT_EQ(screen_fade->level, 0);
                EXPECT_FALSE(her().intents.has(Character::leaves_map)) << "each door would darken the picture";
                EXPECT_EQ(player_view_angle, 50);
                EXPECT_EQ(count(callback<projectile_update>), 0) << "and no gun fires";
            }
}

/// Though she was turning her back to a wall, or reloaded, and her arms have something else to do now.
TEST(PlayerActions, EndWithAnOrder) {
    // The order comes 1, 8 or 40 frames after the press, so near the start of the motion and later
    // in it. Neither the wall nor the reload may hold her back from the walk.
    Play play;
    for (const HeldPad before : {act, reload})
        for (const u32 frame : {1u, 8u, 40u}) {
            SCOPED_TRACE(testing::Message() << before.held << ", frame " << frame);
            play.start_at(training, {5045, 0, 4955}, 0);
            play.step(1, before);
            play.step(frame);
            event_sequence_control(SequenceControl::player_acts);
            // The target is 200 behind her in z, away from the place where she turned her back to
            // the wall. The order is accepted only after the scene has been told that the player
            // acts.
            ASSERT_TRUE(player_event_action_set(5045, 4755, 0, PlayerOrder::walks, 0));
            // The order clears itself when it has been carried out. Its end is waited for before
            // her place is measured, or she would be on her way.
            ASSERT_GE(play.until([] { return her().scene_action == PlayerOrder::none; }), 0);
            EXPECT_LT(plan_distance(*her().position, {5045, 0, 4755}), 10);
            event_sequence_control(SequenceControl::ends);
            play.step(5);
            EXPECT_FALSE(her().flags.has(Character::at_wall));
            // With 30 steps instead of the usual 150, a reload or a lean that still held her arms
            // would show as a delay.
            EXPECT_TRUE(play.comes_to(PlayerState::aims, aim, 30));
        }
}

/// A way out opens a screen when he has forced it with his tool.
TEST(PlayerActions, ForceAWayOut) {
    constexpr u8 hall = 16;
    constexpr s16 way_out = 1;
    Play play;
    play.start_at(hall, {5880, 0, 6200}, pi / 2); // at the switch
    // The switch is found through the zone she stands in, so this has to follow start_at, whose
    // steps work that zone out. At the same place an untouched switch gives uses_thing.
    stage_zones[u32(her().zone)].object->record.as<Prop>()->told_state = way_out;
    play.step(1, act);
    EXPECT_EQ(her().state, PlayerState::leaves_by_tool);
    EXPECT_TRUE(play.comes_to(PlayerState::stands));
    EXPECT_TRUE(game_mode_bits.has(screen_is_updated));
}

/// A remedy is taken like anything else, and only by who needs it.
TEST(PlayerActions, HealHerself) {
    Play play;
    // A remedy gives 50 and stops at 100: from 49 it comes to 99, and from 80 it restores only 20.
    // At 100 the press does nothing and the remedy stays.
    const struct { s8 health, healed; } cases[]{{30, 80}, {49, 99}, {50, 100}, {80, 100}, {100, 100}};
    for (const auto& [health, healed] : cases) {
        SCOPED_TRACE(int(health));
        play.start_at(training, {4400, 0, 4460}, pi);
        her().health = health;
        play.step(1, act);
        EXPECT_EQ(her().state, health < 100 ? PlayerState::picks_up : PlayerState::stands);
        EXPECT_TRUE(play.comes_to(PlayerState::stands));
        EXPECT_EQ(her().health, healed);
        // The totals are compared with this one case, so they rely on a start of the map setting
        // them back to 0. They count what was really restored, 20 rather than 50 from a health of
        // 80.
        EXPECT_EQ(stage_progress->life_restored, healed - health);
        EXPECT_EQ(stage_progress->remedies_used, health < 100);
    }
}

TEST(PlayerActions, TakeNothingWhenTheyAreHitMeanwhile) {
    Play play;
    play.start_at(training, {4600, 0, 4600}, 0);
    const Local<Vector> place;
    *place = {4600, 0, 4660};
    constexpr s16 magazine = 0; // of the repeater
    ASSERT_TRUE(spawn_pickup_object(place, her().area, magazine));
    // A reference and not a copy: the checks below read the number that she carries at that
    // moment.
    const Reference<u8> magazines = carried(StageProgress::shots_of_weapon_1);
    carried(13) = 9;
    magazines = 2;
    // The hit comes first and the map isn't started again, so the second turn needs the magazine
    // to be still on the floor. The count stays at 2, and then goes to 3.
    for (const bool is_hit : {true, false}) {
        play.step(2);
        play.step(1, act);
        EXPECT_EQ(her().state, PlayerState::picks_up);
        // Far enough into the motion to be picking up, but before the thing is hers.
        play.step(5);
        if (is_hit) her().damage = 8;
        EXPECT_TRUE(play.comes_to(PlayerState::stands));
        EXPECT_EQ(magazines, is_hit ? 2 : 3);
    }
}

/// Wherever she has just been, she only goes down for a moment before she throws.
TEST(PlayerActions, ThrowAChargeSoon) {
    constexpr s32 charges = 3; // among what she carries
    for (const u16 held : {u16(0), u16(pad_z)})
        for (const u32 rested : {12, 90}) {
            Play play;
            play.start_at(training, {4600, 0, 4600}, 0);
            stage_progress->items[charges] = 1;
            play.step(20, {.held = held, .stick_y = 80});
            // Shortly after she stops and long after, as her body may still be changing its pose
            // in the first case.
            play.step(rested, {.held = held});
            play.step(1, {.held = u16(held | pad_down)});
            const int steps = play.until([&] { return stage_progress->items[charges] == 0; }, {.held = held});
            // The upper limit is what this is about. A throw that never comes gives -1, which is
            // out of the range too.
            EXPECT_TRUE(between(steps, 0, 45)) << (held ? "crouched" : "upright") << ", after " << rested;
        }
}

/// Also who was turning as she fell.
TEST(PlayerActions, FollowTheirPlayerWhenTheyHaveGotUp) {
    constexpr HeldPad back{.stick_y = -80};
    Play play;
    // Puts her into a turn by pulling the stick back for 8 frames, and then hits her from behind
    // with the least damage. Says whether she got up again.
    const auto falls_in_a_turn = [&] {
        play.start_at(training, {4600, 0, 4600}, 0);
        play.step(8, back);
        her().damage = 1;
        her().shot_direction = 0; // from behind
        // The damage is only a number until she is updated, so one step passes before her state is
        // asked for.
        play.step(1);
        return play.comes_to(PlayerState::stands);
    };
    ASSERT_TRUE(falls_in_a_turn());
    play.step(1, change);
    EXPECT_EQ(her().weapon, Weapon::repeater);

    ASSERT_TRUE(falls_in_a_turn());
    for (int step = 0; step < 20; ++step) {
        const float before = her().heading;
        play.step(1, back);
        // The remainder brings the difference into half a turn either way: from 3.1 to -3.1 is
        // -6.2, which counts as about 0.08. So what fails is a real jump, not the passage from pi
        // to -pi.
        ASSERT_LT(std::abs(std::remainder(her().heading - before, 2 * pi)), 1) << "in step " << step;
    }
}

TEST(PlayerActions, KeepTheLargeMagazine) {
    Play play;
    play.start_at(training, {4600, 0, 4600}, 0);
    constexpr s32 magazine = 13;
    put_into_bag(her(), magazine);
    // Taking it also fills the weapon, to 14 rounds where an ordinary magazine has 8.
    EXPECT_EQ(her().hand_gun_rounds, 14);
    EXPECT_EQ(carried(StageProgress::large_magazine), 1) << "and so does the next one";
}

/// Who is hit blinks for longer than a drop takes.
TEST(PlayerActions, AreSeenAgainBelowALedge) {
    Play play;
    for (const u32 frame : {0u, 1u, 2u, 3u}) { // of the blinking
        play.start_at(training, {5540, 160, 5150}, -pi / 2);
        play.step(frame);
        her().presence = u16(Body::hit);
        // More than the 30 frames that damage sets, so the time is still running when she has
        // landed.
        her().hit_timer = 70;
        play.step(1, act);
        ASSERT_EQ(her().state, PlayerState::drops_from_ledge);
        ASSERT_TRUE(play.comes_to(PlayerState::stands));
        EXPECT_FALSE(her().flags.has(Character::hidden));
    }
}

/// Nothing in the game sets these states; whoever does, as mods may, gets her back.
TEST(PlayerActions, ComeBackFromStatesThatOthersSet) {
    Play play;
    for (const s16 state : {PlayerState::reloads, PlayerState::turns_about}) {
        SCOPED_TRACE(state);
        play.start_at(training, {4600, 0, 4600}, 0);
        // Empty, so that the number of rounds tells whether the reload was carried out or merely
        // ended.
        her().hand_gun_rounds = 0;
        // The reload is asked for first and the state forced on her afterwards. For turns_about
        // nothing is begun, and the weapon stays empty.
        if (state == PlayerState::reloads) play.step(1, reload);
        her().state = state;
        EXPECT_TRUE(play.comes_to(PlayerState::stands));
        EXPECT_EQ(her().hand_gun_rounds, state == PlayerState::reloads ? 8 : 0);
    }
    character_light_toggle(pointer_to(her())); // her update decides anew
    EXPECT_TRUE(her().flags.has(Character::lamp_on));
    // The exception among these states: she keeps it for as long as it is set, and doesn't heed
    // the stick.
    her().state = s16(PlayerState::does_nothing);
    play.step(30, {.stick_y = 80});
    EXPECT_EQ(her().state, PlayerState::does_nothing);
}

/// Two players: she shoots, strikes and kills the other one.
TEST(PlayerActions, HurtAnotherPlayer) {
    Play play;
    play.start(64, 2);
    // The match is set by hand, because points and deaths are looked at below and a bout has to be
    // running for that.
    match_settings->type = 1;
    match_phase = bout_runs;
    const Character& other = StagePlay::player(1);
    const auto put = [](const Character& who, Point place, float heading) {
        *who.position = place;
        who.heading = heading;
        who.flags |= Character::was_put_elsewhere;
    };
    // They face each other along z, 300 apart: heading 0 looks toward greater z and pi back.
    put(her(), {4600, 0, 5000}, 0);
    put(other, {4600, 0, 5300}, pi);
    play.step(10);
    play.raise_weapon();
    EXPECT_EQ(locked_targets[0], pointer_to(other));
    // Kept before the shot, so that the check sees one hit more however many there were.
    const u16 hits_taken = stage_progress->hits_taken;
    play.step(1, fire);
    // Only four frames are allowed, since the shot leaves in the frame of the press and has just
    // 300 to fly.
    EXPECT_GE(play.until([&] { return other.state == PlayerState::lies; }, aim, 4), 0);
    EXPECT_EQ(stage_progress->hits_taken, hits_taken + 1) << "he is shot for a part of a frame, and then lies";
    const s8 health = other.health;
    EXPECT_LT(health, 100);
    EXPECT_GT(player_scores[0], 0);
    EXPECT_GE(play.until([&] { return other.state == PlayerState::ends_reaction; }, aim), 0);
    EXPECT_GE(play.until([&] { return other.state == PlayerState::stands; }, aim, 20), 0) << "he isn't helpless long";

    // The time after a hit has to be over before the blow, so that it meets him in his normal
    // condition.
    EXPECT_GE(play.until([&] { return other.presence == Body::normal; }), 0);
    // At a distance of 90 the action button strikes. At 300 the same player had to be shot.
    put(other, {4600, 0, 5090}, pi);
    play.step(20);
    play.step(1, act);
    EXPECT_EQ(her().state, PlayerState::strikes);
    EXPECT_GE(play.until([&] { return other.state == PlayerState::is_struck; }, {}, 12), 0);
    EXPECT_EQ(other.health, health - 4);
    EXPECT_GE(play.until([&] { return other.state == PlayerState::stands; }, {}, 60), 0);

    // One point left, so a single shot that hits is enough, though the trigger is held and not
    // pressed again.
    other.health = 1;
    put(other, {4600, 0, 5300}, pi);
    play.raise_weapon();
    EXPECT_GE(play.until([&] { return other.state == PlayerState::is_dead; }, fire, 60), 0);
    EXPECT_EQ(player_deaths[1], 1);
}

/// Who hasn't noticed her is struck in another way.
TEST(PlayerActions, StrikeEnemies) {
    Play play;
    for (const bool noticed : {false, true}) {
        play.start_at(training, {4600, 0, 4600}, 0);
        const Character& enemy = put_enemy({4600, 0, 4690});
        // The only difference between the two turns. The place, the distance of 90 and the press
        // are the same.
        enemy.notices = noticed ? u32(Character::sees_player) : 0u;
        play.step(1, act);
        EXPECT_EQ(her().state, noticed ? PlayerState::strikes : PlayerState::strikes_from_behind);
        EXPECT_TRUE(play.comes_to(PlayerState::stands));
        EXPECT_EQ(enemy.state, noticed ? EnemyState::is_struck : EnemyState::is_killed_from_behind);
        // Gives up the entry that put_enemy filled, so that it no longer counts as an enemy when
        // the map is started again.
        enemy.role = s16(Character::free);
    }
}

/// Ten thousand presses leave nobody stuck, outside the map or without a state.
TEST(PlayerActions, SurviveRandomButtons) {
    // The variable counts as set whatever its value. It makes 100,000 presses on each of the four
    // maps instead of 2,500.
    const bool is_long = std::getenv("KESTRUN_LONG_TESTS");
    Play play;
    // A fixed seed, so that a failure comes again at the same press. The numbers are cut with %
    // and not by a standard distribution, whose results may differ between libraries.
    std::mt19937 random(11);
    // pad_a and pad_r are listed twice to be drawn twice as often, because most of what she can do
    // starts with them.
    const u16 buttons[]{0,     pad_a,         pad_a,    pad_b,    pad_r, pad_r, pad_r | pad_a,
                        pad_z, pad_z | pad_a, pad_c_up, pad_down, pad_l};
    std::set<s16> seen;
    for (const u8 map : {training, u8(0), u8(16), u8(52)}) {
        play.start(map);
        for (int i = 0; i < (is_long ? 100'000 : 2'500); ++i) {
            HeldPad pad{.held = buttons[random() % std::size(buttons)]};
            // The stick is moved in about half of the presses, from -80 to 80. The subtraction
            // wraps without a sign, and the cast to s8 brings it back: a 0 becomes -80.
            if (random() % 2) pad.stick_x = s8(random() % 161 - 80), pad.stick_y = s8(random() % 161 - 80);
            // Now and then what gets used up is given back, or a long run would soon be one
            // without throws and shots of some weapons.
            if (random() % 50 == 0) carried(3) = carried(4) = carried(11) = 3;
            // A press lasts for 0 to 11 frames, and one of 0 frames isn't made.
            for (u32 k = random() % 12; k > 0; --k) {
                play.step(1, pad);
                // While she goes from map to map there is no record of a player. Reading her then
                // would be wrong, so this waits before anything below looks at her.
                ASSERT_GE(play.until([] { return bool(player_records[0]); }, {}, 10), 0)
                    << "nobody came to the next map";
                seen.insert(her().state);
                if (her().state == PlayerState::is_dead) {
                    // Death ends the press as well. Going on would play a map with a dead player.
                    play.start(map);
                    break;
                }
                const Point place = *her().position;
                const Local<s16> zone;
                // One test for six numbers: if one of them is infinite or no number, neither is
                // the sum finite.
                ASSERT_TRUE(
                    std::isfinite(place.x + place.y + place.z + her().heading + her().aim_yaw + her().aim_pitch));
                // In the air she may be over no zone, so a floor is asked for only when she isn't.
                ASSERT_TRUE(her().flags.has(Character::in_the_air) ||
                            group_records_collect(her().position, her().area, zone, true))
                    << "lost after press " << i << " on map " << int(map) << " at " << place.x << ' ' << place.y << ' '
                    << place.z << " in state " << her().state;
                ASSERT_LT(her().state, s16(player_states.count));
            }
            // Her recovery is looked at after every hundredth press. Waiting after each would
            // leave few actions that run into one another.
            if (i % 100 != 99) continue;
            // Whatever she was doing: left alone for a while she stands, unless her own charge has killed her.
            play.step(1);
            const s16 state = her().state;
            // The gun is left by a press and not by waiting, so the wait below would fail without
            // it. The step before has released the button.
            if (state == PlayerState::mans_gun) play.step(1, act);
            const auto is_over = [] {
                return her().state == PlayerState::stands || her().state == PlayerState::is_dead;
            };
            ASSERT_GE(play.until(is_over, {}, 400), 0)
                << "stuck in state " << state << " after press " << i << " on map " << int(map);
            if (her().state == PlayerState::is_dead) play.start(map);
        }
    }
    // Guards the test itself: presses that led to few states would pass without proving much.
    EXPECT_GE(seen.size(), 12u);
}

// --- weapons ---------------------------------------------------------------------------------------------------------

TEST(PlayerActions, LeadToTheRightSideOfThings) {
    // She may start a little beside the place where a thing is used. At the switch she is led from
    // x 5880 to 5926, and through the hole from z 5110 to 5276.
    const struct {
        const char* name;
        u8 map;
        Point from, to;
        float heading; // of her, and of the view
    } cases[]{{"a switch", 16, {5880, 0, 6200}, {5926, 0, 6200}, pi / 2},
              {"a gun", 16, {5890, 0, 5000}, {5890, 0, 5000}, -pi / 2},
              {"a hole in a wall", 52, {5100, 0, 5110}, {5100, 0, 5276}, 0},
              {"and back", 52, {5100, 0, 5320}, {5100, 0, 5154}, pi}};
    Play play;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        play.start_at(c.map, c.from, c.heading);
        play.step(1, act);
        play.step(90);
        const Camera& camera = *cameras[0].value();
        // At the gun it is the view that is compared, as it turns with the gun. Otherwise it is
        // her own heading. The cosine of 0.98 allows about 11 degrees.
        const float heading = her().state == PlayerState::mans_gun ? camera.yaw : her().heading;
        EXPECT_LT(plan_distance(*her().position, c.to), 15);
        EXPECT_GT(std::cos(heading - c.heading), 0.98f);
    }
}

TEST(PlayerActions, FireInTheFrameOfThePress) {
    Play play;
    play.start_at(training, {4600, 0, 4600}, 0);
    play.raise_weapon();
    // Both are counted after the weapon is up and before the press, so that just the one frame
    // with the trigger makes the difference.
    const size_t shots = count(callback<projectile_update>), flashes = count(callback<muzzle_flash_update>);
    play.step(1, fire);
    EXPECT_EQ(count(callback<projectile_update>), shots + 1);
    EXPECT_EQ(count(callback<muzzle_flash_update>), flashes + 1);
}

/// The wall's ends are at x 4900 and 5100.
TEST(PlayerActions, FireFromCover) {
    const struct {
        const char* name;
        float x;
        u16 held;
        // 0 means that there is nobody, so an enemy can't be put at x 0.
        float enemy = 0; // whom the view sees
    } cases[]{{"right end", 5045, 0},
              {"left end", 4965, 0},
              {"right end, crouched", 5045, pad_z},
              {"right end, with an enemy beyond the left one", 5050, 0, 4980},
              {"left end, with an enemy beyond the right one", 4965, 0, 5020}};
    Play play;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // The three build on one another, so a crouched case stays crouched in cover, while
        // leaning and while firing.
        const HeldPad down{.held = c.held}, lean{.held = u16(c.held | pad_r)}, shoot{.held = u16(lean.held | pad_a)};
        play.start_at(training, {c.x, 0, 4955}, 0);
        play.step(1, act);
        play.step(30, down);
        ASSERT_TRUE(her().flags.has(Character::at_wall));
        // He is put there when she is in cover already. Having a target beyond the other end must
        // not change the end at which she leans out.
        if (c.enemy != 0) put_enemy({c.enemy, 0, 5400});
        play.step(20, down);
        const Point cover = *her().position;
        ASSERT_TRUE(play.comes_to(PlayerState::aims, lean));
        play.step(4, lean);
        const size_t flashes = count(callback<muzzle_flash_update>);
        play.step(1, shoot);
        EXPECT_EQ(count(callback<muzzle_flash_update>), flashes + 1);
        // Starts from her place in cover. If no shot is found in the frames below, the check on z
        // fails, as she stands short of 5100.
        Point shot = cover;
        // The last place seen is kept, even if the shot has ended before the four frames are over.
        for (int frame = 0; frame < 4; ++frame) {
            play.step(1, lean);
            for (const auto slot : all(callback<projectile_update>)) shot = *slot->record.as<Missile>()->position;
        }
        EXPECT_GT(shot.z, 5100) << "past the wall";
        EXPECT_TRUE(play.comes_to(PlayerState::stands, down));
        EXPECT_LT(plan_distance(cover, *her().position), 25) << "and back into cover";
        EXPECT_TRUE(her().flags.has(Character::at_wall));
        EXPECT_TRUE(play.comes_to(PlayerState::leans_out, lean)) << "and out again";
    }
}

TEST(PlayerActions, FireAsFastAsTheWeaponsDo) {
    Play play;
    // The numbers fit together: 60 steps with a shot every 5 give 12 shots, in steps 0 to 55, so
    // 19 of 31 rounds are left. A shot every 18 comes in steps 0, 18, 36 and 54, which leaves 4 of
    // 8.
    const struct {
        Weapon::Number weapon;
        int frames;       // from shot to shot
        int rounds, left; // of a held trigger, after two seconds
        bool automatic;
    } cases[]{{Weapon::hand_gun, 8, 8, 0, false},
              {Weapon::repeater, 5, 31, 19, true},
              {Weapon::scatter_gun, 18, 8, 4, false},
              {Weapon::launcher, 18, 4, 0, false},
              {Weapon::quiet_gun, 8, 7, 0, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(int(c.weapon));
        play.start_at(training, {4600, 0, 4600}, 0);
        her().weapon = u8(c.weapon);
        her().hand_gun_rounds = her().repeater_rounds = her().scatter_gun_rounds = u8(c.rounds);
        // The launcher and the quiet gun have their rounds among the things she carries, not in
        // fields of their own.
        carried(4) = carried(11) = u8(c.rounds);
        play.raise_weapon();
        const auto& shots_fired = stage_progress->shots_fired;
        const u16 before = shots_fired;
        std::vector<int> frames;
        for (int i = 0; i < 60; ++i) {
            const u16 fired = shots_fired;
            // Weapons that need a press for each shot get one in even steps. Their intervals of 8
            // and 18 are even too, so a press falls in the first frame that allows a shot, and the
            // interval measured is the weapon's.
            play.step(1, c.automatic || i % 2 == 0 ? fire : aim);
            if (shots_fired != fired) frames.push_back(i);
        }
        // Stops here with fewer than two shots, because the next line reads the second.
        ASSERT_GE(frames.size(), 2u);
        EXPECT_EQ(frames[1] - frames[0], c.frames);
        EXPECT_EQ(c.rounds - (shots_fired - before), c.left);
    }
}

/// Who turns as she fires can walk on while a scatter gun still kicks. Who leans out past a wall can go back behind it.
TEST(PlayerActions, ThrowOutOneCasingForAShot) {
    constexpr u16 bounces = 82; // three times for each
    const struct {
        Point place;
        HeldPad before, after;
        s8 turn;
        u32 lets_go; // so many steps after the shot
    } cases[]{{{4600, 0, 4600}, nothing, {.stick_x = 60, .stick_y = 60}, 60, 0}, {{5045, 0, 4955}, act, nothing, 0, 8}};
    Play play;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.place.x);
        play.start_at(training, c.place, 0);
        her().weapon = u8(Weapon::scatter_gun);
        play.step(1, c.before);
        play.step(30);
        play.raise_weapon();
        play.step(40, {.held = aim.held, .stick_x = c.turn});
        play.step(1, {.held = fire.held, .stick_x = c.turn});
        // Cleared after the shot, so that the casing's bounces are counted from here. They come
        // later, when it reaches the floor.
        StagePlay::sounds.clear();
        // In the first case this takes no step, and she walks on at once. At the wall she holds
        // her aim for 8 frames and then goes back.
        play.step(c.lets_go, aim);
        play.step(90, c.after);
        // Three bounces are one casing. None would mean that the broken-off motion lost it, and
        // six that it came twice.
        EXPECT_EQ(std::ranges::count(StagePlay::sounds, bounces), 3);
    }
}

/// Only a scatter gun's shots spread, and some of them follow later.
TEST(PlayerActions, SpreadAsTheWeaponsDo) {
    constexpr float step = 0.02f; // from pellet to pellet
    const struct {
        Weapon::Number weapon;
        std::vector<float> headings; // of its shots, from the middle
    } cases[]{{Weapon::hand_gun, {0}},
              {Weapon::repeater, {0}},
              {Weapon::scatter_gun, {-2 * step, -step, 0, step, 2 * step}},
              {Weapon::launcher, {0}},
              {Weapon::quiet_gun, {0}}};
    Play play;
    for (const auto& c : cases) {
        SCOPED_TRACE(int(c.weapon));
        play.start_at(training, {4600, 0, 4300}, 0);
        her().weapon = u8(c.weapon);
        her().hand_gun_rounds = her().repeater_rounds = her().scatter_gun_rounds = 5;
        carried(4) = carried(11) = 5;
        play.raise_weapon();
        std::vector<float> headings;
        for (int i = 0; i < 20; ++i) {
            play.step(1, i == 0 ? fire : aim);
            // The launcher's shots are updated by another function, so both lists are searched.
            // Shots are taken in their first frame alone, or each would be counted again as it
            // flies.
            for (const auto& update : {callback<projectile_update>, callback<rocket_update>})
                for (const auto slot : all(update))
                    if (const Missile& shot = *slot->record.as<Missile>(); shot.frames <= 1)
                        headings.push_back(shot.heading);
        }
        ASSERT_EQ(headings.size(), c.headings.size());
        // The first pellet to leave flies straight and gives the middle. It has to be read before
        // the sort, after which the front is the leftmost one.
        const float middle = headings.front();
        std::ranges::sort(headings);
        // In order from left to right each may be off by a quarter of the gap, 0.005, so two
        // pellets can't pass for one another.
        for (size_t i = 0; i < headings.size(); ++i) EXPECT_NEAR(headings[i] - middle, c.headings[i], step / 4);
    }
}

/// A shot lifts the barrel, and some pellets leave it only then.
TEST(PlayerActions, HitWithAllOfALoad) {
    constexpr float his_place = 5200, knee = 50, top = 176;
    Play play;
    play.start_at(training, {4600, 0, 4300}, 0);
    her().weapon = u8(Weapon::scatter_gun);
    her().scatter_gun_rounds = 5;
    put_enemy({4600, 0, his_place});
    play.raise_weapon();
    // Time for the aim to come to rest on him, so that what moves the barrel afterwards is the
    // shot.
    play.step(30, aim);
    ASSERT_TRUE(locked_targets[0]);
    int pellets = 0;
    for (int i = 0; i < 10; ++i) {
        play.step(1, i == 0 ? fire : aim);
        for (const auto slot : all(callback<projectile_update>)) {
            const Missile& pellet = *slot->record.as<Missile>();
            if (pellet.frames != 1) continue;
            // Follows the pellet in a straight line to where he stands. At a height of 100, with a
            // pitch of 0.05 and 880 still to go, it arrives at about 144, between knee and top.
            const float height = pellet.position->y + std::tan(pellet.pitch) * (his_place - pellet.position->z);
            EXPECT_GT(height, knee);
            EXPECT_LT(height, top);
            ++pellets;
        }
    }
    // All five have to be seen. A pellet that never left would otherwise pass, as the heights are
    // checked only for those found.
    EXPECT_EQ(pellets, 5);
}

/// Somebody close by is aimed at wherever he stands, others while she runs across the picture that shows them. The turn
/// goes one way round.
TEST(PlayerActions, TurnRoundToWhoIsBesideOrBehindThem) {
    constexpr float close = 200, far = 900;
    const struct {
        float heading, distance;
    } cases[]{{pi - 0.3f, close}, {pi, close}, {pi + 0.3f, close}, {pi / 2, far}, {-pi / 2, far}};
    Play play;
    for (const auto& [heading, distance] : cases) {
        SCOPED_TRACE(heading);
        play.start_at(training, {4600, 0, 4500}, heading);
        put_enemy({4600, 0, 4500 + distance});
        play.raise_weapon();
        ASSERT_TRUE(locked_targets[0]);
        // Body and arms turn together, so the direction of the aim is the sum of both. He stands
        // along z from her, and so at a sum of 0.
        float turned = 0, before = her().heading + her().aim_yaw;
        for (int i = 0; i < 60; ++i) {
            play.step(1, aim);
            const float now = her().heading + her().aim_yaw;
            // Adds up the way turned, whichever way it goes. Going one way and then back makes the
            // sum grow although the end is the same.
            turned += std::abs(std::remainder(now - before, 2 * pi));
            before = now;
        }
        EXPECT_NEAR(std::remainder(before, 2 * pi), 0, 0.1f);
        EXPECT_LT(turned, pi + 0.5f);
    }
}

/// The view follows the aim to where he faces, and back to his target, but doesn't swing past it.
TEST(PlayerActions, TurnTheViewNoFartherThanTheirAim) {
    Play play;
    for (const float aside : {-1.2f, 1.2f}) {
        SCOPED_TRACE(aside);
        constexpr Point place{4600, 0, 4500};
        play.start_at(training, place, aside);
        put_enemy({place.x, 0, place.z + 600});
        play.step(60);
        const Camera& camera = *cameras[0].value();
        *camera.position = {place.x, camera.position->y, place.z - 370}; // it looks at the enemy
        play.step(2);
        // Measured from where the view looks at the enemy. A swing all the way to her heading and
        // back would be 2.4, twice the 1.2 she is turned aside, so the limit of 1.85 asks for an
        // earlier return.
        float turned = 0, before = camera.yaw;
        for (int i = 0; i < 100; ++i) {
            play.step(1, aim);
            turned += std::abs(std::remainder(camera.yaw - before, 2 * pi));
            before = camera.yaw;
        }
        EXPECT_TRUE(locked_targets[0]);
        EXPECT_LT(turned, 1.85f);
    }
}

TEST(PlayerActions, ChangeToWeaponsThatHaveRounds) {
    Play play;
    play.start_at(training, {4600, 0, 4600}, 0);
    for (const u8 rounds : {0, 3}) {
        carried(StageProgress::shots_of_weapon_3) = carried(StageProgress::shots_of_weapon_20) = rounds;
        std::vector<int> weapons;
        // Goes once round, from the hand gun to the hand gun, so the first change is made before
        // asking. Nine is the limit if it never comes back.
        do {
            play.step(1, change);
            // The button has to be up for a moment, or the next step would hold it instead of
            // pressing it.
            play.step(2);
            weapons.push_back(her().weapon);
        } while (her().weapon != Weapon::hand_gun && weapons.size() < 9);
        EXPECT_EQ(weapons, rounds == 0 ? std::vector({1, 2, 0}) : std::vector({1, 2, 3, 20, 0}));
    }
}

TEST(PlayerActions, ReloadWhatIsLeft) {
    Play play;
    // A round in the barrel is added to a full magazine: 3 in the hand gun becomes 8 + 1, and 5 in
    // the repeater 30 + 1. Shells go in singly up to 8, so of 10 carried 3 are used and 7 remain.
    // The hand gun needs no magazine in the bag.
    const struct {
        const char* name;
        Weapon::Number weapon;
        u8 rounds, carried, large_magazine;
        u8 rounds_after, carried_after;
    } cases[]{
        {"an empty hand gun", Weapon::hand_gun, 0, 0, 0, 8, 0},
        {"one round stays in the barrel", Weapon::hand_gun, 3, 0, 0, 9, 0},
        {"a large magazine", Weapon::hand_gun, 3, 0, 1, 15, 0},
        {"a repeater", Weapon::repeater, 5, 2, 0, 31, 1},
        {"a repeater without magazines", Weapon::repeater, 5, 0, 0, 5, 0},
        {"fewer shells than fit", Weapon::scatter_gun, 5, 2, 0, 7, 0},
        {"more shells than fit", Weapon::scatter_gun, 5, 10, 0, 8, 7},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        play.start_at(training, {4600, 0, 4600}, 0);
        carried(0) = carried(1) = c.carried;
        carried(StageProgress::large_magazine) = c.large_magazine;
        her().weapon = u8(c.weapon);
        her().hand_gun_rounds = her().repeater_rounds = her().scatter_gun_rounds = c.rounds;
        StagePlay::sounds.clear();
        play.step(1, reload);
        // She walks meanwhile, as a reload must go on in her arms while her legs do something
        // else.
        play.step(60, {.stick_y = 40});
        const u8 rounds = c.weapon == Weapon::hand_gun   ? her().hand_gun_rounds
                          : c.weapon == Weapon::repeater ? her().repeater_rounds
                                                         : her().scatter_gun_rounds;
        EXPECT_EQ(rounds, c.rounds_after);
        EXPECT_EQ(carried(c.weapon == Weapon::scatter_gun ? 1 : 0), c.carried_after);
        constexpr u16 clatter = 93; // of the old magazine, which touches the floor three times and is gone
        // A magazine falls only when a new one went in. The repeater without a spare keeps its 5
        // rounds and drops nothing, and shells have no magazine.
        const bool drops_magazine = c.weapon != Weapon::scatter_gun && c.rounds_after != c.rounds;
        EXPECT_EQ(std::ranges::count(StagePlay::sounds, clatter), drops_magazine ? 2 : 0);
        EXPECT_FALSE(her().intents.has(Character::reloads));
    }
}

/// A reload that went on with another weapon or in another motion would lose rounds, or take a second magazine.
TEST(PlayerActions, DoNothingElseWithTheirReload) {
    constexpr s32 charges = 3;
    // The rows mix the reload with one other thing, in the same frame or shortly before or after.
    // All of them must end alike: 31 rounds and one of two magazines left.
    const struct {
        const char* name;
        Point place;
        float heading;
        std::vector<Press> presses;
        u16 held = 0; // all the time
    } cases[]{
        {"change the weapon", {4600, 0, 4600}, 0, {{{.held = pad_b | pad_c_up}, 1}}},
        {"throw", {4600, 0, 4600}, 0, {{nothing, 20}, {{.held = pad_b | pad_down}, 1}}, pad_z},
        {"drop from a ledge when the new magazine is in",
         {5540, 160, 5150},
         -pi / 2,
         {{reload, 1}, {nothing, 35}, {act, 1}}},
        {"fidget", {4600, 0, 4600}, 0, {{nothing, 1830}, {reload, 1}}},
        {"lower the aim", {4600, 0, 4600}, 0, {{aim, 30}, {reload, 1}}},
        {"turn about",
         {4600, 0, 4600},
         0,
         {{{.stick_y = 80}, 20}, {{.stick_y = -80}, 1}, {{.held = pad_b, .stick_y = -80}, 1}}},
    };
    Play play;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        play.start_at(training, c.place, c.heading);
        her().weapon = u8(Weapon::repeater);
        her().repeater_rounds = 20;
        carried(StageProgress::shots_of_weapon_1) = 2;
        carried(charges) = 1;
        // Each press is taken as a copy, so adding the button that is held throughout doesn't
        // change the table.
        for (auto [pad, steps] : c.presses) {
            pad.held |= c.held;
            play.step(steps, pad);
        }
        play.step(100, {.held = c.held});
        EXPECT_EQ(her().repeater_rounds, 31);
        EXPECT_EQ(carried(StageProgress::shots_of_weapon_1), 1);
    }
}

/// A drop from a ledge needs her arms, and so does a walk that a scene has her make.
TEST(PlayerActions, AreFreeWhenSomethingElseHasEndedTheirReload) {
    Play play;
    // Leaves her five frames into a reload, early enough that what follows cuts it off.
    const auto begin = [&](Point place, float heading) {
        play.start_at(training, place, heading);
        play.step(1, reload);
        play.step(5);
    };
    // Standing is not enough: her arms have an animation of their own, and it has to be that of
    // the body again. Then the weapon must come up within 15 frames.
    const auto is_free = [&] {
        ASSERT_TRUE(play.comes_to(PlayerState::stands));
        play.step(2);
        EXPECT_EQ(her().upper_animation, her().animation) << "her arms don't stay as they were";
        EXPECT_TRUE(play.comes_to(PlayerState::aims, aim, 15));
    };
    begin({5540, 160, 5150}, -pi / 2);
    play.step(1, act);
    ASSERT_EQ(her().state, PlayerState::drops_from_ledge);
    is_free();

    begin({4600, 0, 4600}, 0);
    event_sequence_control(SequenceControl::player_acts);
    ASSERT_TRUE(player_event_action_set(4600, 4900, 0, PlayerOrder::walks, 0));
    play.step(50);
    event_sequence_control(SequenceControl::ends);
    play.step(5);
    is_free();
}

TEST(PlayerActions, TakeOneMagazineWheneverTheyLowerTheirAim) {
    Play play;
    // Lets go of the aim after 1 to 39 frames, so that each of these moments of the reload has its
    // turn. Whatever the moment, the magazine is put in and counted once.
    for (u32 aimed = 1; aimed < 40; ++aimed) {
        SCOPED_TRACE(aimed);
        play.start_at(training, {4600, 0, 4600}, 0);
        her().weapon = u8(Weapon::repeater);
        // Two rounds, so that one is still in the barrel if the press also fires. One round and a
        // full magazine make the 31 below.
        her().repeater_rounds = 2;
        carried(0) = 1;
        play.raise_weapon();
        play.step(1, {.held = pad_r | pad_a | pad_b}); // a shot would take her arms
        play.step(aimed, aim);
        play.step(80);
        EXPECT_EQ(her().repeater_rounds, 31);
        EXPECT_EQ(int(carried(0)), 0);
    }
}

TEST(PlayerActions, ClickAndThenReloadAnEmptyWeapon) {
    Play play;
    play.start_at(training, {4600, 0, 4600}, 0);
    her().hand_gun_rounds = 0;
    play.raise_weapon();
    StagePlay::sounds.clear();
    play.step(1, fire);
    // The click is all that is heard, and the first press doesn't yet start the reload. It is the
    // second that does, after the button was released for a frame.
    EXPECT_EQ(StagePlay::sounds, std::vector<u16>{72});
    EXPECT_FALSE(her().intents.has(Character::reloads));
    play.step(1, aim);
    play.step(1, fire);
    EXPECT_TRUE(her().intents.has(Character::reloads));
    play.step(80, aim);
    EXPECT_EQ(her().hand_gun_rounds, 8);
    EXPECT_EQ(her().state, PlayerState::aims) << "the weapon comes up again by itself";
}

// --- damage ----------------------------------------------------------------------------------------------------------

TEST(PlayerActions, TakeDamage) {
    Play play;
    // Player 1 is the victim in a match and 0 the other one. By himself he gets a death and gives
    // no points, and by nobody not even a death is counted, though his health is 0 both times.
    const struct {
        const char* name;
        bool match;
        s32 damage, attacker;
        s8 health, left;
        s32 points, deaths;
    } cases[]{
        {"alone", false, 20, nobody, 100, 80, 0, 0},
        {"not below 0", false, 127, nobody, 5, 0, 0, 0},
        {"by another player", true, 10, 0, 100, 90, 200, 0},
        {"who kills him", true, 20, 0, 5, 0, 1400, 1},
        {"by himself", true, 20, 1, 5, 0, 0, 1},
        {"by nobody", true, 20, nobody, 5, 0, 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        play.start(c.match ? 64 : training, c.match ? 2 : 1);
        match_settings->type = 1;
        match_phase = bout_runs;
        // The scores are cleared for each row, since the points are compared as whole numbers and
        // not as differences.
        player_scores[0] = player_scores[1] = player_deaths[1] = kill_runs[0] = 0;
        const Character& victim = StagePlay::player(c.match ? 1 : 0);
        victim.health = c.health;
        // Called directly and with no step after it, so the timer is seen at its full 30 and
        // nothing else has acted on his health.
        character_apply_damage(c.damage, pointer_to(victim), c.attacker);
        EXPECT_EQ(victim.health, c.left);
        EXPECT_EQ(victim.presence, Body::hit);
        EXPECT_EQ(victim.hit_timer, 30);
        EXPECT_EQ(player_scores[0], c.points);
        EXPECT_EQ(player_scores[1], 0);
        EXPECT_EQ(player_deaths[1], c.deaths);
    }
}

// --- where he goes ---------------------------------------------------------------------------------------------------

TEST(PlayerActions, LeaveRingsOnTheFord) {
    Play play;
    play.start_at(0, {4000, -100, 5400}, pi / 2);
    // More than one, so that she leaves them as she goes and not just once when she enters.
    EXPECT_GE(play.until([] { return count(callback<water_ring_update>) > 1; }, {.stick_y = 80}), 0);
}

// --- speed -----------------------------------------------------------------------------------------------------------

/// In the largest map: 40 shots in the air, a blast, and 20 casings.
TEST(PlayerActions, LeaveTimeInAFrameOfManyShots) {
    if (has_sanitizer) GTEST_SKIP() << "sanitizers take the time";
    using std::chrono::steady_clock;
    const auto since = [](steady_clock::time_point start) {
        return std::chrono::duration<double, std::micro>(steady_clock::now() - start).count();
    };
    constexpr u32 shots = 40, casings = 20;
    constexpr s16 small_effects = 15;
    Play play;
    for (const bool by_enemy : {false, true}) {
        const std::string shooter = by_enemy ? "enemy" : "player";
        SCOPED_TRACE(shooter);
        // Starts far above any time to be measured, as the smallest is kept.
        double frame = 1e9, shot = 1e9;
        // The shortest of 20 rounds is taken. Other work on the machine can make a round longer
        // but not shorter, so this comes nearest to what the code itself needs.
        for (int round = 0; round < 20; ++round) {
            play.start(0);
            play.step(30);
            const Point place = *her().position;
            const auto owner = by_enemy ? put_enemy(place).slot.value() : her().slot.value();
            // Casings share their records with what people carry, and with ripples on water.
            for (auto slot = update_head.value(); slot;) {
                // Read before the slot is freed, as its place in the list may be gone afterwards.
                const auto next = slot->updates->next.value();
                if (slot->kind == small_effects) object_free(slot);
                slot = next;
            }
            for (u32 i = 0; i < casings; ++i) shell_casing_spawn(pointer_to(her()), place.x, 100, place.z, 0);
            for (u32 i = 0; i < shots; ++i) spawn_projectile(owner, 0, 0, 0, 5, 5, single_shot);
            spawn_large_blast(place.x, 50, place.z + 300, her().area, player_role, 0);
            // If some of them hadn't been made, the frame would be shorter and the limit would
            // prove nothing.
            ASSERT_EQ(count(callback<projectile_update>), shots);
            ASSERT_EQ(count(callback<shell_casing_update>), casings);
            ASSERT_EQ(count(callback<blast_zone_update>), 1u);
            auto start = steady_clock::now();
            play.step(1);
            frame = std::min(frame, since(start));

            const auto flying = all(callback<projectile_update>);
            // The whole frame has just moved them, and the time is divided by their full number
            // below, so none may have ended.
            ASSERT_EQ(flying.size(), shots);
            start = steady_clock::now();
            for (const auto slot : flying) projectile_update(slot);
            shot = std::min(shot, since(start) / shots);
        }
        RecordProperty("microseconds_of_a_frame_" + shooter, int(frame));
        // In nanoseconds, because a fraction of a microsecond would become 0 as a whole number.
        RecordProperty("nanoseconds_of_a_shot_" + shooter, int(1000 * shot));
        // Both limits are in microseconds: 2 milliseconds for the whole frame, and 20 microseconds
        // for a shot.
        EXPECT_LT(frame, 2000);
        EXPECT_LT(shot, 20);
    }
}
