/// What flies and goes off: rockets, seeking shots, bombs, charges, and the blasts that they make.
#include "game/events/event_screens.hpp"
#include "game/stage/progress.hpp"
#include "game/system/pad_input.hpp"
#include "game/weapons/blasts.hpp"
#include "game/weapons/bombs.hpp"
#include "game/weapons/charges.hpp"
#include "game/weapons/flame_puffs.hpp"
#include "game/weapons/flame_stream.hpp"
#include "game/weapons/rockets.hpp"
#include "game/weapons/seeking_shots.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"
#include "game/world/lights.hpp"
#include "game/world/noises.hpp"

#include "tests/game/shooting_range.hpp"

using namespace game;

// Every test gets a fresh walled hall, with 'a', 'b' and 'c' in one row from left to right. Shots
// between them run along x and end at a wall if nothing stops them.
struct Missiles : ShootingRange {
    TextMap hall{"############", "#..........#", "#a...b....c#", "#..........#", "############"};
    Missiles() { hall.load(); }

    // Looks at the pool's records themselves rather than at running updates, so a test can tell
    // that a finished blast has given its record back.
    static u32 zones() {
        u32 count = 0;
        for (u32 i = 0; i < blast_zones.count; ++i) count += blast_zones[i].in_use != 0;
        return count;
    }
};

// --- blasts ----------------------------------------------------------------------------------------------------------

TEST_F(Missiles, BlastsReachAsFarAsTheyGrow) {
    const Point at = hall.at('a');
    const auto thing = machine.thing(at, {10, 10, 10});
    const Missile& record = *thing->record.as<Missile>();
    constexpr struct {
        BlastSize size;
        float distance, height;
        s16 area;
        bool reaches;
    } cases[]{
        {BlastSize::large, 240, 0, 0, true},  {BlastSize::large, 255, 0, 0, false},
        {BlastSize::small, 95, 0, 0, true},   {BlastSize::small, 105, 0, 0, false},
        {BlastSize::large, 100, 0, 1, false}, {BlastSize::large, 100, 70, 0, false},
    };
    // The thing sits at 'a' and the blast moves away from it along x. A large one still reaches it
    // from 240 but not from 255, a small one from 95 but not from 105. The last two cases are near
    // enough at 100, and miss only because of the other area or the height of 70.
    for (const auto& [size, distance, height, area, reaches] : cases) {
        record.hit_points = 1;
        // The damage test runs after each step, since the blast grows and may reach the thing only
        // late. The hit points must end at 0 and not below, although later steps test the same
        // blast again.
        ASSERT_TRUE(blast_zone_spawn(at.x + distance, height, at.z, area, 0, size, 9));
        while (step<blast_zone_update>()) damage_zone_thing_test(thing->record.as<Missile>());
        EXPECT_EQ(record.hit_points, reaches ? 0 : 1) << int(size) << " from " << distance;
        EXPECT_EQ(zones(), 0u);
    }
}

TEST_F(Missiles, BlastsThrowEnemiesDownAndSpareTheirOwn) {
    // The routines that hurt are other rooms' business: here it counts that each is called once.
    const auto player = armed(player_role, hall.at('a'));
    const Point at = hall.at('a');
    spawn_large_blast(at.x + 60, 0, at.z, 0, Character::player, 1);
    step<blast_zone_update>();
    for (int i = 0; i < 8; ++i) step<blast_zone_update>();
    area_damage_apply(player->record.as<Character>());
    EXPECT_EQ(blast_zones[0].hurt, 0); // spared
    // The same blast at the same distance, but without the player as its owner. It takes the next
    // record, so its mark is read from blast_zones[1] and can't be mixed up with the first one's.
    spawn_large_blast(at.x + 60, 0, at.z, 0, 0, 1);
    for (int i = 0; i < 8; ++i) step<blast_zone_update>();
    area_damage_apply(player->record.as<Character>());
    EXPECT_EQ(blast_zones[1].hurt, BlastZone::first_player);
}

