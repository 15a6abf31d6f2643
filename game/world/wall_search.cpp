/*
 * Finds the walls that a straight way crosses on the plan, then checks the height there.
 * node_find_nearest runs the steps in order: node_cells_collect picks grid cells along the way and
 * has cell_nodes_collect gather their nodes, node_walls_cross strikes those that aren't crossed
 * and lists the crossings of the others, and the nearest of these wins. The steps share one list
 * of candidates, in which -1 is an unused entry, so it has to be filled with -1 beforehand.
 */
#include "game/world/wall_search.hpp"

#include "game/math/bearings.hpp"
#include "game/math/plan_geometry.hpp"
#include "game/math/trigonometry.hpp"
#include "game/world/zones.hpp"

#include <algorithm>

namespace game {

bool node_find_nearest(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> crossing, Ptr<s16> node, Ptr<float> distance,
                       float pitch, u16 node_flags) {
    const Local<s16, most_candidates> candidates;
    // One more than the candidates, for the mark behind the last crossing.
    const Local<Vector, most_candidates + 1> crossings;
    for (s32 i = 0; i < most_candidates; ++i) candidates[i] = -1;

    const float whole = distance_3d(from, to);
    *distance = whole;
    node_cells_collect(from, to, candidates, s16(node_flags));
    // The flags go in as options too, so the bit of value 2 both picks nodes and switches on
    // any_height_along_z.
    if (!node_walls_cross(from, to, candidates, crossings, pitch, node_flags, all_crossings)) return false;

    Ptr<Vector> next = crossings;
    for (s32 i = 0; i < most_candidates && next->x != after_last_crossing; ++i) {
        // A struck candidate has no crossing, so `next` stays where it is. With candidates 7, -2,
        // 9 the first crossing belongs to 7 and the second to 9.
        if (candidates[i] == struck_candidate) continue;
        const float this_far = distance_3d(from, next);
        // A crossing exactly at the start doesn't count, nor one as far away as the end.
        if (this_far > 0 && this_far < *distance) {
            *distance = this_far;
            copy(crossing, next);
            *node = candidates[i];
        }
        ++next;
    }
    return *distance != whole;
}

// --- candidates ------------------------------------------------------------------------------------------------------

void node_cells_collect(Ptr<Vector> from, Ptr<Vector> to, Ptr<s16> candidates, s16 node_flags) {
    const Point start = *from, end = *to;
    const auto line = [](float coordinate) { return to_s32(coordinate / cell_size); };
    const auto lines = [&](float a, float b) {
        // If both ends lie beyond the far edge of the grid, the lower bound comes out above the
        // upper one and the loop doesn't run.
        return std::pair(std::max(line(std::min(a, b)), 0), std::min(line(std::max(a, b)), grid_width - 1));
    };
    const auto [left, right] = lines(start.x, end.x);
    const auto [top, bottom] = lines(start.z, end.z);

    for (s32 row = top; row <= bottom; ++row) {
        // A way leaves most cells of a row alone: those before it enters the row, and those behind.
        s32 first = left, last = right;
        const float low_z = float(row * cell_size);
        // A way along x would divide by zero in x_at, and it needs all columns from left to right
        // anyway.
        if (start.z != end.z) {
            const auto x_at = [&](float z) {
                const float x = start.x + (z - start.z) * (end.x - start.x) / (end.z - start.z);
                return std::clamp(x, 0.0f, float(grid_width * cell_size));
            };
            const auto [enters, leaves] = std::minmax({x_at(low_z), x_at(low_z + cell_size)});
            // One column more on either side, as far as left and right allow: if the line enters
            // in column 5 and leaves in column 6, columns 4 to 7 are tested.
            first = std::max(first, line(enters) - 1);
            last = std::min(last, line(leaves) + 1);
        }
        for (s32 column = first; column <= last; ++column) {
            const s32 cell = column + grid_width * row;
            // The cell test takes the line as endless; it is the bounds of row and column that
            // keep the search near the way itself.
            if (grid_cells[u32(cell)].count != 0 && cell_line_cross_test(low_z, float(column * cell_size), from, to))
                cell_nodes_collect(cell, candidates, node_flags);
        }
    }
}

void cell_nodes_collect(s32 cell, Ptr<s16> candidates, s16 node_flags) {
    const GridCell& nodes = grid_cells[u32(cell)];
    for (s32 i = 0; i < nodes.count; ++i) {
        const s16 index = grid_nodes[u32(nodes.first + i)];
        if (!stage_nodes[u32(index)].flags.has(u16(node_flags))) continue;
        const s32 place = place_in_node_list(candidates, most_candidates, index);
        // This place lies behind the list, so the rest of the cell is given up.
        if (place == most_candidates) return;
        candidates[place] = index;
    }
}

bool cell_line_cross_test(float low_z, float low_x, Ptr<Vector> from, Ptr<Vector> to) {
    const Point start = *from, end = *to;
    const float x = end.x - start.x, z = end.z - start.z, high_x = low_x + cell_size, high_z = low_z + cell_size;
    // Where the line meets an edge's line. From (0, 0) to (100, 50) in x and z it is at x = 40
    // where z = 20, which counts if 40 lies within the cell.
    const auto meets_row = [&](float at) { return between(start.x + (at - start.z) * x / z, low_x, high_x); };
    const auto meets_column = [&](float at) { return between(start.z + (at - start.x) * z / x, low_z, high_z); };
    // Each pair of edges is asked only if its divisor isn't zero; with both zero the answer is
    // false.
    return (z != 0 && (meets_row(low_z) || meets_row(high_z))) ||
           (x != 0 && (meets_column(low_x) || meets_column(high_x)));
}

// --- crossings -------------------------------------------------------------------------------------------------------

namespace {

/// A way with its rise, as the sine and cosine of the pitch.
struct Way {
    Point from, to;
    float sine, cosine;

