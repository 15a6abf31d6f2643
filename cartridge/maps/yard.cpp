/// Maps 0 and 63: the castle's yard by night, with a ford.
#include "cartridge/maps/maps.hpp"

#include <utility>

namespace cartridge {

using namespace game;

MapPlan yard(bool for_title) {
    MapPlan plan("the yard");
    const int outdoors = plan.area(under_the_moon("the yard"));
    // An area has one floor for shots, so the water is one of its own.
    MapPlan::Area wet = under_the_moon("the ford");
    wet.floor = -100;
    const int water = plan.area(wet);

    const int ground = plan.room(
        {.name = "the yard", .area = outdoors, .plot = {3400, 3800, 6600, 5000}, .walls = 400, .open = {Side::bottom}});
    const int ford = plan.ford({.name = "the ford",
                                .area = water,
                                .plot = {3400, 5000, 6600, 5800},
                                .height = -100,
                                .material = Material::water,
                                .walls = 500,
                                .linked = ground},
                               200);
    const int shore = plan.room({.name = "the far shore",
                                 .area = outdoors,
                                 .plot = {3400, 5800, 6600, 6200},
                                 .walls = 400,
                                 .open = {Side::top},
                                 .linked = ford});
    plan.floors[size_t(ground)].linked = ford;
    plan.solid(ground, {5600, 4200, 6200, 4800}, 300, Material::wood); // the shed
    plan.solid(ground, {4200, 4300, 4400, 4500}, 90);                  // the well
    plan.solid(shore, {5436, 6148, 5575, 6200}, 90, Material::wood);   // barrels
    for (const int z : {4265, 4720}) plan.solid(ground, {5546, z - 34, 5600, z + 34}, 90, Material::wood);
    // A barrel beside the well. Over it, it would hide who runs behind.
    plan.pillar(ground, {4112, 4360, 4192, 4440}, 80, Material::wood);
    plan.boxes.back().model = SceneryModel::barrel;
    plan.boxes.back().turn = -30;
    // The frames of the keep's door and of the outer gate.
    for (const int x : {4830, 5110}) plan.solid(shore, {x, 6186, x + 60, 6200}, 282);
    for (const int x : {4815, 5130}) plan.solid(ground, {x, 3800, x + 55, 3814}, 282);

    put_moon(plan, ground);
    plan.start(0, ground, {5000, 0, 4200}, 0);
    if (for_title) {
        plan.prop(ground, {5000, 0, 4900}, {1, 1, 1}, PropKind::flying_machine).model = PropModel::bird;
        return plan;
    }

    plan.exit(shore, Side::bottom, 4890, 16, 0, {.kind = door_swings_apart});
    plan.start(1, shore, {5000, 0, 5900}, 0);   // the checkpoint behind the ford
    plan.start(2, shore, {5000, 0, 5850}, 180); // from the hall

    // Two watchmen, who come when the player goes towards them, or as soon as he has heard the news.
    plan.route(1, {{3700, 4700}, {4700, 4700}, {4700, 4100}, {3700, 4100}, {3700, 4700}});
    plan.route(2, {{5600, 6000}, {5830, 6000}, {6070, 6000}, {6300, 6000}}); // or he would slow down all the way
    CharacterPlacement& first = put_enemy(plan, ground, {3700, 0, 4700}, 90, Person::watchman, Weapon::repeater, 1, 2);
    first.item = u8(Booty::repeater_rounds);
    first.orders->route = 1;
    first.orders->route_end = Orders::goes_round;
    CharacterPlacement& second = put_enemy(plan, shore, {6300, 0, 6000}, -90, Person::watchman, Weapon::repeater, 2, 3);
    second.item = u8(Booty::repeater_rounds);
    second.orders->route = 2;
    second.orders->route_end = Orders::to_and_fro;
    const auto across = [&](const char* name, int z, int value) {
        return MapPlan::Line{.name = name, .x1 = 6600, .z1 = z, .x2 = 3400, .z2 = z, .floor = ground, .value = value};
    };
    plan.line(across("by the shed", 4400, 1));
    plan.line(across("at the ford", 4950, 2));
    MapPlan::Line before_the_water = across("before the water", 4850, 9); // where he stops, he still ends his step
    before_the_water.listener = Node::for_enemies;
    plan.line(before_the_water);
    constexpr int script = 0x80;
    MapPlan::Line out_of_it = across("out of the water", 4980, script | 10);
    std::swap(out_of_it.x1, out_of_it.x2); // for who comes back
    plan.line(out_of_it);

    put_script_zone(plan, ground, "at the outer gate", {4870, 3800, 5130, 3920}, 3);
    put_script_zone(plan, ground, "before the ford", {4700, 4820, 5300, 4990}, 7);
    put_script_zone(plan, shore, "behind the ford", {4600, 5820, 5400, 6000}, 2);

    put_crate(plan, ground, {5500, 0, 4250}, 0x20);
    put_crate(plan, ground, {5500, 0, 4350}, 0x21);
    put_pane(plan, ground, {5900, 0, 4190}, 0, 0x22);
    // What is left of a crate drifts down the ford, as lifts go.
    plan.route(3, {{3480, 5300, -92}, {3700, 5420, -92}, {4050, 5380, -92}, {4300, 5500, -92}});
    PropPlacement& driftwood = plan.prop(ford, {3480, -92, 5300}, {30, 4, 30}, PropKind::lift);
    driftwood.behaviour = PropPlacement::is_damaged;
    driftwood.flags = PropPlacement::hears_messages;
    driftwood.item = 3;
    driftwood.model = PropModel::planks;
    driftwood.key = 0x23;

    put_sheet(plan, ground, {4700, 0, 4500}, 0);
    put_sheet(plan, ground, {5200, 0, 4700}, 40);
    put_item(plan, ground, {3500, 0, 3900}, PropKind::remedy);
    put_item(plan, shore, {4650, 0, 6050}, PropKind::remedy);
    put_item(plan, ground, {6450, 0, 3900}, PropKind::repeater_rounds);
    return plan;
}

} // namespace cartridge
