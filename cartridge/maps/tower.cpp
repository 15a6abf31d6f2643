/// Map 52: a tower of three storeys. The upper ones are galleries, and one sees all of them from everywhere.
#include "cartridge/maps/maps.hpp"

namespace cartridge {

using namespace game;

MapPlan tower() {
    constexpr int storey = 280;
    MapPlan plan("the tower");
    // With a third area, whoever fires from one that isn't in play would neither be seen nor hit.
    MapPlan::Area area = under_a_lamp("the lower storeys", 3 * storey);
    const int low = plan.area(area);
    area.name = "the highest storey";
    area.floor = 2 * storey;
    const int high = plan.area(area);

    const int ground =
        plan.room({.name = "the ground floor", .area = low, .plot = {4400, 4400, 5600, 5600}, .walls = 3 * storey});
    const int first = plan.gallery(ground, {.name = "the first gallery",
                                            .area = low,
                                            .plot = {4400, 4400, 5600, 4840},
                                            .height = storey,
                                            .material = Material::wood,
                                            .walls = 100});
    const int second = plan.gallery(ground, {.name = "the second gallery",
                                             .area = high,
                                             .plot = {5260, 4400, 5600, 5600},
                                             .height = 2 * storey,
                                             .material = Material::wood,
                                             .walls = 100,
                                             .linked = ground});
    for (const int floor : {ground, first}) plan.floors[size_t(floor)].linked = second;
    for (const int gallery : {first, second}) { // or she would shoot through them
        const MapPlan::Floor& floor = plan.floors[size_t(gallery)];
        plan.boxes.push_back({floor.plot, floor.height - 10, 10, low});
    }
    plan.stairs(ground, first, {4400, 4840, 4600, 5400}, Side::top);
    plan.stairs(first, second, {4700, 4400, 5260, 4600}, Side::right);
    // To crouch behind, and to crawl through. If it were higher, it would fill the picture when she is hit behind it.
    plan.block(ground, {5000, 5200, 5200, 5230}, 105);
    put_usable(plan, ground, {5100, 0, 5196}, 180, PropKind::switch_box, PropModel::hole, ThingUse::crawls_through,
               0x21);
    put_usable(plan, ground, {5100, 0, 5234}, 0, PropKind::switch_box, PropModel::hole, ThingUse::crawls_through, 0x22);

    put_lamp(plan, ground, {5000, 700, 5000});
    // Or the lift would rise before the eye. It sees where the guard comes from, too.
    put_camera(plan, ground, "around the lift", {4630, 4850, 4970, 5160}, Zone::fixed_camera, 40, {4640, 290, 5560},
               -20, 153);
    plan.start(0, ground, {5290, 0, 5480}, -90); // where its demonstration begins, too
    plan.start(1, first, {4740, storey, 4620}, 90);

    put_enemy(plan, ground, {5400, 0, 5000}, -90, Person::watchman, Weapon::repeater, 1, 2).item =
        u8(Booty::repeater_rounds);
    put_enemy(plan, second, {5430, 2 * storey, 5260}, 0, Person::captain, Weapon::scatter_gun, 2, 3).item =
        u8(Booty::remedy);
    // Here she hasn't turned to him yet, and doesn't see him appear. He looks at the door that he guards, or he would
    // fire first.
    plan.line({.name = "up the second stairs",
               .x1 = 5280,
               .z1 = 4400,
               .x2 = 5280,
               .z2 = 4620,
               .y = 2 * storey,
               .floor = second,
               .value = 2});
    plan.line({.name = "at the door", .x1 = 4700, .z1 = 5440, .x2 = 5600, .z2 = 5440, .floor = ground, .value = 1});

    put_script_zone(plan, first, "at the head of the stairs", {4420, 4620, 4680, 4820}, 2);

    PropPlacement& lift = plan.lift(ground, first, {4740, 4840, 4860, 4960}, Side::top, 0x30);
    lift.options = 0x0100; // not too fast; the lower byte is the model
    lift.model = PropModel::lift;
    lift.key = 0x20;
    put_item(plan, ground, {5150, 0, 5400}, PropKind::remedy);
    put_item(plan, first, {4960, storey, 4720}, PropKind::remedy);
    put_item(plan, first, {5500, storey, 4500}, PropKind::rockets);
    put_item(plan, first, {5500, storey, 4700}, PropKind::charges);
    put_way_up(plan, second, 5430, 1, 0x23); // to the roof
    return plan;
}

} // namespace cartridge
