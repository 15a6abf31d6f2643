/// Packs a floor plan into the fifteen tables of a map block.
#include "cartridge/maps/map_plan.hpp"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <set>
#include <stdexcept>

namespace cartridge {

using namespace game;

namespace {

// A material without a case of its own, stone included, gets the stone floor.
u16 floor_of(Material material) {
    switch (material) {
    case Material::wood: return Zone::wood;
    case Material::earth: return Zone::gravel;
    case Material::iron: return Zone::iron;
    case Material::water: return Zone::shallow_water;
    default: return Zone::stone;
    }
}
// Each wall gets at least Node::seen, and wood, earth and iron add a flag to it. Water has no wall
// flag of its own, though floor_of() knows a floor for it.
u16 wall_of(Material material) {
    switch (material) {
    case Material::wood: return Node::seen | Node::wood;
    case Material::earth: return Node::seen | Node::earth;
    case Material::iron: return Node::seen | Node::iron;
    default: return Node::seen;
    }
}

/// The sections of a block, one after the other.
class Sections {
public:
    Bytes bytes;

    // Writes the high byte first, whatever the byte order of the machine that packs. Only the low
    // 16 bits of a value survive: 300 becomes 01 2C, -1 becomes FF FF, and 65536 would become 0
    // without a word. Callers keep their values in range.
    Sections& halfwords(std::initializer_list<int> values) {
        for (const int value : values) {
            bytes.push_back(u8(value >> 8));
            bytes.push_back(u8(value));
        }
        return *this;
    }
    /// These bytes of a record.
    template <class R> Sections& record(const Made<R>& made, size_t from = 0, size_t size = sizeof(R)) {
        // The record is kept in 32-bit words, so each byte is shifted out of its word, highest
        // first. Byte 5 is in word 1 and is shifted down by 16.
        for (size_t i = from; i < from + size; ++i) bytes.push_back(u8(made.data()[i / 4] >> (24 - 8 * (i % 4))));
        return *this;
    }
    /// A record that ends a section: its first value is -1.
    void end(size_t size) { halfwords({-1}), bytes.resize(bytes.size() + size - 2); }
    // These two halfwords are the bytes of the float -1.0. Zeros fill the record up to its size,
    // which must be at least 4, or resize() would cut off bytes already written.
    void end_of_floats(size_t size) { halfwords({0xBF80, 0}), bytes.resize(bytes.size() + size - 4); }

    // Ends with -1 and pads to an even number of halfwords, so that a list that starts at a
    // multiple of four bytes also ends at one. Three values take four halfwords without padding;
    // two values take -1 and a 0 to reach four; an empty list is -1 and 0.
    void list(const std::vector<int>& values) {
        for (const int value : values) halfwords({value});
        halfwords({-1});
        if (values.size() % 2 == 0) halfwords({0});
    }
    void append(const Sections& others) { bytes.insert(bytes.end(), others.bytes.begin(), others.bytes.end()); }
};

/// Walls and lines as the game has them, and who needs them where.
struct Nodes {
    std::vector<std::array<int, 3>> points;
    std::vector<Made<Node>> nodes;
    // One list of node numbers for each cell of the grid. A cell's number is its column plus its
    // row times grid_width.
    std::vector<std::vector<int>> cells{grid_cells.count};

