/*
 * Turns plans of maps, and the measures of single pieces of buildings and furniture, into faces,
 * hazes and lamps of a RoomModel. show_plan walks through a plan and hands its grounds, walls,
 * beams and blocks to the show functions, which share the put functions with callers from outside.
 * Nothing is kept between calls but what lies in the model. A face is a corner and two edges, and
 * looks to where the cross product of the first and second edge points; so the order of edges and
 * corners decides from where it is seen, and sides that stay hidden are left out.
 */
#include "cartridge/rooms/building.hpp"
#include "cartridge/maps/maps.hpp"
#include "game/props/beams.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace cartridge {

using namespace game;

namespace {

constexpr Point up{0, 1, 0};
constexpr float pi = std::numbers::pi_v<float>;

// Stone, and any material without a surface of its own here, gets what the caller passes: floors
// and walls each have their own stone.
Surface surface_of(Material material, Surface stone) {
    switch (material) {
    case Material::wood: return Surface::planks;
    case Material::earth: return Surface::earth;
    case Material::iron: return Surface::iron;
    case Material::water: return Surface::water;
    default: return stone;
    }
}

Point at(int x, int y, int z) { return {float(x), float(y), float(z)}; }

} // namespace

// --- plans -----------------------------------------------------------------------------------------------------------

