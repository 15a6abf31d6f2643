/// Props as the game itself steps them, on the sample's maps.
#include "game/props/props.hpp"

#include "cartridge/models/props.hpp"
#include "game/camera/camera.hpp"
#include "game/math/bearings.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/props/beams.hpp"
#include "game/props/breakables.hpp"
#include "game/props/cradle.hpp"
#include "game/props/flying_machine.hpp"
#include "game/props/great_bird.hpp"
#include "game/props/lifts.hpp"
#include "game/props/loose_sheets.hpp"
#include "game/props/messages.hpp"
#include "game/props/panes.hpp"
#include "game/props/pickups.hpp"
#include "game/props/turrets.hpp"
#include "game/scenes/special_actions.hpp"
#include "game/system/keyed_list.hpp"
#include "game/weapons/blasts.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/sweeps.hpp"
#include "tests/support/game_screen.hpp"
#include "tests/support/stage_play.hpp"
#include "tests/support/steering.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>
#include <set>
#include <stdexcept>

using namespace game;

// Steps the real game over the sample's maps and checks how props break, carry, move, obey
// messages and remember what became of them. A test starts a map first, since placement takes the
// player's zone. It then fills a placement, puts it up with the spawn function of its kind or with
// put_up, finds the record through its update callback, and lets tell and step do the rest.
// Placements share one entry of the table and memory 199 unless a test chooses another, so the
// first prop must be up before a second is filled in. References to records look into the game's
// memory and change with each step.
struct PropPlay : StagePlay {
    PropPlay() { leave_out_stories(); }

    // Just adds to the list of messages; nothing happens until the prop is next updated. Bit 0x100
    // is part of the number under which props look.
    static void tell(u8 key, u16 message) { keyed_list_add(for_props, s16(key | 0x100), s16(message), 0); }
    /// A placement for a test's own prop, where the player can see it.
    static Ptr<PropPlacement> placement(u8 kind, Point at, Point size, u8 key, u8 model = 0) {
        // Takes the last entry of the table at each call, so an earlier result of this function
        // points to the new contents, too.
        const Ptr<PropPlacement> made = prop_placements + (prop_placements.count - 1);
        fill_memory(made.address, 0, sizeof(PropPlacement));
        for (s32 i = 0; i < 3; ++i) {
            made->position[i] = s16((&at.x)[i]);
            made->size[i] = s16((&size.x)[i]);
        }
        made->zone = u16(s16(player().zone));
        made->hit_points = 1;
        made->kind = kind;
        made->key = key;
        made->model = model;
        made->wreck = u8(model + 1);
        // Marks the test's own memory, whatever number the prop is put up with later. A test that
        // uses another, such as 198, has to mark that itself, and one that wants other bits sets
        // them after this call.
        stage_progress->props[own_memory] = u8(PropMemory::is_there);
        return made;
    }
    static constexpr s32 own_memory = 199;

    /// Puts up a plain prop as a map would that has no other. What it was before is still in its memory.
    static const Prop& put_up(const PropPlacement& made, s32 memory = own_memory) {
        // Has no end of its own: the current map must have a share.
        s32 map = 0;
        while (stage_progress->prop_shares[map].map != current_map) ++map;
        const MapShare& share = stage_progress->prop_shares[map];
        const s16 first = share.first, count = share.count;
        // The first placement is set aside in scratch memory and its place taken by the test's
        // own. With a share of one that begins at the given memory, the map's spawning puts up
        // this prop and no other; then the placement and the share are put back.
        const Ptr<PropPlacement> placements = prop_placements, before = scratch<PropPlacement>(256);
        copy(before, placements);
        copy(placements, pointer_to(made));
        share.first = s16(memory);
        share.count = 1;
        EXPECT_TRUE(stage_props_spawn());
        share.first = first;
        share.count = count;
        copy(placements, before);
        // Looks for the memory number and returns the first that has it, so a prop from before
        // with the same number would be found in its stead.
        for (const Ptr<ObjectSlot> slot : all(callback<prop_update>))
            if (const Ptr<Prop> prop = slot->record.as<Prop>(); prop->memory == memory) return *prop;
        throw std::out_of_range("it wasn't put up");
    }

    static const Prop& the_lift() {
        for (const Ptr<ObjectSlot> slot : all(callback<prop_update>))
            if (const Ptr<Prop> prop = slot->record.as<Prop>(); prop->kind == PropKind::lift) return *prop;
        throw std::out_of_range("the map has no lift");
    }
};

struct PropsInPlay : testing::Test, PropPlay {};

TEST_F(PropsInPlay, StayBrokenAfterLeavingTheMap) {
    start(0);
    const auto crates = all(callback<breakable_prop_update>);
    ASSERT_FALSE(crates.empty());
    const Prop& crate = *crates[0]->record.as<Prop>();
    // The same record seen in another way: what is set through one is read through the other.
    const BrokenThing& pieces = *crates[0]->record.as<BrokenThing>();
    // A copy, since the record doesn't outlast the map and the place is needed to find the crate
    // again.
    const Point place = *crate.position;
    tell(u8(crate.key), PropMessage::destroy);
    step(5);
    EXPECT_EQ(crate.state, pieces_fly);
    // One piece is thrown up far faster than it would fly, so that the end of the flight has to
    // deal with a piece that may not have landed.
    pieces.speeds[1].y = 1000;
    step(120);
    EXPECT_EQ(crate.state, pieces_lie);
    EXPECT_EQ(pieces.shown, 1u) << "none hangs in the air";
    EXPECT_TRUE(crate.presence.has(Body::untouchable));

    go_to(16);
    EXPECT_TRUE(all(callback<breakable_prop_update>).empty());
    go_to(0, 2);
    bool is_there = false;
    for (const auto slot : all(callback<breakable_prop_update>)) {
        const BrokenThing& thing = *slot->record.as<BrokenThing>();
        // The records are new after the return, so the crate is known by its x and z.
        if (thing.position->x != place.x || thing.position->z != place.z) continue;
        is_there = true;
        EXPECT_EQ(thing.prop->state, pieces_lie);
        EXPECT_EQ(thing.model, cartridge::prop_model_place(cartridge::PropModel::planks));
    }
    // Without this the loop would pass even if the crate had not come back at all.
    EXPECT_TRUE(is_there);
}

