/*
 * Checks the searches that tell what a straight way meets: walls, single boxes, boxes and slopes
 * of the areas in play, and bodies. A test builds a Way from two points, hands its parts to a
 * search and reads back the crossing, distance, index or slot that the search wrote there. Walls
 * are compared with a plain calculation over all of them, the rest with tables of worked cases.
 * Several tests change doors, areas or bodies step by step between searches, so their later checks
 * rest on the earlier changes.
 */
#include "game/world/sight.hpp"
#include "game/math/bearings.hpp"
#include "game/world/area_boxes.hpp"
#include "game/world/sweeps.hpp"
#include "game/world/wall_search.hpp"
#include "tests/support/bodies.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <optional>
#include <random>

using namespace game;

struct Looks : testing::Test {
    PeopledMachine machine;

    /// A way, and what a search says about it.
    struct Way {
        // The searches write their results into these, even when the Way itself is const, so a Way
        // that is used again still holds what the last search left.
        Local<Vector> from, to, crossing;
        Local<float> distance;
        Local<s16> index;
        Local<Ptr<ObjectSlot>> slot;
        float pitch, length;
        // Pitch is the angle above the horizontal, positive when b is higher. The searches take it
        // and the length as arguments, so both must belong to the same two points.
        Way(Point a, Point b)
            : pitch(std::atan2(b.y - a.y, std::hypot(b.x - a.x, b.z - a.z))), length(distance_between(a, b)) {
            *from = a;
            *to = b;
        }
    };
};

// --- walls -----------------------------------------------------------------------------------------------------------

TEST_F(Looks, TheNearestWallIsFoundAmongMany) {
    // A fixed seed gives the same walls and ways on every run, so the number printed with a
    // failure leads back to the same case.
    std::mt19937 random(11);
    // Gives 4010 to 5989, which keeps both ends of every way at least 10 inside the yard.
    const auto coordinate = [&] { return 4010 + int(random() % 1980); };
    TextMap map{"######################", "#....................#", "######################"};
    map.plan = cartridge::MapPlan("walls in all directions");
    map.plan.area({.name = "outside", .ceiling = 1000});
    map.plan.room({.name = "yard", .plot = {4000, 4000, 6000, 6000}});
    for (int i = 0; i < 60; ++i) {
        const int x = coordinate(), z = coordinate();
        // The second end is -149, 1 or 151 away in z, never 0, so no wall shrinks to a point,
        // while a 1 makes it run almost along x. Braced lists are evaluated from left to right,
        // which keeps the order of the random numbers fixed.
        map.plan.wall(
            {x, z, x + int(random() % 400) - 200, z + int(random() % 3) * 150 - 149, 0, 100 + int(random() % 200)});
    }
    map.load();

    int found = 0;
    for (int i = 0; i < 3000; ++i) {
        const Point a{float(coordinate()), float(random() % 200), float(coordinate())};
        Point b{float(coordinate()), float(random() % 200), float(coordinate())};
        // The difference in x is 0, 0.001 or 0.002, which makes the way's slope endless or huge.
        // Floats of this size lie less than 0.0005 apart, so a thousandth isn't rounded away.
        if (i % 5 == 0) b.x = a.x + float(i % 3) / 1000; // almost or exactly along z
        Looks::Way way(a, b);

        // The same without grid and lists.
        double nearest = way.length;
        s16 expected = -1;
        for (s16 n = 0; n < node_count; ++n) {
            const Node& node = stage_nodes[u32(n)];
            const MapPoint &p = map_points[u32(node.from)], &q = map_points[u32(node.to)];
            const double x = double(b.x) - a.x, z = double(b.z) - a.z, ex = q.x - p.x, ez = q.z - p.z;
            // The cross product of way and wall. It is 0 when they are parallel, and both
            // fractions below are divided by it.
            const double area = x * ez - z * ex;
            if (area == 0) continue;
            // The fraction of the way at which the lines cross; on_wall is the same for the wall.
            // A way from (0, 0) to (10, 0) and a wall from (4, -1) to (4, 3) have area 40, so
            // along is 16 / 40 = 0.4 and on_wall is 10 / 40 = 0.25.
            const double along = ((p.x - a.x) * ez - (p.z - a.z) * ex) / area;
            const double on_wall = ((p.x - a.x) * z - (p.z - a.z) * x) / area;
            const double y = a.y + along * (double(b.y) - a.y);
            // A wall at the very start of the way doesn't count, one at its very end does. A
            // crossing at exactly the wall's height passes over it.
            if (along <= 0 || along > 1 || on_wall < 0 || on_wall > 1 || y < 0 || y >= node.height) continue;
            if (along * way.length < nearest) nearest = along * way.length, expected = n;
        }
        const bool hit =
            node_find_nearest(way.from, way.to, way.crossing, way.index, way.distance, way.pitch, Node::seen);
        ASSERT_EQ(hit, expected != -1) << i;
        // Compares whether and how far, not which wall, so two walls that are almost equally near
        // can't upset the test.
        ASSERT_NEAR(*way.distance, nearest, 0.02) << i;
        found += hit;
    }
    // Makes sure that a good part of the ways did meet a wall, since two searches that find
    // nothing would agree as well.
    EXPECT_GT(found, 1000);
}

