/*
 * Puts figures on small maps or the cartridge's own, requests motions, steps the game frame by
 * frame and reads the outcome back from the character's record: position, joints, flags, lights
 * and models. A request takes effect in a later frame, so a test runs at least one before it looks
 * at the animation. Animation files, offsets, zones and model tables are global state that the
 * tests write to directly, and where a test goes on after damaging one it first puts the old value
 * back. The later tests break such data on purpose and expect the game to refuse it and carry on.
 */
#include "tests/support/figures.hpp"
#include "cartridge/maps/maps.hpp"
#include "game/characters/body_pose.hpp"
#include "game/characters/character_drawing.hpp"
#include "game/characters/stances.hpp"
#include "game/math/bearings.hpp"
#include "game/sound/requests.hpp"
#include "game/weapons/hand/attachments.hpp"
#include "game/world/player_controls.hpp"
#include "tests/support/enemy_play.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

using namespace game;
using cartridge::Motion;

constexpr float pi = std::numbers::pi_v<float>;

struct Figures : testing::Test {
    FigureMachine machine;
    // Row 0 is a wall and z grows with heading 0, x with heading pi / 2; the walks below rely on
    // the free floor in both directions.
    TextMap map{"##########", "#........#", "#.a......#", "#....b...#", "#........#", "#........#",
                "#........#", "#........#", "#........#", "#........#", "##########"};

    Figures() { map.load(); }

    /// Plays motions one after the other, each up to its end.
    static void play(const Character& figure, std::initializer_list<Motion::Number> motions) {
        for (const s16 motion : motions) {
            request_animation(figure, motion);
            // A frame runs before the flag is read, since it may still be set from the motion
            // before. A motion that never sets it would keep this loop going for good.
            do FigureMachine::frame(figure);
            while (!figure.flags.has(Character::ended));
        }
    }
};

// --- motion ----------------------------------------------------------------------------------------------------------

TEST_F(Figures, GoWhereTheirAnimationsCarryThem) {
    const struct {
        const char* name;
        Motion::Number first, second;
        float stride;
    } gaits[]{
        {"walk", Motion::walk_right_first, Motion::walk_left_first, cartridge::walk_stride},
        {"run", Motion::run_right_first, Motion::run_left_first, cartridge::run_stride},
        {"crouched walk", Motion::crouched_walk_right_first, Motion::crouched_walk_left_first, cartridge::walk_stride}};
    for (const auto& gait : gaits)
        for (const float heading : {0.0f, pi / 2, 0.9f}) {
            const Character& figure = machine.figure(enemy_role, map.at('a'), heading);
            play(figure, {gait.first, gait.second}); // the first begins where he stands
            const Point start = *figure.position;
            // Only the second pair is measured. It starts in mid-gait, where each of the two
            // motions covers a whole stride, hence twice the stride below.
            play(figure, {gait.first, gait.second});
            const Point end = *figure.position;
            EXPECT_NEAR(plan_distance(start, end), 2 * gait.stride, 1) << gait.name;
            // The arguments are x then z, so heading 0 points along z and pi / 2 along x. The sine
            // makes a difference of a whole turn count as none.
            EXPECT_NEAR(std::sin(atan2_f32(end.x - start.x, end.z - start.z) - heading), 0, 0.02f) << gait.name;
            EXPECT_EQ(figure.position->y, 0);
            // Whatever matrices the figure's pose pushed must have been popped again, or the stack
            // would creep up frame by frame.
            EXPECT_EQ(matrix_stack_depth, 0);
            // Gives the record back, so that the next round's figure doesn't stand beside this
            // one.
            figure.role = s16(Character::free);
        }
}

TEST_F(Figures, FeetThatStandStayWhereTheyAre) {
    const Character& figure = machine.figure(enemy_role, map.at('a'), pi / 2);
    // An unmeasured pair brings him into his stride, so the start from standing doesn't count as
    // sliding.
    play(figure, {Motion::walk_right_first, Motion::walk_left_first});
    std::array<Point, 2> old{};
    int standing = 0;
    float farthest = 0;
    for (const s16 motion : {Motion::walk_right_first, Motion::walk_left_first}) {
        request_animation(figure, motion);
        do {
            FigureMachine::frame(figure);
            for (const size_t foot : {0, 1}) {
                const Point now = figure.joints[foot == 0 ? Bone::left_foot : Bone::right_foot];
                // A foot stands when it is below 8.5 in two frames running. The zero test leaves
                // out the very first frame, when there is no earlier place to compare with.
                if (now.y < 8.5f && old[foot].y < 8.5f && old[foot].y != 0) {
                    farthest = std::max(farthest, plan_distance(now, old[foot]));
                    ++standing;
                }
                old[foot] = now;
            }
        } while (!figure.flags.has(Character::ended));
    }
    // Without this the test would also pass if no foot ever came low enough to be measured.
    EXPECT_GT(standing, 15);
    EXPECT_LT(farthest, 0.6f) << "in a frame";
}