TEST_F(PropsInPlay, FallWhenWhatCarriesThemBreaks) {
    start(0);
    const Point place{player().position->x + 300, 0, player().position->z};
    const auto lower = placement(PropKind::crate, place, {40, 80, 40}, 0x50);
    ASSERT_TRUE(breakable_prop_spawn(lower, own_memory, 150));
    // Stands on top of the lower one, which is 80 high. The lower one is up already, as this call
    // writes over its placement.
    const auto upper = placement(PropKind::crate, {place.x, 80, place.z}, {30, 60, 30}, 0x51);
    // Names what carries it: 150 is the number under which the lower crate was put up.
    upper->state = 150;
    stage_progress->props[198] = 1;
    ASSERT_TRUE(breakable_prop_spawn(upper, 198, 151));
    // What was put up last is at the back of the list.
    const Prop& above = *all(callback<breakable_prop_update>).back()->record.as<Prop>();
    step(30);
    EXPECT_EQ(above.position->y, 80);
    tell(0x50, PropMessage::destroy);
    step(90);
    // It has come down the whole 80 and is still in one piece: the fall itself breaks nothing.
    EXPECT_EQ(above.position->y, 0);
    EXPECT_EQ(above.state, not_broken);
}

TEST_F(PropsInPlay, JarsWithstandShots) {
    start(0);
    ASSERT_TRUE(
        jar_spawn(placement(PropKind::jar, {player().position->x, 0, player().position->z + 500}, {20, 60, 20}, 0x50),
                  own_memory, 150));
    const Prop& jar = *all(callback<jar_update>).back()->record.as<Prop>();
    // Set by hand in place of a shot. The jar has a single hit point and still has to go back to
    // being whole.
    jar.state = was_hit;
    step(2);
    EXPECT_EQ(jar.state, not_broken);
    tell(0x50, 0); // it breaks whatever it is told
    step(3);
    EXPECT_EQ(jar.state, pieces_fly);
}

/// Without a way back for its frame.
TEST_F(PropsInPlay, PanesLeaveNothingOrTheirFrame) {
    for (const bool leaves_frame : {true, false}) {
        start(0);
        // The map may have panes of its own, so they are counted first; the test's pane adds one
        // if its frame stays and none if not.
        const size_t others = all(callback<shatter_prop_update>).size();
        const auto pane = placement(PropKind::pane, {player().position->x, 0, player().position->z + 300}, {60, 160, 5},
                                    0x50, cartridge::PropModel::pane);
        if (leaves_frame) pane->flags = u8(PropPlacement::becomes_wreck);
        ASSERT_TRUE(shatter_prop_spawn(pane, own_memory, 150));
        tell(0x50, PropMessage::destroy);
        // After 40 steps the shards must still be there, and 120 steps later they must have gone,
        // whether a frame stays or not.
        step(40);
        EXPECT_FALSE(all(callback<shard_burst_update>).empty());
        step(120);
        EXPECT_TRUE(all(callback<shard_burst_update>).empty());
        EXPECT_EQ(all(callback<shatter_prop_update>).size(), others + leaves_frame);
        EXPECT_EQ(prop_memory(own_memory) != 0, leaves_frame) << "it is gone for good";
    }
}

TEST_F(PropsInPlay, PanesWithstandBlasts) {
    start(0);
    const Point place{player().position->x, 0, player().position->z + 600};
    const auto placed = placement(PropKind::pane, place, {60, 160, 5}, 0x50, cartridge::PropModel::pane);
    ASSERT_TRUE(shatter_prop_spawn(placed, own_memory, 150));
    const Prop& pane = *all(callback<shatter_prop_update>).back()->record.as<Prop>();
    // Makes sure that the last in the list is the test's pane and not one of the map's.
    ASSERT_EQ(pane.number, 150);
    ASSERT_TRUE(spawn_large_blast(place.x, place.y, place.z, pane.area, 0, 4));
    step(20);
    EXPECT_EQ(pane.state, not_broken);
}

TEST_F(PropsInPlay, PanesHearMessagesWhileTheyAreHit) {
    start(0);
    const auto placed = placement(PropKind::pane, {player().position->x, 0, player().position->z + 300}, {60, 160, 5},
                                  0x50, cartridge::PropModel::pane);
    // With more than one point left the hit alone isn't meant to finish it, so that the message
    // has to. Hit and message meet in the same step.
    placed->hit_points = 5;
    ASSERT_TRUE(shatter_prop_spawn(placed, own_memory, 150));
    const Prop& pane = *all(callback<shatter_prop_update>).back()->record.as<Prop>();
    ASSERT_EQ(pane.number, 150);
    pane.state = was_hit;
    tell(0x50, PropMessage::destroy);
    step(3);
    EXPECT_EQ(pane.state, pieces_fly);
}