TEST_F(Looks, SightEndsAtWallsAndThings) {
    TextMap map{"##########", "#a..#...b#", "#...#....#", "#...#....#",
                "#c.......#", "#........#", "#d......e#", "##########"};
    // The way called "down behind it" starts above this block, at 150, but has sunk to about 35
    // where it reaches z 4580, well below 90.
    map.plan.block(0, {4450, 4580, 4550, 4600}, 90); // low enough to look over
    map.load();
    const Ptr<ObjectSlot> looker = machine.character(enemy_role, map.at('a'));
    const Point c = map.at('c'), d = map.at('d'), e = map.at('e');
    // Stands right on the way from c to x 4850, which must be free all the same.
    machine.character(player_role, {4450, 0, c.z}); // nobody hides behind a figure
    // At 120 high it lies between the two ways from d to e: the one at 100 ends at it, the one at
    // 130 passes over.
    const Ptr<ObjectSlot> crate = machine.thing({4300, 0, d.z}, {30, 120, 30}, 0.7f);
    const auto at = [](Point place, float height) { return Point{place.x, height, place.z}; };
    const struct {
        const char* name;
        Point from, to;
        s32 sight;
    } cases[]{
        {"a wall", at(map.at('a'), 150), at(map.at('b'), 150), sight_ends_at_wall},
        {"from its other side", at(map.at('b'), 150), at(map.at('a'), 150), sight_ends_at_wall},
        {"over it", at(map.at('a'), 330), at(map.at('b'), 330), sight_free},
        {"along it", at(map.at('a'), 150), at(c, 150), sight_free},
        {"past a figure", at(c, 100), {4850, 100, c.z}, sight_free},
        {"low block", {4500, 50, 4500}, {4500, 50, 4700}, sight_ends_at_wall},
        {"over a low block", {4500, 150, 4500}, {4500, 150, 4700}, sight_free},
        {"down behind it", {4500, 150, 4400}, {4500, 10, 4620}, sight_ends_at_wall},
        {"a thing", at(d, 100), at(e, 100), sight_ends_at_thing},
        {"over a thing", at(d, 130), at(e, 130), sight_free},
        {"nowhere", at(d, 100), at(d, 100), sight_free},
    };
    for (const auto& c : cases) {
        const Looks::Way way(c.from, c.to);
        EXPECT_EQ(line_of_sight_test_object(looker, way.from, way.to, way.slot), c.sight) << c.name;
        EXPECT_TRUE(*way.slot == (c.sight == sight_ends_at_thing ? crate : Ptr<ObjectSlot>())) << c.name;
    }

    // A door hides what is behind it from both its areas, until it is open.
    const Looks::Way through(at(d, 100), at(e, 100));
    // Reads the crate's own record as a door, so the door keeps the crate's place and size, and
    // the same way leads through it.
    const Door& door = *crate->record.as<Door>();
    door.role = door_thing;
    door.area = door.first_area = 5;
    EXPECT_EQ(line_of_sight_test(looker, through.from, through.to), sight_ends_at_thing);
    door.presence = Body::gone;
    EXPECT_EQ(line_of_sight_test(looker, through.from, through.to), sight_free);

    // Ends exactly on the wall's near face at x 4400. Touching it counts as ending there, unless
    // sight_may_end_at_wall is set.
    const Looks::Way to_wall(at(map.at('a'), 150), {4400, 150, 4150});
    EXPECT_EQ(line_of_sight_test(looker, to_wall.from, to_wall.to), sight_ends_at_wall);
    const Restore tolerant(sight_may_end_at_wall, 1);
    EXPECT_EQ(line_of_sight_test(looker, to_wall.from, to_wall.to), sight_free) << "the wall itself can be seen";
}