    Way(Ptr<Vector> start, Ptr<Vector> end, float pitch)
        : from(*start), to(*end), sine(sin_f32(pitch)), cosine(cos_f32(pitch)) {}

    std::optional<Point> crossing(Point a, Point b) const {
        // Above zero means that both ends of the wall lie on the same side of the way. An end
        // exactly on it gives 0 and goes on.
        if (side_of_line(a, from, to) * side_of_line(b, from, to) > 0) return {};
        std::optional<Point> place = lines_meet(from, to, a, b);
        if (!place || !between(place->x, from.x, to.x) || !between(place->z, from.z, to.z)) return {};
        // The height of `to` plays no part: 100 along the plan at a pitch of 45 degrees is 100
        // above the start.
        place->y = from.y + plan_distance(from, *place) * sine / cosine;
        return place;
    }
};

Point on_plan(s16 index) {
    const MapPoint& point = map_points[u32(index)];
    return {float(point.x), 0, float(point.z)};
}

} // namespace

bool node_walls_cross(Ptr<Vector> from, Ptr<Vector> to, Ptr<s16> candidates, Ptr<Vector> crossings, float pitch,
                      u16 options, u16 mode) {
    const Way way(from, to, pitch);
    const bool any_height = options & any_height_along_z && way.from.x == way.to.x;
    const Ptr<Vector> first = crossings;
    for (s32 i = 0; i < most_candidates && candidates[i] != -1; ++i) {
        const Node& node = stage_nodes[u32(candidates[i])];
        const std::optional<Point> place = way.crossing(on_plan(node.from), on_plan(node.to));
        const auto in_height = [&] {
            const s16 zone = node.inner_zone != -1 ? node.inner_zone : node.outer_zone;
            // A zone of -1 turns into a huge number as u32, so it fails here as well.
            if (u32(zone) >= stage_zones.count) return false; // of no zone, as damaged maps may have them
            const s32 bottom = stage_zones[u32(zone)].height, top = bottom + node.height;
            // The bottom belongs to the wall, the top doesn't: one from 0 to 200 is passed at
            // exactly 200.
            return place->y >= float(bottom) && place->y < float(top);
        };
        if (!place || !(any_height || in_height())) {
            // Not -1, which would end the list here for whoever reads it next.
            candidates[i] = struck_candidate;
            continue;
        }
        *crossings++ = *place;
        // Leaves without the mark behind the crossing; later candidates are neither tested nor
        // struck.
        if (mode & first_crossing) return true;
    }
    crossings->x = after_last_crossing;
    return crossings != first;
}

bool segments_cross_xz(Ptr<Vector> from, Ptr<Vector> to, Ptr<Vector> line_from, Ptr<Vector> line_to,
                       Ptr<Vector> crossing, float pitch) {
    // Only x and z of the line count; the height written is that of the way.
    const std::optional<Point> place = Way(from, to, pitch).crossing(*line_from, *line_to);
    if (place) *crossing = *place;
    return place.has_value();
}

extern const std::span<const RoutineEntry> wall_search_routines{
    routines<node_find_nearest, node_cells_collect, cell_nodes_collect, cell_line_cross_test, node_walls_cross,
             segments_cross_xz>};

} // namespace game