RoomModel::Daylight light_of(const MapPlan& plan, int index) {
    const MapPlan::Area& area = plan.areas[size_t(index)];
    const auto marker = std::ranges::find_if(
        plan.markers, [&](const Made<Marker>& m) { return m->kind == lamp_marker && m->id == area.lamp; });
    // The iterator is followed only below this line, so an area whose lamp isn't among the markers
    // ends here with the default direction.
    if (area.light_mode == Area::default_direction || marker == plan.markers.end()) return {{}, true};
    // A lamp's marker must have both a position and angles, as they are read here whichever of the
    // two is needed.
    const Vector &place = *(*marker)->position, &angles = *(*marker)->angles;
    if (area.light_mode != Area::from_lamp) {
        // With both angles 0 this is (0, 0, -1), and with x at a quarter turn (0, 1, 0). The
        // squares add up to 1 for any angles, so there is no need to divide by the length.
        const float x = angles.x, y = angles.y; // turned about x first
        return {{-std::sin(y), std::sin(x) * std::cos(y), -std::cos(x) * std::cos(y)}};
    }
    // The box starts inside out, so that the first floor of the area sets all four of its sides.
    Plot box{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
    for (const MapPlan::Floor& floor : plan.floors) {
        if (floor.area != index) continue;
        box = {std::min(box.left, floor.plot.left), std::min(box.top, floor.plot.top),
               std::max(box.right, floor.plot.right), std::max(box.bottom, floor.plot.bottom)};
    }
    // The direction goes from the middle of the area's box, at the height of its floor, to the
    // lamp. A box from 0 to 400 has its middle at 200.
    return {unit(Point{place.x, place.y, place.z} -
                 Point{float(box.left + box.right) / 2, float(area.floor), float(box.top + box.bottom) / 2}),
            true};
}

// Tells whether both ends of a wall are corners of a block on the same floor. show_plan leaves
// such walls to show_block, and show_posts must not take them for railings.
static bool is_side_of(const MapPlan::Block& block, const MapPlan::Wall& wall) {
    const Plot& p = block.plot;
    const auto is_corner = [&](int x, int z) { return (x == p.left || x == p.right) && (z == p.top || z == p.bottom); };
    return block.floor == wall.floor && is_corner(wall.x1, wall.z1) && is_corner(wall.x2, wall.z2);
}

constexpr float floor_thickness = 16; // of galleries
// A wall no higher than the first number is a railing, and a floor with walls that low gets no
// ceiling. A railing whose floor lies higher than the second one belongs to a gallery.
constexpr int highest_railing = 150, headroom = 200;

// Shows one ground: a step as a box, or else a floor with its path, then its underside if it is an
// open wooden one, or its ceiling if it is a closed room.
static void show_floor(RoomModel& model, const MapPlan& plan, const MapPlan::Ground& ground, const PlanStyle& style) {
    const MapPlan::Floor& floor = plan.floors[size_t(ground.floor)];
    const Plot& p = ground.plot;
    // Corners take their heights from the plan, so that the floor follows a slope.
    const auto corner = [&](int x, int z) { return at(x, plan.height_at(ground.floor, x, z), z); };
    const Point start = corner(p.left, p.top), along = corner(p.left, p.bottom) - start;
    const Surface surface = surface_of(floor.material, style.floors);
    // The box reaches 45 below the step, so its sides cover the gap down to the next one. Steps
    // have neither path nor ceiling.
    if (floor.flags & Zone::stairs) {
        constexpr float thickness = 45; // more than a step is high
        const Point end = corner(p.right, p.bottom);
        put_box(model, surface, surface, {start.x, start.y - thickness, start.z}, end);
        return;
    }
    // The path lies in the floor: were it on it, the light of lamps on both would mix.
    const bool has_path = floor.material == Material::stone;
    // The path is cut to the ground, which falls into three strips. With a ground from 0 to 300
    // and a path from 200 to 500 they are 0 to 200, the path from 200 to 300, and an empty one
    // that the loop skips. Without a path both bounds are the left side, so the third strip is the
    // whole floor.
    const int from = has_path ? std::clamp(style.path.left, p.left, p.right) : p.left,
              to = has_path ? std::clamp(style.path.right, p.left, p.right) : p.left;
    for (const auto& [what, left, right] :
         {std::tuple(surface, p.left, from), {style.path.surface, from, to}, {surface, to, p.right}})
        if (left < right)
            model.face(what, corner(left, p.top), along, corner(right, p.top) - corner(left, p.top), style.grain);
    const Point across = at(p.right - p.left, 0, 0), deep = at(0, 0, p.bottom - p.top);
    const bool is_room = floor.walls > highest_railing;
    // Edges along x and then z make a face that looks down, unlike the floor's own, which has them
    // the other way round. The ceiling below uses the same order.
    if (!is_room && floor.material == Material::wood) // one may walk under it
        model.face(Surface::beams, start - up * floor_thickness, across, deep, 2 * style.grain);
    // The ceiling is level, at the start's height plus that of the walls, so a floor that rises
    // gets none.
    if (plan.areas[size_t(floor.area)].closed && is_room && floor.rise == 0)
        model.face(style.ceilings, start + up * float(floor.walls), across, deep, 2 * style.grain);
}

/// Those of wood have a rail to lean on, and on galleries one looks through them, since the eye may hang outside.
static void show_railing(RoomModel& model, Surface surface, Point from, Point way, Point rise, bool is_on_gallery) {
    constexpr float thickness = 12, edge = 4;
    // Points away from the side that the wall's face looks to. The railing's thickness goes that
    // way, off the floor.
    const Point out = unit(cross(up, way));
    // A board with front, back and top. Its ends and its underside stay open, so posts, walls or
    // other faces have to cover them.
    const auto put = [&](Surface material, Point corner, float wide, Point high) {
        model.face(material, corner, way, high);
        model.face(material, corner + way + out * wide, way * -1, high);
        model.face(material, corner + high, way, out * wide);
    };
    const bool is_wooden = surface == Surface::planks;
    if (!is_wooden || !is_on_gallery) put(surface, from, thickness, rise);
    if (!is_wooden) return;

    // The rail begins 10 below the railing's top and is 14 high, so it stands out 4 above it, and
    // 4 to either side of its thickness of 12.
    const Point rail = from + rise - up * 10 - out * edge;
    constexpr float rail_width = thickness + 2 * edge;
    if (is_on_gallery) {
        constexpr float bar = 12, apart = 55;
        // Bars stand about 55 apart, and there is at least one. A railing of 300 gives 5.45,
        // rounded to 5.
        const float bars = std::max(1.0f, std::round(length(way) / apart));
        // Counting from a half leaves half a gap at either end: five bars stand at 10, 30, 50, 70
        // and 90 percent of the way.
        for (float i = 0.5f; i < bars; ++i) {
            const Point middle = from + way * (i / bars) + out * (thickness / 2), wide = unit(way) * bar;
            // A bar is flat, two faces at one place that look opposite ways, which is cheaper than
            // a box.
            model.face(surface, middle - wide * 0.5f, wide, rise, undivided);
            model.face(surface, middle + wide * 0.5f, wide * -1, rise, undivided);
        }
        model.face(Surface::beams, rail + way, way * -1, out * rail_width); // seen from below
    }
    put(Surface::beams, rail, rail_width, up * 14);
    // This board hides the edge of the floor, and is as high as the floor is thick.
    put(Surface::beams, from - up * floor_thickness, thickness + edge, up * floor_thickness);
}

/// Where two wooden railings meet, and where one ends in the open. Both stand before the edge of their floor, so that
/// one would see through the corner.
static void show_posts(RoomModel& model, const MapPlan& plan, const MapPlan::Wall& wall) {
    // The conditions are those under which show_wall makes a wooden railing, along with
    // show_plan's leaving out of blocks' sides. If one of them changes, the others must follow, or
    // posts will stand without railings.
    const auto is_railing = [&](const MapPlan::Wall& w) {
        return w.floor == wall.floor && w.material == Material::wood && w.bottom == 0 && w.height > 10 &&
               std::min(w.height, plan.floors[size_t(w.floor)].walls) <= highest_railing &&
               std::ranges::none_of(plan.blocks, [&](const MapPlan::Block& block) { return is_side_of(block, w); });
    };
    if (!is_railing(wall)) return;
    constexpr float inner = 5, outer = 18, above = 10;
    const float floor = float(plan.floors[size_t(wall.floor)].height);
    // The way goes from the first end to the second, opposite to that in show_wall. Crossed with
    // up in this order it gives the same outward direction as in show_railing.
    const Point way = unit(at(wall.x2 - wall.x1, 0, wall.z2 - wall.z1)), out = cross(way, up);
    // The post reaches 18 outward and to the side named by the last argument, and 5 the other way.
    // At a corner that side lies beyond the railing's end, at an open end it lies back over the
    // railing.
    const auto put = [&](int x, int z, Point beside) {
        const Point foot = at(x, 0, z) + up * (floor - floor_thickness);
        const Point a = foot - (out + beside) * inner, b = foot + (out + beside) * outer;
        // The way may run along either axis in either direction, so the two corners are sorted
        // before put_box gets them. The post goes from the floor's underside to 10 above the wall.
        put_box(model, Surface::beams, Surface::beams, {std::min(a.x, b.x), foot.y, std::min(a.z, b.z)},
                {std::max(a.x, b.x), floor + float(wall.height) + above, std::max(a.z, b.z)});
    };
    const auto stands_across = [&](int x, int z) { // a wall at which it ends
        return std::ranges::any_of(plan.walls, [&](const MapPlan::Wall& w) {
            // Such a wall is at right angles to the railing, goes through the point and is too
            // high to be a railing itself. It may belong to any floor.
            const bool is_across = way.x != 0 ? w.x1 == x && w.x2 == x : w.z1 == z && w.z2 == z;
            return is_across && w.height > highest_railing && std::min(w.x1, w.x2) <= x && std::max(w.x1, w.x2) >= x &&
                   std::min(w.z1, w.z2) <= z && std::max(w.z1, w.z2) >= z;
        });
    };
    const auto meets = [&](int x, int z, bool start) {
        return std::ranges::any_of(plan.walls, [&](const MapPlan::Wall& w) {
            return (start ? w.x1 == x && w.z1 == z : w.x2 == x && w.z2 == z) && is_railing(w);
        });
    };
    // Where two railings meet, the one that ends there sets the post and the one that starts there
    // doesn't, so that the corner gets a single one.
    if (meets(wall.x2, wall.z2, true)) put(wall.x2, wall.z2, way);
    else if (!stands_across(wall.x2, wall.z2)) put(wall.x2, wall.z2, way * -1);
    if (!meets(wall.x1, wall.z1, false) && !stands_across(wall.x1, wall.z1)) put(wall.x1, wall.z1, way);
}

static void show_wall(RoomModel& model, const MapPlan& plan, const MapPlan::Wall& wall, const PlanStyle& style) {
    const int base = plan.floors[size_t(wall.floor)].height;
    // Going from the second end to the first turns the face to the side on which the floor lies.
    const Point from = at(wall.x2, base + wall.bottom, wall.z2), way = at(wall.x1, base + wall.bottom, wall.z1) - from;
    // Beside an opening in a low wall there is no more of it than elsewhere.
    const Point rise = up * float(std::min(wall.height, plan.floors[size_t(wall.floor)].walls) - wall.bottom);
    // Where a floor is of earth or water, its walls are still of stone.
    const bool is_built = wall.material == Material::wood || wall.material == Material::iron;
    const Surface surface = is_built ? surface_of(wall.material, style.walls) : style.walls;
    // Strips of up to 10 stay plain walls, as do pieces that start above the floor. Whether it is
    // on a gallery depends on the height of the floor itself, not on that of the wall.
    if (rise.y <= highest_railing && wall.bottom == 0 && wall.height > 10)
        return show_railing(model, surface, from, way, rise, base > headroom);
    // The height at which the upper surface starts is counted from the map's zero, not from the
    // floor. A wall from 100 to 500 with a start at 300 has 200 of either surface. Clamping gives
    // the whole wall to one of them if the start lies above or below it.
    const Point lower = up * std::clamp(style.upper.start - from.y, 0.0f, rise.y);
    if (lower.y > 0) model.face(surface, from, way, lower, style.grain);
    if (lower.y < rise.y) model.face(style.upper.surface, from + lower, way, rise - lower, style.grain);
    if (lower.y <= 0 || lower.y >= rise.y) return;
    // A beam lies where the two meet.
    constexpr float high = 18, thick = 4;
    // The beam is 18 high with the seam in its middle, and stands out 4 into the room. It has a
    // front and an underside; its top isn't made.
    const Point out = unit(cross(way, up)) * thick, bottom = from + lower - up * (high / 2);
    model.face(Surface::beams, bottom + out, way, up * high, style.grain);
    model.face(Surface::beams, bottom, way, out, style.grain);
}

/// Beams of light cross their rooms along x. Each leaves one wall from a socket, and ends in another. Where it slides,
/// they are rails.
static void show_sockets(RoomModel& model, const MapPlan& plan, const PropPlacement& beam) {
    constexpr int height = 14, deep = 8;
    // A sliding beam moves along z, so its sockets are longer by beam_slide on both sides of where
    // it starts.
    const int half = beam.flags & BeamLamp::slides ? height + beam_slide : height;
    const int y = beam.position[1], z = beam.position[2];
    const Plot& room = plan.floors[size_t(beam.zone)].plot;
    // The boxes reach 8 into the room and 8 into the wall, so that no gap shows behind them.
    for (const int x : {room.left, room.right})
        put_box(model, Surface::iron, Surface::iron, at(x - deep, y - height, z - half),
                at(x + deep, y + height, z + half));
}

// Shows a block's top and those of its sides that may be seen. It must be an element of the plan's
// own list, since it is told from its neighbours by its address.
static void show_block(RoomModel& model, const MapPlan& plan, const MapPlan::Block& block, Surface stone) {
    constexpr float grain = 250;
    const Surface surface = surface_of(block.material, stone);
    const Plot &p = block.plot, &room = plan.floors[size_t(block.floor)].plot;
    const int floor = plan.floors[size_t(block.floor)].height;
    const auto show_side = [&](int x1, int z1, int x2, int z2) {
        // Nobody sees what lies at the room's wall, or at another block that is no lower.
        const auto covers = [&](const MapPlan::Block& other) {
            const auto reaches = [&q = other.plot](int x, int z) {
                return x >= q.left && x <= q.right && z >= q.top && z <= q.bottom;
            };
            // If both ends of a side lie in the other's rectangle, so does all between them. Of
            // two neighbours of equal height both drop the side they share; of unequal ones the
            // lower drops its side and the higher keeps it.
            return &other != &block && other.floor == block.floor && other.height >= block.height && reaches(x1, z1) &&
                   reaches(x2, z2);
        };
        const bool at_wall = x1 == x2 ? x1 == room.left || x1 == room.right : z1 == room.top || z1 == room.bottom;
        if (at_wall || std::ranges::any_of(plan.blocks, covers)) return;
        model.face(surface, at(x1, floor, z1), at(x2 - x1, 0, z2 - z1), up * float(block.height), grain);
    };
    // Each side is named from its left end to its right as seen from outside, which turns the face
    // outward.
    show_side(p.right, p.top, p.left, p.top);
    show_side(p.left, p.bottom, p.right, p.bottom);
    show_side(p.left, p.top, p.left, p.bottom);
    show_side(p.right, p.bottom, p.right, p.top);
    model.face(surface, at(p.left, floor + block.height, p.top), at(0, 0, p.bottom - p.top), at(p.right - p.left, 0, 0),
               grain);
}

// Shows the parts of the plan that belong to the style's area, or all of them if it is -1.
void show_plan(RoomModel& model, const MapPlan& plan, const PlanStyle& style) {
    const auto is_shown = [&](int floor) { return style.area == -1 || plan.floors[size_t(floor)].area == style.area; };
    for (const MapPlan::Ground& ground : plan.grounds())
        if (is_shown(ground.floor)) show_floor(model, plan, ground, style);
    for (const MapPlan::Wall& wall : plan.walls) {
        // A wall along a block is left to the block, even if the block isn't shown.
        const auto has_side = [&](const MapPlan::Block& block) { return is_side_of(block, wall); };
        if (!is_shown(wall.floor) || std::ranges::any_of(plan.blocks, has_side)) continue;
        show_wall(model, plan, wall, style);
        show_posts(model, plan, wall);
    }
    // Only the underside of a lintel is made here, facing down. Where the walls are no higher than
    // the opening there is nothing above it to be seen from below.
    for (const MapPlan::Lintel& lintel : plan.lintels) {
        if (!is_shown(lintel.floor) || plan.floors[size_t(lintel.floor)].walls <= lintel.height) continue;
        const Plot& p = lintel.plot;
        model.face(style.walls, at(p.left, plan.floors[size_t(lintel.floor)].height + lintel.height, p.top),
                   at(p.right - p.left, 0, 0), at(0, 0, p.bottom - p.top));
    }
    // The kind is asked first, because the zone is then used as the number of a floor.
    for (const Made<PropPlacement>& prop : plan.props)
        if (prop->kind == PropKind::beam && is_shown(prop->zone)) show_sockets(model, plan, *prop.operator->());
    for (const MapPlan::Block& block : plan.blocks)
        if (block.is_shown && is_shown(block.floor)) show_block(model, plan, block, style.walls);
}

// --- parts of buildings ----------------------------------------------------------------------------------------------

static void put_sides(RoomModel& model, Surface surface, Point low, Point size, float grain) {
    // The size must be positive along all three axes, or the sides would look inward. Callers with
    // turned pieces sort their corners first.
    const Point x{size.x, 0, 0}, y{0, size.y, 0}, z{0, 0, size.z};
    model.face(surface, low + x, x * -1, y, grain);
    model.face(surface, low + z, x, y, grain);
    model.face(surface, low, z, y, grain);
    model.face(surface, low + x + z, z * -1, y, grain);
}

void put_box(RoomModel& model, Surface sides, Surface top, Point low, Point high, float grain) {
    const Point size = high - low;
    put_sides(model, sides, low, size, grain);
    // A box has no bottom, as it stands on something. For what hangs overhead there is put_beam,
    // which has a bottom and no top.
    model.face(top, {low.x, high.y, low.z}, {0, 0, size.z}, {size.x, 0, 0}, grain);
}

void put_beam(RoomModel& model, Surface surface, Point low, Point high, float grain) {
    const Point size = high - low;
    put_sides(model, surface, low, size, grain);
    model.face(surface, low, {size.x, 0, 0}, {0, 0, size.z}, grain);
}

// Sets merlons along a line. They have a front, two ends and a top, but no back, so they are to be
// seen from the front.
void put_battlements(RoomModel& model, Surface surface, Point from, Point to, float thickness) {
    constexpr float distance = 290, height = 90;
    const float whole = length(to - from);
    // A length of 1000 gives three merlons of 333 each with its gap. A merlon fills half of that,
    // 167, and starts after a quarter, at 83, so the row is even at both ends. A short wall still
    // gets one.
    const int count = std::max(1, int(whole / distance));
    const Point along = unit(to - from), out = cross(up, along) * thickness, rise = up * height;
    const Point wide = along * (whole * 0.5f / float(count));
    for (int i = 0; i < count; ++i) {
        const Point start = from + along * (whole * (float(i) + 0.25f) / float(count)), end = start + wide;
        model.face(surface, start, wide, rise, undivided);
        model.face(surface, start + out, out * -1, rise, undivided);
        model.face(surface, end, out, rise, undivided);
        model.face(surface, start + rise, wide, out, undivided);
    }
}

void put_tower(RoomModel& model, const Tower& tower) {
    const auto rim = [&](int i, float radius, float height) {
        // The half step turns a flat side, not an edge, towards +z.
        const float angle = (float(i) + 0.5f) * 2 * pi / float(tower.sides);
        return tower.foot + Point{std::sin(angle) * radius, height, std::cos(angle) * radius};
    };
    // With a radius of 200 and a height of 1000 the wall is straight up to 900, widens from 200 to
    // 230 by 940, and goes straight up again to 1000.
    const float crown = tower.radius * 1.15f, neck = tower.height - tower.radius * 0.5f;
    for (int i = 0; i < tower.sides; ++i) {
        const auto ring = [&](float r1, float h1, float r2, float h2) {
            model.shape(tower.surface, {rim(i, r1, h1), rim(i + 1, r1, h1), rim(i + 1, r2, h2), rim(i, r2, h2)});
        };
        ring(tower.radius, 0, tower.radius, neck);
        ring(tower.radius, neck, crown, neck + tower.radius * 0.2f);
        ring(crown, neck + tower.radius * 0.2f, crown, tower.height);
        // A roof of 0 means battlements. The roof starts 15 below the wall's top and is wider than
        // the crown, so its eaves hang over the edge, and the platform is left out under it.
        if (tower.roof > 0) {
            const float eaves = crown * 1.12f;
            model.shape(Surface::tiles, {rim(i, eaves, tower.height - 15), rim(i + 1, eaves, tower.height - 15),
                                         tower.foot + up * (tower.height + tower.roof)});
            continue;
        }
        // A merlon on every side, and the platform behind them.
        const Point a = rim(i, crown, tower.height), b = rim(i + 1, crown, tower.height), way = b - a;
        // The merlon takes the middle 56 percent of its side, which leaves 22 at either end, so a
        // gap of 44 between neighbours.
        const Point left = a + way * 0.22f, right = a + way * 0.78f, rise = up * (tower.radius * 0.4f);
        // Both points are at the same height, so this goes level towards the axis and gives the
        // merlon its depth of a quarter radius.
        const Point in = unit(tower.foot + up * tower.height - (a + way * 0.5f)) * (tower.radius * 0.25f);
        model.shape(tower.surface, {left, right, right + rise, left + rise});
        model.shape(tower.surface, {right + in, left + in, left + in + rise, right + in + rise});
        model.shape(tower.surface, {left + in, left, left + rise, left + in + rise});
        model.shape(tower.surface, {right, right + in, right + in + rise, right + rise});
        model.shape(tower.surface, {left + rise, right + rise, right + in + rise, left + in + rise});
        // The platform is made of one such triangle for each side, with their tips at the axis.
        model.shape(tower.surface, {a, b, tower.foot + up * tower.height});
    }
}

void put_gable_roof(RoomModel& model, Surface roof, Surface gables, Point low, Point high, bool ridge_along_x,
                    float eaves) {
    // Built along x, and turned for the other way.
    const Point size = high - low;
    const Point along = ridge_along_x ? Point{size.x, 0, 0} : Point{0, 0, size.z};
    // For a ridge along z, x becomes z and z becomes -x, a quarter turn. Exchanging the two axes
    // instead would mirror the house, and all its faces would look inward.
    const Point across = ridge_along_x ? Point{0, 0, size.z} : Point{-size.x, 0, 0};
    const Point start = ridge_along_x ? low : low + Point{size.x, 0, 0};
    const Point top = start + across * 0.5f + up * size.y, over = unit(along) * eaves;
    // The slope is lengthened downward by the eaves. A slope 300 high and 400 deep is 500 long, so
    // eaves of 50 go 30 down and 40 out.
    const Point slope = top - start, drop = slope * (-eaves / length(slope));
    const Point other = start + across, other_slope = top - other,
                other_drop = other_slope * (-eaves / length(other_slope));
    const Point whole = along + over * 2;
    const Point lift = up * 4; // over the gables' edges
    // The roof also reaches over both gables by the eaves. This side starts at the far end and
    // runs back, the other runs forward, so that both look up and outward.
    model.face(roof, start - over + drop + along + over * 2 + lift, whole * -1, slope - drop, 600);
    model.face(roof, other - over + other_drop + lift, whole, other_slope - other_drop, 600);
    // Their undersides, which show from below the eaves.
    model.face(Surface::beams, start - over + drop, whole, slope - drop, 1000);
    // The same planes without the lift and with the opposite direction along the ridge, so that
    // they look down.
    model.face(Surface::beams, other - over + other_drop + whole, whole * -1, other_slope - other_drop, 1000);
    model.shape(gables, {start, other, top});
    // The far gable has its corners in the opposite order, since it looks the other way.
    model.shape(gables, {other + along, start + along, top + along});
}

void put_window(RoomModel& model, const Window& window) {
    // The direction must be level and of length 1, as it is also used for distances from the wall.
    const Point right = unit(cross(up, window.facing)), out = window.facing;
    // The place is the middle of the lower edge. The picture stands 3 before the wall, so that the
    // two don't fight for the same depth.
    const Point corner = window.place - right * (window.width / 2) + out * 3;
    const Surface surface = window.lit ? Surface::warm_window : Surface::moonlit_window;
    model.picture(surface, corner, right * window.width, up * window.height, RoomModel::pointed_arch);
    // The sill.
    const Point left_end = corner - right * 10 - up * 12, depth = out * 12, wide = right * (window.width + 20);
    // The sill is 10 wider than the window on both sides and stands out 12 from the picture. It
    // has a front and a top; its ends and underside aren't made.
    model.face(Surface::masonry, left_end + depth, wide, up * 12);
    model.face(Surface::masonry, left_end + depth + up * 12, wide, out * -12);
    // The lamp hangs 60 before the wall, a little below the window's middle, and reaches further
    // for a higher window: 160 for one of 100.
    if (window.glow)
        model.lamp({.place = window.place + out * 60 + up * (window.height * 0.45f),
                    .reach = window.height * 1.6f,
                    .colour = {255, 160, 80, 190}});
}

void put_lantern(RoomModel& model, Point place, Point facing, float reach) {
    const Point right = unit(cross(up, facing)), hook = place + facing * 32;
    constexpr float half = 9, tall = 30;
    const auto corner = [&](float a, float b, float height) { return hook + right * a + facing * b + up * height; };
    // The corners go round so that the panes between each and the next look outward.
    const Point ring[]{corner(-half, half, 0), corner(half, half, 0), corner(half, -half, 0), corner(-half, -half, 0)};
    for (int i = 0; i < 4; ++i) {
        const Point a = ring[i], b = ring[(i + 1) % 4];
        model.glowing(Surface::flame, {a, b, b + up * tall, a + up * tall});
        // The four triangles meet in a tip 46 above the lantern's foot. The arm runs from 42 to
        // 48, so the tip ends within it.
        model.shape(Surface::iron, {a + up * tall, b + up * tall, hook + up * (tall + 16)});
    }
    // The arm, on which its roof hangs. Nobody sees it from above.
    constexpr float wide = 6, high = 6, reach_of_arm = 37;
    // The arm is 37 long and the lantern hangs 32 from the wall, so the arm goes 5 beyond its
    // middle.
    const Point arm = place + up * (tall + 12) - right * (wide / 2), end = facing * reach_of_arm;
    model.face(Surface::iron, arm, end, up * high, undivided);
    model.face(Surface::iron, arm + right * wide + end, end * -1, up * high, undivided);
    model.face(Surface::iron, arm + end, right * wide, up * high, undivided);
    model.face(Surface::iron, arm, right * wide, end, undivided);
    // On the wall, where it is seen from the side, too.
    model.haze(place + up * (tall / 2) + facing * 2, right * 70, up * 70, {255, 170, 80, 130}, 8);
    // The lamp is moved 20 further from the wall than the lantern, so that the light falls less
    // steeply on that wall.
    model.lamp({.place = hook + up * (tall / 2) + facing * 20, .reach = reach});
}

void put_column(RoomModel& model, Surface surface, Point foot, float radius, float height) {
    constexpr int sides = 8;
    const auto rim = [&](int i, float size, float level) {
        const float angle = (float(i) + 0.5f) * 2 * pi / sides;
        return foot + Point{std::sin(angle) * size, level, std::cos(angle) * size};
    };
    const float shaft = radius * 0.78f;
    // Pairs of radius and height, from the foot up: a base, the thinner shaft, and a capital wider
    // than the base. The heights must rise, so the column has to be higher than 130. It is open at
    // the top, which belongs under a ceiling or an arch.
    const std::array<std::array<float, 2>, 6> outline{{{radius, 0},
                                                       {radius, 40},
                                                       {shaft, 60},
                                                       {shaft, height - 70},
                                                       {radius * 1.15f, height - 30},
                                                       {radius * 1.15f, height}}};
    for (int i = 0; i < sides; ++i)
        for (size_t k = 0; k + 1 < outline.size(); ++k) {
            const auto [r1, h1] = outline[k];
            const auto [r2, h2] = outline[k + 1];
            model.shape(surface, {rim(i, r1, h1), rim(i + 1, r1, h1), rim(i + 1, r2, h2), rim(i, r2, h2)});
        }
}

void put_arch(RoomModel& model, Surface surface, Point from, Point to, float spring, float top, float thickness) {
    constexpr int pieces = 8;
    const Point way = to - from, half = unit(cross(up, way)) * (thickness / 2);
    // At its highest the curve stays 25 below the top, so that some of the wall is left above the
    // opening. Spring and top are counted from the height of the two ends.
    const float rise = top - spring - 25;
    // Two arcs that meet in the middle.
    const auto curve = [&](int i) {
        // The second number is 1 at both ends and 0 in the middle. At the ends the root is 0 and
        // the curve is at the spring; in the middle it is 1, and the curve is at the top less 25.
        const float share = float(i) / pieces, side = std::abs(2 * share - 1);
        return from + way * share + up * (spring + rise * std::sqrt(1 - side * side * (0.75f + 0.25f * side)));
    };
    const auto ceiling = [&](int i) { return from + way * (float(i) / pieces) + up * top; };
    for (int i = 0; i < pieces; ++i) {
        const Point a = curve(i), b = curve(i + 1), c = ceiling(i + 1), d = ceiling(i);
        // Front, back and the inside of the curve. The upper side and the ends aren't made, so
        // they have to lie against the ceiling and walls.
        model.shape(surface, {b + half, a + half, d + half, c + half});
        model.shape(surface, {a - half, b - half, c - half, d - half});
        model.shape(surface, {a + half, b + half, b - half, a - half});
    }
}

void put_corbel(RoomModel& model, Surface surface, Point top, Point out) {
    // The direction must have a length of 1: the stone is 60 wide, stands out 36, is 22 high in
    // front, and slopes back to the wall 70 below its top.
    const Point side = cross(up, out) * 30, end = top + out * 36, edge = end - up * 22, foot = top - up * 70;
    // In turn the front, the sloping underside and the two flanks. The top isn't made, since
    // something rests on it.
    model.shape(surface, {edge - side, edge + side, end + side, end - side});
    model.shape(surface, {foot - side, foot + side, edge + side, edge - side});
    model.shape(surface, {foot + side, top + side, end + side, edge + side});
    model.shape(surface, {foot - side, edge - side, end - side, top - side});
}

void put_chandelier(RoomModel& model, Point middle, float radius, float ceiling, float reach) {
    constexpr int candles = 8;
    const auto rim = [&](int i, float size, float level) {
        const float angle = float(i) * 2 * pi / candles;
        return middle + Point{std::sin(angle) * size, level, std::cos(angle) * size};
    };
    for (int i = 0; i < candles; ++i) {
        const Tint iron{70, 60, 60, 255};
        model.glowing(Surface::iron,
                      {rim(i, radius, -6), rim(i + 1, radius, -6), rim(i + 1, radius, 6), rim(i, radius, 6)}, iron);
        // A flame is two triangles that cross at right angles, so that it has some width from
        // wherever one looks.
        const Point foot = rim(i, radius, 6), x{4, 0, 0}, z{0, 0, 4};
        model.glowing(Surface::flame, {foot - x, foot + x, foot + up * 26});
        model.glowing(Surface::flame, {foot - z, foot + z, foot + up * 26});
        // Every second candle has a chain, a very thin triangle from beside its flame to the hook
        // 110 above the middle.
        if (i % 2 == 0) { // chains
            const Point hook = middle + up * 110;
            model.glowing(Surface::iron, {foot, foot + up * 8, hook}, iron);
        }
    }
    const Point x{3, 0, 0};
    // The ceiling is a height on the map, not a distance: at 600 with the middle at 400 the rod
    // ends 200 above the ring. It starts at 105, so the ceiling must be higher than that above the
    // middle.
    const float length = ceiling - middle.y;
    model.glowing(Surface::iron,
                  {middle + up * 105 - x, middle + up * 105 + x, middle + up * length + x, middle + up * length - x},
                  {60, 50, 50, 255});
    model.haze(middle + up * 12, {radius * 1.5f, 0, 0}, {0, 0, radius * 1.5f}, {255, 184, 96, 90});
    // The lamp is 30 below the ring.
    model.lamp({.place = middle - up * 30, .reach = reach});
}

void put_fireplace(RoomModel& model, Point foot, Point facing, float depth) {
    constexpr float width = 200, mantel = 130, hearth = 30;
    const Point right = unit(cross(up, facing)), out = facing * depth;
    // Takes measures from the fireplace's own middle and wall, and sorts the corners for put_box,
    // as the fireplace may face along either axis in either direction.
    const auto box = [&](Surface surface, float left, float wide, float bottom, float high, float deep) {
        const Point a = foot + right * left, b = a + right * wide + facing * deep;
        put_box(model, surface, surface, {std::min(a.x, b.x), foot.y + bottom, std::min(a.z, b.z)},
                {std::max(a.x, b.x), foot.y + bottom + high, std::max(a.z, b.z)});
    };
    // Two pillars of 30 leave an opening of 140. The mantel lies on them, 12 wider on both sides
    // and 6 deeper, so that its edge stands out.
    box(Surface::warm_masonry, -width / 2, hearth, 0, mantel, depth);
    box(Surface::warm_masonry, width / 2 - hearth, hearth, 0, mantel, depth);
    box(Surface::beams, -width / 2 - 12, width + 24, mantel, 16, depth + 6);
    // The hood narrows up to the ceiling.
    const Point left = foot - right * (width / 2) + up * (mantel + 16), top = up * 260;
    // The hood draws in by 55 on both sides, from 200 to 90, and to half its depth, over a height
    // of 260. It gets a front and two flanks.
    const Point in = right * 55;
    model.shape(Surface::warm_masonry, {left + out, left + right * width + out,
                                        left + right * width - in + top + out * 0.5f, left + in + top + out * 0.5f});
    model.shape(Surface::warm_masonry, {left, left + out, left + in + top + out * 0.5f, left + in + top});
    model.shape(Surface::warm_masonry, {left + right * width + out, left + right * width,
                                        left + right * width - in + top, left + right * width - in + top + out * 0.5f});
    // Embers at the back, and flames before them.
    const Point back = foot - right * (width / 2 - hearth) + facing * 2;
    const float wide = width - 2 * hearth;
    model.glowing(Surface::flame, {back, back + right * wide, back + right * wide + up * mantel, back + up * mantel},
                  {86, 30, 16, 255});
    for (int i = 0; i < 5; ++i) { // without edges: a bright heart in a red tongue
        // The flames stand at 14, 32, 50, 68 and 86 percent of the opening, and by turns 8 and 11
        // before the back, so that neighbours don't lie in one plane.
        const Point base = back + right * (wide * (0.14f + 0.18f * float(i))) + facing * (8 + 3 * float(i % 2));
        // The remainders are 0, 2, 1, 0 and 2, which gives 44, 76, 60, 44 and 76: uneven, but the
        // same in each build.
        const float high = 44 + 16 * float(i * 2 % 3);
        model.haze(base + up * high, right * 24, up * high, {255, 110, 30, 255}, 10);
        // The heart is smaller and 2 nearer to the room, so that it lies before the red.
        model.haze(base + up * (high * 0.55f) + facing * 2, right * 15, up * (high * 0.6f), {255, 226, 120, 255}, 8);
    }
    // In an opening of 140 the logs go from 21 to 71 and from 70 to 120.
    for (const float share : {0.15f, 0.5f}) {
        const Point log = back + right * (wide * share) + facing * (depth / 2);
        model.shape(Surface::beams, {log, log + right * 50, log + right * 50 + up * 14, log + up * 14});
    }
    model.haze(foot + facing * (depth + 4) + up * 55, right * 170, up * 130, {255, 130, 50, 110});
    model.lamp({.place = foot + facing * 110 + up * 70, .reach = 420});
}

void put_shelves(RoomModel& model, Point foot, Point facing, float width, float height) {
    constexpr float board = 6, distance = 46, depth = 12; // the eye comes nearly as close to walls
    const Point right = unit(cross(up, facing)), left = foot - right * (width / 2);
    // Sorts x and z for put_box, but not y, so the second corner has to be the higher one.
    const auto box = [&](Surface surface, Point a, Point b) {
        put_box(model, surface, surface, {std::min(a.x, b.x), a.y, std::min(a.z, b.z)},
                {std::max(a.x, b.x), b.y, std::max(a.z, b.z)});
    };
    for (const float side : {0.0f, width - board})
        box(Surface::planks, left + right * side, left + right * (side + board) + facing * depth + up * height);
    int row = 0;
    // With a height of 120 the boards lie at 8, 54 and 100. Above the last no full shelf fits, so
    // it ends the loop as the top and bears no books.
    for (float level = 8; level < height; level += distance, ++row) {
        box(Surface::planks, left + up * level, left + right * width + facing * (depth - 3) + up * (level + board));
        if (level + distance > height) break;
        // Books, of which some are missing.
        const float start = row % 2 ? 10 : 0.3f * width, end = row % 2 ? 0.75f * width : width - 10;
        // Books are 30 high and leave 10 free below the next board. They are 7 deep, boards 9 and
        // uprights 12, so no two fronts lie in one plane.
        box(row % 2 ? Surface::banner : Surface::carpet, left + right * start + up * (level + board),
            left + right * end + facing * (depth - 5) + up * (level + board + 30));
    }
}

void put_way_up(RoomModel& model, Point foot, Point way) {
    // The way points into the wall, so going 2 back along it puts the painting just before the
    // wall.
    const Point door = foot + up * float(WayUp::height) - way * 2, top = up * 175;
    const Point side = unit(cross(up, way)) * (WayUp::width * 0.4f);
    // The wall has no hole there. What one would see through it is painted on it: a passage whose steps go on to the
    // open, where it is narrower and higher.
    constexpr float narrow = 0.52f, head = 72, lintel = 148;
    // A share of 1 or -1 is the edge of the opening, which is 0.8 of WayUp::width in all. Heights
    // are counted from the sill of the door.
    const auto at = [&](float share, float height) { return door + side * share + up * height; };
    const auto paint = [&](std::vector<Point> corners, Tint tint) {
        model.glowing(Surface::iron, std::move(corners), tint);
    };
    // The far end of the passage, then its two walls and its ceiling. Their edges run from the
    // near frame to the smaller far one, which gives the look of depth. One wall is lighter than
    // the other, as if the moon came in aslant.
    paint({at(narrow, head), at(-narrow, head), at(-narrow, lintel), at(narrow, lintel)}, {110, 140, 250, 255});
    paint({at(1, 0), at(narrow, head), at(narrow, lintel), at(1, top.y)}, {34, 38, 66, 255});
    paint({at(-narrow, head), at(-1, 0), at(-1, top.y), at(-narrow, lintel)}, {50, 58, 104, 255});
    paint({at(narrow, lintel), at(-narrow, lintel), at(-1, top.y), at(1, top.y)}, {22, 24, 44, 255});
    constexpr int steps = 4;
    // Eight strips of 9 fill the 72 up to the far opening, by turns a front and a tread. Their
    // widths shrink from 1 to 0.52, so the last one ends exactly as wide as that opening.
    for (int i = 0; i < 2 * steps; ++i) { // their fronts are dark, and the moon lies on them
        const float from = float(i) / (2 * steps), to = float(i + 1) / (2 * steps);
        const float wide = 1 - from * (1 - narrow), next = 1 - to * (1 - narrow);
        // Fronts go from 30 to 54 and treads from 78 to 126. Twice the brightest is 252, so the
        // blue still fits into its byte; brighter steps would wrap round.
        const u8 light = u8(i % 2 ? 70 + 8 * i : 30 + 4 * i);
        paint({at(wide, from * head), at(-wide, from * head), at(-next, to * head), at(next, to * head)},
              {light, u8(light * 5 / 4), u8(2 * light), 255});
    }
    // Its frame, without what nobody sees.
    const Point right = side * -1, post = side * -0.175f, out = way * -8;
    // The left post ends and the right one begins at the edge of the opening, so neither covers
    // the painting.
    for (const Point left : {door - right - post, door + right}) {
        model.face(Surface::beams, left + out, post, top);
        model.face(Surface::beams, left, out, top);
        model.face(Surface::beams, left + post + out, out * -1, top);
    }
    // The lintel goes from the outer edge of one post to that of the other. It has a front and an
    // underside, as it hangs above the eye.
    const Point lintel_start = door - right - post + top, whole = (right + post) * 2;
    model.face(Surface::beams, lintel_start + out, whole, up * 12);
    model.face(Surface::beams, lintel_start, whole, out);
    const Tint moonlight{130, 160, 240, 120};
    // The patch of light lies 2 above the floor, before the lowest step.
    model.haze(foot - way * float(WayUp::sill + WayUp::steps + 50) + up * 2, side * 2, way * 110, moonlight);
}

void put_barrel(RoomModel& model, Point foot, float radius, float height) {
    constexpr int sides = 8;
    const auto rim = [&](int i, float share, float level) {
        const float angle = float(i) * 2 * pi / sides;
        return foot + Point{std::sin(angle) * radius * share, level * height, std::cos(angle) * radius * share};
    };
    struct Ring {
        float share, level;
    };
    // Shares of the radius and of the height. The belly between 0.45 and 0.55 is the widest part,
    // and being the second ring it is the one that gets iron.
    constexpr Ring rings[]{{0.8f, 0}, {1, 0.45f}, {1, 0.55f}, {0.8f, 1}};
    std::vector<Point> lid;
    for (int i = 0; i < sides; ++i) {
        for (size_t k = 0; k + 1 < std::size(rings); ++k) {
            const auto [low, low_level] = rings[k];
            const auto [high, high_level] = rings[k + 1];
            model.shape(k % 2 ? Surface::iron : Surface::beams,
                        {rim(i, low, low_level), rim(i + 1, low, low_level), rim(i + 1, high, high_level),
                         rim(i, high, high_level)});
        }
        // The lid lies a little below the rim, so that the staves stand out above it.
        lid.push_back(rim(i, 0.8f, 0.97f));
    }
    model.shape(Surface::planks, lid);
}

void put_pine(RoomModel& model, Point foot, float height) {
    constexpr int sides = 5;
    // Two cones, given as shares of the height: the lower from 0.08 to 0.6, the slimmer upper one
    // from 0.4 to the tip. They overlap, so no gap shows between them. There is no trunk and no
    // underside.
    for (const auto& [low, high, radius] : {std::array{0.08f, 0.6f, 0.24f}, {0.4f, 1.0f, 0.16f}}) {
        for (int i = 0; i < sides; ++i) {
            const auto rim = [&](int k) {
                // The place is added to the angle, so that pines with different x are turned
                // differently without any chance in it.
                const float angle = float(k) * 2 * pi / sides + foot.x;
                return foot + Point{std::sin(angle) * radius * height, low * height, std::cos(angle) * radius * height};
            };
            model.glowing(Surface::grass, {rim(i), rim(i + 1), foot + up * (high * height)}, {70, 60, 110, 255});
        }
    }
}

// --- the night -------------------------------------------------------------------------------------------------------

void put_night(RoomModel& model, Point middle, Point moon, float moon_radius) {
    constexpr float radius = 3500;
    constexpr int columns = 16;
    // From the horizon up; the moon warms its side of the sky.
    struct Band {
        float height; // of the way to the zenith
        Tint away, near;
    };
    // The first band starts about 5 degrees below the horizon, so that no gap shows there. In the
    // last both colours are equal, since all columns meet in the zenith and have to agree.
    constexpr Band bands[]{{-0.06f, {40, 26, 58, 255}, {104, 58, 74, 255}},
                           {0.1f, {38, 28, 66, 255}, {112, 66, 84, 255}},
                           {0.28f, {24, 22, 58, 255}, {70, 46, 86, 255}},
                           {0.55f, {12, 13, 38, 255}, {26, 22, 56, 255}},
                           {1.0f, {6, 7, 22, 255}, {6, 7, 22, 255}}};
    // The height is dropped, as the glow goes by compass direction. The moon must not stand
    // straight above the middle, or there would be no direction to divide by.
    const Point way = unit({moon.x - middle.x, 0, moon.z - middle.z});
    const auto at = [&](int column, const Band& band) {
        const float turn = float(column) * 2 * pi / columns, height = band.height * pi / 2;
        const Point flat{std::sin(turn), 0, std::cos(turn)};
        // The square of the cosine, and 0 on the half of the sky away from the moon. At 60 degrees
        // from it this is 0.25, and the red at the horizon goes from 40 to 56 on its way to 104.
        const float near = std::pow(std::max(0.0f, dot(flat, way)), 2.0f);
        Tint tint{};
        for (size_t i = 0; i < 4; ++i) tint[i] = u8(std::lerp(float(band.away[i]), float(band.near[i]), near));
        return RoomModel::Coloured{
            middle + flat * (std::cos(height) * radius) + up * (std::sin(height) * radius), tint, {turn, height}};
    };
    for (int column = 0; column < columns; ++column) {
        for (size_t i = 0; i + 1 < std::size(bands); ++i) {
            const auto a = at(column, bands[i]), b = at(column + 1, bands[i]), c = at(column + 1, bands[i + 1]),
                       d = at(column, bands[i + 1]);
            model.sky({a, b, c});
            // In the last band both upper corners are the zenith, so the second triangle would be
            // empty. That leaves seven triangles for each of the 16 columns.
            if (i + 2 < std::size(bands)) model.sky({a, c, d});
        }
    }

    // The moon is turned to a point 150 above the middle, about where one looks from, so that it
    // appears round and not squeezed.
    const Point facing = unit(middle + up * 150 - moon), right = unit(cross(up, facing)), above = cross(facing, right);
    model.picture(Surface::moon, moon - right * moon_radius - above * moon_radius, right * (2 * moon_radius),
                  above * (2 * moon_radius), RoomModel::disc);
    // The glow is 20 behind the moon as seen from the middle, so that it surrounds the disc and
    // doesn't veil it.
    model.haze(moon - facing * 20, right * (moon_radius * 3.2f), above * (moon_radius * 3.2f), {255, 176, 110, 110},
               16);
}

} // namespace cartridge