// --- boxes, floors, bodies -------------------------------------------------------------------------------------------

TEST_F(Looks, BoxesAreEnteredThroughTheNearestFace) {
    // The box reaches from 100 to 200 in x and from 0 to 100 in y and z. Where no face is expected
    // the crossing must stay at the origin, so a miss may not write one. A way that starts inside
    // has no face to enter by, and one that goes straight down isn't given the top face.
    const struct {
        const char* name;
        Point from, to;
        u8 face;
        Point crossing;
        // Longer than any of the ways, the longest being 300, so it matters only where a case sets
        // its own. The limit itself is outside: a face 100 away is missed with a range of 100 and
        // met with 100.01.
        float range = 1000;
    } cases[]{
        {"towards high x", {0, 50, 50}, {300, 50, 50}, low_x_face, {100, 50, 50}},
        {"towards low x", {300, 50, 50}, {0, 50, 50}, high_x_face, {200, 50, 50}},
        {"towards high z", {150, 50, -100}, {150, 50, 200}, low_z_face, {150, 50, 0}},
        {"towards low z", {150, 50, 300}, {150, 50, 20}, high_z_face, {150, 50, 100}},
        {"from above", {120, 200, 50}, {180, 0, 50}, top_face, {150, 100, 50}},
        {"from below", {120, -100, 50}, {180, 100, 50}, bottom_face, {150, 0, 50}},
        {"straight down", {150, 200, 50}, {150, 0, 50}, no_face, {}},
        {"along its edge", {0, 100, 0}, {300, 100, 0}, low_x_face, {100, 100, 0}},
        {"from inside", {150, 50, 50}, {300, 50, 50}, no_face, {}},
        {"too short", {0, 50, 50}, {99, 50, 50}, no_face, {}},
        {"at the end of the range", {0, 50, 50}, {300, 50, 50}, no_face, {}, 100},
        {"just within the range", {0, 50, 50}, {300, 50, 50}, low_x_face, {100, 50, 50}, 100.01f},
        {"round its corner", {0, 50, 60}, {150, 50, 180}, no_face, {}},
    };
    for (const auto& c : cases) {
        const Looks::Way way(c.from, c.to);
        EXPECT_EQ(segment_box_test(way.from, way.to, way.crossing, 100, 0, 0, 200, 100, 100, c.range, way.pitch),
                  c.face)
            << c.name;
        EXPECT_LT(distance_between(*way.crossing, c.crossing), 0.01f) << c.name;
    }
}

