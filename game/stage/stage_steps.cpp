/*
 * Runs the title and the stages. Each has a start, which sets everything up and moves the objects
 * once, and a frame step, which goes on from there. A frame step may draw first, then reads the
 * pads, then updates the objects. The number of graphics tasks in flight decides whether a frame
 * is drawn and when a stage may be left. Leaving is only requested, through game_mode_request.
 */
#include "game/stage/stage_steps.hpp"

#include "game/boot/boot.hpp"
#include "game/characters/figures_in_memory.hpp"
#include "game/events/overlay_object.hpp"
#include "game/events/scripts.hpp"
#include "game/front_end/front_end.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/hooks.hpp"
#include "game/objects/object_pool.hpp"
#include "game/menus/pause_pages.hpp"
#include "game/menus/pause_screen.hpp"
#include "game/menus/scene_view.hpp"
#include "game/player/gait.hpp"
#include "game/upward_calls.hpp"
#include "game/scenes/sequences.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/pad_reading.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stage_data.hpp"
#include "game/stage/stage_setup.hpp"
#include "game/stage/stages.hpp"
#include "game/system/cartridge_reads.hpp"
#include "game/two_d/fade.hpp"
#include "game/two_d/text.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"

namespace game {
namespace {

constexpr Global<0x8015D6E8, s32> player_mode_code; // 1 and 2 players, and 3 for more

/// Whether the reset button ends everything. Nothing else is done then.
bool resets() {
    if (!reset_state.has(reset_pressed)) return false;
    game_mode_request = reset_game;
    return true;
}

void draw_frame() {
    // The flag holds for one frame: the first call uses it up, and the next one draws again.
    if (leave_out_frame) leave_out_frame = false;
    else if (drawing_enabled) render_frame_task();
}
void leave_out_after(u32 tasks_in_flight) {
    // The request waits until no task is in flight, then costs one frame.
    if (tasks_in_flight != 0 || !frames_to_leave_out.has(leave_out_after_tasks)) return;
    frames_to_leave_out.clear(leave_out_after_tasks);
    leave_out_frame = true;
}

} // namespace

// --- the title -------------------------------------------------------------------------------------------------------

void title_start() {
    if (resets()) return;
    segment_1 = segment_3 = segment_4 = segment_5 = segment_6 = segment_10 = common_models;
    for (u32 i = 0; i < player_records.count; ++i) player_records[i] = null;
    // Has to come before the counter is cleared, which is the only sign here that a demonstration
    // was running.
    if (demo_counter != 0) demo_controls_restore(); // it was left before its end
    demo_counter = 0;

    view_defaults_reset();
    forget_screens();
    object_pool_init();
    map_entry_tables_reset();

    game_mode_bits = mode_title | title_is_updated;
    stage_run_flags = stage_runs;
    stage_data_index = 0;
    map_change_pending = false;
    restarting = false;
    frames_to_leave_out = 0;
    player_count = 1;
    player_mode_bits = one_player;

    spawn_front_end_object();
    spawn_overlay_object();
    spawn_main_screen_object();
    spawn_scene_view();
    sequence_state_reset();
    event_system_init();
    entry_animation = 0;

    rom_read_chunked(common_data_place, Ptr<u8>(common_models), common_data_size);
    // Moves segment_1 behind the common models. The stage's common data is loaded there, and
    // load_plain_blocks later counts from the same address.
    segment_1 = common_models + common_data_size;
    load_stage_common_data();
    controller_step();
    object_run_updates();
}

void title_frame_step(u32 tasks_in_flight) {
    hooks.levels_on_mode_update(false);
    if (resets()) return;
    // One task may still be in flight while the next frame is built, but not two.
    if (tasks_in_flight < 2) draw_frame();
    leave_out_after(tasks_in_flight);
    controller_step();
    object_run_updates();
}

void load_stage_common_data() { rom_read_chunked(stage_common_data_place, Ptr<u8>(segment_1), stage_common_data_size); }

void view_defaults_reset() {
    for (u32 view = 0; view < 2; ++view) {
        player_eye.set(view, {0, 50, 200});
        player_target.set(view, {0, 0, 0});
    }
}

// --- stages ----------------------------------------------------------------------------------------------------------

void stage_start() {
    if (resets()) return;
    whole_clears = 0; // the title's pictures reach into the border
    stage_is_loading = true;
    stage_load();
    // Is reached after a failed load as well, because stage_load catches its own errors.
    stage_is_loading = false;
    stage_setup();

    const bool event_at_start = game_mode_bits.has(event_is_updated);
    controller_step();
    object_run_updates();
    // An event that ended within this first step may have left requests behind, and draw_stage
    // shows nothing while there are any.
    if (event_at_start && !game_mode_bits.has(event_is_updated)) frames_to_leave_out = 0;

    player_mode_code = player_mode_bits.has(one_player) ? 1 : player_mode_bits.has(two_players) ? 2 : 3;
    // Asked after the objects have moved, so an event that began or ended in that step counts.
    stage_picks_music = !game_mode_bits.has(event_is_updated);
    if (stage_picks_music) music_track_pick_for_stage();
}

/// The frame is built before anything moves, from what the last step left.
static void draw_stage(u32 tasks_in_flight) {
    if (frames_to_leave_out != 0 || map_change_pending) return;
    const bool in_play = !game_mode_bits.has(screen_is_updated | title_is_updated | event_is_updated);
    // In play a frame may be built with one task in flight. Screens, the title and events wait
    // until there is none.
    const bool may_draw =
        in_play ? tasks_in_flight < 2 && stage_run_flags.has(stage_runs) && !game_mode_bits.has(objects_stand_still)
                : tasks_in_flight == 0;
    if (may_draw) draw_frame();
}

static bool player_may_pause() {
    // The mode must match exactly, so any further bit, such as objects_stand_still, forbids the
    // pause. The record is tested here because the lines below read through it.
    if (!player_mode_bits.has(one_player) || event_camera_on || game_mode_bits != (mode_play | play_is_updated) ||
        screen_fade->level != 0 || !player_records[0])
        return false;
    const Character& player = *player_records[0];
    // Leans on the order of PlayerState: raises_weapon and all states after it forbid the pause.
    return player.state < PlayerState::raises_weapon && !player.intents.has(Character::reloads) &&
           !player.flags.has(Character::may_not_aim) && player.phase != MovePhase::turns &&
           player.phase != MovePhase::steps;
}

static void leave_stage(GameMode mode) {
    sound_stop_effects(0);
    set_frame_routine(null); // no other step comes in between
    game_mode_request = mode;
}

void stage_frame_step(u32 tasks_in_flight) {
    hooks.levels_on_mode_update(true);
    if (resets()) return;

    typing_held = u8(tasks_in_flight);
    // Flips between 0 and 1, so a stage moves on every second call: from 0, the first call returns
    // and the second goes on. Screens go on at each call.
    logic_phase ^= 1;
    if (logic_phase != 0 && !game_mode_bits.has(screen_is_updated)) return;

    draw_stage(tasks_in_flight);
    // Comes after draw_stage, so the flag takes out the next frame that would be drawn, not this
    // one.
    if (frames_to_leave_out.has(leave_out_next)) {
        frames_to_leave_out.clear(leave_out_next);
        leave_out_frame = true;
    }
    leave_out_after(tasks_in_flight);

    const bool played_before = player_may_pause(); // or START at a scene's last moment would open the pause screen
    controller_step();
    if (!map_change_pending && stage_run_flags.has(stage_runs) && !game_mode_bits.has(objects_stand_still))
        object_run_updates();
    // Asked again because the objects have moved since: a scene may have begun, or the player may
    // have started to turn.
    if (played_before && player_may_pause() && pad_input[0].pressed.has(pad_start))
        start_screen_transition(PausePage::top, nothing_found);

    // The next stage is loaded over this one's memory, which unfinished tasks may still read.
    // Until they are done, a pending map change keeps draw_stage from adding more and the objects
    // from moving.
    if (tasks_in_flight != 0) return;
    if (map_change_pending) {
        set_current_map(u8(next_map));
        leave_stage(enter_stage);
    }
    // If a map change is pending as well, this request is written last and the title wins.
    if (stage_run_flags.has(stage_is_left)) {
        music_fade_out();
        leave_stage(enter_title);
    }
}

extern const std::span<const RoutineEntry> stage_step_routines{
    routines<title_start, title_frame_step, view_defaults_reset, stage_start, stage_frame_step>};

} // namespace game
