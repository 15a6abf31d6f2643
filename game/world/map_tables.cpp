/*
 * Unpacks the current map's block and spreads it over the global tables, then answers questions
 * about zones and markers from them. The block is one stream of sections in a fixed order, and
 * later sections refer to earlier ones by index, so references to walls and zones are checked once
 * their targets are there. Odd records are left out or mended and logged, while a block that ends
 * too early throws, and the tables are emptied. Boxes of zones and areas are built while filling;
 * those of walls need a call of stage_nodes_init afterwards.
 */
#include "game/world/map_tables.hpp"

#include "game/math/bearings.hpp"
#include "game/math/trigonometry.hpp"
#include "game/stage/stages.hpp"
#include "game/system/archives.hpp"
#include "game/system/cartridge_faults.hpp"
#include "game/system/cartridge_reads.hpp"
#include "game/system/decompressor.hpp"
#include "game/world/area_boxes.hpp"
#include "game/world/placements.hpp"
#include "guest/errors.hpp"

#include <algorithm>
#include <stdexcept>
#include <vector>

namespace game {
namespace {

/// An area box as the cartridge has it.
union PackedBox {
    // Makes the record 20 bytes long, the distance from one to the next; the fields end at byte
    // 18.
    u8 bytes[20];
    Array<0, s16, 3> position;
    Array<6, s16, 3> size;
    Array<12, u8, 2> areas;
    Field<14, s16> turn;
    Field<16, s16> kind;
};
static_assert(fits(&PackedBox::position, &PackedBox::size, &PackedBox::areas, &PackedBox::turn, &PackedBox::kind));

// For what reading can't go on after. It ends the whole load, and load_stage_tables tells the
// player.
[[noreturn]] void damaged(const char* part) { throw std::runtime_error("its " + std::string(part) + " are damaged"); }

/// What is odd in a part of the map is left out, and everything else is played. The log names it once.
class LeftOut {
public:
    explicit LeftOut(const char* p) : part(p) {}
    LeftOut(const LeftOut&) = delete;
    LeftOut& operator=(const LeftOut&) = delete;
    // The report waits until the pass is over and its count is complete; it comes as well when
    // damaged() throws in the middle.
    ~LeftOut() {
        if (count > 0)
            report_cartridge_fault("map %d: %d of its %s are damaged and left out, from number %d on",
                                   current_map.value(), count, part, first);
    }
    void add(s32 number) {
        if (count++ == 0) first = number;
    }

private:
    const char* part;
    s32 count = 0, first = 0;
};

/// Takes each of so many records; false says that one is odd.
void take_each(const char* part, s32 count, auto take) {
    LeftOut left_out(part);
    for (s32 i = 0; i < count; ++i)
        if (!take(i)) left_out.add(i);
}

/// Other records have runs of a list's entries. This is where they lie once some entries have been left out.
class Runs {
public:
    // Entry n says how many of the first n entries are kept: for kept, left out, kept it reads 0,
    // 1, 1, 2. A run of 2 from entry 1 then becomes a run of 1 from entry 1.
    void take(bool is_kept) { kept_before.push_back(s16(kept_before.back() + is_kept)); }
    s32 kept() const { return kept_before.back(); }

    /// False when a run led out of the list; it keeps what lies in it.
    bool fit(const auto& first, const auto& count) const {
        if (count <= 0) return true;
        // Both ends are read before first and count are written, as these are the record's own
        // fields.
        const s32 length = s32(kept_before.size()) - 1, begin = first, end = first + count;
        // A run of 5 from entry 2 in a list of 3 is cut at 3 before it is looked up.
        const auto place = [&](s32 old) { return kept_before[size_t(std::clamp(old, 0, length))]; };
        first = place(begin);
        count = s16(place(end) - place(begin));
        return begin >= 0 && end <= length;
    }

private:
    std::vector<s16> kept_before{0};
};

/// What most sections end with.
bool minus_one(u32 record) { return *Ptr<s16>(record) == -1; }

/// Walks through an unpacked block. Each section ends with a record of its own.
class Sections {
public:
    Sections(Ptr<u8> start, u32 size) : at(start.address), end(start.address + size) {}