TEST_F(Looks, SweepsMeetBoxesAndSlopesOfTheAreasInPlay) {
    TextMap map{"##########", "#........#", "#........#", "#........#", "##########"};
    map.plan.pillar(0, {4300, 4200, 4340, 4240}, 100);
    map.plan.pillar(0, {4500, 4200, 4540, 4240}, 100);
    const int slope = map.plan.floor({.name = "slope",
                                      .plot = {4600, 4300, 4800, 4380},
                                      .rise = 100,
                                      .uphill = cartridge::Side::right,
                                      .flags = Zone::slope});
    map.load();
    // Runs towards low x at half the pillars' height, so it reaches the second pillar first: from
    // 4900 to its high side at 4540 are 360.
    const Looks::Way way({4900, 50, 4220}, {4150, 50, 4220});
    const auto box = [&] {
        return sweep_test_area_geometry(way.from, way.to, way.crossing, way.length, way.distance, way.pitch, way.index);
    };
    EXPECT_EQ(box(), high_x_face);
    EXPECT_EQ(*way.index, 1) << "the nearest, not the first";
    EXPECT_EQ(way.crossing->x, 4540);
    EXPECT_EQ(*way.distance, 360);

    area_boxes[1].kind = -1; // off
    EXPECT_EQ(box(), high_x_face);
    EXPECT_EQ(*way.index, 0);

    // Turned by 45 degrees its corner is nearer than its side was.
    const AreaBox& turned = area_boxes[0];
    *turned.position = {4320, 0, 4220};
    *turned.box->low = {-20, 0, -20};
    *turned.box->high = {20, 100, 20};
    // With a turn the box's corners are relative to its position, hence the -20 and 20 above,
    // while put_box gives an unturned one its corners in the world. At 45 degrees the corner is 20
    // * 1.414 = 28.3 from the middle instead of 20.
    turned.turn = 45;
    EXPECT_NE(box(), no_face);
    EXPECT_NEAR(way.crossing->x, 4320 + 20 * std::sqrt(2.0f), 0.01f);

    // A long one lies the same way whichever way round it was turned.
    turned.box->low->x = -100;
    turned.box->high->x = 100;
    // Both numbers mean the same angle. The way runs through the middle and leaves the long side,
    // 20 off the axis, at 20 / sin 30 = 40, so the crossing is at 4320 + 40.
    for (const s16 turn : {-30, 330}) {
        turned.turn = turn;
        EXPECT_NE(box(), no_face);
        EXPECT_NEAR(way.crossing->x, 4360, 0.1f) << turn;
    }

    current_areas[0].first = 1;
    EXPECT_EQ(box(), no_face);
    // Put back for the slope below, which is searched for with the same areas in play.
    current_areas[0].first = 0;

    // The slope's height is (x - 4600) / 2 and the first way's is 4750 - x, so they meet at x
    // 4700, 50 high. From below the slope lets the way through, and the last way is still at 90
    // where the slope has reached 75.
    const struct {
        const char* name;
        Point from, to;
        std::optional<Point> hit;
    } cases[]{
        {"down onto it", {4650, 100, 4340}, {4750, 0, 4340}, Point{4700, 50, 4340}},
        {"up through it", {4750, 0, 4340}, {4650, 100, 4340}, {}},
        {"beside it", {4650, 100, 4250}, {4750, 0, 4250}, {}},
        {"above it", {4650, 100, 4340}, {4750, 90, 4340}, {}},
    };
    const Local<u16> floor;
    for (const auto& c : cases) {
        const Looks::Way fall(c.from, c.to);
        const bool hit = sweep_test_group_records(fall.from, fall.to, fall.crossing, fall.length, fall.distance,
                                                  fall.pitch, fall.index, floor);
        EXPECT_EQ(hit, c.hit.has_value()) << c.name;
        // A miss has no crossing to compare, and c.hit would be empty.
        if (!hit) continue;
        EXPECT_EQ(*fall.index, slope);
        EXPECT_LT(distance_between(*fall.crossing, *c.hit), 1.5f) << c.name;
    }
}