TEST_F(PropsInPlay, SparksFlyInTheCellar) {
    start(17);
    // Listens for 150 steps, five seconds, and forgets what was heard before, so the two places
    // are judged apart.
    const auto are_heard = [&] {
        sounds.clear();
        step(150);
        return std::ranges::any_of(sounds, [](u16 sound) { return sound == 181 || sound == 182; });
    };
    EXPECT_FALSE(are_heard()) << "from where she comes in";
    *player().position = {4600, -300, 4800};
    EXPECT_TRUE(are_heard()) << "beside the wreck";
}

TEST_F(PropsInPlay, LiftsGoTheirWayAndStayAboveTheFloor) {
    start(52);
    const Prop& lift = the_lift();
    const Route& route = stage_routes[u32(route_index(lift.item))];
    ASSERT_EQ(route.id, lift.item);
    // Whole numbers in sets: a point that the route passes twice counts once, and the lift must
    // stand exactly on each point at the end of some step.
    std::set<std::array<int, 3>> reached, points;
    for (s32 i = 0; i < route.count; ++i) {
        const RoutePoint& point = route_points[u32(route.first + i)];
        points.insert({point.x, point.y, point.z});
    }
    float lowest = 10'000, highest = -10'000;
    for (int frame = 0; frame < 3000; ++frame) {
        // Told again every second, as the lift may have stopped on its way; 3000 steps are 100
        // seconds.
        if (frame % 30 == 0) tell(u8(lift.key), PropMessage::start);
        const Point before = *lift.position;
        step();
        const Vector& now = *lift.position;
        // The ways along the three axes together stay within 30 a step, so the lift can't leap
        // from one point to the next.
        ASSERT_LE(std::abs(now.x - before.x) + std::abs(now.y - before.y) + std::abs(now.z - before.z), 30);
        reached.insert({int(now.x), int(now.y), int(now.z)});
        lowest = std::min(lowest, now.y.value()), highest = std::max(highest, now.y.value());
    }
    int count = 0;
    for (const auto& point : points) count += reached.contains(point);
    EXPECT_EQ(count, int(points.size()));
    // The position plus the size is the top of the lift, and this must not sink below the floor at
    // 0.
    EXPECT_GE(lowest + lift.size->y, 0);
    EXPECT_GT(highest, 100);
    EXPECT_EQ(lift.state, Prop::whole);
}

/// They stop where they go up or down, and at the end. What they take along is met where it is seen.
TEST_F(PropsInPlay, LiftsGoOnAtPointsOnTheirWay) {
    start(0);
    const Prop& crate = *all(callback<breakable_prop_update>).back()->record.as<Prop>();
    // The distance from the crate's position to a corner of its body. It stays the same if the
    // body goes along and grows if it is left behind.
    const auto corner = [&] { return distance_between(*crate.position, crate.body->corners[0]); };
    const float before = corner();
    const Point first_place = *crate.position;
    constexpr s16 places[][3]{
        {4000, 200, 4000}, {4100, 200, 4000}, {4100, 200, 4100}, {4200, 260, 4100}, {4300, 260, 4100}};
    constexpr u8 id = 0x60, key = 0x50;
    // Takes over the last route and the last five route points of the tables. The lift finds the
    // route by its id, which is also the lift's item.
    const Route& route = stage_routes[stage_routes.count - 1];
    route.id = id;
    route.count = u8(std::size(places));
    route.first = s16(route_points.count - std::size(places));
    for (u32 i = 0; i < std::size(places); ++i) {
        const RoutePoint& point = route_points[u32(route.first) + i];
        point.x = places[i][0], point.y = places[i][1], point.z = places[i][2];
    }
    route_points[u32(route.first)].flags = u16(RoutePoint::links);
    const auto made = placement(PropKind::lift, {4000, 200, 4000}, {20, 10, 20}, key, cartridge::PropModel::lift);
    made->behaviour = u16(PropPlacement::is_damaged);
    made->flags = u8(PropPlacement::hears_messages);
    made->item = id;
    // The number of what it takes along, here the map's last crate.
    made->state = u8(crate.number);
    const Prop& lift = put_up(*made);
    tell(key, PropMessage::start);
    // The lift gets under way before the counting begins, so its start is neither a halt nor one
    // of the sounds counted below.
    step(3);
    sounds.clear();
    int halts = 0;
    for (int frame = 0; frame < 1000 && !(prop_memory(own_memory) & PropMemory::arrived); ++frame) {
        const Point before = *lift.position;
        step();
        // Counts the steps in which the lift didn't move at all. Two are allowed on a way with
        // three points between its ends, so it may not rest at each of them.
        halts += distance_between(before, *lift.position) == 0;
    }
    EXPECT_EQ(lift.position->x, 4300);
    EXPECT_EQ(lift.position->y, 260);
    EXPECT_LE(halts, 2);
    // The way leads 300 along x and 100 along z, about 316 in plan, so a crate that was left
    // behind can't pass.
    EXPECT_GT(plan_distance(first_place, *crate.position), 200);
    EXPECT_NEAR(corner(), before, 1);
    EXPECT_EQ(std::ranges::count_if(sounds, [](u16 sound) { return sound == 176 || sound == 177; }), 2);
}