    u32 take(u32 size, const char* part) {
        // Compared as what is left, since at + size could wrap round for a large size.
        if (end - at < size) damaged(part);
        return std::exchange(at, at + size);
    }

    /// Hands over each record that there is room for, with its number. Returns how many these are.
    s32 records(const char* part, u32 size, u32 room, auto is_end, auto use) {
        LeftOut left_out(part);
        for (u32 count = 0;; ++count) {
            // The end mark is taken at full record size too, which leaves at behind the whole
            // section. Without a mark the loop runs until take throws.
            const u32 record = take(size, part);
            if (is_end(record)) return s32(std::min(count, room));
            // Records beyond the room are still walked over, or the next section would be read
            // from the wrong place.
            if (count < room) use(s32(count), record);
            else left_out.add(s32(count));
        }
    }

    /// Copies the records' bytes into a table, each to the same place in its record there.
    template <u32 Address, class T, u32 Count>
    s32 table(const char* part, GlobalArray<Address, T, Count> to, auto is_end, u32 size = sizeof(T), u32 place = 0,
              u32 room = Count) {
        // With a size below T's the rest of each record keeps the 0 from clear_tables. Areas have
        // 12 bytes that go to offset 0x0C.
        return records(part, size, room, is_end,
                       [&](s32 i, u32 record) { copy_memory((to + i).address + place, record, size); });
    }
    /// The same for tables whose last record is their end mark's.
    template <u32 Address, class T, u32 Count>
    s32 marked_table(const char* part, GlobalArray<Address, T, Count> to, auto is_end) {
        // One record is held back, so that even a full table has room for its mark.
        const s32 count = table(part, to, is_end, sizeof(T), 0, Count - 1);
        to[u32(count)].position[0] = -1;
        return count;
    }

