/// Map 16: the great hall, with chambers behind a door of each kind.
#include "cartridge/maps/maps.hpp"

namespace cartridge {

using namespace game;

MapPlan great_hall() {
    MapPlan plan("the great hall");
    const int indoors = plan.area(under_a_lamp("the hall", 600));
    const int hall = plan.room({.name = "the hall", .area = indoors, .plot = {4000, 4300, 6000, 5700}, .walls = 600});
    const int chambers = plan.room(
        {.name = "the chambers", .area = indoors, .plot = {4000, 5720, 6000, 6720}, .material = Material::wood});
    plan.door(hall, chambers, 4150, {.kind = door_rises});
    plan.door(hall, chambers, 4450, {.kind = door_slides});
    plan.door(hall, chambers, 4890, {.kind = door_slides_apart}); // at the end of the carpet
    plan.door(hall, chambers, 5250, {.kind = door_swings});
    plan.door(hall, chambers, 5600, {.kind = door_swings_apart});
    plan.exit(hall, Side::top, 4890, 0, 2, {.kind = door_swings_apart});

    const int gallery = plan.platform(hall, {.name = "the gallery",
                                             .area = indoors,
                                             .plot = {4000, 4300, 4300, 5100},
                                             .height = 160,
                                             .material = Material::wood,
                                             .walls = 100});
    plan.stairs(hall, gallery, {4000, 5100, 4280, 5420}, Side::top, Material::wood); // flush with it
    plan.ledge(gallery, Side::right, 4500, 4700);
    for (const auto& [x, z] : {std::pair(4700, 4700), {5300, 4700}, {4700, 5200}, {5300, 5200}})
        plan.pillar(hall, {x - 30, z - 30, x + 30, z + 30}, 600);
    plan.solid(hall, {5955, 5345, 6000, 5555}, 600); // the fireplace
    // The trapdoor: one stops before its frame.
    plan.solid(chambers, {5780, 6590, 5940, 6720}, 120, Material::wood);

    put_lamp(plan, hall, {5000, 500, 5000}); // the chandelier

    // The eye glides in a straight line: between the pillars and this corner nothing is in its way.
    put_camera(plan, hall, "the corner with the jars", {5760, 4310, 5990, 4700}, 0, 40, {5400, 380, 5060});
    // Beside the way through the door: a view that turns there would send her back.
    put_camera(plan, hall, "the corner behind the fire", {5860, 5560, 5990, 5690}, Zone::fixed_camera, 41,
               {5650, 380, 4850}, 25, 18);
    // Who has dropped from the gallery has its wall at her back, and no room for an eye.
    put_camera(plan, hall, "below the gallery", {4300, 4450, 4460, 4750}, Zone::fixed_camera, 43, {4560, 300, 5050},
               -23, 202);
    put_camera(plan, chambers, "the end of the chambers", {5300, 6200, 5700, 6500}, Zone::fixed_camera, 42,
               {5220, 270, 5950}, 22, 35);
    plan.start(0, hall, {5000, 0, 4650}, 0);
    plan.start(1, chambers, {5000, 0, 6000}, 0);

    CharacterPlacement& captain = put_enemy(plan, hall, {4860, 0, 5480}, 0, Person::captain, Weapon::scatter_gun, 1, 2);
    captain.item = u8(Booty::shells);
    captain.orders->interval = 16; // who keeps moving has him aim again and again
    // Before the beams, into which he can be lured, and in sight from the doors. A script wakes him when the alarm beam
    // is touched or he is hurt: that she passes by doesn't. At the switch she has time to run.
    CharacterPlacement& armour = put_enemy(plan, chambers, {4700, 0, 6200}, 180, Person::armour, Weapon::pole, 2, 3);
    armour.orders->options = Orders::charges | Orders::sleeps | Orders::never_reacts;

    put_usable(plan, hall, {5800, 0, 5000}, 90, PropKind::turret, PropModel::turret, ThingUse::mans_gun, 0x20);
    plan.floors.back().flags |= Zone::script; // which tells how
    plan.floors.back().id = 4;
    put_beam(plan, chambers, {4010, 60, 6300}, 90, false, 0x21);
    put_beam(plan, chambers, {4010, 60, 6500}, 90, true, 0x22);
    put_usable(plan, chambers, {5986, 0, 6200}, 90, PropKind::switch_box, PropModel::switch_box, ThingUse::switches,
               0x23);
    put_jar(plan, hall, {5900, 0, 4400}, 0x24);
    put_jar(plan, hall, {5800, 0, 4400}, 0x25);
    // Who has come wounded would come so again after each defeat.
    put_item(plan, hall, {4870, 0, 4850}, PropKind::remedy);
    put_item(plan, chambers, {4850, 0, 6080}, PropKind::remedy);
    put_item(plan, gallery, {4150, 160, 4400}, PropKind::lamp);

    put_script_zone(plan, hall, "where she comes in", {4600, 4450, 5400, 4900}, 6);
    put_script_zone(plan, chambers, "the middle of the chambers", {4200, 5800, 5600, 5940}, 2);
    // Where the stage ends.
    put_script_zone(plan, chambers, "the way down", {5725, 6530, 6000, 6720}, 1);
    return plan;
}

} // namespace cartridge