TEST_F(Looks, ShotsHitWhomTheyAreMeantFor) {
    TextMap{"##########", "#........#", "#........#", "#........#", "##########"}.load();
    const Ptr<ObjectSlot> player = machine.character(player_role, {4150, 0, 4250});
    const Ptr<ObjectSlot> near = machine.character(enemy_role, {4400, 0, 4250});
    const Ptr<ObjectSlot> far = machine.character(enemy_role, {4600, 0, 4250});
    const Ptr<ObjectSlot> crate = machine.thing({4750, 0, 4250}, {30, 150, 30});
    const Ptr<ObjectSlot> shot = object_alloc(5, 5, not_drawn);
    // The sweep looks at who owns the shot to tell whom it may hit, so the checks below change the
    // owner and leave the shot as it is.
    shot->role = shot_role;

    // Each call draws the same line along x with a new Way. It passes player, near, far and crate
    // in this order, so the result shows which of them were left out.
    const auto hit = [&](float height, u32 bodies, s32 mode = nearest_hit) {
        const Looks::Way way({4100, height, 4250}, {4890, height, 4250});
        const u8 face = sweep_test_objects(shot, way.slot, way.from, way.to, way.crossing, way.length, way.distance,
                                           way.pitch, bodies, mode);
        EXPECT_EQ(face != no_face, bool(*way.slot));
        return Ptr<ObjectSlot>(*way.slot);
    };
    constexpr u32 everything = swept_players | swept_foes | swept_things;
    shot->owner = player;
    EXPECT_TRUE(hit(100, everything) == near) << "and not its owner";
    EXPECT_TRUE(hit(100, swept_things) == crate);
    // The hit is noted twice, as a bone's number and as a mask with just that bit set.
    EXPECT_EQ(near->record.as<Character>()->hit_bones, 1 << near->record.as<Character>()->hit_bone);
    // At 140 the line runs above the bodies but still below the crate's top at 150.
    EXPECT_TRUE(hit(140, everything) == crate) << "through their boxes, past their bodies";
    shot->owner = far;
    EXPECT_TRUE(hit(100, everything) == player);
    // Foes are judged from the owner's side: for a shot of far's they are players, so near is
    // passed over even though it is an enemy.
    EXPECT_TRUE(hit(100, swept_foes) == player) << "enemies don't hit each other";
    shot->owner = null;
    EXPECT_TRUE(hit(100, swept_foes) == player);
    // The changes from here on add up. Player, near and far drop out one after the other, by
    // presence, health and area, and each time the next one on the line is hit.
    machine.body(player).presence = Body::hit;
    EXPECT_TRUE(hit(100, everything) == near);
    near->record.as<Character>()->health = 0;
    EXPECT_TRUE(hit(100, everything) == far);
    machine.body(far).area = 2;
    EXPECT_TRUE(hit(100, everything) == crate);
    const Restore spared(sweeps_spare_things, 1);
    EXPECT_FALSE(hit(100, everything));

    // Beams take the first record, and opponents are only those of one's own side's.
    machine.body(far).area = 0;
    // Comes from the other end, where far stands before player, so the index 0 is due to the order
    // of the records and not to the distance.
    const Looks::Way back({4890, 100, 4250}, {4100, 100, 4250});
    const Local<s32> index;
    EXPECT_TRUE(sweep_test_beam(back.from, back.to, back.length, 0, 0, index));
    EXPECT_EQ(*index, 0);
    // The sweep over swept_characters must find the player again. Near stays out of both results,
    // as its health is still 0.
    machine.body(player).presence = Body::normal;
    const Looks::Way on({4100, 100, 4250}, {4890, 100, 4250});
    for (const auto& [whom, expected] : {std::pair(swept_opponents, far), {swept_characters, player}}) {
        EXPECT_NE(sweep_test_area_objects(shot, on.slot, on.from, on.to, on.crossing, on.length, on.distance, 0, whom),
                  no_face);
        EXPECT_TRUE(*on.slot == expected);
    }
}