TEST_F(Missiles, MoreBlastsThanZones) {
    int made = 0;
    // A spawn yields 1 when it finds a free record and 0 when it doesn't, so the sum is the number
    // of blasts made: 15 of the 20 asked for.
    for (int i = 0; i < 20; ++i) made += spawn_large_blast(5000, 0, 5000, 0, 0, 1);
    EXPECT_EQ(made, 15); // as many as the pool has records
    EXPECT_EQ(zones(), 15u);
    // These blasts are in area 0, so -1 stays only if nothing writes the flash. A spawn that finds
    // the pool full must leave the light alone too, unlike one refused during an event.
    flashing_area = -1;
    spawn_large_blast(5000, 0, 5000, 0, 0, 1);
    EXPECT_EQ(flashing_area, -1);
    while (step<blast_zone_update>()) {
    }
    EXPECT_EQ(zones(), 0u);
    game_mode_bits |= mode_event;
    EXPECT_FALSE(spawn_large_blast(5000, 0, 5000, 0, 0, 1)); // nothing goes off in scenes
    EXPECT_EQ(flashing_area, 0);                             // but one sees its light
}

// --- rockets and seeking shots ---------------------------------------------------------------------------------------

TEST_F(Missiles, RocketsTurnToWhomThePlayerHasLockedOnTo) {
    load_open_field();
    const auto player = armed(player_role, {5000, 0, 5000}, Weapon::launcher);
    // The enemy stands 1430 ahead of the muzzle and 400 to the side, about 16 degrees off the line
    // along x, so a rocket that flies straight on passes him.
    const auto enemy = armed(enemy_role, {6500, 0, 5400});
    *record(enemy).hip = {6500, 100, 5400};
    for (const bool locked : {false, true}) {
        aim(player);
        locked_targets[0] = locked ? enemy->record.as<Character>() : Ptr<Character>();
        // Kept null before the launch and after each step, so that the lock is the only difference
        // between the two rounds.
        aimed_bodies[0] = null;
        ASSERT_TRUE(rocket_launch(player, 5070, hand_height, 5000, 5, 0));
        int frames = 0;
        while (step<rocket_update>()) {
            aimed_bodies[0] = null;
            ++frames;
        }
        // Blast zones aren't stepped in this test, so a blast would stay and be counted in later
        // rounds. That is why the round without a lock has to come first.
        EXPECT_EQ(all<blast_zone_update>().size(), locked ? 1u : 0u); // a miss vanishes without a blast
        EXPECT_EQ(frames < 60, locked);
    }
}

TEST_F(Missiles, RocketsAndSeekingShotsGoOffAtWalls) {
    const auto player = armed(player_role, hall.at('a'), Weapon::launcher), enemy = armed(enemy_role, hall.at('c'));
    aim(player);
    const Point muzzle = *record(player).bones[Bone::right_hand].translation;
    // In another area the enemy doesn't stop the rocket. It flies past him to the wall, which is
    // why the blast's centre has to lie beyond 'c'.
    record(enemy).area = 1;
    rocket_launch(player, muzzle.x, muzzle.y, muzzle.z, 5, 0);
    while (step<rocket_update>()) {
    }
    ASSERT_EQ(all<blast_zone_update>().size(), 1u);
    EXPECT_GT(blast_zones[0].centre->x, hall.at('c').x);

    // It flies to where the player was. The slower one comes to the wall with the end of a step.
    *record(enemy).bones[Bone::left_hand].translation = {hall.at('c').x, 100, hall.at('c').z};
    *record(player).hip = {hall.at('a').x, 100, hall.at('a').z};
    record(enemy).area = 0;
    // The speed is 25 at difficulty 0 and 45 at difficulty 2, so a way of about 950 takes some 38
    // or 21 frames.
    for (const u8 difficulty : {0, 2}) {
        stage_progress->difficulty = difficulty;
        spawn_character_shot(enemy);
        EXPECT_NEAR(all<character_shot_update>()[0]->record.as<Missile>()->speed, 25 + 10 * difficulty, 0.01);
        // Moved aside only after the shot has left, so that it flies on to the wall instead of
        // meeting him. He is put back afterwards, for the next round has to aim along the same
        // line.
        record(player).position->z += 80;
        int frames = 0;
        while (step<character_shot_update>()) ++frames;
        EXPECT_NEAR(frames, 950.0f / (25 + 10 * float(difficulty)), 5);
        record(player).position->z -= 80;
    }
    // One from the rocket and one from each of the two shots; none has been stepped, so all are
    // still there.
    EXPECT_EQ(all<blast_zone_update>().size(), 3u);
}

// --- bombs -----------------------------------------------------------------------------------------------------------

