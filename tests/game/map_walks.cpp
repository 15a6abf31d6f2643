/// Somebody walks at random through all maps of the sample.
#include "cartridge/maps/maps.hpp"
#include "game/weapons/missiles.hpp"
#include "game/world/walls.hpp"
#include "game/world/zones.hpp"
#include "tests/support/bodies.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <set>

using namespace game;

/// Lifts, which aren't there, close their place to whoever isn't level with them.
static bool is_closed(const cartridge::MapPlan& plan, Point place) {
    // A place is closed if it lies on the plot of a lifted floor, edges included, and more than 30
    // above or below it: over a floor at height 0, a y of 30 passes and 31 doesn't.
    return std::ranges::any_of(plan.floors, [&](const cartridge::MapPlan::Floor& floor) {
        const auto& [left, top, right, bottom] = floor.plot;
        return floor.lifted != 0 && std::abs(place.y - float(floor.height)) > 30 && place.x >= float(left) &&
               place.x <= float(right) && place.z >= float(top) && place.z <= float(bottom);
    });
}

TEST(MapWalks, LeadIntoAllRoomsAndNotOutOfThem) {
    std::vector maps{0, 16, 17, 52, 62, 80, 81, 1};
    for (const cartridge::MatchPlace& place : cartridge::match_places) maps.push_back(place.map);
    for (const int map : maps) {
        const cartridge::MapPlan plan = cartridge::map_plan(map);
        PeopledMachine machine;
        TextMap::load(plan);

        const auto& start = *std::ranges::find(plan.markers, spawn_marker, [](auto& m) { return m->kind.value(); });
        const Ptr<ObjectSlot> slot = machine.character(player_role, *start->position);
        const Body& body = machine.body(slot);
        // The test sets the zone only here, from the marker. Later values come through this
        // pointer, which group_records_collect gets at each step.
        const Ptr<s16> zone = GameMachine::scratch<s16>();
        *zone = s16(start->zone);

        std::mt19937 random(5);
        std::set<int> seen;
        float heading = 0;
        const int steps = std::getenv("KESTRUN_LONG_TESTS") ? 3'000'000 : 150'000;
        for (int i = 0; i < steps; ++i) {
            // A heading is kept for 64 steps of 11, so for up to 704 units. The remainder is 0 to
            // 627, which gives 0 to 6.27, nearly a full turn.
            if (i % 64 == 0) heading = float(random() % 628) / 100;
            *body.motion = Point{11 * std::sin(heading), 0, 11 * std::cos(heading)};
            object_grid_cell_update(slot);
            character_touched_nodes_collect(slot, every_node_for_it);
            character_node_track(slot);
            const Point next = moved(*body.position, *body.motion);
            // A refused step leaves him where he was, and he tries the same way until the heading
            // changes.
            if (!is_closed(plan, next)) *body.position = next;

            const Ptr<Vector> place = pointer_to(*body.position);
            ASSERT_TRUE(group_records_collect(place, area_of_zone(*zone), zone, true))
                << plan.name << ": lost at " << place->x << ' ' << place->y << ' ' << place->z << " after "
                << plan.floors[size_t(*zone)].name;
            seen.insert(*zone);
            const float ground = zone_floor(*zone, place);
            ASSERT_NEAR(ground, place->y, 60) << plan.name << ": a step at " << plan.floors[size_t(*zone)].name;
            // He follows the ground by at most 8 a step: if it is 20 higher, he needs three steps
            // of 8, 8 and 4.
            place->y += std::clamp(ground - place->y, -8.0f, 8.0f);
        }
        // Zone numbers are indices into plan.floors, so a number missing from seen names the room.
        for (int i = 0; i < int(plan.floors.size()); ++i)
            EXPECT_TRUE(seen.contains(i)) << plan.name << ": nobody gets to " << plan.floors[size_t(i)].name;
    }
}