/// A rail, say, does nothing by itself.
TEST_F(PropsInPlay, LiftsTakeAlongWhatNeverMoves) {
    start(52);
    const Prop& rail = put_up(*placement(PropKind::barrier, {4800, 0, 5060}, {20, 40, 20}, 0x50));
    const Prop& lift = the_lift();
    // Taken once the rail is up, so that both slots are in it; slot_of relies on finding what it
    // is asked for.
    const auto slots = all(callback<prop_update>);
    const auto slot_of = [&](const Prop& prop) {
        return *std::ranges::find(slots, pointer_to(prop), [](auto slot) { return slot->record.template as<Prop>(); });
    };
    // The owner of the lift's slot is what it takes along. It is set by hand, as the map links no
    // rail to the lift.
    slot_of(lift)->owner = slot_of(rail);
    tell(u8(lift.key), PropMessage::start);
    for (int frame = 0; frame < 300 && lift.position->y < 100; ++frame) step();
    EXPECT_GT(rail.position->y, 90);
    // Sends the origin through the matrix with which the rail is drawn. If just the position had
    // moved, the picture would lag behind and the heights would differ.
    copy(current_matrix, pointer_to(rail).as<ModelRecord>()->matrix);
    EXPECT_NEAR(matrix_point(Point{0, 0, 0}).y, rail.position->y, 0.1f) << "where it is seen";
}

/// Up to the tower's first gallery and down again. Nobody falls into the shaft, or gets under the lift.
TEST_F(PropsInPlay, LiftsCarryWhoStandsOnThem) {
    start(52);
    for (u32 i = 1; i < characters.count; ++i) characters[i].position->x = 9000; // guards would interfere
    const Prop& lift = the_lift();
    constexpr Point on_it{4800, 0, 4900};
    constexpr float gallery = 280, pi = std::numbers::pi_v<float>;
    // The top stands 4 above the floor it serves: 4 at the bottom and 284 at the gallery. Both are
    // reached exactly, so ride can compare without a tolerance.
    const auto top = [&] { return lift.position->y + lift.size->y; };
    const auto stand = [&](Point place) {
        *player().position = place;
        // Goes with each place set by hand in these lift tests, and the steps after it let the
        // game settle him there.
        player().flags |= Character::was_put_elsewhere;
        step(3);
    };
    const auto walk = [&](float heading, u32 steps) { // the stick means directions in the picture
        for (; steps > 0; --steps) {
            // Worked out anew for each step, since the camera turns while he walks. Heading pi / 2
            // with the camera's yaw at 0 gives a stick of -70, 0.
            const float turn = heading - cameras[0]->yaw;
            step(1, {.stick_x = s8(-70 * std::sin(turn)), .stick_y = s8(70 * std::cos(turn))});
        }
        // The stick is let go, so that he has come to rest before his place is checked.
        step(20);
    };
    const auto ride = [&](float to) { // until it has come there, to rest for three seconds
        for (int frame = 0; frame < 300 && top() != to; ++frame) {
            step();
            // Asked just while he is within 60 of the middle of the shaft. Then his feet must be
            // within 8 of the top, or the ride has failed: he fell through or was left behind.
            if (plan_distance(*player().position, on_it) < 60 && std::abs(player().position->y - top()) > 8)
                return false;
        }
        return top() == to;
    };

    tell(u8(lift.key), PropMessage::start);
    stand(on_it);
    ASSERT_TRUE(ride(gallery + 4));
    // Heading pi / 2 leads along x, where the shaft has no way out; pi then leads against z, onto
    // the gallery.
    walk(pi / 2, 30);
    EXPECT_LT(player().position->x, 4860) << "there is nothing beside it";
    walk(pi, 40);
    EXPECT_EQ(player().position->y, gallery);
    EXPECT_LT(player().position->z, 4800);

    // With the lift down the shaft is open. He walks at it from the gallery and must be held at
    // its edge.
    ASSERT_TRUE(ride(4));
    stand({4800, gallery, 4780});
    walk(0, 40);
    EXPECT_EQ(player().position->y, gallery);
    EXPECT_LE(player().position->z, 4840);

    // With the lift up the same walk takes him onto it. He rides down and leaves on the far side,
    // on the ground.
    ASSERT_TRUE(ride(gallery + 4));
    walk(0, 15);
    EXPECT_NEAR(player().position->y, gallery + 4, 1);
    ASSERT_TRUE(ride(4));
    EXPECT_NEAR(player().position->y, 4, 1);
    walk(0, 40);
    EXPECT_EQ(player().position->y, 0);
    EXPECT_GT(player().position->z, 5000);

    // The lift is up again, and he walks from the ground towards the place below it.
    ASSERT_TRUE(ride(gallery + 4));
    walk(pi, 60);
    EXPECT_EQ(player().position->y, 0);
    EXPECT_GE(player().position->z, 4960) << "nobody gets under it";
}

/// One gets below a lift whose zone says that it crushes, and dies there when it comes down.
TEST_F(PropsInPlay, LiftsCrushWhoeverTheyMay) {
    start(52);
    for (u32 i = 1; i < characters.count; ++i) characters[i].position->x = 9000;
    const Prop& lift = the_lift();
    // Zones without an object are passed over. The one whose object is the lift gets the flag
    // before the lift starts.
    for (s16 i = 0; i < zone_count; ++i) {
        const Zone& zone = stage_zones[u32(i)];
        if (zone.object && zone.object->record.as<Prop>() == pointer_to(lift)) zone.flags |= Zone::crushes;
    }
    const auto comes_to = [&](float height) {
        for (int frame = 0; frame < 300 && lift.position->y != height; ++frame) step();
        return lift.position->y == height;
    };
    // The height at rest, to which it has to come back. The gallery is 280 above it.
    const float below = lift.position->y;
    tell(u8(lift.key), PropMessage::start);
    ASSERT_TRUE(comes_to(below + 280));
    *player().position = {4800, 0, 5060};
    player().flags |= Character::was_put_elsewhere;
    step(3);
    EXPECT_TRUE(goes_to(*this, 4800, 4900, 2 * 30));
    // Being below does no harm yet; the harm has to come from the lift on its way down.
    EXPECT_EQ(player().health, 100);
    ASSERT_TRUE(comes_to(below));
    EXPECT_EQ(player().health, 0);
}