TEST_F(Missiles, BombsBounceOrFindThePlayer) {
    const auto player = armed(player_role, hall.at('a')), thrower = armed(enemy_role, hall.at('c'));
    record(thrower).kind = CharacterKind::cloaked_opponent;
    const Point from = hall.at('c');
    // Throws a bomb from 'c' and updates its slot directly until no bomb is left, checking on each
    // frame that it is neither under the floor nor inside a wall. Gives back the bounces it had
    // made by the end.
    const auto fly = [&](float heading) {
        record(thrower).heading = heading;
        EXPECT_TRUE(spawn_thrown_bomb(thrower, from.x, 120, from.z, 0, 25));
        s16 bounces = 0;
        while (!all<thrown_bomb_update>().empty()) {
            const auto slot = all<thrown_bomb_update>()[0];
            const Bomb& bomb = *slot->record.as<Bomb>();
            thrown_bomb_update(slot);
            bounces = bomb.bounces;
            EXPECT_GE(bomb.missile->position->y, 0);
            EXPECT_TRUE(hall.is_floor(*bomb.missile->position));
        }
        return bounces;
    };
    // With the player 2000 away the bomb can't find him and has to use up its three bounces. Once
    // he is back, one thrown his way must go off before the third.
    record(player).position->x -= 2000;
    EXPECT_EQ(fly(quarter), 3); // into the wall behind him
    record(player).position->x += 2000;
    EXPECT_EQ(all<blast_zone_update>().size(), 1u);
    EXPECT_LT(fly(-quarter), 3); // towards the player
    EXPECT_EQ(all<blast_zone_update>().size(), 2u);

    // It has to be near before it moves, and so comes near enough to hurt.
    const Point target = *record(player).position;
    spawn_thrown_bomb(thrower, target.x + 160, 120, target.z, 0, 25);
    const auto near = all<thrown_bomb_update>()[0];
    const Missile& bomb = *near->record.as<Missile>();
    // State and motion are set by hand, so that the steps are known. At 160 the bomb is still too
    // far off, and the first update only moves it by 40 to 120. The second finds it near and sets
    // it off. If the distance were tested after the move, the first update would already end it.
    bomb.state = Bomb::falls;
    *bomb.motion = {-40, 0, 0};
    thrown_bomb_update(near);
    EXPECT_EQ(bomb.position->x, target.x + 120);
    EXPECT_EQ(all<thrown_bomb_update>().size(), 1u);
    thrown_bomb_update(near);
    EXPECT_TRUE(all<thrown_bomb_update>().empty());
    EXPECT_EQ(all<blast_zone_update>().size(), 3u);

    spawn_thrown_bomb(thrower, from.x, 120, from.z, 0, 25);
    record(thrower).health = 0; // it goes with him, without a blast
    step<thrown_bomb_update>();
    EXPECT_TRUE(all<thrown_bomb_update>().empty());
    EXPECT_EQ(all<blast_zone_update>().size(), 3u);
}

// --- charges ---------------------------------------------------------------------------------------------------------

TEST_F(Missiles, ChargesWaitForTheButtonOrTheFuse) {
    const auto player = armed(player_role, hall.at('a')), enemy = armed(enemy_role, hall.at('c'));
    for (const auto thrower : {player, enemy}) {
        const Point at = *record(thrower).position;
        record(thrower).joints[Bone::right_hand] = at;
        ASSERT_TRUE(spawn_charge(thrower));
    }
    int frames = 0;
    while (all<charge_update>().size() == 2) step<charge_update>(), ++frames;
    EXPECT_EQ(frames, 303); // the enemy's went off in the 302nd, and is gone in the next one
    // Longer than the enemy's whole fuse, and the player's charge still lies there: it waits for
    // his button.
    for (int i = 0; i < 400; ++i) step<charge_update>();
    ASSERT_EQ(all<charge_update>().size(), 1u);

    // Lets the blast of the enemy's charge run out first, or the count at the end would be two.
    while (step<blast_zone_update>()) {
    }
    // The press lasts for a single step, so the charge has to notice it in that one. The second
    // step removes the charge, as it did after the fuse.
    input_pressed[0] = 0x0400;
    step<charge_update>();
    input_pressed[0] = 0;
    step<charge_update>();
    EXPECT_TRUE(all<charge_update>().empty());
    EXPECT_EQ(all<blast_zone_update>().size(), 1u);
}

