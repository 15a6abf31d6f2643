/*
 * Turns loaded stage data into a stage that can run. stage_setup first chooses the players'
 * starts, then empties the object pool, prepares the zones, and spawns scenery, doors, players and
 * the other objects in that order. The starts travel in player_starts, start_headings, start_zones
 * and start_eyes, which start_at_marker fills. When the map starts anew, the result is saved as
 * its first checkpoint. If stage_runs is not set, setup stops once the pool and the player records
 * are emptied.
 */
#include "game/stage/stage_setup.hpp"

#include "game/camera/camera.hpp"
#include "game/camera/following.hpp"
#include "game/characters/strips.hpp"
#include "game/effects/fire_grids.hpp"
#include "game/effects/ripples.hpp"
#include "game/effects/sheets.hpp"
#include "game/effects/water.hpp"
#include "game/enemies/enemy_keeper.hpp"
#include "game/enemies/opponent.hpp"
#include "game/events/event_screens.hpp"
#include "game/events/overlay_object.hpp"
#include "game/events/scripts.hpp"
#include "game/front_end/front_end.hpp"
#include "game/graphics/frame.hpp"
#include "game/hooks.hpp"
#include "game/hud/display.hpp"
#include "game/math/random.hpp"
#include "game/menus/pause_screen.hpp"
#include "game/menus/scene_view.hpp"
#include "game/player/creation.hpp"
#include "game/props/doors.hpp"
#include "game/props/flying_machine.hpp"
#include "game/props/loose_sheets.hpp"
#include "game/props/props.hpp"
#include "game/scenes/sequences.hpp"
#include "game/stage/ambience.hpp"
#include "game/stage/pad_reading.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/stage/stages.hpp"
#include "game/system/cartridge_faults.hpp"
#include "game/system/keyed_list.hpp"
#include "game/two_d/fade.hpp"
#include "game/two_d/message_window.hpp"
#include "game/two_d/text.hpp"
#include "game/upward_calls.hpp"
#include "game/versus/referee.hpp"
#include "game/weapons/blasts.hpp"
#include "game/world/character.hpp"
#include "game/world/lights.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/noises.hpp"
#include "game/world/scenery.hpp"
#include "game/world/sweeps.hpp"

#include <algorithm>