    // Corners at the same place share one number, which saves room in the table of points. Numbers
    // follow the order of first use, so a number is also the place in points.
    int point(int x, int y, int z) {
        const auto [entry, is_new] = numbers.try_emplace({x, y, z}, int(points.size()));
        if (is_new) points.push_back({x, y, z});
        return entry->second;
    }
    // The reference holds only until the next node is added, since the list may move then. Values
    // are narrowed to 16 bits.
    Made<Node>& node(int from, int to, u16 flags, int height, int outer_zone, int inner_zone = -1) {
        Made<Node>& made = nodes.emplace_back();
        made->flags = flags;
        made->height = s16(height);
        made->from = s16(from);
        made->to = s16(to);
        made->outer_zone = s16(outer_zone);
        made->inner_zone = s16(inner_zone);
        return made;
    }
    /// Enters the last node in all cells that it touches, where searches find it.
    void enter() {
        const Node& node = *nodes.back().operator->();
        const auto &a = points[size_t(node.from)], &b = points[size_t(node.to)];
        // Walks along the longer axis one unit at a time, so that no step moves more than one unit
        // on either axis. The 1 keeps the division defined when both ends lie at the same x and z.
        const int length = std::max({1, std::abs(b[0] - a[0]), std::abs(b[2] - a[2])});
        // Many samples fall into the same cell, and the set enters the node there just once. The
        // cell number serves as an index unchecked, so both ends have to lie within the grid.
        std::set<int> touched;
        for (int i = 0; i <= length; ++i)
            touched.insert((a[0] + (b[0] - a[0]) * i / length) / cell_size +
                           (a[2] + (b[2] - a[2]) * i / length) / cell_size * grid_width);
        for (const int cell : touched) cells[size_t(cell)].push_back(int(nodes.size()) - 1);
    }

private:
    std::map<std::array<int, 3>, int> numbers;
};

/// Packs a plan, section by section, as the game's loader takes them.
class Packing {
public:
    explicit Packing(const MapPlan& p) : plan(p) {}

    // The order of these calls is the order of the sections. It also matters for the data:
    // put_walls() collects the nodes that put_cells() spreads over the grid at the end. The bytes
    // are moved out, so a Packing is good for one call.
    Bytes block() {
        put_walls();
        put_floors();
        put_doors_and_markers();
        put_areas();
        put_things();
        put_routes();
        put_cells();
        return std::move(out.bytes);
    }

private:
    const MapPlan& plan;
    Nodes nodes;
    Sections out;

    // add_outlines() makes this many walls for each floor, and put_floors() counts on it to find
    // them again.
    static constexpr int walls_per_zone = 4;

    // A count equal to the room still passes. Where the last place of a table is kept for the end
    // record, the caller passes one less.
    void fits(const std::string& what, size_t count, size_t room) const {
        if (count > room)
            throw std::runtime_error(plan.name + " has " + std::to_string(count) + ' ' + what +
                                     ", and there is room for " + std::to_string(room));
    }
    const MapPlan::Floor& floor(int number) const { return plan.floors[size_t(number)]; }

    void put_walls() {
        const std::vector<int> outlines = add_outlines();
        const auto upright = [&](const auto& line, int y) {
            // In braces, for the order: with parentheses, each compiler would number the points otherwise.
            return std::pair{nodes.point(line.x1, y, line.z1), nodes.point(line.x2, y, line.z2)};
        };
        for (const MapPlan::Wall& wall : plan.walls) {
            // Pieces that cut() leaves over an opening start above the floor. They are only to be
            // seen, and as nodes they would block the way.
            if (wall.bottom != 0) continue;
            const auto [from, to] = upright(wall, floor(wall.floor).height);
            nodes.node(from, to, wall_of(wall.material), wall.height, wall.floor);
            nodes.enter();
        }
        for (const MapPlan::Step& step : plan.steps) {
            const int low = floor(step.lower).height, rise = floor(step.upper).height - low;
            const auto [from, to] = upright(step, low);
            // The node is three times as high as the step, counted as at least 20: a rise of 0
            // gives 60, a rise of 25 gives 75. The zone above is the outer one, the zone below the
            // inner one.
            nodes.node(from, to, Node::not_solid, 3 * std::max(rise, 20), step.upper, step.lower);
            nodes.enter();
        }
        for (const MapPlan::Line& line : plan.lines) {
            const auto [from, to] = upright(line, line.y);
            Made<Node>& node = nodes.node(from, to, Node::not_solid, line.y, line.floor);
            node->listeners = line.listener;
            node->value = u16(line.value);
            nodes.enter();
        }
        // Nothing is written before this point, because the points come first in the block and are
        // complete only when the last line has asked for its ends.
        fits("corners", nodes.points.size(), map_points.count);
        fits("walls and lines", nodes.nodes.size(), stage_nodes.count);
        fits("walls round floors", outlines.size(), zone_walls.count);

        for (const auto& [x, y, z] : nodes.points) out.halfwords({x, y, z, 0});
        out.end(sizeof(MapPoint));
        for (const Made<Node>& node : nodes.nodes) out.record(node, 0, 16);
        out.end(16);
        out.list(outlines);
    }
    /// The outline of each zone, which is all that tells its size. Nobody looks for it, so it is in no cell.
    std::vector<int> add_outlines() {
        std::vector<int> outlines;
        for (int i = 0; i < int(plan.floors.size()); ++i) {
            const Plot& p = floor(i).plot;
            const std::array<int, 2> corners[]{
                {p.left, p.top}, {p.left, p.bottom}, {p.right, p.bottom}, {p.right, p.top}};
            // The corner is taken modulo four, so that the fourth side ends where the first began.
            // On a slope, height_at() gives each corner its own height.
            const auto end = [&](size_t corner) {
                const auto [x, z] = corners[corner % walls_per_zone];
                return nodes.point(x, plan.height_at(i, x, z), z);
            };
            for (size_t k = 0; k < walls_per_zone; ++k) {
                // The size of the list before the node is added is the number that the node will
                // get.
                outlines.push_back(int(nodes.nodes.size()));
                const int from = end(k), to = end(k + 1);
                nodes.node(from, to, Node::not_solid, 0, i);
            }
        }
        return outlines;
    }

