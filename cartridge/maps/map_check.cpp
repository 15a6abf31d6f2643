/// Finds the faults of a floor plan before anybody walks on it.
#include "cartridge/maps/map_plan.hpp"

#include <algorithm>
#include <set>
#include <stdexcept>

namespace cartridge {

using namespace game;

namespace {

// The borders belong to the plot, so two plots that touch both have the places on their common
// line.
bool has(const Plot& p, double x, double z) { return x >= p.left && x <= p.right && z >= p.top && z <= p.bottom; }
std::string at(int x, int z) { return "at (" + std::to_string(x) + ", " + std::to_string(z) + ')'; }

/// Whether a wall stands between two places and faces the first.
bool lies_between(const MapPlan::Wall& w, double x1, double z1, double x2, double z2) {
    const double dx = w.x2 - w.x1, dz = w.z2 - w.z1;
    // The signs tell on which side of the wall's line each place lies. For a wall from (0, 0) to
    // (0, 10), the place (1, 5) gives -10 and (-5, 5) gives 50: the first is in front, the second
    // behind. A first place on the line itself counts as in front.
    const double side = (z1 - w.z1) * dx - (x1 - w.x1) * dz, beyond = (z2 - w.z1) * dx - (x2 - w.x1) * dz;
    if (side > 0 || beyond <= 0) return false;
    // The share of the way at which it crosses the line: -10 / -60 is a sixth, which leads from x
    // = 1 to 0. As side is at most 0 and beyond is above 0, the divisor can't be 0.
    const double share = side / (side - beyond), x = x1 + (x2 - x1) * share, z = z1 + (z2 - z1) * share;
    // Where the crossing lies along the wall, from 0 at its start to 1 at its end; here 0.5. A
    // wall without length would divide by zero, so check_walls() has to run before.
    const double along = ((x - w.x1) * dx + (z - w.z1) * dz) / (dx * dx + dz * dz);
    return along >= 0 && along <= 1;
}

// Throws at the first fault, so one run names one fault. The later checks rely on what the earlier
// ones have ruled out.
class Check {
public:
    explicit Check(const MapPlan& p) : plan(p) {}

    // check_edges() looks up the floor of each wall and divides by widths and lengths, so the
    // floors and walls must have passed before.
    void all() {
        if (plan.areas.empty() || plan.floors.empty()) fail("it", "has no area or no floor");
        check_floors();
        check_heights();
        check_walls();
        for (int i = 0; i < int(plan.floors.size()); ++i)
            if (plan.floors[size_t(i)].drawn) check_edges(i);
        check_markers();
        check_things();
    }

private:
    static constexpr int step = 100; // as high as one can climb

    const MapPlan& plan;
    // Names that unique() has seen. Each begins with its kind, so that a start and a lamp may have
    // the same number.
    std::set<std::string> taken;

    [[noreturn]] void fail(const std::string& who, const std::string& what) const {
        throw std::runtime_error(plan.name + ": " + who + ' ' + what);
    }
    void unique(const std::string& who) {
        if (!taken.insert(who).second) fail(who, "is there twice");
    }
    bool is_floor(int number) const { return number >= 0 && number < int(plan.floors.size()); }
    // The number is checked first, as it is the index for the rest.
    void stands_in(const std::string& who, int number, double x, double z) const {
        if (!is_floor(number)) fail(who, "is on no floor");
        const MapPlan::Floor& floor = plan.floors[size_t(number)];
        if (!has(floor.plot, x, z)) fail(who, "lies outside of " + floor.name);
    }

    void check_floors() const {
        for (const MapPlan::Floor& floor : plan.floors) {
            const Plot& p = floor.plot;
            constexpr int low = 200, high = 9800; // nobody finds walls in the first cell
            // Borders exactly at 200 and 9800 still pass.
            if (p.left < low || p.top < low || p.right > high || p.bottom > high) fail(floor.name, "lies off the plan");
            if (p.left >= p.right || p.top >= p.bottom) fail(floor.name, "has no width or no depth");
            if (floor.area < 0 || floor.area >= int(plan.areas.size())) fail(floor.name, "belongs to no area");
            // -1 stands for no link.
            if (floor.linked != -1 && !is_floor(floor.linked)) fail(floor.name, "is linked to no floor");
        }
    }

    /// Whoever stands in an area is on its own floors as long as there is one under him.
    void check_heights() const {
        for (const MapPlan::Floor& floor : plan.floors) {
            for (const MapPlan::Floor& other : plan.floors) {
                const Plot &p = floor.plot, &q = other.plot;
                const bool apart = p.right <= q.left || q.right <= p.left || p.bottom <= q.top || q.bottom <= p.top;
                // The comparison of areas takes each pair of floors once and leaves out those of
                // the same area. Plots that only touch are apart. A difference in height of 100
                // still fails and 101 passes; the rise of a slope isn't counted.
                if (floor.area < other.area && !apart && std::abs(floor.height - other.height) <= step)
                    fail(floor.name, "and " + other.name + " lie over each other and belong to different areas");
            }
        }
    }

