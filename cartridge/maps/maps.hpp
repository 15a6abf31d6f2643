/// The sample's maps. Who draws their rooms takes the same plans: `map_plan(0)`.
#pragma once

#include "cartridge/lighting.hpp"
#include "cartridge/maps/map_plan.hpp"
#include "cartridge/people.hpp"
#include "game/props/prop_kinds.hpp"
#include "game/world/weapons.hpp"

namespace cartridge {

inline constexpr int map_count = 84; // as many as the game can ask for

MapPlan map_plan(int map);

MapPlan yard(bool for_title);
MapPlan great_hall();
MapPlan cellar();
MapPlan tower();
MapPlan roof();
MapPlan eyrie();
MapPlan training_yard();
MapPlan small_room(); // all other maps

/// Where matches are fought, as menus list it: all for two players, and the first six for more.
struct MatchPlace {
    const char* name;
    int map, set; // of stage data
    MapPlan (*plan)();
};
extern const std::span<const MatchPlace> match_places;

// --- how their areas are lit -----------------------------------------------------------------------------------------

/// Clouds drift under its ceiling, behind the night sky: before it one would see where they end.
MapPlan::Area under_the_moon(std::string name);
MapPlan::Area under_a_lamp(std::string name, int ceiling = 320);
/// Their light comes from the map's lamp 0.
void put_moon(MapPlan& plan, int floor);
void put_lamp(MapPlan& plan, int floor, Spot spot);

// --- what stands in several of them ----------------------------------------------------------------------------------

/// Models of props, as all maps number them. Each that can break is followed by its wreck.
struct PropModel {
    enum Number : u8 {
        crate,
        planks,
        machine,
        scrap,
        jar,
        sherds,
        pane,
        frame,
        lift,
        nothing,
        switch_box,
        bundle, // something to pick up, above all remedies
        turret,
        hole,
        bird, // its body, wings and tail
        // Tokens of matches. Whoever takes a colour may find another one there, which changes: one that is numbered
        // like the first of these sometimes, the second always.
        restless_token = 17,
        changing_token = 18,
        platform,
        rounds, // for whatever is fired or thrown
        token = 24,           // the game puts up this one in place of those that were taken
        cradle = token + 1,   // ten parts
        grille = cradle + 10, // before a way out that is shut
        count,
    };
};

/// Scenery, as boxes number it. Most boxes have none: the rooms' own models show them.
struct SceneryModel {
    enum Number : u16 {
        barrel = 1, // 80 wide and high
        none = 0x100,
    };
};

using game::PropKind, game::Weapon;

/// What somebody does who uses a thing.
enum class ThingUse : u8 { switches = 0, opens_way_out = 1, crawls_through = 2, mans_gun = 3 };

// Headings are in degrees. The message key is 0x20 and up, and no two props of a map share one.
void put_crate(MapPlan& plan, int floor, Spot spot, int key);
void put_jar(MapPlan& plan, int floor, Spot spot, int key); // only blasts break it
void put_pane(MapPlan& plan, int floor, Spot spot, int heading, int key);
void put_sheet(MapPlan& plan, int floor, Spot spot, int heading);
void put_item(MapPlan& plan, int floor, Spot spot, PropKind::Number kind);
/// A beam of light that leaves this way. It kills who touches it, and slides to and fro, or it gives the alarm.
void put_beam(MapPlan& plan, int floor, Spot spot, int heading, bool kills, int key);
inline constexpr int beam_slide = 100; // to either side

/// What is marked for whoever can use it is the box, and not the pipe below it.
struct SwitchBox {
    static constexpr int above_floor = 88, height = 36;
};
/// A thing to use, and the place before it where one can. That is on the side of its -z, but for guns and holes on the
/// other one.
void put_usable(MapPlan& plan, int floor, Spot spot, int heading, PropKind::Number kind, PropModel::Number model,
                ThingUse use, int key);

/// A few steps up to a door in the bottom wall of a floor, with bars that scripts show and hide. On its sill the player
/// starts the script of this number.
struct WayUp {
    static constexpr int width = 150, height = 80, steps = 160, sill = 80; // the last two deep
};
void put_way_up(MapPlan& plan, int floor, int x, int script, int key_of_bars);

/// A piece of a floor where the player starts the script of this number.
void put_script_zone(MapPlan& plan, int floor, std::string name, Plot plot, int script);

/// A part of a floor that has a camera of its own: `how` is a flag of game::Zone, or 0 for one that glides to its
/// place.
void put_camera(MapPlan& plan, int floor, const char* name, Plot plot, u16 how, int id, Spot spot, int pitch = 0,
                int heading = 0);

/// What enemies leave behind when they fall, as placements number it.
struct Booty {
    enum Number : u8 { repeater_rounds = 0, shells = 1, remedy = 2 };
};
/// An enemy with a class by which lines and scripts call him, and the id by which scripts know him.
game::CharacterPlacement& put_enemy(MapPlan& plan, int floor, Spot spot, int heading, Person::Kind kind,
                                    Weapon::Number weapon, int call_class, int event_id);

} // namespace cartridge