TEST_F(Figures, StopAtWallsAndThings) {
    const Character& figure = machine.figure(player_role, map.at('a'), pi / 2);
    // Twelve pairs of running strides are more than the room is long, so he spends the last of
    // them pushing against the wall. Its face is at x = 4900 and he is kept 45 away, at 4855.
    for (int i = 0; i < 12; ++i) play(figure, {Motion::run_right_first, Motion::run_left_first});
    EXPECT_NEAR(figure.position->x, 4900 - 45, 0.2f);
    EXPECT_TRUE(figure.flags.has(Character::touches_wall));
    // Heading 0 leads him alongside the same wall. The flag must go out again, as walking close to
    // a wall isn't the same as being stopped by one.
    figure.heading = 0;
    play(figure, {Motion::walk_right_first});
    EXPECT_FALSE(figure.flags.has(Character::touches_wall)) << "along it";
}

TEST_F(Figures, KeepTheirPlaceWhenSomebodyPutsThemElsewhere) {
    const Character& figure = machine.figure(enemy_role, map.at('a'));
    play(figure, {Motion::walk_right_first, Motion::walk_left_first});
    *figure.position = map.at('b');
    // The flag goes with a position written from outside, and blending is switched off along with
    // it. Ten frames of standing must then leave him within 2 units of the new place instead of
    // drawing him back to where the walk ended.
    figure.flags |= Character::was_put_elsewhere;
    figure.flags.clear(Character::blends_from_pose);
    request_animation(figure, Motion::stand);
    for (int i = 0; i < 10; ++i) FigureMachine::frame(figure);
    EXPECT_LT(plan_distance(*figure.position, map.at('b')), 2);
}

TEST_F(Figures, CountRepeatsAndStopOnTheLastFrame) {
    const Character& figure = machine.figure(enemy_role, map.at('a'));
    // Requests a motion, runs the one frame that takes it up, and returns what is playing with how
    // often it was asked for in a row.
    const auto request = [&](s16 motion) {
        request_animation(figure, motion);
        FigureMachine::frame(figure);
        return std::pair(figure.animation.value(), figure.repeats.value());
    };
    // The same motion again counts up to 2, another one starts again at 1.
    EXPECT_EQ(request(Motion::crouch), std::pair(s16(Motion::crouch), u16(1)));
    EXPECT_EQ(request(Motion::crouch), std::pair(s16(Motion::crouch), u16(2)));
    EXPECT_EQ(request(Motion::stand), std::pair(s16(Motion::stand), u16(1)));
    // The single frame run by request() has already brought the new animation to frame 2.
    EXPECT_EQ(figure.frame, 2);
    EXPECT_EQ(animation_last_frame(Motion::stand), s32(figure.last_frame));
    // Far more frames than the motion has: the frame number must stay on the last one and not run
    // past the keys.
    for (int i = 0; i < 300; ++i) FigureMachine::frame(figure);
    EXPECT_EQ(figure.frame, figure.last_frame);
    EXPECT_TRUE(figure.flags.has(Character::ended));
    // He is still standing here, so the value is read for a motion that isn't playing. The second
    // check, after the request below, asks about the one that is.
    EXPECT_NEAR(anim_last_root_key_value(pointer_to(figure), Motion::run_right_first), cartridge::run_stride, 0.01f);
    request(Motion::walk_left_first);
    EXPECT_NEAR(anim_last_root_key_value(pointer_to(figure), Motion::walk_left_first), cartridge::walk_stride, 0.01f);
}

