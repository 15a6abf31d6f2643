/*
 * Fires guns, pellets and rockets on small maps and checks what a shot meets, how much it hurts,
 * what mark it leaves and when it ends. A typical test loads a map, arms its people, lets fire
 * step the shots until none is left, then reads damage from the records and marks from the object
 * pool. People, shots, marks, flashes and aim lines share that pool, so cases that need a fresh
 * scene empty it and clear aim_lines[0] too. Difficulty, damages, areas in play and mode bits are
 * globals that tests write between shots, so in places the order of cases matters.
 */
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/weapons/blasts.hpp"
#include "game/weapons/hit_marks.hpp"
#include "game/weapons/hits.hpp"
#include "game/weapons/impact_flash.hpp"
#include "game/weapons/rockets.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/character_states.hpp"
#include "game/world/placements.hpp"
#include "tests/game/shooting_range.hpp"

using namespace game;

struct Shots : ShootingRange {
    // Looks through the pool for slots whose callback is still hit_mark_update, so a mark that has
    // been removed drops out of the next call's result.
    std::vector<Ptr<HitMark>> marks() const {
        std::vector<Ptr<HitMark>> found;
        for (const auto slot : all<hit_mark_update>()) found.push_back(slot->record.as<HitMark>());
        return found;
    }
};

// --- what they hit ---------------------------------------------------------------------------------------------------

// s shoots along the row; e is an enemy, o another player's opponent, t a thing, p a pillar that only shots heed.
TEST_F(Shots, HitWhatIsFirst) {
    // In "#s..t.e..#" the thing in column 4 stands before the enemy in column 6, so the thing
    // takes the shot and the enemy stays unhurt. In "#e.s.....#" the enemy is behind the shooter,
    // who points along +x, so the wall is hit.
    constexpr struct {
        const char* row;
        char hit; // or # for a wall
    } cases[]{
        {"#s...e...#", 'e'}, {"#s.#.e...#", '#'}, {"#s..t.e..#", 't'}, {"#s...e.t.#", 'e'},
        {"#s.......#", '#'}, {"#s...p.e.#", 'p'}, {"#e.s.....#", '#'}, {"#.s.e.e..#", 'e'},
    };
    for (const auto& [row, hit] : cases) {
        SCOPED_TRACE(row);
        const std::string_view text = row;
        const auto has = [&](char letter) { return text.find(letter) != text.npos; };
        object_pool_init();
        // aim spawns a line only where this pointer is null. Left over from the last row, it would
        // point into the pool that was just emptied.
        aim_lines[0] = null;
        TextMap map{"##########", "#........#", text, "#........#", "##########"};
        const Point at = map.at('s');
        map.load();
        if (has('p')) put_box(map.at('p'), 30);
        const auto shooter = armed(player_role, at);
        const auto enemy = has('e') ? armed(enemy_role, map.at('e')) : Ptr<ObjectSlot>();
        const auto thing = has('t') ? machine.thing(map.at('t'), {30, 200, 30}) : Ptr<ObjectSlot>();
        // One hit is expected to take one point, so starting from 5 the thing must stand at 4
        // afterwards, and not be used up.
        if (thing) thing->record.as<Prop>()->hit_points = 5;

        EXPECT_LT(fire(shooter), 8);
        // Rows without an enemy leave the pointer null, and the && then keeps record from reading
        // through it.
        EXPECT_EQ(enemy && record(enemy).damage, hit == 'e');
        EXPECT_EQ(thing && thing->record.as<Prop>()->hit_points == 4, hit == 't');
        // The comparison yields 0 or 1, which is the expected number of marks: walls, things and
        // pillars get one, people none.
        EXPECT_EQ(marks().size(), hit != 'e');
        if (hit == 'p') {
            // The pillar reaches 30 to each side of its middle and the shot comes from low x, so
            // the mark belongs on the face at middle - 30.
            EXPECT_NEAR(marks()[0]->placement->position->x, map.at('p').x - 30, 2);
        }
    }
}