/// Who comes back to the map finds the floor of a lift that has arrived where the lift is.
TEST_F(PropsInPlay, LiftsThatHaveArrivedCarryAtTheirEnd) {
    start(52);
    const Prop& lift = the_lift();
    const Route& route = stage_routes[u32(route_index(lift.item))];
    const RoutePoint& end = route_points[u32(route.first + route.count - 1)];
    // The end is moved by 250, so that a floor left where the map has the lift can't carry him by
    // chance.
    end.x = s16(end.x + 250);
    // Remembered first and put up afterwards, in the order in which a return to the map meets
    // them.
    prop_remember(lift.memory, PropMemory::arrived);
    ASSERT_TRUE(stage_props_spawn());
    *player().position = {float(end.x), 0, float(end.z)};
    player().flags |= Character::was_put_elsewhere;
    step(10);
    // He was put at height 0 and must have been lifted to the top of the lift at its end.
    EXPECT_EQ(player().position->y, end.y + lift.size->y);
}

/// Whatever one does near a lift that runs, there is a floor under one's feet.
TEST_F(PropsInPlay, LiftsDropNobody) {
    start(52);
    for (u32 i = 1; i < characters.count; ++i) characters[i].position->x = 9000;
    const Prop& lift = the_lift();
    // A fixed seed: the walks are the same in each run, so a failure can be met again by the
    // number of its walk.
    std::mt19937 random(3);
    int rides = 0;
    // 400 walks of 12 parts with 12 steps each make 57,600 steps that are checked.
    for (int walk = 0; walk < 400; ++walk) {
        // Odd walks begin on the gallery, even ones on the ground on the other side of the shaft,
        // at an x from 4740 to 4859.
        const bool begins_above = walk % 2;
        *player().position = {4740 + float(random() % 120), begins_above ? 280.0f : 0.0f,
                              begins_above ? 4780.0f : 5040.0f};
        player().flags |= Character::was_put_elsewhere;
        step(2);
        for (int part = 0; part < 12; ++part) {
            // Z is held in about a quarter of the parts, and the stick takes values from -80 to
            // 80. A remainder of 0 wraps round below zero, and the cast to s8 brings it back to
            // -80.
            const HeldPad pad{.held = u16(random() % 4 == 0 ? pad_z : 0),
                              .stick_x = s8(random() % 161 - 80),
                              .stick_y = s8(random() % 161 - 80)};
            tell(u8(lift.key), PropMessage::start);
            for (int frame = 0; frame < 12; ++frame) {
                // In every third part nothing is pressed, so that he also stands still while the
                // lift moves.
                step(1, part % 3 == 2 ? HeldPad{} : pad);
                const Point place = *player().position;
                const Local<s16> zone;
                // Two things are asked: that there is a zone under him at all, and below, that its
                // floor is within 50 of his feet.
                ASSERT_TRUE(group_records_collect(player().position, player().area, zone, true))
                    << "walk " << walk << " at " << place.x << ' ' << place.y << ' ' << place.z;
                const float floor = stage_zones[u32(*zone)].height;
                ASSERT_LT(std::abs(place.y - floor), 50)
                    << "walk " << walk << " at " << place.x << ' ' << place.y << ' ' << place.z << " over " << floor;
                // Counts the steps between the two floors. Without some of them the walks would
                // prove nothing about the lift.
                rides += place.y > 20 && place.y < 260 && place.x > 4740;
            }
        }
    }
    EXPECT_GT(rides, 100);
}

TEST_F(PropsInPlay, SheetsFlyUpBeforeRunnersAndLieDownAgain) {
    start(0);
    const Ptr<Character> runner = player_records[0];
    const auto sheet =
        placement(PropKind::loose_sheet, {runner->position->x + 40, 0, runner->position->z}, {15, 1, 20}, 0);
    ASSERT_TRUE(loose_sheet_spawn(sheet, own_memory, 150));
    const auto slot = all(callback<loose_sheet_update>).back();
    const Prop& record = *slot->record.as<Prop>();
    // The sheet is updated by itself instead of through step, so nothing else touches the runner's
    // motion. While he stands still it has to stay down.
    loose_sheet_update(slot);
    EXPECT_EQ(record.state, 0);
    *runner->hip_motion = {0, 0, 11};
    float highest = 0;
    for (int frame = 0; frame < 300; ++frame) {
        loose_sheet_update(slot);
        // He runs for the first update alone; afterwards the sheet has to rise, sink and settle by
        // itself.
        if (frame == 0) *runner->hip_motion = {0, 0, 0};
        highest = std::max(highest, record.position->y.value());
    }
    EXPECT_GT(highest, 5);
    EXPECT_LT(highest, 200);
    EXPECT_EQ(record.state, 0);
    // It lies as high as it is thick, which its size gives as 1.
    EXPECT_EQ(record.position->y, 1);
}