TEST_F(Figures, AreHeardAsTheyStep) {
    // Static because the replacement routine can't capture anything; it therefore keeps its
    // contents between runs and has to be cleared.
    static std::vector<u32> sounds;
    sounds.clear();
    // Register 5 holds the second argument, the number of the sound. Nothing is played, the number
    // is just noted down.
    replace_routine(routines<sound_play>[0], [](u8*, trelix_context* c) { sounds.push_back(u32(c->r[5])); });
    const struct {
        const char* name;
        u16 floor;
        s16 kind, parameter;
        // What is expected from both rounds together, the first foot's sound before the other's:
        // on stone 11, then 10.
        std::vector<u32> sounds;
    } cases[]{
        {"stone", Zone::stone, AnimationEventKind::step, 1, {11, 10}},
        {"gravel, softly", Zone::gravel, AnimationEventKind::step, AnimationEventKind::soft_step, {7, 6}},
        {"no floor that anybody knows", 0, AnimationEventKind::step, 1, {}},
        {"crawling over wood", Zone::wood, AnimationEventKind::crawl, 1003, {23, 22}},
        {"crawling over stone", Zone::stone, AnimationEventKind::crawl, 1006, {25, 24}},
        {"a sound", 0, AnimationEventKind::sound, 77, {77, 77}},
        {"none", 0, AnimationEventKind::sound, 0, {}},
    };
    for (const auto& c : cases) {
        const Character& figure = machine.figure(enemy_role, map.at('a'));
        stage_zones[0].floor = c.floor;
        sounds.clear();
        for (const bool other_foot : {false, true}) {
            request_animation(figure, Motion::stand);
            // Set after the request and before the frame that takes it up, so the motion starts on
            // the other foot.
            if (other_foot) figure.flags |= Character::other_foot;
            FigureMachine::frame(figure);
            // The event is written after the frame that starts the motion, so that starting it
            // can't replace the event. With the upper half's count at 0, this is the only one.
            figure.event_count = 1;
            figure.upper_event_count = 0;
            figure.events[0].kind = c.kind;
            // He is at frame 2 by now, so the eight frames below pass frame 4 once and each round
            // yields a single sound.
            figure.events[0].frame = 4;
            figure.events[0].parameter = c.parameter;
            for (int i = 0; i < 8; ++i) FigureMachine::frame(figure);
        }
        EXPECT_EQ(sounds, c.sounds) << c.name;
        figure.role = s16(Character::free);
    }
    restore_routine(routines<sound_play>[0]);
}

TEST_F(Figures, StepFromFootToFootAsTheyStandAndMove) {
    const Character& figure = machine.figure(player_role, map.at('a'));
    const Ptr<Character> at = pointer_to(figure);
    // Both functions are asked about the same state. The idle one must give the walk column and
    // the moving one the run column, which is why on stairs they differ: 7 against 5.
    const struct {
        const char* name;
        u32 flags;
        float speed;
        s16 walk, run;
    } cases[]{
        {"slowly", 0, 32.9f, 3, 5},
        {"the other foot", Character::other_foot, 33, 4, 6},
        {"crouched", Character::crouches, 90, Motion::crouched_walk_right_first, Motion::crouched_walk_right_first},
        {"on stairs", Character::on_stairs, 90, 7, 5},
        {"on stairs, the other foot", Character::on_stairs | Character::other_foot, 90, 8, 6},
        {"with the lamp", Character::lamp_on, 90, 3, 5},
    };
    constexpr u8 of_another_class = 23;
    // Gives the weapon a class of the test's own choosing, so that the loop also covers one
    // outside the first few weapons.
    weapon_classes[of_another_class] = 5;
    for (const u8 weapon : {0, 1, 2, 3, int(of_another_class), int(Weapon::none)})
        for (const auto& c : cases) {
            figure.weapon = weapon;
            figure.flags = c.flags;
            EXPECT_EQ(stance_idle_animation(at), c.walk) << c.name << ", weapon " << int(weapon);
            EXPECT_EQ(stance_move_animation(at, c.speed), c.run) << c.name << ", weapon " << int(weapon);
        }
    // What tells the tables apart.
    const Ptr<StepPair> mark = GameMachine::scratch<StepPair>();
    // No motion in the cases above has the number 99. With this pair planted in one entry of a
    // table, a result of 99 proves that the entry was read.
    mark->right_first = 99;
    figure.flags = 0u;
    figure.weapon = 0;
    // Speeds below 33 read this entry and get 99, while 33 itself already reads another table and
    // gets 5.
    runs[1] = mark;
    EXPECT_EQ(stance_move_animation(at, 32.9f), 99);
    EXPECT_EQ(stance_move_animation(at, 33), 5) << "the bound is a run";
    figure.weapon = u8(Weapon::none);
    EXPECT_EQ(stance_move_animation(at, 32.9f), 99) << "nothing is held like the first weapon";
    // The lamp's table is used for weapon 2, which finds the mark, but not for weapon 3, which
    // keeps the ordinary walk although its lamp flag is set.
    walks_with_lamp[3] = mark;
    figure.weapon = 2;
    figure.flags = Character::lamp_on;
    EXPECT_EQ(stance_idle_animation(at), 99);
    figure.weapon = 3;
    EXPECT_EQ(stance_idle_animation(at), 3) << "launchers have no lamp";
}

