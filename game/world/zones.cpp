/*
 * Finds the zone under a place and the height of its ground. Zones are first sifted by their
 * boxes; those left are ranked by size or by how near their floor is. Results are indices into
 * `stage_zones`.
 */
#include "game/world/zones.hpp"

#include "game/world/areas.hpp"

#include <cmath>

namespace game {

// The box includes its edges, so a place on a shared border lies in both zones.
bool group_record_in_box(Ptr<Vector> place, Ptr<Zone> zone, bool heights) {
    const Vector &low = *zone->box->low, &high = *zone->box->high;
    if (zone->flags.has(Zone::disabled)) return false;
    if (place->x < low.x || place->x > high.x || place->z < low.z || place->z > high.z) return false;
    if (!heights || zone->flags.has(Zone::slope)) return true;
    return place->y >= zone->height - nearest_grounds && place->y <= zone->height + nearest_grounds;
}

/// Of several zones the smallest one counts; without heights the one whose ground is nearest.
static s16 best_zone(Ptr<Vector> place, bool heights, s32 count, auto zone_at) {
    s16 best = -1;
    float least = 0;
    for (s32 i = 0; i < count; ++i) {
        const s16 index = zone_at(i);
        const Zone& zone = stage_zones[u32(index)];
        if (!group_record_in_box(place, pointer_to(zone), heights)) continue;
        const Vector &low = *zone.box->low, &high = *zone.box->high;
        const float value =
            heights ? (high.x - low.x) * (high.z - low.z) : std::abs(zone_floor(index, place) - place->y);
        // A tie keeps the earlier zone. With heights, a 4 by 3 step (12) beats the 10 by 10 floor
        // (100) around it.
        if (best == -1 || value < least) {
            best = index;
            least = value;
        }
    }
    return best;
}

bool group_records_collect(Ptr<Vector> place, s16 area, Ptr<s16> zone, bool heights) {
    s16 found = -1;
    if (area != -1) {
        const Area& near = stage_areas[u32(area)];
        found = best_zone(place, heights, near.zone_count,
                          [first = s16(near.first_zone)](s32 i) { return s16(area_zones[u32(first + i)]); });
    }
    // Reached for area -1 and also after a miss within the area, so the zone found may lie outside
    // the area asked for.
    if (found == -1) found = best_zone(place, heights, zone_count, [](s32 i) { return s16(i); });
    if (found == -1) return false;
    *zone = found;
    return true;
}

float group_record_ground_height(Ptr<Vector> place, s16 index) {
    const Zone& zone = stage_zones[u32(index)];
    if (!zone.flags.has(Zone::slope)) return 0;
    const bool along_x = zone.floor.has(Zone::slopes_along_x), along_z = zone.floor.has(Zone::slopes_along_z);
    if (!along_x && !along_z) return zone.b;
    if (zone.b == 0) return 0;
    // The plane solved for y; along z, `a` and `c` swap roles. With a = 1, b = -2, c = 10 and x =
    // 20 it gives -(20 + 10) / -2 = 15.
    return along_x ? -(place->x * zone.a + zone.c) / zone.b : -(place->z * zone.c + zone.a) / zone.b;
}

float zone_floor(s16 index, Ptr<Vector> place) {
    const Zone& zone = stage_zones[u32(index)];
    return zone.flags.has(Zone::slope) ? group_record_ground_height(place, index) : float(zone.height);
}

extern const std::span<const RoutineEntry> zone_routines{
    routines<group_record_in_box, group_records_collect, group_record_ground_height>};

} // namespace game