TEST_F(PropsInPlay, BeamsHurtWhoCrossesThemWhileTheyAreOn) {
    start(0);
    const Ptr<Character> victim = player_records[0];
    const Point place = *victim->position;
    const auto lamp = placement(PropKind::beam, {place.x - 200, 100, place.z}, {8, 10, 8}, 0x50);
    lamp->heading = -90; // the beam leaves against it
    lamp->item = 90;
    ASSERT_TRUE(spawn_beam_emitter(lamp, own_memory, 150));
    const BeamLamp& record = *all(callback<beam_emitter_update>).back()->record.as<BeamLamp>();
    step(3);
    // The lamp is 200 to one side of him, so a beam that ends beyond his x has passed through
    // where he stands.
    EXPECT_GT(record.beam_end->x, place.x) << "it ends at a wall";
    EXPECT_LT(record.length, 2000);
    const Ptr<s32> touched = scratch<s32>(64);
    EXPECT_TRUE(sweep_test_beam(record.beam_start, record.beam_end, record.length, record.tilt, record.area, touched));
    EXPECT_EQ(*touched, 0);

    // The beam is a thing of its own beside its lamp, with its own slot and update.
    const auto beam = all(callback<beam_update>).back();
    EXPECT_FALSE(beam->record.as<BeamLine>()->is_hidden);
    // A handle to the number in the game's memory, not a copy, so writing the mark -1 and reading
    // it after the update both go there.
    const auto end = beam->record.as<BeamLine>()->line[1].position[0];
    end = -1;
    beam_update(beam);
    EXPECT_EQ(end, -1) << "the line may still be drawn while all things move";

    tell(0x50, 0); // means nothing to it, and doesn't stand in the way of others
    // The lamp gets the messages, but what they change is seen at the beam, which is hidden and
    // not freed.
    tell(0x50, PropMessage::deactivate);
    step(5);
    EXPECT_TRUE(beam->record.as<BeamLine>()->is_hidden);
    tell(0x50, PropMessage::activate);
    step(3);
    EXPECT_FALSE(beam->record.as<BeamLine>()->is_hidden);
}

TEST_F(PropsInPlay, TurretsFireWhileTheyAreToldAndSeeThePlayer) {
    start(0);
    const Point place = *player().position;
    const auto gun = placement(PropKind::turret, {place.x, 0, place.z + 600}, {30, 110, 30}, 0x50);
    ASSERT_TRUE(spawn_gun_turret(gun, own_memory, 150)); // its barrel points at him
    const auto slot = all(callback<gun_turret_update>).back();
    const Prop& turret = *slot->record.as<Prop>();
    const auto shots = [] { return std::ranges::count(sounds, 55); };
    step(20);
    EXPECT_EQ(turret.state, turret_watches);
    sounds.clear();
    // Told before each update, and the turret alone is updated, so the player keeps his place in
    // front of it.
    for (int frame = 0; frame < 40; ++frame) {
        tell(0x50, PropMessage::activate);
        gun_turret_update(slot);
    }
    EXPECT_EQ(turret.state, turret_fires);
    EXPECT_GE(shots(), 5);
    // Without the message it has to go back to watching within ten updates.
    for (int frame = 0; frame < 10; ++frame) gun_turret_update(slot);
    EXPECT_EQ(turret.state, turret_watches);
}

TEST_F(PropsInPlay, OfferThemselvesToWhoStandsNearAndLooks) {
    start(0);
    const Character& finder = player();
    const Ptr<Vector> place = scratch<Vector>(64);
    // Takes the offer out of the list. The item is set to 0 beforehand, so 0 means that nothing
    // was offered.
    const auto offered = [&] {
        const Ptr<s16> item = scratch<s16>(96);
        const Ptr<u32> thing = scratch<u32>(128);
        *item = 0;
        keyed_list_take(offered_items, finder.number, item, 1, thing);
        return s32(*item);
    };
    // The direction in which he looks: heading 0 is along z.
    const float x = std::sin(finder.heading), z = std::cos(finder.heading);
    // 60 ahead of him is offered; 60 behind him and 300 ahead are not. So both the side and the
    // distance count.
    for (const auto& [distance, expected] : {std::pair(60.0f, 2), {-60.0f, 0}, {300.0f, 0}}) {
        *place = {finder.hip->x + x * distance, finder.position->y, finder.hip->z + z * distance};
        ASSERT_TRUE(spawn_pickup_object(place, finder.area, 1));
        const auto item = all(callback<pickup_object_update>).back();
        // Empties the list first, so that an offer from before isn't taken for this one.
        offered();
        pickup_object_update(item);
        EXPECT_EQ(offered(), expected) << distance;
        // Freed, so that the next distance has an item of its own.
        object_free(item);
    }
}

TEST_F(PropsInPlay, MachinesRunThroughTheirSequences) {
    start(80);
    stage_data_index = 39;
    ASSERT_TRUE(cradle && great_bird && game::platform && carrier);
    const float height = game::platform->position->y;
    // Setting the timer begins the sequence, and it is 0 again once that is over.
    game::platform->timer = rise_begins;
    step(310);
    EXPECT_EQ(game::platform->timer, 0);
    EXPECT_NEAR(game::platform->position->y - height, 897, 1);

    // One after the other on the same cradle, so each begins from the pose in which the last one
    // left it.
    for (const s32 sequence : {cradle_opens, cradle_closes_arms, cradle_closes_lid, cradle_walks, cradle_turns,
                               cradle_is_new, cradle_rests, cradle_lies_open, cradle_pulses, cradle_burns}) {
        cradle->timer = sequence;
        // More than 20 seconds, within which each of them has to be over.
        step(620);
        EXPECT_EQ(cradle->timer, 0) << sequence;
        // No part may be flung away by a sequence, whichever way it goes.
        for (s32 part = 0; part < cradle->count; ++part)
            EXPECT_LT(std::abs(cradle->places[part].y), 1000) << sequence << ", part " << part;
    }
    great_bird->timer = GreatBird::takes_off;
    step(60);
    // The handle itself is empty now: the bird is gone and doesn't just stand still.
    EXPECT_FALSE(great_bird);
}