// Aiming settles on the enemy and the shot is spawned before the enemy steps aside, so the shot
// starts out with a target that is no longer in its path.
TEST_F(Shots, FlyOnWhenTheirTargetHasMoved) {
    TextMap map{"##########", "#s..e....#", "#........#", "##########"};
    map.load();
    const auto shooter = armed(player_role, map.at('s')), enemy = armed(enemy_role, map.at('e'));
    ASSERT_EQ(aim(shooter)->met, AimLine::character);
    spawn_projectile(shooter, 0, 0, 0, 20, 5, single_shot);
    // This has to follow the spawn: moved any earlier, the enemy would not be what the aim line
    // met.
    record(enemy).position->z += 100;
    int frames = 0;
    while (step<projectile_update>()) ++frames;
    // Speed 20 makes 40 a frame. From the shooter at 4150 to the wall at 4900 are 750, so about 19
    // frames are enough.
    EXPECT_LT(frames, 22);
    EXPECT_EQ(record(enemy).damage, 0);
    ASSERT_EQ(marks().size(), 1u);
    EXPECT_NEAR(marks()[0]->placement->position->x, 4900, 1);
}

// The other enemy stands between the shooter and the player on the same row, so the player can be
// hurt only if the shot passes through the first body it reaches.
TEST_F(Shots, OfEnemiesPassEnemiesAndHitThePlayer) {
    TextMap map{"##########", "#s..o..e.#", "##########"};
    map.load();
    const auto enemy = armed(enemy_role, map.at('s'), Weapon::enemy_repeater), other = armed(enemy_role, map.at('o')),
               player = armed(player_role, map.at('e'));
    fire(enemy, single_shot, 50);
    EXPECT_EQ(record(other).damage, 0);
    // The product is taken before the division, so an odd damage isn't rounded and the expected
    // value is exactly the weapon's own.
    EXPECT_EQ(record(player).damage, 2 * shot_damages[Weapon::enemy_repeater] / 2); // on the lowest difficulty
    EXPECT_EQ(record(player).shooter_weapon, Weapon::enemy_repeater);
    EXPECT_EQ(record(player).shooter, enemy);
    // The direction is relative to the one who is hit. The player was armed pointing along +x, the
    // way the shot flies, so the difference is near 0.
    EXPECT_NEAR(std::abs(wrapped_angle(record(player).shot_direction)), 0, 0.01); // it came from behind
}

TEST_F(Shots, HurtAsMuchAsTheirWeapon) {
    // A hit by the player sets this bit on top of the amount: the hand gun's 10 arrives as 10 |
    // 0x80 = 138.
    constexpr u8 by_player = 0x80;
    TextMap map{"#############################", "#s.n.......m..............f.#", "#############################"};
    map.load();
    // Declared outside the loop because the last part goes on with the pair from its final round,
    // where the enemy stands at 'n'.
    Ptr<ObjectSlot> shooter, enemy;
    constexpr std::pair<u8, u8> damages[]{
        {Weapon::hand_gun, 10}, {Weapon::repeater, 3}, {Weapon::scatter_gun, 4}, {Weapon::quiet_gun, 6}};
    // Near and far: nothing is lost on the way.
    for (const char place : {'f', 'm', 'n'}) {
        object_pool_init();
        aim_lines[0] = null;
        shooter = armed(player_role, map.at('s'));
        enemy = armed(enemy_role, map.at(place));
        for (const auto& [weapon, damage] : damages) {
            record(shooter).weapon = weapon;
            record(enemy).damage = 0;
            fire(shooter);
            EXPECT_EQ(record(enemy).damage, damage | by_player) << int(weapon) << " at " << place;
        }

        // A rocket's own hit does nothing, but nobody survives the blast.
        record(shooter).weapon = Weapon::launcher;
        // Gives the state a known value other than the one expected after the blast, so that the
        // check below can't pass on a leftover.
        record(enemy).state = s16(EnemyState::guards);
        const Point muzzle = *record(shooter).bones[Bone::right_hand].translation;
        ASSERT_TRUE(rocket_launch(shooter, muzzle.x, muzzle.y, muzzle.z, 5, 0));
        while (step<rocket_update>()) {
        }
        // The last gun left 6 | 0x80 = 134 in this field and nothing here clears it, so a 0 shows
        // that it was overwritten during the rocket's launch or flight.
        EXPECT_EQ(record(enemy).damage, 0) << "rocket at " << place;
        while (step<blast_zone_update>()) area_damage_apply(enemy->record.as<Character>());
        EXPECT_EQ(record(enemy).state, EnemyState::is_killed_by_blast) << "rocket at " << place;
    }

    // The other way round it depends on the difficulty, and never wraps.
    point(enemy, -quarter);
    record(enemy).weapon = Weapon::hand_gun;
    // The amount is multiplied by difficulty + 1 and held at 255: 4 on 2 gives 12, while 130 on 2
    // would be 390. The player's damage isn't cleared between cases, so a hit must replace the old
    // value: after 4 comes 8, not 12.
    for (const auto& [damage, difficulty, expected] :
         std::initializer_list<std::array<int, 3>>{{4, 0, 4}, {4, 1, 8}, {4, 2, 12}, {130, 2, 255}}) {
        shot_damages[Weapon::hand_gun] = u8(damage);
        stage_progress->difficulty = u8(difficulty);
        fire(enemy, single_shot, 50);
        EXPECT_EQ(record(shooter).damage, expected) << damage << " on " << difficulty;
    }
}

