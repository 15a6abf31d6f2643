/*
 * Walks characters through small rooms drawn as text and checks where walls, doorways, lines and
 * other bodies let them go. A motion is set first, the game's contact routines then act on it, and
 * the wall and crate tests add what is left of it to the position. That order matters, since the
 * position must follow the motion as the contacts leave it. Map cells are 100 units wide with the
 * first inner one starting at 4100, and the expected coordinates rest on that.
 */
#include "game/world/walls.hpp"
#include "game/characters/damage.hpp"
#include "game/system/keyed_list.hpp"
#include "game/world/contacts.hpp"
#include "game/world/lines.hpp"
#include "tests/support/bodies.hpp"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <random>

using namespace game;

struct Walls : testing::Test {
    PeopledMachine machine;

    /// One frame, as characters have it.
    bool step(Ptr<ObjectSlot> slot, float x, float z) {
        const Body& body = machine.body(slot);
        *body.motion = {x, 0, z};
        object_grid_cell_update(slot);
        character_touched_nodes_collect(slot, every_node_for_it);
        const bool touched = character_node_track(slot);
        // The motion is read again here because the tracking may have changed it. Adding the x and
        // z passed in would carry the body straight through a wall.
        body.position->x += body.motion->x;
        body.position->z += body.motion->z;
        return touched;
    }
    Point walk(Ptr<ObjectSlot> slot, float x, float z, int steps) {
        for (int i = 0; i < steps; ++i) step(slot, x, z);
        return *machine.body(slot).position;
    }
};

TEST_F(Walls, StopWhoeverStandsBeforeThem) {
    TextMap map{"########", "#......#", "#..a...#", "#......#", "#......#", "########"};
    map.plan.wall({4500, 4300, 4500, 4400, 0, 100}); // its front is at high x
    map.plan.wall({4100, 4400, 4200, 4500, 0, 320}); // cuts the lower left corner
    map.load();
    // Seventy steps of 10 make 700 units, more than the 600 across the room, so the walker ends
    // where something stops him. The right wall at 4700 keeps his middle 44.9 away, at 4655.1. At
    // the slanting wall x - z ends at 4206.75 - 4443.25 = -236.5, which is 63.5 from the wall's
    // own -300, and 63.5 / 1.414 is 44.9 again. The single wall stops him from its front only;
    // from its back, or at y 100 where it ends, he goes on to the room's far side.
    const struct {
        const char* name;
        Point from;
        float x, z;
        Point end;
    } cases[]{
        {"right wall", {4350, 0, 4150}, 10, 0, {4655.1f, 0, 4150}},
        {"upper wall", {4350, 0, 4250}, 0, -10, {4350, 0, 4144.9f}},
        {"into a corner", {4350, 0, 4250}, 10, -10, {4655.1f, 0, 4144.9f}},
        {"along a wall", {4200, 0, 4145}, 10, -5, {4655.1f, 0, 4144.9f}},
        {"slanting wall", {4300, 0, 4350}, -7, 7, {4206.75f, 0, 4443.25f}},
        {"single wall from its front", {4600, 0, 4350}, -10, 0, {4544.9f, 0, 4350}},
        {"from its back", {4400, 0, 4350}, 10, 0, {4655.1f, 0, 4350}},
        {"above its top", {4600, 100, 4350}, -10, 0, {4144.9f, 100, 4350}},
        {"pushed out", {4660, 0, 4250}, 0, 0, {4655.1f, 0, 4250}},
    };
    for (const auto& c : cases) {
        const Ptr<ObjectSlot> slot = machine.character(player_role, c.from);
        const Point end = walk(slot, c.x, c.z, 70);
        EXPECT_NEAR(end.x, c.end.x, 0.02) << c.name;
        EXPECT_NEAR(end.z, c.end.z, 0.02) << c.name;
        object_free(slot);
    }
}