TEST_F(PropsInPlay, TheFlyingMachineLeavesOnceItIsStarted) {
    start(0);
    const auto bird = placement(PropKind::flying_machine, {5000, 500, 5000}, {100, 60, 100}, 0x50);
    ASSERT_TRUE(spawn_track_object(bird, own_memory, 150));
    step(10);
    // It is there from the beginning but isn't drawn until it has been started.
    EXPECT_FALSE(flying_machine->drawable);
    EXPECT_TRUE(track_object_start());
    const Vector& place = *flying_machine->record.as<Body>()->position;
    step(300);
    EXPECT_TRUE(flying_machine->drawable);
    EXPECT_GT(place.z, 2000);
    step(320);
    // By 620 steps after its start there is nothing left to start.
    EXPECT_FALSE(track_object_start());
}

TEST_F(PropsInPlay, TheCarrierTakesThePlayerUpAndDown) {
    start(80);
    step(30);
    game_mode_bits = mode_event | event_is_updated;
    event_camera_on = 1;
    player().flags |= Character::in_the_air;
    // Both are copied out, so that the places before and after a ride can be compared.
    const auto places = [] { return std::array{Point(*carrier->position), Point(*player().position)}; };
    const auto [carrier_start, player_start] = places();
    // Up and then down again. Each ride is looked at halfway, while the player holds on, and once
    // more after 310 steps.
    for (const auto& [sequence, way] : {std::pair(rise_begins, 1.0f), {descent_begins, -1.0f}}) {
        const auto before = places();
        carrier->timer = sequence;
        step(150);
        EXPECT_NE(player().scene_action, 0) << "he holds on";
        step(160);
        EXPECT_EQ(carrier->timer, 0);
        EXPECT_EQ(player().scene_action, 0);
        const auto after = places();
        for (size_t i = 0; i < after.size(); ++i) {
            // He must go the same way as the carrier: 598 in height and 299 along z, with the
            // signs turned round on the way down.
            EXPECT_NEAR(after[i].y - before[i].y, 598 * way, 3) << i;
            EXPECT_NEAR(after[i].z - before[i].z, 299 * way, 3) << i;
        }
    }
    // Each ride may be off by 3, but there and back together by no more than 1, so errors can't
    // add up.
    EXPECT_NEAR(carrier->position->y, carrier_start.y, 1);
    EXPECT_NEAR(player().position->y, player_start.y, 1);
}