    void check_walls() const {
        for (const MapPlan::Wall& wall : plan.walls) {
            const std::string who = "the wall " + at(wall.x1, wall.z1);
            if (!is_floor(wall.floor)) fail(who, "stands on no floor");
            if (wall.x1 == wall.x2 && wall.z1 == wall.z2) fail(who, "has no length");
        }
    }

    /// Nobody gets out of the rooms: whoever leaves a floor is on another one, or at a wall.
    void check_edges(int floor) const {
        // Tries a way every 10 units along each side, from 1 inside to 5 outside. For a plot that
        // starts at 200 these are 205, 215 and so on, and at its left side the way leads from 201
        // to 195.
        constexpr int stride = 10, beyond = 5;
        const Plot& p = plan.floors[size_t(floor)].plot;
        for (int x = p.left + beyond; x < p.right; x += stride) {
            check_way(floor, x, p.top + 1, x, p.top - beyond);
            check_way(floor, x, p.bottom - 1, x, p.bottom + beyond);
        }
        for (int z = p.top + beyond; z < p.bottom; z += stride) {
            check_way(floor, p.left + 1, z, p.left - beyond, z);
            check_way(floor, p.right - 1, z, p.right + beyond, z);
        }
    }
    // A way is in order if a floor takes it up or a wall stops it; one of either is enough.
    void check_way(int from, int x, int z, int to_x, int to_z) const {
        constexpr int tall = 178;
        const int y = plan.height_at(from, x, z);
        // The floor's number is found from its address, so this works only on elements of
        // plan.floors itself. The height must differ by less than a step. A floor that is lifted
        // counts at all heights that it reaches: one at 4, lifted by 300, is met from anywhere
        // below 404.
        const auto goes_on = [&](const MapPlan::Floor& floor) {
            const int height = plan.height_at(int(&floor - plan.floors.data()), to_x, to_z);
            return has(floor.plot, to_x, to_z) && y > height - step && y < height + floor.lifted + step;
        };
        // The wall must stand on the ground, face the one who comes and overlap the heights from y
        // to y + tall. Even a curb of 5 on the same floor is enough.
        const auto stops = [&](const MapPlan::Wall& wall) {
            const int base = plan.floors[size_t(wall.floor)].height;
            return wall.bottom == 0 && base < y + tall && base + wall.height > y &&
                   lies_between(wall, x, z, to_x, to_z);
        };
        if (std::ranges::none_of(plan.floors, goes_on) && std::ranges::none_of(plan.walls, stops))
            fail(plan.floors[size_t(from)].name, "is open " + at(x, z));
    }

    void check_markers() {
        for (const Made<Marker>& marker : plan.markers) {
            const int id = marker->id;
            // Indexed by the kind of the marker, so the order must match the values of MarkerKind.
            const char* const kinds[]{"start ", "view ", "lamp "};
            const std::string who = kinds[marker->kind] + std::to_string(id);
            unique(who);
            if (marker->kind == lamp_marker && id > 31) fail(who, "has too high a number");
            // Cameras may stand anywhere.
            if (marker->kind != spawn_view_marker)
                stands_in(who, marker->zone, marker->position->x, marker->position->z);
        }
        // Runs after all markers, when taken holds the name of each lamp. Areas with the default
        // direction need none.
        for (const MapPlan::Area& area : plan.areas) {
            if (area.light_mode == game::Area::default_direction) continue;
            if (!taken.contains("lamp " + std::to_string(area.lamp))) fail(area.name, "lacks its lamp");
        }
    }

    void check_things() {
        for (const MapPlan::Line& line : plan.lines) {
            if (!is_floor(line.floor)) fail("the line " + line.name, "is on no floor");
            if (line.x1 == line.x2 && line.z1 == line.z2) fail("the line " + line.name, "has no length");
        }
        for (const Made<PropPlacement>& prop : plan.props) {
            const std::string who = "prop with key " + std::to_string(prop->key);
            // A key of 0 may occur many times; other keys are unique. The same holds for the
            // event_id of characters below.
            if (prop->key != 0) unique(who);
            stands_in(who, prop->zone, prop->position[0], prop->position[2]);
        }
        for (const Made<CharacterPlacement>& character : plan.characters) {
            if (character->event_id != 0) unique("character " + std::to_string(character->event_id));
            stands_in("a character of kind " + std::to_string(character->kind), character->zone, character->position[0],
                      character->position[2]);
        }
        for (const MapPlan::Route& route : plan.routes) unique("route " + std::to_string(route.id));
    }
};

} // namespace

// Each call starts with a new Check, and so with no names taken.
void MapPlan::check() const { Check(*this).all(); }

} // namespace cartridge