TEST_F(Figures, ReturnTheirAimToStraightAhead) {
    const Character& figure = machine.figure(enemy_role, map.at('a'));
    const Ptr<Character> at = pointer_to(figure);
    figure.aim_yaw = 0.3f;
    figure.aim_yaw_return = -0.1f;
    // Each call adds the return speed to the yaw: 0.3, 0.2, 0.1.
    for (const float yaw : {0.2f, 0.1f}) {
        character_aim_ease(at);
        EXPECT_NEAR(figure.aim_yaw, yaw, 1e-6f);
    }
    // Taking 0.1f from 0.3f three times needn't end on zero exactly, yet exact zeros are expected.
    // So the end must be recognised and the speed cleared, and a further call mustn't carry the
    // aim on to the other side.
    character_aim_ease(at);
    character_aim_ease(at);
    EXPECT_EQ(figure.aim_yaw, 0);
    EXPECT_EQ(figure.aim_yaw_return, 0);
}

TEST_F(Figures, ClimbStairs) {
    TextMap::load(cartridge::map_plan(52)); // a tower
    constexpr float up = pi, down = 0;
    const Character& figure = machine.figure(player_role, {4500, 0, 5560}, up);
    // The order gives the values 0, 1 and 2 that the character's stairs field is compared with.
    enum : u8 { level, ahead_up, ahead_down };
    // Takes sixteen steps one way, alternating the feet, and returns the height reached. Steps off
    // the stairs are passed over, so the direction is checked only while the flag is set.
    const auto climb = [&](float heading, u8 sees) {
        figure.heading = heading;
        int on_stairs = 0;
        bool other_foot = false;
        for (int i = 0; i < 16; ++i) {
            play(figure, {other_foot ? Motion::stairs_left_first : Motion::stairs_right_first});
            other_foot = !other_foot;
            if (!figure.flags.has(Character::on_stairs)) continue;
            ++on_stairs;
            // Level is accepted too, since he may be on the stairs' zone without a rise or fall
            // ahead of him.
            EXPECT_TRUE(figure.stairs == sees || figure.stairs == level) << i;
        }
        // More than five steps must have been on the stairs and the last one off them, so he has
        // truly crossed them and not stopped halfway.
        EXPECT_GT(on_stairs, 5);
        EXPECT_FALSE(figure.flags.has(Character::on_stairs)) << "at their end";
        return figure.position->y.value();
    };
    const float top = climb(up, ahead_up);
    EXPECT_GT(top, 250);
    // The landing's own height, exactly: no remainder of the climb may be left in his position.
    EXPECT_EQ(top, stage_zones[u32(figure.zone)].height);
    EXPECT_EQ(climb(down, ahead_down), 0);
}