// For an opponent the hit leaves a small number in health instead of taking the damage off: with
// damage 10, health goes from 100 to 4 for the burning kind and to 2 for the other two.
TEST_F(Shots, HurtOpponentsByTheirKind) {
    TextMap map{"#############", "#s.....o....#", "#############"};
    map.load();
    const auto shooter = armed(player_role, map.at('s')), opponent = armed(enemy_role, map.at('o'));
    record(opponent).role = s16(Character::opponent);
    const struct { u8 damage, plain, tougher; } cases[]{{4, 4, 2}, {8, 8, 16}, {10, 4, 2}, {40, 5, 3}};
    for (const auto& c : cases) {
        shot_damages[Weapon::hand_gun] = c.damage;
        for (const auto& [kind, expected] : {std::pair<s32, u8>{CharacterKind::cloaked_opponent, c.tougher},
                                             {CharacterKind::first_opponent, c.tougher},
                                             {CharacterKind::burning_opponent, c.plain}}) {
            record(opponent).kind = u8(kind);
            // Set before each shot, since the last one has left its result here and equal results
            // in a row would otherwise prove nothing.
            record(opponent).health = 100;
            fire(shooter);
            EXPECT_EQ(record(opponent).health, expected) << int(c.damage) << ", kind " << kind;
        }
    }
}

TEST_F(Shots, OnlyMeetWhatIsInTheAreasInPlay) {
    TextMap map{"##########", "#s..e....#", "##########"};
    map.plan.area({.name = "next door", .ceiling = 1000});
    map.load();
    const auto shooter = armed(player_role, map.at('s')), enemy = armed(enemy_role, map.at('e'));
    record(enemy).area = 1;
    fire(shooter);
    EXPECT_EQ(record(enemy).damage, 0);
    // The enemy stays in area 1 and nobody moves. With this both area 0 and area 1 are in play, so
    // the same shot that passed before now hits.
    current_areas[0].second = 1; // the door opens
    fire(shooter);
    EXPECT_NE(record(enemy).damage, 0);
}

// --- surfaces --------------------------------------------------------------------------------------------------------

