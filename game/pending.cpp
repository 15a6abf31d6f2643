#include "game/pending.hpp"

#include "game/boot/boot.hpp"
#include "game/graphics/frame.hpp"
#include "game/hooks.hpp"
#include "game/math/trigonometry.hpp"
#include "game/objects/object_pool.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/system/arc_tangent.hpp"
#include "game/system/controllers.hpp"
#include "game/system/graphics_tasks.hpp"
#include "game/system/waits.hpp"

namespace game {

void device_requests_switch(u32) {}

bool kind_table_apply(u8, u8) { return false; }
void character_slot_fade_step_8009E0A4(s32) {}

float distance_3d(Ptr<Vector> from, Ptr<Vector> to) {
    const float x = to->x - from->x, y = to->y - from->y, z = to->z - from->z;
    return sqrt_f32(x * x + y * y + z * z);
}
float atan2_f32(float y, float x) { return sdk_atan2_f32(y, x); }

void ai_apply_option_bits(Ptr<CharacterRecord>, u32) {}

s16 area_fog_set(s16 area) { return area; }
void object_lights_set(Ptr<ModelRecord>) {}

void front_end_request_reload_state(u8 state) {
    front_end->state = state;
    game_mode_request = enter_stage;
}
static void choose_map(u8 map) {
    current_map = map;
    stage_data_index = stage_data_indices[map];
}
void set_current_stage(u8 stage) {
    stage_progress->stage = stage;
    choose_map(first_maps[stage]);
}

void reset_stage_progress() {
    fill_memory(event_progress.address, 0, sizeof(EventProgress));
    fill_memory(stage_progress.address, 0, sizeof(StageProgress));
}
void restore_checkpoint_state() {
    copy(event_progress, saved_event_progress);
    copy(stage_progress, saved_stage_progress);
    choose_map(event_progress->map);
}

// --- the title and stages: nothing but what moves and is drawn by itself ---------------------------------------------

void game_state_init() {
    player_mode_bits = one_player;
    current_track = pending_track = no_track;
}

bool hold_screen_updates() {
    drawing_enabled = true;
    return true;
}
bool release_screen_updates() {
    wait_while_guest_flag();
    drawing_enabled = false;
    return true;
}

void controller_step() {
    for (u32 pad = 0; pad < pad_input.count; ++pad) {
        pad_read(pad_input + s32(pad), s32(pad));
        input_pressed[pad] = pad_input[pad].pressed;
    }
}

static void set_mode(u16 mode) {
    game_mode_bits = mode;
    player_mode_bits = one_player;
    for (u32 view = 0; view < 2; ++view) {
        player_eye.set(view, {0, 50, 200});
        player_target.set(view, {0, 0, 0});
    }
    controller_step();
    object_run_updates();
}

static void start_music(u8 track) {
    if (current_track == track) return;
    sound_play_song(track, 127, 64, 0);
    current_track = track;
}

void stage_reset_and_load() {
    start_music(0);
    object_pool_init();
    set_mode(0x0404);
}
void stage_start() {
    start_music(10);
    copy(saved_event_progress, event_progress);
    copy(saved_stage_progress, stage_progress);
    hooks.levels_apply_pending_checkpoint();
    hooks.levels_on_spawn();
    map_change_pending = false;
    set_mode(0x0101);
}

static void step(u32 tasks_in_flight) {
    if (tasks_in_flight < 2) render_frame_task();
    controller_step();
    object_run_updates();
}

void title_frame_step(u32 tasks_in_flight) {
    hooks.levels_on_mode_update(false);
    if (reset_state.has(reset_pressed)) game_mode_request = reset_game;
    else step(tasks_in_flight);
}

void stage_frame_step(u32 tasks_in_flight) {
    hooks.levels_on_mode_update(true);
    if (reset_state.has(reset_pressed)) {
        game_mode_request = reset_game;
        return;
    }
    logic_phase ^= 1;
    if (logic_phase != 0) return;
    step(tasks_in_flight);
    if (tasks_in_flight == 0 && map_change_pending) {
        set_frame_routine(null);
        choose_map(u8(next_map));
        game_mode_request = enter_stage;
    }
}

extern const std::span<const RoutineEntry> pending_routines{
    routines<device_requests_switch, distance_3d, atan2_f32, area_fog_set, object_lights_set,
             front_end_request_reload_state, set_current_stage, game_state_init, stage_reset_and_load, title_frame_step,
             stage_start, stage_frame_step, controller_step, reset_stage_progress, restore_checkpoint_state,
             ai_apply_option_bits, kind_table_apply, character_slot_fade_step_8009E0A4, hold_screen_updates,
             release_screen_updates>};

} // namespace game