namespace game {
namespace {

// Others write these, too, and nobody reads them.
constexpr Global<0x801042C0, s16> unread_halfword;

constexpr Global<0x8013822C, u16> awaited_enemy; // by its placement, as a script has it
enum : u16 { nobody_awaited = 0xFFFF };

// --- where the players begin -----------------------------------------------------------------------------------------

void place_player(u32 player, s16 id, double turn) {
    // Tries the wanted marker, then marker 0, then the map's markers in the order of their table
    // until one is accepted. If none is, the player's start keeps its former values.
    if (start_at_marker(player, id, turn)) return;
    report_cartridge_fault("map %d has no start %d; the player begins at another", current_map.value(), id);
    if (start_at_marker(player, 0, turn)) return;
    for (s32 i = 0; i < marker_count; ++i)
        if (start_at_marker(player, stage_markers[u32(i)].id, turn)) return;
}

void place_at_entrance() {
    place_player(0, entrance, entrance_turn);
    // Both must hold: a listed map forgets when entered by entrance 0, but still remembers when
    // entered by entrance 2.
    const bool forgets = map_in_reset_list() && entrance == 0;
    if (forgets) map_entry_tables_reset();
    saved_characters_open(!forgets);
    saved_props_open(!forgets);
}

void place_at_starts() {
    const bool at_checkpoint = stage_progress->starts_at_checkpoint;
    std::array<s16, 4> ids{0, 1, 2, 3};
    if (player_mode_bits.has(one_player)) {
        if (at_checkpoint) ids[0] = event_progress->checkpoint;
    } else {
        // Shuffles only the first player_count ids: with two players, markers 2 and 3 stay unused.
        // player_count is a divisor here and must not be 0.
        for (int swaps = 0; swaps < 10; ++swaps) {
            const u32 one = random_u32() % player_count, other = random_u32() % player_count;
            std::swap(ids[one], ids[other]);
        }
    }
    for (u32 player = 0; player < player_count; ++player) place_player(player, ids[player], start_turn);
    // After a restore the tables are those that were copied back from the checkpoint, so they are
    // not opened as new.
    if (!at_checkpoint) {
        saved_characters_open(false);
        saved_props_open(false);
    }
    entrance = ids[0];
}

// --- what is there ---------------------------------------------------------------------------------------------------

Ptr<ObjectSlot> player_object(u32 player) {
    return player_records[player] ? player_records[player]->slot.value() : Ptr<ObjectSlot>();
}

void spawn_players() {
    makes_fourth_view = false;
    for (s32 player = 0; player < player_count; ++player) create_player_character(player);
    // Three players leave one view over, so a camera is made for it with the first player's
    // object. The flag is raised only after the players' own creation.
    if (player_count == 3) {
        makes_fourth_view = true;
        spawn_camera_object(player_object(0));
    }
    if (player_mode_bits.has(one_player)) spawn_enemy_keeper();
}

void spawn_things() {
    spawn_noise_event_keeper();
    damage_zone_table_clear();
    loose_sheets_clear();
    spawn_stage_fire_grid();
    spawn_scene_view();
    spawn_main_screen_object();
    spawn_flow_object();
    stage_props_spawn();
    spawn_hud_object();
    spawn_overlay_object();
    spawn_ceiling_sheet(player_object(0));

    const s16 set = stage_data_index;
    // Map 0 gets water whatever its set is; other maps get it only with one of these four sets.
    if (current_map != 0 && set != 6 && set != 7 && set != 10 && set != 24) return;
    constexpr s32 left_foot = 4, right_foot = 7;
    spawn_water();
    // Set 24 with more players makes four ripples, one for each foot of the first two players.
    // Otherwise only the first player gets two.
    const bool both_players = set == 24 && !player_mode_bits.has(one_player);
    for (u32 player = 0; player < (both_players ? 2u : 1u); ++player)
        for (const s32 foot : {left_foot, right_foot}) spawn_step_ripple(player_object(player), foot);
}

// Runs before spawn_things, so that what the new things write here is not wiped again.
void forget_last_stage() {
    awaited_enemy = nobody_awaited;
    flashing_area = -1;
    flash_frame = area_is_tinted = 0;
    flying_machine = null;
    sweeps_spare_things = 0;
    unread_halfword = 0;
}

void stage_is_ready() {
    // These are cleared last, as the choice of the start and of entry_animation still depends on
    // them. Left set, map_change_pending would make stage_frame_step leave the stage at once.
    map_change_pending = restarting = false;
    opponent_life_shown = 0;
    view_index = 0;
    player_view_angle = 50;
}

} // namespace

bool start_at_marker(u32 player, s16 marker, double turn) {
    const Local<Marker> start, eye;
    start->kind = eye->kind = lamp_marker; // stays so when there is none
    find_spawn_marker(marker, start, eye);
    // Nothing has been written for the player yet, so a failed try leaves the start as it was and
    // the caller can try another marker.
    if (start->kind != spawn_marker) return false;
    copy(player_starts[player], start->position);
    start_zones[player] = start->zone;
    const float heading = start_headings[player] = float(start->angles->y + turn);
    constexpr float behind = -300;
    // Without a view marker the eye goes 300 units behind the start, against the heading.
    if (eye->kind == spawn_view_marker) copy(start_eyes[player], eye->position);
    else start_eyes[player] = place_ahead(*start->position, heading, behind);
    return true;
}

void stage_setup() {
    // Their records lay where the stage has been loaded: nothing may follow the list through them.
    text_records_clear();
    message_window_free();

    next_demo_step = demo_steps;
    const bool can_be_played = stage_run_flags.has(stage_runs);
    if (can_be_played) spawn_place_choose();
    forget_screens();
    object_pool_init();
    keyed_list_reset();
    if (!can_be_played) {
        if (demo_counter != 0) demo_controls_restore();
        // No players are made on this path, and player_may_pause takes any record here for a
        // living player.
        for (u32 i = 0; i < player_records.count; ++i) player_records[i] = null;
        return stage_is_ready();
    }

    stage_nodes_init();
    // Needs the nodes, because the zones' boxes are measured from the walls' corners.
    stage_records_prepare();
    scenery_pieces_spawn();
    stage_doors_spawn();
    spawn_ambience_object();
    sequence_state_reset();
    tex3d_slots_clear();
    // After a map change or a restart the animation that was chosen before is kept.
    if (!map_change_pending && !restarting) entry_animation = 0;
    // The players come before the other things, since the ceiling sheet and the ripples are given
    // their objects.
    spawn_players();
    forget_last_stage();
    spawn_things();

    if (!game_mode_bits.has(event_is_updated) && !event_flags.has(keeps_archive)) event_archive_load(u8(current_map));
    spawn_screen2d_object();
    if (!game_mode_bits.has(mode_event | event_is_updated)) screen_fade_start(fade_to_picture);
    if (map_starts_anew) {
        // checkpoint_state_restore takes the map from the saved copy, so it must be noted before
        // the save. A player who dies before reaching a checkpoint comes back to this state.
        event_progress->map = u8(current_map);
        checkpoint_state_save();
        hooks.levels_apply_pending_checkpoint();
        map_starts_anew = false;
    }
    stage_is_ready();
    // Comes last, so that whatever waits for the map goes on with everything in place.
    event_wait_complete(EventWait::map_ready, 0);
}

// --- steps -----------------------------------------------------------------------------------------------------------

void spawn_place_choose() {
    hooks.levels_on_spawn();
    if (map_change_pending) place_at_entrance();
    else place_at_starts();
    // An assignment, so that leftover bits such as those of the title go away, too.
    if (!game_mode_bits.has(mode_event)) game_mode_bits = mode_play | play_is_updated;
}

bool map_in_reset_list() {
    const s16 map = current_map;
    // The mask takes in the sixteen maps 0x40 to 0x4F.
    if ((map & 0xFFF0) == 0x40 || map == training_map) return true;
    for (u32 stage = 0; stage < first_maps.count; ++stage)
        if (first_maps[stage] == map) return true;
    return false;
}

void stage_records_prepare() {
    u32 doors = 0;
    for (s32 i = 0; i < zone_count; ++i) {
        const Zone& zone = stage_zones[u32(i)];
        stage_record_bounds(pointer_to(zone));
        // One place is kept free for the end mark: with room for 10 entries, 9 doors are listed
        // and further ones are left out.
        if (zone.flags.has(Zone::door) && zone.floor.has(Zone::first_side) && doors + 1 < door_zones.count)
            door_zones[doors++] = s16(i);
    }
    door_zones[doors] = -1;
}

void stage_record_bounds(Ptr<Zone> zone) {
    const Vector &low = *zone->box->low, &high = *zone->box->high;
    // A zone without walls still reads one entry, so its box shrinks to a point and doesn't keep
    // old values.
    for (s32 i = 0; i < std::max<s32>(zone->wall_count, 1); ++i) {
        const Node& wall = stage_nodes[u32(zone_walls[u32(zone->first_wall + i)])];
        // Only the corner where each wall starts is read. That is enough as long as the walls form
        // a closed outline.
        const MapPoint& corner = map_points[u32(wall.from)];
        const float x = corner.x, z = corner.z;
        // The first corner sets the box; starting from zeros would stretch it to the map's origin.
        if (i == 0) low.x = high.x = x, low.z = high.z = z;
        low.x = std::min(low.x.value(), x), high.x = std::max(high.x.value(), x);
        low.z = std::min(low.z.value(), z), high.z = std::max(high.z.value(), z);
    }
}

extern const std::span<const RoutineEntry> stage_setup_routines{
    routines<stage_setup, spawn_place_choose, map_in_reset_list, stage_records_prepare, stage_record_bounds>};

} // namespace game