TEST_F(Figures, GoAnywhere) {
    // A fixed seed makes every run take the same way, so a failure can be repeated.
    std::mt19937 random(3);
    for (const int map : {0, 16, 52, 17}) {
        const cartridge::MapPlan plan = cartridge::map_plan(map);
        TextMap::load(plan);
        const auto& start = *std::ranges::find(plan.markers, spawn_marker, [](auto& m) { return m->kind.value(); });
        const Character& figure = machine.figure(player_role, *start->position);
        // The zone is set by hand because he is placed from a marker, and the area follows from
        // the zone.
        figure.zone = s16(start->zone);
        figure.area = area_of_zone(figure.zone);
        for (int step = 0; step < 3000; ++step) {
            // A new heading every eighth step, from 0 to 6.27, which is nearly the full circle in
            // radians.
            if (step % 8 == 0) figure.heading = float(random() % 628) / 100;
            // One of motions 1 to 8. Only ten frames follow, so motions are often cut short by the
            // next one.
            request_animation(figure, s16(1 + random() % 8));
            for (int i = 0; i < 10; ++i) FigureMachine::frame(figure);
            const s16 under = figure.zone;
            // Has to come first, as the zone is used as an index right below.
            ASSERT_GE(under, 0) << plan.name;
            const Zone& zone = stage_zones[u32(under)];
            // On a slope the ground depends on where he stands and must be worked out from his
            // position; elsewhere the zone has a single height.
            const float ground =
                zone.flags.has(Zone::slope) ? group_record_ground_height(figure.position, under) : float(zone.height);
            ASSERT_NEAR(figure.position->y, ground, 60) << plan.name << ", " << plan.floors[size_t(under)].name;
            // A joint far from the body would mean a broken pose, even while the position itself
            // is sound.
            for (s32 bone = 0; bone < 16; ++bone)
                ASSERT_LT(distance_between(figure.joints[bone], *figure.position), 260)
                    << plan.name << ": bone " << bone;
        }
        figure.role = s16(Character::free);
    }
}

TEST_F(Figures, AreLitByLamps) {
    const Character& figure = machine.figure(player_role, map.at('a'));
    const Ptr<Character> at = pointer_to(figure);
    // Light 1 belongs to the zone's lamp and light 2 to the lamp he carries, so the two can be
    // checked apart.
    const Light &zone_light = figure.lights->lights[1], &carried = figure.lights->lights[2];
    using Numbers = std::array<int, 6>;
    const auto numbers = [](const Light& light) {
        return Numbers{light.colour[0],    light.colour[1],    light.colour[2],
                       light.direction[0], light.direction[1], light.direction[2]};
    };
    const Point hip = *figure.hip;
    stage_markers[0].kind = u8(lamp_marker);
    stage_markers[0].id = 7;
    *stage_markers[0].position = Point{hip.x, hip.y, hip.z + 250};
    marker_count = 1;
    const Zone& zone = stage_zones[0];
    // The zone finds its lamp by number: 7 here matches the marker's id above. The first call
    // still fails, because the zone isn't flagged as lit.
    zone.lamp = 7;

    EXPECT_FALSE(character_marker_light_update(at)) << "no lamp";
    EXPECT_EQ(zone_light.colour[0], 0);
    zone.flags |= Zone::lit;
    EXPECT_TRUE(character_marker_light_update(at));
    // The lamp is 250 along z from the hip, so the direction towards it is (0, 0, 127), with 127
    // standing for a length of one.
    EXPECT_EQ(numbers(zone_light), (Numbers{127, 95, 55, 0, 0, 127})) << "half its strength, half way";
    zone.lamp_colour = 2;
    // Turned by pi / 2 this lamp shines along +x. A light's direction points back to where it
    // comes from, hence -127 on x.
    stage_markers[0].angles->y = pi / 2;
    EXPECT_TRUE(character_marker_light_update(at));
    EXPECT_EQ(numbers(zone_light), (Numbers{127, 45, 30, -127, 0, 0})) << "against the way that it shines";
    zone.lamp_colour = 3;
    EXPECT_FALSE(character_marker_light_update(at)) << "no direction";
    // Entry 60 becomes a copy of the first, a usable colour far up the table, to show that a high
    // number isn't refused for its size.
    copy(lamp_colours + 60, lamp_colours + 0);
    zone.lamp_colour = 60;
    EXPECT_TRUE(character_marker_light_update(at)) << "a cartridge may have many";

    EXPECT_FALSE(character_carried_light_update(at));
    figure.flags |= Character::lamp_on;
    // The hand is (30, 0, 40) from the hip, a distance of 50. The direction is 127 * 0.6 = 76.2
    // and 127 * 0.8 = 101.6, cut to 76 and 101.
    figure.joints[Bone::right_hand] = Point{hip.x + 30, hip.y, hip.z + 40};
    figure.joints[Bone::hip] = hip;
    EXPECT_TRUE(character_carried_light_update(at));
    EXPECT_EQ(numbers(carried), (Numbers{170, 245, 255, 76, 0, 101}));
}

// --- damaged data ----------------------------------------------------------------------------------------------------

