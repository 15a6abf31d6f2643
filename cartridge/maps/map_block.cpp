/// Checks a floor plan and packs it into the fifteen tables of a map block.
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

bool has(const Plot& p, double x, double z) { return x >= p.left && x <= p.right && z >= p.top && z <= p.bottom; }

u16 floor_of(Material material) {
    switch (material) {
    case Material::wood: return Zone::wood;
    case Material::earth: return Zone::gravel;
    case Material::iron: return Zone::iron;
    case Material::water: return Zone::shallow_water;
    default: return Zone::stone;
    }
}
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

    Sections& halfwords(std::initializer_list<int> values) {
        for (const int value : values) {
            bytes.push_back(u8(value >> 8));
            bytes.push_back(u8(value));
        }
        return *this;
    }
    /// These bytes of a record.
    template <class R> Sections& record(const Made<R>& made, size_t from = 0, size_t size = sizeof(R)) {
        for (size_t i = from; i < from + size; ++i) bytes.push_back(u8(made.data()[i / 4] >> (24 - 8 * (i % 4))));
        return *this;
    }
    /// A record that ends a section: its first value is -1.
    void end(size_t size) { halfwords({-1}), bytes.resize(bytes.size() + size - 2); }
    void end_of_floats(size_t size) { halfwords({0xBF80, 0}), bytes.resize(bytes.size() + size - 4); }

    void list(const std::vector<int>& values) {
        for (const int value : values) halfwords({value});
        halfwords({-1});
        if (values.size() % 2 == 0) halfwords({0});
    }
};

/// Walls and lines as the game has them, and who needs them where.
struct Nodes {
    std::vector<std::array<int, 3>> points;
    std::vector<Made<Node>> nodes;
    std::vector<std::vector<int>> cells{grid_cells.count};

    int point(int x, int y, int z) {
        const auto [entry, is_new] = numbers.try_emplace({x, y, z}, int(points.size()));
        if (is_new) points.push_back({x, y, z});
        return entry->second;
    }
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
        const int length = std::max({1, std::abs(b[0] - a[0]), std::abs(b[2] - a[2])});
        std::set<int> touched;
        for (int i = 0; i <= length; ++i)
            touched.insert((a[0] + (b[0] - a[0]) * i / length) / cell_size +
                           (a[2] + (b[2] - a[2]) * i / length) / cell_size * grid_width);
        for (const int cell : touched) cells[size_t(cell)].push_back(int(nodes.size()) - 1);
    }

private:
    std::map<std::array<int, 3>, int> numbers;
};

/// Whether a wall stands between two places and faces the first.
bool lies_between(const MapPlan::Wall& w, double x1, double z1, double x2, double z2) {
    const double dx = w.x2 - w.x1, dz = w.z2 - w.z1;
    const double side = (z1 - w.z1) * dx - (x1 - w.x1) * dz, beyond = (z2 - w.z1) * dx - (x2 - w.x1) * dz;
    if (side > 0 || beyond <= 0) return false;
    const double share = side / (side - beyond), x = x1 + (x2 - x1) * share, z = z1 + (z2 - z1) * share;
    const double along = ((x - w.x1) * dx + (z - w.z1) * dz) / (dx * dx + dz * dz);
    return along >= 0 && along <= 1;
}

} // namespace

