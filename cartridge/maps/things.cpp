/*
 * Furnishes a MapPlan: map builders pass the plan and the index of a floor already in it, and get
 * lights, props, zones and enemies placed there. Props go through one static helper that fills in
 * defaults and hands back the new record for the caller to adjust. Undrawn zones start as a copy
 * of the floor's record, so they keep its area and height, and then get a plot and flags of their
 * own. A zone finds its thing by index in plan.props, so the order of adding matters.
 */
#include "cartridge/lighting.hpp"
#include "cartridge/maps/maps.hpp"
#include "game/props/beams.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace cartridge {

using namespace game;

// --- light -----------------------------------------------------------------------------------------------------------

MapPlan::Area under_the_moon(std::string name) {
    return {.name = std::move(name),
            .ceiling = 3600,
            .fog = Lighting::night_sky,
            .light = Lighting::moonlight,
            .light_mode = game::Area::along_marker};
}
// The light for darkness equals the usual one, so the room is lit alike in both states.
MapPlan::Area under_a_lamp(std::string name, int ceiling) {
    return {.name = std::move(name),
            .ceiling = ceiling,
            .closed = true,
            .light = Lighting::lamplight,
            .light_when_dark = Lighting::lamplight,
            .light_mode = game::Area::from_lamp};
}

// The marker goes over the middle of the floor's plot, at 2000 whatever the floor's own height: a
// plot from 3800 to 6200 both ways gives 5000, 2000, 5000.
void put_moon(MapPlan& plan, int floor) {
    const Plot& sky = plan.floors[size_t(floor)].plot;
    plan.marker(lamp_marker, 0, floor, {(sky.left + sky.right) / 2, 2000, (sky.top + sky.bottom) / 2}, Moon::pitch,
                Moon::heading);
}
void put_lamp(MapPlan& plan, int floor, Spot spot) { plan.marker(lamp_marker, 0, floor, spot); }

// --- things ----------------------------------------------------------------------------------------------------------

static PropPlacement& put(MapPlan& plan, int floor, Spot spot, Spot half_size, int kind, u8 model, int key,
                          int heading = 0) {
    PropPlacement& prop = plan.prop(floor, spot, half_size, kind);
    prop.model = model;
    // The wreck is the model numbered right after the intact one, so such pairs must stay
    // neighbours in PropModel.
    prop.wreck = u8(model + 1);
    prop.key = u8(key);
    prop.heading = s16(heading);
    prop.hit_points = 1;
    return prop;
}

void put_crate(MapPlan& plan, int floor, Spot spot, int key) {
    put(plan, floor, spot, {40, 80, 40}, PropKind::crate, PropModel::crate, key).hit_points = 3;
}
void put_jar(MapPlan& plan, int floor, Spot spot, int key) {
    put(plan, floor, spot, {20, 60, 20}, PropKind::jar, PropModel::jar, key);
}
void put_pane(MapPlan& plan, int floor, Spot spot, int heading, int key) {
    put(plan, floor, spot, {60, 160, 5}, PropKind::pane, PropModel::pane, key, heading).flags =
        PropPlacement::becomes_wreck;
}
void put_sheet(MapPlan& plan, int floor, Spot spot, int heading) {
    put(plan, floor, spot, {10, 1, 14}, PropKind::loose_sheet, PropModel::nothing, 0, heading);
}
void put_item(MapPlan& plan, int floor, Spot spot, PropKind::Number kind) {
    // Whatever isn't listed here, such as a remedy or the quiet gun, gets the bundle as its model.
    const bool is_for_weapons = kind == PropKind::repeater_rounds || kind == PropKind::scatter_gun_rounds ||
                                kind == PropKind::rockets || kind == PropKind::charges;
    const PropModel::Number model = is_for_weapons ? PropModel::rounds : PropModel::bundle;
    put(plan, floor, spot, {15, 20, 15}, kind, model, 0).behaviour = PropPlacement::is_trigger;
}

void put_beam(MapPlan& plan, int floor, Spot spot, int heading, bool kills, int key) {
    constexpr u8 hurts = BeamLamp::hurts | BeamLamp::slides, level = 90;
    // Its lamp faces the wall.
    PropPlacement& beam = put(plan, floor, spot, {8, 10, 8}, PropKind::beam, PropModel::nothing, key, heading - 180);
    // A beam that doesn't kill gets no flags at all, so it doesn't slide either.
    beam.flags = kills ? hurts : u8(0);
    beam.item = level;
}