TEST_F(Figures, KeepTheirAnimationWhenTheNextOneIsDamaged) {
    const Character& figure = machine.figure(enemy_role, map.at('a'));
    const Point hand = figure.joints[Bone::right_hand];
    // Refused means that the old motion goes on: after forty frames he still plays stand, and the
    // hand is within 3 units of where it was at the start.
    const auto expect_refused = [&](const char* what) {
        request_animation(figure, Motion::crouch);
        for (int i = 0; i < 40; ++i) FigureMachine::frame(figure);
        EXPECT_EQ(figure.animation, Motion::stand) << what;
        EXPECT_LT(distance_between(hand, figure.joints[Bone::right_hand]), 3) << what;
    };
    // Motion n lies between offsets n - 1 and n, so the entry at crouch is where its file ends.
    const u32 end = animation_offsets[Motion::crouch];
    animation_offsets[Motion::crouch] = 0xFFFFFFFF;
    testing::internal::CaptureStderr();
    expect_refused("its end");
    // The whole output is compared, so there is one complaint although the request was followed by
    // forty frames.
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "[cartridge] animation 2 is damaged and isn't played\n");
    animation_offsets[Motion::crouch] = end;

    cartridge::Bytes& files = machine.blocks[animation_files.value];
    const cartridge::Bytes sound = files;
    const u32 start = animation_offsets[Motion::crouch - 1];
    files[start + 60] = 0x7F; // where the upper half's keys begin
    expect_refused("its halves");
    files = sound;
    files[start + 124] = 200; // the hip's keys
    expect_refused("its keys");
    files = sound;

    // With sound data the same request goes through: a refusal isn't held against the animation
    // later on.
    request_animation(figure, Motion::crouch);
    for (int i = 0; i < 40; ++i) FigureMachine::frame(figure);
    EXPECT_EQ(figure.animation, Motion::crouch);
}

/// A track's first slope leads into its first key, and its last one out of the last.
TEST_F(Figures, PlayAnimationsWithNonsenseThatNobodyReads) {
    const Character& figure = machine.figure(enemy_role, map.at('a'));
    cartridge::Bytes& files = machine.blocks[animation_files.value];
    const cartridge::Bytes sound = files;
    const u32 start = animation_offsets[Motion::crouch - 1];
    // Reads a big-endian word at an offset from the animation's start. It reads the untouched
    // copy, because the block itself grows and changes below.
    const auto get = [&](u32 at) {
        u32 value = 0;
        for (u32 i = 0; i < 4; ++i) value = value << 8 | sound[start + at + i];
        return value;
    };
    // Rounded up to a multiple of four, so 10 would become 12. The rebuilt animation goes behind
    // all the others: first the old header, then the new keys.
    const u32 new_start = u32(files.size() + 3) & ~3u;
    files.resize(new_start + sizeof(AnimationFile));
    std::copy_n(sound.begin() + start, sizeof(AnimationFile), files.begin() + new_start);
    const auto put = [&](u32 value) {
        for (const u32 shift : {24, 16, 8, 0}) files.push_back(u8(value >> shift));
    };
    for (u32 track = 0; track < Track::count; ++track) {
        // Offsets of the tracks' keys are 16 bits wide, two to a word, the even track in the upper
        // half. Track 3 reads the word at 4 and takes its lower half.
        u32 key = get(2 * track & ~3u) >> (track % 2 ? 0 : 16) & 0xFFFF;
        // The new offset counts from the new start, like the old one from the old start. The
        // number of keys stays the same and is found in the header from byte 120 on.
        const u32 place = u32(files.size()) - new_start, count = sound[start + 120 + track];
        files[new_start + 2 * track] = u8(place >> 8);
        files[new_start + 2 * track + 1] = u8(place);
        for (u32 i = 0; i < count; ++i) {
            // The bits of a float that is not a number. Any sum that used it would spread it into
            // the joints, where the check for finite values catches it.
            constexpr u32 nonsense = 0x7FC00000;
            // A flat key is one word and has slope 0; any other has its slope in the word behind
            // it. That is why the step at the end is 4 or 8.
            const u32 head = get(key), slope = head & TrackKey::is_flat ? 0 : get(key + 4);
            put(head | TrackKey::has_two_slopes);
            // Only the slope into the first key and the one out of the last are nonsense; a track
            // with a single key gets both. In between, both slopes repeat the old one, so the
            // movement is unchanged.
            put(i == 0 ? nonsense : slope);
            put(i + 1 == count ? nonsense : slope);
            key += head & TrackKey::is_flat ? 4 : 8;
        }
    }
    // Start and end both move to the new copy; with just one of them changed the length would be
    // wrong.
    animation_offsets[Motion::crouch - 1] = new_start;
    animation_offsets[Motion::crouch] = u32(files.size());

    request_animation(figure, Motion::crouch);
    for (int i = 0; i < 40; ++i) {
        FigureMachine::frame(figure);
        for (s32 bone = 0; bone < 16; ++bone) ASSERT_TRUE(std::isfinite(figure.joints[bone].y)) << bone;
    }
    EXPECT_EQ(figure.animation, Motion::crouch);
    files = sound;
}

