/// The bird's eyrie, the training yard, and the room that stands for all other maps.
#include "cartridge/maps/maps.hpp"

namespace cartridge {

using namespace game;

/// Map 80: the other title scene. The player stands in area 4 and looks at the machines in area 0.
MapPlan eyrie() {
    MapPlan plan("the eyrie");
    const MapPlan::Area high = under_the_moon("the eyrie");
    const int nest_area = plan.area(high);
    for (int i = 1; i < 4; ++i) plan.area({.name = "no room"});
    MapPlan::Area ledge_area = high;
    ledge_area.name = "the ledge";
    const int ledge = plan.area(ledge_area);

    const int nest = plan.room({.name = "the nest", .area = nest_area, .plot = {6600, 1800, 8400, 3200}, .walls = 150});
    const int stand =
        plan.room({.name = "the ledge", .area = ledge, .plot = {6600, 3220, 8400, 4200}, .walls = 150, .linked = nest});
    plan.opening(nest, stand, 7390, 220, 220);
    put_moon(plan, nest);
    plan.start(0, stand, {7500, 0, 3700}, 180);

    int key = 0x20;
    for (const auto& [kind, x, y, z] : {std::array<int, 4>{PropKind::cradle, 7500, 200, 2500},
                                        {PropKind::great_bird, 7500, 320, 2500},
                                        {PropKind::platform, 7000, 0, 2500},
                                        {PropKind::carrier, 8000, 0, 2500}}) {
        PropPlacement& machine = plan.prop(nest, {x, y, z}, {100, 60, 100}, kind);
        machine.model = kind == PropKind::great_bird ? PropModel::bird
                        : kind == PropKind::cradle   ? PropModel::cradle
                                                     : PropModel::platform; // both have the last one's
        machine.key = u8(key++);
    }
    return plan;
}

/// Map 81: a text page praises what the player does right.
MapPlan training_yard() {
    MapPlan plan("the training yard");
    const int outdoors = plan.area(under_the_moon("the yard"));
    const int yard = plan.room({.name = "the yard", .area = outdoors, .plot = {4200, 4200, 5800, 5800}, .walls = 400});
    plan.block(yard, {4900, 5000, 5100, 5030}, 160); // to lean against
    // Targets, each of which takes shots in its own way. The wall between them is of stone.
    plan.block(yard, {4300, 5770, 4480, 5800}, 220, Material::wood);
    plan.block(yard, {4540, 5770, 4720, 5800}, 220, Material::iron);
    plan.block(yard, {4780, 5770, 4960, 5800}, 220, Material::earth);
    const int stand = plan.platform(yard, {.name = "the stand",
                                           .area = outdoors,
                                           .plot = {5500, 4900, 5800, 5400},
                                           .height = 160,
                                           .material = Material::wood,
                                           .walls = 100});
    plan.stairs(yard, stand, {5520, 5400, 5800, 5720}, Side::top, Material::wood); // flush with it
    plan.ledge(stand, Side::left, 5050, 5250);
    put_camera(plan, yard, "below the stand", {5340, 5000, 5500, 5300}, game::Zone::fixed_camera, 40, {5200, 230, 4850},
               21, 33);
    put_moon(plan, yard);
    plan.start(0, yard, {5000, 0, 4600}, 0);
    // Patient watchmen: one for each end of the wall, and one who is only seen from behind it. When all have fallen the
    // next class comes.
    constexpr Spot watchmen[]{{4750, 0, 5170}, {5270, 0, 5170}, {5000, 0, 5650}};
    u8 event_id = 2;
    for (const u8 call_class : {1, 2, 3, 4, 5})
        for (const Spot spot : watchmen)
            put_enemy(plan, yard, spot, 180, Person::watchman, Weapon::repeater, call_class, event_id++)
                .orders->options = Orders::never_reacts | Orders::stays;
    put_crate(plan, yard, {5600, 0, 4400}, 0x20);
    put_item(plan, yard, {4400, 0, 4400}, PropKind::remedy);
    put_item(plan, yard, {4400, 0, 5600}, PropKind::charges);
    int x = 4700;
    for (const auto rounds :
         {PropKind::repeater_rounds, PropKind::scatter_gun_rounds, PropKind::rockets, PropKind::quiet_gun})
        put_item(plan, yard, {x += 120, 0, 4300}, rounds);
    return plan;
}

MapPlan small_room() {
    MapPlan plan("the small room");
    const int indoors = plan.area(under_a_lamp("the room"));
    const int room = plan.room({.name = "the room", .area = indoors, .plot = {4500, 4500, 5500, 5500}});
    plan.solid(room, {4895, 5455, 5105, 5500}, 320);                // the fireplace
    plan.solid(room, {4528, 4500, 4672, 4552}, 90, Material::wood); // barrels
    put_lamp(plan, room, {5000, 300, 5000});
    plan.start(0, room, {5000, 0, 4900}, 0);
    return plan;
}

} // namespace cartridge
