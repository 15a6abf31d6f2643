/*
 * Builds up a plan through calls that append to its lists and mostly return the number of the new
 * entry, by which later calls refer to it. Rooms and platforms put up their own walls; passages,
 * stairs, lifts and ledges then cut pieces out of these, so the floors they join must be there
 * first. Larger things are made of smaller ones: an exit is a small room behind a door, and a door
 * is a passage with two zones. Adding a floor can move the list of floors, so references into it
 * mustn't be used afterwards.
 */
#include "cartridge/maps/map_plan.hpp"

#include "game/props/prop_kinds.hpp"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <stdexcept>

namespace cartridge {

using namespace game;

namespace {

// The order of the ends tells which way a wall faces. Edges from edge_of() face into the plot, as
// the walls of a room do; reversed ones face out of it, as those round a block do.
struct Edge {
    int x1, z1, x2, z2;
    Edge reversed() const { return {x2, z2, x1, z1}; }
};

/// A side of a rectangle, with what lies inside on its left.
Edge edge_of(const Plot& p, Side side) {
    switch (side) {
    case Side::left: return {p.left, p.top, p.left, p.bottom};
    case Side::bottom: return {p.left, p.bottom, p.right, p.bottom};
    case Side::right: return {p.right, p.bottom, p.right, p.top};
    default: return {p.right, p.top, p.left, p.top};
    }
}

// Top and bottom have a fixed z and run along x; left and right have a fixed x and run along z.
bool runs_along_x(Side side) { return side == Side::top || side == Side::bottom; }
// The one coordinate that is the same along the whole side: z for top and bottom, x for left and
// right.
int place_of(const Plot& p, Side side) {
    return side == Side::top ? p.top : side == Side::right ? p.right : side == Side::bottom ? p.bottom : p.left;
}
// In this order the edges form a ring, each starting where the one before ended.
constexpr Side all_sides[]{Side::left, Side::bottom, Side::right, Side::top};

float radians(int degrees) { return float(degrees * std::numbers::pi / 180); }

// The number returned stays valid, since nothing here removes entries; references into the list
// may not survive the next call.
template <class T> int add(std::vector<T>& list, T entry) {
    list.push_back(std::move(entry));
    return int(list.size()) - 1;
}

} // namespace

// --- floors and walls ------------------------------------------------------------------------------------------------

int MapPlan::area(Area area) { return add(areas, std::move(area)); }
int MapPlan::floor(Floor floor) { return add(floors, std::move(floor)); }

int MapPlan::room(Floor room) {
    const int index = floor(std::move(room));
    // Taken only after the floor was added. wall() doesn't touch the list of floors, so the
    // reference holds through the loop.
    const Floor& made = floors[size_t(index)];
    for (const Side side : all_sides) {
        // An open side gets no wall, so another floor has to join there or check_edges() will
        // object.
        if (std::ranges::count(made.open, side) != 0) continue;
        const Edge e = edge_of(made.plot, side);
        wall({e.x1, e.z1, e.x2, e.z2, index, made.walls, 0, made.material});
    }
    return index;
}

int MapPlan::platform(int below, Floor floor) { return raised(below, std::move(floor), true); }
int MapPlan::gallery(int below, Floor floor) { return raised(below, std::move(floor), false); }

// Puts a railing round the new floor, facing those who stand on it. A solid one also gets a front
// that faces outwards, belongs to the floor below and fills the difference in height: 120 for a
// platform at 120 over a floor at 0. stairs() finds the front again by just this floor and height.
// A gallery has none, so that one can walk under it.
int MapPlan::raised(int below, Floor raised_floor, bool solid) {
    const int index = floor(std::move(raised_floor));
    const Floor &made = floors[size_t(index)], &ground = floors[size_t(below)];
    for (const Side side : all_sides) {
        if (place_of(made.plot, side) == place_of(ground.plot, side)) continue; // the room's own wall stands there
        const Edge inside = edge_of(made.plot, side), outside = inside.reversed();
        wall({inside.x1, inside.z1, inside.x2, inside.z2, index, made.walls, 0, made.material});
        if (solid)
            wall(
                {outside.x1, outside.z1, outside.x2, outside.z2, below, made.height - ground.height, 0, made.material});
    }
    return index;
}

int MapPlan::ford(Floor deep, int bank) {
    // Set before the copies are made, so none of the three pieces has a wall at top or bottom.
    // That leaves the outer ends of both banks open too, and something else has to close or
    // continue them.
    deep.open = {Side::top, Side::bottom};
    Floor upper = deep, lower = deep;
    upper.name += ", upper bank", lower.name += ", lower bank";
    // Each assignment sets a common border of two pieces. A plot from 1000 to 2000 with a bank of
    // 200 becomes 1000 to 1200, 1200 to 1800 and 1800 to 2000.
    upper.plot.bottom = deep.plot.top = deep.plot.top + bank;
    lower.plot.top = deep.plot.bottom = deep.plot.bottom - bank;
    upper.uphill = Side::top, lower.uphill = Side::bottom;
    for (Floor* slope : {&upper, &lower}) {
        slope->flags |= Zone::slope;
        // A bank starts at the height of the deep part and ends at 0: at a height of -60 it rises
        // by 60.
        slope->rise = -deep.height;
        slope->material = Material::earth;
        room(*slope);
    }
    // The number returned is that of the deep part; the banks have the two numbers before it.
    return room(deep);
}

// The edges are reversed because one stands round a block, not in it. Its height counts from the
// floor it stands on.
void MapPlan::block(int floor, Plot plot, int height, Material material) {
    for (const Side side : all_sides) {
        const Edge e = edge_of(plot, side).reversed();
        wall({e.x1, e.z1, e.x2, e.z2, floor, height, 0, material});
    }
    blocks.push_back({plot, floor, height, material});
}

// Stops bodies as a block does but isn't shown. block() has just appended its entry, so back() is
// the right one.
void MapPlan::solid(int floor, Plot plot, int height, Material material) {
    block(floor, plot, height, material);
    blocks.back().is_shown = false;
}

// The walls come from solid(), and what is seen is a box of the same plot and height.
void MapPlan::pillar(int floor, Plot plot, int height, Material material) {
    solid(floor, plot, height, material);
    boxes.push_back({plot, floors[size_t(floor)].height, height, floors[size_t(floor)].area});
}

// The height grows evenly from the low side to the uphill one. A slope at -60 that rises by 60
// towards the top, from z = 1200 to 1000, is at -30 for z = 1100. Places outside the plot follow
// the same line, which check_way() uses for its steps over the border. The product comes before
// the division, so little is lost in whole numbers.
int MapPlan::height_at(int index, int x, int z) const {
    const Floor& f = floors[size_t(index)];
    // Level floors leave here, before anything is divided by their width or depth.
    if (f.rise == 0) return f.height;
    const Plot& p = f.plot;
    const int width = p.right - p.left, depth = p.bottom - p.top;
    switch (f.uphill) {
    case Side::top: return f.height + f.rise * (p.bottom - z) / depth;
    case Side::bottom: return f.height + f.rise * (z - p.top) / depth;
    case Side::left: return f.height + f.rise * (p.right - x) / width;
    default: return f.height + f.rise * (x - p.left) / width;
    }
}

// The sills fill the thickness of walls at openings. Zones that aren't drawn are left out, as they
// lie over ground that is there already.
std::vector<MapPlan::Ground> MapPlan::grounds() const {
    std::vector<Ground> pieces = sills;
    for (int i = 0; i < int(floors.size()); ++i)
        if (floors[size_t(i)].drawn) pieces.push_back({i, floors[size_t(i)].plot});
    return pieces;
}

// --- ways through walls ----------------------------------------------------------------------------------------------

/// Takes a piece out of a floor's walls along this line. What is higher than the opening stays and is only seen.
void MapPlan::cut(int floor, Side side, int at, int from, int to, int height) {
    // Goes through all walls and builds the list anew. For a wall from 0 to 400 and 300 high, an
    // opening from 100 to 210 with a height of 220 leaves 0 to 100, 210 to 400, and a piece over
    // the opening that starts at 220.
    const bool along_x = runs_along_x(side);
    bool found = false;
    std::vector<Wall> pieces;
    for (const Wall& wall : walls) {
        const int start = along_x ? wall.x1 : wall.z1, end = along_x ? wall.x2 : wall.z2;
        const bool on_line = along_x ? wall.z1 == at && wall.z2 == at : wall.x1 == at && wall.x2 == at;
        const int low = std::min(start, end), high = std::max(start, end);
        // One wall has to hold the whole opening: one that reaches across two walls isn't found.
        // Pieces over earlier openings don't start at the floor and are kept as they are.
        if (wall.floor != floor || wall.bottom != 0 || !on_line || low > from || high < to) {
            pieces.push_back(wall);
            continue;
        }
        found = true;
        const auto keep = [&](int a, int b, int bottom) {
            // An opening that reaches the end of the wall leaves nothing on that side.
            if (a == b) return;
            // The piece keeps the direction of its wall, and so the side that it faces.
            if (start > end) std::swap(a, b);
            Wall piece = wall;
            (along_x ? piece.x1 : piece.z1) = a;
            (along_x ? piece.x2 : piece.z2) = b;
            piece.bottom = bottom;
            pieces.push_back(piece);
        };
        keep(low, from, 0);
        // Callers that want nothing left above pass INT32_MAX.
        if (height < wall.height) keep(from, to, height);
        keep(to, high, 0);
    }
    // Thrown before the new list is put in place, so the walls are still as they were.
    if (!found)
        throw std::runtime_error(name + ": " + floors[size_t(floor)].name + " has no wall to open from " +
                                 std::to_string(from) + " to " + std::to_string(to));
    walls = std::move(pieces);
}

MapPlan::Passage MapPlan::pass(int room, int other, int from, int width, int height) {
    const Floor &a = floors[size_t(room)], &b = floors[size_t(other)];
    constexpr int thickest = 100;
    // The gap between the rooms is the thickness of the wall, from 0 to 100.
    const auto beside = [](int end, int start) { return start >= end && start <= end + thickest; };
    const int to = from + width;
    // The plot spans the gap in one direction and the opening in the other, so from is a z if the
    // way leads along x, and an x otherwise. room_first tells whether room is the one at the lower
    // coordinate.
    Passage passage{};
    if (beside(a.plot.right, b.plot.left)) passage = {{a.plot.right, from, b.plot.left, to}, true, true};
    else if (beside(b.plot.right, a.plot.left)) passage = {{b.plot.right, from, a.plot.left, to}, true, false};
    else if (beside(a.plot.bottom, b.plot.top)) passage = {{from, a.plot.bottom, to, b.plot.top}, false, true};
    else if (beside(b.plot.bottom, a.plot.top)) passage = {{from, b.plot.bottom, to, a.plot.top}, false, false};
    else throw std::runtime_error(name + ": " + a.name + " and " + b.name + " don't lie side by side");
    // A passage has a single height, so it can't join floors at different ones.
    if (a.height != b.height) throw std::runtime_error(name + ": a step from " + a.name + " to " + b.name);

    const Plot& p = passage.plot;
    const Side first = passage.along_x ? Side::right : Side::bottom, second = passage.along_x ? Side::left : Side::top;
    const int lower = passage.room_first ? room : other, upper = passage.room_first ? other : room;
    // Both rooms have a wall of their own at the gap, and each has to be opened.
    cut(lower, first, place_of(floors[size_t(lower)].plot, first), from, to, height);
    cut(upper, second, place_of(floors[size_t(upper)].plot, second), from, to, height);
    // Where the wall has some thickness, the passage needs two sides that face into it, ground to
    // stand on and a piece above. Rooms that touch need none of it.
    if (place_of(p, first) != place_of(p, second)) {
        for (const Side side : all_sides) {
            if (runs_along_x(side) != passage.along_x) continue;
            const Edge e = edge_of(p, side);
            wall({e.x1, e.z1, e.x2, e.z2, room, height, 0, a.material});
        }
        sills.push_back({room, p});
        lintels.push_back({room, p, height});
    }
    return passage;
}

/// The two zones of a passage: they meet in the middle of the wall, and each knows the room beyond.
std::array<int, 2> MapPlan::thresholds(const Passage& passage, int room, int other, const Floor& like) {
    // The zones reach 150 from the middle of the wall to both sides. For a wall from 1000 to 1020
    // they are 860 to 1010 and 1010 to 1160. As a wall is at most 100 thick, they reach at least
    // 100 into the rooms.
    constexpr int depth = 150;
    const Plot& p = passage.plot;
    Plot low = p, high = p;
    if (passage.along_x) {
        low.right = high.left = (p.left + p.right) / 2;
        low.left = low.right - depth, high.right = high.left + depth;
    } else {
        low.bottom = high.top = (p.top + p.bottom) / 2;
        low.top = low.bottom - depth, high.bottom = high.top + depth;
    }
    // Starts from a copy of like, so that the flags and the thing of a door are kept, and takes
    // area, height and material from the room on its own side. The reference to that room isn't
    // used after floor() has been called.
    const auto make = [&](int here, int beyond, const Plot& plot, const char* what) {
        const Floor& from = floors[size_t(here)];
        Floor zone = like;
        zone.name = from.name + what + floors[size_t(beyond)].name;
        zone.area = from.area;
        zone.plot = plot;
        zone.height = from.height;
        zone.material = from.material;
        zone.linked = beyond;
        zone.drawn = false;
        return floor(zone);
    };
    // Braces run from left to right, so the zone on the side of room is first in the array and has
    // the lower number.
    return {make(room, other, passage.room_first ? low : high, ", way to "),
            make(other, room, passage.room_first ? high : low, ", way to ")};
}

// With an empty pattern the zones belong to no door; they only link the two rooms.
void MapPlan::opening(int room, int other, int from, int width, int height) {
    thresholds(pass(room, other, from, width, height), room, other, {});
}

int MapPlan::door(int room, int other, int from, DoorStyle style) {
    constexpr int leaf = 110, height = 220, thickness = 10;
    const bool has_two = style.kind == door_slides_apart || style.kind == door_swings_apart;
    const Passage passage = pass(room, other, from, has_two ? 2 * leaf : leaf, height);

    Floor zone;
    zone.flags = Zone::door;
    // The number that the door will get when it is added at the end, so no other door may be added
    // in between.
    zone.thing = int(doors.size());
    const auto [here, there] = thresholds(passage, room, other, zone);
    // The leaf lies from its place towards +x or +z; its first side is the one with the higher z or the lower x.
    const bool here_is_first = passage.room_first == passage.along_x;
    floors[size_t(here)].kind = here_is_first ? Zone::first_side : Zone::second_side;
    floors[size_t(there)].kind = here_is_first ? Zone::second_side : Zone::first_side;

    const Plot& p = passage.plot;
    Made<DoorPlacement> made;
    const float y = float(floors[size_t(room)].height);
    // The door stands in the middle of the wall's thickness, at the lower end of the opening. Its
    // size is given in halves, 55 for a leaf of 110.
    if (passage.along_x) *made->position = Point{float(p.left + p.right) / 2, y, float(p.top)};
    else *made->position = Point{float(p.left), y, float(p.top + p.bottom) / 2};
    *made->centre = Point{0, 0, -leaf / 2};
    *made->size = Point{thickness / 2, height, leaf / 2};
    made->sound = u16(style.sound);
    made->kind = style.kind;
    made->model = u8(style.model);
    made->flags = style.flags;
    if (style.kind == door_slides_apart) made->flags |= DoorPlacement::slides_slowly; // one walks through at once
    made->facing = u8(passage.along_x ? 4 : 2);
    return add(doors, made);
}

int MapPlan::exit(int room, Side side, int from, int next_map, int entrance, DoorStyle style) {
    constexpr int thickness = 20, depth = 300, margin = 40;
    // The same widths as in door(), which cuts the opening later; the lobby must be wide enough
    // for it.
    const int width = style.kind == door_slides_apart || style.kind == door_swings_apart ? 220 : 110;
    const Floor& here = floors[size_t(room)];
    const int at = place_of(here.plot, side), start = from - margin, end = from + width + margin;
    const bool grows = side == Side::right || side == Side::bottom;
    // The lobby starts 20 beyond the wall and is 300 deep: at a right side of 1000 it is 1020 to
    // 1320, at a left side of 1000 it is 680 to 980. The gap of 20 is within what pass() accepts.
    const int near = grows ? at + thickness : at - thickness - depth, far = near + depth;
    Floor lobby{.name = "lobby of map " + std::to_string(next_map), .area = here.area, .height = here.height};
    lobby.plot = runs_along_x(side) ? Plot{start, near, end, far} : Plot{near, start, far, end};
    lobby.material = here.material;
    // The parameter room hides the method, hence this->. The new floor may move the list, so here
    // isn't used any more from now on.
    const int beyond = this->room(lobby);
    const int made = door(room, beyond, from, style);
    // Marks the zones on both sides of the door. The flag has to be asked first, because for a
    // lift the same field holds the number of a prop.
    for (Floor& zone : floors) {
        if (!(zone.flags & Zone::door) || zone.thing != made) continue;
        zone.flags |= Zone::exit;
        zone.next_map = next_map;
        zone.entrance = entrance;
    }
    return made;
}

// --- up and down -----------------------------------------------------------------------------------------------------

void MapPlan::stairs(int lower, int upper, Plot plot, Side uphill, Material material, int parapet) {
    constexpr int tread = 40, thickness = 20;
    const int low = floors[size_t(lower)].height, rise = floors[size_t(upper)].height - low;
    const bool along_x = !runs_along_x(uphill), grows = uphill == Side::right || uphill == Side::bottom;
    const int length = along_x ? plot.right - plot.left : plot.bottom - plot.top, count = length / tread;
    // A length of 400 makes ten steps and allows a rise of up to 200.
    if (count < 2 || length % tread != 0 || rise <= 0 || rise > length / 2)
        throw std::runtime_error(name + ": the stairs to " + floors[size_t(upper)].name +
                                 " need steps 40 deep, and twice as much length as height");

    // At their upper end there is neither a railing nor the front of a platform. Under a gallery nobody gets into them.
    const int end = place_of(plot, uphill), from = along_x ? plot.top : plot.left,
              to = along_x ? plot.bottom : plot.right;
    // The railing of the upper floor lies on this line. cut() uses the side only for its
    // direction, so uphill does for both floors. If no railing covers the whole width, it throws.
    cut(upper, uphill, end, from, to, INT32_MAX);
    // Recognizes the front that raised() gives a solid platform: it belongs to the lower floor and
    // is as high as the whole rise.
    const auto is_front = [&](const Wall& w) {
        const bool on_line = along_x ? w.x1 == end && w.x2 == end : w.z1 == end && w.z2 == end;
        return w.floor == lower && on_line && w.height == rise;
    };
    if (std::ranges::any_of(walls, is_front)) {
        cut(lower, uphill, end, from, to, INT32_MAX);
    } else {
        // There is no front under a gallery, so the back of the stairs is closed by a wall that
        // faces outwards. It ends one step below the upper floor: a rise of 200 in ten steps gives
        // 180.
        const Edge e = edge_of(plot, uphill).reversed();
        wall({e.x1, e.z1, e.x2, e.z2, lower, rise - rise / count, 0, material});
    }

    int before = lower;
    // One round more than there are steps, since ten steps have eleven lines: one before each and
    // one up to the upper floor.
    for (int i = 0; i <= count; ++i) {
        const int line =
            grows ? (along_x ? plot.left : plot.top) + i * tread : (along_x ? plot.right : plot.bottom) - i * tread;
        // The floor for this step is added at the end of the round, so the size of the list is its
        // number already.
        const int next = i == count ? upper : int(floors.size());
        steps.push_back(along_x ? Step{line, from, line, to, next, before} : Step{from, line, to, line, next, before});
        if (i == count) break;
        Floor step{.name = "stairs to " + floors[size_t(upper)].name, .area = floors[size_t(lower)].area};
        const int far = grows ? line + tread : line - tread;
        step.plot = along_x ? Plot{std::min(line, far), from, std::max(line, far), to}
                            : Plot{from, std::min(line, far), to, std::max(line, far)};
        // The last step is level with the upper floor: with a rise of 200 in ten steps they are at
        // 20, 40 and so on up to 200. Multiplying first keeps the rounding from adding up.
        step.height = low + rise * (i + 1) / count;
        step.material = material;
        step.flags = Zone::stairs;
        step.kind = i == 0 || i == count - 1 ? Zone::level : Zone::between_steps;
        // Some maps draw area 0 alone, or what links to it.
        step.linked = floors[size_t(lower)].linked != -1 ? floors[size_t(lower)].linked : upper;
        before = floor(step);
    }

    // Parapets, but for a side that lies at a wall. They go up with the steps: whoever follows her sees over them, and
    // from every step she aims over them.
    const Plot& room = floors[size_t(lower)].plot;
    for (const Side side : all_sides) {
        // Only the two sides along the way up can have a parapet.
        if (runs_along_x(side) != along_x || place_of(plot, side) == place_of(room, side)) continue;
        // The parapet lies outside the plot of the stairs, so they keep their full width.
        Plot wall = plot;
        switch (side) {
        case Side::top: wall.bottom = plot.top, wall.top = plot.top - thickness; break;
        case Side::bottom: wall.top = plot.bottom, wall.bottom = plot.bottom + thickness; break;
        case Side::left: wall.right = plot.left, wall.left = plot.left - thickness; break;
        case Side::right: wall.left = plot.right, wall.right = plot.right + thickness; break;
        }
        constexpr int together = 3; // steps beside one piece
        for (int i = 0; i < count; i += together) {
            // near and far count from the lower coordinate, while i counts from the foot of the
            // stairs. If they climb towards lower coordinates, the two are mirrored: of ten steps,
            // the first three are 7 to 10.
            const int next = std::min(i + together, count), near = grows ? i : count - next,
                      far = grows ? next : count - i;
            Plot piece = wall;
            if (along_x) piece.left = plot.left + near * tread, piece.right = plot.left + far * tread;
            else piece.top = plot.top + near * tread, piece.bottom = plot.top + far * tread;
            // Each piece is as high as its highest step asks for: at a rise of 200, the first
            // three of ten steps give 60 and the parapet on top.
            block(lower, piece, rise * next / count + parapet, material);
        }
    }
}

PropPlacement& MapPlan::lift(int lower, int upper, Plot plot, Side side, int route_id) {
    constexpr int thickness = 10, sunk = 6; // in the floor
    const Floor ground = floors[size_t(lower)];
    const int top = floors[size_t(upper)].height, x = (plot.left + plot.right) / 2, z = (plot.top + plot.bottom) / 2;
    // Opens the railing of the upper floor along the side where one leaves the lift.
    if (runs_along_x(side)) cut(upper, side, place_of(plot, side), plot.left, plot.right, INT32_MAX);
    else cut(upper, side, place_of(plot, side), plot.top, plot.bottom, INT32_MAX);

    // It stays for a frame at each point that lies where it is. Its last way leads down again.
    constexpr size_t rest = 3 * 30;
    const RoutePoint below{x, z, ground.height - sunk}, above{x, z, top - sunk};
    // 90 points below, 90 above and one below again make 181, which fits the single byte that
    // put_routes() has for the count.
    std::vector<RoutePoint> way(rest, below);
    way.insert(way.end(), rest, above);
    way.push_back(below);
    route(route_id, way);
    PropPlacement& made = prop(lower, {x, ground.height - sunk, z},
                               {(plot.right - plot.left) / 2, thickness, (plot.bottom - plot.top) / 2}, PropKind::lift);
    constexpr u8 goes_round = 1;
    made.flags = PropPlacement::hears_messages | goes_round;
    made.behaviour = PropPlacement::is_damaged;
    // The prop finds its route by this number, which has to fit in a byte.
    made.item = u8(route_id);

    // The floor on the lift. It lies at the top of the plate, 4 above the ground, and lifted tells
    // how far it can go up, so that check_way() accepts the upper floor beside it. Its thing is
    // the prop just added. Only the list of floors grows here, so the reference to the prop is
    // still good.
    floor({.name = "the lift to " + floors[size_t(upper)].name,
           .area = ground.area,
           .plot = plot,
           .height = ground.height + thickness - sunk,
           .material = Material::wood,
           .lifted = top - ground.height,
           .drawn = false,
           .flags = Zone::holds_object,
           .thing = int(props.size()) - 1,
           .linked = ground.linked != -1 ? ground.linked : upper});
    return made;
}

void MapPlan::ledge(int platform, Side side, int from, int to) {
    constexpr int curb = 5, depth = 100;
    const Floor above = floors[size_t(platform)];
    const int at = place_of(above.plot, side);
    // Takes the whole railing away between from and to; it must have been one piece there.
    cut(platform, side, at, from, to, INT32_MAX);
    Plot line = above.plot, place = above.plot;
    if (runs_along_x(side)) line.left = from, line.right = to;
    else line.top = from, line.bottom = to;
    const Edge e = edge_of(line, side);
    // The curb faces the same way as the railing did. Though only 5 high, it still counts as a
    // wall in check_way(), so the edge isn't taken for open.
    wall({e.x1, e.z1, e.x2, e.z2, platform, curb, 0, above.material});

    // The zone reaches from the edge 100 into the platform: at a right side of 1000 it is 900 to
    // 1000.
    place = line;
    if (side == Side::top) place.bottom = at + depth;
    if (side == Side::bottom) place.top = at - depth;
    if (side == Side::left) place.right = at + depth;
    if (side == Side::right) place.left = at - depth;
    // A copy of the platform, so that area, height and material agree with the ground it lies on.
    // It isn't drawn, as the platform itself is.
    Floor zone = above;
    zone.name += ", ledge";
    zone.plot = place;
    zone.flags |= Zone::ledge;
    zone.drawn = false;
    floor(zone);
}

// --- what stands in the rooms ----------------------------------------------------------------------------------------

void MapPlan::marker(MarkerKind kind, int id, int floor, Spot spot, int pitch, int heading) {
    // Angles come in whole degrees and are kept in radians; the third stays 0.
    Made<Marker> made;
    *made->position = Point{float(spot.x), float(spot.y), float(spot.z)};
    *made->angles = Point{radians(pitch), radians(heading), 0};
    made->kind = kind;
    made->id = u8(id);
    made->zone = s16(floor);
    markers.push_back(made);
}

// Sets two markers with the same number, the place and its view. The view is 150 higher and 300
// behind: at a heading of 0 it lies at z - 300, at 90 at x - 300. It may be beyond a wall, which
// check_markers() allows for views.
void MapPlan::start(int id, int floor, Spot spot, int heading) {
    constexpr int distance = 300, height = 150;
    marker(spawn_marker, id, floor, spot, 0, heading);
    const double angle = heading * std::numbers::pi / 180;
    const Spot eye{spot.x - int(distance * std::sin(angle)), spot.y + height, spot.z - int(distance * std::cos(angle))};
    marker(spawn_view_marker, id, floor, eye, 0, heading);
}

// Places are kept in 16 bits, so larger coordinates would be cut.
template <class Placement> static void place(const Placement& placement, Spot spot) {
    placement.position[0] = s16(spot.x);
    placement.position[1] = s16(spot.y);
    placement.position[2] = s16(spot.z);
}

// The size is given in halves, as lift() does it. The caller fills in the rest through the
// reference, and has to do so before another prop is added.
PropPlacement& MapPlan::prop(int floor, Spot spot, Spot half_size, int kind) {
    PropPlacement& made = *props.emplace_back().operator->();
    place(made, spot);
    made.size[0] = s16(half_size.x);
    made.size[1] = s16(half_size.y);
    made.size[2] = s16(half_size.z);
    made.zone = u16(floor);
    made.kind = u8(kind);
    return made;
}

CharacterPlacement& MapPlan::character(int floor, Spot spot, int heading, int kind) {
    CharacterPlacement& made = *characters.emplace_back().operator->();
    place(made, spot);
    // The record holds the heading turned by half a circle: 90 is kept as 270.
    made.heading = s16(heading + 180);
    made.zone = s16(floor);
    made.kind = u8(kind);
    // A new character has neither an item nor a route until the caller sets them through the
    // reference, which holds until the next character is added.
    made.item = CharacterPlacement::no_item;
    made.orders->route = game::Route::none;
    return made;
}

// The points are copied. Whether the id is taken already comes out only in check().
void MapPlan::route(int id, const std::vector<RoutePoint>& points) { routes.push_back({id, points}); }

} // namespace cartridge