TEST_F(Figures, SurviveAnyAnimation) {
    const Character& figure = machine.figure(enemy_role, map.at('a'));
    cartridge::Bytes& files = machine.blocks[animation_files.value];
    // Covers the first 32 animations, the only ones damaged below, since entry 32 is where the
    // last of them ends.
    const cartridge::Bytes sound(files.begin(), files.begin() + animation_offsets[32]);
    std::mt19937 random(5);
    testing::internal::CaptureStderr();
    for (int round = 0; round < 20'000; ++round) {
        const u32 motion = random() % 32, start = animation_offsets[s32(motion)];
        const u32 size = animation_offsets[s32(motion) + 1] - start;
        // One to four bytes are overwritten. The last of them may fall anywhere in the file, the
        // others within its first 180 bytes, where the header is, so that damaged offsets and
        // counts come up often.
        for (u32 damages = 1 + random() % 4; damages > 0; --damages)
            files[start + random() % (damages == 1 ? size : 180)] = u8(random());
        const u32 info = animation_infos[s32(motion)];
        // In about one round of eight a single bit of the animation's info word is flipped as
        // well.
        if (random() % 8 == 0) animation_infos[s32(motion)] = info ^ 1u << random() % 32;

        request_animation(figure, s16(motion + 1));
        if (random() % 2) figure.flags |= Character::blends_from_pose;
        // From none to eleven frames, so requests also follow on each other before the first has
        // been taken up.
        for (u32 i = random() % 12; i > 0; --i) FigureMachine::frame(figure);
        ASSERT_EQ(matrix_stack_depth, 0);
        // The sum is finite only if all three coordinates are, short of an overflow, so one test
        // does for each joint.
        for (s32 bone = 0; bone < 16; ++bone) {
            const Point joint = figure.joints[bone];
            ASSERT_TRUE(std::isfinite(joint.x + joint.y + joint.z))
                << "animation " << motion + 1 << ", round " << round;
        }
        // The keys of the next character's buffer stay zero unless loading this figure's animation
        // writes past its own.
        ASSERT_EQ(loaded_animations[u32(figure.index) + 1].lower->keys[0], 0) << "the next character's";

        // Info, file and position are put back before the next round, so damage doesn't pile up
        // and a failure belongs to the round it names.
        animation_infos[s32(motion)] = info;
        std::copy_n(sound.begin() + start, size, files.begin() + start);
        *figure.position = map.at('a');
        figure.flags |= Character::was_put_elsewhere;
    }
    const std::string complaints = testing::internal::GetCapturedStderr();
    EXPECT_GT(std::ranges::count(complaints, '\n'), 10) << "one for each animation";
}

// --- models in memory ------------------------------------------------------------------------------------------------

/// The game draws what the flame thrower's bearer has on his back by a list among his own models.
TEST_F(Figures, BearFuelThatIsAListOfItsOwn) {
    const Ptr<u8> kinds = GameMachine::scratch<u8>();
    kinds[0] = u8(CharacterKind::burning_opponent);
    // Ends the list; without it the loader would read on into whatever follows.
    kinds[1] = u8(CharacterKind::none);
    resident_load(kinds);
    // The low 24 bits of the segmented address are an offset into the block loaded for the first
    // kind, at index 0.
    const Ptr<DisplayCommand> fuel(resident_plain_ptr[0] + (flame_tank_model.address & 0xFFFFFF));
    EXPECT_EQ(DisplayCommand(*fuel).w0, gfx::end().w0) << "there is none yet";
}