    /// A list of indices.
    template <u32 Address, u32 Count> Runs list(const char* part, GlobalArray<Address, s16, Count> to, auto is_sound) {
        Runs runs;
        LeftOut left_out(part);
        const u32 start = at;
        records(part, 2, Count, minus_one, [&](s32 i, u32 record) {
            const s16 value = *Ptr<s16>(record);
            const bool is_kept = is_sound(value);
            // Kept indices are packed without gaps. runs.kept() is the next free place only until
            // runs.take counts this one.
            if (is_kept) to[u32(runs.kept())] = value;
            else left_out.add(i);
            runs.take(is_kept);
        });
        // Two indices and the end mark take 6 bytes, so 2 more are skipped; three and the mark
        // take 8.
        if ((at - start) % 4 != 0) take(2, part); // each section begins at a whole word
        return runs;
    }

private:
    u32 at, end;
};

template <u32 Address, class T, u32 Count> void clear(GlobalArray<Address, T, Count>) {
    fill_memory(Address, 0, Count * sizeof(T));
}

/// Nothing of the last map stays, neither in the tables nor in what others keep in their records.
void clear_tables() {
    clear(map_points);
    clear(stage_nodes);
    clear(zone_walls);
    clear(stage_zones);
    clear(door_placements);
    clear(stage_markers);
    clear(area_zones);
    clear(stage_areas);
    clear(area_boxes);
    clear(prop_placements);
    clear(character_placements);
    clear(route_points);
    clear(stage_routes);
    clear(grid_nodes);
    clear(grid_cells);
    node_count = zone_count = marker_count = area_count = 0;
    // A zeroed table does not read as an empty one here; the first record has to carry the mark.
    area_boxes[0].position->x = -1;
    prop_placements[0].position[0] = character_placements[0].position[0] = -1;
}

void box_unpack(const PackedBox& from, const AreaBox& to) {
    const Point position{float(from.position[0]), float(from.position[1]), float(from.position[2])},
        size{float(from.size[0]), float(from.size[1]), float(from.size[2])};
    // A turned box is kept round the origin, and to.position says where it stands. Sizes reach
    // both ways in x and z but only up in y: size 20, 30, 10 gives -20, 0, -10 to 20, 30, 10.
    const Point middle = from.turn == 0 ? position : Point{};
    *to.position = position;
    *to.size = size;
    *to.box->low = Point{middle.x - size.x, middle.y, middle.z - size.z};
    *to.box->high = Point{middle.x + size.x, middle.y + size.y, middle.z + size.z};
    for (s32 i = 0; i < 2; ++i) to.areas[i] = u8(from.areas[i]);
    to.turn = s16(from.turn);
    to.kind = s16(from.kind);
}

Point place_of(s16 point) {
    // Takes the index unchecked; map_tables_fill has set the ends of walls that had none to 0.
    const MapPoint& p = map_points[u32(point)];
    return {float(p.x), float(p.y), float(p.z)};
}

/// From here on each point makes the box larger, which lies on the plan and has the height 0 in it.
void start_box(const Box& box) {
    *box.low = Point{10000, 0, 10000};
    *box.high = Point{0, 0, 0};
}
float coordinate(const Vector& v, s32 axis) { return pointer_to(v).as<float>()[axis]; }
void extend(const Box& box, s32 axis, float u, float v) {
    range_extend(u, v, pointer_to(*box.low).as<float>() + axis, pointer_to(*box.high).as<float>() + axis);
}

} // namespace

// --- loading ---------------------------------------------------------------------------------------------------------

bool load_stage_tables() {
    try {
        const u32 packed = rom_archive_read_entry(packed_block, maps_archive, u32(current_map));
        if (packed == 0) throw std::runtime_error("the cartridge doesn't have it");
        unpacked_size = decompress_block(packed_block, packed, unpacked_map, unpacked_map_room);
        map_tables_fill(unpacked_map, unpacked_size);
        return true;
    } catch (const std::runtime_error& error) {
        // map_tables_fill may have thrown with some tables filled, so all are emptied again.
        clear_tables();
        vesperin::show_error_message("Map " + std::to_string(current_map) + " can't be played: " + error.what() + '.');
        return false;
    }
}

// The sections are read without lengths or offsets, so they can only be taken in this order.
// Bounds come after the runs they walk have been fitted: points and walls serve the zones' boxes,
// and these serve the areas'.
void map_tables_fill(Ptr<u8> block, u32 size) {
    clear_tables();
    Sections data(block, size);

    const s32 points = data.table("points", map_points, minus_one);
    node_count = s16(data.table("walls", stage_nodes, minus_one, 16));
    std::vector<bool> has_ends(size_t(node_count), true);
    take_each("walls", node_count, [&](s32 i) {
        const Node& wall = stage_nodes[u32(i)];
        const auto is_point = [&](s16 end) { return end >= 0 && end < points; };
        if (is_point(wall.from) && is_point(wall.to)) return true;
        // Both ends at point 0 keep the record readable for those who go through all walls by
        // number, as stage_nodes_init does.
        wall.from = wall.to = 0;
        has_ends[size_t(i)] = false;
        return false;
    });
    // One without ends is in no list, so nobody finds it.
    const auto is_wall = [&](s16 wall) { return wall >= 0 && wall < node_count && has_ends[size_t(wall)]; };

    const Runs walls = data.list("walls of zones", zone_walls, is_wall);
    zone_count = s16(data.table("zones", stage_zones, minus_one, 20));
    take_each("zones", zone_count, [&](s32 i) {
        const Zone& zone = stage_zones[u32(i)];
        const bool is_whole = walls.fit(zone.first_wall, zone.wall_count);
        zone_bounds_build(stage_zones + i);
        return is_whole;
    });

    const auto is_zone = [](s16 zone) { return zone >= 0 && zone < zone_count; };
    take_each("walls' zones", node_count, [&](s32 i) {
        const Node& wall = stage_nodes[u32(i)];
        // -1 stays, as it means no zone; any other unknown number becomes zone 0.
        const auto known = [&](s16 zone) { return zone == -1 || is_zone(zone) ? zone : s16(0); };
        const s16 outer = known(wall.outer_zone), inner = known(wall.inner_zone);
        const bool is_whole = wall.outer_zone == outer && wall.inner_zone == inner;
        wall.outer_zone = outer, wall.inner_zone = inner;
        return is_whole;
    });

    const auto ends_with = [](double mark) { return [=](u32 record) { return *Ptr<float>(record) == mark; }; };
    data.table("doors", door_placements, ends_with(doors_end));
    marker_count = s16(data.table("markers", stage_markers, ends_with(markers_end)));
    take_each("markers' zones", marker_count, [&](s32 i) {
        const Marker& marker = stage_markers[u32(i)];
        if (marker.kind != spawn_marker || is_zone(marker.zone)) return true;
        marker.zone = 0; // who begins there finds his own with his first step
        return false;
    });

    const Runs zones = data.list("zones of areas", area_zones, is_zone);
    area_count = s16(data.table("areas", stage_areas, minus_one, 12, 0x0C));
    take_each("areas", area_count, [&](s32 i) {
        const Area& area = stage_areas[u32(i)];
        const bool is_whole = zones.fit(area.first_zone, area.zone_count);
        area_bounds_build(stage_areas + i);
        return is_whole;
    });

    const s32 boxes = data.records(
        "boxes", sizeof(PackedBox), area_boxes.count - 1,
        [mark = boxes_end.value()](u32 record) { return double(*Ptr<s16>(record)) == mark; },
        [](s32 i, u32 record) { box_unpack(*Ptr<PackedBox>(record), area_boxes[u32(i)]); });
    area_boxes[u32(boxes)].position->x = -1.0f;

    data.marked_table("props", prop_placements, minus_one);
    // In the block zone -1 ends the characters; in the table a position of -1 does, which
    // marked_table writes.
    data.marked_table("characters", character_placements,
                      [](u32 record) { return Ptr<CharacterPlacement>(record)->zone == -1; });
    data.table("routes", route_points, minus_one);
    data.table("routes", stage_routes, [](u32 record) { return *Ptr<u8>(record) == Route::none; });

    const Runs near = data.list("walls in cells", grid_nodes, is_wall);
    // The cells have no end mark, as there is a fixed number of them. Their runs have to be fitted
    // to the walls that the list above left out.
    constexpr u32 grid_size = grid_cells.count * sizeof(GridCell);
    copy_memory(grid_cells.address, data.take(grid_size, "cells"), grid_size);
    take_each("cells", grid_cells.count,
              [&](s32 i) { return near.fit(grid_cells[u32(i)].first, grid_cells[u32(i)].count); });
}

// --- boxes and planes ------------------------------------------------------------------------------------------------

void range_extend(float u, float v, Ptr<float> low, Ptr<float> high) {
    const auto [lower, higher] = u < v ? std::pair(u, v) : std::pair(v, u);
    if (lower < *low) *low = lower;
    if (higher > *high) *high = higher;
}

void zone_bounds_build(Ptr<Zone> zone) {
    const Box& box = *zone->box;
    start_box(box);
    const Local<Vector, 2> ends;
    bool needs_plane = zone->flags.has(Zone::slope);
    for (s32 i = 0; i < zone->wall_count; ++i) {
        const Node& wall = stage_nodes[u32(zone_walls[u32(zone->first_wall + i)])];
        ends[0] = place_of(wall.from);
        ends[1] = place_of(wall.to);
        for (const s32 axis : {0, 1, 2}) extend(box, axis, coordinate(ends[0], axis), coordinate(ends[1], axis));
        // The first wall that settles the plane is enough; later ones only widen the box.
        if (needs_plane) needs_plane = !zone_plane_build(zone, ends);
    }
}

bool zone_plane_build(Ptr<Zone> zone, Ptr<Vector> ends) {
    const Point p = ends[0], q = ends[1];
    // A level wall gives only a height, which is enough when the floor is flagged level: b takes
    // it, and no slope flag is set.
    if (p.y == q.y) {
        if (!zone->floor.has(Zone::level)) return false;
        zone->b = p.y;
    } else if (p.x != q.x) {
        // The end with the larger x counts as high, whatever its y, so the angle doesn't depend on
        // which way the wall runs.
        const auto [high, low] = p.x >= q.x ? std::pair(p, q) : std::pair(q, p);
        const float angle = float(atan2_f32(high.y - low.y, high.x - low.x) + normal_along_x);
        zone->a = cos_f32(angle);
        zone->b = sin_f32(angle);
        zone->c = -(p.x * zone->a) - p.y * zone->b;
        zone->floor |= Zone::slopes_along_x;
    } else {
        const float angle = float(atan2_f32(q.y - p.y, q.z - p.z) + normal_along_z);
        zone->b = sin_f32(angle);
        zone->c = cos_f32(angle);
        // Here c holds the cosine and a the offset, so that b * y + c * z + a is 0 at p. Along x
        // it is a and c the other way round, and the flag tells the two apart.
        zone->a = -(p.y * zone->b) - p.z * zone->c;
        zone->floor |= Zone::slopes_along_z;
    }
    return true;
}

void area_bounds_build(Ptr<Area> area) {
    start_box(*area->box);
    for (s32 i = 0; i < area->zone_count; ++i) {
        const Box& zone = *stage_zones[u32(area_zones[u32(area->first_zone + i)])].box;
        // Heights are left out, so an area's box keeps the 0 from start_box.
        for (const s32 axis : {0, 2})
            extend(*area->box, axis, coordinate(*zone.low, axis), coordinate(*zone.high, axis));
    }
}

void stage_nodes_init() {
    for (s32 i = 0; i < node_count; ++i) stage_node_bounds(stage_nodes + i);
}

void stage_node_bounds(Ptr<Node> node) {
    const Point from = place_of(node->from), to = place_of(node->to);
    // Only the plan is covered: with x from 40 to 10 and a margin of m the box runs from 10 - m to
    // 40 + m.
    node->box->low->x = float(std::min(from.x, to.x) - node_margin);
    node->box->low->z = float(std::min(from.z, to.z) - node_margin);
    node->box->high->x = float(std::max(from.x, to.x) + node_margin);
    node->box->high->z = float(std::max(from.z, to.z) + node_margin);
}

// --- look-ups --------------------------------------------------------------------------------------------------------

s16 area_of_zone(s16 zone) {
    if (zone == -1) return -1;
    for (s16 i = 0; i < area_count; ++i) {
        const Area& area = stage_areas[u32(i)];
        // A zone listed in several areas belongs to the first of them.
        for (s32 k = 0; k < area.zone_count; ++k)
            if (area_zones[u32(area.first_zone + k)] == zone) return i;
    }
    return -1;
}

bool find_spawn_marker(s16 id, Ptr<Marker> spawn, Ptr<Marker> view) {
    bool has_spawn = false, has_view = false;
    for (s32 i = 0; i < marker_count; ++i) {
        const Marker& marker = stage_markers[u32(i)];
        if (marker.id != id) continue;
        if (marker.kind == spawn_marker) copy(spawn, marker), has_spawn = true;
        if (marker.kind == spawn_view_marker) copy(view, marker), has_view = true;
    }
    // A lone marker has been copied by now even though the answer is false.
    return has_spawn && has_view;
}

bool find_view_marker(u8 id, Ptr<Marker> found) {
    bool any = false;
    for (s32 i = 0; i < marker_count; ++i) {
        const Marker& marker = stage_markers[u32(i)];
        if (marker.kind == spawn_view_marker && marker.id == id) copy(found, marker), any = true;
    }
    return any;
}

bool find_lamp_marker(u8 id, Ptr<Marker> found) {
    for (s32 i = 0; i < marker_count; ++i) {
        const Marker& marker = stage_markers[u32(i)];
        if (marker.kind == lamp_marker && marker.id == id) return copy(found, marker), true;
    }
    return false;
}

// map_tables_fill isn't among these, since it has no guest address; load_stage_tables calls it
// directly.
extern const std::span<const RoutineEntry> map_table_routines{
    routines<load_stage_tables, zone_bounds_build, area_bounds_build, range_extend, zone_plane_build, stage_nodes_init,
             stage_node_bounds, area_of_zone, find_spawn_marker, find_view_marker, find_lamp_marker>};

} // namespace game
