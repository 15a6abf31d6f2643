/// Map 17: dark vaults, and a well whose water rises.
#include "cartridge/lighting.hpp"
#include "cartridge/maps/maps.hpp"

namespace cartridge {

using namespace game;

MapPlan cellar() {
    constexpr int deep = -300;
    MapPlan plan("the cellar");
    MapPlan::Area dark = under_a_lamp("the vaults", deep + 320);
    dark.floor = deep;
    dark.light = dark.light_when_dark = Lighting::needs_lamp;
    const int vaults = plan.area(dark);
    // The game looks for the water in area 9.
    for (int i = 1; i < 9; ++i) plan.area({.name = "no room"});
    MapPlan::Area wet = dark;
    wet.name = "the well";
    wet.light = Lighting::lamplight; // once the sluice is open
    wet.lit_later = true;
    wet.lamp = 1;
    const int well_area = plan.area(wet);

    const int first =
        plan.room({.name = "the first vault", .area = vaults, .plot = {4400, 4000, 6080, 5000}, .height = deep});
    const int second =
        plan.room({.name = "the second vault", .area = vaults, .plot = {4400, 5020, 5600, 6020}, .height = deep});
    const int well =
        plan.room({.name = "the well", .area = well_area, .plot = {6100, 4000, 6700, 5000}, .height = deep});
    plan.opening(first, second, 4900, 220);
    plan.opening(first, well, 4390, 220);
    plan.floors[size_t(well)].linked = first;
    for (const int x : {4900, 5500}) plan.pillar(first, {x - 40, 4460, x + 40, 4540}, 320);

    plan.start(0, first, {4800, deep, 4250}, 90);
    plan.start(1, second, {5000, deep, 5500}, 0);
    put_lamp(plan, first, {5200, 0, 4500});
    plan.marker(lamp_marker, 1, well, {6400, 0, 4500});

    CharacterPlacement& guard =
        put_enemy(plan, second, {5000, deep, 5900}, 180, Person::watchman, Weapon::repeater, 1, 2);
    guard.orders->options = Orders::on_guard;
    plan.line({.name = "to the second vault",
               .x1 = 5300,
               .z1 = 4900,
               .x2 = 4700,
               .z2 = 4900,
               .y = deep,
               .floor = first,
               .value = 1});

    put_script_zone(plan, second, "behind the opening", {4800, 5040, 5200, 5300}, 2);

    int key = 0x20;
    for (const int z : {4100, 4200, 4300}) put_jar(plan, first, {5950, deep, z}, key++);
    PropPlacement& sparks = plan.prop(first, {4440, deep, 4800}, {5, 100, 40}, PropKind::sparks);
    sparks.model = PropModel::switch_box;
    sparks.flags = PropPlacement::hears_messages;
    sparks.key = u8(key++);
    put_usable(plan, second, {5550, deep, 5700}, 90, PropKind::switch_box, PropModel::switch_box, ThingUse::switches,
               0x64); // the sluice
    put_item(plan, second, {4500, deep, 5900}, PropKind::scatter_gun_rounds);
    put_script_zone(plan, second, "the way up", {4400, 5820, 4700, 6020}, 1);
    return plan;
}

} // namespace cartridge