TEST_F(Shots, LeaveMarksThatFaceTheRoom) {
    // The expected front points against the flight: heading quarter flies along +x, so the mark
    // faces -x. The model depends on the surface as well as the material: stone gives plain_mark
    // on a wall but stone_mark on floor and ceiling.
    const struct {
        float heading, pitch;
        cartridge::Material material;
        Ptr<DisplayCommand> model;
        Point facing;
    } cases[]{
        {quarter, 0, cartridge::Material::stone, plain_mark, {-1, 0, 0}},
        {-quarter, 0, cartridge::Material::wood, dark_mark, {1, 0, 0}},
        {0, 0, cartridge::Material::earth, stone_mark, {0, 0, -1}},
        {2 * quarter, 0, cartridge::Material::iron, wide_mark, {0, 0, 1}},
        {0.3f, -1.2f, cartridge::Material::stone, stone_mark, {0, 1, 0}},
        {0.3f, 1.2f, cartridge::Material::stone, stone_mark, {0, -1, 0}},
    };
    for (const auto& [heading, pitch, material, model, facing] : cases) {
        SCOPED_TRACE(testing::Message() << heading << " up " << pitch);
        object_pool_init();
        aim_lines[0] = null;
        cartridge::MapPlan plan("a cube");
        // The shooter stands 300 from each wall. With a pitch of 1.2 the shot climbs about 2.6 for
        // each unit it goes sideways, so it meets the ceiling at 320, or the floor, long before a
        // wall.
        plan.area({.name = "indoors", .ceiling = 320, .closed = true});
        plan.room({.name = "cube", .plot = {4000, 4000, 4600, 4600}, .material = material});
        TextMap::load(plan);
        const auto shooter = armed(player_role, {4300, 0, 4300});
        point(shooter, heading, pitch);
        fire(shooter);

        ASSERT_EQ(marks().size(), 1u);
        const HitMark& mark = *marks()[0];
        EXPECT_EQ(mark.model, model);
        const Vector& front = mark.matrix->axes[2];
        EXPECT_NEAR(front.x, facing.x, 0.01);
        EXPECT_NEAR(front.y, facing.y, 0.01);
        EXPECT_NEAR(front.z, facing.z, 0.01);
        // It lies on the surface, and the flash just before it.
        const Point place = *mark.placement->position;
        // Brings all six surfaces to the same 300: a wall lies 300 from the middle, the floor
        // gives 300 - 0 and the ceiling 320 - 20.
        const float outwards = (place.x - 4300) * -facing.x + (place.z - 4300) * -facing.z +
                               (facing.y > 0   ? 300 - place.y
                                : facing.y < 0 ? place.y - 20
                                               : 0);
        EXPECT_NEAR(outwards, 300, 8);
        EXPECT_EQ(all<impact_flash_update>().size(), 1u);
    }
}

TEST_F(Shots, MarksStayOnWhatTheyAreOn) {
    TextMap map{"##########", "#s...t...#", "##########"};
    map.load();
    const auto shooter = armed(player_role, map.at('s')), thing = machine.thing(map.at('t'), {30, 200, 30});
    Prop& record = *thing->record.as<Prop>();
    // High enough that the shot doesn't use the thing up, because the mark goes when hit_points
    // reaches 0, as the end of this test shows.
    record.hit_points = 9;
    record.memory = 0xFFFF;
    fire(shooter);
    ASSERT_EQ(marks().size(), 1u);
    const auto mark = marks()[0];
    const float height = mark->placement->position->y;

    *record.position = {5000, 100, 5000};
    // The mark sat at an offset of (-30, height, 0) from the thing. A quarter turn makes that (0,
    // height, 30), hence z 5030 and an unchanged middle x.
    record.heading = quarter;
    step<hit_mark_update>();
    EXPECT_NEAR(mark->placement->position->x, 5000, 0.1); // the side that was low x is the one at high z now
    EXPECT_NEAR(mark->placement->position->z, 5030, 0.1);
    EXPECT_NEAR(mark->placement->position->y, height + 100, 0.1);

    record.hit_points = 0;
    step<hit_mark_update>();
    EXPECT_TRUE(marks().empty());
}

TEST_F(Shots, MarksFadeAndGo) {
    const Local<Vector> place, angles;
    for (int i = 0; i < 50; ++i) EXPECT_TRUE(spawn_hit_mark(place, null, angles, HitMark::on_surface, 2));
    EXPECT_EQ(marks().size(), 40u); // the oldest ones have made room
    // step looks for slots before it updates them, so the frame in which the last mark goes is
    // counted as well.
    int frames = 0;
    while (step<hit_mark_update>()) ++frames;
    EXPECT_EQ(frames, 902);

    spawn_hit_mark(place, null, angles, HitMark::on_surface, 2);
    game_mode_bits = event_is_updated | mode_event; // a scene begins
    step<hit_mark_update>();
    EXPECT_TRUE(marks().empty());
}

