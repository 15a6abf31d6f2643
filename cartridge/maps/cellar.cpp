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
    dark.fog = dark.light = dark.light_when_dark = Lighting::needs_lamp;
    dark.light_mode = Area::default_direction; // her own lantern's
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
        plan.room({.name = "the first vault", .area = vaults, .plot = {4400, 4000, 5780, 5000}, .height = deep});
    const int second =
        plan.room({.name = "the second vault", .area = vaults, .plot = {4400, 5020, 5600, 6020}, .height = deep});
    // As large as the water, whose place the game knows.
    const int well =
        plan.room({.name = "the well", .area = well_area, .plot = {5800, 3900, 7000, 5100}, .height = deep});
    plan.solid(well, {6320, 4420, 6480, 4580}, 60);
    plan.solid(first, {4424, 4000, 4586, 4058}, 90, Material::wood); // barrels
    plan.solid(second, {4400, 5264, 4458, 5426}, 90, Material::wood);
    plan.opening(first, second, 4900, 220);
    plan.opening(first, well, 4390, 220);
    plan.floors[size_t(well)].linked = first;
    for (const int vault : {first, second}) plan.floors[size_t(vault)].linked = well;
    for (const int x : {4900, 5500}) plan.pillar(first, {x - 40, 4460, x + 40, 4540}, 320);

    plan.start(0, first, {5370, deep, 4440}, -12); // from here one sees the moonlight at the way up
    plan.start(1, second, {5000, deep, 5500}, 0);
    plan.marker(lamp_marker, 1, well, {6400, 0, 4500});

    CharacterPlacement& guard =
        put_enemy(plan, second, {5000, deep, 5900}, 180, Person::watchman, Weapon::repeater, 1, 2);
    guard.orders->options = Orders::on_guard;
    guard.item = u8(Booty::repeater_rounds);
    // Who hears the lever comes from where she has come.
    put_enemy(plan, first, {5000, deep, 4200}, 0, Person::watchman, Weapon::repeater, 2, 3).orders->action =
        u8(Orders::pursues);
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
    for (const int z : {4100, 4200, 4300}) put_jar(plan, first, {5650, deep, z}, key++);
    // What is left of a machine.
    plan.solid(first, {4400, 4758, 4462, 4842}, 22);
    PropPlacement& sparks = plan.prop(first, {4430, deep, 4800}, {5, 100, 40}, PropKind::sparks);
    sparks.heading = -90;
    sparks.model = PropModel::scrap;
    sparks.behaviour = PropPlacement::is_damaged;
    sparks.flags = PropPlacement::hears_messages;
    sparks.key = u8(key++);
    // The sluice's lever. One passes it on the way to the bars, and from it sees them open.
    put_usable(plan, second, {4700, deep, 6006}, 0, PropKind::switch_box, PropModel::switch_box, ThingUse::switches,
               0x64);
    put_item(plan, first, {5210, deep, 4720}, PropKind::remedy);
    put_item(plan, second, {5120, deep, 5620}, PropKind::remedy);
    put_item(plan, well, {6850, deep, 4500}, PropKind::scatter_gun_rounds);
    put_script_zone(plan, well, "round the well", {6100, 3900, 7000, 5100}, 3);
    put_way_up(plan, second, 4500, 1, 0x30);
    return plan;
}

} // namespace cartridge