void MapPlan::check() const {
    const auto fail = [this](const std::string& who, const std::string& what) {
        throw std::runtime_error(name + ": " + who + ' ' + what);
    };
    const auto floor_name = [this](int index) { return floors[size_t(index)].name; };
    const auto is_floor = [this](int index) { return index >= 0 && index < int(floors.size()); };
    const auto at = [](int x, int z) { return "at (" + std::to_string(x) + ", " + std::to_string(z) + ')'; };

    if (areas.empty() || floors.empty()) fail("it", "has no area or no floor");
    for (const Floor& floor : floors) {
        const Plot& p = floor.plot;
        constexpr int low = 200, high = 9800; // nobody finds walls in the first cell
        if (p.left < low || p.top < low || p.right > high || p.bottom > high) fail(floor.name, "lies off the plan");
        if (p.left >= p.right || p.top >= p.bottom) fail(floor.name, "has no width or no depth");
        if (floor.area < 0 || floor.area >= int(areas.size())) fail(floor.name, "belongs to no area");
        if (floor.linked != -1 && !is_floor(floor.linked)) fail(floor.name, "is linked to no floor");
    }
    // Whoever stands in an area is on its own floors as long as there is one under him.
    constexpr int step = 100;
    for (const Floor& floor : floors) {
        for (const Floor& other : floors) {
            const Plot &p = floor.plot, &q = other.plot;
            const bool apart = p.right <= q.left || q.right <= p.left || p.bottom <= q.top || q.bottom <= p.top;
            if (floor.area < other.area && !apart && std::abs(floor.height - other.height) <= step)
                fail(floor.name, "and " + other.name + " lie over each other and belong to different areas");
        }
    }
    for (const Wall& wall : walls) {
        const std::string who = "the wall " + at(wall.x1, wall.z1);
        if (!is_floor(wall.floor)) fail(who, "stands on no floor");
        if (wall.x1 == wall.x2 && wall.z1 == wall.z2) fail(who, "has no length");
    }

    // Nobody gets out of the rooms: whoever leaves a floor is on another one, or at a wall.
    constexpr int tall = 178, stride = 10, beyond = 5;
    for (int i = 0; i < int(floors.size()); ++i) {
        if (!floors[size_t(i)].drawn) continue;
        const Plot& p = floors[size_t(i)].plot;
        const auto test = [&](int x, int z, int to_x, int to_z) {
            const int y = height_at(i, x, z);
            const auto goes_on = [&](const Floor& floor) {
                const int height = height_at(int(&floor - floors.data()), to_x, to_z);
                return has(floor.plot, to_x, to_z) && y > height - step && y < height + floor.lifted + step;
            };
            const auto stops = [&](const Wall& wall) {
                const int base = floors[size_t(wall.floor)].height;
                return wall.bottom == 0 && base < y + tall && base + wall.height > y &&
                       lies_between(wall, x, z, to_x, to_z);
            };
            if (std::ranges::none_of(floors, goes_on) && std::ranges::none_of(walls, stops))
                fail(floor_name(i), "is open " + at(x, z));
        };
        for (int x = p.left + beyond; x < p.right; x += stride) {
            test(x, p.top + 1, x, p.top - beyond);
            test(x, p.bottom - 1, x, p.bottom + beyond);
        }
        for (int z = p.top + beyond; z < p.bottom; z += stride) {
            test(p.left + 1, z, p.left - beyond, z);
            test(p.right - 1, z, p.right + beyond, z);
        }
    }

    std::set<std::string> taken;
    const auto unique = [&](const std::string& who) {
        if (!taken.insert(who).second) fail(who, "is there twice");
    };
    const auto stands_in = [&](const std::string& who, int floor, double x, double z) {
        if (!is_floor(floor)) fail(who, "is on no floor");
        if (!has(floors[size_t(floor)].plot, x, z)) fail(who, "lies outside of " + floor_name(floor));
    };
    for (const Made<Marker>& marker : markers) {
        const int id = marker->id;
        const char* const kinds[]{"start ", "view ", "lamp "};
        const std::string who = kinds[marker->kind] + std::to_string(id);
        unique(who);
        if (marker->kind == lamp_marker && id > 31) fail(who, "has too high a number");
        // Cameras may stand anywhere.
        if (marker->kind != spawn_view_marker) stands_in(who, marker->zone, marker->position->x, marker->position->z);
    }
    for (const Area& area : areas) {
        if (area.light_mode == game::Area::default_direction) continue;
        if (!taken.contains("lamp " + std::to_string(area.lamp))) fail(area.name, "lacks its lamp");
    }
    for (const Line& line : lines) {
        if (!is_floor(line.floor)) fail("the line " + line.name, "is on no floor");
        if (line.x1 == line.x2 && line.z1 == line.z2) fail("the line " + line.name, "has no length");
    }
    for (const Made<PropPlacement>& prop : props) {
        const std::string who = "prop " + std::to_string(&prop == &props.front() ? 0 : prop->key);
        if (prop->key != 0) unique("prop with key " + std::to_string(prop->key));
        stands_in(who, prop->zone, prop->position[0], prop->position[2]);
    }
    for (const Made<CharacterPlacement>& character : characters) {
        if (character->event_id != 0) unique("character " + std::to_string(character->event_id));
        stands_in("a character of kind " + std::to_string(character->kind), character->zone, character->position[0],
                  character->position[2]);
    }
    for (const Route& route : routes) unique("route " + std::to_string(route.id));
}