TEST_F(Missiles, ChargesCanBeShot) {
    const auto player = armed(player_role, hall.at('a'));
    // Puts the charge between the two, so that the enemy's shot from 'c' towards 'a' comes to it
    // before it can reach the player.
    record(player).joints[Bone::right_hand] = hall.at('b');
    spawn_charge(player);
    step<charge_update>();
    all<charge_update>()[0]->record.as<Missile>()->position->y = 95; // at a shot's height
    const auto enemy = armed(enemy_role, hall.at('c'));
    point(enemy, -quarter);
    fire(enemy, single_shot, 50);
    step<charge_update>();
    EXPECT_EQ(all<blast_zone_update>().size(), 1u);
}

TEST_F(Missiles, OneChargeSetsOffTheNext) {
    const auto player = armed(player_role, hall.at('a'));
    // The blast below starts 100 from the first charge, 300 from the second and 500 from the
    // third. A large blast reaches about 250, so it sets off only the first, and each charge then
    // has to light the next one, 200 further on.
    for (const float distance : {0.0f, 200.0f, 400.0f}) {
        record(player).joints[Bone::right_hand] = {hall.at('a').x + distance, 0, hall.at('a').z};
        spawn_charge(player);
    }
    step<charge_update>();
    spawn_large_blast(hall.at('a').x - 100, 0, hall.at('a').z, 0, 0, 1);
    int frames = 0;
    // The limit ends the loop if the chain breaks and a charge is left lying.
    for (; frames < 100 && !all<charge_update>().empty(); ++frames) {
        step<blast_zone_update>();
        step<charge_update>();
    }
    // Had one blast set off all three, they would be gone much sooner.
    EXPECT_GT(frames, 20); // one after the other
    EXPECT_LT(frames, 70);
}

// --- the flame thrower -----------------------------------------------------------------------------------------------

TEST_F(Missiles, FlamesGrowUntilTheyMeetSomething) {
    const auto thrower = armed(enemy_role, hall.at('a'), Weapon::flame_thrower);
    ASSERT_TRUE(spawn_flame_stream(thrower));
    constexpr u8 commanded_to_fire = 0x20;
    record(thrower).phase = commanded_to_fire;
    std::vector<float> lengths;
    // The length is noted before the puffs are updated. It starts at 50 and is 170 three steps
    // later, 40 a step. At that rate 610 takes 14 steps more, so 40 steps are plenty to reach the
    // full length.
    for (int i = 0; i < 40; ++i) {
        step<flame_stream_update>();
        lengths.push_back(stream_length);
        step<flame_puff_update>();
    }
    EXPECT_EQ(lengths[0], 50);
    EXPECT_EQ(lengths[3], 170);
    EXPECT_NEAR(lengths.back(), 610, 45); // its longest
    EXPECT_FALSE(all<flame_puff_update>().empty());

    const auto victim = armed(player_role, hall.at('b'));
    // One update has to be enough to cut the full stream back to the person who now stands in it
    // at 'b'.
    step<flame_stream_update>();
    EXPECT_LT(stream_length, 400);
    (void)victim;

    record(thrower).phase = 0;
    // The puffs are stepped along with the stream, because those already in the air have to burn
    // out by themselves after it stops.
    for (int i = 0; i < 40; ++i) step<flame_stream_update>(), step<flame_puff_update>();
    EXPECT_EQ(stream_length, 0);
    EXPECT_TRUE(all<flame_puff_update>().empty());
}

TEST_F(Missiles, ScriptsLightFlamesAndPutThemOut) {
    const auto thrower = armed(enemy_role, hall.at('a'), Weapon::flame_thrower);
    ASSERT_TRUE(spawn_flame_stream(thrower));
    // In an event the thrower's phase, never set here, doesn't matter. The stream stays at 0 until
    // a screen command lights it, and shrinks to 0 again after the other one.
    game_mode_bits = mode_event | event_is_updated;
    step<flame_stream_update>();
    EXPECT_EQ(stream_length, 0);
    screen2d_run(EventScreen::flame_starts);
    for (int i = 0; i < 5; ++i) step<flame_stream_update>();
    EXPECT_GT(stream_length, 50);
    screen2d_run(EventScreen::flame_stops);
    for (int i = 0; i < 40; ++i) step<flame_stream_update>();
    EXPECT_EQ(stream_length, 0);
}