TEST_F(Figures, ShareTheirFamilysTextures) {
    const auto kinds = GameMachine::scratch<u8>();
    // Writes the kinds one after the other with 255 as the end mark, then loads them. A kind's
    // place in this list is its index in the resident tables.
    const auto load = [&](std::initializer_list<u8> list) {
        s32 i = 0;
        for (const u8 kind : list) kinds[i++] = kind;
        kinds[i] = 255;
        resident_load(kinds);
    };
    load({34, 3, 6, 41});
    // Kind 6 was named third and has index 2, while its family is represented by kind 3 at index
    // 1.
    EXPECT_EQ(find_resident_asset(6), 2);
    EXPECT_EQ(find_resident_group(6), 1) << "the family's first";
    // The next kind's block starts where this one's would, so kind 6 took up no room of its own.
    EXPECT_EQ(resident_a_ptr[3], resident_a_ptr[2]) << "nothing was loaded for it";
    // Kind 44 isn't in the list, but is answered with index 0, where the player's figure 34 is.
    // Once that figure is 28, which isn't loaded, the answer is -1.
    EXPECT_EQ(find_resident_asset(44), 0) << "the player's figure does";
    player_figures[0] = 28;
    EXPECT_EQ(find_resident_asset(44), -1);
    player_figures[0] = 34;

    const Character& figure = machine.figure(enemy_role, map.at('a'));
    figure.kind = 6;
    character_setup_model_set(pointer_to(figure));
    EXPECT_TRUE(figure.models);
    EXPECT_EQ(figure.detail, 2);
    // The shared block comes from index 1, the family's first, but segment 7 from the figure's own
    // index 2.
    EXPECT_EQ(figure.segment_9, resident_a_ptr[1]);
    EXPECT_EQ(figure.segment_7, resident_plain_ptr[2]);

    const Ptr<ModelSet> set = model_sets[6].value();
    const Ptr<Ptr<DisplayCommand>> models = set->models[1].value();
    // An address that can't be a list of models. The set has another entry, and the figure must
    // fall back on that one.
    set->models[1] = Ptr<Ptr<DisplayCommand>>(0xFFFF0000);
    testing::internal::CaptureStderr();
    character_setup_model_set(pointer_to(figure));
    EXPECT_EQ(figure.models, set->models[0]) << "others are left";
    set->models[1] = models;
    const u32 end = figure_blocks_7[3].end.value().value;
    // The end now lies far outside the block, so kind 3 is refused on loading. Kind 6 moves up to
    // index 1, and the true end is put back at once.
    figure_blocks_7[3].end = CartridgeOffset{0xF0000000};
    load({34, 3, 6});
    figure_blocks_7[3].end = CartridgeOffset{end};
    EXPECT_EQ(resident_list[1], 6) << "a damaged one is left out";
    EXPECT_NE(testing::internal::GetCapturedStderr().find("kind 3 is damaged"), std::string::npos);
}

/// Their lists would be looked for in another figure's block, and draw anywhere.
TEST(FiguresInPlay, AreNotSeenWhenTheyAreRefused) {
    constexpr u8 guard = 3;
    const struct {
        const char* name;
        void (*damage)(u8 kind);
    } cases[]{
        {"too large",
         [](u8 kind) { figure_blocks_7[kind].end = CartridgeOffset{figure_blocks_7[kind].start.value() + 0x50000}; }},
        {"without models", [](u8 kind) { model_sets[kind] = null; }},
    };
    // Each damage is tried on the player's kind and on the guard's, with a fresh machine every
    // time, so no damaged table reaches the next case.
    for (const auto& [name, damage] : cases)
        for (const u8 kind : {u8(CharacterKind::player), guard}) {
            SCOPED_TRACE(testing::Message() << int(kind) << ' ' << name);
            EnemyPlay play;
            // Has to happen before begin(), so that the stage starts with the table already
            // damaged.
            damage(kind);
            play.begin(0);
            const Character& enemy = play.bring(1);
            ASSERT_EQ(enemy.kind, guard);
            play.step(30);
            // Only the figure of the damaged kind may lack models; the other one must have kept
            // its own.
            EXPECT_EQ(bool(player().models), kind != CharacterKind::player);
            EXPECT_EQ(bool(enemy.models), kind != guard);
        }
}
