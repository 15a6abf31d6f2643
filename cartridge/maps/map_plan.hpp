/// Floor plans, and the map blocks that the game loads.
///
/// A plan is drawn as on paper: x grows to the right and z downwards, a unit is a centimetre, and y is a height. So the
/// top side of a room is the one with the lowest z. Plans lie within 200 to 9800 and round about (5000, 5000).
///
///     MapPlan plan("the mill");
///     const int indoors = plan.area({.name = "indoors", .ceiling = 320, .closed = true});
///     const int kitchen = plan.room({.name = "kitchen", .area = indoors, .plot = {4000, 4000, 5000, 5000}});
///     const int store = plan.room({.name = "store", .area = indoors, .plot = {5020, 4000, 6000, 5000}});
///     plan.door(kitchen, store, 4400, {.kind = door_swings}); // from z 4400 on, in the wall between them
///     plan.block(store, {5400, 4400, 5500, 4500}, 90, Material::wood);
///     plan.start(0, kitchen, {4500, 0, 4500}, 90);
///
/// The lists of walls, floors and blocks are open to whoever draws the same rooms: what one sees is where one bumps.
#pragma once

#include "cartridge/image.hpp"
#include "game/world/area_boxes.hpp"
#include "game/world/areas.hpp"
#include "game/world/markers.hpp"
#include "game/world/nodes.hpp"
#include "game/world/placements.hpp"
#include "game/world/zones.hpp"

#include <deque>

namespace cartridge {

struct Plot {
    int left, top, right, bottom;
};
enum class Side { top, right, bottom, left };
struct Spot {
    int x, y, z;
};
/// Of walls and floors: how steps on them sound, and what shots leave there. Floors of earth are gravel.
enum class Material { stone, wood, earth, iron, water };

struct DoorStyle {
    game::DoorKind kind = game::door_swings;
    int model = 0, sound = 1;
    u8 flags = 0; // see game::DoorPlacement::Flag
};

/// A record as the game has it, before there is a machine: `plan.props.back()->heading = 90;`.
template <class R> class Made {
public:
    R* operator->() { return reinterpret_cast<R*>(words.data()); }
    const R* operator->() const { return reinterpret_cast<const R*>(words.data()); }
    std::span<const u32> data() const { return words; }

private:
    std::array<u32, (sizeof(R) + 3) / 4> words{};
};

class MapPlan {
public:
    explicit MapPlan(std::string map_name) : name(std::move(map_name)) {}

    // --- rooms -------------------------------------------------------------------------------------------------------

    /// Rooms that are lit and drawn together; one height for the floor and one for the ceiling, for shots.
    struct Area {
        std::string name;
        int floor = 0, ceiling = 320;
        bool closed = false; // there is a ceiling
        int fog = 0;         // rows of the tables of fog and light
        int light = 0, light_when_dark = 0;
        bool lit_later = false;
        game::Area::LightMode light_mode = game::Area::default_direction;
        int lamp = 0; // id of its marker
    };
    int area(Area area);

    /// A zone: a rectangle of floor. Where several of an area lie over each other, the smallest one counts; floors of
    /// different areas must not, unless one is a storey above the other.
    struct Floor {
        std::string name;
        int area = 0;
        Plot plot{};
        int height = 0; // of a slope, that of its lower end
        Material material = Material::stone;
        int rise = 0;   // a slope goes up by this much
        int lifted = 0; // and a lift, with its floor
        Side uphill = Side::top;
        int walls = 320;        // height of those that are put round it
        std::vector<Side> open; // sides that get none
        bool drawn = true;      // or it only marks a place on another floor
        u16 flags = 0;          // see game::Zone::Flag
        u16 kind = 0;           // see game::Zone::Floor; slopes and materials add their own
        int thing = 0;          // index of a door, or number of the prop that drives the floor
        int id = 0;             // of a script or of a camera's marker
        int lamp = 0;           // id of its marker
        int linked = -1;        // the floor beyond, whose area is drawn from here as well
        int next_map = 0, entrance = 0;
    };
    int floor(Floor floor); // without walls; returns its index, as all of these do
    int room(Floor floor);  // with walls round it
    /// Raised above another floor, with a railing as high as its `walls` wherever there is no wall. What lies below is
    /// solid, or one can walk there as well.
    int platform(int below, Floor floor);
    int gallery(int below, Floor floor);
    /// Water between two rooms, with banks as long as this at its top and bottom. Returns its deepest floor.
    int ford(Floor floor, int bank);

