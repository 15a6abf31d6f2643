#include "game/pending.hpp"

#include "game/boot/boot.hpp"
#include "game/characters/damage.hpp"
#include "game/front_end/front_end.hpp"
#include "game/graphics/frame.hpp"
#include "game/hooks.hpp"
#include "game/math/trigonometry.hpp"
#include "game/menus/dialog.hpp"
#include "game/objects/screen_record.hpp"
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

namespace game {

// --- upward calls: nobody listens yet, and no script refuses anything ------------------------------------------------

s32 event_trigger(EventTrigger, s16) { return 0; }
void event_trigger_on_map81(s16) {}
bool event_query_trigger9(s16) { return true; }
bool event_query_trigger30(s16) { return true; }
void event_player_died() {}
bool event_wait_complete(EventWait, u16) { return false; }
void event_wait_drop_moves(s32, bool) {}
bool event_character_halt(s32 id) { return id > 0; }
void event_sequence_control(s32) {}
void event_character_update(Ptr<ObjectSlot>) {}
void text_page_setup(u8, s32, s32) {}
s32 hud_state_set() { return 0; }

u8 position_to_sound_pan(float, float) { return 64; }

void character_apply_damage(s32, Ptr<Character>, s32) {}
void character_hit_from_point(Ptr<Character>, float, float) {}

void ai_apply_option_bits(Ptr<Character>, u32) {}

void event_system_init() {}
bool sequence_state_reset() { return true; }

// --- stages ----------------------------------------------------------------------------------------------------------

void stage_load() {}

static constexpr Global<0x80178FC0, TextRecord> notice;
static void say(std::string_view text, s32 y) {
    constexpr Ptr<u8> image(0x80207800);
    constexpr Ptr<char> string(0x8020A000);
    constexpr s32 letter = 8;
    const s32 width = letter * s32(text.size());
    write_text(string, text, 64);
    text_record_create(notice, image, (s32(screen_width) - width) / 2, y, width, letter, TextRecord::small);
    text_record_put_string(notice, TextRecord::cleared, 0, 0, string);
}

/// An empty stage. Scenes that only show something are over at once; the player leaves with START.
void stage_setup() {
    hooks.levels_on_spawn();
    object_pool_init();
    spawn_overlay_object();
    game_mode_bits = mode_play | play_is_updated;
    view_defaults_reset();

    copy(saved_event_progress, event_progress);
    copy(saved_stage_progress, stage_progress);
    hooks.levels_apply_pending_checkpoint();
    map_starts_anew = map_change_pending = restarting = false;

    const bool is_title_scene = current_map == title_scene_map(front_end->title_scene);
    stage_run_flags = demo_counter != 0 || is_title_scene ? stage_is_left : stage_runs;
    if (demo_counter != 0) demo_controls_restore();
    if (stage_run_flags != stage_runs) return;
    say("NO STAGE HERE YET: PRESS START", 116);
    screen_fade_start(fade_to_picture);
}

void versus_match_setup() {}
void flow_settings_restore() {}
void flow_reset_counters() {}
s32 player_button_assignment_set(s32) { return 0; }

// --- screens and menus -----------------------------------------------------------------------------------------------

bool spawn_overlay_object() {
    const Ptr<ObjectSlot> object = object_alloc(3, 4, 512);
    if (!object) return false;
    object->role = keeper_role;
    object->record.as<ScreenRecord>()->in_use = u16(4);
    object->update = callback<overlay_2d_update>;
    object->draw = callback<overlay_2d_draw>;
    object->enable_bits = 0x0F2F;
    object->drawable = true;
    overlay_sprite_hide();
    return true;
}

void overlay_2d_update(Ptr<ObjectSlot>) {
    // The scripts of the title's scene would ask for its tune, and end it before the logos.
    if (front_end->state == FrontEndState::title && pending_track == no_track) music_track_request(title_track);
    if (front_end->state == FrontEndState::first_logo && current_track != no_track) music_fade_out();
    constexpr u32 music = 2;
    if (pending_track != no_track && snd_count_playing(music) == 0)
        music_track_start(pending_track, pending_track_volume);

    const bool in_play = game_mode_bits.has(play_is_updated);
    if (in_play) ++frame_counter;
    if (in_play && input_pressed[0] & pad_start) screen_fade_start_black();
    text_records_update_all();
    const bool fade_is_over = drawing_enabled && screen_fade_update();
    if (in_play && fade_is_over && screen_fade->direction == fade_to_colour) stage_run_flags = stage_is_left;
}

void overlay_2d_draw(Ptr<ObjectSlot>) {
    gfx_begin_2d(main_gfx_pointer);
    text_records_draw_all(main_gfx_pointer);
    overlay_sprite_draw(main_gfx_pointer);
    screen_fade_draw();
    gfx_end_2d(main_gfx_pointer);
}

bool spawn_main_screen_object() { return true; }
bool spawn_scene_view() { return true; }
/// The other screens aren't there; what called them waits for a moment.
void start_screen_transition(s32, s32) { spawn_dialog(0, 172, 0, 0, closes_by_itself | holds_world, 0); }

void text_page_show_centered(u32, s32 y, u8, u8, s32) { say("NOT HERE YET", y); }
void text_page_record_remove() {
    text_record_unlink(notice);
    screen_fade_start(cover_at_once);
    screen_fade_start(fade_to_picture);
}
Ptr<MenuRecord> menu_open(s32, Ptr<ObjectSlot>, Ptr<MenuRecord> record, s32, s32, s32) { return record; }

// --- controller paks: as if there were none --------------------------------------------------------------------------

bool pak_probe_channel(u32) { return false; }
bool pak_read_slots(u32) { return false; }
bool pak_verify_options_block(u32) { return false; }
bool pak_repair_channel(u32) { return false; }
bool pak_report_next_problem() { return false; }
void pak_startup_check() { front_end_enter_state(FrontEndState::main_menu); }
bool note_manager_open() { return false; }
void note_manager_step() {}

extern const std::span<const RoutineEntry> pending_routines{
    routines<position_to_sound_pan, character_apply_damage, character_hit_from_point, 
             ai_apply_option_bits, event_trigger, event_trigger_on_map81, event_query_trigger9, event_query_trigger30,
             event_player_died, event_wait_complete, event_wait_drop_moves, event_character_halt,
             event_sequence_control, event_character_update, text_page_setup, hud_state_set, event_system_init,
             sequence_state_reset, stage_load, stage_setup, versus_match_setup, flow_settings_restore,
             flow_reset_counters, player_button_assignment_set, spawn_overlay_object, overlay_2d_update,
             overlay_2d_draw, spawn_main_screen_object, spawn_scene_view, start_screen_transition,
             text_page_show_centered, text_page_record_remove, menu_open, pak_probe_channel, pak_read_slots,
             pak_verify_options_block, pak_repair_channel, pak_report_next_problem, pak_startup_check>};

} // namespace game