Bytes MapPlan::block() const {
    check();
    const auto fits = [this](const char* what, size_t count, size_t room) {
        if (count > room)
            throw std::runtime_error(name + " has " + std::to_string(count) + ' ' + what + ", and there is room for " +
                                     std::to_string(room));
    };

    Nodes nodes;
    std::vector<int> walls_of_zones;
    const auto walls_per_zone = 4;
    for (int i = 0; i < int(floors.size()); ++i) {
        // The outline of each zone, which is all that tells its size. Nobody looks for it, so it is in no cell.
        const Plot& p = floors[size_t(i)].plot;
        const std::array<int, 2> corners[]{{p.left, p.top}, {p.left, p.bottom}, {p.right, p.bottom}, {p.right, p.top}};
        for (size_t k = 0; k < 4; ++k) {
            const auto end = [&](size_t corner) {
                const auto [x, z] = corners[corner % 4];
                return nodes.point(x, height_at(i, x, z), z);
            };
            walls_of_zones.push_back(int(nodes.nodes.size()));
            nodes.node(end(k), end(k + 1), Node::not_solid, 0, i);
        }
    }
    const auto upright = [&](const auto& line, int y) {
        return std::pair(nodes.point(line.x1, y, line.z1), nodes.point(line.x2, y, line.z2));
    };
    for (const Wall& wall : walls) {
        if (wall.bottom != 0) continue;
        const auto [from, to] = upright(wall, floors[size_t(wall.floor)].height);
        nodes.node(from, to, wall_of(wall.material), wall.height, wall.floor);
        nodes.enter();
    }
    for (const Step& step : steps) {
        const int low = floors[size_t(step.lower)].height, rise = floors[size_t(step.upper)].height - low;
        const auto [from, to] = upright(step, low);
        nodes.node(from, to, Node::not_solid, 3 * std::max(rise, 20), step.upper, step.lower);
        nodes.enter();
    }
    for (const Line& line : lines) {
        const auto [from, to] = upright(line, line.y);
        Made<Node>& node = nodes.node(from, to, Node::not_solid, line.y, line.floor);
        node->listeners = line.listener;
        node->value = u16(line.value);
        nodes.enter();
    }
    fits("corners", nodes.points.size(), map_points.count);
    fits("walls and lines", nodes.nodes.size(), stage_nodes.count);

    Sections out;
    for (const auto& [x, y, z] : nodes.points) out.halfwords({x, y, z, 0});
    out.end(sizeof(MapPoint));
    for (const Made<Node>& node : nodes.nodes) out.record(node, 0, 16);
    out.end(16);
    fits("walls round floors", walls_of_zones.size(), zone_walls.count);
    out.list(walls_of_zones);

    fits("floors", floors.size(), stage_zones.count);
    for (int i = 0; i < int(floors.size()); ++i) {
        const Floor& floor = floors[size_t(i)];
        Made<Zone> zone;
        zone->thing = s16(floor.thing);
        zone->flags = floor.flags;
        zone->floor = u16(floor.kind | floor_of(floor.material));
        zone->height = s16(floor.height);
        zone->first_wall = s16(i * walls_per_zone);
        zone->wall_count = s16(walls_per_zone);
        zone->id = u8(floor.id);
        zone->lamp = u8(floor.lamp);
        zone->linked_zone = s16(floor.linked);
        zone->next_map = u8(floor.next_map);
        zone->entrance = u8(floor.entrance);
        out.record(zone, 0, 20);
    }
    out.end(20);

    fits("doors", doors.size(), 49);
    for (const Made<DoorPlacement>& door : doors) out.record(door);
    out.end_of_floats(sizeof(DoorPlacement));
    fits("markers", markers.size(), stage_markers.count);
    for (const Made<Marker>& marker : markers) out.record(marker);
    out.end_of_floats(sizeof(Marker));

    std::vector<int> zones_of_areas;
    std::vector<Made<game::Area>> packed_areas;
    for (int i = 0; i < int(areas.size()); ++i) {
        const Area& area = areas[size_t(i)];
        Made<game::Area>& packed = packed_areas.emplace_back();
        packed->first_zone = s16(zones_of_areas.size());
        for (int k = 0; k < int(floors.size()); ++k)
            if (floors[size_t(k)].area == i) zones_of_areas.push_back(k);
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
    fits("areas", areas.size(), stage_areas.count);
    for (const Made<game::Area>& area : packed_areas) out.record(area, game::Area{}.first_zone.offset, 12);
    out.end(12);

    fits("boxes", boxes.size(), area_boxes.count - 1);
    for (const Box& box : boxes) {
        const Plot& p = box.plot;
        out.halfwords({(p.left + p.right) / 2, box.y, (p.top + p.bottom) / 2, (p.right - p.left) / 2, box.height,
                       (p.bottom - p.top) / 2, AreaBox::no_area << 8 | box.area, box.turn, box.model, 0});
    }
    out.end(20);
    fits("props", props.size(), prop_placements.count - 1);
    for (const Made<PropPlacement>& prop : props) out.record(prop);
    out.end(sizeof(PropPlacement));
    fits("characters", characters.size(), character_placements.count - 1);
    for (const Made<CharacterPlacement>& character : characters) out.record(character);
    Made<CharacterPlacement> last;
    last->zone = s16(-1);
    out.record(last);

    std::vector<RoutePoint> points;
    Sections packed_routes;
    for (const Route& route : routes) {
        packed_routes.halfwords({route.id << 8 | int(route.points.size()), int(points.size())});
        points.insert(points.end(), route.points.begin(), route.points.end());
    }
    fits("points of routes", points.size(), route_points.count);
    fits("routes", routes.size(), stage_routes.count);
    for (const RoutePoint& point : points) out.halfwords({point.x, point.y, point.z, point.flags});
    out.end(sizeof(game::RoutePoint));
    out.bytes.insert(out.bytes.end(), packed_routes.bytes.begin(), packed_routes.bytes.end());
    out.halfwords({game::Route::none << 8, 0});

    // A body looks for walls in its cell and in those round it, and keeps this many.
    std::vector<int> near;
    Sections grid;
    for (int cell = 0; cell < int(grid_cells.count); ++cell) {
        const std::vector<int>& here = nodes.cells[size_t(cell)];
        grid.halfwords({int(near.size()), int(here.size())});
        near.insert(near.end(), here.begin(), here.end());
        const int x = cell % grid_width, z = cell / grid_width;
        if (here.empty() || x == 0 || z == 0 || x == grid_width - 1 || z == grid_width - 1) continue;
        std::set<int> around;
        for (const int row : {-1, 0, 1})
            for (const int column : {-1, 0, 1})
                for (const int node : nodes.cells[size_t(cell + row * grid_width + column)]) around.insert(node);
        fits(("walls round (" + std::to_string(x * cell_size) + ", " + std::to_string(z * cell_size) + ")").c_str(),
             around.size(), near_nodes.count);
    }
    fits("walls in cells", near.size(), grid_nodes.count);
    out.list(near);
    out.bytes.insert(out.bytes.end(), grid.bytes.begin(), grid.bytes.end());
    return out.bytes;
}

} // namespace cartridge
