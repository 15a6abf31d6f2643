/// Map 62: the roof, where the Falconer waits.
#include "cartridge/maps/maps.hpp"

namespace cartridge {

using namespace game;

MapPlan roof() {
    MapPlan plan("the roof");
    const int sky = plan.area(under_the_moon("the roof"));
    const int top = plan.room({.name = "the roof", .area = sky, .plot = {3800, 3800, 6200, 6200}, .walls = 150});
    for (const auto& [x, z] : {std::pair(4500, 4500), {5500, 4500}, {4500, 5500}, {5500, 5500}})
        plan.block(top, {x - 80, z - 80, x + 80, z + 80}, 220); // chimneys

    put_moon(plan, top);
    plan.start(0, top, {5000, 0, 4200}, 0);
    plan.start(1, top, {5000, 0, 5800}, 180);
    for (const int next_cloak : {2, 3}) plan.start(next_cloak, top, {5000, 0, 4200}, 0);

    // The same man in three cloaks. Scripts call one after the other; the routes are where he goes to. With fire he
    // comes to the middle, since that reaches half across the roof.
    constexpr Spot far{5300, 0, 5700}, middle{5000, 0, 5000};
    put_enemy(plan, top, far, 180, Person::cloaked_falconer, Weapon::fast_gun, 1, 2);
    put_enemy(plan, top, middle, 180, Person::burning_falconer, Weapon::flame_thrower, 2, 3);
    put_enemy(plan, top, far, 180, Person::seeking_falconer, Weapon::slow_gun, 3, 4);
    plan.route(100, {{5300, 5700}}); // not where she hides him
    plan.route(102, {{4200, 4200}, {5800, 4200}, {5800, 5800}, {4200, 5800}, {5000, 5000}});

    plan.prop(top, {5000, 0, 6100}, {1, 1, 1}, PropKind::flying_machine).model = PropModel::bird; // once he is beaten
    // At the far edge, where he goes only when somebody lures him. They slide in opposite ways, along the same rails.
    put_beam(plan, top, {3810, 60, 6085}, 90, true, 0x20);
    put_beam(plan, top, {6190, 60, 6085}, -90, true, 0x21);
    put_item(plan, top, {3900, 0, 3900}, PropKind::remedy);
    put_item(plan, top, {6100, 0, 3900}, PropKind::remedy);
    put_item(plan, top, {5000, 0, 3900}, PropKind::rockets); // behind her
    return plan;
}

} // namespace cartridge