// --- how they fly ----------------------------------------------------------------------------------------------------

TEST_F(Shots, EndWhereTheyShould) {
    load_open_field();
    const auto enemy = armed(enemy_role, {5000, 0, 5000}, Weapon::hand_gun);
    // The shooter is an enemy, so fire doesn't build an aim line and the shot simply follows the
    // hand.
    const auto frames = [&](float heading, float pitch, float speed) {
        point(enemy, heading, pitch);
        return fire(enemy, single_shot, speed);
    };
    // At 20 a frame it has come little more than 1000 far by then, so its age ends it here and not
    // the edge of the world.
    EXPECT_EQ(frames(quarter, 0, 10), 52);  // after 51 frames it is gone
    EXPECT_EQ(frames(quarter, 0, 100), 27); // beyond the edge of the world, 5020 away, with 200 a frame
    EXPECT_EQ(frames(-quarter, 0, 100), 27);
    EXPECT_EQ(frames(0, 1.5f, 50), 16); // 1500 up
    // The hand is 98 above the floor and the shot sinks about 48 a frame, so the third move takes
    // it through.
    EXPECT_LE(frames(0, -0.5f, 50), 4); // on the floor

    // With who fired it, and in a scene.
    point(enemy, quarter);
    for (int reason = 0; reason < 3; ++reason) {
        spawn_projectile(enemy, 0, 0, 0, 10, 5, single_shot);
        // One frame in flight shows that the shot is alive, so its end in the next frame can only
        // come from the reason set in between.
        step<projectile_update>();
        ASSERT_EQ(all<projectile_update>().size(), 1u);
        if (reason == 0) record(enemy).health = 0;
        if (reason == 1) record(enemy).flags |= Character::leaves;
        // Comes last because, unlike health and the flag, this bit isn't put back and would end
        // later shots too.
        if (reason == 2) game_mode_bits |= event_is_updated;
        step<projectile_update>();
        EXPECT_TRUE(all<projectile_update>().empty()) << reason;
        record(enemy).health = 100;
        record(enemy).flags.clear(Character::leaves);
    }
}

TEST_F(Shots, PelletsScatterToBothSides) {
    load_open_field();
    const auto enemy = armed(enemy_role, {5000, 0, 5000}, Weapon::scatter_gun);
    for (s16 mode = 0; mode <= last_pellet; ++mode) spawn_projectile(enemy, 0, 0, 0, 50, 5, mode);
    const auto pellets = all<projectile_update>();
    ASSERT_EQ(pellets.size(), 5u);
    std::vector<float> sides;
    for (const auto slot : pellets) sides.push_back(slot->record.as<Missile>()->heading - quarter);
    // The pool's order needn't be that of the angles. Sorted, the five lie at -0.04, -0.02, 0,
    // 0.02 and 0.04 around the hand's heading.
    std::ranges::sort(sides);
    for (size_t i = 0; i < 5; ++i) EXPECT_NEAR(sides[i], (float(i) - 2) * 0.02f, 1e-3);
}

TEST_F(Shots, AFullPoolOnlyCostsShots) {
    TextMap map{"##########", "#s.......#", "##########"};
    map.load();
    const auto enemy = armed(enemy_role, map.at('s'));
    for (int i = 0; i < 700; ++i) spawn_projectile(enemy, 0, 0, 0, 10, 5, single_shot);
    // There must be more shots than the 40 marks that can exist at once, or the count below would
    // say nothing about that limit.
    EXPECT_GT(all<projectile_update>().size(), 40u);
    // The wall is 750 away and a shot makes 20 a frame, so they arrive after some 38 frames,
    // before their age would end them.
    while (step<projectile_update>()) {
    }
    EXPECT_EQ(marks().size(), 40u);
    fire(enemy);
}