TEST_F(PropsInPlay, TheEngineMachineFliesAway) {
    start(0);
    stage_data_index = 16;
    sounds.clear();
    ASSERT_TRUE(special_action_run(SpecialAction::other_bird_leaves));
    ASSERT_TRUE(great_bird);
    // Kept apart, since great_bird is emptied when the bird has gone.
    const Ptr<Machine> bird = great_bird;
    const Point start = *bird->position;
    // For 55 steps it stays where it is while its sound begins, once; the flight follows in the
    // next 340.
    step(55);
    EXPECT_EQ(bird->position->z, start.z) << "its engine runs first";
    EXPECT_NEAR(bird->position->y, start.y, 1);
    EXPECT_EQ(std::ranges::count(sounds, 116), 1);
    step(340);
    EXPECT_GT(bird->position->z, start.z + 15'000);
    EXPECT_LT(bird->position->y, start.y - 500);
    step(10);
    EXPECT_FALSE(great_bird);
}

TEST_F(PropsInPlay, ObeyMessagesAndRememberThem) {
    using enum PropMemory::Bit;
    start(0);
    constexpr struct {
        u8 kind;
        u16 message;
        u8 before, after;
        Body::Presence presence;
    } cases[]{
        {PropKind::secret, PropMessage::show, is_there, is_there | was_shown, Body::hit},
        {PropKind::second_secret, PropMessage::show, is_there, is_there | was_shown, Body::gone},
        {PropKind::barrier, PropMessage::show, is_there, is_there | was_set_up | was_shown, Body::normal},
        {PropKind::secret, PropMessage::hide, is_there | was_shown, is_there | hidden, Body::gone},
        {PropKind::secret, PropMessage::wreck, is_there | was_shown, is_there | was_shown | broken, Body::gone},
        {PropKind::secret, PropMessage::vanish, is_there | was_shown, 0, Body::gone},
        {PropKind::sparks, PropMessage::deactivate, is_there, is_there | was_set_up, Body::gone},
        {PropKind::relay, PropMessage::deactivate, is_there | active, is_there | active, Body::normal},
    };
    // Each case has a key of its own, as the map is started once and props of earlier cases may
    // still be there to hear.
    u8 key = 0x50;
    for (const auto& [kind, message, before, after, presence] : cases) {
        SCOPED_TRACE(testing::Message() << int(kind) << " hears " << message);
        const auto made = placement(kind, *player().position, {20, 40, 20}, ++key, cartridge::PropModel::crate);
        made->flags = u8(PropPlacement::hears_messages);
        // Set after the placement, which has written its own value there, and before the prop is
        // put up and reads it.
        stage_progress->props[own_memory] = before;
        const Prop& prop = put_up(*made);
        tell(key, message);
        step(1);
        EXPECT_EQ(prop_memory(own_memory), after);
        EXPECT_EQ(u16(prop.presence), presence);
        // The wreck's model belongs to the one message that wrecks; after the others the prop must
        // not have it.
        EXPECT_EQ(prop.model == prop_model(made->wreck), message == PropMessage::wreck);
        prop.memory = u16(own_memory - 1); // the next one is another
    }
}

TEST_F(PropsInPlay, AreWreckedOrGoneOnceTheyAreDestroyed) {
    for (const bool leaves_wreck : {true, false}) {
        start(0);
        const auto box =
            placement(PropKind::relay, *player().position, {20, 40, 20}, 0x50, cartridge::PropModel::crate);
        box->behaviour = u16(PropPlacement::is_damaged);
        box->flags = u8(PropPlacement::hears_messages | PropPlacement::breaks | PropPlacement::explodes |
                        (leaves_wreck ? PropPlacement::becomes_wreck : 0));
        const Prop& prop = put_up(*box);
        const auto cable = placement(PropKind::sparks, *player().position, {20, 40, 20}, 0x50);
        cable->behaviour = u16(PropPlacement::is_damaged);
        cable->flags = u8(PropPlacement::hears_messages);
        // The second prop remembers under its own number, which placement doesn't mark.
        stage_progress->props[own_memory - 1] = u8(PropMemory::is_there);
        put_up(*cable, own_memory - 1);
        // It has to be active now, or finding it dead later would show nothing.
        EXPECT_TRUE(prop_memory(own_memory - 1) & PropMemory::active);

        sounds.clear();
        tell(0x50, PropMessage::destroy);
        step(2);
        EXPECT_EQ(std::ranges::count(sounds, 88), 1) << "it explodes";
        EXPECT_FALSE(prop_memory(own_memory - 1) & PropMemory::active) << "what it fed is dead";
        step(5);
        const auto props = all(callback<prop_update>);
        const bool is_there = std::ranges::any_of(
            props, [&](Ptr<ObjectSlot> slot) { return slot->record.as<Prop>() == pointer_to(prop); });
        EXPECT_EQ(is_there, leaves_wreck);
        // What leaves a wreck is remembered as broken; what leaves none is forgotten, so it won't
        // come back with the map.
        EXPECT_EQ(prop_memory(own_memory), leaves_wreck ? PropMemory::is_there | PropMemory::broken : 0);
        if (!leaves_wreck) continue;
        EXPECT_EQ(prop.model, prop_model(box->wreck));
        sounds.clear();
        // Another second passes to make sure that the wreck, which is still updated, doesn't
        // explode again.
        step(30);
        EXPECT_EQ(std::ranges::count(sounds, 88), 0) << "once";
    }
}

TEST_F(PropsInPlay, ObeyWhenTheyWereWreckedBeforeThePlayerCameBack) {
    for (const u16 message : {PropMessage::vanish, PropMessage::destroy}) {
        start(0);
        const auto box = placement(PropKind::obstacle, *player().position, {20, 40, 20}, 0x50);
        box->behaviour = u16(PropPlacement::is_damaged);
        box->flags = u8(PropPlacement::hears_messages | PropPlacement::breaks);
        // Written after the placement, which marks the prop as whole. The wreck's model has to
        // show as soon as it is put up.
        stage_progress->props[own_memory] = u8(PropMemory::is_there | PropMemory::broken);
        const Prop& wreck = put_up(*box);
        EXPECT_EQ(wreck.model, prop_model(box->wreck));
        step(5);
        // Being broken already doesn't take it away; it needs the message for that.
        EXPECT_NE(prop_memory(own_memory), 0);
        tell(0x50, message);
        step(12);
        EXPECT_EQ(prop_memory(own_memory), 0);
        const auto props = all(callback<prop_update>);
        EXPECT_TRUE(std::ranges::none_of(
            props, [&](Ptr<ObjectSlot> slot) { return slot->record.as<Prop>()->memory == own_memory; }));
    }
}

/// Each pool of records runs out in its turn, and the game goes on.
TEST_F(PropsInPlay, GoOnWithoutRoom) {
    for (const s16 kind : {1, 2, 7, 14, 19, 20}) {
        SCOPED_TRACE(kind);
        start(16);
        std::vector<Ptr<ObjectSlot>> taken;
        // Takes slots of this kind until none is left. What the game then wants to make of it has
        // to do without.
        while (const Ptr<ObjectSlot> slot = object_alloc(kind, not_updated, not_drawn)) {
            taken.push_back(slot);
            fill_memory(slot->record.value().address, 1, 0x94); // so that it counts as taken, whatever its kind
            // These two kinds have more behind the first 0x94 bytes, which has to be filled as
            // well.
            if (kind == 2 || kind == 14) fill_memory(slot->record.value().address + 0x160, 1, kind == 2 ? 16 : 0x148);
            slot->role = 0;
            // Ends the loop if the slots should never run out.
            if (taken.size() > 600) break;
        }
        // Sixteen keys are told in turn to break, with no room for what that would make of this
        // kind.
        for (u8 key = 0x20; key < 0x30; ++key) {
            tell(key, PropMessage::destroy);
            step(3);
        }
        const auto crate = placement(PropKind::crate, {5000, 0, 4500}, {40, 80, 40}, 0x50);
        for (const u8 one : {PropKind::crate, PropKind::pane, PropKind::jar, PropKind::loose_sheet, PropKind::turret,
                             PropKind::beam}) {
            // One placement serves for six kinds, and whether it was put up isn't asked: it may
            // fail here. What counts is that the steps after it still run.
            crate->kind = one;
            prop_spawn_special(crate, own_memory, 150);
        }
        step(60);
    }
}