    /// Something solid that stands on a floor, as high as this above it.
    void block(int floor, Plot plot, int height, Material material = Material::stone);
    /// The same, but its room shows it in a way of its own.
    void solid(int floor, Plot plot, int height, Material material = Material::stone);
    /// And shots and sight heed it as a box, too.
    void pillar(int floor, Plot plot, int height, Material material = Material::stone);
    /// Steps from a floor up to a platform or gallery, from whose railing they take a piece.
    void stairs(int lower, int upper, Plot plot, Side uphill, Material material = Material::stone, int parapet = 70);
    /// A lift that goes to and fro between two floors, along a route of this id. At the side where the upper one lies
    /// it takes a piece from its railing. Once a script has started it, it goes on for ever, and rests at both ends.
    game::PropPlacement& lift(int lower, int upper, Plot plot, Side side, int route);
    /// A place without a railing, from where one can drop.
    void ledge(int platform, Side side, int from, int to);

    // Through the wall between two rooms that lie side by side, from this x or z on.
    void opening(int room, int other, int from, int width = 110, int height = 220);
    /// As wide as its kind: 110, or 220 with two leaves. Returns the door's index.
    int door(int room, int other, int from, DoorStyle style = {});
    /// A door to another map, with a dark lobby behind it.
    int exit(int room, Side side, int from, int next_map, int entrance, DoorStyle style = {});

    /// A wall by itself. It stops those who are on the left of one who goes from the first end to the second.
    struct Wall {
        int x1, z1, x2, z2;
        int floor;      // on which it stands
        int height;     // of its top above that floor
        int bottom = 0; // the same; what hangs over an opening is seen, but nobody bumps into it
        Material material = Material::stone;
    };
    void wall(const Wall& wall) { walls.push_back(wall); }

    /// What is seen of the floors, the thickness of walls in doorways included. Steps lie on the floor below them.
    struct Ground {
        int floor;
        Plot plot;
    };
    std::vector<Ground> grounds() const;
    /// How high a floor is somewhere.
    int height_at(int floor, int x, int z) const;

    /// A line on the floor that tells somebody when it is crossed from its right to its left.
    struct Line {
        std::string name;
        int x1, z1, x2, z2, y = 0;
        int floor = 0;
        game::Node::Listener listener = game::Node::for_players;
        int value = 0; // see game::Node
    };
    void line(const Line& line) { lines.push_back(line); }

    // --- what stands in them -----------------------------------------------------------------------------------------
    // Headings are in degrees: 0 looks down the plan, 90 to the right.

    /// Where a player comes in or begins anew, and his camera behind him.
    void start(int id, int floor, Spot spot, int heading);
    void marker(game::MarkerKind kind, int id, int floor, Spot spot, int pitch = 0, int heading = 0);
    game::PropPlacement& prop(int floor, Spot spot, Spot half_size, int kind);
    game::CharacterPlacement& character(int floor, Spot spot, int heading, int kind);
    struct RoutePoint {
        int x, z, y = 0;
        u16 flags = 0; // see game::RoutePoint
    };
    void route(int id, const std::vector<RoutePoint>& points);

    // --- the plan as it stands ---------------------------------------------------------------------------------------

    std::string name;
    std::vector<Area> areas;
    std::vector<Floor> floors;
    std::vector<Wall> walls;
    std::vector<Line> lines;
    struct Block {
        Plot plot;
        int floor, height;
        Material material;
        bool is_shown = true;
    };
    std::vector<Block> blocks; // their sides are among the walls
    struct Lintel {
        int floor;
        Plot plot;
        int height; // of the opening
    };
    std::vector<Lintel> lintels; // what one sees over one's head on the way through a wall
    struct Step {
        int x1, z1, x2, z2, upper, lower;
    };
    std::vector<Step> steps; // the edges between the floors of stairs
    struct Box {
        Plot plot;
        int y, height, area;
        int model = 0x100; // of the scenery that stands there
        int turn = 0;      // in degrees
    };
    std::vector<Box> boxes;
    std::vector<Made<game::DoorPlacement>> doors;
    std::vector<Made<game::Marker>> markers;
    std::deque<Made<game::PropPlacement>> props; // nobody moves: the references above stay good
    std::deque<Made<game::CharacterPlacement>> characters;
    struct Route {
        int id;
        std::vector<RoutePoint> points;
    };
    std::vector<Route> routes;

    /// The map as the game's loader takes it, not packed yet. Throws std::runtime_error when the plan has a fault, with
    /// the name of the map and of the room or line.
    Bytes block() const;

private:
    struct Passage { // through the thickness of a wall
        Plot plot;
        bool along_x; // its way
        bool room_first;
    };
    int raised(int below, Floor floor, bool solid);
    void cut(int floor, Side side, int at, int from, int to, int height);
    Passage pass(int room, int other, int from, int width, int height);
    std::array<int, 2> thresholds(const Passage& passage, int room, int other, const Floor& like);
    void check() const;

    std::vector<Ground> sills; // of the passages
};

} // namespace cartridge
