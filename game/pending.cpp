#include "game/pending.hpp"

#include "game/boot/boot.hpp"
#include "game/camera/camera.hpp"
#include "game/characters/damage.hpp"
#include "game/characters/pose_update.hpp"
#include "game/characters/skeleton.hpp"
#include "game/front_end/front_end.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/trigonometry.hpp"
#include "game/menus/dialog.hpp"
#include "game/objects/screen_record.hpp"
#include "game/scenes/actors.hpp"
#include "game/scenes/sequences.hpp"
#include "game/scenes/views.hpp"
#include "game/sound/driver/playing.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/stage/pad_reading.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/stage/stages.hpp"
#include "game/system/pad_input.hpp"
#include "game/two_d/fade.hpp"
#include "game/two_d/overlay.hpp"
#include "game/two_d/text.hpp"
#include "game/world/area_drawing.hpp"
#include "game/world/areas.hpp"
#include "game/world/character.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/placements.hpp"

namespace game {

// --- upward calls: nobody listens yet, and no script refuses anything ------------------------------------------------

bool event_character_halt(s32 id) { return id > 0; }
/// Scenes begin and end, but the game's own camera shows them.
void event_sequence_control(s32 mode) {
    if (mode == leaves_stage) {
        drawing_resume();
        stage_run_flags = stage_is_left;
        return;
    }
    if (mode == 1) game_mode_bits = mode_event | event_is_updated;
    if (mode == 0) game_mode_bits = mode_play | play_is_updated;
    event_wait_complete(EventWait::sequence_step, u16(mode));
}
/// He stands there.
void event_character_update(Ptr<ObjectSlot> slot) {
    const Ptr<Character> character = slot->record.as<Character>();
    character_pose_update(character);
    skeleton_pose_prepare(character);
    area_flags_update(character);
}
void event_order_update(Ptr<ObjectSlot> slot) { event_character_update(slot); }
s32 hud_state_set() { return 0; }

void character_apply_damage(s32, Ptr<Character>, s32) {}
void character_hit_from_point(Ptr<Character>, float, float) {}

void ai_apply_option_bits(Ptr<Character>, u32) {}

// --- scenes: nobody acts, and all views are one ------------------------------------------------------------------------------

s32 find_character_slot(u8) { return -1; }
s32 event_character_slot_get(s32) { return -1; }
bool event_character_place(s32, u8, float, float, float, float, s32, s32) { return false; }
bool event_character_remove(s32, u8) { return false; }
bool event_character_path_start(u8, float, float, float, float, s32) { return false; }
bool event_character_light_set(s32, u8, u8, u8, u8, u8, u8) { return false; }
bool event_character_weapon_set(s32, u8, u8) { return false; }
bool player_event_action_set(float, float, float, u8, s32) { return false; }
bool view_open(s32) { return false; }
bool sequence_camera_begin(s32) { return false; }
bool sequence_view_end(s32) { return false; }
bool view_set_goals(s32, float eye_x, float eye_y, float eye_z, float x, float y, float z) {
    event_eye.set(0, {eye_x, eye_y, eye_z});
    event_target.set(0, {x, y, z});
    return true;
}
bool view_mode_set(s32, u8) { return false; }
bool view_eye_move(s32, u32, u32, s32, s32, s32, s32) { return false; }
bool view_target_move(s32, u32, u32, s32, s32, s32, s32) { return false; }
bool view_orbit_start(s32, float, float, float, s32) { return false; }
bool sequence_state_clear() { return true; }
bool sequence_state_reset() { return true; }
void progress_flags_reset() {}
bool special_action_run(s32) { return false; }

// --- the player ------------------------------------------------------------------------------------------------------

bool lamp_beam_spawn(Ptr<ObjectSlot>) { return false; }
bool lamp_glow_spawn(Ptr<ObjectSlot>) { return false; }
bool lamp_spot_spawn(Ptr<ObjectSlot>) { return false; }
bool lamp_glare_spawn(Ptr<ObjectSlot>) { return false; }
bool pointer_arrow_spawn(Ptr<ObjectSlot>) { return false; }
bool cloth_flap_spawn(Ptr<ObjectSlot>) { return false; }

// --- stages ----------------------------------------------------------------------------------------------------------

bool spawn_enemy_keeper() { return false; }
bool spawn_water() { return false; }
bool spawn_ceiling_sheet(Ptr<ObjectSlot>) { return false; }
void spawn_step_ripple(Ptr<ObjectSlot>, s32) {}
bool spawn_fire_grid_a() { return false; }
void opponent_defeat() {}

bool spawn_flow_object() { return false; }
void versus_match_setup() {}
bool match_item_not_in_play(Ptr<PropPlacement> item) {
    return item->behaviour.has(PropPlacement::is_trigger) && item->kind >= 12 && item->kind <= 14;
}
void match_item_place(Ptr<Prop>) {}
void match_item_update_2(Ptr<ObjectSlot>) {}
void match_item_update_3(Ptr<ObjectSlot>) {}
void match_item_update_4(Ptr<ObjectSlot>) {}
void flow_settings_restore() {}
void flow_reset_counters() {}

// --- screens and menus -----------------------------------------------------------------------------------------------

bool spawn_main_screen_object() { return true; }
bool spawn_scene_view() { return true; }
bool spawn_hud_object() { return false; }
/// The pause screen leaves the stage. The others aren't there; what called them waits for a moment.
void start_screen_transition(s32 kind, s32) {
    constexpr s32 pause = 1;
    if (kind == pause) return event_sequence_control(leaves_stage);
    spawn_dialog(0, 172, 17, 0, closes_by_itself | holds_world, 0);
}

Ptr<MenuRecord> menu_open(s32, Ptr<ObjectSlot>, Ptr<MenuRecord> record, s32, s32, s32) { return record; }

// --- controller paks: as if there were none --------------------------------------------------------------------------

bool pak_probe_channel(u32) { return false; }
bool pak_read_slots(u32) { return false; }
bool pak_verify_options_block(u32) { return false; }
bool pak_repair_channel(u32) { return false; }
bool pak_report_next_problem() { return false; }
void pak_startup_check() { front_end_enter_state(FrontEndState::main_menu); }
void slot_fill_from_progress(Ptr<SaveSlot> slot) {
    if (player_records[0]) player_store_carried_values(player_records[0]);
    slot->frames = frame_counter.value();
    slot->player_mode = player_mode_bits.value();
}
bool note_manager_open() { return false; }
void note_manager_step() {}

// --- what shots leave behind -----------------------------------------------------------------------------------------

bool trail_flame_spawn(Ptr<ObjectSlot>, float, float, float, Ptr<Vector>) { return false; }
bool rising_puff_spawn(Ptr<Vector>, s16) { return false; }
bool hit_spray_spawn(float, float, float, float) { return false; }
bool spawn_splash_ripple(Ptr<Vector>) { return false; }
bool flight_spark_spawn(float, float, float) { return false; }
bool spawn_flame_sprite(Ptr<Vector>, Ptr<Vector>, s32, float, s32) { return false; }
bool spawn_fire_burst(Ptr<Vector>, Ptr<Vector>) { return false; }
bool spawn_fire_burst_alt(Ptr<Vector>, Ptr<Vector>) { return false; }
bool spawn_rising_smoke_puff(Ptr<Vector>, Ptr<Vector>, s32, s32, float) { return false; }
bool spawn_smoke_sprite(Ptr<Vector>, Ptr<Vector>, s32, s32, float) { return false; }
bool spawn_fire_burst_dark_smoke(Ptr<Vector>, Ptr<Vector>) { return false; }
bool spawn_smoke_pair(Ptr<Vector>, Ptr<Vector>) { return false; }
bool spawn_area_glow(Ptr<Vector>, float, float, u32, s16) { return false; }
bool spawn_drifting_smoke(Ptr<Body>, Ptr<Vector>, float, float, s32, s32) { return false; }
bool spawn_spark_line(Ptr<Vector>, Ptr<Vector>) { return false; }
bool spawn_debris_burst(Ptr<Vector>, Ptr<Vector>, float, Ptr<Vector>, float, float, u32, u32, u32, u32) {
    return false;
}
void fire_grid_b_clear() {}
bool spawn_fire_grid_b() { return false; }
bool spawn_flare(u8) { return false; }
bool spawn_pulse(float, float, float) { return false; }
bool spawn_follow_marker() { return false; }
bool spawn_follow_marker_b() { return false; }
void character_set_action_state(Ptr<Character>, s32) {}
bool character_action_request(Ptr<Character>, s32) { return false; }
void map_entries_disable(s32, s32) {}
s32 count_characters_in_state2() { return 0; }
bool spawn_menu_host(s32) { return false; }

extern const std::span<const RoutineEntry> pending_routines{
    routines<find_character_slot, event_character_slot_get, event_character_place, event_character_remove,
             event_character_path_start, event_character_light_set, event_character_weapon_set, player_event_action_set,
             view_open, sequence_camera_begin, sequence_view_end, view_set_goals, character_action_request,
             map_entries_disable, count_characters_in_state2, spawn_menu_host, view_mode_set, view_eye_move,
             view_target_move, view_orbit_start, sequence_state_clear, progress_flags_reset, special_action_run,
             trail_flame_spawn, rising_puff_spawn, hit_spray_spawn, spawn_splash_ripple, flight_spark_spawn,
             spawn_flame_sprite, spawn_fire_burst, spawn_fire_burst_alt, spawn_rising_smoke_puff,
             spawn_smoke_sprite, spawn_fire_burst_dark_smoke, spawn_smoke_pair, spawn_area_glow, spawn_drifting_smoke,
             spawn_spark_line, spawn_debris_burst, fire_grid_b_clear, spawn_fire_grid_b, spawn_flare, spawn_pulse,
             spawn_follow_marker, spawn_follow_marker_b, match_item_not_in_play, match_item_place, match_item_update_2,
             match_item_update_3, match_item_update_4,
             character_set_action_state, character_apply_damage, character_hit_from_point,
             ai_apply_option_bits, event_character_halt, event_sequence_control, event_character_update, hud_state_set,
             sequence_state_reset, lamp_beam_spawn, lamp_glow_spawn, lamp_spot_spawn, lamp_glare_spawn,
             pointer_arrow_spawn, cloth_flap_spawn, event_order_update, spawn_enemy_keeper,
             spawn_water, spawn_ceiling_sheet, spawn_step_ripple, spawn_fire_grid_a,
             opponent_defeat, spawn_flow_object, spawn_hud_object, slot_fill_from_progress, versus_match_setup,
             flow_settings_restore, flow_reset_counters, spawn_main_screen_object, spawn_scene_view,
             start_screen_transition, menu_open, pak_probe_channel, pak_read_slots, pak_verify_options_block,
             pak_repair_channel, pak_report_next_problem, pak_startup_check>};

} // namespace game