TEST_F(Walls, DoorwaysLetThroughWhoFits) {
    // A body needs 2 * 44.9 = 89.8 of width, so 110 lets it through and 60 doesn't. The opening of
    // 110 runs from 4345 to 4455: a start 40 or 54 off the middle lies within it and has to be
    // slid inwards, while 70 off is 4470, in front of the block.
    const struct {
        int width;
        float off_middle;
        bool fits;
    } cases[]{{110, 0, true}, {110, 40, true}, {110, -54, true}, {110, 70, false},
              {60, 0, false}, {60, 20, false}, {20, 5, false}};
    for (const auto& c : cases) {
        TextMap map{"########", "#......#", "#......#", "#......#", "#......#", "#......#", "########"};
        map.plan.block(0, {4100, 4340, 4400 - c.width / 2, 4360}, 320);
        map.plan.block(0, {4400 + c.width / 2, 4340, 4700, 4360}, 320);
        map.load();
        const Ptr<ObjectSlot> slot = machine.character(player_role, {4400 + c.off_middle, 0, 4200});
        // The near faces of the blocks are at 4340, so a middle beyond that has entered the
        // doorway.
        EXPECT_EQ(walk(slot, 0, 11, 200).z > 4340, c.fits) << c.width << " wide, " << c.off_middle << " off";
        object_free(slot);
    }
}

TEST_F(Walls, NobodyLeavesAClosedYard) {
    TextMap map{"############", "#....#.....#", "#..........#", "#..##......#", "#..##...#..#",
                "#..........#", "#.......a..#", "##.........#", "############"};
    map.plan.wall({4200, 4700, 4300, 4800, 0, 320}); // cuts a corner
    map.load();
    const Ptr<ObjectSlot> slot = machine.character(player_role, map.at('a'));
    std::mt19937 random(3);
    float heading = 0, speed = 0;
    int touched = 0;
    for (int i = 0; i < 10000; ++i) {
        if (i % 40 == 0) {
            heading = float(random() % 628) / 100;
            speed = float(random() % 12);
        }
        touched += step(slot, speed * std::sin(heading), speed * std::cos(heading));
        const Point at = *machine.body(slot).position;
        ASSERT_TRUE(map.is_floor(at)) << "step " << i << ": " << at.x << ' ' << at.z;
        // The slanting wall lies where x - z = -500, and the map's text has floor on both sides of
        // it. A point such as (4210, 4790) gives -580 and is caught here, not by the check above.
        ASSERT_TRUE(at.z < 4700 || at.x - at.z > -500) << "step " << i << " is behind the slanting wall";
    }
    // Staying inside proves little if he hardly meets a wall, so more than a tenth of the steps
    // have to touch one.
    EXPECT_GT(touched, 1000);
}

TEST_F(Walls, CharactersRememberFiveAtMost) {
    TextMap map{"#####", "#...#", "#...#", "#####"};
    // Running from high x to low x turns their fronts to high z, where he stands. They lie one
    // unit apart, so that more walls are near than he has places for.
    for (int i = 0; i < 6; ++i) map.plan.wall({4400, 4100 + i, 4100, 4100 + i, 0, 320});
    map.load();
    const Ptr<ObjectSlot> slot = machine.character(player_role, {4250, 0, 4150});
    const Character& character = *slot->record.as<Character>();
    EXPECT_TRUE(step(slot, 0, -5));
    // A free place holds -1: the fifth is taken, and the one behind it stays free.
    EXPECT_NE(character.touched_nodes[4], -1);
    EXPECT_EQ(character.touched_nodes[5], -1);
}