    void put_floors() {
        fits("floors", plan.floors.size(), stage_zones.count);
        int first_wall = 0;
        for (const MapPlan::Floor& floor : plan.floors) {
            Made<Zone> zone;
            zone->thing = s16(floor.thing);
            zone->flags = floor.flags;
            // The kind and the material share one halfword, so their bits must not overlap.
            zone->floor = u16(floor.kind | floor_of(floor.material));
            zone->height = s16(floor.height);
            // exchange() hands out the old value and stores the next one. Floors 0, 1 and 2 get 0,
            // 4 and 8, which are their places in the list of outlines, as add_outlines() goes
            // through the floors in the same order.
            zone->first_wall = s16(std::exchange(first_wall, first_wall + walls_per_zone));
            zone->wall_count = s16(walls_per_zone);
            zone->id = u8(floor.id);
            zone->lamp = u8(floor.lamp);
            zone->linked_zone = s16(floor.linked);
            zone->next_map = u8(floor.next_map);
            zone->entrance = u8(floor.entrance);
            out.record(zone, 0, 20);
        }
        out.end(20);
    }

    void put_doors_and_markers() {
        fits("doors", plan.doors.size(), 49);
        for (const Made<DoorPlacement>& door : plan.doors) out.record(door);
        // The end of doors and of markers is told by a float, not by a halfword as in the other
        // sections.
        out.end_of_floats(sizeof(DoorPlacement));
        fits("markers", plan.markers.size(), stage_markers.count);
        for (const Made<Marker>& marker : plan.markers) out.record(marker);
        out.end_of_floats(sizeof(Marker));
    }

    // The floors of an area may be scattered over the plan, but a packed area knows only a first
    // place and a count. So a list in between gathers them: if three floors belong to areas 0, 1
    // and 0, the list is 0, 2, 1; area 0 starts at 0 with two zones, area 1 at 2 with one.
    void put_areas() {
        std::vector<int> zones_of_areas;
        std::vector<Made<game::Area>> packed_areas;
        for (int i = 0; i < int(plan.areas.size()); ++i) {
            const MapPlan::Area& area = plan.areas[size_t(i)];
            Made<game::Area>& packed = packed_areas.emplace_back();
            packed->first_zone = s16(zones_of_areas.size());
            for (int k = 0; k < int(plan.floors.size()); ++k)
                if (floor(k).area == i) zones_of_areas.push_back(k);
            packed->zone_count = s16(int(zones_of_areas.size()) - packed->first_zone);
            packed->ceiling = s16(area.ceiling);
            packed->floor = s16(area.floor);
            packed->lit_later = area.lit_later;
            packed->light_mode = u8(area.light_mode);
            packed->lamp = u8(area.lamp);
            packed->flags = area.closed ? game::Area::closed : 0;
            packed->fog = u8(area.fog);
            packed->light = u8(area.light);
            packed->light_when_dark = u8(area.light_when_dark);
        }
        out.list(zones_of_areas);
        fits("areas", plan.areas.size(), stage_areas.count);
        // Twelve bytes of the record from first_zone on are packed; what comes before that field
        // is left out.
        for (const Made<game::Area>& area : packed_areas) out.record(area, game::Area{}.first_zone.offset, 12);
        out.end(12);
    }

