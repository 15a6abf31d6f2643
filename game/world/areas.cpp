/*
 * Keeps track of which areas each view shows and how far their light has come. Updating a viewer
 * writes his entry of current_areas, marks its areas as seen and moves their flicker one step on;
 * other code reads the entries through the pair functions. While a scene zone is set, it takes the
 * place of the viewer's own position. Style and light state decide which rows of the light tables
 * count.
 */
#include "game/world/areas.hpp"

#include "game/events/game_flags.hpp"
#include "game/game_state.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/world/character.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/things.hpp"

namespace game {

AreaPair viewed_areas() {
    // Views 1 to 3 read entry 1. The pair {-1, -1} becomes {0, 0} and {4, -1} becomes {4, 4}, so
    // both results can index stage_areas.
    const CurrentAreas& areas = current_areas[view_index != 0];
    const s16 first = areas.first == -1 ? s16(0) : s16(areas.first);
    return {first, areas.second == -1 ? first : s16(areas.second)};
}

bool views_share_areas() {
    return player_mode_bits & (three_players | four_players);
}

AreaPair areas_in_play() {
    return {current_areas[0].first,
            player_mode_bits.has(one_player) ? s16(current_areas[0].second) : s16(current_areas[1].first)};
}

// --- where a player is -----------------------------------------------------------------------------------------------

static s16 area_of(s16 zone) { return zone == -1 ? s16(-1) : area_of_zone(zone); }

/// The area beyond the opening or the open door that belongs to a zone.
static s16 area_beyond(const Zone& zone) {
    // A door zone without an object counts as an open passage.
    if (zone.flags.has(Zone::door) && zone.object) {
        constexpr s16 shut = 1;
        if (zone.object->record.as<Door>()->state == shut) return -1;
    }
    return area_of(zone.linked_zone);
}

void area_flags_update(Ptr<Character> viewer) {
    const s16 view = viewer->number;
    if (view < 0 || view >= (views_share_areas() ? 1 : s16(current_areas.count))) return;

    const CurrentAreas& now = current_areas[u32(view)];
    // Kept for a moving door: walking from area 3 into 5 turns {3, 5} into {5, 3}, while staying
    // in 3 keeps 5 as the second.
    const AreaPair before{now.first, now.second};
    now.first = s16(viewer->area);
    if (scene_zone != -1) {
        now.first = area_of(scene_zone);
        now.second = area_of(second_scene_zone);
    } else {
        now.second = viewer->zone == -1 ? s16(-1) : area_beyond(stage_zones[u32(viewer->zone)]);
        // While a door moves, one still sees through it; who walks through has his two areas change places.
        if (now.second == -1 && doors_open[u32(view)])
            now.second = before.first == now.first ? before.second : before.first;
    }
    // Otherwise an area linked to itself would be drawn twice and its flicker would run at double
    // speed.
    if (now.second == now.first) now.second = -1;
    doors_open[u32(view)] = 0;

    for (const s16 area : {s16(now.first), s16(now.second)}) {
        if (area == -1) continue;
        // A map has one byte of bits, with room for areas 0 to 7; area 3 sets 0x08.
        if (area < 8) stage_progress->areas_seen[current_map] |= u8(1 << area);
        group_state_timer_step(area);
    }
    // The other views' fog and models follow the second entry.
    if (views_share_areas()) copy(current_areas[1], now);
}

// The second zone is read only while this one isn't -1.
void scene_zone_set(s16 zone) { scene_zone = zone; }
void second_scene_zone_set(s16 zone) { second_scene_zone = zone; }

// --- whether areas are lit -------------------------------------------------------------------------------------------

void group_state_timer_step(s16 area) {
    // Both stand for the table's entries and aren't copies, so the assignments below change the
    // tables.
    const auto state = area_states[u32(area)];
    const auto timer = area_timers[u32(area)];
    if (state != area_flickers_dark && state != area_flickers_bright) return;
    ++timer;
    // Steps 5 and 10 are bright, the others up to 25 dark; step 26 lights the area and sets the
    // timer back to 0.
    if (timer == 5 || timer == 10) state = s16(area_flickers_bright);
    else if (timer <= 25) state = s16(area_flickers_dark);
    else {
        state = s16(area_lit);
        timer = 0;
    }
}

// Leaves the timer alone; set-up and a finished flicker leave it at 0.
void group_state_set_flickering(s16 area) { area_states[u32(area)] = s16(area_flickers_dark); }
void group_state_set_lit(s16 area) { area_states[u32(area)] = s16(area_lit); }
void group_state_set_dark(s16 area) { area_states[u32(area)] = s16(area_dark); }

void group_states_reset() {
    // spawn_area_draw_object tests this flag, so areas of maps loaded afterwards start lit.
    game_flag_set(areas_lit_flag, true);
    for (s32 i = 0; i < area_count; ++i) area_states[u32(i)] = s16(area_lit);
}

// Set 12 has style 2 and so uses rows 32 to 47.
s16 stage_area_style() {
    const s16 set = stage_data_index;
    if (set >= 3 && set <= 8) return 1;
    if (set >= 9 && set <= 16) return 2;
    if ((set >= 17 && set <= 22) || set > 38) return 3;
    return 0;
}

bool player_area_range_test() {
    if (stage_data_index < 10 || stage_data_index > 21) return false;
    const u32 index = u32(player_records[0]->area);
    const Area& area = stage_areas[index];
    // A flicker's bright steps count as dark here, unlike in light_colours_reset.
    const u32 row = area_states[index] == area_lit ? area.light : area.light_when_dark;
    return row >= 14;
}

extern const std::span<const RoutineEntry> area_routines{
    routines<area_flags_update, scene_zone_set, second_scene_zone_set, group_state_timer_step,
             group_state_set_flickering, group_state_set_lit, group_state_set_dark, group_states_reset,
             stage_area_style, player_area_range_test>};

} // namespace game
