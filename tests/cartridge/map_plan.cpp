/*
 * Checks the plans that maps are built from: rooms, walls, markers and props that block() turns
 * into data or rejects with an exception. One test builds the sample's maps and bounds their size,
 * and one works out whether the places for matches leave room to stand. The last spoils a small
 * sound plan, made by mill(), in one way after another and expects the message that names the
 * fault.
 */
#include "cartridge/maps/maps.hpp"
#include "game/world/map_tables.hpp"

#include <gtest/gtest.h>

#include <functional>

using namespace cartridge;

TEST(MapPlan, AllMapsOfTheSampleAreSound) {
    for (const int map : {0, 16, 17, 52, 62, 63, 64, 65, 66, 67, 68, 69, 70, 71, 80, 81, 1}) {
        const MapPlan plan = map_plan(map);
        EXPECT_NO_THROW(EXPECT_LE(plan.block().size(), game::unpacked_map_room)) << plan.name;
    }
}

TEST(MapPlan, PlacesForMatchesHaveRoomWhereOneBeginsAndForWhatOneTakes) {
    constexpr int half_body = 45;
    for (const MatchPlace& match : match_places) {
        const MapPlan plan = match.plan();
        const auto is_free = [&](int x, int y, int z, int margin) {
            // A positive margin widens a plot and a negative one shrinks it. With a left edge of
            // 4000 and 45 to spare, someone on the floor must stand beyond 4045, while an obstacle
            // there blocks from just above 3955.
            const auto holds = [&](const Plot& p, int more) {
                return x > p.left - more && x < p.right + more && z > p.top - more && z < p.bottom + more;
            };
            // Free means well inside the first floor and clear of whatever rises above y. What
            // ends at y or lower can be stood on and doesn't count. A block's height starts at its
            // floor: 30 on a floor at 10 reaches 40.
            return holds(plan.floors[0].plot, -margin) &&
                   std::ranges::none_of(plan.floors, [&](auto& f) { return f.height > y && holds(f.plot, margin); }) &&
                   std::ranges::none_of(plan.blocks, [&](auto& block) {
                       return plan.floors[size_t(block.floor)].height + block.height > y && holds(block.plot, margin);
                   });
        };
        for (const Made<game::PropPlacement>& prop : plan.props) {
            if (!prop->behaviour.has(game::PropPlacement::is_trigger)) continue;
            const auto& at = prop->position;
            EXPECT_TRUE(is_free(at[0], at[1], at[2], half_body)) << match.name << ", " << at[0] << ", " << at[2];
        }
        for (const Made<game::Marker>& marker : plan.markers) {
            const game::Vector& at = *marker->position;
            // Lamps may be anywhere; a spawn needs room for a body, and other markers 10 units.
            EXPECT_TRUE(marker->kind == game::lamp_marker ||
                        is_free(int(at.x), int(at.y), int(at.z), marker->kind == game::spawn_marker ? half_body : 10))
                << match.name << ", " << at.x << ", " << at.z;
        }
    }
}

static MapPlan mill() {
    MapPlan plan("the mill");
    const int indoors = plan.area({.name = "indoors"});
    const int kitchen = plan.room({.name = "kitchen", .area = indoors, .plot = {4000, 4000, 5000, 5000}});
    // The rooms leave a gap of 20, from 5000 to 5020, which the door has to bridge.
    const int store = plan.room({.name = "store", .area = indoors, .plot = {5020, 4000, 6000, 5000}});
    plan.door(kitchen, store, 4400);
    plan.start(0, kitchen, {4500, 0, 4500}, 90);
    return plan;
}

TEST(MapPlan, NamesWhatIsWrong) {
    // The values are chosen against mill(): x = 4500 lies in the kitchen, so it is outside of the
    // store, and the 63 markers with ids 40 to 102 join two that are there, one more than fit.
    const struct {
        const char* message;
        std::function<void(MapPlan&)> spoil;
    } cases[]{
        {"kitchen is open at (4001, ", [](MapPlan& p) { p.walls.erase(p.walls.begin()); }},
        {"kitchen has no wall to open", [](MapPlan& p) { p.opening(0, 1, 4350); }},
        {"attic lies off the plan",
         [](MapPlan& p) {
             p.room({.name = "attic", .plot = {100, 4000, 900, 5000}});
         }},
        {"kitchen and attic lie over each other",
         [](MapPlan& p) {
             p.room({.name = "attic", .area = p.area({}), .plot = {4500, 4000, 4600, 5000}});
         }},
        {"attic has no width",
         [](MapPlan& p) {
             p.floor({.name = "attic", .plot = {4500, 4000, 4500, 5000}});
         }},
        {"start 1 lies outside of store",
         [](MapPlan& p) {
             p.start(1, 1, {4500, 0, 4500}, 0);
         }},
        {"start 0 is there twice",
         [](MapPlan& p) {
             p.start(0, 0, {4600, 0, 4500}, 0);
         }},
        {"indoors lacks its lamp", [](MapPlan& p) { p.areas[0].light_mode = game::Area::from_lamp; }},
        {"the line at the door has no length",
         [](MapPlan& p) { p.line({.name = "at the door", .x1 = 4900, .z1 = 4400, .x2 = 4900, .z2 = 4400}); }},
        {"a character of kind 3 lies outside of store",
         [](MapPlan& p) {
             p.character(1, {4500, 0, 4500}, 0, 3);
         }},
        {"65 markers, and there is room for 64",
         [](MapPlan& p) {
             for (int id = 40; id < 103; ++id) p.marker(game::spawn_view_marker, id, 0, {});
         }},
        {"walls round (4500, 4500)",
         [](MapPlan& p) {
             for (int i = 0; i < 70; ++i) p.wall({4501 + i, 4510, 4501 + i, 4590, 0, 100});
         }},
    };
    EXPECT_NO_THROW(mill().block());
    for (const auto& c : cases) {
        try {
            // Spoiling sits inside the try as well, because a mistake may be noticed at once or
            // not before block().
            MapPlan plan = mill();
            c.spoil(plan);
            plan.block();
            ADD_FAILURE() << "nobody noticed: " << c.message;
        } catch (const std::runtime_error& error) {
            EXPECT_NE(std::string(error.what()).find(c.message), std::string::npos) << c.message << "\n"
                                                                                    << error.what();
            EXPECT_TRUE(std::string(error.what()).starts_with("the mill")) << error.what();
        }
    }
}