TEST_F(Walls, LinesTellWhoCrossesThemFromTheRight) {
    TextMap map{"########", "#......#", "#......#", "#......#", "#......#", "########"};
    // It runs along x, so its right is at high z.
    map.plan.line({.name = "players'", .x1 = 4200, .z1 = 4300, .x2 = 4400, .z2 = 4300, .value = 0x81});
    map.plan.line({.name = "enemies'",
                   .x1 = 4200,
                   .z1 = 4300,
                   .x2 = 4400,
                   .z2 = 4300,
                   .listener = Node::for_enemies,
                   .value = 7});
    map.load();
    // Nobody is moved here; position and motion together tell whether the line is crossed. From
    // 4303 a motion of -5 leads to 4298, past the line at 4300, but from 4330 only to 4325. Both
    // lines lie in the same place, so the role alone decides between 0x81 and 7.
    const struct {
        const char* name;
        ObjectRole role;
        Point from;
        float x, z;
        s16 value; // 0: nobody is told
    } cases[]{
        {"from the right", player_role, {4300, 0, 4303}, 0, -5, 0x81},
        {"from the left", player_role, {4300, 0, 4297}, 0, 5, 0},
        {"beside it", player_role, {4410, 0, 4303}, 0, -5, 0},
        {"on another floor", player_role, {4300, 60, 4303}, 0, -5, 0},
        {"along it", player_role, {4300, 0, 4300}, 5, 0, 0},
        {"not there yet", player_role, {4300, 0, 4330}, 0, -5, 0},
        {"an enemy", enemy_role, {4300, 0, 4303}, 0, -5, 7},
    };
    for (const auto& c : cases) {
        // Entries left by an earlier case would otherwise be taken for this one's.
        keyed_list_reset();
        const Ptr<ObjectSlot> slot = machine.character(c.role, c.from);
        *machine.body(slot).motion = {c.x, 0, c.z};
        character_touched_nodes_collect(slot, every_node_for_it);
        node_link_update(slot);
        const Local<s16> value;
        const Local<u32> who;
        EXPECT_EQ(keyed_list_take(crossed_lines, 0, value, 1, who), c.value != 0) << c.name;
        EXPECT_EQ(*value, c.value) << c.name;
        EXPECT_EQ(*who, c.value ? slot.address : 0) << c.name;
        object_free(slot);
    }
}

// The replacement routines below are lambdas without captures, so they leave what they saw in
// statics.
static int harm;
static float blow_from;
TEST_F(Walls, ThingsAndCharactersAreInTheWayToo) {
    TextMap{"########", "#......#", "#......#", "#......#", "########"}.load();
    const Ptr<ObjectSlot> crate = machine.thing({4400, 0, 4250}, {30, 60, 30});
    const Ptr<ObjectSlot> slot = machine.character(player_role, {4200, 0, 4250});
    const Character& character = *slot->record.as<Character>();
    const auto approach = [&] {
        *character.position = {4200, 0, 4250};
        bool touched = false;
        for (int i = 0; i < 30; ++i) {
            *character.motion = {10, 0, 0};
            touched = character_object_contact_damage(slot) != 0;
            character.position->x += character.motion->x;
        }
        return touched;
    };
    EXPECT_TRUE(approach());
    // Thirty steps of 10 would take him to 4500. The crate reaches 30 to each side, so he stops at
    // 4400 - 30 - 44.9 = 4325.1, and the edge he remembers is 4400 - 30 = 4370.
    EXPECT_NEAR(character.position->x, 4325.1f, 0.02);
    EXPECT_TRUE(character.touched_objects[0] == crate);
    EXPECT_FALSE(character.touched_objects[1]);
    EXPECT_EQ(character.touched_edge_xs[0], 4370);

    // A hot one hurts, and throws back.
    replace_routine(routines<character_apply_damage>[0], [](u8*, trelix_context* c) { harm += int(c->r[4]); });
    replace_routine(routines<character_hit_from_point>[0],
                    [](u8*, trelix_context* c) { blow_from = std::bit_cast<float>(u32(c->r[5])); });
    crate->record.as<Prop>()->flags = 0x2E;
    // He still stands at 4325.1 from the approach, so this motion brings him against the crate
    // again.
    harm = 0;
    *character.motion = {10, 0, 0};
    character_object_contact_damage(slot);
    restore_routine(routines<character_apply_damage>[0]);
    restore_routine(routines<character_hit_from_point>[0]);
    EXPECT_EQ(harm, 10);
    EXPECT_EQ(blow_from, 4400);

    // What is gone, above or in another area isn't in the way.
    machine.body(crate).presence = Body::gone;
    // Each change is undone before the next one, so that a single reason has to let him pass.
    EXPECT_FALSE(approach());
    machine.body(crate).presence = Body::normal;
    machine.body(crate).position->y = 180;
    EXPECT_FALSE(approach());
    machine.body(crate).position->y = 0;
    machine.body(crate).area = 3;
    EXPECT_FALSE(approach());
}