void put_usable(MapPlan& plan, int floor, Spot spot, int heading, PropKind::Number kind, PropModel::Number model,
                ThingUse use, int key) {
    const bool is_switch = use == ThingUse::switches;
    const Spot half_size = use == ThingUse::crawls_through ? Spot{46, 75, 3}
                           : is_switch                     ? Spot{18, SwitchBox::height, 14}
                                                           : Spot{30, 110, 30};
    // Callers give a switch's place on the floor; the box itself is raised from there, while the
    // zone below still starts from the spot as given.
    const Spot foot{spot.x, is_switch ? spot.y + SwitchBox::above_floor : spot.y, spot.z};
    PropPlacement& prop = put(plan, floor, foot, half_size, kind, model, key, heading);
    prop.behaviour = PropPlacement::is_damaged | PropPlacement::drives_zones;
    prop.state = u8(use);

    // A copy, since the changes below must not touch the room's own record.
    MapPlan::Floor place = plan.floors[size_t(floor)];
    const Plot room = place.plot;
    place.name += ", before the thing with key " + std::to_string(key);
    // One looks along its z, but into a hole or over a gun's barrel the other way. A switch is used from two steps off:
    // she goes there by herself.
    const int reach = is_switch ? 110 : 75;
    const double angle = heading * std::numbers::pi / 180;
    // A hole at z 5196 with heading 180 has a cosine of -1, so the zone's middle is at 5196 - 75 =
    // 5121. With 75 to each side it runs from 5046 to 5196 and ends at the hole.
    const int way = use == ThingUse::crawls_through || use == ThingUse::mans_gun ? reach : -reach;
    const int x = spot.x + int(std::lround(way * std::sin(angle))),
              z = spot.z + int(std::lround(way * std::cos(angle)));
    // One may also stand at a switch's wall, or beside a gun.
    const int beside = use == ThingUse::crawls_through ? reach : 110, along = use == ThingUse::mans_gun ? 115 : reach;
    // At 0 or 180 the thing looks along z; any other heading counts as along x and swaps the two
    // extents. Plots can't be turned, so only right angles fit well.
    const bool faces_x = heading % 180 != 0;
    const int wide = faces_x ? along : beside, deep = faces_x ? beside : along;
    // Cut off at the room's plot, so that the zone doesn't reach beyond the floor it belongs to.
    place.plot = {std::max(room.left, x - wide), std::max(room.top, z - deep), std::min(room.right, x + wide),
                  std::min(room.bottom, z + deep)};
    place.drawn = false;
    place.flags = Zone::holds_object;
    // The thing was put last, so nothing else may be added to the props before this.
    place.thing = int(plan.props.size()) - 1;
    plan.floor(place);
}

void put_way_up(MapPlan& plan, int floor, int x, int script, int key_of_bars) {
    constexpr int half = WayUp::width / 2, curb = 20;
    const MapPlan::Floor below = plan.floors[size_t(floor)];
    const int wall = below.plot.bottom, edge = wall - WayUp::sill;
    MapPlan::Floor sill = below;
    sill.name = "the sill of the way up";
    sill.plot = {x - half, edge, x + half, wall};
    sill.height += WayUp::height;
    sill.material = Material::stone;
    sill.walls = curb;
    sill.flags = Zone::script | Zone::holds_object; // or who tries the bars would lean against them
    // The bars don't exist yet: this is the index they get when they are put at the end, so no
    // other prop may be added in between.
    sill.thing = int(plan.props.size());
    sill.id = script;
    const int top = plan.platform(floor, sill);
    plan.stairs(floor, top, {x - half, edge - WayUp::steps, x + half, edge}, Side::bottom, Material::stone, curb);

    const Spot door{x, sill.height, wall - 12};
    put(plan, top, door, {62, 178, 4}, PropKind::barrier, PropModel::grille, key_of_bars, 180).flags =
        PropPlacement::hears_messages;
}

void put_script_zone(MapPlan& plan, int floor, std::string name, Plot plot, int script) {
    MapPlan::Floor place = plan.floors[size_t(floor)];
    place.name = std::move(name);
    place.plot = plot;
    place.drawn = false;
    place.flags = Zone::script;
    place.id = script;
    plan.floor(place);
}

void put_camera(MapPlan& plan, int floor, const char* name, Plot plot, u16 how, int id, Spot spot, int pitch,
                int heading) {
    MapPlan::Floor place = plan.floors[size_t(floor)];
    place.name = name;
    place.plot = plot;
    place.drawn = false;
    place.flags = Zone::area_camera | how;
    place.id = id;
    // The view belongs to the new zone and not to the floor below it, and shares the zone's id.
    plan.marker(spawn_view_marker, id, plan.floor(place), spot, pitch, heading);
}

// The orders set here are defaults. Callers may overwrite them through the returned record, as the
// training yard does: assigning options there drops runs_after.
CharacterPlacement& put_enemy(MapPlan& plan, int floor, Spot spot, int heading, Person::Kind kind,
                              Weapon::Number weapon, int call_class, int event_id) {
    CharacterPlacement& enemy = plan.character(floor, spot, heading, kind);
    enemy.weapon = u8(weapon);
    enemy.call_class = u8(call_class);
    enemy.event_id = u8(event_id);
    enemy.orders->options = Orders::runs_after;
    enemy.orders->interval = 24;
    return enemy;
}

} // namespace cartridge
