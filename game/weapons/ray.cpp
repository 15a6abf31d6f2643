/*
 * Finds the nearest thing on a straight way and answers questions about surfaces and ceilings.
 * Each search writes what it finds into shared scratch values, and a hit that counts is copied
 * from there into the public fields. The distance kept by one hit is the limit for the next
 * search, so searches can be chained and the fields read after the last.
 */
#include "game/weapons/ray.hpp"

#include "game/game_state.hpp"
#include "game/math/bearings.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/sweeps.hpp"
#include "game/world/wall_search.hpp"

#include <numbers>

namespace game {

constexpr float beyond_all = 10'000;

Ray::Ray(Point start, Point end) : distance(beyond_all), pitch(bearing_between(start, end).pitch) {
    *from = start;
    *to = end;
}

// Copies index and slot whatever was hit, so either may be left from an earlier search. Read the
// slot after a body and the index after a wall or box.
void Ray::take(Met what, u8 through) {
    met = what;
    place = *crossing;
    distance = distance_between(*from, place);
    face = through;
    index = *found_index;
    slot = *found_slot;
}

void Ray::meet_walls(s32 pieces) {
    const Point start = *from, end = *to;
    // The search leaves out walls at the very end of a way, and at its start. What flies on from there would miss them.
    constexpr float overlap = 0.01f;
    // A way without length would make the shares below divide by zero.
    const float length = distance_between(start, end);
    if (length == 0) return;
    const auto place_at = [&](float way) {
        const float share = way / length;
        return Point{start.x + share * (end.x - start.x), start.y + share * (end.y - start.y),
                     start.z + share * (end.z - start.z)};
    };
    const Local<Vector> piece_start, piece_end;
    // A length of 100 in 4 pieces is searched from 0 to 25.01, then 25 to 50.01, and so on, so a
    // wall at 25 isn't lost between two pieces.
    for (s32 i = 0; i < pieces; ++i) {
        *piece_start = place_at(length * float(i) / float(pieces));
        *piece_end = place_at(length * float(i + 1) / float(pieces) + overlap);
        if (!node_find_nearest(piece_start, piece_end, crossing, found_index, found_distance, pitch, Node::seen))
            continue;
        // Later pieces lie farther away, so the first wall found ends the search even when
        // something nearer is already known.
        if (distance_between(start, *crossing) < distance) take(wall, no_face);
        return;
    }
}

void Ray::meet_boxes() {
    const u8 through = sweep_test_area_geometry(from, to, crossing, distance, found_distance, pitch, found_index);
    if (through) take(area_box, through);
}

void Ray::meet_bodies(Ptr<ObjectSlot> mover, u32 bodies) {
    const u8 through =
        sweep_test_objects(mover, found_slot, from, to, crossing, distance, found_distance, pitch, bodies, nearest_hit);
    if (through) take(body, through);
}

void Ray::meet_characters(Ptr<ObjectSlot> mover, s32 whom) {
    const u8 through =
        sweep_test_area_objects(mover, found_slot, from, to, crossing, distance, found_distance, pitch, whom);
    if (through) take(body, through);
}

void Ray::meet_character(Ptr<Character> character) {
    // This test reports no slot, so the character's own is filled in for take to copy.
    if (!sweep_test_character(character, from, to, crossing, distance, found_distance, pitch)) return;
    *found_slot = character->slot;
    take(body, no_face);
}

void Ray::meet_slopes() {
    if (sweep_test_group_records(from, to, crossing, distance, found_distance, pitch, found_index, floor))
        take(slope, top_face);
}

// Unlike the searches, this replaces an earlier hit without comparing distances; the caller must
// know that the new one counts.
void Ray::meet(Met what, Point where, s16 which, u8 through) {
    *crossing = where;
    *found_index = which;
    take(what, through);
}

// --- surfaces --------------------------------------------------------------------------------------------------------

void face_bit_to_angles(Ptr<Vector> angles, u8 face) {
    // At zero angles a thing faces +z. A quarter turn about y brings it to +x; about x, positive
    // turns go downwards, so the top face needs the negative one. The z angle is left as it was.
    constexpr float half_turn = std::numbers::pi_v<float>, quarter_turn = half_turn / 2;
    const auto set = [&](float x, float y) {
        angles->x = x;
        angles->y = y;
    };
    switch (face) {
    case high_x_face: return set(0, quarter_turn);
    case low_x_face: return set(0, -quarter_turn);
    case bottom_face: return set(quarter_turn, 0);
    case top_face: return set(-quarter_turn, 0);
    case high_z_face: return set(0, 0);
    case low_z_face: return set(0, half_turn);
    }
}

float wall_heading(s16 node) {
    const Node& wall = stage_nodes[u32(node)];
    const MapPoint &from = map_points[u32(wall.from)], &to = map_points[u32(wall.to)];
    return atan2_f32(float(to.x - from.x), float(to.z - from.z));
}

// --- floors and ceilings ---------------------------------------------------------------------------------------------

static bool is_closed(s16 area) { return area != -1 && stage_areas[u32(area)].flags.has(Area::closed); }

// Area -1 passes at any height, an open area at none. A height equal to the ceiling fails.
bool area_level_test(float height, s16 area) {
    return area == -1 || (is_closed(area) && stage_areas[u32(area)].ceiling > height);
}

// With ceilings of 300 here and 500 in the linked area, the linked one counts; with 200 there, his
// own does. If either of the two is open, there is no ceiling.
s16 area_of_ceiling(const Character& character) {
    const s16 own = character.area, zone = character.zone;
    if (!is_closed(own)) return -1;
    if (zone == -1 || !stage_zones[u32(zone)].flags.has(Zone::linked_ceiling) || current_areas[0].second == -1)
        return own;
    const s16 linked = area_of_zone(stage_zones[u32(zone)].linked_zone);
    if (!is_closed(linked)) return -1;
    return stage_areas[u32(linked)].ceiling < stage_areas[u32(own)].ceiling ? own : linked;
}

Point place_at_height(Point from, Point to, float height) {
    // A level way never crosses another height, and dividing by its rise would fail, so the start
    // is used. Otherwise the way counts as an endless line: the place may lie beyond either end.
    if (to.y == from.y) return {from.x, height, from.z};
    const float share = (height - from.y) / (to.y - from.y);
    return {from.x + share * (to.x - from.x), height, from.z + share * (to.z - from.z)};
}

extern const std::span<const RoutineEntry> ray_routines{routines<face_bit_to_angles, area_level_test>};

} // namespace game