    void put_things() {
        // One place is kept free for the record that ends the table.
        fits("boxes", plan.boxes.size(), area_boxes.count - 1);
        for (const MapPlan::Box& box : plan.boxes) {
            const Plot& p = box.plot;
            // A box is packed as its centre and half its extent: a plot from 100 to 300 gives 200
            // and 100. Odd sums lose their half. The seventh halfword holds two bytes, no_area
            // above the area. Ten halfwords make the 20 bytes of the end record below.
            out.halfwords({(p.left + p.right) / 2, box.y, (p.top + p.bottom) / 2, (p.right - p.left) / 2, box.height,
                           (p.bottom - p.top) / 2, AreaBox::no_area << 8 | box.area, box.turn, box.model, 0});
        }
        out.end(20);
        fits("props", plan.props.size(), prop_placements.count - 1);
        for (const Made<PropPlacement>& prop : plan.props) out.record(prop);
        out.end(sizeof(PropPlacement));
        fits("characters", plan.characters.size(), character_placements.count - 1);
        for (const Made<CharacterPlacement>& character : plan.characters) out.record(character);
        // The characters end at a zone of -1, which isn't the first value of the record, so end()
        // wouldn't do.
        Made<CharacterPlacement> last;
        last->zone = -1;
        out.record(last);
    }

    void put_routes() {
        std::vector<MapPlan::RoutePoint> points;
        Sections routes;
        for (const MapPlan::Route& route : plan.routes) {
            // The id is in the high byte and the number of points in the low one, so a route may
            // have at most 255 points. The second value is where its points start: after a route
            // of three points, the next starts at 3.
            routes.halfwords({route.id << 8 | int(route.points.size()), int(points.size())});
            points.insert(points.end(), route.points.begin(), route.points.end());
        }
        fits("points of routes", points.size(), route_points.count);
        fits("routes", plan.routes.size(), stage_routes.count);
        for (const MapPlan::RoutePoint& point : points) out.halfwords({point.x, point.y, point.z, point.flags});
        out.end(sizeof(game::RoutePoint));
        out.append(routes);
        out.halfwords({game::Route::none << 8, 0});
    }

    /// Which walls are in which cell of the grid.
    void put_cells() {
        std::vector<int> near;
        // The grid comes after the list that it points into, yet both grow in the same loop, so it
        // is built apart and appended.
        Sections grid;
        for (int cell = 0; cell < int(grid_cells.count); ++cell) {
            const std::vector<int>& here = nodes.cells[size_t(cell)];
            // An empty cell has a count of 0 and the same start as the next cell.
            grid.halfwords({int(near.size()), int(here.size())});
            near.insert(near.end(), here.begin(), here.end());
            check_walls_round(cell);
        }
        fits("walls in cells", near.size(), grid_nodes.count);
        out.list(near);
        out.append(grid);
    }
    /// A body looks for walls in its cell and in those round it, and keeps so many.
    void check_walls_round(int cell) const {
        const int x = cell % grid_width, z = cell / grid_width;
        // Cells at the border are left out, which also keeps the nine indexes below within the
        // grid.
        if (nodes.cells[size_t(cell)].empty() || x == 0 || z == 0 || x == grid_width - 1 || z == grid_width - 1) return;
        // A wall that runs through several of the nine cells counts once.
        std::set<int> around;
        for (const int row : {-1, 0, 1})
            for (const int column : {-1, 0, 1})
                for (const int node : nodes.cells[size_t(cell + row * grid_width + column)]) around.insert(node);
        fits("walls round (" + std::to_string(x * cell_size) + ", " + std::to_string(z * cell_size) + ")",
             around.size(), near_nodes.count);
    }
};

} // namespace

// Packing uses the floor numbers of walls and lines as indexes without asking, so a faulty plan
// has to throw here first.
Bytes MapPlan::block() const {
    check();
    return Packing(*this).block();
}

} // namespace cartridge
